#include "base/text.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

struct QuickButton {
    std::string_view label, command, tooltip;
};
constexpr QuickButton quick_access[]{
    {"New", "NEW", "New drawing · Ctrl+N"}, {"Open", "OPEN", "Open a drawing · Ctrl+O"},
    {"Save", "SAVE", "Save · Ctrl+S"},      {"Undo", "UNDO", "Undo · Ctrl+Z"},
    {"Redo", "REDO", "Redo · Ctrl+Y"},
};

std::string title_text(const Drawing& drawing) {
    if (drawing.block) return message("Block Editor - {}", drawing.block->name);
    return message("{}   {}{}{}", program_title, drawing.name(), drawing.path ? ".quvcad" : "",
                   drawing.has_unsaved_changes() ? "*" : "");
}

}  // namespace

void title_row(Frame& frame) {
    const Panel panel("title", frame.take_top(36), {theme::strip, {8, 5}});
    const Row row({.gap = 2});
    for (const QuickButton& quick : quick_access) {
        if (button(quick.label,
                   {.style = ButtonLook::Flat, .color = theme::muted, .tooltip = quick.tooltip})) {
            frame.ui.chosen_command = quick.command;
        }
    }
    spring();
    text(title_text(frame.app.drawing()));
    spring();
}

}  // namespace quv::ui
