#pragma once

#include <optional>

#include "base/result.h"
#include "model/entity.h"

// Calculates the fillets and chamfers that the commands FILLET and CHAMFER make.
namespace quv::commands {

struct Chamfer {
    double a = 0, b = 0;  // lengths cut off the first and the second line
};
struct Fillet {
    double radius = 0;
};
using CornerShape = std::variant<Fillet, Chamfer>;

struct PickedShape {
    Geom geom;
    P at;
};

/// The result of FILLET or CHAMFER for two objects.
struct Corner {
    std::optional<Geom> first, second;  // new shapes of both objects; absent if nothing is left
    std::optional<Geom> between;        // the new arc or line between both objects
};
Result<Corner> corner_of_lines(const PickedShape& first, const PickedShape& second,
                               const CornerShape& shape);
/// Returns the fillet between two lines, arcs or circles. Circles are never cut.
Result<Corner> corner_of_curves(const PickedShape& first, const PickedShape& second, double radius);

/// Returns a box that contains every part that a fillet or chamfer may cut off two objects.
BBox place_of_corner(const Geom& first, const Geom& second, const CornerShape& shape);

struct PolylineCorners {
    Pline shape;
    std::size_t count = 0;
    std::size_t without_room = 0;
};
/// Makes a fillet or chamfer at every corner between two straight segments. Leaves out corners
/// whose segments are too short.
PolylineCorners corners_of_polyline(const Pline& pline, const CornerShape& shape);

// --- used for corners of lines and for corners of curves ---

/// Returns a line cut or lengthened so that it ends at a corner. If the corner divides the line,
/// keeps the part on which the user has clicked, at `pick`. Returns nothing if the length would be
/// 0.
std::optional<Geom> line_at_pick(const Line& line, P corner, P pick);

}  // namespace quv::commands
