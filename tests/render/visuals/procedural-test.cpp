// Effects, scenery and projectiles: what they add to a scene, and what they decline.
#include "render/packs/damage.h"
#include "render/scene/mesh-measures.h"
#include "render/scene/near.h"
#include "render/visuals/effects.h"
#include "render/visuals/projectiles.h"
#include "render/visuals/scenery.h"
#include "render/visuals/shape-random.h"

namespace kry::render {
namespace {

using enum EffectKind;
using testing::ElementsAre;

// Each sprite stands at {40, 0, 8} and has the same sizes, so the tests differ only in name,
// frame, role and velocity. The place returns as the last column of the model matrix checked
// further down.
VfxSource sprite(std::string_view name, std::uint32_t frame, VfxRole role = VfxRole::none, Vec3 velocity = {}) {
  return effect_source(name, frame, 11, 512, 256, 256, 128, {40, 0, 8}, velocity, -1, role);
}

// Each call gets a scene and a CinematicVfx of its own, so no limit or count carries over. The
// scene has to be physical, because append declines otherwise; its answer is ignored here, so a
// declined sprite shows as an empty list.
std::vector<EffectKind> volumes_of(const VfxSource& source, const VfxOptions& options = {.explosion_sparks = 2}) {
  Scene scene{.physical = true};
  CinematicVfx{options}.append(scene, source);
  std::vector<EffectKind> kinds;
  for (const Instance& instance : scene.instances) kinds.push_back(instance.material->volume_kind);
  return kinds;
}

// Positive when the faces of a closed shape look outwards.
double volume(const Mesh& mesh) {
  double sum = 0;
  // Each triangle and the origin span a tetrahedron of signed volume, and over a closed shape the
  // parts outside cancel. The vertices are read in threes without the indices, so the mesh must
  // store three vertices of its own for each triangle.
  for (std::size_t k = 0; k < mesh.vertices.size(); k += 3)
    sum += dot(mesh.vertices[k].position, cross(mesh.vertices[k + 1].position, mesh.vertices[k + 2].position)) / 6;
  return sum;
}

TEST(ShapeRandom, GivesThePublishedNumbers) {
  // These are the first output of SplitMix64 for seed 0 and the 64-bit FNV-1a hash of "a". The
  // effect seed is the top 24 bits of that first output, 0xE220A8, times 2^-24, about 0.883; a
  // float holds 24 bits exactly, so equality can be asked for.
  EXPECT_EQ(ShapeRandom{0}.next(), 0xE220A8397B1DCDAF);
  EXPECT_EQ(name_seed("a"), 0xAF63DC4C8601EC8C);
  EXPECT_EQ(cinematic_effect_seed(0, 1), 0xE220A8 * 0x1p-24f);
}

TEST(CinematicEffects, ASpriteBecomesVolumesByItsNameOrRole) {
  // The two sparks come from the helper's default options. By frame 7 they are gone and smoke has
  // joined, and the lower-case name is recognised as well.
  EXPECT_THAT(volumes_of(sprite("EXPLODE2", 0)), ElementsAre(explosion, spark, spark));
  EXPECT_THAT(volumes_of(sprite("explode2", 7)), ElementsAre(explosion, smoke));
  // Here the role smoke wins over a name that speaks of fire, while below the names h2oboom2 and
  // shadow win over their roles.
  EXPECT_THAT(volumes_of(sprite("fire2", 0, VfxRole::smoke)), ElementsAre(smoke, smoke));
  // Nine layers are asked for, but three wisps are what comes out.
  EXPECT_THAT(volumes_of(sprite("smoke 1", 0), {.smoke_layers = 9, .volumetric_smoke = true}),
              ElementsAre(wisp, wisp, wisp));
  EXPECT_THAT(volumes_of(sprite("bolt", 0, VfxRole::energy, {3, 0, 0})), ElementsAre(fire, fire));
  EXPECT_THAT(volumes_of(sprite("h2oboom2", 0, VfxRole::fire)), ElementsAre(water));
  EXPECT_THAT(volumes_of(sprite("shadow", 0, VfxRole::smoke)), ElementsAre());
}

TEST(CinematicEffects, CountsWhatItDoesNotDraw) {
  CinematicVfx effects{{.max_instances = 2}};
  // With cells 32 wide the sprite at x = 40 falls into the second cell, whose value is 229 at
  // first and 230 before the last nuke1.
  Scene scene{.visibility_width = 2, .visibility_height = 1, .visibility_cell_size = 32, .visibility = {255, 229}};
  // False tells the caller that the sprite was not taken over at all. The later calls return true
  // even where they add nothing: after three of them the scene holds two instances, which is also
  // the limit.
  EXPECT_FALSE(effects.append(scene, sprite("nuke1", 0)));
  scene.physical = true;
  EXPECT_TRUE(effects.append(scene, sprite("nuke1", 11)));
  EXPECT_TRUE(effects.append(scene, sprite("nuke1", 0)));
  scene.visibility[1] = 230;
  EXPECT_TRUE(effects.append(scene, sprite("nuke1", 0)));
  EXPECT_THAT(effects.statistics(), testing::FieldsAre(3, 1, 1, 1, 3, 2, 1));
  ASSERT_EQ(scene.instances.size(), 2u);
  EXPECT_EQ(scene.instances[0].model, from_columns({384, 0, 0}, {0, 192, 0}, {0, 0, 384}, {40, 0, 8}));
  EXPECT_EQ(scene.instances[0].vfx_evolution.y, 4095);
  // The limit of two instances counts from begin_frame and not by the size of the scene, so a
  // third instance fits although the first two are still there. It shares their mesh by pointer.
  effects.begin_frame();
  effects.append(scene, sprite("fire1", 0));
  EXPECT_EQ(scene.instances.at(2).mesh, scene.instances[0].mesh);
}

// The seed is worked out from name and position, so features that differ only in place can still
// get different shapes.
ScenerySource feature(std::string_view name, std::string_view description, Vec3 position = {}) {
  return {name, description, position, 2, 2, 0, 64, 48, 32, 40, scenery_occurrence_seed(name, position)};
}

// A single texel carries the alpha, so one value decides whether the whole material counts as
// opaque.
std::shared_ptr<const Material> stone(std::uint8_t alpha = 255) {
  return std::make_shared<Material>(
      Material{.base_color_map = std::make_shared<Texture>(Texture{1, 1, {9, 9, 9, alpha}}), .repeat_length = 48});
}

TEST(Scenery, EveryFamilyIsASmallSolidThatFillsItsSize) {
  // The loop relies on glyph being the last enumerator; a family added after it would go untested.
  for (int family = 0; family <= static_cast<int>(SceneryFamily::glyph); ++family) {
    std::size_t finer = 1500;
    for (unsigned level = 0; level < 3; ++level) {
      SCOPED_TRACE(testing::Message() << "family " << family << ", level " << level);
      const Mesh mesh = scenery_mesh({static_cast<SceneryFamily>(family), 2}, 77, {20, 30, 10}, level);
      // The size {20, 30, 10} is centred on x and z and stands on y = 0, hence x from -10 to 10, y
      // from 0 to 30 and z from -5 to 5.
      EXPECT_THAT(box_of(mesh), testing::FieldsAre(IsAt({-10, 0, -5}), IsAt({10, 30, 5})));
      // The exchange hands back the previous level's triangle count and stores this one, so a
      // coarser level may not have more triangles than the finer one before it. Level 0 is held
      // against 1500.
      EXPECT_LE(mesh.indices.size() / 3, std::exchange(finer, mesh.indices.size() / 3));
      EXPECT_EQ(measure_mesh(mesh, identity(), {1, 1}).abnormal_normals, 0u);
      EXPECT_GT(volume(mesh), 0);
    }
  }
}

TEST(Scenery, AFieldOfRocksSharesFourShapes) {
  SceneryVisuals scenery;
  Scene scene;
  const auto material = stone();
  // A hundred places give a hundred seeds, yet they lead to four meshes: 4 built and 96 found in
  // the cache make up the 100 appends.
  for (float x = 0; x < 100; ++x)
    ASSERT_TRUE(scenery.append(scene, feature("MarsRock38", "Rock", {16 * x, 5, 80}), material));
  EXPECT_EQ(scenery.statistics().meshes_built, 4u);
  EXPECT_EQ(scenery.statistics().cache_hits, 96u);
  // Bounds are given even for a name that append refuses in the loop below.
  EXPECT_THAT(scenery_bounds(feature("marsrock03hit", "Rock")).half_extents, IsAt({14.4f, 3.2f, 14.4f}));
  for (const char* name : {"MarsRock39", "MarsRock00", "marsrock01", "MARSROCK03HIT"})
    EXPECT_FALSE(scenery.append(scene, feature(name, "Rock"), material)) << name;
  // Alpha 254, one step short of opaque, is enough for a refusal.
  EXPECT_FALSE(scenery.append(scene, feature("MarsRock01", "Rock"), stone(254)));

  scenery.clear();
  ScenerySource distinct = feature("MarsRock03", "Rock");
  // Setting the seed directly gives MarsRock03 a mesh for each one, unlike the rocks above that
  // share four. The 289th finds the cache full at 288 and pushes one out.
  for (distinct.seed = 0; distinct.seed < 289; ++distinct.seed) scenery.append(scene, distinct, material);
  EXPECT_EQ(scenery.cache_size(), 288u);
  EXPECT_EQ(scenery.statistics().evictions, 1u);
}

TEST(Scenery, ARegistryTakesThePlaceOfTheBuiltInRules) {
  const Tree world = {{"scenery.tdf",
                       "[World-Scenery]{version=1;[feature:Big "
                       "Tree]{family=tree;variant=07;description=Tree;material=Texture:Leaves;height=128;}}"}};
  SceneryVisuals scenery;
  // An empty string means that the file was accepted.
  const auto configure = [&](const std::filesystem::path& folder) {
    std::string error;
    scenery.configure(folder / "scenery.tdf", error);
    return error;
  };
  const std::string invalid = "scenery feature family, material or variant is invalid";
  // Each row replaces a piece of the good file and names the error that must follow. The first row
  // expects none, so a variant need not have two digits; 65536 is the first number beyond 16 bits.
  expect_refusals(world, "scenery.tdf",
                  {{"07", "8", ""},
                   {"07", "65536", invalid},
                   {"=tree", "=Tree", invalid},
                   {"Leaves", "../a", invalid},
                   {"128", "1e9", "scenery source height is outside its rendered bound"},
                   {"height=128;", "", "scenery feature descriptor is invalid"},
                   {"height", "width", "scenery descriptor contains an unsupported property"},
                   {"Big Tree", "a:b", "scenery identity is not a safe feature name"},
                   {"version=1", "version=01", "scenery registry requires one bounded version 1 block"}},
                  configure);
  expect_cuts_refused(world, "scenery.tdf", configure);
  // The feature's name is matched without regard to case, but its description is not: "tree" finds
  // nothing. The key itself comes back in lower case.
  EXPECT_EQ(scenery.material_key(feature("BIG TREE", "Tree")), "texture:leaves");
  EXPECT_EQ(scenery.material_key(feature("Big Tree", "tree")), "");
  EXPECT_EQ(scenery.material_key(feature("MarsRock01", "Rock")), "");
  Scene scene;
  ASSERT_TRUE(scenery.append(scene, feature("Big Tree", "Tree"), stone()));
  // The registered height of 128 puts the centre at 64, above a feature that stands at the origin.
  EXPECT_THAT(*scene.instances[0].lod_center, IsAt({0, 64, 0}));
  EXPECT_EQ(scene.instances[0].material->uv_scale, (Vec2{0.5f, 0.5f}));
}

TEST(Projectiles, EveryModelFillsItsBox) {
  ProjectileVisuals projectiles;
  Scene scene;
  // In these units 65536 is a length of one and 16384 a quarter turn. The turn brings the offset
  // of 2 along z onto x, so 10 + 2 = 12, while the offset's 1 along x and the point's own 1 cancel
  // out.
  const Mat4 pose = projectile_piece_frame({10, 20, 30}, {.y = 16384}, {65536, 0, 2 * 65536});
  EXPECT_THAT(transform_point(pose, {1, 0, 0}), IsAt({12, 20, 30}));
  for (const std::string_view name : projectile_model_names()) {
    // A model is registered for particular types: the next test sees "bomb" refused with type 1.
    const std::uint8_t type = name == "bomb" ? 6 : name == "dgun" ? 3 : 1;
    // The box is not centred along z, so a mesh that was merely scaled about its origin would not
    // fill it.
    ASSERT_EQ(projectiles.append(scene, {name, type, ProjectilePart::body, {-1, -2, -8}, {1, 2, 5}, pose}),
              ProjectileAppend::appended)
        << name;
    const Mesh& mesh = *scene.instances.back().mesh;
    EXPECT_THAT(box_of(mesh), testing::FieldsAre(IsAt({-1, -2, -8}), IsAt({1, 2, 5}))) << name;
    EXPECT_LE(mesh.indices.size(), 3u * 1024) << name;
    // The box holds 2 * 4 * 13 = 104, so the model must take up about a fifth of it, with its
    // faces outwards.
    EXPECT_GT(volume(mesh), 20) << name;
  }
  int numbered = 0;
  // Counting from 1000 and dropping the first digit keeps the leading zeros, "000" to "999". The
  // sum counts pairs of name and type, so a name supported for two types counts twice.
  for (int number = 1000; number < 2000; ++number)
    for (const std::uint8_t type : {1, 3, 6})
      numbered += projectile_model_supported("Projectile_" + std::to_string(number).substr(1), type);
  EXPECT_EQ(numbered, 52);
}

TEST(Projectiles, SaysWhyAPieceIsRefused) {
  using enum ProjectileAppend;
  using enum ProjectilePart;
  const Vec3 one{1, 1, 1};
  // The exhaust lacks the final true that the propellers carry. One pose is refused for a box with
  // no height, the other for a scale just 0.002 off.
  const std::pair<ProjectileSource, ProjectileAppend> cases[] = {
      {{"bomb", 1, body, {}, one}, unregistered_model},
      {{"missile", 1, propeller, {}, one, identity(), true}, unregistered_part},
      {{"rocket", 1, exhaust, {}, one}, flight_ended},
      {{"rocket", 1, body, {}, {1, 0, 1}}, invalid_pose},
      {{"rocket", 1, body, {}, one, scaling({1.002f, 1, 1})}, invalid_pose},
      {{"Torpedo", 1, propeller, {}, one, identity(), true}, appended},
      {{"projectile_009", 1, propeller, {}, one, translation(one), true}, appended}};
  ProjectileVisuals projectiles;
  Scene scene;
  for (const auto& [source, result] : cases) EXPECT_EQ(projectiles.append(scene, source), result) << source.model;
  ASSERT_EQ(scene.instances.size(), 2u);
  // Model names and poses differ, but both propellers have the same box and share one mesh.
  EXPECT_EQ(scene.instances[0].mesh, scene.instances[1].mesh);
}

}  // namespace
}  // namespace kry::render
