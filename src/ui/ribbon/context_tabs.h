#pragma once

#include "ui/ribbon/panels.h"

// Tabs that come and go with what the user is about.
namespace quv::ui {

/// The one that is called for now; null without one.
const RibbonTab* context_tab(App& app);

// --- each in a file of its own ---------------------------------------------------

RibbonTab block_editor_tab();
RibbonTab hatch_tab(std::string_view name);
RibbonTab text_editor_tab();
RibbonTab dimension_tab();

/// The last panel of a tab for selected objects.
RibbonPanel close_editor_panel();

}  // namespace quv::ui
