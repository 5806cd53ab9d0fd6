#include "base/utf8.h"

namespace zq::base {

bool well_formed_utf8(std::string_view text) {
  while (!text.empty()) {
    const u8 first = static_cast<u8>(text[0]);
    if (first < 0x80) {
      text.remove_prefix(1);
      continue;
    }
    std::size_t size = 0;
    u32 character = 0, smallest = 0;
    if ((first & 0xe0) == 0xc0) {
      size = 2, character = first & 0x1f, smallest = 0x80;
    } else if ((first & 0xf0) == 0xe0) {
      size = 3, character = first & 0x0f, smallest = 0x800;
    } else if ((first & 0xf8) == 0xf0) {
      size = 4, character = first & 0x07, smallest = 0x10000;
    }
    if (size == 0 || text.size() < size) return false;
    for (const char c : text.substr(1, size - 1)) {
      if ((c & 0xc0) != 0x80) return false;
      character = character << 6 | (c & 0x3f);
    }
    const bool surrogate = character >= 0xd800 && character <= 0xdfff;
    if (character < smallest || character > 0x10ffff || surrogate) return false;
    text.remove_prefix(size);
  }
  return true;
}

void append_utf8(std::string& to, u32 character) {
  const auto first = [&](u32 marks, int shift) { to += static_cast<char>(marks | character >> shift); };
  const auto next = [&](int shift) { to += static_cast<char>(0x80 | ((character >> shift) & 0x3f)); };
  if (character < 0x80) {
    first(0, 0);
  } else if (character < 0x800) {
    first(0xc0, 6), next(0);
  } else if (character < 0x10000) {
    first(0xe0, 12), next(6), next(0);
  } else {
    first(0xf0, 18), next(12), next(6), next(0);
  }
}

}  // namespace zq::base
