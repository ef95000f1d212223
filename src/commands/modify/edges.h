#pragma once

#include <functional>
#include <unordered_map>

#include "commands/command.h"
#include "display/scene/block_contents.h"
#include "model/geometry/path.h"

namespace quv::commands {

/// The edges at which TRIM cuts objects, and up to which EXTEND lengthens them. By default, these
/// are all visible objects except dimensions and leaders. The user can choose certain objects of
/// any kind instead.
class Edges {
  public:
    /// Sets the chosen edges. If the list is empty, all objects are edges again.
    void choose(Picks edges);
    bool chosen() const { return !chosen_.empty(); }
    bool is_chosen(EntityIndex index) const;
    /// Whether an object may cut others: because it was chosen, or because no objects were.
    bool is_edge(EntityIndex index) const { return !chosen() || is_chosen(index); }
    /// Adds the pieces of an edge that was cut to the chosen edges, if the edge itself was chosen.
    void add_pieces(EntityIndex edge, const Picks& pieces);

    /// Returns the segments of all edges that a path may meet. `course` is the path of the object
    /// `own`, or the way by which this would be lengthened; `own` itself is no edge. The returned
    /// segments are in no order, and their ends don't connect.
    Path near(const StepContext& here, std::span<const PathSeg> course, EntityIndex own);

  private:
    Picks passed(const StepContext& here, std::span<const PathSeg> course, EntityIndex own);
    const std::vector<PathSeg>& shown_lines(const StepContext& here, EntityIndex index);

    Picks chosen_;  // ascending
    BlockContents blocks_;
    /// Lines that the screen shows for edges such as hatches and splines. They are calculated again
    /// when the scene or the zoom has changed.
    std::unordered_map<EntityIndex, std::vector<PathSeg>> shown_lines_;
    std::uint64_t scene_ = 0;
    double tolerance_ = 0;
};

/// Calls `visit` for each object whose bounding box a segment passes through, and for every
/// construction line.
void visit_passed(const StepContext& here, const PathSeg& segment,
                  const std::function<void(EntityIndex)>& visit);

}  // namespace quv::commands
