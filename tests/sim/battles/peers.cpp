// Peers: a battle between two machines, of which the other one tells what its side does.
#include <cstdlib>

#include "data/legacy-defs.h"
#include "sim/battles/fights.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/helped-building.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/units/mirrored-movement.h"
#include "sim/rules/weapons/match-shots.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::test {
namespace {

using sim::match_runtime::DeathKind;
using sim::match_runtime::Match;

// Places both sides under the names that later ticks use. The units stand and the commanders are
// named while the match is still local; only then does it become a network game with player 1 run
// from elsewhere.
void gather(Field& f) {
  Match& match = f.match;
  f.named["marshal"] = f.add(0, "ARMCOM", 700, 800);
  f.named["walker"] = f.add(0, "ARMPW", 760, 900);
  f.named["frame"] = f.add(0, "ARMSOLAR", 700, 1000, false);
  f.named["gift"] = f.add(0, "ARMFAV", 600, 700);
  f.named["victim"] = f.add(0, "ARMFLASH", 900, 860);
  name_commanders(match);
  match.world.tick_flags |= game_flag::network;
  match.world.players[1].controller = controller::remote;
  const char* const theirs[] = {"CORCOM",  "CORAK",   "CORMIST", "FXCTANK", "FXCFIGH",
                                "FXCBOMB", "FXCSILO", "FXCTOWR", "FXCLIFT", "CORFAV"};
  // Two rows of five: i = 7, the FXCTOWR, lands in the second row at (1240, 930). Each unit's type
  // doubles as its name in f.named.
  for (i32 i = 0; i < 10; ++i) f.named[theirs[i]] = f.add(1, theirs[i], 1100 + 70 * (i % 5), 800 + 130 * (i / 5));
  f.named["mortar"] = f.add(1, "ARMWAR", 1100, 1100);
  f.named["their frame"] = f.add(1, "CORSOLAR", 860, 1000, false);

  issue_attack_command(match, f.named["victim"], f.named["CORAK"], false);
  issue_help_build(match, f.named["marshal"], f.named["their frame"], false);
}

// Whatever a unit carries is fired at the same place.
void hear_shots(Field& f) {
  Match& match = f.match;
  const zq::Unit& aim = match.state.units[f.named["victim"]];
  for (const zq::Unit& unit : match.state.units) {
    // Type 0 marks an empty place among the units. Ownership is checked anew at each call, so a
    // unit that changes sides during the battle joins or leaves the volley.
    if (unit.type_index == 0 || unit.player_id != 1) continue;
    for (u8 slot = 0; slot < 3; ++slot) {
      const i32 weapon = unit.weapons[slot].weapon_type;
      // Weapon types are one higher than the weapon number that a shot carries, and 0 and 1 both
      // mean that the slot has no weapon.
      if (weapon <= 1) continue;
      // The event is made by hand, as if it had come from the other machine. Positions are fixed
      // point with 65536 to the unit, so shots start 20 above the shooter. The heading wraps at 16
      // bits: 60000 + 9000 becomes 3464.
      apply_shot(match, {.position = {unit.x, unit.y + 20 * 65536, unit.z},
                         .target = {aim.x, aim.y, aim.z},
                         .weapon = static_cast<u8>(weapon - 1),
                         .interceptor = slot == 0,
                         .heading = static_cast<u16>(unit.heading + 9000),
                         .pitch = 2000,
                         .target_unit = {aim.index},
                         .unit = {unit.index},
                         .slot = slot});
    }
  }
}

// Their units go where their machine has said, one by land and one by air.
void move_mirrors(Field& f, u32 tick) {
  // New goals are written every 20 ticks, and the mirrored units take a step towards them at every
  // tick.
  Match& match = f.match;
  if (tick % 20 == 0) {
    auto& car = *match.movement->ground_runtimes[f.named["CORFAV"]];
    const zq::Unit& unit = match.state.units[f.named["CORFAV"]];
    const auto x = static_cast<i16>(unit.x >> 16), z = static_cast<i16>(unit.z >> 16);
    // The car turns round every 40 ticks: at ticks 0 and 20 the way leads 90 ahead, at 40 and 60
    // it leads 90 back. Points are whole units, hence the shift by 16 above.
    const auto ahead = static_cast<i16>(tick % 80 < 40 ? 90 : -90);
    // The count has to agree with the number of points written in the next line.
    car.mirrored_navigation.count = 3;
    car.mirrored_navigation.points = {{{x, z}, {static_cast<i16>(x + ahead), z}, {x, static_cast<i16>(z + ahead)}}};
    car.motion.speed = 2 * 65536;
    auto& plane = match.movement->air_drivers[f.named["FXCFIGH"]];
    set_movement_layer(match, f.named["FXCFIGH"], unit_state::in_air);
    const FixedVec3 goal = f.at(900 + static_cast<i32>(tick), 700);
    plane.target_x = goal.x, plane.target_y = goal.y + 70 * 65536, plane.target_z = goal.z;
    // The heading runs round the circle and wraps at 16 bits: tick 220 gives 66000, which is kept
    // as 464.
    plane.target_heading = static_cast<u16>(tick * 300);
  }
  for (const char* const name : {"CORFAV", "FXCFIGH", "CORAK"}) {
    // CORAK is killed at tick 150, and a unit whose place has become empty must not be stepped.
    if (match.state.units[f.named[name]].type_index == 0) continue;
    step_mirrored_movement(match, f.named[name]);
    // Height is refreshed after the step, so that it belongs to the new place.
    refresh_mirrored_height(match, f.named[name]);
  }
}

}  // namespace

