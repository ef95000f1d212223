#include "commands/old_prompts.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/inquiry/measuring.h"

namespace quv::commands {
namespace {

std::string four(double value) { return format_fixed_decimals(value, 4); }

}  // namespace

Conversation dist(CommandStart) {
    std::optional<P> first, second;
    Prompt ask_first = old_ask::point("Specify first point:");
    while (!first) {
        OldAnswer a = co_await ask_first;
        first = a.take_point();
    }
    Prompt ask_second = old_ask::point_from("Specify second point:", *first);
    while (!second) {
        OldAnswer a = co_await ask_second;
        second = a.take_point();
        if (second) a.say(distance_line(*first, *second, four));
    }
}

Conversation id(CommandStart) {
    Prompt next = old_ask::point("Specify point:");
    for (;;) {
        OldAnswer a = co_await next;
        if (const auto p = a.take_point()) {
            a.say(message("X = {}     Y = {}     Z = {}", four(p->x), four(p->y), four(0)));
            co_return;
        }
    }
}

namespace {

struct Describe {
    std::string operator()(const Line& line) const {
        return message("from ({}, {}) to ({}, {}), length {}", four(line.a.x), four(line.a.y),
                       four(line.b.x), four(line.b.y), four(distance(line.a, line.b)));
    }
    std::string operator()(const Circle& circle) const {
        return message("center ({}, {}), radius {}, area {}", four(circle.c.x), four(circle.c.y),
                       four(circle.r), four(pi * circle.r * circle.r));
    }
    std::string operator()(const Arc& arc) const {
        return message("center ({}, {}), radius {}, from {}° to {}°", four(arc.c.x), four(arc.c.y),
                       four(arc.r), degrees_text(arc.a1), degrees_text(arc.a2));
    }
    std::string operator()(const Pline& pline) const {
        return message("{} vertices{}", pline.pts.size(), pline.closed ? ", closed" : "");
    }
    std::string operator()(const Text& text) const {
        return message("\"{}\" height {}", replace_all(text.s, "\n", " "), four(text.h));
    }
    std::string operator()(const Insert& insert) const {
        return message("block {} at ({}, {})", insert.name.view(), four(insert.p.x),
                       four(insert.p.y));
    }
    std::string operator()(const auto&) const { return {}; }
};

}  // namespace

Conversation list(CommandStart) {
    constexpr std::size_t most = 50;
    Prompt next = old_ask::objects();
    OldAnswer a = co_await next;
    if (!a.selection()) co_return;
    const Picks& picks = *a.selection();
    for (std::size_t i = 0; i < std::min(most, picks.size()); ++i) {
        const Entity* entity = a.document().entity(picks[i]);
        if (!entity) continue;
        a.say(message("{} on layer {}: {}", entity->display_name(),
                      a.document().layer_of(*entity).name, std::visit(Describe{}, entity->geom)));
    }
    if (picks.size() > most) a.say(message("...and {} more.", picks.size() - most));
}

namespace {

/// The sum that Add and Subtract keep.
struct Sum {
    double total = 0;
    int sign = 0;  // 0: one area alone, which ends the command

    /// Reports an area; whether the command goes on.
    bool report(const OldAnswer& a, const Extent& extent) {
        std::string line = message("Area = {}", four(extent.area));
        if (extent.perimeter) line += message(", Perimeter = {}", four(*extent.perimeter));
        a.say(std::move(line));
        if (sign == 0) return false;
        total += sign * extent.area;
        a.say(message("Total area = {}", four(total)));
        return true;
    }
};

Prompt next_question(const std::vector<P>& corners, bool of_object) {
    if (of_object) return old_ask::object("Select a closed object:");
    if (corners.empty()) {
        Prompt next = old_ask::point("Specify first corner or");
        next.options = {"Object", "Add", "Subtract"};
        return next;
    }
    Prompt next = old_ask::point_from("Specify next point or press Enter:", corners.back());
    next.preview = [corners](P cursor) { return closed_through(corners, cursor); };
    return next;
}

}  // namespace

Conversation area(CommandStart) {
    constexpr std::string_view refusal = "Select an object or enter at least three points.";
    Sum sum;
    std::vector<P> corners;
    bool of_object = false;
    for (;;) {
        Prompt next = next_question(corners, of_object);
        OldAnswer a = co_await next;
        std::optional<Extent> extent;
        if (a.point()) {
            corners.push_back(*a.point());
        } else if (a.chose("Object")) {
            of_object = true;
        } else if (a.chose("Add") || a.chose("Subtract")) {
            sum.sign = a.chose("Add") ? 1 : -1;
        } else if (a.enter() && corners.empty()) {
            co_return;
        } else if (a.enter() && corners.size() > 2) {
            extent = extent_of(corners);
        } else if (a.object() && of_object) {
            const auto measured = extent_of(a.document(), a.object()->index);
            if (measured) {
                extent = *measured;
            } else {
                a.refuse(measured.reason());
            }
        } else {
            a.refuse(refusal);
        }
        if (!extent) continue;
        if (!sum.report(a, *extent)) co_return;
        corners.clear();
        of_object = false;
    }
}

}  // namespace quv::commands
