/*
 * Turns the mouse events of a match into presses, drags, bands and clicks. An event first ends a
 * click that another button has overtaken, then is converted to the coordinates of the frame, and
 * is offered to one taker after another: menus, camera modes, panels, the megamap, the whiteboard,
 * and last the battlefield. What a release means depends on its press, so that is remembered in
 * the pointer state, in the pressed gadget of the HUD page and in flags of the view. Presses and
 * releases must therefore arrive in order, and a press that is given up has to be cleared in each
 * of these places.
 */
#include "app/controls/input/match-pointer.h"

#include <SDL3/SDL.h>

#include <cstdio>
#include <utility>

#include "app/controls/input/input-trace.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/resource-panel.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/match-hud.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/megamap/megamap.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/placing/order-drag.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/mouse-look.h"
#include "app/match/view/commander-placement.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/pointer/left-click.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "app/match/view/pointer/right-press.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/selection-orders.h"
#include "app/match/view/selection/selection-shortcuts.h"
#include "app/match/view/whiteboard.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "app/screens/settings/apply-settings.h"
#include "base/scoped-value.h"
#include "ui/battle-panels/resource-panel.h"
#include "ui/engine-settings/settings.h"
#include "view/pointer.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace input = sim::gameplay_input;

using pointer_flag::radar_scrolls;

// A motion leaves the button at 0, which is neither left nor right, so the handlers of presses
// pass it by.
struct PointerEvent {
  f32 x = 0, y = 0;
  u8 button = 0;
  i32 clicks = 0;
};

// Whatever is not a motion is read as a button event, so only these two kinds may be passed in.
PointerEvent read(const SDL_Event& event) {
  if (event.type == SDL_EVENT_MOUSE_MOTION) return {event.motion.x, event.motion.y, 0, 0};
  return {event.button.x, event.button.y, event.button.button, event.button.clicks};
}

// The others are for the whiteboard.
constexpr bool main_button(u8 button) { return button == SDL_BUTTON_LEFT || button == SDL_BUTTON_RIGHT; }

// A gadget of the column is pressed where the button goes down, and acts when it is let go there, too.
bool press_hud(Runtime& runtime, const SDL_Event& event, const PointerEvent& pointer) {
  if (!main_button(pointer.button)) return false;
  HudPage& page = hud_page(runtime);
  if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN) {
    // Set even when nothing is hovered, so a press beside the gadgets also clears one that was
    // left over.
    page.pressed = page.hovered;
    if (page.pressed) trace_match_press(runtime, pointer.button);
    return page.pressed.has_value();
  }
  if (event.type != SDL_EVENT_MOUSE_BUTTON_UP) return false;
  if (pointer.button != pointer_state(runtime).press.button) return page.pressed.has_value();  // its click is over
  // Emptied before the gadget acts, so the press is already over for whatever the action sets off.
  const std::optional<std::size_t> pressed = std::exchange(page.pressed, std::nullopt);
  if (!pressed) return false;
  constexpr u8 takes_right_button = 4 | 8;
  const bool left = pointer.button == SDL_BUTTON_LEFT;
  // Let go elsewhere, the gadget does nothing, but the release is still taken and can't become an
  // order. The right button acts only on a gadget with one of the two bits: attributes of 4 pass,
  // attributes of 3 don't.
  if (pressed == page.hovered &&
      (left || (page.resources.layout[*pressed].common.commonattribs & takes_right_button) != 0)) {
    activate_match_hud(runtime, *pressed, left);
  }
  return true;
}

// Mouse look and a dragged radar follow the pointer until their button is let go.
bool follow_pointer_modes(Runtime& runtime, const SDL_Event& event, const PointerEvent& pointer) {
  if (runtime.view->mouse_look.active) {
    if (event.type == SDL_EVENT_MOUSE_BUTTON_UP) follow_mouse_look(runtime);  // otherwise once a frame
    return true;
  }
  if (!(input::pointer_flags(*runtime.view) & radar_scrolls)) return false;
  if (event.type == SDL_EVENT_MOUSE_BUTTON_UP) {
    // A release that doesn't end the scroll falls through, and moves the camera like any motion.
    if (input::end_radar_scroll(*runtime.view, pointer.button == SDL_BUTTON_RIGHT)) return true;
  }
  center_camera_on_radar_point(runtime, pointer.x, pointer.y);
  return true;
}

