// HUD state: all that the touch controls show of a match. When it stays the same, so does their picture.
#pragma once

#include <string>
#include <vector>

#include "ui/pad/pad-controls.h"
#include "ui/touch/hud-rings.h"

namespace zq::ui::touch_hud {

struct RailSlot {
  Order order = Order::move;
  bool more = false;  // it opens the sheet of further orders instead
  bool available = false, armed = false;
  bool operator==(const RailSlot&) const = default;
};

struct Banner {
  bool shown = false;
  std::string title, hint;
  bool operator==(const Banner&) const = default;
};

// A building that a finger is about to place.
struct Placement {
  bool active = false, site_ok = false;
  Point ghost;
  std::string building;
  bool operator==(const Placement&) const = default;
};

struct Tip {
  std::string text;
  Point at;
  u64 until_ms = 0;  // 0: there is none
  bool operator==(const Tip&) const = default;
};

struct PadLook {
  bool hud = false;     // a pad is played with, and no finger
  bool badges = false;  // controls tell their buttons
  pad_controls::GlyphStyle glyphs = pad_controls::GlyphStyle::xbox;
  pad_controls::MapContext map;
  bool force_shown = false, force_active = false;
  bool groups_layer = false, over_build_button = false;
  std::optional<u8> radial_aim, build_aim;  // wedges
  Point aim_at;
  bool ring_by_pad = false, works_ring = false;
  GroupRing group_ring;
  bool group_ring_shown = false;
  f32 hold_progress = 0;  // 0 to 1
  Point hold_at;
  bool operator==(const PadLook&) const = default;
};

struct HudState {
  bool active = false;
  bool paused = false, menu_open = false, following = false, chat_open = false;
  bool speed_locked = false, multiplayer = false;
  bool has_selection = false, builder_selected = false, build_page_shown = false;
  std::string selection_name;
  TapAction tap_action = TapAction::none, enemy_action = TapAction::none;
  bool order_armed = false, right_click_interface = false;

  LatchMode latch_mode = LatchMode::stay_on;
  Latches latches;
  bool force_held = false;
  std::array<ControlRect, 2> pressed_looks{};
  f32 self_destruct_progress = 0;  // 0 to 1

  Sheet sheet = Sheet::none;
  std::optional<u8> sheet_focus;  // the item that a pad would choose
  bool drawer_orders = false;     // else a build page
  u8 drawer_page = 0;             // from 0
  u8 build_pages = 0, drawer_items = 0;
  std::string drawer_title;
  u8 more_toggles = 0, more_orders = 0;

  std::array<u16, group_count + 1> group_sizes{};  // by their numbers, from 1
  u8 selection_group = 0;                          // that is selected, and nothing else
  std::array<RailSlot, 8> rail{};
  u8 rail_count = 0;

  Radial radial;
  bool radial_open = false;
  BuildRing build_ring;
  bool build_ring_open = false;
  Banner banner;
  Placement placement;
  Tip tip;
  PadLook pad;

  bool operator==(const HudState&) const = default;
};

}  // namespace zq::ui::touch_hud
