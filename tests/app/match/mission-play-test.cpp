// A mission from its briefing to the next one, fought with the mouse.
#include <cmath>

#include "../match-mouse.h"
#include "app/match/match-clock.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/orders/saved-orders.h"

using namespace zq;
using namespace zq::app;

namespace {

struct MissionPlay : MatchMouse {
  MissionPlay() {
    leave_match(*runtime);
    load(*runtime, Screen::main_menu);
  }

  const Unit& leader() {
    for (const Unit& unit : world_units()) {
      if (unit.type_index && unit.player_id == 0 && sim::match_runtime::side_commander(world(), unit)) return unit;
    }
    return world_units()[0];
  }
  std::span<const Unit> world_units() { return runtime->match->state.units; }
  const Unit* nearest_enemy() {
    const Unit& own = leader();
    const Unit* nearest = nullptr;
    const auto distance = [&](const Unit& unit) {
      return std::hypot(f64{1.0 * unit.x} - own.x, f64{1.0 * unit.z} - own.z);
    };
    for (const Unit& unit : world_units()) {
      const bool foe = unit.type_index && unit.player_id == 1 && lives(unit);
      if (foe && (!nearest || distance(unit) < distance(*nearest))) nearest = &unit;
    }
    return nearest;
  }
  std::ptrdiff_t units_of(u8 player) {
    return std::ranges::count_if(
        world_units(), [&](const Unit& unit) { return unit.type_index && unit.player_id == player && lives(unit); });
  }
  // The commander stays behind those who stand on his right.
  void form_group() {
    center_camera_on_unit(*runtime, leader().index);
    const MapPoint corner = battlefield_corner(runtime->layout);
    const MapSize size = visible_map_size(*runtime);
    drag({on_canvas(leader()).x + 16, corner.y + 2}, {corner.x + size.width - 3, corner.y + size.height - 3},
         SDL_BUTTON_LEFT);
    key(SDLK_1, SDL_SCANCODE_1, SDL_KMOD_LCTRL);
  }
  // Attacks what is seen there, and goes there otherwise.
  void send_group(const Unit& enemy) {
    key(SDLK_1, SDL_SCANCODE_1, SDL_KMOD_LALT);
    center_camera_on_unit(*runtime, enemy.index);
    click(on_canvas(enemy), SDL_BUTTON_LEFT);
  }
};

}  // namespace

TEST_F(MissionPlay, IsFoughtToItsEndWithTheMouse) {
  exercise_click(*runtime, "SINGLE");
  exercise_click(*runtime, "AnyMsn");
  campaign_state(*runtime).selected_mission = 3;  // a drill, where the armies stand ready
  exercise_click(*runtime, "Start");
  ASSERT_EQ(runtime->state.screen, Screen::briefing);
  key(SDLK_RETURN, SDL_SCANCODE_RETURN);
  ASSERT_EQ(runtime->state.screen, Screen::match);

  form_group();
  ASSERT_GT(selected_local_ids(*runtime).size(), 3u);
  constexpr i32 longest = 20'000, between_orders = 150;
  i32 tick = 0;
  for (; tick < longest && !runtime->match->contest->outcome; ++tick) {
    // The enemy comes by himself, until he is the weaker one.
    const bool stronger = units_of(0) > units_of(1);
    const Unit* enemy = tick % between_orders || !stronger ? nullptr : nearest_enemy();
    if (enemy) send_group(*enemy);
    step_match_simulation(*runtime);
  }
  const i32 outcome =
      runtime->match->contest->outcome;  // a victory, as things are; small changes of the rules may turn it
  ASSERT_NE(outcome, 0);

  EndgameState& endgame = runtime->endgame.make();
  endgame.pinned_clock = 1000;
  for (i32 i = 0; i < 600 && endgame.step != EndgameStep::panel; ++i) {
    ++*endgame.pinned_clock;
    idle_tick(*runtime);
    if (i % 50 == 49) key(SDLK_X, SDL_SCANCODE_X);  // Space would press the button in the frame
  }
  ASSERT_EQ(endgame.step, EndgameStep::panel);
  exercise_click(*runtime, "Start");
  EXPECT_EQ(runtime->state.screen, Screen::briefing);
  EXPECT_EQ(campaign_state(*runtime).selected_mission, outcome == 1 ? 4u : 3u);
}
