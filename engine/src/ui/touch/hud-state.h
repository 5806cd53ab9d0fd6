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

// What a build button in the drawer builds.
struct Offer {
  std::string name, costs;
  bool operator==(const Offer&) const = default;
};

// An order or a switch of the game's own page, as a sheet shows it.
struct SheetOrder {
  std::string words;           // for a switch those of its state
  std::optional<Order> order;  // none for a switch
  bool armed = false, pressed = false;
  bool operator==(const SheetOrder&) const = default;
};

struct Banner {
  bool shown = false;
  std::string title, hint;
  bool operator==(const Banner&) const = default;
};

// What the next tap does with a building, on its frame or where the last one was.
enum class PlacingTap : u8 { put, build, build_on_frame, take_back, nothing };

// A building that a finger is about to place.
struct Placement {
  bool active = false, site_ok = false;
  PlacingTap next_tap = PlacingTap::put;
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

// What a pad aims at in a ring: it tells what letting go does. A `deed` needs no target, and `target` asks for one.
// Letting go orders the `first_product` of a works, but no more after it.
enum class RingAim : u8 {
  nothing,
  refused,
  order,
  deed,
  target,
  page,
  first_product,
  product,
  standing,
  self_destruct
};

enum class PointerOn : u8 { map, button, panel };  // the map: the battlefield or the radar

struct PadLook {
  bool hud = false;     // a pad is played with, and no finger
  bool badges = false;  // controls tell their buttons
  bool missed = false;  // it was unplugged, and nothing else was used since
  pad_controls::GlyphStyle glyphs = pad_controls::GlyphStyle::xbox;
  pad_controls::MapContext map;
  bool force_shown = false, force_active = false;
  bool groups_layer = false, over_build_button = false;
  PointerOn pointer_on = PointerOn::map;
  bool in_menus = false;                    // a menu or a question has its buttons
  std::optional<u8> radial_aim, build_aim;  // wedges
  Point aim_at;
  bool ring_by_pad = false, ring_held = false;
  RingAim ring_aim = RingAim::nothing;
  bool by_fives = false;  // a works takes so many for one press
  GroupRing group_ring;
  bool group_ring_shown = false;
  f32 hold_progress = 0;  // 0 to 1
  Point hold_at;
  bool operator==(const PadLook&) const = default;
};

struct HudState {
  bool active = false;
  bool paused = false, menu_open = false, options_open = false, following = false, chat_open = false;
  bool menu_writes = false;    // its frame stands on a field for text
  bool menu_sideways = false;  // or on a value that only left and right change
  bool menu_settings = false;  // the options open from it by their own button
  bool speed_locked = false, multiplayer = false;
  bool has_selection = false, selection_moves = false, builder_selected = false, build_page_shown = false;
  bool builds_in_fives = false;                 // a works; buildings are placed one by one
  std::string selection_name, selection_label;  // the latter tells how it is, too
  TapAction tap_action = TapAction::none, enemy_action = TapAction::none;
  bool order_armed = false, right_click_interface = false;
  bool takes_back = false;  // a click where the pointer is, or where the last tap was: a queued order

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
  std::vector<Offer> drawer_offers;  // of a build page
  u8 more_toggles = 0, more_orders = 0;
  std::vector<SheetOrder> sheet_orders;  // in the cells, where these don't show what can be built

  std::array<u16, group_count + 1> group_sizes{};   // by their numbers, from 1
  std::array<bool, group_count + 1> group_known{};  // there were in this match: the dead keep their places
  u8 selection_group = 0;                           // that is selected, and nothing else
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
