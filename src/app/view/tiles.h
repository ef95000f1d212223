#pragma once

#include <vector>

#include "app/drawings/drawing.h"

// Model space can be split into tiles. All of them show the same drawing, but each has a camera of
// its own.
namespace quv {

namespace canvas {

/// A range of cells in a grid, for which `tile_rects` returns the rectangles.
struct TileGrid {
    /// The range begins with the cell `first` and ends before the cell `last`. Cells are numbered
    /// from 0, row by row.
    std::size_t first = 0, last = 1;
    std::size_t columns = 1;
    float cell_width = 0, cell_height = 0;
    ScreenPoint corner;
};
/// Returns the rectangle of each tile. The rectangle is one screen point smaller than the cell on
/// every side.
std::vector<ScreenRect> tile_rects(const TileGrid& grid);

/// Returns the camera of a tile. If the tile has no camera of its own, returns that of the current
/// view.
Camera tile_camera(const Space& space, std::size_t tile);

}  // namespace canvas

struct Tiles {
    std::vector<ScreenRect> rectangles;  // the rectangle of each tile; at least one
    std::size_t active = 0;
    const ScreenRect& active_rectangle() const { return rectangles[active]; }
};
/// Returns the tiles into which the canvas is split: two or four in a split model space, and
/// otherwise one.
Tiles tiles_of(const Drawing& drawing, const ScreenRect& canvas);
/// Places the view on the canvas: in the active tile, or on the whole canvas if it isn't split.
Tiles place_view(Drawing& drawing, ScreenRect canvas);
/// Returns the views of all tiles, the active one first.
std::vector<View> tile_views(const Space& space, const Tiles& tiles);
/// Gives each inactive tile a camera of its own, if it has none yet. The new camera is a copy of
/// the current view's camera. From then on, the tile no longer follows the active tile.
void give_tiles_own_cameras(Space& space, const Tiles& tiles);
/// Makes another tile the active one. The tile that was active before keeps its present camera.
void activate_tile(Space& space, const Tiles& tiles, std::size_t tile);

}  // namespace quv
