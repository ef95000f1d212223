#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>

namespace quv {

/// A list to write vertices into, several at a time; it keeps its memory when
/// it is cleared.
template <class Vertex>
class VertexBuffer {
  public:
    /// Room for `count` more at the end, to be written by the caller.
    Vertex* add(std::size_t count) {
        if (capacity_ - size_ < count) grow(count);
        Vertex* place = items_.get() + size_;
        size_ += count;
        return place;
    }
    void clear() { size_ = 0; }

    const Vertex* begin() const { return items_.get(); }
    const Vertex* end() const { return items_.get() + size_; }
    std::size_t size() const { return size_; }
    std::size_t capacity() const { return capacity_; }
    bool empty() const { return size_ == 0; }
    const Vertex& operator[](std::size_t i) const { return items_[i]; }

  private:
    void grow(std::size_t count) {
        const std::size_t capacity = std::max(2 * capacity_, size_ + count + 1024);
        auto items = std::make_unique_for_overwrite<Vertex[]>(capacity);
        std::copy(begin(), end(), items.get());
        items_ = std::move(items);
        capacity_ = capacity;
    }
    std::unique_ptr<Vertex[]> items_;
    std::size_t size_ = 0;
    std::size_t capacity_ = 0;
};

}  // namespace quv
