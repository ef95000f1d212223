/*
 * Turns polylines, splines and leaders of a DXF file into the geometry of an entity. Both kinds of
 * polyline gather points and bulges side by side and end in the same last step, while splines go
 * through a function that works on plain groups. Coordinates arrive as separate groups, so a
 * collector pairs each x with the y behind it. Readers return false if they have set no geometry.
 */
#include <algorithm>

#include "formats/dxf/entities.h"
#include "model/geometry/geom.h"
#include "model/geometry/spline.h"
#include "model/stored_names.h"

// Reads polylines, splines and leaders.
namespace quv::io_dxf {
namespace {

bool all_zero(const std::vector<double>& values) {
    return std::all_of(values.begin(), values.end(), [](double value) { return value == 0; });
}

// Drops bulges that are all zero, so a polyline without arcs carries no list of them. Bit 1 of
// code 70 closes the polyline.
void finish_polyline(const Record& record, std::vector<P> points, std::vector<double> bulges,
                     Entity& entity) {
    if (all_zero(bulges)) bulges.clear();
    entity.geom = Pline{points, bulges, (record.integer(70) & 1) != 0};
    const double width = constant_width(record);
    if (width > 0) entity.props.set_number(stored::constant_width, width);
}

/// Scales the knots of a spline so that they run from 0 to 1.
void normalize(std::vector<double>& knots) {
    // Without a rising range there is nothing to scale by, and equal ends would divide by zero, so
    // such knots stay as they are. Otherwise 2, 2, 4, 6, 6 become 0, 0, 0.5, 1, 1.
    if (knots.empty() || knots.front() >= knots.back()) return;
    const double first = knots.front();
    const double span = knots.back() - first;
    for (double& knot : knots) knot = (knot - first) / span;
}

}  // namespace

// Returns true only for the group that completes a point. A y without an x before it is ignored,
// and of two x in a row the later one counts.
bool PointCollector::take(const Group& group) {
    if (group.code == x_code_) x_ = number_or_zero(group.value());
    if (group.code != x_code_ + 10 || !x_) return false;
    points.push_back({*x_, number_or_zero(group.value())});
    x_.reset();
    return true;
}

double constant_width(const Record& polyline) {
    if (polyline.name() == "LWPOLYLINE") return polyline.number(43);
    // Code 40 is the width at the start of the polyline, and code 41 the width at its end.
    const double width = polyline.number(40);
    // Widths 2 and 5 give 0, because only one width for the whole line can be kept.
    return width == polyline.number(41) ? width : 0;
}

bool is_polyface_mesh(const Record& polyline) { return (polyline.integer(70) & 64) != 0; }

bool read_polyline(const Record& record, Entity& entity) {
    if (is_polyface_mesh(record)) return false;
    const bool curve_fitted = (record.integer(70) & 4) != 0;
    std::vector<P> points;
    std::vector<double> bulges;
    record.for_each_vertex([&](const Record& vertex) {
        // A curve-fitted polyline lists the vertices of its control frame among those of the
        // curve. Keeping both would draw the line through the frame as well.
        const bool of_frame = (vertex.integer(70) & 16) != 0;
        if (curve_fitted && of_frame) return;
        points.push_back(vertex.point(10));
        bulges.push_back(vertex.number(42));
    });
    finish_polyline(record, std::move(points), std::move(bulges), entity);
    return true;
}

bool read_lwpolyline(const Record& record, Entity& entity) {
    PointCollector vertices(10);
    std::vector<double> bulges;
    for (const Group& group : record) {
        // Each new vertex starts with bulge 0, which keeps both lists equally long. A later code
        // 42 replaces the bulge of the latest vertex, and one before the first vertex is ignored.
        if (vertices.take(group)) bulges.push_back(0);
        if (group.code == 42 && !bulges.empty()) bulges.back() = number_or_zero(group.value());
    }
    finish_polyline(record, std::move(vertices.points), std::move(bulges), entity);
    return true;
}

std::optional<Spline> read_curve(const Groups& groups, std::uint64_t degree,
                                 std::int32_t weight_code) {
    PointCollector control_points(10), fit_points(11);
    std::vector<double> knots, weights;
    for (const Group& group : groups) {
        control_points.take(group);
        fit_points.take(group);
        if (group.code == 40) knots.push_back(number_or_zero(group.value()));
        if (group.code == weight_code) weights.push_back(number_or_zero(group.value()));
    }
    // Control points win over fit points. The degree, knots and weights matter only here.
    if (control_points.points.size() >= 2) {
        normalize(knots);
        return Spline{control_points.points, degree, knots, weights};
    }
    std::vector<P>& points = fit_points.points;
    points.erase(std::unique(points.begin(), points.end(), geom::is_one_place), points.end());
    if (points.size() < 2) return {};
    // The points A, B, C, A become a closed curve through A, B and C.
    const bool closed = points.size() > 2 && geom::is_one_place(points.front(), points.back());
    if (closed) points.pop_back();
    return geom::spline_through(std::move(points), closed);
}

bool read_spline(const Record& record, Entity& entity) {
    const std::uint64_t degree = read_integer<std::uint64_t>(record.value(71)).value_or(3);
    const std::optional<Spline> spline = read_curve(record, degree, 41);
    if (spline) entity.geom = *spline;
    return spline.has_value();
}

bool read_leader(const Record& record, Entity& entity) {
    PointCollector vertices(10);
    for (const Group& group : record) vertices.take(group);
    entity.geom = Leader{vertices.points, {}, 2.5};
    return true;
}

}  // namespace quv::io_dxf
