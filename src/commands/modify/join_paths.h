#pragma once

#include <optional>
#include <vector>

#include "commands/command.h"

namespace quv::commands {

/// Objects of which the first takes the shape, and the others go. One alone is closed.
struct JoinedObjects {
    std::vector<EntityIndex> sources;
    std::optional<Geom> shape;
};
/// Joins lines, arcs and open polylines whose ends touch, each chain into its
/// earliest object, and closes polylines that end where they began. Onto a polyline, which
/// stays one, it only joins. Objects of one layer, colour and linetype are joined first: what is
/// cut along an outline must not take in what is creased or engraved.
std::vector<JoinedObjects> plan_join(const Document& document, const Picks& objects,
                                     std::optional<EntityIndex> polyline = {});

struct Joined {
    std::size_t sources = 0, results = 0;
    std::size_t closed = 0;  // polylines
};
Joined join_objects(EditContext& edit, std::vector<JoinedObjects> plan);
/// The same for objects that may be constrained.
Joined join_objects(const Answer& a, std::vector<JoinedObjects> plan);
/// Onto a polyline, which comes first and stays a polyline.
Joined join_onto(const Answer& a, EntityIndex polyline, const Picks& objects);

}  // namespace quv::commands
