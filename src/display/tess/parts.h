#pragma once

#include <algorithm>
#include <optional>

#include "display/tess/tess.h"

// Functions that several files of the tessellation use.
namespace quv::tess {

/// An entity with the sizes that it shows at the current annotation scale. Converts to false if it
/// doesn't show at this scale.
class Shown {
  public:
    Shown(const Entity& entity, const StyleContext& styles) {
        if (entity.props.present()) {
            styles.annotative_variant(entity, variant_);
        } else {
            variant_.entity = &entity;
        }
    }
    explicit operator bool() const { return variant_.entity != nullptr; }
    const Entity& operator*() const { return *variant_.entity; }
    const Entity* operator->() const { return variant_.entity; }

  private:
    StyleContext::Variant variant_;
};

// --- looks ---

/// Whether an entity of a block takes its colour from the block reference.
inline bool takes_reference_color(const Entity& entity) {
    return entity.color.is_by_block() || (entity.color.is_by_layer() && entity.layer == 0);
}
/// Returns the colour of an entity of a block. It is "by block" if the block reference gives it.
ColorWord block_color_word(const Entity& entity, const StyleContext& styles);
/// Returns how the colour of an entity follows the background: the value for `LineStyle::adaptive`.
std::uint8_t adaptive_of(const Entity& entity, std::span<const Layer> layers, bool inside_block);

// --- texts ---

/// Adds the texts of an entity to `labels`. The entity must have its size at the annotation scale
/// already (`Shown`). All texts take their font and colour from `looks`.
void add_labels(const Entity& entity, const StyleContext& styles, const TextLabel& looks,
                std::vector<TextLabel>& labels);
/// Adds the texts of an entity that lies in `depth` blocks. It may be a block reference itself.
void add_labels_in_block(const Entity& entity, const StyleContext& inside, int depth,
                         std::vector<TextLabel>& labels);
void add_table_labels(const Table& table, const TextLabel& looks, std::vector<TextLabel>& labels);
/// Returns what a dimension shows, if its text has this font. The place of the text depends on its
/// width.
DimGraphics dimension_graphics(const Dim& dim, const DimStyle& style, std::string_view font);
/// Moves a text of a block to where a reference shows it. An uneven scale doesn't distort
/// characters: they run in the new direction of their line, and grow by the smaller of the scales
/// along it and across it.
void place_label(TextLabel& label, const Affine& placement);
/// Returns the factor by which `place_label` enlarges a text. `rotation` and `stretched` are those
/// of the text.
double letter_growth(double rotation, const Affine& placement, double stretched = 1);
BBox label_box(const TextLabel& label);
/// Returns a frame around a text object, at the distance `air` from its characters.
BBox text_frame(const Entity& entity, const StyleContext& styles, double air);

// --- pieces of several kinds ---

/// Whether an edge of `shape` separates it from `other`. Two convex shapes lie apart if this is so
/// for an edge of either.
template <class Shape, class Other>
bool separates(const Shape& shape, const Other& other) {
    for (std::size_t i = 0; i < shape.size(); ++i) {
        const P a = shape[i], way = shape[(i + 1) % shape.size()] - a;
        double inner = 0;
        for (const P p : shape) inner += cross(way, p - a);
        if (inner == 0) continue;
        const auto outside = [&](P p) { return cross(way, p - a) * inner < 0; };
        if (std::all_of(other.begin(), other.end(), outside)) return true;
    }
    return false;
}

void draw_arrow(DisplaySink& sink, P tip, double angle, double size, ColorWord color);
/// Draws the outline of a box, unless the box is empty.
void draw_box(DisplaySink& sink, const BBox& box, ColorWord color);

}  // namespace quv::tess

namespace quv::text {

double widest_line(std::string_view font, std::string_view text, double height);

}  // namespace quv::text
