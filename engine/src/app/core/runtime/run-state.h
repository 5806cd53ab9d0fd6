// The state of a run: which screen is open, whether it is to end, and what it last had to say.
#pragma once

#include <optional>
#include <set>
#include <string>
#include <utility>

#include "base/numbers.h"
#include "ui/screens/screen.h"

namespace zq::app {

// A message that may repeat every frame, so that it is told now and then only.
struct RepeatedError {
  std::string text;
  u32 count = 0;
};

// The line that the screen shows to the player. The same may be said again, and stands as long anew.
class StatusText : public std::string {
 public:
  template <class Text>
  StatusText& operator=(Text&& text) {
    assign(std::forward<Text>(text));
    ++said;
    in_log = false;
    return *this;
  }

  u32 said = 0;
  bool in_log = false;  // the whole of it stands among the messages of the match, too
};

struct RunState {
  Screen screen = Screen::main_menu;
  bool quit = false;
  bool soft_restart = false;  // end this run and start again with another mod
  int exit_code = 0;
  bool window_focused = true;
  std::optional<u16> event_modifiers;   // while events are taken: those held when the event at hand came
  bool screenshot_key_pressed = false;  // of a mod, which takes the picture when it comes up

  // Wishes of screens, carried out by `apply_screen_request`.
  bool screen_requested = false;
  Screen requested_screen = Screen::main_menu;
  bool frontend_run_requested = false;
  bool quit_requested = false;
  std::string quit_message;

  StatusText status_text;
  RepeatedError simulation_error;
  RepeatedError hook_error;
  std::set<std::string> failed_sprite_files;  // told once and not tried again

  bool match_unseen = false;   // it was entered, and has not been drawn yet
  bool view_moved = false;     // during this frame
  f32 tick_alpha = 1.0f;       // how far the frame stands between two ticks
  u32 last_sound_cleanup = 0;  // milliseconds
  bool main_menu_overlay = false;
  f32 pointer_x = 0, pointer_y = 0;  // last pointer position, in the frame's coordinates
};

}  // namespace zq::app
