#pragma once

#include <map>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "base/shared.h"

namespace quv {

using Json = nlohmann::json;
/// The members of a JSON object, sorted by the bytes of their keys. `Json` stores its objects in
/// this type, too.
using JsonMap = std::map<std::string, Json, std::less<>>;

/// A map from text keys to JSON values, such as the properties of an entity or the settings of a
/// drawing. Copies share one map until one of them is edited, so a copy costs no more than a
/// pointer. An object without a map (`present` is false) differs from an object with an empty map.
///
/// A source file needs to include "base/json.h" only if it works with `Json` values. The typed
/// functions, such as `number` and `set_text`, don't need it.
class Props {
  public:
    Props() noexcept;
    explicit Props(JsonMap entries);
    Props(const Props&);
    Props(Props&&) noexcept;
    Props& operator=(const Props&);
    Props& operator=(Props&&) noexcept;
    ~Props();

    bool present() const { return static_cast<bool>(map_); }
    bool empty() const { return size() == 0; }
    std::size_t size() const;
    bool has(std::string_view key) const { return find(key) != nullptr; }

    const Json* find(std::string_view key) const;
    std::optional<double> number(std::string_view key) const;  // an integer is converted to double
    std::optional<std::string_view> text(std::string_view key) const;
    std::optional<bool> flag(std::string_view key) const;
    bool is_true(std::string_view key) const { return flag(key).value_or(false); }

    /// Sets the value of a key. Creates the map if there is none.
    void set(std::string_view key, Json value);
    void set_number(std::string_view key, double value);  // stores null for infinity and NaN
    void set_text(std::string_view key, std::string_view value);
    void set_flag(std::string_view key, bool value);
    /// Removes a key and returns whether it was there. If it was the last key, an empty map
    /// remains.
    bool erase(std::string_view key);
    /// Creates an empty map if there is none.
    void create();
    /// Removes the whole map, so that `present` is false.
    void reset();

    /// Returns the entries, sorted by their keys. Without a map, returns an empty one.
    const JsonMap& entries() const;

    bool same(const Props& other) const { return map_.same(other.map_); }
    /// Whether neither object has a map, or both have maps with equal entries.
    friend bool operator==(const Props& a, const Props& b);

  private:
    Shared<JsonMap> map_;
};

}  // namespace quv
