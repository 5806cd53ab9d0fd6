#include "base/utf8.h"

namespace zq::base {

std::size_t find_invalid_utf8(std::string_view text) {
  const auto byte = [&](std::size_t at) { return at < text.size() ? static_cast<u8>(text[at]) : u8{0}; };
  for (std::size_t at = 0; at < text.size();) {
    const u8 lead = byte(at);
    if (lead < 0x80) {
      ++at;
      continue;
    }
    // The byte after the lead is where overlong forms, surrogates and what is beyond Unicode show.
    u8 low = 0x80, high = 0xBF;
    std::size_t following = 0;
    if (lead >= 0xC2 && lead <= 0xDF) {
      following = 1;
    } else if (lead >= 0xE0 && lead <= 0xEF) {
      following = 2;
      if (lead == 0xE0) low = 0xA0;
      if (lead == 0xED) high = 0x9F;
    } else if (lead >= 0xF0 && lead <= 0xF4) {
      following = 3;
      if (lead == 0xF0) low = 0x90;
      if (lead == 0xF4) high = 0x8F;
    } else {
      return at;
    }
    if (byte(at + 1) < low || byte(at + 1) > high) return at;
    for (std::size_t i = 2; i <= following; ++i) {
      if ((byte(at + i) & 0xC0) != 0x80) return at;
    }
    at += following + 1;
  }
  return text.size();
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
