#pragma once

#include <algorithm>
#include <optional>

#include "display/tess/tess.h"

// Functions that several files of the tessellation use.
namespace quv::tess {

/// An entity with the sizes that it has at the current annotation scale. Converts to false if the
/// entity isn't shown at this scale.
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
/// Returns the colour of an entity in a block. The result is "by block" if the entity takes its
/// colour from the block reference.
ColorWord block_color_word(const Entity& entity, const StyleContext& styles);
/// Returns how the colour of an entity adapts to the background, as a value for
/// `LineStyle::adaptive`.
std::uint8_t adaptive_of(const Entity& entity, std::span<const Layer> layers, bool inside_block);

// --- texts ---

/// Adds the texts of an entity to `labels`. The entity must already have its sizes at the current
/// annotation scale (`Shown`). All texts get the font and the colour of `looks`.
void add_labels(const Entity& entity, const StyleContext& styles, const TextLabel& looks,
                std::vector<TextLabel>& labels);
/// Adds the texts of an entity that lies in `depth` blocks. The entity may itself be a block
/// reference.
void add_labels_in_block(const Entity& entity, const StyleContext& inside, int depth,
                         std::vector<TextLabel>& labels);
void add_table_labels(const Table& table, const TextLabel& looks, std::vector<TextLabel>& labels);
/// Returns the lines, arrowheads and text of a dimension. The font is needed because the place of
/// the text depends on its width.
DimGraphics dimension_graphics(const Dim& dim, const DimStyle& style, std::string_view font);
/// Moves a text of a block to the place where a reference shows it. If the scales of the reference
/// in x and y differ, the characters are not distorted. Instead, the text gets larger by one
/// factor: either the scale along the text line or the scale across it, whichever is smaller.
void place_label(TextLabel& label, const Affine& placement);
/// Returns the factor by which `place_label` enlarges a text. `rotation` and `stretched` are the
/// values of its `TextLabel`.
double letter_growth(double rotation, const Affine& placement, double stretched = 1);
BBox label_box(const TextLabel& label);
/// Returns a frame around a text object, at the distance `air` from its characters.
BBox text_frame(const Entity& entity, const StyleContext& styles, double air);

// --- pieces of several kinds ---

/// Whether `shape` has an edge that separates the two shapes: `shape` lies on one side of this
/// edge, and `other` on the opposite side. Two convex shapes are apart if one of them has such an
/// edge.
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
