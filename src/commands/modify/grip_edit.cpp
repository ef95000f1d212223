#include "commands/modify/grip_edit.h"

#include <algorithm>

#include "base/text.h"
#include "commands/annotate/dimension.h"
#include "commands/draw/preview.h"
#include "model/geom_parts.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

struct Stretch {
    const Entity& entity;
    const GripPoint& grip;
    P to;

    std::optional<Geom> operator()(const Line& line) const {
        if (const auto endless = geom::construction_line(entity)) return pulled(line, *endless);
        if (grip.number == 0) return Line{to, line.b};
        if (grip.number == 2) return Line{line.a, to};
        return whole(line);
    }
    std::optional<Geom> operator()(const Circle& circle) const {
        if (grip.number == 0) return whole(circle);
        return Circle{circle.c, std::max(distance(circle.c, to), 1e-9)};
    }
    std::optional<Geom> operator()(const Arc& arc) const {
        if (grip.number == 0) return whole(arc);
        const PathSeg course = path::from_geom(arc)->segs.front();
        P start = course.first(), middle = course.at(0.5), end = course.last();
        (grip.number == 1 ? start : grip.number == 2 ? end : middle) = to;
        const auto bent = geom::arc_through_points(start, middle, end);
        return bent ? std::optional<Geom>(*bent) : std::nullopt;
    }
    std::optional<Geom> operator()(const Pline& pline) const {
        if (grip.number >= pline.pts.size()) return {};
        std::vector<P> points = pline.pts.copy();
        points[grip.number] = to;
        return Pline{points, pline.bulges, pline.closed};
    }
    std::optional<Geom> operator()(const Shared<Dim>& dim) const {
        Shared<Dim> changed = dim;
        const std::vector<P*> points = geom::dim_points(changed.edit());
        if (grip.number >= points.size()) return {};
        *points[grip.number] = to;
        return changed;
    }
    template <class Kind>
    std::optional<Geom> operator()(const Kind& other) const {
        return whole(other);
    }

    /// Returns the geometry of an endless line or a ray after a grip was moved. The grip at the
    /// line's base point moves the whole line. All other grips rotate the line about its base
    /// point.
    std::optional<Geom> pulled(const Line& line, const geom::ConstructionLine& endless) const {
        if (grip.number == 1 || (grip.number == 0 && endless.ray)) return whole(line);
        if (geom::is_one_place(to, endless.origin)) return {};
        const P way = grip.number == 0 ? endless.origin - to : to - endless.origin;
        return geom::turned_line(entity, direction(way));
    }
    Geom whole(Geom geom) const {
        geom::transform_geom(geom, Affine::move(to - grip.at));
        return geom;
    }
};

bool has_corner_at(const Geom& geom, P place) {
    return std::ranges::any_of(geom::entity_key_points(geom),
                               [&](P p) { return geom::is_one_place(p, place); });
}

/// Calculates the geometry of an object while the user moves one of its grips. The preview needs
/// this while the command waits for a click. A waiting command can't read the drawing, so this
/// class holds copies of all data that it needs.
class Pull {
  public:
    Pull(const Document& document, const GripPoint& grip) : grip_(grip) {
        const Entity* entity = document.entity(grip.entity);
        if (entity && entity->dim()) arcs_ = arcs_measured(document, *entity->dim());
    }
    std::optional<Geom> operator()(const Entity& entity, P to) const {
        std::optional<Geom> changed = stretch_grip(entity, grip_, to);
        auto* dim = changed ? std::get_if<Shared<Dim>>(&*changed) : nullptr;
        if (dim && !arcs_.empty()) dim->edit().loc = place_at_arc(**dim, arcs_, to);
        return changed;
    }

  private:
    GripPoint grip_;
    std::vector<Arc> arcs_;  // arcs at which a radius dimension may point
};

/// Tells the user if other selected objects also have a corner where the grip was. Only one object
/// moves, and the new gap between the objects may be too small to see.
void tell_of_others(const Answer& a, P corner) {
    const auto is_elsewhere = [&](EntityIndex index) {
        const Entity* entity = a.document().entity(index);
        return !entity || !has_corner_at(entity->geom, corner);
    };
    Picks there = a.here().selection->indices();
    std::erase_if(there, is_elsewhere);
    if (there.size() < 2) return;
    const bool can_all_move = a.document().count_locked(there) == 0;
    a.say(message("Only 1 of {} selected objects at this point was stretched.{}", there.size(),
                  can_all_move ? " Use STRETCH to stretch them together." : ""));
}

}  // namespace

std::optional<Geom> stretch_grip(const Entity& entity, const GripPoint& grip, P to) {
    return std::visit(Stretch{entity, grip, to}, entity.geom);
}

Conversation grip_edit(const Document& document, GripPoint grip) {
    Prompt next = ask::point("** STRETCH ** Specify stretch point:").from(grip.at).enter_ends();
    const Entity* entity = document.entity(grip.entity);
    const Pull pull(document, grip);
    // The first grip of a circle or arc is its centre, which moves the whole object. All other
    // grips change the shape.
    const bool is_round = entity && (entity->as<Circle>() || entity->as<Arc>());
    if (is_round && grip.number > 0) next.goal = Goal::Curve;
    if (entity && (entity->as<Insert>() || entity->hatch())) {
        // A block reference or hatch may have very many lines. So the preview tessellates it only
        // once, and then moves it with the cursor.
        next.moving = Picks{grip.entity};
        next.live_transform = [grip](P cursor) {
            return std::optional(Affine::move(cursor - grip.at));
        };
    } else if (entity) {
        next.preview = [pull, entity = *entity](P cursor) {
            return preview_shapes(pull(entity, cursor));
        };
    }
    for (;;) {
        Answer a = co_await next;
        const auto object = picked_object(a.document(), grip.entity, {pick::unlocked});
        const auto changed = object ? pull(**object, a.point()) : std::optional<Geom>();
        if (changed) {
            tell_of_others(a, grip.at);
            a.edit().set_geom(grip.entity, *changed);
            co_return a.ask_app(SetSelection{{grip.entity}});
        }
        a.refuse(object ? "That point does not work for this grip." : object.reason());
    }
}

}  // namespace quv::commands
