#include "app/drawings/left_dimensions.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>

#include "base/tasks.h"
#include "model/blocks/blocks.h"
#include "model/geometry/box_index.h"
#include "model/geometry/geom.h"

namespace quv {
namespace {

// --- what a dimension measures ---------------------------------------------------

/// Between two sides: the ends of a length, the directions of an angle; a radius has one.
using Sides = std::array<P, 2>;

bool is_round(const Dim& dim) {
    return dim.kind == DimKind::Radius || dim.kind == DimKind::Diameter || dim.arclen;
}
bool is_angle(const Dim& dim) { return dim.kind == DimKind::Angular && !dim.arclen; }
/// An ordinate has the one whose coordinate it shows.
bool has_ends(const Dim& dim) { return dim.is_linear() || dim.kind == DimKind::Ordinate; }
double radius_of(const Dim& dim) { return dim.arclen && dim.ar > 0 ? dim.ar : dim.r; }

Sides sides_of(const Dim& dim) {
    if (has_ends(dim)) return {dim.a, dim.b};
    if (is_angle(dim)) return {at_angle(dim.a1), at_angle(dim.a2)};
    return {P{radius_of(dim), 0}, P{}};
}

/// Where an arc ends that is measured from one end to the other.
Sides arc_ends(const Dim& dim) {
    const double r = is_angle(dim) ? dim.l1 : radius_of(dim);
    return {dim.c + at_angle(dim.a1) * r, dim.c + at_angle(dim.a2) * r};
}

double near_of(const Dim& dim) {
    return has_ends(dim) ? geom::closeness({dim.a, dim.b})
                         : geom::closeness({dim.c}, radius_of(dim));
}

/// The same dimension between other sides.
Dim between(Dim dim, const Sides& sides) {
    const auto& [a, b] = sides;
    if (has_ends(dim)) {
        dim.a = a;
        dim.b = b;
    } else if (is_angle(dim)) {
        const Sides was = sides_of(dim);
        const auto turn = [](P from, P to) { return std::atan2(cross(from, to), dot(from, to)); };
        dim.a2 += std::remainder(turn(was[1], b) - turn(was[0], a), pi);
    } else {
        (dim.arclen ? dim.ar : dim.r) = a.x;
    }
    return dim;
}

/// Whether it would show what it shows. What has been moved or turned whole has the same distances
/// as before.
bool measures_the_same(const Dim& dim, const Sides& sides, const DimStyle& style) {
    if (tess::show_same_number(dim, between(dim, sides), style)) return true;
    const auto& [a, b] = sides;
    const double near = near_of(dim) + geom::closeness({a, b});
    return dim.is_linear() && std::abs(distance(a, b) - distance(dim.a, dim.b)) <= near;
}

bool has_digits(std::string_view text) { return text.find_first_of("0123456789") != text.npos; }
/// What was typed in place of its number; empty where that shows.
std::string_view text_for_number(const Dim& dim) {
    const std::string_view text = dim.over ? dim.over->view() : std::string_view();
    return text.find("<>") == text.npos ? text : std::string_view();
}
/// Some name what they measure by a letter.
bool shows_size(const Dim& dim) {
    const std::string_view text = text_for_number(dim);
    return text.empty() || has_digits(text);
}

// --- what became of it --------------------------------------------------------------

/// In place of a side: the directions in which an arc ends now.
constexpr std::uint32_t sweep = 2;

/// Of one side of a dimension.
struct Trace {
    std::uint32_t dimension;
    std::uint32_t side;
    std::optional<P> to;  // where it has gone
    bool stays;
    std::size_t part;  // that has taken it along
    double away = 0;   // from the end of an edge that it belongs to; 0 on a grip
};

/// The sides of dimensions by their places, to find those that lie at a grip or an edge.
class Marks {
  public:
    struct Mark {
        P at;
        double near;
        std::uint32_t dimension, side;
    };
    void add(const Mark& mark) {
        marks_.push_back(mark);
        near_ = std::max(near_, mark.near);
        box.add(mark.at);
    }
    void sort() { std::ranges::sort(marks_, {}, by_x); }
    template <class Visit>
    void in(const BBox& there, const Visit& visit) const {
        auto mark = std::ranges::lower_bound(marks_, there.min.x, {}, by_x);
        for (; mark != marks_.end() && mark->at.x <= there.max.x; ++mark) {
            if (there.contains(mark->at)) visit(*mark);
        }
    }
    template <class Visit>
    void at(P place, const Visit& visit) const {
        in(BBox::around(place, place).grown(near_), [&](const Mark& mark) {
            if (distance(mark.at, place) <= mark.near) visit(mark);
        });
    }
    /// Whether one may lie at a grip of a part, or as far beyond its edges as they reach.
    bool any_beside(const Part& part) const {
        if (empty()) return false;
        BBox box;
        for (const P grip : part.grips()) box.add(grip);
        bool found = false;
        in(box.grown(std::max(box.width(), box.height()) / 4 + near_),
           [&](const Mark&) { found = true; });
        return found;
    }
    bool empty() const { return marks_.empty(); }
    BBox box;

