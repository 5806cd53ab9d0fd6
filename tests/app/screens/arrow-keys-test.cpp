// Arrows lead to every control of every screen and away again. Whoever plays with a pad has nothing else.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <set>

#include "../quiet-program.h"
#include "app/controls/input/dispatch.h"
#include "app/controls/pad/pad-state.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/program/frame.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/focus.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/multiplayer/screen-host.h"
#include "ui/screens/screen-registry.h"

using namespace zq;
using namespace zq::app;

namespace {

namespace dialogs = ui::frontend_dialogs;
namespace multiplayer = ui::frontend_multiplayer;

constexpr SDL_Keycode tab[] = {SDLK_TAB}, arrows[] = {SDLK_LEFT, SDLK_RIGHT, SDLK_UP, SDLK_DOWN};

// The dialogs are not part of the runtime, so the destructor clears them for the next test. It
// runs before the members of `QuietProgram` go, while the runtime still exists.
struct ArrowKeys : testing::Test, QuietProgram {
  ArrowKeys() { start(); }
  ~ArrowKeys() override { dialogs::reset_dialogs(); }

  // Multiplayer panels come before dialogs, and dialogs before the screen. `name_of` and
  // `set_focus` ask in the same order and have to stay in step, or a number would be applied to
  // the wrong layout.
  i32 focus() {
    if (multiplayer::multiplayer_showing()) return multiplayer::multiplayer_top_panel().focus;
    if (const dialogs::Dialog* dialog = dialogs::dialog_top()) return dialog->focus;
    return settings_button_focused(*runtime) ? frontend_view(*runtime).focus_index : frontend_focus(*runtime);
  }
  std::string name_of(i32 gadget) {
    if (multiplayer::multiplayer_showing())
      return multiplayer::multiplayer_top_panel().controls.at(static_cast<std::size_t>(gadget)).name;
    const dialogs::Dialog* dialog = dialogs::dialog_top();
    const auto& layout = dialog ? dialog->resources.layout : frontend_view(*runtime).resources.layout;
    const bool known = gadget >= 0 && gadget < std::ssize(layout);
    return known ? layout[static_cast<std::size_t>(gadget)].common.name : std::to_string(gadget);
  }
  void set_focus(i32 gadget) {
    if (multiplayer::multiplayer_showing()) {
      multiplayer::multiplayer_top_panel().focus = gadget;
    } else if (dialogs::Dialog* dialog = dialogs::dialog_top()) {
      dialogs::dialog_changed(*dialog);
      dialog->focus = gadget;
    } else {
      frontend_view(*runtime).focus_index = gadget;
      // The view keeps the name beside the number, so both are set together.
      frontend_view(*runtime).focused_list = name_of(gadget);
    }
  }
  // Goes straight to the dispatcher instead of the event queue, so the focus has moved by the time
  // it returns. A request to quit is dropped with `running`.
  void press(SDL_Keycode key) {
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.key = key;
    bool running = true;
    dispatch_event(*runtime, event, running);
  }
  // Collects all controls that the keys lead to from `from`, itself included. Each newly found
  // control enters `open` once, so the search ends even where the keys lead in circles.
  std::set<i32> reached(i32 from, std::span<const SDL_Keycode> keys) {
    std::set<i32> all{from};
    for (std::vector<i32> open{from}; !open.empty();) {
      const i32 next = open.back();
      open.pop_back();
      for (const SDL_Keycode key : keys) {
        // The key tried before has moved the focus, so every key starts from `next` again.
        set_focus(next);
        // A list, or rows that scroll, keep an arrow until their end.
        constexpr i32 most_rows = 100;
        const bool vertical = key == SDLK_UP || key == SDLK_DOWN;
        // Left and right are pressed once. Up and down repeat while the focus stays: where two
        // presses move within a list and the third leaves it, the third decides. After 100 presses
        // the control counts as one that the arrow does not leave.
        for (i32 row = 0; row == 0 || (vertical && row < most_rows && focus() == next); ++row) press(key);
        if (all.insert(focus()).second) open.push_back(focus());
      }
    }
    return all;
  }
  // What Tab reaches is the measure: from each of those controls the arrows must lead to all the
  // others. `least` guards the measure itself, since a Tab that moved nowhere would leave a single
  // control and nothing to compare.
  void expect_no_trap(const std::string& where, std::size_t least) {
    press(SDLK_TAB);
    const std::set<i32> all = reached(focus(), tab);
    EXPECT_GE(all.size(), least) << where;
    for (const i32 from : all) {
      const std::set<i32> seen = reached(from, arrows);
      for (const i32 to : all)
        EXPECT_TRUE(seen.contains(to)) << where << ": from " << name_of(from) << " to " << name_of(to);
    }
  }
};

}  // namespace

