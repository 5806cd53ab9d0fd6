/*
 * Turns recognised gestures on the battlefield into clicks, boxes, orders, ghost moves and camera
 * moves. battlefield_gestures filters a batch and passes the rest one by one to take_gesture,
 * which branches on the kind. What a drag does is settled once in drag_began and kept in
 * touch.drag until drag_ended or cancel_drags resets it. Taps and boxes ask whether they give
 * orders before the click goes out, because the latch used afterwards must match the situation the
 * click met.
 */
#include "app/controls/touch/fingers/battlefield-gestures.h"

#include <SDL3/SDL.h>

#include "app/controls/input/match-hotkeys.h"
#include "app/controls/input/match-pointer.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/fingers/placement-ghost.h"
#include "app/controls/touch/fingers/radial-orders.h"
#include "app/controls/touch/hud-refresh.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/match-messages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/right-press.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/selection-orders.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "view/messages.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app::touch_dispatch_access {
namespace {

using touch_gestures::Gesture;
using touch_gestures::GestureKind;
using touch_hud::ActionClass;

bool placing(Runtime& runtime) { return touch_state(runtime).hud.placement.active; }

// The panel below tells of him from now on. Of whom the tap selects it tells anyway.
void note_tapped_unit(Runtime& runtime, bool selects) {
  // Storing 0 on a selecting tap also wipes the unit that an earlier ordering tap noted.
  PointerState& pointer = pointer_state(runtime);
  pointer.tapped_unit = selects ? u16{0} : pointer.cursor_unit;
}

void battlefield_tap(Runtime& runtime, FramePoint at, u8 clicks) {
  // One tap brings the ghost, a double tap builds. Either way the function ends here, so no click
  // is sent to the match below.
  if (placing(runtime)) return clicks > 1 ? place_at(runtime, at) : move_ghost(runtime, at);
  at = fat_finger_point(runtime, at);
  refresh_pointer_modifiers(runtime);
  // Kept in a variable because the press below can change the selection or the armed command, and
  // both calls at the end need the answer from before it.
  const bool orders = click_gives_orders(runtime);
  // A finger has no right button: where that gives the orders, a tap does so in its place.
  if (orders && right_click_interface(runtime) && !command_armed(runtime) && !selected_local_ids(runtime).empty()) {
    handle_match_right_press(runtime, at.x, at.y, {}, {});
  } else {
    // Ordering taps come here too when a command is armed or nothing is selected, even where the
    // right button gives the orders.
    send_click(runtime, at, clicks);
  }
  note_tapped_unit(runtime, !orders);
  use_latch(runtime, orders ? ActionClass::order : ActionClass::selection);
}

void drag_moved(Runtime& runtime, FramePoint to) {
  TouchState& touch = touch_state(runtime);
  // The old point is swapped for the new one, so each step pans only by its own distance. From x
  // 100 to x 90 the camera moves by +10, against the finger, and the ground stays under it.
  const FramePoint from = std::exchange(touch.drag_point, to);
  if (touch.drag == FingerDrag::ghost) move_ghost(runtime, to);
  if (touch.drag == FingerDrag::pan) pan_match_camera_by(runtime, from.x - to.x, from.y - to.y);
  if (touch.drag == FingerDrag::box) send_mouse(runtime, SDL_EVENT_MOUSE_MOTION, to);
}

void drag_began(Runtime& runtime, const Gesture& gesture) {
  TouchState& touch = touch_state(runtime);
  // Starts where the finger landed, not where the drag was recognised. The drag_moved at the end
  // then makes up the distance between the two.
  const FramePoint start = touch.drag_point = {gesture.start_x, gesture.start_y};
  // Asked before hold_placed: if placing goes on after a hold has built, the same finger carries
  // the ghost again.
  if (placing(runtime)) {
    touch.drag = FingerDrag::ghost;
  } else if (touch.hold_placed) {
    return;  // it has built, and slips as it lifts
  } else if (gesture.role == touch_gestures::DragRole::scroll) {
    touch.drag = FingerDrag::pan;
    touch.hover_point.reset();
  } else {
    play_haptic(runtime, Haptic::drag);
    touch.drag = FingerDrag::box;
    // The pointer goes to the start before the button does, so that the box has its first corner
    // where the finger landed.
    send_mouse(runtime, SDL_EVENT_MOUSE_MOTION, start);
    send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, start);
    // A mouse's press begins no band while a command is armed.
    if (pointer_state(runtime).left_pressed && given_by_band(armed_command(runtime)))
      begin_match_drag(runtime, start.x, start.y);
    // A short, quick drag of a mouse counts as a click. That of a finger is a box, so it is dated back.
    pointer_state(runtime).left.press_tick = frontend_tick(runtime) - longest_click;
  }
  drag_moved(runtime, {gesture.x, gesture.y});
}

