#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {

/// Draws the selection window. If it selects only objects that lie inside, it is blue and its edges
/// are continuous. If it also selects objects that it crosses, it is green and its edges are
/// dashed.
void paint_selection_window(const Overlay& overlay, P from, P to) {
    const Ink& ink = overlay.ink;
    const bool crossing = to.x < from.x;
    const ImVec2 a = overlay.at(from), b = overlay.at(to);
    overlay.draw.AddRectFilled({std::min(a.x, b.x), std::min(a.y, b.y)},
                               {std::max(a.x, b.x), std::max(a.y, b.y)},
                               overlay.shade(crossing ? ink.crossing_fill : ink.inside_fill, a));
    const P corners[] = {from, {to.x, from.y}, to, {from.x, to.y}};
    for (int i = 0; i < 4; ++i) {
        const P start = corners[i], end = corners[(i + 1) % 4];
        crossing ? overlay.dashed_line(start, end, ink.crossing)
                 : overlay.line(start, end, ink.inside);
    }
}

}  // namespace quv::ui
