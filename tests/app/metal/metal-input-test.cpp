// Mouse and keys in the metal view: what is clicked is what shows there, however the camera stands.
#include "app/match/menus/pause-menu.h"
#include "app/match/placing/build-tool.h"
#include "app/match/view/camera-and-modifiers.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "metal-match.h"
#include "sim/match-runtime/combat/health.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;
using kry::render::Vec3;

namespace {

// A way for the camera to stand, given as key presses from the normal view. The name becomes the
// ending of the test's name.
struct Stance {
  const char* name;
  int turns, tilts;
  f32 zoom;
};

struct MetalInput : MetalMatch, testing::WithParamInterface<Stance> {
  void SetUp() override {
    // Far from the map's edge, where the view would stop.
    ASSERT_GT(std::min(unit().x, unit().z) >> 16, 400);
    // With the whole map in sight, the tests depend on the camera and not on what the commander
    // can see.
    reveal_map();
    match_camera(*runtime).zoom = match_camera(*runtime).target_zoom = GetParam().zoom;
    center_camera_on_unit(*runtime, commander);
    draw();
    press(SDLK_RIGHT, GetParam().turns);
    press(SDLK_DOWN, GetParam().tilts);
    // Turning alone does not count as tilted at these zooms, so the stance with 23 turns and no
    // tilts must give false.
    ASSERT_EQ(metal_map_tilted(*runtime), GetParam().tilts > 0);
  }

  // A point on the ground, so far from the commander in scene units. It has to lie on the map, as
  // the height is used without asking whether there is one; the distance checked in `SetUp` leaves
  // room for that.
  Vec3 ground(f32 dx, f32 dz) {
    Vec3 point = place_of(commander) + Vec3{dx, 0, dz};
    point.y = *kry::render::terrain_height(*state().world.terrain, point.x, point.z);
    return point;
  }
  // One map pixel of tolerance, because `shown_at` gives whole pixels.
  void expect_under(Vec3 point, MapPoint pointer) {
    const MapPoint at = shown_at(point);
    EXPECT_NEAR(at.x, pointer.x, 1);
    EXPECT_NEAR(at.y, pointer.y, 1);
  }
};

// Two presses turn 0.18 radians, as the test of the Home key expects. At that rate 23 presses are
// about 2.07 radians or 119 degrees, and 40 are about 206 degrees, so neither stance lines up with
// the map's axes.
INSTANTIATE_TEST_SUITE_P(Cameras, MetalInput,
                         testing::Values(Stance{"plain", 0, 0, 1}, Stance{"turned", 23, 0, 1},
                                         Stance{"tilted", 40, 9, 1.5f}),
                         [](const auto& stance) { return stance.param.name; });

}  // namespace

TEST_P(MetalInput, AClickSelectsTheUnitThatShowsAndSendsItToTheGroundThatShows) {
  clear_local_selection(*runtime);
  // Open ground 70 units beside the commander: a click there must select nobody.
  click(shown_at(ground(70, 0)), SDL_BUTTON_LEFT);
  EXPECT_TRUE(selected_local_ids(*runtime).empty());
  // Aimed 22 units above the feet, at the body. In a tilted view that is a different place on the
  // screen from the ground below it.
  click(shown_at(place_of(commander) + Vec3{0, 22, 0}), SDL_BUTTON_LEFT);
  ASSERT_EQ(selected_local_ids(*runtime), std::vector<u16>{commander});

  const Vec3 goal = ground(70, -60);
  // With a unit selected, the same button on open ground orders it to go there. The goal is about
  // 92 units away, and the commander gets 300 ticks for it.
  click(shown_at(goal), SDL_BUTTON_LEFT);
  ticks(300);
  EXPECT_NEAR(place_of(commander).x, goal.x, 20);
  EXPECT_NEAR(place_of(commander).z, goal.z, 20);
}

TEST_P(MetalInput, ABoxTakesWhatShowsInsideIt) {
  // The two units stand 80 units to either side of the commander. The box reaches 35 map pixels
  // from the middle of the first, so the commander and the second stay out of it.
  const u16 inside = spawn("ARMPW", 0, 80, 0);
  spawn("ARMPW", 0, -80, 0);
  draw();
  const MapPoint at = shown_at(place_of(inside));
  drag({at.x - 35, at.y - 35}, {at.x + 35, at.y + 35}, SDL_BUTTON_LEFT);
  EXPECT_EQ(selected_local_ids(*runtime), std::vector<u16>{inside});
}

