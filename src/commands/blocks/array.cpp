#include <algorithm>
#include <cmath>

#include "base/json.h"
#include "base/numbers.h"
#include "commands/blocks/array_options.h"
#include "commands/blocks/named_block.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "display/scene/scene.h"
#include "model/blocks/array_values.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"
#include "model/geometry/path.h"
#include "model/settings.h"

// ARRAY, ARRAYRECT, ARRAYPOLAR and ARRAYPATH repeat objects. The objects become a block, and a
// single block reference shows this block in many places.
namespace quv::commands {
namespace {

constexpr std::string_view no_path =
    "Pick a line, polyline, arc, circle, ellipse or spline as the path.";

struct Items {
    Picks picks;
    BBox box;
    double size = 0;
};

struct Plan {
    decltype(ArrayDef::k) kind;
    P origin;  // base point of the block, in coordinates of the drawing
    P place;   // insertion point of the reference
};

/// Returns the bounding box of the objects. Construction lines are endless, so they are left out
/// unless there are no other objects.
BBox box_of(const Answer& a, const Picks& picks) {
    BBox all, sized;
    for (const EntityIndex index : picks) {
        const Entity* entity = a.document().entity(index);
        if (!entity) continue;
        const BBox box = a.here().scene.bounds(index);
        all.add(box);
        if (!entity->is_construction_line()) sized.add(box);
    }
    return sized.valid() ? sized : all;
}

/// Returns the larger side of a box. If the box is a single point, returns the spacing of the grid
/// instead, which suits the size of the drawing.
double size_of(const BBox& box, const Document& document) {
    const double size = std::max(box.width(), box.height());
    return size > 1e-9 ? size : setting::number(document.settings, "grid");
}

/// Rounds a length to four significant digits: 12.3456 becomes 12.35.
double rounded(double length) {
    const double digits = 3 - std::floor(std::log10(length));
    const double factor = std::pow(10, std::abs(digits));
    return digits >= 0 ? std::round(length * factor) / factor
                       : std::round(length / factor) * factor;
}

Plan in_rows(const Items& items) {
    // A horizontal line that was rotated may have a tiny height, which is a rounding error.
    const double none = geom::point_tolerance({items.box.min, items.box.max});
    const auto spacing = [&](double extent) {
        return rounded(1.5 * (extent > none ? extent : items.size));
    };
    const P corner = items.box.min;
    return {ArrayDef::Rect{4, 3, spacing(items.box.width()), spacing(items.box.height())}, corner,
            corner};
}

Plan around(const Items& items, P center) {
    return {ArrayDef::Polar{.n = 6, .b = items.box.center() - center}, center, center};
}

/// Adds points on an arc to the path of an array. The path consists of straight chords, and each
/// item of the array is rotated like the chord on which it lies. So the arc is divided into many
/// equal chords. The direction changes by `turn` at most from one chord to the next, which is too
/// little to see.
///
/// Evenly spread items mostly lie exactly where two chords meet. For example, if a quarter circle
/// has 360 chords and 5 items, there are 90 chords from one item to the next. To rotate these items
/// exactly, a very short chord is added at each such point. It has the direction of the arc at this
/// point.
void add_chords(const PathSeg& arc, double turn, std::vector<P>& points) {
    const double shares = std::max(std::ceil(std::abs(arc.sweep) / turn), 1.0);
    for (double i = 0; i <= shares; ++i) {
        for (const double beside : {-1e-3, 1e-3}) {
            points.push_back(arc.at(std::clamp((i + beside) / shares, 0.0, 1.0)));
        }
    }
}

std::vector<P> fine_chords(const Path& path) {
    constexpr double unseen = 0.25 * pi / 180, most_chords = 100'000;
    double sweeps = 0;
    for (const PathSeg& seg : path.segs) sweeps += std::abs(seg.sweep);
    std::vector<P> points;
    for (const PathSeg& seg : path.segs) {
        if (seg.arc) {
            add_chords(seg, std::max(unseen, sweeps / most_chords), points);
        } else {
            points.insert(points.end(), {seg.a, seg.b});
        }
    }
    points.erase(std::unique(points.begin(), points.end()), points.end());
    return points;
}

/// Returns the picked object as a path for an array. Returns nothing if the object can't be a path.
std::optional<tess::Chords> path_of(const Answer& a) {
    const Entity& entity = a.entity();
    if (entity.is_construction_line()) return {};
    if (const auto path = path::from_entity(entity)) {
        std::vector<P> points = fine_chords(*path);
        const bool returns = points.size() > 3 && geom::is_one_place(points.front(), points.back());
        return tess::Chords{std::move(points), path->closed || returns};
    }
    if (!entity.as<Ellipse>() && !entity.as<Spline>()) return {};
    const BBox box = a.here().scene.bounds(a.object().index);
    const double tolerance = std::max(std::max(box.width(), box.height()) / 1'000'000, 1e-9);
    auto outlines =
        tess::outlines(entity, a.here().scene.styles(a.document(), a.here().toggles), tolerance);
    if (outlines.empty() || outlines.front().points.size() < 2) return {};
    tess::Chords course = std::move(outlines.front());
    if (course.closed) course.points.push_back(course.points.front());
    return course;
}

Plan along(const Items& items, const tess::Chords& course, std::uint64_t path_id) {
    ArrayDef::Path path{.closed = course.closed, .path_id = path_id};
    const P start = course.points.front();
    for (const P point : course.points) path.pts.push_back(point - start);
    const double length = array_values::path_length(path), usual = 1.5 * items.size;
    path.sp = rounded(length > 0 ? std::min(usual, 0.5 * length) : usual);
    path.n = std::clamp<std::uint64_t>(array_values::items_to_end(path), 2, 1000);
    return {std::move(path), items.box.center(), start};
}

/// Returns the layer for the block reference that shows the array. This is "0" if any object lies
/// on the layer "0", because such an object takes the looks of its reference. Otherwise it is the
/// layer of the first object that is plotted.
std::uint32_t layer_for(const std::vector<Entity>& objects, const Document& document) {
    if (std::ranges::count(objects, 0u, &Entity::layer) > 0) return 0;
    const auto first = std::ranges::find_if(
        objects, [&](const Entity& entity) { return document.layer_of(entity).plot; });
    return (first == objects.end() ? objects.front() : *first).layer;
}

EntityIndex make(const Answer& a, const Items& items, Plan plan) {
    const Document& document = a.document();
    Block block = block_of(document, items.picks, P{} - plan.origin);
    const std::uint32_t layer = layer_for(block.entities, document);
    const auto last = saturate<std::uint32_t>(document.settings.number("nextArr").value_or(0));
    const std::string name =
        blocks::free_name(document, block.entities, "*A", std::size_t{last} + 1);
    a.edit().set_setting("nextArr", Json(std::stoull(name.substr(2))));
    a.edit().put_block(name, std::move(block));
    for (const EntityIndex index : items.picks) a.edit().erase_entity(index);

    Insert insert{name, plan.place};
    insert.arr = Shared<ArrayDef>(ArrayDef{std::move(plan.kind)});
    Entity reference = a.edit().new_entity(std::move(insert));
    reference.layer = layer;
    reference.color = Color::by_layer();
    reference.lt = linetype::by_layer;
    reference.lw = lineweight::by_layer;
    return a.edit().add_entity(std::move(reference));
}

/// Removes those objects from `items` that are on a locked layer. The user may have locked the
/// layer after selecting the objects. Returns whether any objects are left.
bool keep_editable(const Answer& a, Items& items) {
    items.picks = still_editable(a, items.picks);
    return !items.picks.empty();
}

Conversation array_around_point(Items& items) {
    Prompt next = ask::point("Specify center point of array:").enter_ends();
    Answer a = co_await next;
    if (!keep_editable(a, items)) co_return;
    const EntityIndex array = make(a, items, around(items, a.point()));
    co_await change_array(array, 1, ArrayIs::New);
}

Conversation array_along_path(Items& items) {
    const PickRule is_course{pick::can_be_offset.met, no_path};
    Prompt next = ask::object("Select path curve:").that_is({is_course}).enter_ends();
    for (;;) {
        Answer a = co_await next;
        const auto course = path_of(a);
        if (!course) {
            a.refuse(no_path);
            continue;
        }
        if (!keep_editable(a, items)) co_return;
        const EntityIndex array = make(a, items, along(items, *course, a.entity().id));
        a.say("The array will not follow later changes to its path.");
        co_await change_array(array, 2, ArrayIs::New);
        co_return;
    }
}

}  // namespace

Conversation array(CommandStart start) {
    // The type of the array, or an empty text if the command has to ask the user.
    std::string_view type = start.name == "ARRAYRECT"    ? "Rectangular"
                            : start.name == "ARRAYPOLAR" ? "POlar"
                            : start.name == "ARRAYPATH"  ? "PAth"
                                                         : "";
    Prompt next = ask::editable_objects();
    Items items;
    for (;;) {
        Answer a = co_await next;
        items = {a.objects(), box_of(a, a.objects())};
        if (!items.box.valid()) {
            a.refuse("Nothing to array.");
            continue;
        }
        items.size = size_of(items.box, a.document());
        if (type == "Rectangular") {
            const EntityIndex array = make(a, items, in_rows(items));
            a.say("Rectangular array with 12 items created. Change it with the options below.");
            co_await change_array(array, 0, ArrayIs::New);
            co_return;
        }
        break;
    }
    if (type.empty()) {
        Prompt ask_type =
            ask::option("Enter array type <Rectangular>", {"Rectangular", "PAth", "POlar"})
                .with_default("Rectangular");
        Answer a = co_await ask_type;
        if (a.chose("Rectangular")) {
            if (!keep_editable(a, items)) co_return;
            const EntityIndex array = make(a, items, in_rows(items));
            co_await change_array(array, 0, ArrayIs::New);
            co_return;
        }
        type = a.option();
    }
    if (type == "POlar") {
        co_await array_around_point(items);
    } else {
        co_await array_along_path(items);
    }
}

Conversation edit_array(CommandStart) {
    constexpr PickRule is_array{[](const Document&, const Entity& entity) {
                                    const Insert* insert = entity.as<Insert>();
                                    return insert && insert->arr;
                                },
                                "That is not an associative array."};
    const PickRule unlocked{pick::unlocked.met, "That array is on a locked layer."};
    Prompt next = ask::object("Select array:").enter_ends().that_is({is_array, unlocked});
    Answer a = co_await next;
    const EntityIndex index = a.object().index;
    a.ask_app(SetSelection{{index}});
    co_await change_array(index, array_at(a.document(), index)->arr->k.index(), ArrayIs::Old);
}

}  // namespace quv::commands