  private:
    static double by_x(const Mark& mark) { return mark.at.x; }
    std::vector<Mark> marks_;
    double near_ = 0;
};

/// The dimensions that a step has left alone, and where it has taken what they measure.
class LeftAlone {
  public:
    LeftAlone(const Document& document, std::span<const EntityIndex> dimensions) {
        for (const EntityIndex index : dimensions) {
            const Dim& dim = *document.entity(index)->dim();
            if (!shows_size(dim)) continue;
            const auto number = static_cast<std::uint32_t>(dims_.size());
            dims_.push_back(&dim);
            if (has_ends(dim)) {
                ends_.add({dim.a, near_of(dim), number, 0});
                if (dim.is_linear()) ends_.add({dim.b, near_of(dim), number, 1});
            } else if (is_round(dim)) {
                centers_.add({dim.c, near_of(dim), number, 0});
            } else if (is_angle(dim)) {
                angles_.push_back(number);
            }
            const bool may_span_arc = dim.arclen || (is_angle(dim) && dim.l1 > 0);
            if (may_span_arc) arcs_.add({dim.c, near_of(dim), number, sweep});
        }
        ends_.sort();
        centers_.sort();
        arcs_.sort();
    }

    const Dim& operator[](std::size_t number) const { return *dims_[number]; }

    /// Where something can have changed that they measure.
    BBox reach() const {
        BBox box = ends_.box;
        for (const Dim* dim : dims_) {
            if (!has_ends(*dim)) box.add(BBox::around(dim->c, dim->c).grown(reach_of(*dim)));
        }
        return box;
    }

    void follow(const PartChange& change, std::vector<Trace>& traces) const {
        const bool has_ends = ends_.any_beside(change.before);
        if (has_ends) follow_grips(change, traces);
        if (!arcs_.empty()) follow_sweep(change, traces);
        if (!has_ends && centers_.empty() && angles_.empty()) return;
        const std::vector<PathSeg> was = change.before.segments();
        const std::vector<PathSeg> is =
            change.keeps_corners() ? change.now.segments() : std::vector<PathSeg>();
        for (std::size_t i = 0; i < was.size(); ++i) {
            const PathSeg* now = is.size() == was.size() ? &is[i] : nullptr;
            if (was[i].arc) {
                follow_round(was[i], now, change.now.id, traces);
            } else {
                follow_direction(was[i], now, change.now.id, traces);
                if (has_ends) follow_edge(was[i], now, change, traces);
            }
        }
    }

  private:
    static double reach_of(const Dim& dim) { return std::max({dim.r, dim.ar, dim.l1, dim.l2}); }

