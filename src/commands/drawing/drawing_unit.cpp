#include "commands/drawing/drawing_unit.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "base/json.h"
#include "display/tess/unit.h"
#include "model/blocks.h"
#include "model/constraints.h"
#include "model/every_entity.h"
#include "model/geographic_location.h"
#include "model/geometry/geom.h"
#include "model/layout.h"
#include "model/named_views.h"
#include "model/styles.h"

namespace quv::drawing_unit {
namespace {

/// The model counts in another unit now.
struct Change {
    double growth;  // of its numbers
    double ratio;   // see `fit_to_unit`
};

// --- blocks --------------------------------------------------------------------

/// What the objects there show, at any depth.
using Names = std::set<std::string, std::less<>>;
Names blocks_shown(const Document& document, EntityRun::In where) {
    std::vector<std::span<const Entity>> lists;
    for (const EntityRun& run : entity_runs(document)) {
        if (run.in == where) lists.push_back(run.entities);
    }
    Names names;
    for (std::size_t i = 0; i < lists.size(); ++i) {
        const std::span<const Entity> entities = lists[i];
        for (const Entity& entity : entities) {
            const Insert* insert = entity.live() ? entity.as<Insert>() : nullptr;
            if (!insert || names.contains(insert->name.view())) continue;
            names.emplace(insert->name.view());
            const Block* block = document.blocks.find(insert->name);
            if (block) lists.emplace_back(block->entities);
        }
    }
    return names;
}

bool is_attached(const Block& block) { return block.kept.has("xrefPath"); }

/// Blocks stay as they were drawn, and their references have grown. Only attached drawings
/// are kept in the unit of this one, in which they will be read again.
void convert_blocks(EditContext& edit, const Change& change) {
    const Document& document = edit.document();
    const BlockMap blocks = document.blocks;
    if (blocks.empty()) return;
    const Names in_model = blocks_shown(document, EntityRun::In::Model);
    const Names on_sheets = blocks_shown(document, EntityRun::In::Sheet);
    bool any_attached = false;
    for (const BlockMap::Entry& entry : blocks) {
        const bool attached = is_attached(*entry.block);
        const bool only_on_paper = !blocks::is_of_attached(*entry.block) &&
                                   on_sheets.contains(entry.name) && !in_model.contains(entry.name);
        any_attached |= attached;
        if (!attached &&
            (only_on_paper || std::ranges::none_of(entry.block->entities, tess::depends_on_unit))) {
            continue;
        }
        Block block = *entry.block;
        for (Entity& entity : block.entities) {
            tess::fit_to_unit(entity, change.ratio);
            if (attached) grow(entity, change.growth);
        }
        edit.put_block(entry.name, std::move(block));
    }
    if (!any_attached) return;
    const auto shows_attached = [&blocks](const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        const Block* block = insert ? blocks.find(insert->name) : nullptr;
        return block && is_attached(*block);
    };
    change_everywhere(edit, shows_attached, [&](Entity& entity) {
        Insert& insert = std::get<Insert>(entity.geom);
        insert.sx /= change.growth;
        insert.sy /= change.growth;
    });
}

// --- settings that know places or lengths of the model ---------------------------

void convert_named_views(EditContext& edit, double growth) {
    named_views::change_each(edit, [growth](NamedView& view) {
        if (!view.space.is_null()) return true;
        view.corner = view.corner * growth;
        view.opposite = view.opposite * growth;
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

void convert_model(EditContext& edit, const Change& change) {
    const Document& document = edit.document();
    const auto all = document.indices_matching([](const Entity&) { return true; });
    edit.change_entities(all, [&change](Entity& entity) {
        tess::fit_to_unit(entity, change.ratio);
        grow(entity, change.growth);
    });
    convert_blocks(edit, change);
    convert_named_views(edit, change.growth);
    convert_geographic_location(edit, change.growth);
    convert_constraints(edit, change.growth);
    for (Layout& layout : edit.layouts_mut()) {
        for (Viewport& viewport : layout.viewports) grow(viewport, change.growth);
    }
    edit.note_growth(change.growth);
}

}  // namespace

void grow(Entity& entity, double factor) {
    geom::transform_entity(entity, Affine{factor, 0, 0, factor, 0, 0});
    auto* dim = std::get_if<Shared<Dim>>(&entity.geom);
    if (dim) dim->edit().k *= factor;
}

void grow(Viewport& viewport, double factor) {
    viewport.cx *= factor;
    viewport.cy *= factor;
    viewport.scale /= factor;
}

bool set(EditContext& edit, const UnitFormat& format, bool converts) {
    const Document& document = edit.document();
    const std::string before = UnitFormat::from_settings(document.settings).unit;
    const double factor_before = document.unit_factor();
    edit.set_setting("units", format.to_json());
    edit.set_setting("prec", format.precision);

    const double growth = units::conversion(before, format.unit).value_or(1);
    converts &= std::abs(growth - 1) > 1e-12;
    if (converts) convert_model(edit, {growth, document.unit_factor() / factor_before});
    // Title blocks show the scale, which depends on the unit.
    for (Layout& layout : edit.layouts_mut()) {
        if (layout.viewports.empty()) continue;
        layout::write_view(layout, 0, layout::view_of(layout.viewports[0]), document.unit_factor());
    }
    return converts;
}

}  // namespace quv::drawing_unit
