// Pictures of surfaces: light, shadow, materials, layered terrain, construction bands and the visibility grid.
#include <gtest/gtest.h>

#include "render/scene/terrain.h"
#include "stage.h"

namespace kry::render::test {
namespace {

constexpr Vec3 middle{128, 0, 128};

// The margin of 40 over both other channels means that a grey pixel passes none of these three
// tests.
bool reddish(Color c) { return c.r > c.g + 40 && c.r > c.b + 40; }
bool greenish(Color c) { return c.g > c.r + 40 && c.g > c.b + 40; }
bool bluish(Color c) { return c.b > c.r + 40 && c.b > c.g + 40; }

// A plain with a steep hill in its middle. Rock is red, dust green, gravel blue; all are chequered.
Scene layered_scene() {
  // 65 points at a spacing of 4 span 64 * 4 = 256, the size of the flat floor, with the hill's
  // middle on point (32, 32).
  Terrain terrain{.width = 65, .height = 65, .cell_size = 4};
  for (unsigned i = 0; i < 65 * 65; ++i) {
    const float apart = length(Vec3{i % 65 * 4.0f, 0, i / 65 * 4.0f} - middle);
    // Flat at height 50 up to 30 from the middle, then falling by 2.5 for each unit until it meets
    // the plain at 50. At a distance of 40 the height is (50 - 40) * 2.5 = 25.
    terrain.heights.push_back(std::clamp((50 - apart) * 2.5f, 0.0f, 50.0f));
  }
  auto layers = std::make_shared<TerrainLayers>();
  for (int layer = 0; layer < 3; ++layer) {
    layers->albedo_maps[layer] = painted(32, [&](unsigned x, unsigned y) {
      const int strong = (x / 8 + y / 8) % 2 ? 220 : 130;
      return Color{layer == 0 ? strong : 20, layer == 1 ? strong : 20, layer == 2 ? strong : 20, 255};
    });
  }
  Scene scene = physical_scene();
  scene.terrain_mesh = build_terrain(terrain);
  scene.terrain_material = std::make_shared<Material>(Material{.terrain_layers = layers});
  scene.sun_direction = {-0.4f, 1, 0.5f};
  return scene;
}

TEST(RenderSurfaces, GroundWhoseSmoothedNormalLeansFromTheEyeStaysInTheSun) {
  Stage stage(32, 32);
  Scene scene = physical_scene();
  scene.sun_direction = {0, 1, 0};
  const Camera camera = eye_at({128, 10, 228}, middle);
  const int level = stage.draw(scene, camera).at(middle).light();
  const auto crest = floor_plane(256);
  // The eye is 10 up and 100 back along +z. Against that direction the normal gives 10 * 1 - 100 *
  // 0.3 = -20, so it points away from the eye although the floor itself faces it. Shading that
  // took this for a back side would turn the ground dark.
  for (Vertex& vertex : crest->vertices) vertex.normal = normalize({0, 1, -0.3f});
  scene.terrain_mesh = crest;
  EXPECT_NEAR(stage.draw(scene, camera).at(middle).light(), level, 25);
}

TEST(RenderSurfaces, AnEmptySceneIsItsClearColour) {
  Stage stage(16, 16);
  Scene scene{.clear_color = {2, -1, 0.5f, 3}};
  const Color classic = stage.draw(scene, {}).at(8, 8);
  // The values beyond the range must end at 1, 0 and 1. Blue is set aside because 0.5 * 255 =
  // 127.5 may be rounded either way.
  EXPECT_EQ((Color{classic.r, classic.g, 0, classic.a}), (Color{255, 0, 0, 255}));
  EXPECT_NEAR(classic.b, 127.5, 0.5);
  scene.physical = true;  // 1 and 0.214 through the tone curve
  const Color physical = stage.draw(scene, {}).at(8, 8);
  EXPECT_NEAR(physical.r, 232, 1);
  EXPECT_NEAR(physical.b, 153, 1);

  OffscreenTarget swapped(stage.renderer, 4, 4, DXGI_FORMAT_B8G8R8A8_UNORM);
  // In this format the bytes are ordered blue, green, red, alpha, so red is byte 2.
  EXPECT_EQ(swapped.draw(scene, {})[2], physical.r);
}

TEST(RenderSurfaces, ABallThrowsItsShadowOnAPlane) {
  Stage stage;
  // The sun stands towards (-1, 1, 0) and the ball hangs 30 high, so its shadow is centred 30
  // along +x. The sunny point mirrors it on the other side.
  const Vec3 shaded = middle + Vec3{30, 0, 0}, sunny = middle + Vec3{-30, 0, 0};
  const struct {
    const char* name;
    bool physical;
    Camera camera;
  } cases[] = {{"classic", false, from_above(middle, 120)},
               {"broad map", true, from_above(middle, 120)},
               {"close map", true, eye_at(middle + Vec3{0, 50, 80}, middle + Vec3{0, 10, 0})}};
  for (const auto& c : cases) {
    Scene scene = physical_scene();
    scene.physical = c.physical;
    scene.instances = {
        {.mesh = ball(12), .model = translation(middle + Vec3{0, 30, 0}), .tint = {0.9f, 0.2f, 0.1f, 1}}};
    const Picture with = stage.draw(scene, c.camera);
    EXPECT_LT(with.at(shaded).light(), with.at(sunny).light() - 30) << c.name;
    // From the ball's centre this is (-6, 6, 8), about 11.7 long against a radius of 12, so it
    // lies on the side turned to both sun and viewer.
    EXPECT_TRUE(reddish(with.at(middle + Vec3{-6, 36, 8}))) << c.name;

    scene.cast_shadows = false;
    const Picture without = stage.draw(scene, c.camera);
    EXPECT_NEAR(without.at(shaded).light(), without.at(sunny).light(), 8) << c.name;
    // The ball's own shadow is the only difference allowed, and it stays under a twentieth of the
    // picture. A floor that shadows itself would add far more.
    EXPECT_LT(differing(with, without, 3), with.width * with.height / 20) << c.name << ": the floor shadows itself";

    // A translucent ball casts no shadow, so with shadows on again the floor must match the
    // picture without them exactly.
    scene.cast_shadows = scene.instances[0].translucent = true;
    EXPECT_EQ(stage.draw(scene, c.camera).at(shaded), without.at(shaded)) << c.name;
  }
}

TEST(RenderSurfaces, CutOutTexelsAreNeitherSeenNorCastShadows) {
  Stage stage;
  Scene scene = physical_scene();
  // Light comes from behind the pane at 45 degrees, so the floor 20 in front of it is lit through
  // the pane at height 20.
  scene.sun_direction = {0, 1, -1};
  scene.instances = {pane(middle + Vec3{0, 20, 0}, {80, 40}, {1, 1, 1, 1})};
  // Texels 0 to 7 are opaque and the rest fully cut out, so x = -20 falls on the solid half of the
  // pane and x = 20 on the empty one.
  scene.instances[0].texture = painted(16, [](unsigned x, unsigned) { return Color{255, 0, 0, x < 8 ? 255 : 0}; });
  const Picture picture = stage.draw(scene, from_above(middle, 120));
  EXPECT_TRUE(reddish(picture.at(middle + Vec3{-20, 20, 0})));
  EXPECT_FALSE(reddish(picture.at(middle + Vec3{20, 20, 0})));
  EXPECT_LT(picture.at(middle + Vec3{-20, 0, 20}).light(), picture.at(middle + Vec3{20, 0, 20}).light() - 30);
}

TEST(RenderSurfaces, MapsOfAMaterialTiltDarkenAndGlow) {
  Stage stage(64, 64);
  const auto floor_with = [&](const Material& material) {
    Scene scene = physical_scene();
    scene.cast_shadows = false;
    scene.terrain_material = std::make_shared<Material>(material);
    return stage.draw(scene, from_above(middle, 100)).at(middle);
  };
  const Color bare = floor_with({});
  // A channel c stands for c / 255 * 2 - 1, so 40 and 215 are about -0.69 and 0.69: the normal
  // tilts by 45 degrees along -x and meets the sun head on. With 215 in red it tilts the other way
  // and stands at a right angle to the light.
  EXPECT_GT(floor_with({.normal_map = plain({40, 128, 215, 255})}).light(), bare.light() + 8);  // towards the sun
  EXPECT_LT(floor_with({.normal_map = plain({215, 128, 215, 255})}).light(), bare.light() - 30);
  EXPECT_LT(floor_with({.orm_map = plain({0, 255, 0, 255})}).light(), bare.light() - 8);
  EXPECT_TRUE(greenish(floor_with({.emissive_map = plain({0, 255, 0, 255})})));
  EXPECT_TRUE(bluish(floor_with({.base_color_map = plain({0, 0, 255, 255})})));
  // Values that are not finite or out of range must fall back so that the floor looks as it does
  // with a default material.
  EXPECT_EQ(floor_with({.base_color = {NAN, 7, INFINITY, 1}, .metallic = NAN, .roughness = NAN}), bare);

  const auto halves = painted(8, [](unsigned x, unsigned) { return Color{x < 4 ? 255 : 0, x < 4 ? 0 : 255, 0, 255}; });
  // The middle of the floor has u = 0.5, and the offset makes it 1.25. Clamped, that reads the
  // green right edge; repeated, it is 0.25, in the red half.
  EXPECT_TRUE(greenish(floor_with({.base_color_map = halves, .uv_offset = {0.75f, 0}})));
  EXPECT_TRUE(reddish(floor_with({.base_color_map = halves, .uv_offset = {0.75f, 0}, .repeat = true})));
}

TEST(RenderSurfaces, ContactOcclusionDarkensOnlyCorners) {
  Stage stage;
  Scene scene = physical_scene();
  scene.cast_shadows = false;
  // Without sunlight only the sky's light is left, which is the part that contact occlusion
  // darkens.
  scene.sun_color = {};
  scene.sky_color = {1, 1, 1};
  scene.instances = {pane(middle + Vec3{0, 10, 0}, {40, 20}, {0.6f, 0.6f, 0.6f, 1})};
  for (const Camera& camera : {from_above(middle, 50), eye_at(middle + Vec3{10, 25, 40}, middle)}) {
    scene.ambient_contact = false;
    const Picture open = stage.draw(scene, camera);
    scene.ambient_contact = true;
    const Picture occluded = stage.draw(scene, camera);
    // The pane stands on the floor at z = 0. A point 0.8 before its foot must darken, while one 15
    // away must not change at all.
    EXPECT_LT(occluded.at(middle + Vec3{0, 0, 0.8f}).light(), open.at(middle + Vec3{0, 0, 0.8f}).light() - 8);
    EXPECT_EQ(occluded.at(middle + Vec3{0, 0, 15}), open.at(middle + Vec3{0, 0, 15}));
  }
}

TEST(RenderSurfaces, LayeredTerrainHasRockOnSlopesAndDustAndGravelOnThePlain) {
  Stage stage;
  const Picture picture = stage.draw(layered_scene(), from_above(middle, 160));
  // The hill is 25 high at this distance of 40, halfway down its slope; the next point, 80 out, is
  // on the plain.
  EXPECT_TRUE(reddish(picture.at(middle + Vec3{0, 25, 40})));
  EXPECT_FALSE(reddish(picture.at(middle + Vec3{0, 0, 80})));
  EXPECT_GT(picture.count(greenish), 10000);
  EXPECT_GT(picture.count(bluish), 1000);
  const auto dust = [&](bool bright) {
    return picture.count([&](Color c) { return greenish(c) && (c.g > 200) == bright; });
  };
  // The chequers have strengths of 130 and 220, so lit dust falls on both sides of 200. A texture
  // smeared to one colour would leave one of the counts near zero.
  EXPECT_GT(std::min(dust(true), dust(false)), 3000) << "the texture is not seen";
}

TEST(RenderSurfaces, TerrainLayersHaveTheirOwnNormalAndOcclusionMaps) {
  Stage stage(64, 64);
  const auto floor_with = [&](Color normal, Color orm) {
    auto layers = std::make_shared<TerrainLayers>();
    // All layers get the same maps, so the result does not depend on how the blend weighs them.
    layers->albedo_maps.fill(plain({150, 150, 150, 255}));
    layers->normal_maps.fill(plain(normal));
    layers->orm_maps.fill(plain(orm));
    Scene scene = physical_scene();
    scene.cast_shadows = false;
    scene.terrain_material = std::make_shared<Material>(Material{.terrain_layers = layers});
    return stage.draw(scene, from_above(middle, 100)).at(middle).light();
  };
  // A level normal and a fully open red channel, which holds the occlusion; the last check changes
  // red alone.
  const Color level{128, 128, 255, 255}, open{255, 255, 0, 255};
  const int bare = floor_with(level, open);
  EXPECT_GT(floor_with({40, 128, 215, 255}, open), bare + 8);
  EXPECT_LT(floor_with({215, 128, 215, 255}, open), bare - 30);
  EXPECT_LT(floor_with(level, {0, 255, 0, 255}), bare - 8);
}

TEST(RenderSurfaces, TheCachedTerrainBlendEqualsTheComputedOne) {
  Stage stage;
  Scene scene = layered_scene();
  // Without light and shadow the pictures compare the blend itself.
  scene.lighting = scene.cast_shadows = false;
  scene.cached_terrain_blend = true;
  const Picture cached = stage.draw(scene, from_above(middle, 160));
  EXPECT_EQ(stage.statistics().cached_terrain_draws, 1u);
  // The second frame of the same scene must find its mesh already on the device.
  stage.draw(scene, from_above(middle, 160));
  EXPECT_EQ(stage.statistics().mesh_bytes_uploaded, 0u);

  // The same ground is now drawn as an instance. Moving the mesh out leaves the scene without
  // terrain, so it is not drawn twice. The shift of 1e-20 makes the matrix differ from the
  // identity but is lost when added to coordinates of this size.
  scene.instances = {{.mesh = std::move(scene.terrain_mesh),
                      .model = translation({1e-20f, 0, 0}),
                      .material = scene.terrain_material}};
  const Picture computed = stage.draw(scene, from_above(middle, 160));
  EXPECT_EQ(stage.statistics().cached_terrain_draws, 0u);
  // Makes sure that the comparison below is not between two empty pictures.
  EXPECT_GT(cached.count(bluish), 1000);
  EXPECT_LT(differing(cached, computed, 6), 50);
}

TEST(RenderSurfaces, ConstructionBandsReplaceTheSurfaceByHeight) {
  Stage stage;
  for (const bool physical : {false, true}) {
    Scene scene = unlit_scene();
    scene.physical = physical;
    scene.instances = {pane({0, 6, 0}, {20, 12}, {0, 0, 1, 1})};
    // A reference into the instance, so later changes reach the scene; it holds only while the
    // list of instances is not resized.
    BuildEffect& effect = scene.instances[0].build_effect;
    effect = {
        .construction_parameters = {5, 0, 0, 1}, .construction_below = {1, 0, 0, 1}, .construction_band = {0, 1, 0, 1}};
    const Camera camera = eye_at({0, 6, 14}, {0, 6, 0});
    const Picture picture = stage.draw(scene, camera);
    // The pane reaches from y = 0 to 12. With x at 5 the band must start between 0.5 and 1.3 and
    // end between 4.7 and 5.3, with the pane's own blue above it.
    EXPECT_TRUE(reddish(picture.at({0, 0.5f, 0}))) << physical;
    EXPECT_TRUE(greenish(picture.at({0, 1.3f, 0}))) << physical;
    EXPECT_TRUE(greenish(picture.at({0, 4.7f, 0}))) << physical;
    EXPECT_TRUE(bluish(picture.at({0, 5.3f, 0}))) << physical;

    // Lowering x by 2 takes the foot of the band below the pane's bottom edge at 0, so no red part
    // is left.
    effect.construction_parameters.x = 3;
    effect.construction_above = {0, 0, 0, 0};  // not there yet
    const Picture early = stage.draw(scene, camera);
    EXPECT_EQ(early.count(reddish) + early.count(bluish), 0) << physical;
    EXPECT_TRUE(greenish(early.at({0, 0.5f, 0}))) << physical;
  }
}

TEST(RenderSurfaces, HiddenCellsShowNothingAndHalfSeenOnesAreGrey) {
  Stage stage;
  // The centres of columns 0, 1 and 2 of the grid, whose cells are 64 wide and hold 0, 128 and
  // 255.
  const Vec3 hidden{32, 0, 128}, half{96, 0, 128}, seen{160, 0, 128};
  // 0 is the classic path, 1 the physical one and 2 the physical one with an atmosphere.
  for (const int path : {0, 1, 2}) {
    Scene scene = physical_scene();
    scene.physical = path > 0;
    scene.atmosphere = path > 1;
    scene.cloud_cover = 0;
    scene.terrain_texture = plain({40, 200, 40, 255});
    scene.visibility_width = scene.visibility_height = 4;
    scene.visibility_cell_size = 64;
    for (int row = 0; row < 4; ++row) scene.visibility.insert(scene.visibility.end(), {0, 128, 255, 255});
    const Picture bare = stage.draw(scene, from_above(middle, 160));
    EXPECT_TRUE(greenish(bare.at(seen))) << path;
    EXPECT_LT(bare.at(half).g, bare.at(seen).g - 20) << path;
    // Column 1 runs from 64 to 128, so both places are 4 inside its edges. Blending between
    // neighbouring cells would make them differ from its centre.
    for (const float beside : {68.0f, 124.0f})
      EXPECT_NEAR(bare.at({beside, 0, 128}).light(), bare.at(half).light(), 5) << path << ": a cell ends at its edge";
    // Grey means less colour and not only less light: the gap between green and red must shrink to
    // under half.
    EXPECT_LT(bare.at(half).g - bare.at(half).r, (bare.at(seen).g - bare.at(seen).r) / 2) << path;
    if (scene.atmosphere) {
      EXPECT_GT(bare.at(hidden).light(), 60) << "haze, not black";
      EXPECT_FALSE(greenish(bare.at(hidden)));
    } else {
      EXPECT_EQ(bare.at(hidden), (Color{0, 0, 0, 255})) << path;
    }

    // Neither a unit nor its shadow nor its light gives away a hidden cell.
    scene.instances = {{.mesh = ball(10), .model = translation(hidden + Vec3{15, 70, 0}), .tint = {1, 0, 0, 1}}};
    scene.point_lights[0] = {hidden + Vec3{0, 20, 0}, 400, {0, 0, 9}};
    scene.point_light_count = 40;
    EXPECT_EQ(differing(bare, stage.draw(scene, from_above(middle, 160))), 0) << path;

    scene.point_lights[0].position = seen + Vec3{0, 20, 0};
    const Picture lit = stage.draw(scene, from_above(middle, 160));
    EXPECT_GT(lit.at(seen).b, bare.at(seen).b + 40) << path;
    // The light is only 64 away from this point, well within its reach, yet a half-seen cell must
    // not show it.
    EXPECT_EQ(lit.at(half), bare.at(half)) << path;
  }
}

TEST(RenderSurfaces, TranslucentPanesAreBlendedFromTheBack) {
  Stage stage(64, 64);
  const auto seen_through = [&](float red_depth, float green_depth) {
    Scene scene = unlit_scene();
    // The eye is at z = 10 looking along -z, so the pane with the smaller depth is the nearer one
    // and must be blended last.
    scene.instances = {pane({0, 0, -red_depth}, {9, 9}, {1, 0, 0, 0.5f}),
                       pane({0, 0, -green_depth}, {9, 9}, {0, 1, 0, 0.5f})};
    for (Instance& instance : scene.instances) instance.translucent = true;
    return stage.draw(scene, eye_at({0, 0, 10}, {})).at(30, 20);
  };
  EXPECT_TRUE(reddish(seen_through(1, 2)));
  EXPECT_TRUE(greenish(seen_through(2, 1)));
  // At equal depths green comes later in the scene, so it is blended over red.
  EXPECT_TRUE(greenish(seen_through(1, 1))) << "equal depths keep the scene's order";
  // Green lies behind: half of it reaches the black ground's picture, and red then covers half of
  // that, 255 * 0.5 * 0.5 = 64.
  EXPECT_NEAR(seen_through(1, 2).g, 64, 2);
}

TEST(RenderSurfaces, MoreSamplesChangeOnlyEdges) {
  Stage stage;
  for (const bool physical : {false, true}) {
    Scene scene = unlit_scene();
    scene.physical = physical;
    scene.instances = {{.mesh = ball(40)}};
    const Picture rough = stage.draw(scene, from_above({}, 100));
    scene.sample_count = 6;
    const Picture smooth = stage.draw(scene, from_above({}, 100));
    EXPECT_EQ(stage.statistics().requested_samples, 6u);
    // A request for 6 samples is served with 4.
    EXPECT_EQ(stage.statistics().active_samples, 4u);
    EXPECT_EQ(stage.statistics().target_allocations, physical ? 3u : 2u);
    EXPECT_GT(differing(rough, smooth, 8), 100);
    // The ball's outline has a radius of 40 / 100 * 180 = 72 pixels and so is about 450 pixels
    // long. Between 100 and 800 changed pixels fits a change along that line and not across the
    // surface.
    EXPECT_LT(differing(rough, smooth, 1), 800);
  }
}

}  // namespace
}  // namespace kry::render::test
