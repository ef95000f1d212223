/*
 * Outlines the tiles of the canvas and marks the active one by its color; a single tile gets no
 * frame.
 */
#include "app/view/tiles.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {

void paint_tile_frames(const Overlay& overlay, const ScreenRect& canvas) {
    const Tiles tiles = tiles_of(overlay.app.drawing(), canvas);
    if (tiles.rectangles.size() == 1) return;
    for (std::size_t i = 0; i < tiles.rectangles.size(); ++i) {
        const ScreenRect& place = tiles.rectangles[i];
        // The frame lies one point outside the tile on each side.
        overlay.draw.AddRect({place.left - 1, place.top - 1}, {place.right + 1, place.bottom + 1},
                             i == tiles.active ? theme::accent : theme::border);
    }
}

}  // namespace quv::ui
