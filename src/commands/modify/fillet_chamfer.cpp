#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/constrained.h"
#include "commands/conversations.h"
#include "commands/modify/corners.h"
#include "model/geometry/geom.h"
#include "model/settings.h"

namespace quv::commands {
namespace {

/// The settings for the next corner: the radius for FILLET, or the distances `a` and `b` for
/// CHAMFER.
struct CornerSettings {
    bool chamfer = false;
    double radius = 0, a = 0, b = 0;

    CornerShape shape() const {
        return chamfer ? CornerShape(Chamfer{a, b}) : CornerShape(Fillet{radius});
    }
};

/// Asks for a value, and stores the answer in the drawing as the default for the next time. Returns
/// false if the user has pressed Enter, which keeps the current value.
Talk<bool> ask_value(const char* question, setting::Key<double> setting, double& value) {
    Prompt next = ask::number(question).with_default(value).at_least(0, "Enter 0 or more.");
    Answer a = co_await next;
    value = a.number();
    if (setting::number(a.document().settings, setting) != value) {
        setting::remember(a.edit(), setting, value);
    }
    co_return !a.enter();
}

Conversation ask_distances(CornerSettings& settings) {
    const bool typed =
        co_await ask_value("Specify first chamfer distance <{}>:", "chamferA", settings.a);
    if (typed) settings.b = settings.a;
    co_await ask_value("Specify second chamfer distance <{}>:", "chamferB", settings.b);
}

constexpr PickRule a_line = pick::a<Line>("Pick a line. For polylines use the Polyline option.");
constexpr PickRule a_curve = pick::a<Line, Arc, Circle>(
    "Pick a line, arc or circle. For polylines use the Polyline option.");
constexpr PickRule a_second_curve = pick::a<Line, Arc, Circle>("Pick a line, arc or circle.");

/// Whether two lines, arcs or circles have the same shape and the same place. Their directions may
/// differ.
bool same_course(const Geom& one, const Geom& other) {
    const PathSeg a = path::from_geom(one)->segs.front(), b = path::from_geom(other)->segs.front();
    const double tolerance = geom::point_tolerance({a.first(), a.last(), a.c}, a.r);
    const auto are_near = [&](P p, P q) { return distance(p, q) <= tolerance; };
    return are_near(a.at(0.5), b.at(0.5)) &&
           ((are_near(a.first(), b.first()) && are_near(a.last(), b.last())) ||
            (are_near(a.first(), b.last()) && are_near(a.last(), b.first())));
}

/// Fails if a constraint doesn't let an object change to `shape`. This is the part of the object
/// that remains beside the new corner.
Outcome allows(const Answer& a, EntityIndex index, const std::optional<Geom>& shape) {
    if (shape && same_course(a.document().entity(index)->geom, *shape)) return Done{};
    return may_change_length(a, {index});
}

/// Replaces an object by `shape`, the part of the object that remains beside the new corner. Erases
/// the object if nothing remains. `whole` is the geometry of the object before it was cut.
void put(const Answer& a, EntityIndex index, const Geom& whole, const std::optional<Geom>& shape) {
    if (!shape) return a.edit().erase_entity(index);
    if (same_course(whole, *shape)) return;
    a.edit().set_geom(index, whole);
    a.edit().keep_part(index, *shape);
    restate_cut(a, index, whole);
}

/// Two objects and the corner between them. A construction line is endless, so it is replaced by a
/// line that reaches beyond the corner and can be cut at the corner.
struct CutPair {
    Entity first, second;
    Corner corner;
};

Result<CutPair> corner_of(const Answer& first, const Answer& second,
                          const CornerSettings& settings) {
    const auto found = picked_object(second.document(), first.object().index, {pick::unlocked});
    if (!found) return Failure{found.reason()};
    CutPair pair{**found, second.entity(), {}};
    const bool lines = pair.first.as<Line>() && pair.second.as<Line>();
    if (first.object().index == second.object().index) {
        return Failure{lines ? "Pick two different lines." : "Pick two different objects."};
    }
    const BBox place = place_of_corner(pair.first.geom, pair.second.geom, settings.shape());
    for (Entity* object : {&pair.first, &pair.second}) {
        object->geom = geom::reaching_beyond(*object, place);
    }
    const PickedShape one{pair.first.geom, first.object().at};
    const PickedShape other{pair.second.geom, second.object().at};
    const auto corner = lines ? corner_of_lines(one, other, settings.shape())
                              : corner_of_curves(one, other, settings.radius);
    if (!corner) return Failure{corner.reason()};
    Outcome allowed = allows(second, first.object().index, corner->first);
    if (allowed) allowed = allows(second, second.object().index, corner->second);
    if (!allowed) return Failure{allowed.reason()};
    pair.corner = *corner;
    return pair;
}

Conversation second_object(CornerSettings settings, Answer& first) {
    Prompt next = ask::object("Select second line:")
                      .that_is({pick::unlocked, settings.chamfer ? a_line : a_second_curve})
                      .enter_ends();
    for (;;) {
        Answer second = co_await next;
        const auto pair = corner_of(first, second, settings);
        if (!pair) {
            second.refuse(pair.reason());
            continue;
        }
        const Corner& corner = pair->corner;
        put(second, first.object().index, pair->first.geom, corner.first);
        put(second, second.object().index, pair->second.geom, corner.second);
        if (corner.between) second.edit().add_part(pair->first, *corner.between);
        co_return;
    }
}

Conversation whole_polyline(CornerSettings settings) {
    Prompt next = ask::object("Select 2D polyline:")
                      .that_is({pick::unlocked, pick::a<Pline>("Pick a polyline.")})
                      .enter_ends();
    Answer a = co_await next;
    const auto corners = corners_of_polyline(*a.entity().as<Pline>(), settings.shape());
    if (corners.count > 0) a.edit().set_geom(a.object().index, corners.shape);
    const std::string others =
        corners.without_room == 0
            ? ""
            : message(", {} skipped because {} sides are too short", corners.without_room,
                      corners.without_room == 1 ? "its" : "their");
    a.say(message("{} corner{} {}{}.", corners.count, plural(corners.count),
                  settings.chamfer ? "chamfered" : "filleted", others));
}

std::string first_question(const CornerSettings& settings) {
    return settings.chamfer ? message("Current distances = {}, {}. Select first line or",
                                      format_readable(settings.a), format_readable(settings.b))
                            : message("Current radius = {}. Select first line or",
                                      format_readable(settings.radius));
}

}  // namespace

Conversation fillet_or_chamfer(CommandStart start) {
    const Document& document = start.document;
    CornerSettings settings{start.name == "CHAMFER",
                            setting::number(document.settings, "filletRad"),
                            setting::number(document.settings, "chamferA"),
                            setting::number(document.settings, "chamferB")};
    for (;;) {
        Prompt next = ask::object(first_question(settings),
                                  {settings.chamfer ? "Distance" : "Radius", "Polyline"})
                          .that_is({pick::unlocked, settings.chamfer ? a_line : a_curve})
                          .enter_ends();
        Answer a = co_await next;
        if (a.chose("Polyline")) co_return co_await whole_polyline(settings);
        if (a.chose("Distance")) {
            co_await ask_distances(settings);
        } else if (a.chose("Radius")) {
            co_await ask_value("Specify fillet radius <{}>:", "filletRad", settings.radius);
        } else {
            co_return co_await second_object(settings, a);
        }
    }
}

}  // namespace quv::commands
