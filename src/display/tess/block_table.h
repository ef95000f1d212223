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

// Stores facts about the blocks of a drawing: their sizes, what they contain, and how they were
// drawn. block_table.cpp explains how these facts are kept up to date.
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
    /// How many elements one line or triangle has in the lists `points` and `colors`. A `Mixed`
    /// triangle has three more numbers in `colors`: how much of the block reference's colour each
    /// corner has. A `Gradients` triangle has an index in the list `gradients` in place of a
    /// colour.
    struct Size {
        std::size_t points, colors;
    };
    static constexpr Size size_of(Kind kind) {
        constexpr Size sizes[]{{2, 1}, {2, 1}, {2, 1}, {4, 1}, {3, 1},
                               {3, 1}, {3, 3}, {3, 4}, {3, 1}, {3, 0}};
        return sizes[static_cast<std::size_t>(kind)];
    }
    /// Neighbouring primitives (lines or triangles) of one kind and style, which are painted
    /// equally early (at the same depth, depths.h).
    struct Run {
        LineStyle style;
        Kind kind;
        std::uint32_t depth = 0;
        bool begins_object = false;  // whether a translucent object begins with these primitives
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
    bool left_out = false;   // whether a nested reference had too many lines and became a box
    PatternDetail patterns;  // how finely hatch patterns were drawn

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

/// Measurements of some or all objects of a block. They include the objects that inner blocks show.
struct BlockMeasures {
    BBox box;        // box around all objects of the block, in its coordinates
    BBox reach;      // box around all objects of the block, at every annotation scale
    int levels = 0;  // how deep references are nested, at most 9
    /// How many levels of references must be followed to find an object that isn't a reference. 0
    /// if the block itself has such an object, for instance a line. 1 if only the blocks that it
    /// shows have one, and so on.
    int nearest = deepest_reference + 1;
    bool has_texts = false;  // whether any object of the block has a text
    /// A block reference can have different scales in x and y. Then it stretches `box`, but not the
    /// characters of texts. So texts can reach beyond the stretched box (`beyond_box`). This is the
    /// greatest distance by which they can do so: the height of a text plus its distance from its
    /// anchor, the point to which it is attached.
    double text_reach = 0;
    /// The greatest distance by which a slanted text can reach beyond `box`, after a block
    /// reference has stretched the box. Horizontal and vertical texts don't count.
    double slanted_text_reach = 0;
    bool has_wipeout = false;  // whether any object of the block is a wipeout
    bool annotative = false;   // whether any object of the block depends on the annotation scale
    LayerSet layers;           // layers of all objects of the block
    double weight = 0;         // drawing the block takes about as long as this number of lines
    double areas = 0;          // how much of `weight` comes from objects that fill areas
    bool arrows = false;       // whether the block shows arrowheads of dimensions or leaders
    /// The lowest and the highest draw order of the objects in the block.
    std::int32_t lowest = std::numeric_limits<std::int32_t>::max();
    std::int32_t highest = std::numeric_limits<std::int32_t>::min();
    /// The greatest depth of an object in the block. The object with the greatest depth is painted
    /// first (depths.h), so that other objects can cover it.
    std::uint32_t max_depth = 0;

    void add(const BlockMeasures& more);
};

/// Search indices for the objects of a block. They find the objects that lie in a given rectangle,
/// in coordinates of the block.
struct BlockPlaces {
    BoxIndex boxes, centers, texts;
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
    bool all_scales = true;  // whether objects without the annotation scale `scale` are shown
    friend bool operator==(const AnnotationScale&, const AnnotationScale&) = default;
};

/// Facts about each single object of a block.
struct BlockObjects {
    std::vector<Depth> depths;  // how early each object is painted (depths.h); empty if all are 0
    // The parts of a large block (block_parts.h), and indices that find objects by their place.
    // Both are made when they are first needed.
    GrowingList<std::monostate, std::shared_ptr<const BlockParts>> parts;
    GrowingList<std::monostate, BlockPlaces> places;
};

/// Facts about a block that don't depend on colours. Scenes copy these facts from each other, since
/// it takes long to measure a large attached drawing.
struct MeasuredBlock : BlockMeasures {
    Shared<Block> block;
    // The styles and the annotation scale with which the block was measured.
    std::shared_ptr<const SizeStyles> sizes;
    AnnotationScale annotation_scale;
    std::uint64_t number = 0;  // identifies this measurement; each one has a new number
    std::size_t rank = 0;      // greater than the rank of each block that this block shows
    /// A block inside this block, and the `MeasuredBlock::number` that it had when this block was
    /// measured. If its number has changed, this block must be measured again.
    struct Inner {
        std::string_view name;
        std::uint64_t number = 0;  // 0 if the inner block doesn't exist or contains this block
        friend bool operator==(const Inner&, const Inner&) = default;
    };
    std::vector<Inner> inner;
    std::shared_ptr<BlockObjects> objects = std::make_shared<BlockObjects>();
    Depth depth(std::size_t object) const {
        return objects->depths.empty() ? Depth() : objects->depths[object];
    }
};

/// Facts about a block, and what one scene, plot or export has drawn of it.
struct BlockFacts : MeasuredBlock {
    BlockFacts() = default;
    explicit BlockFacts(const MeasuredBlock& measured) : MeasuredBlock(measured) {}

    /// The detail in which the lines and triangles of a block were recorded. A recording can be
    /// replayed into a sink under two conditions. First, the sink needs the same detail: all these
    /// members are equal. Second, the recorded hatch patterns look right at the size that a pixel
    /// has in this sink (`PatternDetail::suit`).
    struct Detail {
        int resolution;    // the tolerance, as exponent of a power of two
        int levels;        // how many levels of nested references are drawn
        std::size_t room;  // the most primitives that a single block may have (`room_in_blocks`)
        bool coarse;
        bool whole_gradients;
        friend bool operator==(const Detail&, const Detail&) = default;
    };
    mutable GrowingList<Detail, BlockRecording> recordings;
    /// The texts of the block. The key is the number of levels of nested blocks whose texts are
    /// included.
    mutable GrowingList<int, std::vector<TextLabel>> labels;
    /// The bounding box of everything that is visible in the block (`tess::extents`).
    mutable GrowingList<std::monostate, BBox> extents;
    /// Recordings of single portions, the groups of neighbouring objects into which a large block
    /// is divided (block_parts.h). The first half of the key is the index of the portion.
    mutable GrowingList<std::pair<std::size_t, Detail>, BlockRecording> portions;

    void forget_what_was_drawn() const;
};

/// Stores facts about blocks. The facts are found by the address of a block, not by its name. So
/// drawings that share a block can also share its facts. Blocks that were removed lately are kept,
/// since UNDO may bring them back.
class KnownBlocks {
  public:
    /// Returns the facts about a block; null if the block is unknown.
    std::shared_ptr<BlockFacts> find(const Shared<Block>& block) const;
    void put(std::shared_ptr<BlockFacts> facts);
    /// Copies the measurements of blocks from `others`. Doesn't copy the lines and triangles that
    /// were recorded when these blocks were drawn.
    void learn_from(const KnownBlocks& others);
    void forget_what_was_drawn() const;
    /// Removes the facts about blocks that the drawing no longer has. Waits for 20 further changes
    /// of the drawing's blocks before it does so, since an UNDO may bring a block back. To be
    /// called after each such change. `now` are the blocks that the drawing has now.
    void forget_old(const BlockMap& now);

  private:
    struct Known {
        std::shared_ptr<BlockFacts> facts;
        int changes_ago = 0;  // changes of the drawing's blocks since this block was removed
    };
    std::unordered_map<const Block*, Known> known_;
};

/// What is known about all blocks of a drawing at one moment, such as their sizes (`BlockFacts`).
/// The facts are found by the name of the block.
class BlockTable {
  public:
    BlockTable() = default;
    /// Takes the facts about unchanged blocks from `known`, and measures all other blocks.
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

    BlockMap blocks_;  // keeps the names alive, since the keys of `facts_` only refer to them
    std::unordered_map<std::string_view, std::shared_ptr<const BlockFacts>> facts_;
};

/// Whether a block reference shows anything, if it lies inside `depth` other references. It shows
/// nothing if all its objects are nested too deep to be drawn. This test saves much time if
/// thousands of references lead to such objects.
bool shows_anything(const Insert& reference, const StyleContext& styles, int depth);

/// Returns the sizes and other facts about all blocks in `styles.blocks`. Calculates them at the
/// first call after a change of the blocks. `styles` must have a cache. Threads may share a cache
/// only while all of them draw the same blocks.
const BlockTable& block_table(const StyleContext& styles);
const std::shared_ptr<const BlockTable>& shared_block_table(const StyleContext& styles);
/// Returns the facts about the block that an entity shows. Returns null if the entity isn't a block
/// reference, or if the block doesn't exist.
const BlockFacts* shown_block(const Entity& entity, const StyleContext& styles);
/// Measures all blocks, and divides large ones into parts. Should run in the background before a
/// scene shows new blocks, since it takes long for a large attached drawing.
void look_through_blocks(const StyleContext& styles);
/// Copies the measurements of blocks from the cache `from` to `cache`. So they needn't be measured
/// again.
void learn_blocks(TessCache& cache, TessCache& from);

/// Calls `work(styles)`. If `styles` has no `TessCache`, passes a copy that has a temporary one.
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
    std::atomic<std::size_t> recorded = 0;  // number of lines and triangles in all recorded blocks
    std::mutex making;
    tess::KnownBlocks known;
    std::shared_ptr<const tess::BlockTable> table;
    /// The address of the list of blocks for which `table` was made. A thread reads `table` only if
    /// it finds the right address here. Otherwise, another thread may just be replacing the table.
    std::atomic<const void*> described = nullptr;
};
