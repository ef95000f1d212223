#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <utility>

namespace quv {

/// A growing list of vertices. Unlike a `std::vector`, it doesn't write initial values into new
/// elements.
template <class Vertex>
class VertexBuffer {
  public:
    VertexBuffer() = default;
    VertexBuffer(VertexBuffer&& other) noexcept { *this = std::move(other); }
    VertexBuffer& operator=(VertexBuffer&& other) noexcept {
        items_ = std::move(other.items_);
        size_ = std::exchange(other.size_, 0);
        capacity_ = std::exchange(other.capacity_, 0);
        return *this;
    }

    /// Adds `count` uninitialized vertices at the end, and returns the first of them. The caller
    /// writes their values.
    Vertex* add(std::size_t count) {
        if (capacity_ - size_ < count) grow(count);
        Vertex* place = items_.get() + size_;
        size_ += count;
        return place;
    }
    void reserve(std::size_t capacity) {
        if (capacity <= capacity_) return;
        auto items = std::make_unique_for_overwrite<Vertex[]>(capacity);
        std::copy(begin(), end(), items.get());
        items_ = std::move(items);
        capacity_ = capacity;
    }
    void clear() { size_ = 0; }

    const Vertex* begin() const { return items_.get(); }
    const Vertex* end() const { return items_.get() + size_; }
    std::size_t size() const { return size_; }
    std::size_t capacity() const { return capacity_; }
    bool empty() const { return size_ == 0; }
    const Vertex& operator[](std::size_t i) const { return items_[i]; }
    Vertex& operator[](std::size_t i) { return items_[i]; }

  private:
    /// Makes room for `count` more vertices. The size of a large buffer is a multiple of 2 MB,
    /// because the system can provide memory quickly in pages of 2 MB. A remainder would come in
    /// many pages of 4 KB, which can take longer than all large pages together.
    void grow(std::size_t count) {
        constexpr std::size_t page = (2 << 20) / sizeof(Vertex);
        const std::size_t least = std::max(2 * capacity_, size_ + count + 1024);
        reserve(least < page / 2 ? least : (least + page - 1) / page * page);
    }
    std::unique_ptr<Vertex[]> items_;
    std::size_t size_ = 0;
    std::size_t capacity_ = 0;
};

}  // namespace quv
