#include "sim/battles/battles.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <ostream>

#include "base/measures.h"
#include "data/campaigns/mission-records.h"
#include "data/mission-types.h"
#include "sim/battles/bodies.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/rules/scenario/mission-units.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;
namespace environment = sim::world_environment;
using sim::match_runtime::Match;

// Walkers, tanks, rockets, mortars, flames and lightning; the great gun; towers; a rolling charge.
void land(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    const char* const ours[] = {"ARMPW", "ARMFLEA", "ARMWAR", "ARMFAV", "ARMFLASH", "ARMSAM", "FXAHOVR"};
    const char* const theirs[] = {"CORAK", "CORFAV", "FXCTANK", "CORMIST", "FXCHOVR", "CORAK", "FXCTANK"};
    for (i32 i = 0; i < 7; ++i) {
      const u16 one = f.add(0, ours[i], 700, 700 + 60 * i), other = f.add(1, theirs[i], 1150, 700 + 60 * i);
      if (i % 3 == 0) issue_patrol(match, one, f.at(1200, 760 + 50 * i), false);
      if (i % 3 == 1) issue_attack_command(match, one, other, false);
      if (i % 3 == 2) issue_ground_move(match, one, f.at(1000, 700 + 60 * i), false);
      if (i % 2 == 1) issue_ground_move(match, other, f.at(800, 700 + 60 * i), false);
    }
    const u16 commander = f.add(0, "ARMCOM", 640, 800), tower = f.add(1, "FXCTOWR", 1000, 980);
    issue_guard(match, f.add(0, "ARMPW", 600, 760), commander, false);
    issue_attack_special(match, commander, f.at(1000, 980), false, tower);
    f.add(0, "FXATOWR", 760, 1000);
    const u16 target = f.add(1, "FXCLAB", 1000, 1180);
    issue_attack_command(match, f.add(0, "FXABLOW", 700, 1180), target, false);
  }
  if (tick == 300) {
    for (const zq::Unit& unit : match.state.units) {
      if (unit.type_index != f.type("CORMIST") && unit.type_index != f.type("ARMWAR")) continue;
      issue_attack_ground(match, unit.index, f.at(900, 900), false);
    }
  }
}

// Ships and submarines, a landing, a yard, and ears in the sea.
void sea(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    const u16 barge = f.named["barge"] = f.add(0, "ARMTSHIP", 1100, 740);
    const u16 scow = f.add(1, "FXCSHIP", 1350, 800);
    issue_attack_command(match, f.add(0, "FXASUB", 1060, 900), scow, false);
    issue_patrol(match, f.add(1, "FXCSUB", 1390, 760), f.at(1050, 820), false);
    issue_ground_move(match, scow, f.at(1050, 1250), false);
    const u16 prey = f.add(1, "FXCSUB", 1400, 860);
    issue_attack_command(match, f.add(0, "FXASUB", 1250, 860), prey, false);
    queue_factory_build(match, f.add(0, "FXAYARD", 1150, 1040), f.type("FXASUB"), 1);
    queue_factory_build(match, f.add(1, "FXCYARD", 1330, 1000), f.type("FXCSHIP"), 1);
    f.add(0, "FXASONR", 1200, 1250);
    f.add(1, "FXCSONR", 1400, 700);
    issue_patrol(match, f.add(0, "FXAHOVR", 1200, 1150), f.at(1380, 900), false);
    for (i32 i = 0; i < 2; ++i) issue_load(match, barge, f.add(0, "ARMPW", 1080 + 40 * i, 590), i != 0);
  }
  if (tick == 700) issue_unload(match, f.named["barge"], f.at(1000, 620), false);
  if (tick % 100 == 0) f.pay();
}

