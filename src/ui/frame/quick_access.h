#pragma once

#include <string>
#include <string_view>

#include "base/text.h"

namespace quv::ui {

/// A button of the title row.
struct QuickButton {
    std::string_view icon, label, command, tooltip;

    /// The interface option that leaves it out.
    std::string hidden_by() const { return message("qat-{}", command); }
};
inline constexpr QuickButton quick_access[]{
    {.icon = "new", .label = "New", .command = "NEW", .tooltip = "New  Ctrl+N"},
    {.icon = "open", .label = "Open", .command = "OPEN", .tooltip = "Open  Ctrl+O"},
    {.icon = "save", .label = "Save", .command = "SAVE", .tooltip = "Save  Ctrl+S"},
    {.icon = "saveas", .label = "Save As", .command = "SAVEAS", .tooltip = "Save As  Ctrl+Shift+S"},
    {.icon = "plot", .label = "Plot", .command = "PLOT", .tooltip = "Plot  Ctrl+P"},
    {.icon = "undo", .label = "Undo", .command = "UNDO", .tooltip = "Undo  Ctrl+Z"},
    {.icon = "redo", .label = "Redo", .command = "REDO", .tooltip = "Redo  Ctrl+Y"},
};

}  // namespace quv::ui
