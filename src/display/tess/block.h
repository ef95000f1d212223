#pragma once

#include <algorithm>
#include <cmath>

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

void draw_reference(const Entity& entity, const Insert& insert, const StyleContext& styles,
                    double tolerance, DisplaySink& sink, ColorWord color, int depth);

/// The box of a reference to a block; `facts` is null for an unknown one.
BBox reference_box(const Insert& insert, const BlockFacts* facts);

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

/// Takes out the lines that lie below masks which were drawn after them: all lines of
/// one draw order are drawn over all its fills, so the masks alone would not hide them.
void hide_covered_lines(BlockRecording& recording, bool keep_masks = true);

constexpr bool carries_text(GeomKind kind) {
    return kind == GeomKind::Text || kind == GeomKind::Leader || kind == GeomKind::Dim ||
           kind == GeomKind::Table;
}

}  // namespace quv::tess
