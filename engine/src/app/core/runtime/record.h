// Record: what one feature keeps in the program. It is made on first use and destroyed with the program.
#pragma once

#include <utility>

namespace zq::app {

// `T` may be incomplete here; `make` is called only where it is complete. Code that can run while the program
// is torn down asks with `get`: `make` would build a destroyed record anew.
template <class T>
class Record {
 public:
  Record() = default;
  Record(Record&&) = delete;
  ~Record() { reset(); }

  T* get() const { return value_; }
  T* operator->() const { return value_; }
  T& operator*() const { return *value_; }
  explicit operator bool() const { return value_ != nullptr; }

  template <class... Arguments>
  T& make(Arguments&&... arguments) {
    if (!value_) {
      value_ = new T{std::forward<Arguments>(arguments)...};
      destroy_ = [](T* value) { delete value; };
    }
    return *value_;
  }

  void reset() {
    if (T* old = std::exchange(value_, nullptr)) destroy_(old);
  }

 private:
  T* value_ = nullptr;
  void (*destroy_)(T*) = nullptr;
};

}  // namespace zq::app
