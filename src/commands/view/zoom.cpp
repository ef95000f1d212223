/*
 * Turns the answer to the zoom prompt into one request to the app. A point becomes the first
 * corner of a window and leads to a second prompt, Extents is passed on directly, and the other
 * answers are reduced to a factor. Input that gives no positive factor is refused and asked for
 * again.
 */
#include "base/numbers.h"
#include "commands/conversations.h"

namespace quv::commands {
namespace {

Conversation window_from(P first) {
    Prompt next = ask::opposite_corner("Specify opposite corner:", first).to(Goal::Window);
    Answer a = co_await next;
    a.ask_app(ZoomWindow{BBox::around(first, a.point()), true});
}

/// Reads a zoom factor such as "2x". Returns nothing if the text is no zoom factor.
std::optional<double> read_factor(std::string_view text) {
    if (!text.ends_with('x') && !text.ends_with('X')) return {};
    text.remove_suffix(1);
    return parse_number(text);
}

// A typed 2, the text "2x" and the option In all give 2.
std::optional<double> factor_of(const Answer& a) {
    if (a.chose("In")) return 2;
    if (a.chose("Out")) return 0.5;
    return a.is_number() ? a.number() : read_factor(a.text());
}

}  // namespace

Conversation zoom(CommandStart) {
    Prompt next = ask::distance("Specify corner of window, enter a scale factor (nX), or",
                                {"Extents", "In", "Out"})
                      .to(Goal::Choice)
                      .with_default("Extents");
    next.takes.factor = true;
    for (;;) {
        Answer a = co_await next;
        if (a.is_point()) co_return co_await window_from(a.point());
        if (a.chose("Extents")) co_return a.ask_app(ZoomExtents{});
        const auto factor = factor_of(a);
        // An empty optional compares less than 0, so this one test turns away unreadable text as
        // well as zero and negative factors; the refusal below then tells them apart.
        if (factor > 0) co_return a.ask_app(ZoomBy{*factor});
        a.refuse(factor ? "Zoom factor must be positive." : bad_input);
    }
}

}  // namespace quv::commands
