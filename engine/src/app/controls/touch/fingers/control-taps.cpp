/*
 * Carries out what fingers do on the on-screen controls, and keeps track of the open sheet, drawer
 * page and radial. press_control and release_control look after the pressed looks, the latches and
 * the held force, while control_tap and control_hold perform the action itself. They share the
 * HudState inside touch_state, which holds one sheet at a time. Sheets are changed here through
 * open_sheet and close_sheet, because closing some of them must also put the match HUD back to
 * suit the selection.
 */
#include "app/controls/touch/fingers/control-taps.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/input/match-hotkeys.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/fingers/radial-orders.h"
#include "app/controls/touch/fingers/select-sheet.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/chat-line.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/hud/side-column/order-panel-host.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/game-speed.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/squads.h"
#include "app/screens/settings/apply-settings.h"
#include "base/measures.h"
#include "data/languages.h"
#include "sim/match-runtime/match.h"
#include "ui/hud/readouts.h"
#include "ui/touch/hud-texts.h"

namespace zq::app::touch_dispatch_access {
namespace {

using namespace touch_hud;

HudState& hud_of(Runtime& runtime) { return touch_state(runtime).hud; }
Point above(const ControlRect& control) { return {middle(control.rect).x, control.rect.y}; }

// False when it was open, and is closed now.
bool toggle_sheet(Runtime& runtime, Sheet sheet) {
  // A different sheet counts as opening: with the speed sheet up, asking for the select sheet
  // switches to it and gives true.
  const bool opens = hud_of(runtime).sheet != sheet;
  opens ? open_sheet(runtime, sheet) : close_sheet(runtime, true);
  return opens;
}

void show_drawer_orders(Runtime& runtime) {
  hud_of(runtime).drawer_orders = true;
  show_match_orders_page(runtime);
}

// Counted from 1. After the last one the first follows.
void show_drawer_page(Runtime& runtime, i32 page) {
  // With no build pages the drawer falls back to the orders, so callers need not check for them
  // first.
  if (primary_unit_build_pages(runtime.match.get(), pointer_state(runtime)) == 0) return show_drawer_orders(runtime);
  show_match_build_page(runtime, std::max(page, 1));
  // The page is read back rather than taken from the argument, since the HUD may have settled on
  // another. Below 1 means that no build page is shown.
  const i32 shown = hud_page(runtime).build_page;
  HudState& hud = hud_of(runtime);
  hud.drawer_orders = shown < 1;
  // Stored from 0, while the HUD counts from 1: page 3 is kept as 2, and callers add 1 to ask for
  // it again.
  if (!hud.drawer_orders) hud.drawer_page = static_cast<u8>(shown - 1);
}

void toggle_drawer(Runtime& runtime) {
  // False means that this tap has closed the drawer, and close_sheet has already restored the HUD.
  if (!toggle_sheet(runtime, Sheet::drawer)) return;
  TouchState& touch = touch_state(runtime);
  const u16 unit = pointer_state(runtime).primary_unit;
  // The page is remembered only for the unit the drawer was last opened for. Another primary unit
  // starts at the first page.
  if (std::exchange(touch.drawer_unit, unit) != unit) touch.hud.drawer_page = 0;
  if (!primary_unit_builds(runtime.match.get(), pointer_state(runtime))) return show_drawer_orders(runtime);
  show_drawer_page(runtime, touch.hud.drawer_page + 1);
}

void turn_drawer_page(Runtime& runtime, i32 step) {
  const i32 shown = hud_page(runtime).build_page;
  // Does nothing while the orders are shown. A step back from page 1 asks for 0, which
  // show_drawer_page raises to 1, so going back stops at the first page.
  if (!hud_of(runtime).drawer_orders && shown >= 1) show_drawer_page(runtime, shown + step);
}

void toggle_more_sheet(Runtime& runtime) {
  if (toggle_sheet(runtime, Sheet::more)) show_match_orders_page(runtime);
}

void store_as_free_group(Runtime& runtime) {
  const HudState& hud = hud_of(runtime);
  // The search skips entry 0, and the index found is itself the group number: with sizes 0, 3, 0,
  // 2 it is group 2. When no entry is empty, nothing is stored.
  const auto free = std::find(hud.group_sizes.begin() + 1, hud.group_sizes.end(), 0);
  if (hud.has_selection && free != hud.group_sizes.end()) {
    assign_squad(runtime, static_cast<i32>(free - hud.group_sizes.begin()));
  }
}

void choose_menu_item(Runtime& runtime, u8 item) {
  const Sheet sheet = hud_of(runtime).sheet;
  // The items of the select sheet have a handler of their own; the other sheets translate theirs
  // through menu_item_action.
  if (sheet == Sheet::select) return select_item(runtime, item);
  switch (const MenuAction action = menu_item_action(sheet, item)) {
    case MenuAction::none:
      return;
    case MenuAction::slower:
    case MenuAction::faster:
      // The sheet stays open, so the speed can be changed several steps in a row.
      if (!game_speed_locked(runtime)) adjust_game_speed(runtime, action == MenuAction::faster ? 1 : -1);
      return;
    case MenuAction::game_menu:
      close_sheet(runtime, false);
      return press_match_key(runtime, SDLK_F2);
    case MenuAction::chat:
      close_sheet(runtime, false);
      return press_chat(runtime);
  }
}

// Null for a closed ring, an item past the last slot or a disabled slot. The pointer leads into
// the HudState, so it should not be kept once the ring may have been rebuilt.
const touch_hud::BuildSlot* enabled_wedge(Runtime& runtime, u8 item) {
  const HudState& hud = hud_of(runtime);
  const auto& slots = hud.build_ring.slots;
  return hud.build_ring_open && item < slots.size() && slots[item].enabled ? &slots[item] : nullptr;
}

void build_wedge_tap(Runtime& runtime, const ControlRect& control, u64 now_ns) {
  const touch_hud::BuildSlot* slot = enabled_wedge(runtime, control.item);
  if (!slot) return;
  switch (const BuildWedgeKind kind = slot->kind) {
    case BuildWedgeKind::self_destruct:
      // A tap on this wedge only explains; it destroys nothing.
      return show_tip(touch_state(runtime), self_destruct_tip, above(control), now_ns);
    case BuildWedgeKind::info:
      return show_unit_info(runtime);
    case BuildWedgeKind::page_previous:
    case BuildWedgeKind::page_next:
      return turn_build_ring_page(runtime, kind == BuildWedgeKind::page_next);
    default:
      // A negative gadget means that the wedge has none to activate. The kind was copied above, so
      // the test after this does not read the slot again.
      if (slot->gadget >= 0) activate_match_hud(runtime, static_cast<std::size_t>(slot->gadget), true);
      if (kind == BuildWedgeKind::unit) use_latch(runtime, ActionClass::build_button);
  }
}

bool build_wedge_hold(Runtime& runtime, const ControlRect& control) {
  const touch_hud::BuildSlot* slot = enabled_wedge(runtime, control.item);
  // Only a unit's wedge can be held: the tap activates its gadget with true to order, the hold
  // with false to take an order back.
  if (!slot || slot->kind != BuildWedgeKind::unit || slot->gadget < 0) return false;
  take_back_build_order(runtime, static_cast<std::size_t>(slot->gadget));
  return true;
}

// Under a match's menu nothing is selected or ordered, and the letters of a chat line would press its buttons.
bool waits_for_menu(Runtime& runtime, const ControlRect& control) {
  using enum Control;
  constexpr Control kinds[] = {menu, pause, speed, zoom_out, zoom_in};
  // Several sheets use menu_item for their entries, so the open sheet has to tell whether this one
  // changes the speed.
  const bool speed_item = control.control == menu_item && hud_of(runtime).sheet == Sheet::speed;
  return dialog_takes_input(runtime) && !speed_item && std::ranges::count(kinds, control.control) == 0;
}

bool helps_when_held(const ControlRect& control) {
  using enum Control;
  constexpr Control kinds[] = {clear, select, store, pause, speed, chat,       centre,     follow,
                               next,  info,   menu,  build, more,  rail_order, more_action};
  // A more_action that self-destructs is left out, so holding it brings up no help text. Its tip
  // comes with a tap instead.
  return std::ranges::count(kinds, control.control) != 0 && !control.self_destructs();
}

std::string help_on(const HudState& hud, const ControlRect& control) {
  if (!hud.pad.badges) return std::string{control_help(control.control, control.item)};
  return control_help_with_pad(control.control, control.item, hud.pad.map, hud.pad.glyphs);
}

}  // namespace

void press_control(Runtime& runtime, const ControlRect& control, u64 now_ns) {
  if (control.control == Control::none) return;
  // Acts as soon as the finger lands, and leaves no look or latch behind for the release to undo.
  if (control.control == Control::dismiss) return static_cast<void>(close_overlay(runtime));
  HudState& hud = hud_of(runtime);
  // Takes the first entry that is free or already shows this control. If others fill them all, the
  // control still works and merely lacks its pressed look.
  const auto look = std::ranges::find_if(hud.pressed_looks, [&](const ControlRect& pressed) {
    return pressed.control == Control::none || pressed.same_as(control);
  });
  if (look != hud.pressed_looks.end()) *look = control;
  if (const auto latch = control_latch(control.control)) hud.latches.press(*latch, now_ns / ns_in_ms);
  if (control.control == Control::force) hud.force_held = true;
  // Comes after the latch and the force flag are set, so that the modifiers are worked out from
  // their new state.
  refresh_pointer_modifiers(runtime);
}

void release_control(Runtime& runtime, const ControlRect& control, bool counts, u64 now_ns) {
  HudState& hud = hud_of(runtime);
  // Goes through all entries, because a control pressed again can have taken an earlier free one
  // while its old entry still stood.
  for (ControlRect& look : hud.pressed_looks) {
    if (look.same_as(control)) look = {};
  }
  // A release that does not count cancels the latch's press instead of completing it.
  if (const auto latch = control_latch(control.control)) {
    counts ? hud.latches.release(*latch, now_ns / ns_in_ms, hold_delay_ms(engine_settings(runtime)))
           : hud.latches.cancel(*latch);
  }
  if (control.control == Control::force) hud.force_held = false;
  // Lifting the finger throws away the progress made, so the next hold starts from nothing.
  if (control.self_destructs()) hud.self_destruct_progress = 0;
  refresh_pointer_modifiers(runtime);
}

void control_tap(Runtime& runtime, const ControlRect& control, u64 now_ns) {
  if (!in_match(runtime) || waits_for_menu(runtime, control)) return;
  HudState& hud = hud_of(runtime);
  switch (control.control) {
    case Control::clear:
    case Control::cancel_placement:
    case Control::cancel_order:
      return clear_or_cancel_match_command(runtime);
    case Control::select:
      toggle_sheet(runtime, Sheet::select);
      return;
    case Control::speed:
      toggle_sheet(runtime, Sheet::speed);
      return;
    case Control::menu:
      // Only a phone has the sheet in between. Elsewhere, or with the menu already open, the
      // button acts as F2 does.
      if (!touch_state(runtime).viewport.phone || hud_of(runtime).menu_open) return press_match_key(runtime, SDLK_F2);
      toggle_sheet(runtime, Sheet::phone_menu);
      return;
    case Control::menu_item:
      return choose_menu_item(runtime, control.item);
    case Control::store:
      return store_as_free_group(runtime);
    case Control::group:
    case Control::group_wedge:
      return select_group(runtime, control.item);
    case Control::pause:
      return press_match_key(runtime, SDLK_PAUSE);
    case Control::chat:
      return press_chat(runtime);
    case Control::centre:
      return press_match_key(runtime, SDLK_SPACE);
    case Control::follow:
      return press_match_key(runtime, SDLK_T);
    case Control::next:
      return press_match_key(runtime, SDLK_N);
    case Control::more_action:
      if (control.self_destructs()) return show_tip(touch_state(runtime), self_destruct_tip, above(control), now_ns);
      // Closed with restore, so the HUD suits the selection again before the unit's info is shown
      // by the case below.
      close_sheet(runtime, true);
      [[fallthrough]];
    case Control::info:
      return show_unit_info(runtime);
    case Control::zoom_out:
    case Control::zoom_in:
      // The buttons lie off the spot the player is looking at, so the zoom is about the middle of
      // the battlefield and not about the finger.
      return handle_match_zoom(runtime, control.control == Control::zoom_in ? 1 : -1,
                               battlefield_centre(runtime.layout).x, battlefield_centre(runtime.layout).y);
    case Control::rail_order:
      // The rail can have fewer entries than the item number supposes, so this test must precede
      // both reads of hud.rail.
      if (control.item >= hud.rail_count) return;
      if (hud.rail[control.item].more) return toggle_more_sheet(runtime);
      arm_match_command(runtime, order_name(hud.rail[control.item].order), true);
      return;
    case Control::more:
      return toggle_more_sheet(runtime);
    case Control::build:
      return toggle_drawer(runtime);
    case Control::build_tab:
      return show_drawer_page(runtime, hud.drawer_page + 1);
    case Control::orders_tab:
      return show_drawer_orders(runtime);
    case Control::close_drawer:
      return close_sheet(runtime, true);
    case Control::page_previous:
    case Control::page_next:
      return turn_drawer_page(runtime, control.control == Control::page_next ? 1 : -1);
    case Control::radial_wedge:
      return radial_pick(runtime, static_cast<RadialItem>(control.item));
    case Control::radial_hub:
      hud.radial.queue = !hud.radial.queue;
      return;
    case Control::build_wedge:
      return build_wedge_tap(runtime, control, now_ns);
    // Controls without an action on a tap end here; force, for one, has done its work in
    // press_control and release_control.
    default:
      return;
  }
}

// True means that the hold did something of its own. Groups show the difference from a tap: a tap
// selects the group, a hold stores it.
bool control_hold(Runtime& runtime, const ControlRect& control, u64 now_ns) {
  if (waits_for_menu(runtime, control)) return false;
  if (control.control == Control::build_wedge) return build_wedge_hold(runtime, control);
  if (control.control == Control::group || control.control == Control::group_wedge) {
    store_group(runtime, control.item);
    return true;
  }
  const bool helps = helps_when_held(control);
  // A latch control without help gives the same tick but returns false, since nothing has been
  // carried out here.
  if (helps || control_latch(control.control)) play_haptic(runtime, Haptic::tap);
  if (helps) show_tip(touch_state(runtime), help_on(hud_of(runtime), control), above(control), now_ns);
  return helps;
}

void hold_force(Runtime& runtime, bool on) {
  // Refreshes the modifiers only on a real change, so it can be called repeatedly with the same
  // value at little cost.
  if (std::exchange(hud_of(runtime).force_held, on) != on) refresh_pointer_modifiers(runtime);
}

void open_sheet(Runtime& runtime, Sheet sheet) {
  HudState& hud = hud_of(runtime);
  hud.radial_open = false;
  // The old sheet is closed first so that its HUD page is restored before the new sheet's caller
  // chooses one. Opening the sheet that is already up restores nothing.
  if (hud.sheet != sheet) close_sheet(runtime, true);
  hud.sheet = sheet;
}

void close_sheet(Runtime& runtime, bool restore) {
  const Sheet sheet = std::exchange(hud_of(runtime).sheet, Sheet::none);
  // Opening these two turns the match HUD to another page, so they alone need it put back. While a
  // building is being placed the HUD is left as it is.
  if (restore && (sheet == Sheet::more || sheet == Sheet::drawer) && !placing_building(runtime)) {
    apply_match_hud_for_selection(runtime);
  }
}

bool close_overlay(Runtime& runtime) {
  HudState& hud = hud_of(runtime);
  // The radial goes first and alone. The result tells the caller whether the tap was used up: a
  // two-finger tap clears the selection or command only on false.
  if (std::exchange(hud.radial_open, false)) return true;
  const bool open = hud.sheet != Sheet::none;
  close_sheet(runtime, true);
  return open;
}

void take_back_build_order(Runtime& runtime, std::size_t gadget) {
  activate_match_hud(runtime, gadget, false);
  play_haptic(runtime, Haptic::armed);
  use_latch(runtime, ActionClass::build_button);
}

void turn_build_ring_page(Runtime& runtime, bool forward) {
  // At least 1, so that stepping back can never ask for page 0.
  const i32 pages = std::max(primary_unit_build_pages(runtime.match.get(), pointer_state(runtime)), 1);
  const i32 shown = hud_page(runtime).build_page;
  // Wraps both ways, unlike the drawer: with 3 pages, forward from 3 gives 1 and back from 1 gives
  // 3.
  const i32 next = forward ? (shown < pages ? shown + 1 : 1) : (shown > 1 ? shown - 1 : pages);
  // A group has no page of its own, which would be kept.
  if (!match_panel_unit(runtime)) return open_match_build_page(runtime, next);
  show_match_page_by_key(runtime, static_cast<u32>(next));
}

void show_tip(TouchState& touch, std::string_view text, Point at, u64 now_ns) {
  constexpr u64 lasts_ms = 2500;
  // The end time is in milliseconds, though the clock comes in nanoseconds: a tip shown at 4000 ms
  // lasts until 6500. An empty text leaves the present tip in place.
  if (!text.empty()) touch.hud.tip = {std::string{text}, at, now_ns / ns_in_ms + lasts_ms};
}

}  // namespace zq::app::touch_dispatch_access
