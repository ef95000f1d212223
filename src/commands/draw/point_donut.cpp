#include "commands/old_prompts.h"

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {

Conversation point(CommandStart) {
    Prompt next = old_ask::point("Specify a point:");
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (const auto at = a.take_point()) a.edit().add_new_entity(Point{*at});
    }
}

namespace {

Conversation place_donuts(double inner, double outer) {
    Prompt next = old_ask::point("Specify center of donut or press Enter to finish:");
    next.preview = [=](P cursor) { return shown(Donut{cursor, inner / 2, outer / 2}); };
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (const auto center = a.take_point()) {
            a.edit().add_new_entity(Donut{*center, inner / 2, outer / 2});
        }
    }
}

std::string with_default(std::string_view question, double value) {
    return message("{} <{}>:", question, format_fixed_decimals(value, 4));
}

}  // namespace

Conversation donut(CommandStart start) {
    double inner = start.memory.donut_inner, outer = start.memory.donut_outer;
    Prompt ask_inner = old_ask::number(with_default("Specify inside diameter of donut", inner));
    for (bool asking = true; asking;) {
        OldAnswer a = co_await ask_inner;
        if (a.number() && *a.number() >= 0) inner = *a.number();
        asking = !(a.enter() || (a.number() && *a.number() >= 0));
        if (asking) a.refuse();
    }
    Prompt ask_outer = old_ask::number(with_default("Specify outside diameter of donut", outer));
    for (;;) {
        OldAnswer a = co_await ask_outer;
        const double wanted = a.number() ? *a.number() : outer;
        if (!a.number() && !a.enter()) {
            a.refuse();
        } else if (wanted <= inner) {
            a.refuse("The outside diameter must be more than the inside diameter.");
        } else {
            a.here().memory.donut_inner = inner;
            a.here().memory.donut_outer = wanted;
            a.continue_with(place_donuts(inner, wanted));
            co_return;
        }
    }
}

}  // namespace quv::commands
