#include "commands/drawing/unit_conversion.h"

#include "base/json.h"
#include "base/tasks.h"
#include "display/tess/unit.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"
#include "model/styles/dim_style.h"
#include "model/styles/style_records.h"
#include "model/units.h"

namespace quv {
namespace {

void grow_distances(array_kind::Rect& rect, double growth) {
    rect.dx *= growth;
    rect.dy *= growth;
}
void grow_distances(array_kind::Polar& polar, double growth) { polar.b = polar.b * growth; }
void grow_distances(array_kind::Path& path, double growth) {
    for (P& p : path.pts) p = p * growth;
    path.sp *= growth;
}
/// Converts the distances between the items of an array. These are measured in the unit of the
/// array's block.
void grow_distances(Insert& reference, double growth) {
    if (!reference.arr) return;
    ArrayDef& array = reference.arr.edit();
    array.o = array.o * growth;
    std::visit([growth](auto& kind) { grow_distances(kind, growth); }, array.k);
}

/// Converts the size that a hatch doesn't use at present. Each hatch stores two sizes: the distance
/// between lines, which only hatches of the type User use, and a scale factor, which all other
/// types use. The unused size is needed when the user changes the type of the hatch.
void grow_idle_size(Hatch& hatch, double growth) {
    (hatch.htype == HatchType::User ? hatch.scale : hatch.spacing) *= growth;
}

void keep_letters(Shared<Dim>& dim, double around, double style) {
    if (around != style) dim.edit().k = units::tidy(dim->k * around / style);
}

}  // namespace

UnitConversion UnitConversion::between(const Props& from, const Props& to) {
    const UnitFormat here = UnitFormat::from_settings(to), there = UnitFormat::from_settings(from);
    const double growth = units::conversion(there.unit, here.unit).value_or(1);
    return {growth, units::mm_per_unit(here.unit) / units::mm_per_unit(there.unit),
            units::number_growth(there, here, growth)};
}

void UnitConversion::convert_dim_styles(Props& settings, const std::vector<EntitySpan>& objects) {
    if (growth == 1) return;
    dim_styles::Used used = dim_styles::used_in(objects, blocks, settings);
    // Also converts the current style, so that the next dimension gets the same size as the
    // existing ones.
    const std::string current = styles::current_name(settings, dim_style_kind);
    if (!used.on_paper.contains(current)) used.elsewhere.insert(current);
    for (const std::string& name : used.elsewhere) {
        const Json* record = styles::record(settings, dim_style_kind, name);
        if (!json_member(record, attached_units_key)) grown_styles.insert(name);
    }
    dim_styles::convert(settings, growth, number_growth, grown_styles);
}

void UnitConversion::convert(Entity& entity, bool for_paper) const {
    if (!for_paper) tess::fit_to_unit(entity, ratio);
    if (growth == 1) return;
    const double around = for_paper ? 1 : growth;
    const Insert* before = entity.as<Insert>();
    const P scale = before ? P{before->sx, before->sy} : P{};
    if (!for_paper) {
        geom::transform_entity(entity, Affine{growth, 0, 0, growth, 0, 0});
        if (auto* hatch = std::get_if<Shared<Hatch>>(&entity.geom))
            grow_idle_size(hatch->edit(), growth);
    }
    if (entity.dim()) {
        const bool style_grew = grown_styles.contains(dim_style_kind.name_in(entity));
        keep_letters(std::get<Shared<Dim>>(entity.geom), around, style_grew ? growth : 1);
        if (style_grew && !for_paper) dim_styles::convert_text(entity.geom, number_growth);
    } else if (Insert* reference = std::get_if<Insert>(&entity.geom)) {
        const Block* block = blocks.find(reference->name);
        reference->sx = scale.x;
        reference->sy = scale.y;
        keep_size(*reference, around, block && blocks::is_for_paper(*block) ? 1 : growth);
    }
}

void UnitConversion::convert(Block& block) const {
    const bool for_paper = blocks::is_for_paper(block);
    tasks::for_each_index(
        block.entities.size(), [&](std::size_t i) { convert(block.entities[i], for_paper); }, 1024);
    if (!for_paper) block.base = block.base * growth;
}

void UnitConversion::convert(Viewport& viewport) const {
    viewport.cx *= growth;
    viewport.cy *= growth;
    viewport.scale /= growth;
}

void UnitConversion::keep_size(Insert& reference, double around, double inside) {
    if (around != inside) {
        reference.sx *= around / inside;
        reference.sy *= around / inside;
    }
    if (inside != 1) grow_distances(reference, inside);
}

}  // namespace quv
