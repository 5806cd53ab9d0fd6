// Armies: whoever fights on land, with all that can be fired, stunned or sent for.
#include <algorithm>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::test {

namespace environment = sim::world_environment;
namespace kinds = data::mission_types;
using sim::match_runtime::Match;

// Seven pairs stand face to face, 450 units apart and 60 from row to row, and i picks their
// orders. Ours patrol in rounds 0, 3 and 6, attack the partner in 1 and 4 and walk in 2 and 5. In
// the odd rounds the enemy walks as well, to within 100 units of where ours began; in the even
// ones it gets no order. Units are placed at tick 0, and only tick 300 steps in again.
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
    // The point is the tower's own place, so the point and the target unit agree.
    issue_attack_special(match, commander, f.at(1000, 980), false, tower);
    f.add(0, "FXATOWR", 760, 1000);
    const u16 target = f.add(1, "FXCLAB", 1000, 1180);
    issue_attack_command(match, f.add(0, "FXABLOW", 700, 1180), target, false);
  }
  if (tick == 300) {
    // Sought by type and not by a remembered index, so units of both sides get the order: CORMIST
    // stands with player 1 and ARMWAR with player 0. Both aim at one spot between the lines.
    for (const zq::Unit& unit : match.state.units) {
      if (unit.type_index != f.type("CORMIST") && unit.type_index != f.type("ARMWAR")) continue;
      issue_attack_ground(match, unit.index, f.at(900, 900), false);
    }
  }
}

// A rule given in braces is replaced as a whole: a field that is not named falls back to its
// default, not to what the setup held before.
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
  rules.units_water_state_rules = {.on = true, .rules = 1, .start_submerged = true};
  rules.air_no_repair_retreat_flag = {.on = true, .flag = 1};
  rules.weapons_timed_shell_detonation = {.on = true, .rule = 1};
  // The list deduces one pointer type, so only rules of the same type fit in it. They need no more
  // than their switch here; those with settings are written out above.
  for (auto* const rule :
       {&rules.weapons_retarget_out_of_range, &rules.weapons_high_arc_ballistic, &rules.weapons_vlaunch_before_turret,
        &rules.air_guard_respects_hold_position, &rules.intel_allied_los_sharing, &rules.units_build_rotation,
        &rules.orders_repairing_state_target_activity, &rules.orders_reclaim_command_any_unit,
        &rules.orders_resurrector_reclaims_features, &rules.units_ignore_null_death_record,
        &rules.units_init_cloaked_after_build, &rules.units_mobile_unit_yardmap, &rules.units_placement_by_builder,
        &rules.units_skip_empty_yardmap}) {
    rule->on = true;
  }
  for (UnitDef& def : setup.records) {  // no carrier takes them, and so they don't fly home to be mended
    const std::string_view name = def.unit_name;
    if (name == "FXAFIGH" || name == "FXCBOMB") def.ability_flags |= unit_ability_not_transportable;
  }
}

// Fights the whole of land under the changed rules and adds a scene of its own at tick 0. Since
// land goes first, its units are made before these; swapping the two would change the order in
// which units are made.
void other_rules(Field& f, u32 tick) {
  land(f, tick);
  if (tick != 0) return;
  Match& match = f.match;
  const u16 builder = f.add(0, "FXAWRIT", 400, 500);
  // They stand at x 460, 480 and 500, on and around the site at 480, 500, so the builder finds its
  // place taken by its own side.
  for (i32 i = 0; i < 3; ++i) f.add(0, "ARMPW", 460 + 20 * i, 500);
  issue_mobile_build(match, builder, f.type("ARMSOLAR"), f.at(480, 500), false, 1);  // they make room
  issue_patrol(match, builder, f.at(500, 700), true);
  issue_guard(match, f.add(0, "FXAWRIT", 400, 560), builder, false);
  f.fixture->unit(f.add(0, "ARMCOM", 300, 700)).health = 900;
}

void rockets(Field& f, u32 tick) {
  Match& match = f.match;
  if (tick == 0) {
    environment::MeteorSettings stones{"FXSTONE", 300, 3, 6, 10};
    environment::enable_meteors(f.meteors);
    environment::configure_meteors(f.meteors, stones);
    const u16 silo = f.named["silo"] = f.add(0, "FXASILO", 500, 500), shield = f.add(1, "FXCSILO", 1500, 1500);
    issue_build_weapon(match, silo, 0, 2);
    issue_build_weapon(match, shield, 0, 1);
    // Both hold one shot from the start, besides those they are told to build, so the order at
    // tick 60 need not wait for the building.
    for (const u16 one : {silo, shield}) f.fixture->unit(one).weapons[0].stockpile = 1;
    f.add(1, "CORSOLAR", 1400, 1500);
    f.add(1, "CORSOLAR", 900, 700);
  }
  // The aim lies 50 units from the shield and 50 from the CORSOLAR at 1400, 1500.
  if (tick == 60) issue_attack_ground(match, f.named["silo"], f.at(1450, 1500), false);
  if (tick == 600) {
    // Set to one again, so the second shot does not hang on what was built or spent since. It aims
    // right at the other CORSOLAR, 600 and 800 units from the shield along the axes, which is 1000
    // in a straight line.
    f.fixture->unit(f.named["silo"]).weapons[0].stockpile = 1;
    issue_attack_ground(match, f.named["silo"], f.at(900, 700), false);
  }
  if (tick % 100 == 0) f.pay();
}

void stuns(Field& f, u32 tick) {
  Match& match = f.match;
  // Places a unit of player 0 and lets it patrol 400 units to the right and 40 down. From x 620
  // that leads to 1020, past the towers, which stand at x 900, 920 and 940.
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
  // The goal is 40 units from the first tower, and 300 ticks are left for a way of about 204 units
  // before the self-destruct order.
  if (tick == 200) issue_ground_move(match, f.named["keg"], f.at(900, 760), false);
  if (tick == 500) issue_order(match, f.named["keg"], kinds::self_destruct, false, 0, nullptr, 0, 0);
  if (tick == 600) {
    for (i32 i = 0; i < 3; ++i) march("ARMWAR", 600, 820 + 80 * i);
  }
  if (tick % 100 == 0) f.pay();
}

// Acts at ticks 0, 150 and 300 only. The crowd is a grid of four rows of ten, 44 units apart.
void crowds(Field& f, u32 tick) {
  if (tick % 150 != 0 || tick > 300) return;
  for (i32 i = 0; i < 40; ++i) {
    const i32 x = 300 + 44 * (i % 10), z = 1400 + 44 * (i / 10);
    // A missing name starts at zero, so the maximum ends as the highest index that was given out.
    // The later ticks count down from it, which relies on the forty having indices in a row.
    if (tick == 0) f.named["first"] = std::max(f.named["first"], f.add(0, i % 3 ? "ARMPW" : "ARMFAV", x, z));
    // At tick 150 the places are handed out backwards: round 0 sends the unit made last to 300,
    // 1400, where the first one was made, so they must pass through each other. At tick 300 the
    // goals are mirrored, and 300, 1400 becomes 1400, 500.
    issue_ground_move(f.match, static_cast<u16>(f.named["first"] - i),
                      tick == 150 ? f.at(x, z) : f.at(1700 - x, 1900 - z), tick == 300);
  }
}

}  // namespace zq::test
