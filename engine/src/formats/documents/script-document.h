// Script documents: small JSON and YAML texts as one tree, read within fixed limits and written back.
#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::formats::zqscript {

// Both count from 1, the column in bytes. 0:0 means that no place applies.
struct TextPosition {
  u32 line = 0, column = 0;
  bool operator==(const TextPosition&) const = default;
};

enum class NodeKind : u8 { null, boolean, number, string, mapping, sequence };

// units / 10^places, as written: 1.50 keeps two places.
struct Decimal {
  i64 units = 0;
  u32 places = 0;
  bool operator==(const Decimal&) const = default;
};
std::string decimal_text(Decimal value);     // with all its places
int compare_decimals(Decimal a, Decimal b);  // by value: -1, 0 or 1

struct Node {
  NodeKind kind = NodeKind::null;
  TextPosition position;
  std::string key;  // of an entry of a mapping
  TextPosition key_position;
  bool boolean = false;
  Decimal number;
  std::string text;         // may hold zero bytes
  std::vector<Node> items;  // in the order of the document
};

// The first entry with exactly that key. Null for what is no mapping.
const Node* find_entry(const Node& node, std::string_view key);

enum class ReadStatus : u8 {
  ok,
  text_too_long,
  not_utf8,
  ends_inside,
  character,
  too_deep,
  too_many_values,
  string_too_long,
  bad_escape,
  bad_number,
  too_many_digits,
  repeated_key,
  text_after,
  not_a_mapping,
  tab_indentation,
  indentation,
  anchor,
  alias,
  tag,
  block_scalar,
  directive,
  complex_key,
  second_document,
  number_form,
};
const char* read_status_message(ReadStatus status);

struct ReadError {
  ReadStatus status = ReadStatus::ok;
  TextPosition position;
};

enum class DocumentForm : u8 { json, yaml };
DocumentForm detect_form(std::span<const u8> text);

constexpr u64 max_document_bytes = 16u << 20;
constexpr u64 max_string_bytes = 4096;

struct JsonReadLimits {
  u64 max_bytes = max_document_bytes;
  u64 max_string_bytes = zqscript::max_string_bytes;
};

// The top of a document is a mapping. A failed read leaves `document` empty.
bool read_document(std::span<const u8> text, Node& document, ReadError& error);
bool read_json_document(std::span<const u8> text, Node& document, ReadError& error, const JsonReadLimits& limits = {});

// What the readers accept comes back the same. Positions are not written.
std::string write_document(const Node& document, DocumentForm form);

}  // namespace zq::formats::zqscript
