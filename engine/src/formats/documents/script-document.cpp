/*
 * Takes a script text from raw bytes to a tree of nodes, or to a status with a place. Both public
 * readers go through one bounded function, which checks the limits, skips a byte order mark,
 * checks the UTF-8 and only then hands the text to the JSON or the YAML reader. Those two depend
 * on this order, since they expect well-formed text and a start behind the mark. Nothing is kept
 * between calls.
 */
#include "formats/documents/script-document.h"

#include <algorithm>

#include "base/enum-rows.h"
#include "formats/documents/script-detail.h"

namespace zq::formats::zqscript {
namespace {

// A status added to ReadStatus needs its row at the same place here, because the assertion below
// checks the order at compile time.
constexpr base::EnumRow<ReadStatus, const char*> messages[] = {
    {ReadStatus::ok, "no error"},
    {ReadStatus::text_too_long, "the text is longer than the largest script read"},
    {ReadStatus::not_utf8, "a byte sequence is not UTF-8"},
    {ReadStatus::ends_inside, "the text ends inside a value"},
    {ReadStatus::character, "a character is not allowed here"},
    {ReadStatus::too_deep, "mappings and sequences are nested too deeply"},
    {ReadStatus::too_many_values, "the document holds too many values"},
    {ReadStatus::string_too_long, "a key or string is too long"},
    {ReadStatus::bad_escape, "a backslash escape is not defined"},
    {ReadStatus::bad_number, "a number is not written as the form allows"},
    {ReadStatus::too_many_digits, "a number has too many digits or decimal places"},
    {ReadStatus::repeated_key, "a key is written twice in one mapping"},
    {ReadStatus::text_after, "there is text after the document"},
    {ReadStatus::not_a_mapping, "the document is not a mapping"},
    {ReadStatus::tab_indentation, "a tab is used for indentation"},
    {ReadStatus::indentation, "the indentation nests nothing or breaks a level"},
    {ReadStatus::anchor, "a YAML anchor (&) is not supported"},
    {ReadStatus::alias, "a YAML alias (*) is not supported"},
    {ReadStatus::tag, "a YAML tag (!) is not supported"},
    {ReadStatus::block_scalar, "a YAML block scalar (| or >) is not supported"},
    {ReadStatus::directive, "a YAML directive (%) is not supported"},
    {ReadStatus::complex_key, "a YAML complex key (?) is not supported"},
    {ReadStatus::second_document, "the text holds more than one YAML document"},
    {ReadStatus::number_form, "hexadecimal and octal numbers, .inf and .nan are not supported"}};
static_assert(base::rows_in_order(messages));

std::string_view view_of(std::span<const u8> text) { return {reinterpret_cast<const char*>(text.data()), text.size()}; }

// Only the first character past white space decides. With read_document a text such as {a: 1}
// therefore goes to the JSON reader, which refuses the unquoted key, while a comment line ahead of
// the brace makes it YAML.
bool begins_with_brace(std::string_view text, std::size_t start) {
  const std::size_t first = text.find_first_not_of(" \t\r\n", start);
  return first != text.npos && text[first] == '{';
}

bool read_document_bounded(std::span<const u8> bytes, Node& document, ReadError& error, bool json_only,
                           const JsonReadLimits& limits) {
  document = {};
  error = {};
  // A limit of 0 is refused and does not mean unlimited, and neither limit can be raised above 16
  // MiB. These refusals keep the position 0:0, as no place in the text applies.
  const auto out_of_range = [](u64 limit) { return limit == 0 || limit > max_document_bytes; };
  if (out_of_range(limits.max_bytes) || out_of_range(limits.max_string_bytes) || bytes.size() > limits.max_bytes) {
    error.status = ReadStatus::text_too_long;
    return false;
  }
  const std::string_view text = view_of(bytes);
  const std::size_t start = detail::byte_order_mark_length(text);
  if (const std::size_t bad = detail::find_invalid_utf8(text); bad < text.size()) {
    error = {ReadStatus::not_utf8, detail::position_at(text, start, bad)};
    return false;
  }
  const bool read = json_only || begins_with_brace(text, start)
                        ? detail::read_json(text, start, document, error, limits.max_string_bytes)
                        : detail::read_yaml(text, start, document, error);
  // The JSON reader fills the tree as it goes, so the part read before an error has to be dropped
  // here.
  if (!read) document = {};
  return read;
}

}  // namespace

const char* read_status_message(ReadStatus status) { return base::said_or(messages, status, "an unknown status"); }

// Looks through the entries in turn, so the cost grows with the mapping. The pointer leads into
// node.items and lasts only until that vector changes.
const Node* find_entry(const Node& node, std::string_view key) {
  if (node.kind != NodeKind::mapping) return nullptr;
  const auto found =
      std::find_if(node.items.begin(), node.items.end(), [&](const Node& item) { return item.key == key; });
  return found == node.items.end() ? nullptr : &*found;
}

// Reads no further than the first character, so json as the answer does not mean that the text is
// valid JSON. Empty text counts as YAML.
DocumentForm detect_form(std::span<const u8> text) {
  const std::string_view view = view_of(text);
  return begins_with_brace(view, detail::byte_order_mark_length(view)) ? DocumentForm::json : DocumentForm::yaml;
}

bool read_document(std::span<const u8> text, Node& document, ReadError& error) {
  return read_document_bounded(text, document, error, false, {});
}

bool read_json_document(std::span<const u8> text, Node& document, ReadError& error, const JsonReadLimits& limits) {
  return read_document_bounded(text, document, error, true, limits);
}

}  // namespace zq::formats::zqscript
