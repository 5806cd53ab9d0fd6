// Where things are drawn: target, logical size, viewport, clip and scale.
#include <algorithm>
#include <cmath>

#include "renderer.h"

namespace layer {

// Turns each view's logical size, viewport, clip and scale into the plain pixels that SDL 2 is
// given. The window and every target texture have their own view, and view_of picks the one in
// force. Setters first refresh, so that the output size is current, then change the view and apply
// it; apply computes the derived fields anew. Window coordinates are mapped through the same
// derived fields, but always with the window's view.
void window_pixels(SDL_Renderer* renderer, int& w, int& h) {
  w = h = 0;
  SDL_GetWindowSizeInPixels(renderer->window, &w, &h);
}

namespace {

// Fills in the computed fields from the output size, which must be set before. Without a logical
// size the scale is 1 and the whole output is used.
void compute(View& v) {
  const int ow = v.output_w, oh = v.output_h;
  v.logical_x = v.logical_y = 1;
  v.offset_x = v.offset_y = 0;
  v.presented_w = float(ow);
  v.presented_h = float(oh);
  if (v.mode == SDL_LOGICAL_PRESENTATION_DISABLED || v.logical_w <= 0 || v.logical_h <= 0) return;
  // For a logical 640x480 on 1920x1080 these are 3 and 2.25.
  const float a = float(ow) / float(v.logical_w), b = float(oh) / float(v.logical_h);
  if (v.mode == SDL_LOGICAL_PRESENTATION_STRETCH) {
    v.logical_x = a;
    v.logical_y = b;
    return;
  }
  // The smaller factor shows everything: 2.25 gives 1440x1080 with 240 pixels free on the left.
  // Overscan takes 3, which gives 1920x1440 and an offset of -180 at the top, so the edges are cut
  // off.
  float s = v.mode == SDL_LOGICAL_PRESENTATION_OVERSCAN ? std::max(a, b) : std::min(a, b);
  // 2.25 becomes 2. It never falls below 1, so on an output smaller than the logical size the
  // picture sticks out and the offsets are negative.
  if (v.mode == SDL_LOGICAL_PRESENTATION_INTEGER_SCALE) s = std::max(1.0f, std::floor(s));
  v.logical_x = v.logical_y = s;
  constexpr float slack = 0.01f;  // the side that fits is the output's, though 480 * (1000 / 480) is a little less
  v.presented_w = std::floor(float(v.logical_w) * s + slack);
  v.presented_h = std::floor(float(v.logical_h) * s + slack);
  v.offset_x = std::floor((float(ow) - v.presented_w) / 2);
  v.offset_y = std::floor((float(oh) - v.presented_h) / 2);
}

}  // namespace

// Gives SDL 2 the view in force. Its own logical size stays unset: it would change mouse events.
void apply(SDL_Renderer* renderer) {
  View& v = view_of(renderer);
  compute(v);
  // One factor from drawing units to pixels, the logical scale times the caller's own.
  const float sx = v.logical_x * v.scale_x, sy = v.logical_y * v.scale_y;
  sdl2::SDL_Rect port{int(v.offset_x), int(v.offset_y), int(v.presented_w), int(v.presented_h)};
  if (v.has_viewport) {
    // Positions are rounded down and sizes up, so a fraction of a pixel is still covered. With
    // scale 2.25 and offset 240, x 10 lands on 262, and a height of 50 becomes 113.
    port.x = int(v.offset_x + std::floor(float(v.viewport.x) * sx));
    port.y = int(v.offset_y + std::floor(float(v.viewport.y) * sy));
    // A negative width or height stands for the whole presented size.
    port.w = v.viewport.w < 0 ? int(v.presented_w) : int(std::ceil(float(v.viewport.w) * sx));
    port.h = v.viewport.h < 0 ? int(v.presented_h) : int(std::ceil(float(v.viewport.h) * sy));
  }
  sdl2::SDL_RenderSetScale(renderer->r, 1, 1);  // viewport and clip are then plain pixels
  sdl2::SDL_RenderSetViewport(renderer->r, &port);
  if (v.has_clip) {
    // SDL 2 counts the clip from the viewport's corner, so no offset is added here.
    const sdl2::SDL_Rect clip{int(std::floor(float(v.clip.x) * sx)), int(std::floor(float(v.clip.y) * sy)),
                              int(std::ceil(float(v.clip.w) * sx)), int(std::ceil(float(v.clip.h) * sy))};
    sdl2::SDL_RenderSetClipRect(renderer->r, &clip);
  } else {
    sdl2::SDL_RenderSetClipRect(renderer->r, nullptr);
  }
  // Set last, so that it affects drawing and not the two rectangles above.
  sdl2::SDL_RenderSetScale(renderer->r, sx, sy);
}

// Binds what the window's picture is drawn into. OpenGL's own buffer keeps its old size after a resize until
// the next present, and frames drawn then are lost; a texture of ours does not.
void bind_window(SDL_Renderer* renderer) {
  // Software draws straight into the window and has no frame.
  if (renderer->software) {
    sdl2::SDL_SetRenderTarget(renderer->r, nullptr);
    return;
  }
  int w, h;
  window_pixels(renderer, w, h);
  if (!renderer->frame || w != renderer->frame_w || h != renderer->frame_h) {
    if (renderer->frame) {
      // The old frame may be the current target, so it is unbound before it is destroyed.
      sdl2::SDL_SetRenderTarget(renderer->r, nullptr);
      sdl2::SDL_DestroyTexture(renderer->frame);
    }
    // SDL 2 makes no texture of size 0, hence at least 1. The true size is stored below, so a
    // window without size does not get a new frame at each call.
    renderer->frame = sdl2::SDL_CreateTexture(renderer->r, SDL_PIXELFORMAT_ARGB8888, sdl2::SDL_TEXTUREACCESS_TARGET,
                                              std::max(w, 1), std::max(h, 1));
    // The frame is opaque: when it is copied to the window it replaces what is there.
    if (renderer->frame) sdl2::SDL_SetTextureBlendMode(renderer->frame, sdl2::SDL_BLENDMODE_NONE);
    renderer->frame_w = w;
    renderer->frame_h = h;
  }
  // If no frame could be made this is null, which means the window itself, and the next call tries
  // again.
  sdl2::SDL_SetRenderTarget(renderer->r, renderer->frame);
}

// Before every drawing, reading and asking: SDL 2 sets its viewport back by itself when a window is resized.
void refresh(SDL_Renderer* renderer) {
  View& v = view_of(renderer);
  int w, h;
  if (renderer->target) {
    w = renderer->target->w;
    h = renderer->target->h;
  } else {
    window_pixels(renderer, w, h);
  }
  // Usually nothing has changed and this is the end. A new view starts with 0x0, so its first
  // refresh goes on.
  if (w == v.output_w && h == v.output_h) return;
  // Stored before apply, because compute works from these fields.
  v.output_w = w;
  v.output_h = h;
  // The frame has to get the new size before the viewport is set on it.
  if (!renderer->target) bind_window(renderer);
  apply(renderer);
}

}  // namespace layer

