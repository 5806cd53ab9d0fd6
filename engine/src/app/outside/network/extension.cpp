/*
 * Fills the table of hooks through which the program reaches its matches between machines and
 * their recordings. Most hooks find the runtime's NetworkPlay and pass the call on to the match,
 * the replay or the launcher's report. One CloseHandlers, fed by the network frame and by mode
 * changes, decides what closing the window does. The ready hook binds the screens and the launcher
 * to a NetworkPlay, and release_runtime must undo that binding before the NetworkPlay is freed.
 */
#include "app/outside/network/extension.h"

#include <SDL3/SDL.h>

#include "app/core/options/options.h"
#include "app/core/runtime/run-modes.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/suspended-input.h"
#include "app/outside/network/close-handlers.h"
#include "app/outside/network/network-play.h"
#include "app/outside/network/recordings/playback.h"
#include "app/outside/network/recordings/replay-hooks.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/outside/network/screens/online-menu.h"
#include "app/outside/network/screens/traffic-overlay.h"
#include "app/outside/network/starting/launch.h"
#include "app/outside/network/starting/loading-players.h"
#include "app/outside/network/starting/netgame-options.h"
#include "app/outside/network/starting/shared-start.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/runtime-services.h"
#include "ui/hud/players/team-panels.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app {
namespace {

namespace net = zq::netgame::match;
namespace room = ui::frontend_multiplayer;

// One for the whole program, not one for each runtime; ready resets it, so that a match seen by an
// earlier runtime does not count in the next.
CloseHandlers close_handlers;

// The callbacks below take their user pointer for a Runtime, so whoever calls them must hand over
// exactly that.
Runtime& program(void* user) { return *static_cast<Runtime*>(user); }
bool checks_host_not_found() { return netgame_context().options.check_host_not_found; }

// Null both without a NetworkPlay and without a loaded match, so that callers need one test only.
net::NetMatch* running_match(const Runtime& runtime) {
  const NetworkPlay* play = NetworkPlay::find(runtime);
  return play ? loaded_net_match(*play) : nullptr;
}

// --- Leaving ---

const char* leave_reason(const World& game) {
  // The remainder keeps the index within the player table whatever local_player holds. Code 0
  // means that no reason was given, and the text is then null.
  const u8 code = game.players[game.local_player % player_count].leave_reason;
  return code ? room::reject_reason_text(code) : nullptr;
}

// A match of any kind counts as running, also one that is only in the runtime and has no network
// match behind it.
CloseObservation close_observation(Runtime& runtime) {
  const NetworkPlay* play = NetworkPlay::find(runtime);
  return {.app_mode = frontend_session(runtime).background.app_mode,
          .match_running = (play && net_match_active(*play)) || runtime.match};
}

// The reason is looked up before anything is taken down, then the match is left, the connection
// closed and the program asked to quit with that text. The result is true in every case, which
// tells close_requested's caller that the press was dealt with.
bool leave_game(NetworkPlay& play, bool with_reason) {
  const char* const reason = with_reason ? leave_reason(room::multiplayer_game()) : nullptr;
  // With a reason the report stays open here, and the launcher is not told that it has closed.
  if (!with_reason) close_reporter(play);
  net_leave(play);
  if (net_session_open(play)) net_connection_close(*play.connection);
  // close_handlers_observe leaves the answer alone while the mode is unchanged, so a second press
  // is no longer held up by this extension.
  close_handlers.mode = CloseMode::ordinary;
  if (checks_host_not_found()) run_modes().host_not_found.tell_exit(reason);
  runtime_services.quit(&play.runtime, reason, 0);
  return true;
}

// False leaves the press to the caller, true means that it was taken here. The state is brought up
// to date first, since the mode may have changed after the last network frame.
bool close_requested(void*, Runtime& runtime) {
  close_handlers_observe(close_handlers, close_observation(runtime));
  if (close_handlers.mode == CloseMode::ordinary) return false;
  // Once a match has been seen the room's question is skipped and the press goes back to the
  // caller. In mode 6 without a match, the room's own dialog decides the result.
  if (close_handlers.mode == CloseMode::ask)
    return !close_handlers.match_seen && room::multiplayer_request_exit_confirm();
  NetworkPlay& play = NetworkPlay::of(runtime);
  if (runtime.match) return false;  // a match asks for itself
  // Just looking at the multiplayer screens is not enough: without a session, an active match or a
  // reason for having been sent away, the press is the caller's.
  const bool involved = net_session_open(play) || net_match_active(play) || leave_reason(room::multiplayer_game());
  return involved && leave_game(play, true);
}

// --- The run ---

// While the others load, the gadgets of the screen before are not there to be pressed. Escape gives up.
i32 take_waiting_input(const ScreenContext& context, void*) {
  const NetworkPlay* play = NetworkPlay::find(*context.runtime);
  // 0 lets the input go on to the screen; while the match loads, the 1 at the end swallows every
  // other kind too.
  if (!play || !loading_net_match(*play)) return 0;
  if (context.input->kind == ScreenInputKind::key_down && context.input->key == SDLK_ESCAPE) {
    // The match is left before the menu is asked for, so that the loading is given up even though
    // the screen changes later.
    leave_match(*context.runtime);
    context.services->request_screen(context.runtime, static_cast<u16>(Screen::main_menu));
  }
  return 1;
}

void register_network_screens(void*, ScreenRegistry* registry) {
  register_multiplayer_screens(*registry);
  overlay_register(*registry, {.name = "netgame-waiting", .screen = Screen::loading, .input = take_waiting_input});
}

void ready(void*, Runtime& runtime) {
  NetworkPlay& play = NetworkPlay::of(runtime);
  net_bind_multiplayer(play, room::multiplayer_host());
  // Without screens the launcher is not bound and the close state is not reset; release_runtime
  // makes the matching test before it unbinds.
  if (!play.screens) return;
  install_online_play_menu(runtime.options);
  close_handlers = {};
  // These functions hold play by reference, so the binding must be gone before play is.
  // release_runtime sees to that.
  LaunchBinding binding{[&play](bool with_reason) { return leave_game(play, with_reason); },
                        {},
                        [&play](const std::string& text) { return post_to_match(play, text); }};
  if (checks_host_not_found()) {
    // Has to be set before bind_launch, which takes the binding over by move.
    binding.host_wait_began = run_modes().host_not_found.wait_began;
    run_modes().host_not_found.begin();
  }
  bind_launch(std::move(binding));
}

void release_runtime(void*, Runtime& runtime) {
  const NetworkPlay* play = NetworkPlay::find(runtime);
  // The launcher's binding is shared by the program, so only the runtime whose play is bound to
  // the shared screens may clear it. It goes first, because its functions refer to the play freed
  // below.
  if (play && play->screens == &room::multiplayer_host()) {
    bind_launch({});
    close_online_play_panel();
  }
  NetworkPlay::free_for(runtime);
}

// False when neither a check nor a recording was asked for, and the program goes on. If both were,
// the check wins. The run lasts match_ticks, or 600 ticks when none are given, and the preferences
// are written before it returns.
bool run_recording(Runtime& runtime, int& exit_code) {
  constexpr u64 usual_ticks = 600;
  const NetgameOptions& options = netgame_context().options;
  if (!options.check_recording_hook && options.demo_file.empty()) return false;
  const auto run = options.check_recording_hook ? run_modes().network.recording_hook : run_headless_demo;
  exit_code = run(NetworkPlay::of(runtime), runtime.options.match_ticks.value_or(usual_ticks));
  flush_preferences(runtime);
  return true;
}

// True when a recording named in the options takes the place of the usual first scene.
bool start_scene(void*, Runtime& runtime) {
  if (netgame_context().options.demo_file.empty()) return false;
  start_demo_playback(NetworkPlay::of(runtime));
  return true;
}

// Called once for a phase of the start; each mode answers in its own phase only, and false lets
// the start go on.
bool run_mode(void*, Runtime& runtime, RunPhase phase, int& exit_code) {
  const NetgameOptions& options = netgame_context().options;
  if (phase == RunPhase::after_terminal_session) return run_recording(runtime, exit_code);
  // Tests whether a number of ticks was given, not its size: a given 0 still runs the loopback.
  if (phase != RunPhase::after_director_checks || !options.loopback_ticks) return false;
  exit_code = run_modes().network.loopback(runtime, *options.loopback_ticks);
  return true;
}

// Put together anew at each call, so the bits can't lag behind the session. Several may be set
// together: a paused match with an open session gives network_session, network_match and
// input_suspended.
unsigned state(void*, const Runtime& runtime) {
  const NetworkPlay* play = NetworkPlay::find(runtime);
  if (!play) return 0;
  unsigned bits = 0;
  if (net_session_open(*play)) bits |= network_session;
  if (net_match_active(*play)) bits |= network_match;
  if (play->replay) bits |= replaying;
  if (net_local_watcher(*play)) bits |= watching_only;
  // The match is tested first because the connection is dereferenced right after it.
  if (net_match_active(*play) && net_connection_paused(*play->connection)) bits |= input_suspended;
  return bits;
}

void frame(void*, Runtime& runtime, FrameStage stage) {
  // All other stages belong to the playing of recordings; what follows runs in the network stage
  // alone.
  if (stage != FrameStage::network) return demo_frame(NetworkPlay::of(runtime));
  // Looked at in each network frame and not only on a press, so that a match is remembered even if
  // nobody tried to close the window while it ran.
  close_handlers_observe(close_handlers, close_observation(runtime));
  if (checks_host_not_found()) run_modes().host_not_found.step(runtime);
  net_frame(NetworkPlay::of(runtime));
}

// --- The match ---

bool simulation_step(void*, Runtime& runtime) {
  // The match between machines has the first claim on the step. Only when it declines does the
  // recording advance, and play.replay is read after that, so a replay that ends within the step
  // is no longer counted.
  NetworkPlay& play = NetworkPlay::of(runtime);
  if (net_simulation_step(play)) return true;
  step_demo_frame(play);
  return play.replay != nullptr;
}

// True while the endgame holds the match, which match_event needs to know before it closes the
// report.
bool keeps_finished_match(const Runtime& runtime) { return runtime.endgame.get() && runtime.endgame.get()->match; }

void match_event(void*, Runtime& runtime, MatchEvent event) {
  NetworkPlay& play = NetworkPlay::of(runtime);
  switch (event) {
    // Both ends leave a match that was built, but only a teardown stops the playback, so a
    // finished match that is kept keeps its recording as well. Forgetting the match in
    // close_handlers is not final: the next observation sets it again if one still runs.
    case MatchEvent::finished_kept:
    case MatchEvent::torn_down:
      if (play.shared && play.shared->built) net_leave(play);
      if (event == MatchEvent::torn_down) end_demo_playback(play);
      return close_handlers_match_ended(close_handlers);
    case MatchEvent::left:
      if (!keeps_finished_match(runtime)) close_reporter(play);  // its end is still to be reported
      return close_handlers_match_ended(close_handlers);
    case MatchEvent::endgame_started:
      return report_game_event(play, GameEvent::endgame);
    // Closes the report that leaving the match held open for the endgame. If it is closed already,
    // nothing happens.
    case MatchEvent::endgame_released:
      return close_reporter(play);
    case MatchEvent::watching:
      return report_game_event(play, GameEvent::watching);
  }
}

void message_hooks_of(void*, Runtime&, sim::messages::Hooks& hooks) {
  constexpr u8 multiplayer_session = 3;
  hooks.chat_sink = [](void* user, const char* line) { net_send_chat(NetworkPlay::of(program(user)), line); };
  hooks.chat_echo = [](void* user, const char* line) { report_chat_line(NetworkPlay::of(program(user)), line); };
  // Asked afresh at each call, so the kind falls back to 0 as soon as the session closes.
  hooks.session_kind = [](void* user) -> u8 {
    const NetworkPlay* play = NetworkPlay::find(program(user));
    return play && net_session_open(*play) ? multiplayer_session : 0;
  };
}

// True when the departure was announced here. With neither a session nor a replay it is false, and
// the caller must deal with the player itself.
bool player_gone(void*, Runtime& runtime, World&, const Player& player) {
  const NetworkPlay& play = NetworkPlay::of(runtime);
  if (!net_session_open(play) && !play.replay) return false;
  sim::messages::post_departure(*runtime.view, player.player_id, message_hooks(runtime));
  return true;
}

// Apart from tournament, the callbacks find the match again at each call and do nothing when there
// is none, so a panel may stay open after the match has gone.
void team_panel_host(void*, Runtime&, ui::hud::TeamPanelHost& host) {
  host.send_alliance = [](void* user, u8 from, u8 to, u8 allied) {
    if (auto* match = running_match(program(user))) net_match_send_alliance(*match, from, to, allied);
  };
  host.send_player_status = [](void* user) {
    if (auto* match = running_match(program(user))) net_match_send_player_status(*match);
  };
  host.remove_player = [](void* user, u8 player, ui::hud::RemovalReason reason) {
    if (auto* match = running_match(program(user))) net_match_remove_player(*match, player, static_cast<u8>(reason));
  };
  host.republish = [](void* user) {
    if (auto* match = running_match(program(user))) net_match_republish(*match);
  };
  host.send_give = [](void* user, u8 from, u8 to, bool metal, f32 amount) {
    if (auto* match = running_match(program(user))) net_match_send_give(*match, from, to, metal, amount);
  };
  host.share_sight = [](void* user, u8 from, u8 to) {
    if (auto* match = running_match(program(user))) net_match_share_sight(*match, from, to);
  };
  host.tournament = [](void*) { return launch_tournament(); };
}

void draw_match_overlay(void*, Runtime& runtime, const MatchOverlay& overlay) {
  const NetworkPlay* play = NetworkPlay::find(runtime);
  // The same link is handed to the console in bind_console_network_hooks, so its commands can
  // switch the rates on and off.
  const bool shows_rates = play && play->link.show_bandwidth;
  // The overlay is drawn even without an active match, with no traffic and a time of 0; the
  // connection is read only below this test.
  if (!play || !net_match_active(*play)) return draw_traffic_overlay(overlay, nullptr, 0, shows_rates);
  draw_traffic_overlay(overlay, &play->connection->packets.traffic, net_connection_time(*play->connection),
                       shows_rates);
}

void fill_match_hooks(Extension& extension) {
  extension.simulation_step = simulation_step;
  // While this is false the outcome has to wait, since the economy's last figures are not yet
  // settled between the machines.
  extension.outcome_ready = [](void*, Runtime& runtime) { return net_final_economy_settled(NetworkPlay::of(runtime)); };
  extension.match_event = match_event;
  extension.give_resources = [](void*, Runtime& runtime, u8 from, u8 to, f32 amount, bool metal) {
    NetworkPlay& play = NetworkPlay::of(runtime);
    // A replay answers true without giving anything, so that its watcher does not alter what was
    // recorded. The kind of resource and the amount change places on the way to net_give.
    return play.replay || net_give(play, from, to, metal, amount);
  };
  extension.message_hooks = message_hooks_of;
  extension.player_gone = player_gone;
  extension.console_host = [](void*, Runtime& runtime, ui::console::ConsoleHost& host) {
    bind_console_network_hooks(NetworkPlay::of(runtime), host);
  };
  extension.team_panel_host = team_panel_host;
  extension.draw_match_overlay = draw_match_overlay;
  extension.pause_changed = [](void*, Runtime& runtime, bool paused) {
    net_pause_key(NetworkPlay::of(runtime), paused);
  };
  extension.speed_changed = [](void*, Runtime& runtime, u16 speed) {
    NetworkPlay& play = NetworkPlay::of(runtime);
    // Noted in the replay even though no speed is sent for it. In a match, a local watcher's
    // choice is not passed on, so only those who play set the speed.
    if (play.replay) play.replay->speed_chosen = true;
    net::NetMatch* const match = running_match(runtime);
    if (match && !net_local_watcher(play)) net_match_set_speed(*match, speed);
  };
  extension.load_progress = [](void*, Runtime& runtime, const u8* progress, u64 count) {
    // A null progress is dropped here, before count is used to describe its length.
    if (NetworkPlay* play = NetworkPlay::find(runtime); play && progress) net_load_progress(*play, {progress, count});
  };
  extension.draw_loading = [](void*, Runtime& runtime, Surface& surface, const present::GafSprites* font) {
    draw_loading_players(NetworkPlay::of(runtime), surface, font);
  };
}

}  // namespace

