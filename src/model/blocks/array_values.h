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

// In degrees.
bool set_filled_angle(ArrayDef& array, double angle);
bool set_angle_between(ArrayDef& array, double angle);
bool set_turning(ArrayDef& array, double turns);

bool set_path_distance(ArrayDef& array, double distance);
bool set_aligned(ArrayDef& array, double aligned);
bool set_divides(ArrayDef& array, double divides);

}  // namespace quv::array_values
