/*
 * Merges the bounds of the selected entities by group and draws a dashed box around each result.
 * The boxes are kept between calls and made again when the space's `moment` differs.
 */
#include <map>

#include "model/settings.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {
namespace {

std::vector<BBox> boxes_of_selected_groups(const Space& space) {
    std::map<std::uint32_t, BBox> by_group;
    for (const EntityIndex index : space.selection.indices()) {
        const Entity* entity = space.doc.entity(index);
        // Group 0 means that the entity is in no group. Only selected members count, so a partly
        // selected group gets a smaller box.
        if (entity && entity->group != 0) by_group[entity->group].add(space.scene.bounds(index));
    }
    std::vector<BBox> boxes;
    for (const auto& [group, box] : by_group) boxes.push_back(box);
    return boxes;
}

}  // namespace

void paint_group_boxes(const Overlay& overlay, GroupBoxes& kept) {
    const Space& space = overlay.app.space();
    if (space.selection.empty() || !setting::flag(space.doc.settings, "groupBox")) return;
    const std::vector<BBox>& boxes =
        kept.get(space.moment(), [&] { return boxes_of_selected_groups(space); });
    for (const BBox& tight : boxes) {
        if (!tight.valid()) continue;
        // The margin is 6 pixels in drawing units, so it looks the same at any zoom.
        const BBox box = tight.grown(overlay.view.pixels(6));
        const auto corners = box.corners();
        for (int i = 0; i < 4; ++i) {
            overlay.dashed_line(corners[i], corners[(i + 1) % 4], overlay.ink.inside);
        }
    }
}

}  // namespace quv::ui
