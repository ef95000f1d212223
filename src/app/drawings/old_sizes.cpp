#include "app/drawings/old_sizes.h"

#include <algorithm>
#include <cmath>

#include "app/app.h"
#include "base/tasks.h"
#include "base/text.h"
#include "display/tess/block.h"
#include "model/blocks/shown_blocks.h"
#include "model/geometry/geom.h"
#include "model/geometry/path.h"
#include "model/geometry/spatial_order.h"

// The problem
//
// A dimension stores the coordinates of the points that it measures. It doesn't know to which
// object these points belong, and doesn't follow that object. If a wall is made longer, its
// dimension goes on showing the old length, and the print is wrong. So after each edit, the user is
// told how many dimensions may show an old size. To find them, this file compares the coordinates
// of dimensions and objects.
//
// The words
//
// - edit: everything that one UNDO takes back
// - measured point: a point that a dimension measures, such as an end of a length
// - grip: an end, a corner or a centre of an object
// - edge: a straight edge of an object
//
// The rule
//
// 1. A length has two measured points: its ends. A radius has two: the centre and a point of the
//    circle. An angle has three: its vertex and the ends of its sides. An arc length has three,
//    too. An ordinate has one.
// 2. A measured point usually belongs to an object: it lies on a grip or an edge of the object. But
//    an edge only counts if the dimension can have been drawn to it. A length ends at edges that
//    are parallel to its extension lines. An angle ends at edges that are parallel to one of its
//    sides.
// 3. If an edit moves the grip or the edge, the measured point moves along. On an edge, it stays at
//    the same fraction of the edge's length. If the object has more or fewer grips after the edit,
//    it is unknown which grip is which. Then the measured point may be at any nearby grip that is
//    new.
// 4. The measured point may also have stayed, if another object has a grip or an edge there after
//    the edit. If no object has moved the point, it has certainly stayed.
// 5. So each measured point has one or more possible positions. The dimension may show an old size
//    if no combination of these positions gives the number that the dimension shows.
//
// An example
//
// Two cupboards stand at a wall along y = 0. A dimension shows 460: from the right corner of the
// first cupboard, (60, 0), to the left corner of the second, (520, 0). Now the second cupboard is
// moved by 100 to the left.
//
//     measured point   may be now at   because
//     (60, 0)          (60, 0)         no object at this point has changed
//     (520, 0)         (420, 0)        the corner of the second cupboard has moved there
//
// The only combination gives 420 - 60 = 360. That is not 460, so the user is told. The wall still
// has an edge at (520, 0), but by rule 2 this edge doesn't count: the extension lines of the
// dimension are vertical, and the wall runs horizontally.
//
// If a post had a corner at (520, 0), the dimension might have been drawn to the post. Then the
// point might also have stayed at (520, 0). This gives 460, and the user is told nothing.
//
// Where the rule is wrong
//
// The rule has no exceptions for single commands, and is sometimes wrong. So the message only says
// that a dimension "may" show an old size. Some wrong dimensions are missed, mostly at corners that
// several objects share. A few correct dimensions are counted, mostly angles of which one side lies
// on no object. An example is the angle between a rafter and the horizontal. If the rafter is
// moved, the vertex of the angle moves with it, but the end of the horizontal side has stayed by
// rule 4. So the rule calculates with a side that is no longer horizontal, and gets another angle,
// although the rafter still has the same slope.
//
// These rules are for dimensions that the edit has not changed. A dimension that the edit has
// changed counts only if it shows a number that the user has typed, and that no longer fits
// (`count_old_texts`).
namespace quv {
namespace {

// --- what dimensions measure -------------------------------------------------------

/// A measured point: a point that a dimension measures, such as the corner of a wall. An edit may
/// have moved the wall, and its corner with it. So this type also stores where the point may be
/// after the edit.
struct Place {
    P at;         // position of the measured point before the edit
    double near;  // tolerance: a point this close to `at` is the same point
    /// If the measured point lies on an edge of an object, this edge must have one of these
    /// directions (unit vectors). Edges with other directions are ignored. For the ends of a
    /// length, the only direction is that of the extension lines. An empty list allows all
    /// directions.
    std::vector<P> along;

