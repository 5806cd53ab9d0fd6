// The strict reading of a pack's manifest: names, numbers and blocks are taken whole, or refused.
#pragma once

#include <charconv>
#include <initializer_list>
#include <optional>
#include <span>
#include <stdexcept>
#include <string_view>
#include <vector>

#include "formats/tdf.h"

namespace kry::render {

namespace tdf = zq::formats::tdf;

// What is wrong with a pack, in words for its maker.
struct PackRefusal : std::runtime_error {
  using runtime_error::runtime_error;
};

inline void refuse_unless(bool sound, const char* refusal) {
  if (!sound) throw PackRefusal(refusal);
}

template <class Value>
Value or_refuse(std::optional<Value> value, const char* refusal) {
  refuse_unless(value.has_value(), refusal);
  return *std::move(value);
}

inline constexpr std::string_view blanks = " \t\n\r";
inline constexpr std::string_view manifest_syntax = ";=[\\]{}";  // may stand in no name
inline constexpr std::string_view texture_prefix = "texture:";
inline constexpr std::size_t max_name_bytes = 128;

std::string_view trim(std::string_view text);
std::vector<std::string_view> split(std::string_view text, char separator);
inline bool has_any(std::string_view text, std::string_view bytes) { return text.find_first_of(bytes) != text.npos; }
inline bool has_null_byte(std::string_view text) { return text.find('\0') != text.npos; }
bool has_control_byte(std::string_view text);
bool printable_ascii(std::string_view text);

// 1 to 128 small letters, digits, underscores and hyphens.
bool plain_name(std::string_view name);
// "texture:" and such a name.
bool plain_texture_key(std::string_view key);

// Digits only, and for a signed type a minus sign.
template <class Integer>
std::optional<Integer> whole_number(std::string_view text) {
  Integer value{};
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc{} || end != text.data() + text.size()) return std::nullopt;
  return value;
}

// A sign, digits with a point, an exponent, and nothing else; from `low` to `high`.
std::optional<double> decimal_number(std::string_view text, double low, double high);

// Throws `PackRefusal` with the parser's words.
tdf::OwnedDocument parse_manifest(std::string_view text);

// The block of that name, if the document consists of nothing else.
const tdf::Block* sole_block(const tdf::Document& document, const char* name);
bool is_version_1(const tdf::Block& block);
bool has_only_keys(const tdf::Block& block, std::initializer_list<std::string_view> keys);
std::string_view value_of(const tdf::Block& block, const char* key);  // as written; empty when missing

inline std::span<const tdf::Block* const> children(const tdf::Block& block) {
  return {block.children, block.child_count};
}
inline std::span<const tdf::Property> properties(const tdf::Block& block) {
  return {block.properties, block.property_count};
}

}  // namespace kry::render
