/*
 * Converts between stored dimension styles and the values used for drawing. `resolve` reads a
 * record for drawing, and `from_settings` builds a complete record. Both look in the record first,
 * then in the drawing's settings, and take defaults for numbers from `dim_style_members`.
 * `adapt_to_paper` changes a resolved style afterwards.
 */
#include "model/styles/dim_style.h"

#include <algorithm>
#include <cmath>

#include "base/json.h"
#include "base/numbers.h"
#include "model/settings.h"

namespace quv {
namespace {

// `key` must be in the table, because the result of the search is dereferenced at once.
const DimStyleMember& member_named(std::string_view key) {
    return *std::ranges::find(dim_style_members, key, &DimStyleMember::key);
}

/// Returns the default value of a member of dimension styles. For "dimPrec", this is the number of
/// decimals that the drawing uses for all lengths.
double usual_number(const Props& settings, const DimStyleMember& member) {
    // Works only for members whose default is a number; `std::get` throws for texts and flags.
    return member.key == "dimPrec" ? setting::number(settings, "prec")
                                   : std::get<double>(member.usual);
}

/// Reads the members of a dimension style. A member that the style lacks is read from the drawing's
/// settings. A value of a wrong type is replaced by the default value.
class StyleReader {
  public:
    StyleReader(const Props& settings, const Json* style) : settings_(settings), style_(style) {}

    double number(std::string_view key) const {
        // A value of the wrong type doesn't lead back to the settings: if "dimTxt" is an object in
        // the style, the height is 2.5 even if the settings have 5.
        return json_as_number(find(key)).value_or(usual_number(settings_, member_named(key)));
    }
    unsigned decimals(std::string_view key) const {
        return saturate<std::uint8_t>(std::clamp(number(key), 0.0, 8.0));
    }
    std::string text(std::string_view key) const {
        return std::string(json_as_text(find(key)).value_or(""));
    }
    bool is_true(std::string_view key) const { return json_as_flag(find(key)).value_or(false); }

  private:
    const Json* find(std::string_view key) const {
        const Json* own = json_member(style_, key);
        return own && !own->is_null() ? own : settings_.find(key);
    }
    const Props& settings_;
    const Json* style_;
};

}  // namespace

DimStyle DimStyle::resolve(const Props& settings, const Json* style) {
    const StyleReader read(settings, style);
    DimStyle resolved;
    // `fmax` ignores NaN, so NaN becomes 1e-9, just like zero and negative scales.
    resolved.scale = std::fmax(read.number("dimScale"), 1e-9);
    resolved.text_height = read.number("dimTxt");
    resolved.arrow_size = read.number("dimArr");
    resolved.gap = read.number("dimGap");
    resolved.extension = read.number("dimExt");
    resolved.precision = read.decimals("dimPrec");
    resolved.angular_precision = read.decimals("angPrec");
    resolved.suffix = read.text("dimSuffix");
    resolved.units = UnitFormat::from_settings(settings);
    if (const Json* origin = json_member(style, attached_units_key);
        origin && origin->is_object()) {
        // The object is read as if it were the settings of a drawing, so its units replace those
        // of this drawing completely.
        resolved.units = UnitFormat::from_settings(Props(origin->get<JsonMap>()));
        const double factor = json_as_number(json_member(origin, "factor")).value_or(1);
        // `measure` stays 1 if the factor is zero, negative or infinite.
        if (std::isfinite(factor) && factor > 0) resolved.measure = factor;
        resolved.has_own_units = true;
    }
    if (read.is_true("tolEnabled")) {
        // Only the lower deviation loses its sign. An upper one of -0.02 stays negative, while a
        // lower one of -0.1 becomes 0.1.
        resolved.tolerance = {read.number("tolUpper"), std::abs(read.number("tolLower"))};
    }
    if (read.is_true("altEnabled")) {
        resolved.alternate = {read.number("altFactor"), read.decimals("altPrec"),
                              read.text("altSuffix")};
    }
    return resolved;
}

// Must be called only once for a style, because each call converts the values again.
void DimStyle::adapt_to_paper(double millimetres) {
    if (converts_on_paper()) {
        // Tolerances stay as they are, since lengths are still shown in `units`. In a drawing in
        // inches, `millimetres` is 25.4: a `measure` of 1 becomes 1 / 25.4, and 50.8 mm on paper
        // reads as 2.
        measure /= millimetres;
        return;
    }
    if (tolerance) {
        // In a drawing in metres, a tolerance of 0.002 becomes 2 mm. The alternate factor is
        // divided instead, because it now multiplies millimetres: 39.37 becomes 0.03937.
        tolerance->upper *= millimetres;
        tolerance->lower *= millimetres;
    }
    if (alternate) alternate->factor /= millimetres;
}

Json DimStyle::from_settings(const Props& settings, std::string_view name) {
    Json record = Json::object();
    for (const DimStyleMember& member : dim_style_members) {
        // Creates the key at once, so the record gets every member of the table.
        Json& value = record[std::string(member.key)];
        const Json* own = settings.find(member.key);
        if (std::holds_alternative<double>(member.usual)) {
            value =
                json_number(settings.number(member.key).value_or(usual_number(settings, member)));
        } else if (own) {
            value = *own;
        } else if (const auto* text = std::get_if<std::string_view>(&member.usual)) {
            value = *text;
        } else {
            value = std::get<bool>(member.usual);
        }
    }
    const Json* entry = json_member(settings.find("dimStyles"), name);
    // A name without a record gives the style that the settings describe on their own.
    if (!entry || !entry->is_object()) return record;
    for (const auto& [key, value] : entry->items()) {
        // Null counts as missing, as in `StyleReader::find`. Keys outside the table are copied
        // too, so `attached_units_key` and its object are kept.
        if (!value.is_null()) record[key] = value;
    }
    return record;
}

}  // namespace quv
