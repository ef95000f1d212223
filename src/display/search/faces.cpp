#include "display/search/faces.h"

#include <algorithm>
#include <tuple>

#include "base/tasks.h"

// Each edge has two sides, and each side belongs to one face: side 2e of edge e runs
// from its place a to b, side 2e + 1 back.
namespace quv::hatch {
namespace {

using Place = LineNet::Place;
using Side = std::uint32_t;

Place start_of(const LineNet& net, Side side) {
    const LineNet::Edge edge = net.edges[side / 2];
    return side % 2 == 0 ? edge.a : edge.b;
}

void drop_dead_ends(LineNet& net) {
    std::vector<std::uint32_t> count(net.places.size());
    // The numbers of a place's edges, combined so that the last one left is there.
    std::vector<std::uint32_t> left(net.places.size());
    for (Side side = 0; side < 2 * net.edges.size(); ++side) {
        ++count[start_of(net, side)];
        left[start_of(net, side)] ^= side / 2;
    }
    std::vector<bool> dropped(net.edges.size());
    for (Place end = 0; end < net.places.size(); ++end) {
        for (Place place = end; count[place] == 1;) {
            const std::uint32_t edge = left[place];
            dropped[edge] = true;
            count[place] = 0;
            place ^= net.edges[edge].a ^ net.edges[edge].b;
            --count[place];
            left[place] ^= edge;
        }
    }
    std::size_t kept = 0;
    for (std::size_t e = 0; e < net.edges.size(); ++e) {
        if (!dropped[e]) net.edges[kept++] = net.edges[e];
    }
    net.edges.resize(kept);
}

/// The side that follows each one around its face. Whoever comes to a place goes on
/// with the first edge clockwise from his own, so the face stays at his left.
std::vector<Side> following_sides(const LineNet& net) {
    struct Leaving {
        Place from;
        double direction;
        Side side;
    };
    std::vector<Leaving> leaving(2 * net.edges.size());
    for (Side side = 0; side < leaving.size(); ++side) {
        const Place from = start_of(net, side), to = start_of(net, side ^ 1);
        leaving[side] = {from, direction(net.places[to] - net.places[from]), side};
    }
    tasks::sort(leaving.begin(), leaving.end(), [](const Leaving& a, const Leaving& b) {
        return std::tuple(a.from, a.direction, a.side) < std::tuple(b.from, b.direction, b.side);
    });
    std::vector<Side> following(leaving.size());
    for (std::size_t i = 0, end = 0; i < leaving.size(); i = end) {
        while (end < leaving.size() && leaving[end].from == leaving[i].from) ++end;
        Side clockwise = leaving[end - 1].side;
        for (std::size_t k = i; k < end; ++k) {
            following[leaving[k].side ^ 1] = clockwise;
            clockwise = leaving[k].side;
        }
    }
    return following;
}

}  // namespace

std::vector<Loop> faces_of(LineNet net) {
    drop_dead_ends(net);
    const std::vector<Side> following = following_sides(net);
    std::vector<Loop> faces;
    std::vector<bool> walked(following.size());
    for (Side first = 0; first < following.size(); ++first) {
        Loop loop;
        for (Side side = first; !walked[side]; side = following[side]) {
            walked[side] = true;
            loop.push_back(net.places[start_of(net, side)]);
        }
        if (!loop.empty()) faces.push_back(std::move(loop));
    }
    return faces;
}

}  // namespace quv::hatch
