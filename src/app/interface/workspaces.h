#pragma once

#include <array>
#include <string_view>

#include "app/interface/interface_options.h"

namespace quv {

class App;

/// A named choice of how much of the interface shows around the drawing.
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
/// Returns the workspace that comes closest to what shows now.
const Workspace& current(const App& app);
void use(App& app, const Workspace& workspace);

}  // namespace workspaces
}  // namespace quv
