#include "display/search/area_search.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "display/search/clusters.h"
#include "display/search/faces.h"
#include "display/search/loop_edges.h"
#include "display/tess/block_table.h"
#include "display/tess/curves.h"
#include "display/tess/short_lines.h"
#include "model/geometry/geom.h"

// The search looks twice. First at a window around the point, as coarsely as the
// screen shows it; the window grows until it holds a whole loop around the point. Most of a
// town stands beside the point and can't run around it: it is left out before it costs chords.
// Then at the surroundings of that loop, as finely as if they filled a large screen.
namespace quv::hatch {
namespace {

constexpr std::size_t most_segments = 200'000;
constexpr const char* not_closed_in_view =
    "No closed boundary in view. Make sure the area is fully closed, or use the Select option.";
constexpr const char* not_closed =
    "No closed boundary around that point. Make sure the area is fully closed.";

/// In pixels: how far chords are from their curves, and how far apart lines may end.
constexpr double chord_error = 0.5, gap = 0.75;
/// No view reaches farther from the point.
constexpr double widest_view = 2000;
/// As a share of the loop's size, on the second look.
constexpr double fine_gap = 7.5e-5;

auto meets(const BBox& window) {
    return [=](const Segment& line) { return BBox::around(line.a, line.b).meets(window); };
}

/// The lines that may bound an area at a point.
class Lines {
  public:
    Lines(const Sight& sight, P point)
        : sight_(sight), styles_(sight.scene.styles(sight.document)), point_(point) {
        everything_.add(point);
        for (const SceneChunk& chunk : sight.scene.chunks()) everything_.add(chunk.bounds);
        find_cover();
    }
    /// Whether a larger window would show nothing that one could rely on: far away a line runs
    /// beside its way by more than the tolerance.
    bool end_at(const BBox& window, double tolerance) const {
        constexpr double rounding = 0x1p-48;
        const double next = 2 * window.width();
        const double farthest = endless_.empty() ? next : reach_of_endless(next);
        return window.contains(everything_) || farthest * rounding > tolerance;
    }
    std::optional<EntityIndex> cover() const { return cover_; }

    /// What reaches into a window and may run around the point; absent when it is too much.
    std::optional<std::vector<Segment>> within(const BBox& window) {
        small_ = 3 * Clusters::cell_for(window, gap * sight_.pixel);
        if (!look_at(window)) return {};
        std::vector<Segment> found;
        const BBox part = BBox{point_, point_}.grown(reach_of_endless(window.width()));
        for (const Entity* line : endless_) add_part(*line, part, found);
        // Thousands of lines may lie within a few pixels, where one seldom sees more than a few.
        tess::ShortLines short_lines(gap / 2 * sight_.pixel);
        const auto is_there = meets(window);
        const auto take = [&](std::size_t i) {
            for (const Segment& line : chords_of(objects_[i])) {
                if (is_there(line) && short_lines.seen_apart(line.a, line.b)) found.push_back(line);
            }
            return found.size() <= most_segments;
        };
        Clusters clusters = clusters_in(window, found);
        const std::size_t seen = objects_.size();
        for (std::uint32_t i = 0; i < seen; ++i) {
            if (!clusters.reach_around(point_, i)) continue;
            const Object& object = objects_[i];
            const bool fits =
                object.entity->as<Insert>()
                    ? look_into(*object.entity, object.placement, {window, objects_.size(), true})
                    : take(i);
            if (!fits) return {};
        }
        for (std::size_t i = seen; i < objects_.size(); ++i) {
            if (!take(i)) return {};
        }
        return found;
    }

    /// What may bound the area in a loop, with chords of another fineness: where there
    /// is too much, only what comes near the loop.
    std::vector<Segment> around(const LoopEdges& loop, double near, double tolerance) const {
        const BBox window = loop.box().grown(near);
        const auto is_there = meets(window);
        std::size_t count = 0;
        for (const Object& object : objects_)
            count += std::ranges::count_if(object.lines, is_there);
        const auto counts = [&](const Segment& line) {
            return is_there(line) && (count <= most_segments / 4 || loop.near(line, near));
        };
        std::vector<Segment> found;
        for (const Entity* line : endless_) add_part(*line, window, found);
        for (const Object& object : objects_) {
            if (std::ranges::none_of(object.lines, counts)) continue;
            std::ranges::copy_if(lines_of(object, tolerance, tess::bounding_outlines),
                                 std::back_inserter(found), counts);
        }
        return found;
    }

  private:
    /// Of the drawing or, where a reference shows it, of a block.
    struct Object {
        const Entity* entity = nullptr;
        Affine placement;
        BBox box;
        std::vector<Segment> lines;  // as the screen shows it, once somebody has asked
    };
    struct Look {
        BBox window;
        std::size_t first;   // of the objects that the outermost reference shows
        bool whole = false;  // also what is small
    };
    static constexpr std::size_t most_objects = 5 * most_segments;

