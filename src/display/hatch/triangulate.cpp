#include "display/hatch/triangulate.h"

#include <algorithm>
#include <cmath>
#include <queue>

// Divides the area within loops into triangles.
//
// The problem: there may be holes, hundreds of thousands of edges, repeated points, and edges that
// cross each other.
//
// The solution: a horizontal line sweeps upwards over all edges. It stops at each height where
// edges begin or end.
// 1. Sort the edges that the line crosses from left to right. The area between the first and the
//    second edge is a strip that has to be filled. So is the area between the third and the fourth
//    edge.
// 2. A strip goes on as long as both of its edges go on. If an edge ends, another one may begin at
//    the same point and take its place. The triangles of the strip are made while it grows.
// 3. Where edges begin or end in any other way, the strips there end with a horizontal side, and
//    new strips begin.
// 4. When two edges become neighbours, they may cross farther up. Then both are cut at the
//    crossing.
//
// An example: an L with the corners (0,0), (4,0), (4,2), (2,2), (2,4) and (0,4).
//
//    height   what happens
//    0        The edges at x = 0 and x = 4 begin. A strip begins between them.
//    2        The edge at x = 4 ends, and an edge at x = 2 begins. The first strip ends. It has
//             5 corners, since (2,2) is one of them, and so 3 triangles. A new strip begins
//             between x = 0 and x = 2.
//    4        Both edges end. The second strip ends, and has 2 triangles.
//
// Rounding errors may sort two edges wrongly. Then a very thin triangle is missing, or is filled
// although it lies outside.
namespace quv::hatch {
namespace {

/// These limits are far above the needs of any sensible hatch. If a hatch reaches one of them, the
/// sweep ends, and the area above the sweep line isn't filled.
constexpr std::size_t crossings_limit = 300'000;
constexpr std::size_t effort_limit = 300'000'000;

enum class Side { Left, Right };

/// Makes the triangles of one strip: a part of the area that has to be filled, between a left and a
/// right edge. The strip grows upwards with the sweep line. Stores only points that may still
/// become corners of further triangles.
class Piece {
  public:
    /// Adds a point of the strip's left or right edge. The points must come in order of height, the
    /// lowest one first. Also adds all triangles to `out` that this point completes.
    void add(P point, Side side, std::vector<Triangle>& out) {
        if (waiting_.size() >= 2 && side != side_) {
            for (std::size_t i = 1; i < waiting_.size(); ++i) {
                emit(waiting_[i - 1], waiting_[i], point, out);
            }
            waiting_ = {waiting_.back()};
        }
        while (waiting_.size() >= 2 && faces_inside(waiting_.end()[-2], waiting_.back(), point)) {
            emit(waiting_.end()[-2], waiting_.back(), point, out);
            waiting_.pop_back();
        }
        waiting_.push_back(point);
        side_ = side;
    }
    /// Adds the topmost point to the strip, and adds the last triangles of the strip to `out`.
    void finish(P point, std::vector<Triangle>& out) {
        add(point, side_ == Side::Left ? Side::Right : Side::Left, out);
        waiting_ = {};
    }

  private:
    bool faces_inside(P a, P b, P c) const {
        const double turn = cross(b - a, c - b);
        return side_ == Side::Right ? turn > 0 : turn < 0;
    }
    static void emit(P a, P b, P c, std::vector<Triangle>& out) {
        if (cross(b - a, c - a) != 0) out.push_back({a, b, c});
    }

    std::vector<P> waiting_;
    Side side_ = Side::Right;  // which edge of the strip the last added point belongs to
};

struct Edge {
    P low, high;  // low.y < high.y
    double x_at(double y) const {
        if (y <= low.y) return low.x;
        if (y >= high.y) return high.x;
        return low.x + (high.x - low.x) * ((y - low.y) / (high.y - low.y));
    }
};

using EdgeId = std::uint32_t;

class Sweep {
  public:
    explicit Sweep(std::span<const Loop* const> loops) {
        BBox box;
        for (const Loop* loop : loops) {
            for (const P p : *loop) {
                if (finite(p)) box.add(p);
            }
        }
        if (!box.valid()) return;
        // Moves the middle of the loops to the origin. Coordinates near the origin have more
        // decimals. This helps to tell apart edges that lie close to each other.
        origin_ = box.center();
        rounding_ = 1e-14 * (box.width() + box.height());
        for (const Loop* loop : loops) add_loop(*loop);
    }

    std::vector<Triangle> run() {
        while (!starts_.empty() || !ends_.empty()) {
            double y = std::numeric_limits<double>::infinity();
            if (!starts_.empty()) y = starts_.top().first;
            if (!ends_.empty()) y = std::min(y, ends_.top().first);
            step(y);
            if (effort_ > effort_limit || crossings_ > crossings_limit) break;
        }
        for (Triangle& t : triangles_) t = {t.a + origin_, t.b + origin_, t.c + origin_};
        return std::move(triangles_);
    }