void drag_ended(Runtime& runtime, FramePoint at) {
  // The last point is applied while touch.drag is still set, otherwise the box or the pan would
  // stop one step short.
  drag_moved(runtime, at);
  TouchState& touch = touch_state(runtime);
  touch.auto_scrolling = false;
  const FingerDrag drag = std::exchange(touch.drag, FingerDrag::none);
  if (drag != FingerDrag::box) return;
  // box_gives_orders reads left.active, so it has to be asked before the button is released.
  const bool orders = box_gives_orders(runtime);
  send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_UP, at);
  use_latch(runtime, orders ? ActionClass::order : ActionClass::selection);
}

void cancel_drags(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  // A box has a mouse button down. Dropping the press instead of releasing it ends the box without
  // selecting or ordering; a ghost or a pan holds no button.
  if (std::exchange(touch.drag, FingerDrag::none) == FingerDrag::box) drop_match_presses(runtime);
  touch.auto_scrolling = false;
}

void take_gesture(Runtime& runtime, const Gesture& gesture) {
  TouchState& touch = touch_state(runtime);
  const FramePoint at{gesture.x, gesture.y};
  switch (gesture.kind) {
    case GestureKind::down:
      touch.hold_placed = false;
      battlefield_hover(runtime, at);
      // Read after the hover has moved the pointer. hold_release hands this unit to the radial, so
      // the menu is about whom the finger landed on.
      touch.pressed_unit = pointer_state(runtime).cursor_unit;
      return;
    case GestureKind::move:
      return battlefield_hover(runtime, at);
    case GestureKind::tap:
      if (touch.caught_glide) return touch.recogniser.reset();  // nor is it the first half of a double tap
      return battlefield_tap(runtime, at, gesture.taps);
    case GestureKind::hold:
      // Noted before place_at, which may end the placing. The flag keeps this finger from starting
      // a box or opening the radial later on.
      touch.hold_placed = placing(runtime);
      return touch.hold_placed ? place_at(runtime, at) : play_haptic(runtime, Haptic::tap);
    case GestureKind::hold_release:
      // The exchange stands first so that the flag is cleared whatever the other two tests say.
      if (!std::exchange(touch.hold_placed, false) && !placing(runtime) && !match_menu_shown(runtime)) {
        open_radial(runtime, at, touch.pressed_unit);
        note_tapped_unit(runtime, !click_gives_orders(runtime));
      }
      return;
    case GestureKind::drag_start:
      return drag_began(runtime, gesture);
    case GestureKind::drag_move:
      return drag_moved(runtime, at);
    case GestureKind::drag_end:
      return drag_ended(runtime, at);
    case GestureKind::pan_start:
    case GestureKind::pan:
      // A new pan stops the glide left by the last one, which pan_end starts afresh with its own
      // velocity.
      touch.inertia_velocity = {};
      touch.hover_point.reset();
      return pan_match_camera_by(runtime, -gesture.dx, -gesture.dy);
    case GestureKind::pan_end:
      touch.inertia_velocity = {gesture.vx, gesture.vy};
      touch.inertia_waited_ns = 0;
      return;
    case GestureKind::pinch_start:
      return touch.hover_point.reset();
    case GestureKind::pinch:
      return zoom_match_about(runtime, gesture.scale, at.x, at.y);
    case GestureKind::pinch_end:
      return;
    case GestureKind::two_finger_tap:
      // One tap does one thing: if it closes a radial or a sheet, the selection and the armed
      // command stay.
      if (!touch.caught_glide && !close_overlay(runtime)) clear_or_cancel_match_command(runtime);
      return;
    case GestureKind::cancel:
      return cancel_drags(runtime);
  }
}

bool moves_view(const Gesture& gesture) {
  if (gesture.kind == GestureKind::drag_start) return gesture.role == touch_gestures::DragRole::scroll;
  // Rests on the order in which GestureKind is declared: a kind added after drag_start would pass
  // as a view move, and so get through while a dialog takes the input.
  return gesture.kind > GestureKind::drag_start && gesture.kind != GestureKind::two_finger_tap;
}

}  // namespace

// Beside the match's menu, and below a dialog that has come since they landed, fingers only move the view.
void battlefield_gestures(Runtime& runtime, const touch_gestures::GestureBatch& batch) {
  for (const Gesture& gesture : batch) {
    // Both conditions are asked for each gesture, so that what one gesture changes holds for the
    // next in the same batch.
    if (in_match(runtime) && (moves_view(gesture) || !dialog_takes_input(runtime))) take_gesture(runtime, gesture);
  }
}

void battlefield_hover(Runtime& runtime, FramePoint at) {
  TouchState& touch = touch_state(runtime);
  touch.hover_point = at;
  // The hover point is kept in any case, but during a drag or a placement the pointer is left to
  // drag_moved and the ghost.
  if (!placing(runtime) && touch.drag == FingerDrag::none) move_pointer(runtime, at);
}

bool click_gives_orders(Runtime& runtime) {
  // An armed command counts even where the cursor would be the selecting one.
  return pick_match_cursor(runtime) != sim::gameplay_input::OrderCursor::select || command_armed(runtime);
}

bool box_gives_orders(Runtime& runtime) { return pointer_state(runtime).left.active && command_armed(runtime); }

}  // namespace zq::app::touch_dispatch_access
