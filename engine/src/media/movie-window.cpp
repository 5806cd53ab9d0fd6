/*
 * Draws the pictures of one play through SDL and turns events into the answer whether the movie
 * should end. `open` takes the caller's window and renderer or makes its own, then creates one
 * texture that `show` refills for each picture. Pictures are placed in a canvas of at least 640 by
 * 480, which is scaled as a whole to fit the output and centred. The destructor takes down only
 * what was made or opened here.
 */
#include "media/movie-window.h"

#include <SDL3/SDL.h>

#include <algorithm>

namespace zq::media {

bool skips_movie(const SDL_Event& event) {
  switch (event.type) {
    case SDL_EVENT_QUIT:
    case SDL_EVENT_WINDOW_CLOSE_REQUESTED:
    case SDL_EVENT_MOUSE_BUTTON_DOWN:
    case SDL_EVENT_FINGER_DOWN:
      return true;
    case SDL_EVENT_KEY_DOWN:
      return event.key.key == SDLK_ESCAPE;
    case SDL_EVENT_GAMEPAD_BUTTON_DOWN:
      return event.gbutton.button == SDL_GAMEPAD_BUTTON_SOUTH || event.gbutton.button == SDL_GAMEPAD_BUTTON_EAST ||
             event.gbutton.button == SDL_GAMEPAD_BUTTON_START;
    default:
      return false;
  }
}

MovieWindow::MovieWindow(const PlaybackOptions& options, u32 width, u32 rows, u32 shown_height)
    : options_(options),
      width_(width),
      rows_(rows),
      shown_height_(shown_height),
      canvas_width_(static_cast<int>(std::max(width, 640u))),
      canvas_height_(static_cast<int>(std::max(shown_height, 480u))) {}

MovieWindow::~MovieWindow() {
  for (SDL_Gamepad* gamepad : gamepads_) SDL_CloseGamepad(gamepad);
  // The texture belongs to the renderer, so it goes first.
  if (texture_) SDL_DestroyTexture(texture_);
  if (!own_window_) return;
  if (renderer_) SDL_DestroyRenderer(renderer_);
  if (window_) SDL_DestroyWindow(window_);
  // If video was already running, only this window's own claim on it is given back.
  if (others_use_video_)
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
  else
    SDL_Quit();
}

bool MovieWindow::open(std::string& error) {
  // Both must be given; with only one of them the movie opens its own window.
  if (options_.window && options_.renderer) {
    window_ = options_.window;
    renderer_ = options_.renderer;
  } else if (!open_own_window(error)) {
    return false;
  }
  if (!prepare_renderer()) {
    error = std::string("SDL video setup: ") + SDL_GetError();
    return false;
  }
  // SDL sends button events only for gamepads that are open, so those already connected are opened
  // here.
  if (!SDL_WasInit(SDL_INIT_GAMEPAD)) return true;
  int count = 0;
  SDL_JoystickID* ids = SDL_GetGamepads(&count);
  for (int i = 0; i < count; ++i)
    if (SDL_Gamepad* gamepad = SDL_OpenGamepad(ids[i])) gamepads_.push_back(gamepad);
  SDL_free(ids);
  return true;
}

bool MovieWindow::open_own_window(std::string& error) {
  // Must be asked before SDL_Init, after which the answer would be yes in any case.
  others_use_video_ = SDL_WasInit(SDL_INIT_VIDEO) != 0;
  if (!SDL_Init(SDL_INIT_VIDEO)) {
    error = std::string("SDL_Init: ") + SDL_GetError();
    return false;
  }
  // Set before the window is made, so that the destructor undoes SDL_Init even if that fails.
  own_window_ = true;
  window_ = SDL_CreateWindow("Zaqmire", canvas_width_ * 2, canvas_height_ * 2, SDL_WINDOW_RESIZABLE);
  // A failure leaves the renderer null; `prepare_renderer` then fails and `open` reports SDL's
  // reason.
  renderer_ = window_ ? SDL_CreateRenderer(window_, nullptr) : nullptr;
  return true;
}

bool MovieWindow::prepare_renderer() {
  if (!renderer_) return false;
  texture_ = SDL_CreateTexture(renderer_, SDL_PIXELFORMAT_RGB24, SDL_TEXTUREACCESS_STREAMING, static_cast<int>(width_),
                               static_cast<int>(rows_));
  return texture_ && SDL_SetTextureScaleMode(texture_, SDL_SCALEMODE_LINEAR) &&
         SDL_SetRenderLogicalPresentation(renderer_, 0, 0, SDL_LOGICAL_PRESENTATION_DISABLED) &&
         SDL_SetRenderDrawColor(renderer_, 0, 0, 0, 255);
}

std::string MovieWindow::backends() const {
  const char *video = SDL_GetCurrentVideoDriver(), *renderer = SDL_GetRendererName(renderer_);
  return std::string("video=") + (video ? video : "unknown") + " renderer=" + (renderer ? renderer : "unknown");
}

bool MovieWindow::skipped() {
  SDL_Event event;
  while (SDL_PollEvent(&event)) {
    // Events behind the one that ends the movie stay in the queue.
    if (skips_movie(event)) return true;
    if (event.type == SDL_EVENT_GAMEPAD_ADDED)
      if (SDL_Gamepad* gamepad = SDL_OpenGamepad(event.gdevice.which)) gamepads_.push_back(gamepad);
    if (options_.event_function) options_.event_function(options_.event_context, event);
  }
  return false;
}

bool MovieWindow::show(const std::vector<u8>& picture, std::string& error) {
  int width = 0, height = 0;
  // Asked for each picture, so a resized window is followed at once.
  if (!SDL_GetRenderOutputSize(renderer_, &width, &height)) {
    error = std::string("SDL_GetRenderOutputSize: ") + SDL_GetError();
    return false;
  }
  float across = static_cast<float>(std::max(0, width)) / static_cast<float>(canvas_width_);
  float down = static_cast<float>(std::max(0, height)) / static_cast<float>(canvas_height_);
  SDL_FRect target{};
  if (width > 0 && height > 0) {
    // The smaller scale keeps the proportions. For a 640 by 480 canvas on 1920 by 1080 the scales
    // are 3 and 2.25; with 2.25 the canvas is 1440 wide and starts at x = 240.
    across = down = std::min(across, down);
    target.x = (static_cast<float>(width) - across * static_cast<float>(canvas_width_)) / 2;
    target.y = (static_cast<float>(height) - down * static_cast<float>(canvas_height_)) / 2;
  }
  // Never negative, as the canvas is at least as large as the movie. In that example a 320 by 240
  // movie has left 160, so x becomes 240 + 360 = 600.
  const int left = (canvas_width_ - static_cast<int>(width_)) / 2;
  const int top = (canvas_height_ - static_cast<int>(shown_height_)) / 2;
  target.x += static_cast<float>(left) * across;
  target.y += static_cast<float>(top) * down;
  target.w = static_cast<float>(width_) * across;
  target.h = static_cast<float>(shown_height_) * down;
  // Rows must be packed, three bytes a pixel without padding. The chain stops at the first
  // failure, so SDL_GetError tells of that one.
  if (SDL_UpdateTexture(texture_, nullptr, picture.data(), static_cast<int>(width_) * 3) &&
      SDL_RenderClear(renderer_) && SDL_RenderTexture(renderer_, texture_, nullptr, &target) &&
      SDL_RenderPresent(renderer_))
    return true;
  error = std::string("SDL render: ") + SDL_GetError();
  return false;
}

}  // namespace zq::media
