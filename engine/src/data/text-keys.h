// Text keys: the values of a definition's section, in the units and ranges of its record.
#pragma once

#include <algorithm>
#include <cstring>
#include <limits>
#include <span>
#include <string>
#include <string_view>

#include "base/numbers.h"
#include "formats/tdf.h"

namespace zq::data::defs {

// Cuts the fraction off and keeps to the range of T.
template <class T>
T clamp_to(f64 value) {
  constexpr f64 low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
  return value >= high ? std::numeric_limits<T>::max()
         : value > low ? static_cast<T>(value)
                       : std::numeric_limits<T>::min();
}

// Fills a text field. The last character stays zero.
template <std::size_t size>
void set_text(char (&field)[size], std::string_view text) {
  const std::size_t length = std::min(text.size(), size - 1);
  std::memset(field, 0, size);
  std::copy_n(text.data(), length, field);
}

template <std::size_t size>
std::string_view text_of(const char (&field)[size]) {
  return {field, strnlen(field, size)};
}

// A key beside the bits that it sets in a record's flags.
struct FlagKey {
  const char* key;
  u32 flag;
};

class TextKeys {
 public:
  explicit TextKeys(const formats::tdf::Block* block) : block_(block) {}

  std::string_view text(const char* key) const { return formats::tdf::find_text(block_, key); }
  std::string text(const char* key, std::size_t longest) const { return std::string(text(key).substr(0, longest)); }
  bool flag(const char* key) const { return formats::tdf::get_int(block_, key, 0) != 0; }
  u32 flags(std::span<const FlagKey> table) const {
    u32 flags = 0;
    for (const FlagKey& entry : table) {
      if (flag(entry.key)) flags |= entry.flag;
    }
    return flags;
  }
  f32 real(const char* key, f64 fallback = 0) const {
    return static_cast<f32>(formats::tdf::get_double(block_, key, fallback));
  }
  template <class T>
  T whole(const char* key, i32 fallback = 0) const {
    return clamp_to<T>(formats::tdf::get_int(block_, key, fallback));
  }
  // A decimal number in other units, such as 65536 for 16.16 or 30 for seconds in ticks.
  template <class T>
  T scaled(const char* key, f64 scale, f64 fallback = 0) const {
    return clamp_to<T>(formats::tdf::get_double(block_, key, fallback) * scale);
  }
  const formats::tdf::Block* block() const { return block_; }

 private:
  const formats::tdf::Block* block_;
};

}  // namespace zq::data::defs
