// Bytes: a growing file image, little-endian, as all writers here fill it.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

namespace fixture {

using Bytes = std::vector<std::uint8_t>;

struct ByteWriter {
  Bytes data;

  std::uint32_t size() const { return static_cast<std::uint32_t>(data.size()); }
  void u8(std::uint32_t value) { data.push_back(static_cast<std::uint8_t>(value)); }
  void u16(std::uint32_t value) { u8(value), u8(value >> 8); }
  void u32(std::uint32_t value) { u16(value), u16(value >> 16); }
  void i32(std::int32_t value) { u32(static_cast<std::uint32_t>(value)); }
  void bytes(const Bytes& more) { data.insert(data.end(), more.begin(), more.end()); }
  void zeros(std::size_t count) { data.resize(data.size() + count); }
  void text(std::string_view more) { data.insert(data.end(), more.begin(), more.end()); }
  // `more` in a field of `width` bytes, filled with zeros.
  void field(std::string_view more, std::size_t width) {
    more = more.substr(0, width);
    text(more);
    zeros(width - more.size());
  }
  void name(std::string_view more) { text(more), u8(0); }
  void set_u32(std::size_t at, std::uint32_t value) {
    for (int i = 0; i < 4; ++i) data[at + i] = static_cast<std::uint8_t>(value >> (8 * i));
  }
};

}  // namespace fixture
