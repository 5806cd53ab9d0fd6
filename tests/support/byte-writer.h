// Byte writer: builds small files of the game's formats inside a test.
#pragma once

#include <cstring>
#include <span>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::test {

struct ByteWriter {
  std::vector<u8> bytes;

  u32 at() const { return static_cast<u32>(bytes.size()); }  // where the next byte goes

  template <class T>
  void put(T value) {
    const auto* from = reinterpret_cast<const u8*>(&value);
    bytes.insert(bytes.end(), from, from + sizeof value);
  }
  void bytes_of(std::initializer_list<int> values) {
    for (int value : values) bytes.push_back(static_cast<u8>(value));
  }
  template <class T = u32>
  void numbers(std::initializer_list<i64> values) {
    for (i64 value : values) put(static_cast<T>(value));
  }
  void append(std::span<const u8> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
  // With its NUL, filled up with more of them to `size`.
  void text(std::string_view text, std::size_t size = 0) {
    bytes.insert(bytes.end(), text.begin(), text.end());
    bytes.insert(bytes.end(), size > text.size() ? size - text.size() : size ? 0 : 1, 0);
  }
  template <class T = u32>
  void patch(std::size_t offset, T value) {
    std::memcpy(bytes.data() + offset, &value, sizeof value);
  }
};

}  // namespace zq::test
