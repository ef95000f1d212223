#pragma once

#include <map>
#include <nlohmann/json_fwd.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "base/shared.h"

namespace quv {

using Json = nlohmann::json;
/// Ordered by the bytes of the keys; the same type that a Json object holds.
using JsonMap = std::map<std::string, Json, std::less<>>;

/// A map from text keys to JSON values behind one word: an entity's properties,
/// a drawing's settings, the unknown keys that a record keeps. Copies share it.
/// An absent map and an empty one differ.
///
/// Only files that look at whole values need "base/json.h"; the typed getters
/// and setters here do without.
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
    std::optional<double> number(std::string_view key) const;  // any number kind
    std::optional<std::string_view> text(std::string_view key) const;
    std::optional<bool> flag(std::string_view key) const;
    bool is_true(std::string_view key) const { return flag(key).value_or(false); }

    /// Setting a key makes the map when it is absent.
    void set(std::string_view key, Json value);
    void set_number(std::string_view key, double value);  // not finite: null
    void set_text(std::string_view key, std::string_view value);
    void set_flag(std::string_view key, bool value);
    /// Whether the key was there. The map stays, even when it is now empty.
    bool erase(std::string_view key);
    /// Makes an empty map when there is none.
    void create();
    /// Forgets the map.
    void reset();

    /// The entries in key order; an empty map when absent.
    const JsonMap& entries() const;

    bool same(const Props& other) const { return map_.same(other.map_); }
    /// Both absent, or both present with equal entries.
    friend bool operator==(const Props& a, const Props& b);

  private:
    Shared<JsonMap> map_;
};

}  // namespace quv
