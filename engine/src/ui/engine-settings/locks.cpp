/*
 * Works out from a snapshot of the game's state which settings are locked and for what reason, and
 * gives the text for a reason. Nothing is remembered between calls, so the locks have to be worked
 * out again when the state changes. Where several reasons apply, the order of the tests picks the
 * one that is shown.
 */
#include "ui/engine-settings/locks.h"

#include "base/enum-rows.h"

namespace zq::ui::engine_settings {

std::string_view lock_text(Lock lock) {
  static constexpr base::EnumRow<Lock, std::string_view> texts[] = {
      {Lock::none, ""},
      {Lock::during_a_game, "Locked during a game"},
      {Lock::set_by_host, "Set by the host"},
      {Lock::set_on_command_line, "Set on the command line"},
      {Lock::not_available_here, "Not available here"},
      {Lock::set_by_mod, "Set by the mod"},
      {Lock::needs_modern_fonts, "Needs modern fonts"},
      {Lock::always_on_here, "Always on here"}};
  // The rows follow the order of the enum, and the build stops if this check fails, so a new lock
  // needs its row at the matching place.
  static_assert(base::rows_in_order(texts));
  return base::said_of(texts, lock);
}

Locks settings_locks(const GameState& state) {
  const bool shared = state.network_match || state.replaying;
  const Lock in_match = !state.in_match ? Lock::none : shared ? Lock::set_by_host : Lock::during_a_game;
  const auto from_command_line = [](bool given) { return given ? Lock::set_on_command_line : Lock::none; };

  // Every lock starts as none, the enum's zero value; those not assigned below stay that way.
  Locks locks;
  locks.path_search_lock = locks.unit_limit_lock = in_match;
  locks.max_fps_lock = from_command_line(state.max_fps_from_command_line);
  // A replay doesn't count here, though it counts as shared above.
  if (state.in_match && state.network_match) locks.shared_game_lock = Lock::during_a_game;

  locks.acceleration_lock = from_command_line(state.acceleration_from_command_line);
  // The command line takes precedence as the reason; unavailability is given only without it.
  if (locks.acceleration_lock == Lock::none && state.acceleration_unavailable)
    locks.acceleration_lock = Lock::not_available_here;
  if (state.vertical_sync_unavailable) {
    locks.vertical_sync_lock = Lock::not_available_here;
  } else if (state.in_match && shared) {
    // A match that is neither networked nor a replay leaves vertical sync free.
    locks.vertical_sync_lock = Lock::during_a_game;
  }

  locks.language_lock = from_command_line(state.language_from_command_line);
  locks.mod_lock = from_command_line(state.mod_from_command_line);
  if (locks.mod_lock == Lock::none && state.in_match) locks.mod_lock = Lock::during_a_game;
  locks.native_density_lock =
      state.native_density_always ? Lock::always_on_here : from_command_line(state.native_density_from_command_line);
  return locks;
}

}  // namespace zq::ui::engine_settings
