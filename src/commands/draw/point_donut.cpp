/*
 * Places points or donuts one after another until the user finishes. Donuts share one pair of
 * diameters, which is asked for once and remembered as the defaults for the next run.
 */
#include "base/numbers.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {

Conversation point(CommandStart) {
    Prompt next = ask::point("Specify a point:").enter_ends();
    for (;;) {
        Answer a = co_await next;
        a.edit().add_new_entity(Point{a.point()});
    }
}

Conversation donut(CommandStart start) {
    const auto ask_diameter = [](const char* question, double usual) {
        return ask::number(question).with_default(usual, format_fixed_decimals(usual, 4));
    };
    const double outer_before = start.memory.donut_outer;
    Prompt next = ask_diameter("Specify inside diameter of donut <{}>:", start.memory.donut_inner)
                      .at_least(0);
    const double inner = (co_await next).number();
    next = ask_diameter("Specify outside diameter of donut <{}>:", outer_before)
               .above(inner, "The outside diameter must be more than the inside diameter.");
    Answer a = co_await next;
    const double outer = a.number();
    // Both values are stored only after both questions are answered, so leaving earlier keeps the
    // old defaults.
    a.here().memory.donut_inner = inner;
    a.here().memory.donut_outer = outer;

    next = ask::point("Specify center of donut or press Enter to finish:").enter_ends();
    // The shape takes radii, so the diameters 10 and 20 become 5 and 10.
    next.preview = [=](P cursor) { return preview_shapes(Donut{cursor, inner / 2, outer / 2}); };
    for (;;) {
        a = co_await next;
        a.edit().add_new_entity(Donut{a.point(), inner / 2, outer / 2});
    }
}

}  // namespace quv::commands
