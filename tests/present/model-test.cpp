// Models from their faces to whole units on the screen.
#include <gtest/gtest.h>

#include <random>

#include "data/legacy-defs.h"
#include "present/model/build-effect.h"
#include "present/model/shadows/model-shadows.h"
#include "present/model/shadows/shadow-table.h"
#include "present/model/textures/textured-quads.h"
#include "test-model.h"

namespace zq::present::model {
namespace {

// A screen of 120 by 100 with one unit in its middle, on flat ground at height 0. The renderer
// points at the world inside the same object, so a Scene must stay where it was made.
struct Scene {
  ModelDisplay display;
  DisplayScope scope;
  World world;
  ModelRenderer renderer;
  SurfaceBuffer screen = create_surface(120, 100);
  test::TestUnit barge;

  Scene() {
    build_model_display(display, test::cube_palette());
    // The display has to be built before it is entered, and the destructor leaves it again so that
    // the next test starts without it.
    scope = enter_display(&display);
    renderer.world = &world;
    renderer.origin_x = renderer.origin_y = 0;
    renderer.display_flags = display_shadows | display_silhouettes | display_shaded;
    renderer.ground_height = [](void*, const FixedVec3&) { return 0; };
    barge.unit.x = 60 << 16;
    barge.unit.z = 50 << 16;
    barge.unit.state_flags = unit_state::structure;
  }
  ~Scene() { leave_display(scope); }