    void follow_grips(const PartChange& change, std::vector<Trace>& traces) const {
        const std::vector<P> was = change.before.grips();
        std::vector<P> is;
        for (std::size_t i = 0; i < was.size(); ++i) {
            ends_.at(was[i], [&](const Marks::Mark& mark) {
                if (is.empty() && change.keeps_corners()) is = change.now.grips();
                const auto way = i < is.size() ? std::optional(is[i] - was[i]) : std::nullopt;
                traces.push_back(trace_of(mark, way, change));
            });
        }
    }

    /// A line that has got another size before still has one end of its dimension.
    static bool is_measured_from(const PathSeg& line, const Dim& dim, std::uint32_t side) {
        const P from = sides_of(dim)[side];
        return dim.is_linear() &&
               std::min(distance(from, line.a), distance(from, line.b)) <= near_of(dim);
    }

    void follow_edge(const PathSeg& was, const PathSeg* is, const PartChange& change,
                     std::vector<Trace>& traces) const {
        if (change.before.entity->is_construction_line()) return;
        const BBox there = BBox::around(was.a, was.b).grown(was.length() / 4);
        ends_.in(there, [&](const Marks::Mark& mark) {
            const Dim& dim = *dims_[mark.dimension];
            const P measured = tess::measuring_direction(dim);
            auto end = nearer_end(was, mark.at, mark.near, left_of(measured));
            if (!end && is_measured_from(was, dim, 1 - mark.side)) {
                end = nearer_end(was, mark.at, mark.near, measured);
                if (end && end->away > was.length() / 4) return;
            }
            if (!end || end->away <= mark.near) return;
            std::optional<P> way;
            if (is && !is->arc) way = end->second ? is->b - was.b : is->a - was.a;
            traces.push_back(trace_of(mark, way, change));
            traces.back().away = end->away;
        });
    }

    /// Of an end that has gone a `way` with a part, if anybody knows it.
    Trace trace_of(const Marks::Mark& mark, std::optional<P> way, const PartChange& change) const {
        Trace trace{mark.dimension, mark.side, {}, true, change.now.id};
        if (!way) return trace;
        const P along = tess::measuring_direction(*dims_[mark.dimension]);
        if (std::abs(dot(*way, along)) <= mark.near) return trace;  // only along its extension line
        trace.to = mark.at + *way;
        trace.stays = std::ranges::any_of(
            change.now.corners(), [&](P corner) { return distance(corner, mark.at) <= mark.near; });
        return trace;
    }

    void follow_round(const PathSeg& was, const PathSeg* is, std::size_t part,
                      std::vector<Trace>& traces) const {
        centers_.at(was.c, [&](const Marks::Mark& mark) {
            const double r = radius_of(*dims_[mark.dimension]);
            if (!(std::abs(was.r - r) <= mark.near)) return;
            const bool has_radius = is && is->arc && !std::isnan(is->r);
            Trace trace{mark.dimension, 0, {}, !has_radius, part};
            if (has_radius) trace.to = P{is->r, 0};
            traces.push_back(trace);
        });
    }

    /// An arc that has only got longer or shorter.
    void follow_sweep(const PartChange& change, std::vector<Trace>& traces) const {
        if (!change.before.entity->as<Arc>() || !change.keeps_corners()) return;
        const P center = change.before.grips()[0], now = change.now.grips()[0];
        const std::vector<P> was = change.before.corners(), is = change.now.corners();
        arcs_.at(center, [&](const Marks::Mark& mark) {
            const auto [first, last] = arc_ends(*dims_[mark.dimension]);
            const auto are_near = [&](P a, P b) { return distance(a, b) <= mark.near; };
            const double grown = distance(is[0], now) - distance(was[0], center);
            if (!are_near(was[0], first) || !are_near(was[1], last)) return;
            if (!are_near(now, center) || std::abs(grown) > mark.near) return;
            const P ends{direction(is[0] - now), direction(is[1] - now)};
            traces.push_back({mark.dimension, mark.side, ends, false, change.now.id});
        });
    }

