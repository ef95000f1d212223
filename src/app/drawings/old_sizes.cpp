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
// A dimension stores the coordinates of the points that it measures, but not the objects on which
// these points lie. If a wall is made longer, its dimension still shows the old length. So after
// each edit, the user is told how many dimensions may show an old size.
//
// The words
//
// - edit: everything that one UNDO takes back
// - measured point: a point that a dimension measures, such as the corner of a wall
// - grip: an end, a corner or a centre of an object
// - edge: a straight edge of an object
//
// The method
//
// 1. For each measured point, find the objects that had a grip or an edge at this point before the
//    edit. Edges count only if the dimension can have been drawn to them. For example, they must be
//    parallel to its extension lines.
// 2. If the edit has moved this grip or edge, the measured point may have moved with it.
// 3. If another object has a grip or an edge at the old position, the measured point may also have
//    stayed there.
// 4. So each measured point has one or more possible positions. If no combination of them gives the
//    number that the dimension shows, the dimension is counted.
//
// An example
//
// A dimension shows 460. It measures from (60, 0), the corner of a cupboard, to (520, 0), the
// corner of another cupboard. The user moves the second cupboard by 100 to the left, so its corner
// is now at (420, 0). The distance is now 360, not 460, so the dimension is counted.
//
// If a post has a corner at (520, 0), too, the dimension may have been drawn to the post. Then 460
// may still be right, and the dimension isn't counted.
//
// The limits
//
// The method guesses to which object a dimension was drawn. So it misses some wrong dimensions, and
// counts a few correct ones. This is why the user reads that a dimension "may" show an old size.
//
// The method is for dimensions that the edit has not changed. `count_old_texts` checks the others.
namespace quv {
namespace {

// --- what dimensions measure -------------------------------------------------------

/// A point that a dimension measures, with the positions that it may have after an edit.
struct MeasuredPoint {
    P at;         // position of the measured point before the edit
    double near;  // tolerance: a point this close to `at` is the same point
    /// Directions (unit vectors) of the edges on which the measured point can lie. For example, a
    /// horizontal dimension measures from one vertical edge to another. If the list is empty, all
    /// directions are possible.
    std::vector<P> edge_directions;

