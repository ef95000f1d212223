#include "display/hatch/line_family.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace quv::hatch {
namespace {

/// The lines of a pattern are numbered, and are called rows. This is the largest number that a row
/// may have. With larger numbers, adding 1 would be lost in rounding.
constexpr double last_step = 1e15;

}  // namespace

bool countable(double first, double last) {
    return first >= -last_step && last <= last_step && first <= last;
}

LineFamily::LineFamily(const PatternLine& line, const PatternFrame& frame)
    : along_(at_angle(line.angle * pi / 180 + frame.angle)),
      base_(frame.place(line.origin)),
      step_(line.offset * frame.scale) {
    for (const double dash : line.dashes) {
        dashes_.push_back(dash * frame.scale);
        period_ += std::abs(dashes_.back());
    }
    if (period_ <= 1e-12) dashes_.clear();
}

double LineFamily::coarsest_pixel() const {
    constexpr double closest_lines = 5, shortest_period = 2.5;  // in pixels
    const double by_lines = std::abs(step_.y) / closest_lines;
    return dashes_.empty() ? by_lines : std::min(by_lines, period_ / shortest_period);
}

double LineFamily::strokes_in(std::span<const Loop> loops, const std::optional<BBox>& window,
                              double area) const {
    constexpr double endless = std::numeric_limits<double>::infinity();
    const Range rows = window ? rows_in(*window) : Range{-endless, endless};
    // The number of lines within the loops. Each line begins at one edge of a loop and ends at
    // another one. So there are half as many lines as places where rows cross edges.
    double lines = 0;
    for (const Loop& loop : loops) {
        for (std::size_t i = 0; i < loop.size(); ++i) {
            const auto [from, to] = std::minmax(
                {row_coordinates(loop[i]).y, row_coordinates(loop[(i + 1) % loop.size()]).y});
            lines += std::max(0.0, std::min(to, rows.to) - std::max(from, rows.from)) / 2;
        }
    }
    if (dashes_.empty()) return lines;
    return strokes_in_period() * (lines + area / (std::abs(step_.y) * period_));
}

double LineFamily::strokes_in_period() const {
    return static_cast<double>(
        std::ranges::count_if(dashes_, [](double dash) { return dash >= 0; }));
}

bool LineFamily::draw(std::span<const Loop> loops, const std::optional<BBox>& window,
                      PatternStrokes& out) const {
    std::vector<Crossing> crossings;
    if (!collect(loops, window, crossings)) return false;
    std::sort(crossings.begin(), crossings.end());
    const double in_period = strokes_in_period();
    const auto weight = [&](std::size_t i) {
        if (dashes_.empty()) return std::size_t{1};
        const double periods = (crossings[2 * i + 1].second - crossings[2 * i].second) / period_;
        return saturate<std::size_t>((periods + 1) * in_period);
    };
    return out.add_rows(
        crossings.size() / 2, dashes_.empty(), weight,
        [&](std::size_t i, std::size_t end, Strokes& strokes) {
            while (i < end && draw_part(crossings[2 * i], crossings[2 * i + 1], window, strokes))
                ++i;
            return i == end;
        });
}

bool LineFamily::draw_part(const Crossing& begin, const Crossing& end,
                           const std::optional<BBox>& window, Strokes& out) const {
    const auto [row, from] = begin;
    const auto [same_row, to] = end;
    if (same_row != row) return false;  // only possible if a coordinate is not a number
    if (to - from < 1e-12) return true;
    if (dashes_.empty()) {
        out.add(at(row, from), at(row, to));
        return true;
    }
    Range part{from, to};
    if (window) {
        const Range seen = part_in(*window, row);
        part = {std::max(from, seen.from), std::min(to, seen.to)};
    }
    return !(part.from < part.to) || draw_dashes(row, part, out);
}

/// Returns the numbers of the pattern lines that may run through a box. The limits may lie between
/// two lines: 2.5 and 7.1 mean the lines 3 to 7.
LineFamily::Range LineFamily::rows_in(const BBox& box) const {
    BBox places;
    for (const P corner : box.corners()) places.add(row_coordinates(corner));
    return {places.min.y, places.max.y};
}

/// Returns the part of a pattern line that may lie in a box, as distances along the line. `row` is
/// the number of the line.
LineFamily::Range LineFamily::part_in(const BBox& box, double row) const {
    const P start = at(row, 0);
    Range part{-std::numeric_limits<double>::infinity(), std::numeric_limits<double>::infinity()};
    const auto keep = [&part](double low, double high, double way) {
        if (std::abs(way) < 1e-9) return;
        const auto [from, to] = std::minmax({low / way, high / way});
        part = {std::max(part.from, from), std::min(part.to, to)};
    };
    keep(box.min.x - start.x, box.max.x - start.x, along_.x);
    keep(box.min.y - start.y, box.max.y - start.y, along_.y);
    return part;
}

bool LineFamily::collect(std::span<const Loop> loops, const std::optional<BBox>& window,
                         std::vector<Crossing>& crossings) const {
    BBox places;
    for (const Loop& loop : loops) {
        for (const P p : loop) places.add(row_coordinates(p));
    }
    Range rows{places.min.y, places.max.y};
    if (!countable(rows.from, rows.to)) return false;
    if (window) {
        const Range seen = rows_in(*window);
        rows = {std::max(rows.from, seen.from), std::min(rows.to, seen.to)};
    }
    for (const Loop& loop : loops) {
        for (std::size_t i = 0; i < loop.size(); ++i) {
            P a = row_coordinates(loop[i]), b = row_coordinates(loop[(i + 1) % loop.size()]);
            if (a.y > b.y) std::swap(a, b);
            // A line of the pattern may run exactly through a corner of the hatch, where two edges
            // meet. Then only edges that go up from this corner count as crossed: both, one or
            // none. So the line leaves the hatch as often as it enters it.
            const double first = std::ceil(std::max(a.y, rows.from));
            const double end = std::min(b.y, rows.to + 1);
            // Gives up before memory runs out: a single edge of an immense hatch can cross any
            // number of pattern lines.
            if (static_cast<double>(crossings.size()) + end - first > 2.0 * Strokes::most_strokes)
                return false;
            for (double row = first; row < end; ++row) {
                crossings.emplace_back(row, a.x + (b.x - a.x) * ((row - a.y) / (b.y - a.y)));
            }
        }
    }
    return true;
}

bool LineFamily::draw_dashes(double row, Range part, Strokes& out) const {
    const double start = row * step_.x;  // where the dashes of this row begin
    const double first = std::floor((part.from - start) / period_);
    const double periods = std::floor((part.to - start) / period_) - first + 1;
    const double strokes = periods * static_cast<double>(dashes_.size());
    if (!(strokes + static_cast<double>(out.size()) <= 2.0 * Strokes::most_strokes)) return false;
    for (double i = 0; i < periods; ++i) {
        double t = start + (first + i) * period_;
        for (const double dash : dashes_) {
            if (dash == 0 && t >= part.from && t < part.to) out.add_dot(at(row, t));
            const double begin = std::max(t, part.from), end = std::min(t + dash, part.to);
            if (end - begin > period_ * 1e-9) out.add(at(row, begin), at(row, end));
            t += std::abs(dash);
        }
    }
    return true;
}

}  // namespace quv::hatch
