// Dialog records: what the settings dialog is told by the program, and what it answers.
#pragma once

#include <string>
#include <vector>

#include "base/numbers.h"
#include "ui/engine-settings/hardware-acceleration.h"

namespace zq::ui::engine_settings {

// What an input asks the program to do.
enum class DialogAction : u8 {
  none,
  redraw,
  changed,  // the draft, which takes effect at once
  test_volume,
  previous_track,
  play_track,
  stop_music,
  next_track,
  ok,      // keep the draft, save it and close
  cancel,  // put back what was, and close
  manage_game_files,
  switch_mod,  // as OK, and then the program starts anew
  open_folder,
  roll_back_mod
};

// Who draws, as the renderer's side reports it.
struct AccelerationStatus {
  AccelerationState state = AccelerationState::off_by_setting;
  AccelerationReach reach = AccelerationReach::interface;
  bool in_replay = false;  // what is waited for is the end of a replay, not of a shared game
  HardwareAcceleration asked = HardwareAcceleration::off;
  u8 full_samples = 1;  // a pixel, in the full tier
  u8 full_reach = 0;    // the most that it reaches in this window; 0 when it doesn't draw

  bool operator==(const AccelerationStatus&) const = default;
};

struct ModDetails {
  std::string version, description;
  bool has_profile = false;
  u32 badge_width = 0, badge_height = 0;
  std::vector<u8> badge_pixels;              // red, green, blue and how opaque
  std::string roll_back_from, roll_back_to;  // versions; empty when no earlier one is kept
};

}  // namespace zq::ui::engine_settings
