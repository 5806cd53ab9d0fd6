// Models on the graphics card: the order of their faces, their textures, water and shadows.
#include <gmock/gmock.h>

#include "../../present/test-model.h"
#include "app/drawing/full-tier/models/model-stage.h"
#include "app/drawing/full-tier/models/plane-order.h"
#include "app/drawing/full-tier/models/quad-strips.h"
#include "app/drawing/full-tier/models/raster-comparison.h"
#include "card-window.h"
#include "data/legacy-defs.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::full;
using testing::ElementsAre;
namespace model = present::model;

namespace {

// Heights run evenly from the left edge to the right one, or from the top to the bottom.
void add_rect(Shape& shape, card::Rect at, i32 first, i32 last, bool downwards = false) {
  // The first corner is the count before the four are added, so this has to come before the loop.
  shape.polygons.push_back(
      {.first_corner = u32(shape.corners.size()), .corner_count = 4, .height = (first + last) / 2});
  // Clockwise from the top left, as y runs downwards; the same order gives each corner its height.
  for (const auto& [right, down] : {std::pair{0, 0}, {1, 0}, {1, 1}, {0, 1}})
    shape.corners.push_back(
        {.x = at.x + right * at.w, .y = at.y + down * at.h, .height = (downwards ? down : right) ? last : first});
}

// The order is that of drawing, the undermost polygon first.
std::vector<u32> order_of(const Shape& shape) {
  std::vector<u32> order;
  find_plane_order(shape, order);
  return order;
}

// The barge in the middle of the window, on grey ground.
struct CardModels : test::CardWindow {
  // The same grey that draw() clears to; an expectation of this colour means that neither model
  // nor shadow touched the pixel.
  static constexpr Rgb3 ground{200, 200, 200};
  // Of the window: the deck at the stern, the roof of the cabin, and where only the shadow falls.
  static constexpr int deck_x = 52, deck_y = 45, roof_x = 58, shade_x = 80, shade_y = 60;

  Palette palette = test::cube_palette();
  model::ModelDisplay display;
  std::unique_ptr<World> world = std::make_unique<World>();
  model::ModelRenderer renderer;
  test::TestUnit barge;
  UnitDef type;
  ModelStage stage;
  WorldDrawList list;

  CardModels() {
    model::build_model_display(display, palette);
    renderer.world = world.get();
    renderer.origin_x = renderer.origin_y = 0;
    renderer.display_flags = model::display_shadows | model::display_silhouettes;
    // Positions are 16.16 fixed point, and 64 is the middle of the 128-pixel window.
    barge.unit.x = barge.unit.z = 64 << 16;
    barge.unit.state_flags2 = 1;  // its picture keeps its depth
    stage.set_palette(palette, 1);
  }

  Rgb3 colour(u8 index) const { return {palette[index].red, palette[index].green, palette[index].blue}; }

  // Plans the copies, emits them into the frame and runs it. The list is emptied at the start and
  // not at the end, and its shadow level outlasts that, so tests set the level beforehand.
  void draw(int copies = 1) {
    clear_world_draws(list);
    const model::DisplayScope scope = model::enter_display(&display);
    for (int i = 0; i < copies; ++i) {
      ModelDraw unit;
      unit.ref = barge.ref();
      // Points to the fixture's own type, so a flag that a test sets there counts from the next
      // draw.
      unit.ref.unit_type = &type;
      model::plan_unit_supersampled(renderer, {}, unit.ref, {0, 0, 127, 127}, false, {}, unit.plan);
      list.add(std::move(unit));
    }
    model::leave_display(scope);
    // The clear has to be queued before the stage emits, or it would wipe out the models.
    clear_to({200 / 255.f, 200 / 255.f, 200 / 255.f, 1});
    stage.emit_frame({&list, &renderer, &barge.library.textures, &display}, {.width = 128, .height = 128}, executor,
                     frame);
    // The textures must be on the card before run() executes the batches that use them.
    ASSERT_TRUE(stage.upload(executor));
    run();
  }
};

}  // namespace

// Mean heights would mislead here: the ramp has 50, the plate over its foot 20 and the one under
// its top 80, which sorts them the wrong way round. Where they meet, the ramp is at 0 to 10 and at
// 90 to 100.
TEST(PlaneOrder, GoesByTheHeightWherePolygonsMeet) {
  Shape shape;
  add_rect(shape, {0, 0, 100, 10}, 0, 100);  // a ramp
  add_rect(shape, {0, 0, 10, 10}, 20, 20);   // over its foot
  add_rect(shape, {90, 0, 10, 10}, 80, 80);  // under its top
  EXPECT_THAT(order_of(shape), ElementsAre(2, 0, 1));

  shape.clear();
  // At equal heights the later polygon lies on top, as a painted marking must. The one beside them
  // overlaps neither and comes first by its lower height.
  add_rect(shape, {0, 0, 10, 10}, 5, 5);
  add_rect(shape, {2, 2, 4, 4}, 5, 5);     // painted on it
  add_rect(shape, {10, 0, 10, 10}, 1, 1);  // beside it
  EXPECT_THAT(order_of(shape), ElementsAre(2, 0, 1));
}

