/*
 * Runs typed lines and scripts as commands against one console's table. console_init must come
 * first, as it resets the console and fills the table; console_apply_rules then moves some
 * commands to other groups. A chat line passes from console_submit_chat_line through
 * console_execute to a handler, which finds its console through console_active. That pointer is
 * set just while an Activation lives.
 */
#include "ui/console/console.h"

#include <algorithm>
#include <utility>

#include "base/ascii.h"
#include "data/match-rules.h"
#include "ui/console/commands.h"
#include "view/world-view.h"

namespace zq::ui::console {
namespace {

Console* active = nullptr;

constexpr std::size_t longest_line = 271;
constexpr u32 display = display_group | local_echo;

// A command may run a script, whose lines are commands again.
class Activation {
 public:
  // Remembers the outer console and puts it back at the end, so a handler can go on after a nested
  // script.
  explicit Activation(Console& console) : outer_(std::exchange(active, &console)) {}
  Activation(const Activation&) = delete;
  Activation& operator=(const Activation&) = delete;
  ~Activation() { active = outer_; }

 private:
  Console* outer_;
};

void regroup(Console& console, std::span<const CommandRegistration> commands, std::string_view name, u32 group) {
  // The name must be in the given list, because the entry found is used without a test.
  const auto command = std::ranges::find(commands, name, &CommandRegistration::name);
  services::command_table_set(console.commands, {name, command->handler, group});
}

}  // namespace

Console* console_active() { return active; }

bool console_init(Console& console, WorldView& view, const ConsoleHost& host) {
  console = {};
  console.world = &view.world;
  console.view = &view;
  console.host = host;
  console.commands.fallback = console_spawn_by_pattern;
  // Unknown words reach the spawning fallback only where the developer group is allowed.
  console.commands.fallback_mask = developer_group;
  bool all = true;
  for (const auto commands : {option_commands(), cheat_commands(), developer_commands(), computer_script_commands()}) {
    // The call stands before the &&, so later groups are still registered after one has failed.
    all = services::command_table_register(console.commands, commands) && all;
  }
  // Comes last, so that an extension finds the built-in commands already in the table.
  if (host.console_ready) host.console_ready(host.ready_user, console);
  return all;
}

void console_apply_rules(Console& console, const data::match_rules::MatchRules& rules) {
  const u32 control = rules.console_ai_control_cheat_group.on ? cheat_group : developer_group;
  regroup(console, developer_commands(), "AI", control);
  regroup(console, developer_commands(), "Control", control);
  regroup(console, option_commands(), "LOSType", rules.console_lostype_cheat_group.on ? u32{cheat_group} : display);
  console.atm_amount = rules.console_atm_amount.on ? static_cast<f32>(rules.console_atm_amount.amount) : 1000;
  console.key_remaps = rules.console_key_remaps.on;
  std::ranges::copy(rules.ai_difficulty_names.names, console.difficulty_kinds.begin());
}

u32 console_execute(Console& console, std::string_view text, u32 groups) {
  // Anything past 271 characters is dropped before parsing.
  console.line = text.substr(0, longest_line);
  TokenLine line;
  services::token_line_parse(line, console.line);
  const Activation activation{console};
  return services::command_dispatch(console.commands, line, groups);
}

u32 console_chat_mask(const Console& console) {
  const bool trusted = console.world->game_options & passphrase_given;
  // The passphrase opens both groups, while a session with cheats opens the cheat group alone.
  return display | (trusted ? cheat_group | developer_group : 0u) | (console.session_cheats ? cheat_group : 0u);
}

u8 console_submit_chat_line(Console& console, std::string_view text, u8 mode) {
  while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  if (text.empty() || text.front() != '+') return mode;
  const u32 ran = console_execute(console, text.substr(1), console_chat_mask(console));
  // Tested before the echo, so a line that ran a cheat is heard by everyone. If neither bit is
  // set, the caller's mode stands.
  if (ran & cheat_group) return to_everyone;
  return ran & local_echo ? u8{to_nobody} : mode;
}

bool console_run_debug_script(Console& console, std::string_view name, const TokenLine& arguments) {
  constexpr u32 deepest = 8;  // a script may name itself
  // Depths 0 to 7 may start a script, so the ninth nested one is refused and a script that names
  // itself comes to an end.
  if (!console.host.read_text_file || console.script_depth == deepest) return false;
  const auto script = console.host.read_text_file(console.host.user, "debugdat\\" + std::string{name} + ".txt");
  if (!script) return false;
  // Commands in the script may move the pointer, so it is put back afterwards.
  const FixedVec3 cursor = console.view->pointer_position;
  const Activation activation{console};
  ++console.script_depth;
  // Script lines run with every group allowed, whatever the chat mask would permit.
  services::command_run_script(console.commands, *script, arguments, every_group);
  --console.script_depth;
  console.view->pointer_position = cursor;
  return true;
}

std::string output_directory(const Console& console) {
  return console.host.output_directory ? console.host.output_directory(console.host.user) : "";
}

Player* live_player(World& world, i32 number) {
  // As unsigned, -1 becomes 4294967295, so one comparison rejects both ends.
  if (static_cast<u32>(number) >= player_count) return nullptr;
  Player& player = world.players[number];
  const bool played = player.controller >= controller::human && player.controller <= controller::remote;
  return player.active && played && player.player_id != no_player ? &player : nullptr;
}

void console_post(Console& console, const char* text, u8 kind) {
  if (console.host.post) console.host.post(console.host.user, text, kind);
}

// Ignores case; a star stands for any run of characters, even none, and a question mark for
// exactly one.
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
      // Lets the last star take one more character and tries again. For "*ab" and "aab" the b
      // fails first, then the star takes one a and the rest fits.
      at = star + 1;
      next = ++after_star;
    } else {
      return false;
    }
  }
  while (at < pattern.size() && pattern[at] == '*') ++at;
  // The name is used up here, so only stars may be left in the pattern.
  return at == pattern.size();
}

}  // namespace zq::ui::console
