/*
 * Implements a map of JSON values that copies share until one is edited. Reading goes through
 * `entries`, which works without a map, too. Changes go through `edit`, which provides a map of
 * this object's own and creates it if there is none.
 */
#include "base/props.h"

#include <algorithm>

#include "base/json.h"

namespace quv {

// These members are defined here because the header only declares `Json`, and copying or
// destroying the map needs the complete type.
Props::Props() noexcept = default;
Props::Props(JsonMap entries) : map_(std::move(entries)) {}
Props::Props(const Props&) = default;
Props::Props(Props&&) noexcept = default;
Props& Props::operator=(const Props&) = default;
Props& Props::operator=(Props&&) noexcept = default;
Props::~Props() = default;

std::size_t Props::size() const { return map_ ? map_->size() : 0; }

const JsonMap& Props::entries() const {
    // Static, because the function returns a reference that must outlive the call.
    static const JsonMap none;
    return map_ ? *map_ : none;
}

const Json* Props::find(std::string_view key) const {
    const auto found = entries().find(key);
    return found == entries().end() ? nullptr : &found->second;
}

std::optional<double> Props::number(std::string_view key) const {
    return json_as_number(find(key));
}
std::optional<std::string_view> Props::text(std::string_view key) const {
    return json_as_text(find(key));
}
std::optional<bool> Props::flag(std::string_view key) const { return json_as_flag(find(key)); }

void Props::set(std::string_view key, Json value) {
    map_.edit().insert_or_assign(std::string(key), std::move(value));
}
void Props::set_number(std::string_view key, double value) { set(key, json_number(value)); }
void Props::set_text(std::string_view key, std::string_view value) { set(key, Json(value)); }
void Props::set_flag(std::string_view key, bool value) { set(key, Json(value)); }

bool Props::erase(std::string_view key) {
    // Checked before `edit`, so that a missing key neither creates a map nor separates a shared
    // one.
    if (!has(key)) return false;
    JsonMap& map = map_.edit();
    // The key is looked up again, since `edit` may have replaced the map.
    map.erase(map.find(key));
    return true;
}

void Props::create() { map_.edit(); }
void Props::reset() { map_ = {}; }

bool operator==(const Props& a, const Props& b) {
    if (a.same(b)) return true;
    if (a.present() != b.present() || a.size() != b.size()) return false;
    // Equal sizes were checked above, so this can't run past the end of `b`. Both maps are sorted,
    // so equal keys stand at equal places.
    return std::equal(a.entries().begin(), a.entries().end(), b.entries().begin(),
                      [](const auto& x, const auto& y) {
                          return x.first == y.first && json_value_eq(x.second, y.second);
                      });
}

}  // namespace quv
