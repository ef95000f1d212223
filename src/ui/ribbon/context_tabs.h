#pragma once

#include "ui/ribbon/panels.h"

// Context tabs: ribbon tabs that only show during certain work, such as "Hatch Editor" while
// hatches are selected.
namespace quv::ui {

/// Returns the context tab for what the user is doing now; null if no context tab is needed.
const RibbonTab* context_tab(App& app);

// --- the tabs, each in a file of its own -----------------------------------------

RibbonTab block_editor_tab();
RibbonTab hatch_tab(std::string_view name);
RibbonTab text_editor_tab();
RibbonTab dimension_tab();

/// Returns the last panel of a context tab for selected objects. It has a button that closes the
/// tab.
RibbonPanel close_editor_panel();

}  // namespace quv::ui
