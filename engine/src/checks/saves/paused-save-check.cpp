// A game that was saved while it was paused runs when it is loaded, and can be held again.
#include "app/match/match-clock.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-match.h"
#include "checks/match-dialogs/dialog-driver.h"
#include "checks/saves/save-checks.h"

namespace zq::app {

// Saves a paused skirmish, loads it, and then holds and releases it by Pause and by the menu.
// Whether the game runs is judged by the ticks that run_clock_second counts, not by the flag
// alone.
void check_paused_save(Runtime& runtime) {
  constexpr u16 pause_flag = base::game_loop::Timing::paused;
  const std::filesystem::path file = "paused.sav";
  DialogDriver driver{runtime, "paused save check"};
  const auto paused = [&] { return match_clock(runtime).paused; };

  driver.start_skirmish();
  driver.require(driver.run_clock_second(), "the skirmish does not run");
  driver.tap(SDLK_PAUSE);
  driver.require(paused(), "Pause did not set the pause bit");
  driver.tap(SDLK_F2);
  // The menu now holds the game as well, so the next line makes sure that the player's own pause
  // still reaches the save.
  driver.require(match_menu_shown(runtime), "F2 did not open the in-game menu");
  driver.require(saved_match_timing(runtime).flags & pause_flag, "a save made while paused does not store the pause");
  if (!save_command_line_game(runtime, file)) {
    driver.fail("could not save: " + runtime.state.status_text);
  }

  // The game is still held here, so the tick cannot have moved on since the save.
  const u32 saved_tick = match_clock(runtime).timing.tick;
  const bool loaded = load_saved_game(runtime, file);
  // The file goes before the result is judged, so a failed load does not leave it behind.
  std::filesystem::remove(file);
  if (!loaded || !runtime.match) {
    driver.fail("could not load the save: " + runtime.state.status_text);
  }
  driver.require(match_clock(runtime).timing.tick == saved_tick, "the load did not restore the saved tick");
  driver.require(!match_menu_shown(runtime), "the loaded game opened a menu");
  driver.require(!paused() && !(match_clock(runtime).timing.flags & pause_flag), "the loaded game kept the pause bit");
  const u32 running = driver.run_clock_second();
  driver.require(running, "the loaded game ran 0 ticks");

  driver.tap(SDLK_PAUSE);
  driver.require(paused(), "Pause did not pause the loaded game");
  // A second has to pass with 0 ticks; the pause bit alone would not show that the game stands
  // still.
  const u32 held = driver.run_clock_second();
  driver.require(!held, joined("the paused loaded game ran ", held, " ticks"));
  driver.tap(SDLK_PAUSE);
  driver.require(!paused(), "Pause again kept the pause bit");
  const u32 resumed = driver.run_clock_second();
  driver.require(resumed, "Pause again did not resume the loaded game");

  driver.tap(SDLK_F2);
  // The clock is only tried if the menu is shown, and a count of 0 is what passes here. After the
  // menu closes, any other count passes.
  driver.require(match_menu_shown(runtime) && !driver.run_clock_second(), "the in-game menu did not hold the game");
  driver.tap(SDLK_F2);
  driver.require(!match_menu_shown(runtime) && driver.run_clock_second(), "closing the menu did not resume the game");
  driver.tell(joined("saved paused at tick ", saved_tick, ", loaded running ", running,
                     " ticks a second, none while paused again, ", resumed,
                     " after Pause again, and the in-game menu holds it and lets it go"));
}

}  // namespace zq::app
