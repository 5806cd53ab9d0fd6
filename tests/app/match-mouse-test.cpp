// A match of the fixture game, played with the mouse alone.
#include "match-mouse.h"

#include <cmath>

#include "app/runtime/match-clock.h"
#include "app/view/match-pointer-state.h"
#include "app/view/selected-units.h"

using namespace zq;
using namespace zq::app;

// Plays the fixture match through mouse and key events and reads the results from the selection,
// the status text, the camera and the world. The tests find the commander with on_canvas(), act on
// that place, and call ticks() where an order needs time to show.
TEST_F(MatchMouse, SelectsAUnitAndSendsItSomewhere) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  EXPECT_EQ(pointer_state(*runtime).primary_unit, commander);

  // Noted before the order, since unit() reads the unit as it is now. Shifting by 16 drops the
  // fraction of the fixed-point position.
  const i32 x = unit().x >> 16, z = unit().z >> 16;
  click(on_canvas(unit(), 90, 60), SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.status_text, "Move");
  ticks(300);
  EXPECT_NEAR(unit().x >> 16, x + 90, 24);
  EXPECT_NEAR(unit().z >> 16, z + 60, 40);

  click(on_canvas(unit(), -80, 40), SDL_BUTTON_RIGHT);  // in the left-click interface this lets go of the units
  EXPECT_TRUE(selected_local_ids(*runtime).empty());
}

TEST_F(MatchMouse, SendsUnitsInALargeWindowToo) {
  runtime->layout = ui::display_layout::make_match_layout(1280, 960, 2.0);
  // The camera was centred for the former layout, so it has to be centred again for this one.
  center_camera_on_unit(*runtime, commander);
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  click(on_canvas(unit(), 90, 60), SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.status_text, "Move");
}

TEST_F(MatchMouse, ABandSelectsAndAPulledMapMoves) {
  const MapPoint at = on_canvas(unit());
  drag({at.x - 60, at.y - 60}, {at.x + 60, at.y + 60}, SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  EXPECT_EQ(runtime->state.status_text, "1 selected");

  set_camera(*runtime, {200, 200});
  drag({300, 200}, {250, 180}, SDL_BUTTON_RIGHT);
  // The map follows the hand: a pull by (-50, -20) takes the camera from (200, 200) to (250, 220).
  EXPECT_EQ(view_camera(*runtime), (MapPoint{250, 220}));
  EXPECT_EQ(selected_local_ids(*runtime).size(), 1u) << "pulling the map gives no order";
}

TEST_F(MatchMouse, KeysSelectSquadsAndSetTheSpeed) {
  key(SDLK_C, SDL_SCANCODE_C, SDL_KMOD_CTRL);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  key(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_CTRL);
  EXPECT_EQ(runtime->state.status_text, "Squad 3 assigned");
  clear_local_selection(*runtime);
  key(SDLK_4, SDL_SCANCODE_4, SDL_KMOD_ALT);
  EXPECT_EQ(runtime->state.status_text, "Squad 4 empty");

  // Moved away first, so that centring would show. The first press only selects the squad and
  // leaves the camera alone.
  set_camera(*runtime, {0, 0});
  key(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_ALT);
  EXPECT_EQ(runtime->state.status_text, "Squad 3 (1)");
  EXPECT_EQ(view_camera(*runtime), (MapPoint{0, 0}));
  key(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_ALT);
  EXPECT_NE(view_camera(*runtime), (MapPoint{0, 0})) << "the second press centres the view";

  const u16 speed = world().game_speed;
  key(SDLK_PLUS, SDL_SCANCODE_EQUALS);
  EXPECT_EQ(world().game_speed, speed + 1);

  key(SDLK_F2, SDL_SCANCODE_F2);
  EXPECT_FALSE(match_clock_steps(*runtime));
  key(SDLK_F2, SDL_SCANCODE_F2);
  EXPECT_TRUE(match_clock_steps(*runtime));
}
