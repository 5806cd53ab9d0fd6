// Scenery and the fragments of a tank in the metal view's scene.
#include "app/drawing/metal/wreckage/wreckage.h"

#include "app/core/options/options.h"
#include "app/drawing/scene/match-models.h"
#include "data/legacy-defs.h"
#include "metal-match.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/orders/routes/unit-movement.h"

using namespace zq;
using namespace zq::app;
namespace render = kry::render;

namespace {

struct MetalWreckage : MetalMatch {
  Wreckage& wreckage() { return state().wreckage.make(); }
  const WorldDrawList& draws() { return match_models(*runtime).draws; }

  // Draws after each single tick, so that the wreckage code sees every step of the flight. A plain
  // ticks() call advances the match without drawing.
  void play(int count) {
    for (int tick = 0; tick < count; ++tick) ticks(1), draw();
  }
  // Waits up to 60 ticks for the first fragments, because they need not appear in the tick of the
  // damage, then plays 8 more so that they have moved and turned by the time a test looks at them.
  void blow_up_a_tank() {
    const u16 tank = spawn("ARMFLASH", 0, 90, 0);
    play(2);
    apply_damage_event(*runtime->match, runtime->match->slots[tank], nullptr, 3000, 1, 0);
    for (int tick = 0; tick < 60 && draws().fragments.empty(); ++tick) play(1);
    ASSERT_FALSE(draws().fragments.empty());
    play(8);
  }
};

}  // namespace

TEST_F(MetalWreckage, FragmentsShowChunksOfTheReplacementWhereTheirFacesFly) {
  blow_up_a_tank();
  const Fragments& fragments = wreckage().fragments;
  EXPECT_EQ(fragments.finished_draws, fragments.fragment_draws);
  EXPECT_FALSE(fragments.statuses.contains("nonrigid-source-frame"));
  u32 chunks = 0;
  for (const FragmentDraw& draw : draws().fragments) {
    const FragmentMesh& kept = fragments.meshes.at(draw.fragment);
    // A fragment without a cell frame has no chunk of the replacement to compare. The count after
    // the loop makes sure that not all of them were skipped here.
    if (!kept.cell_frame) continue;
    const auto& camera = match_models(*runtime).renderer;
    // The draw's position is relative to the camera, so the camera's x and y are added back on the
    // scene's x and z axes to get a point in the world.
    const render::Vec3 place = render::from_fixed(draw.position) +
                               render::Vec3{static_cast<f32>(camera.camera_x), 0, static_cast<f32>(camera.camera_y)};
    const FixedVec3 corner = draw.fragment->vertices[2];
    const auto turned =
        render::from_fixed(sim::model_runtime::rotate_vector({corner.x, corner.y, corner.z}, draw.rotation));
    // The rotation is worked out in the model's axes, whose z runs against that of the scene,
    // hence the minus sign.
    const render::Vec3 wanted = place + render::Vec3{turned.x, turned.y, -turned.z};
    // Looks for an instance of the chunk's mesh whose matrix carries corner 2 of the cell to
    // within 0.1 of the place where corner 2 of the game's own fragment flies. This checks
    // position, rotation and the sign of z in one go.
    EXPECT_TRUE(std::ranges::any_of(state().scene.instances, [&](const render::Instance& shown) {
      return shown.mesh == kept.cell->surfaces[0].mesh &&
             length(render::transform_point(shown.model, kept.cell->corners[2]) - wanted) < 0.1f;
    }));
    ++chunks;
  }
  EXPECT_GT(chunks, 0u);
}

TEST_F(MetalWreckage, TrianglesBecomeSurfacesInTheFinishOfTheirPiece) {
  // The game's tanks have none of their own.
  const MatchContent& content = match_content(*runtime);
  const auto& model = *content.loaded_types[sim::unit_spawn::find_type_index(content.type_names, "ARMFLASH")].model;
  // Cuts the faces of the model's first object to three corners. This has to happen before the
  // tank breaks up, since the fragments are made from these faces.
  for (auto& face : const_cast<formats::objects3d::Model&>(model).objects[0].primitives) face.vertices.resize(3);
  blow_up_a_tank();
  const Fragments& fragments = wreckage().fragments;
  EXPECT_EQ(fragments.surface_fragment_draws, fragments.fragment_draws);
  for (const auto& [fragment, kept] : fragments.meshes) {
    const auto shown = std::ranges::find(state().scene.instances, kept.mesh, &render::Instance::mesh);
    ASSERT_NE(shown, state().scene.instances.end());
    EXPECT_TRUE(shown->material->base_color_map && !shown->texture);
    // A triangle with thickness has one triangle in front, one behind and two for each of its
    // three sides: 2 + 3 * 2 = 8 triangles, or 24 indices.
    EXPECT_EQ(kept.mesh->indices.size(), 3u * (2 + 3 * 2)) << "front, back and three sides";
  }
}

