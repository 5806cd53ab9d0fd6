// Reads a document that is YAML.
#include <limits>

#include "formats/documents/yaml-reader.h"

namespace zq::formats::zqscript::detail {
namespace {

// The choices that make YamlReader build script nodes. A callback that can refuse its input
// returns a ReadStatus.
struct ScriptDialect {
  using Node = zqscript::Node;
  using Status = ReadStatus;
  static constexpr u32 max_depth = detail::max_depth;
  static constexpr u32 max_values = detail::max_values;
  // No limit here, because resolve_plain_scalar judges the length, and only that of strings.
  static constexpr std::size_t plain_limit = std::numeric_limits<std::size_t>::max();
  static constexpr Status unclosed_quote = ReadStatus::character;
  static constexpr Status text_after_end = ReadStatus::character;
  static constexpr bool pair_is_complex_key = false;

  static Status status_of(ReadStatus status) { return status; }
  // Quoted text bypasses resolve_plain_scalar, so "12" and "true" in quotes stay strings.
  static void set_quoted(Node& node, std::string text) {
    node.kind = NodeKind::string;
    node.text = std::move(text);
  }
  static Status set_plain(Node& node, std::string text) { return resolve_plain_scalar(text, node); }
  // Keys are texts, whatever they look like.
  static Status take_key(Node& item, YamlScalar key) {
    item.key = std::move(key.text);
    item.key_position = key.position;
    return item.key.size() > max_string_bytes ? ReadStatus::string_too_long : ReadStatus::ok;
  }
  // A bare 12 and a quoted "12" have the same identity, as only the text is kept.
  static const std::string& key_identity(const Node& item) { return item.key; }
};

}  // namespace

// Returns the size of the text when nothing is found. A carriage return passes only right before a
// line feed, so a\rb gives 1. `delete_too` adds 0x7F, which read_yaml lets through.
std::size_t find_control_character(std::string_view text, bool delete_too) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (static_cast<u8>(c) >= 0x20 ? delete_too && c == 0x7F : c != '\t' && c != '\n') {
      if (c != '\r' || i + 1 == text.size() || text[i + 1] != '\n') return i;
    }
  }
  return text.size();
}

bool read_yaml(std::string_view text, std::size_t start, Node& document, ReadError& error) {
  // Covers the whole text before parsing begins, so a control character is reported ahead of a
  // YAML error that stands earlier.
  if (const std::size_t bad = find_control_character(text, false); bad < text.size()) {
    error = {ReadStatus::character, position_at(text, start, bad)};
    return false;
  }
  YamlReader<ScriptDialect> reader{text, start};
  if (reader.read(document, false)) return true;
  error = {reader.status(), reader.position()};
  return false;
}

}  // namespace zq::formats::zqscript::detail
