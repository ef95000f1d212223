#pragma once

#include <optional>
#include <vector>

#include "commands/command.h"

namespace quv::commands {

/// Objects that are joined into one. The first object gets the new shape, and all others are
/// erased. If only one object is listed, it is an open polyline that will be closed.
struct JoinedObjects {
    std::vector<EntityIndex> sources;
    std::optional<Geom> shape;
};
/// Finds the objects that can be joined: lines, arcs and open polylines whose ends touch. Objects
/// that connect end to end become a single object: the one that comes first in `objects` gets the
/// new shape. An open polyline that touches no other object is closed if its last point lies on its
/// first point.
///
/// Objects with the same layer, colour and linetype are joined first. This matters in drawings for
/// cutting machines: the outline to cut must not be joined with fold lines and engraved lines that
/// end on it. It is not joined with slits either. A slit is a line that begins at the outline and
/// has a free end.
///
/// With `polyline`, the objects are joined onto the polyline with this index, which must come first
/// in `objects`. The result is a polyline even if a line or arc would be enough. In this case,
/// polylines that touch no other object are not closed.
std::vector<JoinedObjects> plan_join(const Document& document, const Picks& objects,
                                     std::optional<EntityIndex> polyline = {});

/// How many objects were joined, for a message to the user: `sources` objects have become `results`
/// objects.
struct Joined {
    std::size_t sources = 0, results = 0;
    std::size_t closed = 0;  // number of single polylines that were closed
};
Joined join_objects(EditContext& edit, std::vector<JoinedObjects> plan);
/// Joins objects. The joined objects keep the constraints of their parts.
Joined join_objects(const Answer& a, std::vector<JoinedObjects> plan);
/// Joins `objects` onto a polyline. The result is a polyline even if a line or arc would be enough.
Joined join_onto(const Answer& a, EntityIndex polyline, const Picks& objects);

}  // namespace quv::commands
