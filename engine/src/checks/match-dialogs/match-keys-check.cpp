// The keys that hold a match or open its menu, and the window's button that would end it.
#include <iostream>

#include "app/match/console/chat-line.h"
#include "app/match/match-clock.h"
#include "app/match/menus/team-gadgets.h"
#include "app/match/menus/team-menu.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/match-dialogs/dialog-driver.h"
#include "checks/match-dialogs/match-dialog-check.h"

namespace zq::app {
namespace {

// Looks at the flags a save would store, not at whether the clock stands: an open menu holds the
// clock too, and would hide whether the Pause key's own bit is set.
bool save_stores_pause(Runtime& runtime) { return saved_match_timing(runtime).flags & base::game_loop::Timing::paused; }

// Two amounts for each player, in the order of the players, so two readings can be compared with
// one ==.
std::vector<f32> stores(const World& world) {
  std::vector<f32> amounts;
  for (const Player& player : world.players) amounts.insert(amounts.end(), {player.metal, player.energy});
  return amounts;
}

// Expects a running match with no menu open, and leaves it that way.
void check_keys_of_the_menu(DialogDriver& driver) {
  Runtime& runtime = driver.runtime;
  driver.tap(SDLK_F2);
  driver.require(driver.shows_pause_menu(), "F2 did not open ARMOPT.GUI");
  driver.require(!driver.run_clock_second(), "the options menu did not hold the skirmish");
  // Pause is pressed twice with the menu open: the first press sets the bit that a save stores,
  // the second clears it, and the menu stays up after the first.
  driver.tap(SDLK_PAUSE);
  driver.require(driver.shows_pause_menu() && save_stores_pause(runtime),
                 "Pause inside ARMOPT.GUI is not what a save stores");
  driver.tap(SDLK_PAUSE);
  driver.require(!save_stores_pause(runtime), "a save after Pause again inside ARMOPT.GUI stores the pause");
  driver.tap(SDLK_ESCAPE);
  driver.require(!match_menu_shown(runtime), "Escape did not close ARMOPT.GUI");

  // No clock second is run between the two readings, so the amounts must be exactly equal.
  const std::vector<f32> before = stores(driver.world());
  driver.tap(SDLK_H);
  driver.require(stores(driver.world()) == before, "'h' moved resources in a skirmish");
  driver.require(!match_menu_shown(runtime), "'h' opened a panel");

  // Each way out leaves nothing behind that would keep the next Tab from opening the menu.
  driver.tap(SDLK_TAB);
  driver.require(driver.shows_pause_menu() && !team_panel_open(runtime),
                 "Tab did not open the single-player options menu");
  driver.require(!match_clock_steps(runtime), "Tab's options menu did not hold the skirmish");
  // Leaves the menu open, which the next way out needs as its starting point.
  const auto reopen = [&](const char* after) {
    driver.tap(SDLK_TAB);
    driver.require(driver.shows_pause_menu(), joined("Tab did not reopen options after ", after));
  };
  // Each round closes the menu that the round before reopened; the first closes the one that Tab
  // opened above.
  for (const auto& [key, name] : {std::pair{SDLK_ESCAPE, "Escape"}, std::pair{SDLK_F2, "F2"}}) {
    driver.tap(key);
    driver.require(!match_menu_shown(runtime), joined(name, " did not close Tab's options menu"));
    reopen(name);
  }
  resume_match_pause(runtime);
  reopen("Resume");
  resume_match_pause(runtime);
}

void check_held_keys(DialogDriver& driver) {
  Runtime& runtime = driver.runtime;
  // Only a repetition is sent, without a fresh press, and that must not count as opening the menu.
  driver.hold(SDLK_ESCAPE);
  driver.require(!match_menu_shown(runtime), "a held Escape opened the pause menu");
  // Enter is pressed without being released, so the holds that follow are repetitions of the very
  // press that opened the line.
  driver.key_down({.key = SDLK_RETURN});
  driver.require(chat_open(runtime), "Enter did not open the chat line");
  // A reference, so the later comparisons read the chat line's text as it is at that moment.
  const std::string& text = runtime.chat.make().text;
  for (i32 i = 0; i < 2; ++i) driver.hold(SDLK_RETURN);
  driver.require(chat_open(runtime) && text.empty(), "a held Enter's repeats sent or closed the chat line");
  driver.key_up({.key = SDLK_RETURN});
  type_check_text(runtime, "abcd");
  driver.require(text == "abcd", "the chat line did not take typed text");
  // The press takes "d" and the two repetitions take "c" and "b", which leaves "a".
  driver.key_down({.key = SDLK_BACKSPACE});
  for (i32 i = 0; i < 2; ++i) driver.hold(SDLK_BACKSPACE);
  driver.require(text == "a", "a held Backspace did not take a character from the chat line with each repeat");
  close_chat_line(runtime);
}

// Closing has to be answered with "goes on" and must not request a quit, and the question must
// then be showing. That also holds when it was already open, so a second call in a row tests that
// it stays.
void ask_by_closing(DialogDriver& driver, const char* failure) {
  driver.require(driver.close_window() && !driver.runtime.state.quit_requested,
                 "closing the window ended a running match");
  driver.require(driver.asks(surrender_to_system), failure);
}

}  // namespace

void check_pause_key(Runtime& runtime) {
  DialogDriver driver{runtime, "pause key check"};
  driver.start_skirmish("needs a running match");
  driver.require(!match_clock(runtime).paused, "the skirmish starts paused");
  // The picture without the title, against which the paused one is compared further down.
  const Surface running = driver.picture();
  driver.tap(SDLK_PAUSE);
  driver.require(match_clock(runtime).paused, "Pause did not set the pause bit");
  driver.require(!match_menu_shown(runtime), "Pause opened a menu");
  // The clock is moved by hand, so a whole second is offered to the match and zero ticks proves
  // the pause.
  const u32 paused_ticks = driver.run_clock_second();
  driver.require(!paused_ticks, joined("the paused skirmish ran ", paused_ticks, " ticks"));
  const u64 title = driver.paused_title(running, driver.picture());
  driver.require(title >= least_of_a_title, "the paused title did not show");
  driver.tap(SDLK_PAUSE);
  driver.require(!match_clock(runtime).paused, "Pause again kept the pause bit");
  const u32 ticks = driver.run_clock_second();
  driver.require(ticks, "Pause again did not resume the skirmish");
  // Runs only after the match is going again, since its first steps expect no pause bit and no
  // menu.
  check_keys_of_the_menu(driver);
  driver.tell(joined(ticks, " ticks a second, none while paused, paused title ", title,
                     " pixels, ARMOPT holds the skirmish and a save there keeps the Pause key's bit, 'h' opens nothing "
                     "and Tab opens options"));
}

void check_close_confirmation(Runtime& runtime) {
  DialogDriver driver{runtime, "match dialog check"};
  driver.start_skirmish("no skirmish to close");
  check_held_keys(driver);

  // Asked twice without an answer in between: the second request meets the open question and must
  // leave it standing.
  ask_by_closing(driver, "closing the window did not ask to surrender (YESORNO.GUI)");
  ask_by_closing(driver, "a second close request did not leave the confirmation as it was");
  driver.activate({"CHOICE2"});
  driver.require(!match_menu_shown(runtime), "CHOICE2 did not return to the running match");
  ask_by_closing(driver, "no second ask");
  driver.tap(SDLK_ESCAPE);
  driver.require(!match_menu_shown(runtime), "Escape did not close the confirmation");

  show_match_pause_menu(runtime);
  // Any answer of No must lead back to the menu beneath the question, not to the running match,
  // and must leave no quit request.
  const auto back_in_menu = [&] { return driver.shows_pause_menu() && !runtime.state.quit_requested; };
  ask_by_closing(driver, "no menu ask");
  driver.activate({"CHOICE2"});
  driver.require(back_in_menu(), "CHOICE2 did not return to the in-game menu it was asked over");
  // Enter counts as No here, just like Escape, so a stray key press does not surrender the battle.
  for (const auto& [key, name] : {std::pair{SDLK_ESCAPE, "Escape"}, std::pair{SDLK_RETURN, "Enter"}}) {
    ask_by_closing(driver, "no menu ask");
    driver.tap(key);
    driver.require(back_in_menu(), joined(name, " did not return to the in-game menu the confirmation was asked over"));
  }
  // The same question reached from inside the menu. Each round ends back in the menu, where the
  // next one finds EXIT; the third value only words the failure.
  for (const auto& [key, name, again] :
       {std::tuple{SDLK_RETURN, "Enter", ""}, std::tuple{SDLK_ESCAPE, "Escape", " again"}}) {
    driver.activate({"EXIT", "EXITGAME"});
    driver.require(driver.asks(surrender_to_system), joined("EXITGAME did not ask to surrender", again));
    driver.tap(key);
    driver.require(back_in_menu(), joined(name, " did not answer EXITGAME's confirmation as No"));
  }

  // The menu is closed first, so that the close request below meets the share panel alone.
  resume_match_pause(runtime);
  driver.require(load_team_panel(runtime, TeamPanelKind::share, "SHARE.GUI", 0), "SHARE.GUI did not open");
  ask_by_closing(driver, "closing the window over a panel after an answered confirmation did not ask");
  driver.activate({"CHOICE2"});
  resume_match_pause(runtime);
}

void check_final_quit(Runtime& runtime) {
  DialogDriver driver{runtime, "match dialog check"};
  driver.start_skirmish();
  // The system's quit takes the same way as the window's button: while a match runs, it asks
  // first.
  driver.require(goes_on_after(runtime, SDL_EVENT_QUIT) && driver.asks(surrender_to_system),
                 "the system's quit did not ask");
  activate_pause_gadget(runtime, "CHOICE1");
  // Reads the quit request and clears it in one step, so the program can go on to the last check
  // below. The match must be gone as well.
  driver.require(std::exchange(runtime.state.quit_requested, false) && !runtime.match,
                 "CHOICE1 did not leave the match and end the run");
  load(runtime, Screen::main_menu);
  // With no match to lose there is nothing to ask, so the expected answer is the opposite of the
  // one in ask_by_closing.
  driver.require(!driver.close_window(), "closing the window on the main menu did not end the run");
  std::cout << "match close check: YESORNO.GUI on close, unified Options, captioned speech, the return label"
            << std::endl;
}

}  // namespace zq::app