// Fighters, bombers, transports, a flying builder, and pads that mend them.
void air(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    const u16 lab = f.add(1, "FXCLAB", 1300, 900), pad = f.named["pad"] = f.add(0, "FXAPAD", 700, 700);
    f.add(1, "FXCPAD", 1400, 1100);
    for (i32 i = 0; i < 3; ++i) {
      issue_patrol(match, f.add(0, "FXAFIGH", 600, 800 + 50 * i), f.at(1300, 800 + 80 * i), false);
      issue_patrol(match, f.add(1, "FXCFIGH", 1400, 800 + 50 * i), f.at(800, 800 + 80 * i), false);
    }
    issue_attack_command(match, f.add(0, "FXABOMB", 620, 1000), lab, false);
    issue_attack_ground(match, f.add(1, "FXCBOMB", 1350, 1000), f.at(700, 900), false);
    issue_guard(match, f.add(0, "FXABOMB", 620, 1060), pad, false);

    const u16 porter = f.named["porter"] = f.add(0, "ARMATLAS", 700, 1100), passenger = f.add(0, "ARMPW", 760, 1100);
    issue_load(match, porter, passenger, false);
    issue_unload(match, porter, f.at(1000, 1150), true);
    issue_ground_move(match, f.add(1, "FXCLIFT", 1400, 1200), f.at(900, 1200), false);
    f.add(1, "ARMSAM", 1000, 900);
    const u16 swallow = f.named["swallow"] = f.add(0, "FXACONA", 640, 1150);
    issue_mobile_build(match, swallow, f.type("ARMSOLAR"), f.at(700, 1200), false, 0);
  }
  if (tick == 400) {
    const u16 hurt = f.add(0, "FXAFIGH", 800, 620);
    f.fixture->unit(hurt).health = 60;
    issue_order(match, hurt, kinds::vtol_landing, false, f.named["pad"], nullptr, 0, 0);
  }
  if (tick == 500) issue_patrol(match, f.named["swallow"], f.at(900, 900), true);
  if (tick == 700) issue_order(match, f.named["porter"], kinds::vtol_landing, false, 0, nullptr, 0, 0);
}

// Works, drills, wheels and stores; helping, mending, taking apart, taking over and raising the dead.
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
    const u16 sun = f.add(0, "ARMSOLAR", 340, 360, false);
    issue_help_build(match, f.add(0, "FXAWRIT", 300, 300), sun, false);
    const char* const stores[] = {"ARMMSTOR", "FXAESTO", "CORMSTOR", "FXCESTO", "ARMWIN", "FXCWIN", "CORSOLAR"};
    for (i32 i = 0; i < 7; ++i) f.add(i % 4 > 1 || i > 4, stores[i], 260 + 100 * i, 180);
    const u16 hurt = f.add(0, "ARMFLASH", 500, 1700);
    f.fixture->unit(hurt).health = 200;
    issue_repair(match, f.add(0, "FXAWRIT", 460, 1700), hurt, false);
    const u16 scrap = f.add(1, "CORAK", 900, 1700);
    issue_reclaim(match, f.add(1, "CORCK", 860, 1700), scrap, false);
    const u16 prize = f.add(1, "FXCTANK", 1120, 1700);
    issue_capture(match, f.add(0, "ARMCOM", 1060, 1700), prize, false);
    f.named["mender"] = f.add(0, "FXAREVV", 1300, 1700);
    kill_unit(match, f.add(0, "ARMFLASH", 1360, 1700), sim::match_runtime::DeathKind::left_wreck);
    issue_repair_patrol(match, f.add(1, "CORCK", 1500, 1500), f.at(1300, 1500), false);
    issue_feature_reclaim(match, f.add(1, "CORCK", 980, 130), f.at(968, 136), false);
  }
  if (tick == 30) {
    const FixedVec3 wreck = f.at(1360, 1700);
    issue_order(match, f.named["mender"], kinds::resurrect, false, 0, &wreck, 0, 0);
  }
  if (tick % 200 == 0) f.pay();
}

// Who hides, who listens, who blinds; a mine; gifts; and orders that change how units behave.
void unseen(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    f.add(0, "FXARADR", 600, 600);
    f.named["radar"] = f.add(1, "FXCRADR", 1200, 600);
    const u16 mender = f.named["mender"] = f.add(0, "FXAREVV", 700, 700), commander = f.add(1, "CORCOM", 1100, 800);
    issue_cloak(match, mender, true);
    issue_ground_move(match, mender, f.at(1300, 700), false);
    issue_cloak(match, commander, true);
    const u16 mine = f.add(0, "FXABLOW", 900, 900);
    issue_order(match, mine, kinds::standby_mine, false, 0, nullptr, 0, 0);
    issue_ground_move(match, f.add(1, "CORAK", 1100, 900), f.at(700, 900), false);
    const u16 still = f.add(1, "FXCTANK", 1000, 1000);
    issue_state_order(match, still, kinds::standing_fire_order, 0);
    issue_state_order(match, still, kinds::standing_move_order, 0);
    issue_ground_move(match, f.add(0, "ARMFAV", 800, 1000), f.at(1200, 1000), false);
    f.named["gift"] = f.add(0, "ARMSOLAR", 800, 700);
    issue_order(match, f.add(0, "ARMPW", 700, 1100), kinds::self_destruct, false, 0, nullptr, 0, 0);
  }
  if (tick == 120) issue_cloak(match, f.named["mender"], false);
  if (tick == 200) issue_order(match, f.named["radar"], kinds::deactivate, false, 0, nullptr, 0, 0);
  if (tick == 400) issue_order(match, f.named["radar"], kinds::activate, false, 0, nullptr, 0, 0);
  if (tick == 300) transfer_unit(match, f.named["gift"], 1, nullptr);
}

