#include "formats/tdf.h"

#include <gtest/gtest.h>

#include <string>

namespace zq::formats::tdf {

TEST(Tdf, RefusesWhatItCannotRead) {
  const std::string deep = [] {
    std::string text;
    for (int i = 0; i < 100'000; ++i) text += "[a]{";
    return text;
  }();
  const struct {
    std::string text;
    Status status;
    u32 offset;
    const char* block;
  } cases[] = {
      {"[A] { x=1;", Status::unclosed_block, 10, "A"},
      {"[A { x=1; }", Status::unclosed_name, 1, ""},
      {"[A] { x=1; /* and no end", Status::unclosed_block, 24, "A"},
      {"[A] x=1;", Status::missing_block, 4, ""},
      {"[A] { [B] { x } }", Status::missing_equals, 12, "B"},
      {"[A] { x=1", Status::missing_semicolon, 8, "A"},
      {"ARMPW\nARMCOM\n", Status::missing_equals, 0, ""},
      {"[A] {} [B", Status::unclosed_name, 8, ""},
      {deep, Status::too_deep, 32 * 4 + 3, "a"},
      {std::string(max_text_bytes + 1, ' '), Status::too_long, 0, ""},
  };
  for (const auto& c : cases) {
    const std::string shown = c.text.substr(0, 30);
    ParseError error;
    OwnedDocument document;
    EXPECT_FALSE(document.parse(c.text, &error)) << shown;
    EXPECT_EQ(error.status, c.status) << shown;
    EXPECT_EQ(error.offset, c.offset) << shown;
    EXPECT_STREQ(error.block, c.block) << shown;
    EXPECT_EQ(child_count(&document.root), 0u) << shown;
  }
  EXPECT_EQ(describe({Status::arena_exhausted, 7, "Unit"}), "TDF arena exhausted at byte 7 in [Unit]");
}

TEST(Tdf, ForgivesWhatEditorsAndHastyHandsLeave) {
  const struct {
    const char *text, *value;
    u32 sections;
  } cases[] = {{"[A] { x=1 }", "1", 1},
               {"[A] { x=1}[B] { y=2; }", "1", 2},
               {"[A]\r\n{\r\n x=one two\r\n}\r\n[B] { [C] { y=} }", "one two", 2},
               {"[A] {\n x=1\n [C] { y=2; } }\n[B] {}", "1", 2},
               {"[A] { x=a\n[b] c; }", "a\n[b] c", 1},
               {"[A] { x=a {brace} within; }", "a {brace} within", 1},
               {"[A] {\n x=1\n}\n- more tanks -\n[B] { y=2; }\n[C] {}", "1", 3},
               {"[A] {\n x=1\n}\nmade by me", "1", 1},
               {"[A] { x=a {brace} within\n [C] { y=2; } }\n[B] {}", "a {brace} within", 2},
               {"[A] { x=1; }\r\n\x1A\r\n", "1", 1},
               {"\xEF\xBB\xBF[A] { x=1; }", "1", 1},
               {"[ A\t] { x=1; } [ ] {}", "1", 2},
               {"My tanks, v = 1.2\n=====\n[A] { x=1; }\n- the end -\n[B] {}\nmade by me", "1", 2},
               {"[A] { x=a :} within\n [C] { y=2; } }\n[B] {}", "a :} within", 2},
               {"===} my tanks {===\n[A] { x=1; }", "1", 1},
               {"y=a [b]\n[c] d; [A] { x=1; }", "1", 1},
               {"// old machines\r[A] {\r x=1; // end lines so\r}\r[B] {}", "1", 2}};
  for (const auto& c : cases) {
    OwnedDocument document;
    ASSERT_TRUE(document.parse(c.text)) << c.text;
    EXPECT_STREQ(find_value(find_child(&document.root, "A"), "x"), c.value) << c.text;
    EXPECT_EQ(child_count(&document.root), c.sections) << c.text;
  }
}

TEST(Tdf, FindsNamesAndKeysInAnyCase) {
  OwnedDocument read;
  ASSERT_TRUE(
      read.parse("top=0; [Weapon] { // a comment ; } \n"
                 "  Damage = 12;; Long value_name=a [b] {c}\n=d ; DAMAGE=13; /* gone=1; */ longvalue=7;\n"
                 "  [DAMAGE] { default=50; armcom=-5; } [damage] { default=1; } }\n"
                 "}  [Last]{}"));
  const OwnedDocument document = std::move(read);  // what was found stays where it is
  const Block* weapon = find_child(&document.root, "WEAPON");
  ASSERT_NE(weapon, nullptr);
  EXPECT_EQ(get_int(weapon, "damage", 0), 12) << "of two equal keys the first counts";
  EXPECT_STREQ(find_value(weapon, "damage"), " 12") << "as written";
  EXPECT_EQ(find_text(weapon, "LONG VALUE_NAME"), "a [b] {c}\n=d");
  EXPECT_EQ(find_value(weapon, "gone"), nullptr);
  EXPECT_EQ(get_int(weapon, "LongValue", 0), 7);
  EXPECT_EQ(get_int(find_child(weapon, "damage"), "ArmCom", 0), -5);
  EXPECT_STREQ(child_at(&document.root, 1)->name, "Last");
  EXPECT_STREQ(find_value(&document.root, "TOP"), "0");
  EXPECT_EQ(child_count(&read.root), 0u);

  char text[4] = "xyz";
  EXPECT_TRUE(get_string(weapon, "longvalue", text, sizeof text, nullptr));
  EXPECT_EQ(std::string_view(text, 4), std::string_view("7\0\0\0", 4));
  EXPECT_FALSE(get_string(nullptr, "none", text, sizeof text, "fallback"));
  EXPECT_STREQ(text, "fal");
}

TEST(Tdf, NumbersEndWhereTheyStopBeingNumbers) {
  const struct {
    const char* text;
    i32 whole;
    f64 real;
  } cases[] = {
      {" \t-42abc", -42, -42}, {"+7", 7, 7},  {"- 7", 0, 0}, {"4294967297", 1, 4294967297.0},
      {"1.5e3x", 1, 1500},     {"2e", 2, 2},  {"1e+", 1, 1}, {".5", 0, 0.5},
      {"-0.25deg", 0, -0.25},  {"--3", 0, 0}, {"", 0, 0},    {"nan", 0, 0},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(parse_int(c.text), c.whole) << c.text;
    EXPECT_EQ(parse_double(c.text), c.real) << c.text;
  }
}

// Peers and saved games compare these.
TEST(Tdf, HashesAreFixed) {
  EXPECT_EQ(buffer_hash(reinterpret_cast<const u8*>("Abc"), 3), 0x47054006u);
  EXPECT_EQ(buffer_hash(nullptr, -1), 0u);
  OwnedDocument document;
  ASSERT_TRUE(document.parse("[x]{/*!*/ a=1;}"));
  EXPECT_EQ(child_at(&document.root, 0)->hash, buffer_hash(reinterpret_cast<const u8*>("/*!*/ a=1;"), 10));
}

}  // namespace zq::formats::tdf
