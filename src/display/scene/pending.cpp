#include <algorithm>
#include <cmath>

#include "base/tasks.h"
#include "display/scene/chunk.h"
#include "display/scene/state.h"

// Chunks follow the zoom.
namespace quv {
namespace {

/// Lines and triangles that a scene keeps for places where nobody looks any more.
constexpr std::size_t most_kept = 2 * display_budget;

/// How far the visible part of a chunk reaches from an origin, in either direction.
double reach(const BBox& seen, P origin) {
    return std::max({seen.max.x - origin.x, origin.x - seen.min.x, seen.max.y - origin.y,
                     origin.y - seen.min.y});
}

/// The next step of a view should find everything ready.
BBox with_margin(const BBox& seen) { return seen.grown(seen.width() / 4); }

/// What the views ask of one chunk.
class Wanted {
  public:
    Wanted(const SceneChunk& chunk, std::span<const Scene::Look> looks) : chunk_(chunk) {
        for (const Scene::Look& look : looks) {
            const BBox window = with_margin(look.seen);
            if (!chunk.bounds.meets(window)) continue;
            seen_.add(look.seen);
            window_.add(window);
            tolerance_ = std::min(tolerance_, look.tolerance);
        }
    }
    bool anything() const { return window_.valid(); }
    const BBox& window() const { return window_; }
    double tolerance() const { return tolerance_; }
    bool fits() const {
        if (!origin_serves()) return false;
        if (!chunk_.follows_zoom) return true;
        const double coarsest = (chunk_.merged ? 1.1 : 2) * tolerance_;
        return chunk_.tolerance <= coarsest && chunk_.tolerance >= tolerance_ / 4 && patterns_fit();
    }
    P origin() const { return origin_serves() ? chunk_.origin : nearest(); }

  private:
    P nearest() const {
        const P c = window_.center();
        return {std::clamp(c.x, chunk_.bounds.min.x, chunk_.bounds.max.x),
                std::clamp(c.y, chunk_.bounds.min.y, chunk_.bounds.max.y)};
    }
    /// Whether 32 bits are enough for positions that far from the origin.
    bool origin_serves() const {
        const BBox shown = chunk_.bounds.common(window_);
        const double now = reach(shown, chunk_.origin);
        return !(std::ldexp(now, -24) > tolerance_) || now < 2 * reach(shown, nearest());
    }
    bool patterns_fit() const {
        const PatternDetail& drawn = chunk_.patterns;
        const double pixel = tolerance_ / pixel_share;
        if (!(pixel > drawn.finest && pixel <= drawn.coarsest)) return false;
        const BBox shown = chunk_.bounds.common(seen_);
        return !drawn.cut || !shown.valid() || drawn.window->contains(shown);
    }

    const SceneChunk& chunk_;
    BBox seen_;
    BBox window_;  // likewise with a margin
    double tolerance_ = std::numeric_limits<double>::infinity();
};

}  // namespace

bool Scene::tessellate_pending(const Document& document, std::span<const Look> looks,
                               platform::Seconds time, DisplayToggles toggles) {
    struct Step {
        SceneChunk* chunk;
        double tolerance;
        P origin;
        std::optional<BBox> window;
    };
    State& s = *state_;
    if (looks.empty()) return false;
    s.tolerance = std::ranges::min(looks, {}, &Look::tolerance).tolerance;
    s.window = BBox{};
    for (const Look& look : looks) s.window->add(with_margin(look.seen));
    std::vector<Step> steps, unseen;
    std::size_t visible = 0, kept = 0;
    for (SceneChunk& chunk : s.chunks) {
        if (!chunk.bounds.valid()) continue;
        kept += chunk.primitives();
        const Wanted wanted(chunk, looks);
        if (wanted.anything()) {
            ++visible;
            if (wanted.fits()) continue;
            steps.push_back({&chunk, wanted.tolerance(), wanted.origin(), wanted.window()});
        } else if (chunk.follows_zoom && chunk.tolerance < s.overview / 2) {
            unseen.push_back({&chunk, s.overview, chunk.origin, {}});
        }
    }
    if (kept > most_kept) steps.insert(steps.end(), unseen.begin(), unseen.end());
    if (steps.empty()) return false;
    s.strokes = strokes_for_each(visible);

    ChunkPass pass{document, s.styles(document, toggles), s.bounds, s.room};
    const platform::Instant end =
        platform::now() + std::chrono::duration_cast<platform::Instant::duration>(time);
    std::atomic<bool> waiting = false;
    tasks::for_each_index(steps.size(), [&](std::size_t i) {
        if (i > 0 && platform::now() >= end) {
            waiting = true;
            return;
        }
        const Step& step = steps[i];
        step.chunk->patterns.window = step.window;
        step.chunk->strokes = s.strokes;
        tessellate_chunk(*step.chunk, pass, step.tolerance, step.origin);
    });
    if (pass.left_out) s.left_out = true;
    return waiting;
}

}  // namespace quv
