#pragma once

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/numbers.h"
#include "display/tess/block_table.h"

// Blocks are drawn once for each resolution; references replay what was drawn.
namespace quv::tess {

/// What a reference gives to the objects of its block that ask for it.
struct ReferenceLooks {
    LineStyle style;
    ColorWord color;
};

/// The power of two up to which a recording is made for a tolerance.
inline int resolution_of(double tolerance) {
    return saturate<int>(std::floor(std::log2(std::max(tolerance, 1e-12))));
}
/// As fine and as large as its reader wants it; `scale` is that of the reference.
const BlockRecording& block_recording(const BlockFacts& facts, const StyleContext& styles,
                                      double tolerance, double scale, int depth,
                                      const DisplaySink& reader);
void replay(const BlockRecording& recording, const Affine& placement, const ReferenceLooks& looks,
            DisplaySink& sink);

/// The style of an object in a block, as far as it doesn't ask for that of the reference.
LineStyle combined(const LineStyle& recorded, const LineStyle& reference);

/// How a window lies on a block that a reference shows. Plots show only objects that reach
/// into it, as if they were loose: the others could be read in the file.
class BlockWindow {
  public:
    /// Of a reference in a block that is cut itself, `around` says how, and where it shows.
    BlockWindow(const Affine& placement, const BBox& block, const BBox& window,
                const BlockWindow* around = nullptr);
    enum class Shows : std::uint8_t { Nothing, Part, All };
    Shows shows() const { return shows_; }
    /// The window in the coordinates of the block.
    const BBox& inside() const { return inside_; }
    /// Whether it shows an object with such a box in the block.
    bool shows(const BBox& object) const {
        return object.meets(inside_) && placement_.box_of(object).meets(window_);
    }

  private:
    // Both in the drawing: each block on the way may be turned.
    Affine placement_;
    BBox window_;
    BBox inside_;
    Shows shows_;
};

/// `around` is the window on the block that shows the reference, where a plot cuts it.
void draw_reference(const Entity& entity, const Insert& insert, const StyleContext& styles,
                    double tolerance, DisplaySink& sink, ColorWord color, int depth,
                    const BlockWindow* around = nullptr);

/// How far letters may reach beyond the box of their block where that is scaled unevenly: they grow
/// less than it in one direction. Those that run along its axes stay inside.
double beyond_box(const Affine& placement, const BlockFacts& facts);
/// Of a box in a block, wherever a reference shows it.
BBox shown_box(const Insert& insert, const BlockFacts& facts, const BBox& box);
/// The box of a reference to a block; `facts` is null for an unknown one.
BBox reference_box(const Insert& insert, const BlockFacts* facts);
/// What an entity covers at every annotation scale; `bounds` are those at the current one, and
/// `inner` is the block that it shows.
BBox reach(const Entity& entity, const BlockFacts* inner, const StyleContext& styles,
           const BBox& bounds);

/// About how many lines take as long to draw as an entity; `inner` is the block that it shows.
double weight_of(const Entity& entity, const BlockFacts* inner, const StyleContext& styles);
/// Whether it hides what lies below.
inline bool covers(const Entity& entity, const BlockFacts* inner) {
    return entity.as<Wipeout>() || (inner && inner->covers);
}

/// Whether the annotation scale changes what it shows.
inline bool follows_annotation_scale(const Entity& entity, const BlockFacts* inner) {
    return (inner && inner->annotative) ||
           (entity.props.present() && entity.props.is_true("annotative"));
}

/// Whether it fills an area, which may cover others.
bool fills_area(const Entity& entity, const BlockFacts* inner);
inline bool has_arrows(const Entity& entity, const BlockFacts* inner) {
    return entity.dim() || entity.as<Leader>() || (inner && inner->arrows);
}

/// Whether a reference is drawn in parts (block_parts.h).
inline bool shows_much(const Entity& reference, const BlockFacts& block) {
    constexpr double much = 4 * 4096;
    return block.weight >= much && !reference.as<Insert>()->arr && !reference.anno_scales();
}

/// The objects of a block as `depths_of` looks at them.
struct DepthInput {
    /// `shown` gives the block that a reference shows.
    using Shown = std::function<const BlockFacts*(const Entity& entity)>;
    DepthInput(const Block& block, const StyleContext& inside, const Shown& shown);
    /// How many there are below 0.
    std::uint32_t steps(std::span<const Depth> depths) const;

    std::vector<PiledObject> objects;
    std::vector<BBox> boxes;  // at every annotation scale
};

/// The texts of a block that a reference shows, made once.
const std::vector<TextLabel>& block_labels(const BlockFacts& facts, const StyleContext& styles,
                                           int depth);

constexpr bool carries_text(GeomKind kind) {
    return kind == GeomKind::Text || kind == GeomKind::Leader || kind == GeomKind::Dim ||
           kind == GeomKind::Table;
}

}  // namespace quv::tess
