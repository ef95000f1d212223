#pragma once

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/numbers.h"
#include "display/tess/block_table.h"

// Draws block references. Each block is drawn only once, into a recording, and all its references
// replay this recording. block.cpp explains the steps.
namespace quv::tess {

/// The line style and the colour that a reference gives to those objects of its block that are "by
/// block".
struct ReferenceLooks {
    LineStyle style;
    ColorWord color;
};

/// Returns the exponent of the power of two next below a tolerance. For 0.004 this is -8, since
/// 2^-8 is 0.0039. Blocks are recorded with this slightly lower tolerance, so that references with
/// similar scales can share a recording.
inline int resolution_of(double tolerance) {
    return saturate<int>(std::floor(std::log2(std::max(tolerance, 1e-12))));
}
/// Returns a recording of a block: the lines and triangles that the block shows. The recording is
/// fine enough for the sink `reader`, into which it will be replayed. If there is no such recording
/// yet, draws the block and stores the recording. `scale` is the scale of the reference, and
/// `depth` the number of blocks around the reference.
const BlockRecording& block_recording(const BlockFacts& facts, const StyleContext& styles,
                                      double tolerance, double scale, int depth,
                                      const DisplaySink& reader);
/// Draws a recorded block into a sink, as a reference with this placement and these looks shows it.
void replay(const BlockRecording& recording, const Affine& placement, const ReferenceLooks& looks,
            DisplaySink& sink);

/// Returns the line style in which a reference shows an object of its block. This is the recorded
/// style, but wherever that is "by block", the value comes from the reference.
LineStyle combined(const LineStyle& recorded, const LineStyle& reference);

/// Tells which objects of a block lie in the part of the drawing that a plot shows. A plot must
/// leave out all other objects: they are invisible on paper, but could still be read from the file.
class BlockWindow {
  public:
    /// `placement` transforms the block to the place where the reference shows it, and `block` is
    /// the bounding box of the block. `window` is the part of the drawing that the plot shows. If
    /// the reference lies in another block, `around` is the `BlockWindow` of that block, and
    /// `window` isn't used.
    BlockWindow(const Affine& placement, const BBox& block, const BBox& window,
                const BlockWindow* around = nullptr);
    enum class Shows : std::uint8_t { Nothing, Part, All };
    Shows shows() const { return shows_; }
    /// Returns the part of the drawing that is plotted, as a box in the coordinates of the block.
    const BBox& inside() const { return inside_; }
    /// Whether an object of the block may lie in the part of the drawing that is plotted. `object`
    /// is the bounding box of the object, in coordinates of the block.
    bool shows(const BBox& object) const {
        return object.meets(inside_) && placement_.box_of(object).meets(window_);
    }

  private:
    // `placement_` transforms the block to its place in the drawing, and `window_` is the plotted
    // part of the drawing. To compare an object with `window_`, its box is transformed to the
    // drawing. The reverse would be less precise: in the coordinates of a rotated block, the box
    // around the plotted part is too large.
    Affine placement_;
    BBox window_;
    BBox inside_;
    Shows shows_;
};

/// Draws a block reference. `around` is needed only if the reference lies in another block, and if
/// a plot shows only a part of that outer block. Then `around` tells which part this is. In all
/// other cases, it is null.
void draw_reference(const Entity& entity, const Insert& insert, const StyleContext& styles,
                    double tolerance, DisplaySink& sink, ColorWord color, int depth,
                    const BlockWindow* around = nullptr);

/// Returns how far texts may reach beyond the transformed box of their block. This is 0 unless the
/// reference has different scales in x and y. Then the block and its box are distorted, but the
/// characters of texts aren't. If the x and y axes of the block are still at right angles, only
/// texts that run neither horizontally nor vertically can reach beyond the box.
double beyond_box(const Affine& placement, const BlockFacts& facts);
/// Returns the box around all copies of `box` that a reference shows. `box` is in coordinates of
/// the reference's block.
BBox shown_box(const Insert& insert, const BlockFacts& facts, const BBox& box);
/// Returns the bounding box of a block reference. `facts` is null if there is no such block.
BBox reference_box(const Insert& insert, const BlockFacts* facts);
/// Returns a box that is large enough for an entity at every annotation scale. `bounds` is the
/// bounding box at the current scale. `inner` is the block that the entity shows, if any.
BBox reach(const Entity& entity, const BlockFacts* inner, const StyleContext& styles,
           const BBox& bounds);

/// Estimates how long it takes to draw an entity. Returns the number of lines that take equally
/// long. `inner` is the block that the entity shows, if any.
double weight_of(const Entity& entity, const BlockFacts* inner, const StyleContext& styles);
/// Whether an entity hides what lies below it. This is so for a wipeout, and for a reference whose
/// block contains a wipeout.
inline bool is_or_has_wipeout(const Entity& entity, const BlockFacts* inner) {
    return entity.as<Wipeout>() || (inner && inner->has_wipeout);
}

/// Whether an entity looks different at another annotation scale. `inner` is the block that the
/// entity shows, if any.
inline bool follows_annotation_scale(const Entity& entity, const BlockFacts* inner) {
    return (inner && inner->annotative) ||
           (entity.props.present() && entity.props.is_true("annotative"));
}

/// Whether an entity fills an area, and so may cover other objects. `inner` is the block that the
/// entity shows, if any.
bool fills_area(const Entity& entity, const BlockFacts* inner);
inline bool has_arrows(const Entity& entity, const BlockFacts* inner) {
    return entity.dim() || entity.as<Leader>() || (inner && inner->arrows);
}

/// Whether a block reference shows so many lines that it is divided into parts, each drawn by a
/// chunk of its own (block_parts.h). Arrays and annotative references are never divided.
inline bool shows_much(const Entity& reference, const BlockFacts& block) {
    constexpr double much = 4 * 4096;
    return block.weight >= much && !reference.as<Insert>()->arr && !reference.anno_scales();
}

/// Collects the input for `depths_of` from the objects of a block.
struct DepthInput {
    /// Returns the block that an entity shows; null if it isn't a block reference.
    using Shown = std::function<const BlockFacts*(const Entity& entity)>;
    DepthInput(const Block& block, const StyleContext& inside, const Shown& shown);
    /// Returns the greatest depth of an object in the block. A depth says how early an object is
    /// painted (depths.h). `depths` is the result of `depths_of`.
    std::uint32_t max_depth(std::span<const Depth> depths) const;

    std::vector<DepthObject> objects;
    std::vector<BBox> boxes;  // one box for each object, large enough for every annotation scale
};

/// Returns the texts that a block shows, in its own coordinates. Collects them at the first call.
const std::vector<TextLabel>& block_labels(const BlockFacts& facts, const StyleContext& styles,
                                           int depth);

constexpr bool carries_text(GeomKind kind) {
    return kind == GeomKind::Text || kind == GeomKind::Leader || kind == GeomKind::Dim ||
           kind == GeomKind::Table;
}

}  // namespace quv::tess
