#pragma once

#include <memory>

namespace quv {

/// Holds a class member whose type is only declared in the header of the class. Only files that use
/// the member include the header of its type. So a change of that header makes fewer files compile
/// again. The value lives as long as this object, and is const if this object is const.
template <class T>
class Own {
  public:
    Own() : value_(std::make_unique<T>()) {}

    T& operator*() { return *value_; }
    const T& operator*() const { return *value_; }
    T* operator->() { return value_.get(); }
    const T* operator->() const { return value_.get(); }

  private:
    std::unique_ptr<T> value_;
};

}  // namespace quv