TEST(PlaneOrder, DrawsAllOfARingAndKeepsAnOrderWhileTheUnitOnlyMoves) {
  // Every side is over the next at their shared corner: 0 over 1, 1 over 2, 2 over 3 and 3 over 0,
  // so no order can be right everywhere. The expected one gives up only 0 over 1, and still has
  // all four.
  Shape ring;
  add_rect(ring, {0, 0, 100, 10}, 0, 100);
  add_rect(ring, {90, 0, 10, 100}, 0, 100, true);
  add_rect(ring, {0, 90, 100, 10}, 100, 0);
  add_rect(ring, {0, 0, 10, 100}, 100, 0, true);
  EXPECT_THAT(order_of(ring), ElementsAre(0, 3, 2, 1));

  PlaneOrders orders;
  // The same ring is passed as the second argument throughout, so only the shape can cause a new
  // search. A shift in x leaves the count alone; one unit of height on a corner of the second side
  // adds one.
  const auto sort = [&](i32 moved, i32 raised) {
    Shape shape = ring;
    for (Corner& corner : shape.corners) corner.x += moved;
    shape.corners[5].height += raised;
    orders.sort(shape, &ring);
    return orders.orders_found();
  };
  EXPECT_EQ(sort(0, 0), 1u);
  EXPECT_EQ(sort(70, 0), 1u);
  EXPECT_EQ(sort(70, 1), 2u);
}

// Two triangles would bend the texture of a trapezoid. In the last shape, row 25 runs from 20 to
// 80 with its middle at 50, but a split from (40, 0) to (100, 50) would put u = 0.5 at x = 70.
TEST(QuadStrips, KeepTheMiddleOfATextureInTheMiddleOfEachRow) {
  std::vector<card::Vertex> strips;
  std::vector<u32> indices;
  const auto cut = [&](std::array<Corner, 4> corners) {
    std::array<card::Vertex, 4> vertices;
    for (std::size_t i = 0; i < 4; ++i)
      vertices[i] = {f32(corners[i].x), f32(corners[i].y), {}, corners[i].u, corners[i].v};
    return walk_strips(corners, vertices, 0, 1000, strips, indices);
  };
  EXPECT_FALSE(cut({{{0, 0}, {10, 2}, {14, 12}, {4, 10}}})) << "two triangles draw a parallelogram rightly";
  EXPECT_FALSE(cut({{{0, 0}, {10, 8}, {5, 4}, {0, 20}}})) << "a dent";
  ASSERT_TRUE(cut({{{40, 0, 0, 0}, {60, 0, 1, 0}, {100, 50, 1, 1}, {0, 50, 0, 1}}}));

  f32 area = 0;
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    const card::Vertex &a = strips[indices[i]], &b = strips[indices[i + 1]], &c = strips[indices[i + 2]];
    // The area is signed, so a triangle wound the other way would be subtracted. The whole is (20
    // + 100) / 2 * 50 = 3000, which rules out gaps and double cover together.
    area += ((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)) / 2;
    ASSERT_LE(std::max({a.y, b.y, c.y}) - std::min({a.y, b.y, c.y}), 1);
  }
  EXPECT_NEAR(area, 3000, 0.1);
  // The vertices come in pairs, the left and right end of a row. The shape is symmetrical about x
  // = 50, so the ends of any row add up to 100 and their u to 1.
  for (std::size_t i = 0; i < strips.size(); i += 2) {
    ASSERT_NEAR(strips[i].x + strips[i + 1].x, 100, 0.001);
    ASSERT_EQ(strips[i].u + strips[i + 1].u, 1);
  }
}

TEST_F(CardModels, ShowTheirHighestFacesWithOrWithoutDepth) {
  for (const u8 depth : {u8{1}, u8{0}}) {
    barge.unit.state_flags2 = depth;
    // Without this the picture planned with depth could be used again for the turn without it.
    barge.state.frames_valid = 0;
    draw();
    EXPECT_TRUE(shows(deck_x, deck_y, colour(151), 0));
    // The two colours lie on either side of the roof; which is on which side is left open.
    EXPECT_THAT((std::array{pixel(roof_x, 52), pixel(roof_x + 4, 52)}),
                testing::UnorderedElementsAre(colour(30), colour(215)));
  }
  // Both turns share one mesh, as only the handling of depth differed.
  EXPECT_EQ(stage.counts().meshes_built, 1u);

  palette[151] = {1, 2, 3};
  stage.set_palette(palette, 1);
  draw();
  EXPECT_TRUE(shows(deck_x, deck_y, {1, 2, 3}, 0));
  stage.close(executor);
  EXPECT_EQ(executor.texture_bytes(), 0u);
}

TEST_F(CardModels, TwoShadowsAreNoDarkerThanOne) {
  const struct {
    // The ground keeps 1 - level / 128 of its grey: 200 * 0.5 = 100 at 64, and 200 * 0.75 = 150 at
    // 32. Shadows multiplied over each other would give 50 for two at level 64.
    i32 level;
    int copies, grey;
  } cases[] = {{64, 1, 100}, {64, 2, 100}, {32, 2, 150}, {0, 1, 200}};
  for (const auto& c : cases) {
    list.shadow_level = c.level;
    draw(c.copies);
    EXPECT_TRUE(shows(shade_x, shade_y, {c.grey, c.grey, c.grey})) << c.level << " by " << c.copies;
  }
  list.shadow_level = 64;
  type.unit_flags = unit_flag_floater;
  draw();
  EXPECT_TRUE(shows(shade_x, shade_y, ground));
}

