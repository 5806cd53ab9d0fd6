// Base64: game payloads as text inside the relay's messages.
#include "network/relay/base64.h"

#include <array>
#include <stdexcept>

#include "network/rooms/online-json.h"

namespace kry::network::windows {
namespace {

constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr int digit_bits = 6;
constexpr u8 no_digit = 255;

// With an entry for all 256 byte values, any character can be looked up without a range check.
constexpr auto digit_of = [] {
  std::array<u8, 256> digits{};
  digits.fill(no_digit);
  for (u8 i = 0; i < alphabet.size(); ++i) digits[alphabet[i]] = i;
  return digits;
}();

[[noreturn]] void refuse() { throw std::runtime_error{"Invalid online payload encoding"}; }

}  // namespace

std::string base64(std::span<const u8> bytes) {
  std::string text;
  u32 bits = 0;
  int count = 0;
  for (const u8 byte : bytes) {
    bits = bits << 8 | byte;
    // Bits already written stay above the lowest `count` and are masked off or shifted out.
    for (count += 8; count >= digit_bits; count -= digit_bits) text += alphabet[bits >> (count - digit_bits) & 63];
  }
  // Left-over bits are filled with zeros on the right: the byte 0x4D gives "T", then 01 becomes
  // 010000, "Q", and the text is "TQ==".
  if (count > 0) text += alphabet[bits << (digit_bits - count) & 63];
  // The unsigned negation gives the distance to the next multiple of four: 2 for a length of 2, 0
  // for 4.
  text.append(-text.size() % 4, '=');
  return text;
}

std::vector<u8> unbase64(std::string_view text) {
  if (text.empty() || text.size() > json::max_string_bytes || text.size() % 4 != 0) refuse();
  text.remove_suffix(text.ends_with("==") ? 2 : text.ends_with('='));
  std::vector<u8> bytes;
  bytes.reserve(text.size() * digit_bits / 8);
  u32 bits = 0;
  int count = 0;
  for (const u8 character : text) {
    if (digit_of[character] == no_digit) refuse();
    bits = bits << digit_bits | digit_of[character];
    if ((count += digit_bits) >= 8) bytes.push_back(static_cast<u8>(bits >> (count -= 8)));
  }
  // Fill bits must be zero, so each payload has just one text: "TQ==" passes, "TR==" doesn't.
  if (bits & ((1u << count) - 1)) refuse();
  return bytes;
}

}  // namespace kry::network::windows
