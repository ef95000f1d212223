#include <cmath>

#include "app/input/command_line.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/chosen_lengths.h"
#include "model/direction_text.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {
namespace {

const ImVec2 beside_cursor{16, 14};

/// Returns the text that is shown beside the pointer. With a base point, this is the distance and
/// direction from there, such as "12.50 < 30.0°". While the user draws a rectangle, it is the size
/// of the rectangle. Without a base point, it is the coordinates of the pointer.
std::string read_only_value(const App& app, const UnitFormat& format) {
    const auto length = [&](double value) {
        return units::format_length(format, value, format.precision);
    };
    const P at = app.cursor->point.at;
    const Prompt& prompt = app.active->command.prompt();
    const auto& base = prompt.base;
    if (!base) return message("{}, {}", length(at.x), length(at.y));
    if (prompt.spans_rectangle()) {
        const P sides = canvas::rectangle_size(*base, at, prompt.turned);
        return message("{} x {}", length(std::abs(sides.x)), length(std::abs(sides.y)));
    }
    return message("{} < {}°", length(distance(*base, at)), direction_text(at - *base, 1));
}

}  // namespace

void paint_dynamic_input(const Overlay& overlay) {
    const App& app = overlay.app;
    if (!app.active || !app.cursor->pointer) return;
    ImVec2 at{app.cursor->pointer->x + beside_cursor.x, app.cursor->pointer->y + beside_cursor.y};
    const UnitFormat format = display_units(app.space().doc);
    const std::string held = tracking_text(app.cursor->point, format);
    if (!app.aids->dynamic_input) {
        if (!held.empty()) paint_badge(overlay, at, held);
        return;
    }
    const std::string& typed = app.command_line->input;
    if (const auto& locked = app.aids->locked_length) {
        const std::string length = units::format_length(format, *locked, format.precision);
        at.x = paint_badge(overlay, at, length, true).right + 3;
    }
    if (!typed.empty()) {
        paint_badge(overlay, at, typed, true);
    } else if (!held.empty()) {
        paint_badge(overlay, at, held);
    } else if (app.cursor->task == PointerTask::GivePoint) {
        paint_badge(overlay, at, read_only_value(app, format));
    }
}

}  // namespace quv::ui
