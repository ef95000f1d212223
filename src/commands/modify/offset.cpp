#include "commands/old_prompts.h"

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/modify/pick_checks.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

struct Settings {
    std::optional<double> distance;  // absent: through the picked point
    bool erase_source = false;
    bool on_current_layer = false;
};

constexpr std::string_view collapses =
    "Offset collapses or cannot be constructed. Pick another side or distance.";

std::optional<Entity> parallel_copy(const Entity& source, std::optional<double> distance, P side) {
    if (!distance) {
        const auto path = path::from_entity_sampled(source);
        if (!path) return {};
        distance = quv::distance(path->at(path::nearest_param(path->segs, side)), side);
    }
    if (!(*distance > 1e-10) || !std::isfinite(*distance)) return {};
    return geom::offset_entity(source, *distance, side);
}

/// Adds the copy on the side of a point. False: refused.
bool make_copy(const OldAnswer& a, EntityIndex index, const Settings& settings, P side) {
    const Entity* source = a.document().entity(index);
    auto copy = source ? parallel_copy(*source, settings.distance, side) : std::nullopt;
    if (!copy) {
        a.refuse(collapses);
        return false;
    }
    if (settings.erase_source && a.document().is_locked(index)) {
        a.refuse("Cannot erase a locked source.");
        return false;
    }
    if (settings.on_current_layer) copy->layer = a.document().current_layer;
    if (a.document().layer_of(*copy).locked) {
        a.refuse("Destination layer is locked.");
        return false;
    }
    a.edit().add_entity(std::move(*copy));
    if (settings.erase_source) a.edit().erase_entity(index);
    return true;
}

/// The source of the next copy, or nothing when the answer was refused.
std::optional<EntityIndex> take_source(const OldAnswer& a, const Settings& settings) {
    if (!a.object()) {
        a.refuse();
        return {};
    }
    const EntityIndex index = a.object()->index;
    const auto source =
        picked_object(a.document(), index, {pick::can_be_offset}, "Missing object.");
    if (!source) {
        a.refuse(source.reason());
        return {};
    }
    if (settings.erase_source && a.document().is_locked(index)) {
        a.refuse("Cannot erase a locked source.");
        return {};
    }
    if (!path::from_entity(**source)) a.say("The offset will be a sampled polyline.");
    return index;
}

std::function<std::vector<Geom>(P)> preview_of(const Entity& source, const Settings& settings) {
    // Sampled curves are too slow to follow the cursor.
    if (!path::from_entity(source)) return {};
    return [source, distance = settings.distance](P cursor) -> std::vector<Geom> {
        const auto copy = parallel_copy(source, distance, cursor);
        return copy ? shown(copy->geom) : std::vector<Geom>{};
    };
}

Conversation copy_objects(Settings settings) {
    Prompt ask_object = old_ask::object("Select object to offset or Enter to exit:");
    Prompt ask_side = old_ask::point(settings.distance ? "Specify point on side to offset:"
                                                       : "Specify through point:");
    for (;;) {
        std::optional<EntityIndex> source;
        while (!source) {
            OldAnswer a = co_await ask_object;
            if (a.enter()) co_return;
            source = take_source(a, settings);
            if (source) ask_side.preview = preview_of(*a.document().entity(*source), settings);
        }
        for (bool copied = false; !copied;) {
            OldAnswer a = co_await ask_side;
            if (a.enter()) co_return;
            const auto side = a.take_point();
            copied = side && make_copy(a, *source, settings, *side);
        }
    }
}

}  // namespace

Conversation offset(CommandStart) {
    Settings settings;
    std::optional<P> first;
    Prompt ask_distance = old_ask::distance("Specify offset distance or");
    ask_distance.options = {"Through", "Erase", "Layer"};
    Prompt ask_erase = old_ask::keyword("Erase source after offset? <No>", {"Yes", "No"});
    Prompt ask_layer = old_ask::keyword("Layer for offset objects <Source>", {"Source", "Current"});
    for (;;) {
        Prompt next = first ? old_ask::point_from("Specify second point:", *first) : ask_distance;
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (a.chose("Erase")) {
            OldAnswer b = co_await ask_erase;
            settings.erase_source = b.chose("Yes");
        } else if (a.chose("Layer")) {
            OldAnswer b = co_await ask_layer;
            settings.on_current_layer = b.chose("Current");
        } else if (a.chose("Through")) {
            a.continue_with(copy_objects(settings));
            co_return;
        } else if (a.point() && !first) {
            first = *a.point();
        } else if (const auto distance = a.take_distance(first.value_or(P{}))) {
            if (!(*distance > 1e-10)) {
                a.refuse("Points must differ.");
                continue;
            }
            settings.distance = distance;
            a.continue_with(copy_objects(settings));
            co_return;
        }
    }
}

}  // namespace quv::commands
