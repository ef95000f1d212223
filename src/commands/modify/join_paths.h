#pragma once

#include <optional>
#include <vector>

#include "commands/command.h"

namespace quv::commands {

/// Objects that are joined. The first gets the new shape, and all others are erased. If there is
/// only one, it is an open polyline that will be closed.
struct JoinedObjects {
    std::vector<EntityIndex> sources;
    std::optional<Geom> shape;
};
/// Returns which objects can be joined: lines, arcs and open polylines whose ends touch. The
/// earliest object of each chain gets the new shape. A single polyline is closed if it ends where
/// it begins.
///
/// Objects with the same layer, colour and linetype are joined first. In a drawing for a cutting
/// machine, the outline to cut must not be joined with the creases and engraved lines that end on
/// it. Slits that end at the outline stay apart from it, too.
///
/// If objects are joined onto a polyline, `polyline` is its index, and it comes first in `objects`.
/// It stays a polyline even if a line or arc could replace it. Single polylines are not closed
/// then.
std::vector<JoinedObjects> plan_join(const Document& document, const Picks& objects,
                                     std::optional<EntityIndex> polyline = {});

/// What was done, for a message to the user.
struct Joined {
    std::size_t sources = 0, results = 0;
    std::size_t closed = 0;  // closed polylines
};
Joined join_objects(EditContext& edit, std::vector<JoinedObjects> plan);
/// Joins objects and hands their constraints over to the joined ones.
Joined join_objects(const Answer& a, std::vector<JoinedObjects> plan);
/// Joins objects onto a polyline, which stays a polyline.
Joined join_onto(const Answer& a, EntityIndex polyline, const Picks& objects);

}  // namespace quv::commands
