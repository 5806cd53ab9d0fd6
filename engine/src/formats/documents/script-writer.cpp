// Writes a document as JSON or YAML.
#include <algorithm>

#include "formats/documents/script-detail.h"

namespace zq::formats::zqscript {
namespace {

// Bounds only flow collections, which can be split into a block instead. A scalar or an empty
// collection goes on one line however long it is.
constexpr std::size_t line_width = 100;
constexpr std::size_t step = 2;

struct EscapedCharacter {
  std::size_t length = 0;  // 0 when nothing of the kind is there
  u32 code = 0;
};

// Control characters above ASCII, line separators and the byte order mark would change what a text editor shows.
EscapedCharacter escaped_character_at(std::string_view text, std::size_t at) {
  const auto byte = [&](std::size_t i) { return static_cast<u8>(text[at + i]); };
  if (text.size() - at < 2) return {};
  // In this range the second byte equals the code, as in C2 85 for U+0085.
  if (byte(0) == 0xC2 && byte(1) >= 0x80 && byte(1) <= 0x9F) return {2, byte(1)};
  if (text.size() - at < 3) return {};
  if (byte(0) == 0xE2 && byte(1) == 0x80 && (byte(2) == 0xA8 || byte(2) == 0xA9))
    return {3, 0x2000u | (byte(2) & 0x3F)};
  if (byte(0) == 0xEF && byte(1) == 0xBB && byte(2) == 0xBF) return {3, 0xFEFF};
  return {};
}

// Writes exactly four digits, so `code` must be below 0x10000, as it is for the characters passed
// here.
void append_hex_escape(u32 code, std::string& out) {
  out += "\\u";
  for (int shift = 12; shift >= 0; shift -= 4) out += "0123456789abcdef"[code >> shift & 15];
}

void append_key(std::string_view text, bool yaml, std::string& out) {
  if (yaml && detail::yaml_plain_safe(text)) {
    out += text;
  } else {
    detail::append_quoted(text, out);
  }
}

bool is_collection(const Node& node) { return node.kind == NodeKind::mapping || node.kind == NodeKind::sequence; }

bool holds_only_scalars(const Node& node) { return std::none_of(node.items.begin(), node.items.end(), is_collection); }

// Expects scalars only: append_scalar writes nothing for a nested collection, whose content would
// be lost. one_line checks this before the call.
std::string flow_text(const Node& node, bool yaml) {
  const bool mapping = node.kind == NodeKind::mapping;
  if (node.items.empty()) return mapping ? "{}" : "[]";
  std::string out = !mapping ? "[" : yaml ? "{ " : "{";
  for (const Node& item : node.items) {
    if (&item != &node.items.front()) out += ", ";
    if (mapping) {
      append_key(item.key, yaml, out);
      out += ": ";
    }
    detail::append_scalar(item, yaml, out);
  }
  return out += !mapping ? "]" : yaml ? " }" : "}";
}

// The value's text when it goes on the line that holds `used` bytes already, else nothing.
std::string one_line(const Node& node, bool yaml, std::size_t used) {
  std::string text;
  if (!is_collection(node)) {
    detail::append_scalar(node, yaml, text);
  } else if (node.items.empty()) {
    text = flow_text(node, yaml);
  } else if (holds_only_scalars(node)) {
    text = flow_text(node, yaml);
    // An empty result tells the caller to write a block. No value can be mistaken for it, since
    // even an empty string comes out as two quotes.
    if (used + text.size() > line_width) text.clear();
  }
  return text;
}

// Writes each entry with its children below it, one step further in. `first_prefix` stands before
// the first item in place of the indentation, because a collection inside a sequence starts on the
// line of its dash: a mapping of a and b has a right after the dash and b on a line of its own
// below a.
void write_yaml_block(const Node& node, std::size_t indent, const std::string& first_prefix, std::string& out) {
  const std::string spaces(indent, ' ');
  const std::string inner(indent + step, ' ');
  for (const Node& item : node.items) {
    std::string prefix = &item == &node.items.front() ? first_prefix : spaces;
    if (node.kind == NodeKind::mapping) {
      append_key(item.key, true, prefix);
      prefix += ':';
    } else {
      prefix += '-';
    }
    if (const std::string text = one_line(item, true, prefix.size() + 1); !text.empty()) {
      out.append(prefix).append(" ").append(text).append("\n");
    } else if (node.kind == NodeKind::mapping) {
      out.append(prefix).append("\n");
      write_yaml_block(item, indent + step, inner, out);
    } else {
      // The dash and its space are as wide as one step, so the later items of the inner block line
      // up with the first. Another step width would break that.
      write_yaml_block(item, indent + step, prefix + " ", out);
    }
  }
}

// The opening bracket goes wherever `out` ends, after a key for instance, so `indent` itself
// applies only to the closing one.
void write_json_block(const Node& node, std::size_t indent, std::string& out) {
  const bool mapping = node.kind == NodeKind::mapping;
  out += mapping ? "{\n" : "[\n";
  for (const Node& item : node.items) {
    const bool last = &item == &node.items.back();
    std::string start(indent + step, ' ');
    if (mapping) {
      detail::append_quoted(item.key, start);
      start += ": ";
    }
    out += start;
    // Counts the comma that follows each item but the last, so a flow collection stays within the
    // width with its comma.
    if (const std::string text = one_line(item, false, start.size() + (last ? 0 : 1)); !text.empty()) {
      out += text;
    } else {
      write_json_block(item, indent + step, out);
    }
    out += last ? "\n" : ",\n";
  }
  out.append(indent, ' ').append(mapping ? "}" : "]");
}

}  // namespace

namespace detail {

// True when the bare text is read back as the same string. Words such as no and on are refused
// because YAML 1.1 parsers take them for booleans. A first digit is refused too, so 1.2.3 is
// quoted although resolve_plain_scalar would make it a string.
bool yaml_plain_safe(std::string_view text) {
  constexpr std::string_view signs = " $()+-./;=^_~";
  constexpr std::string_view words[] = {"no", "No", "NO", "on", "On", "ON", "yes", "Yes", "YES", "off", "Off", "OFF"};
  if (text.empty() || text.back() == ' ') return false;
  const char first = text.front();
  if ((first >= '0' && first <= '9') || std::string_view(" +-.").find(first) != std::string_view::npos) return false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    // Setting bit 0x20 turns A-Z into a-z, so one range covers both cases.
    const char c = text[i], letter = static_cast<char>(c | 0x20);
    const bool allowed = static_cast<u8>(c) >= 0x80 || (letter >= 'a' && letter <= 'z') || (c >= '0' && c <= '9') ||
                         signs.find(c) != signs.npos;
    if (!allowed || escaped_character_at(text, i).length) return false;
  }
  if (std::find(std::begin(words), std::end(words), text) != std::end(words)) return false;
  Node node;
  // Asks the rule that reading uses, which catches ~, null and true as well as texts beyond the
  // string limit.
  return resolve_plain_scalar(text, node) == ReadStatus::ok && node.kind == NodeKind::string;
}

// Keeps to escapes that JSON and double-quoted YAML share, so one function serves both forms.
void append_quoted(std::string_view text, std::string& out) {
  constexpr std::string_view plain = "\b\t\n\f\r\"\\", letters = "btnfr\"\\";
  out += '"';
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (const EscapedCharacter escaped = escaped_character_at(text, i); escaped.length) {
      append_hex_escape(escaped.code, out);
      i += escaped.length - 1;
    } else if (const std::size_t letter = plain.find(text[i]); letter != plain.npos) {
      out += '\\';
      out += letters[letter];
    } else if (static_cast<u8>(text[i]) < 0x20) {
      append_hex_escape(static_cast<u8>(text[i]), out);
    } else {
      out += text[i];
    }
  }
  out += '"';
}

void append_scalar(const Node& node, bool yaml, std::string& out) {
  switch (node.kind) {
    case NodeKind::null:
      out += "null";
      break;
    case NodeKind::boolean:
      out += node.boolean ? "true" : "false";
      break;
    case NodeKind::number:
      out += decimal_text(node.number);
      break;
    case NodeKind::string:
      append_key(node.text, yaml, out);
      break;
    case NodeKind::mapping:
    case NodeKind::sequence:
      break;
  }
}

}  // namespace detail

std::string write_document(const Node& document, DocumentForm form) {
  // A block without entries would write nothing in YAML, so both forms get the same text here.
  if (document.items.empty()) return "{}\n";
  std::string out;
  if (form == DocumentForm::yaml) {
    write_yaml_block(document, 0, "", out);
  } else {
    write_json_block(document, 0, out);
    // YAML entries end their own lines, while the JSON block stops at its closing brace.
    out += '\n';
  }
  return out;
}

}  // namespace zq::formats::zqscript
