/*
 * Carries a claimed finger from landing to lift, and turns it into mouse events for buttons, calls
 * for touch controls, or camera moves and orders on the radar. A landing presses, moves and
 * gestures follow, and the lift ends in a click, a tap or a cancelled press; a timer over all the
 * fingers fires self-destruct meanwhile. The flags in ClaimedFinger link these steps: `pressed`
 * says that a mouse button is down for the finger, while `held`, `hold_fired` and `left_control`
 * limit what the lift may still do. Fingers on the battlefield pass through here without effect.
 */
#include "app/controls/touch/fingers/finger-life.h"

#include <SDL3/SDL.h>

#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/made-input.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/map-orders.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "base/measures.h"
#include "ui/multiplayer/screen-input.h"
#include "ui/presentation/panels/panel-layouts.h"
#include "ui/screens/screen-registry.h"
#include "ui/touch/hud-texts.h"
#include "view/world-view.h"

namespace zq::app::touch_dispatch_access {
namespace {

using namespace touch_hud;
namespace multiplayer = ui::frontend_multiplayer;
using touch_gestures::Gesture;
using touch_gestures::GestureKind;

constexpr u64 self_destruct_ns = 1000 * ns_in_ms;

// A self-destruct gadget gets no mouse press at landing, so its `pressed` stays false; hold_timers
// clicks it once it has been held long enough.
bool acts_as_mouse(const ClaimedFinger& finger) {
  return finger.claim == FingerClaim::frontend || (finger.claim == FingerClaim::gadget && !finger.self_destruct_gadget);
}

// A point inside the gadget that the finger pressed, while it stays near.
std::optional<FramePoint> on_own_gadget(Runtime& runtime, const ClaimedFinger& finger) {
  // A finger that hasn't travelled keeps its press point. One that has must still find the same
  // gadget nearest to it, so sliding slightly over the edge keeps the button and reaching another
  // one loses it.
  if (!finger.travelled) return finger.press_point;
  if (!finger.gadget) return {};
  const auto near = nearest_gadget(runtime, finger.position, finger.claim == FingerClaim::frontend);
  return near && near->gadget == finger.gadget ? std::optional{near->at} : std::nullopt;
}

// Dialogs count when a finger lands, the other screens when it lifts.
u8 clicks_at_landing(Runtime& runtime, const ClaimedFinger& finger) {
  const touch_gestures::Thresholds limits;
  // The last tap is used up here, and tap_clicks stores only single ones. Of three quick taps the
  // first is stored, the second takes it and counts 2, and the third finds nothing and counts 1.
  const auto last = std::exchange(touch_state(runtime).last_tap, std::nullopt);
  const bool second = last && finger.landing_ns >= last->lifted_ns &&
                      finger.landing_ns - last->lifted_ns <= limits.double_tap_ms * ns_in_ms &&
                      (finger.press_point - last->at).length() <= points_to_pixels(runtime, limits.double_tap_slop);
  return second ? 2 : 1;
}

u8 tap_clicks(Runtime& runtime, const ClaimedFinger& finger, u64 now_ns) {
  // A finger that travelled stores no tap, so a drag can't become the first half of a double tap.
  if (finger.travelled) return 1;
  if (finger.clicks == 1) touch_state(runtime).last_tap = TouchState::Tap{now_ns, finger.press_point};
  return finger.clicks;
}

void send_release(Runtime& runtime, const ClaimedFinger& finger, FramePoint at, u8 clicks) {
  // The pointer has to reach the point before the button goes up there.
  if (at != finger.sent_point) send_mouse(runtime, SDL_EVENT_MOUSE_MOTION, at);
  send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_UP, at, clicks);
}

// The fingers share one mouse: another one may have pressed or tapped since. Who uses two thumbs at once means both.
void press_again_if_lost(Runtime& runtime, const ClaimedFinger& finger, FramePoint at) {
  const auto& gadgets = hud_gadgets(runtime);
  // A press is sent again only if the page no longer holds this gadget as pressed. It is left out
  // under a dialog, and when the index is out of range or now names another gadget; the range is
  // tested before the index is used.
  if (hud_page(runtime).pressed == finger.gadget || dialog_takes_input(runtime) || *finger.gadget >= gadgets.size() ||
      gadgets[*finger.gadget].common.name != finger.gadget_name)
    return;
  send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_DOWN, at);
}

// The button goes up, and nothing comes of it.
void cancel_hud_press(Runtime& runtime, const ClaimedFinger& finger) {
  // The gadget is forgotten first, so that the button going up doesn't click it. Without the match
  // menu no event is sent at all; only the held bit of the left button is cleared.
  hud_page(runtime).pressed.reset();
  if (match_menu_shown(runtime)) return send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_UP, finger.press_point);
  if (runtime.match) runtime.view->key_state &= static_cast<u8>(~held_left);
}