// Great rockets and those that stop them, stones from the sky, and trees that burn.
void rockets(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    environment::MeteorSettings stones{"FXSTONE", 300, 3, 6, 10};
    environment::enable_meteors(f.meteors);
    environment::configure_meteors(f.meteors, stones);
    const u16 silo = f.named["silo"] = f.add(0, "FXASILO", 500, 500), shield = f.add(1, "FXCSILO", 1500, 1500);
    issue_build_weapon(match, silo, 0, 2);
    issue_build_weapon(match, shield, 0, 1);
    for (const u16 one : {silo, shield}) f.fixture->unit(one).weapons[0].stockpile = 1;
    f.add(1, "CORSOLAR", 1400, 1500);
    f.add(1, "CORSOLAR", 900, 700);
  }
  if (tick == 60) issue_attack_ground(match, f.named["silo"], f.at(1450, 1500), false);
  if (tick == 600) {
    f.fixture->unit(f.named["silo"]).weapons[0].stockpile = 1;
    issue_attack_ground(match, f.named["silo"], f.at(900, 700), false);
  }
  if (tick % 100 == 0) f.pay();
}

// Two computers, each with a commander and a works.
void computers(Field& f, u32 tick) {
  if (tick == 0) {
    f.add(0, "ARMCOM", 330, 1640);
    f.add(0, "ARMLAB", 480, 1640);
    f.add(1, "CORCOM", 900, 1700);
    f.add(1, "FXCVEHW", 780, 1700);
    for (i32 i = 0; i < 4; ++i) f.add(1, "FXCTANK", 760 + 40 * i, 1500);
  }
  if (tick % 100 == 0) f.pay();
}

void note_goals(Field& f) {
  const auto& scenario = f.match.contest->scenario;
  f.note({f.match.contest->outcome, f.match.contest->outcome_state.countdown, f.match.contest->outcome_state.flags});
  for (const auto& conditions : {std::span(scenario.victory), std::span(scenario.defeat)}) {
    for (const auto& one : conditions) {
      if (one) f.note({one->satisfied, one->celebrated, one->num_units, one->num_left_to_kill, one->point_y});
    }
  }
}

void give_goals(MatchSetup& setup) {
  setup.keys["KillUnitType"] = "FXCTANK, 2";
  setup.keys["MoveUnitToRadius"] = "ARMPW, 1000, 900, 100";
  setup.keys["DeathTimerRunsOut"] = "60";
}

// Units that come with scripts, and ends that they can reach.
void mission(Field& f, u32 tick) {
  note_goals(f);
  if (tick != 0) return;
  f.match.contest->outcome_settings.campaign = true;
  const auto unit = [&](const char* type, const char* ident, u8 player, i32 x, i32 z, const char* script) {
    data::campaign::MissionUnit made;
    const FixedVec3 place = f.at(x, z);
    made.unit_name = type, made.ident = ident, made.player = player, made.initial_mission = script;
    made.x = place.x, made.y = place.y, made.z = place.z;
    return made;
  };
  const data::campaign::MissionUnit units[] = {
      unit("ARMCOM", "Marshal", 1, 700, 800, ""),
      unit("ARMPW", "Runner", 1, 760, 800, "M 1000 900, W 3, P 700 900"),
      unit("ARMFLASH", "", 1, 760, 860, "G Marshal"),
      unit("FXCTANK", "", 2, 1300, 800, "A ARMPW"),
      unit("FXCTANK", "", 2, 1300, 860, "P 900 860, P 1300 860"),
      unit("CORCK", "", 2, 1400, 800, "B CORSOLAR 1 1450 860"),
      unit("CORMIST", "", 2, 1300, 920, "A 900 900"),
      unit("CORAK", "", 2, 1350, 980, "W 10 300, M 800 980, D"),
      unit("ARMATLAS", "Lift", 1, 600, 700, "M 700 600, U 760 640"),
      unit("ARMFLEA", "", 1, 600, 760, "I Lift"),
      unit("ARMPW", "Sentry", 1, 820, 940, "O 0 1, WA Runner, S"),
      unit("ARMWAR", "", 1, 700, 980, "WA, O 2, M 800 1000, Z"),
      unit("FXASILO", "", 1, 500, 900, "BW 2"),
      unit("ARMLAB", "", 1, 503, 1007, "B ARMPW 2"),
  };
  EXPECT_TRUE(create_mission_units(f.match, units));
}

