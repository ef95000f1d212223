/*
 * Turns the pattern of a hatch into line segments and dots in drawing coordinates, cut to the area
 * within its loops. `pattern_strokes` chooses the pattern, places it with a `Frame`, and passes
 * each family of lines to `LineFamily` and a tile to `draw_tile`. Both append to the same
 * `Strokes`. Long lines are cut by sorting the places where loops cross them, while the short
 * segments of tiles are cut with a `Boundary`. If one part is too dense or too large, the whole
 * result is dropped.
 */
#include "display/hatch/lines.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "model/geometry/geom.h"

namespace quv::hatch {
namespace {

constexpr double closest_lines = 5;      // in pixels
constexpr double shortest_period = 2.5;  // of dashes, in pixels
constexpr double most_lines = 20'000;    // of one family
// Also used doubled: two crossings make one line, and the estimate for dashes counts gaps as well.
constexpr double most_strokes = 400'000;

/// Further from a pattern's origin, steps of 1 would be lost in rounding.
constexpr double last_step = 1e15;

// A limit that is not a number fails these comparisons, so the result is false.
bool countable(double first, double last) {
    return first >= -last_step && last <= last_step && first <= last;
}

/// Also for values that are not numbers.
double at_least(double value, double least) { return value > least ? value : least; }

/// From pattern units to the drawing.
struct Frame {
    P origin;
    double scale;
    double angle;
    Affine place;

    Frame(P origin_, double scale_, double angle_) : origin(origin_), scale(scale_), angle(angle_) {
        // Scales first, then turns, then moves; `to_pattern` undoes this in reverse order. With
        // scale 2, a quarter turn and origin (10, 0), the point (1, 0) becomes (2, 0), (0, 2) and
        // finally (10, 2).
        place = Affine::move(origin) * Affine::rotate({}, angle) * Affine::scale({}, scale);
    }
    P to_pattern(P p) const { return Affine::rotate({}, -angle)(p - origin) * (1 / scale); }
};

/// Draws the lines of one family, cut at the loops. Every line is a row: it holds
/// where the loops' edges cross it, and between each pair of those is inside.
class LineFamily {
  public:
    // The offset is scaled but not turned, because it is measured along and across the lines, not
    // along the axes of the drawing.
    LineFamily(const PatternLine& line, const Frame& frame)
        : along_(at_angle(line.angle * pi / 180 + frame.angle)),
          base_(frame.place(line.origin)),
          step_(line.offset * frame.scale) {
        for (const double dash : line.dashes) {
            dashes_.push_back(dash * frame.scale);
            period_ += std::abs(dashes_.back());
        }
        // Without dashes, a row is drawn as a solid line. This also keeps `draw_dashes` from
        // dividing by a period of zero.
        if (period_ <= 1e-12) dashes_.clear();
    }

    // `place` divides by this distance, so a family must pass this test before `draw` is called.
    bool draws() const { return std::abs(step_.y) >= 1e-12; }
    // At a pixel size of 0.5, rows must be at least 2.5 apart and a dash period at least 1.25
    // long. At size 0, nothing is too dense.
    bool too_dense(double pixel) const {
        return std::abs(step_.y) < closest_lines * pixel ||
               (!dashes_.empty() && period_ < shortest_period * pixel);
    }

    /// False when there are too many lines or strokes.
    bool draw(std::span<const Loop> loops, Strokes& out) const {
        std::vector<Crossing> crossings;
        if (!collect(loops, crossings)) return false;
        // Sorts by row, then by distance, so that neighbours form pairs of entry and exit. An
        // outline crossed at 0 and 10 with a hole from 4 to 6 gives 0, 4, 6, 10: drawn are 0 to 4
        // and 6 to 10.
        std::sort(crossings.begin(), crossings.end());
        for (std::size_t i = 0; i + 1 < crossings.size(); i += 2) {
            const auto& [row, from] = crossings[i];
            const auto& [same_row, to] = crossings[i + 1];
            if (same_row != row) return false;  // a loop with a broken point
            if (to - from < 1e-12) continue;
            if (dashes_.empty()) {
                out.lines.emplace_back(at(row, from), at(row, to));
            } else if (!draw_dashes(row, from, to, out)) {
                return false;
            }
        }
        // `out` also holds the strokes of earlier families, so this limits their sum.
        return static_cast<double>(out.size()) <= most_strokes;
    }

  private:
    /// A row and the place on it, from the family's base along the lines.
    using Crossing = std::pair<double, double>;

    // The reverse of `place`. The shift `step_.x` between rows is not included; `draw_dashes` adds
    // it to `t`.
    P at(double row, double t) const {
        return base_ + along_ * t + left_of(along_) * (row * step_.y);
    }
    /// Rows between lines have fractions.
    P place(P p) const { return {dot(p - base_, along_), cross(along_, p - base_) / step_.y}; }

