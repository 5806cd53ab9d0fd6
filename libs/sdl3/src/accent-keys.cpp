// Keys that put an accent on the next letter, as the ^ of a German keyboard. SDL 2 knows no code for them, SDL 3 has
// that of the accent alone.
#include "layer.h"
// After the layer, as its macros would be in the way.
#include <X11/XKBlib.h>
#include <X11/keysym.h>

namespace layer {
namespace {

struct Place {
  SDL_Scancode scancode;
  KeyCode native;
};
constexpr Place places[] = {{SDL_SCANCODE_GRAVE, 49},        {SDL_SCANCODE_MINUS, 20},
                            {SDL_SCANCODE_EQUALS, 21},       {SDL_SCANCODE_LEFTBRACKET, 34},
                            {SDL_SCANCODE_RIGHTBRACKET, 35}, {SDL_SCANCODE_BACKSLASH, 51},
                            {SDL_SCANCODE_SEMICOLON, 47},    {SDL_SCANCODE_APOSTROPHE, 48}};

constexpr struct {
  KeySym symbol;
  SDL_Keycode accent;
} accents[] = {{XK_dead_grave, '`'},   {XK_dead_acute, 0xb4},     {XK_dead_circumflex, '^'}, {XK_dead_tilde, '~'},
               {XK_dead_macron, 0xaf}, {XK_dead_abovering, 0xb0}, {XK_dead_diaeresis, 0xa8}, {XK_dead_cedilla, 0xb8}};

// The layout may change while the program runs, so it is asked for each time.
KeySym symbol_at(KeyCode key) {
  Display* display = XOpenDisplay(nullptr);
  if (!display) return NoSymbol;
  XkbStateRec state{};
  XkbGetState(display, XkbUseCoreKbd, &state);
  const KeySym symbol = XkbKeycodeToKeysym(display, key, state.group, 0);
  XCloseDisplay(display);
  return symbol;
}

}  // namespace

SDL_Keycode accent_key(SDL_Scancode place) {
  const char* driver = sdl2::SDL_GetCurrentVideoDriver();
  if (!driver || std::strcmp(driver, "x11") != 0) return 0;
  for (const Place& key : places) {
    if (key.scancode != place) continue;
    const KeySym symbol = symbol_at(key.native);
    for (const auto& accent : accents)
      if (accent.symbol == symbol) return accent.accent;
  }
  return 0;
}

}  // namespace layer
