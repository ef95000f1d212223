/*
 * Asks for a box and a text, and adds the text to the drawing with the width of the box. The
 * alignment can be chosen any number of times before the second corner is given, and the last
 * choice counts. A blank text ends the command without adding anything.
 */
#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "commands/annotate/writing.h"
#include "commands/conversations.h"
#include "model/editable_text.h"
#include "model/styles/style_records.h"

namespace quv::commands {
namespace {

/// Returns an empty text that is as wide as the box between two corners, and begins at the upper
/// edge of this box.
Text text_in_box(P corner, P opposite, TextAlign align, double height) {
    const double left = std::min(corner.x, opposite.x);
    Text text;
    text.h = height;
    // At least one text height, so that two corners above each other still leave some width.
    text.mw = std::max(std::abs(opposite.x - corner.x), height);
    text.align = align;
    // Relies on Left, Center and Right being 0, 1 and 2: a box from x = 10 to 30 gives 10, 20 or
    // 30.
    text.p = {left + text.mw * static_cast<double>(align) / 2,
              std::max(corner.y, opposite.y) - height};
    return text;
}

}  // namespace

Conversation multiline_text(CommandStart) {
    Prompt next = ask::point("Specify first corner:").enter_ends();
    const P corner = (co_await next).point();
    next = ask::opposite_corner("Specify opposite corner or", corner, {"Left", "Center", "Right"})
               .enter_ends();
    TextAlign align = TextAlign::Left;
    Answer a = co_await next;
    while (!a.is_point()) {
        align = a.chose("Right")    ? TextAlign::Right
                : a.chose("Center") ? TextAlign::Center
                                    : TextAlign::Left;
        a = co_await next;
    }
    const double height = styles::text_height(a.document());
    Geom text = text_in_box(corner, a.point(), align, height);

    next = ask::drawing_text("Enter text:").enter_ends();
    next.edit_text = "";
    a = co_await next;
    // A view into the answer, so `a` must not be assigned again before the text is set.
    const std::string_view typed = trim_end(a.text());
    if (typed.empty()) co_return;
    geom::set_text(text, typed);
    a.edit().add_new_entity(std::move(text));
    tell_of_small_text(a, height);
}

}  // namespace quv::commands
