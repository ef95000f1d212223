#pragma once

#include "model/geom_kinds.h"

// What users set of an array, within limits that keep it one. A function returns false,
// and leaves the array as it is, when it can't have such a value.
namespace quv::array_values {

inline constexpr std::uint64_t most_items = 20'000;

bool set_columns(ArrayDef& array, double count);
bool set_rows(ArrayDef& array, double count);
bool set_column_distance(ArrayDef& array, double distance);
bool set_row_distance(ArrayDef& array, double distance);

/// Of polar arrays and those along a path.
bool set_items(ArrayDef& array, double count);

// In degrees, anticlockwise.
bool set_filled_angle(ArrayDef& array, double angle);
/// Holds for any number of items, until a filled angle is set.
bool set_angle_between(ArrayDef& array, double angle);
bool set_turning(ArrayDef& array, double turns);

/// An array that reached the end of its path still does.
bool set_path_distance(ArrayDef& array, double distance);
bool set_aligned(ArrayDef& array, double aligned);
bool set_divides(ArrayDef& array, double divides);

// --- what follows from them ---

double path_length(const array_kind::Path& path);
/// Also of items that divide their path.
double path_distance(const array_kind::Path& path);
/// As many as reach the end of the path.
std::uint64_t items_to_end(const array_kind::Path& path);
/// The same without one that would stand on the first again, where a closed path ends.
std::uint64_t items_with_room(const array_kind::Path& path);

}  // namespace quv::array_values
