#pragma once

#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "display/search/area_search.h"
#include "display/search/lines.h"
#include "model/geometry/box_index.h"

namespace quv::hatch {

/// The lines of a drawing that may bound an area around a point. Coordinates are relative to this
/// point. So they are precise even if the point lies far from the origin of the drawing.
class NearbyLines : public Lines {
  public:
    NearbyLines(const SearchContext& context, P point);
    std::optional<EntityIndex> wipeout() const { return wipeout_; }
    /// Returns a box around all lines that may bound an area.
    const BBox& extents() const { return extents_; }

    /// Sets how far the chords of curves may be from the curves: at most `tolerance` within
    /// `region`. Elsewhere, they may be somewhat coarser.
    void follow_curves_within(double tolerance, const BBox& region);
    double tolerance() const { return tolerance_; }

  private:
    struct Shown {
        const Entity* entity;
        Affine placement;  // transform by the reference that shows the entity, if any
        friend bool operator==(const Shown&, const Shown&) = default;
    };
    struct Hash {
        std::size_t operator()(const Shown& shown) const;
    };
    struct Outline {
        std::vector<Segment> lines;
        BoxIndex runs;  // boxes around `run` successive lines each; empty for few lines
    };
    static constexpr std::size_t run = 32;

    bool is_hidden(EntityIndex index) const {
        return wipeout_ && is_hidden_by(context_.document, *wipeout_, index);
    }
    void find_wipeouts();
    bool fill(Patch& patch, std::size_t most) override;
    bool add(const Entity& entity, const Affine& placement, Patch& patch, std::size_t most);
    bool add_shown_by(const Entity& reference, bool has_wipeout, Patch& patch, std::size_t most);
    Outline outline_of(const Shown& shown) const;

    const SearchContext& context_;
    const StyleContext& styles_;
    const P point_;
    BBox extents_, region_;
    double tolerance_ = 0;
    /// Wipeouts that cover the point whose area is searched, and references whose blocks contain
    /// such wipeouts.
    std::unordered_set<EntityIndex> wipeouts_;
    std::optional<EntityIndex> wipeout_;  // the uppermost entity of `wipeouts_`
    std::unordered_map<Shown, Outline, Hash> outlines_;
};

}  // namespace quv::hatch
