#pragma once

#include <string>
#include <string_view>

#include "app/input/shortcuts.h"
#include "app/interface/interface_options.h"
#include "base/text.h"

namespace quv::ui {

/// A button of the quick access toolbar, which is a part of the title row.
struct QuickButton {
    InterfaceOption option;
    std::string_view icon, label, command;

    /// Returns the label and the shortcut, such as "Save  Ctrl+S".
    std::string tooltip() const { return message("{}  {}", label, shortcuts::of(command)); }
};
inline constexpr QuickButton quick_access[]{
    {"qat-NEW", "new", "New", "NEW"},     {"qat-OPEN", "open", "Open", "OPEN"},
    {"qat-SAVE", "save", "Save", "SAVE"}, {"qat-SAVEAS", "saveas", "Save As", "SAVEAS"},
    {"qat-PLOT", "plot", "Plot", "PLOT"}, {"qat-UNDO", "undo", "Undo", "UNDO"},
    {"qat-REDO", "redo", "Redo", "REDO"},
};

}  // namespace quv::ui