    /// Positions to which an edit may have moved the measured point. For example, the point was the
    /// corner of a wall, and the edit has moved the wall.
    std::vector<P> possible_positions;
    /// New position of the corner, end or centre that the dimension measured before the edit.
    /// Absent if it is unknown.
    std::optional<P> grip_moved_to;
    bool may_have_stayed = false;  // whether the edit may have left this point in place
};

bool is_angle(const Dim& dim) { return dim.kind == DimKind::Angular && !dim.arclen; }

/// Returns the point of a circle at an angle of 1 radian. Radius dimensions don't store the point
/// to which they measure, so this point is used.
P point_on_circle(P center, double r) { return center + at_angle(1) * r; }

/// Returns the points that a dimension measures, such as the two ends of a wall. For an angle,
/// these are its vertex and a point on each side.
std::vector<P> measured_points(const Dim& dim) {
    if (dim.is_linear()) return {dim.a, dim.b};
    if (dim.kind == DimKind::Ordinate) return {dim.a};
    if (dim.kind != DimKind::Angular) return {dim.c, point_on_circle(dim.c, dim.r)};
    const double r = dim.arclen && dim.ar > 0 ? dim.ar : dim.r;
    const double first = is_angle(dim) && dim.l1 > 0 ? dim.l1 : r;
    const double second = is_angle(dim) && dim.l2 > 0 ? dim.l2 : r;
    return {dim.c, dim.c + at_angle(dim.a1) * first, dim.c + at_angle(dim.a2) * second};
}

/// Returns a copy of a dimension that measures other points. `points` has the same order as the
/// result of `measured_points`.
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

/// Whether a dimension would show the same size if it measured the given points. For example, a
/// rotated wall keeps its length, and a mirrored angle keeps its size.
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
/// to which the dimension can have been drawn.
std::vector<MeasuredPoint> measured_points_of(const Dim& dim) {
    std::vector<P> edge_directions;
    if (is_angle(dim)) edge_directions = {at_angle(dim.a1), at_angle(dim.a2)};
    if (dim.is_linear() || dim.kind == DimKind::Ordinate)
        edge_directions = {left_of(tess::measuring_direction(dim))};
    const std::vector<P> points = measured_points(dim);
    std::vector<MeasuredPoint> measured_points;
    for (const P point : points)
        measured_points.push_back({point, geom::point_tolerance(points), edge_directions});
    return measured_points;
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

/// The straight edges of an object, and its grips (ends, corners, centres) as edges without length.
/// Moving or stretching the object doesn't change their order.
using Shape = std::vector<Edge>;

/// Returns the grips (ends, corners, centres) and the straight edges of an object. Texts,
/// dimensions and hatches have none.
Shape shape_of(const Geom& geom) {
    if (tess::carries_text(static_cast<GeomKind>(geom.index()))) return {};
    std::vector<P> grips = geom::entity_key_points(geom);
    if (std::holds_alternative<Line>(geom)) grips.erase(grips.begin() + 1);  // removes the midpoint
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
    /// How many more objects, grips and edges may be read from blocks. Nested block references can
    /// show billions of lines, which would take too long.
    std::ptrdiff_t room_ = 4'000'000;
};

/// Returns where on an edge a measured point lies: 0 is the start of the edge, 1 is its end.
/// Returns nothing if the point is too far from the edge.
std::optional<double> share_at(const MeasuredPoint& measured, const Edge& edge) {
    const P way = measured.at - edge.a;
    if (edge.is_grip()) return length(way) <= measured.near ? std::optional(0.0) : std::nullopt;
    const P course = unit_towards(edge.a, edge.b);
    const auto is_course = [&](P other) { return std::abs(cross(course, other)) < 1e-6; };
    if (!measured.edge_directions.empty() &&
        std::ranges::none_of(measured.edge_directions, is_course))
        return {};
    const double share = dot(course, way) / distance(edge.a, edge.b);
    if (std::abs(cross(course, way)) > measured.near || share < -0.25 || share > 1.25) return {};
    return share;
}

/// A dimension that an edit has not changed. It may show an old size, since the edit may have
/// changed the object that it measures.
struct UnchangedDimension {
    const Dim* dim;
    std::vector<MeasuredPoint> measured_points;
    bool may_be_right = false;
};

/// For a given object, finds the points on it that dimensions measure.
class MeasuredPointIndex {
  public:
    explicit MeasuredPointIndex(std::span<UnchangedDimension> dimensions) {
        std::vector<BBox> boxes;
        for (UnchangedDimension& dimension : dimensions) {
            for (MeasuredPoint& measured : dimension.measured_points) {
                measured_points_.push_back(&measured);
                boxes.push_back(BBox::around(measured.at, measured.at).grown(measured.near));
            }
        }
        index_ = index_over(boxes);
    }

    /// Calls `visit(place, share)` for each measured point on an edge. `share` tells where on the
    /// edge the point lies: 0 is the start, 1 is the end.
    template <class Visit>
    void on_edge(const Edge& edge, const Visit& visit) const {
        index_.query(BBox::around(edge.at(-0.25), edge.at(1.25)), [&](std::uint32_t i) {
            if (const auto share = share_at(*measured_points_[i], edge))
                visit(*measured_points_[i], *share);
            return true;
        });
    }
    /// Returns the measured points of dimensions that lie on the grips (ends, corners, centres) or
    /// edges of an object.
    std::vector<MeasuredPoint*> on(const Shape& shape) const {
        std::vector<MeasuredPoint*> found;
        for (const Edge& edge : shape)
            on_edge(edge, [&](MeasuredPoint& measured, double) { found.push_back(&measured); });
        std::ranges::sort(found);
        found.erase(std::unique(found.begin(), found.end()), found.end());
        return found;
    }
    /// Whether a measured point of a dimension may lie on a block reference. To be fast, this
    /// function only checks an enlarged bounding box of the reference.
    bool may_be_on(const Entity& reference, const StyleContext& styles) const {
        const BBox box = tess::bounds(reference, styles);
        return !index_.query(box.grown(std::max(box.width(), box.height())),
                             [](std::uint32_t) { return false; });
    }

  private:
    std::vector<MeasuredPoint*> measured_points_;
    BoxIndex index_;
};

// --- where the measured points have moved -----------------------------------------------

/// Finds the new positions of the points that dimensions measure on an edited object. `before[i]`
/// and `now[i]` must be the same corner or edge of the object, before and after the edit.
void follow_by_numbers(const Shape& before, const Shape& now,
                       const MeasuredPointIndex& measured_points) {
    for (std::size_t i = 0; i < before.size(); ++i) {
        measured_points.on_edge(before[i], [&](MeasuredPoint& measured, double share) {
            const P to = now[i].at(share);
            measured.possible_positions.push_back(to);
            if (!before[i].is_grip()) return;
            if (!measured.grip_moved_to) measured.grip_moved_to = to;
            // The ends of two lines met at the measured point, and the edit has moved them apart.
            // The dimension may still measure the point where they met.
            measured.may_have_stayed |= distance(*measured.grip_moved_to, to) > measured.near;
        });
    }
}

/// Compares two points for sorting them from left to right. Points with the same x are sorted from
/// bottom to top.
bool is_left_of(P a, P b) { return std::pair(a.x, a.y) < std::pair(b.x, b.y); }

/// Returns the positions of an object's grips (ends, corners, centres), sorted from left to right
/// and without duplicates.
std::vector<P> grips_of(const Shape& shape) {
    std::vector<P> grips;
    for (const Edge& edge : shape)
        if (edge.is_grip()) grips.push_back(edge.a);
    std::ranges::sort(grips, is_left_of);
    grips.erase(std::unique(grips.begin(), grips.end()), grips.end());
    return grips;
}

/// Returns the 24 points nearest to `center`, or all points if there are fewer. Leaves out points
/// with infinite coordinates, which a huge scale can cause.
std::vector<P> nearest_points(P center, std::span<const P> points, const BoxIndex& index) {
    constexpr std::size_t most = 24;
    std::vector<P> nearest;
    index.visit_by_distance(center, [&](std::uint32_t i) {
        if (!std::isfinite(distance(points[i], center))) return false;
        nearest.push_back(points[i]);
        return nearest.size() < most;
    });
    return nearest;
}

/// Finds possible new positions of the points that dimensions measure on an edited object. It is
/// unknown which of the object's corners was which before the edit. So each point may now be at any
/// of the 24 new corners nearest to it.
void follow_by_nearness(std::span<MeasuredPoint* const> touched, std::span<const P> new_grips) {
    std::vector<BBox> boxes;
    for (const P grip : new_grips) boxes.push_back(BBox::around(grip, grip));
    const BoxIndex index = index_over(boxes);
    for (MeasuredPoint* measured : touched) {
        const std::vector<P> nearest = nearest_points(measured->at, new_grips, index);
        measured->possible_positions.insert(measured->possible_positions.end(), nearest.begin(),
                                            nearest.end());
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

/// Returns the names of the blocks that an edit has changed, and of all blocks that contain
/// references to them.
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

/// Returns the dimensions that an edit has not changed, except those that show no number. Also
/// leaves out the dimensions in `told`, because the command has already told the user about them.
std::vector<UnchangedDimension> dimensions_left_alone(const ClosedStep& closed, Picks told) {
    const auto& [step, document, styles] = closed;
    std::ranges::sort(told);
    std::vector<UnchangedDimension> left;
    for (const EntityIndex index :
         document.indices_matching([](const Entity& entity) { return entity.dim() != nullptr; })) {
        const Entity &now = *document.entity(index), *before = step.before.find(index);
        const bool has_changed = step.before.holds(index) && (!before || before->geom != now.geom);
        if (has_changed || std::ranges::binary_search(told, index)) continue;
        if (shows_size(*now.dim())) left.push_back({now.dim(), measured_points_of(*now.dim())});
    }
    return left;
}

/// Finds the positions to which an edit may have moved the points that dimensions measure
/// (`MeasuredPoint::possible_positions`). Returns the objects whose corners could be matched one by
/// one with those before the edit, sorted by memory address.
std::vector<const Entity*> follow(std::span<const ObjectChange> changes, const ClosedStep& closed,
                                  const MeasuredPointIndex& measured_points) {
    const auto& [step, document, styles] = closed;
    Shapes shapes_before(step.blocks ? step.blocks->before : document.blocks, styles);
    Shapes shapes_now(document.blocks, styles);
    std::vector<const Entity*> followed;
    for (const auto& [before, now, shows_other_objects] : changes) {
        const bool is_far = before->as<Insert>() && !shows_other_objects &&
                            !measured_points.may_be_on(*before, styles) &&
                            !(now && measured_points.may_be_on(*now, styles));
        if (is_far) continue;
        const Shape was = shapes_before.of(*before), is = now ? shapes_now.of(*now) : Shape();
        const std::vector<P> old_grips = grips_of(was), grips = grips_of(is);
        if (old_grips == grips) continue;  // no grip has moved, so the object counts as unchanged
        if (shows_other_objects || was.size() != is.size()) {
            std::vector<P> added;
            std::ranges::set_difference(grips, old_grips, std::back_inserter(added), is_left_of);
            follow_by_nearness(measured_points.on(was), added);
        } else {
            follow_by_numbers(was, is, measured_points);
            followed.push_back(now);
        }
    }
    std::ranges::sort(followed);
    return followed;
}

/// Marks the points of dimensions at which an object has a corner or an edge after the edit. Such a
/// dimension may still be correct. Ignores the objects in `followed`, since it is known where the
/// edit has moved them.
void note_what_may_have_stayed(const ClosedStep& closed, std::span<const Entity* const> followed,
                               const MeasuredPointIndex& measured_points) {
    const auto may_be_on_place = [&](const Entity& entity) {
        if (std::ranges::binary_search(followed, &entity)) return false;
        if (entity.as<Insert>()) return measured_points.may_be_on(entity, closed.styles);
        return !measured_points.on(shape_of(entity.geom)).empty();
    };
    Shapes shapes(closed.document.blocks, closed.styles);
    for (const EntityIndex index : closed.document.indices_matching(may_be_on_place)) {
        for (MeasuredPoint* measured :
             measured_points.on(shapes.of(*closed.document.entity(index))))
            measured->may_have_stayed = true;
    }
}

// --- which dimensions may show an old size ----------------------------------------------

/// Whether the number that a dimension shows may still be right after an edit. Tries all
/// combinations of the positions that its measured points may have now.
///
/// The function calls itself for each further point. `chosen` has the positions of the points
/// before it.
bool may_be_right(const UnchangedDimension& left, const DimStyle& style, std::vector<P>& chosen) {
    if (chosen.size() == left.measured_points.size())
        return shows_same_at(chosen, *left.dim, style);
    const MeasuredPoint& measured = left.measured_points[chosen.size()];
    const auto is_right_at = [&](P point) {
        chosen.push_back(point);
        const bool is_right = may_be_right(left, style, chosen);
        chosen.pop_back();
        return is_right;
    };
    const bool stays = measured.may_have_stayed || measured.possible_positions.empty();
    return (stays && is_right_at(measured.at)) ||
           std::ranges::any_of(measured.possible_positions, is_right_at);
}

/// Shortens the list `dimensions`: removes the dimensions whose numbers may still be right.
void drop_right_ones(std::vector<UnchangedDimension>& dimensions, const StyleContext& styles) {
    tasks::for_each_index(dimensions.size(), [&](std::size_t i) {
        UnchangedDimension& left = dimensions[i];
        std::vector<P> chosen;
        left.may_be_right = may_be_right(left, styles.dim_style(*left.dim), chosen);
    });
    std::erase_if(dimensions, [](const UnchangedDimension& left) { return left.may_be_right; });
}

/// Counts the unchanged dimensions that may show an old size after an edit. First examines only the
/// edited objects, which is fast. If some dimensions then seem wrong, examines all objects of the
/// drawing.
std::size_t count_left_behind(const ClosedStep& closed, const Picks& told) {
    const std::vector<ObjectChange> changes = changes_of(closed);
    if (changes.empty()) return 0;
    std::vector<UnchangedDimension> left = dimensions_left_alone(closed, told);
    if (left.empty()) return 0;
    const auto followed = follow(changes, closed, MeasuredPointIndex(left));
    drop_right_ones(left, closed.styles);
    if (left.empty()) return 0;
    note_what_may_have_stayed(closed, followed, MeasuredPointIndex(left));
    drop_right_ones(left, closed.styles);
    return left.size();
}

/// Counts the dimensions with a typed number that no longer fits, because an edit has changed the
/// size that they measure. Ignores ordinate dimensions: their typed numbers may count from another
/// origin.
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
    // While the user drags a slider, this function runs many times. The user gets a new message
    // only if `count` has grown.
    if (count <= std::exchange(step.old_sizes, std::max(step.old_sizes, count))) return;
    app.say(count == 1 ? "1 dimension may show an old size."
                       : message("{} dimensions may show old sizes.", count));
}

}  // namespace quv
