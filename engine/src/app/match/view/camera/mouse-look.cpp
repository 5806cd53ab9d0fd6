/*
 * Lets the match's mouse look move the view and carries the result back to the camera. Each pass
 * binds the current view to the records, runs the look on them, which reaches the pointer through
 * a `CursorSink`, and then takes over `camera_x` and `camera_z`. Binding must come first, or the
 * look would start from an old corner.
 */
#include "app/match/view/camera/mouse-look.h"

#include <SDL3/SDL.h>

#include <utility>

#include "app/core/runtime/runtime.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "present/world/camera.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

// A point of the match's own screen, see `bind_match_view`.
void warp_pointer(void* user, i32 x, i32 y) {
  Runtime& runtime = *static_cast<Runtime*>(user);
  runtime.view->pointer[0] = x;
  runtime.view->pointer[1] = y;
  // The same point is kept in three measures: the match's screen, the canvas and the window. The
  // first two are set even if there is no window to warp in.
  const MapPoint canvas = game_screen_canvas(runtime, {x, y});
  runtime.state.pointer_x = static_cast<f32>(canvas.x);
  runtime.state.pointer_y = static_cast<f32>(canvas.y);
  f32 window_x = 0, window_y = 0;
  if (runtime.sdl.renderer && runtime.sdl.window &&
      SDL_RenderCoordinatesToWindow(runtime.sdl.renderer, runtime.state.pointer_x, runtime.state.pointer_y, &window_x,
                                    &window_y)) {
    SDL_WarpMouseInWindow(runtime.sdl.window, window_x, window_y);
  }
}

present::world_renderer::CursorSink cursor_sink(Runtime& runtime) {
  present::world_renderer::CursorSink sink;
  sink.user = &runtime;
  // Both sizes include the margins around the battlefield: 640 by 480 visible pixels make a screen
  // of 768 by 544.
  sink.view_width = [](void* user) { return visible_map_size(*static_cast<Runtime*>(user)).width + 128; };
  sink.view_height = [](void* user) { return visible_map_size(*static_cast<Runtime*>(user)).height + 64; };
  sink.warp = warp_pointer;
  return sink;
}

void take_camera(Runtime& runtime) {
  set_camera(runtime, {runtime.view->camera_x, runtime.view->camera_z});
  // An anchor left active would put the view back at the next zoom step.
  match_camera(runtime).anchor.active = false;
  runtime.state.view_moved = true;
}

}  // namespace

void begin_mouse_look(Runtime& runtime) {
  bind_match_view(runtime);
  stop_match_tracking(runtime);
  mouse_look_begin(*runtime.view, cursor_sink(runtime));
  pointer_state(runtime).look_begins = true;
  take_camera(runtime);
}

void follow_mouse_look(Runtime& runtime) {
  const MouseLook& look = runtime.view->mouse_look;
  if (!look.active) return;
  bind_match_view(runtime);
  // The events of this frame still told of places from before the pointer went to the middle.
  if (std::exchange(pointer_state(runtime).look_begins, false)) warp_pointer(&runtime, look.centre.x, look.centre.y);
  mouse_look_update(*runtime.view, cursor_sink(runtime));
  take_camera(runtime);
}

}  // namespace zq::app