  void draw() {
    // Colour 100 is the background, so count(100) tells how many pixels nothing was drawn on.
    std::fill(screen.storage.begin(), screen.storage.end(), u8{100});
    // Tests change piece flags directly between draws; this notes such changes before the drawing
    // decides whether it can keep its image.
    note_piece_changes(barge.ref());
    draw_linked_model(renderer, &screen.surface, barge.ref(), false);
  }
  u8 at(i32 x, i32 y) const { return screen.storage[std::size_t(y * 120 + x)]; }
  std::size_t count(u8 colour) const {
    return static_cast<std::size_t>(std::count(screen.storage.begin(), screen.storage.end(), colour));
  }
};

TEST(TexturedQuads, StretchAPictureOverFourCorners) {
  auto texture = create_sprite(2, 2);
  texture.storage = {1, 2, 3, 4};
  // Assigning the list may give the vector new memory, so the sprite's pointer is set again.
  texture.sprite.pixels = texture.storage.data();
  auto to = create_surface(5, 5);
  // The same square in both directions. The reversed one faces away and draws nothing.
  const PolygonVertex corners[]{{0, 0}, {4, 0}, {4, 4}, {0, 4}}, reversed[]{{0, 0}, {0, 4}, {4, 4}, {4, 0}};
  texture_quad(&to.surface, &texture.sprite, reversed);
  EXPECT_EQ(to.storage, std::vector<u8>(25));
  texture_quad(&to.surface, &texture.sprite, corners);
  EXPECT_EQ(test::text_of(to.surface), "1111.\n1111.\n1111.\n1111.\n.....\n") << "the far corners are never reached";
  // Two texture pixels spread over four columns: columns 0 and 1 take the first, 2 and 3 the
  // second. The fifth row and column belong to the far edge and stay free.
  const TexturePoint points[]{{0, 0}, {2, 0}, {2, 2}, {0, 2}};
  texture_quad(&to.surface, &texture.sprite, corners, points);
  EXPECT_EQ(test::text_of(to.surface), "1122.\n1122.\n3344.\n3344.\n.....\n");
  const TexturePoint outside[]{{-900, -900}, {900, -900}, {900, 900}, {-900, 900}};
  texture_quad(&to.surface, &texture.sprite, corners, outside);  // reads nothing behind the texture
}

TEST(TexturedQuads, MindDepth) {
  Scene scene;
  auto target = create_two_plane_sprite(5, 4);
  // Depth rises from 90 to 110 over five columns, four per column. Column 2 has 98 and loses
  // against the 100 already there; column 3 has 102, is drawn and leaves its depth in the plane.
  std::fill_n(target.sprite.plane, 20, u8{100});
  u8 white = 215;
  Sprite texture;
  texture.width = texture.height = 1;
  texture.pixels = &white;
  const ShadedVertex corners[]{{0, 0, 90, 15}, {5, 0, 110, 15}, {5, 4, 110, 15}, {0, 4, 90, 15}};
  texture_shaded_depth_quad(target.sprite, &texture, corners);
  EXPECT_EQ(target.sprite.pixels[2], 0);
  EXPECT_EQ(target.sprite.pixels[3], scene.display.context.shade_table[15 * 256 + 215]);
  EXPECT_EQ(target.sprite.plane[3], 102);
  EXPECT_EQ(target.sprite.pixels[4], 0) << "the last column stays free";
  EXPECT_EQ(target.sprite.pixels[18], 0) << "and the last row";
}

TEST(ModelLibrary, KeepsModelsAsLongAsTheirOwners) {
  test::TestUnit barge;
  const PreparedModel* prepared = barge.ref().prepared;
  EXPECT_EQ(prepare_model(barge.library, barge.model), prepared);
  EXPECT_EQ(release_expired_models(barge.library), 0u);
  const auto* gone = barge.model.get();
  // The instance shares the model too, so both owners have to let go before it expires.
  barge.instance = {};
  barge.model.reset();
  // The pointer is stale by now and serves only as a key. The model is no longer found even before
  // its entry is released.
  EXPECT_EQ(find_prepared_model(barge.library, gone), nullptr);
  EXPECT_EQ(release_expired_models(barge.library), 1u);
  EXPECT_THROW(prepare_model(barge.library, nullptr), std::invalid_argument);
}

TEST(ModelLibrary, FindsTexturesAndTheirFrames) {
  formats::gaf::Sequence moving;
  moving.flags = 1;
  moving.frames.resize(2);
  for (auto& frame : moving.frames) frame.duration = 1;
  // The library will point at these pixels and at the sequence, so both are declared before the
  // unit and outlive it.
  u8 pixels[]{1, 2};
  test::TestUnit unit;
  auto& textures = unit.library.textures.entries;
  for (const char* name : {"wheel", "emblem"}) {
    textures[name].sequence = &moving;
    for (u8& pixel : pixels) {
      Sprite& frame = textures[name].frames.emplace_back();
      frame.width = frame.height = 1;
      frame.pixels = &pixel;
    }
  }
  // A logo picks its frame by the number passed in and not by time: 1 gives the second frame, and
  // 2 is past the end and gives null. Other textures ignore that number, as the 9 below shows.
  textures["emblem"].logo = true;
  formats::objects3d::Model model;
  // The first faces of the three boxes are primitives 0, 5 and 10. "Wheel" must find "wheel", and
  // "none" has no texture.
  model.objects.push_back(test::object_of(
      "box", {{0, 1, 0, 1, 0, 1, 5, "Wheel"}, {0, 1, 2, 3, 0, 1, 5, "emblem"}, {0, 1, 4, 5, 0, 1, 5, "none"}}));
  const auto owner = std::make_shared<const formats::objects3d::Model>(std::move(model));
  const PreparedObject& object = prepare_model(unit.library, owner)->objects[0];
  // Looks a face up by its number in the model rather than by its place in the prepared list. The
  // number must exist, as the end is not checked.
  const auto face = [&](u32 primitive) {
    return *std::find_if(object.primitives.begin(), object.primitives.end(),
                         [&](const PreparedPrimitive& other) { return other.primitive == primitive; });
  };
  EXPECT_EQ(*primitive_texture(face(0), false, 9)->pixels, 1);
  EXPECT_EQ(*primitive_texture(face(5), false, 1)->pixels, 2);
  EXPECT_EQ(primitive_texture(face(5), false, 2), nullptr);
  // Without its texture the face is drawn flat in a colour of its own.
  EXPECT_EQ(face(10).colour, 209);
  EXPECT_TRUE(face(10).flags & primitive_flat);
  step_texture_animations(unit.library);
  EXPECT_EQ(*primitive_texture(face(0), false, 9)->pixels, 2);
  // The second argument asks for the first frame whatever the animation has reached.
  EXPECT_EQ(*primitive_texture(face(0), true, 9)->pixels, 1);
}

TEST(ModelImages, TheNearerPieceShowsWithAnyOptions) {
  for (const u16 options : std::initializer_list<u16>{0, display_antialiased, display_shaded}) {
    Scene scene;
    scene.renderer.display_flags = options;
    scene.draw();
    // The middle of the cabin's roof, 19 units up.
    const u8 roof = scene.at(60, 50 - 9 + 3);
    // 30 and 215 are the two colours of the chequers. Shading may turn them into others, so there
    // only the deck's 187 is ruled out.
    EXPECT_TRUE(roof == 30 || roof == 215 || (options & display_shaded)) << options << ": " << int(roof);
    EXPECT_NE(roof, 187) << "the deck below it";
    EXPECT_GT(120u * 100 - scene.count(100), 1000u);
  }
}

TEST(ModelImages, AreBuiltAnewOnlyWhenSomethingShows) {
  Scene scene;
  // The unit starts as something other than a structure, with heading 0.
  scene.barge.unit.state_flags = 0;
  const ModelState& state = scene.barge.state;
  scene.draw();
  scene.draw();
  EXPECT_EQ(state.image_generation, 1u);
  scene.barge.unit.heading = 7;
  scene.draw();
  EXPECT_EQ(state.image_generation, 1u) << "a turn that nobody sees";
  // From heading 0 a turn of 7 keeps the image and a turn of 8 builds a new one.
  scene.barge.unit.heading = 8;
  scene.draw();
  EXPECT_EQ(state.image_generation, 2u);
  scene.barge.instance.pieces[1].flags &= ~sim::model_runtime::piece_visible;
  scene.draw();
  EXPECT_EQ(state.image_generation, 3u);
  // This leaves the piece visible but no longer cached, so the image is built once more without
  // it.
  scene.barge.instance.pieces[2].flags = sim::model_runtime::piece_visible;
  scene.draw();
  EXPECT_EQ(state.image_generation, 4u);
  scene.barge.instance.pieces[2].turn.y = 9000;
  // The new turn is applied only when the transforms are marked as out of date.
  scene.barge.instance.transforms_dirty = true;
  scene.draw();
  EXPECT_EQ(state.image_generation, 4u) << "moving pieces are no part of it";
}

TEST(ModelImages, AreThereAsSoonAsAUnitIsFinished) {
  for (const u32 building : {0u, u32{unit_state::structure}})
    for (const u8 keeps_depth : {0, 1}) {
      Scene scene;
      scene.barge.unit.state_flags = building;
      scene.barge.unit.state_flags2 = keeps_depth;
      scene.barge.unit.build_remaining = 0.5f;
      scene.draw();
      // Two draws while half built let the unit settle, so nothing but the end of building can
      // cause the image.
      scene.draw();
      scene.barge.unit.build_remaining = 0;
      scene.draw();  // it stands still and turns nothing
      EXPECT_NE(scene.barge.state.image.sprite.pixels, nullptr) << building << ' ' << int(keeps_depth);
    }
}

TEST(ModelShadows, LieBesideTheUnitAndNeverOnIt) {
  Scene scene;
  scene.draw();
  // The screen is moved out to keep the first picture, so a new one must be made before the next
  // draw fills it.
  const SurfaceBuffer with = std::move(scene.screen);
  scene.screen = create_surface(120, 100);
  scene.renderer.display_flags = display_shaded;
  // Dropping the state throws the cached image away, so the second picture is built from nothing
  // and without shadows.
  scene.barge.state = {};
  scene.barge.state.transforms_dirty = true;
  scene.draw();
  std::size_t darker = 0;
  for (std::size_t i = 0; i < with.storage.size(); ++i) {
    // Where the pictures differ there is a shadow. That place must be bare ground in the picture
    // without one, and must hold ground colour 100 mixed with black, from row 0 of the table.
    if (with.storage[i] == scene.screen.storage[i]) continue;
    ++darker;
    ASSERT_EQ(scene.screen.storage[i], 100) << "a shadow on the unit itself";
    ASSERT_EQ(with.storage[i], scene.display.context.alpha_table[100]);
  }
  EXPECT_GT(darker, 100u);
}

TEST(ShadowTable, WeakensOnlyTheMarkedRows) {
  Scene scene;
  ShadowTable shadows;
  ColourMarks marks{};
  marks[0] = true;
  // Level 64 is full strength, which needs no table of its own.
  EXPECT_EQ(shadows.prepare(scene.display, 64, marks), nullptr);
  const u8* table = shadows.prepare(scene.display, 32, marks);
  ASSERT_TRUE(table);
  EXPECT_EQ(shadows.prepare(scene.display, 32, marks), table);
  EXPECT_EQ(shadows.builds(), 1u);
  const u8* full = scene.display.context.alpha_table;
  // Row 0 is marked, so white under a half-strength shadow stays brighter than under a full one.
  // Row 5 is not marked and keeps its entries.
  EXPECT_GT(scene.display.palette[table[215]].red, scene.display.palette[full[215]].red);
  EXPECT_EQ(table[5 * 256 + 7], full[5 * 256 + 7]);
  // The level is the strength times 64, rounded down: 0.99 gives 63. A strength of 0.25 would give
  // 16 but counts as no shadow.
  EXPECT_EQ(shadow_level(0.5f), 32);
  EXPECT_EQ(shadow_level(0.25f), 0);
  EXPECT_EQ(shadow_level(0.99f), 63);
}

TEST(BuildEffect, StagesRunFromTheGroundToTheTop) {
  const struct {
    f32 stage;
    i32 threshold;
  } cases[] = {{255, 255}, {236, 12}, {235, 255}, {201, 7}, {200, 0}, {116, 252}, {31, 252}, {30, 255}};
  for (const auto& c : cases) {
    Unit unit;
    // The stage is the remaining part times 255. The added 0.01 keeps rounding from dropping it to
    // the stage below, which matters at the edges: 201 gives 7 but 200 gives 0.
    unit.build_remaining = (c.stage + 0.01f) / 255;
    EXPECT_EQ(build_effect_bands(0, unit).threshold, c.threshold) << c.stage;
  }
  EXPECT_FALSE(build_effect_bands(0, Unit{}).active);
  // The first call only sets the start. Ten ticks at 0.5 then give 5, and three more give 6.5,
  // shown as 6; the fraction is kept between calls.
  BuildPulseClock clock;
  EXPECT_EQ(advance_build_pulse(clock, 10, 0.5f), 0);
  EXPECT_EQ(advance_build_pulse(clock, 20, 0.5f), 5);
  EXPECT_EQ(advance_build_pulse(clock, 23, 0.5f), 6);
  EXPECT_EQ(advance_build_pulse(clock, 24, 1), 0);
}

TEST(UnitDrawing, WaterHidesWhatIsBelowItFromOthers) {
  Scene scene;
  scene.renderer.display_flags = 0;
  scene.barge.unit.state_flags2 = 1;
  // The sea lies above the whole unit, which stands at height 0. Another player sees nothing of
  // it; its owner sees it through the water.
  scene.world.sea_level = 30;
  scene.barge.unit.player_id = 1;
  scene.draw();
  EXPECT_EQ(scene.count(100), 120u * 100);
  scene.world.viewing_player = 1;
  scene.draw();
  EXPECT_LT(scene.count(100), 120u * 100);
  EXPECT_EQ(scene.count(187), 0u) << "the deck is tinted";
}

// The barge carries another one, 40 units up.
struct LoadedScene : Scene {
  test::TestUnit load;
  Unit units[2];

