/*
 * Connects the multiplayer screens to the program. Registration gives the registry callbacks that
 * all work on the one screen host behind multiplayer_host(). Entering binds hooks, assets and
 * rules, copies the saved names and rules into the lobby's session and then opens the screens;
 * leaving copies them back and saves them. While the screen is up, each tick binds the rules of
 * the next match anew before the screens advance. The front end's states reach the screen through
 * the registered steps, and an overlay on the main menu pushes those states on.
 */
#include "app/outside/network/screens/multiplayer-screens.h"

#include <SDL3/SDL.h>
#include <unistd.h>

#include <algorithm>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/user-folder/player-folder.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/frontend/runtime-services.h"
#include "app/screens/settings/dialog-actions.h"
#include "app/screens/settings/menu-host.h"
#include "app/screens/settings/profile-layers.h"
#include "base/little-endian.h"
#include "data/mods/mod-profile.h"
#include "ui/engine-settings/dialog/dialog.h"
#include "ui/engine-settings/settings-keys.h"
#include "ui/multiplayer/frontend-states.h"
#include "ui/multiplayer/screen-drawing.h"
#include "ui/multiplayer/screen-input.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

using namespace ui::frontend_multiplayer;
namespace states = zq::netgame::frontend;
namespace machine = ui::frontend_state;

constexpr std::string_view address_section = "multiplayer", address_key = "tcpaddr";

// The state is set before the front end runs, so that this run already starts from the main menu.
void return_to_main_menu(Runtime& runtime) {
  machine::set_frontend_state(frontend_session(runtime).state, frontend_hosts(runtime), machine::at::main_menu);
  runtime_services.run_frontend(&runtime);
}

// Without the rule the least height is 0 and only empty sizes are dropped. With it a size of 1024
// by 600 goes and 1024 by 768 stays.
std::vector<DisplayMode> display_modes(const Runtime& runtime) {
  const auto& rule = ui_rules(runtime).display_modes;
  const i32 least_height = rule.on && rule.min_height_768 ? 768 : 0;
  std::vector<DisplayMode> modes;
  for (const auto size : ui::engine_settings::screen_sizes()) {
    if (size && size.height >= least_height) modes.push_back({size.width, size.height});
  }
  return modes;
}

u16 memory_megabytes() {
  // Pages times page size gives bytes, and the shift by 20 makes megabytes of them. The product is
  // taken in 64 bits: 4194304 pages of 4096 bytes are 16384 MB. From 64 GB on the result stays at
  // 65535, as 65536 would wrap to 0 in 16 bits; a failed query, which answers -1, ends as 0.
  return static_cast<u16>(std::clamp<i64>(i64{sysconf(_SC_PHYS_PAGES)} * sysconf(_SC_PAGESIZE) >> 20, 0, UINT16_MAX));
}

// The hooks refer to the runtime and don't copy it, so it must outlive their last call. An address
// that was never saved reads as empty text.
ScreenHostHooks hooks_of(Runtime& runtime) {
  return {
      .play_sound = [&](const char* name) { runtime_services.play_sound(&runtime, name); },
      .translate = [](const std::string& text) { return translate_ui(text); },
      .display_modes = [&] { return display_modes(runtime); },
      .read_address = [&] { return read_preference_text(runtime, address_section, address_key).value_or(""); },
      .write_address =
          [&](const std::string& address) { write_preference_text(runtime, address_section, address_key, address); },
      .main_menu = [&] { return_to_main_menu(runtime); },
      .options = [&] { request_engine_settings(runtime); },
      .quit = [&] { runtime_services.quit(&runtime, nullptr, 0); }};
}

// Bit i stands for lobby button i, so buttons 0 and 2 give 5. Without a profile, or with its rule
// off, the loop doesn't run and the answer is 0. One byte has room for eight buttons.
u8 lobby_buttons(const data::mod_profile::ModProfile* profile) {
  u8 bits = 0;
  for (u8 i = 0; profile && profile->ui.share_dialog_and_lobby_buttons.on && i < data::mod_profile::lobby_button_count;
       ++i) {
    if (profile->ui.share_dialog_and_lobby_buttons.lobby_buttons[i]) bits |= static_cast<u8>(1 << i);
  }
  return bits;
}

// Names and rules of the last game. Its password is not kept.
void recall_last_game(Runtime& runtime) {
  const auto& preferences = frontend_session(runtime).preferences;
  const auto& rules = preferences.multi_rules;
  SessionRecord& session = multiplayer_lobby().session;
  // An empty saved name leaves the session's own name in place.
  if (!preferences.nickname.empty()) set_text(session.nickname, preferences.nickname);
  if (!preferences.game_name.empty()) set_text(session.game_name, preferences.game_name);
  session.screen_width = preferences.display_width;
  session.screen_height = preferences.display_height;
  // The saved number may be out of range: a negative one becomes 0, and one above deathmatch
  // becomes deathmatch. Only then is it made unsigned.
  const u32 commander = static_cast<u32>(std::clamp<i32>(rules.commander_death, 0, deathmatch));
  // The fields are filled by position, and the commander mode goes into both the first and the
  // last. For the three settings between them any number but 0 counts as on.
  session.start = {commander, rules.mapping != 0, rules.line_of_sight != 0, rules.los_type != 0, commander};
}

// The way back from recall_last_game: names and rules go from the session to the preferences,
// which are then written out. The screen size is only read there, never stored here.
void remember_game(Runtime& runtime) {
  auto& preferences = frontend_session(runtime).preferences;
  const SessionRecord& session = multiplayer_lobby().session;
  const StartRecord& start = session.start;
  preferences.nickname = session.nickname;
  preferences.game_name = session.game_name;
  preferences.multi_rules = {static_cast<i32>(start.commander_mode), static_cast<i32>(start.mapping),
                             static_cast<i32>(start.line_of_sight), static_cast<i32>(start.altitude_sight)};
  frontend_hosts(runtime).save_preferences();
}

