#pragma once

#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

namespace quv {

/// An allocator that leaves new elements uninitialized, even if their type has initial values.
template <class T>
struct RawAllocator : std::allocator<T> {
    template <class U>
    struct rebind {
        using other = RawAllocator<U>;
    };
    RawAllocator() = default;
    template <class U>
    RawAllocator(const RawAllocator<U>&) {}

    template <class U>
    void construct(U*) {
        static_assert(std::is_trivially_copyable_v<U>);
    }
    template <class U, class... Values>
    void construct(U* place, Values&&... values) {
        ::new (static_cast<void*>(place)) U(std::forward<Values>(values)...);
    }
};

/// A vector for large buffers that several threads fill right after `resize`. `resize` doesn't
/// write to the new elements. The first write to a memory page is slow, because the system has to
/// provide the page, so it is left to the threads.
template <class T>
using RawVector = std::vector<T, RawAllocator<T>>;

}  // namespace quv
