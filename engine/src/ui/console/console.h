// Console: lines that begin with "+" in the chat are commands, if the match allows them.
#pragma once

#include <string>
#include <string_view>

#include "sim/match-runtime/legacy-records.h"
#include "ui/services/command-table.h"

namespace zq::data::match_rules {
struct MatchRules;
}

namespace zq::ui::console {

// Who may use a command. A bit for each group.
enum Group : u32 {
  display_group = 1,
  cheat_group = 2,      // where the match allows cheats, and after the passphrase
  developer_group = 4,  // after the passphrase
  local_echo = 16       // no right: only who typed it sees the line
};

// Who hears a line of the chat.
enum ChatMode : u8 { to_everyone, to_allies, to_enemies, to_chosen, to_nobody };

// Bits of `World::game_options` that only the console knows.
constexpr u16 passphrase_given = 2, clock_shown = 64;

// What the console asks of the program. Each may be missing.
struct ConsoleHost {
  void* user = nullptr;
  void (*options_changed)(void* user) = nullptr;  // of the player, in the match's records
  void (*post)(void* user, const char* text, u8 colour) = nullptr;
  void (*drop_model_images)(void* user) = nullptr;
  void (*set_model_light)(void* user, i32 x, i32 y, i32 z) = nullptr;
  void (*apply_gamma)(void* user, f32 factor) = nullptr;
  void (*reset_sight)(void* user, bool clear_mapping) = nullptr;
  void (*flip_sound_3d)(void* user) = nullptr;
  void (*flip_novelty_voice)(void* user) = nullptr;
  void (*destroy_units_of_player)(void* user, u8 player) = nullptr;
  void (*scenario_off)(void* user) = nullptr;
  void (*spawn_unit)(void* user, u8 player, u16 type, const FixedVec3& position) = nullptr;
  void (*meteor_strike)(void* user) = nullptr;
  void (*burn_features)(void* user) = nullptr;
  void (*player_status_changed)(void* user) = nullptr;  // what the local player shares
  void (*give)(void* user, u8 player, f32 amount, bool metal) = nullptr;
};

struct Console {
  World* world = nullptr;
  ConsoleHost host;
  services::CommandTable commands;
  std::string line;             // run last, without its "+"
  bool session_cheats = false;  // this kind of match allows cheats
  f32 atm_amount = 1000;        // what "ATM" adds
};

// The console whose command is running.
Console* console_active();

// False when the table refused a command.
bool console_init(Console& console, World& world, const ConsoleHost& host);
void console_apply_rules(Console& console, const data::match_rules::MatchRules& rules);

// Answers the groups of the command that ran, 0 for none.
u32 console_execute(Console& console, std::string_view text, u32 groups);
// Runs the line if it is a command; answers who is to hear it. Cheats are heard by everyone.
u8 console_submit_chat_line(Console& console, std::string_view text, u8 mode);

void console_post(Console& console, const char* text, u8 colour);

// "*" stands for any letters and "?" for one; case doesn't matter.
bool console_name_matches(std::string_view name, std::string_view pattern);

// The commands, in the order of their groups.
std::span<const services::CommandRegistration> console_commands();
void console_spawn_by_pattern(services::TokenLine& line);  // for words that name no command

}  // namespace zq::ui::console