    /// A line may be a side of any angle whose corner it would reach.
    void follow_direction(const PathSeg& was, const PathSeg* is, std::size_t part,
                          std::vector<Trace>& traces) const {
        const P before = unit_towards(was.a, was.b);
        for (const std::uint32_t number : angles_) {
            const Dim& dim = *dims_[number];
            const double near = geom::closeness({dim.c, was.a, was.b});
            if (std::abs(cross(before, dim.c - was.a)) > near) continue;
            for (const std::uint32_t side : {0u, 1u}) {
                const P ray = sides_of(dim)[side];
                if (std::abs(cross(before, ray)) > 1e-9) continue;
                Trace trace{number, side, {}, !is || is->arc, part};
                if (!trace.stays) {
                    const P now = unit_towards(is->a, is->b);
                    const double turn = std::atan2(cross(before, now), dot(before, now));
                    trace.to = at_angle(direction(ray) + turn);
                }
                traces.push_back(trace);
            }
        }
    }

    std::vector<const Dim*> dims_;
    Marks ends_, centers_, arcs_;
    std::vector<std::uint32_t> angles_;
};

// --- what is still there --------------------------------------------------------------

/// What became of one side, as far as anybody knows.
struct Side {
    std::vector<P> places;
    std::vector<std::size_t> parts;  // that it went with
    bool stays = false;
    double away = HUGE_VAL;  // from the nearest end to which it belongs

    void add(const Trace& trace, double near) {
        if (trace.away > away + near) return;
        if (trace.away < away - near) *this = {};
        away = std::min(away, trace.away);
        parts.push_back(trace.part);
        stays |= trace.stays;
        const auto is_known = [&](P place) { return distance(place, *trace.to) <= near; };
        if (!trace.to || std::ranges::any_of(places, is_known)) return;
        places.push_back(*trace.to);
        stays |= places.size() > 1;  // a corner that was cut
    }
};

class Surroundings {
  public:
    Surroundings(const ObjectsNow& objects, const Parts& parts,
                 std::span<const ObjectChange> changes)
        : objects_(objects), parts_(parts), changes_(changes) {
        for (const ObjectChange& change : changes) {
            if (!change.now) gone_.push_back(change.before);
        }
    }

    /// Whether something else holds a side where it was.
    bool hold(const Dim& dim, std::size_t number, const Side& side) {
        const double near = near_of(dim);
        const bool has_gone = !side.places.empty();
        if (has_ends(dim)) {
            // Along a wall, it was the end of a cupboard that was measured.
            const P place = sides_of(dim)[number], measured = tess::measuring_direction(dim);
            const auto along = has_gone ? std::optional(measured) : std::nullopt;
            const double away = has_gone ? side.away : std::min(side.away, distance(dim.a, dim.b));
            if (is_there(place, near, side, along)) return true;
            return away > 0 && !show_attached_drawing(place, near) &&
                   is_edge_there(place, left_of(measured), near, away, side);
        }
        if (is_round(dim)) return is_round_there(dim.c, radius_of(dim), near, side);
        const double reach = number == 0 ? dim.l1 : dim.l2;
        if (!(reach > 0)) return !has_gone;
        // What only meets the end of a side runs in another direction.
        const P ray = sides_of(dim)[number] * reach;
        return is_there(dim.c + ray, near, side) &&
               (!has_gone || is_there(dim.c + ray * 0.9, near, side));
    }

    /// Whether an end belongs to an edge, as nothing else lies there.
    bool leave_to_edge(const Dim& dim, std::size_t number, const Side& side) {
        const P place = sides_of(dim)[number];
        return !is_there(place, near_of(dim), side, tess::measuring_direction(dim)) &&
               !show_attached_drawing(place, near_of(dim));
    }

    /// Where several objects have changed, they may have met in a corner that was cut.
    bool hold_arc_end(const Dim& dim, P end, const Side& arc) {
        const double near = near_of(dim);
        const BBox there = BBox::around(end, end).grown(near);
        const auto was_there = [&](const ObjectChange& change) {
            return tess::bounds(*change.before, objects_.styles).meets(there);
        };
        return std::ranges::count_if(changes_, was_there) > 1 || is_there(end, near, arc);
    }

