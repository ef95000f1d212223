#pragma once

#include <optional>
#include <vector>

#include "commands/command.h"

namespace quv::commands {

/// Objects of which the first takes the shape, and the others go.
struct JoinedObjects {
    std::vector<EntityIndex> sources;
    std::optional<Geom> shape;
};
/// Joins lines, arcs and open polylines whose ends touch, each chain into its
/// earliest object. The polyline stays one.
std::vector<JoinedObjects> plan_join(const Document& document, const Picks& objects,
                                     std::optional<EntityIndex> polyline = {});

struct Joined {
    std::size_t sources = 0, results = 0;
};
Joined join_objects(EditContext& edit, std::vector<JoinedObjects> plan);
/// The same for objects that may be constrained.
Joined join_objects(const Answer& a, std::vector<JoinedObjects> plan);
/// Onto a polyline, which comes first and stays a polyline.
Joined join_onto(const Answer& a, EntityIndex polyline, const Picks& objects);

}  // namespace quv::commands
