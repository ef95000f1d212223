#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "model/document.h"
#include "model/geometry/path.h"

// Calculates with whole entities: transforms, measures and offsets them, and lists the points that
// define them, such as ends and centres.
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

/// The position of a text: its insertion point, its direction and its alignment.
struct TextPlace {
    P p;
    double rotation;
    TextAlign align;
};
/// Returns the position of a text after it was mirrored. Its characters aren't reversed, so that
/// the text stays readable, but it covers the same area as its true mirror image would.
///
/// `mirror` is the transform that has mirrored the text. Callers have already applied it to the
/// insertion point `text.p` and to the text height `height`, but not to the angle `text.rotation`.
/// `lines` is the content of the text.
TextPlace on_mirror_image(const TextPlace& text, double height, std::string_view lines,
                          const Affine& mirror);

TableAxes axes_of(const Table& table);

/// Transforms an entity. `text_growth` is the factor from the stored height of a text to its real
/// height in the drawing. It isn't 1 for an annotative text, which stores its height on paper. The
/// real height is needed to place a mirrored text (`on_mirror_image`).
void transform_entity(Entity& entity, const Affine& transform, double text_growth = 1);
void transform_geom(Geom& geom, const Affine& transform);
Ellipse transform_ellipse(const Ellipse& ellipse, const Affine& transform);

/// Returns the arc that leads from p1 to p3 through p2. Returns nothing if the points lie on a
/// line, within the rounding errors of their coordinates.
std::optional<Arc> arc_through_points(P p1, P p2, P p3);
/// Returns the circle through three points; nothing if they lie on a line.
std::optional<Circle> circle_through_points(P p1, P p2, P p3);

/// Returns the parameter of an ellipse at the point that lies in the given direction from its
/// centre.
double ellipse_parameter(const Ellipse& ellipse, double direction);
/// Returns the direction from the centre of an ellipse to the point with this parameter.
double ellipse_direction(const Ellipse& ellipse, double parameter);
/// Returns n + 1 points of an ellipse, from the parameter `start` to the parameter `start + sweep`.
std::vector<P> ellipse_points(const Ellipse& ellipse, double start, double sweep, std::size_t n);
/// Returns points along a spline, whose chords deviate from the spline by no more than the
/// tolerance. If this took far more than `most` points, the tolerance is increased. If `places` is
/// given, follows the spline closely only within these boxes.
std::vector<P> spline_points(const Spline& spline, double tolerance, std::size_t most = 8192,
                             std::span<const BBox> places = {});
/// Returns a line or an arc for each segment of a polyline.
std::vector<Geom> polyline_pieces(const Pline& pline);
/// Returns a polyline without segments whose ends coincide within rounding errors.
Pline without_doubles(const Pline& pline);

/// Returns the transforms that place a block's objects in the drawing: one for a simple block
/// reference, or one for each item of an array.
std::vector<Affine> instance_transforms(const Insert& insert, P block_base);

/// Returns the area and the perimeter of a geometry. Removes rounding errors, so that 9.9999999996
/// becomes 10 (`without_rounding_error`). For the area, an open polyline is closed by a straight
/// line from its last vertex to the first. Returns nothing for kinds without an area, and for open
/// splines.
std::optional<std::pair<double, double>> area_perimeter(const Geom& geom);
double pline_area(std::span<const P> vertices, std::span<const double> bulges);
double solid_area(const Solid& solid);
double polygon_area_signed(std::span<const P> points);
bool point_in_polygon(std::span<const P> polygon, P point);
std::vector<P> entity_key_points(const Geom& geom);
/// Returns the bulges of some segments of a polyline after the order of its vertices was reversed.
/// The segments are those from `first` to `last` - 1, counted in the new order. `vertices` is the
/// number of vertices, and `bulges` are the bulges in the old order.
std::vector<double> reversed_bulges(std::size_t vertices, std::span<const double> bulges,
                                    std::size_t first, std::size_t last);

/// Returns the distance up to which two points count as the same point. It is 1e-9, or more if the
/// coordinates are so large that they have larger rounding errors.
double point_tolerance(std::initializer_list<P> places, double radius = 0);
double point_tolerance(std::span<const P> places);
bool is_one_place(P a, P b);

/// Removes rounding errors from a measured length or area: returns the number with the fewest
/// decimals that differs from it by no more than `tolerance`. So 9.9999999996 becomes 10.
double without_rounding_error(double measure, double tolerance);
/// Returns by how much rounding errors of the coordinates may change the area within an outline.
double area_tolerance(std::span<const P> outline);

/// Returns the point where two endless lines cross; nothing if they are parallel.
std::optional<P> crossing(const Line& one, const Line& other);
/// Returns where the endless line through a and b meets a circle. Each position is a share of the
/// distance from a to b: 0 is a, 0.5 the middle, and 1 is b. Returns a single position if the line
/// only touches the circle.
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
/// Whether a point lies to the left of a polyline. `offset_entity` uses the same rule to find the
/// side of its copy.
bool is_left_of(const Pline& pline, P point);
/// Returns the distance for which a copy made by `offset_entity` passes through a point. The point
/// may also lie on an extension of the copy beyond its ends.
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
/// Returns a line or a ray after turning it about its first point into the direction `angle`. An
/// endless line is turned about the middle between its two stored points, because these lie far
/// outside of the view.
Line turned_line(const Entity& entity, double angle);
/// Returns the geometry of an entity, so that it can be cut anywhere in the box `place`. An endless
/// line or a ray is returned as a line that ends far outside of this box.
Geom reaching_beyond(const Entity& entity, const BBox& place);
/// Returns the part of an endless line or a ray that may be visible in a box.
std::optional<std::pair<P, P>> clip_construction_line(const Entity& entity, const BBox& box);

/// Returns an entity with the geometry `part`, which was cut from `whole` or made from it, and with
/// the properties of `whole`. If `whole` is an endless line or a ray, the new entity is endless
/// only on a side where it was not cut.
Entity part_of(const Entity& whole, Geom part);

}  // namespace quv::geom
