#pragma once

#include <algorithm>
#include <optional>

#include "display/tess/tess.h"

// What the parts of the tessellation share with each other.
namespace quv::tess {

/// How an entity shows at the current annotation scale, if it shows at all.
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

/// Inside a block, whether the reference that shows the entity gives its colour.
inline bool takes_reference_color(const Entity& entity) {
    return entity.color.is_by_block() || (entity.color.is_by_layer() && entity.layer == 0);
}
/// The colour of an entity inside a block; by block when the reference gives it.
ColorWord block_color_word(const Entity& entity, const StyleContext& styles);
/// LineStyle::adaptive alone.
std::uint8_t adaptive_of(const Entity& entity, std::span<const Layer> layers, bool inside_block);

// --- texts ---

/// Appends the texts of an entity that already shows at the annotation scale.
/// What `looks` says of font, colour and adaptive value holds for all of them.
void add_labels(const Entity& entity, const StyleContext& styles, const TextLabel& looks,
                std::vector<TextLabel>& labels);
/// The same for one in a block, also of a reference there.
void add_labels_in_block(const Entity& entity, const StyleContext& inside, int depth,
                         std::vector<TextLabel>& labels);
void add_table_labels(const Table& table, const TextLabel& looks, std::vector<TextLabel>& labels);
/// With its number in the font in which it shows.
DimGraphics dimension_graphics(const Dim& dim, const DimStyle& style, std::string_view font);
/// Moves a text of a block to where a reference shows it. No scale distorts letters: they run
/// where it turns their line, and grow by the smaller of two scales, along it and across it.
void place_label(TextLabel& label, const Affine& placement);
/// By so much. `stretched` is that of the label, when other references have placed it before.
double letter_growth(double rotation, const Affine& placement, double stretched = 1);
BBox label_box(const TextLabel& label);
/// The frame around a text object, with this much air around its letters.
BBox text_frame(const Entity& entity, const StyleContext& styles, double air);

// --- pieces of several kinds ---

/// Two convex shapes are apart when an edge of one of them separates them.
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
/// Nothing for an empty box.
void draw_box(DisplaySink& sink, const BBox& box, ColorWord color);

}  // namespace quv::tess

namespace quv::text {

double widest_line(std::string_view font, std::string_view text, double height);

}  // namespace quv::text
