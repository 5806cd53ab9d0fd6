/*
 * Remembers which screens were shown well and uses that to find a way out of one that fails. After
 * a good frame `note_shown_screen` updates the trail and clears the count of faults; after a bad
 * one `leave_faulty_screen` raises the count and picks a target from the trail. The main menu is
 * the last resort, and when that can't be loaded either the caller is told to give up.
 */
#include "app/program/screen-faults.h"

#include <cstdio>
#include <exception>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/menus/match-menus.h"
#include "app/match/view/match-entry.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-loading.h"

namespace zq::app {
namespace {

constexpr i32 message_width = 320;

// The screen is loaded first, because loading may throw; the frontend's state is then not yet set
// to that of the target.
void go_to(Runtime& runtime, const ShownScreen& to) {
  front::State& state = frontend_session(runtime).state;
  load(runtime, to.screen);
  state.state = to.frontend_state;
  set_frontend_signal(state, frontend_hosts(runtime), front::signal::settled);
}

// False when that screen can't be shown either.
bool try_to_go(Runtime& runtime, const ShownScreen& to) {
  try {
    go_to(runtime, to);
    return true;
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: nor can the screen before be shown: %s\n", error.what());
    return false;
  }
}

}  // namespace

void note_shown_screen(const FrontendSession& session, const RunState& state, ScreenTrail& trail) {
  trail.faults = 0;
  // `before` moves only when the screen itself changes. After the main menu and then a hundred
  // frames of another screen, it still holds the main menu; a new frontend state within the same
  // screen doesn't touch it.
  if (state.screen != trail.shown.screen) trail.before = trail.shown;
  trail.shown = {state.screen, session.state.state};
}

bool leave_faulty_screen(Runtime& runtime, ScreenTrail& trail, const std::string& reason) {
  constexpr ShownScreen main_menu{Screen::main_menu, front::at::main_menu};
  const Screen faulty = runtime.state.screen;
  if (!runtime.sdl.window || runtime.options.frames || unwatched_run(runtime.options)) return false;
  std::fprintf(stderr, "zaqmire: this screen cannot be shown: %s\n", reason.c_str());
  // A first fault of the main menu still gets another try below. A second one in a row ends it, as
  // there is nothing further to fall back to.
  if (++trail.faults > 1 && faulty == Screen::main_menu) return false;
  close_match_menu_panels(runtime);
  if (runtime.match) {
    // Fault 1 in a match only shows the reason as status text and lets the next frame try again.
    // Fault 2 in a row leaves the match; a good frame between them sets the count back to 0.
    if (trail.faults == 1) {  // it may pass, and a match is worth a frame
      runtime.state.status_text = reason;
      return true;
    }
    leave_match(runtime);
    trail.shown = trail.before = main_menu;
  }
  // If the faulty screen had been shown well earlier, `shown` is that very screen and `before` is
  // the way back. If it failed on its first frame, `shown` is still the screen the player came
  // from.
  ShownScreen back = trail.shown.screen == faulty ? trail.before : trail.shown;
  if (back.screen == Screen::match || back.screen == Screen::loading) back = main_menu;  // that match is over
  // A target equal to the faulty screen isn't loaded again but replaced by the main menu, which is
  // also tried when the target fails.
  if ((back.screen == faulty || !try_to_go(runtime, back)) && !try_to_go(runtime, main_menu)) return false;
  show_frontend_message(runtime, "This screen cannot be shown: " + reason, message_width);
  return true;
}

}  // namespace zq::app
