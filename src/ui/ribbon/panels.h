#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "app/interface/tools.h"
#include "ui/frame/frame.h"

// What stands where in the ribbon.
namespace quv::ui {

using Tools = std::vector<const Tool*>;

/// The tools of a panel by how they are shown.
struct PanelTools {
    Tools large, lines, icons;
    bool empty() const { return large.empty() && lines.empty() && icons.empty(); }
};
/// The same by their commands: {.large = "LINE ARC"}.
struct WrittenTools {
    std::string_view large = {}, lines = {}, icons = {};
};
PanelTools tools_of(const WrittenTools& written);

/// What a panel has beside its tools.
struct PanelControls {
    float width;
    void (*lay_out)(Frame&);
    const PanelControls* compact = nullptr;  // null: they have one form
};
extern const PanelControls layer_controls, property_controls;

struct RibbonPanel {
    std::string_view title, icon;
    PanelTools full = {}, compact = {};  // compact: empty without such a form
    Tools all = {};                      // which its title lists, if there are any
    const PanelControls* controls = nullptr;
    /// Where there is little room, the panel with the highest number does so first, and of
    /// equal ones the last.
    int gives_way = 0;
};

struct RibbonTab {
    std::string_view name;
    std::vector<RibbonPanel> panels;
};
const std::vector<RibbonTab>& ribbon_tabs();

}  // namespace quv::ui
