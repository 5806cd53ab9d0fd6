#include "app/match/hud/match-messages.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/profile-texts.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/settings/profile-layers.h"
#include "app/sound/sounds.h"
#include "base/measures.h"
#include "data/data-layout.h"
#include "data/languages.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/closed-ways.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/map/plots.h"
#include "sim/rules/features/feature-plots.h"
#include "ui/battle-panels/kill-board.h"
#include "ui/hud/readouts.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace messages = sim::messages;

constexpr u8 no_player_sounds = 10;
constexpr u32 plain_log = 3;

Runtime& of(void* user) { return *static_cast<Runtime*>(user); }

view_rules::ProfileTexts phrases(void* user) { return view_rules::profile_texts(mod_profile(of(user))); }

u32 choose_phrase(void* user) {
  u32& state = of(user).messages.make().random;
  state = state * 214013 + 2531011;
  return state >> 16 & 0x7FFF;
}

// On the unit of the current message, at `x` and `z` unless it has fallen.
void center_on(void* user, i32 x, i32 z, bool) {
  const auto& fallen = of(user).messages.make().fallen;
  for (std::size_t i = 0; i < fallen.size(); ++i)
    if (fallen[i] && (of(user).view->messages[i].flags & messages::entry_flag::current))
      x = fallen[i]->x, z = fallen[i]->y;
  x *= 65536, z *= 65536;
  stop_match_tracking(of(user));
  center_camera_on(of(user), {x, std::max(0, of(user).match->sample_terrain_height(x, z)) * 65536, z});
}

const char* elimination_phrase(void* user, u32 index) {
  const auto texts = phrases(user);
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
  const bool told = call_hook(runtime.extension, &Extension::player_gone, error, runtime, world, world.players[player]);
  if (error.set) report_match_tick_error(runtime, error.message);
  if (!told && !campaign_state(runtime).session_active)
    messages::post_elimination(*runtime.view, world.players[player], message_hooks(runtime));
}

void add_line(Runtime& runtime, const std::string& line, u8 kind, u16 unit, u8 player) {
  runtime.messages.make().fallen[runtime.view->message_head] = {};
  messages::post_message(*runtime.view, line.c_str(), kind, unit, player, message_hooks(runtime));
}

void unit_died(void* user, World& world, u16 index, const sim::match_runtime::KillOutcome&, bool) {
  Runtime& runtime = of(user);
  const Unit& unit = world.units[index];
  auto& fallen = runtime.messages.make().fallen;
  for (std::size_t i = 0; i < fallen.size(); ++i)
    if (runtime.view->messages[i].unit == index && !fallen[i]) fallen[i] = {unit.x >> 16, unit.z >> 16};
}

}  // namespace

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
  runtime.messages.make() = {};
  sim::match_runtime::Match& match = *runtime.match;
  const auto& preferences = frontend_session(runtime).preferences;
  messages::set_log_options(*runtime.view, preferences.text_lines, preferences.text_scroll, plain_log,
                            static_cast<u32>(preferences.screen_chat));
  match.listeners->kill_board_hooks.user = match.listeners->death_hook.user = &runtime;
  match.listeners->kill_board_hooks.lead_changed = tell_lead;
  runtime.kill_board.reset();
  match.listeners->kill_board_hooks.kill_counted = [](void* user, u8 attacker, u8 owner) {
    if (of(user).view->display_flags & display_option::kill_board_pinned)
      flash_kill(of(user).kill_board.make(), attacker, owner);
  };
  match.listeners->death_hook.player_without_units = tell_player_gone;
  match.listeners->event_hooks.user = &runtime;
  match.listeners->event_hooks.unit_died = unit_died;
}

void post_match_message(Runtime& runtime, std::string_view text, u8 kind, u16 unit, u8 player) {
  if (!runtime.match) return;
  World& world = runtime.match->world;
  const std::string line{text.substr(0, messages::fitting_bytes(text))};
  const u32 place = (runtime.view->message_head + messages::ring_size - 1) % messages::ring_size;
  MessageEntry& newest = runtime.view->messages[place];
  if (player == no_player && runtime.view->message_head != runtime.view->message_tail && line == newest.text) {
    newest.tick = world.game_tick;  // it stays, and pushes nobody's words away
    auto& fallen = runtime.messages.make().fallen[place];
    if (newest.unit != unit || fallen) newest.flags &= ~messages::entry_flag::visited;  // it leads elsewhere now
    newest.unit = unit;
    fallen = {};
    return;
  }
  add_line(runtime, line, kind, unit, player);
}

// What closes the way of a unit that waits for it to open. Of others' buildings only those that are in sight.
static std::string obstacle_of(Runtime& runtime, u16 unit) {
  sim::match_runtime::Match& match = *runtime.match;
  auto at = sim::match_runtime::closed_way_of(match, unit);
  if (!at) return {};
  at->y = match.sample_terrain_height(at->x, at->z) * 65536;
  const auto* const plot =
      sim::spatial_state::find_plot(match.land->spatial_world, at->x / fixed_plot, at->z / fixed_plot);
  if (const u16 building = plot ? plot->ground_occupant.index : u16{0}) {
    const Unit& stands_there = match.state.units[building];
    const UnitDef* const type = definition_of(match.world, stands_there);
    const bool seen = unit_visible(match, match.world.viewing_player, stands_there);
    return type && seen ? std::string{data::languages::unit_display_name(*type)} : std::string{};
  }
  if (!point_mapped(match, *at)) return {};
  const FeatureDef* const feature = sim::feature_runtime::definition_of(match.world, feature_word_under(match, *at));
  return feature ? ui::hud::feature_name(*feature, false, translate_ui) : std::string{};
}

void post_unit_report(Runtime& runtime, u16 index, std::string_view report, data::UnitAnnouncementCategory why) {
  if (!runtime.match || index >= runtime.match->state.units.size()) return;
  const Unit& unit = runtime.match->state.units[index];
  const UnitDef* definition = unit.type_index ? definition_of(runtime.match->world, unit) : nullptr;
  if (!definition) return;  // it has died since
  const std::string name{data::languages::unit_display_name(*definition)};
  std::string line = name + ": " + translate_ui(std::string{report});
  const std::string obstacle =
      why == data::UnitAnnouncementCategory::cant ? obstacle_of(runtime, index) : std::string{};
  if (!obstacle.empty()) line += ": " + obstacle;
  post_match_message(runtime, line, messages::report, index, no_player_sounds);
}

std::vector<std::string> match_message_lines(Runtime& runtime) {
  std::vector<std::string> lines;
  if (!runtime.match) return lines;
  for (u32 i = runtime.view->message_tail; i != runtime.view->message_head; i = (i + 1) % messages::ring_size) {
    const char* line = messages::message_line(*runtime.view, i);
    if (!line) break;
    lines.emplace_back(line);
  }
  return lines;
}

}  // namespace zq::app
