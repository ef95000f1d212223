#pragma once

#include <functional>
#include <unordered_map>

#include "commands/command.h"
#include "display/scene/block_contents.h"
#include "model/geometry/path.h"

namespace quv::commands {

/// The edges at which TRIM cuts objects, and to which EXTEND lengthens them. By default, all
/// visible objects are edges, except dimensions and leaders. The user can choose certain objects
/// instead, and then objects of any kind are allowed.
class Edges {
  public:
    /// Makes the chosen objects the only edges. If the list is empty, all objects are edges again.
    void choose(Picks edges);
    bool chosen() const { return !chosen_.empty(); }
    bool is_chosen(EntityIndex index) const;
    /// Whether an object is an edge. All objects are edges if the user has chosen none.
    bool is_edge(EntityIndex index) const { return !chosen() || is_chosen(index); }
    /// Makes `pieces` chosen edges if the object `edge` is a chosen edge. To be called when this
    /// object was cut into these pieces.
    void add_pieces(EntityIndex edge, const Picks& pieces);

    /// Returns the lines and arcs of all edges that the path `course` may meet. `own` is the object
    /// that TRIM or EXTEND changes, and doesn't count as an edge. For TRIM, `course` is the path of
    /// this object. For EXTEND, it is the path by which the object may become longer. The returned
    /// lines and arcs are in no order, and their ends don't connect.
    Path near(const StepContext& here, std::span<const PathSeg> course, EntityIndex own);

  private:
    Picks passed(const StepContext& here, std::span<const PathSeg> course, EntityIndex own);
    const std::vector<PathSeg>& shown_lines(const StepContext& here, EntityIndex index);

    Picks chosen_;  // indices of the chosen edges, in ascending order
    BlockContents blocks_;
    /// Splines, hatches and other objects that don't consist of lines and arcs can be edges, too.
    /// This map has the lines that the screen shows for them. They are calculated again when the
    /// scene or the zoom has changed.
    std::unordered_map<EntityIndex, std::vector<PathSeg>> shown_lines_;
    std::uint64_t scene_ = 0;
    double tolerance_ = 0;
};

/// Calls `visit` for each object whose bounding box is crossed by `segment`, and for every
/// construction line near the segment.
void visit_passed(const StepContext& here, const PathSeg& segment,
                  const std::function<void(EntityIndex)>& visit);

}  // namespace quv::commands
