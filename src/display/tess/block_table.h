#pragma once

#include <atomic>
#include <limits>
#include <memory>
#include <mutex>
#include <string_view>
#include <unordered_map>
#include <variant>

#include "display/hatch/hatch.h"
#include "display/tess/depths.h"
#include "display/tess/growing_list.h"
#include "display/tess/long_outlines.h"
#include "display/tess/tess.h"
#include "model/layers/layer_set.h"

// Stores what is known of the blocks of a drawing: their sizes, what they contain, and how they
// were drawn. block_table.cpp begins with an example.
namespace quv::tess {

/// The lines and triangles that a block shows, called primitives, in coordinates of the block and
/// in the order in which they were drawn. Neighbours of one kind, style and depth form a run. The
/// lists `points` and `colors` have the data of all primitives, one after another.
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
    /// How many points and colours a primitive of a kind has in the lists. Two kinds have other
    /// numbers in place of colours. For `Mixed`, the first three are the bits of shares
    /// (`DisplaySink::mixed_triangle`). For `Gradients`, the number is an index in the list
    /// `gradients`.
    struct Size {
        std::size_t points, colors;
    };
    static constexpr Size size_of(Kind kind) {
        constexpr Size sizes[]{{2, 1}, {2, 1}, {2, 1}, {4, 1}, {3, 1},
                               {3, 1}, {3, 3}, {3, 4}, {3, 1}, {3, 0}};
        return sizes[static_cast<std::size_t>(kind)];
    }
    /// Neighbouring primitives of one kind, style and depth.
    struct Run {
        LineStyle style;
        Kind kind;
        std::uint32_t depth = 0;
        bool begins_object = false;  // whether a new object begins here with a translucent area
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
    double pixel = 0;        // size of a pixel, for point markers
    bool left_out = false;   // whether some references did not fit
    PatternDetail patterns;  // in which detail hatch patterns were drawn

    /// Removes all primitives, but keeps the memory of the lists.
    void clear() {
        runs.clear();
        points.clear();
        colors.clear();
        gradients.clear();
        count = 0;
    }
};

struct BlockParts;  // defined in block_parts.h

/// Sums up what is known of some or all objects of a block, including those in blocks that they
/// show.
struct BlockMeasures {
    BBox box;                             // around all objects, in coordinates of the block
    BBox reach;                           // around all objects at every annotation scale
    int levels = 0;                       // levels of nested references, at most 9
    int nearest = deepest_reference + 1;  // fewest references on the way to an object
    bool annotation = false;              // whether there are texts
    /// How far texts may reach across their own direction; see `beyond_box`.
    double letters = 0;
    /// How far slanted texts may reach across their own direction.
    double aslant = 0;
    bool covers = false;      // whether a wipeout hides what lies below
    bool annotative = false;  // whether the annotation scale changes an object
    LayerSet layers;          // layers of all objects
    double weight = 0;        // about how many lines take as long to draw
    double areas = 0;         // the part of `weight` that belongs to filled areas
    bool arrows = false;      // whether there are arrowheads of dimensions or leaders
    /// The lowest and the highest draw order of the objects.
    std::int32_t lowest = std::numeric_limits<std::int32_t>::max();
    std::int32_t highest = std::numeric_limits<std::int32_t>::min();
    std::uint32_t steps = 0;  // greatest depth of an object; see depths.h

    void add(const BlockMeasures& more);
};

/// Indices that find the objects of a block at a place, in coordinates of the block.
struct BlockPlaces {
    BoxIndex boxes, centers, letters;
    LongOutlines long_outlines;
};

/// The styles on which the sizes of objects in blocks depend. If they change, blocks have to be
/// measured anew.
struct SizeStyles {
    explicit SizeStyles(const StyleContext& styles);
    DimStyle current_dim_style;
    std::unordered_map<std::string, DimStyle> dim_styles;
    SharedText current_font;
    std::unordered_map<std::string, SharedText> text_fonts;
    double unit_factor;
    friend bool operator==(const SizeStyles&, const SizeStyles&) = default;
};
struct AnnotationScale {
    double scale = 1;
    bool all_scales = true;  // whether objects without this scale show, too
    friend bool operator==(const AnnotationScale&, const AnnotationScale&) = default;
};

/// What is known of each object of a block.
struct BlockObjects {
    std::vector<Depth> depths;  // depth of each object; empty if all are 0
    // The parts of a large block (block_parts.h) and the indices of its objects. Both are made when
    // they are needed first.
    GrowingList<std::monostate, std::shared_ptr<const BlockParts>> parts;
    GrowingList<std::monostate, BlockPlaces> places;
};

/// What is known of a block, apart from its colours and from what was drawn of it. Scenes pass this
/// on to each other, since measuring a large attached drawing takes long.
struct MeasuredBlock : BlockMeasures {
    Shared<Block> block;
    // The styles and the annotation scale with which the block was measured.
    std::shared_ptr<const SizeStyles> sizes;
    AnnotationScale annotation_scale;
    std::uint64_t number = 0;  // new at each measuring, and never used again
    std::size_t rank = 0;      // higher than the ranks of all blocks that it shows
    /// A block that references in this one show, and the `number` that it had when this one was
    /// measured. The number is 0 if there is no such block, or if it contains this one.
    struct Inner {
        std::string_view name;
        std::uint64_t number = 0;
        friend bool operator==(const Inner&, const Inner&) = default;
    };
    std::vector<Inner> inner;
    std::shared_ptr<BlockObjects> objects = std::make_shared<BlockObjects>();
    Depth depth(std::size_t object) const {
        return objects->depths.empty() ? Depth() : objects->depths[object];
    }
};

/// What is known of a block, and what one scene, plot or export has drawn of it.
struct BlockFacts : MeasuredBlock {
    BlockFacts() = default;
    explicit BlockFacts(const MeasuredBlock& measured) : MeasuredBlock(measured) {}

