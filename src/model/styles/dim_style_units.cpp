#include "model/styles/dim_style_units.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "model/blocks/blocks.h"
#include "model/editable_text.h"
#include "model/geometry/geom.h"
#include "model/styles/dim_style.h"
#include "model/styles/style_records.h"
#include "model/units.h"

namespace quv::dim_styles {
namespace {

void grow(Json& record, std::string_view member, double growth) {
    if (const auto value = json_as_number(json_member(&record, member)))
        record[std::string(member)] = units::tidy(*value * growth);
}

Json records_of(const Props& settings) {
    const Json* stored = settings.find(dim_style_kind.records);
    return stored && stored->is_object() ? *stored : Json::object();
}

constexpr std::string_view digits = "0123456789";

/// Returns the end of a fraction, such as "1/16", that begins at `start`. Returns `start` if no
/// fraction begins there.
std::size_t end_of_fraction(std::string_view text, std::size_t start) {
    const std::size_t slash = text.find_first_not_of(digits, start);
    if (slash == text.npos || text[slash] != '/') return start;
    const std::size_t end = std::min(text.find_first_not_of(digits, slash + 1), text.size());
    // If the number after the slash has decimals, as in "+1/0.5", the text is no fraction: the
    // slash separates two deviations, +1 and 0.5.
    const bool has_decimals =
        text.find_first_of(".,", end) == end && text.find_first_of(digits, end) == end + 1;
    return !has_decimals && units::parse_fraction(text.substr(start, end - start)) ? end : start;
}

/// Returns the number with which a text begins, such as "0,05", "1/16", "1 1/2" or "1-1/2".
std::string_view first_number(std::string_view text) {
    if (const std::size_t end = end_of_fraction(text, 0)) return text.substr(0, end);
    const std::size_t gap = text.find_first_not_of(digits);
    if (gap != text.npos && gap > 0 && (text[gap] == ' ' || text[gap] == '-')) {
        const std::size_t end = end_of_fraction(text, gap + 1);
        if (end > gap + 1) return text.substr(0, end);
    }
    std::size_t end = std::min(text.find_first_not_of("0123456789.,"), text.size());
    while (end > 1 && (text[end - 1] == '.' || text[end - 1] == ',')) --end;
    return text.substr(0, end);
}

/// Multiplies a length by `growth`, and formats it without the rounding errors of earlier
/// conversions. So 0.05 mm are 0.05 again after a conversion to inches and back.
std::string grown_number(double length, double growth) {
    constexpr double share = 1e-5;
    const double grown = length * growth;
    return format_shortest(geom::without_rounding_error(grown, share * std::abs(grown)));
}

/// Multiplies the deviations in the text after a dimension's number, such as "±0,05" or
/// "+0.1/-0.2". Numbers that follow a word are no deviations, so they stay.
std::string with_grown_deviations(std::string_view text, double growth) {
    std::string grown;
    for (;;) {
        const std::size_t start = text.find_first_of("0123456789.,");
        const std::string_view before = text.substr(0, start);
        if (start == text.npos || before.find_first_not_of(" \n()/+-±−") != before.npos)
            return grown += text;
        std::string number(first_number(text.substr(start)));
        text.remove_prefix(start + number.size());
        const auto length = units::parse_inches(replace_all(number, ",", "."));
        const bool is_deviation = before.ends_with('+') || before.ends_with('-') ||
                                  trim(before).ends_with("±") || before.ends_with("−");
        const std::string_view behind = trim(text);
        if (length && is_deviation && !behind.starts_with('%') && !behind.starts_with("°")) {
            const bool has_comma = number.find(',') != number.npos;
            number = grown_number(*length, growth);
            if (has_comma) number = replace_all(number, ".", ",");
            text = without_unit(text);
        }
        grown += std::string(before) + number;
    }
}

/// Adapts the text after a dimension's number, when the number is multiplied by `growth`. Removes
/// the old unit, and also multiplies deviations such as "±0.1".
std::string behind_grown_number(std::string_view text, double growth) {
    return with_grown_deviations(without_unit(text), growth);
}

/// Returns the number of decimals with which lengths are shown after a change of unit. `decimals`
/// is the number of decimals before the change. `growth` is the factor by which the change
/// multiplies the numbers of all lengths.
/// - Smaller numbers get more decimals, but no more than 3: 0 decimals in millimetres become 3 in
///   metres. From millimetres to centimetres, the limit is 2, a tenth of a millimetre.
/// - Larger numbers get fewer decimals, but no fewer than 2: 3 decimals in metres become 2 in
///   millimetres.
///
/// A style that already has more decimals than the upper limit, or fewer than the lower one, keeps
/// them.
double grown_decimals(double decimals, double growth) {
    constexpr double rounding = 1e-9;
    const double more = -std::floor(std::log10(growth) + rounding);
    if (more > 0) return std::max(decimals, std::min({decimals + more, more + 1, 3.0}));
    return std::min(decimals, std::max(decimals + more, 2.0));
}

/// Adapts a style to a change of unit that multiplies the numbers of all lengths by `growth`. Sets
/// the number of decimals that suits the new numbers, and converts the suffix: removes the old
/// unit, and multiplies deviations such as "±0.1".
void grow_numbers(Json& record, double growth) {
    if (growth == 1) return;
    if (const auto decimals = json_as_number(json_member(&record, "dimPrec")))
        record["dimPrec"] = grown_decimals(*decimals, growth);
    if (const auto suffix = json_as_text(json_member(&record, "dimSuffix")))
        record["dimSuffix"] = behind_grown_number(*suffix, growth);
}

/// Multiplies the overall scale of a style by `growth`. Also adapts its decimals and its suffix to
/// numbers that are `number_growth` times as large (`grow_numbers`).
void grow_scale(Json& record, double growth, double number_growth) {
    grow(record, "dimScale", growth);
    grow_numbers(record, number_growth);
}

bool is_on_paper(const EntitySpan& span, const BlockMap& blocks) {
    if (span.in != EntitySpan::In::Block) return span.in == EntitySpan::In::Sheet;
    const Block* block = blocks.find(span.name);
    return block && blocks::is_for_paper(*block);
}

}  // namespace

Used used_in(const std::vector<EntitySpan>& objects, const BlockMap& blocks,
             const Props& settings) {
    const auto note = [](const Entity& entity, const EntitySpan&, Names& names) {
        if (!entity.dim()) return;
        const std::string_view name = dim_style_kind.name_in(entity);
        if (!names.contains(name)) names.emplace(name);
    };
    std::vector<Names> found = look_through<Names>(objects, note);
    const std::string current = styles::current_name(settings, dim_style_kind);
    Used used;
    for (std::size_t i = 0; i < objects.size(); ++i) {
        for (const std::string& name : Names(found[i])) {
            if (!styles::record(settings, dim_style_kind, name)) found[i].insert(current);
        }
        (is_on_paper(objects[i], blocks) ? used.on_paper : used.elsewhere).merge(found[i]);
    }
    return used;
}

std::string_view without_unit(std::string_view behind_number) {
    const std::string_view words = trim(behind_number);
    if (words.starts_with('"') || words.starts_with('\'')) return words.substr(1);
    const std::size_t end = std::min(words.find_first_of(" \t\n.,;:)"), words.size());
    const std::string_view unit = units::short_name(words.substr(0, end)), rest = words.substr(end);
    // "in" before another word can be a word itself, as in "12.50 in Beton".
    const bool is_word = unit == "in" && end == 2 && rest.starts_with(' ');
    if (unit.empty() || is_word) return behind_number;
    return rest == "." ? std::string_view() : rest;  // in "12.50 in.", the last dot belongs to "in"
}

void convert_text(Geom& dimension, double growth) {
    if (growth == 1) return;
    constexpr std::string_view number = "<>";
    geom::visit_texts(dimension, [&](std::string& text) {
        for (std::size_t at = text.find(number); at != text.npos; at = text.find(number, at)) {
            at += number.size();
            text.replace(at, text.npos,
                         behind_grown_number(std::string_view(text).substr(at), growth));
        }
    });
}

void grow_lengths(Json& record, double growth) {
    const std::string origin(attached_units_key);
    if (const Json* own = json_member(&record, origin); own && own->is_object()) {
        // This style comes from an attached drawing, and its lengths stay in the unit of that
        // drawing. Only "factor" changes, which converts lengths into that unit.
        grow(record[origin], "factor", 1 / growth);
        return;
    }
    for (const std::string_view member : {"tolUpper", "tolLower"}) grow(record, member, growth);
    grow(record, "altFactor", 1 / growth);
}

void convert(Props& settings, double growth, double number_growth, const Names& with_scale) {
    Json of_drawing{{"dimScale", settings.number("dimScale").value_or(1)},
                    {"dimSuffix", settings.text("dimSuffix").value_or("")}};
    if (const auto decimals = settings.number("dimPrec")) of_drawing["dimPrec"] = *decimals;
    const bool scales_current = with_scale.contains(styles::current_name(settings, dim_style_kind));
    Json records = records_of(settings);
    for (const auto& [name, record] : records.items()) {
        if (!record.is_object()) continue;
        grow_lengths(record, growth);
        const bool scales = with_scale.contains(name);
        // A style without a scale, decimals or a suffix of its own uses those of the drawing's
        // settings. If only the style or only the settings are converted below, the two must
        // differ. So the style first gets copies of the old values.
        if (scales != scales_current) {
            for (const auto& [member, value] : of_drawing.items()) {
                const Json* present = json_member(&record, member);
                if (!present || present->is_null()) record[member] = value;
            }
        }
        if (scales) grow_scale(record, growth, number_growth);
    }
    if (!records.empty()) settings.set(dim_style_kind.records, std::move(records));

    Json own{{"altFactor", settings.number("altFactor").value_or(DimStyle::Alternate().factor)}};
    for (const std::string_view member : {"tolUpper", "tolLower"}) {
        if (const Json* value = settings.find(member)) own[std::string(member)] = *value;
    }
    grow_lengths(own, growth);
    if (scales_current) {
        grow_scale(of_drawing, growth, number_growth);
        own.update(of_drawing);
    }
    for (const auto& [member, value] : own.items()) settings.set(member, value);
}

void keep_on_paper(Props& settings, const Used& used, double growth) {
    Json records = records_of(settings);
    const std::string current = styles::current_name(settings, dim_style_kind);
    for (const std::string& name : used.on_paper) {
        if (used.elsewhere.contains(name) || !(records.contains(name) || name == current)) continue;
        Json record = DimStyle::from_settings(settings, name);
        const DimStyle look = DimStyle::resolve(settings, &record);
        if (!look.tolerance && !look.alternate && !look.has_own_units) continue;
        grow_lengths(record, growth);
        records[name] = std::move(record);
    }
    if (!records.empty()) settings.set(dim_style_kind.records, std::move(records));
}

OwnDimStyle own_dim_style(const Json& attached, const UnitFormat& here) {
    OwnDimStyle own{attached};
    const Json* origin = json_member(&attached, attached_units_key);
    const double factor = json_as_number(json_member(origin, "factor")).value_or(1);
    own.record.erase(std::string(attached_units_key));
    if (factor == 1 || !(factor > 0)) return own;
    own.growth = units::tidy(1 / factor);
    const UnitFormat there = UnitFormat::from_settings(Props(origin->get<JsonMap>()));
    own.number_growth = units::number_growth(there, here, own.growth);
    for (const std::string_view size : {"dimTxt", "dimArr", "dimGap", "dimExt"})
        grow(own.record, size, own.growth);
    grow_lengths(own.record, own.growth);
    // If the style doesn't show alternate units, the user hasn't chosen the factor for them. So the
    // factor isn't converted.
    const Json* multiplier = json_member(&attached, "altFactor");
    if (multiplier && !DimStyle::resolve({}, &attached).alternate)
        own.record["altFactor"] = *multiplier;
    grow_numbers(own.record, own.number_growth);
    return own;
}

}  // namespace quv::dim_styles
