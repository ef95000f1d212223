/*
 * While a sheet is shown, outlines the viewports of its layout along their clip shapes.
 */
#include "app/sheets/viewport_clip.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {

void paint_viewport_frames(const Overlay& overlay) {
    constexpr ImU32 thin = theme::rgb(128, 138, 154);
    const Drawing& drawing = overlay.app.drawing();
    const Layout* layout = drawing.current_layout();
    if (drawing.shown != Drawing::Shown::Sheet || !layout) return;
    const auto paint = [&](const Viewport& viewport, ImU32 color, float width) {
        const sheets::ViewportClip clip = sheets::shown_clip(drawing, viewport);
        const std::vector<P> corners = clip.corners();
        for (std::size_t i = 0; i < corners.size(); ++i) {
            // The remainder closes the outline: with four corners, the last line runs from corner
            // 3 to corner 0.
            overlay.line(corners[i], corners[(i + 1) % corners.size()], color, width);
        }
    };
    for (const Viewport& viewport : layout->viewports) paint(viewport, thin, 1);
    // Painted last, so that the wider accent line covers the thin frame.
    if (const Viewport* edited = drawing.edited_viewport()) paint(*edited, theme::accent, 2);
}

}  // namespace quv::ui
