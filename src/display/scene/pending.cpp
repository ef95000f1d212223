#include <algorithm>
#include <cmath>
#include <deque>
#include <new>

#include "base/tasks.h"
#include "display/scene/chunk.h"
#include "display/scene/state.h"
#include "platform/memory.h"

// Tessellates chunks again after a view has zoomed or moved.
//
// A tessellation is made for a certain zoom. If the view zooms in further, the chords of its curves
// become visible. Its hatch patterns may also be missing outside of the area that was in view. So
// in each frame, `Wanted` collects what all views need of a chunk, and `Wanted::fits` says whether
// the present tessellation is good enough. For example, if the views need a tolerance of 1, any
// tolerance from 0.25 to 2 is good enough. All other chunks are tessellated again, as soon as a
// frame has time for it.
namespace quv {
namespace {

/// If the chunks of a scene have more lines and triangles than this, the chunks out of view are
/// tessellated coarsely, to free memory.
constexpr std::size_t most_kept = 2 * display_budget;

/// Returns how far the visible part `seen` of a chunk extends from `origin`, the point to which the
/// positions in the chunk are relative. This is the distance from `origin` to the farthest edge of
/// the visible part, measured horizontally or vertically.
double reach(const BBox& seen, P origin) {
    return std::max({seen.max.x - origin.x, origin.x - seen.min.x, seen.max.y - origin.y,
                     origin.y - seen.min.y});
}

/// Returns the visible area with a margin. So everything is ready when the view moves a little.
BBox with_margin(const BBox& seen) { return seen.grown(seen.width() / 4); }

/// The area in which the views show a chunk, and the finest tolerance for curves that any of these
/// views needs. A chunk is a group of entities that are drawn together.
class Wanted {
  public:
    Wanted(SceneChunk& chunk, std::size_t scene, std::span<const Scene::SeenArea> areas)
        : chunk_(&chunk), scene_(scene) {
        for (const Scene::SeenArea& area : areas) {
            const BBox window = with_margin(area.box);
            if (!chunk.bounds.meets(window)) continue;
            seen_.add(area.box);
            window_.add(window);
            tolerance_ = std::min(tolerance_, area.tolerance);
        }
    }
    /// Several scenes can share a chunk. Adds what the views of another scene need of this chunk:
    /// the part of it that they show, and their tolerance for curves.
    void add(const Wanted& more) {
        seen_.add(more.seen_);
        window_.add(more.window_);
        tolerance_ = std::min(tolerance_, more.tolerance_);
    }
    SceneChunk& chunk() const { return *chunk_; }
    std::size_t scene() const { return scene_; }
    bool anything() const { return window_.valid(); }
    const BBox& window() const { return window_; }
    double tolerance() const { return tolerance_; }
    bool fits() const {
        if (tolerance_ <= chunk_->too_fine) return true;
        if (chunk_->blank || !origin_serves()) return false;
        if (!chunk_->depends_on_zoom) return true;
        const double coarsest = (chunk_->merged ? 1.1 : 2) * tolerance_;
        return chunk_->tolerance <= coarsest && chunk_->tolerance >= tolerance_ / 4 &&
               patterns_fit();
    }
    P origin() const { return origin_serves() ? chunk_->origin : nearest(); }

  private:
    P nearest() const {
        const P c = window_.center();
        return {std::clamp(c.x, chunk_->bounds.min.x, chunk_->bounds.max.x),
                std::clamp(c.y, chunk_->bounds.min.y, chunk_->bounds.max.y)};
    }
    /// Whether the chunk can keep its origin. It needs a new one if the visible part lies so far
    /// from the origin that 32 bits are too imprecise for its positions, and if a new origin would
    /// be much nearer.
    bool origin_serves() const {
        const BBox shown = chunk_->bounds.common(window_);
        const double now = reach(shown, chunk_->origin);
        return !(std::ldexp(now, -24) > tolerance_) || now < 2 * reach(shown, nearest());
    }
    bool patterns_fit() const {
        const PatternDetail& drawn = chunk_->patterns;
        const double pixel = tolerance_ / pixel_share;
        if (!drawn.suit(pixel)) return false;
        const BBox shown = chunk_->bounds.common(seen_);
        return !drawn.cut || !shown.valid() || drawn.window->contains(shown);
    }

