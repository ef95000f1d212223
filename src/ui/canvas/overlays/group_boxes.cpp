#include <map>

#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {
namespace {

void follow(GroupBoxes& kept, const Drawing& drawing) {
    const std::uint64_t selection = drawing.selection.version();
    const std::uint64_t generation = drawing.scene.generation();
    if (kept.drawing == &drawing && kept.selection == selection && kept.generation == generation) {
        return;
    }
    std::map<std::uint32_t, BBox> by_group;
    for (const EntityIndex index : drawing.selection.indices()) {
        const Entity* entity = drawing.doc.entity(index);
        if (entity && entity->group != 0) by_group[entity->group].add(drawing.scene.bounds(index));
    }
    kept = {&drawing, selection, generation, {}};
    for (const auto& [group, box] : by_group) kept.boxes.push_back(box);
}

}  // namespace

void paint_group_boxes(const Overlay& overlay, GroupBoxes& kept) {
    const Drawing& drawing = overlay.app.drawing();
    if (drawing.selection.empty() || !drawing.doc.settings.is_true("groupBox")) return;
    follow(kept, drawing);
    for (const BBox& tight : kept.boxes) {
        if (!tight.valid()) continue;
        const BBox box = tight.grown(overlay.view.pixels(6));
        const P corners[] = {box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}};
        for (int i = 0; i < 4; ++i) {
            overlay.dashed_line(corners[i], corners[(i + 1) % 4], overlay.ink.inside);
        }
    }
}

}  // namespace quv::ui
