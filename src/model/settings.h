#pragma once

#include <array>
#include <limits>
#include <string_view>
#include <variant>

#include "base/props.h"

// The table of all settings of a drawing that are single values. Settings with several values, such
// as styles, units, hatch options and layer filters, are not in this table. Each of them has its
// own source file that reads it, such as layers/layer_filters.cpp.
namespace quv {
class EditContext;
}

namespace quv::setting {

using AnyValue = std::variant<double, bool, std::string_view>;

struct Row {
    std::string_view key;
    /// The default value. It applies if a drawing has no value for this setting, or one of a wrong
    /// type.
    AnyValue usual;
    bool shapes_objects = false;  // the value changes how or where objects are drawn
    double lowest = -std::numeric_limits<double>::infinity();
    double highest = std::numeric_limits<double>::infinity();
    bool grows_with_model = false;  // length in the model; converted if the drawing's unit changes
};

inline constexpr double above_zero = 1e-9;
inline constexpr double no_end = std::numeric_limits<double>::infinity();
inline constexpr auto rows = std::to_array<Row>({
    {"annoAll", true, true},  // show annotative objects at every scale
    {"annoAutoScale", false},
    {"annoScale", 1.0, true, above_zero},
    {"chamferA", 0.0, false, 0, no_end, true},
    {"chamferB", 0.0, false, 0, no_end, true},
    {"dimStyle", "Standard", true},
    {"filletRad", 0.0, false, 0, no_end, true},
    {"grid", 10.0, false, above_zero, no_end, true},
    {"groupBox", false},
    {"isoplane", "top"},
    {"ltScale", 1.0, false, 1e-6},
    {"modelTiles", "Single"},
    {"pickGroups", true},
    {"prec", 2.0, true, 0, 8},    // decimal places of lengths
    {"psize", 8.0, true, 2, 60},  // size of points in pixels
    {"ptype", "cross", true},
    {"sheetTextH", 0.0, false, 0},  // text height on sheets; 0: not set yet
    {"snap", 10.0, false, above_zero, no_end, true},
    {"textH", 2.5, false, -no_end, no_end, true},
});

/// Returns the row of a setting in the table `rows`; null if there is none.
const Row* find(std::string_view key);

/// The key of a setting whose value has the type `Value`. Any other key doesn't compile.
template <class Value>
class Key {
  public:
    consteval Key(const char* key) : row_(row_of(key)) {}
    const Row& row() const { return *row_; }
    std::string_view name() const { return row_->key; }

  private:
    static consteval const Row* row_of(std::string_view key) {
        for (const Row& row : rows) {
            if (row.key == key && std::holds_alternative<Value>(row.usual)) return &row;
        }
        throw "There is no such setting.";
    }
    const Row* row_;
};

/// Returns the value of a setting, limited to the range that the table `rows` has for this setting.
double number(const Props& settings, Key<double> key);
bool flag(const Props& settings, Key<bool> key);
std::string_view text(const Props& settings, Key<std::string_view> key);

/// Stores a setting in the drawing, limited to the range that the table `rows` has for this
/// setting. Stores nothing if `value` is the default and the drawing has no value for this setting
/// yet.
void set(EditContext& edit, Key<double> key, double value);
void set(EditContext& edit, Key<bool> key, bool value);
void set(EditContext& edit, Key<std::string_view> key, std::string_view value);
/// Stores a setting that UNDO doesn't restore (`EditContext::remember_setting`).
void remember(EditContext& edit, Key<double> key, double value);
void remember(EditContext& edit, Key<std::string_view> key, std::string_view value);

}  // namespace quv::setting
