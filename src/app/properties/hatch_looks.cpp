#include "app/properties/hatch_looks.h"

#include "app/app.h"
#include "app/properties/properties.h"

namespace quv::properties {
namespace {

HatchSettings* settings_of_command(const App& app) {
    return app.active ? app.active->command.hatch_options() : nullptr;
}

/// A record keeps those members of its own that are the same before and after.
template <class Value>
void take_changed(Value& own, const Value& before, const Value& after) {
    if constexpr (requires { members_of(own); }) {
        const auto mine = members_of(own);
        const auto old = members_of(before), changed = members_of(after);
        [&]<std::size_t... I>(std::index_sequence<I...>) {
            (take_changed(std::get<I>(mine), std::get<I>(old), std::get<I>(changed)), ...);
        }
        (std::make_index_sequence<std::tuple_size_v<decltype(mine)>>());
    } else if (!(before == after)) {
        own = after;
    }
}

void restyle(Hatch& hatch, const HatchSettings& before, const HatchSettings& after) {
    HatchSettings own = HatchSettings::from_hatch(hatch);
    take_changed<HatchFill>(own, before, after);
    take_changed(own.pattern, before.pattern, after.pattern);
    take_changed(own.angle, before.angle, after.angle);
    own.restyle_hatch(hatch);
}

}  // namespace

std::optional<HatchLooks> hatch_looks(const App& app) {
    const Document& doc = app.space().doc;
    const auto shown = [](Color own, const Layer& layer) {
        return own.is_by_layer() ? layer.color : own;
    };
    if (const HatchSettings* own = settings_of_command(app)) {
        const Color color = own->color.value_or(doc.current_props().color);
        Entity coming;
        coming.layer = doc.current_layer;  // which a damaged drawing may not have
        return HatchLooks{*own, shown(color, doc.layer_of(coming)), true};
    }
    const Selection& selected = app.space().selection;
    const Entity* first = selected.empty() ? nullptr : doc.entity(selected.indices().front());
    if (!first || !first->hatch()) return {};
    HatchLooks looks{HatchSettings::from_hatch(*first->hatch()),
                     shown(first->color, doc.layer_of(*first))};
    looks.settings.color = first->color;
    return looks;
}

void change_hatches(App& app, const HatchSettings& before, const HatchSettings& after,
                    std::optional<EditRun> run) {
    if (before == after) return;
    if (HatchSettings* own = settings_of_command(app)) {
        *own = after;
        return;
    }
    const auto write = [&](Entity& entity) {
        if (before.color != after.color) entity.color = after.color.value_or(Color::by_layer());
        if (Hatch* hatch = shape<Hatch>(entity)) restyle(*hatch, before, after);
    };
    change(app, app.space().selection.indices(), {.write = write}, run);
}

}  // namespace quv::properties
