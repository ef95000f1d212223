#include "app/pointer/pointer.h"
#include "display/tess/block_table.h"
#include "display/tess/parts.h"
#include "model/blocks/blocks.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {
namespace {

/// The greatest number of points in an outline. An object with more points gets a box in place of
/// its outline, which would take too long to draw.
constexpr double most_points = 10'000;

/// Returns roughly how many points the outline of an object has, without making the outline.
double points_of(const Entity& entity, const StyleContext& styles) {
    if (const Pline* pline = entity.as<Pline>()) return static_cast<double>(pline->pts.size());
    if (const Hatch* hatch = entity.hatch()) {
        std::size_t points = 0;
        for (const auto& loop : hatch->loops) points += loop.size();
        return static_cast<double>(points);
    }
    if (const Table* table = entity.table()) {
        return 2 * static_cast<double>(table->rows.size() * (1 + table->cols.size()));
    }
    const tess::BlockFacts* block = tess::shown_block(entity, styles);
    if (!block) return 0;
    const Insert* insert = entity.as<Insert>();
    return block->weight * static_cast<double>(insert->arr ? insert->arr->item_count() : 1);
}

std::vector<tess::Chords> outline_of(const Space& space, EntityIndex index, double tolerance) {
    const Entity& entity = *space.doc.entity(index);
    const StyleContext& styles = space.scene.styles(space.doc);
    if (points_of(entity, styles) <= most_points) {
        std::vector<tess::Chords> outlines = tess::outlines(entity, styles, tolerance);
        if (!outlines.empty()) return outlines;
    }
    constexpr float air = 5;  // distance from a text to the line around it, in screen points
    const BBox box = entity.as<Text>() ? tess::text_frame(entity, styles, space.view.pixels(air))
                                       : space.scene.bounds(index);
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
    const bool is_chosen = app.cursor->cycling || app.cursor->task == PointerTask::PickObject;
    if (!is_chosen && blocks::is_locked_plan(space.doc, *index)) return;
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
