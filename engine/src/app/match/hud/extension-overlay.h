// What extensions may paint over a match.
#pragma once

#include "base/numbers.h"

namespace zq {
struct WorldView;
}

namespace zq::app {

class Runtime;

enum class OverlayFont : u8 { label, message };

// Places are those of the battlefield's picture; colours are of the game's palette.
struct MatchOverlay {
  void* context = nullptr;  // handed back to the functions
  const WorldView* view = nullptr;
  i32 left = 0, top = 0, bottom = 0;  // of the part that is free
  i32 scale = 1;                      // of texts
  i32 (*font_height)(void* context, OverlayFont font) = nullptr;
  void (*draw_text)(void* context, OverlayFont font, i32 x, i32 y, const char* text, u8 colour) = nullptr;
  void (*fill_rect)(void* context, i32 x, i32 y, i32 width, i32 height, u8 colour) = nullptr;
};

void draw_extension_overlay(Runtime&);

}  // namespace zq::app