TEST_F(MetalWreckage, WithoutPacksFragmentsAreSlabsAndAreForgottenWhenTheyAreGone) {
  // With no folder for the visuals there is no replacement cell to bind, so the count of unbound
  // cells must equal that of the fragment draws.
  runtime->options.visuals_dir.clear();
  blow_up_a_tank();
  const Fragments& fragments = wreckage().fragments;
  EXPECT_EQ(fragments.statuses.at("unbound-source-cell"), fragments.fragment_draws);
  EXPECT_FALSE(std::get<0>(fragments.receipts.begin()->first).empty()) << "the unit's name";
  for (const auto& [fragment, kept] : fragments.meshes) {
    const auto slab = std::ranges::find(state().scene.instances, kept.mesh, &render::Instance::mesh);
    ASSERT_NE(slab, state().scene.instances.end());
    // Faces flagged as flat have a plain colour and so no texture, while the others must keep
    // theirs.
    EXPECT_EQ(slab->texture == nullptr, (fragment->flags & present::model::primitive_flat) != 0);
  }
  // Each round is nine ticks without drawing and one with, which is why the counter goes up by 10.
  // The drawn tick gives the wreckage its chance to drop meshes whose fragments have gone.
  for (int tick = 0; tick < 3000 && !draws().fragments.empty(); tick += 10) ticks(9), play(1);
  EXPECT_TRUE(fragments.meshes.empty());
}

TEST_F(MetalWreckage, AUnitThatThePackLacksBreaksIntoItsOwnFaces) {
  const MatchContent& content = match_content(*runtime);
  const u16 type = sim::unit_spawn::find_type_index(content.type_names, "ARMFLASH");
  // Changes the name in the unit's definition but not in the list of type names, so
  // blow_up_a_tank() can still spawn it as ARMFLASH while the pack has nothing for HOMEMADE.
  std::strcpy(world().unit_defs[type].unit_name, "HOMEMADE");
  auto& faces = const_cast<formats::objects3d::Model&>(*content.loaded_types[type].model).objects[0].primitives;
  faces[0].vertices = {0, 0, 1};  // no area
  blow_up_a_tank();
  const Fragments& fragments = wreckage().fragments;
  EXPECT_EQ(fragments.statuses.at("unbound-source-cell"), fragments.fragment_draws);
}

TEST_F(MetalWreckage, FeaturesOfTheRegistryAreSolidAndOthersStaySprites) {
  reveal_map();
  std::vector<FeatureDraw*> features;
  visible_features(*runtime, {0, 0, world().width_cells, world().height_cells}, features);
  // Takes a feature from the middle of the list. With an empty list at() throws, and the test
  // fails here instead of reading past the end.
  const FeatureDraw& feature = *features.at(features.size() / 2);
  const render::Vec3 place = scene_point(feature.position);
  FeatureDef& definition = world().feature_defs[feature.feature];
  set_camera(*runtime, {static_cast<i32>(place.x) - 200, static_cast<i32>(place.z) - 200});
  // Draws afresh and returns the billboard flag of each instance whose translation column equals
  // the feature's place exactly. Comparing with a vector of one element therefore also proves that
  // the feature is shown once, not as a solid and a sprite together.
  const auto shown_as_billboard = [&] {
    draw();
    std::vector<bool> found;
    for (const render::Instance& one : state().scene.instances)
      if (render::column(one.model, 3) == place) found.push_back(one.billboard);
    return found;
  };
  EXPECT_EQ(shown_as_billboard(), std::vector{false});
  EXPECT_TRUE(wreckage().scenery.sprite_fallbacks.empty());
  // A changed description is enough to lose the match in the registry, although the name stays the
  // same. The fallback is recorded under both.
  std::strcpy(definition.description, "Something else");
  EXPECT_EQ(shown_as_billboard(), std::vector{true});
  EXPECT_TRUE(wreckage().scenery.sprite_fallbacks.contains({"feature", definition.name, "Something else", 0}));
}

TEST_F(MetalWreckage, EveryKindOfUnitHasAFinishForItsFragments) {
  reveal_map();
  for (const std::string& type : match_content(*runtime).type_names) {
    // Leaves out empty names, names that end in COM and a type whose lookup gives index 0.
    if (type.empty() || type.ends_with("COM") ||
        !sim::unit_spawn::find_type_index(match_content(*runtime).type_names, type))
      continue;
    const u16 victim = spawn(type.c_str(), 1, 600, 300);
    center_camera_on_unit(*runtime, victim);
    play(1);
    apply_damage_event(*runtime->match, runtime->match->slots[victim], nullptr, 20000, 1, 0);
    ASSERT_NO_THROW(play(3)) << type;
    // The next unit is spawned at the same spot, so some time passes first.
    ticks(20);
  }
  const Fragments& fragments = wreckage().fragments;
  EXPECT_EQ(fragments.finished_draws, fragments.fragment_draws);
  // The equality above would also hold with zero on both sides, so this shows that chunks of
  // replacements were really drawn.
  EXPECT_GT(fragments.cell_fragment_draws, 0u);
}
