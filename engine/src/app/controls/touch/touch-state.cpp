/*
 * Answers what the rest of touch input asks: whether fingers are in use, how many are down, how
 * large a point is in frame pixels and whether the game's pointer shows. Sizes build on each
 * other: `input_frame_size` feeds `touch_px_per_point`, and that feeds `finger_reach` and the
 * gesture thresholds. The queries on a const runtime test the touch state for null and do without
 * it. A change of screen ends in `reset_fingers`, after which `finger_at` finds nothing until a
 * finger is claimed again.
 */
#include "app/controls/touch/touch-state.h"

#include <SDL3/SDL.h>

#include <algorithm>

#include "app/controls/touch/fingers/control-taps.h"
#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/settings/apply-settings.h"
#include "ui/engine-settings/settings.h"

namespace zq::app {

using touch_hud::Latch;

touch_hud::Point floored(FramePoint point) {
  // The floor goes down on both sides of zero: -0.5 becomes -1, where cutting off the fraction
  // would give 0.
  return {trunc_i32(std::floor(point.x), 0), trunc_i32(std::floor(point.y), 0)};
}
// Halves go up, also below zero: 2.5 gives 3 and -2.5 gives -2.
touch_hud::Point rounded(FramePoint point) { return floored(point + FramePoint{0.5f, 0.5f}); }
FramePoint frame_point(touch_hud::Point point) { return {static_cast<f32>(point.x), static_cast<f32>(point.y)}; }

TouchState& touch_state(Runtime& runtime) { return runtime.touch.make(); }

bool touch_controls_active(const Runtime& runtime) {
  const TouchState* touch = runtime.touch.get();
  return runtime.options.touch_controls || (touch && (touch->touch_forced || touch->touch_seen));
}

u8 touch_finger_count(const Runtime& runtime) {
  const TouchState* touch = runtime.touch.get();
  if (!touch) return 0;
  // Counts the free slots and takes them from all: with 8 of 10 free, the answer is 2, whatever
  // has claimed those two.
  const auto free = std::ranges::count(touch->fingers, FingerClaim::none, &ClaimedFinger::claim);
  return static_cast<u8>(std::ssize(touch->fingers) - free);
}

f32 touch_control_scale(const ui::engine_settings::EngineSettings& settings) {
  return control_size_scale(settings.touch_control_size);
}

FramePoint input_frame_size(Runtime& runtime) {
  if (runtime.state.screen == Screen::match) {
    return frame_point({runtime.layout.canvas_width, runtime.layout.canvas_height});
  }
  // Zeros stand when there is no renderer or it has no logical size, and then the frame counts as
  // 640 by 480.
  int width = 0, height = 0;
  SDL_RendererLogicalPresentation mode{};
  if (runtime.sdl.renderer) SDL_GetRenderLogicalPresentation(runtime.sdl.renderer, &width, &height, &mode);
  return width > 0 && height > 0 ? frame_point({width, height}) : FramePoint{640, 480};
}

f32 touch_px_per_point(Runtime& runtime) {
  if (runtime.state.screen == Screen::match && runtime.layout.density > 0) {
    return touch_control_scale(engine_settings(runtime)) * static_cast<f32>(runtime.layout.density);
  }
  int window = 0, output = 0, height = 0;
  if (!runtime.sdl.window || !SDL_GetWindowSize(runtime.sdl.window, &window, &height) || window <= 0) return 1;
  // Bars beside the picture take none of the frame, so only the share of the output that shows it
  // counts. A window of 1000 points with 1600 of 2000 output pixels in use spreads the frame over
  // 800 points; a frame 640 wide then has 0.8 pixels a point.
  f32 points = static_cast<f32>(window);  // over which the frame is spread
  SDL_FRect shown{};
  SDL_Renderer* renderer = runtime.sdl.renderer;
  if (renderer && SDL_GetRenderLogicalPresentationRect(renderer, &shown) && shown.w > 0 &&
      SDL_GetRenderOutputSize(renderer, &output, &height) && output > 0) {
    points *= shown.w / static_cast<f32>(output);
  }
  return input_frame_size(runtime).x / points;
}

bool touch_phone_class(Runtime& runtime) {
  int width = 0, height = 0;
  const bool known =
      runtime.sdl.window && SDL_GetWindowSize(runtime.sdl.window, &width, &height) && width > 0 && height > 0;
  // Dividing by the control scale makes larger controls count as a smaller screen: at a scale of
  // 1.25, a window 1000 wide is classified as 800.
  const FramePoint points = known ? frame_point({width, height}) * (1 / touch_control_scale(engine_settings(runtime)))
                                  : input_frame_size(runtime) * (1 / touch_px_per_point(runtime));
  return touch_hud::classify_device(floored(points).x, floored(points).y) == touch_hud::DeviceClass::phone;
}

i32 finger_reach(Runtime& runtime, f64 scale) {
  // The result is in the dialog's own pixels, hence the division: at 2 pixels a point and a scale
  // of 2, the reach is 22. A scale that is not positive counts as 1.
  const f64 pixels = touch_px_per_point(runtime) * touch_dispatch_access::reach_points / (scale > 0 ? scale : 1);
  return std::max(1, trunc_i32(std::round(pixels), 1));
}

touch_hud::Viewport touch_viewport(Runtime& runtime) {
  const auto& settings = engine_settings(runtime);
  const bool fingers = touch_controls_active(runtime);
  // Without active fingers, the handedness is the one set for the gamepad.
  return touch_hud::viewport_of(runtime.layout, touch_control_scale(settings), fingers && runtime.layout.placed,
                                fingers ? settings.touch_left_handed : settings.pad_left_handed);
}

void touch_screen_changed(Runtime& runtime) {
  TouchState* touch = runtime.touch.get();
  // Leaving here also keeps `reset_fingers`, which asks for the state through `make`, from being
  // reached when there is none.
  if (!touch) return;
  touch_dispatch_access::reset_fingers(runtime);
  touch->frame_valid = false;
  // `reset_fingers` leaves an armed placement alone, so a change of screen has to drop it here.
  touch->hud.placement = {};
  touch->placement_with_pointer = false;
}

TouchCursor touch_cursor(Runtime& runtime) {
  const TouchState* touch = runtime.touch.get();
  if (!touch_controls_active(runtime) || (touch && touch->pointer_in_use)) return {};
  // An armed placement or a drag under way hides the pointer even while a hover point is set.
  const bool rests = touch && runtime.state.screen == Screen::match && touch->hover_point &&
                     !touch->hud.placement.active && touch->drag == FingerDrag::none;
  return {true, rests, rests ? *touch->hover_point : FramePoint{}};
}

namespace touch_dispatch_access {

bool in_match(const Runtime& runtime) { return runtime.state.screen == Screen::match && runtime.match; }

u64 now_ns(const Runtime& runtime) {
  const TouchState* touch = runtime.touch.get();
  return touch && touch->clock_ns ? *touch->clock_ns : SDL_GetTicksNS();
}

u32 hold_delay_ms(const ui::engine_settings::EngineSettings& settings) {
  using namespace ui::engine_settings;
  return static_cast<u32>(std::clamp(settings.touch_hold_delay, lowest_touch_hold_ms, highest_touch_hold_ms));
}

// The lower bound keeps a distance from shrinking to nothing when the scale comes out as zero.
f32 points_to_pixels(Runtime& runtime, f32 points) { return points * std::max(0.01f, touch_px_per_point(runtime)); }

touch_gestures::Thresholds thresholds(Runtime& runtime, bool battlefield) {
  using ui::engine_settings::TouchDrag;
  const TouchDrag drag = engine_settings(runtime).touch_drag;
  // One finger scrolls only on the battlefield. There the automatic setting means scrolling on a
  // phone and no scrolling on larger screens.
  return {.px_per_point = points_to_pixels(runtime, 1),
          .hold_ms = hold_delay_ms(engine_settings(runtime)),
          .one_finger_scroll =
              battlefield && (drag == TouchDrag::automatic ? touch_phone_class(runtime) : drag == TouchDrag::scroll)};
}

ClaimedFinger* finger_at(TouchState& touch, std::size_t slot, touch_gestures::FingerId id) {
  ClaimedFinger& finger = touch.fingers[slot];
  // The slot may have been freed or taken by another finger since the caller last looked, so both
  // the claim and the id must match.
  return finger.claim != FingerClaim::none && finger.id == id ? &finger : nullptr;
}

void reset_fingers(Runtime& runtime) {
  TouchState& touch = touch_state(runtime);
  touch.recogniser.reset();
  touch.fingers = {};
  touch.hover_point.reset();
  touch.drag = FingerDrag::none;
  touch.inertia_velocity = {};
  touch.auto_scrolling = false;
  touch.pointer_press.reset();
  touch.last_tap.reset();

  touch_hud::HudState& hud = touch.hud;
  for (const Latch latch : {Latch::queue, Latch::add, Latch::times_five}) hud.latches.cancel(latch);
  hud.pressed_looks = {};
  hud.sheet = touch_hud::Sheet::none;
  hud.radial_open = false;
  hud.self_destruct_progress = 0;
  hold_force(runtime, false);
}

}  // namespace touch_dispatch_access
}  // namespace zq::app
