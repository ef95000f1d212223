#include <algorithm>
#include <cmath>

#include "model/blocks/array_values.h"

namespace quv {

namespace {

using Placement = ArrayDef::Placement;

/// Limits the number of items of an array, because a file may contain any number.
constexpr std::uint64_t limit = array_values::most_items;

P turned(P p, double angle) {
    const P direction = at_angle(angle);
    return {direction.x * p.x - direction.y * p.y, direction.y * p.x + direction.x * p.y};
}

std::vector<Placement> place(const array_kind::Rect& array) {
    std::vector<Placement> items;
    if (array.cols == 0) return items;
    for (std::uint64_t row = 0; row < array.rows && items.size() < limit; ++row) {
        for (std::uint64_t column = 0; column < array.cols && items.size() < limit; ++column) {
            items.push_back(
                {0, static_cast<double>(column) * array.dx, static_cast<double>(row) * array.dy});
        }
    }
    return items;
}

std::vector<Placement> place(const array_kind::Polar& array) {
    const bool full_turn = std::abs(std::abs(array.fill) - 360) < 1e-9;
    const std::uint64_t gaps = full_turn || array.n == 0 ? array.n : array.n - 1;
    const double step =
        array.fill / static_cast<double>(std::max<std::uint64_t>(gaps, 1)) * pi / 180;
    std::vector<Placement> items;
    for (std::uint64_t i = 0; i < std::min(array.n, limit); ++i) {
        const double angle = static_cast<double>(i) * step;
        const P shift = turned(array.b, angle) - array.b;
        items.push_back(array.rot_items ? Placement{angle, 0, 0} : Placement{0, shift.x, shift.y});
    }
    return items;
}

/// Returns the vertices of a path. Leaves out each vertex that coincides with the one before it, as
/// can happen where an arc begins. The segment between two such vertices has no direction, so no
/// item could be aligned to it.
std::vector<P> without_doubled(const array_kind::Path& path) {
    const double nothing = 1e-8 * array_values::path_length(path);
    std::vector<P> single;
    single.reserve(path.pts.size());
    for (const P p : path.pts) {
        if (single.empty() || !(distance(single.back(), p) <= nothing)) single.push_back(p);
    }
    return single;
}

/// Finds the points at given distances along a polyline. The distances must ascend from call to
/// call.
class PathWalk {
  public:
    explicit PathWalk(const array_kind::Path& path) : points_(without_doubled(path)) {}

    struct Spot {
        P point;
        double angle = 0;
    };
    Spot at(double along) {
        if (points_.size() < 2) return {points_.empty() ? P{} : points_.front()};
        while (segment_ + 2 < points_.size() && !(along - 1e-12 <= before_ + segment_length())) {
            before_ += segment_length();
            ++segment_;
        }
        const P from = points_[segment_];
        const P way = points_[segment_ + 1] - from;
        const double size = segment_length();
        const double part = size == 0 ? 0 : std::clamp((along - before_) / size, 0.0, 1.0);
        return {from + way * part, direction(way)};
    }

  private:
    double segment_length() const { return distance(points_[segment_], points_[segment_ + 1]); }

    std::vector<P> points_;
    std::size_t segment_ = 0;
    double before_ = 0;  // total length of the segments before `segment_`
};

std::vector<Placement> place(const array_kind::Path& array) {
    const double total = array_values::path_length(array);
    const double spacing = array_values::path_distance(array);

    std::uint64_t count = std::clamp<std::uint64_t>(array.n, 1, limit);
    // Leaves out items beyond the end of the path. If the distance from item to item is negative,
    // leaves out no item, and all items lie at the start of the path.
    if (!array.divide && spacing > 0) count = std::min(count, array_values::items_with_room(array));

    std::vector<Placement> items;
    PathWalk walk(array);
    double first_angle = 0;
    for (std::uint64_t i = 0; i < count; ++i) {
        const PathWalk::Spot spot = walk.at(std::min(static_cast<double>(i) * spacing, total));
        if (i == 0) first_angle = spot.angle;
        items.push_back({array.align ? spot.angle - first_angle : 0, spot.point.x, spot.point.y});
    }
    return items;
}

}  // namespace

std::vector<ArrayDef::Placement> ArrayDef::placements() const {
    return std::visit([](const auto& kind) { return place(kind); }, k);
}

std::size_t ArrayDef::item_count() const { return placements().size(); }

}  // namespace quv
