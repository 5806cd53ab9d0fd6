/*
 * Ties the console kept in runtime.console to the match that runs, and passes typed lines to it.
 * match_console sets it up when it meets a new world, with the program's own commands and the
 * match's rules, and renews the right to cheat at each call. run_console_line submits a line and
 * then carries the console's switches over to the match. The program's commands are handed only
 * their words, so they find the runtime through the active console.
 */
#include "app/match/console/match-console.h"

#include <algorithm>
#include <stdexcept>

#include "app/core/clocks/frame-clock.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/pacing/frame-stats-panel.h"
#include "app/match/console/console-host.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/settings/settings-state.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::app {
namespace {

using data::campaign::SessionKind;
using ui::services::TokenLine;

// --- Commands for what outlasts a match ---

Runtime& program() { return *static_cast<Runtime*>(ui::console::console_active()->host.user); }

// A number shows or hides them for now. Without one they are switched, and stay so the next time.
void switch_frame_stats(TokenLine& line) {
  // A typed negative number counts as no number, and so it switches and saves too.
  const i32 wanted = token_line_get_int(line, 1, -1);
  const bool shown = wanted < 0 ? !frame_clock(program()).stats_shown : wanted != 0;
  show_frame_stats(program(), shown);
  if (wanted < 0) save_frame_stats(program(), shown);
}

void toggle_profiling(TokenLine&) {
  bool& shown = console_displays(program()).profile_bars;
  shown = !shown;
}

void set_contour(TokenLine& line) {
  constexpr i32 most = 255;  // no ground is higher
  const auto units = [&line](i32 word, f64 fallback, i32 least) {
    const f64 height = token_line_get_double(line, word, fallback);
    // Fixed point with 256 parts to a unit: 0.75 becomes 192, and heights above 255 become 65280.
    // A negative height wraps in the u32, so -1 is kept as 4294967040.
    return static_cast<u32>(height > least ? static_cast<i32>(std::min<f64>(height, most) * 256) : least * 256);
  };
  constexpr u32 closest = 256;  // closer lines would run into each other, and be too many to draw
  const u32 interval = units(1, 0, 0);
  // 0 stays 0, while 0.5 gives 128 and is raised to 256.
  console_displays(program()).contour_interval = interval ? std::max(interval, closest) : 0;
  console_displays(program()).contour_phase = units(2, 0.75, -most);
}

constexpr u32 display = ui::console::display_group | ui::console::local_echo;
constexpr ui::services::CommandRegistration program_commands[] = {
    {"Stats", switch_frame_stats, display},
    {"Contour", set_contour, display},
    {"Profile", toggle_profiling, ui::console::developer_group}};

bool cheats_allowed(Runtime& runtime) {
  using sim::scenario::GameKind;
  const SessionKind session = match_session_kind(runtime);
  const GameKind kind = session == SessionKind::campaign      ? GameKind::campaign
                        : session == SessionKind::multiplayer ? GameKind::multiplayer
                                                              : GameKind::skirmish;
  return sim::scenario::session_cheats_allowed(kind, runtime.match->world, false);
}

}  // namespace

ui::console::Console* match_console(Runtime& runtime) {
  if (!runtime.match) return nullptr;
  ui::console::Console& console = runtime.console.make().console;
  // The world's address tells whether the console was set up for this match.
  if (console.world != &runtime.match->world) {
    if (!console_init(console, *runtime.view, console_host(runtime))) {
      throw std::runtime_error("the console's command table refused its own commands");
    }
    for (const auto& command : program_commands) {
      if (!command_table_set(console.commands, command)) {
        throw std::runtime_error("the console's command table refused " + std::string{command.name});
      }
    }
    console_apply_rules(console, runtime.match->rules_view().rules());
  }
  // Stands outside the set-up, so that it follows a change of the session or the world during the
  // match.
  console.session_cheats = cheats_allowed(runtime);
  return &console;
}

void release_match_console(MatchConsole* kept) {
  // Drops the world's address as well, so the next match gets a fresh set-up even if its world
  // lies at the same place. The displays are kept.
  if (kept) kept->console = {};
}

ConsoleDisplays& console_displays(Runtime& runtime) { return runtime.console.make().displays; }

u8 run_console_line(Runtime& runtime, std::string_view text, u8 chat_mode) {
  ui::console::Console* console = match_console(runtime);
  // Without a match the line isn't read, and the mode comes back unchanged.
  if (!console) return chat_mode;
  const u8 hearers = console_submit_chat_line(*console, text, chat_mode);
  // Must follow the submission, since the line may have changed a switch.
  apply_console_switches(runtime);
  return hearers;
}

void apply_console_switches(Runtime& runtime) {
  // The match is tested first, which also means that match_console can't answer null below.
  if (runtime.match && runtime.match->scenery->effects)
    runtime.match->scenery->effects->particles_off = match_console(runtime)->sfx_flag;
}

void console_post_message(Runtime& runtime, std::string_view text, u8 kind) {
  post_match_message(runtime, text, kind, 0, no_player);
  runtime.state.status_text = text;
  // Set after the text, and only for one shorter than a line of the log.
  runtime.state.status_text.in_log = text.size() < sim::messages::line_bytes;
}

SessionKind match_session_kind(Runtime& runtime) {
  // Asked before the network flags, so a campaign counts as one even when they are set.
  if (campaign_state(runtime).session_active) return SessionKind::campaign;
  const bool network = (current_extension_state(runtime) & (network_session | network_match)) != 0;
  return network ? SessionKind::multiplayer : SessionKind::skirmish;
}

}  // namespace zq::app
