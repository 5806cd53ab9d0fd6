/*
 * Keeps the window answering while the program is held up by a wait for another machine. Each call
 * of the wait's loop returns quickly unless a frame is due; then it handles the queued events,
 * notes in the connection whether the player gives up, and draws.
 */
#include "app/outside/network/screens/waiting-window.h"

#include <SDL3/SDL.h>

#include <vector>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/outside/network/network-play.h"

namespace zq::app {
namespace {

// Whoever closes the window gives up first; the program's own loop then hears of it.
bool gives_up(Runtime& runtime) {
  bool result = false;
  std::vector<SDL_Event> closing;
  for (SDL_Event event; SDL_PollEvent(&event);) {
    if (event.type == SDL_EVENT_QUIT || event.type == SDL_EVENT_WINDOW_CLOSE_REQUESTED) {
      // Held back until the queue is empty. Pushed back at once, the event would be polled again
      // and the loop would never end.
      closing.push_back(event);
    } else if (event.type == SDL_EVENT_KEY_DOWN && event.key.key == SDLK_ESCAPE) {
      result = true;
    } else if (!take_render_event(runtime, event)) {
      take_full_screen_event(runtime, event);
    }
  }
  for (SDL_Event& event : closing) SDL_PushEvent(&event);
  return result || !closing.empty();
}

}  // namespace

void keep_waiting_window(NetworkPlay& play) {
  constexpr auto unnoticed = std::chrono::milliseconds{200}, frame = std::chrono::milliseconds{33};
  const auto now = std::chrono::steady_clock::now();
  // A wait shorter than 200 ms passes without drawing or taking events.
  if (!play.runtime.sdl.renderer || now - play.connection->wait_began < unnoticed) return;
  if (now - play.waiting_drawn < frame) return;
  play.connection->wait_given_up = gives_up(play.runtime);
  render(play.runtime);
  // Taken anew after drawing, so that 33 ms lie between the end of one frame and the start of the
  // next, however long drawing takes.
  play.waiting_drawn = std::chrono::steady_clock::now();
}

}  // namespace zq::app
