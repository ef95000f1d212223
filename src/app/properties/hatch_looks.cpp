#include "app/properties/hatch_looks.h"

#include "app/app.h"
#include "app/properties/properties.h"
#include "display/tess/unit.h"

namespace quv::properties {
namespace {

HatchSettings* settings_of_command(const App& app) {
    return app.active ? app.active->command.hatch_options() : nullptr;
}

/// Returns the settings of a hatch, with the colour of the object and whether it is annotative.
HatchSettings settings_of(const Entity& hatch) {
    HatchSettings settings = HatchSettings::from_hatch(*hatch.hatch());
    settings.pattern = hatch.hatch()->pattern;  // stored even if the hatch shows no pattern
    settings.color = hatch.color;
    settings.annotative = hatch.anno_scales().has_value();
    return settings;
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
        // The new hatch will be on the current layer. In a damaged file, this layer may not exist.
        // Then `layer_of` returns the first layer.
        coming.layer = doc.current_layer;
        return HatchLooks{*own, shown(color, doc.layer_of(coming)), true};
    }
    const Selection& selected = app.space().selection;
    const Entity* first = selected.empty() ? nullptr : doc.entity(selected.indices().front());
    if (!first || !first->hatch()) return {};
    HatchLooks looks{settings_of(*first), shown(first->color, doc.layer_of(*first))};
    looks.settings.scale /= tess::unit_in_scale(*first, doc.unit_factor());
    return looks;
}

void change_hatches(App& app, const HatchChange& change, std::optional<EditRun> run) {
    if (HatchSettings* own = settings_of_command(app)) return change(*own);
    const auto write = [&](Entity& entity) {
        Hatch* hatch = shape<Hatch>(entity);
        if (!hatch) return;
        const HatchSettings before = settings_of(entity);
        HatchSettings after = before;
        change(after);
        entity.color = after.color.value_or(Color::by_layer());
        after.color = before.color;
        if (!(after == before)) after.restyle_hatch(*hatch);
    };
    properties::change(app, app.space().selection.indices(), {.write = as_on_paper(app, write)},
                       run);
}

}  // namespace quv::properties
