#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/icons/shapes.h"

// The icons of tools, each with a key such as "laylck". An icon is a list of shapes. It becomes an
// image only when it is shown, at the size that it has there.
namespace quv::icons {

/// Returns the shapes of an icon; null if no icon has this key.
const Shapes* find(std::string_view key);
/// Returns the keys of all icons, grouped by families of tools, such as the tools for layers.
std::vector<std::string_view> keys();

/// Returns an icon as SVG elements; nothing if no icon has this key.
std::optional<std::string> svg_for_key(std::string_view key);

/// The image of an icon. `colors` has the pixels row by row from the top, each in the byte order
/// red, green, blue, alpha.
struct Pixels {
    int side = 0;    // width and height of the image, with margins
    int margin = 0;  // width of the margin, for lines that reach beyond the icon's square
    std::vector<std::uint32_t> colors;
};
/// Paints an icon that is `side` pixels wide without its margins.
Pixels paint(const Shapes& shapes, int side);

}  // namespace quv::icons
