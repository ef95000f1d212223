#pragma once

#include "display/scene/block_contents.h"

// Where more lies together than anybody can tell apart, the pointer means what is
// nearest to it. So what looks for objects looks at fewer of them there.
namespace quv::crowds {

/// The largest part of a rectangle around a point that isn't too full.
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

/// The objects of a reference that are sought in a rectangle: of very many those
/// around a point.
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
        // Boxes around a place stay around it in the smallest part.
        return pieces.size() >= most_pieces && sought != Sought::Boxes;
    });
    return pieces;
}

}  // namespace quv::crowds
