#include "app/controls/touch/hud-refresh.h"

#include <algorithm>
#include <utility>

#include "app/controls/game-code-services.h"
#include "app/controls/pad/pad-actions.h"
#include "app/controls/pad/pad-devices.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/placed-hud.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/core/clocks/match-time.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/hud/unit-panel.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selection-orders.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/dialog-actions.h"
#include "base/measures.h"
#include "data/languages.h"
#include "present/text/game-text.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/match-runtime/match.h"
#include "ui/dialogs/dialog-panel.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/engine-settings/settings.h"
#include "ui/touch/hud-texts.h"
#include "view/world-view.h"

namespace zq::app::touch_dispatch_access {
namespace {

using namespace touch_hud;

bool offers(const std::vector<Order>& orders, Order order) { return std::ranges::find(orders, order) != orders.end(); }

// First of the selected, and so nothing that moves.
bool works_selected(Runtime& runtime) {
  const World& world = runtime.match->world;
  const u16 unit = pointer_state(runtime).primary_unit;
  const UnitDef* definition = unit ? definition_of(world, world.units[unit]) : nullptr;
  return definition && definition->bmcode == 0 && (definition->unit_flags & unit_flag_builder);
}

std::string primary_unit_name(Runtime& runtime) {
  const World& world = runtime.match->world;
  const u16 unit = pointer_state(runtime).primary_unit;
  const UnitDef* definition = unit ? definition_of(world, world.units[unit]) : nullptr;
  return std::string{definition ? data::languages::unit_display_name(*definition) : ""};
}

void read_selection(Runtime& runtime, HudState& hud) {
  const World& world = runtime.match->world;
  std::array<u16, group_count + 1> selected_of{};
  u32 selected = 0;
  i64 health = 0, most_health = 0;
  u32 aboard = 0;
  hud.group_sizes = {};
  hud.selection_moves = false;
  for (u32 i = 1; i < world.unit_count; ++i) {
    const Unit& unit = world.units[i];
    if (unit.type_index == 0 || unit.player_id != world.local_player) continue;
    const bool chosen = (unit.state_flags & unit_state::selected) != 0;
    selected += chosen;
    const UnitDef* definition = chosen ? definition_of(world, unit) : nullptr;
    hud.selection_moves |= definition && definition->bmcode != 0;
    health += definition ? std::max<i64>(unit.health, 0) : 0;
    most_health += definition ? definition->max_damage : 0;
    if (definition && definition->transport_capacity > 0) aboard += loaded_child_count(*runtime.match, unit);
    if (unit.squad < 1 || unit.squad > group_count) continue;
    ++hud.group_sizes[static_cast<std::size_t>(unit.squad)];
    if (chosen) ++selected_of[static_cast<std::size_t>(unit.squad)];
  }
  hud.has_selection = selected > 0;
  for (u8 group = 1; group <= group_count; ++group) hud.group_known[group] |= hud.group_sizes[group] != 0;
  hud.selection_group = 0;
  for (u8 group = 1; selected > 0 && group <= group_count; ++group) {
    if (selected_of[group] == selected && hud.group_sizes[group] == selected) hud.selection_group = group;
  }
  hud.selection_name = selected > 0 ? primary_unit_name(runtime) : "";
  if (selected > 1 && !hud.selection_name.empty()) hud.selection_name += " + " + std::to_string(selected - 1);
  hud.selection_label = hud.selection_name;
  if (most_health > 0) hud.selection_label += " (" + std::to_string(100 * health / most_health) + "%)";
  if (aboard > 0)
    hud.selection_label += ", " + std::to_string(aboard) + " " + std::string{data::languages::interface_text("aboard")};
}

// The game's translations may be in its code page.
std::string order_words(Order order) {
  return present::decode_game_text(touch_words(std::string{order_label(order)}), true);
}

TapAction next_tap_action(Runtime& runtime, const TouchState& touch, const std::vector<Order>& orders) {
  const TapAction armed = armed_tap_action(armed_command(runtime));
  if (armed == TapAction::build) return touch.hud.placement.active ? TapAction::place : armed;
  const bool hovers = touch.hover_point && touch.recogniser.fingers_down() == 1 && touch.drag == FingerDrag::none;
  const bool points = !hovers && pad_used(runtime) && !touch_cursor(runtime).touch_owns_cursor;
  const FramePoint pointer{runtime.state.pointer_x, runtime.state.pointer_y};
  const bool on_radar = points && radar_contains(runtime, pointer.x, pointer.y);
  if (points && !on_radar && !on_open_battlefield(runtime, pointer)) return TapAction::none;
  if (hovers || points) {
    const TapAction pointed = tap_action_of(pick_match_cursor(runtime));
    if (points && armed == TapAction::none && pointed == tap_action(Order::attack))
      pad_access::note_named_enemy(runtime, pointer_state(runtime).cursor_unit);
    if (armed != TapAction::none && pointed == tap_action(Order::attack))
      return armed;  // the D-gun has the same cursor
    if (hovers || pointed != TapAction::none) return pointed;
  }
  if (armed != TapAction::none || on_radar) return armed;
  return offers(orders, Order::move) ? tap_action(Order::move) : TapAction::select;
}

// What a new player can't guess comes before what is the same for every order.
const char* armed_hint(Order order, bool queues, bool takes_back) {
  if (takes_back) return "TAP A TARGET · SAME PLACE: TAKE BACK";
  if (order == Order::attack) return "TAP AN ENEMY · BARE GROUND IS ONLY FIRED AT";
  if (order == Order::blast) return "THE COMMANDER'S GREAT GUN · TAP A TARGET";
  return queues ? "TAP POINTS · QUEUE KEEPS ADDING" : "TAP A TARGET · ✕ TAKES IT BACK";
}

const char* placing_hint(PlacingTap next) {
  switch (next) {
    case PlacingTap::put:
      return "TAP WHERE IT GOES";
    case PlacingTap::build:
      return "TAP AGAIN OR HOLD TO BUILD";
    case PlacingTap::build_on_frame:
      return "TAP THE FRAME TO BUILD";
    case PlacingTap::take_back:
      return "TAP AGAIN TO TAKE THE ORDER BACK";
    case PlacingTap::nothing:
      return "TAP ANOTHER PLACE";
  }
  return "";
}

void read_actions(Runtime& runtime, TouchState& touch, const std::vector<Order>& orders) {
  HudState& hud = touch.hud;
  const TapAction armed = armed_tap_action(armed_command(runtime));
  hud.tap_action = next_tap_action(runtime, touch, orders);
  if (hud.tap_action == tap_action(Order::move) && !hud.selection_moves)  // works
    hud.tap_action = armed == TapAction::none ? TapAction::select : TapAction::send;
  hud.enemy_action = order_of(armed)                                             ? armed
                     : armed == TapAction::none && offers(orders, Order::attack) ? tap_action(Order::attack)
                                                                                 : TapAction::none;
  hud.order_armed = armed != TapAction::none;
  hud.right_click_interface = right_click_interface(runtime);
  const auto site = build_site_shown(runtime, runtime.state.pointer_x, runtime.state.pointer_y);
  hud.takes_back = site ? site->planned == PlannedThere::the_same : click_takes_back(runtime);

  const bool queues = hud.latches.active(Latch::queue);
  const std::string title_before = hud.banner.title;
  if (hud.placement.active) {
    hud.banner = {true, std::string{data::languages::interface_text("Place")} + " " + hud.placement.building,
                  std::string{placing_hint(hud.placement.next_tap)} + (queues ? " · QUEUE ON" : "")};
  } else if (const auto order = order_of(armed)) {
    hud.banner = {true, order_words(*order) + " " + std::string{data::languages::interface_text("armed")},
                  armed_hint(*order, queues, hud.takes_back)};
  } else {
    hud.banner = {};
  }
  // It says for fingers what the status just said for a mouse. Only here they read which building is in the hand.
  const bool says_all = hud.placement.active || hud.banner.title != title_before;
  if (hud.banner.shown && !hud.pad.hud && says_all) runtime.state.status_text.clear();
}

void read_match(Runtime& runtime, HudState& hud) {
  hud.paused = match_clock(runtime).paused;
  hud.menu_open = match_menu_shown(runtime);
  ui::frontend_dialogs::Dialog* dialog = ui::frontend_dialogs::dialog_top();
  hud.menu_writes = dialog && player_types(*dialog);
  hud.options_open = engine_settings_dialog(runtime) != nullptr;
  hud.menu_sideways = pad_access::menu_steps_sideways(runtime);
  hud.menu_settings = ingame_menu_column_shown(runtime) && !hud.options_open && engine_settings_fonts(runtime);
  hud.following = match_camera(runtime).tracking;
  hud.chat_open = chat_open(runtime);
  hud.speed_locked = game_speed_locked(runtime);
  hud.multiplayer = keeps_running_inactive(runtime);
  hud.latch_mode = engine_settings(runtime).touch_latches;
}

void fill_rail(Runtime& runtime, TouchState& touch, const std::vector<Order>& orders) {
  HudState& hud = touch.hud;
  const u8 capacity = rail_capacity(touch.viewport);
  hud.rail = {};
  hud.rail_count = 0;
  if (capacity == 0 || !hud.has_selection) return;
  const auto armed = order_of(armed_tap_action(armed_command(runtime)));
  for (const Order order : orders) {
    if (hud.rail_count + 1 < capacity) hud.rail[hud.rail_count++] = {order, false, true, order == armed};
  }
  hud.rail[hud.rail_count++] = {Order::move, true, true, hud.sheet == Sheet::more};
}

std::vector<Offer> offers_of(Runtime& runtime, std::span<const u16> buttons) {
  std::vector<Offer> offers;
  for (const u16 gadget : buttons) {
    const UnitDef* unit = ui::hud::built_by_button(runtime.match->world, hud_gadgets(runtime)[gadget].common.name);
    Offer& offer = offers.emplace_back();
    if (!unit) continue;
    offer.name = data::languages::unit_display_name(*unit);
    offer.costs = "M " + std::to_string(trunc_i32(unit->build_cost_metal)) + "  E " +
                  std::to_string(trunc_i32(unit->build_cost_energy));
  }
  return offers;
}

std::vector<SheetOrder> sheet_orders_of(Runtime& runtime, std::span<const u16> buttons) {
  const auto armed = order_of(armed_tap_action(armed_command(runtime)));
  const std::span<const Order> known = orders_by_priority();
  std::vector<SheetOrder> orders;
  for (const u16 gadget : buttons) {
    const std::string_view word = order_word(hud_gadgets(runtime)[gadget].common.name);
    const auto order = std::ranges::find(known, word, order_name);
    SheetOrder& shown = orders.emplace_back();
    shown.pressed = hud_page(runtime).pressed == gadget;
    if (word.empty() || order == known.end()) {
      shown.words = match_button_words(hud_page(runtime), gadget);
      continue;
    }
    shown.words = order_label(*order);
    shown.order = *order;
    shown.armed = armed == *order;
  }
  return orders;
}

void read_pages(Runtime& runtime, HudState& hud) {
  const i32 page = hud_page(runtime).build_page;
  hud.builder_selected = primary_unit_builds(runtime.match.get(), pointer_state(runtime));
  hud.build_page_shown = page >= 1 && !hud.menu_open;
  hud.builds_in_fives = hud.builder_selected && works_selected(runtime);
  const u16 shown_unit = pointer_state(runtime).primary_unit;
  if (std::exchange(touch_state(runtime).fives_unit, shown_unit) != shown_unit) hud.latches.unlatch(Latch::times_five);
  const std::vector<i32> pages = primary_unit_build_pages(runtime);
  hud.build_pages = static_cast<u8>(pages.size());
  hud.drawer_title = primary_unit_name(runtime);
  const u16 builder = touch_state(runtime).drawer_unit;
  if (hud.sheet == Sheet::drawer && builder && !hud.builder_selected &&
      pointer_state(runtime).primary_unit != builder) {  // whom it was opened for has gone
    close_sheet(runtime, true);
    touch_state(runtime).closed_sheet.unasked = true;
  }
  const bool drawer = hud.sheet == Sheet::drawer;
  if (const auto shown = std::ranges::find(pages, page); drawer && !hud.drawer_orders && shown != pages.end())
    hud.drawer_page = static_cast<u8>(shown - pages.begin());
  const std::vector<u16> items = drawer ? drawer_sheet_gadgets(runtime) : std::vector<u16>{};
  hud.drawer_items = static_cast<u8>(items.size());
  hud.drawer_offers = hud.drawer_orders ? std::vector<Offer>{} : offers_of(runtime, items);
  const SheetGadgets more = hud.sheet == Sheet::more ? more_sheet_gadgets(runtime) : SheetGadgets{};
  hud.more_toggles = static_cast<u8>(more.toggles.size());
  hud.more_orders = static_cast<u8>(more.orders.size());
  std::vector<u16> orders = more.toggles;
  orders.insert(orders.end(), more.orders.begin(), more.orders.end());
  if (drawer && hud.drawer_orders) orders = items;
  hud.sheet_orders = sheet_orders_of(runtime, orders);
}

}  // namespace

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
  const bool asked = std::ranges::any_of(touch.fingers, [](const ClaimedFinger& finger) {
    return finger.held || finger.greyed;  // and still lies there
  });
  if (now_ns / ns_in_ms >= hud.tip.until_ms && !asked) hud.tip = {};

  touch.frame = lay_out(touch.viewport, hud);
  touch.frame_valid = true;
  const u64 pictures = hud.build_ring_open ? build_ring_picture_signature(runtime, hud.build_ring) : 0;
  if (hud == touch.revised_hud && pictures == touch.revised_pictures) return;
  touch.revised_hud = hud;
  touch.revised_pictures = pictures;
  ++touch.revision;
}

std::vector<Order> available_orders(Runtime& runtime) {
  std::vector<Order> orders;
  if (pointer_state(runtime).primary_unit == 0) return orders;
  std::ranges::copy_if(orders_by_priority(), std::back_inserter(orders), [&](Order order) {
    // It stops nothing that a works builds.
    if (order == Order::stop && works_selected(runtime)) return false;
    return order_command_available(runtime, order_name(order));
  });
  return orders;
}

bool right_click_interface(Runtime& runtime) { return runtime.view->interface_mode == 1; }

}  // namespace zq::app::touch_dispatch_access
