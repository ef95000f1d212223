/*
 * Moves the cameras of the tiles between the settings of a drawing and a `TileCameras`. Each
 * camera is stored as an array of x, y and scale under a key with the number of its tile, from
 * `tileCamera0` to `tileCamera3`.
 */
#include "app/view/tile_cameras.h"

#include "app/view/view.h"
#include "base/json.h"

namespace quv {
namespace {

constexpr std::string_view active_key = "activeTile";

std::string camera_key(std::size_t tile) { return "tileCamera" + std::to_string(tile); }

std::optional<Camera> read_camera(const Json* stored) {
    // Anything but exactly three numbers counts as no camera, so the tile follows the active one.
    if (!stored || !stored->is_array() || stored->size() != 3) return {};
    const auto x = json_as_number(&(*stored)[0]), y = json_as_number(&(*stored)[1]),
               scale = json_as_number(&(*stored)[2]);
    if (!x || !y || !scale) return {};
    return Camera{{*x, *y}, std::clamp(*scale, View::min_scale, View::max_scale)};
}

}  // namespace

TileCameras TileCameras::take_from(Props& settings) {
    TileCameras tiles;
    for (std::size_t tile = 0; tile < tiles.cameras.size(); ++tile) {
        const std::string key = camera_key(tile);
        tiles.cameras[tile] = read_camera(settings.find(key));
        // Erased even if it couldn't be read. `write_to` skips tiles without a camera and would
        // leave an old entry standing.
        settings.erase(key);
    }
    const Json* active = settings.find(active_key);
    // The number isn't checked against the count of tiles here; `tiles_of` reduces it to the tiles
    // that exist.
    if (active && active->is_number_unsigned()) tiles.active = active->get<std::size_t>();
    settings.erase(active_key);
    return tiles;
}

void TileCameras::write_to(Props& settings) const {
    for (std::size_t tile = 0; tile < cameras.size(); ++tile) {
        if (!cameras[tile]) continue;
        const auto& [center, scale] = *cameras[tile];
        settings.set(camera_key(tile), Json::array({json_number(center.x), json_number(center.y),
                                                    json_number(scale)}));
    }
    if (active != 0) settings.set(active_key, Json(active));
}

}  // namespace quv
