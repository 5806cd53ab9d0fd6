/*
 * Works out what window, input devices and session mean for the game: whether the window is
 * active, whether a cursor shows, whether the program runs on while inactive.
 * note_window_activation() keeps the window_focused flag that pointer_shows_cursor() reads.
 */
#include "app/controls/game-code-services.h"

#include <SDL3/SDL.h>

#include <cstdio>

#include "app/controls/pad/pad-devices.h"
#include "app/controls/touch/touch-state.h"
#include "app/core/options/options.h"
#include "app/core/runtime/run-state.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/match/view/pointer/game-cursors.h"
#include "platform/memory/memory-report.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

bool has_flag(SDL_Window* window, SDL_WindowFlags flag) { return window && (SDL_GetWindowFlags(window) & flag); }

}  // namespace

void note_window_activation(const GameCursors* cursors, RunState& state, SDL_Window* window, const SDL_Event& event) {
  bool& active = state.window_focused;
  const bool before = active;
  if (event.type == SDL_EVENT_WINDOW_FOCUS_GAINED) {
    active = true;
  } else if (event.type == SDL_EVENT_WINDOW_FOCUS_LOST) {
    active = false;
  } else if (!active) {
    // While the flag is off, any other event makes it ask the window itself, which catches a focus
    // that came without its own event.
    active = has_flag(window, SDL_WINDOW_INPUT_FOCUS);
  }
  if (active == before || !cursors || !cursors->available) return;
  active ? SDL_HideCursor() : SDL_ShowCursor();
}

// The first source with a say decides: a cinematic hides the cursor, then touch rules if it owns
// it, and only then do focus and mouse count. A gamepad in use shows it even with the mouse
// outside the window.
bool pointer_shows_cursor(Runtime& runtime) {
  if (metal_cinematic_pointer(runtime)) return false;
  if (const TouchCursor touch = touch_cursor(runtime); touch.touch_owns_cursor) return touch.show;
  return runtime.state.window_focused &&
         (!runtime.sdl.window || has_flag(runtime.sdl.window, SDL_WINDOW_MOUSE_FOCUS) || pad_used(runtime));
}

bool plays_without_keys(Runtime& runtime) { return pad_used(runtime) || touch_controls_active(runtime); }

bool keeps_running_inactive(Runtime& runtime) {
  if (runtime.options.local_control) return true;
  if (call_hook_or_raise(runtime.extension, &Extension::state, runtime) & network_session) return true;
  return runtime.match && (runtime.match->state.world->tick_flags & game_flag::network);
}

void print_memory_status() {
  static platform::MemoryStatusReport report;  // of the whole process
  char text[512];
  if (!platform::format_memory_status(report, platform::sample_process_memory, nullptr, text, sizeof text)) return;
  std::fputs(text, stdout);
  // Flushed so that the report appears at once even when the output goes to a file or pipe.
  std::fflush(stdout);
}

}  // namespace zq::app
