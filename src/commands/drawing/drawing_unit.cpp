/*
 * Changes the unit in the drawing's settings and then brings the rest of the document in line with
 * it. `set` writes the new format first, derives the factors from the settings before and after,
 * and takes one of two routes: `convert_drawing` multiplies the model, while `keep_paper` leaves
 * the coordinates alone and adapts only the sheets. The conversion helpers share one
 * `UnitConversion`, whose blocks and grown dimension styles have to be filled in before any object
 * is converted.
 */
#include "commands/drawing/drawing_unit.h"

#include <cmath>

#include "base/json.h"
#include "commands/drawing/unit_conversion.h"
#include "model/blocks/blocks.h"
#include "model/constraints/constraints.h"
#include "model/geographic_location.h"
#include "model/layouts/title_block.h"
#include "model/named_views.h"
#include "model/settings.h"
#include "model/styles/style_records.h"

namespace quv::drawing_unit {
namespace {

// Reads from `change.blocks` and writes to a second map. Converting a reference looks up its block
// in `change.blocks`, so it finds the block as it was, whatever the order of the loop.
void convert_blocks(EditContext& edit, const UnitConversion& change) {
    BlockMap now = change.blocks;
    for (const BlockMap::Entry& entry : change.blocks) {
        Block block = *entry.block;
        change.convert(block);
        now.put(entry.name, Shared<Block>(std::move(block)));
    }
    edit.set_blocks(std::move(now));
}

void convert_layouts(EditContext& edit, const UnitConversion& change) {
    for (Layout& layout : edit.layouts_mut()) {
        // Sheets count in millimetres, so their lines and texts stay. References and dimensions
        // are the exception, because the blocks and styles that they use may have grown.
        const auto concerned = layout.entities.indices_where(
            [](const Entity& entity) { return entity.as<Insert>() || entity.dim(); });
        layout.entities.edit_all(
            concerned, [&](EntityIndex, Entity& entity) { change.convert(entity, true); });
        for (Viewport& viewport : layout.viewports) change.convert(viewport);
    }
}

// --- settings that store places or lengths of the model --------------------------

void convert_named_views(EditContext& edit, const UnitConversion& change) {
    named_views::change_each(edit, [&](NamedView& view) {
        const auto name = json_as_text(&view.space);
        const Block* block = name ? change.blocks.find(*name) : nullptr;
        // A null space is the model, and a text names a block. A view of a sheet has a layout's
        // index instead, so it stays as it is, like a view of a block for paper. A name without a
        // block still counts as model space.
        if (view.space.is_null() || (name && !(block && blocks::is_for_paper(*block)))) {
            view.corner = view.corner * change.growth;
            view.opposite = view.opposite * change.growth;
        }
        return true;
    });
}

void convert_geographic_location(EditContext& edit, double growth) {
    auto location = GeographicLocation::of_drawing(edit.document().settings);
    if (!location) return;
    location->place = location->place * growth;
    location->save_to_drawing(edit);
}

void convert_constraints(EditContext& edit, double growth) {
    using constraints::Rule;
    auto list = constraints::read_list(edit.document().settings);
    if (!list || list->empty()) return;
    for (constraints::Constraint& constraint : *list) {
        // The values of other rules aren't lengths of the model, so they must not grow.
        const bool is_length = constraint.rule == Rule::Linear || constraint.rule == Rule::Radius;
        if (is_length) constraint.value *= growth;
    }
    if (auto json = constraints::list_to_json(*list)) {
        edit.set_setting(constraints::settings_key, std::move(*json));
    }
}

/// Converts lengths in the settings, such as the height of new texts and the spacing of the grid.
void convert_chosen_lengths(EditContext& edit, double growth) {
    const Props& settings = edit.document().settings;
    for (const setting::Row& row : setting::rows) {
        if (!row.grows_with_model) continue;
        // A missing setting is written out too, because its usual value doesn't grow: 2.5 becomes
        // 63.5 if `growth` is 25.4. `value_or` evaluates its argument even if the key is present,
        // so each row that grows needs a double as its usual value, or `std::get` throws.
        const double now = settings.number(row.key).value_or(std::get<double>(row.usual));
        if (now != 0) edit.set_setting(row.key, json_number(now * growth));
    }
    const Json* styles = settings.find(text_style_kind.records);
    if (!styles || !styles->is_object()) return;
    // `styles` points into the document's settings, so the heights are changed in a copy, which
    // then replaces the whole record.
    Json grown = *styles;
    for (auto& [name, style] : grown.items()) {
        if (const auto height = json_as_number(json_member(&style, "h")))
            style["h"] = json_number(*height * growth);
    }
    edit.set_setting(text_style_kind.records, std::move(grown));
}

void convert_drawing(EditContext& edit, UnitConversion& change) {
    const Document& document = edit.document();
    // `convert_dim_styles` looks through these blocks for the styles in use, and notes in
    // `grown_styles` which ones it converted. Objects read both later, so this has to come before
    // the blocks, layouts and entities.
    change.blocks = document.blocks;
    Props settings = document.settings;
    change.convert_dim_styles(settings, entity_spans(document));
    edit.set_settings(std::move(settings));
    convert_blocks(edit, change);
    convert_layouts(edit, change);
    edit.change_entities(document.indices_matching([](const Entity&) { return true; }),
                         [&change](Entity& entity) { change.convert(entity, false); });
    convert_named_views(edit, change);
    convert_geographic_location(edit, change.growth);
    convert_constraints(edit, change.growth);
    convert_chosen_lengths(edit, change.growth);
    edit.note_growth(change.growth);
}

/// Adapts the sheets after the unit of the drawing has changed, but its coordinates have not.
/// Dimensions on sheets keep the values that they show, and title blocks get the new scale.
void keep_paper(EditContext& edit, double ratio) {
    const Document& document = edit.document();
    Props settings = document.settings;
    const auto used = dim_styles::used_in(entity_spans(document), document.blocks, settings);
    // Passes the factor that a conversion would have had. From inches to millimetres, `ratio` is 1
    // / 25.4, so this is 25.4.
    dim_styles::keep_on_paper(settings, used, 1 / ratio);
    edit.set_settings(std::move(settings));
    layout::update_cells(edit.layouts_mut(), document);  // updates the scale that title blocks show
}

}  // namespace

bool set(EditContext& edit, const UnitFormat& format, bool converts) {
    const Document& document = edit.document();
    // Has to be a copy, because `document` shows the new settings as soon as they are set below.
    const Props before = document.settings;
    edit.set_setting("units", format.to_json());
    edit.set_setting("prec", format.precision);

    UnitConversion change = UnitConversion::between(before, document.settings);
    // The tolerance keeps a rounding error in the factor from starting a conversion that changes
    // nothing. A factor of exactly 1, as for a drawing without a unit, also ends here.
    converts &= std::abs(change.growth - 1) > 1e-12;
    if (converts) {
        convert_drawing(edit, change);
    } else if (change.ratio != 1) {
        keep_paper(edit, change.ratio);
    }
    return converts;
}

}  // namespace quv::drawing_unit
