#pragma once

#include <cstdint>
#include <vector>

#include "model/point.h"

namespace quv {

/// An R-tree over boxes: loaded in bulk, then changed one entry at a time.
class BoxIndex {
  public:
    struct Entry {
        BBox box;
        std::uint32_t item;
    };

    BoxIndex();
    ~BoxIndex();
    BoxIndex(BoxIndex&&) noexcept;
    BoxIndex& operator=(BoxIndex&&) noexcept;

    void load(std::vector<Entry> entries);
    void insert(const BBox& box, std::uint32_t item);
    /// Removes exactly this entry; whether it was there.
    bool remove(const BBox& box, std::uint32_t item);
    std::size_t size() const;

    /// Calls `visit(item)` for every entry whose box meets the rectangle, until
    /// it returns false; whether it never did.
    template <class Visit>
    bool query(const BBox& rectangle, Visit&& visit) const;

  private:
    struct Node;
    Node* root_ = nullptr;
    std::size_t size_ = 0;
};

}  // namespace quv