    bool collect(std::span<const Loop> loops, std::vector<Crossing>& crossings) const {
        BBox range;
        for (const Loop& loop : loops) {
            for (const P p : loop) range.add(place(p));
        }
        // Heights are row numbers here, so the height of the range is about the number of rows.
        // This check must come before the loops below, which count rows in steps of 1.
        if (!countable(range.min.y, range.max.y) || range.height() > most_lines) return false;
        for (const Loop& loop : loops) {
            for (std::size_t i = 0; i < loop.size(); ++i) {
                P a = place(loop[i]), b = place(loop[(i + 1) % loop.size()]);
                // With the lower end first, an edge owns the rows from its lower end up to, but
                // not including, its upper end. An edge from 2 to 5 gets rows 2, 3 and 4. A level
                // edge gets none, so the division below is never by zero.
                if (a.y > b.y) std::swap(a, b);
                // A row through a corner meets one of its two edges, or both or none.
                for (double row = std::ceil(a.y); row < b.y; ++row) {
                    crossings.emplace_back(row, a.x + (b.x - a.x) * ((row - a.y) / (b.y - a.y)));
                }
                if (static_cast<double>(crossings.size()) > 2 * most_strokes) return false;
            }
        }
        return true;
    }

    bool draw_dashes(double row, double from, double to, Strokes& out) const {
        const double start = row * step_.x;  // where the row's dashes begin
        // With period 10, start 3 and a part from 25 to 47, `first` is 2 and `periods` is 3: they
        // begin at 23, 33 and 43.
        const double first = std::floor((from - start) / period_);
        const double periods = std::floor((to - start) / period_) - first + 1;
        const double strokes = periods * static_cast<double>(dashes_.size());
        // Written as a negation so that a count that is not a number is refused too.
        if (!(strokes + static_cast<double>(out.size()) <= 2 * most_strokes)) return false;
        for (double i = 0; i < periods; ++i) {
            // Computed anew for each period, so that rounding errors don't add up along a row.
            double t = start + (first + i) * period_;
            for (const double dash : dashes_) {
                if (dash == 0 && t >= from && t < to) out.dots.push_back(at(row, t));
                // A gap is negative, so its `end` lies before its `begin` and nothing is drawn;
                // `t` still moves on by its length.
                const double begin = std::max(t, from), end = std::min(t + dash, to);
                if (end - begin > period_ * 1e-9) {
                    out.lines.emplace_back(at(row, begin), at(row, end));
                }
                t += std::abs(dash);
            }
        }
        return true;
    }

    P along_, base_, step_;
    std::vector<double> dashes_;
    double period_ = 0;
};

/// The edges of all loops by their height, to cut short strokes at them.
class Boundary {
  public:
    explicit Boundary(std::span<const Loop> loops) {
        for (const Loop& loop : loops) {
            for (std::size_t i = 0; i < loop.size(); ++i) {
                const P a = loop[i], b = loop[(i + 1) % loop.size()];
                if (finite(a) && finite(b) && !(a == b)) edges_.emplace_back(a, b);
                range_.add(a);
            }
        }
        // Sorts the edges into about as many bands as the root of their number: 100 edges give 10
        // bands. An edge is copied into each band that it touches, so a search needs only the
        // bands of its own heights.
        const double rows = std::ceil(std::sqrt(static_cast<double>(edges_.size())));
        rows_.resize(saturate<std::size_t>(std::clamp(rows, 1.0, 512.0)));
        row_height_ = at_least(range_.height() / static_cast<double>(rows_.size()), 1e-12);
        for (const auto& edge : edges_) {
            const auto [low, high] = std::minmax({row(edge.first.y), row(edge.second.y)});
            for (std::size_t r = low; r <= high; ++r) rows_[r].push_back(edge);
        }
    }

    // Counts the edges to the right of the point; an odd number means inside. Only one end of an
    // edge counts as part of it, so a corner isn't counted twice and level edges are left out.
    bool contains(P p) const {
        bool inside = false;
        for (const auto& [a, b] : rows_[row(p.y)]) {
            if ((p.y < a.y) != (p.y < b.y) &&
                p.x < a.x + (b.x - a.x) * ((p.y - a.y) / (b.y - a.y))) {
                inside = !inside;
            }
        }
        return inside;
    }

    // Splits the segment wherever it crosses an edge and keeps the pieces whose middle is inside.
    // For a segment from 0 to 10 and edges at 2 and 6, the cuts are 0, 0.2, 0.6 and 1, and only 2
    // to 6 remains.
    void add_inside(P from, P to, Strokes& out) const {
        std::vector<double> cuts{0, 1};
        const P way = to - from;
        const auto [low, high] = std::minmax({row(from.y), row(to.y)});
        for (std::size_t r = low; r <= high; ++r) {
            for (const auto& [a, b] : rows_[r]) {
                const double turn = cross(way, b - a);
                if (turn == 0) continue;
                const double t = cross(a - from, b - a) / turn, v = cross(a - from, way) / turn;
                if (t > 0 && t < 1 && v >= -1e-12 && v <= 1 + 1e-12) cuts.push_back(t);
            }
        }
        std::sort(cuts.begin(), cuts.end());
        for (std::size_t i = 1; i < cuts.size(); ++i) {
            // An edge that lies in several bands is found more than once and gives equal cuts,
            // which are skipped here.
            if (cuts[i] - cuts[i - 1] < 1e-12) continue;
            if (!contains(from + way * ((cuts[i - 1] + cuts[i]) / 2))) continue;
            out.lines.emplace_back(from + way * cuts[i - 1], from + way * cuts[i]);
        }
    }

