#include "model/settings.h"

#include <algorithm>

namespace quv::setting {

const Row* find(std::string_view key) {
    const auto row = std::ranges::find(rows, key, &Row::key);
    return row == rows.end() ? nullptr : &*row;
}

double number(const Props& settings, Key<double> key) {
    const Row& row = key.row();
    return std::clamp(settings.number(row.key).value_or(std::get<double>(row.usual)), row.lowest,
                      row.highest);
}

bool flag(const Props& settings, Key<bool> key) {
    return settings.flag(key.name()).value_or(std::get<bool>(key.row().usual));
}

std::string_view text(const Props& settings, Key<std::string_view> key) {
    return settings.text(key.name()).value_or(std::get<std::string_view>(key.row().usual));
}

}  // namespace quv::setting
