/*
 * Draws the outline of the object under the pointer. Making the outline is separate from painting
 * it: `outline_of` makes it, the caller's `kept` holds it, and later paintings reuse it until the
 * drawing, the object, the scene's generation or the tolerance differs.
 */
#include "ui/overlays/overlay.h"

namespace quv::ui {
namespace {

/// More than this would cost more than it tells.
constexpr std::size_t most_points = 4000;

std::vector<tess::Chords> outline_of(const Drawing& drawing, EntityIndex index, double tolerance) {
    const Entity& entity = *drawing.doc.entity(index);
    std::vector<tess::Chords> outlines =
        tess::outlines(entity, drawing.scene.styles(drawing.doc), tolerance);
    // The limit holds for all chords together: 2500 and 1500 points are still drawn as they are.
    // One more point, or no point at all, leads to the box below.
    std::size_t points = 0;
    for (const tess::Chords& chords : outlines) points += chords.points.size();
    if (points > 0 && points <= most_points) return outlines;
    const BBox box = drawing.scene.bounds(index);
    if (!box.valid()) return {};
    return {{{box.min, {box.max.x, box.min.y}, box.max, {box.min.x, box.max.y}}, true}};
}

}  // namespace

void paint_hovered_object(const Overlay& overlay, HoveredObject& kept, double tolerance) {
    constexpr float width = 4;
    const App& app = overlay.app;
    const Drawing& drawing = app.drawing();
    // While the user is cycling, the cursor's object doesn't count, even if cycling has no hovered
    // object.
    const auto index = app.cycling ? app.cycling->hovered : app.cursor.hovered;
    if (!index || !drawing.doc.entity(*index)) return;
    if (kept.drawing != &drawing || kept.index != *index || kept.tolerance != tolerance ||
        kept.generation != drawing.scene.generation()) {
        kept = {&drawing, *index, drawing.scene.generation(), tolerance,
                outline_of(drawing, *index, tolerance)};
    }
    for (const tess::Chords& chords : kept.outlines) {
        const std::vector<P>& p = chords.points;
        for (std::size_t i = 1; i < p.size(); ++i) {
            overlay.line(p[i - 1], p[i], overlay.ink.hovered, width);
        }
        // Two points already have their line, and closing them would draw it twice.
        if (chords.closed && p.size() > 2) {
            overlay.line(p.back(), p.front(), overlay.ink.hovered, width);
        }
    }
}

}  // namespace quv::ui
