/*
 * Changes the speed of the running match within the bounds that the mod's rules and a lock set.
 * The player's changes go through change_speed, which also keeps the setting for later matches and
 * tells the extension; take_game_speed leaves both out. Each way ends in pass_on_speed, since the
 * match clock holds its own copy of the speed. A lock is stored in the match clock and read by
 * game_speed_range whenever the speed is set.
 */
#include "app/match/view/game-speed.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/match/hud/match-messages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "base/measures.h"
#include "data/match-rules.h"
#include "sim/match-runtime/match.h"
#include "view/speed.h"

namespace zq::app {
namespace {

using sim::speed::Range;

Range match_range(Runtime& runtime) {
  if (!runtime.match) return {};
  const auto& rule = runtime.match->rules_view()->console_game_speed_range;
  return rule.on ? Range{rule.min, rule.max} : Range{};
}

// The result never leaves `outer` and is never reversed: 5 to 30 within 0 to 20 gives 5 to 20, and
// 25 to 30 gives 20 to 20. The minimum of `outer` must not be above its maximum.
Range within(const Range& outer, const Range& inner) {
  const i32 low = std::clamp(inner.min, outer.min, outer.max);
  return {low, std::max(std::clamp(inner.max, outer.min, outer.max), low)};
}

void pass_on_speed(Runtime& runtime) {
  const World& world = runtime.match->world;
  auto& timing = match_clock(runtime).timing;
  timing.chosen_speed = world.speed_setting;
  timing.speed = world.game_speed;
}

// `change(view, hooks, range)` sets another one, with which the next match begins, too, unless this is a recording.
template <class Change>
void change_speed(Runtime& runtime, Change&& change) {
  World& world = runtime.match->world;
  const u16 before = world.game_speed;
  change(*runtime.view, message_hooks(runtime), game_speed_range(runtime));
  pass_on_speed(runtime);
  if (!match_is_replay(runtime)) frontend_session(runtime).preferences.game_speed = world.speed_setting;
  // The setting is stored before this return, as it is a field apart from the speed; the extension
  // hears only of a speed that really differs.
  if (world.game_speed == before) return;
  call_hook_or_report(runtime.extension, &Extension::speed_changed, hook_error_report(runtime), runtime,
                      world.game_speed);
}

}  // namespace

// By the sign first: where an English keyboard has its minus, a Swedish one has the plus.
i32 game_speed_key_step(const SDL_KeyboardEvent& key) {
  if (key.key == SDLK_MINUS || key.key == SDLK_KP_MINUS) return -1;
  if (key.key == SDLK_PLUS || key.key == SDLK_EQUALS || key.key == SDLK_KP_PLUS) return 1;
  // A Turkish one has the minus where the English plus is, and the plus on no key of its own: the other place takes it.
  if (key.scancode == SDL_SCANCODE_MINUS)
    return SDL_GetKeyFromScancode(SDL_SCANCODE_EQUALS, SDL_KMOD_NONE, false) == SDLK_MINUS ? 1 : -1;
  if (key.scancode == SDL_SCANCODE_KP_MINUS) return -1;
  // The comparison turns into 1 for plus and 0 for a key that has nothing to do with the speed.
  return key.scancode == SDL_SCANCODE_EQUALS || key.scancode == SDL_SCANCODE_KP_PLUS;
}

bool game_speed_locked(Runtime& runtime) { return (current_extension_state(runtime) & watching_only) != 0; }

Range game_speed_range(Runtime& runtime) {
  const Range range = match_range(runtime);
  const SpeedLock& lock = match_clock(runtime).speed_lock;
  // The bounds were narrowed when the lock was made, and are narrowed again here by the rules as
  // they stand now.
  return lock.on ? within(range, {lock.low, lock.high}) : range;
}

void adjust_game_speed(Runtime& runtime, i32 step) {
  if (!runtime.match || !step) return;
  // Only the sign of the step counts: -3 lowers the speed once, just as -1 does.
  change_speed(runtime, step < 0 ? sim::speed::lower_speed : sim::speed::raise_speed);
  if (match_is_replay(runtime)) return;
  // The menu of skirmishes reads it from there.
  write_preference_number(runtime, general_preferences, "gamespeed", runtime.match->world.speed_setting);
}

// Keeps the setting in the frontend session as adjust_game_speed does, but doesn't write the
// "gamespeed" preference.
void set_game_speed(Runtime& runtime, i32 speed) {
  if (!runtime.match) return;
  change_speed(runtime, [speed](WorldView& view, const sim::messages::Hooks& hooks, const Range& range) {
    return sim::speed::set_speed(view, speed, hooks, range);
  });
}

void take_game_speed(Runtime& runtime, i32 speed) {
  if (!runtime.match) return;
  sim::speed::set_speed(*runtime.view, speed, message_hooks(runtime), game_speed_range(runtime));
  pass_on_speed(runtime);
}

// Needs a match. The bounds count from normal_speed, so -2 and 3 mean two below it to three above,
// cut to what the rules allow.
void lock_game_speed(Runtime& runtime, i32 low, i32 high) {
  const Range range = within(match_range(runtime), {low + normal_speed, high + normal_speed});
  // Must be set before the speed is taken, because take_game_speed gets its range from
  // game_speed_range, which reads this lock.
  match_clock(runtime).speed_lock = {true, range.min, range.max};
  const i32 speed = runtime.match->world.game_speed;
  if (speed < range.min || speed > range.max) take_game_speed(runtime, speed);
}

void unlock_game_speed(MatchClock& clock) { clock.speed_lock.on = false; }

void read_speed_lock_line(Runtime& runtime, const char* line) {
  // In a network session a line changes nothing here.
  if (!runtime.match || (current_extension_state(runtime) & network_session) != 0) return;
  const auto& rule = runtime.match->rules_view()->console_game_speed_range;
  const sim::speed::LockLine asked = sim::speed::read_lock_line(line);
  // The rule needs both flags set, and a line that asks for neither locking nor unlocking is
  // passed over.
  if (!rule.on || !rule.syncon || asked.mode == sim::speed::Lock::none) return;
  asked.mode == sim::speed::Lock::on ? lock_game_speed(runtime, asked.low, asked.high)
                                     : unlock_game_speed(match_clock(runtime));
}

}  // namespace zq::app
