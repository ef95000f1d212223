#pragma once

#include <optional>
#include <utility>

namespace quv {

/// A value with the key that it was made for. Everything that the value depends
/// on belongs into the key, and is compared by value: an address may stand for
/// something else the next time.
template <class Key, class Value>
class Cached {
  public:
    /// The value for a key; `make()` makes it unless the kept one has an equal key. The new
    /// key stays, since lists that are shared with it need no comparison the next time.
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
