/*
 * Feeds whole command lines to the parser of the old switches and compares the result code with
 * the fields it filled. Plain words become the language, and letters the parser doesn't know are
 * offered to a handler if there is one. Fields set before a refusal keep their values, so the
 * tables check them for refused lines as well.
 */
#include "app/core/options/old-switches.h"

#include <gtest/gtest.h>

#include <string>

using namespace zq::app::command_line;

TEST(OldSwitches, AreReadAsTheGameReadThem) {
  // A word may have 63 characters; the 64th makes it too long.
  const std::string longest(63, 'x');
  const struct {
    std::string line;
    ParseResult result;
    unsigned d, s, w, lock;
    std::string language;
  } cases[] = {
      {"", ParseResult::parsed, 0, 0, 0, 0, ""},
      {"/D -s german", ParseResult::parsed, 1, 1, 0, 0, "german"},
      {"-w french -BLOCK spanish", ParseResult::parsed, 0, 1, 1, 1, "spanish"},
      {"-blocked -b -dprinton -MEMSET /memset -", ParseResult::parsed, 0, 0, 0, 0, ""},
      {"-d -r -s", ParseResult::r_switch, 1, 0, 0, 0, ""},
      {"-d -C", ParseResult::switch_not_taken, 1, 0, 0, 0, ""},
      {longest, ParseResult::parsed, 0, 0, 0, 0, longest},
      {longest + "x", ParseResult::word_too_long, 0, 0, 0, 0, ""},
      {std::string(4096, ' '), ParseResult::line_too_long, 0, 0, 0, 0, ""},
  };
  // Letters count in either case and after either sign, but a switch must match as a whole word:
  // -BLOCK locks, while -blocked and -b do nothing. The last plain word wins, so french gives way
  // to spanish. Reading stops at -r, which is why the -s after it leaves its flag at 0.
  for (const auto& c : cases) {
    Switches switches;
    EXPECT_EQ(parse(c.line.c_str(), switches, nullptr), c.result) << c.line;
    EXPECT_EQ(switches.d_switch_flag, c.d) << c.line;
    EXPECT_EQ(switches.s_switch_flag, c.s) << c.line;
    EXPECT_EQ(switches.w_switch_flag, c.w) << c.line;
    EXPECT_EQ(switches.lobby_lock, c.lock) << c.line;
    EXPECT_EQ(switches.language.data(), c.language) << c.line;
  }
}

TEST(OldSwitches, LetAnExtensionTakeLettersAndTheWordsAfterThem) {
  const SwitchHandler handler{nullptr,
                              [](void*, char letter, const SwitchArguments* arguments, unsigned* flags) {
                                if (letter != 'n') return 0;
                                // Taking the next word here swallows the -r, which would otherwise
                                // end the parse with r_switch. The letter arrives in lower case
                                // although the line says -N.
                                arguments->next_token(arguments->state);
                                *flags = 1;
                                return 1;
                              },
                              nullptr};
  Switches switches;
  EXPECT_EQ(parse("-N -r german", switches, &handler), ParseResult::parsed);
  EXPECT_EQ(switches.direct_launch, 1u);
  EXPECT_STREQ(launch_language(switches), "german");
}
