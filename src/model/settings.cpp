/*
 * Reads and writes single-valued settings by the table `rows`. Reading falls back to the row's
 * usual value, and numbers are limited both when read and when written. The set functions go
 * through store, which skips needless writes, while the remember functions write each time.
 */
#include "model/settings.h"

#include <algorithm>

#include "base/json.h"
#include "model/edit.h"

namespace quv::setting {
namespace {

double limited(const Row& row, double value) { return std::clamp(value, row.lowest, row.highest); }

template <class Value>
void store(EditContext& edit, std::string_view key, Value present, Value value, Json stored) {
    // `present` is the value as read, which can differ from what is stored. If "prec" is stored as
    // 100, it reads as 8, and setting 8 must still replace the 100.
    if (present != value || edit.document().settings.has(key))
        edit.set_setting(key, std::move(stored));
}

}  // namespace

const Row* find(std::string_view key) {
    const auto row = std::ranges::find(rows, key, &Row::key);
    return row == rows.end() ? nullptr : &*row;
}

double number(const Props& settings, Key<double> key) {
    const Row& row = key.row();
    // std::get can't throw here, since a Key<double> compiles only for a row whose usual value is
    // a double.
    return limited(row, settings.number(row.key).value_or(std::get<double>(row.usual)));
}

bool flag(const Props& settings, Key<bool> key) {
    return settings.flag(key.name()).value_or(std::get<bool>(key.row().usual));
}

std::string_view text(const Props& settings, Key<std::string_view> key) {
    return settings.text(key.name()).value_or(std::get<std::string_view>(key.row().usual));
}

void set(EditContext& edit, Key<double> key, double value) {
    // Limit before comparing: -5 for "filletRad" becomes 0, the default, so nothing is stored if
    // the drawing has no value yet.
    value = limited(key.row(), value);
    store(edit, key.name(), number(edit.document().settings, key), value, json_number(value));
}

void set(EditContext& edit, Key<bool> key, bool value) {
    store(edit, key.name(), flag(edit.document().settings, key), value, value);
}

void set(EditContext& edit, Key<std::string_view> key, std::string_view value) {
    store(edit, key.name(), text(edit.document().settings, key), value, value);
}

void remember(EditContext& edit, Key<double> key, double value) {
    edit.remember_setting(key.name(), json_number(limited(key.row(), value)));
}

void remember(EditContext& edit, Key<std::string_view> key, std::string_view value) {
    edit.remember_setting(key.name(), value);
}

}  // namespace quv::setting
