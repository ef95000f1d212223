#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "ui/icons/shapes.h"

// Every tool has a picture, which is found by its key: "laylck", "dimcontinue".
// Nobody has made an image of it: it is drawn where it is shown, at the size that it
// has there.
namespace quv::icons {

/// Null for a key without a drawing.
const Shapes* find(std::string_view key);
/// In the order of the tables.
std::vector<std::string_view> keys();

/// The drawing as SVG elements.
std::optional<std::string> svg_for_key(std::string_view key);

/// Pixels, row by row from the top, in the order red, green, blue, alpha.
struct Pixels {
    int side = 0;    // of the whole picture
    int margin = 0;  // around the icon's square, for what rises above its edge
    std::vector<std::uint32_t> colors;
};
/// The picture of an icon that is so many pixels wide.
Pixels paint(const Shapes& shapes, int side);

}  // namespace quv::icons
