// Whims: everybody is told anything, also what he can't do. Some seldom have the time to end it, others mostly do.
#include <algorithm>
#include <array>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/battles/fights.h"
#include "sim/battles/plants.h"
#include "sim/battles/whim.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {

namespace kinds = data::mission_types;

namespace {

// Sets up four battles and more or less blindly hands out orders in them. Each battle places its
// units at tick 0, then lets tell_anything draw two units, a kind of order, a target, a place and
// something to build. A Whims value says in which square the places lie and from which two tables
// the kinds come. Nothing here checks whether a unit can do what it is told. Two battles do this
// every tick, the end_ ones every eleventh, so that orders there have more time to run. The units
// must be there before the first order is drawn.
constexpr u8 on_land[] = {kinds::attack_chase,    kinds::attack_kamikaze,  kinds::attack_no_move,
                          kinds::attack_special,  kinds::suppress,         kinds::capture,
                          kinds::follow_ground,   kinds::guard_no_move,    kinds::help_build,
                          kinds::mobile_build,    kinds::move_ground,      kinds::park,
                          kinds::patrol,          kinds::reclaim,          kinds::reclaim_unit,
                          kinds::repair_patrol,   kinds::repair_unit,      kinds::repair_unit_no_move,
                          kinds::resurrect,       kinds::self_repair,      kinds::standby,
                          kinds::wait_for_attack, kinds::attack_unit_type, kinds::ground_pickup,
                          kinds::ground_unload};
constexpr u8 in_the_air[] = {
    kinds::air_strike,         kinds::air_to_air,         kinds::air_to_ground,     kinds::vtol_evade,
    kinds::vtol_follow,        kinds::vtol_get_repaired,  kinds::vtol_help_build,   kinds::vtol_land_if_can,
    kinds::vtol_landing,       kinds::vtol_mobile_build,  kinds::vtol_move,         kinds::vtol_patrol,
    kinds::vtol_pickup,        kinds::vtol_reclaim,       kinds::vtol_reclaim_unit, kinds::vtol_repair_unit,
    kinds::vtol_repair_patrol, kinds::vtol_seek_attack,   kinds::vtol_seek_guard,   kinds::vtol_standby,
    kinds::vtol_unload,        kinds::air_to_ground_hover};

void gather(Field& f) {
  const char* const walkers[] = {"ARMCOM", "FXAWRIT", "ARMPW", "ARMFLASH", "FXAREVV", "ARMWAR", "ARMFAV", "FXAHOVR"};
  const char* const flyers[] = {"FXACONA", "FXAFIGH", "FXABOMB", "ARMATLAS"};
  const char* const theirs[] = {"CORCOM", "CORCK", "CORAK", "FXCTANK", "FXCFIGH", "FXCLIFT", "CORMIST", "FXCBOMB"};
  for (i32 i = 0; i < 16; ++i) f.add(0, walkers[i % 8], 600 + 60 * (i % 8), 700 + 70 * (i / 8));
  for (i32 i = 0; i < 8; ++i) f.add(0, flyers[i % 4], 600 + 60 * i, 860);
  for (i32 i = 0; i < 8; ++i) f.add(1, theirs[i], 640 + 60 * i, 1000);
  // The first of the three is left unfinished, so that there is something to help with.
  for (i32 i = 0; i < 3; ++i) f.add(i % 2, i % 2 ? "CORSOLAR" : "ARMSOLAR", 600 + 100 * i, 1100, i != 0);
  for (const zq::Unit& unit : f.match.state.units) {  // hold, manoeuvre or roam; hold fire, return it or fire at will
    if (unit.type_index == 0 || !unit.has_movement) continue;
    issue_state_order(f.match, unit.index, kinds::standing_move_order, unit.index % 3);
    // With the line above this goes through all nine pairs of the two settings: unit 7 gets 7 % 3
    // = 1 for moving and 7 / 3 % 3 = 2 for firing.
    issue_state_order(f.match, unit.index, kinds::standing_fire_order, unit.index / 3 % 3);
  }
  f.add(0, "FXAPAD", 1000, 1160);
  // Added just to be killed, so that a wreck lies about.
  kill_unit(f.match, f.add(1, "FXCTANK", 900, 1100), sim::match_runtime::DeathKind::left_wreck);
}

void gather_ships(Field& f) {
  const char* const ours[] = {"ARMTSHIP", "FXASUB", "FXAHOVR"};
  const char* const theirs[] = {"FXCSHIP", "FXCSUB", "FXCSHIP"};
  for (i32 i = 0; i < 9; ++i) f.add(0, ours[i % 3], 1070 + 60 * (i % 3), 740 + 90 * (i / 3));
  for (i32 i = 0; i < 6; ++i) f.add(1, theirs[i % 3], 1270 + 60 * (i % 3), 760 + 90 * (i / 3));
  for (i32 i = 0; i < 4; ++i) f.add(0, i % 2 ? "ARMPW" : "ARMFLEA", 1000 + 40 * i, 590);
  for (i32 i = 0; i < 2; ++i) f.add(0, "FXACONA", 1100 + 100 * i, 640);
}

struct Whims {
  i32 x, z, side;  // where they are sent
  // Spans own nothing. The tables in end_works and end_crossings are local, which is enough
  // because tell_anything is done with them before it returns.
  std::span<const u8> land = on_land, air = in_the_air;
};

void tell_anything(Field& f, u32 tick, const Whims& what) {
  auto& match = f.match;
  if (tick % 50 == 0) f.pay();
  Whim whim{tick * 7919 + 1};
  std::array<u16, 128> living{};
  u32 count = 0;
  for (zq::Unit& unit : match.state.units) {
    // Empty slots are passed over. Once 128 units are listed, the rest get no orders, and their
    // health isn't touched either.
    if (unit.type_index == 0 || count == living.size()) continue;
    living[count++] = unit.index;
    // Called every tick, this halves each listed unit's health once in 100 ticks: unit 205 at
    // ticks 5, 105 and so on. The floor comes after it, so 100 becomes 50 and then 60.
    if (tick % 100 == unit.index % 100u) unit.health = static_cast<i16>(unit.health / 2);  // somebody to mend
    unit.health = std::max<i16>(unit.health, 60);  // few die, so that the others have somebody to deal with
  }
  for (i32 orders = 0; orders < 2; ++orders) {
    // Needs at least one unit on the field, because whim takes a remainder by count.
    const zq::Unit& unit = match.state.units[living[whim(count)]];
    const u16 other = living[whim(count)];
    const FixedVec3 place = f.at(what.x + static_cast<i32>(whim(static_cast<u32>(what.side))),
                                 what.z + static_cast<i32>(whim(static_cast<u32>(what.side))));
    const UnitDef& def = match.world.unit_defs[unit.type_index];
    // An unsuitable draw isn't repeated; it uses up one of the two orders of this tick.
    if (!unit.has_movement || unit.carried_by != no_unit || unit.build_remaining != 0 || other == unit.index) continue;
    // The inner comparison is true once in twelve and then turns the answer round, so a flyer gets
    // an order from the land table and a walker one from the air table.
    const bool flies =
        ((def.unit_flags & unit_flag_can_fly) != 0) != (whim(12) == 0);  // some mistake one for the other
    const std::span<const u8> kinds_for_it = flies ? what.air : what.land;
    const u8 kind = kinds_for_it[whim(static_cast<u32>(kinds_for_it.size()))];
    const i32 type = f.type(whim(2) ? "ARMSOLAR" : "CORMSTOR");
    // Place and building type are passed whatever the kind is. One order in three carries 0 in
    // place of a unit.
    issue_order(match, unit.index, kind, whim(4) == 0, whim(3) ? other : u16{0}, &place, type, 0);
  }
}

void line_up(Field& f, u8 player, i32 x, i32 z, std::initializer_list<const char*> types) {
  i32 i = 0;
  for (const char* const type : types) {
    // Eight to a row, 80 apart: the ninth stands at x again, 80 further down in z.
    f.add(player, type, x + 80 * (i % 8), z + 80 * (i / 8));
    ++i;
  }
}

// This thins out more than the orders, since pay and health are also seen to in tell_anything. Its
// payment every 50 ticks comes every 550, and a unit is halved once in 1100 ticks instead of once
// in 100. Between two calls nothing lifts health back to 60, so more of them can die.
constexpr u32 patience = 11;  // ticks from one word to the next, for those who shall come to the end of it

}  // namespace