    /// The positions to which an edit may have moved the measured point, together with the object
    /// on which the point lies.
    std::vector<P> gone_to;
    /// If a grip of an object lay on the measured point before the edit: the position of this grip
    /// after the edit. If there were several such grips, the first one that was found counts.
    std::optional<P> with_grip;
    bool may_have_stayed = false;  // whether the edit may have left the measured point at `at`
};

bool is_angle(const Dim& dim) { return dim.kind == DimKind::Angular && !dim.arclen; }

/// Returns the point of a circle to which its radius is measured. Radius dimensions store no such
/// point. So this function chooses the point at an angle of 1 radian, where other objects hardly
/// ever have a grip.
P point_on_circle(P center, double r) { return center + at_angle(1) * r; }

/// Returns the points that a dimension measures. If a side of an angle has no extension line, the
/// end of this side lies on the arc of the dimension.
std::vector<P> measured_points(const Dim& dim) {
    if (dim.is_linear()) return {dim.a, dim.b};
    if (dim.kind == DimKind::Ordinate) return {dim.a};
    if (dim.kind != DimKind::Angular) return {dim.c, point_on_circle(dim.c, dim.r)};
    const double r = dim.arclen && dim.ar > 0 ? dim.ar : dim.r;
    const double first = is_angle(dim) && dim.l1 > 0 ? dim.l1 : r;
    const double second = is_angle(dim) && dim.l2 > 0 ? dim.l2 : r;
    return {dim.c, dim.c + at_angle(dim.a1) * first, dim.c + at_angle(dim.a2) * second};
}

/// Returns the dimension `dim`, changed so that it measures `points`. These have the same order as
/// the result of `measured_points`.
Dim moved_to(Dim dim, std::span<const P> points) {
    if (dim.is_linear() || dim.kind == DimKind::Ordinate) {
        dim.a = points.front();
        dim.b = points.back();
        return dim;
    }
    dim.c = points[0];
    if (!is_angle(dim)) (dim.arclen && dim.ar > 0 ? dim.ar : dim.r) = distance(dim.c, points[1]);
    if (dim.kind == DimKind::Angular) {
        dim.a1 = direction(points[1] - dim.c);
        dim.a2 = direction(points[2] - dim.c);
    }
    return dim;
}

/// Whether the number that a dimension shows is right if its measured points are now at `points`. A
/// length is also right if its ends are as far apart as before, but in another direction: a rotated
/// wall keeps its length. An angle is also right if its two sides have changed places: a mirrored
/// angle keeps its size.
bool shows_same_at(std::span<const P> points, const Dim& dim, const DimStyle& style) {
    Dim moved = moved_to(dim, points);
    if (tess::show_same_number(dim, moved, style)) return true;
    if (dim.is_linear()) {
        const double near = geom::point_tolerance({dim.a, dim.b, moved.a, moved.b});
        return std::abs(distance(dim.a, dim.b) - distance(moved.a, moved.b)) <= near;
    }
    std::swap(moved.a1, moved.a2);
    return dim.kind == DimKind::Angular && tess::show_same_number(dim, moved, style);
}

/// Returns the points that a dimension measures. Each point also gets the directions of the edges
/// on which it can lie (`Place::along`). For a length, these edges are parallel to the extension
/// lines. For an angle, they are parallel to one of its sides.
std::vector<Place> places_of(const Dim& dim) {
    std::vector<P> along;
    if (is_angle(dim)) along = {at_angle(dim.a1), at_angle(dim.a2)};
    if (dim.is_linear() || dim.kind == DimKind::Ordinate)
        along = {left_of(tess::measuring_direction(dim))};
    const std::vector<P> points = measured_points(dim);
    std::vector<Place> places;
    for (const P point : points) places.push_back({point, geom::point_tolerance(points), along});
    return places;
}

bool has_digits(std::string_view text) { return text.find_first_of("0123456789") != text.npos; }

/// Returns the text that a dimension shows in place of the measured number. Returns an empty text
/// if the dimension shows the number.
std::string_view text_for_number(const Dim& dim) {
    const std::string_view text = dim.over ? dim.over->view() : std::string_view();
    return text.find("<>") == text.npos ? text : std::string_view();
}

/// Whether a dimension shows a size: the measured number, or a typed text with digits. A typed "A"
/// is no size.
bool shows_size(const Dim& dim) {
    const std::string_view text = text_for_number(dim);
    return text.empty() || has_digits(text);
}

// --- the grips and edges of objects -----------------------------------------------------

/// A straight edge of an object, or a grip: an end, a corner or a centre. A grip is stored as an
/// edge without length.
struct Edge {
    P a, b;
    bool is_grip() const { return a == b; }
    P at(double share) const { return a + (b - a) * share; }
};

/// The grips (ends, corners, centres) and the straight edges of an object. If an edit changes
/// neither the kind of the object nor its number of vertices, each grip and edge keeps its index in
/// this list.
using Shape = std::vector<Edge>;

/// Returns the grips (ends, corners, centres) and the straight edges of an object. Texts,
/// dimensions and hatches have none.
Shape shape_of(const Geom& geom) {
    if (tess::carries_text(static_cast<GeomKind>(geom.index()))) return {};
    std::vector<P> grips = geom::entity_key_points(geom);
    if (std::holds_alternative<Line>(geom)) grips.erase(grips.begin() + 1);  // the midpoint
    // `entity_key_points` returns only the first vertices of a long polyline.
    if (const auto* polyline = std::get_if<Pline>(&geom)) grips = polyline->pts.copy();
    Shape shape;
    if (const auto path = path::from_geom(geom)) {
        for (const PathSeg& part : path->segs) {
            if (part.arc) grips.insert(grips.end(), {part.c, point_on_circle(part.c, part.r)});
            if (!part.arc) shape.push_back({part.a, part.b});
        }
    }
    for (const P grip : grips) shape.push_back({grip, grip});
    return shape;
}

/// Finds the grips (ends, corners, centres) and the straight edges of objects. A block reference
/// has the grips and edges of all objects that it shows.
class Shapes {
  public:
    Shapes(const BlockMap& blocks, const StyleContext& styles) : blocks_(blocks), styles_(styles) {}

