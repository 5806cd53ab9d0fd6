/*
 * Copies the state of the match into the HUD state each frame, lays the controls out from it and
 * raises a revision number when something visible differs. The selection is read first, because
 * the rail depends on it, and the orders open to the selected units are gathered once and shared
 * by the steps that follow. The layout comes last, as it works on the finished HUD state. What a
 * tap would do is settled here too, from the armed command, the pointer and the selected units.
 */
#include "app/controls/touch/hud-refresh.h"

#include <algorithm>
#include <utility>

#include "app/controls/game-code-services.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/placed-hud.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "base/measures.h"
#include "data/languages.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/settings.h"
#include "ui/touch/hud-texts.h"
#include "view/world-view.h"

namespace zq::app::touch_dispatch_access {
namespace {

using namespace touch_hud;

bool offers(const std::vector<Order>& orders, Order order) { return std::ranges::find(orders, order) != orders.end(); }

// One pass counts the local player's units per group, and how many of each group are selected.
// Number 0 stands for no unit, so the loop starts at 1, and records without a type are passed
// over.
void read_selection(Runtime& runtime, HudState& hud) {
  const World& world = runtime.match->world;
  std::array<u16, group_count + 1> selected_of{};
  u32 selected = 0;
  hud.group_sizes = {};
  for (u32 i = 1; i < world.unit_count; ++i) {
    const Unit& unit = world.units[i];
    if (unit.type_index == 0 || unit.player_id != world.local_player) continue;
    const bool chosen = (unit.state_flags & unit_state::selected) != 0;
    selected += chosen;
    if (unit.squad < 1 || unit.squad > group_count) continue;
    ++hud.group_sizes[static_cast<std::size_t>(unit.squad)];
    if (chosen) ++selected_of[static_cast<std::size_t>(unit.squad)];
  }
  hud.has_selection = selected > 0;
  hud.selection_group = 0;
  for (u8 group = 1; selected > 0 && group <= group_count; ++group) {
    // A group is shown as selected only if the selection is exactly that group. With three units
    // of group 2 selected out of four, 3 == 3 holds but 4 == 3 does not, so no group is marked.
    if (selected_of[group] == selected && hud.group_sizes[group] == selected) hud.selection_group = group;
  }
  hud.selection_name = selected > 0 ? unit_info_name(runtime, pointer_state(runtime).primary_unit) : "";
  // The primary unit lends its name and the rest are counted: three selected units read as the
  // name and "+ 2".
  if (selected > 1 && !hud.selection_name.empty()) hud.selection_name += " + " + std::to_string(selected - 1);
}

// The game's translations may be in its code page.
std::string order_words(Order order) {
  return present::decode_game_text(touch_words(std::string{order_label(order)}), true);
}

// A works does not: where its machines go it is told only with Move armed.
bool anyone_moves(Runtime& runtime) {
  return std::ranges::any_of(selected_local_ids(runtime),
                             [&](u16 unit) { return runtime.match->world.units[unit].has_movement != 0; });
}

// An armed building comes first, then what a hovering finger or the pad's pointer points at, then
// an armed order, and last the default for the selection.
TapAction next_tap_action(Runtime& runtime, const TouchState& touch, const std::vector<Order>& orders) {
  const TapAction armed = armed_tap_action(armed_command(runtime));
  // A building whose ghost stands on the battlefield is placed by the next tap; before that the
  // action is still to build.
  if (armed == TapAction::build) return touch.hud.placement.active ? TapAction::place : armed;
  // A finger counts as hovering only while it is alone and drags nothing.
  const bool hovers = touch.hover_point && touch.recogniser.fingers_down() == 1 && touch.drag == FingerDrag::none;
  const bool points = !hovers && pad_used(runtime) && !touch_cursor(runtime).touch_owns_cursor;
  // With the pad's pointer off the open battlefield no action is offered, even when an order is
  // armed.
  if (points && !on_open_battlefield(runtime, {runtime.state.pointer_x, runtime.state.pointer_y}))
    return TapAction::none;
  if (hovers || points) {
    TapAction pointed = tap_action_of(pick_match_cursor(runtime));
    // The cursor can show Move though nobody selected can drive. With nothing armed that would
    // promise an order without effect, so it is taken away.
    if (pointed == tap_action(Order::move) && armed == TapAction::none && !anyone_moves(runtime))
      pointed = TapAction::none;
    // A hovering finger's answer stands even when it is none. The pad's pointer falls through
    // instead, to the armed order or the default.
    if (hovers || pointed != TapAction::none) return pointed;
  }
  if (armed != TapAction::none) return armed;
  // With nothing armed or pointed at, a tap moves the selection if at least one unit in it can
  // move, and otherwise selects.
  return offers(orders, Order::move) && anyone_moves(runtime) ? tap_action(Order::move) : TapAction::select;
}

void read_actions(Runtime& runtime, TouchState& touch, const std::vector<Order>& orders) {
  HudState& hud = touch.hud;
  const TapAction armed = armed_tap_action(armed_command(runtime));
  hud.tap_action = next_tap_action(runtime, touch, orders);
  // An armed order applies to enemies as well. Otherwise they are attacked if the selection can do
  // so.
  hud.enemy_action = order_of(armed)                 ? armed
                     : offers(orders, Order::attack) ? tap_action(Order::attack)
                                                     : TapAction::none;
  hud.order_armed = armed != TapAction::none;
  hud.right_click_interface = right_click_interface(runtime);

  const bool queues = hud.latches.active(Latch::queue);
  // The ghost is asked about before the armed order, so its banner wins. With neither, the banner
  // is emptied, or the last one would stay.
  if (hud.placement.active) {
    hud.banner = {true, std::string{data::languages::interface_text("Place")} + " " + hud.placement.building,
                  queues ? "DOUBLE TAP OR HOLD TO BUILD · QUEUE ON" : "DOUBLE TAP OR HOLD TO BUILD"};
  } else if (const auto order = order_of(armed)) {
    hud.banner = {true, order_words(*order) + " " + std::string{data::languages::interface_text("armed")},
                  queues ? "TAP POINTS · QUEUE KEEPS ADDING" : "TAP A TARGET · ✕ TAKES IT BACK"};
  } else {
    hud.banner = {};
  }
}

void read_match(Runtime& runtime, HudState& hud) {
  hud.paused = match_clock(runtime).paused;
  hud.menu_open = match_menu_shown(runtime);
  hud.following = match_camera(runtime).tracking;
  hud.chat_open = chat_open(runtime);
  hud.speed_locked = game_speed_locked(runtime);
  hud.multiplayer = keeps_running_inactive(runtime);
  hud.latch_mode = engine_settings(runtime).touch_latches;
}

// The rail is rebuilt from nothing each frame and stays empty without a selection or without room
// for even one button.
void fill_rail(Runtime& runtime, TouchState& touch, const std::vector<Order>& orders) {
  HudState& hud = touch.hud;
  const u8 capacity = rail_capacity(touch.viewport);
  hud.rail = {};
  hud.rail_count = 0;
  if (capacity == 0 || !hud.has_selection) return;
  const auto armed = order_of(armed_tap_action(armed_command(runtime)));
  for (const Order order : orders) {
    // One place is kept for the button that opens the remaining orders: with a capacity of 5, at
    // most four orders go in by priority and the fifth place is that button's.
    if (hud.rail_count + 1 < capacity) hud.rail[hud.rail_count++] = {order, false, true, order == armed};
  }
  // Move only fills the field here, as the flag after it makes this the button for more. It lights
  // up while its sheet is open.
  hud.rail[hud.rail_count++] = {Order::move, true, true, hud.sheet == Sheet::more};
}

void read_pages(Runtime& runtime, HudState& hud) {
  const i32 page = hud_page(runtime).build_page;
  hud.builder_selected = primary_unit_builds(runtime.match.get(), pointer_state(runtime));
  hud.build_page_shown = page >= 1 && !hud.menu_open;
  hud.build_pages = static_cast<u8>(primary_unit_build_pages(runtime.match.get(), pointer_state(runtime)));
  hud.drawer_title = hud.builder_selected ? unit_info_name(runtime, pointer_state(runtime).primary_unit) : "BUILD";
  const bool drawer = hud.sheet == Sheet::drawer;
  // The game counts build pages from 1 and the drawer from 0, so page 3 becomes 2. Below 1 no page
  // is open, and then, or while the drawer shows orders, its last page is kept.
  if (drawer && !hud.drawer_orders && page >= 1) hud.drawer_page = static_cast<u8>(page - 1);
  // Gadgets are counted only for the sheet that is open; the others report 0.
  hud.drawer_items = drawer ? static_cast<u8>(drawer_sheet_gadgets(runtime).size()) : u8{0};
  const SheetGadgets more = hud.sheet == Sheet::more ? more_sheet_gadgets(runtime) : SheetGadgets{};
  hud.more_toggles = static_cast<u8>(more.toggles.size());
  hud.more_orders = static_cast<u8>(more.orders.size());
}

}  // namespace

// The viewport is set first because the rail's capacity is worked out from it. The selection must
// be read before the rail is filled, and the open sheet must be known before its gadgets are
// counted.
void refresh_hud(Runtime& runtime, u64 now_ns) {
  TouchState& touch = touch_state(runtime);
  HudState& hud = touch.hud;
  touch.viewport = touch_viewport(runtime);
  hud.active = true;
  read_selection(runtime, hud);
  const std::vector<Order> orders = available_orders(runtime);
  read_actions(runtime, touch, orders);
  read_match(runtime, hud);
  fill_rail(runtime, touch, orders);
  read_pages(runtime, hud);
  // Time is cut to whole milliseconds, and the tip goes in the very millisecond it names.
  if (now_ns / ns_in_ms >= hud.tip.until_ms) hud.tip = {};

  touch.frame = lay_out(touch.viewport, hud);
  touch.frame_valid = true;
  // The pictures in the build ring are not part of the HUD state, so a signature stands for them
  // while the ring is open; without it a changed picture would not raise the revision.
  const u64 pictures = hud.build_ring_open ? build_ring_picture_signature(runtime, hud.build_ring) : 0;
  if (hud == touch.revised_hud && pictures == touch.revised_pictures) return;
  touch.revised_hud = hud;
  touch.revised_pictures = pictures;
  ++touch.revision;
}

// Copying from the list by priority keeps that order, on which the rail relies when it runs out of
// room. Without a primary unit the answer is empty.
std::vector<Order> available_orders(Runtime& runtime) {
  std::vector<Order> orders;
  if (pointer_state(runtime).primary_unit == 0) return orders;
  std::ranges::copy_if(orders_by_priority(), std::back_inserter(orders),
                       [&](Order order) { return order_command_available(runtime, order_name(order)); });
  return orders;
}

bool right_click_interface(Runtime& runtime) { return runtime.view->interface_mode == 1; }

}  // namespace zq::app::touch_dispatch_access
