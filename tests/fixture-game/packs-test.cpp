// The folder `fixture-visuals`, opened with the engine's loaders: it has a sound look for all that the game holds.
#include <gtest/gtest.h>

#include "base/sha256.h"
#include "game.h"
#include "render/packs/terrain-material.h"
#include "render/packs/units/visual-pack.h"
#include "render/packs/world-profile.h"
#include "render/scene/mesh-measures.h"
#include "render/visuals/posing.h"
#include "render/visuals/projectiles.h"
#include "render/visuals/scenery.h"
#include "render/visuals/unit-surfaces.h"
#include "support/places.h"

namespace zq::test {
namespace {

namespace render = kry::render;
namespace tdf = formats::tdf;

// The loaders write their reason into error, which the checks print; it is one string shared by
// all calls of a test.
struct FixturePacks : testing::Test {
  static std::string stem(const std::string& path) { return std::filesystem::path{path}.stem().string(); }

  const std::filesystem::path folder = program_folder() / "fixture-visuals";
  Game game;
  std::string error;
};

// Fragments are painted from such a surface.
bool is_finish(const render::UnitVisualSurface& surface) {
  // All three must hold: a colour map, a lit material and no glow map.
  return surface.material->base_color_map && !surface.material->unlit && !surface.material->emissive_map;
}

// Answers its triangles.
u64 check_mesh(const render::Mesh& mesh) {
  const auto measured = render::measure_mesh(mesh, render::identity(), {1, 1});
  // The three counts are summed, so a single bad triangle or normal of whichever sort fails the
  // mesh.
  EXPECT_EQ(measured.degenerate_triangles + measured.degenerate_texture_triangles + measured.abnormal_normals, 0u);
  return measured.triangles;
}

void check_piece(const render::UnitVisualPiece& piece, const formats::objects3d::Object& object) {
  // Holds in both directions: an object with primitives needs at least one finish, and an object
  // without them must have none.
  EXPECT_EQ(std::ranges::any_of(piece.surfaces, is_finish), !object.primitives.empty());
  if (object.primitives.size() <= 1) return;
  render::BoundsGatherer own, prepared;
  // Begins after the selection primitive, so its vertices do not widen the bounds of the model.
  for (std::size_t k = object.selection_primitive + 1; k < object.primitives.size(); ++k)
    for (const u16 vertex : object.primitives[k].vertices) own.include(render::model_point(object.vertices[vertex]));
  // Both corners of the box of each surface go in, taken from the most detailed level only.
  for (const auto& surface : piece.surfaces)
    prepared.include(surface.meshes[0].min), prepared.include(surface.meshes[0].max);
  EXPECT_LT(length(own.bounds().center - prepared.bounds().center), 1) << "the meshes lie where the model does";
}

TEST_F(FixturePacks, EveryUnitResolvesToSoundMeshes) {
  const auto units = render::UnitVisualPack::open(folder, error);
  ASSERT_TRUE(units) << error;
  const auto materials = render::WorldMaterialPack::open(folder, error);
  ASSERT_TRUE(materials) << error;
  // Fits the material pack to the callback that resolve() expects.
  const auto material = [&](std::string_view key, std::string& reason) { return materials->material(key, reason); };
  for (const char* key : {"default:object", "default:water"}) EXPECT_TRUE(material(key, error)) << key << error;

  const auto definitions = game.list("units", ".fbi");
  // Each definition is resolved below, so with equal counts no look is left over without a unit.
  EXPECT_EQ(units->unit_keys().size(), definitions.size());
  for (const std::string& definition : definitions) {
    SCOPED_TRACE(definition);
    const auto file = game.bytes("objects3d/" + stem(definition) + ".3do");
    const auto model = formats::objects3d::load_3do(file).value;
    // The digest covers the raw bytes of the model file, so a changed model no longer has the
    // signature its look was made for.
    const std::string signature = base::sha256::digest_text(base::sha256::digest_of(file));
    const auto visual =
        units->resolve(render::unit_model_identity(stem(definition), signature, *model), material, error);
    ASSERT_TRUE(visual) << error;
    std::array<double, 3> triangles{};
    for (const auto& piece : visual->pieces) {
      SCOPED_TRACE(piece.name);
      // The identity of a piece is the index of its object in the model.
      check_piece(piece, model->objects[piece.identity]);
      for (const auto& surface : piece.surfaces)
        for (unsigned level = 0; level < 3 && !surface.meshes[level].omitted; ++level)
          triangles[level] += check_mesh(*surface.meshes[level].mesh);
    }
    // The sums are doubles, so this is a true ratio: of 1000 triangles at most 650 may remain here
    // and 200 at the next level. A look without triangles gives 0 / 0, which fails the comparison
    // too.
    EXPECT_LE(triangles[1] / triangles[0], 0.65);
    EXPECT_LE(triangles[2] / triangles[0], 0.2);
    // A last level with nothing in it would meet the limit of 0.2, so it is ruled out here.
    EXPECT_GT(triangles[2], 0);
  }
}

TEST_F(FixturePacks, EveryMapHasGroundsAndEveryFlatFeatureAModel) {
  render::SceneryVisuals scenery;
  ASSERT_TRUE(scenery.configure(folder / "world/scenery.tdf", error)) << error;
  std::map<std::string, render::WorldProfile> profiles;
  for (const std::string& map : game.list("maps", ".tnt")) {
    const auto profile = render::load_world_profile(folder, stem(map), error);
    ASSERT_TRUE(profile) << map << ": " << error;
    // Keyed by the name of the profile, so maps that share one have it checked once below.
    profiles[profile->name] = *profile;
  }
  // at() throws if no map uses this profile, so its presence is checked along with its lack of an
  // atmosphere.
  ASSERT_FALSE(profiles.at("lunar").atmosphere);

  const auto features = game.document("features/all worlds/fxfeatures.tdf");
  for (const auto& [name, profile] : profiles) {
    const auto pack = render::WorldMaterialPack::open(profile.directory, error);
    ASSERT_TRUE(pack) << name << ": " << error;
    EXPECT_TRUE(render::build_terrain_material({2, 2, 16, {0, 0, 0, 9}}, *pack, profile.layers, error))
        << name << ": " << error;
    for (const tdf::Block* feature : std::span{features.root.children, features.root.child_count}) {
      const std::string description = value(feature, "description");
      const render::ScenerySource source{
          .name = feature->name, .description = description, .frame_width = 32, .frame_height = 32};
      render::Scene scene;
      // The two sides must agree: a flat feature, with no object of its own, has to be accepted as
      // scenery, and one that names an object has to be refused.
      EXPECT_EQ(scenery.append(scene, source, pack->material(scenery.material_key(source), error)),
                value(feature, "object").empty())
          << name << ", " << feature->name << ": " << error;
    }
  }
}

TEST_F(FixturePacks, EveryProjectileModelIsKnown) {
  const auto weapons = game.document("weapons/fxweapons.tdf");
  int models = 0;
  for (const tdf::Block* weapon : std::span{weapons.root.children, weapons.root.child_count}) {
    if (value(weapon, "model").empty()) continue;
    // A weapon that gives no rendertype is asked about with 0.
    EXPECT_TRUE(render::projectile_model_supported(value(weapon, "model"), tdf::get_int(weapon, "rendertype", 0)))
        << weapon->name;
    ++models;
  }
  // Makes sure that the loop met a model at all, since a file that names none would otherwise
  // pass.
  EXPECT_GT(models, 0);
}

}  // namespace
}  // namespace zq::test