    Shape of(const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        if (!insert) return shape_of(entity.geom);
        Shape shape;
        if (styles_.is_visible(entity)) add(*insert, {}, 0, shape);
        return shape;
    }

  private:
    void add(const Insert& insert, const Affine& around, int depth, Shape& shape) {
        shape.push_back({around(insert.p), around(insert.p)});
        const Block* block = blocks_.find(insert.name);
        if (!block || depth > tess::deepest_reference) return;
        for (const Affine& placement : geom::instance_transforms(insert, block->base)) {
            for (const Entity& entity : block->entities) {
                if (--room_ <= 0) return;
                if (styles_.shows_in_block(entity)) add(entity, around * placement, depth, shape);
            }
        }
    }
    void add(const Entity& entity, const Affine& placed, int depth, Shape& shape) {
        if (const Insert* inner = entity.as<Insert>()) return add(*inner, placed, depth + 1, shape);
        Geom geom = entity.geom;
        geom::transform_geom(geom, placed);
        const Shape added = shape_of(geom);
        shape.insert(shape.end(), added.begin(), added.end());
        room_ -= std::ssize(added);
    }

    const BlockMap& blocks_;
    const StyleContext& styles_;
    /// How many more objects, grips and edges may be read from blocks. The limit is enough for a
    /// million lines. Nested block references may show billions of lines, which would take too
    /// long.
    std::ptrdiff_t room_ = 4'000'000;
};

/// Returns where a point that a dimension measures lies on an edge of an object: 0 at the start of
/// the edge, 1 at its end. Returns nothing if the point isn't on the edge. Points that lie beyond
/// an end still count, up to a quarter of the edge's length. This is because dimensions are often
/// drawn to points at a small distance from the wall.
std::optional<double> share_at(const Place& place, const Edge& edge) {
    const P way = place.at - edge.a;
    if (edge.is_grip()) return length(way) <= place.near ? std::optional(0.0) : std::nullopt;
    const P course = unit_towards(edge.a, edge.b);
    const auto is_course = [&](P other) { return std::abs(cross(course, other)) < 1e-6; };
    if (!place.along.empty() && std::ranges::none_of(place.along, is_course)) return {};
    const double share = dot(course, way) / distance(edge.a, edge.b);
    if (std::abs(cross(course, way)) > place.near || share < -0.25 || share > 1.25) return {};
    return share;
}

/// A dimension that an edit has not changed. It may show an old size, since the edit may have
/// changed the object that it measures.
struct UnchangedDimension {
    const Dim* dim;
    std::vector<Place> places;
    bool may_be_right = false;
};

/// Finds the points that dimensions measure on the grips and edges of objects.
class PlaceIndex {
  public:
    explicit PlaceIndex(std::span<UnchangedDimension> dimensions) {
        std::vector<BBox> boxes;
        for (UnchangedDimension& dimension : dimensions) {
            for (Place& place : dimension.places) {
                places_.push_back(&place);
                boxes.push_back(BBox::around(place.at, place.at).grown(place.near));
            }
        }
        index_ = index_over(boxes);
    }

