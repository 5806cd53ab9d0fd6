#include "app/program/play.h"

#include <SDL3/SDL.h>

#include "app/controls/game-code-services.h"
#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/core/runtime/end-signals.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/output/captures/captures.h"
#include "app/drawing/output/render.h"
#include "app/drawing/pacing/frame-pacing.h"
#include "app/files/mods/install-queue.h"
#include "app/outside/control/local-control.h"
#include "app/program/frame.h"
#include "app/program/screen-faults.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/mods/running-installs.h"
#include "app/sound/music-host.h"
#include "platform/forms/loop.h"
#include "platform/storage/log-files.h"

namespace zq::app {
namespace {

bool active(Runtime& runtime) {
  if (runtime.options.frames || runtime.options.unattended || keeps_running_inactive(runtime)) return true;
  return runtime.sdl.window && (SDL_GetWindowFlags(runtime.sdl.window) & SDL_WINDOW_INPUT_FOCUS) != 0;
}

// Windows that lay over the game are gone, or it has another size.
bool wants_new_picture(const SDL_Event& event) {
  return event.type == SDL_EVENT_WINDOW_EXPOSED || event.type == SDL_EVENT_WINDOW_RESIZED ||
         event.type == SDL_EVENT_WINDOW_PIXEL_SIZE_CHANGED;
}

// Nobody plays the game, but it may be seen. Another start may still bring it mod packages, and a panel beside it may
// be in use.
void wait_for_event(Runtime& runtime, bool& running) {
  constexpr Sint32 panel_poll = 16, handoff_poll = 1000, for_ever = -1;
  const bool takes_packages = mod_install::handoff_folder().has_value();
  SDL_Event event{};
  const Sint32 time = platform::forms::any_shown() ? panel_poll : takes_packages ? handoff_poll : for_ever;
  bool paint = false;
  for (bool any = SDL_WaitEventTimeout(&event, time); any; any = !active(runtime) && SDL_PollEvent(&event)) {
    paint = paint || wants_new_picture(event);
    dispatch_event(runtime, event, running);
  }
  if (paint && running && !runtime.state.quit) render(runtime);
  if (runtime.match) forget_capture_time(runtime);  // it has stood still meanwhile
  if (takes_packages) take_handed_mod_files(runtime.sdl.window);
  poll_cinematic_panel(runtime);
  platform::log_files::maintain();
}

// A screen that fails gives way to the one before it.
template <class Step>
void go_on_or_back(Runtime& runtime, ScreenTrail& trail, Step step) {
  try {
    step();
  } catch (const std::exception& error) {
    if (!leave_faulty_screen(runtime, trail, error.what())) throw;
  }
}

void end_without_question(Runtime& runtime, bool& running) {
  SDL_Event quit{};
  quit.type = SDL_EVENT_QUIT;
  dispatch_event(runtime, quit, running);
}

}  // namespace

bool play_while(Runtime& runtime, const std::function<bool()>& goes_on) {
  bool running = true;
  u64 frames = 0;
  ScreenTrail trail;
  const auto ended = [&] {
    return !running || runtime.state.quit || (runtime.options.frames && frames >= *runtime.options.frames);
  };
  while (!ended()) {
    if (end_signalled()) {  // a movie may have taken its event
      end_without_question(runtime, running);
      break;
    }
    if (!goes_on()) return true;
    poll_local_control(runtime);
    platform::forms::pump();
    park_music_while_inactive(runtime.music.get(), runtime.state.window_focused);
    if (active(runtime)) {
      go_on_or_back(runtime, trail, [&] {
        run_frame(runtime, running);
        note_shown_screen(frontend_session(runtime), runtime.state, trail);
      });
      ++frames;
      // Nobody waits for the next picture then.
      if (ended()) break;
      go_on_or_back(runtime, trail, [&] { pace_next_frame(runtime, running); });  // a key may open a screen there
    } else {
      go_on_or_back(runtime, trail, [&] { wait_for_event(runtime, running); });
    }
  }
  return false;
}

}  // namespace zq::app