bool press_radar(Runtime& runtime, const PointerEvent& pointer) {
  if (!radar_contains(runtime, pointer.x, pointer.y)) return false;
  const bool right = pointer.button == SDL_BUTTON_RIGHT;
  const bool on_view = radar_viewport_contains(runtime, pointer.x, pointer.y);
  // The left button has a second way to start a scroll, the right one has not. When none starts,
  // the press goes on as one on the map.
  if (!input::start_radar_scroll(*runtime.view, right, on_view) &&
      (right || !input::start_left_radar_scroll(*runtime.view))) {
    return false;
  }
  select_game_cursor(runtime, normal_cursor);
  center_camera_on_radar_point(runtime, pointer.x, pointer.y);
  return true;
}

void press(Runtime& runtime, const PointerEvent& pointer) {
  const auto [x, y, button, clicks] = pointer;
  if (!main_button(button)) return;
  // Remembers that the left press began on the map or the radar. Its release does nothing without
  // this, and it has to be set before the radar can take the press.
  if (button == SDL_BUTTON_LEFT)
    pointer_state(runtime).left_pressed = radar_contains(runtime, x, y) || battlefield_contains(runtime, x, y);
  if (press_radar(runtime, pointer)) return;
  if (button == SDL_BUTTON_RIGHT) {
    // The first of the three that accepts ends the matter: a drag, then a double click, and only
    // then a plain right press.
    if (!begin_match_right_drag(runtime, x, y) && !selection_shortcut_double_click(runtime, x, y, clicks)) {
      handle_match_right_press(runtime, x, y, {}, {});
    }
    return;
  }
  // An armed command starts no band here, and neither does a press on the radar.
  if (!command_armed(runtime) && !radar_contains(runtime, x, y) && battlefield_contains(runtime, x, y))
    begin_match_drag(runtime, x, y);
  trace_match_press(runtime, button);
}

// The armed command decides what a band is for: an order over the area, if it is one that is given
// so, or else a selection.
void order_band(Runtime& runtime, const DragCorners& corners) {
  const OrderCommand command = armed_command(runtime);
  if (given_by_band(command)) return area_order_units(runtime, corners.first, corners.last, command);
  box_select_units(runtime, corners.first, corners.last, shift_held(runtime, ModifierUse::selection));
}

// A panel of the touch controls, between its buttons.
bool on_touch_panel(Runtime& runtime, const PointerEvent& pointer) {
  return !hud_page(runtime).hovered && !radar_contains(runtime, pointer.x, pointer.y) &&
         placed_hud_covers(runtime, pointer.x, pointer.y);
}

// The button that went down on one of these panels gives no order when it comes up, though it may be gone by then.
bool press_panel(Runtime& runtime, const SDL_Event& event, const PointerEvent& pointer) {
  bool& pressed = pointer_state(runtime).panel_pressed;
  if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN) {
    // Each press of a button sets this anew, so a release that never came can't swallow a later
    // one.
    return pressed = click_unit_info(runtime, pointer.x, pointer.y) || on_touch_panel(runtime, pointer);
  }
  // The type is tested first, so a motion in between leaves the mark in place for the release.
  return event.type == SDL_EVENT_MOUSE_BUTTON_UP && std::exchange(pressed, false);
}

bool band_selects(Runtime& runtime) {
  const MegamapState* megamap = runtime.megamap.get();
  // While the box of the megamap is active, it alone decides, and the drag on the battlefield
  // isn't asked.
  if (megamap && megamap->box_active) return megamap_box_drawn(*megamap);
  return !match_drag_is_click(runtime) && !given_by_band(armed_command(runtime));
}

// Other modifiers aren't noted at the press, so for them only the moment of the release counts.
constexpr u16 noted_modifiers = SDL_KMOD_SHIFT | SDL_KMOD_CTRL;

void note_press(Runtime& runtime, const SDL_MouseButtonEvent& button) {
  PressNote& press = pointer_state(runtime).press;
  press = {};
  // Modifiers that were set for the event stand before the live keyboard.
  press = {.button = button.button,
           .clicks = button.clicks,
           .modifiers = static_cast<u16>(runtime.state.event_modifiers.value_or(SDL_GetModState()) & noted_modifiers),
           .tick = frontend_tick(runtime)};
}

// Shift counts when it was held at the press or at the release: many are a moment early or late with it, and what it
// was to keep would be gone. Control counts as at the press, as it may be for the next key by then. A band that selects
// goes by its release alone.
std::optional<u16> modifiers_for(Runtime& runtime, bool release) {
  const auto& now = runtime.state.event_modifiers;
  if (!release || band_selects(runtime)) return now;
  const u16 held = now.value_or(SDL_GetModState());
  // Pressed with Control and let go with Shift, the click has both. Pressed with nothing and let
  // go with Control, it has neither, as the Control of the release is taken out first.
  return static_cast<u16>((held & ~SDL_KMOD_CTRL) | pointer_state(runtime).press.modifiers);
}