TEST_F(ArrowKeys, LeadThroughAllMenus) {
  for (const auto& [screen, controls] : {std::pair{Screen::main_menu, 6u},
                                         {Screen::single_player, 6u},
                                         {Screen::skirmish, 22u},
                                         {Screen::map_selection, 3u},
                                         {Screen::new_campaign, 6u},
                                         {Screen::load_game, 3u},
                                         {Screen::options, 6u},
                                         {Screen::sound, 6u},
                                         {Screen::visuals, 6u},
                                         {Screen::speeds, 6u},
                                         {Screen::music, 6u}}) {
    load(*runtime, screen == Screen::skirmish ? Screen::single_player : screen);
    // Skirmish is entered by its key from the single player screen instead of being loaded
    // directly.
    if (screen == Screen::skirmish) press(SDLK_S);  // which sets up its players
    bool running = true;
    run_frame(*runtime, running);
    expect_no_trap("screen " + std::to_string(static_cast<int>(screen)), controls);
  }
}

TEST_F(ArrowKeys, LeadFromTheLastMapToWhatTakesIt) {
  load(*runtime, Screen::map_selection);
  bool running = true;
  run_frame(*runtime, running);
  const i32 list = focus();
  ASSERT_EQ(name_of(list), "MAPNAMES");
  // The bound turns a list that never lets go into a failed check instead of an endless loop.
  for (int row = 0; row < 100 && focus() == list; ++row) press(SDLK_DOWN);
  EXPECT_EQ(name_of(focus()), "LOAD");
}

TEST_F(ArrowKeys, LeadThroughAllPanels) {
  const auto panels = assets.find("guis/*.gui");
  // Without this, a pattern that finds no panels would let the test pass with nothing tried.
  ASSERT_GT(panels.size(), 30u);
  for (const auto& panel : panels) {
    if (!dialogs::open_panel(screen_context(*runtime), panel.name.c_str(), dialogs::flag::centred, nullptr)) continue;
    expect_no_trap(panel.name, 1);
    // Closed again so that the next panel's keys do not go to this one.
    dialogs::dialog_pop();
  }
  dialogs::open_question(screen_context(*runtime), "Well?", nullptr);
  expect_no_trap("a question", 2);
}

// On the way on which somebody without a keyboard opens a game.
TEST_F(ArrowKeys, LeadThroughTheMultiplayerScreens) {
  register_multiplayer_screens(runtime->screens);
  multiplayer::ScreenHost& host = multiplayer::multiplayer_host();
  // The host outlives this test's runtime, so its network binding is kept and put back at the end.
  const auto net = host.lobby.net;
  multiplayer::multiplayer_bind_net({});
  pad_state(*runtime).forced_used = true;
  load(*runtime, multiplayer_screen);
  // Each row names a panel, the control that leads on from it and the fewest controls it must
  // have. Return on that control opens the panel of the next row, so the order of the rows is the
  // path itself.
  for (const auto& [name, enters, controls] : {std::tuple{"connection", "DPLAY", 4u},
                                               {"address", "ADDRESS", 3u},
                                               {"games", "STARTNEW", 5u},
                                               {"new game", "OK", 5u},
                                               {"battle room", "MAP", 27u},
                                               {"maps", "LOAD", 3u},
                                               {"battle room with a map", "RESTRICTIONS", 27u},
                                               {"restrictions", "OK", 10u}}) {
    expect_no_trap(name, controls);
    // `name` is a plain character pointer, so one side has to be a string for the text to be
    // compared.
    if (name == std::string{"connection"}) multiplayer::panel_select_list_row(host.main.panel, "DPLAY", 1);
    // The search above leaves the focus on some other control, so it is set by name before Return.
    set_focus(multiplayer::panel_find(multiplayer::multiplayer_top_panel(), enters));
    press(SDLK_RETURN);
    EXPECT_EQ(host.message, "") << name;
  }
  // OK in the last panel leads back to the battle room, with the focus on the control that opened
  // the restrictions.
  EXPECT_EQ(name_of(focus()), "RESTRICTIONS") << "the way back does not end where it began";
  multiplayer::multiplayer_reset();
  multiplayer::multiplayer_bind_net(net);
}
