#include "display/search/boundary.h"

#include <algorithm>
#include <functional>

#include "base/tasks.h"
#include "display/hatch/loop_cutter.h"
#include "display/search/loop_edges.h"
#include "display/search/united.h"
#include "display/tess/block_table.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

namespace quv::hatch {
namespace {

std::vector<BBox> boxes_of(std::span<const Loop> loops) {
    std::vector<BBox> boxes;
    for (const Loop& loop : loops) boxes.push_back(box_of(loop));
    return boxes;
}

/// Closed objects inside an area that may be islands. An object that contains the picked point is
/// no island.
struct Candidates {
    std::vector<Loop> objects;
    // Outlines of texts and closed splines. A hatch leaves out everything inside them, so other
    // objects there are no islands of their own.
    std::vector<Loop> left_out;
};

/// Tells which loops lie inside the outline of a text or a closed spline. A hatch leaves out
/// everything inside these outlines.
class LeftOutAreas {
  public:
    explicit LeftOutAreas(std::vector<Loop> loops) : loops_(std::move(loops)) {
        const auto half_way_around = [](const Loop& loop) {
            const BBox box = box_of(loop);
            return box.width() + box.height();
        };
        std::ranges::sort(loops_, std::greater(), half_way_around);
        const std::vector<BBox> boxes = boxes_of(loops_);
        index_ = index_over(boxes);
        outermost_.resize(loops_.size());
        for (std::size_t i = 0; i < loops_.size(); ++i) {
            if (!contain(loops_[i])) outermost_[i].emplace(std::span(&loops_[i], 1), boxes[i]);
        }
    }

    bool contain(const Loop& loop) const {
        return !index_.query(box_of(loop), [&](std::uint32_t i) {
            const auto is_inside = [&](P p) { return outermost_[i]->is_inside(p); };
            return !outermost_[i] || !std::ranges::all_of(loop, is_inside);
        });
    }
    /// Returns the outlines that don't lie inside other ones.
    std::vector<Loop> outermost() && {
        std::vector<Loop> found;
        for (std::size_t i = 0; i < loops_.size(); ++i) {
            if (outermost_[i]) found.push_back(std::move(loops_[i]));
        }
        return found;
    }

  private:
    std::vector<Loop> loops_;  // sorted by size, the largest first
    BoxIndex index_;
    /// For each outline, a test for points inside it. Absent if the outline lies inside another
    /// one.
    std::vector<std::optional<LoopCutter>> outermost_;
};

/// Finds the islands of an area. They can be ordinary objects of the drawing, or objects of
/// attached drawings. Objects of other blocks can bound an area, but are never islands.
class CandidateSearch {
  public:
    CandidateSearch(const SearchContext& context, const FoundArea& area, P point, AreaUse use)
        : context_(context),
          styles_(context.scene.styles(context.document)),
          area_(area),
          course_(area.loop),
          inside_({&area.loop, 1}, course_.box()),
          point_(point),
          use_(use) {}

    /// Returns the objects that may be islands. Returns nothing if there are too many objects.
    std::optional<Candidates> run() && {
        const Document& document = context_.document;
        bool fits = true;
        const auto look_at = [&](EntityIndex index) {
            const Entity& entity = *document.entity(index);
            if (area_.wipeout && is_hidden_by(document, *area_.wipeout, index)) return true;
            if (is_attached_drawing(entity)) {
                first_ = {found_.objects.size(), found_.left_out.size()};
                fits = look_into(entity, {}, 0);
            } else {
                add(entity, {}, styles_);
            }
            return fits;
        };
        context_.scene.query_visible(document, {}, course_.box(), look_at, Sought::Outlines);
        if (!fits) return {};
        return std::move(found_);
    }

  private:
    bool is_attached_drawing(const Entity& entity) const {
        const Insert* insert = entity.as<Insert>();
        const Block* block = insert ? context_.document.blocks.find(insert->name.view()) : nullptr;
        return block && blocks::is_attached_drawing(*block);
    }
    /// Looks for islands in an attached drawing. If this drawing is attached inside another one,
    /// `around` is the placement of the outer one. Returns false if there are too many objects.
    bool look_into(const Entity& reference, Affine around, int depth) {
        if (!tess::shows_anything(*reference.as<Insert>(), styles_, depth)) return true;
        const auto look_at = [&](const Entity& entity, const Affine& placement,
                                 const StyleContext& inside) {
            if (looked_at_++ == display_budget) return false;
            if (is_attached_drawing(entity)) return look_into(entity, placement, depth + 1);
            if (is_wipeout_over(entity, placement, point_)) {
                found_.objects.resize(first_.objects);
                found_.left_out.resize(first_.left_out);
            }
            add(entity, placement, inside);
            return true;
        };
        return context_.blocks.visit_in_rect(styles_, reference, course_.box(), Sought::Boxes,
                                             look_at, 1, around);
    }

