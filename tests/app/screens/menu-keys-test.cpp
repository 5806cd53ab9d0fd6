// Tab leads to every control of every screen and comes round again.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <set>

#include "../quiet-program.h"
#include "app/controls/input/dispatch.h"
#include "app/program/frame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/focus.h"

using namespace zq;
using namespace zq::app;

namespace {

// Drives the menus with SDL events through dispatch_event, so keys take the same way as a
// player's, and finds out by the gadget's name where the focus went.
struct MenuKeys : testing::Test, QuietProgram {
  MenuKeys() { start(); }

  void press(SDL_Keycode key) {
    // Zeroed, so the key comes without modifiers and not as a repeat.
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.key = key;
    bool running = true;
    dispatch_event(*runtime, event, running);
  }
  void open(Screen screen) {
    load(*runtime, screen == Screen::skirmish ? Screen::single_player : screen);
    if (screen == Screen::skirmish) press(SDLK_S);  // which sets up its players
    bool running = true;
    run_frame(*runtime, running);
  }
  const std::string& focused() {
    // at() throws for an index outside the layout, and a negative focus becomes a huge one through
    // the cast.
    return frontend_view(*runtime).resources.layout.at(static_cast<std::size_t>(frontend_focus(*runtime))).common.name;
  }
};

}  // namespace

TEST_F(MenuKeys, TabLeadsThroughAllControls) {
  // The numbers are lower bounds for distinct control names, so a screen may gain controls without
  // breaking the test.
  for (const auto& [screen, controls] : {std::pair{Screen::main_menu, 5u},
                                         {Screen::single_player, 6u},
                                         {Screen::skirmish, 22u},
                                         {Screen::map_selection, 3u},
                                         {Screen::new_campaign, 6u},
                                         {Screen::load_game, 3u},
                                         {Screen::options, 6u}}) {
    open(screen);
    // One Tab comes before the count, so the round starts at a control that Tab itself reaches.
    press(SDLK_TAB);
    const std::string first = focused();
    std::set<std::string> seen;
    constexpr std::size_t most = 200;
    // The focus is on the first control when the loop begins, so the condition can only be tested
    // after a step.
    do {
      seen.insert(focused());
      press(SDLK_TAB);
    } while (focused() != first && seen.size() < most);
    EXPECT_GE(seen.size(), controls) << "screen " << static_cast<int>(screen);
    EXPECT_EQ(focused(), first);
  }
}

TEST_F(MenuKeys, ArrowsLeaveAListAlone) {
  open(Screen::map_selection);
  while (focused() != "MAPNAMES") press(SDLK_TAB);
  press(SDLK_DOWN);
  EXPECT_EQ(focused(), "MAPNAMES");
}
