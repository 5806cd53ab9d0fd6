/*
 * Turns the system's text input on and off for the program's window and tells it where the text
 * stands. Without a window both calls do nothing.
 */
#include "app/core/window/text-input.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cmath>

#include "app/core/runtime/runtime.h"

namespace zq::app {
namespace {

std::optional<SDL_Rect> window_area(SDL_Renderer* renderer, const Rect32& area) {
  // Right and bottom belong to the area, hence the added one: from 10 to 19 is ten wide.
  f32 left = static_cast<f32>(area.left), top = static_cast<f32>(area.top), right = static_cast<f32>(area.right + 1),
      bottom = static_cast<f32>(area.bottom + 1);
  if (right <= left || bottom <= top) return std::nullopt;
  if (renderer && (!SDL_RenderCoordinatesToWindow(renderer, left, top, &left, &top) ||
                   !SDL_RenderCoordinatesToWindow(renderer, right, bottom, &right, &bottom))) {
    return std::nullopt;
  }
  // Rounding goes outwards so that the whole text stays covered: 10.4 to 19.2 becomes 10 to 20.
  const i32 x = trunc_i32(std::floor(left)), y = trunc_i32(std::floor(top));
  return SDL_Rect{x, y, std::max(trunc_i32(std::ceil(right)) - x, 1), std::max(trunc_i32(std::ceil(bottom)) - y, 1)};
}

}  // namespace

void start_text_input(Runtime& runtime, const std::optional<Rect32>& area) {
  if (!runtime.sdl.window) return;
  const auto place = area ? window_area(runtime.sdl.renderer, *area) : std::nullopt;
  // A null area clears an earlier one, so suggestions don't stay at the place of a previous text.
  SDL_SetTextInputArea(runtime.sdl.window, place ? &*place : nullptr, 0);
  SDL_StartTextInput(runtime.sdl.window);
}

void stop_text_input(Runtime& runtime) {
  if (runtime.sdl.window) SDL_StopTextInput(runtime.sdl.window);
}

}  // namespace zq::app
