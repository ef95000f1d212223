#include "model/blocks/array_values.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "model/geometry/path.h"

namespace quv::array_values {
namespace {

using Rect = array_kind::Rect;
using Polar = array_kind::Polar;
using Path = array_kind::Path;

std::uint64_t whole(double count, std::uint64_t most = most_items) {
    return std::clamp<std::uint64_t>(saturate<std::uint64_t>(std::round(count)), 1,
                                     std::max<std::uint64_t>(most, 1));
}

/// Calls `change` if the array is of the kind `Kind`. Returns false if it is of another kind, which
/// lacks the value to be changed.
template <class Kind, class Change>
bool change(ArrayDef& array, const Change& change) {
    Kind* kind = std::get_if<Kind>(&array.k);
    if (kind) change(*kind);
    return kind;
}

constexpr double no_angle = 1e-9;

/// Members of `ArrayDef::extra` that store what the user entered: the angle between items, and the
/// number of items.
constexpr std::string_view noted_between = "between", noted_items = "items";

void forget_typed(ArrayDef& array) {
    array.extra.erase(noted_between);
    array.extra.erase(noted_items);
    if (array.extra.empty()) array.extra.reset();
}

// --- polar arrays ---

struct Pitch {
    double between = 0;  // angle from one item to the next, in degrees
    double items = 0;    // how many items the user wants
};

/// Sets the number of items and the filled angle. If the items need more than a full turn, leaves
/// out those that would lie on the first ones again.
void spread(Polar& polar, const Pitch& pitch) {
    const double between = std::abs(pitch.between);
    // The user may enter a rounded angle, such as 51.43 for a seventh of a full turn. So the items
    // count as a full turn even if this many degrees are missing.
    const double unnoticed = std::min(0.02, between / 2);
    polar.n = whole(std::min(pitch.items, std::ceil((360 - unnoticed) / between)));
    const auto count = static_cast<double>(polar.n);
    const bool full_turn = std::abs(between * count - 360) < unnoticed;
    const double fill = full_turn ? 360 : between * std::max(count - 1, 1.0);
    polar.fill = std::copysign(std::min(fill, 360.0), pitch.between);
}

/// Returns the angle between items and the number of items that the user has entered. Returns
/// nothing if they no longer match the array, because its number of items or its filled angle was
/// changed in another way since.
std::optional<Pitch> typed_pitch(const ArrayDef& array) {
    const auto between = array.extra.number(noted_between), items = array.extra.number(noted_items);
    const Polar* polar = std::get_if<Polar>(&array.k);
    if (!polar || !between || !items || !(std::abs(*between) > no_angle)) return {};
    const Pitch pitch{*between, *items};
    Polar made = *polar;
    spread(made, pitch);
    const bool agrees = made.n == polar->n && std::abs(made.fill - polar->fill) < no_angle;
    return agrees ? std::optional(pitch) : std::nullopt;
}

void set_pitch(ArrayDef& array, const Pitch& pitch) {
    spread(std::get<Polar>(array.k), pitch);
    array.extra.set_number(noted_between, pitch.between);
    array.extra.set_number(noted_items, pitch.items);
}

// --- arrays along a path ---

std::uint64_t items_up_to(const Path& path, path::StepToEnd last) {
    return whole(path::count_steps(array_values::path_length(path), path.sp, last) + 1);
}

bool reaches_end(const Path& path) {
    return path.sp > 0 && path.n >= array_values::items_with_room(path) &&
           path.n <= array_values::items_to_end(path);
}

/// Whether the number of items is fixed. It is fixed if the user has entered a number that leaves a
/// part of the path empty, or that needs a longer path. A fixed number stays the same when the
/// distance between items changes. Any other number changes so that the items fill the path.
bool keeps_number(const ArrayDef& array, const Path& path) {
    return array.extra.number(noted_items) == static_cast<double>(path.n);
}

void set_number(ArrayDef& array, Path& path, double count) {
    path.n = whole(count);
    forget_typed(array);
    if (!path.divide && !reaches_end(path))
        array.extra.set_number(noted_items, static_cast<double>(path.n));
}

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
    if (const auto pitch = typed_pitch(array)) {
        set_pitch(array, {pitch->between, static_cast<double>(whole(count))});
        return true;
    }
    return change<Polar>(array, [&](Polar& polar) { polar.n = whole(count); }) ||
           change<Path>(array, [&](Path& path) { set_number(array, path, count); });
}

bool set_filled_angle(ArrayDef& array, double angle) {
    return std::abs(angle) > no_angle && change<Polar>(array, [&](Polar& polar) {
               if (const auto pitch = typed_pitch(array)) polar.n = whole(pitch->items);
               polar.fill = std::clamp(angle, -360.0, 360.0);
               forget_typed(array);
           });
}

bool set_angle_between(ArrayDef& array, double angle) {
    return std::abs(angle) > no_angle && change<Polar>(array, [&](const Polar& polar) {
               const auto before = typed_pitch(array);
               set_pitch(array, {angle, before ? before->items : static_cast<double>(polar.n)});
           });
}

bool set_turning(ArrayDef& array, double turns) {
    return change<Polar>(array, [&](Polar& polar) { polar.rot_items = turns != 0; });
}

bool set_path_distance(ArrayDef& array, double distance) {
    return distance > 0 && change<Path>(array, [&](Path& path) {
               const bool to_end = reaches_end(path) && !keeps_number(array, path);
               path.sp = distance;
               if (to_end) path.n = items_to_end(path);
           });
}

bool set_aligned(ArrayDef& array, double aligned) {
    return change<Path>(array, [&](Path& path) { path.align = aligned != 0; });
}

bool set_divides(ArrayDef& array, double divides) {
    return change<Path>(array, [&](Path& path) {
        const double present = path_distance(path);
        path.divide = divides != 0;
        // So far, the items were spread evenly over the path, and `sp` was unused. From now on,
        // `sp` is the distance from one item to the next. If the old value of `sp` is too small to
        // fill the path, or too large for it, `sp` gets the present distance, and the items stay
        // where they are.
        if (!path.divide && !reaches_end(path) && !keeps_number(array, path)) path.sp = present;
    });
}

double path_length(const Path& path) {
    double length = 0;
    for (std::size_t i = 1; i < path.pts.size(); ++i)
        length += distance(path.pts[i - 1], path.pts[i]);
    return length;
}

double path_distance(const Path& path) {
    if (!path.divide) return path.sp;
    const std::uint64_t gaps = path.closed || path.n == 0 ? path.n : path.n - 1;
    return path_length(path) / static_cast<double>(std::max<std::uint64_t>(gaps, 1));
}

std::uint64_t items_to_end(const Path& path) { return items_up_to(path, path::StepToEnd::Counts); }

std::uint64_t items_with_room(const Path& path) {
    return items_up_to(path, path.closed ? path::StepToEnd::LeftOut : path::StepToEnd::Counts);
}

}  // namespace quv::array_values
