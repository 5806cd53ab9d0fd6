/*
 * Connects the view's message log to the running program. bind_message_log prepares the log for a
 * match and registers callbacks for counted kills, lead changes and players without units. Posts
 * made here pass a table from message_hooks, in which the Runtime travels as the untyped user
 * pointer that every callback casts back. match_message_lines reads the log's ring back as text.
 */
#include "app/match/hud/match-messages.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/profile-texts.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/kill-board.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace messages = sim::messages;

constexpr u32 plain_log = 3;

Runtime& of(void* user) { return *static_cast<Runtime*>(user); }

view_rules::ProfileTexts phrases(void* user) { return view_rules::profile_texts(mod_profile(of(user))); }

// Steps a linear congruential generator and returns 15 bits from the upper half of its state, as
// the low bits of such a generator repeat quickly. The u32 product is meant to wrap. From the
// initial state 1 the next state is 2745024, which gives 41.
u32 choose_phrase(void* user) {
  u32& state = of(user).messages.make().random;
  state = state * 214013 + 2531011;
  return state >> 16 & 0x7FFF;
}

void center_on(void* user, i32 x, i32 z, bool) {
  stop_match_tracking(of(user));
  // Whole map units become 16.16 fixed point, so 100 turns into 6553600; in 32 bits only -32768 to
  // 32767 fit.
  center_camera_on(of(user), {x * 65536, 0, z * 65536});
}

const char* elimination_phrase(void* user, u32 index) {
  const auto texts = phrases(user);
  // Null tells the caller that the profile has no phrase of that number.
  return index < std::size(texts.elimination) ? texts.elimination[index] : nullptr;
}

const char* side_name(void*, u32 side) {
  static std::string name;  // handed out until the next call
  name = translate_ui(std::string{data::defs::side_name(side)});
  return name.c_str();
}

void tell_lead(void* user, u8 player, i32 kills) {
  World& world = of(user).match->world;
  if (player < player_count) {
    messages::post_kill_lead(*of(user).view, world.players[player], static_cast<i16>(kills), message_hooks(of(user)));
  }
}

void tell_player_gone(void* user, u8 player) {
  Runtime& runtime = of(user);
  World& world = runtime.match->world;
  if (player >= player_count) return;
  HookError error;
  // Extensions go first. The log's own message follows only if none of them told it and no
  // campaign session is active; a hook error is reported but doesn't by itself hold the message
  // back.
  const bool told = call_hook(runtime.extension, &Extension::player_gone, error, runtime, world, world.players[player]);
  if (error.set) report_match_tick_error(runtime, error.message);
  if (!told && !campaign_state(runtime).session_active)
    messages::post_elimination(*runtime.view, world.players[player], message_hooks(runtime));
}

}  // namespace

// Built anew for each post, so a change of profile or extensions shows from the next message on.
// The table keeps a bare pointer to the Runtime, which must outlive it.
messages::Hooks message_hooks(Runtime& runtime) {
  messages::Hooks hooks;
  hooks.user = &runtime;
  hooks.play_sound = [](void* user, const char* name) { play_interface_sound(of(user), name); };
  hooks.translate = data::languages::installed_translation;
  hooks.random = choose_phrase;
  hooks.center_on = center_on;
  hooks.side_name = side_name;
  hooks.elimination_phrase = elimination_phrase;
  hooks.kill_lead_format = [](void* user, const Player&, i16) { return phrases(user).kill_lead; };
  messages::Hooks extended = hooks;
  HookError error;
  call_hook(runtime.extension, &Extension::message_hooks, error, runtime, extended);
  if (!error.set) return extended;
  report_hook_error(runtime, "message_hooks", error.message.c_str());
  return hooks;  // not half of what the extensions would have set
}

void bind_message_log(Runtime& runtime) {
  // Phrases start again from state 1 in each match.
  runtime.messages.make() = {};
  sim::match_runtime::Match& match = *runtime.match;
  const auto& preferences = frontend_session(runtime).preferences;
  messages::set_log_options(*runtime.view, preferences.text_lines, preferences.text_scroll, plain_log,
                            static_cast<u32>(preferences.screen_chat));
  match.listeners->kill_board_hooks.user = match.listeners->death_hook.user = &runtime;
  match.listeners->kill_board_hooks.lead_changed = tell_lead;
  // Counts of the previous match must not show in this one; the callback below asks for a board
  // again when it has a kill to flash.
  runtime.kill_board.reset();
  match.listeners->kill_board_hooks.kill_counted = [](void* user, u8 attacker, u8 owner) {
    if (of(user).view->display_flags & display_option::kill_board_pinned)
      flash_kill(of(user).kill_board.make(), attacker, owner);
  };
  match.listeners->death_hook.player_without_units = tell_player_gone;
  match.listeners->event_hooks.user = &runtime;
}

void post_match_message(Runtime& runtime, std::string_view text, u8 kind, u16 unit, u8 player) {
  if (!runtime.match) return;
  messages::post_message(*runtime.view, std::string{text}.c_str(), kind, unit, player, message_hooks(runtime));
}

void post_unit_report(Runtime& runtime, u16 index, u16 type, std::string_view report) {
  if (!runtime.match) return;
  const World& world = runtime.match->world;
  // Whoever holds the slot now names the report. The passed type serves only when the index is out
  // of range or the slot has type 0, and it then indexes unit_defs without a check.
  if (index < world.unit_count && world.units[index].type_index != 0) type = world.units[index].type_index;
  std::string name{data::languages::unit_display_name(world.unit_defs[type])};
  if (name.empty()) name = unit_info_name(runtime, index);
  post_match_message(runtime, name + ": " + translate_ui(std::string{report}), messages::report, index, no_player);
}

std::vector<std::string> match_message_lines(Runtime& runtime) {
  std::vector<std::string> lines;
  if (!runtime.match) return lines;
  // Equal tail and head mean an empty log. The head itself isn't read, and the index wraps: from
  // the last slot to a head of 1 it visits the last slot and slot 0.
  for (u32 i = runtime.view->message_tail; i != runtime.view->message_head; i = (i + 1) % messages::ring_size) {
    const char* line = messages::message_line(*runtime.view, i);
    if (!line) break;
    lines.emplace_back(line);
  }
  return lines;
}

}  // namespace zq::app
