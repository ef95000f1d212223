#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "commands/conversations.h"
#include "model/blocks/annotated_blocks.h"
#include "model/blocks/blocks.h"
#include "model/geometry/path.h"

// DIVIDE and MEASURE place points, or references to a block, along an object.
namespace quv::commands {
namespace {

/// The object that is placed at each location along the path: a reference to a block, or a point if
/// there is no block.
struct Mark {
    std::optional<SharedText> block;
    bool aligned = true;
};

/// The distances from the start of a path at which marks are placed. They are `step` times each
/// whole number from `first` to `end` - 1.
struct Spacing {
    double step = 0;
    std::size_t first = 1, end = 1;
};

/// Finds points on a path by their distance from its start.
class Walk {
  public:
    explicit Walk(const Path& path) : path_(path) {}

    /// Returns the point at a distance from the start of the path, and the direction of the path at
    /// this point. Each call needs the same or a larger distance than the call before.
    std::pair<P, P> to(double distance) {
        while (distance > passed_ + now().length() && segment_ + 1 < path_.segs.size()) {
            passed_ += now().length();
            ++segment_;
        }
        const double share = std::clamp((distance - passed_) / now().length(), 0.0, 1.0);
        const P at = now().at(share);
        if (!now().arc) return {at, unit_towards(now().a, now().b)};
        const P outwards = at_angle(now().start + share * now().sweep);
        return {at, left_of(outwards) * (now().sweep < 0 ? -1 : 1)};
    }

  private:
    const PathSeg& now() const { return path_.segs[segment_]; }
    const Path& path_;
    std::size_t segment_ = 0;
    double passed_ = 0;
};

Result<Spacing> equal_parts(const Path& path, double length, double count) {
    if (count < 2 || count > 32767 || count != std::floor(count)) {
        return Failure{"Enter a whole number of segments from 2 to 32767."};
    }
    return Spacing{length / count, path.closed ? 0u : 1u, static_cast<std::size_t>(count)};
}

Result<Spacing> equal_steps(double length, double step) {
    const double count = path::count_steps(length, step, path::StepToEnd::LeftOut);
    if (count > 100'000) {
        return Failure{"More than 100,000 placements. Increase spacing. Nothing placed."};
    }
    return Spacing{step, 1, static_cast<std::size_t>(count) + 1};
}

std::size_t set_marks(const Answer& a, const Path& path, const Spacing& spacing, const Mark& mark) {
    EditContext& edit = a.edit();
    // All marks are copies of this entity. So `add_scale_to_new_blocks`, which is slow for a large
    // block, is called only once.
    Entity next = edit.new_entity(mark.block ? Geom(Insert{.name = *mark.block}) : Geom(Point{}));
    annotate::add_scale_to_new_blocks(edit, *a.here().whole_drawing, {&next, 1});
    Walk walk(path);
    for (std::size_t k = spacing.first; k < spacing.end; ++k) {
        const auto [at, along] = walk.to(static_cast<double>(k) * spacing.step);
        if (Insert* insert = std::get_if<Insert>(&next.geom)) {
            insert->p = at;
            insert->rot = mark.aligned ? direction(along) : 0;
        } else {
            next.geom = Point{at};
        }
        edit.add_entity(next);
    }
    return spacing.end - spacing.first;
}

Conversation ask_block(Mark& mark) {
    Prompt ask_name = ask::text("Enter block name:").enter_ends();
    while (!mark.block) {
        Answer a = co_await ask_name;
        const BlockMap::Entry* found = blocks::find_typed(a.document().blocks, trim(a.text()));
        found ? void(mark.block = found->name) : a.refuse("Block not found.");
    }
    Prompt ask_turn =
        ask::option("Align block with object? <Yes>", {"Yes", "No"}).with_default("Yes");
    mark.aligned = (co_await ask_turn).chose("Yes");
}

/// Returns the path along which marks are placed. If `from` is given, the path begins at its end
/// that is nearest to this point.
Path course_of(const Entity& entity, std::optional<P> from) {
    Path path = path::from_entity_sampled(entity).value_or(Path());
    std::erase_if(path.segs, [](const PathSeg& segment) { return !(segment.length() > 0); });
    const bool turned = from && !path.closed && !path::start_is_nearer(path, *from);
    return turned ? path::reversed(path) : path;
}

bool is_finite_path(const Document&, const Entity& entity) {
    return !entity.is_construction_line() && path::from_entity_sampled(entity);
}

}  // namespace

Conversation spaced_points(CommandStart start) {
    constexpr PickRule a_path{is_finite_path,
                              "Pick a finite line, polyline, arc, circle, ellipse or spline."};
    const bool measures = start.name == "MEASURE";
    Prompt ask_object =
        ask::object(measures ? "Select object to measure:" : "Select object to divide:")
            .that_is({a_path})
            .enter_ends();
    const PickedObject picked = (co_await ask_object).object();
    Mark mark;
    for (;;) {
        Prompt next =
            ask::number(measures ? "Specify length of segment:" : "Enter number of segments:")
                .enter_ends();
        if (!mark.block) next.options = {"Block"};
        Answer a = co_await next;
        if (a.chose("Block")) {
            co_await ask_block(mark);
            continue;
        }
        // The user may have erased or changed the object while the command waited.
        const Entity* entity = a.document().entity(picked.index);
        if (!entity) {
            a.refuse("Object no longer exists.");
            continue;
        }
        const Path path = course_of(*entity, measures ? std::optional(picked.at) : std::nullopt);
        const double length = path::length(path.segs);
        if (!(length > 0) || !std::isfinite(length) || !(a.number() > 0)) {
            a.refuse("Use a positive length or segment count.");
            continue;
        }
        const Result<Spacing> spacing =
            measures ? equal_steps(length, a.number()) : equal_parts(path, length, a.number());
        if (!spacing) {
            a.refuse(spacing.reason());
            continue;
        }
        const std::size_t count = set_marks(a, path, *spacing, mark);
        co_return a.say(
            message("{} {}{} placed.", count, mark.block ? "block" : "point", plural(count)));
    }
}

}  // namespace quv::commands
