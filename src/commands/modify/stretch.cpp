#include <algorithm>

#include "base/text.h"
#include "commands/constrained.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "display/scene/block_contents.h"
#include "display/scene/scene.h"
#include "model/blocks/blocks.h"
#include "model/geom_parts.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

constexpr std::size_t most_previewed = 2000;

/// Moves those points of an object that lie in `window` by the vector `by`.
struct Stretching {
    BBox window;
    P by;

    P moved(P p) const { return window.contains(p) ? p + by : p; }
    bool touches(std::initializer_list<P> points) const {
        return std::ranges::any_of(points, [&](P p) { return window.contains(p); });
    }

    // These operators return the new shape of an object that lies partly in the window. They return
    // nothing if the object doesn't change.
    std::optional<Geom> operator()(const Line& line) const {
        if (!touches({line.a, line.b})) return {};
        return Line{moved(line.a), moved(line.b)};
    }
    std::optional<Geom> operator()(const Arc& arc) const {
        const PathSeg course = path::from_geom(arc)->segs.front();
        const P start = course.first(), end = course.last();
        if (!touches({start, end})) return {};
        // If only one end of the arc moves, the middle of the arc moves half as far.
        const auto bent =
            geom::arc_through_points(moved(start), course.at(0.5) + by * 0.5, moved(end));
        return bent ? std::optional<Geom>(*bent) : std::nullopt;
    }
    std::optional<Geom> operator()(const Pline& pline) const { return with_points(pline); }
    std::optional<Geom> operator()(const Solid& solid) const { return with_points(solid); }
    std::optional<Geom> operator()(const Leader& leader) const { return with_points(leader); }
    std::optional<Geom> operator()(const Text& text) const { return from_anchor(text); }
    std::optional<Geom> operator()(const Point& point) const { return from_anchor(point); }
    std::optional<Geom> operator()(const Insert& insert) const { return from_anchor(insert); }
    std::optional<Geom> operator()(const Shared<Dim>& dim) const {
        Shared<Dim> changed = dim;
        bool touched = false;
        for (P* p : geom::dim_points(changed.edit())) {
            touched |= window.contains(*p);
            *p = moved(*p);
        }
        if (dim->is_linear() && touches({dim->a}) && touches({dim->b}) && !touches({dim->loc})) {
            // The location also tells at which end the text of a very short dimension stands. So
            // the location moves along the dimension line with both measured points.
            const P along = tess::measuring_direction(*dim);
            changed.edit().loc = dim->loc + along * dot(along, by);
        }
        return touched ? std::optional<Geom>(changed) : std::nullopt;
    }
    template <class Kind>
    std::optional<Geom> operator()(const Kind&) const {
        return {};
    }

    Geom whole(Geom geom) const {
        geom::transform_geom(geom, Affine::move(by));
        return geom;
    }
    template <class Kind>
    std::optional<Geom> with_points(Kind object) const {
        const Points before = object.pts;
        const auto inside = [&](P p) { return window.contains(p); };
        if (std::ranges::none_of(before, inside)) return {};
        object.pts = Points::build(before.size(), [&](auto i) { return moved(before[i]); });
        return object;
    }
    template <class Kind>
    std::optional<Geom> from_anchor(const Kind& object) const {
        return touches({object.p}) ? std::optional(whole(object)) : std::nullopt;
    }
};

/// An object that STRETCH may change, and its position relative to the window.
struct Found {
    EntityIndex index;
    Entity entity;
    bool is_inside;               // whether the object lies in the window completely
    bool measures_moved = false;  // whether the object measures a circle or arc that moves
};

bool moves_whole(const Found& object, const BBox& window) {
    if (object.measures_moved || object.is_inside) return true;
    const Arc* arc = object.entity.as<Arc>();
    if (!arc) return false;
    const PathSeg course = path::from_geom(*arc)->segs.front();
    return window.contains(course.first()) && window.contains(course.last());
}

std::optional<Geom> stretched(const Found& object, const Stretching& way) {
    const Geom& geom = object.entity.geom;
    if (const auto endless = geom::construction_line(object.entity)) {
        // A construction line moves if the point from which it was drawn lies in the window.
        return way.touches({endless->origin}) ? std::optional(way.whole(geom)) : std::nullopt;
    }
    if (moves_whole(object, way.window)) return way.whole(geom);
    return std::visit(way, geom);
}

/// Whether an entity is a hatch with a corner in the window. STRETCH doesn't change hatches, so the
/// user may have to hatch the changed area again.
bool is_hatch_with_corner_in(const BBox& window, const Entity& entity) {
    const Hatch* hatch = entity.hatch();
    return hatch && std::ranges::any_of(hatch->loops, [&](const std::vector<P>& loop) {
               return std::ranges::any_of(loop, [&](P corner) { return window.contains(corner); });
           });
}