// What no button gives: orders that missions, machines and other orders make.
void orders(Field& f, u32 tick) {
  Match& match = f.match;
  const auto give = [&](u16 unit, u8 kind, u16 target = 0, i32 value = 0, i32 second = 0) {
    const FixedVec3 near = f.at((f.fixture->unit(unit).x >> 16) + 90, f.fixture->unit(unit).z >> 16);
    issue_order(match, unit, kind, false, target, &near, value, second);
  };
  if (tick == 0) {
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
    const u16 swallow = f.add(0, "FXACONA", 800, 600), frame = f.add(0, "ARMSOLAR", 880, 600, false);
    give(swallow, kinds::vtol_help_build, frame);
    const u16 old = f.add(0, "ARMPW", 860, 700);
    give(f.add(0, "FXACONA", 800, 700), kinds::vtol_reclaim_unit, old);
    const u16 hurt = f.add(0, "ARMFLASH", 860, 760);
    f.fixture->unit(hurt).health = 300;
    give(f.add(0, "FXACONA", 800, 760), kinds::vtol_repair_unit, hurt);
    give(f.add(0, "FXACONA", 800, 1200), kinds::vtol_reclaim);
    give(f.add(0, "FXATOWR", 900, 1100), kinds::attack_no_move, goal);
    give(f.add(0, "FXATOWR", 900, 1160), kinds::guard_no_move, goal);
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
  }
}

// Rules that mods turn on, all at once.
void change_rules(MatchSetup& setup) {
  data::match_rules::MatchRules& rules = setup.rules;
  rules.orders_weapons_free_while_busy = {.on = true, .states = {true, true, true, true, true}};
  rules.orders_build_site_kickout = {.on = true, .place_over_own_units = true, .kickout = true};
  rules.orders_con_patrol_guard_options = {.on = true, .patrol = {0, 1, 2}, .guard = {0, 1, 2}, .guard_hook = true};
  rules.orders_selective_weapon_occupy = {.on = true, .attack = 1, .suppress = 1};
  rules.air_gunships_hover_to_strafe = {.on = true, .attack_ground = true, .guard_engagements = true};
  rules.repair_rate = {.on = true, .mode = 2};
  rules.repair_healtime_self_heal = {.on = true, .cadence = 1, .work_multiplier = 2};
  rules.veterancy_model = {.on = true, .level_source = 1, .default_thresholds = {1, 2, 3}, .threshold_count = 3};
  rules.economy_deterministic_wind = {.on = true, .rng = 1};
  rules.units_water_state_rules = {.on = true, .rules = 1};
  rules.weapons_timed_shell_detonation = {.on = true, .rule = 1};
  for (auto* const rule :
       {&rules.weapons_retarget_out_of_range, &rules.weapons_high_arc_ballistic, &rules.weapons_vlaunch_before_turret,
        &rules.air_guard_respects_hold_position, &rules.intel_allied_los_sharing, &rules.units_build_rotation,
        &rules.orders_repairing_state_target_activity, &rules.orders_reclaim_command_any_unit}) {
    rule->on = true;
  }
}

void other_rules(Field& f, u32 tick) {
  land(f, tick);
  if (tick != 0) return;
  Match& match = f.match;
  const u16 builder = f.add(0, "FXAWRIT", 400, 500);
  for (i32 i = 0; i < 3; ++i) f.add(0, "ARMPW", 460 + 20 * i, 500);
  issue_mobile_build(match, builder, f.type("ARMSOLAR"), f.at(480, 500), false, 1);  // they make room
  issue_repair_patrol(match, builder, f.at(500, 700), true);
  issue_guard(match, f.add(0, "FXAWRIT", 400, 560), builder, false);
  f.fixture->unit(f.add(0, "ARMCOM", 300, 700)).health = 900;
}

