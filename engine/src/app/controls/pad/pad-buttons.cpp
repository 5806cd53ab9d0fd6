/*
 * Follows a button from its press through its hold to its release and decides which of its
 * bindings acts. press looks the bindings up by the layer of that moment and stores them, and
 * release works with the stored ones, so a layer that changes in between cannot part the two. A
 * binding that needs a hold waits for advance_holds, and a shorter press runs the tap binding
 * instead. take_button is the way in for changes, while forget_held drops all that is held without
 * running any release action.
 */
#include "app/controls/pad/pad-buttons.h"

#include "app/controls/input/match-pointer.h"
#include "app/controls/pad/open-pads.h"
#include "app/controls/pad/pad-actions.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/pad/pad-rings.h"
#include "app/controls/touch/fingers/select-sheet.h"
#include "app/core/runtime/runtime.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/settings/apply-settings.h"

namespace zq::app::pad_access {
namespace {

u32 hold_ms(Runtime& runtime, const Binding& binding) {
  return binding.action == Action::self_destruct ? self_destruct_hold_ms : pad_settings(runtime).hold_ms;
}

// An argument of 0 stands for the group that is picked on the group ring.
u8 group_of(Runtime& runtime, const Binding& binding) {
  return binding.arg ? binding.arg : pad_state(runtime).group_pick;
}

// A building that a pad arms follows its pointer, though fingers may be in use, too.
void noting_placement(Runtime& runtime, const auto& act) {
  // Only a placement that begins during the action counts; one that was under way already keeps
  // its flag.
  const bool before = placing_building(runtime);
  act();
  if (!before && placing_building(runtime)) touch_state(runtime).placement_with_pointer = true;
}

void refresh_force(Runtime& runtime) {
  const bool held =
      action_held(pad_state(runtime), Action::force) || action_held(pad_state(runtime), Action::force_layer);
  // Two actions can hold force, so letting go of one while the other is down changes nothing, and
  // the pointer is refreshed only on a real change.
  if (std::exchange(pad_state(runtime).force_held, held) != held) refresh_pointer_modifiers(runtime);
}

// A click counts with the selection and the view that were there at its press. QUEUE and ADD may come a moment late, B
// takes it back, and who zooms out may begin a band.
void finish_click_before(Runtime& runtime, Action action) {
  // The first test leans on the order of Action: whatever stands before centre leaves the click
  // open.
  if (action < Action::centre || action == Action::clear || action == Action::zoom_in || action == Action::zoom_out ||
      !match_click_under_way(runtime))
    return;
  const PadMouse& mouse = pad_state(runtime).mouse;
  if (mouse.left_held || mouse.right_held) pointer_button(runtime, mouse.left_held != 0, false);
}

void press(Runtime& runtime, PadButton button) {
  PadState& state = pad_state(runtime);
  // A button that is held while another is pressed has served as its modifier, and is no tap any more.
  for (HeldButton& other : state.buttons) {
    if (other.tap_binding.action != Action::none) other.hold.use();
  }
  HeldButton& held = state[button] = {};
  held.down = true;
  held.pressed_ms = now_ms(runtime);
  // A button that takes hold of an open ring gets the ring's action, and its usual binding is not
  // even looked up.
  if (const auto regrabbed = regrab_ring(runtime, button)) {
    held.binding = {*regrabbed};
    return;
  }
  const Layer before = layer(runtime);  // the button may open another
  held.binding = binding_for(map_context(runtime), before, button);
  held.tap_binding = tap_binding_for(map_context(runtime), before, button);
  // The click has to end before the new action runs, or it would count with the selection or view
  // that the action brings.
  finish_click_before(runtime, held.binding.action);
  // Nothing acts yet: a group is selected by a tap and stored by a hold, so the press cannot tell
  // which it will be.
  if (held.binding.on_hold || held.binding.action == Action::group) return held.hold.press(now_ms(runtime));
  if (held.binding.action == Action::follow && stick_is_pointer(runtime)) {
    // On a stick that moves the pointer, follow waits for the release, and a flick in between
    // cancels it.
    held.stick_deferred = true;
    state.flicked = false;
    return;
  }
  act_press(runtime, button, held.binding.action);
}

void release(Runtime& runtime, PadButton button) {
  PadState& state = pad_state(runtime);
  // The slot is emptied first, so action_held no longer counts this button while its release is
  // handled.
  HeldButton held = std::exchange(state[button], {});
  const HoldEvent event = held.hold.release(now_ms(runtime), hold_ms(runtime, held.binding));
  if (held.latch) {
    touch_state(runtime).hud.latches.release(*held.latch, now_ms(runtime), hold_ms(runtime, held.binding));
    refresh_pointer_modifiers(runtime);
  } else if (held.binding.action == Action::group) {
    if (event == HoldEvent::tap && in_match(runtime)) {
      touch_dispatch_access::select_group(runtime, group_of(runtime, held.binding));
    }
  } else if (held.stick_deferred) {
    if (!std::exchange(state.flicked, false)) act_press(runtime, button, held.binding.action);
  } else if (event == HoldEvent::tap) {
    act_press(runtime, button, held.tap_binding.action);
  } else if (!held.binding.on_hold || event == HoldEvent::hold_release) {
    act_release(runtime, button, held.binding.action);
  }
}

void hold(Runtime& runtime, PadButton button, Binding binding) {
  if (binding.action == Action::group) {
    if (in_match(runtime)) touch_dispatch_access::store_group(runtime, group_of(runtime, binding));
    return;
  }
  if (binding.action == Action::order_ring || binding.action == Action::build_ring)
    play_pad_feel(runtime, Feel::confirm);
  act_press(runtime, button, binding.action);
}

void abandon_mouse_press(Runtime& runtime) {
  drop_match_presses(runtime);
  frontend_view(runtime).selected_gadget = FrontendView::none;
}

}  // namespace

void take_button(Runtime& runtime, PadButton button, bool down) {
  PadState& state = pad_state(runtime);
  // A state that is known already is ignored, so a second press or release of the same button does
  // nothing.
  if (state[button].down == down) return;
  if (button == physical(engine_settings(runtime), PadButton::right_trackpad)) state.right_pad.click(now_ns(runtime));
  noting_placement(runtime, [&] { down ? press(runtime, button) : release(runtime, button); });
  refresh_force(runtime);
}

void advance_holds(Runtime& runtime) {
  if (match_suspended(runtime)) return;
  PadState& state = pad_state(runtime);
  for (u8 index = 0; index < button_count; ++index) {
    // Only buttons whose press started the timer are looked at, which are those with a binding on
    // hold or a group.
    HeldButton& held = state.buttons[index];
    if (!held.hold.down() || held.hold.advance(now_ms(runtime), hold_ms(runtime, held.binding)) != HoldEvent::hold)
      continue;
    noting_placement(runtime, [&] { hold(runtime, PadButton{index}, held.binding); });
  }
  if (!state[state.repeat_button].down) state.repeat_button = PadButton::none;
  if (state.repeat_button == PadButton::none) return;
  // After a slow frame more than one step may be due, and all of them are made up for.
  for (u32 steps = state.menu_repeat.advance(now_ms(runtime)); steps > 0; --steps) {
    menu_step(runtime, state[state.repeat_button].binding.action);
  }
}

void forget_held(Runtime& runtime, bool release_mouse) {
  PadState& state = pad_state(runtime);
  touch_hud::HudState& hud = touch_state(runtime).hud;
  // The buttons are cleared before refresh_force runs below, which therefore finds no force button
  // held. Latches are cancelled and not released, so that none counts as tapped.
  for (const HeldButton& button : std::exchange(state.buttons, {})) {
    if (button.latch) hud.latches.cancel(*button.latch);
  }
  const PadMouse mouse = std::exchange(state.mouse, {});
  // The pad's own note of the mouse is gone either way; the press in the match is dropped only on
  // request.
  if (release_mouse && runtime.match && (mouse.left_held || mouse.right_held)) abandon_mouse_press(runtime);

  state.minimap_mode = state.flicked = false;
  state.left_pad.stop();
  state.right_pad.stop();
  state.stick_cursor.reset();
  state.flick.reset();
  state.stick_repeat = state.wheel_repeat = state.gadget_repeat = {};
  state.repeat_button = PadButton::none;

  // A build ring closes in any case, another one only if the pad opened it and the mouse is to be
  // let go.
  if (state.ring.kind == PadRing::Kind::build || (state.ring.by_pad && release_mouse)) close_ring(runtime);
  state.ring = {};
  state.group_aim.reset();
  state.group_pick = 0;
  hud.sheet_focus.reset();
  refresh_force(runtime);
  refresh_pointer_modifiers(runtime);
}

}  // namespace zq::app::pad_access
