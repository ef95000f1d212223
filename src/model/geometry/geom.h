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

/// Returns the factor by which a transform scales lengths. It is exactly 1 for moves, rotations and
/// reflections.
double length_factor(const Affine& transform);
/// Whether a transform scales by the same factor in all directions and doesn't shear, so that
/// circles stay circles.
bool is_similarity(const Affine& transform);
/// Whether the lines of a hatch pattern are slanted, as in ANSI31, the usual pattern for sections.
bool runs_aslant(const Hatch& hatch);
/// Returns the direction into which a transform turns the direction `angle`.
double map_direction(const Affine& transform, double angle);

/// Where a text begins, and how it runs from there.
struct TextPlace {
    P p;
    double rotation;
    TextAlign align;
};
/// Returns where a mirrored text lies and how it runs. It covers its mirror image, but stays
/// readable. `text.p` and `height` must be mirrored already, `text.rotation` not yet. `lines` is
/// the content of the text.
TextPlace on_mirror_image(const TextPlace& text, double height, std::string_view lines,
                          const Affine& mirror);

TableAxes axes_of(const Table& table);

/// Transforms an entity. `text_growth` is how many times higher than stored a text shows: an
/// annotative text stores its height on paper, but a mirrored text must cover its mirror image as
/// it shows.
void transform_entity(Entity& entity, const Affine& transform, double text_growth = 1);
void transform_geom(Geom& geom, const Affine& transform);
Ellipse transform_ellipse(const Ellipse& ellipse, const Affine& transform);

/// Returns the arc that leads from p1 to p3 through p2. Returns nothing if the points lie on a
/// line, within the rounding errors of their coordinates.
std::optional<Arc> arc_through_points(P p1, P p2, P p3);
/// Returns the circle through three points; nothing if they lie on a line.
std::optional<Circle> circle_through_points(P p1, P p2, P p3);

/// Returns the parameter of the point that lies in this direction from the centre of an ellipse.
double ellipse_parameter(const Ellipse& ellipse, double direction);
/// Returns the direction from the centre of an ellipse to the point with this parameter.
double ellipse_direction(const Ellipse& ellipse, double parameter);
/// Returns n + 1 points of an ellipse, from the parameter `start` to the parameter `start + sweep`.
std::vector<P> ellipse_points(const Ellipse& ellipse, double start, double sweep, std::size_t n);
/// Returns points along a spline, so that their chords deviate from it by no more than the
/// tolerance. If this took far more than `most` points, the tolerance grows. With `places`, follows
/// the spline closely only within these boxes.
std::vector<P> spline_points(const Spline& spline, double tolerance, std::size_t most = 8192,
                             std::span<const BBox> places = {});
/// Returns a line or an arc for each segment of a polyline.
std::vector<Geom> polyline_pieces(const Pline& pline);
/// Returns a polyline without segments whose ends coincide within rounding errors.
Pline without_doubles(const Pline& pline);

/// Returns the transforms that place a block's objects in the drawing: one for a simple block
/// reference, or one for each item of an array.
std::vector<Affine> instance_transforms(const Insert& insert, P block_base);

/// Returns the area and the perimeter of a geometry, without rounding errors (`settled`). Returns
/// nothing for kinds without an area and for open splines. The area of an open polyline ends at a
/// straight line from its last vertex to the first.
std::optional<std::pair<double, double>> area_perimeter(const Geom& geom);
double pline_area(std::span<const P> vertices, std::span<const double> bulges);
double solid_area(const Solid& solid);
double polygon_area_signed(std::span<const P> points);
bool point_in_polygon(std::span<const P> polygon, P point);
std::vector<P> entity_key_points(const Geom& geom);
/// Returns the bulges of the segments [first, last) of a polyline after its vertices were reversed.
/// `vertices` is their number, and `bulges` are the bulges before that.
std::vector<double> reversed_bulges(std::size_t vertices, std::span<const double> bulges,
                                    std::size_t first, std::size_t last);

/// Returns the distance up to which points count as one place: 1e-9, or more if the coordinates are
/// so large that rounding errors reach that size.
double closeness(std::initializer_list<P> places, double radius = 0);
double closeness(std::span<const P> places);
bool is_one_place(P a, P b);

/// Removes rounding errors from a measured length or area: returns the number with the fewest
/// decimals that differs from it by no more than `near`. So 9.9999999996 becomes 10.
double settled(double measure, double near);
/// Returns by how much rounding errors of the coordinates may change the area within an outline.
double area_closeness(std::span<const P> outline);

/// Returns the point where two endless lines cross; nothing if they are parallel.
std::optional<P> crossing(const Line& one, const Line& other);
/// Returns where the endless line through a and b meets a circle, as shares of the way from a to b:
/// 0.5 is the middle. Returns a single share if the line only touches the circle.
std::vector<double> line_circle_params(P a, P b, P center, double r);
/// Returns the points where two circles meet: one if they only touch, none if they are the same
/// circle.
std::vector<P> circle_circle_points(P c1, double r1, P c2, double r2);
bool segment_hits_box(P a, P b, const BBox& box);
P nearest_on_segment(P point, P a, P b);
double distance_to_segment(P point, P a, P b);

/// Returns a copy of an entity at a constant distance from it, on the side on which the point
/// `side` lies. Returns nothing if no such copy exists.
std::optional<Entity> offset_entity(const Entity& entity, double distance, P side);
/// Whether a point lies to the left of a polyline. `offset_entity` places its copy on that side.
bool is_left_of(const Pline& pline, P point);
/// Returns the distance at which a copy made by `offset_entity`, or its extension beyond an end,
/// passes through a point.
std::optional<double> offset_distance(const Entity& entity, P through);

/// Calls `visit` with a reference to every point of a geometry, such as the ends of a line. `visit`
/// may change the point.
void visit_points(Geom& geom, const std::function<void(P&)>& visit);
/// Whether all coordinates and lengths of a geometry are finite numbers.
bool all_finite(const Geom& geom);

/// An endless line, or a ray, which has one end.
struct ConstructionLine {
    P origin;
    P direction;  // unit vector
    bool ray = false;

    /// Returns a point that lies further away than any part of a drawing.
    P far_end() const { return origin + direction * 1e12; }
    P far_start() const { return ray ? origin : origin - direction * 1e12; }
};
std::optional<ConstructionLine> construction_line(const Entity& entity);
/// Returns the length of a line. Returns nothing for an endless line, a ray or an entity of another
/// kind.
std::optional<double> line_length(const Entity& entity);
/// Returns a line or ray turned about its first point into the direction `angle`. An endless line
/// is turned about the middle between its two stored points, since these lie far out of sight.
Line turned_line(const Entity& entity, double angle);
/// Returns the geometry of an entity. For an endless line or a ray, the returned points lie far
/// beyond `place`, so that it can be cut there like any other line.
Geom reaching_beyond(const Entity& entity, const BBox& place);
/// Returns the part of an endless line or ray that may show in a box.
std::optional<std::pair<P, P>> clip_construction_line(const Entity& entity, const BBox& box);

/// Returns an entity with the geometry `part`, which was cut from `whole` or made from it, and with
/// the properties of `whole`. If `whole` is an endless line or a ray, the part is endless only
/// where it was not cut.
Entity part_of(const Entity& whole, Geom part);

}  // namespace quv::geom
