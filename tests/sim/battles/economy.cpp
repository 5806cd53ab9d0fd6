// Economy: works, builders and stores, and orders that no button gives.
#include <algorithm>

#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::test {

namespace kinds = data::mission_types;
using sim::match_runtime::Match;

// Sets many small jobs going at once, each in its own corner of the map so that they do not
// disturb each other: building, helping, mending, reclaiming, capturing. Tick 30 adds the raising
// of a wreck and tick 380 a drill on ore.
void works(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    const u16 commander = f.add(0, "ARMCOM", 900, 900), regent = f.add(1, "CORCOM", 1200, 1180);
    issue_mobile_build(match, commander, f.type("ARMMEX"), f.at(940, 950), false, 0);
    issue_mobile_build(match, commander, f.type("ARMWIN"), f.at(1000, 880), true, 0);
    issue_mobile_build(match, regent, f.type("CORMEX"), f.at(1110, 1110), false, 0);
    const u16 lab = f.add(0, "ARMLAB", 500, 300), forge = f.add(1, "FXCVEHW", 1500, 300);
    queue_factory_build(match, lab, f.type("ARMPW"), 2);
    queue_factory_build(match, forge, f.type("CORFAV"), 2);
    issue_ground_move(match, lab, f.at(560, 460), false);
    issue_patrol(match, lab, f.at(700, 460), true);
    issue_guard(match, f.add(0, "FXAWRIT", 600, 300), lab, false);
    // Placed unfinished, as the last argument says, so the helper has something to build.
    const u16 sun = f.add(0, "ARMSOLAR", 340, 360, false);
    issue_help_build(match, f.add(0, "FXAWRIT", 300, 300), sun, false);
    const char* const stores[] = {"ARMMSTOR", "FXAESTO", "CORMSTOR", "FXCESTO", "ARMWIN", "FXCWIN", "CORSOLAR"};
    // The test gives the owner by position: rounds 0, 1 and 4 go to player 0, rounds 2, 3, 5 and 6
    // to player 1. This fits the names in the list, so a new entry there needs a look at this test
    // too.
    for (i32 i = 0; i < 7; ++i) f.add(i % 4 > 1 || i > 4, stores[i], 260 + 100 * i, 180);
    const u16 hurt = f.add(0, "ARMFLASH", 500, 1700);
    // Lowered by hand, so the repair that follows has work to do.
    f.fixture->unit(hurt).health = 200;
    issue_repair(match, f.add(0, "FXAWRIT", 460, 1700), hurt, false);
    const u16 scrap = f.add(1, "CORAK", 900, 1700);
    issue_reclaim(match, f.add(1, "CORCK", 860, 1700), scrap, false);
    const u16 prize = f.add(1, "FXCTANK", 1120, 1700);
    issue_capture(match, f.add(0, "ARMCOM", 1060, 1700), prize, false);
    f.named["mender"] = f.add(0, "FXAREVV", 1300, 1700);
    kill_unit(match, f.add(0, "ARMFLASH", 1360, 1700), sim::match_runtime::DeathKind::left_wreck);
    issue_patrol(match, f.add(1, "CORCK", 1500, 1500), f.at(1300, 1500), false);
    issue_feature_reclaim(match, f.add(1, "CORCK", 980, 130), f.at(968, 136), false);
  }
  if (tick == 30) {
    // The place of the ARMFLASH killed at tick 0. The order names a point and no unit, for the
    // dead one can no longer be a target.
    const FixedVec3 wreck = f.at(1360, 1700);
    issue_order(match, f.named["mender"], kinds::resurrect, false, 0, &wreck, 0, 0);
  }
  if (tick == 380) {  // a drill on the first ore of the map, also after loading
    const std::span plots(match.world.plots,
                          static_cast<std::size_t>(match.world.width_cells * match.world.height_cells));
    constexpr u8 rich = 200;
    // Plots lie row after row, so the remainder by the width is the column and the quotient the
    // row. With a width of 100, plot 305 is column 5, row 3, which gives x 104 and z 72. The map
    // must have a plot with just this metal: without one the search ends at the plot count, and
    // the row falls past the last.
    const auto ore = static_cast<i32>(std::ranges::find(plots, rich, &MapPlot::metal) - plots.begin());
    f.add(0, "ARMMEX", ore % match.world.width_cells * 16 + 24, ore / match.world.width_cells * 16 + 24);
  }
  if (tick % 200 == 0) f.pay();
}

