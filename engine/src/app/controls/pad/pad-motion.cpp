/*
 * Moves the pointer and the camera by sticks, trackpads and gyroscope. Events feed the trackpads
 * and the gyroscope as they arrive; tick_pointer then advances the trackpads each frame and reads
 * the sticks, for the match or for the menus. Pointer moves end in place_pointer or apply_step,
 * camera moves in pan and zoom. An open ring takes the right stick and the pointer's trackpad for
 * itself. What lasts between frames lives in PadState, and the frame's targets have to be
 * refreshed before the tick that uses them.
 */
#include "app/controls/pad/pad-motion.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/pad/open-pads.h"
#include "app/controls/pad/pad-actions.h"
#include "app/controls/pad/pad-pointer.h"
#include "app/controls/pad/pad-rings.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/core/clocks/frame-pacer.h"
#include "app/core/runtime/runtime.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/menu-keys.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/settings/apply-settings.h"
#include "base/measures.h"
#include "sim/match-runtime/match.h"
#include "ui/engine-settings/settings.h"
#include "view/world-view.h"

namespace zq::app::pad_access {
namespace {

namespace touch = touch_dispatch_access;
namespace choices = ui::engine_settings;

bool ring_open(Runtime& runtime) { return pad_state(runtime).ring.kind != PadRing::Kind::none; }
bool aims_groups(Runtime& runtime) {
  return in_match(runtime) && action_held(pad_state(runtime), Action::groups_layer);
}

ui::pad_controls::Area area_of(const touch_hud::Rect& rect) {
  const Vec2 corner = frame_point({rect.x, rect.y}), size = frame_point({rect.width, rect.height});
  return {corner.x, corner.y, size.x, size.y};
}

// A box that is being drawn grows with the map that moves under the pointer.
void pan(Runtime& runtime, Vec2 by) {
  if (by == Vec2{}) return;
  pan_match_camera_by(runtime, by.x, by.y);
  if (pad_state(runtime).mouse.left_held) track_match_drag(runtime);
}

// One doubling is a factor of 2, minus one a half, and 0.5 about 1.41. The point under the pointer
// is the centre, and the setting for wheel zoom switches this off as well.
void zoom(Runtime& runtime, f32 doublings) {
  if (doublings == 0 || !app::engine_settings(runtime).wheel_zoom) return;
  const Vec2 at = sync_pointer(runtime);
  zoom_match_about(runtime, std::exp2(doublings), at.x, at.y);
}

Vec2 pointing_stick(Runtime& runtime) {
  return pad_state(runtime).stick_aimed ? Vec2{} : stick(pad_state(runtime), engine_settings(runtime), Side::right);
}

// The stick stays with the ring after it closes, until it is back at rest. Otherwise the push that
// chose something in the ring would go on to throw the pointer.
void let_ring_have_stick(Runtime& runtime) {
  PadState& state = pad_state(runtime);
  if (ring_open(runtime)) {
    state.stick_aimed = true;
    state.stick_cursor.reset();
  } else if (stick_deflection(stick(state, engine_settings(runtime), Side::right)) == 0) {
    state.stick_aimed = false;
  }
}

// Without targets the cursor moves freely, with no units to take into account.
void move_stick_cursor(Runtime& runtime, std::span<const Vec2> targets) {
  const PointerStep step =
      pad_state(runtime).stick_cursor.advance(pointing_stick(runtime), sync_pointer(runtime), targets, now_ns(runtime));
  apply_step(runtime, step, false);
}

void steer_menus(Runtime& runtime) {
  PadState& state = pad_state(runtime);
  const Vec2 pushed = question_interrupts_battle(runtime) ? Vec2{} : stick(state, engine_settings(runtime), Side::left);
  const Vec2 way = dominant_direction(pushed, 0.5f);
  // With no direction at all this comes out as menu_down, so the loop relies on steps() giving 0
  // for a zero way.
  const Action step = way.x != 0 ? (way.x < 0 ? Action::menu_left : Action::menu_right)
                                 : (way.y < 0 ? Action::menu_up : Action::menu_down);
  for (u32 steps = state.stick_repeat.steps(way, now_ms(runtime)); steps > 0; --steps) menu_step(runtime, step);

  if (stick_is_pointer(runtime)) return move_stick_cursor(runtime, {});
  if (pad_settings(runtime).right_stick == choices::RightStick::nothing) return;
  // Sideways is left out before the direction is chosen, so a slanted push still scrolls once its
  // vertical part is strong enough.
  const Vec2 turn = dominant_direction({0, pointing_stick(runtime).y}, 0.5f);
  for (u32 steps = state.wheel_repeat.steps(turn, now_ms(runtime)); steps > 0; --steps) {
    menu_step(runtime, turn.y < 0 ? Action::scroll_up : Action::scroll_down);
  }
}

void jump_to(Runtime& runtime, Vec2 at) {
  place_pointer(runtime, at);
  play_pad_feel(runtime, Feel::hover);
}

// To the nearest unit within a quarter turn around the direction.
void flick_to_unit(Runtime& runtime, Vec2 from, Vec2 way) {
  PadState& state = pad_state(runtime);
  std::optional<Vec2> nearest;
  for (const Vec2 target : state.targets) {
    const Vec2 offset = target - from;
    // The parts of the offset along the direction and across it. Across may not exceed along,
    // which is 45 degrees to either side: for a flick to the right, (30, 20) counts and (20, 30)
    // does not. At least 4 along leaves out a unit that is already under the pointer.
    const f32 along = offset.x * way.x + offset.y * way.y, aside = std::abs(offset.x * way.y - offset.y * way.x);
    if (along >= 4 && aside <= along && (!nearest || offset.length() < (*nearest - from).length())) nearest = target;
  }
  if (!nearest) return;
  state.flicked = true;
  jump_to(runtime, *nearest);
}

// To the middle of the next button of the side column, or a little way where there is none.
void step_to_gadget(Runtime& runtime, Vec2 way) {
  constexpr f32 stride = 4, furthest = 240, without_gadget = 48;
  const Vec2 from = sync_pointer(runtime);
  const auto gadget_at = [&](f32 distance) { return touch::hud_gadget_at(runtime, from + way * distance).gadget; };
  for (f32 first = stride; first <= furthest; first += stride) {
    const auto next = gadget_at(first);
    // Gaps between buttons and the button the pointer started on are passed over.
    if (!next || next == gadget_at(0)) continue;
    // From the near edge on to the far one, then halfway: found at 20 and ending at 44, the button
    // gets the pointer at 32. The search ends at the furthest distance even if the button goes on.
    f32 last = first;
    while (last < furthest && gadget_at(last + stride) == next) last += stride;
    return jump_to(runtime, from + way * ((first + last) / 2));
  }
  place_pointer(runtime, from + way * without_gadget);
}

// The stick works in three ways: it flicks from unit to unit while a held button has its stick
// deferred, steps from button to button in the side column, and moves a cursor elsewhere. The
// radar lies in the column but is pointed at freely. Each way resets the cursor or the repeat of
// another, so that coming back starts afresh.
void point_with_stick(Runtime& runtime) {
  PadState& state = pad_state(runtime);
  const Vec2 at = sync_pointer(runtime), pushed = pointing_stick(runtime);
  if (std::ranges::any_of(state.buttons, &HeldButton::stick_deferred)) {
    state.stick_cursor.reset();
    return flick_to_unit(runtime, at, state.flick.update(pushed));
  }
  if (at.x < static_cast<f32>(runtime.layout.side_width) && !radar_contains(runtime, at.x, at.y)) {
    state.stick_cursor.reset();
    const Vec2 way = dominant_direction(pushed, 0.5f);
    for (u32 steps = state.gadget_repeat.steps(way, now_ms(runtime)); steps > 0; --steps) step_to_gadget(runtime, way);
    return;
  }
  state.gadget_repeat = {};
  // Units don't count as targets while a mouse button is held, a building is being placed, or the
  // pointer is on the interface or off the battlefield.
  const bool free = state.mouse.left_held || state.mouse.right_held || placing_building(runtime) ||
                    hud_page(runtime).hovered || !battlefield_contains(runtime, at.x, at.y);
  move_stick_cursor(runtime, free ? std::span<const Vec2>{} : state.targets);
}

// Up and down zooms, a flick to a side turns the build page.
void zoom_with_stick(Runtime& runtime, f32 seconds) {
  const Vec2 pushed = pointing_stick(runtime);
  if (std::abs(pushed.x) <= std::abs(pushed.y)) {
    // Up is negative, so pushing up zooms in. A full push zooms by one doubling a second: half a
    // second gives a factor of about 1.41.
    zoom(runtime, std::copysign(stick_deflection({0, pushed.y}) * seconds, -pushed.y));
  }
  // Updated before any return and also while zooming, so that the flick follows the stick the
  // whole time.
  const Vec2 flick = pad_state(runtime).flick.update(pushed);
  if (flick.x == 0 || !primary_unit_builds(runtime.match.get(), pointer_state(runtime))) return;
  act_press(runtime, PadButton::none, flick.x < 0 ? Action::page_previous : Action::page_next);
}

void steer_match(Runtime& runtime, u64 elapsed_ns) {
  const f32 seconds = static_cast<f32>(elapsed_ns) / 1e9f;
  const Vec2 pushed = stick(pad_state(runtime), engine_settings(runtime), Side::left);
  pad_state(runtime).stick_repeat = {};  // of the last menu
  // A deflection above 0 also keeps the division by the length below from dividing by zero.
  if (const f32 deflection = stick_deflection(pushed); deflection > 0) {
    const f64 way = frame_pacing::scroll_distance(frontend_session(runtime).preferences.scroll_speed, elapsed_ns);
    // The push gives the direction and the square of its deflection the speed: halfway out scrolls
    // at a quarter of the speed set in the preferences.
    pan(runtime, pushed * (static_cast<f32>(way) * deflection * deflection / pushed.length()));
  }
  if (!ring_open(runtime) && stick_is_pointer(runtime)) {
    point_with_stick(runtime);
  } else if (!ring_open(runtime) && pad_settings(runtime).right_stick == choices::RightStick::zoom) {
    zoom_with_stick(runtime, seconds);
  }
  // Both buttons held cancel out; one alone zooms by a doubling a second.
  zoom(runtime, seconds * static_cast<f32>(action_held(pad_state(runtime), Action::zoom_in) -
                                           action_held(pad_state(runtime), Action::zoom_out)));

  PadMouse& mouse = pad_state(runtime).mouse;
  // Felt once per drag, when the box first has two different corners. press_mouse clears drag_felt
  // for the next one.
  if (!mouse.left_held || mouse.drag_felt || match_drag_is_click(runtime)) return;
  const DragCorners box = match_drag_corners(runtime);
  mouse.drag_felt = box.first != box.last;
  if (mouse.drag_felt) play_haptic(runtime, Haptic::drag);
}

// The thumb feels it when the pointer, not the world, has brought something new under it.
void feel_hover(Runtime& runtime) {
  PadState& state = pad_state(runtime);
  if (!in_match(runtime)) return state.hover.reset();
  const std::pair under{game_cursors(runtime).current, pointer_state(runtime).cursor_unit};
  // place_pointer notes the time of a move, and a change counts as the pointer's doing for 150 ms
  // after it. Zero means that it has not moved yet.
  const bool moved = state.last_move_ns != 0 && now_ns(runtime) - state.last_move_ns <= 150 * ns_in_ms;
  // What is under the pointer is stored even when nothing is felt, so a change made by the world
  // is not felt late, at the next move. The first look after a reset compares equal to itself and
  // stays quiet.
  if (std::exchange(state.hover, under).value_or(under) != under && moved) play_pad_feel(runtime, Feel::hover);
}

void take_right_trackpad(Runtime& runtime, u32 type, Vec2 thumb) {
  PadPointer& pad = pad_state(runtime).right_pad;
  if (type == SDL_EVENT_GAMEPAD_TOUCHPAD_UP) return pad.touch_up(now_ns(runtime));
  if (type == SDL_EVENT_GAMEPAD_TOUCHPAD_DOWN) {
    touch_state(runtime).hover_point.reset();
    return pad.touch_down(thumb, now_ns(runtime));
  }
  // The trackpad follows the thumb while a ring is open too, but then the step goes unused and the
  // pointer stays where it is.
  const PointerStep step = pad.touch_move(thumb, now_ns(runtime));
  ring_open(runtime) ? aim_ring(runtime) : apply_step(runtime, step, true);
}

void take_left_trackpad(Runtime& runtime, u32 type, Vec2 thumb) {
  PadState& state = pad_state(runtime);
  if (type == SDL_EVENT_GAMEPAD_TOUCHPAD_UP) {
    // A thumb that was pointing at the minimap or a group must not leave the map sliding when it
    // lifts, so the pad is stopped instead.
    return state.minimap_mode || aims_groups(runtime) ? state.left_pad.stop()
                                                      : state.left_pad.touch_up(now_ns(runtime));
  }
  if (type == SDL_EVENT_GAMEPAD_TOUCHPAD_DOWN) state.left_pad.touch_down(thumb, now_ns(runtime));
  // A new touch comes through here as well, so the minimap and the group ring answer at once,
  // without waiting for a move.
  const PointerStep step = state.left_pad.touch_move(thumb, now_ns(runtime));
  if (state.minimap_mode) return minimap(runtime, true);
  if (aims_groups(runtime)) return aim_group_ring(runtime, thumb);
  // The camera goes against the thumb, which makes the ground go with it.
  if (in_match(runtime)) pan(runtime, step.delta * -1);
}

}  // namespace

// Runs before trackpad and gyroscope events as well as each frame, so that they are measured by
// the present settings and layout. In a match the area is the battlefield, otherwise the whole
// canvas.
void configure_pointers(Runtime& runtime) {
  PadState& state = pad_state(runtime);
  const PadSettings settings = pad_settings(runtime);
  const Vec2 canvas = input_frame_size(runtime);
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  const ui::pad_controls::Area area = touch::in_match(runtime) ? area_of({corner.x, corner.y, size.width, size.height})
                                                               : ui::pad_controls::Area{0, 0, canvas.x, canvas.y};
  state.right_pad.configure(settings, canvas, area);
  // The map follows the left thumb as it is, and slides on when it lifts.
  state.left_pad.configure({.acceleration = choices::PointerAcceleration::off, .glide = true}, canvas, area);
  state.stick_cursor.configure(settings, touch_px_per_point(runtime));
  state.gyro.configure(settings, canvas);
}

// The list stays empty unless the stick is the pointer in a match; flicks then find nothing.
void refresh_targets(Runtime& runtime) {
  std::vector<Vec2>& targets = pad_state(runtime).targets;
  targets.clear();
  if (!in_match(runtime) || !stick_is_pointer(runtime)) return;
  const auto listed = on_screen_lists(runtime).units;
  // The list must hold at least visible_count entries, because first() does not check.
  for (const u16 id : listed.first(static_cast<std::size_t>(runtime.view->visible_count))) {
    if (!match_unit_present(runtime, id)) continue;
    const MapPoint at = unit_click_point(runtime, id);
    const Vec2 point = frame_point({at.x, at.y});
    if (battlefield_contains(runtime, point.x, point.y)) targets.push_back(point);
  }
}

void tick_pointer(Runtime& runtime, u64 elapsed_ns) {
  PadState& state = pad_state(runtime);
  // Both advance whatever happens to their steps, so motion during a ring or the minimap is
  // dropped and not saved up for later.
  const PointerStep pointed = state.right_pad.advance(now_ns(runtime)), slid = state.left_pad.advance(now_ns(runtime));
  if (!ring_open(runtime)) apply_step(runtime, pointed, true);
  if (in_match(runtime) && !state.minimap_mode) pan(runtime, slid.delta * -1);
  if (!aims_groups(runtime)) {
    state.group_aim.reset();
    state.group_pick = 0;
  }
  // Has to come before the steering, which reads stick_aimed through pointing_stick.
  let_ring_have_stick(runtime);
  in_match(runtime) ? steer_match(runtime, elapsed_ns) : steer_menus(runtime);
  feel_hover(runtime);
}

// Touchpad 1 moves the pointer and 0 the map; for the left-handed it is the other way round.
void take_touchpad(Runtime& runtime, const SDL_GamepadTouchpadEvent& event) {
  const MapContext map = map_context(runtime);
  if (!map.two_trackpads || event.touchpad < 0 || event.touchpad > 1) return;
  configure_pointers(runtime);
  const Vec2 thumb{std::clamp(event.x, 0.0f, 1.0f), std::clamp(event.y, 0.0f, 1.0f)};
  ((event.touchpad == 1) != map.left_handed ? take_right_trackpad : take_left_trackpad)(runtime, event.type, thumb);
}

void take_sensor(Runtime& runtime, const SDL_GamepadSensorEvent& event) {
  using enum choices::GyroPointer;
  const auto when = pad_settings(runtime).gyro;
  if (event.sensor != SDL_SENSOR_GYRO || when == off) return;
  configure_pointers(runtime);
  PadState& state = pad_state(runtime);
  const bool active =
      when == always || (when == right_pad && state.right_pad.touched()) ||
      (when == right_stick && state[physical(engine_settings(runtime), PadButton::right_stick_touch)].down);
  // Turning rates around the x and y axes; the third, roll, is not used. The gyroscope is told of
  // readings while inactive too, so it sees when pointing begins and ends.
  apply_step(runtime, state.gyro.advance(event.data[0], event.data[1], active && !ring_open(runtime), now_ns(runtime)),
             true);
}

// The mode is set even with no thumb on the pad; take_left_trackpad comes back here with each
// touch while it lasts.
void minimap(Runtime& runtime, bool on) {
  PadState& state = pad_state(runtime);
  state.minimap_mode = on;
  const RadarState* radar = runtime.radar.get();
  if (!on || !state.left_pad.touched() || !in_match(runtime) || !radar || touch_hud::empty(radar->canvas)) return;
  const touch_hud::Rect& shown = radar->canvas;
  // One less than the size, so that a thumb at the far edge means the last pixel: 127 on a radar
  // 128 wide, not 128.
  const Vec2 at = pad_to_area(state.left_pad.touch(), area_of({shown.x, shown.y, shown.width - 1, shown.height - 1}));
  center_camera_on_radar_point(runtime, at.x, at.y);
}

}  // namespace zq::app::pad_access
