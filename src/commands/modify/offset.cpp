#include <map>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/modify/above_wipeouts.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

struct Settings {
    std::optional<double> distance;  // absent if the user picks a point through which the copy goes
    bool erase_source = false;
    bool on_current_layer = false;
};

constexpr std::string_view locked_source = "Cannot erase a locked source.";
constexpr std::string_view collapses =
    "Offset collapses or cannot be constructed. Pick another side or distance.";

std::optional<Entity> parallel_copy(const Entity& source, std::optional<double> distance, P side) {
    const bool through = !distance;
    if (through) distance = geom::offset_distance(source, side);
    if (!distance || !(*distance > 1e-10) || !std::isfinite(*distance)) return {};
    auto copy = geom::offset_entity(source, *distance, side);
    // The user has picked a point through which the copy should go. Returns nothing if the copy
    // misses this point. This happens beside a short segment of the source that has no parallel
    // segment in the copy.
    const double tolerance = 1e-6 * *distance + geom::point_tolerance({side});
    if (copy && through && !(geom::offset_distance(*copy, side) <= tolerance)) return {};
    return copy;
}

/// Adds a parallel copy on the picked side. If no copy can be made there, refuses the answer and
/// returns false.
bool make_copy(const Answer& a, EntityIndex index, const Settings& settings) {
    const Entity* source = a.document().entity(index);
    auto copy = source ? parallel_copy(*source, settings.distance, a.point()) : std::nullopt;
    if (!copy) {
        a.refuse(collapses);
        return false;
    }
    if (settings.erase_source && a.document().is_locked(index)) {
        a.refuse(locked_source);
        return false;
    }
    if (settings.on_current_layer) copy->layer = a.document().current_layer;
    if (a.document().layer_of(*copy).locked) {
        a.refuse("Destination layer is locked.");
        return false;
    }
    std::vector<Entity> copies{std::move(*copy)};
    raise_above_wipeouts(a.here(), copies);
    a.edit().add_entities(std::move(copies));
    if (settings.erase_source) a.edit().erase_entity(index);
    a.edit().end_step();
    return true;
}

std::function<std::vector<Geom>(P)> preview_of(const Entity& source, const Settings& settings) {
    // No preview for ellipses and splines. Their copies have many short lines, and take too long to
    // calculate for each move of the cursor.
    if (!path::from_entity(source)) return {};
    const auto copy_at = [source, distance = settings.distance](P cursor) -> std::vector<Geom> {
        const auto copy = parallel_copy(source, distance, cursor);
        return copy ? preview_shapes(copy->geom) : std::vector<Geom>{};
    };
    const Pline* pline = source.as<Pline>();
    if (!settings.distance || !pline) return copy_at;
    // The preview of a polyline is one of two copies: on the left or on the right side. Each is
    // calculated once and then stored, because a copy of a long contour line takes time.
    std::map<bool, std::vector<Geom>> copies;
    return [copy_at, pline = *pline, copies](P cursor) mutable {
        const auto [copy, is_new] = copies.try_emplace(geom::is_left_of(pline, cursor));
        if (is_new) copy->second = copy_at(cursor);
        return copy->second;
    };
}

Conversation copy_objects(Settings settings) {
    Prompt ask_object = ask::object("Select object to offset or Enter to exit:")
                            .that_is({pick::can_be_offset})
                            .enter_ends();
    if (settings.erase_source) ask_object.rules.push_back({pick::unlocked.met, locked_source});
    Prompt ask_side = ask::point(settings.distance ? "Specify point on side to offset:"
                                                   : "Specify through point:")
                          .enter_ends();
    if (settings.distance) ask_side.goal = Goal::Choice;
    for (;;) {
        Answer source = co_await ask_object;
        if (!path::from_entity(source.entity())) {
            source.say("The offset will be a sampled polyline.");
        }
        ask_side.preview = preview_of(source.entity(), settings);
        Answer side = co_await ask_side;
        while (!make_copy(side, source.object().index, settings)) side = co_await ask_side;
    }
}

}  // namespace

Conversation offset(CommandStart) {
    Settings settings;
    Prompt next = ask::distance("Specify offset distance or", {"Through", "Erase", "Layer"})
                      .above(1e-10)
                      .enter_ends();
    Prompt ask_erase =
        ask::option("Erase source after offset? <No>", {"Yes", "No"}).with_default("No");
    Prompt ask_layer = ask::option("Layer for offset objects <Source>", {"Source", "Current"})
                           .with_default("Source");
    for (;;) {
        Answer a = co_await next;
        if (a.chose("Erase")) {
            settings.erase_source = (co_await ask_erase).chose("Yes");
            continue;
        }
        if (a.chose("Layer")) {
            settings.on_current_layer = (co_await ask_layer).chose("Current");
            continue;
        }
        if (a.is_number()) settings.distance = a.number();
        if (a.is_point()) {
            next = ask::point("Specify second point:")
                       .from(a.point())
                       .above(1e-10, "Points must differ.")
                       .enter_ends();
            settings.distance = (co_await next).length();
        }
        co_return co_await copy_objects(settings);
    }
}

}  // namespace quv::commands
