#pragma once

#include <optional>
#include <utility>

namespace quv {

/// Keeps one calculated value together with its key, and calculates it anew when the key changes.
/// The key must hold everything that the value depends on, and hold it as values: a pointer in it
/// may lead to another object by the next call.
template <class Key, class Value>
class Cached {
  public:
    /// Returns the value for `key`. Calls `make()` for it unless the stored key is equal. An equal
    /// key replaces the stored one, too: it is most likely to share its lists (`SharedList`) with
    /// the key of the next call, which makes the next comparison fast.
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