void hud_release(Runtime& runtime, const ClaimedFinger& finger, bool cancelled, u64 now_ns) {
  // This comes before the test of `pressed`, which is never set for such a gadget. A short tap on
  // it only explains that it has to be held.
  if (finger.self_destruct_gadget && !cancelled && !finger.hold_fired && !finger.travelled) {
    show_tip(touch_state(runtime), self_destruct_tip, rounded(finger.press_point), now_ns);
  }
  if (!finger.pressed) return;
  const auto at = on_own_gadget(runtime, finger);
  // A hold has already done its work, and a finger that slid off its gadget has changed its mind:
  // neither may click.
  if (cancelled || finger.held || !at) return cancel_hud_press(runtime, finger);

  const OrderCommand before = armed_command(runtime);
  if (finger.gadget) press_again_if_lost(runtime, finger, *at);
  send_release(runtime, finger, *at, tap_clicks(runtime, finger, now_ns));
  if (finger.build_button) use_latch(runtime, ActionClass::build_button);
  // What was armed in a sheet needs the battlefield next.
  const OrderCommand armed = armed_command(runtime);
  const Sheet sheet = touch_state(runtime).hud.sheet;
  // The sheet of orders closes only if this release armed another command. Going from `click` to
  // some order closes it; going back to `click`, or releasing with the same command still armed,
  // leaves it open.
  if ((sheet == Sheet::more && armed != before && armed != OrderCommand::click) ||
      (sheet == Sheet::drawer && placing_building(runtime))) {
    close_sheet(runtime, false);
  }
}

void frontend_release(Runtime& runtime, const ClaimedFinger& finger, bool cancelled, u64 now_ns) {
  if (!finger.pressed) return;
  if (!cancelled) {
    // Off its own gadget the button goes up where the finger really is, so the screen sees a
    // release outside the button.
    const FramePoint at = on_own_gadget(runtime, finger).value_or(finger.position);
    return send_release(runtime, finger, at, tap_clicks(runtime, finger, now_ns));
  }
  // Dialogs and the multiplayer screens keep a press to themselves, and forget it when the button goes up elsewhere.
  frontend_view(runtime).selected_gadget = FrontendView::none;
  const bool elsewhere = dialog_takes_input(runtime) || multiplayer::multiplayer_showing();
  // The other screens have just lost their selected gadget, so for them the button can go up at
  // the point that was last sent.
  const FramePoint at = elsewhere ? FramePoint{-1, -1} : finger.sent_point;
  send_mouse(runtime, SDL_EVENT_MOUSE_BUTTON_UP, at);
  // Only now, else what the finger holds would follow it there.
  if (elsewhere) send_mouse(runtime, SDL_EVENT_MOUSE_MOTION, at);
}

void hud_hold(Runtime& runtime, ClaimedFinger& finger, u64 now_ns) {
  // `held` makes hud_release cancel the press, so no click follows a hold. The gadget may be
  // missing, as when the match menu was up at landing, or its index may be out of date; then only
  // the haptic is played.
  finger.held = true;
  hud_page(runtime).pressed.reset();
  if (!finger.gadget || *finger.gadget >= hud_gadgets(runtime).size()) return play_haptic(runtime, Haptic::tap);
  if (finger.build_button) return take_back_build_order(runtime, *finger.gadget);
  play_haptic(runtime, Haptic::tap);
  const auto& common = hud_gadgets(runtime)[*finger.gadget].common;
  // The gadget's own help text comes first, and the one looked up by its name is used when that is
  // empty.
  show_tip(touch_state(runtime), common.help.empty() ? gadget_help(common.name) : std::string_view{common.help},
           rounded(finger.press_point), now_ns);
}

// A hold gives orders at its point, armed or not, and so does a tap while a command is armed. Any
// other gesture except a move centres the camera there. After a hold `held` shuts out the rest of
// the finger's gestures.
void radar_gesture(Runtime& runtime, ClaimedFinger& finger, const Gesture& gesture) {
  const GestureKind kind = gesture.kind;
  if (finger.held || kind == GestureKind::move || !in_match(runtime)) return;
  if (kind == GestureKind::hold) {
    finger.held = true;
    play_haptic(runtime, Haptic::tap);
  } else if (kind != GestureKind::tap || !command_armed(runtime)) {
    return center_camera_on_radar_point(runtime, gesture.x, gesture.y);
  }
  if (dialog_takes_input(runtime)) return;
  // The pointer and the modifiers have to be up to date before the orders are issued. The latch is
  // spent only if an order really went out.
  move_pointer(runtime, {gesture.x, gesture.y});
  refresh_pointer_modifiers(runtime);
  if (issue_radar_orders(runtime, gesture.x, gesture.y)) use_latch(runtime, ActionClass::order);
}

}  // namespace

