// The radar, the camera that it shows, and where features are drawn.
#include <gtest/gtest.h>

#include "data/legacy-defs.h"
#include "present/model/model-renderer.h"
#include "present/world/camera.h"
#include "present/world/feature-plans.h"
#include "present/world/radar-picture.h"
#include "sim/match-runtime/land/scenery.h"
#include "test-display.h"
#include "view/world-view.h"

namespace zq::present::world_renderer {
namespace {

// A world and a view on it, for a map measured in pixels with cells of 16. The camera sees 320 by
// 160 pixels, which is 20 by 10 cells.
struct Shown {
  Shown(i32 width, i32 height) {
    world.map_width = width;
    world.map_height = height;
    world.width_cells = width / 16;
    world.height_cells = height / 16;
    view.camera.width = 320;
    view.camera.height = 160;
    view.camera.columns = 20;
    view.camera.rows = 10;
    // The colours 200 to 215 keep apart from the tile colours 30 and 180 used below, so a pixel of
    // 200 can be told from the ground.
    for (u8 i = 0; i < 16; ++i) view.interface_colours[i] = static_cast<u8>(200 + i);
  }

  // Members are built in the order of their declaration, and the view is built from the world, so
  // the world has to come first.
  World world;
  WorldView view{world};
};

// A map of 64 by 32 tiles, each 32 by 32 pixels. Tile 0 is filled with 30 and tile 1 with 180, and
// the left half of the map uses the first, the right half the second.
struct Radar : Shown {
  test::TestDisplay display;
  RadarSurfaces surfaces;
  std::vector<u16> tiles = std::vector<u16>(64 * 32);
  std::vector<u8> pixels = std::vector<u8>(2048, 30);

