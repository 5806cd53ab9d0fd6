/*
 * Turns command lines into Options and checks both the values that come out and the exact text of
 * refusals. Two helpers carry the tests: parse() splits a line into an argument vector and calls
 * the real parser, and refusal() runs parse() and gives back the exception's text. An extension
 * can be handed to either of them to claim options that the program doesn't know.
 */
#include "app/core/options/options.h"

#include <gtest/gtest.h>

#include <sstream>
#include <string>
#include <vector>

#include "app/core/extensions/extension.h"
#include "app/core/options/parse-options.h"

using namespace zq::app;

namespace {

Options parse(const std::string& line, const Extension& extension = {}) {
  // The first word takes the place of the program's name, as in main().
  std::vector<std::string> words{"zaqmire"};
  std::istringstream stream{line};
  // Splitting at blanks can't yield an empty argument, so the word EMPTY stands for one.
  for (std::string word; stream >> word;) words.push_back(word == "EMPTY" ? "" : word);
  std::vector<char*> arguments;
  // The pointers lead into the strings of words, so that vector must be complete before the first
  // is taken and must not grow afterwards.
  for (std::string& word : words) arguments.push_back(word.data());
  return parse_options(static_cast<int>(arguments.size()), arguments.data(), extension);
}

std::string refusal(const std::string& line, const Extension& extension = {}) {
  try {
    parse(line, extension);
    // A line that passes gives this word, so a refusal that no longer happens shows up as a
    // mismatch in the tables.
    return "accepted";
  } catch (const std::exception& error) {
    return error.what();
  }
}

}  // namespace

TEST(Options, RefuseWithTheirOwnLine) {
  // Several values lie just past their limit: 10000001 frames, 29 frames a second, 33 threads.
  // Numbers must be used up to their last character, so 1.5x fails, and nan is no positive number.
  // Where a line has two faults, the table fixes which is told: with both a resolution and a seed
  // beside a render script, it is the resolution.
  const struct {
    const char* line;
    const char* refusal;
  } cases[] = {
      {"--game-dir", "--game-dir requires a value"},
      {"--game-dir EMPTY", "--game-dir requires a value"},
      {"--check-continuous-motion", "--check-continuous-motion requires a value"},
      {"--nonsense", "unknown option: --nonsense"},
      {"-d -r", "-r registers the game for multiplayer, which this game does not need"},
      {"-C", "-C is not handled by this build"},
      {"--frames 10000001", "frame counts must be integers from 0 through 10,000,000"},
      {"--max-fps 29", "--max-fps expects 0 for no limit, or frames a second from 30 through 1000"},
      {"--resolution 800X600", "--resolution expects WIDTHxHEIGHT"},
      {"--zoom 1.5x", "--zoom expects a positive number"},
      {"--zoom nan", "--zoom expects a positive number"},
      {"--draw-threads 33", "--draw-threads expects threads from 1 through 32"},
      {"--render-script a --stills 10,10",
       "--stills expects frame numbers from 0, in increasing order, separated by commas"},
      {"--render-script a --chunks 5-2",
       "--chunks expects A-B or A: chunk numbers from 0, the first not after the last"},
      {"--render-fault create@5", "--render-fault create acts at start-up and takes no frame"},
      {"--hardware-acceleration=", "--hardware-acceleration takes off, basic or full"},
      {"--no-hardware-acceleration --hardware-acceleration",
       "--hardware-acceleration and --no-hardware-acceleration cannot be used together"},
      {"--campaign x", "--campaign and --mission are used together"},
      {"--restart-at 5", "--restart-at needs --campaign and --mission"},
      {"--match-ticks 5 --frame-rate 30 --load x", "--frame-rate draws a headless skirmish of --match-ticks ticks"},
      {"--render-script x --seed 1", "--render-script cannot be used with --seed"},
      {"--render-script x --zoom 1.5", "--render-script cannot be used with --zoom"},
      {"--render-script x --resolution 8x8 --seed 1",
       "--render-script takes the frame size from the script, not from --resolution"},
      {"--check-game-files --game-dir x", "--check-game-files cannot be used with --game-dir"},
      {"--game-files-expect resumed", "--game-files-expect needs --check-game-files"},
      {"--check-continuous-motion a --continuous-motion-output b --continuous-motion-phase verify --stage c",
       "continuous motion requires an exclusive diagnostic run"},
      {"--check-continuous-motion a --continuous-motion-output --check-x",
       "continuous motion cannot combine other diagnostic routes"},
      {"--choose-game-dir --game-dir x", "--choose-game-dir and --game-dir cannot be used together"},
  };
  for (const auto& c : cases) EXPECT_EQ(refusal(c.line), c.refusal) << c.line;
}

