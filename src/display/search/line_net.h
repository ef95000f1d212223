#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "model/point.h"

namespace quv::hatch {

struct Segment {
    P a, b;
    friend bool operator==(const Segment&, const Segment&) = default;
};

/// Lines that meet at places, and cross nowhere else.
struct LineNet {
    using Place = std::uint32_t;
    struct Edge {
        Place a, b;  // a < b
        friend auto operator<=>(const Edge&, const Edge&) = default;
    };
    std::vector<P> places;
    std::vector<Edge> edges;  // each pair of places once, ascending
};

/// Lines meet where they cross and where one ends within the tolerance of another.
/// Absent when they cross too often to be followed.
std::optional<LineNet> connect(std::span<const Segment> segments, double tolerance);

}  // namespace quv::hatch
