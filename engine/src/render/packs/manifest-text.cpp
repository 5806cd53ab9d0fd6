// The strict reading of a pack's manifest.
#include "render/packs/manifest-text.h"

#include <algorithm>

#include "base/ascii.h"

namespace kry::render {

std::string_view trim(std::string_view text) {
  const std::size_t first = text.find_first_not_of(blanks);
  return first == text.npos ? std::string_view{} : text.substr(first, text.find_last_not_of(blanks) + 1 - first);
}

// Empty parts are kept: "a,,b" gives three parts, "a," gives two, and an empty text gives one. The
// parts point into `text`, so its characters must outlive them.
std::vector<std::string_view> split(std::string_view text, char separator) {
  std::vector<std::string_view> parts;
  for (;;) {
    const std::size_t end = text.find(separator);
    parts.push_back(text.substr(0, end));
    if (end == text.npos) return parts;
    text.remove_prefix(end + 1);
  }
}

// The byte is taken as unsigned, so that those above 127 do not turn negative and count as control
// bytes.
bool has_control_byte(std::string_view text) {
  return std::ranges::any_of(text, [](unsigned char byte) { return byte < ' ' || byte == 127; });
}

bool printable_ascii(std::string_view text) {
  return std::ranges::all_of(text, [](unsigned char byte) { return byte >= ' ' && byte <= '~'; });
}

bool plain_name(std::string_view name) {
  return !name.empty() && name.size() <= max_name_bytes &&
         name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_-") == name.npos;
}

bool plain_texture_key(std::string_view key) {
  return key.starts_with(texture_prefix) && plain_name(key.substr(texture_prefix.size()));
}

std::optional<double> decimal_number(std::string_view text, double low, double high) {
  // from_chars accepts a minus but no plus, so one plus is removed. "+-5" keeps its plus and is
  // refused.
  if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  // The number must use up the whole text, so "1.5x" fails. The range test is written as a
  // negation so that NaN, which from_chars can read, is refused too.
  if (error != std::errc{} || end != text.data() + text.size() || !(value >= low && value <= high)) return std::nullopt;
  return value;
}

tdf::OwnedDocument parse_manifest(std::string_view text) {
  tdf::OwnedDocument document;
  tdf::ParseError error;
  if (!document.parse(text, &error)) throw PackRefusal(tdf::describe(error));
  return document;
}

const tdf::Block* sole_block(const tdf::Document& document, const char* name) {
  const tdf::Block& root = document.root;
  return root.child_count == 1 && root.property_count == 0 ? tdf::find_child(&root, name) : nullptr;
}

// This compares text, not numbers: "1.0" and "01" do not pass.
bool is_version_1(const tdf::Block& block) { return value_of(block, "version") == "1"; }

bool has_only_keys(const tdf::Block& block, std::initializer_list<std::string_view> keys) {
  return std::ranges::all_of(properties(block), [&](const tdf::Property& property) {
    // Only the property's key is lowered, so `keys` must be given in lower case.
    return std::ranges::find(keys, zq::base::lower(property.key)) != keys.end();
  });
}

// A missing key reads as empty text, so callers cannot tell it from an empty value.
std::string_view value_of(const tdf::Block& block, const char* key) {
  const char* value = tdf::find_value(&block, key);
  return value ? value : "";
}

}  // namespace kry::render
