// Pictures of the air: sky, sun, clouds, photographs, and the seven kinds of volume.
#include <gtest/gtest.h>

#include "stage.h"
#include "support/photographic-sky.h"
#include "support/places.h"

namespace kry::render::test {
namespace {

constexpr Vec3 middle{128, 0, 128}, eye{128, 20, 220};
// Bit patterns of half floats. For example 0x7b53 is (1 + 851 / 1024) * 2^15 = 60000, close to the
// largest finite half, 65504.
constexpr std::uint16_t half_one = 0x3c00, half_tenth = 0x2e66, half_60000 = 0x7b53;

Scene open_air() {
  Scene scene = physical_scene();
  scene.atmosphere = true;
  scene.cloud_cover = 0;
  return scene;
}

// Fully metallic and nearly smooth, so its colour comes from what it reflects.
Instance mirror_ball(Vec3 center, float radius) {
  return {.mesh = ball(radius),
          .model = translation(center),
          .material = std::make_shared<Material>(Material{.metallic = 1, .roughness = 0.1f})};
}

// How often the light from the sky is worked out while `work` runs.
int encodings(const std::function<void()>& work) {
  // With this variable set the loading phases are printed to standard output, where they can be
  // captured. The work must return normally: an exception would skip both the end of the capture
  // and the unsetenv.
  setenv("KRY_PROFILE_LOADING", "1", 1);
  testing::internal::CaptureStdout();
  work();
  const std::string said = testing::internal::GetCapturedStdout();
  unsetenv("KRY_PROFILE_LOADING");
  // Gives 1 when the end of an encoding was printed at least once, otherwise 0.
  return said.find("loading phase=d3d.environment.encode event=end elapsed_ms=") != std::string::npos;
}

TEST(RenderSky, TheSkyHasItsSunAndClouds) {
  Stage stage(480, 270);
  Scene scene = open_air();
  scene.sun_direction = {0.6f, 0.5f, -1};
  scene.sun_disk_radius = 0.02f;
  scene.instances = {mirror_ball({110, 14, 150}, 14)};
  const Camera camera = eye_at(eye, eye + Vec3{0, 0.22f, -1});
  // Every point on a ray from the eye projects to the same pixel, so a direction in the sky can be
  // looked up as a far world point.
  const Vec3 sun = eye + scene.sun_direction * 1000, far_from_sun = eye + Vec3{-700, 650, -1000};
  const Picture clear = stage.draw(scene, camera);
  EXPECT_EQ(clear.at(sun), (Color{255, 255, 255, 255}));
  EXPECT_GT(clear.at(far_from_sun).b, clear.at(far_from_sun).r + 40) << "blue";
  EXPECT_GT(clear.at(eye + Vec3{-700, 60, -1000}).r, clear.at(far_from_sun).r + 20) << "paler at the horizon";
  const Color mirrored = clear.at({111, 23, 160.5f});
  EXPECT_GT(mirrored.b, mirrored.r + 25) << "the ball mirrors the sky";

  scene.cloud_cover = 0.55f;
  const Picture cloudy = stage.draw(scene, camera);
  // Of 129600 pixels between 10000 and 100000 must change: the clouds are there, but leave clear
  // sky between them.
  EXPECT_GT(differing(clear, cloudy, 15), 10000);
  EXPECT_LT(differing(clear, cloudy, 15), 100000);
  scene.sky_time = 60;
  EXPECT_GT(differing(cloudy, stage.draw(scene, camera), 15), 5000) << "they drift";
  // Just before the wrap the clouds must be back almost where they stood in the first cloudy
  // picture, which was drawn before the clock was set.
  scene.sky_time = 4095.999f;
  EXPECT_LT(differing(cloudy, stage.draw(scene, camera), 6), 50) << "and do not jump when the clock wraps";

  scene.cloud_cover = 0;
  // A negative y puts the sun below the horizon.
  scene.sun_direction = {0.6f, -0.3f, -1};
  EXPECT_LT(stage.draw(scene, camera).at(far_from_sun).light(), clear.at(far_from_sun).light() / 2) << "night";
}

TEST(RenderSky, CloudsShadeTheGroundAndHazeVeilsIt) {
  Stage stage;
  Scene scene = open_air();
  scene.terrain_mesh = floor_plane(8192);
  scene.terrain_texture = plain({200, 60, 20, 255});
  scene.cast_shadows = false;
  scene.haze_density = 0;
  const Camera camera = from_above({4096, 0, 4096}, 2000);
  const Picture clear = stage.draw(scene, camera);
  const int sunny = clear.at(160, 90).r;
  scene.cloud_cover = 0.5f;
  // The floor is mostly red, so a drop of more than 15 in red marks a shaded pixel. The bounds,
  // out of 57600 pixels, ask for both shade and sunshine.
  const int shaded = stage.draw(scene, camera).count([&](Color c) { return c.r < sunny - 15; });
  EXPECT_GT(shaded, 3000);
  EXPECT_LT(shaded, 50000);

  scene.cloud_cover = 0;
  scene.haze_density = 0.0007f;
  const Picture hazy = stage.draw(scene, camera);
  // The floor has little blue of its own, so blue measures the haze. Row 10 shows ground further
  // from the viewer than row 170 and must have more of it.
  EXPECT_GT(hazy.at(160, 10).b, hazy.at(160, 170).b + 5);
  EXPECT_GT(hazy.at(160, 170).b, clear.at(160, 170).b + 5);
}

TEST(RenderSky, OnlyAChangedSkyIsEncodedAgain) {
  Stage stage(32, 32);
  Scene scene = open_air();
  Camera camera = from_above(middle, 100);
  const auto frame = [&] { return encodings([&] { stage.draw(scene, camera); }); };
  EXPECT_EQ(frame(), 1);
  // None of these four changes, to camera, clock or haze, may cause a new encoding.
  camera.yaw += 1;
  camera.target.x += 20;
  scene.sky_time = 5;
  scene.haze_density = 0.002f;
  EXPECT_EQ(frame(), 0);
  scene.sun_color.x = 1;
  // A grid height without cells to match makes the draw throw, after the sun's colour has already
  // changed. Were the new sky noted as encoded before the failure, the next good frame would
  // wrongly report 0.
  scene.visibility_height = 3;
  EXPECT_NE(refusal([&] { stage.draw(scene, camera); }), "");
  scene.visibility_height = 0;
  EXPECT_EQ(frame(), 1) << "a frame that failed has encoded nothing";
  const Picture before = stage.draw(scene, camera);
  // Dropping the cache forces a new encoding, which must give the same picture to the last bit.
  stage.renderer.clear_cache();
  EXPECT_EQ(frame(), 1);
  EXPECT_EQ(differing(before, stage.draw(scene, camera)), 0);
}

TEST(RenderSky, APhotographIsTheBackgroundAndAnotherTheLight) {
  Stage stage;
  auto photograph = std::make_shared<PhotographicEnvironment>();
  // Red towards +x and blue towards -x; the light from it is green.
  photograph->visible = panorama(32, [](float u, float) {
    return std::array{u > 0.5f ? half_one : half_tenth, half_tenth, u > 0.5f ? half_tenth : half_one};
  });
  photograph->lighting = panorama(32, [](float, float) { return std::array{half_tenth, half_one, half_tenth}; });
  photograph->sun_direction = {1, 1, 0};
  photograph->sun_color = {3, 3, 3};
  Scene scene = open_air();
  scene.photographic_environment = photograph;
  scene.instances = {{.mesh = ball(10), .model = translation({128, 25, 150})}};
  const Camera camera = eye_at(eye, eye + Vec3{0, 0, -1});
  const Vec3 east = eye + Vec3{600, 300, -1000}, west = eye + Vec3{-600, 300, -1000};
  // The sun stands towards (1, 1, 0) and the ball's centre is 25 high at x = 128, so its shadow
  // falls at x = 128 - 25 = 103, the west point. With the photograph turned by half a circle it
  // falls at 153, the east point.
  const Vec3 east_floor{153, 0, 150}, west_floor{103, 0, 150};
  const Picture picture = stage.draw(scene, camera);
  EXPECT_GT(picture.at(east).r, picture.at(east).b + 80);
  EXPECT_GT(picture.at(west).b, picture.at(west).r + 80);
  EXPECT_GT(picture.at(west_floor).g, picture.at(west_floor).r + 80) << "in the shadow only the sky lights";
  EXPECT_GT(picture.at(east_floor).r, picture.at(west_floor).r + 40);

  auto turned = std::make_shared<PhotographicEnvironment>(*photograph);
  turned->yaw = pi;
  scene.photographic_environment = turned;
  const Picture other = stage.draw(scene, camera);
  // Half a turn brings the western half of the photograph to the east, and the directions mirror
  // each other exactly, so the colours must be equal.
  EXPECT_EQ(other.at(east), picture.at(west));
  EXPECT_GT(other.at(west_floor).r, other.at(east_floor).r + 40) << "the sun turns with it";

  // One very bright place, out of sight, changes the pre-exposure and not the picture.
  auto glaring = std::make_shared<LinearPanorama>(*photograph->visible);
  // Row 16, column 32 of the 64 by 32 panorama; four channels a texel, so this is its red.
  glaring->pixels[(16 * 64 + 32) * 4] = half_60000;
  const auto with_visible = [&](std::shared_ptr<const LinearPanorama> visible) {
    auto next = std::make_shared<PhotographicEnvironment>(*photograph);
    next->visible = std::move(visible);
    // Intensity 4 and exposure 0.25 cancel out for ordinary texels, while the bright one stands
    // for 60000 * 4 = 240000, beyond the range of a half float.
    next->intensity = 4;
    scene.photographic_environment = next;
    scene.exposure = 0.25f;
    return stage.draw(scene, camera);
  };
  EXPECT_EQ(differing(with_visible(glaring), with_visible(photograph->visible), 1), 0);
}

TEST(RenderSky, RefusesUnsoundPhotographs) {
  const auto grey = [] { return panorama(4, [](float, float) { return std::array{half_one, half_one, half_one}; }); };
  constexpr const char *shape = "Invalid linear environment panorama",
                       *values = "Environment panorama must be finite, nonnegative and opaque";
  // Each case spoils one thing in a sound 8 by 4 panorama. In the pixels, 0x3800 is an alpha of
  // 0.5, 0x8000 is minus zero, refused for its sign, and 0x7c00 is infinity. In the last case
  // 60000 is a valid half, but times a restore of 2 it is 120000, above 65504.
  const struct {
    // Takes the pointer by reference so that a case can also remove the panorama altogether.
    std::function<void(std::shared_ptr<LinearPanorama>&)> damage;
    const char* text;
  } cases[] = {
      {[](auto& p) { p.reset(); }, "Photographic environment exceeds the resident byte budget"},
      {[](auto& p) { p->pixels.pop_back(); }, shape},
      {[](auto& p) { std::swap(p->width, p->height); }, shape},
      {[](auto& p) { p->restore = NAN; }, shape},
      {[](auto& p) { p->pixels[3] = 0x3800; }, values},
      {[](auto& p) { p->pixels[0] = 0x8000; }, values},
      {[](auto& p) { p->pixels[1] = 0x7c00; }, values},
      {[](auto& p) { p->pixels[2] = half_60000, p->restore = 2; },
       "Lighting panorama exceeds the half-float probe range"},
  };
  Stage stage(8, 8);
  for (const auto& c : cases) {
    // A new panorama for each case, so that no damage carries over to the next. The visible one
    // stays sound.
    auto lighting = grey();
    c.damage(lighting);
    Scene scene = open_air();
    scene.photographic_environment =
        std::make_shared<PhotographicEnvironment>(PhotographicEnvironment{grey(), lighting});
    EXPECT_EQ(refusal([&] { stage.draw(scene, {}); }), c.text);
  }
}

class RenderVolumes : public testing::TestWithParam<int> {};

TEST_P(RenderVolumes, IsSeenInTheOpenAndHiddenByAWall) {
  const auto kind = static_cast<EffectKind>(GetParam());
  const bool hot = kind == EffectKind::fire || kind == EffectKind::explosion || kind == EffectKind::spark;
  Stage stage;
  Scene scene = physical_scene();
  scene.cast_shadows = false;
  scene.terrain_texture = plain({40, 40, 40, 255});
  // The wall spans x from 68 to 128, so its right edge lies straight ahead of the eye and falls on
  // the middle columns of the picture.
  scene.instances = {pane({98, 40, 170}, {60, 80}, {0.2f, 0.2f, 0.25f, 1})};  // covers the left half
  const Camera camera = eye_at(eye, {128, 20, 128});
  const Picture bare = stage.draw(scene, camera);
  // Counts pixels that differ at all from the bare scene in columns from_x up to, but not
  // including, to_x.
  const auto changes = [&](const Picture& picture, int from_x, int to_x) {
    int found = 0;
    for (int y = 0; y < picture.height; ++y)
      for (int x = from_x; x < to_x; ++x) found += !(picture.at(x, y) == bare.at(x, y));
    return found;
  };

  scene.instances.push_back(
      volume(kind, {134, 26, 128}, 36, hot ? Vec4{1, 0.8f, 0.6f, 1} : Vec4{0.9f, 0.85f, 0.8f, 1}));
  const Picture behind = stage.draw(scene, camera);
  // The volume spans x from 98 to 170, so part of it is behind the wall, where nothing may change.
  // Columns 159 and 160 are left out because the wall's edge falls there.
  EXPECT_EQ(changes(behind, 0, 159), 0);
  EXPECT_GT(changes(behind, 161, 320), 1500);
  // Compares two truths: more than 50 flame-coloured pixels for a hot kind, and no more than 50
  // for the others.
  EXPECT_EQ(behind.count([](Color c) { return c.r > 150 && c.r > c.b + 60; }) > 50, hot)
      << "only hot kinds have flames";

  // Element 14 is the z of the translation. At 60 the wall is behind the volume, which stands at
  // 128, as the eye looks from 220.
  scene.instances[0].model[14] = 60;  // the wall steps back
  const Picture in_front = stage.draw(scene, camera);
  // The bare picture has the wall in its old place, so the comparison here is with the same scene
  // and w at 0. The volume now also covers the wall, hence at least 500 more changed pixels.
  scene.instances[1].vfx_evolution.w = 0;
  EXPECT_GT(differing(in_front, stage.draw(scene, camera)), changes(behind, 161, 320) + 500);
}

// Range leaves out its end, so the parameters are 1 to 7.
INSTANTIATE_TEST_SUITE_P(Render, RenderVolumes, testing::Range(1, 8));

TEST(RenderSky, BlueFireIsEnergyAndNoVolumeShowsInAHalfSeenCell) {
  Stage stage;
  Scene scene = physical_scene();
  scene.cast_shadows = false;
  scene.terrain_texture = plain({20, 20, 20, 255});
  scene.instances = {volume(EffectKind::fire, {128, 40, 128}, 40, {0.2f, 0.4f, 1, 1})};
  const auto glowing = [](Color c) { return c.b > 150 && c.b > c.r + 60; };
  EXPECT_GT(stage.draw(scene, from_above({128, 40, 128}, 90)).count(glowing), 100);
  scene.visibility_width = scene.visibility_height = 1;
  scene.visibility_cell_size = 256;
  // The single cell covers the whole floor, and 200 is short of the 255 of full sight.
  scene.visibility = {200};
  EXPECT_EQ(stage.draw(scene, from_above({128, 40, 128}, 90)).count(glowing), 0);
}

TEST(RenderSky, APhotographFromAFolderHangsTheRightWayUp) {
  const zq::test::TemporaryFolder folder;
  zq::test::write_tree(folder.path(), zq::test::photographic_sky());
  const Scene scene{
      .physical = true, .photographic_environment = load_photographic_environment(folder.path()), .atmosphere = true};
  const Picture picture = Stage(32, 32).draw(scene, eye_at({0, 50, 0}, {0, 50, 100}));
  // Row 2 is near the top and row 29 near the bottom; a photograph hung upside down would swap
  // green and red.
  EXPECT_GT(picture.at(16, 2).g, picture.at(16, 2).r + 100);
  EXPECT_GT(picture.at(16, 29).r, picture.at(16, 29).g + 100);
}

}  // namespace
}  // namespace kry::render::test
