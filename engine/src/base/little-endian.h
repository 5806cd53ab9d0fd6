// Little-endian: numbers as the game's files hold them, and a view of a file that may lie about itself.
#pragma once

#include <algorithm>
#include <bit>
#include <cstring>
#include <optional>
#include <span>
#include <string_view>

#include "base/numbers.h"

namespace zq::base {

static_assert(std::endian::native == std::endian::little, "numbers are read as they lie in memory");

template <class T>
T load(const void* from) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return value;
}

// Ask `has` first: the readers do not check.
struct FileView {
  std::span<const u8> bytes;

  bool has(u64 offset, u64 count) const { return offset <= bytes.size() && count <= bytes.size() - offset; }
  const u8* at(u64 offset) const { return bytes.data() + offset; }
  u8 byte(u64 offset) const { return bytes[offset]; }
  u16 word(u64 offset) const { return load<u16>(at(offset)); }
  u32 dword(u64 offset) const { return load<u32>(at(offset)); }
  i32 integer(u64 offset) const { return load<i32>(at(offset)); }

  // The text at `offset`, which ends before a NUL. This one checks: none when no NUL comes within `longest` characters.
  std::optional<std::string_view> text(u64 offset, u64 longest) const {
    if (offset >= bytes.size()) return {};
    const auto* begin = reinterpret_cast<const char*>(at(offset));
    const auto* end = static_cast<const char*>(std::memchr(begin, 0, std::min(longest + 1, bytes.size() - offset)));
    if (!end) return {};
    return std::string_view{begin, end};
  }
};

}  // namespace zq::base