/// Returns all objects that touch the window, including hidden ones. Compares only the bounding
/// boxes, except for construction lines.
Picks objects_in(const Answer& a, const BBox& window) {
    Picks found;
    a.here().scene.query(window, [&](EntityIndex index) {
        const Entity* entity = a.document().entity(index);
        // The bounding box of a construction line doesn't tell where the line runs.
        if (entity &&
            (!entity->is_construction_line() || geom::clip_construction_line(*entity, window))) {
            found.push_back(index);
        }
        return true;
    });
    return found;
}

std::vector<Found> look_up(const Answer& a, std::span<const EntityIndex> indices,
                           const BBox& window, const Picks& measure_moved = {}) {
    const StyleContext styles =
        StyleContext::from_document(a.document(), &a.here().scene.cache(), a.here().toggles);
    const auto lies_inside = [&](const Entity& entity) {
        const BBox box = tess::bounds(entity, styles);
        return box.valid() && BlockContents().lies_in(styles, entity, box, window,
                                                      tess::lasting_tolerance(entity, styles));
    };
    std::vector<Found> found;
    for (const EntityIndex index : indices) {
        const Entity* entity = a.document().entity(index);
        if (!entity) continue;
        found.push_back({index, *entity, lies_inside(*entity),
                         std::ranges::binary_search(measure_moved, index)});
    }
    return found;
}

/// A circle, or an arc. Only an arc has `ends`.
struct Round {
    P c;
    double r;
    std::optional<std::pair<P, P>> ends = {};

    double x() const { return c.x; }
};

bool measures(const Dim& dim, const Round& round) {
    const double r = dim.arclen && dim.ar > 0 ? dim.ar : dim.r;
    const double tolerance = geom::point_tolerance({dim.c}, r);
    if (distance(dim.c, round.c) > tolerance || std::abs(r - round.r) > tolerance) return false;
    if (!dim.arclen) return true;
    return round.ends && distance(dim.c + at_angle(dim.a1) * r, round.ends->first) <= tolerance &&
           distance(dim.c + at_angle(dim.a2) * r, round.ends->second) <= tolerance;
}

/// Returns the dimensions that measure the radius, diameter or length of circles and arcs which
/// move as a whole. These dimensions have to move with their object, even if they lie outside the
/// window. Otherwise they would no longer measure anything.
Picks dimensions_of_moved(const Answer& a, const Picks& objects, const BBox& window) {
    const Document& document = a.document();
    Picks candidates = objects;
    std::erase_if(candidates, [&](EntityIndex index) {
        const Entity& entity = *document.entity(index);
        return !entity.as<Circle>() && !entity.as<Arc>();
    });
    std::vector<Round> moved;
    for (const Found& object : look_up(a, candidates, window)) {
        if (!moves_whole(object, window)) continue;
        if (const Circle* circle = object.entity.as<Circle>()) {
            moved.push_back({circle->c, circle->r});
        } else {
            const Arc& arc = *object.entity.as<Arc>();
            const auto end = [&](double angle) { return arc.c + at_angle(angle) * arc.r; };
            moved.push_back({arc.c, arc.r, std::pair(end(arc.a1), end(arc.a2))});
        }
    }
    if (moved.empty()) return {};
    std::ranges::sort(moved, {}, &Round::x);
    const auto measures_any = [&](const Entity& entity) {
        const Dim* dim = entity.dim();
        const bool is_round =
            dim && (dim->kind == DimKind::Radius || dim->kind == DimKind::Diameter || dim->arclen);
        if (!is_round) return false;
        const double tolerance = geom::point_tolerance({dim->c}, dim->r);
        const auto first = std::ranges::lower_bound(moved, dim->c.x - tolerance, {}, &Round::x);
        const auto last = std::ranges::upper_bound(moved, dim->c.x + tolerance, {}, &Round::x);
        return std::any_of(first, last, [&](const Round& round) { return measures(*dim, round); });
    };
    return document.unlocked_only(document.indices_matching(measures_any));
}

/// Removes the hidden objects from the list `objects`, and returns the hidden ones.
Picks take_hidden(const Document& document, Picks& objects) {
    Picks hidden;
    std::erase_if(objects, [&](EntityIndex index) {
        const bool shows = document.is_visible(*document.entity(index));
        if (!shows) hidden.push_back(index);
        return !shows;
    });
    return hidden;
}

Picks united(const Picks& a, const Picks& b) {
    Picks all;
    std::ranges::set_union(a, b, std::back_inserter(all));
    return all;
}

