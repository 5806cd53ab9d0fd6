// Wings: builders that fly and help whoever they guard, gunships, full pads and cargo that is too heavy.
#include <algorithm>

#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::test {

namespace kinds = data::mission_types;

// Changes some unit records and rules, then stages a set of small scenes for aircraft side by side
// in one match. The hover flags, wrecks and guard rules set here are what the scenes below put to
// use. Nearly all orders are given at tick 0. The few later steps, at ticks 180, 300 and 450, find
// their units through f.named, because local names are gone by the next call.
void change_wings(MatchSetup& setup) {
  // Read before the loop changes any record. The result of the search is used unchecked, so
  // ARMFLASH has to be among the records.
  const u16 wreck = std::ranges::find(setup.records, std::string_view("ARMFLASH"), [](const UnitDef& def) {
                      return std::string_view(def.unit_name);
                    })->corpse;
  for (UnitDef& def : setup.records) {
    const std::string_view name = def.unit_name;
    // FXAFIGH is left out on purpose of contrast: it gets the same strafing order below as the
    // FXABOMB, but without this flag.
    if (name == "FXCFIGH" || name == "FXABOMB") def.unit_flags |= unit_flag_hover_attack;
    if (name == "ARMATLAS" || name == "FXAFIGH") def.corpse = wreck;
    if (name == "FXCESTO") def.unit_flags |= unit_flag_is_feature;  // a wall
  }
  setup.rules.air_gunships_hover_to_strafe = {.on = true, .attack_ground = true, .guard_engagements = true};
  setup.rules.air_guard_respects_hold_position.on = true;
}

void build_from_the_air(Field& f, u32 tick) {
  auto& match = f.match;
  // Hands the unit back, so that it can be hurt within the very call that gives an order about it.
  const auto hurt = [&](u16 unit, i16 health) {
    f.fixture->unit(unit).health = health;
    return unit;
  };
  if (tick == 0) {
    // Each of the swallows helps in another work.
    const u16 masters[] = {f.add(0, "FXAWRIT", 600, 600), f.add(0, "FXAWRIT", 600, 700), f.add(0, "FXAWRIT", 600, 800),
                           f.add(0, "ARMLAB", 600, 920), f.add(0, "FXACONA", 600, 1040)};
    // Guards are set before their masters have any work. The remainder by 5 spreads them over z
    // from 640 to 960: five indexes in a row give five different places.
    for (const u16 master : masters)
      issue_guard(match, f.add(0, "FXACONA", 520, 640 + 80 * (master % 5)), master, false);
    issue_mobile_build(match, masters[0], f.type("ARMSOLAR"), f.at(660, 600), false, 0);
    // Hurt first, or there would be nothing to repair.
    issue_repair(match, masters[1], hurt(f.add(0, "ARMFLASH", 660, 700), 200), false);
    issue_reclaim(match, masters[2], f.add(0, "ARMPW", 660, 800), false);
    queue_factory_build(match, masters[3], f.type("ARMPW"), 1);
    issue_mobile_build(match, masters[4], f.type("ARMWIN"), f.at(700, 1040), false, 0);
    issue_mobile_build(match, f.add(1, "CORCOM", 1300, 600), f.type("FXCESTO"), f.at(1360, 600), false, 0);

    // One guards as it flies, one holds its place, and one strikes where nobody is.
    const u16 walker = f.add(1, "CORAK", 1100, 800), still = f.add(1, "FXCFIGH", 1160, 760);
    issue_guard(match, f.add(1, "FXCFIGH", 1160, 700), walker, false);
    // 0 means to hold the position. It is set before the guard order, so that
    // air_guard_respects_hold_position has a case beside the guard above, which keeps its usual
    // setting.
    issue_state_order(match, still, kinds::standing_move_order, 0);
    issue_guard(match, still, walker, false);
    issue_attack_ground(match, f.add(1, "FXCFIGH", 1100, 500), f.at(900, 560), false);
    // Strafing, by one that hovers meanwhile and one that flies on and comes back.
    const u16 store = f.add(1, "FXCSILO", 1000, 1000);
    const FixedVec3 empty = f.at(1000, 600);
    // Passes 0 for the target, so there is just the empty place to strafe. The next two name the
    // store as well.
    issue_order(match, f.add(1, "FXCFIGH", 1200, 560), kinds::air_to_ground, false, 0, &empty, 0, 0);
    issue_order(match, f.add(0, "FXABOMB", 860, 960), kinds::air_to_ground, false, store, &empty, 0, 0);
    issue_order(match, f.add(0, "FXAFIGH", 800, 1000), kinds::air_to_ground, false, store, &empty, 0, 0);
    f.add(1, "FXCESTO", 1300, 700);  // stands as a wall at once
    const u16 tower = f.add(0, "FXATOWR", 1040, 860), friend_of_it = f.add(0, "ARMSOLAR", 1000, 860);
    issue_order(match, tower, kinds::guard_no_move, false, friend_of_it, nullptr, 0, 0);
    issue_patrol(match, f.add(0, "ARMFLASH", 1000, 900), f.at(1100, 900), false);

    // More guests than the pad has room for; one brings cargo, and one carrier is offered too much.
    const u16 pad = f.named["pad"] = f.add(0, "FXAPAD", 700, 1300);
    for (i32 i = 0; i < 3; ++i) {
      issue_order(match, hurt(f.add(0, "FXAFIGH", 600 + 50 * i, 1200), 50), kinds::vtol_landing, false, pad, nullptr, 0,
                  0);
    }
    const u16 lift = f.named["lift"] = f.add(0, "ARMATLAS", 800, 1200);
    issue_load(match, lift, f.add(0, "ARMPW", 840, 1200), false);
    issue_order(match, f.add(0, "ARMATLAS", 900, 1200), kinds::vtol_pickup, false, f.add(0, "FXAHOVR", 940, 1240),
                nullptr, 0, 0);
    issue_order(match, f.add(0, "ARMATLAS", 900, 1060), kinds::vtol_pickup, false, f.add(0, "FXAFIGH", 960, 1060),
                nullptr, 0, 0);
    const u16 runner = f.named["runner"] = f.add(0, "ARMFAV", 1000, 1240);
    issue_patrol(match, runner, f.at(1300, 1240), false);
    // This one takes the runner apart while the next mends it, and the runner itself is on patrol,
    // so both have to follow a moving target.
    issue_order(match, f.add(0, "FXACONA", 960, 1300), kinds::vtol_reclaim_unit, false, runner, nullptr, 0, 0);
    issue_order(match, f.add(0, "FXACONA", 960, 1360), kinds::vtol_repair_unit, false, hurt(runner, 60), nullptr, 0, 0);
  }
  // The lift was told at tick 0 to load a walker, and has had 180 ticks for it before it is sent
  // to the pad, where three hurt guests were sent already.
  if (tick == 180) issue_order(match, f.named["lift"], kinds::vtol_landing, false, f.named["pad"], nullptr, 0, 0);
  // change_wings gave ARMATLAS the corpse of ARMFLASH, which is what can come down here.
  if (tick == 300) kill_unit(match, f.named["lift"], sim::match_runtime::DeathKind::weapon);  // its wreck falls
  if (tick == 450) kill_unit(match, f.named["runner"], sim::match_runtime::DeathKind::left_wreck);
  if (tick % 100 == 0) f.pay();
}

}  // namespace zq::test
