#include "commands/drawing/unit_conversion.h"

#include <charconv>

#include "base/json.h"
#include "base/tasks.h"
#include "base/text.h"
#include "display/tess/unit.h"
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
/// Those between the items of an array count in the unit of its block.
void grow_distances(Insert& reference, double growth) {
    if (!reference.arr) return;
    ArrayDef& array = reference.arr.edit();
    array.o = array.o * growth;
    std::visit([growth](auto& kind) { grow_distances(kind, growth); }, array.k);
}

/// The lines of a user are scaled by their distance, all others by a factor. The hatch keeps
/// the other size for the day on which its type changes.
void grow_idle_size(Hatch& hatch, double growth) {
    (hatch.htype == HatchType::User ? hatch.scale : hatch.spacing) *= growth;
}

/// Without the digits that calculating adds: 0.3 in metres and back is 0.3 again.
double tidy(double value) {
    char text[32];
    const auto end = std::to_chars(text, std::end(text), value, std::chars_format::general, 12);
    std::from_chars(text, end.ptr, value);
    return value;
}

/// What of a dimension style belongs to the lengths that are written.
struct StyleNumber {
    std::string_view member;
    bool is_factor;
    bool (*shows)(const DimStyle&);
};
constexpr auto has_tolerance = [](const DimStyle& style) { return style.tolerance.has_value(); };
constexpr auto has_alternate = [](const DimStyle& style) { return style.alternate.has_value(); };
constexpr StyleNumber style_numbers[]{{"tolUpper", false, has_tolerance},
                                      {"tolLower", false, has_tolerance},
                                      {"altFactor", true, has_alternate}};

}  // namespace

UnitConversion UnitConversion::between(const Props& from, const Props& to) {
    const std::string here = UnitFormat::from_settings(to).unit;
    const std::string there = UnitFormat::from_settings(from).unit;
    return {units::conversion(there, here).value_or(1),
            units::mm_per_unit(here) / units::mm_per_unit(there)};
}

void UnitConversion::convert(Entity& entity) const {
    tess::fit_to_unit(entity, ratio);
    if (growth == 1) return;
    const Insert* before = entity.as<Insert>();
    const P scale = before ? P{before->sx, before->sy} : P{};
    geom::transform_entity(entity, Affine{growth, 0, 0, growth, 0, 0});
    if (auto* dim = std::get_if<Shared<Dim>>(&entity.geom)) dim->edit().k *= growth;
    if (auto* hatch = std::get_if<Shared<Hatch>>(&entity.geom))
        grow_idle_size(hatch->edit(), growth);
    if (Insert* reference = std::get_if<Insert>(&entity.geom)) {
        reference->sx = scale.x;
        reference->sy = scale.y;
        grow_distances(*reference, growth);
    }
}

void UnitConversion::convert(std::vector<Entity>& entities) const {
    tasks::for_each_index(
        entities.size(), [&](std::size_t i) { convert(entities[i]); }, 1024);
}

void UnitConversion::convert(Block& block) const {
    convert(block.entities);
    block.base = block.base * growth;
}

void UnitConversion::convert(Viewport& viewport) const {
    viewport.cx *= growth;
    viewport.cy *= growth;
    viewport.scale /= growth;
}

void UnitConversion::convert_dim_styles(Props& settings, Styles which) const {
    if (growth == 1) return;
    const Props before = settings;
    const auto converted = [&](const StyleNumber& number, const Json* record, const Json* value) {
        const bool counts = which == Styles::All || number.shows(DimStyle::resolve(before, record));
        const auto old = json_as_number(value);
        if (!counts || !old) return Json();
        return Json(tidy(number.is_factor ? *old / growth : *old * growth));
    };
    const Json usual_factor = DimStyle::Alternate().factor;
    for (const StyleNumber& number : style_numbers) {
        const Json* own = before.find(number.member);
        if (number.is_factor && !json_as_number(own)) own = &usual_factor;
        if (Json now = converted(number, nullptr, own); !now.is_null())
            settings.set(number.member, std::move(now));
    }
    const Json* stored = before.find(dim_style_kind.records);
    if (!stored || !stored->is_object()) return;
    Json records = *stored;
    for (const auto& [name, record] : stored->items()) {
        // All that such a style says is in units of its own.
        const Json* origin = json_member(&record, dim_style_origin);
        if (const auto factor = json_as_number(json_member(origin, "factor"))) {
            records[name][std::string(dim_style_origin)]["factor"] = tidy(*factor / growth);
            continue;
        }
        for (const StyleNumber& number : style_numbers) {
            Json now = converted(number, &record, json_member(&record, number.member));
            if (!now.is_null()) records[name][std::string(number.member)] = std::move(now);
        }
    }
    settings.set(dim_style_kind.records, std::move(records));
}

void UnitConversion::keep_size(Insert& reference) const {
    reference.sx /= growth;
    reference.sy /= growth;
    grow_distances(reference, growth);
}

OwnDimStyle own_dim_style(const Json& attached) {
    OwnDimStyle own{attached};
    const Json* origin = json_member(&attached, dim_style_origin);
    const double factor = json_as_number(json_member(origin, "factor")).value_or(1);
    own.record.erase(std::string(dim_style_origin));
    if (factor == 1 || !(factor > 0)) return own;
    own.growth = tidy(1 / factor);
    const auto scale = [&](std::string_view member, double by) {
        if (const auto value = json_as_number(json_member(&attached, member)))
            own.record[std::string(member)] = tidy(*value * by);
    };
    for (const std::string_view size : {"dimTxt", "dimArr", "dimGap", "dimExt"})
        scale(size, own.growth);
    // Nobody has chosen a multiplier that doesn't show: it stays the usual one.
    const DimStyle looks = DimStyle::resolve({}, &attached);
    for (const StyleNumber& number : style_numbers) {
        if (!number.is_factor) {
            scale(number.member, own.growth);
        } else if (number.shows(looks)) {
            scale(number.member, factor);
        }
    }
    // 101.60 is no number of inches.
    const std::string suffix(trim(json_as_text(json_member(&attached, "dimSuffix")).value_or("")));
    if (suffix == "\"" || !units::short_name(suffix).empty()) own.record["dimSuffix"] = "";
    return own;
}

}  // namespace quv
