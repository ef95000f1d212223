/*
 * Derives the workspace from the interface's present state, so no choice is stored that could
 * disagree with it.
 */
#include "app/interface/workspaces.h"

#include "app/app.h"
#include "app/interface/palettes.h"

namespace quv {

const Workspace& workspaces::current(const App& app) {
    const bool only_tabs = app.interface->ribbon == RibbonMode::Tabs;
    // Equal flags mean the first workspace's arrangement, or tabs with open palettes, which no
    // workspace has.
    if (only_tabs == app.palettes->open) return all[0];
    return all[only_tabs ? 1 : 2];
}

void workspaces::use(App& app, const Workspace& workspace) {
    app.interface->clean_screen = false;
    app.interface->ribbon = workspace.ribbon;
    app.palettes->open = workspace.palettes;
}

}  // namespace quv
