#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "display/tess/looks.h"
#include "display/tess/parts.h"
#include "display/tess/tess.h"

// Finds the colours, widths and linetypes of entities, in blocks and outside.
namespace quv::tess {
namespace {

const Layer* layer_at(std::uint32_t index, std::span<const Layer> layers) {
    return index < layers.size() ? &layers[index] : nullptr;
}

std::uint8_t alpha_of_percent(double percent) {
    return saturate<std::uint8_t>(std::round((percent / -100 + 1) * 255));
}

std::uint8_t layer_alpha(const Layer& layer) {
    return alpha_of_percent(std::clamp(layer.kept.number("transparency").value_or(0), 0.0, 90.0));
}

std::uint8_t pattern_of(const Entity& entity, const Layer* layer, bool from_reference,
                        bool inside) {
    if (entity.lt == linetype::by_block) return inside ? 255 : 0;
    std::uint8_t index = entity.lt;
    if (index == linetype::by_layer) {
        if (from_reference) return 255;
        index = layer ? linetype::index_from_name(layer->linetype) : linetype::continuous;
    }
    return index < linetype::continuous ? 0 : index - linetype::continuous;
}

/// Whether a colour is white on the dark canvas and black on paper. This is so for colour 7, and
/// for numbers that don't exist in the palette.
bool is_foreground(Color color) {
    if (color.kind() != Color::Kind::Aci) return false;
    return color.index() == 7 || color.index() == 0 || color.index() > 255;
}

/// Whether a line of this colour is too dark to be seen well on the canvas.
bool is_lost_on_canvas(Color color) {
    // The least contrast between a line and the canvas, and the luminance of the canvas.
    constexpr double least_contrast = 1.7, canvas = 0.0205;
    const ColorWord word = color.resolve_rgb({});
    const auto light = [&](int shift) { return std::pow((word >> shift & 255) / 255.0, 2.2); };
    const double luminance = 0.2126 * light(0) + 0.7152 * light(8) + 0.0722 * light(16);
    return luminance + 0.05 < least_contrast * (canvas + 0.05);
}

/// Whether an entity is a fill. Dark lines are made lighter on the dark canvas, but dark fills
/// aren't: other objects may have to stand out against them.
bool is_fill(const Entity& entity) {
    const Hatch* hatch = entity.hatch();
    return entity.as<Solid>() || (hatch && !hatch::has_lines(*hatch));
}

std::uint8_t quarter_pixels(std::int16_t lineweight) {
    if (lineweight < 0) return 4;
    return saturate<std::uint8_t>(
        std::clamp(std::round(std::max(lineweight / 100.0 * 3.78 * 0.5, 1.0) * 4), 0.0, 254.0));
}

void set_weight(LineStyle& style, const Entity& entity, const Layer* layer, bool from_reference,
                bool inside) {
    if (entity.lw == lineweight::by_block) {
        style.lw = inside ? lineweight::by_block : lineweight::standard;
        style.width = inside ? 255 : 4;
    } else if (entity.lw == lineweight::by_layer && from_reference) {
        style.lw = lineweight::by_block;
        style.width = 255;
    } else {
        style.lw = entity.lw != lineweight::by_layer ? entity.lw
                   : layer                           ? layer->lineweight
                                                     : lineweight::standard;
        style.width = quarter_pixels(style.lw);
    }
}

}  // namespace

std::uint8_t adaptive_of(const Entity& entity, std::span<const Layer> layers, bool inside_block) {
    if (inside_block && takes_reference_color(entity))
        return is_fill(entity) ? adapts::area_by_block : adapts::by_block;
    const Layer* layer = layer_at(entity.layer, layers);
    // An object that is "by block", but lies in no block, has the colour of its layer.
    const bool has_own = !entity.color.is_by_layer() && !entity.color.is_by_block();
    if (!has_own && !layer) return adapts::never;
    const Color color = has_own ? entity.color : layer->color;
    if (is_foreground(color)) return adapts::like_foreground;
    return is_lost_on_canvas(color) && !is_fill(entity) ? adapts::like_dark_line : adapts::never;
}

LineStyle resolve_line_style(const Entity& entity, std::span<const Layer> layers,
                             bool inside_block) {
    const Layer* layer = layer_at(entity.layer, layers);
    const bool from_reference = inside_block && entity.layer == 0;
    LineStyle style;
    if (entity.props.present()) {
        style.lt_scale = entity.linetype_scale();
        style.own_transparency = inside_block && entity.object_transparency();
    }
    style.pattern = pattern_of(entity, layer, from_reference, inside_block);
    set_weight(style, entity, layer, from_reference, inside_block);
    style.adaptive = adaptive_of(entity, layers, inside_block);
    return style;
}

std::uint8_t transparency_alpha(const Entity& entity, const Layer& layer) {
    if (entity.props.present()) {
        if (const auto own = entity.object_transparency()) return alpha_of_percent(*own);
    }
    return layer_alpha(layer);
}

ColorWord color_word(const Entity& entity, const StyleContext& styles) {
    const Layer* layer = layer_at(entity.layer, styles.layers);
    if (!layer) layer = layer_at(0, styles.layers);
    const bool transparent = styles.plotting || styles.toggles.transparency;
    const ColorWord alpha = transparent && layer ? transparency_alpha(entity, *layer) : 255;
    return alpha << 24 | entity.color.resolve_rgb(layer ? layer->color : Color::aci(7));
}

ColorWord block_color_word(const Entity& entity, const StyleContext& styles) {
    const Layer* layer = layer_at(entity.layer, styles.layers);
    const bool transparent = styles.plotting || styles.toggles.transparency;
    std::optional<double> own;
    if (transparent && entity.props.present()) own = entity.object_transparency();
    if (takes_reference_color(entity)) return own ? with_alpha(0, alpha_of_percent(*own)) : 0;
    const ColorWord alpha = own                    ? alpha_of_percent(*own)
                            : transparent && layer ? layer_alpha(*layer)
                                                   : 255;
    return alpha << 24 | entity.color.resolve_rgb(layer ? layer->color : Color::aci(7));
}

Looks looks_in_block(const Entity& entity, const StyleContext& styles) {
    if (!styles.shows_in_block(entity)) return {};
    return {true, resolve_line_style(entity, styles.layers, true),
            block_color_word(entity, styles)};
}

}  // namespace quv::tess
