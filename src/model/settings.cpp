#include "model/settings.h"

#include <algorithm>

#include "base/json.h"
#include "model/edit.h"

namespace quv::setting {
namespace {

double limited(const Row& row, double value) { return std::clamp(value, row.lowest, row.highest); }

/// What a drawing goes by, whether it is stored or not.
AnyValue value_of(const Props& settings, const Row& row) {
    if (const double* usual = std::get_if<double>(&row.usual))
        return limited(row, settings.number(row.key).value_or(*usual));
    if (const bool* usual = std::get_if<bool>(&row.usual))
        return settings.flag(row.key).value_or(*usual);
    return settings.text(row.key).value_or(std::get<std::string_view>(row.usual));
}

}  // namespace

const Row* find(std::string_view key) {
    const auto row = std::ranges::find(rows, key, &Row::key);
    return row == rows.end() ? nullptr : &*row;
}

double number(const Props& settings, Key<double> key) {
    return std::get<double>(value_of(settings, key.row()));
}

bool flag(const Props& settings, Key<bool> key) {
    return std::get<bool>(value_of(settings, key.row()));
}

std::string_view text(const Props& settings, Key<std::string_view> key) {
    return std::get<std::string_view>(value_of(settings, key.row()));
}

bool are_same(const Props& a, const Props& b) {
    return a == b || std::ranges::all_of(different_settings(a, b), [&](const std::string& key) {
               const Row* row = find(key);
               return row && value_of(a, *row) == value_of(b, *row);
           });
}

void set(EditContext& edit, Key<double> key, double value) {
    edit.set_setting(key.name(), json_number(limited(key.row(), value)));
}

void set(EditContext& edit, Key<bool> key, bool value) { edit.set_setting(key.name(), value); }

void set(EditContext& edit, Key<std::string_view> key, std::string_view value) {
    edit.set_setting(key.name(), value);
}

void remember(EditContext& edit, Key<double> key, double value) {
    edit.remember_setting(key.name(), json_number(limited(key.row(), value)));
}

void remember(EditContext& edit, Key<std::string_view> key, std::string_view value) {
    edit.remember_setting(key.name(), value);
}

}  // namespace quv::setting
