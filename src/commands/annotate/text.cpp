/*
 * Asks for a start point, a height and a rotation, and then for lines of text until the user
 * presses Enter. Each stage is a coroutine that passes its results by value to the next one with
 * continue_with and then ends, so no stage may keep references to the locals of an earlier one.
 */
#include "commands/old_prompts.h"

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"

namespace quv::commands {
namespace {

constexpr double line_pitch = 1.6;  // in text heights

/// Each text is an object of its own; the next one stands below it.
Conversation write_lines(Text line) {
    Prompt next = old_ask::text("Enter text:");
    for (;;) {
        next.base = line.p;
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (!a.text()) {
            a.refuse();
            continue;
        }
        line.s = *a.text();
        a.edit().add_new_entity(line);
        // Moves at a right angle to the writing direction, so rotated lines stay parallel. With
        // height 2.5 and no rotation, the next line starts 2.5 * 1.6 = 4 units lower.
        line.p = line.p - left_of(at_angle(line.rot)) * (line.h * line_pitch);
        next.text = "Enter next line of text or press Enter to finish:";
    }
}

Conversation text_at(P start, double height) {
    Prompt ask_height =
        old_ask::distance(message("Specify height <{}>:", format_fixed_decimals(height, 4)));
    ask_height.base = start;
    // Enter keeps the height that was passed in. A height of 0 or less is refused and asked for
    // again, so the loop can't end with one that the user entered.
    for (bool asking = true; asking;) {
        OldAnswer a = co_await ask_height;
        if (a.enter()) break;
        if (const auto wanted = a.take_distance(start)) {
            height = *wanted;
            asking = height <= 0;
            if (asking) a.refuse();
        }
    }
    Prompt ask_rotation = old_ask::distance("Specify rotation angle in degrees <0>:");
    ask_rotation.base = start;
    for (;;) {
        OldAnswer a = co_await ask_rotation;
        double rotation = 0;
        // A number is taken as degrees and stored in radians, so 90 becomes pi / 2. A point gives
        // the direction from the start point to it. Enter leaves the rotation at 0.
        if (a.number()) {
            rotation = *a.number() * pi / 180;
        } else if (a.point()) {
            rotation = direction(*a.point() - start);
        } else if (!a.enter()) {
            a.refuse();
            continue;
        }
        a.continue_with(write_lines({.p = start, .h = height, .rot = rotation}));
        co_return;
    }
}

}  // namespace

Conversation single_line_text(CommandStart start) {
    const double usual = start.document.setting_f64("textH", 2.5);
    Prompt next = old_ask::point("Specify start point of text:");
    for (;;) {
        OldAnswer a = co_await next;
        if (const auto point = a.take_point()) {
            // A stored height of 0 or less is replaced here, because text_at accepts its default
            // on Enter without checking it.
            a.continue_with(text_at(*point, usual > 0 ? usual : 2.5));
            co_return;
        }
    }
}

}  // namespace quv::commands
