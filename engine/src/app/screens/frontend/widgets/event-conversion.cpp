/*
 * Turns the window position in a pointer event into one on the logical frame, and a frame position
 * back into one on the window. SDL does the main step, and the fraction of a pixel that it loses
 * is put right here. Both ways use the same offset, added after SDL's step on the way in and
 * subtracted before it on the way out, so they must be changed together.
 */
#include "app/screens/frontend/widgets/event-conversion.h"

#include <SDL3/SDL.h>

#include <cmath>

#include "app/core/runtime/runtime.h"

namespace zq::app {
namespace {

// The system converts as if the frame began on a whole pixel of the window. Answers by how much that is wrong.
SDL_FPoint lost_offset(SDL_Renderer* renderer) {
  int width = 0, height = 0;
  SDL_RendererLogicalPresentation mode = SDL_LOGICAL_PRESENTATION_DISABLED;
  SDL_FRect area{};
  // Without a logical presentation, or when SDL cannot tell its size, there is nothing to correct.
  // The tests for positive sizes also guard the divisions below.
  if (!SDL_GetRenderLogicalPresentation(renderer, &width, &height, &mode) ||
      mode == SDL_LOGICAL_PRESENTATION_DISABLED || !SDL_GetRenderLogicalPresentationRect(renderer, &area) ||
      area.w <= 0 || area.h <= 0 || width <= 0 || height <= 0) {
    return {0, 0};
  }
  // The fraction is scaled from output pixels to frame units: an area that begins at 10.5 and is
  // 1280 wide, for a frame of 640, gives 0.5 * 640 / 1280 = 0.25.
  return {(area.x - std::floor(area.x)) * static_cast<f32>(width) / area.w,
          (area.y - std::floor(area.y)) * static_cast<f32>(height) / area.h};
}

void move_pointer(SDL_Event& event, SDL_FPoint by, SDL_WindowID window) {
  // Events over another window than the renderer's keep their coordinates.
  const auto move = [&](SDL_WindowID over, f32& x, f32& y) {
    if (over == window) x += by.x, y += by.y;
  };
  switch (event.type) {
    case SDL_EVENT_MOUSE_MOTION:
      return move(event.motion.windowID, event.motion.x, event.motion.y);
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      return move(event.button.windowID, event.button.x, event.button.y);
    case SDL_EVENT_MOUSE_WHEEL:
      return move(event.wheel.windowID, event.wheel.mouse_x, event.wheel.mouse_y);
    case SDL_EVENT_PEN_DOWN:
    case SDL_EVENT_PEN_UP:
      return move(event.ptouch.windowID, event.ptouch.x, event.ptouch.y);
    case SDL_EVENT_PEN_BUTTON_DOWN:
    case SDL_EVENT_PEN_BUTTON_UP:
      return move(event.pbutton.windowID, event.pbutton.x, event.pbutton.y);
    case SDL_EVENT_PEN_MOTION:
      return move(event.pmotion.windowID, event.pmotion.x, event.pmotion.y);
    case SDL_EVENT_FINGER_DOWN:
    case SDL_EVENT_FINGER_UP:
    case SDL_EVENT_FINGER_MOTION:
    case SDL_EVENT_FINGER_CANCELED:
      // Passes the renderer's own window, so the test in move always holds and finger events are
      // shifted wherever they came from.
      return move(window, event.tfinger.x, event.tfinger.y);
    case SDL_EVENT_DROP_FILE:
    case SDL_EVENT_DROP_TEXT:
    case SDL_EVENT_DROP_COMPLETE:
    case SDL_EVENT_DROP_POSITION:
      return move(event.drop.windowID, event.drop.x, event.drop.y);
    default:
      return;
  }
}

}  // namespace

bool convert_event_to_frame(Runtime& runtime, SDL_Event& event) {
  SDL_Renderer* renderer = runtime.sdl.renderer;
  if (!SDL_ConvertEventToRenderCoordinates(renderer, &event)) return false;
  const SDL_FPoint offset = lost_offset(renderer);
  if (offset.x != 0 || offset.y != 0) move_pointer(event, offset, SDL_GetWindowID(SDL_GetRenderWindow(renderer)));
  return true;
}

bool frame_to_window(SDL_Renderer* renderer, f32 x, f32 y, f32* window_x, f32* window_y) {
  // A null renderer is not asked for its presentation; the offset is then zero and SDL's answer is
  // passed on.
  const SDL_FPoint offset = renderer ? lost_offset(renderer) : SDL_FPoint{0, 0};
  return SDL_RenderCoordinatesToWindow(renderer, x - offset.x, y - offset.y, window_x, window_y);
}

}  // namespace zq::app
