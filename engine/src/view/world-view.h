// World view: what one player sees of a match, points at, has selected and is told. No rule knows of it.
#pragma once

#include "sim/match-runtime/legacy-records.h"
#include "view/camera-view.h"
#include "view/display-options.h"

namespace zq {

struct MessageEntry {
  char text[64] = {};
  i32 tick = 0;
  u16 unit = 0;
  u8 player_byte = 0;  // 10 for system lines
  u8 flags = 0;        // `sim::messages::entry_flag`
};

// Where the time of the program goes: nine categories, in milliseconds.
struct ProfileTimes {
  u32 last = 0, window_total = 0;
  u32 window[9] = {}, running[9] = {};
};

// Bits of `WorldView::hud_flags`.
namespace hud_flag {
constexpr u16 refresh = 0x10;  // what is selected has changed, or what it can do
constexpr u16 next_page = 0x80, previous_page = 0x100, orders_page = 0x200, build_page = 0x400, unit_info = 0x800;
constexpr u16 fire_mask = 0x7000;  // the fire order that the order panel shows
constexpr u32 fire_shift = 12;
}  // namespace hud_flag

// Bits of `WorldView::pointer_flags`.
namespace pointer_flag {
constexpr u8 over_radar = 1, over_battlefield = 2, over_map = 4;  // the last: over either of them
constexpr u8 radar_locked = 8, radar_scrolls = 16, scrolls_with_right = 32;
}  // namespace pointer_flag

// Bits of `WorldView::key_state`.
enum HeldKey : u8 { held_left = 1, held_right = 2, held_shift = 4, held_control = 8 };

struct WorldView {
  explicit WorldView(World& shown) : world(shown) {}

  World& world;

  // Pointer, camera, selection and order panel.
  i32 view_rect[4] = {};  // left, top, right, bottom in screen pixels
  i32 camera_x = 0, camera_z = 0;
  i32 pointer[2] = {};
  i32 drag_box[6] = {};
  i32 minimap_rect[4] = {};
  i32 visible_count = 0;
  u16 panel_unit = 0, hud_flags = 0;
  u8 pointer_command = 1, pointer_flags = 0, key_state = 0;
  i32 interface_mode = 0;
  FixedVec3 pointer_position;
  u16 hover_unit = 0;

  u16 info_unit = 0;  // whom a panel tells about

  // The log of messages and the line that the player writes.
  MessageEntry messages[30];
  u16 message_head = 0, message_tail = 0;
  i32 line_capacity = 0, text_scroll = 0, log_style = 0;
  u32 screen_chat = 0;
  u8 chat_mode = 0;
  u16 chat_targets = 0;  // a bit for each player

  ProfileTimes profile_times;
  u16 display_flags = 0, sound_flags = 0, match_flags = 0, menu_flags = 0;
  CameraView camera;
  MouseLook mouse_look;
  RadarView radar;
  std::array<u8, 16> interface_colours{};  // palette indices
  u16 paused = 0;                          // bit 0
  u16 pinned_unit = 0;                     // with Shift+F1; no panel shows it
  bool show_ranges = false;                // of units and their weapons, by name
};

}  // namespace zq