using namespace layer;

bool SDL_SetRenderTarget(SDL_Renderer* renderer, SDL_Texture* texture) {
  // Also covers null while the window is already being drawn into.
  if (old(texture) == renderer->target) return true;
  if (texture) {
    if (sdl2::SDL_SetRenderTarget(renderer->r, old(texture)->texture) != 0) return false;
  } else {
    bind_window(renderer);
  }
  // refresh and apply find their view through target, so it must be changed before them, and only
  // after SDL 2 has accepted the texture.
  renderer->target = old(texture);
  refresh(renderer);
  // refresh does nothing when the size is the same as before, but SDL 2 still needs this view
  // after the switch.
  apply(renderer);
  return true;
}
SDL_Texture* SDL_GetRenderTarget(SDL_Renderer* renderer) { return renderer->target; }

bool SDL_SetRenderLogicalPresentation(SDL_Renderer* renderer, int w, int h, SDL_RendererLogicalPresentation mode) {
  refresh(renderer);
  View& view = view_of(renderer);
  view.mode = mode;
  view.logical_w = mode == SDL_LOGICAL_PRESENTATION_DISABLED ? 0 : w;
  view.logical_h = mode == SDL_LOGICAL_PRESENTATION_DISABLED ? 0 : h;
  apply(renderer);
  return true;
}
bool SDL_GetRenderLogicalPresentation(SDL_Renderer* renderer, int* w, int* h, SDL_RendererLogicalPresentation* mode) {
  const View& view = view_of(renderer);
  if (w) *w = view.logical_w;
  if (h) *h = view.logical_h;
  if (mode) *mode = view.mode;
  return true;
}
bool SDL_GetRenderLogicalPresentationRect(SDL_Renderer* renderer, SDL_FRect* area) {
  refresh(renderer);
  const View& view = view_of(renderer);
  *area = {view.offset_x, view.offset_y, view.presented_w, view.presented_h};
  return true;
}

