/*
 * Turns loose segments into a net of places and edges between them. Control enters at connect: a
 * Connector merges the segments into pieces, notes as stops where pieces touch or cross, and net()
 * sorts the stops along each piece and joins neighbours by edges. These steps fill the same
 * pieces_, stops_ and places, so one Connector serves for one round, and bent() has its answer
 * only after net(). If a piece was bent too far, the edges go through a second Connector as
 * segments of their own.
 */
#include "display/search/line_net.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <tuple>

#include "base/tasks.h"
#include "display/search/meeting_points.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

// First the ends are merged, and lines that now run the same way become one: seen
// from afar, thousands of pattern lines do. Then each line that is left learns
// which places lie on its way.
namespace quv::hatch {
namespace {

using Place = LineNet::Place;
using Edge = LineNet::Edge;

/// Lines are led through places beside them, which can make some of them cross.
/// A second round, so much finer, finds that.
constexpr double finer = 1e-3;

/// A line between two places; it stands for all others between the same two.
struct Piece {
    Segment line;
    Edge ends;
    double slack = 0;  // how far the others lie from it

    bool shares_end(const Piece& other) const {
        return line.a == other.line.a || line.a == other.line.b || line.b == other.line.a ||
               line.b == other.line.b;
    }
    double away(P p) const { return geom::distance_to_segment(p, line.a, line.b); }
};

class Connector {
  public:
    explicit Connector(double tolerance) : tolerance_(tolerance), meeting_(tolerance) {}

    /// Whether all could be followed.
    bool connect(std::span<const Segment> segments) {
        merge(segments);
        return find_meetings();
    }
    LineNet net();
    /// Whether a line was led further astray than the second round allows.
    bool bent() const { return bent_; }

  private:
    static constexpr std::size_t most_crossings = 4'000'000;

    struct Stop {
        std::uint32_t piece;
        Place place;
        double along = 0;
    };
    struct Crossing {
        std::uint32_t one, other;
        P point;
    };
    /// Where some of the pieces meet others.
    struct Meetings {
        std::vector<Crossing> crossings;
        std::vector<Stop> stops;
    };

    void merge(std::span<const Segment> segments);
    bool find_meetings();
    void meet(std::uint32_t i, std::uint32_t k, Meetings& found) const;

