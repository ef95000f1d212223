#include "model/styles/dim_style_units.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "model/blocks/blocks.h"
#include "model/editable_text.h"
#include "model/styles/dim_style.h"
#include "model/styles/style_records.h"
#include "model/units.h"

namespace quv::dim_styles {
namespace {

void grow(Json& record, std::string_view member, double growth) {
    if (const auto value = json_as_number(json_member(&record, member)))
        record[std::string(member)] = units::tidy(*value * growth);
}

void leave_out_unit(Json& record) {
    if (const auto suffix = json_as_text(json_member(&record, "dimSuffix")))
        record["dimSuffix"] = std::string(without_unit(*suffix));
}

Json records_of(const Props& settings) {
    const Json* stored = settings.find(dim_style_kind.records);
    return stored && stored->is_object() ? *stored : Json::object();
}

/// What stands behind a number: " ±0,05", " +0.1/-0.2 mm". Behind words, numbers are of another
/// kind.
std::string with_grown_deviations(std::string_view text, double growth) {
    constexpr std::string_view digits = "0123456789.,";
    std::string grown;
    for (;;) {
        const std::size_t start = text.find_first_of(digits);
        const std::string_view before = text.substr(0, start);
        if (start == text.npos || before.find_first_not_of(" \n()/+-±−") != before.npos)
            return grown += text;
        std::size_t end = std::min(text.find_first_not_of(digits, start), text.size());
        while (end > start + 1 && (text[end - 1] == '.' || text[end - 1] == ',')) --end;
        std::string number(text.substr(start, end - start));
        text.remove_prefix(end);
        const auto length = parse_number(replace_all(number, ",", "."));
        const bool is_deviation = before.ends_with('+') || before.ends_with('-') ||
                                  before.ends_with("±") || before.ends_with("−");
        if (length && is_deviation && !text.starts_with('%') && !text.starts_with("°")) {
            const bool has_comma = number.find(',') != number.npos;
            number = format_readable(units::tidy(*length * growth));
            if (has_comma) number = replace_all(number, ".", ",");
            text = without_unit(text);
        }
        grown += std::string(before) + number;
    }
}

bool is_on_paper(const EntityRun& run, const BlockMap& blocks) {
    if (run.in != EntityRun::In::Block) return run.in == EntityRun::In::Sheet;
    const Block* block = blocks.find(run.name);
    return block && blocks::is_for_paper(*block);
}

}  // namespace

Used used_in(const std::vector<EntityRun>& objects, const BlockMap& blocks, const Props& settings) {
    const auto note = [](const Entity& entity, const EntityRun&, Names& names) {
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
    const bool is_word = unit == "in" && end == 2 && rest.starts_with(' ');  // "12.50 in Beton"
    if (unit.empty() || is_word) return behind_number;
    return rest == "." ? std::string_view() : rest;  // "12.50 in." is one with a stop
}

void convert_text(Geom& dimension, double growth) {
    constexpr std::string_view number = "<>";
    geom::visit_texts(dimension, [&](std::string& text) {
        for (std::size_t at = text.find(number); at != text.npos; at = text.find(number, at)) {
            at += number.size();
            const std::string_view behind = without_unit(std::string_view(text).substr(at));
            text.replace(at, text.npos, with_grown_deviations(behind, growth));
        }
    });
}

void grow_lengths(Json& record, double growth) {
    const std::string origin(dim_style_origin);
    if (const Json* own = json_member(&record, origin); own && own->is_object()) {
        grow(record[origin], "factor", 1 / growth);  // all that it says is in units of its own
        return;
    }
    for (const std::string_view member : {"tolUpper", "tolLower"}) grow(record, member, growth);
    grow(record, "altFactor", 1 / growth);
}

void convert(Props& settings, double growth, const Names& with_scale) {
    const double scale = settings.number("dimScale").value_or(1);
    const std::string suffix(settings.text("dimSuffix").value_or(""));
    const bool scales_current = with_scale.contains(styles::current_name(settings, dim_style_kind));
    Json records = records_of(settings);
    for (const auto& [name, record] : records.items()) {
        if (!record.is_object()) continue;
        grow_lengths(record, growth);
        const bool scales = with_scale.contains(name);
        // One without a scale or a suffix of its own has that of the drawing.
        if (scales != scales_current) {
            if (!json_as_number(json_member(&record, "dimScale"))) record["dimScale"] = scale;
            if (!json_as_text(json_member(&record, "dimSuffix"))) record["dimSuffix"] = suffix;
        }
        if (!scales) continue;
        grow(record, "dimScale", growth);
        leave_out_unit(record);
    }
    if (!records.empty()) settings.set(dim_style_kind.records, std::move(records));

    Json own{{"altFactor", settings.number("altFactor").value_or(DimStyle::Alternate().factor)}};
    for (const std::string_view member : {"tolUpper", "tolLower"}) {
        if (const Json* value = settings.find(member)) own[std::string(member)] = *value;
    }
    grow_lengths(own, growth);
    if (scales_current) {
        own["dimScale"] = units::tidy(scale * growth);
        own["dimSuffix"] = std::string(without_unit(suffix));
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

OwnDimStyle own_dim_style(const Json& attached) {
    OwnDimStyle own{attached};
    const Json* origin = json_member(&attached, dim_style_origin);
    const double factor = json_as_number(json_member(origin, "factor")).value_or(1);
    own.record.erase(std::string(dim_style_origin));
    if (factor == 1 || !(factor > 0)) return own;
    own.growth = units::tidy(1 / factor);
    for (const std::string_view size : {"dimTxt", "dimArr", "dimGap", "dimExt"})
        grow(own.record, size, own.growth);
    grow_lengths(own.record, own.growth);
    // Nobody has chosen a multiplier that doesn't show: it stays the usual one.
    const Json* multiplier = json_member(&attached, "altFactor");
    if (multiplier && !DimStyle::resolve({}, &attached).alternate)
        own.record["altFactor"] = *multiplier;
    leave_out_unit(own.record);
    return own;
}

}  // namespace quv::dim_styles
