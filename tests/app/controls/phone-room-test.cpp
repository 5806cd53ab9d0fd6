// The seats of a phone's battle room, under fingers that are not exact.
#include <gtest/gtest.h>

#include <random>

#include "app/core/runtime/runtime.h"
#include "app/outside/network/screens/multiplayer-screens.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/phone-menu.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "checks/touch/touch-run.h"
#include "ui/multiplayer/screen-host.h"
#include "windowed-game.h"

using namespace zq;
using namespace zq::app;
using namespace zq::ui::frontend_multiplayer;

namespace {

// The host is shared and outlives each test. Member initialisers run before the constructor's
// body, so net_before holds the net from before it is replaced, and the destructor can put it
// back.
struct PhoneRoom : testing::TestWithParam<std::pair<int, int>> {
  WindowedGame game{GetParam().first, GetParam().second};
  Runtime& runtime = *game.runtime;
  controls_check::TouchRun run{runtime};
  ScreenHost& host = multiplayer_host();
  LobbyNet net_before = host.lobby.net;

  PhoneRoom() {
    register_multiplayer_screens(runtime.screens);
    multiplayer_bind_net({});
    load(runtime, multiplayer_screen);
    panel_select_list_row(host.main.panel, "DPLAY", 1);
    // The presses lead on to the battle room, each from what the one before has brought, so the
    // packages are ticked in between.
    for (const char* button : {"SELECT", "OK", "STARTNEW", "OK"}) {
      multiplayer_click(button);
      tick_screen_packages(runtime);
    }
  }
  ~PhoneRoom() {
    multiplayer_reset();
    multiplayer_bind_net(net_before);
  }

  // As far from its middle as `error`, in points of the window.
  FramePoint beside(std::string_view name, FramePoint error) {
    const auto& control = *panel_control(host.main.panel, name);
    f32 x = static_cast<f32>(control.x) + static_cast<f32>(control.width) / 2,
        y = static_cast<f32>(control.y) + static_cast<f32>(control.height) / 2;
    point_out_of_phone_menu(runtime, x, y);
    const auto [width, height] = GetParam();
    // The error is in window points and has to be stretched to the canvas on each axis by itself.
    // In a window of 390 by 844, an error of 12, 12 becomes about 19.7, 6.8.
    return {x + error.x * 640 / static_cast<f32>(width), y + error.y * 480 / static_cast<f32>(height)};
  }
  bool enlarged() const { return frontend_view(runtime).seats_enlarged; }
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(SidewaysAndUpright, PhoneRoom, testing::Values(std::pair{844, 390}, std::pair{390, 844}));

// A seat gets up to two fingers, as the first may only enlarge the seats. Holding nothing is no
// mistake here, but holding any control other than the seat is.
TEST_P(PhoneRoom, FingersHitTheSeatThatTheyMean) {
  constexpr f32 largest_error = 12;
  constexpr int taps = 100;
  ASSERT_EQ(host.screen, MultiplayerScreen::battle_room);
  std::mt19937 random{1};
  std::uniform_real_distribution<f32> any{-largest_error, largest_error};
  int wrong = 0;
  for (int i = 0; i < taps; ++i) {
    const std::string seat = numbered("PLAYER", 1 + i % 9);
    // Each round starts from the whole room with nothing held, whatever the last one left.
    frontend_view(runtime).seats_enlarged = false;
    host.held_control = -1;
    for (int tap = 0; tap < 2 && host.held_control < 0; ++tap) {
      FramePoint error;
      // Draws from a square and keeps only what lies in the circle: 10, 10 is about 14.1 long and
      // is drawn again, 8, 8 is about 11.3 and stays.
      do error = {any(random), any(random)};
      while (error.length() > largest_error);
      // The place is worked out anew for each finger, because the seats may have been enlarged
      // since. What is held is read while the finger is still down.
      const u64 finger = run.put_down(beside(seat, error));
      wrong += host.held_control >= 0 && host.held_control != panel_find(host.main.panel, seat);
      run.lift(finger, SDL_EVENT_FINGER_CANCELED);
    }
  }
  EXPECT_EQ(wrong, 0);
}

// The first step back only undoes the enlarging and stays in the room. The second leaves for the
// list of games.
TEST_P(PhoneRoom, BackLeadsFromItsSeatsToAllOfIt) {
  run.tap(beside("PLAYER4", {}));
  ASSERT_TRUE(enlarged());
  run.tap(beside("PREVMENU", {}));
  EXPECT_FALSE(enlarged());
  EXPECT_EQ(host.screen, MultiplayerScreen::battle_room);
  run.tap(beside("PREVMENU", {}));
  EXPECT_EQ(host.screen, MultiplayerScreen::game_list);
}