void change_computers(MatchSetup& setup) {
  data::match_rules::MatchRules& rules = setup.rules;
  rules.ai_income_multipliers = {.on = true, .production = {2, 3, 4}, .reclaim = {2, 3, 4}};
  rules.ai_factory_tick_filter = {.on = true, .skip_busy_background_queue = true, .power_toggle = 1};
  rules.ai_builder_withhold_threshold = {.on = true, .builders = 2};
  rules.ai_attack_wave_size = {.on = true, .units = 2};
  rules.ai_patrol_group_size = {.on = true, .units = 2};
  rules.ai_squad_assignment = {.on = true, .rules = 1};
  rules.ai_nearest_enemy_filter = {.on = true, .rules = 1};
  for (auto* const rule : {&rules.ai_squad5_factory_tick, &rules.ai_commander_keeps_orders_when_damaged,
                           &rules.ai_patrol_null_enemy_skip}) {
    rule->on = true;
  }
}

// The same two computers, richer and bolder, and with an army each.
void bold_computers(Field& f, u32 tick) {
  computers(f, tick);
  for (i32 i = 0; tick == 0 && i < 8; ++i) {
    f.add(0, i % 2 ? "ARMFLASH" : "ARMPW", 300 + 40 * i, 1480);
    f.add(1, i % 2 ? "CORMIST" : "FXCFIGH", 700 + 40 * i, 1360);
  }
}

// Towers that guard and stun; who cannot be stunned, who is already; what is stunned while it works, flies or drives.
void stuns(Field& f, u32 tick) {
  Match& match = f.match;
  const auto march = [&](const char* type, i32 x, i32 z) {
    const u16 unit = f.add(0, type, x, z);
    issue_patrol(match, unit, f.at(x + 400, z + 40), false);
    return unit;
  };
  if (tick == 0) {
    for (i32 i = 0; i < 3; ++i) f.add(1, "FXCTOWR", 900 + 20 * i, 800 + 130 * i);
    f.add(1, "FXCRADR", 1000, 980);
    for (i32 i = 0; i < 4; ++i) march(i % 2 ? "ARMPW" : "ARMFAV", 620, 780 + 70 * i);
    march("ARMCOM", 640, 1060);
    march("FXAHOVR", 600, 1120);
    const u16 builder = f.add(0, "FXAWRIT", 760, 960);
    issue_mobile_build(match, builder, f.type("ARMSOLAR"), f.at(800, 900), false, 0);
    issue_guard(match, f.add(0, "FXAWRIT", 760, 1000), builder, false);
    f.named["keg"] = f.add(0, "FXABLOW", 700, 720);
  }
  if (tick == 200) issue_ground_move(match, f.named["keg"], f.at(900, 760), false);
  if (tick == 500) issue_order(match, f.named["keg"], kinds::self_destruct, false, 0, nullptr, 0, 0);
  if (tick == 600) {
    for (i32 i = 0; i < 3; ++i) march("ARMWAR", 600, 820 + 80 * i);
  }
  if (tick % 100 == 0) f.pay();
}

// Full and overfull transports, cargo that dies on the way or cannot come along, and landings where there is no room.
void transports(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    const u16 barge = f.named["barge"] = f.add(0, "ARMTSHIP", 1100, 740);
    for (i32 i = 0; i < 5; ++i) {
      issue_load(match, barge, f.add(0, i % 2 ? "ARMFLEA" : "ARMPW", 1000 + 36 * i, 590), i != 0);
    }
    issue_load(match, barge, f.add(0, "ARMCOM", 960, 560), true);
    const u16 lifts[] = {f.add(0, "ARMATLAS", 700, 500), f.add(0, "ARMATLAS", 760, 500),
                         f.add(0, "ARMATLAS", 820, 500)};
    const u16 tank = f.add(0, "ARMFLASH", 700, 440), walker = f.named["walker"] = f.add(0, "ARMPW", 760, 440);
    for (const u16 lift : lifts) issue_load(match, lift, lift == lifts[0] ? tank : walker, false);
    issue_unload(match, lifts[0], f.at(1080, 760), true);  // into the sea
    issue_unload(match, lifts[1], f.at(900, 480), true);
    issue_ground_move(match, lifts[1], f.at(700, 560), true);
    f.named["lift"] = lifts[0];
  }
  if (tick == 400) kill_unit(match, f.named["walker"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 600) issue_unload(match, f.named["barge"], f.at(1000, 620), false);
  if (tick == 800) issue_stop(match, f.named["lift"]);
  if (tick == 900) issue_unload(match, f.named["lift"], f.at(860, 520), false);
  if (tick == 1200) kill_unit(match, f.named["barge"], sim::match_runtime::DeathKind::left_wreck);
}

