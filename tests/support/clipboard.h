// A clipboard of the test's own, which holds a text.
#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

namespace zq::test {

struct Clipboard {
  explicit Clipboard(const char* text) {
    SDL_SetHint(SDL_HINT_VIDEO_DRIVER, "dummy");
    EXPECT_TRUE(SDL_Init(SDL_INIT_VIDEO)) << SDL_GetError();
    EXPECT_TRUE(SDL_SetClipboardText(text)) << SDL_GetError();
  }
  Clipboard(const Clipboard&) = delete;
  Clipboard& operator=(const Clipboard&) = delete;
  ~Clipboard() { SDL_QuitSubSystem(SDL_INIT_VIDEO); }
};

}  // namespace zq::test
