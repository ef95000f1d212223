/*
 * Reads and edits one vertex of a single selected object. `shown` turns the remembered index into
 * one that is valid for the current object, and both `go` and `set` start from its result, so they
 * act on the vertex that the user sees. `set` hands `write` to `properties::change`, and `write`
 * changes a copy of the points or bulges before it stores the whole list.
 */
#include "app/properties/vertices.h"

#include <algorithm>
#include <ranges>

#include "app/app.h"
#include "model/geometry/geom.h"
#include "model/geometry/spline.h"

namespace quv::vertices {
namespace {

constexpr double most_bulge = 1'000'000;

/// Returns the vertices of a geometry; null if its kind has none. They can be changed unless the
/// geometry is const.
template <class G>
auto points_of(G& geom) -> decltype(&std::get<Pline>(geom).pts) {
    if (auto* g = std::get_if<Pline>(&geom)) return &g->pts;
    if (auto* g = std::get_if<Solid>(&geom)) return &g->pts;
    if (auto* g = std::get_if<Wipeout>(&geom)) return &g->pts;
    if (auto* g = std::get_if<Spline>(&geom)) return &g->pts;
    if (auto* g = std::get_if<Leader>(&geom)) return &g->pts;
    return nullptr;
}

// The list of bulges may be shorter than the list of points. It is filled up with zeros, which are
// straight segments, so that `vertex` has an entry. `vertex` must be an index into `pts`.
void set_bulge(Pline& line, std::size_t vertex, double bulge) {
    std::vector<double> bulges = line.bulges.copy();
    bulges.resize(std::max(bulges.size(), line.pts.size()));
    bulges[vertex] = std::clamp(bulge, -most_bulge, most_bulge);
    line.bulges = bulges;
}

/// Returns the index of the control point that must move together with `vertex`; nothing if there
/// is none. A closed spline repeats its first control point at the end. A periodic spline repeats
/// as many control points as its degree.
std::optional<std::size_t> twin(const Spline& spline, std::size_t vertex) {
    if (!geom::is_closed(spline)) return {};
    const std::size_t count = spline.pts.size();
    // Tries the single repeated point first, then as many as the degree. With 10 points and degree
    // 3, points 0 to 2 may equal 7 to 9; vertex 1 then has the twin 8, vertex 8 has the twin 1,
    // and vertex 5 has none.
    for (const std::size_t twice : {std::uint64_t{1}, spline.degree}) {
        // The repeated points at the start and at the end must not overlap. This also ends the
        // search for a spline without points.
        if (twice > count / 2) break;
        const auto is_there_twice = [&](std::size_t i) {
            return geom::is_one_place(spline.pts[i], spline.pts[count - twice + i]);
        };
        if (!std::ranges::all_of(std::views::iota(std::size_t{0}, twice), is_there_twice)) continue;
        if (vertex < twice) return count - twice + vertex;
        if (vertex >= count - twice) return vertex - (count - twice);
    }
    return {};
}

void write(Entity& entity, std::size_t vertex, Part part, double value) {
    if (part == Part::Bulge) {
        if (Pline* line = std::get_if<Pline>(&entity.geom)) set_bulge(*line, vertex, value);
        return;
    }
    // The geometry must be of a kind that has vertices. `set` ensures this, as it stops when
    // `shown` returns nothing.
    Points& points = *points_of(entity.geom);
    std::vector<P> moved = points.copy();
    const auto move = [&](std::size_t i) { (part == Part::X ? moved[i].x : moved[i].y) = value; };
    move(vertex);
    // The twin is looked up in the stored points, which are still unchanged. Once `moved` is
    // stored, the two ends could differ and would no longer be recognized as twins.
    if (const Spline* spline = entity.as<Spline>()) {
        if (const auto other = twin(*spline, vertex)) move(*other);
    }
    points = moved;
}

}  // namespace

const Points* of(const Geom& geom) { return points_of(geom); }

std::optional<Vertex> shown(App& app) {
    const Picks& objects = properties::selected(app).objects;
    if (objects.size() != 1) return {};
    const Geom& geom = app.space().doc.entity(objects.front())->geom;
    const Points* points = of(geom);
    if (!points || points->empty()) return {};
    // The remembered index may come from an object with more vertices, so it is limited to the
    // last one. The check for an empty list above keeps `size() - 1` from wrapping around.
    const std::size_t number = std::min(app.properties->vertex, points->size() - 1);
    Vertex vertex{number, points->size(), (*points)[number], {}};
    const auto* line = std::get_if<Pline>(&geom);
    if (line && number < line->bulges.size()) vertex.bulge = line->bulges[number];
    return vertex;
}

void go(App& app, int steps) {
    const auto now = shown(app);
    if (!now) return;
    // Going back by one is the same as going forward by `count - 1`, which avoids a negative
    // index: with 5 vertices, 0 leads to (0 + 4) % 5 = 4. Only the sign of `steps` matters, not
    // its size.
    const std::size_t way = steps < 0 ? now->count - 1 : 1;
    app.properties->vertex = (now->number + way) % now->count;
}

void set(App& app, Part part, double value, EditRun run) {
    const auto now = shown(app);
    if (!now) return;
    properties::change(app, properties::selected(app).objects,
                       {.write = [&](Entity& entity) { write(entity, now->number, part, value); }},
                       run);
}

}  // namespace quv::vertices