    /// An endless line loses precision with its length. It is cut off well outside the window,
    /// and only now and then elsewhere, since each change asks for another search.
    static double reach_of_endless(double window) {
        return std::exp2(20 * std::ceil(std::log2(window) / 20));
    }

    /// So few cells large that its box says well enough what it hangs together with.
    bool is_small(const BBox& box) const { return std::max(box.width(), box.height()) < small_; }

    bool covered(EntityIndex index) const {
        return cover_ && is_hidden_by(sight_.document, *cover_, index);
    }

    void find_cover() {
        const BBox there{point_, point_};
        sight_.scene.query_visible(sight_.document, {}, there, [&](EntityIndex index) {
            const Entity& entity = *sight_.document.entity(index);
            const auto is_clear = [&](const Entity& object, const Affine& placement,
                                      const StyleContext&) {
                return !covers(object, placement, point_);
            };
            const bool is_cover = covers(entity, {}, point_) ||
                                  !sight_.blocks.visit_in_rect(sight_.document, styles_, entity,
                                                               there, Sought::Boxes, is_clear);
            if (is_cover && !covered(index)) cover_ = index;
            return true;
        });
    }

    /// Finds the objects in a window. Whether they aren't too many.
    bool look_at(const BBox& window) {
        objects_.resize(loose_);
        sight_.scene.query_visible(sight_.document, {}, window, [&](EntityIndex index) {
            if (!known_.insert(index).second || covered(index)) return true;
            const Entity& entity = *sight_.document.entity(index);
            if (entity.is_construction_line()) {
                endless_.push_back(&entity);
            } else if (entity.as<Insert>()) {
                references_.push_back(&entity);
            } else if (tess::may_bound(entity.kind())) {
                objects_.push_back({&entity, {}, sight_.scene.bounds(index), {}});
            }
            return objects_.size() <= most_objects;
        });
        loose_ = objects_.size();
        return loose_ <= most_objects &&
               std::ranges::all_of(references_, [&](const Entity* entity) {
                   return add_reference(*entity, {}, {window, objects_.size()}, 0);
               });
    }
    /// A whole plan may be one reference, so each window asks anew what it shows there.
    bool add_reference(const Entity& reference, const Affine& around, const Look& look, int depth) {
        const BBox box = around.box_of(tess::bounds(reference, styles_));
        if (look.whole || !is_small(box) || box.contains(point_))
            return look_into(reference, around, look, depth);
        objects_.push_back({&reference, around, box, {}});
        return objects_.size() <= most_objects;
    }
    /// `around` may stand in the list that grows meanwhile.
    bool look_into(const Entity& reference, Affine around, const Look& look, int depth = 0) {
        if (!tess::shows_anything(*reference.as<Insert>(), styles_, depth)) return true;
        const auto add = [&](const Entity& entity, const Affine& placement, const StyleContext&) {
            if (entity.as<Insert>()) return add_reference(entity, placement, look, depth + 1);
            // In a block that, too, is what has come before.
            if (covers(entity, placement, point_)) objects_.resize(look.first);
            if (tess::may_bound(entity.kind())) {
                const BBox box = placement.box_of(tess::bounds(entity, styles_));
                objects_.push_back({&entity, placement, box, {}});
            }
            return objects_.size() <= most_objects;
        };
        return sight_.blocks.visit_in_rect(sight_.document, styles_, reference, look.window,
                                           Sought::Boxes, add, 1, around);
    }

    /// What hangs together of the objects, whose numbers come first, and some more lines.
    Clusters clusters_in(const BBox& window, std::span<const Segment> more) {
        Clusters clusters(window, gap * sight_.pixel, objects_.size() + more.size());
        std::uint32_t item = 0;
        for (Object& object : objects_) {
            if (is_small(object.box)) {
                clusters.add_box(item, object.box);
            } else {
                for (const Segment& line : chords_of(object))
                    clusters.add_line(item, line.a, line.b);
            }
            ++item;
        }
        for (const Segment& line : more) clusters.add_line(item++, line.a, line.b);
        return clusters;
    }
    const std::vector<Segment>& chords_of(Object& object) const {
        if (object.lines.empty())
            object.lines = lines_of(object, chord_error * sight_.pixel, tess::sparse_outlines);
        return object.lines;
    }
    std::vector<Segment> lines_of(const Object& object, double tolerance,
                                  decltype(tess::bounding_outlines)& outlines_of) const {
        const Affine& at = object.placement;
        const double scale = std::max(length(at.turn({1, 0})), length(at.turn({0, 1})));
        std::vector<Segment> lines;
        for (const tess::Chords& chords : outlines_of(
                 *object.entity, styles_, tolerance / std::max(scale, 1e-12), everything_)) {
            const std::vector<P>& points = chords.points;
            for (std::size_t i = chords.closed ? 0 : 1; i < points.size(); ++i) {
                lines.push_back({at(points[i == 0 ? points.size() - 1 : i - 1]), at(points[i])});
            }
        }
        std::erase_if(lines, [](const Segment& s) { return !finite(s.a) || !finite(s.b); });
        return lines;
    }
    static void add_part(const Entity& endless, const BBox& window, std::vector<Segment>& lines) {
        const auto part = geom::clip_construction_line(endless, window);
        if (part) lines.push_back({part->first, part->second});
    }