// Aircraft that follow, evade, stop in the air and lose whom they were after.
void flights(Field& f, u32 tick) {
  Match& match = f.match;
  const auto give = [&](const char* type, i32 x, i32 z, u8 kind, u16 target) {
    const u16 unit = f.add(0, type, x, z);
    const FixedVec3 near = f.at(x + 300, z);
    issue_order(match, unit, kind, false, target, &near, 0, 0);
    return unit;
  };
  if (tick == 0) {
    const u16 leader = f.named["leader"] = f.add(0, "FXAFIGH", 700, 700);
    issue_patrol(match, leader, f.at(1400, 1100), false);
    issue_guard(match, f.add(0, "FXAFIGH", 640, 700), leader, false);
    issue_guard(match, f.add(0, "FXABOMB", 640, 760), leader, false);
    const u16 prey = f.named["prey"] = f.add(1, "FXCLIFT", 1300, 800);
    issue_patrol(match, prey, f.at(800, 1200), false);
    give("FXAFIGH", 600, 840, kinds::air_to_air, prey);
    give("FXAFIGH", 600, 900, kinds::vtol_evade, prey);
    give("FXAFIGH", 600, 960, kinds::vtol_seek_attack, prey);
    give("FXAFIGH", 600, 1020, kinds::vtol_seek_guard, leader);
    const u16 goal = f.named["goal"] = f.add(1, "CORMSTOR", 1200, 1000);
    give("FXABOMB", 600, 1080, kinds::air_strike, goal);
    give("FXAFIGH", 600, 1140, kinds::air_to_ground_hover, goal);
    f.named["stopped"] = give("FXAFIGH", 600, 1200, kinds::air_to_ground, goal);
    f.add(1, "CORMIST", 1260, 1060);
    f.add(0, "FXAPAD", 700, 1300);
  }
  if (tick == 100) issue_stop(match, f.named["stopped"]);
  if (tick == 260) kill_unit(match, f.named["goal"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 500) kill_unit(match, f.named["prey"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 700) kill_unit(match, f.named["leader"], sim::match_runtime::DeathKind::left_wreck);
}

// More units look for their way at once than there is time for.
void crowds(Field& f, u32 tick) {
  if (tick % 150 != 0 || tick > 300) return;
  for (i32 i = 0; i < 40; ++i) {
    const i32 x = 300 + 44 * (i % 10), z = 1400 + 44 * (i / 10);
    if (tick == 0) f.named["first"] = std::max(f.named["first"], f.add(0, i % 3 ? "ARMPW" : "ARMFAV", x, z));
    issue_ground_move(f.match, static_cast<u16>(f.named["first"] - i),
                      tick == 150 ? f.at(x, z) : f.at(1700 - x, 1900 - z), tick == 300);
  }
}

void give_all_goals(MatchSetup& setup) {
  setup.keys = {{"CampaignObjectiveRules", "2"},
                {"KillEnemyCommander", "1"},
                {"KillAllMobileUnits", "1"},
                {"BuildUnitType", "ARMSOLAR"},
                {"CaptureUnitType", "CORAK"},
                {"KillAllOfType", "FXCTANK"},
                {"KillUnitType", "CORFAV, 2"},
                {"MoveUnitToRadius", "ARMPW, 900, 700, 100"},
                {"UnitTypePassesX", "ARMFAV, 1000"},
                {"UnitTypePassesZ", "anytype, 1300"},
                {"VictoryTimerRunsOut", "20"},
                {"CommanderKilled", "1"},
                {"AllUnitsKilled", "1"},
                {"AllUnitsKilledOfType", "ARMFLASH"},
                {"UnitTypeKilled", "ARMFLEA, 2"},
                {"DeathTimerRunsOut", "50"},
                {"AnyUnitPassesX", "200"}};
}

// Every objective of a mission is met in its turn.
void goals(Field& f, u32 tick) {
  Match& match = f.match;
  note_goals(f);
  const auto end = [&](const char* name) {
    kill_unit(match, f.named[name], sim::match_runtime::DeathKind::left_wreck);
  };
  if (tick == 0) {
    match.contest->outcome_settings.campaign = true;
    name_commanders(match);
    f.named["marshal"] = f.add(0, "ARMCOM", 700, 800);
    f.named["regent"] = f.add(1, "CORCOM", 1500, 1500);
    issue_ground_move(match, f.add(0, "ARMPW", 700, 700), f.at(900, 700), false);
    issue_ground_move(match, f.add(0, "ARMFAV", 820, 1100), f.at(1100, 1340), false);
    issue_mobile_build(match, f.add(0, "FXAWRIT", 620, 620), f.type("ARMSOLAR"), f.at(660, 560), false, 0);
    issue_capture(match, f.named["marshal"], f.named["walker"] = f.add(1, "CORAK", 760, 840), false);
    const char* const others[] = {"FXCTANK", "CORFAV", "CORFAV 2", "FXCTANK 2"};
    for (i32 i = 0; i < 4; ++i) {
      f.named[others[i]] =
          f.add(1, std::string_view(others[i]).substr(0, i == 1 || i == 2 ? 6 : 7), 1400 + 60 * i, 600);
    }
    f.named["flea"] = f.add(0, "ARMFLEA", 500, 500), f.named["other flea"] = f.add(0, "ARMFLEA", 500, 560);
    f.add(0, "ARMFLASH", 500, 620);
  }
  if (tick == 100) end("FXCTANK"), end("flea");
  if (tick == 160) end("CORFAV");
  if (tick == 220) end("CORFAV 2");
  if (tick == 300) end("FXCTANK 2");
  if (tick == 620) end("regent");
  if (tick == 700) end("other flea");
  if (tick % 300 == 50) keep_goals(f);
}

// A map of a campaign that asks for nothing in particular: whoever is the last has won.
void beat_the_last(Field& f, u32 tick) {
  Match& match = f.match;
  note_goals(f);
  if (tick == 0) {
    match.contest->outcome_settings.campaign = true;
    f.add(0, "ARMPW", 700, 700);
    f.named["last"] = f.add(1, "CORAK", 1200, 700);
  }
  if (tick == 40) kill_unit(match, f.named["last"], sim::match_runtime::DeathKind::left_wreck);
}

// Two players fight to the last unit, and the last commander comes back.
void last_stand(Field& f, u32 tick) {
  Match& match = f.match;
  note_goals(f);
  if (tick == 0) {
    name_commanders(match);
    match.world.commander_rule = 2;  // he comes back
    f.named["marshal"] = f.add(0, "ARMCOM", 700, 800);
    f.named["regent"] = f.add(1, "CORCOM", 1000, 800);
    issue_attack_special(match, f.named["marshal"], f.at(1000, 800), false, f.named["regent"]);
  }
  if (tick == 200) kill_unit(match, f.named["marshal"], sim::match_runtime::DeathKind::left_wreck);
  if (tick == 500) kill_unit(match, f.named["regent"], sim::match_runtime::DeathKind::left_wreck);
}

void leave_out_gifts(MatchSetup& setup) { setup.rules.economy_stats_exclude_shared_income.on = true; }

// Works whose units take after them, gifts that count as nobody's income, deaths that another machine has decided, and
// what grows at the map's edge.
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
    for (u8 player = 0; player < 2; ++player) world.players[player].staging_block = player + 1u;
    f.named["whole"] = f.add(1, "FXCTANK", 1300, 900), f.named["in pieces"] = f.add(1, "FXCTANK", 1400, 900);
    world.plots[40 * world.width_cells].feature =
        match.land->spatial_world.plots[40 * match.land->spatial_world.width].feature = 0;
  }
  if (tick == 100) apply_kill(match, f.named["whole"], {.severity = 0}, 0, 0);
  if (tick == 100) apply_kill(match, f.named["in pieces"], {.severity = 50}, 0, 0);
  f.note({feature_word_under(match, f.at(8, 40 * 16 + 8), nullptr, nullptr)});
  world.staging_blocks[0].metal.produced = 25;
  world.staging_blocks[1].energy.produced = 40;
  for (u8 player = 0; player < 2; ++player) {
    const zq::Player& one = world.players[player];
    f.note({static_cast<i64>(one.metal_produced_total * 100), static_cast<i64>(one.energy_produced_total * 100)});
  }
  for (const zq::Unit& unit : match.state.units) {
    if (unit.type_index != 0) f.note({unit.state_flags, unit.squad});
  }
  if (tick % 200 == 0) f.pay();
}

