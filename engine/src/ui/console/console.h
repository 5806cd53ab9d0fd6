// Console: lines that begin with "+" in the chat are commands, if the match allows them.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "ui/console/console-host.h"
#include "ui/services/command-table.h"
#include "view/world-view.h"

namespace zq::data::match_rules {
struct MatchRules;
}

namespace zq::ui::console {

// Who may use a command. A bit for each group.
enum Group : u32 {
  display_group = 1,
  cheat_group = 2,      // where the match allows cheats, and after the passphrase
  developer_group = 4,  // after the passphrase
  script_group = 8,     // never from the chat
  local_echo = 16,      // no right: only who typed it sees the line
  every_group = ~0u
};

// Who hears a line of the chat.
enum ChatMode : u8 { to_everyone, to_allies, to_enemies, to_chosen, to_nobody };

using namespace game_option;
// Bits of `WorldView::match_flags`.
constexpr u16 info_words = 1, debug_keys_on = 2, match_over = 4, match_won = 0x10, won_by_word = 0x20,
              lost_by_word = 0x40;

// Frames of the match that are written to numbered files.
struct Film {
  bool running = false;
  std::string folder;
  u32 next_tick = 0;
};

struct Console {
  World* world = nullptr;
  WorldView* view = nullptr;
  ConsoleHost host;
  services::CommandTable commands;
  std::string line;             // run last, without its "+"
  bool session_cheats = false;  // this kind of match allows cheats
  bool sfx_flag = false;        // no new particles
  u8 debug_grid_mode = 0;       // 0 off, to 4
  Film film;

  u32 script_depth = 0;
  bool ai_plan_match = false;  // the "weight" and "limit" lines of a script count

  // As the rules have them.
  f32 atm_amount = 1000;                        // what "ATM" adds
  bool key_remaps = false;                      // F10 and Insert are debug keys, the backslash isn't
  std::array<u8, 3> difficulty_kinds{0, 1, 2};  // what plans call each difficulty: easy, medium or hard
};

// The console whose command is running.
Console* console_active();

// False when the table refused a command.
bool console_init(Console& console, WorldView& view, const ConsoleHost& host);
void console_apply_rules(Console& console, const data::match_rules::MatchRules& rules);

// Answers the groups of the command that ran, 0 for none.
u32 console_execute(Console& console, std::string_view text, u32 groups);
u32 console_chat_mask(const Console& console);  // the groups that the chat may use now
// Runs the line if it is a command; answers who is to hear it. Cheats are heard by everyone.
u8 console_submit_chat_line(Console& console, std::string_view text, u8 mode);
// A file of lines in "debugdat", which may use every command. False when there is none of that name.
bool console_run_debug_script(Console& console, std::string_view name, const services::TokenLine& arguments);

void console_post(Console& console, const char* text, u8 kind);  // of message
std::string output_directory(const Console& console);            // of screenshots, films and posters
Player* live_player(World& world, i32 number);                   // null for one who doesn't take part

// "*" stands for any letters and "?" for one; case doesn't matter.
bool console_name_matches(std::string_view name, std::string_view pattern);

}  // namespace zq::ui::console