    SceneChunk* chunk_;
    std::size_t scene_;
    BBox seen_;
    BBox window_;  // the area that the views show, with a margin
    double tolerance_ = std::numeric_limits<double>::infinity();
};

/// Joins all entries for one chunk into a single entry. A chunk has several entries if several
/// scenes share it.
void join_shared(std::vector<Wanted>& all) {
    std::ranges::stable_sort(all, {}, [](const Wanted& wanted) { return wanted.chunk().id; });
    std::size_t count = 0;
    for (const Wanted& wanted : all) {
        if (count > 0 && &all[count - 1].chunk() == &wanted.chunk()) {
            all[count - 1].add(wanted);
        } else {
            all[count++] = wanted;
        }
    }
    all.erase(all.begin() + static_cast<std::ptrdiff_t>(count), all.end());
}

}  // namespace

bool Scene::tessellate_pending(const Document& document, std::span<const SeenArea> areas,
                               platform::Seconds time, DisplayToggles toggles) {
    const Seen seen{this, {areas.begin(), areas.end()}};
    return tessellate_pending(document, {&seen, 1}, time, toggles);
}

bool Scene::tessellate_pending(const Document& document, std::span<const Seen> scenes,
                               platform::Seconds time, DisplayToggles toggles) {
    struct Step {
        const Wanted* wanted;
        double tolerance;
        P origin;
        std::optional<BBox> window;
    };
    std::vector<Wanted> all;
    for (std::size_t i = 0; i < scenes.size(); ++i) {
        const std::vector<SeenArea>& areas = scenes[i].areas;
        if (areas.empty()) continue;
        State& s = *scenes[i].scene->state_;
        s.tolerance = std::ranges::min(areas, {}, &SeenArea::tolerance).tolerance;
        s.window = BBox{};
        for (const SeenArea& area : areas) s.window->add(with_margin(area.box));
        for (const SharedChunk& chunk : s.chunks) {
            if (chunk->bounds.valid()) all.emplace_back(*chunk, i, areas);
        }
    }
    if (scenes.size() > 1) join_shared(all);

    std::vector<Step> steps, unseen;
    std::size_t visible = 0, kept = 0;
    for (const Wanted& wanted : all) {
        const SceneChunk& chunk = wanted.chunk();
        const double overview = scenes[wanted.scene()].scene->state_->overview;
        kept += chunk.primitives();
        if (wanted.anything()) {
            ++visible;
            if (wanted.fits()) continue;
            steps.push_back({&wanted, wanted.tolerance(), wanted.origin(), wanted.window()});
        } else if (chunk.depends_on_zoom && !chunk.blank && chunk.tolerance < overview / 2) {
            unseen.push_back({&wanted, overview, chunk.origin, {}});
        }
    }
    if (kept > most_kept) steps.insert(steps.end(), unseen.begin(), unseen.end());
    if (steps.empty()) {
        for (const Seen& seen : scenes) seen.scene->state_->scratch.let_go();
        return false;
    }

    std::deque<ChunkPass> passes;
    for (const Seen& seen : scenes) {
        State& s = *seen.scene->state_;
        s.pattern_budget = pattern_budget_for(visible);
        passes.emplace_back(document, s.look_at(document), s.styles(document, toggles), s.bounds,
                            s.reference_budget, s.parts, s.scratch);
    }
    // Work that takes much memory must leave some to other programs (`MemoryLimit`). Zooming in
    // replaces one chunk after another by a finer one, over many frames. All frames together may
    // take very much memory, but a single frame takes too little to reach the limit. So the memory
    // of all chunks that exist already counts as if this frame had taken it.
    const platform::MemoryLimit limit(platform::MemoryLimit::For::Work,
                                      kept * 2 * sizeof(PlainVertex));
    const platform::Instant end =
        platform::now() + std::chrono::duration_cast<platform::Instant::duration>(time);
    std::atomic<bool> waiting = false;
    tasks::for_each_index(steps.size(), [&](std::size_t i) {
        if (i > 0 && platform::now() >= end) {
            waiting = true;
            return;
        }
        const Step& step = steps[i];
        SceneChunk& chunk = step.wanted->chunk();
        chunk.patterns.window = step.window;
        chunk.pattern_budget = pattern_budget_for(visible);
        try {
            tessellate_chunk(chunk, passes[step.wanted->scene()], step.tolerance, step.origin);
        } catch (const std::bad_alloc&) {
            chunk.too_fine = step.tolerance;
            scenes[step.wanted->scene()].scene->state_->short_of_memory = true;
        }
    });
    for (std::size_t i = 0; i < scenes.size(); ++i) {
        if (passes[i].left_out) scenes[i].scene->state_->left_out = true;
    }
    return waiting;
}

}  // namespace quv