    /// Whose parts nobody follows: something there may be what was measured.
    bool show_attached_drawing(P place, double near) const {
        return !parts_.look_into_attached() &&
               any_near(place, near, Sought::Boxes, [&](const Part& part) {
                   const Insert* insert = part.entity->as<Insert>();
                   const Block* block =
                       insert ? objects_.styles.blocks->find(insert->name) : nullptr;
                   return block && blocks::is_of_attached(*block);
               });
    }

  private:
    static bool is_other(const Part& part, const Side& side) {
        return std::ranges::find(side.parts, part.id) == side.parts.end();
    }

    bool is_there(P place, double near, const Side& side, std::optional<P> along = {}) {
        const auto is_there = [&](const Part& part) {
            return is_other(part, side) && part.is_at(place, near, objects_.styles, along);
        };
        return was_there(place, near) || any_near(place, near, Sought::Outlines, is_there) ||
               any_near(place, near, Sought::Centers, is_there);
    }

    /// Whether an end so far `away`, or nearer, is that of another edge.
    bool is_edge_there(P place, P extension, double near, double away, const Side& side) const {
        return any_near(place, away + near, Sought::Outlines, [&](const Part& part) {
            const auto is_it = [&](const PathSeg& edge) {
                const auto end = nearer_end(edge, place, near, extension);
                return end && end->away <= away + near;
            };
            return is_other(part, side) && !part.entity->is_construction_line() &&
                   std::ranges::any_of(part.segments(), is_it);
        });
    }

    /// What covered the end of a line may have become a part of it.
    bool was_there(P place, double near) {
        if (gone_boxes_.size() == 0) {
            for (std::uint32_t i = 0; i < gone_.size(); ++i) {
                const BBox box = tess::bounds(*gone_[i], objects_.styles);
                if (box.valid()) gone_boxes_.insert(box, i);
            }
        }
        const auto was_at = [&](const Part& part) {
            return part.is_at(place, near, objects_.styles);
        };
        return !gone_boxes_.query(BBox::around(place, place).grown(near), [&](std::uint32_t i) {
            return !parts_.any_near(*gone_[i], place, near, was_at);
        });
    }

    bool is_round_there(P center, double r, double near, const Side& side) const {
        const auto is_it = [&](const PathSeg& segment) {
            return segment.arc && distance(segment.c, center) <= near &&
                   std::abs(segment.r - r) <= near;
        };
        return any_near(center, r + near, Sought::Centers, [&](const Part& part) {
            return is_other(part, side) && std::ranges::any_of(part.segments(), is_it);
        });
    }

    bool any_near(P place, double near, Sought sought, const Parts::Test& test) const {
        bool found = false;
        const auto look_at = [&](EntityIndex index) {
            const Entity* entity = objects_.document.entity(index);
            found = entity && parts_.any_near(*entity, place, near, test);
            return !found;
        };
        objects_.scene.query(BBox::around(place, place).grown(near), look_at, sought);
        return found;
    }

