#pragma once

#include <vector>

#include "app/drawings/drawing.h"

// Model space can be split into tiles: several looks at the same drawing, each
// with a camera of its own.
namespace quv {

namespace canvas {

struct TileGrid {
    std::size_t first = 0, last = 1;  // half open
    std::size_t columns = 1;
    float cell_width = 0, cell_height = 0;
    ScreenPoint corner;
};
/// One rectangle for each tile, a point smaller than its cell on every side.
std::vector<ScreenRect> tile_rects(const TileGrid& grid);

/// The camera of a tile, else what the view shows.
Camera tile_camera(const Space& space, std::size_t tile);

}  // namespace canvas

struct Tiles {
    std::vector<ScreenRect> places;  // at least one
    std::size_t active = 0;
    const ScreenRect& active_place() const { return places[active]; }
};
Tiles tiles_of(const Drawing& drawing, const ScreenRect& canvas);
/// Puts what shows in its place on the canvas: the active tile or all of it.
Tiles stand_on(Drawing& drawing, ScreenRect canvas);
/// What every tile shows, the active one first.
std::vector<View> tile_views(const Space& space, const Tiles& tiles);
/// New tiles begin with what the view shows, and then no longer follow the active one.
void part_cameras(Space& space, const Tiles& tiles);
/// The present camera stays with the tile that was active.
void activate_tile(Space& space, const Tiles& tiles, std::size_t tile);

}  // namespace quv
