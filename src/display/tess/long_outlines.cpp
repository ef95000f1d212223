#include "display/tess/long_outlines.h"

#include <algorithm>
#include <numeric>

#include "base/tasks.h"
#include "display/tess/wide_polyline.h"
#include "model/geometry/path.h"
#include "model/geometry/spatial_order.h"

namespace quv {
namespace {

/// A long outline is divided into pieces, called runs, each with a box of its own. This is the size
/// of a run: a number of segments for a polyline, and a number of control points for a spline. A
/// spline always runs between its control points, so the box around them contains it.
constexpr std::size_t polyline_run = 16, spline_run = 8;
/// Polylines with more segments than this count as long.
constexpr std::size_t long_polyline = 64;

std::vector<BBox> runs_of(const Pline& pline, double reach_beside) {
    const std::size_t count = pline.segment_count();
    std::vector<BBox> runs((count + polyline_run - 1) / polyline_run);
    for (std::size_t i = 0; i < count; ++i) {
        BBox& run = runs[i / polyline_run];
        run.add(pline.pts[i]);
        run.add(pline.pts[i + 1 < pline.pts.size() ? i + 1 : 0]);
        if (pline.bulge(i) != 0) run.add(path::bounds(path::segment(pline, i)));
    }
    for (BBox& run : runs) run = run.valid() ? run.grown(reach_beside) : run;
    return runs;
}

std::uint64_t degree_of(const Spline& spline) { return std::max<std::uint64_t>(spline.degree, 1); }

std::vector<BBox> runs_of(const Spline& spline) {
    const std::size_t count = spline.pts.size(), degree = degree_of(spline);
    std::vector<BBox> runs;
    for (std::size_t first = 0; first + degree < count; first += spline_run) {
        BBox& run = runs.emplace_back();
        const std::size_t end = std::min(first + spline_run + degree, count);
        for (std::size_t i = first; i < end; ++i) run.add(spline.pts[i]);
    }
    return runs;
}

std::vector<BBox> runs_of(const Entity& entity) {
    if (const Spline* spline = entity.as<Spline>()) return runs_of(*spline);
    return runs_of(*entity.as<Pline>(), tess::reach_beside(entity.props));
}

}  // namespace

bool LongOutlines::is_long(const Entity& entity) {
    if (const Pline* pline = entity.as<Pline>()) return pline->segment_count() > long_polyline;
    const Spline* spline = entity.as<Spline>();
    return spline && degree_of(*spline) < spline->pts.size() &&
           spline->pts.size() > spline_run + degree_of(*spline);
}

void LongOutlines::load(std::span<const std::uint32_t> items, const Entities& entities) {
    std::vector<std::vector<BBox>> found(items.size());
    tasks::for_each_index(
        items.size(), [&](std::size_t i) { found[i] = runs_of(entities(items[i])); }, 16);
    std::vector<BBox> boxes;
    std::vector<std::uint32_t> owners;
    runs_.clear();
    for (std::size_t i = 0; i < items.size(); ++i) {
        boxes.insert(boxes.end(), found[i].begin(), found[i].end());
        owners.resize(boxes.size(), items[i]);
        runs_[items[i]] = std::move(found[i]);
    }
    std::vector<std::uint32_t> order(boxes.size());
    std::iota(order.begin(), order.end(), 0);
    order.resize(order_by_place(order, boxes));
    index_.load(boxes, order, owners);
}

void LongOutlines::put(std::uint32_t item, const Entity* entity) {
    if (const auto known = runs_.find(item); known != runs_.end()) {
        for (const BBox& run : known->second) index_.remove(run, item);
        runs_.erase(known);
    }
    if (!entity || !is_long(*entity)) return;
    const std::vector<BBox>& runs = runs_[item] = runs_of(*entity);
    for (const BBox& run : runs) {
        if (run.valid()) index_.insert(run, item);
    }
}

}  // namespace quv
