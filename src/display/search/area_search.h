#pragma once

#include <algorithm>

#include "base/result.h"
#include "display/hatch/hatch.h"
#include "display/scene/block_contents.h"
#include "display/scene/scene.h"

namespace quv::hatch {

/// A drawing as someone looks at it.
struct SearchContext {
    const Document& document;
    const Scene& scene;
    BlockContents& blocks;  // kept from one search to the next
    double pixel = 1;       // in drawing units
};

/// A hatch is only seen; the area of an outline is measured.
enum class For : std::uint8_t { Hatch, Outline };

/// How far loops of this size are from what they follow, at most.
inline double loop_error_in(const BBox& box, For use = For::Hatch) {
    return (use == For::Hatch ? 2e-5 : 1e-6) * std::max(box.width(), box.height());
}

/// A closed area, whichever objects bound it.
struct FoundArea {
    Loop loop;
    double tolerance = 0;  // within which its lines meet
    /// The wipeout, or the reference with one, on which the area lies. What it hides
    /// counts for nothing there.
    std::optional<EntityIndex> cover;
};

inline constexpr const char* too_many =
    "Too many objects near there to search. Zoom in or use the Select option.";

/// The area around a point. Lines bound it when their ends are closer than three
/// quarters of a pixel, but the loop is as fine as its own size asks for, whatever
/// the zoom.
Result<FoundArea> find_area(const SearchContext& context, P point, For use);

/// Whether an object lies under a wipeout or a reference with one. Of the same draw
/// order, lines show over them.
bool is_hidden_by(const Document& document, EntityIndex cover, EntityIndex index);
/// Whether an object of a block is a wipeout over the point. It hides what comes before it there.
bool covers(const Entity& entity, const Affine& placement, P point);

}  // namespace quv::hatch