void follow_whims(Field& f, u32 tick) {
  if (tick == 0) gather(f);
  tell_anything(f, tick, {500, 600, 650});
}

void sail_by_whims(Field& f, u32 tick) {
  if (tick == 0) gather_ships(f);
  // Places run from 950 to 1449 in x and from 600 to 1099 in z, which takes in the ships as they
  // are set out.
  tell_anything(f, tick, {950, 600, 500});
}

// Aircraft catch their prey, bring their cargo home and rest on pads.
void end_flights(Field& f, u32 tick) {
  if (tick == 0) {
    line_up(f, 0, 500, 600,
            {"FXAFIGH", "FXAFIGH", "FXAFIGH", "FXABOMB", "FXABOMB", "ARMATLAS", "ARMATLAS", "FXACONA", "FXACONA",
             "ARMPW", "ARMPW", "ARMFLASH", "ARMSAM"});
    line_up(f, 1, 500, 1000,
            {"FXCFIGH", "FXCFIGH", "FXCBOMB", "FXCLIFT", "FXCLIFT", "CORAK", "CORMIST", "CORCK", "CORMSTOR"});
    f.add(0, "FXAPAD", 1250, 700), f.add(1, "FXCPAD", 1250, 1050);
  }
  // Tick 0 is a multiple of eleven too, so the first two orders go out as soon as everybody stands
  // there.
  if (tick % patience == 0) tell_anything(f, tick, {400, 500, 800});
}