    /// Calls `visit(place, share)` for each point on this edge that a dimension measures. `share`
    /// tells where on the edge the point lies: 0 is the start of the edge, 1 is its end.
    template <class Visit>
    void on_edge(const Edge& edge, const Visit& visit) const {
        index_.query(BBox::around(edge.at(-0.25), edge.at(1.25)), [&](std::uint32_t i) {
            if (const auto share = share_at(*places_[i], edge)) visit(*places_[i], *share);
            return true;
        });
    }
    /// Returns the points that dimensions measure on the grips and edges of an object. Each point
    /// is returned once.
    std::vector<Place*> on(const Shape& shape) const {
        std::vector<Place*> found;
        for (const Edge& edge : shape)
            on_edge(edge, [&](Place& place, double) { found.push_back(&place); });
        std::ranges::sort(found);
        found.erase(std::unique(found.begin(), found.end()), found.end());
        return found;
    }
    /// Whether dimensions may measure any point on a grip or an edge of a block reference. To be
    /// fast, this function only looks for measured points in the bounding box of the reference. The
    /// box is enlarged on all sides, since the centres of arcs may lie outside.
    bool may_be_on(const Entity& reference, const StyleContext& styles) const {
        const BBox box = tess::bounds(reference, styles);
        return !index_.query(box.grown(std::max(box.width(), box.height())),
                             [](std::uint32_t) { return false; });
    }

