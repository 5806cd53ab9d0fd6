// What a frame of a match shows: the same picture for any number of threads, and things between their ticks.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>

#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/match-scene.h"
#include "app/drawing/scene/motion/shot-interpolation.h"
#include "app/drawing/scene/motion/unit-interpolation.h"
#include "app/drawing/scene/world-pixels.h"
#include "app/match/effects/gaf-frame-cache.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/settings/profile-layers.h"
#include "base/ascii.h"
#include "checks/headless/headless-match.h"
#include "data/legacy-defs.h"
#include "data/mods/mod-profile.h"
#include "formats/tnt.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/unit-movement.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/weapon-execution.h"

using namespace zq;
using namespace zq::app;

namespace {

// Positions are fixed point with 16 fraction bits, so this is one pixel of the world. Dividing by
// it and then by 16 gives a map cell.
constexpr i32 one = 1 << 16;

// --- A whole frame ---

struct ViewOfCommander : QuietProgram {
  // Copied once, after the first ticks. It does not follow the commander if a test moves him
  // later.
  FixedVec3 place;
  u16 index = 0;

  explicit ViewOfCommander(u32 threads, const char* map = nullptr) {
    // The preferences must be written before start(). The stream is a temporary, so the file is
    // closed at the end of this statement.
    if (map)
      std::ofstream{*options.preferences_file} << "zaqmire-preferences 1\n\"Brunmark|SkirmishMap\" \"" << map << "\"\n";
    options.draw_threads = threads;
    start();
    start_benchmark_skirmish(*runtime);
    for (i32 tick = 0; tick < 3; ++tick) step_match_simulation(*runtime);
    const auto& units = runtime->match->state.units;
    // Slots with a type_index of zero are passed over, and the first unit of player 0 is taken.
    const auto commander =
        std::ranges::find_if(units, [](const Unit& unit) { return unit.type_index && !unit.player_id; });
    center_camera_on_unit(*runtime, commander->index);
    index = commander->index;
    place = {commander->x, commander->y, commander->z};
  }

