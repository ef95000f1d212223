#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "model/document.h"
#include "model/geometry/path.h"

// Geometry of whole entities: transforms, areas, key points, curves.
namespace quv::geom {

/// The length factor of a transform; exactly 1 for moves, turns and mirrors.
double length_factor(const Affine& transform);
/// Equal and orthogonal columns: circles stay circles.
bool is_similarity(const Affine& transform);
/// Whether a pattern is drawn aslant, as sections are hatched.
bool runs_aslant(const Hatch& hatch);
/// The angle of the image of a direction.
double map_direction(const Affine& transform, double angle);

/// Where a text stands, and how it runs from there.
struct TextPlace {
    P p;
    double rotation;
    TextAlign align;
};
/// The text on its mirror image, but so that it reads. Its point and its height are those of
/// the image already.
TextPlace on_mirror_image(const TextPlace& text, double height, std::string_view lines,
                          const Affine& mirror);

TableAxes axes_of(const Table& table);

/// An annotative text has its height on paper, but lies on its mirror image as it shows:
/// `text_growth` times as high.
void transform_entity(Entity& entity, const Affine& transform, double text_growth = 1);
void transform_geom(Geom& geom, const Affine& transform);
Ellipse transform_ellipse(const Ellipse& ellipse, const Affine& transform);

/// Nothing when the points lie in a line, as far as their coordinates can tell.
std::optional<Arc> arc_through_points(P p1, P p2, P p3);
/// The same circle whole.
std::optional<Circle> circle_through_points(P p1, P p2, P p3);

/// The parameter of the point that is seen from the centre in a direction, and the way back.
double ellipse_parameter(const Ellipse& ellipse, double direction);
double ellipse_direction(const Ellipse& ellipse, double parameter);
/// n + 1 points from the parameter `start` through `sweep`.
std::vector<P> ellipse_points(const Ellipse& ellipse, double start, double sweep, std::size_t n);
/// Chords that keep within the tolerance, unless they would be far more than `most`; with places,
/// only those that reach there.
std::vector<P> spline_points(const Spline& spline, double tolerance, std::size_t most = 8192,
                             std::span<const BBox> places = {});
/// The pieces of a polyline: a line or an arc for each segment.
std::vector<Geom> polyline_pieces(const Pline& pline);
/// Without segments that have no length, as far as coordinates can tell.
Pline without_doubles(const Pline& pline);

/// Placements of a block reference: one, or one for each array item.
std::vector<Affine> instance_transforms(const Insert& insert, P block_base);

/// Area and perimeter, settled. Absent for kinds without an area, and for an open spline. An open
/// polyline has that of its vertices.
std::optional<std::pair<double, double>> area_perimeter(const Geom& geom);
double pline_area(std::span<const P> vertices, std::span<const double> bulges);
double solid_area(const Solid& solid);
double polygon_area_signed(std::span<const P> points);
bool point_in_polygon(std::span<const P> polygon, P point);
std::vector<P> entity_key_points(const Geom& geom);
/// For the segments [first, last) of a polyline whose vertices now run backwards.
std::vector<double> reversed_bulges(std::size_t vertices, std::span<const double> bulges,
                                    std::size_t first, std::size_t last);

/// Places that are no further apart are one place: a billionth of a unit, or more
/// where coordinates are so large that rounding moves them by that much.
double closeness(std::initializer_list<P> places, double radius = 0);
double closeness(std::span<const P> places);
bool is_one_place(P a, P b);

/// A measure with the fewest decimals that change it by no more than `near`. With what coordinates
/// can tell, it is the same at the origin, turned and on a map.
double settled(double measure, double near);
/// By how much coordinates may change the area within an outline.
double area_closeness(std::span<const P> outline);

/// Where two endless lines cross; nothing for parallel ones.
std::optional<P> crossing(const Line& one, const Line& other);
/// Shares of the way from a to b at which the endless line meets the circle: one
/// when it only touches it.
std::vector<double> line_circle_params(P a, P b, P center, double r);
/// One when they only touch, none when they are one circle.
std::vector<P> circle_circle_points(P c1, double r1, P c2, double r2);
bool segment_hits_box(P a, P b, const BBox& box);
P nearest_on_segment(P point, P a, P b);
double distance_to_segment(P point, P a, P b);

/// The copy at a distance on the side of a point.
std::optional<Entity> offset_entity(const Entity& entity, double distance, P side);
/// Whether a point lies to the left of a polyline, and so that copy.
bool is_left_of(const Pline& pline, P point);
/// The distance at which that copy, or its course beyond an end, passes the point.
std::optional<double> offset_distance(const Entity& entity, P through);

/// Calls `visit` with every point of a geometry that lies in the drawing (not
/// centres of directions or sizes); the visitor may change it.
void visit_points(Geom& geom, const std::function<void(P&)>& visit);
/// Every coordinate and length is a number.
bool all_finite(const Geom& geom);

/// Endless lines and rays.
struct ConstructionLine {
    P origin;
    P direction;  // of length 1
    bool ray = false;

    /// Further away than anybody looks.
    P far_end() const { return origin + direction * 1e12; }
    P far_start() const { return ray ? origin : origin - direction * 1e12; }
};
std::optional<ConstructionLine> construction_line(const Entity& entity);
/// Of a line that has an end; other kinds have none either.
std::optional<double> line_length(const Entity& entity);
/// A line in another direction: turned about its first point, an endless one about its
/// middle, since its stored points lie far out of sight.
Line turned_line(const Entity& entity, double angle);
/// The same geometry, but the two points by which an endless line is stored lie far beyond a
/// place, so that it can be cut there like any other line.
Geom reaching_beyond(const Entity& entity, const BBox& place);
/// The part that a rectangle may show.
std::optional<std::pair<P, P>> clip_construction_line(const Entity& entity, const BBox& box);

/// A part of an entity, or what was made from it, with the same properties. Of a
/// construction line only the ends that were not cut stay endless.
Entity part_of(const Entity& whole, Geom part);

}  // namespace quv::geom
