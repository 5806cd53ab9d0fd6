// Locks: why a setting can't be changed at the moment.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::ui::engine_settings {

enum class Lock : u8 {
  none,
  during_a_game,
  set_by_host,
  set_on_command_line,
  not_available_here,
  set_by_mod,
  needs_modern_fonts,
  always_on_here
};
std::string_view lock_text(Lock lock);  // English; empty for none

struct Locks {
  Lock game_speed_lock{}, path_search_lock{}, unit_limit_lock{}, max_fps_lock{};
  Lock shared_game_lock{};  // of the whole dialog: others play on meanwhile
  Lock acceleration_lock{}, vertical_sync_lock{}, mex_snap_lock{}, wreck_snap_lock{}, text_size_lock{}, language_lock{},
      mod_lock{}, native_density_lock{};

  bool operator==(const Locks&) const = default;
};

struct GameState {
  bool in_match = false, network_match = false, replaying = false;
  bool max_fps_from_command_line = false, acceleration_from_command_line = false;
  bool acceleration_unavailable = false, vertical_sync_unavailable = false;
  bool language_from_command_line = false, mod_from_command_line = false;
  bool native_density_always = false, native_density_from_command_line = false;
};
Locks settings_locks(const GameState& state);

}  // namespace zq::ui::engine_settings
