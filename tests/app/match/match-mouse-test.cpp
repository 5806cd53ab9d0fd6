// A match of the fixture game, played with the mouse alone.
#include "../match-mouse.h"

#include <cmath>

#include "app/core/options/options.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/match-clock.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "app/match/view/selection/selection-orders.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "checks/hud/finished-structure.h"
#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-lookups.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/orders/selection/gameplay-input.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/match-knowledge.h"

using namespace zq;
using namespace zq::app;

namespace {

// The first plot of the nearest one, which lies on two by two; -1 for none.
i32 nearest_rock(const World& world, const Unit& unit) {
  i32 nearest = -1;
  f64 least = 1e9;
  for (i32 plot = 0; plot < world.width_cells * world.height_cells; ++plot) {
    const u16 feature = world.plots[plot].feature;
    // A number at or above the count of definitions names no feature and must not be used as an
    // index.
    if (feature >= world.feature_def_count) continue;
    const FeatureDef& def = world.feature_defs[feature];
    if (def.footprint_x != 2 || !(def.flags & feature_flag_reclaimable)) continue;
    // A plot is 16 map points wide, and unit positions carry 16 bits of fraction. In a world 64
    // cells wide, plot 130 is column 2 of row 2 and so lies at 32, 32.
    const f64 distance =
        std::hypot((plot % world.width_cells) * 16 - (unit.x >> 16), (plot / world.width_cells) * 16 - (unit.z >> 16));
    if (distance >= least) continue;
    least = distance;
    nearest = plot;
  }
  return nearest;
}

}  // namespace

TEST_F(MatchMouse, SendsUnitsInALargeWindowToo) {
  // At this scale a canvas point is no longer a map point, so the clicks below only hit if the
  // pointer is scaled back. The camera is centred again because the view has changed its size.
  runtime->layout = ui::display_layout::make_match_layout(1280, 960, 2.0);
  center_camera_on_unit(*runtime, commander);
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  click(on_canvas(unit(), 90, 60), SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.status_text, "Move");
}