// A timetable of events that the other machine would send, called straight on the match. Times
// matter: whatever takes part in an event must still be there, so the marshal captures at tick 160
// and dies at tick 200.
void fight_from_afar(Field& f, u32 tick) {
  Match& match = f.match;
  // Comes first, since everything below looks its units up by the names given there.
  if (tick == 0) gather(f);
  // Returns a reference, because the events change the slot itself; without the auto& the lambda
  // would hand out a copy.
  const auto slot = [&](const char* name) -> auto& { return match.slots[f.named[name]]; };
  move_mirrors(f, tick);
  // Volleys come at ticks 10, 70, 130 and so on, between the fixed events.
  if (tick % 60 == 10) hear_shots(f);
  if (tick == 30) launch_meteor(match, 15, f.at(900, 900), {65536, -4 * 65536, 0}, false);
  if (tick == 40) apply_damage_event(match, slot("walker"), &slot("CORAK"), 90, 1, 64);
  if (tick == 45) apply_damage_event(match, slot("walker"), &slot("CORAK"), 60, 2, 0);  // stunned
  if (tick == 50) apply_damage_event(match, slot("walker"), nullptr, 40, 10, 0);        // mended
  // Ten calls, one at each of the ticks 50 to 59, which add up to 1.2.
  if (tick >= 50 && tick < 60) take_building_help(match, f.named["frame"], f.named["CORCOM"], 0.12F);
  // CORMIST is linked to FXCLIFT here, and at tick 100 the same call names 0 in place of the
  // carrier.
  if (tick == 70) apply_carry_link(match, f.named["CORMIST"], f.named["FXCLIFT"], -1, 0);
  if (tick == 100) apply_carry_link(match, f.named["CORMIST"], 0, -1, 1);
  if (tick == 80) link_built_unit(match, slot("their frame"), slot("CORCOM"));
  if (tick == 110) transfer_unit(match, f.named["gift"], 1, nullptr);
  // Goes along with one transfer only; the other two pass null, so both ways of handing over a
  // unit are played.
  const sim::match_runtime::TransferredUnit state{0.25F, 77, 100, 20000, 300, {1, 2, 3}};
  if (tick == 120) transfer_unit(match, f.named["FXCTOWR"], 0, &state);
  if (tick == 125) transfer_unit(match, f.named["FXCSILO"], 0, nullptr);
  if (tick == 140) apply_kill(match, f.named["FXCTANK"], {DeathKind::weapon, 40, 1}, f.named["victim"], 0);
  if (tick == 150) apply_kill(match, f.named["CORAK"], {DeathKind::self_destruction, 100, 2}, 0, 200);
  if (tick == 160) capture_unit(match, slot("FXCBOMB"), slot("marshal"));
  if (tick == 200) {
    // Set right before the marshal is killed, so the battle up to here runs without this change of
    // rule.
    match.world.commander_rule = 1;
    kill_unit(match, f.named["marshal"], DeathKind::weapon);
  }
  if (tick % 100 == 0) f.pay();
}

}  // namespace zq::test