bool SDL_RenderCoordinatesFromWindow(SDL_Renderer* renderer, float window_x, float window_y, float* x, float* y) {
  // refresh works on the view in force, so with a texture as target it would not bring the
  // window's view up to date.
  if (!renderer->target) refresh(renderer);
  const View& view = renderer->view;
  const float density = SDL_GetWindowPixelDensity(renderer->window);
  // Window units become pixels, then lose the border and the logical scale: with density 1, offset
  // 240 and scale 2.25, 690 becomes 200. A viewport at 10 then makes it 190.
  const float px = (window_x * density - view.offset_x) / view.logical_x;
  const float py = (window_y * density - view.offset_y) / view.logical_y;
  if (x) *x = (px - (view.has_viewport ? float(view.viewport.x) : 0.0f)) / view.scale_x;
  if (y) *y = (py - (view.has_viewport ? float(view.viewport.y) : 0.0f)) / view.scale_y;
  return true;
}
bool SDL_RenderCoordinatesToWindow(SDL_Renderer* renderer, float x, float y, float* window_x, float* window_y) {
  if (!renderer->target) refresh(renderer);
  const View& view = renderer->view;
  const float density = SDL_GetWindowPixelDensity(renderer->window);
  // The same steps backwards: 190 with a viewport at 10 is 200, and 200 * 2.25 + 240 is 690.
  const float px = x * view.scale_x + (view.has_viewport ? float(view.viewport.x) : 0.0f);
  const float py = y * view.scale_y + (view.has_viewport ? float(view.viewport.y) : 0.0f);
  if (window_x) *window_x = (px * view.logical_x + view.offset_x) / density;
  if (window_y) *window_y = (py * view.logical_y + view.offset_y) / density;
  return true;
}