    /// The detail in which a block was recorded. A recording only serves sinks that ask for the
    /// same detail, and for a pixel size that suits its hatch patterns (`PatternDetail::suit`).
    struct Detail {
        int resolution;    // exponent of a power of two; see `resolution_of`
        int levels;        // levels of nested references that are drawn
        std::size_t room;  // limit of primitives: `DisplaySink::room_in_blocks`
        bool coarse;
        bool whole_gradients;
        friend bool operator==(const Detail&, const Detail&) = default;
    };
    mutable GrowingList<Detail, BlockRecording> recordings;
    /// The texts of the block, by how many levels of nested references are drawn.
    mutable GrowingList<int, std::vector<TextLabel>> labels;
    /// The bounding box of what shows, as `tess::extents` measures it.
    mutable GrowingList<std::monostate, BBox> extents;
    /// Recordings of the block's portions (block_parts.h), by the index of the portion.
    mutable GrowingList<std::pair<std::size_t, Detail>, BlockRecording> portions;

    void forget_what_was_drawn() const;
};

/// Remembers what is known of blocks. Finds it by the block itself, not by its name or drawing, so
/// all drawings that share a block can use it. Also remembers blocks that were removed lately,
/// since UNDO may bring them back.
class KnownBlocks {
  public:
    /// Returns what is known of a block; null if nothing is.
    std::shared_ptr<BlockFacts> find(const Shared<Block>& block) const;
    void put(std::shared_ptr<BlockFacts> facts);
    /// Copies what others know of blocks, but not what they have drawn of them.
    void learn_from(const KnownBlocks& others);
    void forget_what_was_drawn() const;
    /// Forgets blocks that have been missing in the drawing for its last 20 changes of blocks. To
    /// be called after each such change. `now` are the blocks that the drawing has.
    void forget_old(const BlockMap& now);

  private:
    struct Known {
        std::shared_ptr<BlockFacts> facts;
        int changes_ago = 0;  // changes of the drawing's blocks since this one was last there
    };
    std::unordered_map<const Block*, Known> known_;
};

/// What is known of all blocks that a drawing has at one moment, by their names.
class BlockTable {
  public:
    BlockTable() = default;
    /// Takes what is known of unchanged blocks from `known`, and measures the others.
    BlockTable(const StyleContext& styles, KnownBlocks& known);

    const BlockFacts* find(std::string_view name) const {
        const auto it = facts_.find(name);
        return it == facts_.end() ? nullptr : it->second.get();
    }
    const BlockMap& blocks() const { return blocks_; }

  private:
    std::shared_ptr<BlockFacts> measure(const Shared<Block>& block,
                                        std::vector<BlockFacts::Inner> inner,
                                        const StyleContext& styles) const;
    void measure(const Entity& entity, const StyleContext& styles, const BlockFacts& whole,
                 BlockMeasures& measured) const;
    const BlockFacts* shown_by(const Entity& entity, const BlockFacts& around) const;
    void find_depths(BlockFacts& facts, const StyleContext& inside) const;

    BlockMap blocks_;  // keeps the names in memory to which `facts_` refers
    std::unordered_map<std::string_view, std::shared_ptr<const BlockFacts>> facts_;
};

/// Whether a block reference shows anything, if it lies inside `depth` others. Objects that are
/// nested too deep aren't drawn, and thousands of references may lead to nothing else.
bool shows_anything(const Insert& reference, const StyleContext& styles, int depth);

/// Returns the table of the blocks to which the context refers. Makes it at the first call after a
/// change of the blocks. The context must have a cache. Threads may only share a cache while they
/// show the same blocks.
const BlockTable& block_table(const StyleContext& styles);
const std::shared_ptr<const BlockTable>& shared_block_table(const StyleContext& styles);
/// Returns what is known of the block that an entity shows. Returns null if the entity isn't a
/// block reference, or if there is no such block.
const BlockFacts* shown_block(const Entity& entity, const StyleContext& styles);
/// Measures all blocks, and divides large ones into parts. To be called in the background before a
/// scene shows new blocks, since this takes long for a large attached drawing.
void look_through_blocks(const StyleContext& styles);
/// Copies the measures of blocks from one cache to another, so that they needn't be measured again.
void learn_blocks(TessCache& cache, TessCache& from);

/// Calls `work` with styles that have a cache: with the given ones, or with a copy that has a
/// temporary cache.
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
    std::atomic<std::size_t> recorded = 0;  // number of primitives in all recordings
    std::mutex making;
    tess::KnownBlocks known;
    std::shared_ptr<const tess::BlockTable> table;
    /// The address of the list of blocks for which `table` was made. Threads compare it before they
    /// read `table`, which another thread may be replacing.
    std::atomic<const void*> described = nullptr;
};
