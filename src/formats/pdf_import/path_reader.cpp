/*
 * Turns the path operators of a PDF page into lists of points in millimetres. `operate` finds each
 * operator in a table and runs its handler. Building operators add to `current_`, and points pass
 * through `matrix_` at once, so a later `cm` doesn't move them. Painting operators send the
 * collected paths through `finish` to `finished_`, from where `take` hands them out, while `n`
 * discards them. The matrices and unfinished paths persist between calls, so operators must come
 * in the order of the page.
 */
#include "formats/pdf_import/path_reader.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "formats/pdf_import/pdf_import.h"

namespace quv::pdf_import {
namespace {

constexpr double millimetres_per_point = 25.4 / 72;
constexpr std::size_t most_points = 1'000'000, most_paths = 50'000;

}  // namespace

// A handler runs only if the name and the number of operands both match, so it can index its
// operands without checking their number. `B` and `b` count as strokes, because a path stores no
// fill.
const PathReader::Operator PathReader::operators[] = {
    {"q", 0, &PathReader::save},
    {"Q", 0, &PathReader::restore},
    {"cm", 6, &PathReader::concatenate},
    {"m", 2, &PathReader::move},
    {"l", 2, &PathReader::line},
    {"c", 6, &PathReader::curve},
    {"v", 4, &PathReader::curve_from_start},
    {"y", 4, &PathReader::curve_to_end},
    {"re", 4, &PathReader::rectangle},
    {"h", 0, &PathReader::close},
    {"S", 0, &PathReader::stroke},
    {"B", 0, &PathReader::stroke},
    {"B*", 0, &PathReader::stroke},
    {"f", 0, &PathReader::fill},
    {"F", 0, &PathReader::fill},
    {"f*", 0, &PathReader::fill},
    {"s", 0, &PathReader::close_and_stroke},
    {"b", 0, &PathReader::close_and_stroke},
    {"b*", 0, &PathReader::close_and_stroke},
    {"n", 0, &PathReader::drop},
};

PathReader::PathReader(double points_per_unit)
    : matrix_(Affine::scale({}, millimetres_per_point * points_per_unit)) {}

Outcome PathReader::operate(std::string_view name, Operands operands) {
    for (const Operator& known : operators) {
        if (known.name != name || known.operands != operands.size()) continue;
        const Outcome done = (this->*known.run)(operands);

        // `points_` includes the points of dropped paths, so paths that are never painted count
        // towards the limit, too.
        if (done && (points_ > most_points || finished_.size() > most_paths)) return too_complex;
        return done;
    }
    return Done{};
}

Outcome PathReader::save(Operands) {
    saved_.push_back(matrix_);
    return Done{};
}

Outcome PathReader::restore(Operands) {
    if (saved_.empty()) return Failure{"Unbalanced PDF graphics state."};
    matrix_ = saved_.back();
    saved_.pop_back();
    return Done{};
}

Outcome PathReader::concatenate(Operands m) {
    // PDF defines x' = m[0]x + m[2]y + m[4] and y' = m[1]x + m[3]y + m[5], so the second and third
    // numbers change places here.
    matrix_ = matrix_ * Affine{m[0], m[2], m[1], m[3], m[4], m[5]};
    return Done{};
}

Outcome PathReader::move(Operands p) {
    current_.push_back({{place(p[0], p[1])}, false});
    ++points_;
    return Done{};
}

/// Returns the path that the next line or curve continues, or null if there is none. If the last
/// path is closed, this is a new one that begins at the same point.
PagePath* PathReader::open_path() {
    if (current_.empty()) return nullptr;
    if (current_.back().closed) {
        // This must be a copy, because `push_back` may move the paths in memory.
        const P start = current_.back().points.front();
        current_.push_back({{start}, false});
        ++points_;
    }
    return &current_.back();
}

Outcome PathReader::line(Operands p) {
    if (PagePath* path = open_path()) {
        path->points.push_back(place(p[0], p[1]));
        ++points_;
    }
    return Done{};
}

Outcome PathReader::curve(Operands p) {
    add_curve(place(p[0], p[1]), place(p[2], p[3]), place(p[4], p[5]));
    return Done{};
}

Outcome PathReader::curve_from_start(Operands p) {
    if (const PagePath* path = open_path()) {
        add_curve(path->points.back(), place(p[0], p[1]), place(p[2], p[3]));
    }
    return Done{};
}

Outcome PathReader::curve_to_end(Operands p) {
    const P end = place(p[2], p[3]);
    add_curve(place(p[0], p[1]), end, end);
    return Done{};
}

void PathReader::add_curve(P b, P c, P d) {
    PagePath* path = open_path();
    if (!path) return;
    const P a = path->points.back();
    const double length = distance(a, b) + distance(b, c) + distance(c, d);
    // The number of chords grows with the square root of the length of the control polygon: 40 mm
    // gives sqrt(400) = 20, while 1 mm gives 4, raised to 8. `saturate` comes first, because a
    // huge length wouldn't fit into an int.
    const int sides = std::clamp(saturate<int>(std::ceil(std::sqrt(length * 10))), 8, 256);
    // Starts at 1 because the path already ends with `a`. The last step has t = 1 and so adds `d`.
    for (int i = 1; i <= sides; ++i) {
        const double t = static_cast<double>(i) / sides, s = 1 - t;
        path->points.push_back(a * (s * s * s) + b * (3 * s * s * t) + c * (3 * s * t * t) +
                               d * (t * t * t));
    }
    points_ += static_cast<std::size_t>(sides);
}

Outcome PathReader::rectangle(Operands r) {
    const double x = r[0], y = r[1], width = r[2], height = r[3];
    current_.push_back(
        {{place(x, y), place(x + width, y), place(x + width, y + height), place(x, y + height)},
         true});
    points_ += 4;
    return Done{};
}

Outcome PathReader::close(Operands) {
    if (!current_.empty()) current_.back().closed = true;
    return Done{};
}

// Stroked paths stay open unless they were closed, but filling closes each of them, as PDF
// prescribes.
Outcome PathReader::stroke(Operands) { return finish(false); }
Outcome PathReader::fill(Operands) { return finish(true); }

Outcome PathReader::close_and_stroke(Operands none) {
    const Outcome closed = close(none);
    return closed ? finish(false) : closed;
}

Outcome PathReader::drop(Operands) {
    current_.clear();
    return Done{};
}

Outcome PathReader::finish(bool all_closed) {
    for (PagePath& path : current_) {
        if (!std::ranges::all_of(path.points, [](P p) { return finite(p); })) {
            return Failure{"Invalid PDF coordinates."};
        }
        path.closed |= all_closed;
        // A path that returns to its start, such as (0,0) (9,0) (9,9) (0,0), becomes a closed one
        // of three points.
        if (path.points.size() > 2 && path.points.front() == path.points.back()) {
            path.points.pop_back();
            path.closed = true;
        }
        // Drops paths of a single point, left by a move without a line. The process that receives
        // the answer rejects a page with such a path.
        if (path.points.size() >= 2) finished_.push_back(std::move(path));
    }
    current_.clear();
    return Done{};
}

}  // namespace quv::pdf_import
