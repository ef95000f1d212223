#pragma once

#include <atomic>
#include <utility>

namespace quv {

/// A list in which many threads can find values by a key, without a lock. That works because
/// threads only add values, and never change or remove them.
template <class Key, class Value>
class GrowingList {
  public:
    GrowingList() = default;
    GrowingList(const GrowingList&) = delete;
    GrowingList& operator=(const GrowingList&) = delete;
    ~GrowingList() { clear(); }
    /// Removes all values. No other thread may use the list meanwhile.
    void clear() {
        for (Item* item = first_.exchange(nullptr); item;) delete std::exchange(item, item->next);
    }

    const Value* find(const Key& key) const {
        return find(key, [](const Value&) { return true; });
    }
    template <class Suits>
    const Value* find(const Key& key, const Suits& suits) const {
        for (const Item* item = first_.load(std::memory_order_acquire); item; item = item->next) {
            if (item->key == key && suits(item->value)) return &item->value;
        }
        return nullptr;
    }
    /// Adds a value and returns it. If two threads add values for the same key, `find` returns
    /// either of the two.
    const Value& add(const Key& key, Value value) {
        Item* item = new Item{key, std::move(value), first_.load(std::memory_order_relaxed)};
        while (!first_.compare_exchange_weak(item->next, item, std::memory_order_release,
                                             std::memory_order_relaxed)) {
        }
        return item->value;
    }

  private:
    struct Item {
        Key key;
        Value value;
        Item* next;
    };
    std::atomic<Item*> first_ = nullptr;
};

}  // namespace quv