  private:
    std::size_t row(double y) const {
        const auto r = saturate<std::size_t>((y - range_.min.y) / row_height_);
        // The top of the range would otherwise get a band too many: with 5 bands of height 2, a
        // height of 10 gives 5, but the last index is 4.
        return std::min(r, rows_.size() - 1);
    }

    std::vector<std::pair<P, P>> edges_;
    std::vector<std::vector<std::pair<P, P>>> rows_;
    BBox range_;
    double row_height_ = 1;
};

bool draw_tile(const PatternTile& tile, const Frame& frame, std::span<const Loop> loops,
               double pixel, Strokes& out) {
    if (std::min(tile.width, tile.height) * frame.scale < closest_lines * pixel) return false;
    BBox range;
    for (const Loop& loop : loops) {
        for (const P p : loop) range.add(frame.to_pattern(p));
    }
    const double columns = range.width() / tile.width + 3, rows = range.height() / tile.height + 3;
    const auto items = static_cast<double>(tile.segments.size() + tile.dots.size());
    // Estimates the work before any tile is cut, so strokes outside the loops count too.
    if (!(columns * rows * items <= most_strokes)) return false;
    if (!countable(range.min.x / tile.width, range.max.x / tile.width) ||
        !countable(range.min.y / tile.height, range.max.y / tile.height)) {
        return false;
    }

    const Boundary boundary(loops);
    const double last_row = std::ceil(range.max.y / tile.height) + 1;
    for (double r = std::floor(range.min.y / tile.height) - 1; r <= last_row; ++r) {
        const double shift = r * tile.row_shift;
        const double last_column = std::ceil((range.max.x - shift) / tile.width) + 1;
        // The shift grows with each row, so the columns are found anew. With width 4, shift 6 and
        // a range from 0 to 8, they run from -3 to 2, which puts corners from -6 to 14.
        double c = std::floor((range.min.x - shift) / tile.width) - 1;
        for (; c <= last_column; ++c) {
            const P corner{c * tile.width + shift, r * tile.height};
            for (const auto& [a, b] : tile.segments) {
                boundary.add_inside(frame.place(corner + a), frame.place(corner + b), out);
            }
            for (const P p : tile.dots) {
                const P dot = frame.place(corner + p);
                if (boundary.contains(dot)) out.dots.push_back(dot);
            }
        }
    }
    return true;
}

Pattern user_pattern(const Hatch& hatch) {
    const double spacing = at_least(std::abs(hatch.spacing), 1e-9);
    Pattern pattern;
    // The spacing is already in drawing units, so `pattern_strokes` uses a scale of 1 for this
    // pattern.
    pattern.lines.push_back({0, {}, {0, spacing}, {}});
    if (hatch.double_) pattern.lines.push_back({90, {}, {0, -spacing}, {}});
    return pattern;
}

const Pattern& named_pattern(std::string_view name) {
    // The fallback is used without a test for null, so ANSI31 must stay in the list of patterns.
    const Pattern* found = find_pattern(name);
    // An unknown name, or a solid fill where lines are wanted.
    return found && (found->tile || !found->lines.empty()) ? *found : *find_pattern("ANSI31");
}

}  // namespace

std::optional<Strokes> pattern_strokes(const Hatch& hatch, double unit_factor, double pixel) {
    const bool user = hatch.htype == HatchType::User;
    // Must live as long as `pattern`, which may refer to it.
    const Pattern own = user ? user_pattern(hatch) : Pattern{};
    const Pattern& pattern = user ? own : named_pattern(hatch.pattern);
    // Patterns in inches are converted: a unit factor of 1 gives 25.4 drawing units per inch, and
    // 25.4 gives 1.
    const double unit = user || pattern.metric ? 1 : 25.4 / at_least(unit_factor, 1e-12);
    const double scale = user ? 1 : at_least(hatch.scale, 1e-9) * unit;
    const Frame frame(hatch.origin.value_or(P{}), scale, hatch.angle);

    Strokes strokes;
    for (const PatternLine& line : pattern.lines) {
        const LineFamily family(line, frame);
        if (!family.draws()) continue;
        // An empty optional means that the pattern can't be drawn this finely, unlike an empty
        // `Strokes`, which means that there is nothing to draw. Strokes of earlier families are
        // dropped with it.
        if (family.too_dense(pixel) || !family.draw(hatch.loops, strokes)) return {};
    }
    if (pattern.tile && !draw_tile(*pattern.tile, frame, hatch.loops, pixel, strokes)) return {};
    return strokes;
}

}  // namespace quv::hatch
