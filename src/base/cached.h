#pragma once

#include <optional>
#include <utility>

namespace quv {

/// Keeps one calculated value together with its key, and calculates a new value when the key
/// changes. The key must contain copies of everything on which the value depends. A pointer isn't
/// enough, since another object may be at the same address by the next call.
template <class Key, class Value>
class Cached {
  public:
    /// Returns the value for `key`. Calls `make()` only if the stored key differs from `key`.
    ///
    /// The new `key` replaces the stored one even if both are equal. This makes the next comparison
    /// faster. Keys contain shared lists (`SharedList`), and two lists are compared element by
    /// element unless they are the same list in memory. The next key probably has the same lists as
    /// the new key, while the old key may have equal copies of them.
    template <class Make>
    const Value& get(Key key, const Make& make) {
        if (kept_ && kept_->key == key) {
            kept_->key = std::move(key);
        } else {
            kept_ = Kept{std::move(key), make()};
        }
        return kept_->value;
    }

  private:
    struct Kept {
        Key key;
        Value value;
    };
    std::optional<Kept> kept_;
};

}  // namespace quv