  Radar() : Shown(2048, 1024) {
    std::fill(pixels.begin() + 1024, pixels.end(), u8{180});
    for (std::size_t i = 0; i < tiles.size(); ++i) tiles[i] = i % 64 < 32 ? 0 : 1;
    tiles[0] = 2;  // there is no such tile
    radar_build_picture(view, surfaces, {tiles, 2, pixels, {}, &display.context});
    radar_init_surfaces(view, surfaces);
  }
};

// The longer side gets 126 pixels, the other 126 * 1024 / 2048 = 63, and (126 - 63) / 2 = 31 rows
// stay free above. Column 62 shows map pixel 1007 and column 64 shows 1040, on either side of the
// seam at 1024.
TEST(RadarPicture, FitsTheMapIntoTheSquare) {
  Radar radar;
  const RadarView& view = radar.view.radar;
  EXPECT_EQ(view.width, 126);
  EXPECT_EQ(view.height, 63);
  EXPECT_EQ(view.offset_y, 31);
  const auto& picture = radar.surfaces.picture.storage;
  EXPECT_EQ(picture[0], 30);
  EXPECT_EQ(picture[62], 30);
  EXPECT_EQ(picture[64], 180);

  // A map without width gives a picture without width instead of a division by zero. A very narrow
  // one would come to 126 * 100 / 100000, which is less than one pixel, and is raised to 1.
  Shown none{0, 100};
  RadarSurfaces surfaces;
  radar_build_picture(none.view, surfaces, {});
  EXPECT_EQ(none.view.radar.width, 0);
  Shown thread{100, 100'000};
  radar_build_picture(thread.view, surfaces, {});
  EXPECT_EQ(thread.view.radar.width, 1);
}

TEST(RadarPicture, DarkensWhatIsOutOfSight) {
  Radar radar;
  // The value 2 is the bit of player 1, who is made the local player below. Tile 63 gets 1, the
  // bit of player 0, so it counts as unexplored and shows interface colour 0, which is 200.
  std::vector<u16> explored(64 * 32, 2);
  std::vector<i8> visible(64 * 32, 1);
  visible[0] = 0;
  explored[63] = 1;
  std::array<u8, 256> shades{};
  shades[30] = 7;
  radar.world.local_player = 1;
  radar_fill_mapped(radar.view, radar.surfaces, {explored, visible, shades.data()});
  const auto& mapped = radar.surfaces.mapped.storage;
  // Picture column 0 falls on tile 0, explored but not visible, so its 30 goes through the shade
  // table and becomes 7. Column 5 falls on map pixel 81, in the visible tile 2, and keeps its 30.
  EXPECT_EQ(mapped[0], 7);
  EXPECT_EQ(mapped[5], 30);
  EXPECT_EQ(mapped[125], 200);
  EXPECT_FALSE(radar.view.radar.mapped_stale);
}

TEST(RadarPicture, ShowsTheUnitsThatThePlayerKnowsOf) {
  Radar radar;
  World& world = radar.world;
  WorldView& view = radar.view;
  u8 red = 9;
  Sprite dot;
  dot.width = dot.height = 1;
  dot.pixels = &red;
  const GafFrameSlot frames[]{{&dot, 0}};
  GafSequence dots;
  dots.frame_count = 1;
  dots.frames = frames;
  Unit units[4];
  // Unit 0 has type 0 and is not counted in any of the results. Unit 1 belongs to player 0, units
  // 2 and 3 to player 1. Positions are 16.16 fixed point, 400 map pixels apart.
  for (u16 i = 0; i < 4; ++i) {
    units[i].index = i;
    units[i].type_index = i ? 1 : 0;
    units[i].player_id = i == 1 ? 0 : 1;
    units[i].owner_ref = units[i].player_id + 1u;
    units[i].x = i * 400 << 16;
    units[i].z = 512 << 16;
  }
  units[3].state_flags = unit_state::on_radar;
  world.units = units;
  world.unit_count = 4;
  world.players[0].setup_index = world.players[1].setup_index = 1;
  const RadarSprites sprites{&dots, nullptr, nullptr};
  std::array<RadarHotUnit, 8> hot;
  EXPECT_EQ(radar_compose_final(view, radar.surfaces, sprites, {}, hot), 3u) << "without limits of sight";
  world.sight_rules = 2;
  // With limited sight, unit 1 remains as the player's own and unit 3 through its radar flag,
  // while unit 2 drops out.
  EXPECT_EQ(radar_compose_final(view, radar.surfaces, sprites, {}, hot), 2u);
  EXPECT_EQ(hot[0].unit, 1);
  EXPECT_EQ(hot[1].x, 1200 * 126 / 2048);
  // Hot positions count from the top of the square: 512 * 63 / 1024 gives row 31 of the picture,
  // and the free rows above add another 31. The composed picture has no such margin, so the same
  // dot is in its row 31.
  EXPECT_EQ(hot[1].y, 31 + 31);
  EXPECT_EQ(radar.surfaces.composed.storage[std::size_t(31 * 126 + hot[0].x)], 9);
  RadarContactHost allies;
  allies.shows_allies = true;
  // Unit 2 comes back once its owner, player 1, lists player 0 as an ally and the host asks for
  // allies to be shown.
  world.players[1].allies[0] = 1;
  EXPECT_EQ(radar_compose_final(view, radar.surfaces, sprites, allies, hot), 3u) << "an ally, too";

  auto square = create_surface(126, 126);
  radar_draw(view, radar.surfaces, square.surface);
  EXPECT_EQ(square.storage[126 * 9], 0) << "above the picture";
  EXPECT_EQ(square.storage[std::size_t(62 * 126 + hot[0].x)], 9);
  // After the square is wiped, a second draw without a new compose leaves it blank, so whoever
  // clears the target must not count on radar_draw to restore it.
  std::fill(square.storage.begin(), square.storage.end(), u8{0});
  radar_draw(view, radar.surfaces, square.surface);
  EXPECT_EQ(square.storage, std::vector<u8>(126 * 126)) << "nothing new";
}

// The state turns over at the 8th call and again at the 16th, so it is on for calls 8 to 15.
TEST(RadarPicture, BlinksEveryEightTicks) {
  Radar radar;
  for (int tick = 1; tick <= 16; ++tick) {
    radar_step_blink(radar.view);
    EXPECT_EQ(radar.view.radar.blink, tick >= 8 && tick < 16) << tick;
  }
}

// Shared by the camera tests that expect exact or settled positions, so no test may start it.
sim::match_runtime::ScreenShake still;

TEST(Camera, GlidesHalfTheWayAndNeverOverTheEdge) {
  Shown map{4000, 4000};
  WorldView& view = map.view;
  camera_set_position(view, 1000, 0, false);
  camera_set_position(view, 0, 0, true);
  // With more than 320 pixels to go, a tick covers 320: 1000, 680, 360, 40. From there it covers
  // half, rounded down: 20, 10, 5, 2, 1, 1. The last pixel has a half of 0, so the camera rests
  // one short of its goal.
  for (const i32 step : {320, 320, 320, 20, 10, 5, 2, 1, 1, 0}) {
    const i32 before = view.camera_x;
    camera_tick(view, {}, still, {});
    EXPECT_EQ(before - view.camera_x, step) << before;
  }
  camera_set_position(view, 9000, -5, false);
  EXPECT_EQ(view.camera_x, 4000 - 320);
  EXPECT_EQ(view.camera_z, 0);
}

TEST(Camera, FollowsUntilTheUnitIsGone) {
  Shown map{4000, 4000};
  WorldView& view = map.view;
  Unit unit;
  unit.x = 1000 << 16;
  unit.z = 1000 << 16;
  unit.y = 100 << 16;
  unit.state_flags = unit_state::in_play;
  view.camera.follow_unit = true;
  for (int tick = 0; tick < 40; ++tick) camera_tick(view, {&unit, nullptr}, still, {});
  // The camera centres the unit: half the width of 320 comes off x. From z come half of the unit's
  // height, 100 / 2, and half the view's height of 160. Gliding may stop one pixel short, hence
  // the tolerance.
  EXPECT_NEAR(view.camera_x, 1000 - 160, 1);
  EXPECT_NEAR(view.camera_z, 1000 - 50 - 80, 1);
  unit.state_flags = 0;
  camera_tick(view, {&unit, nullptr}, still, {});
  EXPECT_FALSE(view.camera.follow_unit);
}

TEST(Camera, ShakesLessAndLess) {
  Shown map{4000, 4000};
  WorldView& view = map.view;
  camera_set_position(view, 1000, 1000, false);
  sim::match_runtime::ScreenShake shake{true, 10, 10, 40, 0};
  // The source returns the same high value each time, so the offsets are no longer random: 20 at
  // first, half of the strength 40, and a tenth less of that with each of the ten ticks.
  const RandomSource most{nullptr, [](void*) { return 32'767; }};
  for (int tick = 0; tick < 10; ++tick) {
    const i32 before = view.camera_x;
    camera_shake(view, shake, most);
    EXPECT_NEAR(view.camera_x - before, 20 - 2 * tick, 1);
  }
  camera_shake(view, shake, most);
  EXPECT_FALSE(shake.active);
  shake = {true, 0, 5, 40, 40};
  camera_shake(view, shake, most);  // lasts no time at all
}

TEST(Camera, ThePointerDragsTheMap) {
  Shown map{4000, 4000};
  WorldView& view = map.view;
  camera_set_position(view, 160, 160, false);
  struct Pointer {
    WorldView& view;
    int finished = 0;
  } pointer{view};
  // The callbacks stand in for a cursor on a screen of 640 by 480. Setting its position writes
  // straight into the view, so the test can read back where the pointer was put.
  const CursorSink sink{&pointer,
                        nullptr,
                        [](void*) { return 640; },
                        [](void*) { return 480; },
                        [](void* user, i32 x, i32 y) {
                          static_cast<Pointer*>(user)->view.pointer[0] = x;
                          static_cast<Pointer*>(user)->view.pointer[1] = y;
                        },
                        [](void* user) { ++static_cast<Pointer*>(user)->finished; }};
  view.pointer[0] = 5;
  view.key_state = 2;
  mouse_look_begin(view, sink);
  // Dragging starts by moving the pointer to the middle of the screen. The 8 pixels it then moves
  // shift the map by 32, four for one, and letting go puts the pointer back at 5.
  EXPECT_EQ(view.pointer[0], 320);
  view.pointer[0] += 8;
  mouse_look_update(view, sink);
  EXPECT_EQ(view.camera_x, 160 + 32);
  EXPECT_EQ(pointer.finished, 0);
  view.key_state = 0;
  mouse_look_update(view, sink);
  EXPECT_EQ(pointer.finished, 1);
  EXPECT_EQ(view.pointer[0], 5);
}

TEST(FeaturePlans, ShadowsComeBeforeTheirFeature) {
  Shown map{64, 64};
  World& world = map.world;
  WorldView& view = map.view;
  std::vector<MapPlot> plots(16);
  FeatureDef def;
  def.footprint_x = def.footprint_z = 2;
  def.seq_name = def.seq_name_shadow = 1;
  def.flags = 0b0110;
  world.plots = plots.data();
  world.feature_defs = &def;
  world.feature_def_count = 1;
  // Plot 5 is cell (1, 1) on a map four cells wide. Index 0 is a real definition, so the untouched
  // plots, such as cell (0, 0), must mean "no feature" by another value.
  plots[5].feature = 0;
  plots[5].height = plots[6].height = 16;
  view.display_flags = model::display_feature_shadows;
  using model::FeatureLayer;
  const auto plan = model::plan_feature_draw(view, 1, 1);
  // Cell 1 starts at pixel 16, half of the two-cell footprint adds 16, and 128 is a fixed shift to
  // the right; y has 32 for the same purpose and loses 4 through the height of the ground.
  EXPECT_EQ(plan.x, 16 + 16 + 128);
  EXPECT_EQ(plan.y, 16 + 16 - 4 + 32);
  EXPECT_EQ(plan.layer_count, 2u);
  EXPECT_EQ(plan.layers[0], (FeatureLayer{FeatureLayer::shadow, 1, 0}));
  EXPECT_EQ(plan.layers[1], (FeatureLayer{FeatureLayer::body, 1, 1}));
  EXPECT_TRUE(model::plan_feature_draw(view, 0, 0).empty);
  EXPECT_TRUE(model::plan_feature_draw(view, 4, 1).empty);
}

}  // namespace
}  // namespace zq::present::world_renderer
