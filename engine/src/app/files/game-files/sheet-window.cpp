/*
 * Shows a sheet painted by the processor in an SDL window, by way of a streaming texture. The
 * order is refresh_viewport, paint, present: paint sizes the canvas by the stored viewport, and
 * present uploads the canvas to a texture of the same size. Missing fonts cost the text but not
 * the sheet. The canvas outlives the texture, so after a device reset the next present can show it
 * again without new painting.
 */
#include "app/files/game-files/sheet-window.h"

#include <cmath>
#include <cstdio>
#include <utility>

#include "app/files/game-files/sheet-painter.h"

namespace zq::app {

// Whether the pointer was shown is read among the initializers, before the body shows it; the
// destructor hides it again on that answer.
SheetWindow::SheetWindow(SDL_Window* window, SDL_Renderer* renderer, std::string owner)
    : window_(window),
      renderer_(renderer),
      owner_(std::move(owner)),
      scope_(renderer),
      pointer_was_shown_(SDL_CursorVisible()) {
  SDL_ShowCursor();  // the game draws its own, a sheet doesn't
  try {
    fonts_ = touch_paint::FontStack::open(platform::text_font::bundled_font_directory());
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: %s's fonts could not be opened: %s\n", owner_.c_str(), error.what());
  }
  if (!fonts_) std::fprintf(stderr, "zaqmire: %s shows no text: the bundled fonts are missing\n", owner_.c_str());
  refresh_viewport();
}

// The body runs before the members are destroyed, so the texture is gone before scope_ is.
SheetWindow::~SheetWindow() {
  drop_texture();
  if (!pointer_was_shown_) SDL_HideCursor();
}

// When a size can't be had or is zero, the last good viewport stays and the answer is false.
bool SheetWindow::refresh_viewport() {
  int points_wide = 0, points_high = 0;
  ui::game_files::Viewport now;
  if (!SDL_GetWindowSize(window_, &points_wide, &points_high) || points_wide <= 0 || points_high <= 0 ||
      !SDL_GetRenderOutputSize(renderer_, &now.width, &now.height) || now.width <= 0 || now.height <= 0) {
    return false;
  }
  // Pixels to a point: 2880 pixels across 1440 points give 2.
  now.scale = static_cast<f32>(now.width) / static_cast<f32>(points_wide);
  SDL_Rect safe;
  if (SDL_GetWindowSafeArea(window_, &safe) && safe.w > 0 && safe.h > 0) {
    const auto pixels = [&now](int points) {
      return static_cast<i32>(std::lround(static_cast<f32>(points) * now.scale));
    };
    now.inset_left = pixels(safe.x);
    now.inset_top = pixels(safe.y);
    // What the safe area leaves on the far side: of 1000 points, a start of 40 and a width of 920
    // leave 40, which are 80 pixels at scale 2.
    now.inset_right = pixels(points_wide - safe.x - safe.w);
    now.inset_bottom = pixels(points_high - safe.y - safe.h);
  }
  // Stores the new viewport and compares the old one with it in a single step.
  return std::exchange(viewport_, now) != now;
}

bool SheetWindow::take_window_event(u32 event_type) {
  switch (event_type) {
    case SDL_EVENT_RENDER_DEVICE_RESET:
      // A device reset loses the textures, so the next present must make a new one.
      drop_texture();
      [[fallthrough]];
    case SDL_EVENT_RENDER_TARGETS_RESET:
      scope_.use_window_pixels();
      [[fallthrough]];
    case SDL_EVENT_WINDOW_SHOWN:
    case SDL_EVENT_WINDOW_EXPOSED:
    case SDL_EVENT_WINDOW_RESIZED:
    case SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED:
    case SDL_EVENT_WINDOW_RESTORED:
    case SDL_EVENT_WINDOW_DISPLAY_SCALE_CHANGED:
    case SDL_EVENT_WINDOW_SAFE_AREA_CHANGED:
      return true;
    default:
      return false;
  }
}

void SheetWindow::paint(const ui::game_files::Layout& layout) {
  // The canvas is kept while the size stays; old pixels don't matter, as each painting starts by
  // filling all of it.
  if (canvas.width != viewport_.width || canvas.height != viewport_.height) {
    canvas = touch_paint::make_canvas(viewport_.width, viewport_.height);
  }
  paint_game_files(canvas, layout, fonts_.get());
}

bool SheetWindow::present() {
  // An empty canvas means that nothing was painted yet.
  if (canvas.pixels.empty() || !make_texture()) return false;
  // The last argument is the length of a row in bytes, four to a pixel.
  SDL_UpdateTexture(texture_, nullptr, canvas.pixels.data(), canvas.width * 4);
  scope_.use_window_pixels();
  SDL_SetRenderDrawColor(renderer_, sheet_background.r, sheet_background.g, sheet_background.b, 255);
  SDL_RenderClear(renderer_);
  SDL_RenderTexture(renderer_, texture_, nullptr, nullptr);
  return SDL_RenderPresent(renderer_);
}

bool SheetWindow::make_texture() {
  f32 width = 0, height = 0;
  if (texture_) SDL_GetTextureSize(texture_, &width, &height);
  // Without a texture both sizes are still 0, which matches no canvas that present lets through.
  if (static_cast<i32>(width) == canvas.width && static_cast<i32>(height) == canvas.height) return true;
  drop_texture();
  texture_ =
      SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_ABGR8888, SDL_TEXTUREACCESS_STREAMING, canvas.width, canvas.height);
  if (!texture_) {
    std::fprintf(stderr, "zaqmire: %s cannot make its texture: %s\n", owner_.c_str(), SDL_GetError());
    return false;
  }
  SDL_SetTextureBlendMode(texture_, SDL_BLENDMODE_NONE);
  // Texture and output have the same size in pixels, so smoothing could only blur.
  SDL_SetTextureScaleMode(texture_, SDL_SCALEMODE_NEAREST);
  return true;
}

void SheetWindow::drop_texture() {
  if (texture_) SDL_DestroyTexture(std::exchange(texture_, nullptr));
}

}  // namespace zq::app