// Changes the event in place, so it must be called once for each event. Events of other windows
// and of other kinds stay as they are.
bool SDL_ConvertEventToRenderCoordinates(SDL_Renderer* renderer, SDL_Event* event) {
  const SDL_WindowID id = SDL_GetWindowID(renderer->window);
  // The coordinates go in by value, so the same variables can take the result.
  const auto place = [&](float& x, float& y) { SDL_RenderCoordinatesFromWindow(renderer, x, y, &x, &y); };
  switch (event->type) {
    case SDL_EVENT_MOUSE_MOTION: {
      if (event->motion.windowID != id) break;
      const float density = SDL_GetWindowPixelDensity(renderer->window);
      place(event->motion.x, event->motion.y);
      // A distance is only scaled, without offset or viewport: at density 1 and scale 2.25 a move
      // of 9 becomes 4. The call to place comes first because it may refresh the scale used here.
      event->motion.xrel *= density / (renderer->view.logical_x * renderer->view.scale_x);
      event->motion.yrel *= density / (renderer->view.logical_y * renderer->view.scale_y);
      break;
    }
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_MOUSE_BUTTON_UP:
      if (event->button.windowID == id) place(event->button.x, event->button.y);
      break;
    case SDL_EVENT_MOUSE_WHEEL:
      // Only the pointer's place is converted; the amount of scrolling stays.
      if (event->wheel.windowID == id) place(event->wheel.mouse_x, event->wheel.mouse_y);
      break;
    case SDL_EVENT_FINGER_DOWN:
    case SDL_EVENT_FINGER_UP:
    case SDL_EVENT_FINGER_MOTION:
    case SDL_EVENT_FINGER_CANCELED: {
      if (event->tfinger.windowID != id) break;
      int w = 0, h = 0;
      SDL_GetWindowSize(renderer->window, &w, &h);
      // Fingers come as parts of the window from 0 to 1, so 0.5 in a window 800 wide is first made
      // 400.
      event->tfinger.x *= float(w);
      event->tfinger.y *= float(h);
      place(event->tfinger.x, event->tfinger.y);
      break;
    }
    case SDL_EVENT_PEN_MOTION:
      if (event->pmotion.windowID == id) place(event->pmotion.x, event->pmotion.y);
      break;
    case SDL_EVENT_PEN_DOWN:
    case SDL_EVENT_PEN_UP:
      if (event->ptouch.windowID == id) place(event->ptouch.x, event->ptouch.y);
      break;
    case SDL_EVENT_DROP_FILE:
    case SDL_EVENT_DROP_TEXT:
    case SDL_EVENT_DROP_POSITION:
      if (event->drop.windowID == id) place(event->drop.x, event->drop.y);
      break;
    default:
      break;
  }
  return true;
}

bool SDL_SetRenderViewport(SDL_Renderer* renderer, const SDL_Rect* area) {
  refresh(renderer);
  View& view = view_of(renderer);
  view.has_viewport = area != nullptr;
  // Without an area the old rectangle stays stored, but has_viewport keeps it from being used.
  if (area) view.viewport = *area;
  apply(renderer);
  return true;
}
bool SDL_GetRenderViewport(SDL_Renderer* renderer, SDL_Rect* area) {
  refresh(renderer);
  const View& view = view_of(renderer);
  *area = view.has_viewport ? view.viewport
                            : SDL_Rect{0, 0, int(view.presented_w / (view.logical_x * view.scale_x)),
                                       int(view.presented_h / (view.logical_y * view.scale_y))};
  return true;
}
bool SDL_SetRenderClipRect(SDL_Renderer* renderer, const SDL_Rect* area) {
  refresh(renderer);
  View& view = view_of(renderer);
  view.has_clip = area != nullptr;
  // Emptied without an area, since SDL_GetRenderClipRect returns this field without asking
  // has_clip.
  view.clip = area ? *area : SDL_Rect{};
  apply(renderer);
  return true;
}
bool SDL_GetRenderClipRect(SDL_Renderer* renderer, SDL_Rect* area) {
  *area = view_of(renderer).clip;
  return true;
}
bool SDL_RenderClipEnabled(SDL_Renderer* renderer) { return view_of(renderer).has_clip; }
bool SDL_SetRenderScale(SDL_Renderer* renderer, float x, float y) {
  // The scale is kept in the view and multiplied with the logical one in apply, so the two can
  // change independently.
  refresh(renderer);
  view_of(renderer).scale_x = x;
  view_of(renderer).scale_y = y;
  apply(renderer);
  return true;
}
bool SDL_GetRenderScale(SDL_Renderer* renderer, float* x, float* y) {
  if (x) *x = view_of(renderer).scale_x;
  if (y) *y = view_of(renderer).scale_y;
  return true;
}
