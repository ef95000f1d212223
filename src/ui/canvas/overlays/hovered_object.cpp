#include "app/pointer/pointer.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {
namespace {

/// More than this would cost more than it tells.
constexpr std::size_t most_points = 10'000;

/// About how many points an outline has, without making it.
std::size_t points_of(const Document& doc, const Entity& entity) {
    if (const Pline* pline = entity.as<Pline>()) return pline->pts.size();
    if (const Hatch* hatch = entity.hatch()) {
        std::size_t points = 0;
        for (const auto& loop : hatch->loops) points += loop.size();
        return points;
    }
    const Insert* insert = entity.as<Insert>();
    const Block* block = insert ? doc.blocks.find(insert->name.view()) : nullptr;
    if (!block) return 0;
    return 10 * block->entities.size() * (insert->arr ? insert->arr->item_count() : 1);
}

std::vector<tess::Chords> outline_of(const Space& space, EntityIndex index, double tolerance) {
    const Entity& entity = *space.doc.entity(index);
    if (points_of(space.doc, entity) <= most_points) {
        std::vector<tess::Chords> outlines =
            tess::outlines(entity, space.scene.styles(space.doc), tolerance);
        if (!outlines.empty()) return outlines;
    }
    const BBox box = space.scene.bounds(index);
    if (!box.valid()) return {};
    const auto corners = box.corners();
    return {{{corners.begin(), corners.end()}, true}};
}

}  // namespace

void paint_hovered_object(const Overlay& overlay, HoveredOutline& kept, double tolerance) {
    constexpr float width = 4;
    const App& app = overlay.app;
    const Space& space = app.space();
    const auto index = app.cursor->cycling ? app.cursor->cycling->hovered : app.cursor->hovered;
    if (app.cursor->grip || !index || !space.doc.entity(*index)) return;
    const std::vector<tess::Chords>& outlines =
        kept.get({*index, space.scene.generation(), tolerance},
                 [&] { return outline_of(space, *index, tolerance); });
    for (const tess::Chords& chords : outlines) {
        const std::vector<P>& p = chords.points;
        for (std::size_t i = 1; i < p.size(); ++i) {
            overlay.line(p[i - 1], p[i], overlay.ink.hovered, width);
        }
        if (chords.closed && p.size() > 2) {
            overlay.line(p.back(), p.front(), overlay.ink.hovered, width);
        }
    }
}

}  // namespace quv::ui