TEST_F(MatchMouse, ABandSelectsAndAPulledMapMoves) {
  const MapPoint at = on_canvas(unit());
  // The band reaches 60 points to each side of the commander and so takes in the whole unit.
  drag({at.x - 60, at.y - 60}, {at.x + 60, at.y + 60}, SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  EXPECT_EQ(runtime->state.status_text, "1 selected");

  set_camera(*runtime, {200, 200});
  drag({300, 200}, {250, 180}, SDL_BUTTON_RIGHT);
  // The map follows the pointer, so the camera goes the other way: 200 - (250 - 300) = 250 and 200
  // - (180 - 200) = 220.
  EXPECT_EQ(view_camera(*runtime), (MapPoint{250, 220}));
  EXPECT_EQ(selected_local_ids(*runtime).size(), 1u) << "pulling the map gives no order";
}

TEST_F(MatchMouse, ARockMustHaveBeenSeenToBeReclaimed) {
  const i32 plot = nearest_rock(world(), unit());
  ASSERT_GE(plot, 0);
  const i32 x = plot % world().width_cells * 16, z = plot / world().width_cells * 16;
  const auto on_rock = [&](i32 dx, i32 dz) {
    FixedVec3 point{(x + dx) * 65536, 0, (z + dz) * 65536};
    // The height is sampled at a fixed-point place but comes back in whole points, hence the
    // factor. Without it on_canvas would miss wherever the ground isn't at zero.
    point.y = runtime->match->sample_terrain_height(point.x, point.z) * 65536;
    return point;
  };

  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  // Puts the rock 200 points right of and 150 below the corner of the view, where it can be
  // clicked.
  set_camera(*runtime, {x - 200, z - 150});
  ASSERT_TRUE(arm_match_command(*runtime, "RECLAIM", false));
  // The rock covers 32 by 32 points, so 24, 24 lies in the last of its four plots, not in the one
  // that nearest_rock found.
  click(on_canvas(on_rock(24, 24)), SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.status_text, "Nothing to reclaim.") << "nobody has seen the rock yet";
  // Disarmed, so that the next click is a plain move and not another try to reclaim.
  reset_match_command(*runtime);

  click(on_canvas(on_rock(-100, -100)), SDL_BUTTON_LEFT);
  EXPECT_EQ(runtime->state.status_text, "Move");
  // Lets the commander walk until the rock is mapped, but for no more than 60 * 60 = 3600 ticks.
  for (int i = 0; i < 60 && !point_mapped(*runtime->match, on_rock(24, 24)); ++i) ticks(60);

  // Beside the rock there is nothing, unless the mod lets clicks snap to what is near.
  for (const bool snaps : {false, true}) {
    data::mod_profile::ModProfile profile;
    profile.ui.click_snap = {.on = snaps, .wreck_default = 2, .wreck_max = 3};
    use_profile(profile);
    ASSERT_TRUE(arm_match_command(*runtime, "RECLAIM", false));
    // 12 points left of the rock's edge, which is less than one plot away.
    click(on_canvas(on_rock(-12, 20)), SDL_BUTTON_LEFT);
    EXPECT_EQ(runtime->state.status_text, snaps ? "Reclaim" : "Nothing to reclaim.");
  }
}

// Ships go where the surface is clicked, but a wreck is seen through it, on the ground below.
TEST_F(MatchMouse, AWreckUnderWaterIsReclaimedWhereItShows) {
  const i32 plot = nearest_rock(world(), unit());
  ASSERT_GE(plot, 0);
  // One plot further in both directions is the corner where the four plots of the rock meet, its
  // middle.
  FixedVec3 rock{(plot % world().width_cells + 1) * 16 << 16, 0, (plot / world().width_cells + 1) * 16 << 16};
  const i32 ground = runtime->match->sample_terrain_height(rock.x, rock.z);
  rock.y = ground << 16;
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  set_camera(*runtime, {(rock.x >> 16) - 200, (rock.z >> 16) - 150});
  // Counts the whole map as seen, so nobody has to walk there first.
  std::ranges::fill(runtime->match->knowledge->sight_grid.mapped, 0xFFFF);
  // Two rows down is the first plot free below the rock. A click that took the water for the
  // ground could land on this neighbour and still say "Reclaim", which is why the order's position
  // is compared too.
  sim::feature_runtime::place_feature(world(), feature_host(*runtime->match),
                                      static_cast<u32>(plot + 2 * world().width_cells), world().plots[plot].feature,
                                      nullptr, nullptr, no_player);  // another one right below it
  // A reference into the match, so it shows the queue as it is after each click.
  const auto& orders = sim::match_runtime::view_of(*runtime->match, commander).queue;
  for (const i32 depth : {0, 40, 80}) {
    // The map's terrain and the world both hold a sea level, in different types, and they have to
    // agree.
    selected_map(*runtime).terrain->sea_level = static_cast<u32>(ground + depth);
    world().sea_level = static_cast<i16>(ground + depth);
    ASSERT_TRUE(arm_match_command(*runtime, "RECLAIM", false));
    click(on_canvas(rock), SDL_BUTTON_LEFT);
    EXPECT_EQ(runtime->state.status_text, "Reclaim") << depth;
    ASSERT_TRUE(orders.primary);
    EXPECT_EQ(runtime_order(*runtime->match, orders.primary)->position.z, rock.z) << depth;
    // Uses the pointer position that the click has left. Taking the order back also empties the
    // queue for the next depth.
    issue_selection_orders(*runtime, sim::gameplay_input::OrderCommand::reclaim, 0, view().pointer_position, true);
    EXPECT_FALSE(orders.primary) << "the same once more with Shift takes it back, " << depth;
  }
}

TEST_F(MatchMouse, KeysSelectSquadsAndSetTheSpeed) {
  key(SDLK_C, SDL_SCANCODE_C, SDL_KMOD_CTRL);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});
  key(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_CTRL);
  EXPECT_EQ(runtime->state.status_text, "Squad 3 assigned");
  // Nothing may be selected when the squad is recalled, or the later "(1)" would prove little.
  clear_local_selection(*runtime);
  key(SDLK_4, SDL_SCANCODE_4, SDL_KMOD_ALT);
  EXPECT_EQ(runtime->state.status_text, "Squad 4 empty");

  // The corner is a known place, so the first press can be seen to leave the view alone.
  set_camera(*runtime, {0, 0});
  key(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_ALT);
  EXPECT_EQ(runtime->state.status_text, "Squad 3 (1)");
  EXPECT_EQ(view_camera(*runtime), (MapPoint{0, 0}));
  key(SDLK_3, SDL_SCANCODE_3, SDL_KMOD_ALT);
  EXPECT_NE(view_camera(*runtime), (MapPoint{0, 0})) << "the second press centres the view";

  const u16 speed = world().game_speed;
  key(SDLK_PLUS, SDL_SCANCODE_EQUALS);
  EXPECT_EQ(world().game_speed, speed + 1);

  // The first press opens the menu, which stops the clock; the second closes it.
  key(SDLK_F2, SDL_SCANCODE_F2);
  EXPECT_FALSE(match_clock_steps(*runtime));
  key(SDLK_F2, SDL_SCANCODE_F2);
  EXPECT_TRUE(match_clock_steps(*runtime));
}
