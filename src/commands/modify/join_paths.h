#pragma once

#include "commands/command.h"

namespace quv::commands {

struct Joined {
    std::size_t sources = 0, results = 0;
};
/// Joins lines, arcs and open polylines whose ends touch, each chain into its
/// earliest object.
Joined join_paths(EditContext& edit, const Picks& objects);
/// The same onto a polyline, which comes first and stays a polyline.
Joined join_onto(EditContext& edit, EntityIndex polyline, const Picks& objects);

}  // namespace quv::commands
