#include <algorithm>
#include <cmath>

#include "base/tasks.h"
#include "display/scene/chunk.h"
#include "display/scene/state.h"

// Chunks follow the zoom.
namespace quv {
namespace {

/// How far the visible part of a chunk reaches from an origin, in either direction.
double reach(const BBox& seen, P origin) {
    return std::max({seen.max.x - origin.x, origin.x - seen.min.x, seen.max.y - origin.y,
                     origin.y - seen.min.y});
}

enum class Fit { Good, TooFine, Bad };

struct View {
    const BBox& rectangle;
    double tolerance;

    P nearest(const SceneChunk& chunk) const {
        const P c = rectangle.center();
        return {std::clamp(c.x, chunk.bounds.min.x, chunk.bounds.max.x),
                std::clamp(c.y, chunk.bounds.min.y, chunk.bounds.max.y)};
    }
    /// Whether 32 bits are enough for positions that far from the origin.
    bool origin_serves(const SceneChunk& chunk) const {
        const BBox& b = chunk.bounds;
        const BBox seen{{std::max(b.min.x, rectangle.min.x), std::max(b.min.y, rectangle.min.y)},
                        {std::min(b.max.x, rectangle.max.x), std::min(b.max.y, rectangle.max.y)}};
        const double now = reach(seen, chunk.origin);
        return !(std::ldexp(now, -24) > tolerance) || now < 2 * reach(seen, nearest(chunk));
    }
    Fit fit(const SceneChunk& chunk) const {
        const double coarsest = (chunk.merged ? 1.1 : 2) * tolerance;
        if (chunk.tolerance > coarsest || !origin_serves(chunk)) return Fit::Bad;
        return chunk.tolerance < tolerance / 4 ? Fit::TooFine : Fit::Good;
    }
};

}  // namespace

bool Scene::tessellate_pending(const Document& document, const BBox& rectangle, double tolerance,
                               std::size_t limit, DisplayToggles toggles) {
    // Several views may show one scene. A chunk that is fine enough for one of
    // them does not become coarser for another.
    constexpr std::uint64_t other_views = 16;
    State& s = *state_;
    ++s.pending_calls;
    s.tolerance = tolerance;
    const View view{rectangle, tolerance};
    std::vector<SceneChunk*> stale;
    for (SceneChunk& chunk : s.chunks) {
        if (!chunk.bounds.valid() || !chunk.bounds.meets(rectangle)) continue;
        const Fit fit = view.fit(chunk);
        if (fit == Fit::Good) chunk.last_fit = s.pending_calls;
        if (fit == Fit::Bad ||
            (fit == Fit::TooFine && chunk.last_fit + other_views < s.pending_calls)) {
            stale.push_back(&chunk);
        }
    }
    if (stale.empty()) return false;
    const std::size_t count = std::min(stale.size(), limit);
    ChunkPass pass{document, s.styles(document, toggles), s.bounds, s.room};
    tasks::for_each_index(count, [&](std::size_t i) {
        SceneChunk& chunk = *stale[i];
        const P origin = view.origin_serves(chunk) ? chunk.origin : view.nearest(chunk);
        tessellate_chunk(chunk, pass, tolerance, origin);
        chunk.last_fit = s.pending_calls;
    });
    if (pass.left_out) s.left_out = true;
    return stale.size() > limit;
}

}  // namespace quv
