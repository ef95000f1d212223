/*
 * Lifts copied objects out from under wipeouts by comparing bounding boxes, not exact shapes. The
 * boxes of all copies are joined into one search area, the visible wipeouts that meet it are
 * collected, and each copy is tested against them. Only the `dorder` of copies changes, by one
 * shared shift.
 */
#include "commands/modify/above_wipeouts.h"

#include <algorithm>

#include "base/numbers.h"
#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/scene/scene.h"

namespace quv::commands {
namespace {

/// The bounding box and the draw order of a wipeout. For a wipeout in a block, `order` is the draw
/// order of the block reference.
struct WipeoutBox {
    BBox box;
    std::int32_t order;
};

/// Returns the visible wipeouts that overlap a box.
std::vector<WipeoutBox> wipeouts_in(const StepContext& here, const StyleContext& styles,
                                    const BBox& box) {
    std::vector<WipeoutBox> wipeouts;
    const Document& document = here.edit.document();
    for (const EntityIndex index : here.scene.wipeouts()) {
        const Entity* entity = document.entity(index);
        if (!entity || !document.is_visible(*entity) || !here.scene.bounds(index).meets(box)) {
            continue;
        }
        // The outlines are approximated to this tolerance, so their boxes grow by it and a copy
        // that just fits inside still counts as contained.
        const double tolerance = here.pick_tolerance / 25;
        for (const tess::Chords& outline :
             tess::bounding_outlines(*entity, styles, tolerance, box)) {
            if (!outline.is_wipeout) continue;
            wipeouts.push_back({hatch::box_of(outline.points).grown(tolerance), entity->dorder});
        }
    }
    return wipeouts;
}

}  // namespace

void raise_above_wipeouts(const StepContext& here, std::vector<Entity>& copies) {
    if (here.scene.wipeouts().empty()) return;
    const StyleContext& styles = here.scene.styles(here.edit.document(), here.toggles);
    std::vector<BBox> boxes(copies.size());
    // Each task writes only its own element, so no lock is needed.
    tasks::for_each_index(
        copies.size(), [&](std::size_t i) { boxes[i] = tess::bounds(copies[i], styles); }, 256);
    BBox all;
    for (const BBox& box : boxes) all.add(box);
    const std::vector<WipeoutBox> wipeouts = wipeouts_in(here, styles, all);

    bool hidden = false;
    std::vector<Entity*> rising;
    for (std::size_t i = 0; i < copies.size(); ++i) {
        Entity& copy = copies[i];
        const auto holds = [&](const WipeoutBox& wipeout) {
            return wipeout.box.contains(boxes[i]);
        };
        // One wipeout box must contain the whole hatch. A hatch spread over two adjacent wipeouts
        // stays, and does not count as hidden.
        if (copy.hatch() && std::ranges::none_of(wipeouts, holds)) continue;
        rising.push_back(&copy);
        hidden = hidden || std::ranges::any_of(wipeouts, [&](const WipeoutBox& wipeout) {
                     return copy.dorder < wipeout.order && wipeout.box.meets(boxes[i]);
                 });
    }
    if (!hidden) return;
    const auto order = [](const Entity* entity) { return entity->dorder; };
    // `rising` cannot be empty here, since `hidden` is set only after a copy was added. With
    // orders 10 and 12 and a target of 50, the shift is 40, giving 50 and 52. Calculating in
    // double avoids integer overflow.
    const double way =
        double(here.scene.order_above_wipeouts()) - std::ranges::min(rising, {}, order)->dorder;
    for (Entity* copy : rising) copy->dorder = saturate<std::int32_t>(copy->dorder + way);
}

}  // namespace quv::commands
