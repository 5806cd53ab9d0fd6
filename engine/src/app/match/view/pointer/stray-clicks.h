// Stray clicks: those that were meant for the screen before, like the second half of a double click on its button.
#pragma once

#include <optional>
#include <string>

#include "ui/screens/screen.h"

union SDL_Event;

namespace zq::app {

class Runtime;
struct PointerState;

// A screen with the dialogs that lie over it.
struct SeenScreen {
  Screen screen = Screen::none;
  std::size_t dialogs = 0;
  std::string highest;
  bool operator==(const SeenScreen&) const = default;
};
SeenScreen open_screen(Runtime&);

struct StrayClicks {
  std::optional<SeenScreen> pressed_on;  // by the last press
  u8 elsewhere = 0;                      // clicks of the running row that were made on other screens
  u8 dropped_button = 0;                 // is down, and was not pressed for this screen
  int waiting = 0;                       // presses in the queue that came before this screen was seen
};

// True when the click is not for this screen. Others count from the first that was made here.
bool take_stray_click(Runtime&, SDL_Event& event);
void ignore_waiting_clicks(PointerState&);  // another screen has come
void forget_clicks(Runtime&);               // a film has taken the last ones

}  // namespace zq::app
