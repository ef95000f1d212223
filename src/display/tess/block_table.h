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

    /// Keeps the memory.
    void clear() {
        runs.clear();
        points.clear();
        colors.clear();
        gradients.clear();
        count = 0;
    }
};

struct BlockParts;  // block_parts.h

/// What can be said of some objects of a block together.
struct BlockMeasures {
    BBox box;                             // of everything in it, in its own coordinates
    BBox reach;                           // the same at every annotation scale
    int levels = 0;                       // of references below it, at most one more than are drawn
    int nearest = deepest_reference + 1;  // at least so many of them lead to an object
    bool annotation = false;              // whether it shows texts
    double letters = 0;                   // how far these reach beside their lines
    double aslant = 0;                    // the same of lines that run neither across nor upwards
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

/// Where the objects of a block are, in its own coordinates.
struct BlockPlaces {
    BoxIndex boxes, centers, letters;
    LongOutlines long_outlines;
};

/// What of the styles decides how large the objects of blocks are.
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
    bool all_scales = true;  // objects show that haven't this one
    friend bool operator==(const AnnotationScale&, const AnnotationScale&) = default;
};

/// What is known of the objects of a block one by one.
struct BlockObjects {
    std::vector<Depth> depths;  // empty where all lie at 0
    // Added when they are asked for.
    GrowingList<std::monostate, std::shared_ptr<const BlockParts>> parts;
    GrowingList<std::monostate, BlockPlaces> places;
};

/// One block, however its objects look. To measure an attached plan takes long, so this goes from
/// scene to scene.
struct MeasuredBlock : BlockMeasures {
    Shared<Block> block;
    // With which it was measured.
    std::shared_ptr<const SizeStyles> sizes;
    AnnotationScale annotation_scale;
    std::uint64_t number = 0;  // that no other facts have ever had
    std::size_t rank = 0;      // higher than those of the blocks that it shows
    /// The blocks that its references name, each once, with the number of what was known of
    /// them: 0 of those that don't exist, or show this one.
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

/// The same, with what one scene or output has drawn of it.
struct BlockFacts : MeasuredBlock {
    BlockFacts() = default;
    explicit BlockFacts(const MeasuredBlock& measured) : MeasuredBlock(measured) {}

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
    mutable GrowingList<std::pair<std::size_t, Detail>, BlockRecording> portions;  // of the parts

    void forget_what_was_drawn() const;
};

/// What is known of blocks belongs to them, whatever drawing has them under which name. Also of
/// some that the drawing doesn't have now: UNDO and REDO bring them back.
class KnownBlocks {
  public:
    /// Null when nothing is.
    std::shared_ptr<BlockFacts> find(const Shared<Block>& block) const;
    void put(std::shared_ptr<BlockFacts> facts);
    /// Takes over what is measured there.
    void learn_from(const KnownBlocks& others);
    void forget_what_was_drawn() const;
    /// After each change of the blocks.
    void forget_old(const BlockMap& now);

  private:
    struct Known {
        std::shared_ptr<BlockFacts> facts;
        int changes_ago = 0;  // it was among the blocks
    };
    std::unordered_map<const Block*, Known> known_;
};

/// The blocks of a drawing as they stand at one moment.
class BlockTable {
  public:
    BlockTable() = default;
    /// Measures those that aren't known, or don't show the same as they did.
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

    BlockMap blocks_;  // holds the names
    std::unordered_map<std::string_view, std::shared_ptr<const BlockFacts>> facts_;
};

/// Whether a reference inside of so many others shows anything. What is nested deeper is not drawn,
/// and thousands of references may lead to nothing else.
bool shows_anything(const Insert& reference, const StyleContext& styles, int depth);

/// The table for the blocks that the context refers to, made at the first call
/// after they have changed. The context must have a cache; all who use that at the same time
/// have the same blocks.
const BlockTable& block_table(const StyleContext& styles);
const std::shared_ptr<const BlockTable>& shared_block_table(const StyleContext& styles);
/// Null when the entity is no reference, or its block doesn't exist.
const BlockFacts* shown_block(const Entity& entity, const StyleContext& styles);
/// Learns in the background what a scene will ask of the blocks that its drawing is about to
/// have. That takes long for an attached plan.
void look_through_blocks(const StyleContext& styles);
/// Lets one cache know what another one has measured.
void learn_blocks(TessCache& cache, TessCache& from);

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
    std::atomic<std::size_t> recorded = 0;  // primitives in all recordings
    std::mutex making;
    tess::KnownBlocks known;
    std::shared_ptr<const tess::BlockTable> table;
    /// Which blocks that is for, by their address. It tells without a look at the table, which
    /// another thread may be replacing.
    std::atomic<const void*> described = nullptr;
};
