#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <memory>
#include <new>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

// Values that are cheap to copy. Each save, autosave and undo step takes a copy of the drawing. So
// the large parts of a drawing are shared by its copies, and an edit copies only the parts that it
// changes.
namespace quv {

/// Holds a value that all copies of the holder share, so a copy costs no more than a pointer. If
/// the value is shared, `edit` first makes a copy of it. An empty holder has no value.
template <class T>
class Shared {
  public:
    Shared() = default;
    explicit Shared(T value) : cell_(new Cell(std::move(value))) {}
    Shared(const Shared& other) : cell_(other.cell_) { hold(); }
    Shared(Shared&& other) noexcept : cell_(std::exchange(other.cell_, nullptr)) {}
    Shared& operator=(Shared other) noexcept {
        std::swap(cell_, other.cell_);
        return *this;
    }
    ~Shared() { release(); }

    explicit operator bool() const { return cell_ != nullptr; }
    const T& operator*() const { return cell_->value; }
    const T* operator->() const { return &cell_->value; }
    const T* get() const { return cell_ ? &cell_->value : nullptr; }

    /// Returns the value for editing. If other holders share the value, this holder first gets a
    /// copy, so the others don't change. Creates a value if there is none.
    T& edit() {
        if (!cell_) {
            cell_ = new Cell;
        } else if (cell_->holders.load(std::memory_order_acquire) != 1) {
            Shared own;
            own.cell_ = new Cell(std::as_const(cell_->value));
            std::swap(cell_, own.cell_);
        }
        return cell_->value;
    }

    /// Whether both objects hold the same value in memory. Doesn't compare contents.
    bool same(const Shared& other) const { return cell_ == other.cell_; }

  private:
    struct Cell {
        T value{};
        std::atomic<std::uint32_t> holders{1};
        // These constructors create the value in place. A temporary copy could overflow the stack,
        // since values may be large.
        Cell() = default;
        explicit Cell(const T& v) : value(v) {}
        explicit Cell(T&& v) : value(std::move(v)) {}
    };
    void hold() const {
        if (cell_) cell_->holders.fetch_add(1, std::memory_order_relaxed);
    }
    void release() {
        if (cell_ && cell_->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) delete cell_;
    }
    Cell* cell_ = nullptr;
};

/// Whether both objects are empty, or hold equal values.
template <class T>
bool operator==(const Shared<T>& a, const Shared<T>& b) {
    return a.same(b) || (a && b && *a == *b);
}

/// An immutable list. Copies share its items, so a copy costs no more than a pointer. It can be
/// used like a std::span. The items stand behind a header in a single allocation, so they must be
/// plain values.
template <class T>
class SharedList {
    static_assert(std::is_trivially_copyable_v<T>);

  public:
    using value_type = T;

    SharedList() = default;
    SharedList(std::span<const T> items) : head_(allocate(items.size())) {
        if (head_)
            std::memcpy(static_cast<void*>(items_of(head_)), items.data(), items.size_bytes());
    }
    SharedList(const std::vector<T>& items) : SharedList(std::span<const T>(items)) {}
    SharedList(std::initializer_list<T> items)
        : SharedList(std::span<const T>(items.begin(), items.size())) {}
    SharedList(const SharedList& other) : head_(other.head_) {
        if (head_) head_->holders.fetch_add(1, std::memory_order_relaxed);
    }
    SharedList(SharedList&& other) noexcept : head_(std::exchange(other.head_, nullptr)) {}
    SharedList& operator=(SharedList other) noexcept {
        std::swap(head_, other.head_);
        return *this;
    }
    ~SharedList() {
        if (head_ && head_->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) {
            ::operator delete(static_cast<void*>(head_));
        }
    }

    /// Creates a list of `count` items. The call `item(index)` gives each of them.
    template <class F>
    static SharedList build(std::size_t count, F&& item) {
        SharedList list;
        list.head_ = allocate(count);
        for (std::size_t i = 0; i < count; ++i) new (items_of(list.head_) + i) T(item(i));
        return list;
    }

    std::size_t size() const { return head_ ? head_->size : 0; }
    bool empty() const { return head_ == nullptr; }
    const T* data() const { return head_ ? items_of(head_) : nullptr; }
    const T* begin() const { return data(); }
    const T* end() const { return data() + size(); }
    const T& operator[](std::size_t i) const { return items_of(head_)[i]; }
    const T& front() const { return (*this)[0]; }
    const T& back() const { return (*this)[size() - 1]; }
    operator std::span<const T>() const { return {data(), size()}; }

    /// Returns the items as a vector. To edit the list, change the vector and assign it to the
    /// list.
    std::vector<T> copy() const { return {begin(), end()}; }

    bool same(const SharedList& other) const { return head_ == other.head_; }

  private:
    struct alignas(alignof(T) > alignof(std::uint64_t) ? alignof(T) : alignof(std::uint64_t)) Head {
        std::atomic<std::uint32_t> holders{1};
        std::size_t size;
        explicit Head(std::size_t n) : size(n) {}
    };
    static T* items_of(Head* head) { return reinterpret_cast<T*>(head + 1); }
    static Head* allocate(std::size_t count) {
        if (count == 0) return nullptr;
        return new (::operator new(sizeof(Head) + count * sizeof(T))) Head(count);
    }
    Head* head_ = nullptr;
};

template <class T>
bool operator==(const SharedList<T>& a, const SharedList<T>& b) {
    if (a.same(b)) return true;
    if (a.size() != b.size()) return false;
    for (std::size_t i = 0; i < a.size(); ++i) {
        if (!(a[i] == b[i])) return false;
    }
    return true;
}

/// An immutable text in UTF-8. Copies share its bytes, so a copy costs no more than a pointer.
class SharedText {
  public:
    SharedText() = default;
    SharedText(std::string_view text) : bytes_(std::span<const char>(text.data(), text.size())) {}
    SharedText(const std::string& text) : SharedText(std::string_view(text)) {}
    SharedText(const char* text) : SharedText(std::string_view(text)) {}

    std::string_view view() const { return {bytes_.data(), bytes_.size()}; }
    operator std::string_view() const { return view(); }
    std::string str() const { return std::string(view()); }
    bool empty() const { return bytes_.empty(); }
    std::size_t size() const { return bytes_.size(); }

    friend bool operator==(const SharedText& a, const SharedText& b) {
        return a.view() == b.view();
    }
    friend bool operator==(const SharedText& a, std::string_view b) { return a.view() == b; }

  private:
    SharedList<char> bytes_;
};

}  // namespace quv
