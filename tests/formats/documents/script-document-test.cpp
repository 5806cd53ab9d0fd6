/*
 * Tests the reader and writer that turn JSON or YAML text into one kind of tree and back. read()
 * parses a text that must be valid, and show() prints a tree on one line so that trees can be
 * compared as strings. Refused texts are checked for status and position, cut-off texts for a
 * consistent answer. The writer is held both to a round trip through the reader and to an exact
 * layout.
 */
#include "formats/documents/script-document.h"

#include <gtest/gtest.h>

#include "support/text-bytes.h"

namespace zq::formats::zqscript {

std::ostream& operator<<(std::ostream& out, ReadStatus status) { return out << read_status_message(status); }

namespace {

using test::bytes_of;

Node read(std::string_view text) {
  Node node;
  ReadError error;
  // The failure is recorded but does not stop the test; the message tells the status and place.
  EXPECT_TRUE(read_document(bytes_of(text), node, error))
      << text << ": " << error.status << " at " << error.position.line << ":" << error.position.column;
  return node;
}

// Kinds, keys and values of a tree in one line.
std::string show(const Node& node) {
  // Strings get quotes and other values do not, so the text 'yes' and the boolean true cannot be
  // confused in a comparison. An item without a key, as in a list, shows just its value.
  std::string out = node.key.empty() ? "" : node.key + "=";
  switch (node.kind) {
    case NodeKind::null:
      return out + "null";
    case NodeKind::boolean:
      return out + (node.boolean ? "true" : "false");
    case NodeKind::number:
      return out + decimal_text(node.number);
    case NodeKind::string:
      return out + "'" + node.text + "'";
    case NodeKind::mapping:
    case NodeKind::sequence:
      break;
  }
  out += node.kind == NodeKind::mapping ? "{" : "[";
  // Comparing addresses finds the first item, which gets no space before it.
  for (const Node& item : node.items) out += (&item == &node.items.front() ? "" : " ") + show(item);
  return out + (node.kind == NodeKind::mapping ? "}" : "]");
}

}  // namespace

TEST(ScriptDocument, ReadsJsonAndYamlIntoTheSameTree) {
  const struct {
    const char* text;
    const char* tree;
  } cases[] = {
      {"{}", "{}"},
      {"\xEF\xBB\xBF {\"a\": [1, -0.50, 1e2, 2.5e-3, true, null], \"b\": {\"c\": \"\\u00e9\\ud83d\\ude00\\n\"}}",
       "{a=[1 -0.50 100 0.0025 true null] b={c='\xC3\xA9\xF0\x9F\x98\x80\n'}}"},
      {"a: 1\nb: [x, y]\nc:\n  - 1\n  - {d: 2}\n", "{a=1 b=['x' 'y'] c=[1 {d=2}]}"},
      {"a:\n- 1\n- 2\nb:\nc: ~", "{a=[1 2] b=null c=null}"},
      {"---\r\n# first\r\na: 1 # one\r\n\r\n  # more\r\nb: '#'\r\n...\r\n", "{a=1 b='#'}"},
      {"1: x\ntrue: y\n'it''s': \"\\x41\\u00e9\\t\"", "{1='x' true='y' it's='A\xC3\xA9\t'}"},
      {"a: yes\nb: TRUE\nc: tRUE\nd: 007\ne: +5\nf: .5\ng: 5.\nh: 1e3\ni: 0x1G\nj: +.nan\nk: -x\nl: a:b #c",
       "{a='yes' b=true c='tRUE' d=7 e=5 f=0.5 g=5 h=1000 i='0x1G' j='+.nan' k='-x' l='a:b'}"},
      {"a:\n  - b: 1\n    c: 2\n  -\n  - - x\n    - y\n  -\n    z: 0\nd: 1",
       "{a=[{b=1 c=2} null ['x' 'y'] {z=0}] d=1}"},
      {"a: [1,\n # note\n 2, [3],\n]\nb: {c, d: , 'e':1, f: {g: h}, }",
       "{a=[1 2 [3]] b={c=null d=null e=1 f={g='h'}}}"},
  };
  for (const auto& c : cases) EXPECT_EQ(show(read(c.text)), c.tree) << c.text;
}

TEST(ScriptDocument, SaysWhatIsWrongAndWhere) {
  using enum ReadStatus;
  // Columns count from 1, and a byte order mark takes none. A bad escape is placed at its
  // backslash, a string that is too long at its opening quote, and a text that ends too soon one
  // past its last character. In the JSON depth case the mapping and 31 lists are accepted; the
  // 32nd bracket, at column 37, is one level too many.
  const struct {
    std::string text;
    ReadStatus status;
    u32 line, column;
  } cases[] = {
      {"", not_a_mapping, 1, 1},
      {"[]", not_a_mapping, 1, 1},
      {"a: \xED\xA0\x80", not_utf8, 1, 4},
      {"a: \xC0\x80", not_utf8, 1, 4},
      {"\xEF\xBB\xBF{\"a\" 1}", character, 1, 6},
      // JSON
      {"{\"a\":1,\"a\":2}", repeated_key, 1, 8},
      {"{\"a\":1,}", character, 1, 8},
      {"{\"a\":01}", bad_number, 1, 6},
      {"{\"a\":1.}", bad_number, 1, 6},
      {"{\"a\":-}", bad_number, 1, 6},
      {"{\"a\":1e-19}", too_many_digits, 1, 6},
      {"{\"a\":1234567890123456789}", too_many_digits, 1, 6},
      {"{\"a\":tru", ends_inside, 1, 9},
      {"{\"a\":trap}", character, 1, 6},
      {"{}\n x", text_after, 2, 2},
      {"{\"a\":\"b", ends_inside, 1, 8},
      {"{\"a\":\"\\ud83dx\"}", bad_escape, 1, 7},
      {"{\"a\":\"\\q\"}", bad_escape, 1, 7},
      {"{\"a\":\"" + std::string(4097, 'x') + "\"}", string_too_long, 1, 6},
      {"{\"a\":" + std::string(32, '[') + std::string(32, ']') + "}", too_deep, 1, 37},
      // YAML
      {"a: b: c", character, 1, 5},
      {"a: - b", character, 1, 4},
      {"a: 1\n  b: 1", indentation, 2, 3},
      {"a: 1\n- b", indentation, 2, 1},
      {"\ta: 1", tab_indentation, 1, 1},
      {"a: |", block_scalar, 1, 4},
      {"a: &x 1", anchor, 1, 4},
      {"a: *x", alias, 1, 4},
      {"a: !t 1", tag, 1, 4},
      {"? a", complex_key, 1, 1},
      {"[a]: 1", complex_key, 1, 1},
      {"%YAML 1.2\n---\na: 1", directive, 1, 1},
      {"a: 1\n---\n", second_document, 2, 1},
      {"a: 1\n...\nb: 1", second_document, 3, 1},
      {"a: 1\nb\n", character, 2, 2},
      {"a: 1\nb", ends_inside, 2, 2},
      {"a: [1,\n2]", indentation, 2, 1},
      {"a: [1: 2]", character, 1, 6},
      {"a: [1, 2", ends_inside, 1, 9},
      {"a: 'b\nc'", character, 1, 6},
      {"a: \"\\q\"", bad_escape, 1, 5},
      {"a: 1\n'a': 2", repeated_key, 2, 1},
      {"a: 0x1F", number_form, 1, 4},
      {"a: -.inf", number_form, 1, 4},
      {"a: 1\rb: 2", character, 1, 5},
      {"a: @b", character, 1, 4},
  };
  for (const auto& c : cases) {
    Node node;
    ReadError error;
    EXPECT_FALSE(read_document(bytes_of(c.text), node, error)) << c.text;
    EXPECT_EQ(error.status, c.status) << c.text;
    EXPECT_EQ(error.position, (TextPosition{c.line, c.column}))
        << c.text << " at " << error.position.line << ":" << error.position.column;
    // A failed read leaves the node null, so a caller never sees half a tree.
    EXPECT_EQ(node.kind, NodeKind::null) << c.text;
  }
  EXPECT_STREQ(read_status_message(static_cast<ReadStatus>(24)), "an unknown status");
}

TEST(ScriptDocument, JsonLimitsAreTheCallers) {
  Node node;
  ReadError error;
  // The text is 12 bytes long and its longest string 4, so these limits just fit. Taking one off
  // either must fail, each with its own status.
  EXPECT_TRUE(read_json_document(bytes_of("{\"a\":\"1234\"}"), node, error, {12, 4}));
  EXPECT_FALSE(read_json_document(bytes_of("{\"a\":\"1234\"}"), node, error, {11, 4}));
  EXPECT_EQ(error.status, ReadStatus::text_too_long);
  EXPECT_FALSE(read_json_document(bytes_of("{\"a\":\"1234\"}"), node, error, {12, 3}));
  EXPECT_EQ(error.status, ReadStatus::string_too_long);
  // A limit of 0 means no bytes at all, not unlimited.
  EXPECT_FALSE(read_json_document(bytes_of("{}"), node, error, {0, 3}));
  EXPECT_FALSE(read_json_document(bytes_of("a: 1"), node, error));
  EXPECT_EQ(error.status, ReadStatus::not_a_mapping);
}

// Reads each shorter beginning of a text that mixes flow and block forms. Some beginnings are
// valid documents and others break off inside a quote or the two-byte letter. Whichever it is, the
// return value, the status and the kind of the node must agree.
TEST(ScriptDocument, EveryByteLessIsReadWithoutHarm) {
  const std::string text = "a: [1, {b: 'c', \"d\\n\": e}]\nf:\n  - g: -1.5e3\n    h: \"\xC3\xA9\"\n  - i\n";
  for (std::size_t size = 0; size < text.size(); ++size) {
    Node node;
    ReadError error;
    const std::string part = text.substr(0, size);
    const bool read = read_document(bytes_of(part), node, error);
    EXPECT_EQ(read, error.status == ReadStatus::ok) << part;
    EXPECT_EQ(read, node.kind == NodeKind::mapping) << part;
  }
}

TEST(ScriptDocument, WhatIsWrittenIsReadBack) {
  // Strings that would change or break if written bare: they look like booleans, numbers or null,
  // carry spaces at an end, or hold control characters and line separators. The one with a zero
  // byte needs its length given, or it would be empty.
  const std::string texts[] = {"yes",
                               "yesterday",
                               "null",
                               "~",
                               "true",
                               "12",
                               "1e3",
                               "0x1F",
                               ".inf",
                               "-x",
                               " x",
                               "x ",
                               "",
                               "C:/x",
                               "a b",
                               "build 2.1",
                               "\xE2\x80\xA8",
                               "\xC2\x85",
                               "\xEF\xBB\xBF",
                               "\t\x01\x7F\"\\",
                               std::string("\0", 1),
                               "a: b",
                               "#",
                               std::string(120, 'x')};
  Node root;
  root.kind = NodeKind::mapping;
  Node list;
  list.kind = NodeKind::sequence;
  for (const std::string& text : texts) {
    Node item;
    item.kind = NodeKind::string;
    item.text = text;
    list.items.push_back(item);
    // The same text also serves as a key, with a number as its value, so keys are tried as hard as
    // strings. The leading k does not make two of them alike, as the texts differ.
    item.key = "k" + text;
    item.kind = NodeKind::number;
    item.text.clear();
    item.number = {150, 2};
    root.items.push_back(item);
  }
  Node nested;
  nested.kind = NodeKind::sequence;
  // Takes a copy of root before nested is added to it, so the tree holds its own entries a second
  // time, deeper down, but not itself.
  nested.items = {list, root, Node{}};
  nested.key = "nested";
  root.items.push_back(nested);
  for (const DocumentForm form : {DocumentForm::json, DocumentForm::yaml}) {
    const std::string text = write_document(root, form);
    EXPECT_EQ(show(read(text)), show(root)) << text;
  }
  // A null root is written as an empty mapping, which keeps the output readable as a document.
  EXPECT_EQ(write_document({}, DocumentForm::yaml), "{}\n");
}

TEST(ScriptDocument, LayoutIsFixed) {
  const Node node =
      read("{\"list\": [{\"a\": 1, \"b\": {\"c\": {\"d\": 1}}}], \"x\": \"yes\", \"e\": [], \"f\": [1, 2]}");
  // Short lists of plain values and the innermost mapping stay on one line, with spaces inside the
  // braces in YAML but not in JSON.
  EXPECT_EQ(write_document(node, DocumentForm::yaml),
            "list:\n  - a: 1\n    b:\n      c: { d: 1 }\nx: \"yes\"\ne: []\nf: [1, 2]\n");
  EXPECT_EQ(
      write_document(node, DocumentForm::json),
      "{\n  \"list\": [\n    {\n      \"a\": 1,\n      \"b\": {\n        \"c\": {\"d\": 1}\n      }\n    }\n  ],\n"
      "  \"x\": \"yes\",\n  \"e\": [],\n  \"f\": [1, 2]\n}\n");
  // 100 bytes stay on one line.
  const std::string fits = "a: [" + std::string(90, 'x') + ", b]";
  // The first line is 4 + 90 + 4 = 98 bytes and stays whole; with 93 letters it would be 101, so
  // the list is broken into items.
  EXPECT_EQ(write_document(read(fits), DocumentForm::yaml), fits + "\n");
  EXPECT_EQ(write_document(read("a: [" + std::string(93, 'x') + ", b]"), DocumentForm::yaml),
            "a:\n  - " + std::string(93, 'x') + "\n  - b\n");
}

TEST(ScriptDocument, DecimalsAreComparedByValue) {
  // Pairs are digits and decimal places: 15 with 1 and 150 with 2 are both 1.5 and compare as
  // equal. Zero equals zero whatever its places, though decimal_text() still prints them, as in
  // 0.00.
  const struct {
    Decimal a, b;
    int order;
  } cases[] = {
      {{15, 1}, {150, 2}, 0}, {{-2, 0}, {-10, 0}, 1}, {{5, 2}, {5, 1}, -1}, {{0, 0}, {0, 9}, 0}, {{1, 0}, {-1, 0}, 1}};
  for (const auto& c : cases) EXPECT_EQ(compare_decimals(c.a, c.b), c.order) << decimal_text(c.a);
  EXPECT_EQ(decimal_text({-5, 3}), "-0.005");
  EXPECT_EQ(decimal_text({0, 2}), "0.00");
}

}  // namespace zq::formats::zqscript
