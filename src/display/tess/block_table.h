#pragma once

#include <atomic>
#include <limits>
#include <map>
#include <mutex>
#include <string_view>
#include <unordered_map>
#include <variant>

#include "display/hatch/hatch.h"
#include "display/tess/depths.h"
#include "display/tess/growing_list.h"
#include "display/tess/tess.h"
#include "model/layers/layer_set.h"

// What is known of the blocks of a drawing while it is shown.
namespace quv::tess {

/// The primitives of one block in its own coordinates, in the order in which
/// they were drawn; neighbours of one kind and style make a run.
struct BlockRecording {
    enum class Kind : std::uint8_t {
        Lines,
        HatchLines,
        HatchDashes,
        TableLines,
        Markers,
        Triangles,
        Shaded,
        Mixed,
        Gradients,
        Masks
    };
    /// How many points and colours each primitive of a kind has. Of a mixed one the first
    /// three colours are shares (`DisplaySink::mixed_triangle`), kept by their bits. The one
    /// of a gradient's triangle is the place of the gradient in their list.
    struct Size {
        std::size_t points, colors;
    };
    static constexpr Size size_of(Kind kind) {
        constexpr Size sizes[]{{2, 1}, {2, 1}, {2, 1}, {4, 1}, {3, 1},
                               {3, 1}, {3, 3}, {3, 4}, {3, 1}, {3, 0}};
        return sizes[static_cast<std::size_t>(kind)];
    }
    struct Run {
        LineStyle style;
        Kind kind;
        std::uint32_t depth = 0;
        bool begins_object = false;  // with a translucent area
        std::size_t count = 0;
        bool takes(const Run& more) const {
            return !more.begins_object && kind == more.kind && style == more.style &&
                   depth == more.depth;
        }
    };
    std::vector<Run> runs;
    std::vector<P> points;
    std::vector<ColorWord> colors;
    std::vector<hatch::GradientField> gradients;
    std::size_t count = 0;
    double pixel = 0;        // as large as it was for markers
    bool left_out = false;   // some references did not fit
    PatternDetail patterns;  // as they were drawn
};

struct BlockParts;  // block_parts.h

/// What can be said of some objects of a block together.
struct BlockMeasures {
    BBox box;                             // of everything in it, in its own coordinates
    BBox reach;                           // the same at every annotation scale
    int levels = 0;                       // of references below it, at most one more than are drawn
    int nearest = deepest_reference + 1;  // at least so many of them lead to an object
    bool annotation = false;              // whether it shows texts
    bool covers = false;                  // whether it hides what lies below
    bool annotative = false;              // whether the annotation scale changes it
    LayerSet layers;                      // of everything that it shows
    double weight = 0;                    // see `weight_of`
    double areas = 0;                     // the weight of what fills areas
    bool arrows = false;                  // of dimensions and leaders: small areas, too
    /// Of the draw orders.
    std::int32_t lowest = std::numeric_limits<std::int32_t>::max();
    std::int32_t highest = std::numeric_limits<std::int32_t>::min();
    std::uint32_t steps = 0;  // that it shows deeper than 0

    void add(const BlockMeasures& more);
};

/// One block. What is drawn of it is added as it is asked for.
struct BlockFacts : BlockMeasures {
    std::string_view name;
    Shared<Block> block;
    std::size_t rank = 0;                  // higher than those of the blocks that it shows
    std::vector<const BlockFacts*> shown;  // each once, and only those of a lower rank
    std::vector<Depth> depths;             // of the objects; empty where all lie at 0
    Depth depth(std::size_t object) const { return depths.empty() ? Depth() : depths[object]; }

    /// A recording serves one resolution, one depth of nesting, one budget, either
    /// screens or everybody, gradients whole or in pieces, and the sizes of a pixel at which the
    /// same hatch patterns are too dense.
    struct Detail {
        int resolution;
        int levels;
        std::size_t room;
        bool coarse;
        bool whole_gradients;
        friend bool operator==(const Detail&, const Detail&) = default;
    };
    mutable GrowingList<Detail, BlockRecording> recordings;
    mutable GrowingList<int, std::vector<TextLabel>> labels;  // by the levels below
    mutable GrowingList<std::monostate, BBox> extents;        // of what shows, as `tess::extents`
    mutable GrowingList<std::monostate, std::shared_ptr<const BlockParts>> parts;
    mutable GrowingList<std::pair<std::size_t, Detail>, BlockRecording> portions;  // of the parts
};

/// The blocks of a drawing as they stand at one moment.
class BlockTable {
  public:
    explicit BlockTable(const StyleContext& styles);

    const BlockFacts* find(std::string_view name) const {
        const auto it = facts_.find(name);
        return it == facts_.end() ? nullptr : &it->second;
    }
    bool describes(const BlockMap& blocks) const { return blocks_.same(blocks); }
    void forget_what_was_drawn() const;

  private:
    BlockFacts& measure(const BlockMap::Entry& entry, const StyleContext& styles);
    void measure(const Entity& entity, const StyleContext& styles, const BlockFacts& whole,
                 BlockMeasures& measured) const;
    const BlockFacts* shown_by(const Entity& entity, const BlockFacts& around) const;
    void find_depths(BlockFacts& facts, const StyleContext& inside) const;

    BlockMap blocks_;  // holds the names and blocks that the facts point to
    std::unordered_map<std::string_view, BlockFacts> facts_;
};

/// Whether a reference inside of so many others shows anything. What is nested deeper is not drawn,
/// and thousands of references may lead to nothing else.
bool shows_anything(const Insert& reference, const StyleContext& styles, int depth);

/// The table for the blocks that the context refers to, made at the first call
/// after they have changed. The context must have a cache.
const BlockTable& block_table(const StyleContext& styles);

/// Calls `work` with a context that has a cache, if need be one of its own.
template <class Work>
void with_cache(const StyleContext& styles, const Work& work) {
    if (styles.cache) return work(styles);
    TessCache own;
    StyleContext copy = styles;
    copy.cache = &own;
    work(copy);
}

}  // namespace quv::tess

struct quv::TessCache::State {
    std::atomic<const tess::BlockTable*> current = nullptr;
    std::atomic<std::size_t> recorded = 0;  // primitives in all recordings
    std::mutex making;
    /// Made in the background, for blocks that the drawing is about to have.
    std::unique_ptr<const tess::BlockTable> coming;
    std::vector<std::unique_ptr<const tess::BlockTable>>
        tables;  // the older ones may still be read
};