  private:
    /// An edge that the sweep line crosses. `row_` lists these edges from left to right. The area
    /// between the edges 0 and 1 is a strip that is filled, and so is the area between the edges 2
    /// and 3. The left edge of each strip also stores which `Piece` makes the triangles of the
    /// strip: its index in `pieces_`.
    struct Place {
        EdgeId edge;
        std::size_t piece = 0;
    };
    struct Strip {
        EdgeId left, right;
        double x1, x2;  // where the edges of the strip cross the sweep line
        std::size_t piece;
        bool goes_on = false;
    };
    using Events = std::priority_queue<std::pair<double, EdgeId>,
                                       std::vector<std::pair<double, EdgeId>>, std::greater<>>;

    void add_loop(const Loop& loop) {
        Loop points;
        for (const P p : loop) {
            if (finite(p)) points.push_back(p - origin_);
        }
        for (std::size_t i = 0; i < points.size(); ++i) {
            add_edge(points[i], points[(i + 1) % points.size()]);
        }
    }
    void add_edge(P a, P b) {
        // Leaves out horizontal edges, which the horizontal sweep line never crosses.
        if (a.y == b.y) return;
        if (a.y > b.y) std::swap(a, b);
        starts_.emplace(a.y, static_cast<EdgeId>(edges_.size()));
        edges_.push_back({a, b});
    }

    /// Whether the edge `a` runs to the left of the edge `b` just above the sweep line.
    bool before(EdgeId a, EdgeId b, double y) const {
        const Edge &e = edges_[a], &f = edges_[b];
        const double gap = f.x_at(y) - e.x_at(y);
        if (std::abs(gap) > rounding_) return gap > 0;
        const double top = std::min(e.high.y, f.high.y);
        return e.x_at(top) < f.x_at(top);
    }

    std::size_t place_of(EdgeId edge, double y) {
        const double x = edges_[edge].x_at(y) - rounding_;
        auto at = std::lower_bound(row_.begin(), row_.end(), x, [&](const Place& place, double x_) {
            return edges_[place.edge].x_at(y) < x_;
        });
        const auto is_edge = [edge](const Place& place) { return place.edge == edge; };
        const auto found = std::find_if(at, row_.end(), is_edge);
        effort_ += static_cast<std::size_t>(found - at);
        if (found != row_.end()) return static_cast<std::size_t>(found - row_.begin());
        effort_ += row_.size();
        return static_cast<std::size_t>(std::find_if(row_.begin(), at, is_edge) - row_.begin());
    }

    void step(double y) {
        std::vector<EdgeId> starting;
        std::size_t first = row_.size(), last = 0;  // range of `row_` that changes
        const auto touch = [&](std::size_t from, std::size_t to) {
            first = std::min(first, from);
            last = std::max(last, to);
        };
        for (; !ends_.empty() && ends_.top().first == y; ends_.pop()) {
            const EdgeId edge = ends_.top().second;
            if (edges_[edge].high.y != y) continue;  // the edge was cut at a crossing
            const std::size_t place = place_of(edge, y);
            touch(place, place + 1);
        }
        for (; !starts_.empty() && starts_.top().first == y; starts_.pop()) {
            const EdgeId edge = starts_.top().second;
            const auto at = std::partition_point(row_.begin(), row_.end(), [&](const Place& place) {
                return before(place.edge, edge, y);
            });
            const auto place = static_cast<std::size_t>(at - row_.begin());
            touch(place, place);
            starting.push_back(edge);
        }
        if (first > last) return;
        first -= first % 2;
        last = std::min(last + last % 2, row_.size());
        replace_places(first, last, starting, y);
    }

    void replace_places(std::size_t first, std::size_t last, std::vector<EdgeId>& starting,
                        double y) {
        const auto begin = row_.begin() + static_cast<std::ptrdiff_t>(first);
        const auto end = row_.begin() + static_cast<std::ptrdiff_t>(last);
        const std::vector<Place> old(begin, end);
        std::vector<EdgeId> staying;
        for (const Place& place : old) {
            if (edges_[place.edge].high.y > y) staying.push_back(place.edge);
        }
        const auto by_order = [&](EdgeId a, EdgeId b) { return before(a, b, y); };
        std::stable_sort(starting.begin(), starting.end(), by_order);
        std::vector<EdgeId> next;
        std::merge(staying.begin(), staying.end(), starting.begin(), starting.end(),
                   std::back_inserter(next), by_order);
        effort_ += old.size() + next.size();

        std::vector<Place> places(next.size());
        for (std::size_t i = 0; i < next.size(); ++i) places[i].edge = next[i];
        join_strips(old, places, y);
        row_.insert(row_.erase(begin, end), places.begin(), places.end());

        for (const EdgeId edge : starting) ends_.emplace(edges_[edge].high.y, edge);
        const std::size_t beyond = std::min(first + places.size() + 1, row_.size());
        for (std::size_t i = std::max<std::size_t>(first, 1); i < beyond; ++i) {
            cut_crossing(row_[i - 1].edge, row_[i].edge, y);
        }
    }

