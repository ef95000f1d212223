#pragma once

#include <string>
#include <string_view>

#include "app/input/shortcuts.h"
#include "base/text.h"

namespace quv::ui {

/// A button of the title row.
struct QuickButton {
    std::string_view icon, label, command;

    /// "Save  Ctrl+S"
    std::string tooltip() const { return message("{}  {}", label, shortcuts::of(command)); }
    /// The interface option that leaves it out.
    std::string hidden_by() const { return message("qat-{}", command); }
};
inline constexpr QuickButton quick_access[]{
    {.icon = "new", .label = "New", .command = "NEW"},
    {.icon = "open", .label = "Open", .command = "OPEN"},
    {.icon = "save", .label = "Save", .command = "SAVE"},
    {.icon = "saveas", .label = "Save As", .command = "SAVEAS"},
    {.icon = "plot", .label = "Plot", .command = "PLOT"},
    {.icon = "undo", .label = "Undo", .command = "UNDO"},
    {.icon = "redo", .label = "Redo", .command = "REDO"},
};

}  // namespace quv::ui
