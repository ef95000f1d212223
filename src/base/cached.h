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
    /// Stores the new `key` even if it equals the stored one, which makes the next comparison fast.
    /// Keys contain shared lists (`SharedList`). Their elements needn't be compared if both keys
    /// refer to the same list in memory, and the next call probably passes the lists of this call
    /// again.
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
