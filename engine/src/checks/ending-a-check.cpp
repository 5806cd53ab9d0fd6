/*
 * Restores the default action of SIGINT and SIGTERM, and turns a waiting close or quit event into
 * an exception.
 */
#include "checks/ending-a-check.h"

#include <SDL3/SDL.h>

#include <csignal>
#include <stdexcept>

namespace zq::app {

void end_check_at_signals() {
  for (const int number : {SIGINT, SIGTERM}) std::signal(number, SIG_DFL);
}

void end_check_when_closed() {
  // SDL_HasEvent looks only at events already gathered.
  SDL_PumpEvents();
  if (SDL_HasEvent(SDL_EVENT_WINDOW_CLOSE_REQUESTED) || SDL_HasEvent(SDL_EVENT_QUIT)) {
    throw std::runtime_error("the window was closed before the check was done");
  }
}

}  // namespace zq::app
