#pragma once

#include <memory>

namespace quv {

/// A member whose type is only declared in the header of its class. Only the files that use the
/// member include the header of its type, so after a change of that header fewer files are compiled
/// again. The value is created and destroyed with this object, and is const where this object is.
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
