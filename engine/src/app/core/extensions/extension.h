// Extensions: optional features that the program runs without, each a table of hooks.
#pragma once

#include "app/core/extensions/hook.h"
#include "base/numbers.h"

namespace zq {
struct Player;
struct Surface;
struct World;
}  // namespace zq
namespace zq::present {
class GafSprites;
}
namespace zq::sim::messages {
struct Hooks;
}
namespace zq::ui::console {
struct ConsoleHost;
}
namespace zq::ui::frontend_state {
struct StateHandler;
}
namespace zq::ui::hud {
struct TeamPanelHost;
}

namespace zq::app {

class Runtime;
struct MatchOverlay;
struct ScreenRegistry;
namespace command_line {
struct SwitchHandler;
}

enum class ExtensionText : u8 { usage_first, usage_second, usage_third, after_usage, r_switch_error };
enum class RunPhase { before_all, after_director_checks, after_terminal_session };
enum class FrameStage { network, replay };
enum class MatchEvent : u8 { finished_kept, torn_down, left, endgame_started, endgame_released, watching };

// Bits of the `state` hook's answer.
enum ExtensionState : unsigned { network_session = 1, network_match = 2, replaying = 4, watching_only = 8 };
// Bits that a taken option sets.
enum OptionFlag : unsigned { option_headless = 1, option_skips_intro = 2, option_automated = 4 };

struct OptionValues {
  void* user_data = nullptr;
  const char* (*next)(void* user_data) = nullptr;  // throws when no value follows
};

struct FrontendEntry {
  const char* first = nullptr;
  const char* nickname = nullptr;  // overrides the player's own
};

struct RecordingStatus {
  u32 tick = 0;
  bool finished = false, clean = false;
  bool paced = false;  // the periodic records came at the spacing that the recording states
  u32 errors = 0;
  const char* last_error = nullptr;  // good until the next step
};

struct ReplayHooks {
  void* user_data = nullptr;
  Hook<"step", bool()> step;  // one tick; false when the replay cannot go on
  Hook<"status", void(RecordingStatus&)> status;
  Hook<"close", void()> close;
};

struct RecordingInput {
  const char* name = nullptr;
  const u8* bytes = nullptr;
  u64 size = 0;
  bool strict_units = false;  // refuse when its unit definitions differ from the loaded ones
};

struct RecordingInfo {
  u32 value = 0;     // the tick at which it ends, 0 when it does not say
  u64 duration = 0;  // milliseconds
  u8 viewer = 0;
  u8 player_count = 0;
  bool units_differ = false;
};

// The arguments of each hook follow `user_data`.
struct Extension {
  void* user_data = nullptr;
  Hook<"take_option", bool(const char* argument, const OptionValues& values, unsigned& flags)> take_option;
  Hook<"check_options", void()> check_options;
  Hook<"switch_handler", const command_line::SwitchHandler*()> switch_handler;
  Hook<"text", const char*(ExtensionText kind)> text;
  Hook<"startup", void(Runtime&)> startup;
  Hook<"register_screens", void(ScreenRegistry*)> register_screens;
  Hook<"ready", void(Runtime&)> ready;
  Hook<"frontend_entry", void(FrontendEntry&)> frontend_entry;
  Hook<"frontend_states", void(ui::frontend_state::StateHandler&)> frontend_states;
  Hook<"run_mode", bool(Runtime&, RunPhase, int& exit_code)> run_mode;
  Hook<"start_scene", bool(Runtime&)> start_scene;
  Hook<"shutdown", void(Runtime&)> shutdown;
  Hook<"select_multiplayer", u8(Runtime&)> select_multiplayer;
  Hook<"frontend_game", World*()> frontend_game;
  Hook<"keep_stored_password", bool()> keep_stored_password;
  Hook<"check_multiplayer_menu", void(Runtime&)> check_multiplayer_menu;
  Hook<"state", unsigned(const Runtime&)> state;
  Hook<"frame", void(Runtime&, FrameStage)> frame;
  Hook<"simulation_step", bool(Runtime&)> simulation_step;
  Hook<"outcome_ready", bool(Runtime&)> outcome_ready;
  Hook<"match_game", void(World&)> match_game;
  Hook<"match_event", void(Runtime&, MatchEvent)> match_event;
  Hook<"disconnect_text", const char*(u8 reason)> disconnect_text;
  Hook<"give_resources", bool(Runtime&, u8 from_player, u8 to_player, f32 amount, bool metal)> give_resources;
  Hook<"message_hooks", void(Runtime&, sim::messages::Hooks&)> message_hooks;
  Hook<"player_gone", bool(Runtime&, World&, const Player&)> player_gone;
  Hook<"console_host", void(Runtime&, ui::console::ConsoleHost&)> console_host;
  Hook<"check_console", void(Runtime&, void (*report)(void* context, const char* text), void* context)> check_console;
  Hook<"draw_loading", void(Runtime&, Surface&, const present::GafSprites*)> draw_loading;
  Hook<"draw_match_hud", void(Runtime&)> draw_match_hud;
  Hook<"draw_match_overlay", void(Runtime&, const MatchOverlay&)> draw_match_overlay;
  Hook<"pause_changed", void(Runtime&, bool paused)> pause_changed;
  Hook<"load_progress", void(Runtime&, const u8* progress, u64 count)> load_progress;
  Hook<"team_panel_host", void(Runtime&, ui::hud::TeamPanelHost&)> team_panel_host;
  Hook<"close_requested", bool(Runtime&)> close_requested;
  Hook<"return_label", const char*()> return_label;
  Hook<"speed_changed", void(Runtime&, u16 speed)> speed_changed;
  Hook<"app_mode_set", void(Runtime&, int mode)> app_mode_set;
  Hook<"open_recording", bool(Runtime&, const RecordingInput&, ReplayHooks&, RecordingInfo&)> open_recording;
  Hook<"release_runtime", void(Runtime&)> release_runtime;
};

// Prints a failure of a hook once, and again at its second, fourth, eighth... repetition.
void report_hook_error(Runtime& runtime, const char* hook, const char* message);
// For `call_hook_or_report`.
inline auto hook_error_report(Runtime& runtime) {
  return [&runtime](const char* hook, const char* message) { report_hook_error(runtime, hook, message); };
}

}  // namespace zq::app
