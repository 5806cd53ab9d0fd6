// A window that nobody sees, drawn by SDL's own software renderer.
#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

namespace zq::test {

struct HiddenWindow {
  SDL_Window* window = nullptr;
  SDL_Renderer* renderer = nullptr;

  HiddenWindow(int width, int height, const char* driver = "dummy") {
    SDL_SetHint(SDL_HINT_VIDEO_DRIVER, driver);
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");  // who ends the tests, as by a timeout, closes no window
    EXPECT_TRUE(SDL_Init(SDL_INIT_VIDEO)) << SDL_GetError();
    window = SDL_CreateWindow("test", width, height, SDL_WINDOW_RESIZABLE);
    renderer = SDL_CreateRenderer(window, SDL_SOFTWARE_RENDERER);
    EXPECT_NE(renderer, nullptr) << SDL_GetError();
  }
  HiddenWindow(const HiddenWindow&) = delete;
  HiddenWindow& operator=(const HiddenWindow&) = delete;
  ~HiddenWindow() {
    SDL_DestroyRenderer(renderer);
    SDL_DestroyWindow(window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
  }
};

}  // namespace zq::test
