// Ring: the latest few of something; a new one takes the place of the oldest.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::present::unit_playout {

template <class T, u32 Size>
class Ring {
 public:
  u32 count() const { return count_; }
  bool empty() const { return count_ == 0; }
  T& operator[](u32 index) { return items_[(head_ + index) % Size]; }  // from the oldest on
  const T& operator[](u32 index) const { return items_[(head_ + index) % Size]; }
  T& newest() { return (*this)[count_ - 1]; }
  const T& newest() const { return (*this)[count_ - 1]; }
  const T& oldest() const { return (*this)[0]; }

  void push(const T& item) {
    if (count_ == Size) drop_oldest();
    items_[(head_ + count_++) % Size] = item;
  }
  void drop_oldest() {
    head_ = (head_ + 1) % Size;
    --count_;
  }
  void clear() { head_ = count_ = 0; }

 private:
  std::array<T, Size> items_{};
  u32 head_ = 0, count_ = 0;
};

}  // namespace zq::present::unit_playout
