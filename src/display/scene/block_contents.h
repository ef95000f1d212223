#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "display/scene/long_outlines.h"
#include "display/scene/sought.h"
#include "display/tess/tess.h"
#include "model/document.h"

namespace quv {

/// Finds what block references show in a small rectangle. It keeps an index of
/// every block that it was asked about, and the places of the items of arrays, so
/// that neither following the pointer nor trimming walks over whole blocks.
class BlockContents {
  public:
    static constexpr std::size_t most_pieces = 4000;

    /// An object of a block, where a reference shows it, and the styles inside the block.
    /// Returns false to stop.
    using Visit = std::function<bool(const Entity& object, const Affine& placement,
                                     const StyleContext& inside)>;
    /// Visits what is sought in the rectangle in the order in which the blocks show it, what
    /// a reference shows before the reference itself. Whether nobody has stopped it. The reference
    /// may stand in a block that is placed somewhere.
    bool visit_in_rect(const Document& document, const StyleContext& styles,
                       const Entity& reference, const BBox& rectangle, Sought sought,
                       const Visit& visit, int levels = tess::deepest_reference + 1,
                       const Affine& around = {});

    /// The objects of a reference, in their places, that are sought in the rectangle: at
    /// most `most`, from at most `levels` blocks inside each other.
    std::vector<Entity> explode_inserts_in_rect(const Document& document,
                                                const StyleContext& styles, const Entity& reference,
                                                const BBox& rectangle, Sought sought,
                                                std::size_t most = most_pieces, int levels = 5);

  private:
    struct Contents {
        BoxIndex index, centers;
        LongOutlines long_outlines;
        BBox all;
    };
    struct Items {
        Insert insert;  // whose items these are
        std::vector<Affine> placements;
        BoxIndex index;
    };
    struct Search;
    /// On which the size of annotative objects depends; on a sheet it is another one.
    struct AnnotationSize {
        double scale = 1, unit_factor = 1;
        bool all_scales = true;
        friend bool operator==(const AnnotationSize&, const AnnotationSize&) = default;
    };

    const Contents& contents_of(const Block& block, const StyleContext& styles);
    std::vector<std::uint32_t> find(const Search& search, const Block& block,
                                    const BBox& rectangle);
    void follow(const Document& document, const StyleContext& styles);
    const Items& items_of(const Insert& insert, const Block& block, const BBox& box);
    bool visit_reference(const Search& search, const Insert& insert, const Affine& around,
                         int depth);
    bool visit_item(const Search& search, const Block& block, const Affine& placement, int depth);

    // As they were measured, and with which styles.
    BlockMap blocks_;
    Props settings_;
    AnnotationSize annotation_;
    std::unordered_map<const Block*, Contents> contents_;
    std::vector<Items> arrays_;  // of the last few
};

}  // namespace quv