    std::vector<Strip> strips_of(std::span<const Place> places, double y) const {
        std::vector<Strip> strips;
        for (std::size_t i = 1; i < places.size(); i += 2) {
            const EdgeId left = places[i - 1].edge, right = places[i].edge;
            strips.push_back(
                {left, right, edges_[left].x_at(y), edges_[right].x_at(y), places[i - 1].piece});
        }
        return strips;
    }

    bool follows(EdgeId below, EdgeId above) const {
        return below == above || edges_[below].high == edges_[above].low;
    }

    /// Decides at the height `y` which strips of the filled area go on, which end, and which begin.
    /// A strip lies between two edges, and goes on if both of these edges go on.
    void join_strips(std::span<const Place> below, std::span<Place> above, double y) {
        std::vector<Strip> old = strips_of(below, y), next = strips_of(above, y);
        std::size_t i = 0;
        for (Strip& strip : next) {
            while (i < old.size() && old[i].x1 < strip.x1) ++i;
            if (i == old.size()) break;
            if (!follows(old[i].left, strip.left) || !follows(old[i].right, strip.right)) continue;
            strip.piece = old[i].piece;
            strip.goes_on = old[i].goes_on = true;
            Piece& piece = pieces_[strip.piece];
            if (old[i].left != strip.left) piece.add({strip.x1, y}, Side::Left, triangles_);
            if (old[i].right != strip.right) piece.add({strip.x2, y}, Side::Right, triangles_);
            ++i;
        }

        std::vector<double> joints;
        for (const auto* strips : {&old, &next}) {
            for (const Strip& strip : *strips) {
                if (strip.goes_on) continue;
                joints.push_back(strip.x1);
                joints.push_back(strip.x2);
            }
        }
        std::sort(joints.begin(), joints.end());
        joints.erase(std::unique(joints.begin(), joints.end()), joints.end());
        for (const Strip& strip : old) {
            if (!strip.goes_on) close(strip, joints, y);
        }
        for (std::size_t k = 0; k < next.size(); ++k) {
            if (!next[k].goes_on) next[k].piece = open(next[k], joints, y);
            above[2 * k].piece = next[k].piece;
        }
    }

    static std::span<const double> between(const std::vector<double>& joints, const Strip& strip) {
        const auto from = std::upper_bound(joints.begin(), joints.end(), strip.x1);
        const auto to = std::lower_bound(from, joints.end(), strip.x2);
        return {from, to};
    }
    void close(const Strip& strip, const std::vector<double>& joints, double y) {
        Piece& piece = pieces_[strip.piece];
        if (strip.x1 < strip.x2) {
            piece.add({strip.x1, y}, Side::Left, triangles_);
            for (const double x : between(joints, strip)) piece.add({x, y}, Side::Left, triangles_);
        }
        piece.finish({strip.x2, y}, triangles_);
    }
    std::size_t open(const Strip& strip, const std::vector<double>& joints, double y) {
        Piece piece;
        piece.add({strip.x1, y}, Side::Right, triangles_);
        if (strip.x1 < strip.x2) {
            for (const double x : between(joints, strip))
                piece.add({x, y}, Side::Right, triangles_);
            piece.add({strip.x2, y}, Side::Right, triangles_);
        }
        pieces_.push_back(std::move(piece));
        return pieces_.size() - 1;
    }

    /// If two neighbouring edges cross above the sweep line, cuts both at the crossing.
    void cut_crossing(EdgeId left, EdgeId right, double y) {
        const double infinity = std::numeric_limits<double>::infinity();
        const Edge &e = edges_[left], &f = edges_[right];
        const double top = std::min(e.high.y, f.high.y);
        const double gap_above = f.x_at(top) - e.x_at(top);
        if (!(gap_above < -rounding_)) return;
        const double gap = std::max(f.x_at(y) - e.x_at(y), 0.0);
        const double crossing =
            std::clamp(y + (top - y) * (gap / (gap - gap_above)), std::nextafter(y, infinity), top);
        if (crossing >= top) return;
        ++crossings_;
        const P at{(e.x_at(crossing) + f.x_at(crossing)) / 2, crossing};
        cut(left, at);
        cut(right, at);
    }
    void cut(EdgeId edge, P at) {
        add_edge(at, edges_[edge].high);
        edges_[edge].high = at;
        ends_.emplace(at.y, edge);
    }

    P origin_;
    double rounding_ = 0;
    std::vector<Edge> edges_;
    Events starts_, ends_;
    std::vector<Place> row_;
    std::vector<Piece> pieces_;
    std::vector<Triangle> triangles_;
    std::size_t effort_ = 0, crossings_ = 0;
};

}  // namespace

std::vector<Triangle> triangulate(std::span<const Loop* const> loops) { return Sweep(loops).run(); }

}  // namespace quv::hatch
