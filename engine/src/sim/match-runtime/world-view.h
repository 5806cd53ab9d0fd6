// What the screens of a match keep beside the world. The simulation reads none of it.
#pragma once

#include "base/numbers.h"
#include "sim/match-runtime/camera-view.h"

namespace zq {

// What explosions do to the picture.
struct ScreenShake {
  bool active = false;
  i32 duration = 0, countdown = 0;  // ticks
  i32 magnitude_x = 0, magnitude_y = 0;
};

// Bits of `WorldView::display_flags`, of which the player's options have more.
inline constexpr u16 display_damage_bars = 1, display_kill_board_pinned = 0x80;

struct WorldView {
  u16 display_flags = 0, sound_flags = 0, match_flags = 0, menu_flags = 0;
  CameraView camera;
  MouseLook mouse_look;
  RadarView radar;
  std::array<u8, 16> interface_colours{};  // palette indices
  u8 all_translucent = 0;                  // 1 draws every unit half transparent
  u16 paused = 0;                          // bit 0
  u16 pinned_unit = 0;                     // with Shift+F1; no panel shows it
  ScreenShake shake;
  bool show_ranges = false;  // of units and their weapons, by name
};

}  // namespace zq
