/*
 * Converts between UTF-8 and the single-byte Windows code page of the game's texts. Only the bytes
 * 0x80 to 0x9F need the table; elsewhere byte and character have the same number.
 */
#include "base/code-page.h"

#include <algorithm>

#include "base/utf8.h"

namespace zq::base {
namespace {

// The characters of the bytes 0x80 to 0x9F. Those that Windows leaves unassigned are themselves.
constexpr char32_t code_page_specials[32] = {0x20AC, 0x81,   0x201A, 0x192,  0x201E, 0x2026, 0x2020, 0x2021,
                                             0x2C6,  0x2030, 0x160,  0x2039, 0x152,  0x8D,   0x17D,  0x8F,
                                             0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                             0x2DC,  0x2122, 0x161,  0x203A, 0x153,  0x9D,   0x17E,  0x178};

}  // namespace

char32_t code_page_character(u8 byte) { return byte >= 0x80 && byte < 0xA0 ? code_page_specials[byte - 0x80] : byte; }

// The reverse: 0x20AC is found at place 0 and gives 0x80. A character outside the page, such as
// 0x416, gives nothing.
std::optional<u8> code_page_byte(char32_t code_point) {
  if (code_point < 0x80 || (code_point >= 0xA0 && code_point <= 0xFF)) return static_cast<u8>(code_point);
  const auto* found = std::find(std::begin(code_page_specials), std::end(code_page_specials), code_point);
  if (found == std::end(code_page_specials)) return {};
  return static_cast<u8>(0x80 + (found - code_page_specials));
}

std::string decode_game_text(std::string_view text, bool utf8) {
  std::string result;
  result.reserve(text.size());
  while (!text.empty()) {
    std::string_view rest = text;
    // Decided anew for each character, so both encodings may be mixed: with `utf8` the bytes C3 A9
    // stay one character, while an E9 before a space is read by the code page and becomes the same
    // one.
    std::optional<char32_t> character = utf8 ? take_utf8(rest) : std::nullopt;
    if (!character) {
      character = code_page_character(static_cast<u8>(text[0]));
      rest = text.substr(1);
    }
    append_utf8(result, *character);
    text = rest;
  }
  return result;
}

std::string encode_game_text(std::string_view text, bool utf8) {
  if (utf8) return std::string{text};
  std::string result;
  result.reserve(text.size());
  while (!text.empty()) {
    std::string_view rest = text;
    const std::optional<char32_t> character = take_utf8(rest);
    // A character without a byte becomes one "?", and broken UTF-8 one for each byte skipped.
    result += static_cast<char>(character ? code_page_byte(*character).value_or('?') : '?');
    text = character ? rest : text.substr(1);
  }
  return result;
}

}  // namespace zq::base
