#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "model/entity_store.h"
#include "model/geometry/path.h"

namespace quv::commands {

/// A path on its way into a larger one.
struct JoinPiece {
    std::vector<PathSeg> segs;
    std::vector<EntityIndex> sources;  // the earliest first
    bool closed = false;
};

struct CollinearRule {
    /// Else lines that touch or nearly touch end to end are merged too.
    bool overlap_only = false;
    /// By how much they may be apart; otherwise a millionth of their length.
    std::optional<double> tolerance;
    std::function<bool(EntityIndex, EntityIndex)> alike = [](EntityIndex, EntityIndex) {
        return true;
    };
};

/// Merges the lines that lie on one straight line into the earliest of them,
/// which keeps its direction.
void merge_collinear_lines(std::vector<JoinPiece>& pieces, const CollinearRule& rule);

}  // namespace quv::commands