// A touch screen shows its keyboard for as long as text is asked for.
void follow_focus(const ScreenContext& context) {
  ScreenHost& host = multiplayer_host();
  Panel& panel = multiplayer_top_panel(host);
  // While the screens don't show there is no focus, so typing turns false and the keyboard goes
  // away.
  const Control* focus = multiplayer_showing(host) ? panel_at(panel, panel.focus) : nullptr;
  const bool typing = focus && focus->kind == ControlType::text_box;
  // The exchange stores the new state and yields the old one, so the service is called only on a
  // change and not on every tick.
  if (std::exchange(host.typing, typing) != typing) context.services->set_text_input(context.runtime, typing);
}

// The player may change the rules of the next match while the room is open. It keeps a copy, as the profile goes then.
void follow_profile_rules(const Runtime& runtime) {
  // Static because its address is handed over and has to stay valid after the return. Each call
  // overwrites the same copy in place; without a profile a null pointer is bound instead.
  static data::match_rules::MatchRules rules;
  const auto* profile = next_match_profile(runtime);
  if (profile) rules = profile->match_rules;
  // The first four bytes of the next match's rules go along as one number, so there must be at
  // least four of them.
  multiplayer_bind_rules(profile ? &rules : nullptr, base::load<u32>(next_match_rules(runtime).data()));
  multiplayer_bind_wire_rules(zq::netgame::wire_rules(profile),
                              profile ? "Zaqmire with " + profile->name + " " + profile->version : "Zaqmire");
  multiplayer_bind_lobby_buttons(lobby_buttons(profile));
}

// The rules come first, so that the screens advance with the profile chosen by now. The focus
// comes last, since the tick may have moved it.
void tick(const ScreenContext& context, void*) {
  follow_profile_rules(*context.runtime);
  multiplayer_tick();
  follow_focus(context);
}

// The order matters: the session has its saved names and rules before the screens open on it.
void enter(const ScreenContext& context, void*) {
  bind_multiplayer_screens(*context.runtime);
  recall_last_game(*context.runtime);
  multiplayer_open();
}

void leave(const ScreenContext& context, void*) {
  // While there is no match yet to which they would apply. A change of the language leads out of the first page, too.
  if (multiplayer_host().screen != MultiplayerScreen::providers)
    take_engine_settings_action(*context.runtime, ui::engine_settings::DialogAction::cancel);
  // The keyboard is put away only if follow_focus had asked for it. Clearing the flag also lets
  // the next visit ask again.
  if (std::exchange(multiplayer_host().typing, false)) context.services->set_text_input(context.runtime, 0);
  // The session is read before the screens are closed below.
  remember_game(*context.runtime);
  if (multiplayer_showing()) multiplayer_close();  // a fault or another program leads out of them
}

// Answers 1 for every input, whatever the screens made of it. The focus is followed at once, so
// that a click into a text box needn't wait for the next tick to bring the keyboard.
i32 take_input(const ScreenContext& context, void*) {
  screen_event(multiplayer_host(), *context.input);
  follow_focus(context);
  return 1;
}

// The states go on only when they are asked to, and a launched game has nobody to press a button.
void follow_launch(const ScreenContext& context, void*) {
  const machine::State& state = frontend_session(*context.runtime).state;
  // Two moments need a push: the multiplayer signal pending at the main menu, and the entered
  // signal pending at the entry state. In any other state or with any other signal this does
  // nothing.
  const bool chosen = state.state == machine::at::main_menu && state.pending_signal == machine::signal::multiplayer;
  const bool entered = state.state == states::entry_state && state.pending_signal == machine::signal::entered;
  if (chosen || entered) context.services->run_frontend(context.runtime);
}

}  // namespace

// May be called again at any time, as each entry to the screen does: it sets the same fields anew.
// The rules are bound here too, so they are in place before the first tick.
void bind_multiplayer_screens(Runtime& runtime) {
  ScreenHost& host = multiplayer_host();
  host.hooks = hooks_of(runtime);
  host.lobby.memory_mb = memory_megabytes();
  host.lobby.session.options = runtime.options.switches.lobby_lock;
  multiplayer_bind_assets(&runtime.assets);
  follow_profile_rules(runtime);
}

void register_multiplayer_screens(ScreenRegistry& registry) {
  screen_register(registry, {.id = multiplayer_screen,
                             .name = "multiplayer",
                             .enter = enter,
                             .leave = leave,
                             .input = take_input,
                             .tick = tick,
                             .draw = [](const ScreenContext& context, void*) {
                               multiplayer_draw(multiplayer_host(), *context.frame);
                             }});
  // Tied to the main menu and not to the multiplayer screen, because it has to act before that
  // screen is open.
  overlay_register(registry, {.name = "netgame-launch", .screen = Screen::main_menu, .tick = follow_launch});
  // Only asks for the screen. Binding and opening are left to enter.
  const auto open = [](const ScreenContext& context, void*) {
    context.services->request_screen(context.runtime, static_cast<u16>(multiplayer_screen));
  };
  step_register(registry, states::open_multiplayer_screens, open, nullptr);
  // Runs ahead of each dispatch of the states, so that they find the unit headers loaded anew.
  step_register(
      registry, machine::Step::before_dispatch, [](const ScreenContext&, void*) { multiplayer_reload_unit_headers(); },
      nullptr);
  // The answer is 1 whatever the state of the program.
  query_register(
      registry, states::transport_kind, [](const ScreenContext&, void*) { return u32{1}; }, nullptr);
}

}  // namespace zq::app
