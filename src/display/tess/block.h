#pragma once

#include <algorithm>
#include <cmath>
#include <functional>

#include "base/numbers.h"
#include "display/tess/block_table.h"

// Draws block references. Each block is recorded once for each resolution, and its references
// replay the recording. block.cpp begins with an example.
namespace quv::tess {

/// The line style and the colour that a reference gives to those objects of its block that are "by
/// block".
struct ReferenceLooks {
    LineStyle style;
    ColorWord color;
};

/// Returns the resolution in which a block is recorded for a tolerance: the exponent of the next
/// lower power of two. For 0.004 this is -8, since 2^-8 is 0.0039.
inline int resolution_of(double tolerance) {
    return saturate<int>(std::floor(std::log2(std::max(tolerance, 1e-12))));
}
/// Returns the recording of a block, in the detail that the sink `reader` needs. Makes it at the
/// first call. `scale` is that of the reference, and `depth` the number of blocks around it.
const BlockRecording& block_recording(const BlockFacts& facts, const StyleContext& styles,
                                      double tolerance, double scale, int depth,
                                      const DisplaySink& reader);
/// Draws a recorded block into a sink, as a reference with this placement and these looks shows it.
void replay(const BlockRecording& recording, const Affine& placement, const ReferenceLooks& looks,
            DisplaySink& sink);

/// Returns the line style of an object of a block as a reference shows it: the recorded one, but
/// with the values of the reference where it is "by block".
LineStyle combined(const LineStyle& recorded, const LineStyle& reference);

/// Tells which objects of a block lie in the window of a plot. A plot leaves out all others: they
/// wouldn't show on paper, but could be read in the file.
class BlockWindow {
  public:
    /// `placement` is where a reference shows the block, and `block` the box of the block. If the
    /// reference lies in another block, `around` is the window on that one, and `window` isn't
    /// used.
    BlockWindow(const Affine& placement, const BBox& block, const BBox& window,
                const BlockWindow* around = nullptr);
    enum class Shows : std::uint8_t { Nothing, Part, All };
    Shows shows() const { return shows_; }
    /// Returns the window in the coordinates of the block.
    const BBox& inside() const { return inside_; }
    /// Whether an object of the block may show in the window. `object` is its box in the block.
    bool shows(const BBox& object) const {
        return object.meets(inside_) && placement_.box_of(object).meets(window_);
    }

  private:
    // The transform from the block to the drawing, and the window in the drawing. Boxes are
    // compared there: if a block is turned, the box around the window in its coordinates is too
    // large.
    Affine placement_;
    BBox window_;
    BBox inside_;
    Shows shows_;
};

/// Draws a block reference. `around` is only needed for a reference in a block of which a plot
/// shows a part: it is the window on that block.
void draw_reference(const Entity& entity, const Insert& insert, const StyleContext& styles,
                    double tolerance, DisplaySink& sink, ColorWord color, int depth,
                    const BlockWindow* around = nullptr);

/// Returns how far texts may reach beyond the transformed box of their block. That happens with
/// uneven scales: these don't distort characters, so a text grows less than its block in one
/// direction. Only slanted texts can reach beyond the box if the scale leaves the axes of the block
/// at right angles.
double beyond_box(const Affine& placement, const BlockFacts& facts);
/// Returns the bounding box of all places where a reference shows a box of its block.
BBox shown_box(const Insert& insert, const BlockFacts& facts, const BBox& box);
/// Returns the bounding box of a block reference. `facts` is null if there is no such block.
BBox reference_box(const Insert& insert, const BlockFacts* facts);
/// Returns a box that contains an entity at every annotation scale. `bounds` is its box at the
/// current scale, and `inner` the block that it shows, if any.
BBox reach(const Entity& entity, const BlockFacts* inner, const StyleContext& styles,
           const BBox& bounds);

/// Estimates the work of drawing an entity: returns how many lines take as long. `inner` is the
/// block that it shows, if any.
double weight_of(const Entity& entity, const BlockFacts* inner, const StyleContext& styles);
/// Whether an entity hides what lies below: a wipeout, or a reference to a block with one.
inline bool covers(const Entity& entity, const BlockFacts* inner) {
    return entity.as<Wipeout>() || (inner && inner->covers);
}

/// Whether the annotation scale changes what an entity shows. `inner` is the block that it shows,
/// if any.
inline bool follows_annotation_scale(const Entity& entity, const BlockFacts* inner) {
    return (inner && inner->annotative) ||
           (entity.props.present() && entity.props.is_true("annotative"));
}

/// Whether an entity fills an area, which may cover others. `inner` is the block that it shows, if
/// any.
bool fills_area(const Entity& entity, const BlockFacts* inner);
inline bool has_arrows(const Entity& entity, const BlockFacts* inner) {
    return entity.dim() || entity.as<Leader>() || (inner && inner->arrows);
}

/// Whether a block reference shows so many lines that it is drawn in parts (block_parts.h). Arrays
/// and annotative references never are.
inline bool shows_much(const Entity& reference, const BlockFacts& block) {
    constexpr double much = 4 * 4096;
    return block.weight >= much && !reference.as<Insert>()->arr && !reference.anno_scales();
}

/// Collects what `depths_of` has to know of the objects of a block.
struct DepthInput {
    /// Returns the block that an entity shows; null if it isn't a block reference.
    using Shown = std::function<const BlockFacts*(const Entity& entity)>;
    DepthInput(const Block& block, const StyleContext& inside, const Shown& shown);
    /// Returns the greatest depth at which any of the objects draws. `depths` has the depth of each
    /// object.
    std::uint32_t steps(std::span<const Depth> depths) const;

    std::vector<PiledObject> objects;
    std::vector<BBox> boxes;  // boxes that contain the objects at every annotation scale
};

/// Returns the texts that a block shows, in its own coordinates. Collects them at the first call.
const std::vector<TextLabel>& block_labels(const BlockFacts& facts, const StyleContext& styles,
                                           int depth);

constexpr bool carries_text(GeomKind kind) {
    return kind == GeomKind::Text || kind == GeomKind::Leader || kind == GeomKind::Dim ||
           kind == GeomKind::Table;
}

}  // namespace quv::tess
