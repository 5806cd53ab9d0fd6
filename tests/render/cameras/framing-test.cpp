// Where the pair of combat cameras stands, and how its pictures are judged.
#include "render/cameras/framing.h"

#include <gtest/gtest.h>

#include "render/cameras/camera-pair.h"
#include "render/scene/terrain.h"

namespace kry::render {
namespace {

// Flat, 512 by 512, with a ridge across at z = 224.
Terrain ridged(float ridge) {
  // 33 points at a spacing of 16 span 32 * 16 = 512, and row 14 lies at z = 14 * 16 = 224.
  Terrain terrain{33, 33, 16, std::vector<float>(33 * 33)};
  std::fill_n(terrain.heights.begin() + 14 * 33, 33, ridge);
  return terrain;
}

CombatSubject box(std::uint32_t id, Vec3 centre, float half) {
  return {.id = id, .centre = centre, .half_extents = {half, half, half}};
}

// Without a shot both cameras look at unit 1, not at the scenery nearer the origin. An attacker
// gets the second camera, but after a kill both stay on the target. Id 7 is not among the
// subjects, so the shot's own focus at x = 50 is used.
TEST(CombatCameras, ChooseWhatToShow) {
  const CombatSubject subjects[] = {{1, {100, 0, 0}}, {2, {200, 0, 0}}, {.centre = {1, 0, 0}, .scenery = true}};
  const struct {
    const char* name;
    std::optional<CombatShot> shot;
    float first, second;
  } cases[] = {
      {"no shot", {}, 100, 100},
      {"an attacker", CombatShot{.id = 2, .has_source = true, .source_id = 1}, 200, 100},
      {"a kill", CombatShot{.id = 2, .has_source = true, .lethal = true, .source_id = 1}, 200, 200},
      {"a target that is gone", CombatShot{.focus = {50, 0, 0}, .id = 7}, 50, 50},
  };
  for (const auto& c : cases) {
    const CameraPair pair = combat_cameras({}, c.shot, nullptr, subjects);
    EXPECT_EQ(std::pair(pair[0].target.x, pair[1].target.x), std::pair(c.first, c.second)) << c.name;
    // Both eyes stand 64 from their target at a pitch of 0.5: 64 * sin 0.5 = 30.683 up and 64 *
    // cos 0.5 = 56.165 back, the second a quarter turn round.
    EXPECT_NEAR(length(pair[0].eye - pair[0].target - Vec3{0, 30.683f, -56.165f}), 0, 0.01) << c.name;
    EXPECT_NEAR(length(pair[1].eye - pair[1].target - Vec3{56.165f, 30.683f, 0}), 0, 0.01) << c.name;
    EXPECT_NEAR(pair[0].pitch, 0.5, 1e-5) << c.name;
  }
}

TEST(CombatCameras, RiseOverAHill) {
  const CombatSubject unit[] = {{1, {256, 10, 256}}};
  const Terrain flat = ridged(0), hill = ridged(60);
  // The low camera is placed over flat ground and then judged against the hill, whose ridge of 60
  // cuts its line to the unit.
  const Camera low = combat_cameras({}, {}, &flat, unit)[0], high = combat_cameras({}, {}, &hill, unit)[0];
  EXPECT_FALSE(measure_combat_framing(low, unit[0], {}, &hill, unit).line_of_sight);
  const CombatFraming framing = measure_combat_framing(high, unit[0], {}, &hill, unit);
  EXPECT_TRUE(framing.line_of_sight && framing.centre_in_view && framing.fully_visible);
  EXPECT_NEAR(framing.alignment, 1, 1e-5);
  // The eye stands clear of the ridge, over ground at height 0, so its clearance is its own
  // height.
  EXPECT_FLOAT_EQ(framing.eye_clearance, high.eye.y);
}

TEST(CombatCameras, StartAnewWhenTimeRunsBack) {
  CombatCameraState state;
  // The first call has nothing to compare with, the second repeats the picture a second later and
  // is still, and the third lies before both and counts as a first call again.
  for (const auto& [seconds, still] : {std::pair{8.0, false}, {9.0, true}, {5.0, false}}) {
    stabilized_combat_cameras({}, {}, state, nullptr, {}, seconds);
    EXPECT_EQ(state.still[0], still) << seconds;
  }
}

// From the origin along +z, with a right angle of view.
const Camera level{.yaw = 0, .pitch = 0, .aspect = 1, .projection = perspective_projection, .fov = pi / 2};

TEST(CombatFraming, MeasuresASubject) {
  const struct {
    const char* name;
    CombatSubject subject;
    // Half the height over the nearest visible depth: the box at 110 begins at 100, so 10 / 100 =
    // 0.1. The one through the near plane begins at x = 1, which comes into view at depth 1, hence
    // 10 / 1.
    float fraction;
    bool whole;
  } cases[] = {
      {"a box", box(1, {0, 0, 110}, 10), 0.1f, true},
      {"a box at the edge", box(1, {100, 0, 110}, 10), 0.1f, false},
      {"a box aside", box(1, {300, 0, 110}, 10), 0, false},
      {"a box behind", box(1, {0, 0, -110}, 10), 0, false},
      {"a box through the near plane", box(1, {11, 0, 5}, 10), 10, false},
      {"a box around the eye", box(1, {0, 0, 5}, 10), 1000, false},
      {"a sphere", {1, {0, 0, 120}}, 0.1f, true},
      {"a sphere at the edge", {1, {0, 110, 120}}, 0.1f, false},
  };
  for (const auto& c : cases) {
    const CombatFraming framing = measure_combat_framing(level, c.subject, {}, nullptr, {});
    EXPECT_NEAR(framing.fraction, c.fraction, 1e-3) << c.name;
    EXPECT_EQ(framing.fully_visible, c.whole) << c.name;
  }
  EXPECT_FLOAT_EQ(measure_combat_framing(level, {1, {0, 0, 120}}, {}, nullptr, {}).reference_fraction, 24.0f / 600);
}

TEST(CombatFraming, CountsWhatIsInTheWay) {
  const CombatSubject subject = box(1, {0, 0, 110}, 10);
  const struct {
    const char* name;
    CombatSubject other;
    // The subject's fraction is 0.1. The small box reaches 2 / 58, so it occludes without being
    // larger; the one beside it reaches 10 / 50 and is larger without occluding. Nearer goes by
    // the centre: the last box begins at 80, before the subject's 100, yet counts for nothing.
    std::uint32_t occluders, larger, partial;
  } cases[] = {
      {"small, on the line", box(2, {0, 0, 60}, 2), 1, 0, 0},  {"a sphere on the line", {2, {5, 0, 60}}, 1, 1, 0},
      {"large, beside it", box(2, {25, 0, 60}, 10), 0, 1, 0},  {"cut by the edge", box(2, {50, 0, 50}, 10), 0, 1, 1},
      {"out of view", box(2, {200, 0, 50}, 10), 0, 0, 0},      {"behind it", box(2, {0, 0, 200}, 60), 0, 0, 0},
      {"at the same place", box(2, {0, 0, 110}, 30), 0, 0, 0},
  };
  for (const auto& c : cases) {
    // The subject is in the list too and must not count as being in its own way.
    const CombatFraming f = measure_combat_framing(level, subject, {}, nullptr, std::array{subject, c.other});
    EXPECT_EQ(std::tuple(f.occluders, f.larger_nearer, f.partial_nearer), std::tuple(c.occluders, c.larger, c.partial))
        << c.name;
    EXPECT_EQ(f.unobstructed, c.occluders + c.larger + c.partial == 0) << c.name;
  }
}

}  // namespace
}  // namespace kry::render
