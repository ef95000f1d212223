#pragma once

#include <array>
#include <string_view>

#include "app/interface/interface_options.h"

namespace quv {

class App;

/// How much of the interface stands around the drawing.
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
/// The one that is nearest to what shows.
const Workspace& current(const App& app);
void use(App& app, const Workspace& workspace);

}  // namespace workspaces
}  // namespace quv