    double tolerance_;
    MeetingPoints meeting_;
    std::vector<Piece> pieces_;
    std::vector<Stop> stops_;
    bool bent_ = false;
};

void Connector::merge(std::span<const Segment> segments) {
    std::vector<P> ends;
    ends.reserve(2 * segments.size());
    for (const Segment& s : segments) ends.insert(ends.end(), {s.a, s.b});
    const std::vector<Place> met = meeting_.meet(ends);

    std::vector<std::pair<Edge, std::uint32_t>> order;
    order.reserve(segments.size());
    for (std::uint32_t i = 0; i < segments.size(); ++i) {
        // The lower place comes first, so segments drawn in opposite directions get the same key.
        // Ends at places 7 and 3 give {3, 7}, and below the segment is turned round so that line.a
        // belongs to place 3.
        const auto [low, high] = std::minmax(met[2 * i], met[2 * i + 1]);
        order.push_back({{low, high}, i});
    }
    tasks::sort(order.begin(), order.end(), std::less<>());
    for (const auto& [edge, i] : order) {
        const auto [a, b] = segments[i];
        if (pieces_.empty() || pieces_.back().ends != edge) {
            pieces_.push_back({met[2 * i] == edge.a ? Segment{a, b} : Segment{b, a}, edge});
        } else {
            // Of all points of a segment, one of its ends lies farthest from the kept piece, so
            // the two ends are enough to bound how far the whole of it strays.
            Piece& kept = pieces_.back();
            kept.slack = std::max({kept.slack, kept.away(a), kept.away(b)});
        }
    }
}

bool Connector::find_meetings() {
    std::vector<BBox> boxes;
    boxes.reserve(pieces_.size());
    for (const Piece& piece : pieces_) {
        // Two grown boxes together span the reach that meet() tests: with a tolerance of 2 and
        // slacks of 1 and 0 they grow by 2 and 1, in sum 3, as in 2 + 1 + 0. Less here would lose
        // pairs.
        const double reach = tolerance_ / 2 + piece.slack;
        boxes.push_back(BBox::around(piece.line.a, piece.line.b).grown(reach));
    }
    const BoxIndex index = index_over(boxes);
    constexpr std::size_t slice = 1024;
    // Each slice writes only to its own entry, so no lock is needed, and the results come in the
    // same order however the threads run. 2500 pieces make 3 slices.
    std::vector<Meetings> found((pieces_.size() + slice - 1) / slice);
    std::atomic<std::size_t> crossings = 0;
    tasks::for_each_index(found.size(), [&](std::size_t k) {
        const std::size_t end = std::min((k + 1) * slice, pieces_.size());
        for (std::size_t i = k * slice; i < end && crossings < most_crossings; ++i) {
            const auto one = static_cast<std::uint32_t>(i);
            const std::size_t before = found[k].crossings.size();
            index.query(boxes[i], [&](std::uint32_t other) {
                if (other > one) meet(one, other, found[k]);
                return true;
            });
            crossings += found[k].crossings.size() - before;
        }
    });
    if (crossings >= most_crossings) return false;
    std::vector<P> points;
    points.reserve(crossings);
    for (const Meetings& some : found) {
        for (const Crossing& crossing : some.crossings) points.push_back(crossing.point);
    }
    const std::vector<Place> met = meeting_.meet(points);
    // Runs along with the crossings, which must come in the same order as when their points were
    // gathered; both stops of a crossing get the same place.
    auto place = met.begin();
    for (const Meetings& some : found) {
        stops_.insert(stops_.end(), some.stops.begin(), some.stops.end());
        for (const Crossing& crossing : some.crossings) {
            stops_.push_back({crossing.one, *place});
            stops_.push_back({crossing.other, *place++});
        }
    }
    return true;
}

void Connector::meet(std::uint32_t i, std::uint32_t k, Meetings& found) const {
    const Piece &one = pieces_[i], &other = pieces_[k];
    const P way = one.line.b - one.line.a, other_way = other.line.b - other.line.a;
    const P between = other.line.a - one.line.a;
    const double turn = cross(way, other_way);
    // The cross product over both lengths is the sine of the angle between them. Nearly parallel
    // lines, and those without length, have no usable crossing and go on to the test of their
    // ends.
    if (std::abs(turn) > 1e-14 * length(way) * length(other_way)) {
        if (one.shares_end(other)) return;  // where they meet
        // Shares of the way along each line. For one from (0, 0) to (4, 0) and another from (1,
        // -1) to (1, 3), turn is 16 and t and u are both 4 / 16, so they cross at (1, 0).
        const double t = cross(between, other_way) / turn, u = cross(between, way) / turn;
        if (t >= 0 && t <= 1 && u >= 0 && u <= 1) {
            found.crossings.push_back({i, k, one.line.a + way * t});
            return;
        }
    }
    const double reach = tolerance_ + one.slack + other.slack;
    if (one.away(other.line.a) < reach) found.stops.push_back({i, other.ends.a});
    if (one.away(other.line.b) < reach) found.stops.push_back({i, other.ends.b});
    if (other.away(one.line.a) < reach) found.stops.push_back({k, one.ends.a});
    if (other.away(one.line.b) < reach) found.stops.push_back({k, one.ends.b});
}

LineNet Connector::net() {
    LineNet net{meeting_.places(), {}};
    for (std::uint32_t i = 0; i < pieces_.size(); ++i) {
        stops_.push_back({i, pieces_[i].ends.a});
        stops_.push_back({i, pieces_[i].ends.b});
    }
    for (Stop& stop : stops_) {
        const Piece& piece = pieces_[stop.piece];
        const P place = net.places[stop.place], start = net.places[piece.ends.a];
        // Not divided by the length, as it only orders stops of the same piece; so a piece whose
        // ends became one place causes no division by zero.
        stop.along = dot(place - start, net.places[piece.ends.b] - start);
        bent_ |= piece.away(place) > tolerance_ * finer;
    }
    // A place has one value of `along` on a piece, and ties go by place, so repeated stops end up
    // side by side and the loop below can skip them.
    tasks::sort(stops_.begin(), stops_.end(), [](const Stop& a, const Stop& b) {
        return std::tuple(a.piece, a.along, a.place) < std::tuple(b.piece, b.along, b.place);
    });
    for (std::size_t i = 1; i < stops_.size(); ++i) {
        const Stop &from = stops_[i - 1], &to = stops_[i];
        if (from.piece != to.piece || from.place == to.place) continue;
        const auto [low, high] = std::minmax(from.place, to.place);
        net.edges.push_back({low, high});
    }
    tasks::sort(net.edges.begin(), net.edges.end(), std::less<>());
    net.edges.erase(std::unique(net.edges.begin(), net.edges.end()), net.edges.end());
    return net;
}

}  // namespace

std::optional<LineNet> connect(std::span<const Segment> segments, double tolerance) {
    Connector lines(tolerance);
    if (!lines.connect(segments)) return {};
    LineNet net = lines.net();
    if (!lines.bent()) return net;

    std::vector<Segment> led;
    led.reserve(net.edges.size());
    double reach = 0;
    for (const Edge edge : net.edges) {
        led.push_back({net.places[edge.a], net.places[edge.b]});
        reach = std::max({reach, std::abs(led.back().a.x), std::abs(led.back().a.y)});
    }
    // No finer than the coordinates themselves.
    Connector again(std::max(tolerance * finer, reach * 1e-15));
    if (!again.connect(led)) return {};
    return again.net();
}

}  // namespace quv::hatch
