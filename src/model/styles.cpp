/*
 * Turns the settings of a drawing into values that are ready for use.
 * `StyleContext::from_document` resolves the named dimension styles and fonts once and stores them
 * in maps, along with the current style and font. The later lookups for single entities search
 * these maps and fall back to the current style or font if a name is absent or unknown. The
 * context keeps pointers to the document's blocks and to the cache, so both must outlive it.
 */
#include "model/styles.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/json.h"
#include "base/numbers.h"

namespace quv {

namespace {

/// Looks values up in a style first and in the drawing's settings behind it. A
/// value of a wrong kind in the style ends the search: the default holds.
class StyleReader {
  public:
    StyleReader(const Props& settings, const Json* style) : settings_(settings), style_(style) {}

    // Without a default, so that a caller can try another key next.
    std::optional<double> number(std::string_view key) const { return json_as_number(find(key)); }
    double number(std::string_view key, double otherwise) const {
        return number(key).value_or(otherwise);
    }
    std::string text(std::string_view key) const {
        return std::string(json_as_text(find(key)).value_or(""));
    }
    bool is_true(std::string_view key) const { return json_as_flag(find(key)).value_or(false); }
    // Limits the value before it is narrowed to 8 bits: 12 becomes 8, and -3 becomes 0.
    static unsigned precision(double value) {
        return saturate<std::uint8_t>(std::clamp(value, 0.0, 8.0));
    }

  private:
    // Null in a style counts as missing. Any other value hides the setting, even if it has the
    // wrong kind: with "dimTxt" an object in the style and 5 in the settings, the height is 2.5,
    // not 5.
    const Json* find(std::string_view key) const {
        const Json* own = json_member(style_, key);
        return own && !own->is_null() ? own : settings_.find(key);
    }
    const Props& settings_;
    const Json* style_;
};

const Json* object_member(const Json* object, std::string_view key) {
    const Json* member = json_member(object, key);
    return member && member->is_object() ? member : nullptr;
}

// Zero, negative numbers and NaN all become 1e-9, because the comparison is false for each of
// them. The result is therefore positive.
double at_least_tiny(double value) { return value > 1e-9 ? value : 1e-9; }

}  // namespace

PointStyle point_style_named(std::string_view name) {
    // The position in this array is cast to `PointStyle`, so the order must match the enumerators.
    // "circle" gives `PointStyle(3)`, and an unknown name gives a cross.
    constexpr std::array<std::string_view, 5> names{"dot", "cross", "x", "circle", "square"};
    const auto found = std::find(names.begin(), names.end(), name);
    return found == names.end() ? PointStyle::Cross : PointStyle(found - names.begin());
}

DimStyle DimStyle::resolve(const Props& settings, const Json* style) {
    const StyleReader read(settings, style);
    DimStyle resolved;
    resolved.scale = at_least_tiny(read.number("dimScale", 1));
    resolved.text_height = read.number("dimTxt", 2.5);
    resolved.arrow_size = read.number("dimArr", 2.5);
    resolved.gap = read.number("dimGap", 0.625);
    resolved.extension = read.number("dimExt", 1.25);
    // Falls back twice: to the general "prec" if "dimPrec" gives no number, and to 2 if "prec"
    // gives none either.
    resolved.precision = read.precision(read.number("dimPrec").value_or(read.number("prec", 2)));
    resolved.angular_precision = read.precision(read.number("angPrec", 0));
    resolved.suffix = read.text("dimSuffix");
    resolved.units = UnitFormat::from_settings(settings);
    if (read.is_true("tolEnabled")) {
        // Signs are dropped, so -0.1 and 0.1 give the same deviation. Without "tolEnabled",
        // `tolerance` stays unset, whatever numbers are stored.
        resolved.tolerance = {std::abs(read.number("tolUpper", 0)),
                              std::abs(read.number("tolLower", 0))};
    }
    if (read.is_true("altEnabled")) {
        resolved.alternate = {read.number("altFactor", 25.4),
                              read.precision(read.number("altPrec", 2)), read.text("altSuffix")};
    }
    return resolved;
}

StyleContext StyleContext::from_document(const Document& document, TessCache* cache,
                                         DisplayToggles toggles) {
    const Props& settings = document.settings;
    StyleContext context;

    const Json* dim_styles = settings.find("dimStyles");
    if (dim_styles && dim_styles->is_object()) {
        for (const auto& [name, style] : dim_styles->items()) {
            // Such a record gets no entry in the map, so dimensions that name it are drawn in the
            // current style.
            if (!style.is_object()) continue;
            context.dim_styles.emplace(name, DimStyle::resolve(settings, &style));
        }
    }
    const std::string_view current_dim = setting::text(settings, "dimStyle");
    // If the current name has no record, `object_member` gives null, and the style consists of the
    // drawing's settings and the defaults.
    context.current_dim_style = DimStyle::resolve(settings, object_member(dim_styles, current_dim));

    const Json* text_styles = settings.find("textStyles");
    if (text_styles && text_styles->is_object()) {
        for (const auto& [name, style] : text_styles->items()) {
            // A text style without a font name is left out, and its users get the current font.
            if (const auto font = json_as_text(json_member(&style, "font"))) {
                context.text_fonts.emplace(name, *font);
            }
        }
    }
    const auto font = context.text_fonts.find(std::string(settings.text("textStyle").value_or("")));
    // The search above runs even if the setting is missing, so a match counts only if the setting
    // is really there.
    const bool has_font = settings.text("textStyle") && font != context.text_fonts.end();
    context.current_font = has_font ? font->second : SharedText("DejaVu Sans");

    context.hidden_layers = document.hidden_layers;
    context.layers = document.layers;
    context.blocks = &document.blocks;
    context.anno_scale = document.annotation_scale();
    context.all_anno_scales = setting::flag(settings, "annoAll");
    context.unit_factor = document.unit_factor();
    context.point_style = point_style_named(setting::text(settings, "ptype"));
    context.point_size = setting::number(settings, "psize");
    context.cache = cache;
    context.toggles = toggles;
    return context;
}

// The result also depends on `plotting`, which `from_document` doesn't set.
bool StyleContext::is_visible(const Entity& entity) const {
    return entity_shows(entity, layers, hidden_layers, plotting, true);
}

DimStyle StyleContext::dim_style(const Dim& dim) const {
    const auto named = dim.style ? dim_styles.find(dim.style->str()) : dim_styles.end();
    // Makes a copy, because the scaling below must not change the style that other dimensions
    // share.
    DimStyle style = named == dim_styles.end() ? current_dim_style : named->second;
    // A factor that differs from 1 only by rounding leaves the scale exactly as it was. With a
    // scale of 2, a factor of 0.5 gives 1.
    if (std::abs(dim.k - 1) >= 1e-12) style.scale *= dim.k;
    return style;
}

// An unknown style name isn't an error: the entity gets the same font as one that names no style.
SharedText StyleContext::text_font(const Entity& entity) const {
    const auto name = entity.props.text("textStyle");
    if (!name) return current_font;
    const auto font = text_fonts.find(std::string(*name));
    return font == text_fonts.end() ? current_font : font->second;
}

}  // namespace quv
