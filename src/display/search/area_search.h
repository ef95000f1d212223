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
    BlockContents& blocks;  // finds objects in blocks; several searches share its indices
    double pixel = 1;       // size of a pixel, in drawing units
};

/// The purpose for which an area is searched. `Outline` is more precise than `Hatch`, because an
/// outline may be measured, but a hatch is only looked at.
enum class AreaUse : std::uint8_t { Hatch, Outline };

/// Returns how far a loop, the found outline of an area, may deviate from the lines and curves that
/// it follows. `box` is the bounding box of the loop.
inline double loop_error_in(const BBox& box, AreaUse use = AreaUse::Hatch) {
    return (use == AreaUse::Hatch ? 2e-5 : 1e-6) * std::max(box.width(), box.height());
}

/// A closed area around a point. Its boundary may consist of parts of several objects.
struct FoundArea {
    Loop loop;
    double tolerance = 0;  // widest gap between lines that counts as closed
    /// The wipeout on which the area lies, or the reference whose block contains this wipeout.
    /// Objects that the wipeout hides don't bound the area.
    std::optional<EntityIndex> wipeout;
};

inline constexpr const char* too_many =
    "Too many objects near there to search. Zoom in or use the Select option.";

/// Finds the area around a point. Gaps that are invisible at the current zoom count as closed: they
/// are up to three quarters of a pixel wide. How precisely the result follows curves doesn't depend
/// on the zoom, but on the size of the area.
Result<FoundArea> find_area(const SearchContext& context, P point, AreaUse use);

/// Whether an object lies below `wipeout`, which is a wipeout, or a reference whose block contains
/// one. An object with the same draw order isn't hidden, since its lines are painted over the
/// wipeout.
bool is_hidden_by(const Document& document, EntityIndex wipeout, EntityIndex index);
/// Whether an object of a block is a wipeout that covers the point. If so, it hides all objects at
/// this point that come before it in the block.
bool is_wipeout_over(const Entity& entity, const Affine& placement, P point);

}  // namespace quv::hatch
