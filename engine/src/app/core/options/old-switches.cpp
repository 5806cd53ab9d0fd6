/*
 * Reads a command line of one-letter switches and bare words into `Switches`. `parse` copies the
 * line and cuts the copy into words in place, with `position` marking what is still unread. A
 * letter it doesn't know itself goes to the handler, which may pull further words from that same
 * position. A bare word is taken as the language.
 */
#include "app/core/options/old-switches.h"

#include <cstring>
#include <string>
#include <string_view>

namespace zq::app::command_line {
namespace {

constexpr std::size_t longest_line = 4095;
// One less than the size of `Switches::language`, which leaves room for the closing null.
constexpr std::size_t longest_word = 63;

// Switches of the game's own debugging builds; they never did anything for players.
constexpr std::string_view kDebugHeapSwitches[] = {"-memfussy",
                                                   "-memnofussy",
                                                   "-memfrontalign",
                                                   "-gonzo",
                                                   "-memset",
                                                   "-memnoset",
                                                   "-fpufussy",
                                                   "-fpunofussy",
                                                   "-dprinton",
                                                   "-dprintoff",
                                                   "-dprintfile",
                                                   "-memorystatus",
                                                   "-performancestatus",
                                                   "-disableimagehlp",
                                                   "-enableimagehlp",
                                                   "-disableimagehlplines",
                                                   "-enableimagehlplines",
                                                   "-debughelper",
                                                   "-debughelperold",
                                                   "-saveresources",
                                                   "-assertmethod"};
// One of these letters that the handler doesn't take ends the parse; other unknown letters are
// ignored.
constexpr std::string_view kReservedSwitches = "cehnpty";
constexpr std::string_view kLockWord = "lock";

char lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }

// Only `word` is folded to lower case, so `start` must be in lower case already.
bool begins_with(std::string_view word, std::string_view start) {
  if (word.size() < start.size()) return false;
  for (std::size_t i = 0; i < start.size(); ++i) {
    if (lower(word[i]) != start[i]) return false;
  }
  return true;
}

// Matches by prefix, so "-gonzo1" is dropped too. Without this test "-dprinton" would act as the
// switch d and "-saveresources" as s.
bool debug_switch(std::string_view word) {
  for (const std::string_view known : kDebugHeapSwitches) {
    if (begins_with(word, known)) return true;
  }
  return false;
}

// The next word after `position`, ended in place; null at the end of the line.
char* next_word(char*& position) {
  position += std::strspn(position, " \t");
  if (*position == '\0') return nullptr;
  char* word = position;
  position += std::strcspn(position, " \t");
  // Stepping over the new null lets the next call go on from there. At the end of the line
  // `position` stays on the null, so later calls return null too.
  if (*position != '\0') *position++ = '\0';
  return word;
}

// `state` is the address of the position that `parse` reads from, so a word the handler takes is
// not read again as a switch.
const char* next_token(void* state) { return next_word(*static_cast<char**>(state)); }

// False when a reserved letter found no taker.
bool take_letter(const char* word, char*& position, Switches& switches, const SwitchHandler* handler) {
  const char letter = lower(word[1]);
  unsigned flags = 0;
  const SwitchArguments arguments{word + 2, next_token, &position};
  if (handler && handler->take && handler->take(handler->user_data, letter, &arguments, &flags) != 0) {
    if (flags & 1) switches.direct_launch = 1;
    return true;
  }
  if (kReservedSwitches.find(letter) == std::string_view::npos) return true;
  // Kept as typed, not in lower case.
  switches.unhandled_switch = word[1];
  return false;
}

}  // namespace

// Only `direct_launch` is cleared; the other members keep what they held before the call. A
// failure part-way leaves the switches read so far applied. `line` must not be null.
ParseResult parse(const char* line, Switches& switches, const SwitchHandler* handler) {
  std::string copy = line;
  if (copy.size() > longest_line) return ParseResult::line_too_long;
  switches.direct_launch = 0;
  if (handler && handler->reset) handler->reset(handler->user_data);

  char* position = copy.data();
  while (const char* word = next_word(position)) {
    if (word[0] != '-' && word[0] != '/') {
      const std::size_t length = std::strlen(word);
      if (length > longest_word) return ParseResult::word_too_long;
      // The length check makes the word fit with its null. A later bare word replaces an earlier
      // one.
      std::memcpy(switches.language.data(), word, length + 1);
      continue;
    }
    if (word[1] == '\0' || debug_switch(word)) continue;
    switch (lower(word[1])) {
      case 'b':
        // Equal lengths and a matching start compare the whole word in either case: "-block" and
        // "/BLOCK" set the bit, "-blocks" doesn't.
        if (std::strlen(word + 2) == kLockWord.size() && begins_with(word + 2, kLockWord)) switches.lobby_lock |= 1;
        break;
      case 'd':
        switches.d_switch_flag = 1;
        break;
      case 'l':
        switches.l_switch_flag = 0;
        break;
      case 'r':
        // The rest of the line stays unread.
        return ParseResult::r_switch;
      case 's':
        switches.s_switch_flag = 1;
        break;
      case 'w':
        switches.s_switch_flag = switches.w_switch_flag = 1;
        break;
      default:
        if (!take_letter(word, position, switches, handler)) return ParseResult::switch_not_taken;
    }
  }
  return ParseResult::parsed;
}

const char* launch_language(const Switches& switches) {
  return switches.language[0] ? switches.language.data() : nullptr;
}

// Not called by the engine.
void set_l_switch_flag(Switches& switches, u32 value) { switches.l_switch_flag = value; }

}  // namespace zq::app::command_line
