/*
 * Writes bytes as hexadecimal text, the upper four bits first: 10 becomes "0a".
 */
#include "base/hex-text.h"

namespace zq::base {

std::string hex_text(std::span<const u8> bytes) {
  constexpr char digits[] = "0123456789abcdef";
  std::string text;
  text.reserve(2 * bytes.size());
  for (const u8 byte : bytes) {
    text += digits[byte >> 4];
    text += digits[byte & 15];
  }
  return text;
}

}  // namespace zq::base
