#include "app/view/tiles.h"

#include <algorithm>

#include "base/json.h"

namespace quv {
namespace {

std::string camera_key(std::size_t tile) { return "tileCamera" + std::to_string(tile); }

std::optional<Camera> stored_camera(const Props& settings, std::size_t tile) {
    const Json* stored = settings.find(camera_key(tile));
    if (!stored || !stored->is_array() || stored->size() != 3) return {};
    const auto x = json_as_number(&(*stored)[0]), y = json_as_number(&(*stored)[1]),
               scale = json_as_number(&(*stored)[2]);
    if (!x || !y || !scale) return {};
    return Camera{{*x, *y}, std::clamp(*scale, View::min_scale, View::max_scale)};
}

void store_camera(Drawing& drawing, std::size_t tile) {
    const View& view = drawing.view;
    drawing.doc.settings.set(camera_key(tile),
                             Json::array({json_number(view.center.x), json_number(view.center.y),
                                          json_number(view.scale)}));
}

}  // namespace

std::vector<ScreenRect> canvas::tile_rects(const TileGrid& grid) {
    std::vector<ScreenRect> places;
    for (std::size_t tile = grid.first; tile < grid.last; ++tile) {
        const auto column = static_cast<float>(tile % grid.columns);
        const auto row = static_cast<float>(tile / grid.columns);
        const float left = grid.corner.x + column * grid.cell_width;
        const float top = grid.corner.y + row * grid.cell_height;
        places.push_back(
            {left + 1, top + 1, left + grid.cell_width - 1, top + grid.cell_height - 1});
    }
    return places;
}

Camera canvas::tile_camera(const Drawing& drawing, std::size_t tile) {
    const Camera shown{drawing.view.center, drawing.view.scale};
    return stored_camera(drawing.doc.settings, tile).value_or(shown);
}

Tiles tiles_of(const Drawing& drawing, const ScreenRect& canvas) {
    constexpr float least_width = 560, least_height = 320;
    const bool possible = !drawing.layout && !drawing.edited_block &&
                          canvas.width() >= least_width && canvas.height() >= least_height;
    const Props& settings = drawing.doc.settings;
    const std::string_view kind = settings.text("modelTiles").value_or("");
    const bool four = kind == "Four";
    if (!possible || !(four || kind == "Vertical" || kind == "Horizontal")) return {{canvas}};

    const bool beside = four || kind == "Vertical", above = four || kind == "Horizontal";
    Tiles tiles{canvas::tile_rects({.last = four ? 4u : 2u,
                                    .columns = beside ? 2u : 1u,
                                    .cell_width = canvas.width() / (beside ? 2 : 1),
                                    .cell_height = canvas.height() / (above ? 2 : 1),
                                    .corner = {canvas.left, canvas.top}})};
    const Json* active = settings.find("activeTile");
    if (active && active->is_number_unsigned()) {
        tiles.active = active->get<std::size_t>() % tiles.places.size();
    }
    return tiles;
}

std::vector<View> tile_views(const Drawing& drawing, const Tiles& tiles) {
    std::vector<View> views{drawing.view};
    for (std::size_t i = 0; i < tiles.places.size(); ++i) {
        if (i == tiles.active) continue;
        const Camera camera = canvas::tile_camera(drawing, i);
        views.push_back({camera.center, camera.scale, tiles.places[i]});
    }
    return views;
}

void part_cameras(Drawing& drawing, const Tiles& tiles) {
    for (std::size_t i = 0; i < tiles.places.size(); ++i) {
        if (i != tiles.active && !stored_camera(drawing.doc.settings, i)) store_camera(drawing, i);
    }
}

void activate_tile(Drawing& drawing, const Tiles& tiles, std::size_t tile) {
    View& view = drawing.view;
    store_camera(drawing, tiles.active);
    const Camera camera = canvas::tile_camera(drawing, tile);
    drawing.doc.settings.set("activeTile", Json(static_cast<std::uint64_t>(tile)));
    view.center = camera.center;
    view.scale = camera.scale;
    view.canvas = tiles.places[tile];
}

}  // namespace quv