  LoadedScene() {
    renderer.display_flags = 0;
    world.units = units;
    world.unit_count = 2;
    // A copy of the load's unit, so later changes must go to units[1] and not to load.unit.
    units[1] = load.unit;
    units[1].index = 2;
    units[1].x = 60 << 16;
    units[1].z = 50 << 16;
    units[1].y = 40 << 16;
    units[1].carried_by = {1};
    // Names units[1]. Zero stands for no carried unit, so units[0] is never reached by it.
    barge.unit.first_carried = {1};
    barge.unit.state_flags2 = 1;
    // The pointer goes through void* and is cast back to LoadedScene, so it has to be set from
    // this type and not from the Scene base.
    renderer.host = this;
    renderer.carried_model = [](void* scene, const Unit&) { return static_cast<LoadedScene*>(scene)->load_ref(); };
  }
  // Instance and state stay those of the load, while the unit is the copy in the world's list.
  ModelRef load_ref() {
    ModelRef ref = load.ref();
    ref.unit = &units[1];
    return ref;
  }
};

TEST(UnitDrawing, WhatIsSetDownTurnsItsMovingPiecesAgain) {
  LoadedScene scene;
  scene.load.instance.pieces[2].flags &= static_cast<u16>(~sim::model_runtime::piece_cached);
  // Takes the load off its carrier for one preparation, then puts it back and returns a copy of
  // the image, so later draws cannot change the result.
  const auto image_alone = [&scene] {
    scene.units[1].carried_by = {0};
    prepare_linked_draw(scene.renderer, scene.load_ref(), false);
    scene.units[1].carried_by = {1};
    return scene.load.state.image.storage;
  };
  const std::vector<u8> before = image_alone();
  scene.draw();
  EXPECT_NE(scene.load.state.image.storage, before) << "on its carrier it is drawn whole";
  // Being carried must not leave the whole image behind: set down, the load gets the one without
  // its moving piece again.
  EXPECT_EQ(image_alone(), before);
}

TEST(UnitDrawing, CarriedUnitsRideOnTheirCarrier) {
  LoadedScene scene;
  test::TestUnit& load = scene.load;
  Unit* const units = scene.units;
  scene.draw();
  EXPECT_NE(scene.at(60, 50 - 20 - 26), 100) << "the load, 40 units up";

  // Planned here and drawn there it looks the same.
  const SurfaceBuffer direct = std::move(scene.screen);
  scene.screen = create_surface(120, 100);
  std::fill(scene.screen.storage.begin(), scene.screen.storage.end(), u8{100});
  ModelDrawPlan plan;
  plan_model_draw(scene.renderer, scene.barge.ref(), plan);
  ASSERT_EQ(plan.carried.size(), 1u);
  ModelRenderer other;
  // The second renderer takes over only the settings; everything about this draw has to come from
  // the plan.
  copy_renderer_settings(scene.renderer, other);
  draw_planned_model(other, &scene.screen.surface, scene.barge.ref(), 0, 0, true, plan);
  EXPECT_EQ(direct.storage, scene.screen.storage);

  // Wherever in a pixel the two stand and however they are turned, the load shows.
  const Unit placed = units[1];
  // The fixed seed gives the same hundred placements in every run, so a failing round can be
  // repeated.
  std::minstd_rand random{1};
  for (i32 draw = 0; draw < 100; ++draw) {
    // 65,536 is one whole unit of the fixed-point position, so the random part moves the load by
    // less than one.
    units[1].x = placed.x - (20 << 16) + i32(random() % 65'536);
    units[1].z = placed.z + i32(random() % 65'536);
    scene.barge.unit.x = placed.x + i32(random() % 65'536);
    units[1].heading = u16(random());
    load.state.transforms_dirty = true;
    // Each round is drawn first without the load and then with it, in the same place. The load
    // must cover some background that the carrier alone leaves free.
    scene.barge.unit.first_carried = {0};
    scene.draw();
    const std::size_t free_without = scene.count(100);
    scene.barge.unit.first_carried = {1};
    scene.draw();
    ASSERT_LT(scene.count(100), free_without) << draw;
  }

  // The load now names itself as the next one, and the draw has to come to an end all the same.
  units[1].next_carried = {1};  // a damaged chain
  scene.draw();
}

}  // namespace
}  // namespace zq::present::model
