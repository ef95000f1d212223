#pragma once

#include <unordered_map>
#include <vector>

#include "display/tess.h"
#include "model/document.h"

namespace quv {

/// Finds what block references show in a small rectangle, without looking at the
/// rest of their contents again and again: it keeps the boxes of every block's
/// objects.
class BlockContents {
  public:
    /// Calls `visit` with the objects of a reference, in their places, whose boxes
    /// meet the rectangle; at most 4000 of them, from up to four levels of blocks.
    template <class Visit>
    void explode_inserts_in_rect(const Document& document, const StyleContext& styles,
                                 const Entity& reference, const BBox& rectangle, Visit&& visit) {
        if (!blocks_.same(document.blocks)) {
            blocks_ = document.blocks;
            boxes_.clear();
        }
        std::vector<Entity> pieces;
        collect(document, styles, reference, 0, rectangle, pieces);
        for (const Entity& piece : pieces) visit(piece);
    }

  private:
    struct Boxes {
        std::vector<BBox> of_entities;
        BBox all;
    };
    const Boxes& boxes_of(const Block& block, const StyleContext& styles);
    void collect(const Document& document, const StyleContext& styles, const Entity& reference,
                 int depth, const BBox& rectangle, std::vector<Entity>& pieces);

    BlockMap blocks_;  // as they were measured
    std::unordered_map<const Block*, Boxes> boxes_;
};

}  // namespace quv
