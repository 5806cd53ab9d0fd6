#include "ui/console/console.h"

#include <algorithm>
#include <utility>

#include "base/ascii.h"
#include "data/match-rules.h"

namespace zq::ui::console {
namespace {

Console* active = nullptr;

constexpr std::size_t longest_line = 271;
constexpr u32 display = display_group | local_echo;

u32 chat_groups(const Console& console) {
  const bool trusted = console.world->game_options & passphrase_given;
  return display | (trusted ? cheat_group | developer_group : 0u) | (console.session_cheats ? cheat_group : 0u);
}

}  // namespace

Console* console_active() { return active; }

bool console_init(Console& console, World& world, const ConsoleHost& host) {
  console = {};
  console.world = &world;
  console.host = host;
  console.commands.fallback = console_spawn_by_pattern;
  console.commands.fallback_mask = developer_group;
  return services::command_table_register(console.commands, console_commands());
}

void console_apply_rules(Console& console, const data::match_rules::MatchRules& rules) {
  const auto regroup = [&console](const char* name, u32 group) {
    for (const services::CommandRegistration& command : console_commands()) {
      if (command.name == name) services::command_table_set(console.commands, {name, command.handler, group});
    }
  };
  const u32 control = rules.console_ai_control_cheat_group.on ? cheat_group : developer_group;
  regroup("AI", control);
  regroup("Control", control);
  regroup("LOSType", rules.console_lostype_cheat_group.on ? u32{cheat_group} : display);
  if (rules.console_atm_amount.on) console.atm_amount = static_cast<f32>(rules.console_atm_amount.amount);
}

u32 console_execute(Console& console, std::string_view text, u32 groups) {
  console.line = text.substr(0, longest_line);
  services::TokenLine line;
  services::token_line_parse(line, console.line);
  Console* const outer = std::exchange(active, &console);
  const u32 ran = services::command_dispatch(console.commands, line, groups);
  active = outer;
  return ran;
}

u8 console_submit_chat_line(Console& console, std::string_view text, u8 mode) {
  while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  if (text.empty() || text.front() != '+') return mode;
  const u32 ran = console_execute(console, text.substr(1), chat_groups(console));
  if (ran & cheat_group) return to_everyone;
  return ran & local_echo ? u8{to_nobody} : mode;
}

void console_post(Console& console, const char* text, u8 colour) {
  if (console.host.post) console.host.post(console.host.user, text, colour);
}

bool console_name_matches(std::string_view name, std::string_view pattern) {
  // After a star, the place to go back to when what follows it doesn't fit.
  std::size_t at = 0, star = std::string_view::npos, after_star = 0;
  std::size_t next = 0;
  while (next < name.size()) {
    if (at < pattern.size() && pattern[at] == '*') {
      star = at++;
      after_star = next;
    } else if (at < pattern.size() && (pattern[at] == '?' || base::lower(pattern[at]) == base::lower(name[next]))) {
      ++at;
      ++next;
    } else if (star != std::string_view::npos) {
      at = star + 1;
      next = ++after_star;
    } else {
      return false;
    }
  }
  while (at < pattern.size() && pattern[at] == '*') ++at;
  return at == pattern.size();
}

}  // namespace zq::ui::console
