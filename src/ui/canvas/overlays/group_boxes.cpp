#include <map>

#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {
namespace {

std::vector<BBox> boxes_of_selected_groups(const Drawing& drawing) {
    std::map<std::uint32_t, BBox> by_group;
    for (const EntityIndex index : drawing.selection.indices()) {
        const Entity* entity = drawing.doc.entity(index);
        if (entity && entity->group != 0) by_group[entity->group].add(drawing.scene.bounds(index));
    }
    std::vector<BBox> boxes;
    for (const auto& [group, box] : by_group) boxes.push_back(box);
    return boxes;
}

}  // namespace

void paint_group_boxes(const Overlay& overlay, GroupBoxes& kept) {
    const Drawing& drawing = overlay.app.drawing();
    if (drawing.selection.empty() || !drawing.doc.settings.is_true("groupBox")) return;
    const std::vector<BBox>& boxes =
        kept.get(drawing.moment(), [&] { return boxes_of_selected_groups(drawing); });
    for (const BBox& tight : boxes) {
        if (!tight.valid()) continue;
        const BBox box = tight.grown(overlay.view.pixels(6));
        const P corners[] = {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}};
        for (int i = 0; i < 4; ++i) {
            overlay.dashed_line(corners[i], corners[(i + 1) % 4], overlay.ink.inside);
        }
    }
}

}  // namespace quv::ui