TEST_F(CardModels, UnderWaterOnlyTheirOwnerSeesThem) {
  world->sea_level = 10;
  draw();
  const Rgb3 dry = colour(151);
  // Water halves the colour and adds 50 to the blue.
  EXPECT_TRUE(shows(deck_x, deck_y, {dry[0] / 2, dry[1] / 2, dry[2] / 2 + 50}));
  // Kept from the owner's view, to show that what rises above a sea level of 10 looks the same to
  // another player.
  const Rgb3 roof = pixel(roof_x, 52);
  barge.unit.player_id = 1;
  draw();
  EXPECT_TRUE(shows(deck_x, deck_y, ground));
  EXPECT_TRUE(shows(roof_x, 52, roof));
  world->sea_level = 250;
  draw();
  EXPECT_TRUE(shows(roof_x, 52, ground)) << "nor does a deep sea give them up";
}

TEST_F(CardModels, AFreshBuildingIsItsEdgesAndHasNoShadowWithin) {
  barge.unit.state_flags |= unit_state::structure;
  barge.unit.build_remaining = 1;
  draw();
  // This point is inside the outline, the next one on an edge and the third outside. The shadow is
  // cut out within, since bare ground shows there, but still falls outside.
  EXPECT_TRUE(shows(57, 70, ground));
  EXPECT_TRUE(shows(50, 70, colour(0xA8), 0));
  EXPECT_TRUE(shows(shade_x + 2, shade_y, {100, 100, 100}));
}

TEST_F(CardModels, OfABuildingSiteUnderWaterOthersDontEvenSeeTheEdges) {
  barge.unit.state_flags |= unit_state::structure;
  barge.unit.build_remaining = 1;
  world->sea_level = 250;
  draw();
  const Rgb3 dry = colour(0xA8);
  // The owner gets the edges with the same water tint as a finished model.
  EXPECT_TRUE(shows(50, 70, {dry[0] / 2, dry[1] / 2, dry[2] / 2 + 50}));
  barge.unit.player_id = 1;
  draw();
  EXPECT_TRUE(shows(50, 70, ground));
}

TEST_F(CardModels, ABuildingThatTheSeaHidesLeavesNoDarkPatch) {
  barge.unit.state_flags |= unit_state::structure;
  barge.unit.player_id = 1;
  draw();
  // Proves that the building covers this point when dry; otherwise the bare ground expected below
  // would prove nothing.
  EXPECT_FALSE(shows(57, 70, ground)) << "here it stands";
  world->sea_level = 250;
  draw();
  EXPECT_TRUE(shows(57, 70, ground));
}

TEST(RasterComparison, TellsAShiftFromAStrayAndFromAnotherColour) {
  constexpr i32 side = 16;
  std::vector<u8> card(side * side * 4), processor(side * side * 3);
  const auto fill = [](std::vector<u8>& pixels, std::size_t bytes, card::Rect at, u8 red) {
    for (i32 i = 0; i < at.w * at.h; ++i) {
      // One counter walks the rectangle row by row. For {4, 4, 2, 1} and i = 1 it reaches (5, 4),
      // which is byte (4 * 16 + 5) * 4 = 276 of the card's picture.
      u8* pixel = &pixels[std::size_t((at.y + i / at.w) * side + at.x + i % at.w) * bytes];
      std::fill_n(pixel, bytes, 255);
      pixel[0] = red;
    }
  };
  // Refers to the two vectors rather than copying them, so the fills below show through. They must
  // not be resized from here on.
  const ModelRasters rasters{card, processor, side, side, {}};
  EXPECT_FALSE(within_bounds(compare_model_rasters(rasters), {1, 4, 1})) << "nothing was drawn";
  fill(processor, 3, {1, 1, 8, 8}, 100);
  fill(card, 4, {2, 1, 8, 8}, 104);
  fill(card, 4, {4, 4, 2, 1}, 105);
  fill(card, 4, {13, 1, 1, 5}, 100);
  // Of 77 drawn pixels, 56 are in both squares. Two of those differ by 5 and are far, which leaves
  // 54 the same, as a difference of 4 still passes. The shift leaves a column of 8 on either side,
  // 16 near ones, and the stray column is the 5 far ones.
  const ModelRasterComparison found = compare_model_rasters(rasters);
  EXPECT_THAT((std::array{found.drawn, found.same, found.far, found.near_coverage, found.far_coverage}),
              ElementsAre(77, 54, 2, 16, 5));
  EXPECT_FALSE(within_bounds(found, {0.01, 4, 0.6}));
  EXPECT_TRUE(within_bounds(found, {0.01, 5, 0.6}));
  EXPECT_FALSE(within_bounds(found, {0.01, 5, 0.03}));
}
