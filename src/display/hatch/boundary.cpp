/*
 * Finds the boundary of a hatch from a point picked inside it. `find_area` supplies the loop
 * around the point, `closed_objects_in` collects the closed objects and texts within that loop,
 * and `islands_of` merges them into islands that don't overlap. The result lists the surrounding
 * loop first and the islands after it.
 */
#include "display/hatch/boundary.h"

#include <algorithm>

#include "display/hatch/faces.h"
#include "display/hatch/loop_edges.h"
#include "display/scene/spatial_order.h"
#include "model/geometry/geom.h"

namespace quv::hatch {
namespace {

void add_edges(const Loop& loop, std::vector<Segment>& edges) {
    for (std::size_t i = 0; i < loop.size(); ++i) {
        edges.push_back({loop[i], loop[(i + 1) % loop.size()]});
    }
}

std::vector<BBox> boxes_of(std::span<const Loop> loops) {
    std::vector<BBox> boxes;
    for (const Loop& loop : loops) boxes.push_back(box_of(loop));
    return boxes;
}

/// Loops that overlap become one, with their common outline.
std::vector<Loop> united(std::vector<Loop> loops) {
    const std::vector<BBox> boxes = boxes_of(loops);
    const BoxIndex index = index_over(boxes);
    std::vector<Loop> alone;
    std::vector<Segment> edges;
    double tolerance = std::numeric_limits<double>::infinity();
    for (std::uint32_t i = 0; i < loops.size(); ++i) {
        // The query returns true only if the visitor never returned false, so here it means that
        // the box meets no box but its own. Such a loop needs no merging and is kept as it is.
        if (index.query(boxes[i], [&](std::uint32_t k) { return k == i; })) {
            alone.push_back(loops[i]);
        } else {
            add_edges(loops[i], edges);
            // The smallest loop to be merged sets the tolerance: a diagonal of 10 gives 1e-4.
            tolerance = std::min(tolerance, 1e-5 * std::hypot(boxes[i].width(), boxes[i].height()));
        }
    }
    auto net = edges.empty() ? std::nullopt : connect(edges, tolerance);
    // `alone` received copies, so `loops` is still complete and can be returned when there is
    // nothing to merge or the edges can't be connected.
    if (!net) return loops;
    for (Loop& outline : faces_of(std::move(*net)).outlines) {
        std::ranges::reverse(outline);
        alone.push_back(std::move(outline));
    }
    return alone;
}

/// Closed objects inside an area that don't hold the point.
struct Candidates {
    std::vector<Loop> objects, texts;
};

// Returning true from the visitor means going on to the next entity, so each early return just
// skips one. Texts and other objects are kept apart because `islands_of` treats them differently.
Candidates closed_objects_in(const FoundArea& area, const Sight& sight, P point, Islands islands) {
    const Document& document = sight.document;
    const StyleContext& styles = sight.scene.styles(document);
    const LoopEdges course(area.loop);
    const auto touches = [&](const Loop& outline) {
        std::vector<Segment> edges;
        add_edges(outline, edges);
        return std::ranges::any_of(
            edges, [&](const Segment& edge) { return course.near(edge, area.tolerance); });
    };
    Candidates found;
    sight.scene.query_visible(document, {}, course.box(), [&](EntityIndex index) {
        const Entity& entity = *document.entity(index);
        const bool is_text = entity.as<Text>();
        if (is_text && islands == Islands::Objects) return true;
        // What sticks out of the box of the area can't lie wholly inside the area. This cheap test
        // comes before the outline is built.
        if (!course.box().contains(sight.scene.bounds(index))) return true;
        if (area.cover && is_hidden_by(document, *area.cover, index)) return true;
        auto outline = tess::closed_outline(entity, styles);
        if (!outline) return true;
        if (is_text) {
            if (geom::is_island_loop(*outline, point, course.box(), area.loop)) {
                found.texts.push_back(std::move(*outline));
            }
        } else if (!geom::point_in_polygon(*outline, point) &&
                   geom::point_in_polygon(area.loop, outline->front()) && !touches(*outline)) {
            // What touches the boundary is a part of it.
            found.objects.push_back(std::move(*outline));
        }
        return true;
    });
    return found;
}

std::vector<Loop> islands_of(Candidates candidates, P point) {
    std::vector<Loop> islands = united(std::move(candidates.objects));
    // A text keeps its place free, but only where it would be hatched.
    std::vector<Loop>& texts = candidates.texts;
    const BoxIndex island_places = index_over(boxes_of(islands));
    // Counts by the even-odd rule, so a point in a hole of an island is not on the island. The
    // query with a box of one point limits the test to islands whose box holds it.
    const auto is_on_island = [&](P p) {
        bool inside = false;
        island_places.query({p, p}, [&](std::uint32_t i) {
            inside ^= geom::point_in_polygon(islands[i], p);
            return true;
        });
        return inside;
    };
    // A text with all its corners on islands lies where nothing is hatched, so it needs no place
    // of its own.
    std::erase_if(texts, [&](const Loop& text) { return std::ranges::all_of(text, is_on_island); });
    if (texts.empty()) return islands;
    const BoxIndex text_places = index_over(boxes_of(texts));
    // Drops an island that lies within the outline of a text: the visitor returns false on the
    // first such text, which ends the query and makes the condition true. The text's outline
    // already keeps that place free.
    std::erase_if(islands, [&](const Loop& island) {
        return !text_places.query(box_of(island), [&](std::uint32_t i) {
            return !geom::is_island_loop(island, point, box_of(texts[i]), texts[i]);
        });
    });
    std::ranges::move(texts, std::back_inserter(islands));
    // Merges again, because a text may overlap the edge of an island or another text.
    return united(std::move(islands));
}

}  // namespace

Result<Boundary> boundary_at_point(const Sight& sight, P point, Islands islands) {
    auto area = find_area(sight, point);
    if (!area) return Failure{area.reason()};
    Boundary boundary{islands_of(closed_objects_in(*area, sight, point, islands), point),
                      area->cover};
    // The loop is moved only now, since the search for islands above still reads it from `area`.
    boundary.loops.insert(boundary.loops.begin(), std::move(area->loop));
    return boundary;
}

}  // namespace quv::hatch