// The table is emptied first, so the two fill functions must come after that; run before it, their
// hooks would be lost.
void zq_extension_init_netgame(Extension& extension) {
  extension = {};
  fill_option_hooks(extension, netgame_context());
  fill_match_hooks(extension);
  extension.register_screens = register_network_screens;
  extension.select_multiplayer = [](void*, Runtime&) -> u8 { return 1; };
  extension.frontend_game = [](void*) { return &room::multiplayer_game(); };
  extension.disconnect_text = [](void*, u8 reason) { return room::reject_reason_text(reason); };
  extension.ready = ready;
  extension.run_mode = run_mode;
  extension.start_scene = start_scene;
  extension.open_recording = [](void*, Runtime& runtime, const RecordingInput& input, ReplayHooks& hooks,
                                RecordingInfo& info) {
    return open_recording(NetworkPlay::of(runtime), input, hooks, info);
  };
  extension.state = state;
  extension.frame = frame;
  extension.close_requested = close_requested;
  // Unlike the look in each frame, this sets the answer anew even when the mode stays the same,
  // and so also ends the ordinary one that leave_game sets.
  extension.app_mode_set = [](void*, Runtime& runtime, int mode) {
    close_handlers_mode_set(close_handlers, mode, close_observation(runtime));
  };
  // Only leaves the match. The NetworkPlay itself lives on until release_runtime.
  extension.shutdown = [](void*, Runtime& runtime) {
    net_leave(NetworkPlay::of(runtime));
    netgame_context().options.demo_file.clear();  // with another mod the game begins in its menu
  };
  extension.release_runtime = release_runtime;
  extension.check_multiplayer_menu = [](void*, Runtime& runtime) { run_modes().network.menu(runtime); };
  // The function and its context are copied into the wrapper, so it does not refer to this call's
  // arguments.
  extension.check_console = [](void*, Runtime& runtime, void (*enter)(void*, const char*), void* context) {
    run_modes().network.console(runtime, [=](const char* line) { enter(context, line); });
  };
}

}  // namespace zq::app
