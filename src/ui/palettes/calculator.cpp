#include "app/dialogs/calculator.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "ui/palettes/palettes.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {

void calculator(Frame& frame) {
    App& app = frame.app;
    Calculator& calculator = *app.calculator;
    if (!calculator.open) return;
    // The calculator opens with its upper edge this far above the lower edge of the canvas. The
    // command line covers the lowest part of the canvas, so the calculator stands above it. The
    // Quick Properties window still has room above the calculator.
    constexpr float above_command_line = 250;
    const ScreenRect& room = frame.free;  // the canvas, or the start page
    const float top = std::max(room.bottom - above_command_line, room.top + 12);
    const FloatingWindow window("calculator", {.place = {end_of_small_windows(app, room), top},
                                               .pivot = {1, 0},
                                               .width = 320,
                                               .least = {240, 60},
                                               .movable = true,
                                               .within = room,
                                               .on_top = true});
    {
        const Row row;
        text("Calculator");
        spring();
        if (icon_button("", "Close Calculator", {.shown = "×"})) calculator.open = false;
    }
    muted_text("Arithmetic: +  -  *  /  and parentheses");
    field("Expression", calculator.expression,
          {.take_focus = std::exchange(calculator.appears, false),
           .returns_each_change = true,
           .for_number = true});
    const bool is_done = ended_by_enter();
    const Result<double> value = quv::calculator::value_of(calculator.expression);
    if (!value) {
        if (is_done) go_on_typing();
        return text(value.reason(), {.color = theme::muted});
    }

    const std::string result = format_shortest(*value);
    text(message("= {}", result), {.size = TextSize::Large});
    const Row row;
    if (button("Use in command line", {.style = ButtonLook::Main}) || is_done) {
        quv::calculator::use_in_command_line(app, result);
        frame.ui.line.begin_anew();
    }
    if (button("Copy result")) frame.window.set_clipboard(result);
}

}  // namespace quv::ui
