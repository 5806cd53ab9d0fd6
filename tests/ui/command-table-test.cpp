/*
 * Checks the path of a command line: it is cut into words, its numbers are read, and the command
 * table carries it out if its group is allowed. The table test registers commands whose handler
 * appends its words to a log, so the log shows what ran and in which order. The frame rate counter
 * is tested apart, with made-up clock times.
 */
#include "ui/services/command-table.h"

#include <gtest/gtest.h>

#include "ui/services/frame-rate.h"

using namespace zq;
using namespace zq::ui::services;

// A # ends the line even inside a word, and quotation marks don't hold words together. A word of
// 200 letters is cut to 126, and what follows it is lost.
TEST(TokenLine, TakesALineApart) {
  const std::string many = "a b c d e f g h i j k l m n o p q r s t u v w x y";
  const struct {
    std::string text;
    std::vector<std::string> words;
  } cases[] = {{"give  100 # metal", {"give", "100"}},
               {"give#all", {"give"}},
               {"say \"two words\"", {"say", "\"two", "words\""}},
               {"", {}},
               {std::string(200, 'x') + " more", {std::string(126, 'x')}}};
  TokenLine line;
  for (const auto& c : cases) {
    token_line_parse(line, c.text);
    std::vector<std::string> words;
    for (i32 i = 0; i < line.count; ++i) words.emplace_back(token_line_get(line, i, ""));
    EXPECT_EQ(words, c.words) << c.text;
  }
  // Of the 25 words 20 are kept, so index 20 is past the end and gives the default, 7.
  token_line_parse(line, many);
  EXPECT_EQ(line.count, 20);
  EXPECT_EQ(token_line_get_int(line, 20, 7), 7);
}

// An exponent without digits is left out, so "2e" is 2. The integer wraps at 32 bits: 4294967297
// is 2^32 + 1 and gives 1, while the double holds it whole.
TEST(TokenLine, ReadsNumbersAsFarAsTheyGo) {
  const struct {
    const char* text;
    i32 whole;
    f64 real;
  } cases[] = {{"  -42abc", -42, -42}, {"+7", 7, 7},  {"- 7", 0, 0}, {"4294967297", 1, 4294967297.0},
               {"1.5e3", 1, 1500},     {"2e", 2, 2},  {"1e+", 1, 1}, {".5", 0, 0.5},
               {"-0.25x", 0, -0.25},   {"inf", 0, 0}, {"", 0, 0}};
  for (const auto& c : cases) {
    EXPECT_EQ(parse_int(c.text), c.whole) << c.text;
    EXPECT_EQ(parse_double(c.text), c.real) << c.text;
  }
}

TEST(CommandTable, CarriesOutWhatMayBeUsedThere) {
  // Static, so that the handlers can write to it without capturing anything.
  static std::string log;
  const auto write = [](TokenLine& line) {
    for (i32 i = 0; i < line.count; ++i) log.append(token_line_get(line, i, "")).append(i + 1 < line.count ? " " : ";");
  };
  CommandTable table;
  const CommandRegistration commands[] = {{"Give", write, 1}, {"quit", write, 2}, {std::string_view{"x"}, write, 4}};
  EXPECT_TRUE(command_table_register(table, commands));
  TokenLine arguments;
  token_line_parse(arguments, "script first");
  // QUIT belongs to group 2, which the mask 1 | 4 leaves out. %1 becomes "first", word 1 of the
  // arguments, and %5 stays as written because there is no such word. The result 5 is the groups
  // of give and x together.
  EXPECT_EQ(command_run_script(table, "give %1 %5\r\nQUIT now\n# nothing\n\nx", arguments, 1 | 4), 5u);
  EXPECT_EQ(log, "give first %5;x;");

  log.clear();
  // A command outside the mask goes to the fallback just as an unknown one does, hence two
  // question marks before give.
  table.fallback = [](TokenLine&) { log += "?"; };
  table.fallback_mask = 8;
  EXPECT_EQ(command_run_script(table, "quit\nunknown\ngive", arguments, 9), 9u);
  EXPECT_EQ(log, "??give;");

  // Names may have up to 47 letters and the table holds 256 commands. A full table still takes a
  // new entry for a name it has, whatever its case.
  EXPECT_TRUE(command_table_set(table, {std::string(47, 'a'), write, 1}));
  EXPECT_FALSE(command_table_set(table, {std::string(48, 'b'), write, 1}));
  for (i32 i = 0; table.count < 256; ++i) command_table_set(table, {"command" + std::to_string(i), write, 1});
  EXPECT_FALSE(command_table_set(table, {"one more", write, 1}));
  EXPECT_TRUE(command_table_set(table, {"GIVE", write, 2})) << "it is there";
}

TEST(FrameRate, CountsTheLastSecond) {
  FrameRate counter;
  i32 rate = 0;
  // A sample every 20 ms makes 50 a second. The later jump to 60,000 ms must not let the old
  // samples count with the new.
  for (u32 ms = 5000; ms < 8000; ms += 20) rate = frame_rate_sample(counter, ms);
  EXPECT_EQ(rate, 50);
  frame_rate_sample(counter, 60'000);
  EXPECT_LE(frame_rate_sample(counter, 60'020), 51) << "a pause is no flood of frames";
}
