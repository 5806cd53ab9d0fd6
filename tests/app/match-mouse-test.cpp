// A match of the fixture game, played with the mouse alone: events go in as the system sends them.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <cmath>

#include "app/checks/headless-match.h"
#include "app/runtime/frame.h"
#include "app/runtime/match-clock.h"
#include "app/runtime/runtime.h"
#include "app/view/armed-commands.h"
#include "app/view/match-camera.h"
#include "app/view/match-pointer-state.h"
#include "app/view/selected-units.h"
#include "assets/store/asset-store.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

struct MatchMouse : testing::Test {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::unique_ptr<Runtime> runtime;
  u16 commander = 0;

  MatchMouse() {
    assets.discover("", {});
    Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.fixed_clock = true;
    options.seed = 1;
    runtime = std::make_unique<Runtime>(std::move(options), assets, Extension{}, nullptr, nullptr, nullptr);
    start_benchmark_skirmish(*runtime);
    for (const Unit& unit : runtime->match->state.units) {
      if (unit.type_index && unit.player_id == 0 && sim::match_runtime::side_commander(world(), unit)) {
        commander = unit.index;
      }
    }
    center_camera_on_unit(*runtime, commander);
  }

  World& world() { return runtime->match->world; }
  const Unit& unit() { return world().units[commander]; }

  MapPoint on_canvas(const Unit& unit, i32 dx = 0, i32 dz = 0) {
    const MapPoint corner = battlefield_corner(*runtime), view = view_camera(*runtime);
    return {corner.x + (unit.x >> 16) - view.x + dx, corner.y + (unit.z >> 16) - (unit.y >> 17) - view.y + dz};
  }
  void send(u32 type, MapPoint at, u8 button, u8 clicks) {
    SDL_Event event{};
    event.type = type;
    if (type == SDL_EVENT_MOUSE_MOTION) {
      event.motion.x = static_cast<f32>(at.x);
      event.motion.y = static_cast<f32>(at.y);
    } else {
      event.button.x = static_cast<f32>(at.x);
      event.button.y = static_cast<f32>(at.y);
      event.button.button = button;
      event.button.clicks = clicks;
      event.button.down = type == SDL_EVENT_MOUSE_BUTTON_DOWN;
    }
    bool running = true;
    dispatch_event(*runtime, event, running);
  }
  void click(MapPoint at, u8 button, u8 clicks = 1) {
    send(SDL_EVENT_MOUSE_MOTION, at, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_DOWN, at, button, clicks);
    send(SDL_EVENT_MOUSE_BUTTON_UP, at, button, clicks);
  }
  void drag(MapPoint from, MapPoint to, u8 button) {
    send(SDL_EVENT_MOUSE_MOTION, from, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_DOWN, from, button, 1);
    send(SDL_EVENT_MOUSE_MOTION, to, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_UP, to, button, 1);
  }
  void key(SDL_Keycode code, SDL_Scancode place, SDL_Keymod modifiers = SDL_KMOD_NONE) {
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.key = code;
    event.key.scancode = place;
    event.key.mod = modifiers;
    event.key.down = true;
    bool running = true;
    dispatch_event(*runtime, event, running);
  }
  void ticks(int count) {
    for (int i = 0; i < count; ++i) step_match_simulation(*runtime);
  }
};

}  // namespace

TEST_F(MatchMouse, SelectsAUnitAndSendsItSomewhere) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  EXPECT_EQ(pointer_state(*runtime).primary_unit, commander);

  const i32 x = unit().x >> 16, z = unit().z >> 16;
  click(on_canvas(unit(), 90, 60), SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.status_text, "Move");
  ticks(300);
  EXPECT_NEAR(unit().x >> 16, x + 90, 24);
  EXPECT_NEAR(unit().z >> 16, z + 60, 40);

  click(on_canvas(unit(), -80, 40), SDL_BUTTON_RIGHT);  // in the left-click interface this lets go of the units
  EXPECT_TRUE(selected_local_ids(*runtime).empty());
}

TEST_F(MatchMouse, ABandSelectsAndAPulledMapMoves) {
  const MapPoint at = on_canvas(unit());
  drag({at.x - 60, at.y - 60}, {at.x + 60, at.y + 60}, SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  EXPECT_EQ(runtime->state.status_text, "1 selected");

  set_camera(*runtime, {200, 200});
  drag({300, 200}, {250, 180}, SDL_BUTTON_RIGHT);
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
