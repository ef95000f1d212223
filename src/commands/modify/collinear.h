#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "model/entity_store.h"
#include "model/geometry/path.h"

namespace quv::commands {

/// A path that is built from one or more objects while these are joined.
struct JoinPiece {
    std::vector<PathSeg> segs;
    std::vector<EntityIndex> sources;  // objects in this path; the earliest comes first
    bool closed = false;
};

/// Says which lines on one straight line are merged.
struct CollinearRule {
    /// Whether lines must overlap to be merged. If not, it is enough that their ends touch or
    /// nearly touch.
    bool overlap_only = false;
    /// How far apart merged lines may be, in drawing units. If absent, this is about a millionth of
    /// the line's length.
    std::optional<double> tolerance;
    /// Whether two objects may be merged. By default, all may.
    std::function<bool(EntityIndex, EntityIndex)> alike = [](EntityIndex, EntityIndex) {
        return true;
    };
};

/// Merges lines that lie on one straight line. The earliest of them becomes as long as all
/// together, and keeps its direction.
void merge_collinear_lines(std::vector<JoinPiece>& pieces, const CollinearRule& rule);

}  // namespace quv::commands
