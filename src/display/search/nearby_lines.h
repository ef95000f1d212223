#pragma once

#include <optional>
#include <span>
#include <vector>

#include "display/search/area_search.h"
#include "display/search/clusters.h"
#include "display/search/free_space.h"
#include "display/search/loop_edges.h"
#include "display/tess/curves.h"

namespace quv::hatch {

/// In pixels, how far apart lines may end.
inline constexpr double widest_gap = 0.75;
inline constexpr std::size_t most_segments = 200'000;
/// So many are followed sooner than anybody has found which of them matter.
inline constexpr std::size_t few_lines = 1000;
inline constexpr std::size_t per_task = 512;  // of lines or objects, for one core

/// The lines that may bound an area at a point.
class NearbyLines {
  public:
    NearbyLines(const Sight& sight, P point);

    /// Whether a larger window would show nothing that one could rely on: far away a line runs
    /// beside its way by more than the tolerance.
    bool end_at(const BBox& window, double tolerance) const;
    std::optional<EntityIndex> cover() const { return cover_; }

    /// What reaches into a window and may run around the point; nothing where a way leads from it
    /// out of the window. Absent when it is too much.
    std::optional<std::vector<Segment>> within(const BBox& window);
    /// What may bound the area in a loop, with chords of another fineness: where there
    /// is much, only what comes near the loop. Absent when that is too much.
    std::optional<std::vector<Segment>> around(const LoopEdges& loop, double near,
                                               double tolerance) const;

  private:
    /// Of the drawing or, where a reference shows it, of a block.
    struct Object {
        const Entity* entity = nullptr;
        Affine placement;
        BBox box;
        std::vector<Segment> lines;  // as the screen shows it, once somebody has asked
    };
    struct Look {
        BBox window;
        std::size_t first;   // of the objects that the outermost reference shows
        bool whole = false;  // also what is small
    };
    static constexpr std::size_t most_objects = most_segments, most_gathered = 2 * most_segments;

    /// So few cells large that its box says well enough what it hangs together with.
    bool is_small(const BBox& box) const { return std::max(box.width(), box.height()) < small_; }
    bool covered(EntityIndex index) const {
        return cover_ && is_hidden_by(sight_.document, *cover_, index);
    }
    void find_cover();

    /// Finds the objects in a window. Whether they aren't too many.
    bool look_at(const BBox& window);
    void find_new_objects(const BBox& window);
    /// A whole plan may be one reference, so each window asks anew what it shows there.
    bool add_reference(const Object& reference, const Look& look, int depth);
    /// `around` may stand in the list that grows meanwhile.
    bool look_into(const Entity& reference, Affine around, const Look& look, int depth = 0);

    /// Whether a way leads from the point to the edge of a window, past all objects and some more
    /// lines. What is small may count for more than it is.
    bool lies_open(const BBox& window, std::span<const Segment> more);
    /// What hangs together of the objects, whose numbers come first, and some more lines.
    Clusters clusters_in(const BBox& window, std::span<const Segment> more);
    /// The lines that count, with chords of another fineness; absent when there are more.
    template <class Counts>
    std::optional<std::vector<Segment>> finer(const Counts& counts, double tolerance,
                                              std::size_t most) const;
    const std::vector<Segment>& chords_of(Object& object) const;
    std::vector<Segment> lines_of(const Object& object, double tolerance,
                                  decltype(tess::bounding_outlines)& outlines_of) const;

    const Sight& sight_;
    const StyleContext& styles_;
    P point_;
    BBox everything_;
    bool is_outside_ = false;  // the point
    std::optional<EntityIndex> cover_;
    std::vector<bool> known_;  // objects that have been looked at, by slot
    std::vector<const Entity*> endless_;
    std::vector<Object> references_;
    /// First those of the drawing, which are looked at once; then what references show
    /// in the last window.
    std::vector<Object> objects_;
    std::size_t loose_ = 0;
    std::vector<EntityIndex> specks_;  // what else is there: each window asks anew for small ones
    double small_ = 0;                 // in the last window
    FreeSpace::Cells cells_;
};

}  // namespace quv::hatch
