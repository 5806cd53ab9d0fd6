// SDL 2's own declarations, kept in a namespace so that they cannot meet ours.
#pragma once

#include <SDL3/SDL.h>
#include <alloca.h>
#include <iconv.h>
#include <immintrin.h>
#include <strings.h>
#include <sys/types.h>

#include <cassert>
#include <cctype>
#include <cfloat>
#include <cinttypes>
#include <climits>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <cwchar>
#undef SDLCALL
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wunused-parameter"
namespace sdl2 {
#include <SDL2/SDL.h>
}
#pragma GCC diagnostic pop
// What SDL 2 has as macros and we have as constants and functions.
#undef SDL_INIT_AUDIO
#undef SDL_INIT_VIDEO
#undef SDL_INIT_EVENTS
#undef SDL_INIT_SENSOR
#undef SDL_INIT_JOYSTICK
#undef SDL_TOUCH_MOUSEID
#undef SDL_MOUSE_TOUCHID
#undef SDL_BYTESPERPIXEL
#undef SDL_AUDIO_BITSIZE
#undef SDL_SCANCODE_TO_KEYCODE
#undef SDLK_SCANCODE_MASK
#undef SDL_WINDOWPOS_UNDEFINED
#undef SDL_WINDOWPOS_CENTERED