/// Returns the hidden objects that STRETCH would change if they were visible.
Picks stretched_of(const Answer& a, Picks hidden, const Picks& measure_moved, const BBox& window) {
    // The search in the window doesn't find objects that the annotation scale hides, because they
    // have no bounding box. So these are added here.
    const StyleContext& styles = a.here().scene.styles(a.document(), a.here().toggles);
    const Picks others = a.document().indices_matching([&](const Entity& entity) {
        return a.document().is_visible(entity) && !styles.annotation_factor(entity);
    });
    std::ranges::sort(hidden);
    hidden = a.document().unlocked_only(united(united(hidden, others), measure_moved));
    Picks found;
    for (const Found& object : look_up(a, hidden, window, measure_moved)) {
        if (stretched(object, {window, {1, 0}})) found.push_back(object.index);
    }
    return found;
}

/// Whether STRETCH ignores an object and doesn't tell the user. This is so for an attached drawing
/// on a locked layer if the window only touches the drawing. STRETCH wouldn't move it even if the
/// layer were unlocked.
bool is_untouched_locked_plan(const Answer& a, EntityIndex index, const BBox& window) {
    return blocks::is_locked_plan(a.document(), index) &&
           !stretched(look_up(a, {&index, 1}, window).front(), {window, {1, 0}});
}

struct Chosen {
    Picks objects, measure_moved;
};
Chosen choose(const Answer& a, const BBox& window) {
    Picks objects = objects_in(a, window);
    const Picks hidden = take_hidden(a.document(), objects);
    std::erase_if(objects,
                  [&](EntityIndex index) { return is_untouched_locked_plan(a, index, window); });
    objects = still_editable(a, objects);
    std::ranges::sort(objects);
    Picks measure_moved = dimensions_of_moved(a, objects, window);
    const Picks hidden_measures = take_hidden(a.document(), measure_moved);
    tell_hidden(a.here(), stretched_of(a, hidden, hidden_measures, window));
    return {united(objects, measure_moved), measure_moved};
}

/// Fails if STRETCH would change the length of a line although a constraint fixes this length.
/// STRETCH changes the length of a line if only one end of the line lies in the window.
Outcome may_stretch(const Answer& a, Picks objects, const BBox& window) {
    std::erase_if(objects, [&](EntityIndex index) {
        const Line* line = a.document().entity(index)->as<Line>();
        return !line || window.contains(line->a) == window.contains(line->b);
    });
    return may_change_length(a, objects);
}

Conversation move_parts(Picks& objects, Picks& measure_moved, BBox window) {
    // Users often press Enter here, because it ends the selection of objects in other commands.
    // This prompt refuses Enter and tells them that the objects are already selected.
    Prompt next = ask::point("Specify base point:")
                      .else_say("The objects are already selected. Specify a base point.");
    Answer a = co_await next;
    const P base = a.point();
    const std::size_t shown = std::min(objects.size(), most_previewed);
    const std::vector<Found> previewed =
        look_up(a, std::span(objects).first(shown), window, measure_moved);

    next = ask::point("Specify second point:").from(base).enter_ends();
    next.moving = objects;
    next.preview = [&](P cursor) {
        std::vector<Geom> shapes;
        for (const Found& object : previewed) {
            if (auto shape = stretched(object, {window, cursor - base})) {
                shapes.push_back(std::move(*shape));
            }
        }
        return shapes;
    };
    a = co_await next;
    std::size_t count = 0, hatches_left = 0;
    for (const Found& object : look_up(a, still_editable(a, objects), window, measure_moved)) {
        if (auto shape = stretched(object, {window, a.point() - base})) {
            a.edit().set_geom(object.index, std::move(*shape));
            ++count;
        } else if (is_hatch_with_corner_in(window, object.entity)) {
            ++hatches_left;
        }
    }
    std::string told = count_message(count, "stretched");
    if (hatches_left > 0) {
        told += message(" {} hatch{} not stretched.", hatches_left, hatches_left == 1 ? "" : "es");
    }
    a.say(std::move(told));
}

}  // namespace

Conversation stretch(CommandStart) {
    Prompt next =
        ask::point("Specify first corner of crossing window:").to(Goal::Choice).enter_ends();
    const P first = (co_await next).point();
    next = ask::opposite_corner("Specify opposite corner:", first).to(Goal::Window).enter_ends();
    Answer a = co_await next;
    const BBox window = BBox::around(first, a.point());
    Chosen chosen = choose(a, window);
    if (chosen.objects.empty()) co_return a.say(Failure{"Nothing is in that window."});
    const Outcome allowed = may_stretch(a, chosen.objects, window);
    if (!allowed) co_return a.say(allowed.failure());
    a.say(count_message(chosen.objects.size(), "found"));
    co_await move_parts(chosen.objects, chosen.measure_moved, window);
}

}  // namespace quv::commands
