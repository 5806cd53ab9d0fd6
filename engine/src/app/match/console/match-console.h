// Match console: the console of the match that runs, and what outlasts it.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "data/campaigns/campaign.h"
#include "ui/console/console.h"
#include "ui/services/frame-rate.h"
#include "view/messages.h"

namespace zq::app {

class Runtime;

// What commands have switched on stays so in the next match.
struct ConsoleDisplays {
  bool profile_bars = false;
  u32 contour_interval = 0, contour_phase = 0;  // in 1/256 of a height unit; interval 0: no lines
  std::optional<std::array<f32, 3>> light;      // on models
};

struct DebugGridState;

struct MatchConsole {
  ui::console::Console console;
  ConsoleDisplays displays;
  ui::services::FrameRate frame_rate;  // for the line of the debug keys
  std::shared_ptr<DebugGridState> grid;
  std::string return_label;  // of the last match that was begun
};

ui::console::Console* match_console(Runtime&);  // null without a match
void release_match_console(MatchConsole*);      // with its match
ConsoleDisplays& console_displays(Runtime&);

// Runs the line if it is a command; answers who is to hear it.
u8 run_console_line(Runtime&, std::string_view text, u8 chat_mode);
void apply_console_switches(Runtime&);  // after commands have run: brings into the match what they have set

// Into the log of the match, without a sound, and as the status text.
void console_post_message(Runtime&, std::string_view text, u8 kind = sim::messages::news);

data::campaign::SessionKind match_session_kind(Runtime&);

}  // namespace zq::app
