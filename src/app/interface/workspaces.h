#pragma once

#include <array>
#include <string_view>

#include "app/interface/interface_options.h"

namespace quv {

class App;

/// A named arrangement of the interface: how much of the ribbon is visible, and whether the panel
/// beside the canvas is open.
struct Workspace {
    std::string_view name;
    RibbonMode ribbon;
    bool palettes;
};

namespace workspaces {

inline constexpr std::array<Workspace, 3> all{{
    {"Drafting & Annotation", RibbonMode::Full, false},
    {"Large Canvas", RibbonMode::Tabs, false},
    {"Drafting with Palettes", RibbonMode::Full, true},
}};
/// Returns the workspace that comes closest to the present arrangement of the interface.
const Workspace& current(const App& app);
void use(App& app, const Workspace& workspace);

}  // namespace workspaces
}  // namespace quv
