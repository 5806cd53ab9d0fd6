/*
 * Checks the strict document reader and the number type used for mod manifests. Accepted texts are
 * looked up in the resulting tree, where both the kind of a value and its spelling matter. Refused
 * texts must name the broken rule and the exact line and column. The number tests cover canonical
 * text, conversion to double, comparison and whole values.
 */
#include "formats/documents/mod-manifest.h"

#include <gtest/gtest.h>

#include "support/text-bytes.h"

namespace zq::formats::zqmod {

// GoogleTest prints a Rule through this operator, so a failed comparison shows the rule's message.
std::ostream& operator<<(std::ostream& out, Rule rule) { return out << rule_message(rule); }

namespace {

using test::bytes_of;

Number number(std::string_view text) {
  Number result;
  EXPECT_EQ(parse_number(text, result, false), NumberProblem::none) << text;
  return result;
}

}  // namespace

TEST(ModManifest, KeepsWhatWasWritten) {
  // The keys 1, '1' and 01 stand side by side without a clash, and looking up "1" finds the quoted
  // one. The number 1.50 drops its last zero in the significand, 15, but keeps it in the text. The
  // key -0 becomes "0", which is why 0 and -0 together count as repeated below.
  Node root;
  ReadError error;
  ASSERT_TRUE(read_document(
      bytes_of("name: 007\ncount: 12\nscale: 1.50\nhex: 0x1F\nnone: ~\n1: a\n'1': b\n01: c\n-0: d"), root, error));
  EXPECT_EQ(find_entry(root, "name")->kind, NodeKind::string);
  EXPECT_EQ(find_entry(root, "name")->text, "007");
  EXPECT_TRUE(find_entry(root, "count")->number.is_integer);
  EXPECT_EQ(find_entry(root, "scale")->number.significand, 15u);
  EXPECT_EQ(find_entry(root, "scale")->text, "1.50");
  EXPECT_EQ(find_entry(root, "hex")->kind, NodeKind::string);
  EXPECT_EQ(find_entry(root, "none")->text, "~");
  EXPECT_EQ(find_entry(root, "1")->text, "b") << "the integer 1 is another key";
  EXPECT_EQ(root.items[8].key.text, "0");
}

TEST(ModManifest, NamesTheRuleThatATextBreaks) {
  using enum Rule;
  std::string deep = "a:";
  for (int i = 0; i < 16; ++i) deep += "\n" + std::string(static_cast<std::size_t>(i) + 1, ' ') + "a:";
  // The blank text is one byte over 256 KiB and has no position, hence 0, 0. The integer
  // 9007199254740993 is 2^53 + 1, one more than the largest that ModNumber reads below.
  const struct {
    std::string text;
    Rule rule;
    u32 line, column;
  } cases[] = {
      {std::string(262'145, ' '), text_too_long, 0, 0},
      {"\xEF\xBB\xBF"
       "a: 1",
       byte_order_mark, 1, 1},
      {"a: \x7F", control_character, 1, 4},
      {"", not_a_mapping, 1, 1},
      {"a: 9007199254740993", integer_too_large, 1, 4},
      {"a: 3.14159265358979323", too_many_digits, 1, 4},
      {"a: 1e-400", number_out_of_range, 1, 4},
      {"1.5: a", key_kind, 1, 1},
      {"true: a", key_kind, 1, 1},
      {"~: a", key_kind, 1, 1},
      {"<<: a", merge_key, 1, 1},
      {"0: a\n-0: b", repeated_key, 2, 1},
      {"a: 'b\nc'", unclosed_quote, 1, 6},
      {"x: [a: 1]", complex_key, 1, 5},
      {"x: {[a]: 1}", complex_key, 1, 5},
      {"a: 1\n- b", indentation, 2, 1},
      {deep, too_deep, 17, 17},
      {"a: 1\n---", one_document, 2, 1},
      {"a: 1\n... x", one_document, 2, 5},
  };
  for (const auto& c : cases) {
    Node node;
    ReadError error;
    EXPECT_FALSE(read_document(bytes_of(c.text), node, error)) << c.text;
    EXPECT_EQ(error.rule, c.rule) << c.text;
    EXPECT_EQ(error.position, (TextPosition{c.line, c.column}))
        << c.text << " at " << error.position.line << ":" << error.position.column;
  }
  EXPECT_STREQ(rule_message(static_cast<Rule>(29)), "an unknown rule");
}

// Unlike read_document(), read_value() takes a bare number or list as the root, and a text with
// nothing but a comment gives null. A second value on the next line is still refused.
TEST(ModManifest, SingleValuesMayBeOfAnyKind) {
  Node node;
  ReadError error;
  EXPECT_TRUE(read_value(bytes_of("5"), node, error));
  EXPECT_EQ(node.kind, NodeKind::number);
  EXPECT_TRUE(read_value(bytes_of("# nothing"), node, error));
  EXPECT_EQ(node.kind, NodeKind::null);
  EXPECT_TRUE(read_value(bytes_of("[a, b]"), node, error));
  EXPECT_EQ(node.items.size(), 2u);
  EXPECT_FALSE(read_value(bytes_of("5\n6"), node, error));
  EXPECT_EQ(error.rule, Rule::indentation);
}

TEST(ModNumber, TextsAndValues) {
  // Canonical text spells out 1e20 but switches to an exponent at 1e21; on the small side 0.000001
  // stays plain and 1e-7 does not.
  const struct {
    const char* text;
    const char* canonical;
    f64 value;
  } cases[] = {
      {"0.1", "0.1", 0.1},
      {"1e21", "1e+21", 1e21},
      {"1e20", "100000000000000000000", 1e20},
      {"0.000001", "0.000001", 1e-6},
      {"1e-7", "1e-7", 1e-7},
      {"-2.50", "-2.5", -2.5},
      {"1500", "1500", 1500},
      {"1.5e21", "1.5e+21", 1.5e21},
      {"1e23", "1e+23", 1e23},
      {"-0", "0", 0},
      {"9007199254740992", "9007199254740992", 9007199254740992.0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(canonical_number_text(number(c.text)), c.canonical);
    EXPECT_EQ(number_to_double(number(c.text)), c.value) << c.text;
  }
  EXPECT_EQ(compare_numbers(number("1"), number("1.0")), 0);
  EXPECT_EQ(compare_numbers(number("-3"), number("2")), -1);
  EXPECT_EQ(compare_numbers(number("0.5"), number("0.05")), 1);
  i64 whole = 0;
  // Whole is judged by value, not spelling: 2.0 passes as 2.
  EXPECT_TRUE(integer_value(number("2.0"), whole));
  EXPECT_EQ(whole, 2);
  EXPECT_FALSE(integer_value(number("2.5"), whole));
  EXPECT_EQ(canonical_number_text(number_from_integer(-1200)), "-1200");
  Number zeros;
  EXPECT_EQ(parse_number("007", zeros, true), NumberProblem::none);
  EXPECT_EQ(zeros.significand, 7u);
}

}  // namespace zq::formats::zqmod
