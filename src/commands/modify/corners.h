#pragma once

#include <optional>

#include "base/result.h"
#include "model/entity.h"

// The geometry of FILLET and CHAMFER.
namespace quv::commands {

struct Chamfer {
    double a = 0, b = 0;  // cut off the first and the second line
};
struct Fillet {
    double radius = 0;
};
using CornerShape = std::variant<Fillet, Chamfer>;

struct PickedShape {
    Geom geom;
    P at;
};

/// What a corner makes of two objects.
struct Corner {
    std::optional<Geom> first, second;  // absent: nothing is left of it
    std::optional<Geom> between;        // the new arc or line
};
Result<Corner> corner_of_lines(const PickedShape& first, const PickedShape& second,
                               const CornerShape& shape);
/// Lines, arcs and circles; a circle always stays whole.
Result<Corner> corner_of_curves(const PickedShape& first, const PickedShape& second, double radius);

/// Around what a corner may take off two objects.
BBox place_of_corner(const Geom& first, const Geom& second, const CornerShape& shape);

struct PolylineCorners {
    Pline shape;
    std::size_t count = 0;
    std::size_t without_room = 0;
};
/// Every corner between straight segments that are long enough.
PolylineCorners corners_of_polyline(const Pline& pline, const CornerShape& shape);

// --- what both kinds of corner need ---

/// The part of a line, cut or lengthened, that stays on the picked side of a corner.
std::optional<Geom> line_at_pick(const Line& line, P corner, P pick);

}  // namespace quv::commands
