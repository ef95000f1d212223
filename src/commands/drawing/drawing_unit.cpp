#include "commands/drawing/drawing_unit.h"

#include <cmath>

#include "base/json.h"
#include "commands/drawing/paper_copies.h"
#include "model/constraints/constraints.h"
#include "model/geographic_location.h"
#include "model/layouts/title_block.h"
#include "model/named_views.h"
#include "model/styles/style_records.h"

namespace quv::drawing_unit {
namespace {

void convert_dim_styles(EditContext& edit, const UnitConversion& change, const PaperCopies& paper) {
    Props settings = edit.document().settings;
    change.convert_dim_styles(settings);
    if (!paper.dim_styles().empty()) {
        const Json* stored = settings.find(dim_style_kind.records);
        Json records = stored && stored->is_object() ? *stored : Json::object();
        for (const auto& [name, record] : paper.dim_styles()) records[name] = record;
        settings.set(dim_style_kind.records, std::move(records));
    }
    edit.set_settings(std::move(settings));
}

void convert_blocks(EditContext& edit, const UnitConversion& change, const PaperCopies& paper) {
    BlockMap now = edit.document().blocks;
    for (const BlockMap::Entry& entry : edit.document().blocks) {
        Block block = *entry.block;
        const auto copy = paper.blocks().find(entry.name);
        const bool on_paper = paper.has_alone(entry.name);
        if (on_paper || copy != paper.blocks().end()) {
            Block kept = block;
            for (Entity& entity : kept.entities) paper.keep(entity);
            now.put(on_paper ? entry.name : copy->second, Shared<Block>(std::move(kept)));
        }
        if (on_paper) continue;
        change.convert(block);
        now.put(entry.name, Shared<Block>(std::move(block)));
    }
    edit.set_blocks(std::move(now));
}

void follow_on_sheets(EditContext& edit, const UnitConversion& change, const PaperCopies& paper) {
    for (Layout& layout : edit.layouts_mut()) {
        const auto concerned = layout.entities.indices_where(
            [&](const Entity& entity) { return paper.concerns(entity); });
        layout.entities.edit_all(concerned,
                                 [&](EntityIndex, Entity& entity) { paper.keep(entity); });
        for (Viewport& viewport : layout.viewports) change.convert(viewport);
    }
}

// --- settings that know places or lengths of the model ---------------------------

void convert_named_views(EditContext& edit, double growth, const PaperCopies& paper) {
    named_views::change_each(edit, [&](NamedView& view) {
        const auto block = json_as_text(&view.space);
        if (view.space.is_null() || (block && !paper.has_alone(*block))) {
            view.corner = view.corner * growth;
            view.opposite = view.opposite * growth;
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
        const bool is_length = constraint.rule == Rule::Linear || constraint.rule == Rule::Radius;
        if (is_length) constraint.value *= growth;
    }
    if (auto json = constraints::list_to_json(*list)) {
        edit.set_setting(constraints::settings_key, std::move(*json));
    }
}

void convert_drawing(EditContext& edit, const Props& settings_before,
                     const UnitConversion& change) {
    const Document& document = edit.document();
    const PaperCopies paper(document, settings_before, change);
    convert_dim_styles(edit, change, paper);
    convert_blocks(edit, change, paper);
    follow_on_sheets(edit, change, paper);
    edit.change_entities(document.indices_matching([](const Entity&) { return true; }),
                         [&change](Entity& entity) { change.convert(entity); });
    convert_named_views(edit, change.growth, paper);
    convert_geographic_location(edit, change.growth);
    convert_constraints(edit, change.growth);
    edit.note_growth(change.growth);
}

}  // namespace

bool set(EditContext& edit, const UnitFormat& format, bool converts) {
    const Document& document = edit.document();
    const Props before = document.settings;
    const double unit_before = document.unit_factor();
    edit.set_setting("units", format.to_json());
    edit.set_setting("prec", format.precision);

    const UnitConversion change = UnitConversion::between(before, document.settings);
    converts &= std::abs(change.growth - 1) > 1e-12;
    const double unit = document.unit_factor();
    if (converts) {
        convert_drawing(edit, before, change);
    } else if (unit != unit_before) {  // so viewports have another scale
        layout::update_cells(edit.layouts_mut(), document);
    }
    return converts;
}

}  // namespace quv::drawing_unit