    const ObjectsNow& objects_;
    const Parts& parts_;
    std::span<const ObjectChange> changes_;
    std::vector<const Entity*> gone_;
    BoxIndex gone_boxes_;  // once they are asked for
};

/// Whether it shows another size wherever its sides may be now.
bool is_left_behind(const Dim& dim, const DimStyle& style, std::array<Side, 2> sides,
                    Surroundings& around) {
    const Sides was = sides_of(dim);
    const auto may_be_right = [&] {
        std::array<std::vector<P>, 2> places{sides[0].places, sides[1].places};
        for (const int i : {0, 1})
            if (sides[i].stays || places[i].empty()) places[i].push_back(was[i]);
        return std::ranges::any_of(places[0], [&](P a) {
            return std::ranges::any_of(places[1], [&](P b) {
                return measures_the_same(dim, {a, b}, style);
            });
        });
    };
    const std::size_t count = is_round(dim) || dim.kind == DimKind::Ordinate ? 1 : 2;
    for (std::size_t i = 0; i < count; ++i) {
        const bool has_edge = sides[i].away > 0 && !sides[i].parts.empty();
        if (has_edge && !around.leave_to_edge(dim, i, sides[i])) sides[i] = {.away = 0};
    }
    if (may_be_right()) return false;
    if (dim.kind == DimKind::Ordinate && around.show_attached_drawing(dim.a, near_of(dim)))
        return false;
    for (std::size_t i = 0; i < count; ++i) {
        sides[i].stays = sides[i].stays || around.hold(dim, i, sides[i]);
        // What it measured there nobody knows.
        if (!sides[i].stays && sides[i].places.empty()) return false;
    }
    return !may_be_right();
}

/// Whether the arc that it measures from end to end is longer or shorter now.
bool has_old_sweep(const Dim& dim, const DimStyle& style, const Side& arc, Surroundings& around) {
    if (arc.places.size() != 1) return false;
    Dim now = dim;
    now.a1 = arc.places[0].x;
    now.a2 = arc.places[0].y;
    if (tess::show_same_number(dim, now, style)) return false;
    const Sides was = arc_ends(dim), is = arc_ends(now);
    for (const int i : {0, 1}) {
        const bool has_moved = distance(was[i], is[i]) > near_of(dim);
        if (has_moved && around.hold_arc_end(dim, was[i], arc)) return false;
    }
    return true;
}

}  // namespace

std::size_t count_left_behind(const ObjectsNow& objects, std::span<const EntityIndex> dimensions,
                              std::span<const ObjectChange> changes, const ChangedBlocks& blocks) {
    if (dimensions.empty()) return 0;
    const LeftAlone left(objects.document, dimensions);
    const Parts parts(objects.styles, blocks);
    const BBox there = left.reach();
    constexpr std::size_t some = 256;
    std::vector<std::vector<Trace>> traces((changes.size() + some - 1) / some);
    tasks::for_each_index(traces.size(), [&](std::size_t i) {
        for (const auto& [before, now] :
             changes.subspan(i * some).first(std::min(some, changes.size() - i * some))) {
            parts.compare(*before, now, there,
                          [&](const PartChange& change) { left.follow(change, traces[i]); });
        }
    });
    std::map<std::uint32_t, std::array<Side, 3>> touched;
    for (const auto& few : traces) {
        for (const Trace& trace : few)
            touched[trace.dimension][trace.side].add(trace, near_of(left[trace.dimension]));
    }
    Surroundings around(objects, parts, changes);
    const auto count = std::ranges::count_if(touched, [&](const auto& entry) {
        const Dim& dim = left[entry.first];
        const DimStyle style = objects.styles.dim_style(dim);
        const auto& [one, other, arc] = entry.second;
        return is_left_behind(dim, style, {one, other}, around) ||
               has_old_sweep(dim, style, arc, around);
    });
    return parts.are_too_many() ? 0 : static_cast<std::size_t>(count);
}

/// Ordinate dimensions count from the origin, not from what their texts mean.
bool has_old_text(const Dim& before, const Dim& now, const StyleContext& styles) {
    const bool is_alike = now.kind == before.kind || (now.is_linear() && before.is_linear());
    return is_alike && now.kind != DimKind::Ordinate && has_digits(text_for_number(now)) &&
           !tess::show_same_number(before, now, styles.dim_style(now));
}

bool has_lost_line(const Dim& before, const Dim& now, const StyleContext& styles) {
    if (!before.projection || !now.projection || !text_for_number(now).empty()) return false;
    const DimStyle style = styles.dim_style(now);
    const auto shows_distance = [&](const Dim& dim) {
        Dim along = dim;
        along.kind = DimKind::Aligned;
        along.projection.reset();
        return tess::show_same_number(dim, along, style);
    };
    return shows_distance(before) && !shows_distance(now) &&
           !tess::show_same_number(before, now, style);
}

}  // namespace quv
