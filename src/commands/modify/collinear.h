#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "model/entity_store.h"
#include "model/geometry/path.h"

namespace quv::commands {

/// A path that JOIN builds from one or more objects.
struct JoinPiece {
    std::vector<PathSeg> segs;
    /// The objects from which the path is built. The first one gets the shape of the path, and all
    /// others are erased.
    std::vector<EntityIndex> sources;
    bool closed = false;
};

/// The conditions under which two lines on the same straight line are merged into one.
struct CollinearRule {
    /// Whether only overlapping lines are merged. Otherwise, lines are also merged if their ends
    /// touch or nearly touch.
    bool overlap_only = false;
    /// The largest distance at which two lines are still merged, in drawing units. If absent, this
    /// is about a millionth of the line's length.
    std::optional<double> tolerance;
    /// Whether two objects are similar enough to be merged. By default, any two objects are.
    std::function<bool(EntityIndex, EntityIndex)> alike = [](EntityIndex, EntityIndex) {
        return true;
    };
};

/// Merges lines that lie on the same straight line into the one that comes first in `pieces`. This
/// line keeps its direction and becomes as long as all of them together.
void merge_collinear_lines(std::vector<JoinPiece>& pieces, const CollinearRule& rule);

}  // namespace quv::commands
