/*
 * Decides whether a finger, mouse or pinch event belongs to the touch controls, and leads it
 * there. A finger takes a slot and a claim when it lands and keeps the slot until it is lifted or
 * cancelled. Those on the battlefield share one recogniser, so that two of them can pinch, while
 * others have a recogniser of their own. The tick then lets time pass for resting fingers, moves
 * the map and refreshes the HUD, for a gamepad as well. Events answered with true are used up,
 * with false they go on to other handlers.
 */
#include "app/controls/touch/finger-dispatch.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <iostream>

#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/fingers/battlefield-gestures.h"
#include "app/controls/touch/fingers/control-taps.h"
#include "app/controls/touch/fingers/finger-claims.h"
#include "app/controls/touch/fingers/finger-life.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/fingers/placement-ghost.h"
#include "app/controls/touch/hud-refresh.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/render.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "base/measures.h"
#include "base/scoped-value.h"

namespace zq::app {
namespace {

using namespace touch_dispatch_access;
using touch_gestures::FingerPhase;
using touch_gestures::FingerSample;

// --- Fingers ---

// Trackpads, pens and mice report fingers, too.
bool of_touch_screen(const Runtime& runtime, SDL_TouchID device) {
  if (device == SDL_MOUSE_TOUCHID || device == SDL_PEN_TOUCHID) return false;
  const SDL_TouchDeviceType type = SDL_GetTouchDeviceType(device);
  const TouchState* touch = runtime.touch.get();
  // A device that SDL can't classify counts only where the touch state allows it.
  return type == SDL_TOUCH_DEVICE_DIRECT ||
         (type == SDL_TOUCH_DEVICE_INVALID && touch && touch->accept_unknown_devices);
}

void note_first_finger(Runtime& runtime) {
  // Read before the flag is set, since a first touch can itself switch the controls on.
  const bool was_active = touch_controls_active(runtime);
  if (std::exchange(touch_state(runtime).touch_seen, true)) return;
  try {
    set_input_hints();
  } catch (const std::exception& error) {
    // A failed hint is only logged, so the finger that brought us here still counts.
    std::clog << "zaqmire: touch input hints: " << error.what() << '\n';
  }
  if (!was_active) apply_output_mode(runtime);
}

FingerSample sample_of(Runtime& runtime, SDL_Event event) {
  SDL_TouchFingerEvent& finger = event.tfinger;
  const bool on_window =
      runtime.sdl.renderer && runtime.sdl.window && finger.windowID == SDL_GetWindowID(runtime.sdl.window);
  if (!on_window || !convert_event_to_frame(runtime, event)) {
    // SDL gives a finger's place as a share of the window, so an event that wasn't converted is
    // scaled here: 0.5 on a frame 800 wide becomes 400.
    finger.x *= input_frame_size(runtime).x;
    finger.y *= input_frame_size(runtime).y;
  }
  // With a clock of our own, the event's time would not fit the other times that gestures are
  // measured by. A timestamp of 0 tells nothing, so it is replaced too.
  const bool own_time = touch_state(runtime).clock_ns || finger.timestamp == 0;
  return {{finger.touchID, finger.fingerID}, finger.x, finger.y, own_time ? now_ns(runtime) : finger.timestamp};
}

std::optional<std::size_t> slot_of(Runtime& runtime, touch_gestures::FingerId id) {
  for (std::size_t slot = 0; slot < touch_state(runtime).fingers.size(); ++slot) {
    if (finger_at(touch_state(runtime), slot, id)) return slot;
  }
  return {};
}

bool travels(Runtime& runtime, const ClaimedFinger& finger, FramePoint from) {
  // Measured in points, so the same way on the glass counts on screens of different density.
  // Exactly ten is still at rest.
  return (finger.position - from).length() > points_to_pixels(runtime, 10);
}

bool closes_overlay(const ClaimedFinger& finger) {
  return finger.claim == FingerClaim::control && finger.control.control == touch_hud::Control::dismiss;
}

void land(Runtime& runtime, const FingerSample& sample) {
  TouchState& touch = touch_state(runtime);
  const auto finger = std::ranges::find(touch.fingers, FingerClaim::none, &ClaimedFinger::claim);
  // With the slots full, the finger is ignored. Its later events find no slot and do nothing.
  if (finger == touch.fingers.end()) return;
  touch.pointer_in_use = false;
  pointer_state(runtime).mouse = false;  // so that a finger at the edge doesn't scroll
  *finger = {};
  finger->id = sample.id;
  finger->position = finger->landing_point = {sample.x, sample.y};
  finger->landing_ns = sample.time_ns;
  // A new finger restarts the pinch measure for those already down, so a way travelled before it
  // landed doesn't count as pinching.
  for (ClaimedFinger& one : touch.fingers) one.pinch_point = one.position;
  claim(runtime, *finger);
  // Who pinches closes an open sheet or ring with the first finger. The second would be alone on the map.
  if (finger->claim == FingerClaim::battlefield && std::ranges::any_of(touch.fingers, closes_overlay))
    finger->claim = FingerClaim::control;

  if (finger->claim == FingerClaim::battlefield) {
    hand_placement_to_touch(runtime);
    // Thresholds are set for the first finger and kept while others join, so they don't change in
    // the middle of a gesture.
    if (touch.recogniser.fingers_down() == 0) {
      constexpr f32 gliding_points = 40;  // a second; a slower map is as good as at rest
      // Must be read before the velocity is cleared below, or a finger that stops a gliding map
      // would look like one on a resting map.
      touch.caught_glide = touch.inertia_velocity.length() > points_to_pixels(runtime, gliding_points);
      touch.recogniser.set_thresholds(thresholds(runtime, true));
    }
    touch.inertia_velocity = {};
    return battlefield_gestures(runtime, touch.recogniser.finger(FingerPhase::down, sample));
  }
  finger->recogniser.set_thresholds(thresholds(runtime, false));
  finger->recogniser.finger(FingerPhase::down, sample);
  // The recogniser hears of the landing first, so it is ready for what the claim's handler does.
  finger_landed(runtime, static_cast<std::size_t>(finger - touch.fingers.begin()), sample.time_ns);
}

void follow(Runtime& runtime, std::size_t slot, FingerPhase phase, const FingerSample& sample) {
  TouchState& touch = touch_state(runtime);
  ClaimedFinger& finger = touch.fingers[slot];
  // Handlers below may empty the slot or give it to another finger, so the id is checked again
  // before the slot is used further.
  const auto still_there = [&] { return finger_at(touch, slot, sample.id) != nullptr; };
  finger.position = {sample.x, sample.y};
  const bool moves = phase == FingerPhase::move;
  // Once set it stays, so a finger that returns to where it landed is still no tap.
  if (moves && travels(runtime, finger, finger.landing_point)) finger.travelled = true;
  const bool swallowed = finger.claim == FingerClaim::control && finger.control.control == touch_hud::Control::none;
  // Remembers a tap's time and place away from the map. It takes the landing point, as a finger
  // may slide a little before it lifts.
  if (phase == FingerPhase::up && !for_map(finger) && !swallowed)
    touch.beside_map = TouchState::Tap{sample.time_ns, finger.landing_point};
  if (finger.claim == FingerClaim::battlefield) {
    battlefield_gestures(runtime, touch.recogniser.finger(phase, sample));
  } else {
    const auto batch = finger.recogniser.finger(phase, sample);
    if (moves) finger_moved(runtime, slot);
    // A cancelled finger finishes no gesture. Its handler is told of the cancelled lift instead,
    // so it can let go without acting.
    if (phase != FingerPhase::cancel && still_there()) finger_gestures(runtime, slot, batch, sample.time_ns);
    if (!moves && still_there()) finger_lifted(runtime, slot, phase == FingerPhase::cancel, sample.time_ns);
  }
  if (moves) return;
  // Freed last, since the handlers above still read the claim.
  if (still_there()) finger = {};
  if (std::ranges::count(touch.fingers, FingerClaim::battlefield, &ClaimedFinger::claim) == 0)
    touch.hover_point.reset();
}

void take_back(Runtime& runtime, std::size_t slot) {
  const ClaimedFinger& finger = touch_state(runtime).fingers[slot];
  // Made from the finger's last known place, and run through the same path as a real cancel, so
  // what it held is released.
  follow(runtime, slot, FingerPhase::cancel, {finger.id, finger.position.x, finger.position.y, now_ns(runtime)});
}

// Nobody tells of a finger that is lifted while another window has the focus.
void take_back_fingers(Runtime& runtime) {
  if (!runtime.touch) return;
  const auto& fingers = touch_state(runtime).fingers;
  for (std::size_t slot = 0; slot < fingers.size(); ++slot) {
    // Empty slots are skipped, as a cancel for them would reach handlers that expect a claim.
    if (fingers[slot].claim != FingerClaim::none) take_back(runtime, slot);
  }
}

// Who pinches presses nothing in the match's menu, though a finger has come down there. One that has moved the map
// before may rest beside a tap.
void take_back_pinched_menu(Runtime& runtime) {
  const auto& fingers = touch_state(runtime).fingers;
  const auto pinches = [&](const ClaimedFinger& finger) {
    return finger.claim != FingerClaim::none && travels(runtime, finger, finger.pinch_point);
  };
  // It takes two fingers, one that has moved since the newest landed, and the match's menu on top.
  // If one drags 50 points and a second then lands, nothing is taken back until either moves more
  // than ten points further.
  if (touch_finger_count(runtime) < 2 || std::ranges::none_of(fingers, pinches) || !match_menu_on_top(runtime)) return;
  for (std::size_t slot = 0; slot < fingers.size(); ++slot) {
    // Fingers claimed by something other than the menu go on with what they do.
    if (fingers[slot].claim == FingerClaim::frontend) take_back(runtime, slot);
  }
}

bool take_finger(Runtime& runtime, const SDL_Event& event, FingerPhase phase, bool& running) {
  if (!of_touch_screen(runtime, event.tfinger.touchID)) return false;
  note_first_finger(runtime);
  const FingerSample sample = sample_of(runtime, event);
  // Lends the caller's flag to the handlers for this one event. It is put back at the end of the
  // scope, so nobody keeps a pointer to a variable that is gone.
  const base::ScopedValue flag{touch_state(runtime).running_flag, &running};
  const auto slot = slot_of(runtime, sample.id);
  // A landing with a known id first cancels the old finger and then lands afresh, so one id never
  // holds two slots.
  if (phase == FingerPhase::down && slot) take_back(runtime, *slot);  // its lift was lost
  if (phase == FingerPhase::down) land(runtime, sample);
  // Moves and lifts of an unknown finger change nothing, but still count as used up.
  if (phase != FingerPhase::down && slot) follow(runtime, *slot, phase, sample);
  // Comes after the move is stored, so the pinch is judged by the new position.
  if (phase == FingerPhase::move) take_back_pinched_menu(runtime);
  return true;
}

// --- Mouse and pen ---

bool take_pointer(Runtime& runtime, SDL_Event event) {
  const bool moves = event.type == SDL_EVENT_MOUSE_MOTION, down = event.type == SDL_EVENT_MOUSE_BUTTON_DOWN;
  if (!touch_controls_active(runtime) && !(runtime.touch && runtime.touch.get()->hud.pad.hud)) return false;
  // Of the clicks that are made of fingers, only the program's own count, which have no window.
  if ((moves ? event.motion.which : event.button.which) == SDL_TOUCH_MOUSEID) return event.motion.windowID != 0;

  TouchState& touch = touch_state(runtime);
  touch.pointer_in_use = true;
  // Movement and other buttons go on to the game. A left click may belong to a control.
  if (moves || event.button.button != SDL_BUTTON_LEFT) return false;
  std::optional<touch_hud::ControlRect> under;
  if (in_match(runtime) && touch.frame_valid && (!runtime.sdl.renderer || convert_event_to_frame(runtime, event))) {
    const FramePoint at{event.button.x, event.button.y};
    // The layout's own regions come before the touch controls, except while the radial is open, as
    // it may lie over them.
    const bool free = !region_at(runtime.layout, floored(at)) || touch.hud.radial_open;
    if (free && !dialog_takes_input(runtime, at)) under = hit(touch.frame, floored(at), 0);
  }
  const u64 now = now_ns(runtime);
  if (down) {
    // A press beside the controls isn't kept, so its release passes on to the game as well.
    if (!under) return false;
    touch.pointer_press = *under;
    press_control(runtime, *under, now);
    return true;
  }
  // Once a control has taken the press, the release is used up wherever it comes, or the game
  // would see a release without a press.
  const auto pressed = std::exchange(touch.pointer_press, std::nullopt);
  if (!pressed) return false;
  // Let go elsewhere, the control is released but not tapped, so sliding off calls a press back.
  const bool same = under && under->same_as(*pressed);
  release_control(runtime, *pressed, same, now);
  if (same) control_tap(runtime, *pressed, now);
  return true;
}

void advance_fingers(Runtime& runtime, u64 now) {
  TouchState& touch = touch_state(runtime);
  // A resting finger sends no events, so gestures that need time, such as a hold, come from here.
  battlefield_gestures(runtime, touch.recogniser.advance(now));
  for (std::size_t slot = 0; slot < touch.fingers.size(); ++slot) {
    finger_gestures(runtime, slot, touch.fingers[slot].recogniser.advance(now), now);
  }
  hold_timers(runtime, now);
}

// Fingers on the touch controls and on the radar, and those that move the map, leave the pointer where it was.
bool finger_points(const TouchState& touch) {
  return touch.hover_point || std::ranges::any_of(touch.fingers, [](const ClaimedFinger& finger) {
           return finger.claim == FingerClaim::gadget || finger.claim == FingerClaim::frontend;
         });
}

}  // namespace

bool take_touch_event(Runtime& runtime, const SDL_Event& event, bool& running) {
  switch (event.type) {
    case SDL_EVENT_FINGER_DOWN:
      return take_finger(runtime, event, FingerPhase::down, running);
    case SDL_EVENT_FINGER_MOTION:
      return take_finger(runtime, event, FingerPhase::move, running);
    case SDL_EVENT_FINGER_UP:
      return take_finger(runtime, event, FingerPhase::up, running);
    case SDL_EVENT_FINGER_CANCELED:
      return take_finger(runtime, event, FingerPhase::cancel, running);
    case SDL_EVENT_WINDOW_FOCUS_LOST:
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:  // they would seem to leap
      // The event isn't used up, as others must hear of a lost focus or a new size too.
      take_back_fingers(runtime);
      return false;
    case SDL_EVENT_MOUSE_MOTION:
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      return take_pointer(runtime, event);
    case SDL_EVENT_PINCH_BEGIN:
    case SDL_EVENT_PINCH_UPDATE:
    case SDL_EVENT_PINCH_END:
      return runtime.touch && runtime.touch.get()->recogniser.fingers_down() >= 2;  // they pinch already
    default:
      return false;
  }
}

void tick_touch(Runtime& runtime) {
  const bool fingers = touch_controls_active(runtime);
  // A used gamepad needs the tick as well, for the HUD that it shares with the fingers.
  if (!fingers && !pad_used(runtime)) return;
  TouchState& touch = touch_state(runtime);
  const u64 now = now_ns(runtime), last = std::exchange(touch.last_tick_ns, now);
  // The first tick and a clock that went back give no time. A stall of two seconds counts as 100
  // ms, so the map doesn't leap after it.
  const u64 elapsed = last != 0 && last < now ? std::min(now - last, 100 * ns_in_ms) : 0;
  // Runs before the check for a match, since fingers press things in menus as well.
  if (fingers) advance_fingers(runtime, now);
  if (!in_match(runtime)) {
    // An invalid frame also keeps a mouse click from hitting controls of the match that was shown
    // before.
    touch.hud.active = touch.frame_valid = false;
    return;
  }
  if (fingers) {
    step_inertia(runtime, elapsed);
    step_auto_scroll(runtime, elapsed);
    refresh_placement(runtime);
    // Stops as soon as a second finger is on the map, since two of them move it.
    if (touch.hover_point && touch.recogniser.fingers_down() == 1) battlefield_hover(runtime, *touch.hover_point);
  }
  pointer_state(runtime).lifted = touch_cursor(runtime).touch_owns_cursor && !finger_points(touch);
  refresh_hud(runtime, now);
  refresh_placed_hud_regions(runtime);
}

void touch_match_started(Runtime& runtime) {
  if (!touch_controls_active(runtime) && !pad_used(runtime)) return;
  TouchState& touch = touch_state(runtime);
  touch_screen_changed(runtime);
  pad_screen_changed(runtime);  // while it was loading, nobody heard of sticks and triggers
  // What was latched, shown or opened in the last match doesn't carry over to this one.
  touch.hud.latches.clear();
  touch.hud.tip = {};
  touch.hud.drawer_orders = false;
  touch.hud.drawer_page = 0;
  touch.drawer_unit = 0;
  touch.pan_remainder[0] = touch.pan_remainder[1] = 0;

  constexpr f32 phone_zoom = 1.25f;
  // A zoom other than 1 from the options is left as it is.
  if (!touch_controls_active(runtime) || !touch_phone_class(runtime) || runtime.options.zoom != 1) return;
  const FramePoint centre = battlefield_centre(runtime.layout);
  MatchCamera& camera = match_camera(runtime);
  // The call takes a factor, so the wanted zoom is divided by the present one: from 0.5 the factor
  // is 2.5, which ends at 1.25. A zoom of 0 or less counts as 1, to avoid dividing by it.
  zoom_match_about(runtime, phone_zoom / (camera.zoom > 0 ? camera.zoom : 1), centre.x, centre.y);
}

}  // namespace zq::app
