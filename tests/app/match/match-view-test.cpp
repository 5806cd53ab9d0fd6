// The view of a match: what moves it while the match goes on.
#include "../match-mouse.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/view-shake.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/match/view/selection/selected-units.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

// Moves the camera of a running match by shaking, by following a unit and by scrolling, and
// compares the stored view with what is shown. Each test writes state or orders straight into the
// match, steps or renders, and then reads the position back. Unit coordinates carry 16 fractional
// bits, so 65536 is one step on the map.
TEST_F(MatchMouse, ExplosionsShakeThePictureButNotTheView) {
  set_camera(*runtime, {300, 300});
  runtime->match->scenery->shake = {true, 40, 40, 30, 30};
  i32 moved = 0;
  for (int i = 0; i < 40; ++i) {
    step_view_shake(*runtime);
    EXPECT_EQ(view_camera(*runtime), (MapPoint{300, 300}));
    const MapPoint shown = shaken_camera(*runtime);
    moved += shown != MapPoint{300, 300};
    EXPECT_NEAR(shown.x, 300, 15);
    match_clock(*runtime).paused = true;
    EXPECT_EQ(shaken_camera(*runtime), (MapPoint{300, 300})) << "nothing would move it back";
    match_clock(*runtime).paused = false;
  }
  // Some steps may leave the picture in place, so more than half of the forty is enough.
  EXPECT_GT(moved, 20);
  // By now the shake has run out, and further steps must leave no offset behind.
  step_view_shake(*runtime);
  step_view_shake(*runtime);
  EXPECT_EQ(shaken_camera(*runtime), (MapPoint{300, 300}));
}

TEST_F(MatchMouse, AFollowedUnitStaysInTheMiddleBetweenTheTicks) {
  begin_match_tracking(*runtime, commander);
  issue_ground_move(*runtime->match, commander, {unit().x + 200 * 65536, unit().y, unit().z}, false);
  for (int i = 0; i < 40; ++i) {
    ticks(1);
    render_match_surface(*runtime);
  }
  const auto view_at = [&](f32 alpha) {
    runtime->state.tick_alpha = alpha;
    render_match_surface(*runtime);
    return match_camera(*runtime).position.x;
  };
  const i32 before = view_at(0), after = view_at(1);
  EXPECT_GT(after, before) << "the unit walks";
  // The halved sum and the drawn position are both whole numbers, hence the tolerance of one.
  EXPECT_NEAR(view_at(0.5f), (before + after) / 2, 1);
}

// Zooming out near the map's edge asks for a view from beyond it.
TEST_F(MatchMouse, FindsUnitsAndScrollsFromTheEdgeOfTheMapAtOnce) {
  set_camera(*runtime, {-500, -500});
  ASSERT_EQ(view_camera(*runtime), (MapPoint{0, 0}));
  Unit& moved = world().units[commander];
  moved.x = moved.z = 200 * 65536;
  const MapPoint at = on_canvas(moved);
  update_match_pointer(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
  EXPECT_EQ(view().hover_unit, commander);

  // Counted from the unclamped -500, this scroll would end at -460 and still show 0.
  scroll_match_view(*runtime, 1, 0, 40);
  EXPECT_EQ(view_camera(*runtime), (MapPoint{40, 0}));
}
