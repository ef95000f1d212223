#include "display/search/boundary.h"

#include <algorithm>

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

/// Closed objects inside an area that don't hold the point.
struct Candidates {
    std::vector<Loop> objects, texts;
};

/// Finds them among loose objects and those of attached drawings. What other blocks show is no
/// island, though its lines bound areas.
class CandidateSearch {
  public:
    CandidateSearch(const Sight& sight, const FoundArea& area, P point, For use)
        : sight_(sight),
          styles_(sight.scene.styles(sight.document)),
          area_(area),
          course_(area.loop),
          inside_({&area.loop, 1}, course_.box()),
          point_(point),
          use_(use) {}

    /// Absent when there are too many objects.
    std::optional<Candidates> run() && {
        const Document& document = sight_.document;
        bool fits = true;
        const auto look_at = [&](EntityIndex index) {
            const Entity& entity = *document.entity(index);
            if (area_.cover && is_hidden_by(document, *area_.cover, index)) return true;
            if (is_attached_drawing(entity)) {
                first_ = {found_.objects.size(), found_.texts.size()};
                fits = look_into(entity, {}, 0);
            } else {
                add(entity, {}, styles_);
            }
            return fits;
        };
        sight_.scene.query_visible(document, {}, course_.box(), look_at, Sought::Outlines);
        if (!fits) return {};
        return std::move(found_);
    }

  private:
    bool is_attached_drawing(const Entity& entity) const {
        const Insert* insert = entity.as<Insert>();
        const Block* block = insert ? sight_.document.blocks.find(insert->name.view()) : nullptr;
        return block && blocks::is_attached_drawing(*block);
    }
    /// `around` may be the place of an object that is visited meanwhile.
    bool look_into(const Entity& reference, Affine around, int depth) {
        if (!tess::shows_anything(*reference.as<Insert>(), styles_, depth)) return true;
        const auto look_at = [&](const Entity& entity, const Affine& placement,
                                 const StyleContext& inside) {
            if (looked_at_++ == display_budget) return false;
            if (is_attached_drawing(entity)) return look_into(entity, placement, depth + 1);
            if (covers(entity, placement, point_)) {
                found_.objects.resize(first_.objects);
                found_.texts.resize(first_.texts);
            }
            add(entity, placement, inside);
            return true;
        };
        return sight_.blocks.visit_in_rect(styles_, reference, course_.box(), Sought::Boxes,
                                           look_at, 1, around);
    }

    /// As fine as the area, whose hatch may have thousands.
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
        if (is_text && use_ == For::Outline) return;
        auto outline = outline_of(entity, placement, styles);
        if (!outline) return;
        for (P& p : *outline) p = placement(p);
        if (!std::ranges::all_of(*outline, finite)) return;
        if (!course_.box().contains(box_of(*outline)) || geom::point_in_polygon(*outline, point_))
            return;
        const auto is_inside = [&](P p) { return inside_.is_inside(p); };
        if (is_text) {
            if (std::ranges::all_of(*outline, is_inside))
                found_.texts.push_back(std::move(*outline));
        } else if (is_inside(outline->front()) && !touches(*outline)) {
            found_.objects.push_back(std::move(*outline));
        }
    }
    /// Then it is a part of the boundary.
    bool touches(const Loop& outline) const {
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const Segment edge{outline[i], outline[(i + 1) % outline.size()]};
            if (course_.near(edge, area_.tolerance)) return true;
        }
        return false;
    }

    const Sight& sight_;
    const StyleContext& styles_;
    const FoundArea& area_;
    const LoopEdges course_;
    const LoopCutter inside_;
    const P point_;
    const For use_;
    Candidates found_;
    struct {
        std::size_t objects = 0, texts = 0;
    } first_;                    // of those that the outermost reference shows
    std::size_t looked_at_ = 0;  // in attached drawings
};

/// Absent when they hang together in too many places.
std::optional<std::vector<Loop>> islands_of(Candidates candidates, P point, double tolerance) {
    auto objects = united(std::move(candidates.objects), tolerance);
    if (!objects) return {};
    std::vector<Loop>& islands = *objects;
    // A text keeps its place free, but only where it would be hatched.
    std::vector<Loop>& texts = candidates.texts;
    const BoxIndex island_places = index_over(boxes_of(islands));
    const auto is_on_island = [&](P p) {
        bool inside = false;
        island_places.query({p, p}, [&](std::uint32_t i) {
            inside ^= geom::point_in_polygon(islands[i], p);
            return true;
        });
        return inside;
    };
    const auto drop_from_islands = [&](std::size_t i) {
        if (std::ranges::all_of(texts[i], is_on_island)) texts[i].clear();
    };
    tasks::for_each_index(texts.size(), drop_from_islands, 64);
    std::erase_if(texts, [](const Loop& text) { return text.empty(); });
    if (texts.empty()) return islands;
    const BoxIndex text_places = index_over(boxes_of(texts));
    std::erase_if(islands, [&](const Loop& island) {
        return !text_places.query(box_of(island), [&](std::uint32_t i) {
            return !geom::is_island_loop(island, point, box_of(texts[i]), texts[i]);
        });
    });
    std::ranges::move(texts, std::back_inserter(islands));
    return united(std::move(islands), tolerance);
}

}  // namespace

Result<Boundary> boundary_at_point(const Sight& sight, P point, For use) {
    auto area = find_area(sight, point, use);
    if (!area) return Failure{area.reason()};
    auto candidates = CandidateSearch(sight, *area, point, use).run();
    if (!candidates) return Failure{too_many};
    auto loops = islands_of(std::move(*candidates), point, area->tolerance);
    if (!loops) return Failure{too_many};
    loops->insert(loops->begin(), std::move(area->loop));
    return Boundary{std::move(*loops), point, area->tolerance};
}

}  // namespace quv::hatch
