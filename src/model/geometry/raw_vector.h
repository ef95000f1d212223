#pragma once

#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

namespace quv {

/// Leaves new items as the memory is, whatever their initial values say.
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

/// For large buffers that several threads fill right after `resize`: touching
/// a new page costs more than filling it, so only they should touch it.
template <class T>
using RawVector = std::vector<T, RawAllocator<T>>;

}  // namespace quv