// Only what somebody sees is shown, the map is uncovered as they go, and then one side is played elsewhere.
void fog(Field& f, u32 tick) {
  namespace sight_flag = sim::visibility_state::sight_flag;
  Match& match = f.match;
  if (tick == 0) {
    match.world.sight_rules = sight_flag::mapping | sight_flag::line_of_sight;
    reset_sight_buffers(match, true);
    const u16 lift = f.add(0, "ARMATLAS", 500, 500), walker = f.add(0, "ARMPW", 560, 560);
    issue_patrol(match, lift, f.at(1400, 700), false);
    issue_ground_move(match, walker, f.at(1100, 900), false);
    issue_patrol(match, f.add(1, "CORFAV", 1300, 900), f.at(700, 900), false);
    issue_mobile_build(match, f.add(1, "CORCK", 1400, 600), f.type("CORSOLAR"), f.at(1450, 660), false, 0);
    f.add(1, "FXCRADR", 1200, 1200);
  }
  if (tick == 200) match.world.players[1].controller = controller::remote;
}

constexpr Battle all[] = {
    {"land", "gravel", 1200, nullptr, false, land},
    {"sea", "inlet v1.2", 1200, nullptr, false, sea},
    {"air", "gravel", 1200, nullptr, false, air},
    {"works", "quarry", 1500, nullptr, false, works},
    {"unseen", "gravel", 800, nullptr, false, unseen},
    {"rockets", "knoll", 1200, nullptr, false, rockets},
    {"computers", "oxbow", 2000, nullptr, true, computers},
    {"mission", "gravel", 1000, give_goals, false, mission},
    {"orders", "gravel", 800, nullptr, false, orders},
    {"rules", "gravel", 1000, change_rules, false, other_rules},
    {"strategies", "oxbow", 2500, change_computers, true, bold_computers},
    {"stuns", "gravel", 1000, nullptr, false, stuns},
    {"transports", "inlet v1.2", 1300, nullptr, false, transports},
    {"flights", "gravel", 1000, nullptr, false, flights},
    {"crowds", "oxbow", 800, nullptr, false, crowds},
    {"goals", "gravel", 900, give_all_goals, false, goals},
    {"survival", "gravel", 700, nullptr, false, last_stand},
    {"clicks", "gravel", 100, nullptr, false, click_everywhere},
    {"yards", "gravel", 900, leave_out_gifts, false, yards},
    {"fog", "gravel", 500, nullptr, false, fog},
    {"hands", "gravel", 400, nullptr, false, play_with_both_hands},
    {"woods", "knoll", 700, change_woods, false, crowd_the_woods},
    {"bodies", "gravel", 180, nullptr, false, drive_bodies},
    {"balance", "gravel", 40, nullptr, false, balance_bodies},
    {"watching", "gravel", 450, nullptr, false, lose_and_watch},
    {"allies", "gravel", 300, nullptr, false, win_together},
    {"peers", "gravel", 300, nullptr, false, fight_from_afar},
    {"arsenal", "inlet v1.2", 500, change_guns, false, fire_odd_guns},
    {"wings", "gravel", 700, change_wings, false, build_from_the_air},
    {"bases", "oxbow", 600, change_bases, true, keep_bases},
    {"edges", "gravel", 400, nullptr, false, live_at_the_edge},
    {"sites", "gravel", 500, change_sites, false, clear_sites},
    {"hills", "knoll", 300, change_hills, false, look_over_hills},
    {"papers", "gravel", 60, nullptr, false, keep_papers},
    {"duel", "gravel", 250, nullptr, false, beat_the_last},
};

}  // namespace

std::span<const Battle> battles() { return all; }
void PrintTo(const Battle& battle, std::ostream* out) { *out << battle.name; }

}  // namespace zq::test
