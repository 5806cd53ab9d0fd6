// The short switches and the language word that the game itself took on its command line.
#pragma once

#include <array>

#include "base/numbers.h"

namespace zq::app::command_line {

struct Switches {
  u32 direct_launch = 0;  // 1: straight into the menu, without movies
  u8 lobby_lock = 0;      // bit 0 locks the battle room's options
  u32 d_switch_flag = 0;  // a window instead of the full screen
  u32 l_switch_flag = 1;
  u8 s_switch_flag = 0;  // no sounds
  u8 w_switch_flag = 0;
  char unhandled_switch = 0;  // the reserved letter that nobody took
  std::array<char, 64> language{};
};

// What an extension sees of a switch: the rest of its word, and the words after it.
struct SwitchArguments {
  const char* rest = "";
  const char* (*next_token)(void* state) = nullptr;
  void* state = nullptr;
};

struct SwitchHandler {
  void* user_data = nullptr;
  int (*take)(void* user_data, char letter, const SwitchArguments* arguments, unsigned* flags) = nullptr;
  void (*reset)(void* user_data) = nullptr;
};

enum class ParseResult : u8 { parsed, r_switch, line_too_long, word_too_long, switch_not_taken };

ParseResult parse(const char* line, Switches& switches, const SwitchHandler* handler);
// Null when the line named no language.
const char* launch_language(const Switches& switches);
void set_l_switch_flag(Switches& switches, u32 value);

}  // namespace zq::app::command_line