TEST(Options, DeriveWhoWatchesAndHowTimeRuns) {
  // Wherever a run is unattended here, it also loses the full screen, but the fixed clock is a
  // matter of its own: --frames 3 has nobody watching and still runs by the real clock. Of the
  // attended lines only -d gives up the full screen, and --full-screen brings it back. A zoom of 1
  // may stand beside a render script, while 1.5 is refused in the table above.
  const struct {
    const char* line;
    bool unattended, fixed_clock, full_screen, skip_intro;
  } cases[] = {
      {"", false, false, true, false},
      {"-d", false, false, false, false},
      {"-d --full-screen", false, false, true, false},
      {"--resolution 800x600", false, false, true, false},
      {"--frames 3", true, false, false, false},
      {"--headless-check", true, true, false, false},
      {"--windowless-control", true, false, false, true},
      {"--check-game-files", true, false, false, false},
      {"--check-unit-playout", true, true, false, true},
      {"--render-script x --zoom 1", true, true, false, true},
      {"a-mod.ZQMOD", false, false, true, true},
  };
  for (const auto& c : cases) {
    const Options options = parse(c.line);
    EXPECT_EQ(options.unattended, c.unattended) << c.line;
    EXPECT_EQ(options.fixed_clock, c.fixed_clock) << c.line;
    EXPECT_EQ(options.full_screen, c.full_screen) << c.line;
    EXPECT_EQ(options.skip_intro, c.skip_intro) << c.line;
  }
  EXPECT_EQ(parse("--showcase skirmish-battle").seed, 1u);
  EXPECT_EQ(parse("--check-game-files").frames, 30u);
  // The word after --mod is its value even if it looks like an option, so the intro isn't skipped
  // by it.
  EXPECT_EQ(parse("--mod --skip-intro").mod_file, "--skip-intro");
  // Both options fill the same field, and the later one wins.
  EXPECT_EQ(parse("--mod-dir a --content-overlay b").mod_dir, "b");
  EXPECT_STREQ(parse("-d english").switches.language.data(), "english");
}

TEST(Options, AreOfferedToExtensionsWhenUnknown) {
  Extension extension;
  extension.take_option = [](void*, const char* argument, const OptionValues& values, unsigned& flags) {
    // Returning false hands the word back, and the parser then refuses it as unknown, as with
    // --join below.
    if (std::string{"--host"} != argument) return false;
    // The extension has no text for a missing value; that refusal comes from the program's side of
    // next(). What the extension throws itself reaches the caller unchanged, as with "no such
    // host".
    if (std::string{"bad"} == values.next(values.user_data)) throw std::runtime_error("no such host");
    // The flags are the extension's way to alter the derived options: option_automated makes the
    // run unattended.
    flags = option_skips_intro | option_automated;
    return true;
  };
  EXPECT_TRUE(parse("--host here --mute", extension).unattended);
  EXPECT_EQ(refusal("--host", extension), "--host requires a value");
  EXPECT_EQ(refusal("--host bad", extension), "no such host");
  EXPECT_EQ(refusal("--join x", extension), "unknown option: --join");
}
