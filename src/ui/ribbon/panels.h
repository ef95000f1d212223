#pragma once

#include <cstddef>
#include <string_view>
#include <vector>

#include "app/interface/tools.h"
#include "ui/frame/frame.h"

// The contents of the ribbon: its tabs, their panels, and the tools in these.
namespace quv::ui {

using Tools = std::vector<const Tool*>;

/// The tools of a panel, sorted by the shape of their buttons (`ToolLook::Shape`).
struct PanelTools {
    Tools large, lines, icons;
    bool empty() const { return large.empty() && lines.empty() && icons.empty(); }
};
/// The tools of a panel, written as names of commands: {.large = "LINE ARC"}.
struct WrittenTools {
    std::string_view large = {}, lines = {}, icons = {};
};
PanelTools tools_of(const WrittenTools& written);

/// Widgets beside the tools of a panel, such as the list for choosing the current layer.
struct PanelControls {
    float width;
    void (*lay_out)(Frame&);
    const PanelControls* compact = nullptr;  // narrower widgets for a compact panel, or null
};
extern const PanelControls layer_controls, property_controls;

struct RibbonPanel {
    std::string_view title, icon;
    PanelTools full = {}, compact = {};  // an empty `compact` means: no compact form
    Tools all = {};                      // all tools, for the menu below the panel
    const PanelControls* controls = nullptr;
    /// The order in which panels shrink when the ribbon is too narrow: the panel with the highest
    /// number first. Of panels with the same number, the last one shrinks first.
    int shrink_priority = 0;
};

struct RibbonTab {
    std::string_view name;
    std::vector<RibbonPanel> panels;
};
const std::vector<RibbonTab>& ribbon_tabs();

}  // namespace quv::ui
