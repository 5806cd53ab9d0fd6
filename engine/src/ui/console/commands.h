// The console's commands by group, and what their handlers have in common. Word 0 of a line is the command itself.
#pragma once

#include <span>

#include "ui/console/console.h"
#include "view/messages.h"

namespace zq::ui::console {

using services::CommandRegistration;
using services::TokenLine;

std::span<const CommandRegistration> option_commands();
std::span<const CommandRegistration> cheat_commands();
std::span<const CommandRegistration> developer_commands();
std::span<const CommandRegistration> computer_script_commands();
void console_spawn_by_pattern(TokenLine& line);  // for words that name no command

// Of the command that is running.
inline Console& here() { return *console_active(); }
inline World& world() { return *here().world; }
inline WorldView& view() { return *here().view; }

// Calls one of the host's functions when it is there.
template <class Answer, class... Parameters, class... Arguments>
Answer ask(Answer (*ConsoleHost::*function)(void*, Parameters...), Arguments&&... arguments) {
  const ConsoleHost& host = here().host;
  return host.*function ? (host.*function)(host.user, arguments...) : Answer();
}

inline void save_options() { ask(&ConsoleHost::options_changed); }

inline void reply(const std::string& words) { console_post(here(), words.c_str(), sim::messages::news); }

inline i32 number(const TokenLine& line, i32 word, i32 fallback = 0) {
  return token_line_get_int(line, word, fallback);
}
inline std::string_view text(const TokenLine& line, i32 word) { return token_line_get(line, word, ""); }

inline u8 number_of(const Player& player) { return static_cast<u8>(&player - world().players); }
inline PlayerSetupInfo* setup_of(const Player& player) {
  return player.setup_index - 1 < std::size(world().setups) ? &world().setups[player.setup_index - 1] : nullptr;
}

template <u16 bit>
void flip_option(TokenLine&) {
  world().game_options ^= bit;
}

}  // namespace zq::ui::console
