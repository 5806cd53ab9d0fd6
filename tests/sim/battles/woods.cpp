// Woods: trees that burn and grow, builders in each other's way, and gifts by the dozen.
#include <algorithm>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/battles/fights.h"
#include "sim/battles/plants.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/effects.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/gifts.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::test {

namespace feature_runtime = sim::feature_runtime;

// Plants features by name and runs a crowded battle among them. plant looks a name up in the
// world's definitions, and other battles use it too. crowd_the_woods sets everything out at tick
// 0; later ticks set fire to trees, kill unfinished buildings, give towers away and show
// particles. change_woods belongs with it, for its two rules are what the overlapping building
// sites and the gifts call upon.
void plant(Field& f, std::string_view feature, i32 column, i32 row) {
  World& world = f.match.world;
  const std::span defs(world.feature_defs, world.feature_def_count);
  const auto def = std::ranges::find_if(defs, [&](const FeatureDef& d) { return base::same_letters(d.name, feature); });
  // An unknown name fails the test and leaves plant at once, so that the end of the list isn't
  // used as a definition below.
  ASSERT_NE(def, defs.end()) << feature;
  // Cells are counted row by row: on a map 100 cells wide, column 75 in row 43 is cell 4375.
  feature_runtime::place_feature(world, feature_host(f.match), static_cast<u32>(row * world.width_cells + column),
                                 static_cast<u16>(def - defs.begin()), nullptr, nullptr, 0);
}

namespace {

void place_by_name(Field& f) {
  feature_runtime::FeaturePlacement rock;
  // copy writes no ending zero. It may fill all but the last byte, and the rest of the name has to
  // be zero beforehand.
  std::string_view("FXTree1").copy(rock.name, sizeof rock.name - 1);
  rock.column = 75, rock.row = 43;
  // A lambda that captures nothing can serve as a plain function pointer, so the world reaches it
  // through user.
  const feature_runtime::FeatureFinder finder{&f.match.world, [](void* user, const char* name) {
                                                const World& world = *static_cast<World*>(user);
                                                // The search stops at a match and nowhere else, so
                                                // the name must be among the definitions.
                                                u16 def = 0;
                                                while (!base::same_letters(world.feature_defs[def].name, name)) ++def;
                                                return def;
                                              }};
  apply_feature_placements(f.match.world, feature_host(f.match), std::span(&rock, 1), finder);
}

// What is being built is gone, and its builders have to think of something else.
void lose_frames(Field& f) {
  for (const zq::Unit& unit : f.match.state.units) {
    if (unit.type_index != 0 && unit.build_remaining != 0) {
      kill_unit(f.match, unit.index, sim::match_runtime::DeathKind::left_wreck);
    }
  }
}

void give_towers(Field& f) {
  begin_share_gift(f.match);
  for (const zq::Unit& unit : f.match.state.units) {
    // Seven towers belong to player 0 at first: six in a row and the one that shoots at the trees.
    // What has changed hands is passed over in later calls, which offer just what is left.
    if (unit.type_index == f.type("FXATOWR") && unit.player_id == 0) share_gift_unit(f.match, unit.index, 1);
  }
  const auto gift = end_share_gift(f.match);
  f.note({gift.given, gift.deferred, gift.seconds});
}

// What ships, pads and ruins show beside what this battle has.
void show_sparks(Field& f) {
  using namespace sim::effect_particles;
  auto& effects = *f.match.scenery->effects;
  const World& world = f.match.world;
  const EffectHost host = effect_host(f.match);
  const FixedVec3 from = f.at(1000, 1000), to = f.at(1040, 1060), water = f.at(300, 200);
  spawn_wake_lit(effects, world, host, water, from, 3, 2);
  spawn_wake_unlit(effects, world, host, from, to, 8, 7);
  spawn_teleport_trail(effects, world, host, from, to, 20, 5);
  spawn_start_smoke(effects, world, host, to, 9);
  spawn_spark(effects, world, host, from, 4);
  spawn_feature_smoke(effects, world, host, to, 3);
}

}  // namespace

void change_woods(MatchSetup& setup) {
  // The first rule is for builders whose sites are taken by their own side, the second for
  // give_towers, which offers seven towers where three may go at once.
  setup.rules.orders_build_site_kickout = {.on = true, .place_over_own_units = true, .kickout = true};
  setup.rules.sharing_structure_gift_rate_limit = {
      .on = true, .window_ticks = 100, .immediate_max = 3, .defer_ticks = 60};
}

void crowd_the_woods(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    // A block without gaps, columns 60 to 67 and rows 50 to 55. Both fires below, at 62, 52 and at
    // 66, 54, are lit inside it.
    for (i32 i = 0; i < 48; ++i) plant(f, i % 2 ? "FXTree1" : "FXTree2", 60 + i % 8, 50 + i / 8);
    for (i32 i = 0; i < 6; ++i) f.add(0, "FXATOWR", 300 + 60 * i, 300);
    // Each builds where the next one stands and works.
    const char* const builders[] = {"FXAWRIT", "ARMCOM", "FXAREVV", "FXAWRIT"};
    for (i32 i = 0; i < 4; ++i) {
      const u16 builder = f.add(0, builders[i], 500 + 48 * i, 600);
      // Builder 0 stands at 500 and builds at 560, while builder 1 stands at 548, well within
      // reach of that site. The second order, for z 680, puts its first site right on the first
      // walker.
      issue_mobile_build(match, builder, f.type("ARMSOLAR"), f.at(560 + 48 * i, 600), false, 0);
      issue_mobile_build(match, builder, f.type("ARMMSTOR"), f.at(520 + 48 * i, 680), true, 0);
      // "last" is overwritten until the fourth builder holds it.
      f.named[i == 0 ? "first" : "last"] = builder;
    }
    for (i32 i = 0; i < 4; ++i) {
      const u16 walker = f.add(0, "ARMPW", 520 + 40 * i, 680);
      if (i % 2) issue_guard(match, walker, f.named["first"], false);
    }
    for (i32 i = 0; i < 2; ++i) {
      const u16 swallow = f.add(0, "FXACONA", 700, 400 + 60 * i);
      issue_mobile_build(match, swallow, f.type(i ? "ARMWIN" : "ARMSOLAR"), f.at(800 + 80 * i, 440), false, 0);
    }
    f.add(1, "CORMSTOR", 1400, 1400);
    place_by_name(f);
    // Aimed into the block of trees: 970 / 16 and 810 / 16 give column 60 and row 50.
    issue_attack_ground(match, f.add(0, "FXATOWR", 900, 760), f.at(970, 810), false);
  }
  // Whoever has nothing to do makes room, too.
  for (const zq::Unit& unit : match.state.units) {
    if (unit.type_index == f.type("ARMPW") && tick < 200) stop_orders(match, unit.index);
  }
  // Late enough for builders to have begun something, and done twice, so that they lose it again
  // after turning to other work.
  if (tick == 240 || tick == 480) lose_frames(f);
  const auto host = feature_host(match);
  if (tick == 40) feature_runtime::ignite_feature(match.world, host, 62, 52, false);
  if (tick == 300) ignite_saved_feature(match, 66, 54);
  // Ticks 20 and 50 are less than the window of 100 ticks apart, so the second gift meets what the
  // first used up. Tick 260 is far beyond it.
  if (tick == 20 || tick == 50 || tick == 260) give_towers(f);
  if (tick % 90 == 0) show_sparks(f);
  if (tick % 100 == 0) f.pay();
}

}  // namespace zq::test