void leave_out_gifts(MatchSetup& setup) { setup.rules.economy_stats_exclude_shared_income.on = true; }

// Watches what no unit's position tells: the feature under a plot, the totals of the stores, state
// flags and squads are noted before each tick.
void yards(Field& f, u32 tick) {
  Match& match = f.match;
  World& world = match.world;
  if (tick == 0) {
    const u16 lab = f.add(0, "ARMLAB", 500, 500), forge = f.add(1, "FXCVEHW", 1200, 500);
    for (const u8 order : {kinds::standing_fire_order, kinds::standing_move_order})
      issue_state_order(match, lab, order, 0);
    set_unit_squad(match, lab, 3);
    queue_factory_build(match, lab, f.type("ARMPW"), 2);
    queue_factory_build(match, forge, f.type("CORFAV"), 1);
    issue_patrol(match, forge, f.at(1200, 800), false);
    // Player 0 gets number 1 and player 1 number 2, while the blocks filled further down are
    // entries 0 and 1.
    for (u8 player = 0; player < 2; ++player) world.players[player].staging_block = player + 1u;
    f.named["whole"] = f.add(1, "FXCTANK", 1300, 900), f.named["in pieces"] = f.add(1, "FXCTANK", 1400, 900);
    // The world and the land each hold their own plots, so the feature is written into both;
    // changing one alone would leave them in disagreement. It is the plot in column 0, row 40.
    world.plots[40 * world.width_cells].feature =
        match.land->spatial_world.plots[40 * match.land->spatial_world.width].feature = 0;
  }
  // Two units of the same type die at the same tick and differ only in place and severity, 0 and
  // 50.
  if (tick == 100) apply_kill(match, f.named["whole"], {.severity = 0}, 0, 0);
  if (tick == 100) apply_kill(match, f.named["in pieces"], {.severity = 50}, 0, 0);
  // The point is the middle of the plot changed at tick 0: with 16 units to a plot, z 648 falls in
  // row 40.
  f.note({feature_word_under(match, f.at(8, 40 * 16 + 8), nullptr, nullptr)});
  // Written anew before each tick, so there is income to share out whatever the last tick did with
  // it.
  world.staging_blocks[0].metal.produced = 25;
  world.staging_blocks[1].energy.produced = 40;
  for (u8 player = 0; player < 2; ++player) {
    const zq::Player& one = world.players[player];
    // Notes are whole numbers, so the totals are multiplied first to keep two decimals: 12.345 is
    // noted as 1234.
    f.note({static_cast<i64>(one.metal_produced_total * 100), static_cast<i64>(one.energy_produced_total * 100)});
  }
  for (const zq::Unit& unit : match.state.units) {
    if (unit.type_index != 0) f.note({unit.state_flags, unit.squad});
  }
  if (tick % 200 == 0) f.pay();
}

