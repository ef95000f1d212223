/*
 * Asks for two opposite corners and hands the box between them to the application.
 */
#include <cmath>

#include "commands/conversations.h"

namespace quv::commands {

Conversation plot_window(CommandStart) {
    Prompt ask_first = ask::point("Specify first corner of the plot window:").enter_ends();
    const P first = (co_await ask_first).point();

    Prompt ask_second = ask::opposite_corner("Specify opposite corner:", first).enter_ends();
    for (;;) {
        const Answer a = co_await ask_second;
        const P size = a.point() - first;
        // Corners (0, 0) and (5, 0) give a height of 0 and are refused. The first corner is kept,
        // and the second is asked for again.
        if (std::min(std::abs(size.x), std::abs(size.y)) >= 1e-9) {
            a.ask_app(PlotWindowPicked{BBox::around(first, a.point())});
            co_return;
        }
        a.refuse("The window needs a width and a height.");
    }
}

}  // namespace quv::commands
