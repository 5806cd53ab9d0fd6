/*
 * Carries the player's options between the session's preferences and a running match, and feeds
 * the match's profiler with the clock in milliseconds. Seeding goes from the preferences into the
 * view and the world, taking goes back the other way, and without a match all four functions do
 * nothing. The view is used unchecked, so it must exist whenever the match does.
 */
#include "app/match/console/match-options.h"

#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/frontend-session.h"
#include "sim/match-runtime/match.h"
#include "view/speed.h"
#include "view/world-view.h"

namespace zq::app {

void seed_match_options(Runtime& runtime) {
  if (!runtime.match) return;
  const auto& preferences = frontend_session(runtime).preferences;
  World& world = runtime.match->world;
  runtime.view->interface_mode = preferences.interface_type;
  runtime.view->display_flags = preferences.visual_flags;
  runtime.view->sound_flags = preferences.sound_flags;
  runtime.view->screen_chat = static_cast<u32>(preferences.screen_chat);
  runtime.view->line_capacity = preferences.text_lines;
  runtime.view->text_scroll = preferences.text_scroll;
  constexpr u16 clock = game_option::clock_shown;
  // Only the clock bit comes from the preferences; the other option bits of the match stay. If the
  // clock bit were 4, match options 3 and preferences 12 would give 7.
  world.game_options = static_cast<u16>((world.game_options & ~clock) | (preferences.display_flags & clock));
}

void take_match_options(Runtime& runtime) {
  if (!runtime.match) return;
  auto& preferences = frontend_session(runtime).preferences;
  const World& world = runtime.match->world;
  preferences.interface_type = runtime.view->interface_mode;
  preferences.visual_flags = runtime.view->display_flags;
  preferences.sound_flags = runtime.view->sound_flags;
  preferences.screen_chat = static_cast<i32>(runtime.view->screen_chat);
  preferences.display_flags = world.game_options;
}

void begin_profile_window(Runtime& runtime) {
  if (runtime.match) sim::profile::begin_window(runtime.view->profile_times, clock_milliseconds(runtime));
}

void mark_profile(Runtime& runtime, sim::profile::Category category) {
  if (!runtime.match) return;
  sim::profile::accumulate(runtime.view->profile_times, clock_milliseconds(runtime), category);
}

}  // namespace zq::app