// Builders without means build, mend, take apart and raise what lies around.
void end_works(Field& f, u32 tick) {
  auto& match = f.match;
  if (tick == 0) {
    line_up(f, 0, 500, 600,
            {"ARMCOM", "FXAWRIT", "FXAWRIT", "FXAREVV", "FXAREVV", "FXACONA", "FXACONA", "ARMPW", "ARMFAV", "ARMWAR"});
    line_up(f, 1, 500, 900, {"CORCOM", "CORCK", "CORCK", "CORCK", "CORAK", "FXCTANK", "CORFAV"});
    for (i32 i = 0; i < 40; ++i) plant(f, i % 2 ? "FXTree1" : "FXTree2", 32 + 5 * (i % 8), 50 + 3 * (i / 8));
    // Left unfinished and shared out between both players, for the orders that help to build.
    for (i32 i = 0; i < 4; ++i) f.add(i % 2, i % 2 ? "CORSOLAR" : "ARMSOLAR", 1000, 600 + 80 * i, false);
  }
  if (tick % 200 == 100) {
    // At ticks 100, 300 and 500 the owner is player 0, 1 and 0, and z is 725, 775 and 825, so the
    // wrecks don't pile up in one spot.
    const u16 scrap = f.add(tick / 200 % 2, "FXCTANK", 1100, 700 + static_cast<i32>(tick / 4));
    kill_unit(match, scrap, sim::match_runtime::DeathKind::left_wreck);
  }
  for (zq::Player& player : std::span(match.world.players).first(2)) {
    // Sets the store instead of adding to it. Metal comes at ticks 0, 300 and 600, energy at 150,
    // 450 and 750, so the two seldom are plentiful together.
    if (tick % 300 == 0) player.metal = 200;
    if (tick % 300 == 150) player.energy = 300;
  }
  constexpr u8 ground[] = {kinds::mobile_build,  kinds::help_build, kinds::repair_unit,
                           kinds::repair_patrol, kinds::reclaim,    kinds::reclaim_unit,
                           kinds::resurrect,     kinds::capture,    kinds::follow_ground};
  constexpr u8 flying[] = {kinds::vtol_mobile_build,  kinds::vtol_help_build, kinds::vtol_repair_unit,
                           kinds::vtol_repair_patrol, kinds::vtol_reclaim,    kinds::vtol_reclaim_unit,
                           kinds::vtol_follow};
  if (tick % patience == 0) tell_anything(f, tick, {450, 550, 600, ground, flying});
}

// Cargo goes on board and ashore, by sea and by air.
void end_crossings(Field& f, u32 tick) {
  if (tick == 0) {
    const char* const carriers[] = {"ARMTSHIP", "FXAHOVR", "ARMTSHIP"};
    for (i32 i = 0; i < 6; ++i) f.add(0, carriers[i % 3], 1070 + 90 * (i % 3), 740 + 120 * (i / 3));
    for (i32 i = 0; i < 8; ++i) f.add(0, i % 2 ? "ARMPW" : "ARMFLEA", 1000 + 40 * i, 590);
    for (i32 i = 0; i < 3; ++i) f.add(0, "ARMATLAS", 1000 + 100 * i, 640);
    f.add(1, "FXCLIFT", 1300, 640), f.add(1, "CORAK", 1340, 590);
  }
  // Picking up is listed twice to be drawn more often: in two of four draws here, and in two of
  // five for those that fly.
  constexpr u8 afloat[] = {kinds::ground_pickup, kinds::ground_pickup, kinds::ground_unload, kinds::move_ground};
  constexpr u8 flying[] = {kinds::vtol_pickup, kinds::vtol_pickup, kinds::vtol_unload, kinds::vtol_move,
                           kinds::vtol_land_if_can};
  if (tick % patience == 0) tell_anything(f, tick, {950, 560, 400, afloat, flying});
}

}  // namespace zq::test
