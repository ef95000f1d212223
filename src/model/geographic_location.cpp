/*
 * Keeps the drawing's geographic location as one setting with four numbers, which
 * `save_to_drawing` writes and `of_drawing` reads back.
 */
#include "model/geographic_location.h"

#include "base/json.h"

namespace quv {
namespace {

constexpr std::string_view key = "geographicLocation";

}  // namespace

std::optional<GeographicLocation> GeographicLocation::of_drawing(const Props& settings) {
    const Json* stored = settings.find(key);
    const auto number = [&](const char* name) { return json_as_number(json_member(stored, name)); };
    const auto latitude = number("latitude"), longitude = number("longitude");
    const auto x = number("x"), y = number("y");
    // A single absent number makes the whole location absent, so no 0 stands in for a missing
    // coordinate.
    if (!latitude || !longitude || !x || !y) return {};
    return GeographicLocation{*latitude, *longitude, {*x, *y}};
}

void GeographicLocation::save_to_drawing(EditContext& edit) const {
    // These four names must match those that `of_drawing` looks up.
    edit.set_setting(key, {{"latitude", json_number(latitude)},
                           {"longitude", json_number(longitude)},
                           {"x", json_number(place.x)},
                           {"y", json_number(place.y)}});
}

}  // namespace quv
