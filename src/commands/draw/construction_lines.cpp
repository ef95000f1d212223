/*
 * Draws lines or rays through one base point and further picked points until the user finishes.
 * Each is stored as a finite line with far ends, and a flag tells rays from lines.
 */
#include "base/json.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/stored_names.h"

namespace quv::commands {
namespace {

constexpr double reach = 100000;  // distance from the base point to the stored ends

std::optional<Line> line_through(P base, P through, bool ray) {
    if (distance(base, through) < 1e-12) return {};
    // From (0, 0) through (3, 4), the factor is 100000 / 5 and `way` is (60000, 80000). Its length
    // does not depend on how far away the point was picked.
    const P way = (through - base) * (reach / distance(base, through));
    return Line{ray ? base : base - way, base + way};
}

}  // namespace

Conversation construction_line(CommandStart start) {
    const bool ray = start.name == "RAY";
    Prompt next = ask::point(ray ? "Specify start point:" : "Specify a point:").enter_ends();
    const P base = (co_await next).point();
    next = ask::point("Specify through point (Enter to finish):").from(base).enter_ends();
    next.preview = [=](P cursor) { return preview_shapes(line_through(base, cursor, ray)); };
    for (;;) {
        Answer a = co_await next;
        const auto line = line_through(base, a.point(), ray);
        if (!line) continue;
        // The properties are set before add_entity, because the entity is moved away there.
        Entity entity = a.edit().new_entity(*line);
        entity.props.set("inf", 1);
        entity.props.set_flag(stored::construction_ray, ray);
        a.edit().add_entity(std::move(entity));
    }
}

}  // namespace quv::commands