  private:
    std::vector<Place*> places_;
    BoxIndex index_;
};

// --- where the measured points have moved -----------------------------------------------

/// Finds out where an edit has moved the points that dimensions measure on a changed object. Adds
/// these positions to `Place::gone_to`. The object must have as many grips and edges as before:
/// then `before[i]` and `now[i]` are the same grip or edge.
void follow_by_numbers(const Shape& before, const Shape& now, const PlaceIndex& places) {
    for (std::size_t i = 0; i < before.size(); ++i) {
        places.on_edge(before[i], [&](Place& place, double share) {
            const P to = now[i].at(share);
            place.gone_to.push_back(to);
            if (!before[i].is_grip()) return;
            if (!place.with_grip) place.with_grip = to;
            // Two grips lay on the measured point, such as the ends of two lines, and the edit has
            // moved them apart. So a corner was cut off there, and the dimension may still measure
            // the old corner.
            place.may_have_stayed |= distance(*place.with_grip, to) > place.near;
        });
    }
}

/// Whether `a` comes before `b` if points are sorted from left to right, and those with the same x
/// from bottom to top.
bool is_left_of(P a, P b) { return std::pair(a.x, a.y) < std::pair(b.x, b.y); }

/// Returns the positions of an object's grips, sorted from left to right. Each position is returned
/// once.
std::vector<P> grips_of(const Shape& shape) {
    std::vector<P> grips;
    for (const Edge& edge : shape)
        if (edge.is_grip()) grips.push_back(edge.a);
    std::ranges::sort(grips, is_left_of);
    grips.erase(std::unique(grips.begin(), grips.end()), grips.end());
    return grips;
}

/// Returns the 24 members of `points` that are nearest to `place`, or all if there are fewer.
/// Leaves out points with infinite coordinates, which a huge scale can cause. `index` finds the
/// members of `points` in a rectangle.
std::vector<P> nearest_points(P place, std::span<const P> points, const BoxIndex& index) {
    constexpr std::size_t most = 24;
    std::vector<P> nearest;
    index.visit_by_distance(place, [&](std::uint32_t i) {
        if (!std::isfinite(distance(points[i], place))) return false;
        nearest.push_back(points[i]);
        return nearest.size() < most;
    });
    return nearest;
}

/// Finds out where an edit may have moved the points that dimensions measure on a changed object.
/// Adds these positions to `Place::gone_to`. This function is for objects that have more or fewer
/// grips than before the edit. Then it is unknown which new grip was which old one. So each point
/// may have moved to any of the 24 new grips nearest to it.
void follow_by_nearness(std::span<Place* const> touched, std::span<const P> new_grips) {
    std::vector<BBox> boxes;
    for (const P grip : new_grips) boxes.push_back(BBox::around(grip, grip));
    const BoxIndex index = index_over(boxes);
    for (Place* place : touched) {
        const std::vector<P> nearest = nearest_points(place->at, new_grips, index);
        place->gone_to.insert(place->gone_to.end(), nearest.begin(), nearest.end());
    }
}

// --- what a step has done ----------------------------------------------------------------

/// An edit that has ended: everything that it has changed (`step`), and the drawing after the edit
/// (`document`).
struct ClosedStep {
    const UndoRecord& step;
    const Document& document;
    const StyleContext& styles;
};

struct ObjectChange {
    const Entity* before;
    const Entity* now;         // null if the object was erased
    bool shows_other_objects;  // whether the object is a reference to a changed block
};

/// Returns the names of the blocks that an edit has changed. Also returns the names of all blocks
/// that contain references to changed blocks.
BlockSet changed_blocks(const ClosedStep& closed) {
    BlockSet changed;
    if (!closed.step.blocks) return changed;
    for (const BlockMap::Entry& entry : closed.step.blocks->before) {
        if (closed.document.blocks.find(entry.name) != &*entry.block) changed.insert(entry.name);
    }
    return changed.empty() ? changed : blocks_showing(closed.document.blocks, std::move(changed));
}

/// Returns the objects that an edit has changed or erased, except dimensions. Also returns all
/// references to blocks that the edit has changed.
std::vector<ObjectChange> changes_of(const ClosedStep& closed) {
    const auto& [step, document, styles] = closed;
    const BlockSet blocks = changed_blocks(closed);
    const auto shows_other_objects = [&](const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        return insert && blocks.contains(insert->name.view());
    };
    std::vector<ObjectChange> changes;
    step.before.for_each([&](std::size_t index, const Entity* before) {
        if (!before || before->dim()) return;
        const Entity* now = document.entity(index);
        if (now && now->id != before->id) now = nullptr;
        if (now && now->geom == before->geom) return;
        changes.push_back({before, now, shows_other_objects(*before)});
    });
    if (blocks.empty()) return changes;
    for (const EntityIndex index : document.indices_matching(shows_other_objects)) {
        const Entity *now = document.entity(index), *before = step.before.find(index);
        if (!before || before->geom == now->geom) changes.push_back({now, now, true});
    }
    return changes;
}

/// Returns the dimensions that an edit has not changed. Leaves out dimensions that show a typed
/// text without a number. Also leaves out the dimensions in `told`: the command has already told
/// the user that it could not change them.
std::vector<UnchangedDimension> dimensions_left_alone(const ClosedStep& closed, Picks told) {
    const auto& [step, document, styles] = closed;
    std::ranges::sort(told);
    std::vector<UnchangedDimension> left;
    for (const EntityIndex index :
         document.indices_matching([](const Entity& entity) { return entity.dim() != nullptr; })) {
        const Entity &now = *document.entity(index), *before = step.before.find(index);
        const bool has_changed = step.before.holds(index) && (!before || before->geom != now.geom);
        if (has_changed || std::ranges::binary_search(told, index)) continue;
        if (shows_size(*now.dim())) left.push_back({now.dim(), places_of(*now.dim())});
    }
    return left;
}

/// Finds out where an edit may have moved the points that dimensions measure on all changed
/// objects. Adds these positions to `Place::gone_to`. Returns the objects for which the new
/// positions are certain, sorted by address. These are the objects that have as many grips and
/// edges as before.
std::vector<const Entity*> follow(std::span<const ObjectChange> changes, const ClosedStep& closed,
                                  const PlaceIndex& places) {
    const auto& [step, document, styles] = closed;
    Shapes shapes_before(step.blocks ? step.blocks->before : document.blocks, styles);
    Shapes shapes_now(document.blocks, styles);
    std::vector<const Entity*> followed;
    for (const auto& [before, now, shows_other_objects] : changes) {
        const bool is_far = before->as<Insert>() && !shows_other_objects &&
                            !places.may_be_on(*before, styles) &&
                            !(now && places.may_be_on(*now, styles));
        if (is_far) continue;
        const Shape was = shapes_before.of(*before), is = now ? shapes_now.of(*now) : Shape();
        const std::vector<P> old_grips = grips_of(was), grips = grips_of(is);
        if (old_grips == grips) continue;  // no grip has moved, so the object counts as unchanged
        if (shows_other_objects || was.size() != is.size()) {
            std::vector<P> added;
            std::ranges::set_difference(grips, old_grips, std::back_inserter(added), is_left_of);
            follow_by_nearness(places.on(was), added);
        } else {
            follow_by_numbers(was, is, places);
            followed.push_back(now);
        }
    }
    std::ranges::sort(followed);
    return followed;
}

/// Finds the measured points of dimensions that may have stayed in spite of an edit, and sets their
/// `Place::may_have_stayed`. An object has a grip or an edge at such a point after the edit, and
/// the dimension may have been drawn to this object. Ignores the objects in `followed`, since it is
/// certain where the points on them are now.
void note_what_may_have_stayed(const ClosedStep& closed, std::span<const Entity* const> followed,
                               const PlaceIndex& places) {
    const auto may_be_on_place = [&](const Entity& entity) {
        if (std::ranges::binary_search(followed, &entity)) return false;
        if (entity.as<Insert>()) return places.may_be_on(entity, closed.styles);
        return !places.on(shape_of(entity.geom)).empty();
    };
    Shapes shapes(closed.document.blocks, closed.styles);
    for (const EntityIndex index : closed.document.indices_matching(may_be_on_place)) {
        for (Place* place : places.on(shapes.of(*closed.document.entity(index))))
            place->may_have_stayed = true;
    }
}

// --- which dimensions may show an old size ----------------------------------------------

/// Whether the number that a dimension shows may still be right after an edit. Each point that the
/// dimension measures has one or more possible positions (`Place`). The number may be right if any
/// combination of these positions gives it.
///
/// `chosen` has the positions that were chosen for the first points. The function tries each
/// position of the next point, and calls itself for the points after that.
bool may_be_right(const UnchangedDimension& left, const DimStyle& style, std::vector<P>& chosen) {
    if (chosen.size() == left.places.size()) return shows_same_at(chosen, *left.dim, style);
    const Place& place = left.places[chosen.size()];
    const auto is_right_at = [&](P point) {
        chosen.push_back(point);
        const bool is_right = may_be_right(left, style, chosen);
        chosen.pop_back();
        return is_right;
    };
    const bool stays = place.may_have_stayed || place.gone_to.empty();
    return (stays && is_right_at(place.at)) || std::ranges::any_of(place.gone_to, is_right_at);
}

/// Removes the dimensions that may still show the right number.
void drop_right_ones(std::vector<UnchangedDimension>& dimensions, const StyleContext& styles) {
    tasks::for_each_index(dimensions.size(), [&](std::size_t i) {
        UnchangedDimension& left = dimensions[i];
        std::vector<P> chosen;
        left.may_be_right = may_be_right(left, styles.dim_style(*left.dim), chosen);
    });
    std::erase_if(dimensions, [](const UnchangedDimension& left) { return left.may_be_right; });
}

/// Counts the unchanged dimensions that may show an old size after an edit. First examines only the
/// objects that the edit has changed. This is fast, and mostly shows that all dimensions are right.
/// If some are still in doubt, examines all objects of the drawing. A dimension is also right if it
/// may have been drawn to an object that has not moved.
std::size_t count_left_behind(const ClosedStep& closed, const Picks& told) {
    const std::vector<ObjectChange> changes = changes_of(closed);
    if (changes.empty()) return 0;
    std::vector<UnchangedDimension> left = dimensions_left_alone(closed, told);
    if (left.empty()) return 0;
    const auto followed = follow(changes, closed, PlaceIndex(left));
    drop_right_ones(left, closed.styles);
    if (left.empty()) return 0;
    note_what_may_have_stayed(closed, followed, PlaceIndex(left));
    drop_right_ones(left, closed.styles);
    return left.size();
}

/// Counts the dimensions with a typed number that no longer fits, because an edit has changed the
/// size that they measure. The user has typed this number in place of the measured one. Ignores
/// ordinate dimensions: their typed numbers may count from another origin.
std::size_t count_old_texts(const ClosedStep& closed) {
    std::size_t count = 0;
    closed.step.before.for_each([&](std::size_t index, const Entity* entity) {
        const Entity* changed = closed.document.entity(index);
        const Dim* before = entity ? entity->dim() : nullptr;
        const Dim* now = changed && entity && changed->id == entity->id ? changed->dim() : nullptr;
        if (!before || !now || now->kind == DimKind::Ordinate) return;
        const bool is_alike =
            now->kind == before->kind || (now->is_linear() && before->is_linear());
        count += is_alike && has_digits(text_for_number(*now)) &&
                 !tess::show_same_number(*before, *now, closed.styles.dim_style(*now));
    });
    return count;
}

}  // namespace

void tell_old_sizes(App& app, UndoRecord& step) {
    if (step.growth != 1) return;  // the edit has scaled all objects to another unit
    Drawing& on = app.drawing();
    // The dimensions are checked in the space that the edit has changed: model space or a sheet. If
    // the edit has changed only the definitions of blocks, the space that the user sees is checked.
    const Space& space = step.before.empty() ? on.space() : on.space_of(step);
    const ClosedStep closed{step, space.doc, space.scene.styles(space.doc, app.toggles)};
    const std::size_t count = count_old_texts(closed) + count_left_behind(closed, app.left_out);
    // While the user drags a slider, many edits are joined into one undo step. The user is told
    // again only if more dimensions may show an old size than at the last message.
    if (count <= std::exchange(step.old_sizes, std::max(step.old_sizes, count))) return;
    app.say(count == 1 ? "1 dimension may show an old size."
                       : message("{} dimensions may show old sizes.", count));
}

}  // namespace quv
