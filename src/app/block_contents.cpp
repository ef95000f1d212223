/*
 * Collects copies of the objects that a block reference shows in a rectangle, placed where the
 * reference puts them. For each instance, the rectangle is carried back into the block's own
 * coordinates and compared there with the stored boxes, so only objects that may lie in it are
 * copied and transformed. Nested references go through the same steps and add to the same list.
 */
#include "app/block_contents.h"

#include "model/geom.h"

namespace quv {
namespace {

constexpr std::size_t most_pieces = 4000;
constexpr int deepest = 4;

// Returns the box around the four transformed corners. It can be larger than the turned shape: a
// unit square turned by 45 degrees gets a box about 1.41 wide.
BBox placed(const BBox& box, const Affine& placement) {
    BBox image;
    for (const P corner : {box.min, P{box.max.x, box.min.y}, box.max, P{box.min.x, box.max.y}}) {
        image.add(placement(corner));
    }
    return image;
}

/// Nothing for a reference without width or height, which shows nothing either.
std::optional<Affine> inverse(const Affine& t) {
    const double d = t.determinant();
    // A determinant such as 1e-310 isn't zero, but its reciprocal overflows to infinity.
    if (d == 0 || !std::isfinite(1 / d)) return {};
    const Affine turn{t.m11 / d, -t.m01 / d, -t.m10 / d, t.m00 / d, 0, 0};
    const P back = turn.turn({t.tx, t.ty});
    // Solves p' = Mp + t for p: `turn` is the inverse of M, and `back` is that inverse applied to
    // t.
    return Affine{turn.m00, turn.m01, turn.m10, turn.m11, -back.x, -back.y};
}

}  // namespace

const BlockContents::Boxes& BlockContents::boxes_of(const Block& block,
                                                    const StyleContext& styles) {
    Boxes& boxes = boxes_[&block];
    // Continues after the boxes that are already stored, so a repeated call measures nothing.
    for (std::size_t i = boxes.of_entities.size(); i < block.entities.size(); ++i) {
        boxes.of_entities.push_back(tess::bounds(block.entities[i], styles));
        boxes.all.add(boxes.of_entities.back());
    }
    return boxes;
}

void BlockContents::collect(const Document& document, const StyleContext& styles,
                            const Entity& reference, int depth, const BBox& rectangle,
                            std::vector<Entity>& pieces) {
    const Insert* insert = reference.as<Insert>();
    const Block* block = insert ? document.blocks.find(insert->name.view()) : nullptr;
    if (!block || depth > deepest) return;
    // This reference stays valid while nested calls add other blocks, because an unordered_map
    // doesn't move its elements when it grows.
    const Boxes& boxes = boxes_of(*block, styles);
    for (const Affine& placement : geom::instance_transforms(*insert, block->base)) {
        if (!placed(boxes.all, placement).meets(rectangle)) continue;
        const auto back = inverse(placement);
        if (!back) continue;
        const BBox wanted = placed(rectangle, *back);
        for (std::size_t i = 0; i < boxes.of_entities.size(); ++i) {
            const Entity& entity = block->entities[i];
            if (!boxes.of_entities[i].meets(wanted) || !document.is_visible(entity)) continue;
            if (pieces.size() >= most_pieces) return;
            Entity piece = entity;
            geom::transform_entity(piece, placement);
            // The nested reference has already been transformed, so its placement includes the
            // outer one and the same rectangle applies.
            if (piece.kind() == GeomKind::Insert) {
                collect(document, styles, piece, depth + 1, rectangle, pieces);
            }
            pieces.push_back(std::move(piece));
        }
    }
}

}  // namespace quv
