#pragma once

#include "model/geom_kinds.h"

// Sets the values of an array that users can change, such as its number of items. Each value is
// limited to its range. A function returns false and changes nothing if the array's kind doesn't
// have the value, or if the value makes no sense, such as a distance of 0 along a path.
namespace quv::array_values {

inline constexpr std::uint64_t most_items = 20'000;

bool set_columns(ArrayDef& array, double count);
bool set_rows(ArrayDef& array, double count);
bool set_column_distance(ArrayDef& array, double distance);
bool set_row_distance(ArrayDef& array, double distance);

/// Sets the number of items of a polar array, or of an array along a path.
bool set_items(ArrayDef& array, double count);

// Sets the angle over which the items of a polar array are spread, in degrees. It is positive if
// the items are placed counter-clockwise.
bool set_filled_angle(ArrayDef& array, double angle);
/// Sets the angle from one item of a polar array to the next. If the number of items changes later,
/// this angle stays, and the filled angle changes. After a call of `set_filled_angle`, it is the
/// other way round: the filled angle stays.
bool set_angle_between(ArrayDef& array, double angle);
bool set_turning(ArrayDef& array, double turns);

/// Sets the distance between items along a path. If the items fill the whole path, their number
/// changes so that they still fill it.
bool set_path_distance(ArrayDef& array, double distance);
bool set_aligned(ArrayDef& array, double aligned);
bool set_divides(ArrayDef& array, double divides);

// --- values that follow from others ---

double path_length(const array_kind::Path& path);
/// Returns the distance between two neighbouring items. If the items are spread evenly over the
/// path, the distance is calculated.
double path_distance(const array_kind::Path& path);
/// Returns how many items fit on the path, including one at its very end.
std::uint64_t items_to_end(const array_kind::Path& path);
/// Returns how many items fit on the path without coinciding. On a closed path, an item at the very
/// end would lie on the first one, so it isn't counted.
std::uint64_t items_with_room(const array_kind::Path& path);

}  // namespace quv::array_values
