#pragma once

#include <functional>
#include <unordered_map>

#include "commands/command.h"
#include "display/scene/block_contents.h"
#include "model/geometry/path.h"

namespace quv::commands {

/// What TRIM cuts at and EXTEND reaches for: every visible object but dimensions and
/// leaders, or chosen ones of any kind.
class Edges {
  public:
    /// An empty list means every object.
    void choose(Picks edges);
    bool chosen() const { return !chosen_.empty(); }
    bool is_chosen(EntityIndex index) const;
    /// Whether an object would cut others.
    bool is_edge(EntityIndex index) const { return !chosen() || is_chosen(index); }
    /// What was made of a chosen edge belongs to the choice.
    void add_pieces(EntityIndex edge, const Picks& pieces);

    /// The pieces of all edges that may meet a course, without those of the object
    /// `own`. A bag of segments, not a path from end to end.
    Path near(const StepContext& here, std::span<const PathSeg> course, EntityIndex own);

  private:
    Picks passed(const StepContext& here, std::span<const PathSeg> course, EntityIndex own);
    const std::vector<PathSeg>& shown_lines(const StepContext& here, EntityIndex index);

    Picks chosen_;  // ascending
    BlockContents blocks_;
    /// What dimensions, hatches and curves show, as long as neither scene nor zoom change.
    std::unordered_map<EntityIndex, std::vector<PathSeg>> shown_lines_;
    std::uint64_t scene_ = 0;
    double tolerance_ = 0;
};

/// Calls `visit` with each object whose box a segment passes through, and with
/// every construction line.
void visit_passed(const StepContext& here, const PathSeg& segment,
                  const std::function<void(EntityIndex)>& visit);

}  // namespace quv::commands
