#pragma once

#include "display/scene/block_contents.h"

// Limits searches around the pointer, so that they take less than a millisecond. Where thousands of
// objects are crowded in a small place, users can't tell them apart. Then it is enough to search a
// smaller area around the pointer.
namespace quv::crowds {

/// Returns the part of a rectangle that is to be searched. If `is_full` returns true for the whole
/// rectangle, returns a smaller square around `center`. The square is halved until `is_full`
/// returns false for it, at most 12 times.
template <class IsFull>
BBox clear_part(P center, const BBox& rectangle, const IsFull& is_full) {
    BBox part = rectangle;
    double reach = std::max(rectangle.width(), rectangle.height());
    for (int halvings = 0; halvings < 12 && is_full(part); ++halvings) {
        reach /= 2;
        part = BBox::around(center, center).grown(reach);
    }
    return part;
}

/// Returns the objects that a block reference shows in a rectangle. If they are more than 1000,
/// returns only those around `center`.
inline std::vector<Entity> pieces_of(const Entity& reference, const StyleContext& styles,
                                     BlockContents& blocks, P center, const BBox& rectangle,
                                     Sought sought,
                                     tess::Annotations annotations = tess::Annotations::Whole) {
    constexpr std::size_t most_pieces = 1000;
    std::vector<Entity> pieces;
    clear_part(center, rectangle, [&](const BBox& part) {
        std::vector<Entity> fewer = blocks.explode_inserts_in_rect(styles, reference, part, sought,
                                                                   annotations, most_pieces);
        if (fewer.empty()) return false;
        pieces = std::move(fewer);
        // If this function returns true, `clear_part` searches a smaller square around `center`.
        // With `Sought::Boxes`, the function always returns false, because a smaller square
        // wouldn't help: such a search finds all objects whose bounding boxes meet the square, and
        // large boxes that contain `center` meet each smaller square, too.
        return pieces.size() >= most_pieces && sought != Sought::Boxes;
    });
    return pieces;
}

}  // namespace quv::crowds