  // Draws a frame of the state as it is now and returns a copy, three bytes a pixel, so that a
  // later frame can't change a picture kept for comparison.
  std::vector<u8> picture() {
    render_match_surface(*runtime);
    return match_pictures(*runtime).battlefield.pixels;
  }
};

TEST(SceneDrawing, FrameIsTheSameForAnyNumberOfThreads) {
  const std::vector<u8> alone = ViewOfCommander{1}.picture();
  ASSERT_FALSE(alone.empty());
  // Armour in the player's blue, which no ground has.
  i32 blue = 0;
  // Counts pixels with blue above 200 and red below 120. Without them the comparison of threads
  // could pass on a frame that lacks the commander.
  for (std::size_t i = 0; i + 2 < alone.size(); i += 3) blue += alone[i + 2] > 200 && alone[i] < 120;
  EXPECT_GT(blue, 20);
  EXPECT_TRUE(ViewOfCommander{4}.picture() == alone);
}

TEST(SceneDrawing, AWreckIsSeenUnderWater) {
  ViewOfCommander view{1};
  World& world = *view.runtime->match->state.world;
  world.sea_level = 255;
  match_models(*view.runtime).feature_unit.player_id = 1;  // what is one's own is seen anyway
  const std::vector<u8> bare = view.picture();
  // Looks for the first kind that is not a sprite, which means one drawn from a model.
  u16 wreck = 0;
  while (wreck < world.feature_def_count && world.feature_defs[wreck].flags & feature_flag_sprite) ++wreck;
  ASSERT_LT(wreck, world.feature_def_count);
  // Three cells right of the commander and three below him, so that he doesn't cover the wreck.
  // The row is multiplied by the map's width before the column is added.
  world.plots[(view.place.z / one / 16 + 3) * world.width_cells + view.place.x / one / 16 + 3].feature = wreck;
  EXPECT_FALSE(view.picture() == bare);
}

TEST(SceneDrawing, AUnitIsNotHiddenByTheWreckItStandsIn) {
  ViewOfCommander view{1};
  World& world = *view.runtime->match->state.world;
  const std::vector<u8> bare = view.picture();
  const std::span kinds(world.feature_defs, world.feature_def_count);
  const auto wreck = std::ranges::find_if(
      kinds, [](const FeatureDef& kind) { return !(kind.flags & (feature_flag_sprite | feature_flag_blocking)); });
  ASSERT_NE(wreck, kinds.end());
  wreck->height = 10;  // lower ones are drawn beneath everybody
  const i32 column = view.place.x / one / 16, row = view.place.z / one / 16;
  // This is the very cell the commander stands in. The picture without the wreck had to be taken
  // before this.
  world.plots[row * world.width_cells + column].feature = static_cast<u16>(wreck - kinds.begin());
  const std::vector<u8> over_wreck = view.picture();
  // Makes sure that the wreck is drawn at all, or the loop below would prove nothing.
  EXPECT_FALSE(over_wreck == bare);
  for (std::size_t i = 0; i + 2 < bare.size(); i += 3) {
    // The same test for blue armour as in the first test. Other pixels may change, but where
    // armour showed before, all three colour bytes must stay.
    const bool armour = bare[i + 2] > 200 && bare[i] < 120;
    ASSERT_TRUE(!armour || std::equal(&bare[i], &bare[i + 3], &over_wreck[i]));
  }
}

// The wall stands in the schema of a map with a dot in its name, and has no key that says what it is.
TEST(SceneDrawing, WallsAreNotRememberedUnderTheFog) {
  ViewOfCommander view{1, "inlet v1.2"};
  World& world = *view.runtime->match->state.world;
  const std::span<MapPlot> plots{world.plots, static_cast<std::size_t>(world.width_cells * world.height_cells)};
  const auto wall = std::ranges::find_if(plots, [&](const MapPlot& plot) {
    return plot.feature < world.feature_def_count &&
           base::same_letters(world.feature_defs[plot.feature].name, "DragonsTeeth");
  });
  ASSERT_NE(wall, plots.end());
  // The camera goes there, but nobody's sight.
  const auto place = static_cast<i32>(wall - plots.begin());
  Unit& commander = world.units[view.index];
  // He is put in the wall's column, six rows below it, so that centring on him brings the wall
  // into the picture without his standing on it.
  commander.x = place % world.width_cells * 16 * one, commander.z = (place / world.width_cells + 6) * 16 * one;
  center_camera_on_unit(*view.runtime, view.index);
  // All bits are set, so the ground counts as mapped for everybody and only present sight is left
  // to decide.
  std::ranges::fill(view.runtime->match->knowledge->sight_grid.mapped, 0xFFFF);
  // Tells whether the wall is visible by drawing the frame with it and without it. Sight is set
  // for the whole grid first, and the wall is put back afterwards, so the calls don't depend on
  // each other.
  const auto shows = [&](bool in_sight) {
    std::ranges::fill(view.runtime->match->knowledge->coverage_grids[0], in_sight);
    const std::vector<u8> with = view.picture();
    const u16 feature = std::exchange(wall->feature, feature_word::none);
    const bool differs = view.picture() != with;
    wall->feature = feature;
    return differs;
  };
  EXPECT_TRUE(shows(false)) << "only what the map itself lists is forgotten";
  formats::tnt::Map& map = *selected_map(*view.runtime).terrain;
  // Lengthens the map's own list until it includes the wall's number: a wall numbered 7 needs 8
  // entries. From here on it counts as listed by the map and is forgotten out of sight.
  map.features.resize(std::max<std::size_t>(map.features.size(), wall->feature + 1u));
  EXPECT_FALSE(shows(false));
  EXPECT_TRUE(shows(true));

  // A mod may give the map's features to a player, who then always sees them where the map has them.
  auto profile = std::make_shared<data::mod_profile::ModProfile>();
  profile->ui.map_features_ignore_los.on = true;
  view.runtime->options.mod_profile = profile;
  // The owner takes four bits of the flags, from bit 3 up: the mask is 120 and the value 80. The
  // other bits of the plot are kept.
  constexpr u8 owner_bits = 15 << 3, of_the_map = 10 << 3;
  wall->flags = static_cast<u8>((wall->flags & ~owner_bits) | of_the_map);
  // The map's attributes are indexed like the plots. This is a reference into them, so they must
  // not be resized while it is used.
  u16& on_map = map.attributes[static_cast<std::size_t>(place)].feature;
  constexpr u8 everyone = 11;
  for (const u8 owner : {world.viewing_player, everyone}) {
    profile->ui.map_features_ignore_los.feature_owner = owner;
    // The profile's layers are loaded again after each change of owner, before a picture is drawn
    // with it.
    load_profile_layers(*view.runtime);
    // Out of sight the wall shows only while the map's own cell still names the same feature. Once
    // the cell says none, it is hidden again for both owners.
    for (const bool same : {true, false}) {
      on_map = same ? wall->feature : feature_word::none;
      EXPECT_EQ(shows(false), same) << static_cast<int>(owner);
    }
  }
}

// Its picture isn't made where nobody sees it, and is later what it would have been.
TEST(SceneDrawing, AUnitLooksTheSameAfterItTurnedOutOfView) {
  // In the second case the piece that isn't on it turns the others without a new one.
  const struct {
    bool seen_before, all_on_picture;
    f32 alpha_when_back;
    u32 images_made_away;
  } cases[] = {{true, true, 0.4f, 0}, {false, false, 0.8f, 1}};
  for (const auto& c : cases) {
    u32 images_made_away = 0;
    // Plays the same scene in a new match each time, the only difference being whether the camera
    // looks away for one frame. The two final pictures can therefore be compared byte by byte.
    const auto picture_after = [&](bool away) {
      ViewOfCommander view{1};
      auto& model = view.runtime->match->spawn->runtimes[view.index].instance->model;
      // Clearing the flag on the root piece takes it off the kept picture of the unit, so it is
      // drawn apart from it.
      if (!c.all_on_picture)
        model.pieces[model.root_piece].flags &= static_cast<u16>(~sim::model_runtime::piece_cached);
      view.picture();
      step_match_simulation(*view.runtime);
      Unit& unit = view.runtime->match->world.units[view.index];
      // A full turn is 0x10000, so this is 67.5 degrees. It is added after the tick, which leaves
      // the turn to be blended between this tick and the last.
      unit.heading += 0x3000;
      const auto picture_at = [&](f32 alpha) {
        view.runtime->state.tick_alpha = alpha;
        return view.picture();
      };
      // The generation grows when the unit's picture is made anew, and counts as 0 while nothing
      // is shown for the unit. The difference around the frame drawn away is the number of
      // pictures made unseen.
      const auto images = [&] {
        const auto& shown = match_models(*view.runtime).motions[view.index].shown;
        return shown ? shown->state.image_generation : 0;
      };
      if (c.seen_before) picture_at(0.1f);
      const u32 images_before = images();
      MapPoint& camera = match_camera(*view.runtime).position;
      const MapPoint place = camera;
      // Moves the camera 100 pixels past the unit, which leaves the unit outside the frame. Its
      // old place is restored before the final picture.
      if (away) camera.x = (unit.x >> 16) + 100;
      picture_at(0.4f);
      if (away) images_made_away = images() - images_before;
      camera = place;
      return picture_at(c.alpha_when_back);
    };
    EXPECT_TRUE(picture_after(true) == picture_after(false)) << c.all_on_picture;
    EXPECT_EQ(images_made_away, c.images_made_away) << c.all_on_picture;
  }
}

// Such as a long tank below a small transport.
TEST(SceneDrawing, ALoadShowsWhereItReachesOutOfItsCarrier) {
  ViewOfCommander view{1};
  World& world = *view.runtime->match->state.world;
  const auto units = std::span{world.units, world.unit_count};
  const auto load = std::ranges::find_if(units, [](const Unit& unit) { return unit.type_index && unit.player_id; });
  ASSERT_NE(load, units.end());
  const std::vector<u8> alone = view.picture();
  Unit& carrier = units[view.index];
  // The load is put 90 pixels to the side, so that part of it is sure to reach out of the carrier.
  // The link has to be set at both ends, on the load and on the carrier.
  load->x = carrier.x + 90 * one, load->y = carrier.y, load->z = carrier.z;
  load->carried_by = {view.index};
  carrier.first_carried = {static_cast<u16>(load - units.begin())};
  EXPECT_FALSE(view.picture() == alone);
}

// Without the fix, the pieces that move are painted in full over a unit that is only a frame as yet.
TEST(SceneDrawing, AModMayKeepMovingPiecesWithinTheNanoframe) {
  ViewOfCommander view{1};
  auto& match = *view.runtime->match;
  // With the flag cleared, every piece counts as one that moves and is painted apart from the kept
  // picture.
  for (auto& piece : match.spawn->runtimes[view.index].instance->model.pieces)
    piece.flags &= static_cast<u16>(~sim::model_runtime::piece_cached);
  const auto picture_with = [&](bool group, bool fix) {
    auto profile = std::make_shared<data::mod_profile::ModProfile>();
    profile->ui.interface_fixes.on = group;
    profile->ui.interface_fixes.fixes[data::mod_profile::fix_nanoframe_raster] = fix;
    view.runtime->options.mod_profile = profile;
    load_profile_layers(*view.runtime);
    // Kept pictures were made under the former settings. Without releasing them, the next frame
    // could show those and hide the effect of the fix.
    release_model_images(*view.runtime);
    return view.picture();
  };
  const std::vector<u8> finished = picture_with(true, false);
  EXPECT_TRUE(picture_with(true, true) == finished) << "a finished unit is left alone";

  // Nine tenths are still to be built, so the unit is a nanoframe from here on. The finished
  // pictures must be taken before this.
  match.world.units[view.index].build_remaining = 0.9f;
  const std::vector<u8> painted_over = picture_with(true, false);
  EXPECT_TRUE(picture_with(false, true) == painted_over) << "the group of fixes is off";
  EXPECT_FALSE(picture_with(true, true) == painted_over);
}

// The metal view makes fire of them. Shells stay pictures there, or nobody would see them.
TEST(SceneDrawing, FlamesAreToldFromShells) {
  using sim::effect_particles::DrawRole;
  ViewOfCommander view{1};
  World& world = *view.runtime->match->state.world;
  const struct {
    i32 weapon;
    std::string_view sequence;
    DrawRole role;
  } cases[] = {{5, "cannonshell", DrawRole::none}, {6, "flamestream", DrawRole::flame}};
  for (const auto& c : cases) {
    // Empties the list, so that the shot of the former case isn't found among the sprites.
    world.projectile_count = 0;
    const FixedVec3 velocity{3 * one, 0, one};
    Projectile* shot = sim::weapon_execution::spawn_free_projectile(world, c.weapon + 1, view.place, velocity);
    ASSERT_TRUE(shot);
    // Two ticks ahead, so that the shot hasn't expired when the frame is drawn.
    shot->expiry_tick = world.game_tick + 2;
    view.picture();
    const auto& sprites = match_models(*view.runtime).draws.sprites;
    const auto drawn = std::ranges::find_if(sprites, [&c](const SpriteDraw& sprite) {
      return sprite.sequence && base::same_letters(sprite.sequence->name, c.sequence);
    });
    ASSERT_NE(drawn, sprites.end()) << c.sequence;
    EXPECT_EQ(drawn->role, c.role) << c.sequence;
    EXPECT_EQ(drawn->velocity, velocity) << c.sequence;
  }
}

TEST(SceneDrawing, GroundThatCannotBeDrawnIsReported) {
  ViewOfCommander view{1};
  // One entry too few for the grid the map declares.
  selected_map(*view.runtime).terrain->tile_map.pop_back();
  // The kept ground must be dropped, or the frame would be drawn from it and the damaged map never
  // read.
  match_pictures(*view.runtime).terrain = {};
  try {
    view.picture();
    ADD_FAILURE() << "drawn without its last tile";
  } catch (const std::runtime_error& error) {
    EXPECT_STREQ(error.what(), "cannot render match terrain: TNT arrays do not match the declared tile grid");
  }
}

// --- Between two ticks ---

TEST(SceneDrawing, BlendsGoTheShortWay) {
  // Halves round down, so both ways between 0 and -1 give -1. Differences wrap: from INT32_MAX to
  // INT32_MIN is one step up, and half of it rounds to none.
  EXPECT_EQ(blend_fixed(0, -1, 0x8000), -1);
  EXPECT_EQ(blend_fixed(-1, 0, 0x8000), -1);
  EXPECT_EQ(blend_fixed(INT32_MAX, INT32_MIN, 0x8000), INT32_MAX);
  EXPECT_EQ(blend_fixed(10, 20, whole_tick), 20);
  EXPECT_EQ(blend_angle(0xFFF0, 0x0010, 0x8000), 0);
  // For exactly half a turn both ways are equally short, and the blend goes downwards: half of
  // -0x8000 is -0x4000, or 0xC000.
  EXPECT_EQ(blend_angle(0, 0x8000, 0x8000), 0xC000);
  EXPECT_EQ(tick_fraction(0.99999f), 0xFFFFu);
  EXPECT_EQ(tick_fraction(-1), 0u);
  // Something that isn't a number gives the end of the tick, which shows things where they really
  // are.
  EXPECT_EQ(tick_fraction(std::numeric_limits<f32>::quiet_NaN()), whole_tick);
  // Half of a step of three ticks is still ahead: 1.5 times 10 is taken from 100.
  EXPECT_EQ(point_along_step({100 * one, 0, 0}, {10 * one, 0, 0}, 3, 0x8000).x, 85 * one);
}

// A unit glides over at most 64 pixels in one tick and at most 5 ticks between two looks. One
// 65536th of a pixel more, or a sixth tick, counts as a jump, and a unit that stays put isn't
// moving.
TEST(SceneDrawing, UnitsGlideButDoNotFlyAfterAJump) {
  const struct {
    i32 way;
    u32 ticks;
    bool glides;
  } cases[] = {{64 * one, 1, true}, {64 * one + 1, 1, false}, {0, 1, false}, {one, 5, true}, {one, 6, false}};
  for (const auto& c : cases) {
    UnitMotion motion;
    Unit unit;
    observe_unit(motion, 10, 1, unit, {});
    unit.x = c.way;
    observe_unit(motion, 10 + c.ticks, 1, unit, {});
    EXPECT_EQ(motion.moving, c.glides) << c.way << " in " << c.ticks;
    observe_unit(motion, 11 + c.ticks, 2, unit, {});
    EXPECT_FALSE(motion.moving) << "another unit has the slot";
  }
}

Projectile shot_at(i32 x, u16 number) {
  Projectile shot;
  shot.weapon = 1;
  shot.created_tick = 1;
  shot.position.x = x * one;
  shot.number = number;
  return shot;
}

// In both cases the shots have changed places in the list, so going by index would blend 0 with 12
// and give 6, not 11. In the second case the numbers are exchanged too, and after three ticks the
// nearer place must decide.
TEST(SceneDrawing, ShotsAreFoundAgainAfterTheirListWasReordered) {
  const std::vector<Projectile> before{shot_at(0, 0), shot_at(10, 1)};
  const struct {
    u32 ticks;
    std::vector<Projectile> now;
  } cases[] = {{1, {shot_at(12, 1), shot_at(2, 0)}}, {3, {shot_at(12, 0), shot_at(2, 1)}}};
  for (const auto& c : cases) {
    ShotFlight flight;
    observe_shots(flight, 5, before);
    observe_shots(flight, 5 + c.ticks, c.now);
    EXPECT_EQ(presented_shot(flight, 0, c.now[0], 0x8000).position.x, 11 * one) << c.ticks;
    EXPECT_EQ(presented_shot(flight, 1, c.now[1], 0x8000).position.x, one) << c.ticks;
    // The motion is per tick: 2 pixels in three ticks are 131072 / 3 = 43690.
    EXPECT_EQ(projectile_draw_motion(flight, 0, c.now[0], 0x8000).x, 2 * one / static_cast<i32>(c.ticks));
  }
}

TEST(SceneDrawing, ShotsGlideOnWhenOneBeforeThemHasHit) {
  namespace weapons = sim::weapon_execution;
  std::vector<Projectile> table(static_cast<std::size_t>(weapons::projectile_capacity(0)));
  World world;
  world.projectiles = table.data();
  for (const i32 x : {0, 10, 20}) {
    Projectile& shot = *weapons::allocate_projectile(world);
    shot.weapon = 1;
    shot.source_unit = {static_cast<u16>(x)};
    shot.position.x = x * one;
  }
  // Made anew at each call, because compacting lowers the number of shots.
  const auto shots = [&] { return std::span{table}.first(static_cast<std::size_t>(world.projectile_count)); };
  ShotFlight flight;
  observe_shots(flight, 5, shots());
  for (Projectile& shot : shots()) shot.position.x += 2 * one;
  // Retiring comes before compacting, which closes the gap. The shot now at 12 moves from slot 1
  // to slot 0 and must still be blended with its former place at 10.
  weapons::retire_projectile(world, table[0]);
  weapons::compact_projectiles(world);
  observe_shots(flight, 6, shots());
  EXPECT_EQ(presented_shot(flight, 0, table[0], 0x8000).position.x, 11 * one);
  EXPECT_EQ(presented_shot(flight, 1, table[1], 0x8000).position.x, 21 * one);
}

// A shot not seen at the last look has no former place, so its origin serves instead: fraction 0
// shows it at 10, the whole tick at 20.
TEST(SceneDrawing, NewShotsLeaveTheMuzzle) {
  ShotFlight flight;
  observe_shots(flight, 5, {});
  Projectile shot = shot_at(20, 0);
  shot.origin.x = 10 * one;
  shot.created_tick = 6;
  const std::vector<Projectile> shots{shot};
  observe_shots(flight, 6, shots);
  EXPECT_EQ(presented_shot(flight, 0, shot, 0).position.x, 10 * one);
  EXPECT_EQ(presented_shot(flight, 0, shot, whole_tick).position.x, 20 * one);
}

// --- Pixels ---

formats::gaf::RenderedFrame square_frame(u16 side) {
  formats::gaf::RenderedFrame frame;
  frame.width = frame.height = side;
  frame.origin_x = frame.origin_y = static_cast<i16>(side / 2);
  frame.pixels.assign(std::size_t{side} * side, 1);
  frame.mask.assign(frame.pixels.size(), 1);
  return frame;
}

TEST(SceneDrawing, BandsTogetherDrawWhatOneDraws) {
  constexpr i32 side = 40;
  present::world_renderer::PaletteBytes palette{};
  // Colours take four bytes here, so byte 4 is the red of colour 1, the one that fills the square
  // frame.
  palette[4] = 200;
  const auto frame = square_frame(9);
  const auto draw = [&](i32 bands) {
    std::vector<u8> pixels(side * side * 3, 100);
    for (i32 band = 0; band < bands; ++band) {
      // Each band ends where the next begins: three bands of 40 rows are 0 to 13, 13 to 26 and 26
      // to 40. The larger sprite crosses both borders, and the line and the square reach beyond
      // the picture, so cutting is tried as well.
      const WorldTarget target{
          pixels.data(), side, side, {0, 0, side, side}, side * band / bands, side * (band + 1) / bands};
      draw_world_line(target, {-7, 3, 45, 36, {9, 8, 7}, 0});
      draw_world_sprite(target, {&frame, {1, 20}, 1.7f, 64}, palette);
      draw_world_sprite(target, {&frame, {30, 21}, 0.6f, 32}, palette);
      fill_world_square(target, {35, 15, 90, 25, {1, 2, 3}});
    }
    return pixels;
  };
  const std::vector<u8> whole = draw(1);
  // This is the middle of the smaller sprite. Its 32 of 64 mixes red 200 evenly with the ground's
  // 100.
  EXPECT_EQ(whole[(21 * side + 30) * 3], 150) << "half covered";
  EXPECT_TRUE(draw(3) == whole);
}

TEST(SceneDrawing, FramesNotUsedForLongestMakeRoom) {
  const formats::gaf::Frame frames[4];
  const auto picture = [] { return std::make_shared<const formats::gaf::RenderedFrame>(square_frame(10)); };
  // A picture has 100 bytes of pixels and 100 of mask, so three of them fill the 600. The frames
  // serve only as keys, by their addresses.
  GafFrameCache cache{600};
  for (i32 i = 0; i < 3; ++i) EXPECT_TRUE(cache.keep(&frames[i], picture()));
  // Finding a picture also marks it as used. That leaves the second as the one unused for longest,
  // and it makes room for the fourth.
  EXPECT_TRUE(cache.find(&frames[0]));
  EXPECT_TRUE(cache.keep(&frames[3], picture()));
  EXPECT_TRUE(cache.find(&frames[0]));
  EXPECT_FALSE(cache.find(&frames[1]));
  // At 20000 bytes it is larger than the whole cache and is refused.
  EXPECT_FALSE(cache.keep(&frames[1], std::make_shared<const formats::gaf::RenderedFrame>(square_frame(100))));
}

}  // namespace
