/*
 * Splits the canvas of model space into tiles and keeps a camera for each. The active tile has its
 * camera in `space.view`, and the others have theirs in `space.tiles.cameras` or, without one,
 * share that of the view. `tiles_of` computes the layout, `place_view` puts the view into the
 * active tile, and `activate_tile` swaps cameras between the view and the stored ones.
 */
#include "app/view/tiles.h"

#include "model/settings.h"

namespace quv {

std::vector<ScreenRect> canvas::tile_rects(const TileGrid& grid) {
    std::vector<ScreenRect> rectangles;
    for (std::size_t tile = grid.first; tile < grid.last; ++tile) {
        // With 2 columns, tile 2 is in column 0 and row 1. For cells of 400 by 300 at corner (0,
        // 0), its rectangle runs from (1, 301) to (399, 599).
        const auto column = static_cast<float>(tile % grid.columns);
        const auto row = static_cast<float>(tile / grid.columns);
        const float left = grid.corner.x + column * grid.cell_width;
        const float top = grid.corner.y + row * grid.cell_height;
        rectangles.push_back(
            {left + 1, top + 1, left + grid.cell_width - 1, top + grid.cell_height - 1});
    }
    return rectangles;
}

Camera canvas::tile_camera(const Space& space, std::size_t tile) {
    return space.tiles.cameras[tile].value_or(Camera{space.view.center, space.view.scale});
}

Tiles tiles_of(const Drawing& drawing, const ScreenRect& canvas) {
    constexpr float least_width = 560, least_height = 320;
    const bool possible = drawing.shown == Drawing::Shown::Model && !drawing.sheet &&
                          canvas.width() >= least_width && canvas.height() >= least_height;
    const Space& model = drawing.model;
    const std::string_view kind = setting::text(model.doc.settings, "modelTiles");
    const bool four = kind == "Four";
    if (!possible || !(four || kind == "Vertical" || kind == "Horizontal")) return {{canvas}};

    const bool beside = four || kind == "Vertical", above = four || kind == "Horizontal";
    Tiles tiles{canvas::tile_rects({.last = four ? 4u : 2u,
                                    .columns = beside ? 2u : 1u,
                                    .cell_width = canvas.width() / (beside ? 2 : 1),
                                    .cell_height = canvas.height() / (above ? 2 : 1),
                                    .corner = {canvas.left, canvas.top}})};
    // The stored number may come from a split with more tiles: 3 becomes 1 when there are two. The
    // stored number itself stays unchanged.
    tiles.active = model.tiles.active % tiles.rectangles.size();
    return tiles;
}

Tiles place_view(Drawing& drawing, ScreenRect canvas) {
    Tiles tiles = tiles_of(drawing, canvas);
    View& view = drawing.space().view;
    view.canvas = tiles.active_rectangle();
    view.whole_canvas.reset();
    if (tiles.rectangles.size() > 1) view.whole_canvas = canvas;
    return tiles;
}

std::vector<View> tile_views(const Space& space, const Tiles& tiles) {
    // Because the active view comes first, positions here aren't tile numbers. With tile 2 of four
    // active, the order is 2, 0, 1, 3.
    std::vector<View> views{space.view};
    for (std::size_t i = 0; i < tiles.rectangles.size(); ++i) {
        if (i == tiles.active) continue;
        const Camera camera = canvas::tile_camera(space, i);
        views.push_back({camera.center, camera.scale, tiles.rectangles[i]});
    }
    return views;
}

void give_tiles_own_cameras(Space& space, const Tiles& tiles) {
    for (std::size_t i = 0; i < tiles.rectangles.size(); ++i) {
        // The active tile is left out because its camera is the view itself.
        if (i != tiles.active) space.tiles.cameras[i] = canvas::tile_camera(space, i);
    }
}

void activate_tile(Space& space, const Tiles& tiles, std::size_t tile) {
    View& view = space.view;
    // Read before the view changes, since a tile without a camera takes that of the current view.
    const Camera camera = canvas::tile_camera(space, tile);
    // Uses the reduced number from `tiles`, which names the tile that really showed the view, even
    // if the stored number is larger.
    space.tiles.cameras[tiles.active] = Camera{view.center, view.scale};
    space.tiles.active = tile;
    view.center = camera.center;
    view.scale = camera.scale;
    view.canvas = tiles.rectangles[tile];
}

}  // namespace quv
