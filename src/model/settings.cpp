#include "model/settings.h"

#include <algorithm>

#include "base/json.h"

namespace quv::setting {
namespace {

double limited(const Row& row, double value) { return std::clamp(value, row.lowest, row.highest); }

}  // namespace

const Row* find(std::string_view key) {
    const auto row = std::ranges::find(rows, key, &Row::key);
    return row == rows.end() ? nullptr : &*row;
}

Json kept(const Row& row, const AnyValue& value) {
    if (const double* number = std::get_if<double>(&value)) {
        return json_number(limited(row, *number));
    }
    const bool* flag = std::get_if<bool>(&value);
    return flag ? Json(*flag) : Json(std::get<std::string_view>(value));
}

double number(const Props& settings, Key<double> key) {
    const Row& row = key.row();
    return limited(row, settings.number(row.key).value_or(std::get<double>(row.usual)));
}

bool flag(const Props& settings, Key<bool> key) {
    return settings.flag(key.name()).value_or(std::get<bool>(key.row().usual));
}

std::string_view text(const Props& settings, Key<std::string_view> key) {
    return settings.text(key.name()).value_or(std::get<std::string_view>(key.row().usual));
}

}  // namespace quv::setting