    const Sight& sight_;
    const StyleContext& styles_;
    P point_;
    BBox everything_;
    std::optional<EntityIndex> cover_;
    std::unordered_set<EntityIndex> known_;
    std::vector<const Entity*> endless_, references_;
    /// First those of the drawing, which are looked at once; then what references show
    /// in the last window.
    std::vector<Object> objects_;
    std::size_t loose_ = 0;
    double small_ = 0;  // in the last window
};

double length_around(const Loop& loop) {
    double total = 0;
    for (std::size_t i = 0; i < loop.size(); ++i) {
        total += distance(loop[i], loop[(i + 1) % loop.size()]);
    }
    return total;
}

std::optional<Loop> area_around(P point, std::span<const Segment> lines, double tolerance) {
    auto net = connect(lines, tolerance);
    if (!net) return {};
    Faces faces = faces_of(std::move(*net));
    const auto found = loop_at_point(faces.areas, point);
    if (!found) return {};
    return std::move(faces.areas[*found]);
}

Result<Loop> first_look(Lines& lines, P point, double pixel, double tolerance) {
    std::vector<Segment> searched;
    std::optional<Loop> found;
    for (double reach = 60 * pixel;; reach *= 2) {
        const BBox window = BBox{point, point}.grown(reach);
        auto near = lines.within(window);
        // Beyond the view nobody knows whether a larger area is closed.
        if (!near) return Failure{reach > widest_view * pixel ? not_closed_in_view : too_many};
        if (*near != searched) found = area_around(point, *near, tolerance);
        searched = std::move(*near);
        // Outside the window other objects are missing.
        if (found && window.contains(box_of(*found))) return std::move(*found);
        if (lines.end_at(window, tolerance)) return Failure{not_closed};
    }
}

/// Whether a loop keeps to another one, but for excursions that are tiny or no wider
/// than the tolerance: what is so narrow was closed when the other was found.
bool keeps_to(const Loop& loop, const LoopEdges& other, double tolerance) {
    const auto is_near = [&](P corner) { return other.near(corner, 3 * tolerance); };
    const auto home = std::ranges::find_if(loop, is_near);
    if (home == loop.end()) return false;
    const auto start = static_cast<std::size_t>(home - loop.begin());
    const double tiny = 1e-3 * std::abs(geom::polygon_area_signed(loop));
    Loop excursion;
    for (std::size_t i = 0; i <= loop.size(); ++i) {
        const P corner = loop[(start + i) % loop.size()];
        excursion.push_back(corner);
        if (!is_near(corner)) continue;
        const double area = std::abs(geom::polygon_area_signed(excursion));
        if (area > std::max(tiny, tolerance * length_around(excursion) / 2)) return false;
        excursion = {corner};
    }
    return true;
}

}  // namespace

bool is_hidden_by(const Document& document, EntityIndex cover, EntityIndex index) {
    return document.entity(index)->dorder < document.entity(cover)->dorder;
}

bool covers(const Entity& entity, const Affine& placement, P point) {
    const Wipeout* wipeout = entity.as<Wipeout>();
    if (!wipeout) return false;
    std::vector<P> outline = wipeout->pts.copy();
    for (P& p : outline) p = placement(p);
    return geom::point_in_polygon(outline, point);
}

Result<FoundArea> find_area(const Sight& sight, P point) {
    Lines lines(sight, point);
    const double tolerance = std::max(gap * sight.pixel, 1e-7);
    const auto rough = first_look(lines, point, sight.pixel, tolerance);
    if (!rough) return Failure{rough.reason()};

    const LoopEdges course(*rough);
    const double size = std::max(course.box().width(), course.box().height());
    const auto near =
        lines.around(course, 3 * tolerance, std::min(chord_error_in(course.box()), tolerance / 2));
    // Where lines leave a gap, the smallest tolerance that closes it will do.
    for (double finer = size * fine_gap;; finer *= 4) {
        finer = std::min(finer, tolerance);
        const auto fine = area_around(point, near, finer);
        if (fine && keeps_to(*fine, course, tolerance) &&
            keeps_to(*rough, LoopEdges(*fine), tolerance)) {
            return FoundArea{straightened(*fine, finer / 4), finer, lines.cover()};
        }
        if (finer == tolerance) break;
    }
    return FoundArea{straightened(*rough, tolerance / 4), tolerance, lines.cover()};
}

}  // namespace quv::hatch