TEST_P(MetalInput, ABuildingIsPlacedWhereThePointerShows) {
  arm_command(*runtime, OrderCommand::build_site);
  // The command alone does not say what to build, so the type is set by hand beside it.
  command_state(*runtime).build_type = sim::unit_spawn::find_type_index(match_content(*runtime).type_names, "ARMSOLAR");
  const Vec3 wanted = ground(-70, -50);
  const MapPoint at = shown_at(wanted);
  // Nothing is clicked or built. This only asks where the building would go.
  const auto site = build_site_under(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
  ASSERT_TRUE(site);
  EXPECT_NEAR(scene_point(site->position).x, wanted.x, 10);
  EXPECT_NEAR(scene_point(site->position).z, wanted.z, 10);
}

TEST_P(MetalInput, WheelAndRightDragKeepTheGroundUnderThePointer) {
  const Vec3 held = ground(50, -40);
  const MapPoint at = shown_at(held), pulled{at.x - 40, at.y + 30};
  // `at` was rounded to whole pixels, so the ground under it is not quite `held`. The point really
  // picked is the one that has to stay put, since zooming in would enlarge the difference.
  const auto picked = metal_world_point(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
  ASSERT_TRUE(picked);
  wheel(at, 3);
  // Each notch multiplies the zoom by exp(0.12). Three make about 1.43, which takes the tilted
  // stance from 1.5 to about 2.15.
  EXPECT_NEAR(match_camera(*runtime).zoom, GetParam().zoom * std::exp(0.36f), 0.001);
  expect_under(scene_point(*picked), at);
  drag(at, pulled, SDL_BUTTON_RIGHT);
  draw();
  expect_under(scene_point(*picked), pulled);
}

TEST_F(MetalMatch, TheMapTiltsOnlyWhenZoomedInAndHomeResetsIt) {
  match_camera(*runtime).zoom = match_camera(*runtime).target_zoom = 0.45f;
  draw();
  // This far out the keys do nothing to the angle, and the 30 presses are not saved up for later
  // either.
  press(SDLK_DOWN, 30);
  EXPECT_EQ(state().view.battlefield_angle, 0);
  EXPECT_FALSE(metal_map_tilted(*runtime));
  match_camera(*runtime).zoom = 2;
  center_camera_on_unit(*runtime, commander);
  // Zoomed in to 2, a mere turn brings the tilt along. At zoom 1 the stance with 23 turns stays
  // untilted.
  press(SDLK_LEFT, 2);
  EXPECT_TRUE(metal_map_tilted(*runtime));
  EXPECT_LT(metal_map_pitch(*runtime), 0.5f);
  EXPECT_NEAR(state().view.camera.yaw, kry::render::pi - 0.18f, 0.001);

  press(SDLK_HOME);
  EXPECT_FALSE(metal_map_tilted(*runtime));
  EXPECT_EQ(match_camera(*runtime).zoom, 1);
  EXPECT_EQ(state().view.camera.yaw, kry::render::pi);
  // Three presses end exactly on `map_pitch`, so the angle stops there and does not add up.
  press(SDLK_UP, 3);
  EXPECT_EQ(state().view.battlefield_angle, map_pitch);
}

TEST_F(MetalMatch, TheMapTurnsAndZoomsBehindTheMenu) {
  draw();
  // The keys and the wheel must still reach the camera while the menu is up.
  show_match_pause_menu(*runtime);
  const f32 yaw = state().view.camera.yaw;
  press(SDLK_RIGHT);
  EXPECT_NE(state().view.camera.yaw, yaw);
  wheel({300, 200}, 1);
  EXPECT_GT(match_camera(*runtime).zoom, 1);
}

TEST_F(MetalMatch, TheGroundObserverWalksAndLeavesTheMapAsItWas) {
  draw();
  // Kept to show at the end that nothing done on the ground has moved the map's own camera.
  const MapPoint before = view_camera(*runtime);
  press(SDLK_G, 1, SDL_KMOD_LSHIFT);
  ASSERT_TRUE(metal_ground_view(*runtime));
  EXPECT_EQ(runtime->state.status_text, "Ground observer");

  const Vec3 start = place_of(commander) + Vec3{0, 0, 100};
  // Both angles are out of range on purpose. The yaw of 7 comes back one full turn lower, about
  // 0.717, and the pitch of 2 is held at 1.5.
  ASSERT_TRUE(place_metal_ground_camera(*runtime, start, 7, 2));
  EXPECT_NEAR(state().view.camera.yaw, 7 - 2 * kry::render::pi, 0.0001);
  EXPECT_EQ(metal_ground_pitch(*runtime), 1.5f);
  ASSERT_TRUE(place_metal_ground_camera(*runtime, start, kry::render::pi, 0));  // looks north
  // Looking north is towards smaller z. At 8 units a step, the press to the right gives x + 8 and
  // the two forward give 16; the remaining 12 of the 28 come from the wheel.
  press(SDLK_UP, 2, SDL_KMOD_LSHIFT);
  press(SDLK_RIGHT, 1, SDL_KMOD_LSHIFT);
  wheel({300, 200}, 1);
  EXPECT_NEAR(metal_ground_eye(*runtime)->x, start.x + 8, 0.01);
  EXPECT_NEAR(metal_ground_eye(*runtime)->z, start.z - 28, 0.01);
  EXPECT_NEAR(*metal_ground_clearance(*runtime), 6, 0.01);
  // The eye has moved 28 units north of `start`, so this point lies 78 units behind it and has no
  // place on the screen.
  EXPECT_EQ(shown_at(start + Vec3{0, 0, 50}).x, behind_the_camera);

  // Scrolling and dragging would move the map if it were showing. On the ground they must leave it
  // alone.
  scroll_match_view(*runtime, 1, 1, 200);
  drag({300, 400}, {250, 380}, SDL_BUTTON_RIGHT);
  press(SDLK_G, 1, SDL_KMOD_LSHIFT);
  EXPECT_FALSE(metal_ground_view(*runtime));
  EXPECT_EQ(view_camera(*runtime), before);
}

TEST_F(MetalMatch, BackFromTheGroundTheMapFollowsNoStranger) {
  const u16 followed = spawn("ARMPW", 0, 60, 0);
  begin_match_tracking(*runtime, followed);
  draw();
  press(SDLK_G, 1, SDL_KMOD_LSHIFT);
  ASSERT_TRUE(metal_ground_view(*runtime));
  kill_unit(*runtime->match, followed, sim::match_runtime::DeathKind::weapon);
  // Time for the dead unit to give its number back, so that the next one can get it.
  ticks(60);
  draw();
  // The new unit must have the old number. Otherwise the check below would pass even if tracking
  // went by the number alone.
  ASSERT_EQ(spawn("ARMPW", 0, 60, 0), followed);
  press(SDLK_G, 1, SDL_KMOD_LSHIFT);
  EXPECT_FALSE(match_camera(*runtime).tracking);
}
