#include "commands/old_prompts.h"

#include "base/numbers.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {
namespace {

Conversation window_from(P first) {
    Prompt next = old_ask::opposite_corner("Specify opposite corner:", first);
    next.preview = [first](P c) {
        return closed_through({first, {c.x, first.y}, c}, {first.x, c.y});
    };
    for (;;) {
        OldAnswer a = co_await next;
        if (const auto second = a.take_point()) {
            a.ask_app(ZoomWindow{BBox::around(first, *second), true});
            co_return;
        }
    }
}

/// "2x"
std::optional<double> read_factor(std::string_view text) {
    if (!text.ends_with('x') && !text.ends_with('X')) return {};
    text.remove_suffix(1);
    return parse_number(text);
}

}  // namespace

Conversation zoom(CommandStart) {
    Prompt next = old_ask::distance("Specify corner of window, enter a scale factor (nX), or");
    next.options = {"Extents", "In", "Out"};
    for (;;) {
        OldAnswer a = co_await next;
        if (a.point()) {
            a.continue_with(window_from(*a.point()));
            co_return;
        }
        if (a.enter() || a.chose("Extents")) {
            a.ask_app(ZoomExtents{});
            co_return;
        }
        std::optional<double> factor;
        if (a.chose("In")) factor = 2;
        if (a.chose("Out")) factor = 0.5;
        if (a.number() && *a.number() > 0) factor = *a.number();
        if (a.text()) factor = read_factor(*a.text());
        if (!factor) {
            a.refuse();
        } else if (*factor > 0) {
            a.ask_app(ZoomBy{*factor});
            co_return;
        } else {
            a.refuse("Zoom factor must be positive.");
        }
    }
}

}  // namespace quv::commands
