#include "model/blocks/array_values.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"

namespace quv::array_values {
namespace {

using Rect = array_kind::Rect;
using Polar = array_kind::Polar;
using Path = array_kind::Path;

std::uint64_t whole(double count, std::uint64_t most = most_items) {
    return std::clamp<std::uint64_t>(saturate<std::uint64_t>(std::round(count)), 1,
                                     std::max<std::uint64_t>(most, 1));
}

/// Changes an array of this kind; no other has the value.
template <class Kind, class Change>
bool change(ArrayDef& array, const Change& change) {
    Kind* kind = std::get_if<Kind>(&array.k);
    if (kind) change(*kind);
    return kind;
}

constexpr double no_angle = 1e-9;

}  // namespace

bool set_columns(ArrayDef& array, double count) {
    return change<Rect>(array, [&](Rect& rect) {
        rect.cols = whole(count, most_items / std::max<std::uint64_t>(rect.rows, 1));
    });
}

bool set_rows(ArrayDef& array, double count) {
    return change<Rect>(array, [&](Rect& rect) {
        rect.rows = whole(count, most_items / std::max<std::uint64_t>(rect.cols, 1));
    });
}

bool set_column_distance(ArrayDef& array, double distance) {
    return change<Rect>(array, [&](Rect& rect) { rect.dx = distance; });
}

bool set_row_distance(ArrayDef& array, double distance) {
    return change<Rect>(array, [&](Rect& rect) { rect.dy = distance; });
}

bool set_items(ArrayDef& array, double count) {
    const auto set = [&](auto& kind) { kind.n = whole(count); };
    return change<Polar>(array, set) || change<Path>(array, set);
}

bool set_filled_angle(ArrayDef& array, double angle) {
    return std::abs(angle) > no_angle && change<Polar>(array, [&](Polar& polar) {
               polar.fill = std::clamp(angle, -360.0, 360.0);
           });
}

bool set_angle_between(ArrayDef& array, double angle) {
    return std::abs(angle) > no_angle && change<Polar>(array, [&](Polar& polar) {
               const double between = std::abs(angle), count = static_cast<double>(polar.n);
               // Of a typed angle such as 51.43 not all digits are there.
               const bool full_turn = std::abs(between * count - 360) < 0.02;
               const double fill = full_turn ? 360 : between * std::max(count - 1, 1.0);
               polar.fill = std::copysign(std::min(fill, 360.0), polar.fill);
           });
}

bool set_turning(ArrayDef& array, double turns) {
    return change<Polar>(array, [&](Polar& polar) { polar.rot_items = turns != 0; });
}

bool set_path_distance(ArrayDef& array, double distance) {
    return distance > 0 && change<Path>(array, [&](Path& path) { path.sp = distance; });
}

bool set_aligned(ArrayDef& array, double aligned) {
    return change<Path>(array, [&](Path& path) { path.align = aligned != 0; });
}

bool set_divides(ArrayDef& array, double divides) {
    return change<Path>(array, [&](Path& path) { path.divide = divides != 0; });
}

}  // namespace quv::array_values