void finger_landed(Runtime& runtime, std::size_t slot, u64 now_ns) {
  ClaimedFinger& finger = touch_state(runtime).fingers[slot];
  if (finger.claim == FingerClaim::control) {
    // `none` and `dismiss` count as left from the start, so press_control is the only call they
    // get: no hold, release or tap follows.
    finger.left_control = finger.control.control == Control::none || finger.control.control == Control::dismiss;
    return press_control(runtime, finger.control, now_ns);
  }
  if (!acts_as_mouse(finger)) return;
  const touch_gestures::FingerId id = finger.id;
  const u8 clicks = finger.clicks = clicks_at_landing(runtime, finger);
  // The pointer moves before the button goes down. Sending may end the finger or put another in
  // its slot, so the id is checked after each event, and `pressed` is set only if the finger
  // survived both.
  for (const u32 type : {SDL_EVENT_MOUSE_MOTION, SDL_EVENT_MOUSE_BUTTON_DOWN}) {
    send_mouse(runtime, type, finger.press_point, clicks);
    if (!finger_at(touch_state(runtime), slot, id)) return;
  }
  finger.pressed = true;
}

void finger_moved(Runtime& runtime, std::size_t slot) {
  ClaimedFinger& finger = touch_state(runtime).fingers[slot];
  if (finger.claim == FingerClaim::control && !finger.left_control) {
    const f32 reach = points_to_pixels(runtime, reach_points);
    const bool near = contains(grown(finger.control.rect, rounded({reach, 0}).x), floored(finger.position));
    if (!finger.travelled || near) return;  // one that landed beside its control has not left it by trembling
    // Leaving is final: sliding back doesn't press the control again, and finger_lifted then
    // neither releases nor taps it.
    finger.left_control = true;
    return release_control(runtime, finger.control, false, 0);
  }
  if (!finger.pressed || !finger.travelled) return;
  // Near its gadget the mouse stays at a point inside it, so a trembling finger doesn't lose the
  // button; farther off the mouse follows the finger.
  const FramePoint at = on_own_gadget(runtime, finger).value_or(finger.position);
  if (std::exchange(finger.sent_point, at) != at) send_mouse(runtime, SDL_EVENT_MOUSE_MOTION, at);
}

void finger_gestures(Runtime& runtime, std::size_t slot, const touch_gestures::GestureBatch& batch, u64 now_ns) {
  const touch_gestures::FingerId id = touch_state(runtime).fingers[slot].id;
  for (const Gesture& gesture : batch) {
    // A gesture may end the finger or reuse its slot, so it is looked up again by its id for each
    // one in the batch.
    ClaimedFinger* finger = finger_at(touch_state(runtime), slot, id);
    if (!finger) return;
    if (finger->claim == FingerClaim::radar) radar_gesture(runtime, *finger, gesture);
    if (gesture.kind != GestureKind::hold || finger->held) continue;
    if (finger->claim == FingerClaim::gadget && finger->pressed && !finger->travelled) {
      hud_hold(runtime, *finger, now_ns);
    } else if (finger->claim == FingerClaim::control && !finger->left_control) {
      // The control is passed as a copy, so a change to the slot during the call can't alter it.
      // True sets `held`, which stops the tap at the lift.
      finger->held = control_hold(runtime, ControlRect{finger->control}, now_ns);
    }
  }
}

void finger_lifted(Runtime& runtime, std::size_t slot, bool cancelled, u64 now_ns) {
  // A copy, since the calls below may change the slots.
  const ClaimedFinger finger = touch_state(runtime).fingers[slot];
  if (finger.claim == FingerClaim::frontend) return frontend_release(runtime, finger, cancelled, now_ns);
  if (finger.claim == FingerClaim::gadget) return hud_release(runtime, finger, cancelled, now_ns);
  if (finger.claim != FingerClaim::control || finger.left_control) return;
  // The release always comes before the tap, and it comes after a hold too, since a latch that was
  // pressed must be let go.
  release_control(runtime, finger.control, !cancelled, now_ns);
  if (!cancelled && !finger.held && !finger.hold_fired) control_tap(runtime, finger.control, now_ns);
}

void hold_timers(Runtime& runtime, u64 now_ns) {
  TouchState& touch = touch_state(runtime);
  for (ClaimedFinger& finger : touch.fingers) {
    const bool chip = finger.claim == FingerClaim::control && finger.control.self_destructs() && !finger.left_control;
    const bool button = finger.self_destruct_gadget && !finger.travelled;
    // A landing later than `now_ns` has to be skipped: the unsigned difference would wrap to a
    // huge value and fire at once.
    if (!(chip || button) || finger.hold_fired || finger.landing_ns > now_ns) continue;
    const u64 held = std::min(now_ns - finger.landing_ns, self_destruct_ns);
    // After 250 ms the progress is 0.25, and it stops at 1. Only the chip shows it.
    if (chip) touch.hud.self_destruct_progress = static_cast<f32>(held) / static_cast<f32>(self_destruct_ns);
    if (held < self_destruct_ns) continue;
    // Set before the input is sent, so that one hold fires once; it also keeps the lift from
    // giving a tap or the tip.
    finger.hold_fired = true;
    play_haptic(runtime, Haptic::tap);
    // The chip stands for the key Ctrl+D, while the gadget gets the whole click that was withheld
    // at landing.
    chip ? press_match_key(runtime, SDLK_D, SDL_KMOD_LCTRL) : send_click(runtime, finger.press_point, 1);
  }
}

}  // namespace zq::app::touch_dispatch_access
