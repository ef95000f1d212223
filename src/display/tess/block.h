#pragma once

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/numbers.h"
#include "display/tess/block_table.h"

// Draws block references. The lines and triangles of a block are calculated only once and stored,
// as a recording. All references to the block then use this recording. block.cpp explains the
// steps.
namespace quv::tess {

/// The line style and the colour of a block reference. Objects of the block that are "by block" get
/// them.
struct ReferenceLooks {
    LineStyle style;
    ColorWord color;
};

/// Rounds a tolerance down to a power of two, and returns the exponent: -8 for 0.004, since 2^-8 is
/// 0.0039. Block references with the same exponent share their lines and triangles.
inline int resolution_of(double tolerance) {
    return saturate<int>(std::floor(std::log2(std::max(tolerance, 1e-12))));
}
/// Returns the lines and triangles that a block shows, as a recording. Draws the block only if no
/// stored recording is fine enough. `reader` is the sink that will receive the lines and triangles.
/// `depth` is the number of other blocks around this block: 0 if the drawing shows it directly.
const BlockRecording& block_recording(const BlockFacts& facts, const StyleContext& styles,
                                      double tolerance, double scale, int depth,
                                      const DisplaySink& reader);
/// Draws the recorded lines and triangles of a block into a sink. `placement` transforms them to
/// the place of the block reference. `looks` are the line style and the colour of the reference.
void replay(const BlockRecording& recording, const Affine& placement, const ReferenceLooks& looks,
            DisplaySink& sink);

/// Returns the line style in which a block reference shows an object of its block. `recorded` is
/// the style of the object. Where this style is "by block", the result has the value of the
/// reference.
LineStyle combined(const LineStyle& recorded, const LineStyle& reference);

/// Tells which objects of a block lie in the plotted part of the drawing. A plot leaves out all
/// other objects, so that nobody can read them from the plotted file.
class BlockWindow {
  public:
    /// `placement` transforms the block to the place of its reference. `block` is the bounding box
    /// of the block, and `window` is the plotted part of the drawing. If the reference lies in
    /// another block, `around` is the `BlockWindow` of that outer block.
    BlockWindow(const Affine& placement, const BBox& block, const BBox& window,
                const BlockWindow* around = nullptr);
    enum class Shows : std::uint8_t { Nothing, Part, All };
    Shows shows() const { return shows_; }
    /// Returns the plotted part of the drawing, as a box in the coordinates of the block.
    const BBox& inside() const { return inside_; }
    /// Whether an object of the block may lie in the plotted part of the drawing. `object` is the
    /// bounding box of the object, in coordinates of the block.
    bool shows(const BBox& object) const {
        return object.meets(inside_) && placement_.box_of(object).meets(window_);
    }

  private:
    // `placement_` transforms the block to its place in the drawing. `window_` is the plotted part
    // of the drawing, and `inside_` is the same part in coordinates of the block.
    Affine placement_;
    BBox window_;
    BBox inside_;
    Shows shows_;
};

/// Draws a block reference. If the reference lies in another block, and a plot shows only a part of
/// that block, `around` says which part. Otherwise, `around` is null.
void draw_reference(const Entity& entity, const Insert& insert, const StyleContext& styles,
                    double tolerance, DisplaySink& sink, ColorWord color, int depth,
                    const BlockWindow* around = nullptr);

/// Returns how far texts may reach beyond the transformed bounding box of their block. This is 0
/// unless the reference has different scales in x and y. Such scales distort the box, but not the
/// characters.
double beyond_box(const Affine& placement, const BlockFacts& facts);
/// Returns the box around all places where a reference shows `box`, a rectangle in its block. There
/// are several places if the reference is an array.
BBox shown_box(const Insert& insert, const BlockFacts& facts, const BBox& box);
/// Returns the bounding box of a block reference. `facts` is null if the block doesn't exist.
BBox reference_box(const Insert& insert, const BlockFacts* facts);
/// Returns a box that contains an entity at every annotation scale. `bounds` is the bounding box at
/// the current scale. If the entity is a block reference, `inner` is its block.
BBox reach(const Entity& entity, const BlockFacts* inner, const StyleContext& styles,
           const BBox& bounds);

/// Estimates how long it takes to draw an entity. Returns the number of lines that take equally
/// long. If the entity is a block reference, `inner` is its block.
double weight_of(const Entity& entity, const BlockFacts* inner, const StyleContext& styles);
/// Whether an entity hides what lies below it. This is so for a wipeout, and for a reference to a
/// block that contains a wipeout.
inline bool is_or_has_wipeout(const Entity& entity, const BlockFacts* inner) {
    return entity.as<Wipeout>() || (inner && inner->has_wipeout);
}

/// Whether an entity looks different at another annotation scale. If the entity is a block
/// reference, `inner` is its block.
inline bool follows_annotation_scale(const Entity& entity, const BlockFacts* inner) {
    return (inner && inner->annotative) ||
           (entity.props.present() && entity.props.is_true("annotative"));
}

/// Whether an entity fills an area, and so may cover other objects. If the entity is a block
/// reference, `inner` is its block.
bool fills_area(const Entity& entity, const BlockFacts* inner);
inline bool has_arrows(const Entity& entity, const BlockFacts* inner) {
    return entity.dim() || entity.as<Leader>() || (inner && inner->arrows);
}

/// Whether a block reference shows so many lines that it is divided into parts, which are drawn
/// separately (block_parts.h). Arrays and annotative references are never divided.
inline bool shows_much(const Entity& reference, const BlockFacts& block) {
    constexpr double much = 4 * 4096;
    return block.weight >= much && !reference.as<Insert>()->arr && !reference.anno_scales();
}

/// Collects what `depths_of` has to know about the objects of a block. `depths_of` decides in which
/// order these objects are painted.
struct DepthInput {
    /// Returns the block that an entity shows; null if it isn't a block reference.
    using Shown = std::function<const BlockFacts*(const Entity& entity)>;
    DepthInput(const Block& block, const StyleContext& inside, const Shown& shown);
    /// Returns the greatest depth of an object in the block. The object with the greatest depth is
    /// painted first. `depths` is the result of `depths_of`.
    std::uint32_t max_depth(std::span<const Depth> depths) const;

    std::vector<DepthObject> objects;
    std::vector<BBox> boxes;  // one box for each object, large enough for every annotation scale
};

/// Returns the texts that a block shows, in coordinates of the block. Collects them at the first
/// call.
const std::vector<TextLabel>& block_labels(const BlockFacts& facts, const StyleContext& styles,
                                           int depth);

constexpr bool carries_text(GeomKind kind) {
    return kind == GeomKind::Text || kind == GeomKind::Leader || kind == GeomKind::Dim ||
           kind == GeomKind::Table;
}

}  // namespace quv::tess
