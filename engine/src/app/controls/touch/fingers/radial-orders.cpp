/*
 * Opens the ring at a held point with the items that suit the unit found there and the current
 * selection, then carries out the one picked. Opening moves the pointer first and leaves the ring,
 * its origin and the unit's number in the HUD state; picking reads them back, so it needs a ring
 * that is open. An order then goes out as a mouse would give it: the command is armed and a left
 * click follows at the chosen point. TYPE and INFO go through unit selection and the info panel
 * instead.
 */
#include "app/controls/touch/fingers/radial-orders.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/hud-refresh.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/left-click.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "base/scoped-value.h"
#include "data/languages.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app::touch_dispatch_access {
namespace {

using namespace touch_hud;

// An armed command wins over whatever the cursor would do at the pointer. A tap action that is no
// order suggests nothing.
std::optional<RadialItem> suggested_item(Runtime& runtime) {
  const TapAction armed = armed_tap_action(armed_command(runtime));
  const auto order = order_of(armed != TapAction::none ? armed : tap_action_of(pick_match_cursor(runtime)));
  return order ? std::optional{radial_item(*order)} : std::nullopt;
}

// Arming can fail, and then nothing is clicked. Stop has no target, so it ends with the arming and
// reaches neither the click nor the latch.
void give_order(Runtime& runtime, Order order, FramePoint at, bool queued) {
  if (!arm_match_command(runtime, order_name(order), false) || order == Order::stop) return;
  {
    u16& modifiers = touch_state(runtime).virtual_modifiers;
    // Shift is lent to the click for this block and the former bits return at its end. The refresh
    // must come after the change, so that the click sees it. Without queueing the bits stay as
    // they are, so a Shift that is already held still counts.
    const base::ScopedValue shift{modifiers, static_cast<u16>(queued ? modifiers | SDL_KMOD_LSHIFT : modifiers)};
    refresh_pointer_modifiers(runtime);
    handle_match_left_click(runtime, at.x, at.y, 1);
  }
  use_latch(runtime, ActionClass::order);
}

// As a double click would, whatever is latched.
void select_type(Runtime& runtime, FramePoint at) {
  {
    const base::ScopedValue unlatched{touch_state(runtime).hud.latches, Latches{}};
    refresh_pointer_modifiers(runtime);
    select_match_unit(runtime, at.x, at.y, 2);
  }
  // The pointer's modifiers were last worked out with no latches set, so they are worked out again
  // once the latches are back.
  refresh_pointer_modifiers(runtime);
}

// Where the unit is by now that the finger was on, which may have moved on meanwhile. Out of sight it leads nowhere.
FramePoint place_of(Runtime& runtime, u16 unit, FramePoint finger) {
  // The number was noted earlier and its unit may be gone by now, so its presence is checked
  // before its position is asked for.
  if (!match_unit_present(runtime, unit) || !unit_on_screen(runtime, unit)) return finger;
  const MapPoint at = unit_click_point(runtime, unit);
  const FramePoint point = frame_point({at.x, at.y});
  return battlefield_contains(runtime, point.x, point.y) ? point : finger;
}

// These orders are aimed at ground, so they keep the held point even when the unit under it drives
// on.
bool means_place(std::optional<Order> order) {
  return order == Order::move || order == Order::patrol || order == Order::unload;
}

}  // namespace

void open_radial(Runtime& runtime, FramePoint at, u16 pressed_unit) {
  if (!in_match(runtime)) return;
  // The pointer has to move before the rest is read: the unit under it and the suggested item both
  // depend on where it stands.
  move_pointer(runtime, place_of(runtime, pressed_unit, at));
  const World& world = runtime.match->world;
  const u16 unit = pointer_state(runtime).cursor_unit;
  const RadialAvailability availability{.orders = available_orders(runtime),
                                        .info = unit != 0 || pointer_state(runtime).primary_unit != 0,
                                        .type = unit != 0 && world.units[unit].player_id == world.local_player,
                                        .armed = suggested_item(runtime)};
  close_sheet(runtime, true);
  HudState& hud = touch_state(runtime).hud;
  hud.radial = make_radial(rounded(at), availability, touch_viewport(runtime));
  hud.radial.unit = unit;
  hud.radial_open = true;
}

void radial_pick(Runtime& runtime, RadialItem item) {
  HudState& hud = touch_state(runtime).hud;
  const RadialSlot* slot = hud.radial.slot_of(item);
  // The ring may have closed or the match ended since the item was drawn, and such a pick changes
  // nothing.
  if (!hud.radial_open || !runtime.match || !slot || !slot->available) return;
  hud.radial_open = false;
  touch_state(runtime).frame = lay_out(touch_state(runtime).viewport, hud);  // it no longer covers its own point
  const FramePoint held = frame_point(hud.radial.origin);
  const auto order = radial_order(item);
  // Attack on a tank that has driven on follows the tank; Patrol from the same ring goes to the
  // point that was held.
  const FramePoint at = means_place(order) ? held : place_of(runtime, hud.radial.unit, held);
  move_pointer(runtime, at);
  if (order) return give_order(runtime, *order, at, hud.radial.queue);
  if (item == RadialItem::type) return select_type(runtime, at);
  if (pointer_state(runtime).cursor_unit == 0) return show_unit_info(runtime);
  open_unit_info(runtime);
}

void show_unit_info(Runtime& runtime) {
  PointerState& pointer = pointer_state(runtime);
  // The selected unit may no longer exist, and then the pointer's unit and the panel stay as they
  // were.
  if (!match_unit_present(runtime, pointer.primary_unit)) return;
  // The panel tells of what lies under the pointer.
  pointer.cursor_unit = runtime.view->hover_unit = pointer.primary_unit;
  hud_page(runtime).hovered.reset();
  open_unit_info(runtime);
}

}  // namespace zq::app::touch_dispatch_access