// A click is over when another button goes down, or taken back with the command that it was for.
void end_click_before(Runtime& runtime, const SDL_Event& event) {
  const PressNote press = pointer_state(runtime).press;
  if (event.type != SDL_EVENT_MOUSE_BUTTON_DOWN || !main_button(event.button.button) ||
      event.button.button == press.button || !match_click_under_way(runtime)) {
    return;
  }
  // A left click meant for an armed command is dropped here, not completed, so the other button
  // can take the command back without giving the order first.
  if (pointer_state(runtime).left_pressed && command_armed(runtime)) return drop_match_presses(runtime);
  // The release is made from the new press: it has its position, with the button and click count
  // of the old one. It isn't converted to the frame yet, as the call below does that. That call
  // can't come back here a second time, because it carries a release.
  SDL_Event release = event;
  release.type = SDL_EVENT_MOUSE_BUTTON_UP;
  release.button.down = false;
  release.button.button = press.button;
  release.button.clicks = press.clicks;
  take_match_pointer(runtime, release);
}

void release_left(Runtime& runtime, const PointerEvent& pointer) {
  // Both of these are read from the drag, so they are taken before it is ended.
  const bool click = match_drag_is_click(runtime);
  const DragCorners corners = match_drag_corners(runtime);
  trace_match_release(runtime, pointer.x, pointer.y, click);
  pointer_state(runtime).left.active = false;
  if (!click) return order_band(runtime, corners);
  handle_match_left_click(runtime, pointer.x, pointer.y, pointer.clicks);
  trace_match_click(runtime);
}

void follow_pointer(Runtime& runtime, const SDL_Event& event, const PointerEvent& pointer) {
  record_pointer_event(runtime, event);
  // A right drag that is under way sees the event before the menus and panels do.
  if (follow_match_right_drag(runtime, event)) return;
  LeftDrag& drag = pointer_state(runtime).left;
  // Another finger may still draw a band, which this press ends.
  if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN && pointer.button == SDL_BUTTON_LEFT)
    drag.active = pointer_state(runtime).left_pressed = false;
  // A menu or the title of the outcome ends the band at once, or it would still be open when play
  // goes on.
  if (match_menu_shown(runtime) || outcome_title_shown(runtime)) {
    drag.active = false;
    return;
  }
  if (commander_placement_pointer(runtime, event, pointer.x, pointer.y)) return;
  if (follow_pointer_modes(runtime, event, pointer)) {
    // The release was used up by the mode, so the band is ended here, as the normal end of a left
    // press isn't reached.
    if (event.type == SDL_EVENT_MOUSE_BUTTON_UP && pointer.button == SDL_BUTTON_LEFT) drag.active = false;
    return;
  }
  // The hover is brought up to date before any press is handled, because the panels and the column
  // press what is hovered. A finger comes down with no motion before it.
  update_match_pointer(runtime, pointer.x, pointer.y);
  build_tool_motion(runtime, pointer.x, pointer.y);
  hover_match_hud(runtime, pointer.x, pointer.y);
  trace_match_hover(runtime, pointer.x, pointer.y);
  if (press_panel(runtime, event, pointer)) return;
  if (hud_page(runtime).pressed && press_hud(runtime, event, pointer)) return;  // wherever it comes up
  if (resource_panel_pointer(runtime, event, pointer.x, pointer.y)) return;
  if (megamap_pointer(runtime, event, pointer.x, pointer.y)) return;
  // A band that is being drawn keeps its events: neither the whiteboard nor, further down, the
  // column may take its release.
  if (!drag.active && whiteboard_pointer(runtime, event, pointer.x, pointer.y)) return;
  if (order_drag_pointer(runtime, event, pointer.x, pointer.y)) return;
  if (!drag.active && press_hud(runtime, event, pointer)) return;
  switch (event.type) {
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
      press(runtime, pointer);
      break;
    case SDL_EVENT_MOUSE_MOTION:
      track_match_drag(runtime);
      break;
    case SDL_EVENT_MOUSE_BUTTON_UP:
      // The mark is cleared as it is read, so a press gives one release at most. Without it the
      // button went down somewhere else, and no order follows.
      if (pointer.button == SDL_BUTTON_LEFT && std::exchange(pointer_state(runtime).left_pressed, false))
        release_left(runtime, pointer);
      break;
    default:
      break;
  }
}

}  // namespace