    /// Returns the outline of an object; nothing if the object isn't closed. The chords of curves
    /// are only as fine as the area needs, since a hatch can have thousands of islands.
    std::optional<Loop> outline_of(const Entity& entity, const Affine& placement,
                                   const StyleContext& styles) const {
        if (entity.as<Text>()) return tess::closed_outline(entity, styles);
        if (!tess::may_enclose(entity)) return {};
        const double chord_error =
            std::min(area_.tolerance, loop_error_in(course_.box(), use_)) / 2;
        const double growth = std::max(geom::length_factor(placement), 1e-12);
        std::vector<tess::Chords> found = tess::outlines(entity, styles, chord_error / growth);
        if (found.empty() || !found.front().closed || found.front().points.size() < 3) return {};
        return std::move(found.front().points);
    }

    void add(const Entity& entity, const Affine& placement, const StyleContext& styles) {
        const bool is_text = entity.as<Text>();
        if (is_text && use_ == AreaUse::Outline) return;
        auto outline = outline_of(entity, placement, styles);
        if (!outline) return;
        for (P& p : *outline) p = placement(p);
        if (!std::ranges::all_of(*outline, finite)) return;
        if (!course_.box().contains(box_of(*outline)) || geom::point_in_polygon(*outline, point_))
            return;
        const auto is_inside = [&](P p) { return inside_.is_inside(p); };
        if (is_text) {
            if (std::ranges::all_of(*outline, is_inside))
                found_.left_out.push_back(std::move(*outline));
        } else if (is_inside(outline->front()) && !touches(*outline)) {
            const bool is_left_out = use_ == AreaUse::Hatch && entity.as<Spline>();
            (is_left_out ? found_.left_out : found_.objects).push_back(std::move(*outline));
        }
    }
    /// Whether an outline touches the boundary of the area. Then the object belongs to this
    /// boundary, and is no island.
    bool touches(const Loop& outline) const {
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const Segment edge{outline[i], outline[(i + 1) % outline.size()]};
            if (course_.near(edge, area_.tolerance)) return true;
        }
        return false;
    }

    const SearchContext& context_;
    const StyleContext& styles_;
    const FoundArea& area_;
    const LoopEdges course_;
    const LoopCutter inside_;
    const P point_;
    const AreaUse use_;
    Candidates found_;
    struct {
        std::size_t objects = 0, left_out = 0;
    } first_;                    // how many islands were found before the current attached drawing
    std::size_t looked_at_ = 0;  // number of objects visited in attached drawings
};

/// Removes the outlines of texts and closed splines that lie on an island, because a hatch leaves
/// out the whole island anyway. Also removes an outline that reaches from the island into an inner
/// area that is hatched again.
void remove_those_on_islands(std::vector<Loop>& left_out, const std::vector<Loop>& islands) {
    const BoxIndex index = index_over(boxes_of(islands));
    const auto is_on_island = [&](P p) {
        bool inside = false;
        index.query({p, p}, [&](std::uint32_t i) {
            inside ^= geom::point_in_polygon(islands[i], p);
            return true;
        });
        return inside;
    };
    const auto lies_within_one = [&](const Loop& outline) {
        return !index.query(box_of(outline), [&](std::uint32_t i) {
            const auto is_inside = [&](P p) { return geom::point_in_polygon(islands[i], p); };
            return !std::ranges::all_of(outline, is_inside);
        });
    };
    const auto clear_if_on_island = [&](std::size_t i) {
        Loop& outline = left_out[i];
        if (lies_within_one(outline) && std::ranges::any_of(outline, is_on_island)) outline.clear();
    };
    tasks::for_each_index(left_out.size(), clear_if_on_island, 64);
    std::erase_if(left_out, [](const Loop& outline) { return outline.empty(); });
}

/// Returns the islands of an area. Objects that touch each other become one island. Returns nothing
/// if this takes too long.
std::optional<std::vector<Loop>> islands_of(Candidates candidates, double tolerance) {
    LeftOutAreas areas(std::move(candidates.left_out));
    std::erase_if(candidates.objects, [&](const Loop& object) { return areas.contain(object); });
    auto islands = united(std::move(candidates.objects), tolerance);
    if (!islands) return {};
    std::vector<Loop> left_out = std::move(areas).outermost();
    remove_those_on_islands(left_out, *islands);
    if (left_out.empty()) return islands;
    std::ranges::move(left_out, std::back_inserter(*islands));
    return united(std::move(*islands), tolerance);
}

}  // namespace

Result<Boundary> boundary_at_point(const SearchContext& context, P point, AreaUse use) {
    auto area = find_area(context, point, use);
    if (!area) return Failure{area.reason()};
    auto candidates = CandidateSearch(context, *area, point, use).run();
    if (!candidates) return Failure{too_many};
    auto loops = islands_of(std::move(*candidates), area->tolerance);
    if (!loops) return Failure{too_many};
    loops->insert(loops->begin(), std::move(area->loop));
    return Boundary{std::move(*loops), point, area->tolerance};
}

}  // namespace quv::hatch
