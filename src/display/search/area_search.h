#pragma once

#include <algorithm>

#include "base/result.h"
#include "display/hatch/hatch.h"
#include "display/scene/block_contents.h"
#include "display/scene/scene.h"

namespace quv::hatch {

/// The drawing in which areas are searched, and how the user sees it.
struct SearchContext {
    const Document& document;
    const Scene& scene;
    BlockContents& blocks;  // keeps its indices from one search to the next
    double pixel = 1;       // size of a pixel, in drawing units
};

/// What an area is searched for. An outline is measured, so it is more precise than the area of a
/// hatch, which is only seen.
enum class For : std::uint8_t { Hatch, Outline };

/// Returns how far a loop may be from the lines and curves that it follows. `box` is the bounding
/// box of the loop.
inline double loop_error_in(const BBox& box, For use = For::Hatch) {
    return (use == For::Hatch ? 2e-5 : 1e-6) * std::max(box.width(), box.height());
}

/// A closed area around a point. Its loop may follow parts of any objects.
struct FoundArea {
    Loop loop;
    double tolerance = 0;  // widest gap between the ends of lines that counts as closed
    /// The wipeout on which the area lies, or the reference whose block contains it. Objects that
    /// the wipeout hides don't bound the area.
    std::optional<EntityIndex> cover;
};

inline constexpr const char* too_many =
    "Too many objects near there to search. Zoom in or use the Select option.";

/// Finds the area around a point. Gaps of up to three quarters of a pixel count as closed. But how
/// closely the loop follows its lines depends on its own size, not on the zoom.
Result<FoundArea> find_area(const SearchContext& context, P point, For use);

/// Whether an object lies below `cover`, which is a wipeout or a reference whose block contains
/// one. Objects of the same draw order aren't hidden, since their lines show over wipeouts.
bool is_hidden_by(const Document& document, EntityIndex cover, EntityIndex index);
/// Whether an object of a block is a wipeout over the point. There it hides the objects that come
/// before it in the block.
bool covers(const Entity& entity, const Affine& placement, P point);

}  // namespace quv::hatch