bool take_match_pointer(Runtime& runtime, const SDL_Event& original) {
  if (runtime.state.screen != Screen::match || !runtime.match) return false;
  // Works on the event as it came, since the release that it may send is converted on its own way
  // through here.
  end_click_before(runtime, original);
  SDL_Event event = original;
  // Without a renderer the coordinates are used as they are. An event that can't be converted
  // counts as taken but does nothing, as its position would be wrong.
  if (runtime.sdl.renderer && !convert_event_to_frame(runtime, event)) {
    if (runtime.options.trace_input) std::fprintf(stderr, "input coordinate conversion failed: %s\n", SDL_GetError());
    return true;
  }
  trace_mouse_input(runtime, event, "converted");
  const PointerEvent pointer = read(event);
  // SDL marks the mouse events that it makes from touches with an id of their own, which tells a
  // finger from a real mouse.
  pointer_state(runtime).mouse =
      (event.type == SDL_EVENT_MOUSE_MOTION ? event.motion.which : event.button.which) != SDL_TOUCH_MOUSEID;
  update_pointer(runtime, pointer.x, pointer.y);
  if (event.type == SDL_EVENT_MOUSE_BUTTON_DOWN && main_button(pointer.button)) note_press(runtime, event.button);
  // Settled before the event is followed, because a handler may drop the presses and empty the
  // note.
  const bool release = event.type == SDL_EVENT_MOUSE_BUTTON_UP && pointer.button == pointer_state(runtime).press.button;
  // Needs its name to last until the function returns. The modifiers then hold for the whole
  // handling of this event and no longer.
  const base::ScopedValue modifiers{runtime.state.event_modifiers, modifiers_for(runtime, release)};
  follow_pointer(runtime, event, pointer);
  // Cleared only now, as the handlers above still compare with it. The release of another button
  // leaves the note alone.
  if (release) pointer_state(runtime).press = {};
  return true;
}

void turn_match_wheel(Runtime& runtime, const SDL_Event& event) {
  const bool megamap = megamap_on(runtime);
  SDL_Event converted = event;
  // The megamap takes the wheel even when zooming with it is switched off.
  if (!megamap && !engine_settings(runtime).wheel_zoom) return;
  if (runtime.sdl.renderer && !convert_event_to_frame(runtime, converted)) return;
  trace_mouse_input(runtime, converted, "converted");
  // A flipped wheel and the option cancel each other. A turn of 1 stays 1 with both or neither,
  // and becomes -1 with just one of them.
  const bool reversed = (event.wheel.direction == SDL_MOUSEWHEEL_FLIPPED) != runtime.options.reverse_wheel_zoom;
  const f32 turn = reversed ? -event.wheel.y : event.wheel.y, x = converted.wheel.mouse_x, y = converted.wheel.mouse_y;
  if (megamap) {
    megamap_wheel(runtime, turn, x, y);
  } else {
    handle_match_zoom(runtime, turn, x, y);
  }
}

// True while a press may still become a click: the right button until it pans, the left one until
// it has drawn a band, and a gadget as long as it is held. A radar scroll is no click.
bool match_click_under_way(Runtime& runtime) {
  if (runtime.state.screen != Screen::match || !runtime.match) return false;
  const PointerState& pointer = pointer_state(runtime);
  if (pointer.press.button == 0) return false;
  if (pointer.right.active) return !pointer.right.panning;
  if (input::pointer_flags(*runtime.view) & radar_scrolls) return false;
  return hud_page(runtime).pressed || (pointer.left_pressed && match_drag_is_click(runtime));
}

// Forgets the presses without letting them act, so the releases that follow find nothing to
// complete. State that is new and lives from a press to its release has to be cleared here, too.
void drop_match_presses(Runtime& runtime) {
  PointerState& pointer = pointer_state(runtime);
  pointer.left.active = pointer.left_pressed = false;
  pointer.press = {};
  pointer.dragged_unit = 0;
  if (pointer.right.active) cancel_match_right_drag(runtime);
  hud_page(runtime).pressed.reset();
  drop_whiteboard_press(runtime.whiteboard.get());
  if (auto* megamap = runtime.megamap.get()) megamap->box_active = false;
  if (auto* resources = runtime.resource_panel.get()) resources->dragging = false;
  runtime.view->key_state &= static_cast<u8>(~(held_left | held_right));
  runtime.view->mouse_look.active = false;
  // Which button began the scroll isn't known here, so the end is tried for the left one, and for
  // the right one only when that is declined.
  if ((input::pointer_flags(*runtime.view) & radar_scrolls) && !input::end_radar_scroll(*runtime.view, false)) {
    input::end_radar_scroll(*runtime.view, true);
  }
}

}  // namespace zq::app
