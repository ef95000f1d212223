/*
 * Gathers the settings of a drawing into one `StyleContext` and works out from it how an object
 * looks. `StyleContext::from_document` reads the settings, and the lookups for visibility,
 * dimension styles and fonts then work on the context. The context borrows the document's layers
 * and blocks, and leaves `plotting` and `largest_pattern` at their defaults. `BlockStyles` swaps
 * in a context with another length unit where a block needs one.
 */
#include "model/styles/styles.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/fonts/fonts.h"
#include "base/json.h"
#include "model/blocks/blocks.h"
#include "model/settings.h"
#include "model/stored_names.h"
#include "model/units.h"

namespace quv {

namespace {

const Json* object_member(const Json* object, std::string_view key) {
    const Json* member = json_member(object, key);
    return member && member->is_object() ? member : nullptr;
}

}  // namespace

PointStyle point_style_named(std::string_view name) {
    const auto found = std::ranges::find(point_style_names, name);
    if (found == point_style_names.end()) return PointStyle::Cross;
    // The position of the name is the value of the enum: "x" is at index 2, which is
    // `PointStyle::X`. Reordering only one of the two lists would mix up the styles.
    return PointStyle(found - point_style_names.begin());
}

std::string_view current_text_font(const Props& settings) {
    const Json* style =
        json_member(settings.find("textStyles"), settings.text(stored::text_style).value_or(""));
    return json_as_text(json_member(style, "font")).value_or(fonts::default_family);
}

StyleContext StyleContext::from_document(const Document& document, TessCache* cache,
                                         DisplayToggles toggles) {
    const Props& settings = document.settings;
    StyleContext context;

    const Json* dim_styles = settings.find("dimStyles");
    if (dim_styles && dim_styles->is_object()) {
        for (const auto& [name, style] : dim_styles->items()) {
            // A style that isn't an object gets no entry, so dimensions that name it are drawn in
            // the current style.
            if (!style.is_object()) continue;
            context.dim_styles.emplace(name, DimStyle::resolve(settings, &style));
        }
    }
    const std::string_view current_dim = setting::text(settings, "dimStyle");
    context.current_dim_style = DimStyle::resolve(settings, object_member(dim_styles, current_dim));

    const Json* text_styles = settings.find("textStyles");
    if (text_styles && text_styles->is_object()) {
        for (const auto& [name, style] : text_styles->items()) {
            if (const auto font = json_as_text(json_member(&style, "font"))) {
                context.text_fonts.emplace(name, *font);
            }
        }
    }
    // Added only if the drawing doesn't define "Standard" itself. If it does, but without a font,
    // there is no entry, and `text_font` returns the current font.
    if (!json_member(text_styles, "Standard"))
        context.text_fonts.emplace("Standard", fonts::default_family);
    context.current_font = current_text_font(settings);

    context.hidden_layers = document.hidden_layers;
    context.layers = document.layers;
    context.blocks = &document.blocks;
    context.anno_scale = document.annotation_scale();
    context.all_anno_scales = setting::flag(settings, "annoAll");
    context.unit_factor = document.unit_factor();
    context.drawing_unit_factor = units::mm_per_unit(UnitFormat::from_settings(settings).unit);
    context.point_style = point_style_named(setting::text(settings, "ptype"));
    context.point_size = setting::number(settings, "psize");
    context.cache = cache;
    context.toggles = toggles;
    return context;
}

double StyleContext::unit_factor_in(const Block& block) const {
    return blocks::is_for_paper(block) ? 1 : drawing_unit_factor;
}

BlockStyles::BlockStyles(const Block& block, const StyleContext& around) : around_(around) {
    const double unit_factor = around.unit_factor_in(block);
    // Copies the whole context only if the unit differs, for example 25.4 for a block in inches
    // that is inserted on paper, where the factor is 1. Otherwise `around_` is used directly, so
    // `around` must outlive this object.
    if (unit_factor != around.unit_factor) own_.emplace(around).unit_factor = unit_factor;
}

bool StyleContext::is_visible(const Entity& entity) const {
    return entity_shows(entity, layers, hidden_layers, plotting, true);
}

bool StyleContext::shows_in_block(const Entity& entity, bool in_any_view) const {
    static const LayerSet none;
    const std::span<const Layer> own = entity.layer == 0 ? std::span<const Layer>() : layers;
    // `none` is static so that both branches are lvalues and the set of hidden layers isn't copied
    // for each object.
    return entity_shows(entity, own, in_any_view ? none : hidden_layers, plotting, true);
}

DimStyle StyleContext::dim_style(const Dim& dim) const {
    const auto named = dim.style ? dim_styles.find(dim.style->str()) : dim_styles.end();
    // This is a copy, so the changes below don't reach the shared styles.
    DimStyle style = named == dim_styles.end() ? current_dim_style : named->second;
    if (std::abs(dim.k - 1) >= 1e-12) style.scale *= dim.k;
    // The factors differ if lengths here aren't in the drawing's unit. On paper in a drawing in
    // inches, the style is adapted by 25.4 / 1.
    if (unit_factor != drawing_unit_factor) style.adapt_to_paper(drawing_unit_factor / unit_factor);
    return style;
}

SharedText StyleContext::text_font(const Entity& entity) const {
    const auto name = entity.props.text(stored::text_style);
    if (!name) return current_font;
    const auto font = text_fonts.find(std::string(*name));
    return font == text_fonts.end() ? current_font : font->second;
}

}  // namespace quv
