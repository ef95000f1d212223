#include "display/hatch/hatch.h"
#include "display/tess/tess.h"
#include "formats/dxf/write.h"

// The colours of fills in an exported DXF file.
namespace quv::io_dxf {
namespace {

constexpr std::uint16_t white = 255;

/// Returns the index of the colour that a translucent fill has on white paper.
std::uint16_t index_on_paper(ColorWord color, double opacity) {
    const ColorWord seen = hatch::mixed(0xFFFFFF, color & 0xFFFFFF, opacity);
    const auto part = [&](int shift) { return static_cast<std::uint8_t>(seen >> shift); };
    const std::uint16_t nearest = nearest_aci(Color::rgb(part(0), part(8), part(16)));
    // Colour 7 is white on the screen but prints black, so colour 255 replaces it.
    return nearest == 7 ? white : nearest;
}

}  // namespace

Color fill_color(const Entity& entity, Color written, const StyleContext& styles) {
    const Layer& layer = styles.layers[entity.layer < styles.layers.size() ? entity.layer : 0];
    const Hatch* hatch = entity.hatch();
    const bool has_lines = hatch && hatch::has_lines(*hatch);
    const bool is_background = has_lines && hatch->bg;
    double opacity = is_background ? 1 : tess::transparency_alpha(entity, layer) / 255.0;
    if (hatch) opacity *= hatch::opacity(*hatch);
    if (has_lines && !is_background) opacity *= hatch::opacity_of_dense_lines;

    if (hatch && hatch->htype == HatchType::Gradient) {
        const hatch::GradientField field(*hatch, tess::color_word(entity, styles));
        return Color::aci(index_on_paper(field.color_in_middle(), opacity));
    }
    const Color own = is_background ? *hatch->bg : entity.color;
    const bool has_own = !own.is_by_layer() && !own.is_by_block();
    const Color shown = has_own ? own : is_background ? Color::aci(7) : layer.color;
    if (is_background) written = shown;
    // Lines and fills of colour 7 are black on paper, but the background of a hatch is white.
    const bool is_black = shown.is_aci(7) && !is_background;
    const bool is_index = shown.kind() == Color::Kind::Aci && (is_black || !shown.is_aci(7));
    if (opacity == 1 && is_index) return written;
    const std::uint16_t index = index_on_paper(is_black ? 0 : shown.resolve_rgb({}), opacity);
    return opacity < 1 || index == white ? Color::aci(index) : written;
}

}  // namespace quv::io_dxf
