// The loop of all forms: their events, posts, timers and canvases.
#pragma once

#include "platform/forms/forms.h"

namespace zq::platform::forms {

// Handles what is due, then sleeps until something happens, at most `ms`.
void wait(int ms);
inline void pump() { wait(0); }  // for the game, once a frame

bool any_shown();

void run(Form& form);  // until it is hidden

// The same, while the other forms stand still. `idle` is called many times a second, and ends it by answering false.
void run_modal(Form& form, const std::function<bool()>& idle = {});

// For the forms themselves.
struct Loop {
  static void enter(Form& form);
  static void leave(Form& form);
  static void wake();

 private:
  friend void wait(int ms);
  static void call(Form& form, const std::function<void()>& handler);
  static bool run_events(Form& form);
  static bool run_posts(Form& form);
  static bool run_timers(Form& form);
  static bool paint_canvases(Form& form);
  static int until_next_timer(int ms);
};

}  // namespace zq::platform::forms
