/*
 * Throws the renderer's errors with SDL's latest error text added; another SDL call before the
 * throw could replace that text.
 */
#include "app/drawing/output/window/present-error.h"

#include <SDL3/SDL.h>

namespace zq::app {
namespace {

std::string with_sdl_error(const char* what) { return std::string{what} + ": " + SDL_GetError(); }

}  // namespace

void throw_present_error(const char* what) { throw PresentError{with_sdl_error(what)}; }

void throw_acceleration_error(const char* what) {
  throw AccelerationError{with_sdl_error(what), AccelerationFault::driver_fault};
}

}  // namespace zq::app
