/*
 * Reads UTF-8 strictly, one character at a time, and writes it. take_utf8 shortens the text only
 * on success, which lets find_invalid_utf8 tell the bad place from what is left over.
 */
#include "base/utf8.h"

namespace zq::base {

std::optional<char32_t> take_utf8(std::string_view& text) {
  if (text.empty()) return {};
  const u32 first = static_cast<u8>(text[0]);
  const std::size_t more = first < 0x80 ? 0 : first < 0xE0 ? 1 : first < 0xF0 ? 2 : 3;
  if ((first >= 0x80 && first < 0xC0) || first >= 0xF8 || text.size() <= more) return {};
  // Keeps the payload bits of the first byte. E2 82 AC has more = 2 and mask 0x0F, so the value
  // goes from 2 to 0x82 to 0x20AC.
  u32 character = more ? first & (0x3F >> more) : first;
  for (const char next : text.substr(1, more)) {
    if ((next & 0xC0) != 0x80) return {};
    character = character << 6 | (next & 0x3F);
  }
  constexpr u32 smallest[] = {0, 0x80, 0x800, 0x10000};
  const bool surrogate = character >= 0xD800 && character <= 0xDFFF;
  // Refuses overlong forms: C0 80 decodes to 0, below the 0x80 that two bytes must reach.
  if (character < smallest[more] || character > 0x10FFFF || surrogate) return {};
  text.remove_prefix(more + 1);
  return character;
}

std::size_t find_invalid_utf8(std::string_view text) {
  std::string_view rest = text;
  while (take_utf8(rest)) {
  }
  return text.size() - rest.size();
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
