#pragma once

#include <memory>

namespace quv {

/// A value that its holder's header only names: who works with it includes its own
/// header, and nobody else is built anew when it changes. It is made and ended where
/// the holder is, and constant where the holder is.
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