// Gives one order of each listed kind to a unit of its own at tick 0, then lets the match run
// without touching it again.
void orders(Field& f, u32 tick) {
  Match& match = f.match;
  // Each order also carries a point 90 units to the right of the unit. Positions are fixed point
  // with 16 fraction bits, so the shift gives whole units: one at 1200, 960 gets 1290, 960.
  const auto give = [&](u16 unit, u8 kind, u16 target = 0, i32 value = 0, i32 second = 0) {
    const FixedVec3 near = f.at((f.fixture->unit(unit).x >> 16) + 90, f.fixture->unit(unit).z >> 16);
    issue_order(match, unit, kind, false, target, &near, value, second);
  };
  // The loop over the latest kinds runs up to mission_type_count, so a kind added at the end of
  // the list is tried without a new line here. The first of them stands at z 960.
  if (tick == 0) {
    // The latest kinds, which need no line of their own.
    for (u8 kind = kinds::wait_for_attack + 1; kind < kinds::mission_type_count; ++kind)
      give(f.add(0, "ARMPW", 1300, 900 + 60 * (kind - kinds::wait_for_attack)), kind);
    const u16 goal = f.add(1, "CORMSTOR", 1000, 1000), works = f.add(0, "FXAAIRW", 400, 400);
    f.add(0, "FXAVEHW", 560, 400), f.add(1, "FXCAIRW", 1500, 400);
    queue_factory_build(match, works, f.type("FXAFIGH"), 1);
    give(f.add(0, "FXAFIGH", 700, 900), kinds::air_to_ground, goal);
    give(f.add(0, "FXAFIGH", 700, 960), kinds::air_to_ground_hover, goal);
    give(f.add(0, "FXAFIGH", 700, 1020), kinds::vtol_evade);
    give(f.add(0, "FXAFIGH", 700, 1080), kinds::vtol_seek_attack);
    give(f.add(0, "FXAFIGH", 700, 1140), kinds::vtol_seek_guard, goal);
    const u16 pad = f.add(0, "FXAPAD", 700, 1300);
    give(f.add(0, "FXAFIGH", 700, 1200), kinds::vtol_get_repaired, pad);
    // The frame is unfinished, so there is something to help with.
    const u16 swallow = f.add(0, "FXACONA", 800, 600), frame = f.add(0, "ARMSOLAR", 880, 600, false);
    give(swallow, kinds::vtol_help_build, frame);
    const u16 old = f.add(0, "ARMPW", 860, 700);
    give(f.add(0, "FXACONA", 800, 700), kinds::vtol_reclaim_unit, old);
    const u16 hurt = f.add(0, "ARMFLASH", 860, 760);
    // Hurt by hand for two menders: the FXACONA that comes next and the FXAWRIT near the end.
    f.fixture->unit(hurt).health = 300;
    give(f.add(0, "FXACONA", 800, 760), kinds::vtol_repair_unit, hurt);
    give(f.add(0, "FXACONA", 800, 1200), kinds::vtol_reclaim);
    give(f.add(0, "FXATOWR", 900, 1100), kinds::attack_no_move, goal);
    give(f.add(0, "FXATOWR", 900, 1160), kinds::guard_no_move, goal);
    // The type goes in as the value and the target stays 0, since this order seeks a kind of unit
    // and not a certain one.
    give(f.add(0, "ARMPW", 1200, 900), kinds::attack_unit_type, 0, f.type("CORMSTOR"));
    give(f.add(0, "ARMPW", 1200, 960), kinds::wait, 0, 100);
    give(f.add(0, "ARMPW", 1200, 1020), kinds::wait_for_attack);
    give(f.add(0, "ARMPW", 1200, 1080), kinds::make_selectable);
    give(f.add(0, "ARMPW", 1200, 1140), kinds::park);
    give(f.add(0, "ARMPW", 1200, 1200), kinds::teleport);
    give(f.add(0, "ARMPW", 1200, 1260), kinds::self_destruct_fg);
    give(f.add(0, "ARMPW", 1200, 1320), kinds::self_repair);
    give(f.add(0, "ARMPW", 1200, 1380), kinds::stop);
    give(f.add(0, "FXAWRIT", 1300, 1440), kinds::repair_unit_no_move, hurt);
    give(f.add(0, "FXASILO", 1400, 1200), kinds::build_weapon, 0, 3, 1);  // it has no such weapon
  }
}

}  // namespace zq::test
