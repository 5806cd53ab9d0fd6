// Who fires at what: each armed unit beside an enemy that it can hurt, under orders and left alone.
#include <algorithm>

#include "data/legacy-defs.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"

namespace zq::test {
namespace {

// Least and most distance between the two sides. The gap between 145 and 300 matters:
// fires_when_told tells out_of_reach from the other two by whether the most is below 200.
constexpr Distance beside{50, 100}, far{120, 145}, out_of_reach{300, 380};
// In ticks, at 30 to the second.
constexpr u32 five_seconds = 150, twenty_seconds = 600;

// One armed unit of player 0 and its prey of player 1, on a ground of their own. The prey's spot
// is drawn around the gun's, so the distance between them stays in the given range wherever the
// place puts them. Trials that change the match do so through change, which goes to the ground
// before a unit is added.
struct Duel {
  Duel(Place& place, const char* attacker, const char* target, Distance distance, Land land = Land::flat,
       void (*change)(MatchSetup&) = nullptr)
      : ground(land, change) {
    const Spot at = Ground::somewhere(place);
    gun = ground.add(0, attacker, at);
    prey = ground.add(1, target, to_the_side(place, at, distance.least, distance.most));
    ground.calm(prey);
  }
  f64 fires_within(u32 ticks) { return ground.fires_within(gun, ticks); }

  Ground ground;
  u16 gun = 0, prey = 0;
};

// Who is already under way when the order to attack comes. Anybody moving also means the longer
// time limit.
enum class Moving : u8 { nobody, attacker, prey };

// An order to attack ends in a shot, also where it finds the attacker on its way, or the prey going to and fro.
Trial fires_when_told(const char* attacker, const char* target, Distance distance, Moving moving, Land land,
                      void (*change)(MatchSetup&)) {
  // The closure keeps the pointers to the kind names, not copies of the text, so callers have to
  // pass literals or other strings that outlive the trial.
  return [=](Place& place) {
    Duel duel(place, attacker, target, distance, land, change);
    // Drawn even if nobody moves, so the wait below is the same draw in the sequence whoever
    // moves.
    const i32 way = place.between(0, 359);
    if (moving == Moving::attacker) {
      const Spot to = Ground::away(duel.ground.spot(duel.gun), 250, way);
      issue_ground_move(*duel.ground, duel.gun, Ground::fixed(to), false);
    }
    if (moving == Moving::prey) {
      const Spot to = Ground::away(duel.ground.spot(duel.prey), 150, way);
      issue_patrol(*duel.ground, duel.prey, Ground::fixed(to), false);
    }
    // Up to two seconds pass, so the order finds the mover at a different point of its way from
    // one place to the next.
    duel.ground.play(static_cast<u32>(place.between(1, 60)));
    issue_attack_command(*duel.ground, duel.gun, duel.prey, false);
    // Five seconds are enough only if both stand still and the prey is near: far ends at 145 and
    // gets 150 ticks, while out_of_reach ends at 380 and gets 600, as the attacker has to drive up
    // first.
    return duel.fires_within(moving == Moving::nobody && distance.most < 200 ? five_seconds : twenty_seconds);
  };
}
Trial attacks(const char* attacker, const char* target, Distance distance, Land land = Land::flat,
              void (*change)(MatchSetup&) = nullptr) {
  return fires_when_told(attacker, target, distance, Moving::nobody, land, change);
}
// All but fighters, whose rockets only fly at what flies.
f64 hits_a_landed_bomber(Place& place) {
  // The draw below runs from 0 to 7 and has to be changed together with this list.
  const char* const kinds[] = {"ARMCOM", "ARMPW", "ARMFLASH", "ARMSAM", "FXAHOVR", "FXATOWR", "FXCTANK", "ARMFAV"};
  Duel duel(place, kinds[place.between(0, 7)], "FXCBOMB", far);
  // A bomber in the air would show nothing about landed ones, so the trial fails at once instead
  // of passing for the wrong reason.
  if (duel.ground.layer(duel.prey) != unit_state::on_ground) return 0;
  // A refused order ends the trial with 0 before anything is played. After that it takes damage to
  // the bomber, and a shot that misses isn't enough.
  return issue_attack_command(*duel.ground, duel.gun, duel.prey, false) &&
         duel.ground.play_until([&] { return !duel.ground.whole(duel.prey); }, twenty_seconds);
}
Trial attacks_from_the_move(const char* attacker, const char* target) {
  return fires_when_told(attacker, target, beside, Moving::attacker, Land::flat, nullptr);
}
// The prey patrols between its spot and one 150 away, so it keeps changing its distance and
// direction while the attacker comes after it.
Trial hunts(const char* attacker, const char* target, Distance distance) {
  return fires_when_told(attacker, target, distance, Moving::prey, Land::flat, nullptr);
}

// The prey leaves again and again, and is caught up with each time. Who is just out of reach then may first end its way
// round the place that the prey has left.
Trial follows_what_leaves(const char* attacker, const char* target, Land land) {
  return [=](Place& place) {
    Duel duel(place, attacker, target, beside, land);
    Ground& ground = duel.ground;
    // Given once and never repeated, so the four rounds below show whether this one order lasts
    // while the prey keeps leaving.
    issue_attack_command(*ground, duel.gun, duel.prey, false);
    ground.play(static_cast<u32>(place.between(1, 60)));
    const i16 whole = ground.unit(duel.prey).health;
    for (i32 i = 0; i < 4; ++i) {
      // The goals lie on one circle of radius 420, so a leg between two of them can be next to
      // nothing or as long as 840.
      const Spot to = Ground::away({}, 420, place.between(0, 359));
      issue_ground_move(*ground, duel.prey, Ground::fixed(to), false);
      // The condition has a side effect: it refills the prey's health whenever it is checked, so
      // that the prey lives through all four rounds, and only then compares the distance. Whether
      // the prey arrives in time isn't asked.
      ground.play_until([&] { return ground.unit(duel.prey).health = whole, ground.distance(duel.prey, to) < 32; },
                        2 * twenty_seconds);
      // Asked only once the leg is over, so shots on the way there don't count. One round without
      // a shot fails the trial.
      if (!duel.fires_within(five_seconds)) return 0;
    }
    return 1;
  };
}

// As long as it reaches whom it is told to attack.
Trial stands_and_shoots(const char* attacker, const char* target) {
  return [=](Place& place) {
    Duel duel(place, attacker, target, beside);
    Ground& ground = duel.ground;
    const Spot at = ground.spot(duel.gun), prey = ground.spot(duel.prey);
    // The goal is the prey's spot plus four times its offset from the gun, which sends it straight
    // away from the gun. With the gun at x 500 and the prey at 570 it is 2850 - 2000 = 850, five
    // times as far from the gun as before.
    issue_ground_move(*ground, duel.prey, Ground::fixed({5 * prey.x - 4 * at.x, 5 * prey.z - 4 * at.z}), false);
    // The prey gets a head start, so it is already leaving when the order comes.
    ground.play(second);
    issue_attack_command(*ground, duel.gun, duel.prey, false);
    const i16 whole = ground.unit(duel.prey).health;
    bool fires = false;
    ground.play_until(
        [&] {
          // A hit shows as lost health and is remembered in fires. The refill that follows keeps
          // the prey alive, and it has to come second, or no loss would ever be seen.
          fires |= ground.unit(duel.prey).health < whole;
          ground.unit(duel.prey).health = whole;
          return !weapon_can_reach(*ground, duel.gun, duel.prey, 0);
        },
        twenty_seconds);
    // Both are needed: at least one hit, and a gun that moved less than 8. The wait stops as soon
    // as the prey is out of reach, so the gun may follow it after that.
    return fires && ground.distance(duel.gun, at) < 8;
  };
}

Trial fires_at_the_ground(const char* attacker, Distance distance, Land land) {
  return [=](Place& place) {
    Ground ground(land);
    const Spot at = Ground::somewhere(place);
    const u16 gun = ground.add(0, attacker, at);
    const Spot to = to_the_side(place, at, distance.least, distance.most);
    ground.play(10);
    // Positions in orders are 16.16 fixed point, so a whole coordinate is multiplied by 65536: 100
    // becomes 6553600.
    issue_attack_ground(*ground, gun, {to.x * 65536, 0, to.z * 65536}, false);
    return ground.fires_within(gun, twenty_seconds);
  };
}

Trial blows_up_at(const char* target) {
  return [=](Place& place) {
    Duel duel(place, "FXABLOW", target, far);
    // Read before the order, as the blast is judged by what the prey has lost since.
    const i16 health = duel.ground.unit(duel.prey).health;
    issue_attack_command(*duel.ground, duel.gun, duel.prey, false);
    // The attacker has to be gone and the prey has to be hurt. An attacker that is lost on its way
    // without doing harm fails.
    return duel.ground.play_until([&] { return !duel.ground.alive(duel.gun); }, twenty_seconds) &&
           duel.ground.unit(duel.prey).health < health;
  };
}

// It needs no order.
Trial defends_itself(const char* attacker, const char* target, Distance distance, Land land = Land::flat) {
  // The temporary duel lives until the whole return expression is done, so its ground outlasts the
  // ticks played on it.
  return [=](Place& place) { return Duel(place, attacker, target, distance, land).fires_within(five_seconds); };
}

// At enemies all around, who fire back. Everybody stays whole.
f64 shots_among(i32 enemies, const char* gun, Spot at) {
  Ground ground;
  std::vector<u16> all{ground.add(0, gun, at)};
  // Spread evenly around the gun, in whole degrees: 16 enemies stand at 0, 22, 45, 67 and so on,
  // and a single one at 0.
  for (i32 i = 0; i < enemies; ++i) all.push_back(ground.add(1, "CORAK", Ground::away(at, 120, i * 360 / enemies)));
  // Taken after the last unit is added and then read anew after each tick through the reference.
  const UnitWeapon& weapon = ground.unit(all.front()).weapons[0];
  u32 shots = 0;
  for (u32 tick = 0; tick < twenty_seconds; ++tick) {
    // The time left to reload runs down between shots and jumps up with one. From 3 to 2 is no
    // shot, from 0 to 30 is one. That is why ticks are played one at a time: over a longer step a
    // shot could be hidden by the countdown after it.
    const u16 left = weapon.reload_left;
    ground.play(1);
    if (weapon.reload_left > left) ++shots;
    // The same 300 for the gun and its enemies, whatever their kinds start with, so nobody is worn
    // down over the 600 ticks.
    for (const u16 unit : all) ground.unit(unit).health = 300;
  }
  return shots;
}
Trial fires_as_often_among_many(const char* gun) {
  return [=](Place& place) {
    const Spot at = Ground::somewhere(place);
    // Shots under fire from 16 enemies as a share of those with one enemy, both from the same
    // spot. With 57 against 60 it comes to 0.95.
    return shots_among(16, gun, at) / shots_among(1, gun, at);
  };
}

// It stays where it is.
Trial turns_on_the_spot(const char* attacker, const char* target, Distance distance, void (*change)(MatchSetup&)) {
  return [=](Place& place) {
    Duel duel(place, attacker, target, distance, Land::flat, change);
    // Sets the two-bit move order to 0 and leaves the other state flags as they were.
    duel.ground.unit(duel.gun).state_flags &= ~(3u << unit_state::move_order_shift);
    const Spot at = duel.ground.spot(duel.gun);
    // No order to attack is given, so the unit has to turn to the prey and fire of its own accord.
    // It has ten seconds, twice as long as in defends_itself, as it must turn first.
    return duel.fires_within(2 * five_seconds) && duel.ground.distance(duel.gun, at) < 8;
  };
}

// Guns that are built into the hull.
void without_turrets(MatchSetup& setup) {
  // Goes through every weapon in the setup, so the prey loses its turret as well, and both
  // tolerances replace whatever the weapon had.
  for (WeaponDef& weapon : setup.weapons) {
    weapon.flags &= ~weapon_flag_turret;
    weapon.tolerance = 1000;
    weapon.pitch_tolerance = 8000;
  }
}

// --- Who is hard to hit, and who is left alone ---

// Beside a steep ridge, with an enemy behind it.
f64 goes_round_a_ridge(Place& place) {
  Ground ground(Land::gate);
  const i32 row = place.between(100, 300), far = place.between(40, 60);
  const u16 ember = ground.add(0, "ARMFLASH", {map_middle + 24 - far, row});
  const u16 store = ground.add(1, "CORMSTOR", {map_middle + 24 + far, row + place.between(-30, 30)});
  issue_attack_command(*ground, ember, store, false);
  // A minute, as the way round is much longer than the distance across. Only damage to the store
  // counts.
  return ground.play_until([&] { return !ground.whole(store); }, 3 * twenty_seconds);
}

Trial refuses_to_attack(const char* attacker, const char* target, Land land) {
  return [=](Place& place) {
    Duel duel(place, attacker, target, far, land);
    // The score is turned round: an accepted order is the failure. No tick is played, so the
    // refusal has to come from the call itself and not from an attack that leads nowhere.
    return issue_attack_command(*duel.ground, duel.gun, duel.prey, false) ? 0.0 : 1.0;
  };
}

// A fighter hunts it above its own stores.
f64 bomber_spares_its_own_base(Place& place) {
  Ground ground;
  const Spot middle = Ground::somewhere(place);
  std::vector<u16> base;
  for (i32 i = 0; i < 9; ++i) {
    // Nine stores in a square of three by three, 60 apart, around the middle: store 5 gets 5 % 3 -
    // 1 = 1 and 5 / 3 - 1 = 0, so it stands 60 to the side in the middle row.
    base.push_back(ground.add(0, "ARMMSTOR", {middle.x + (i % 3 - 1) * 60, middle.z + (i / 3 - 1) * 60}));
  }
  const u16 bomber = ground.add(0, "FXABOMB", Ground::away(middle, 110, place.between(0, 359)));
  const u16 fighter = ground.add(1, "FXCFIGH", Ground::away(middle, 300, place.between(0, 359)));
  // Flies the bomber right over the stores while the fighter comes after it.
  issue_ground_move(*ground, bomber, {middle.x * 65536, 0, middle.z * 65536}, false);
  issue_attack_command(*ground, fighter, bomber, false);
  ground.play(600);
  const auto whole = std::ranges::count_if(base, [&](u16 store) { return ground.unit(store).health_percent == 100; });
  // The share of stores without damage. A single store that is hit brings it down to 8 / 9, about
  // 0.89.
  return static_cast<f64>(whole) / 9;
}

// --- On the move and stunned ---

// How much of the time in which it could shoot at somebody it aims at one whom it reaches.
f64 runner_fires_at_whom_it_passes(Place& place) {
  Ground ground;
  const u16 runner = ground.add(0, "ARMPW", {120, map_middle});
  std::vector<u16> others;
  // Eight enemies along the runner's way, each 40 to 130 to one side or the other, so it passes
  // them one after another.
  for (i32 x = 200; x <= 900; x += 100) {
    others.push_back(ground.add(1, "CORCK", {x, map_middle + place.between(40, 130) * (place.between(0, 1) ? 1 : -1)}));
    ground.calm(others.back());
  }
  issue_ground_move(*ground, runner, {940 * 65536, 0, map_middle * 65536}, false);
  i32 could = 0, does = 0;
  for (u32 tick = 0; tick < 450; ++tick) {
    ground.play(1);
    const auto reaches = [&](u16 other) { return ground.alive(other) && weapon_can_reach(*ground, runner, other, 0); };
    // Ticks in which nobody is within reach count neither for nor against the runner.
    if (std::ranges::none_of(others, reaches)) continue;
    ++could;
    const auto aim = ground.unit(runner).weapons[0].target().index;
    // Index 0 means no target. Aiming at somebody who is dead or out of reach counts as a miss,
    // since another could have been shot at in that tick.
    does += aim != 0 && reaches(aim);
  }
  // If nobody ever came within reach, the 1 keeps this from dividing by zero and the score is 0.
  return static_cast<f64>(does) / std::max(could, 1);
}

// Half for halting, half for arriving afterwards.
f64 stunned_vehicle_halts_and_goes_on(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = Ground::away(from, 350, place.between(0, 359));
  const u16 dasher = ground.add(0, "ARMFAV", from);
  issue_ground_move(*ground, dasher, {to.x * 65536, 0, to.z * 65536}, false);
  ground.play(static_cast<u32>(place.between(30, 60)));
  paralyze(*ground, ground->slots[dasher], 120);
  // Time to roll to a stop. The 60 ticks after that end at tick 100 of a stun of 120, so the
  // standstill is measured while the stun still lasts.
  ground.play(40);
  const Spot here = ground.spot(dasher);
  ground.play(60);
  const f64 halts = ground.distance(dasher, here) < 2 ? 0.5 : 0;
  // The order to move isn't repeated, so the second half is earned only if the stun has left it in
  // place.
  return halts + (ground.play_until([&] { return ground.distance(dasher, to) < 24; }, 600) ? 0.5 : 0);
}

// It stood idle when it was hit, and hears of its way during the stun.
f64 stunned_runner_takes_an_order(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 150, 250);
  const u16 runner = ground.add(0, "ARMPW", from);
  ground.play(static_cast<u32>(place.between(30, 90)));
  paralyze(*ground, ground->slots[runner], 150);
  // At most 100 of the 150 ticks are over, so the order always comes during the stun.
  ground.play(static_cast<u32>(place.between(10, 100)));
  // The last argument is drawn too, so the order is given in both ways.
  issue_ground_move(*ground, runner, Ground::fixed(to), place.between(0, 1));
  return ground.play_until([&] { return ground.distance(runner, to) < near; }, 20 * second);
}

// It would pass the tower in ten seconds.
f64 stun_tower_stops_a_runner(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  ground.add(1, "FXCTOWR", at);
  const i32 way = place.between(0, 359);
  const u16 runner = ground.add(0, "ARMPW", Ground::away(at, 330, way));
  // The goal lies across from the start, up to 20 degrees off, so a straight way there comes
  // within about 57 of the tower.
  const Spot to = Ground::away(at, 330, way + 180 + place.between(-20, 20));
  ground.calm(runner);
  issue_ground_move(*ground, runner, {to.x * 65536, 0, to.z * 65536}, false);
  // Arriving is the failure here, so the score is turned round. The limit of 450 ticks is half as
  // long again as the undisturbed run.
  return ground.play_until([&] { return ground.distance(runner, to) < 24; }, 450) ? 0.0 : 1.0;
}

f64 stunned_attacker_attacks_again(Place& place) {
  Duel duel(place, "ARMPW", "FXCLAB", far);
  Ground& ground = duel.ground;
  issue_attack_command(*ground, duel.gun, duel.prey, false);
  ground.play(static_cast<u32>(place.between(30, 90)));
  paralyze(*ground, ground->slots[duel.gun], 60);
  // As long as the stun itself, so the runner is free again when its fire order is cleared.
  ground.play(60);
  ground.unit(duel.gun).state_flags &= ~(3u << unit_state::fire_order_shift);  // nothing but the order makes it fire
  ground.play(60);
  // Read two seconds after the fire order was cleared, so only damage from the five seconds that
  // follow counts, and not that from before the stun.
  const i16 health = ground.unit(duel.prey).health;
  ground.play(five_seconds);
  return ground.unit(duel.prey).health < health;
}

// A trial is made here with its arguments and played only when a test calls it with a place. Give
// a new row a name of its own, as the names tell the tests apart.
const Row rows[] = {
    {"A Marshal attacks a walker beside it", 1, attacks("ARMCOM", "CORAK", beside)},
    {"A Runner attacks a walker beside it", 1, attacks("ARMPW", "CORAK", beside)},
    {"A Tick attacks a scout beside it", 1, attacks("ARMFLEA", "CORFAV", beside)},
    {"An Anvil attacks a tower beside it", 1, attacks("ARMWAR", "FXCTOWR", beside)},
    {"A Dasher attacks a tower far away", 1, attacks("ARMFAV", "FXCTOWR", far)},
    {"A Dart attacks a walker far away", 1, attacks("CORFAV", "ARMPW", far)},
    {"An Ember attacks a scout far away", 1, attacks("ARMFLASH", "CORFAV", far)},
    {"A Quiver attacks a tower far away", 1, attacks("ARMSAM", "FXCTOWR", far)},
    {"A Skimmer attacks a walker beside it", 1, attacks("FXAHOVR", "CORAK", beside)},
    {"A Skimmer attacks a ship beside it", 1, attacks("FXAHOVR", "FXCSHIP", beside, Land::sea)},
    {"A Pike attacks a ship far away", 1, attacks("FXASUB", "FXCSHIP", far, Land::sea)},
    {"A Pike attacks a submarine far away", 1, attacks("FXASUB", "FXCSUB", far, Land::sea)},
    {"A Light Tower attacks a walker far away", 1, attacks("FXATOWR", "CORAK", far)},
    {"All who shoot at the ground hit a landed bomber", 1, hits_a_landed_bomber},
    {"A Marshal goes to a tower out of reach", 1, attacks("ARMCOM", "FXCTOWR", out_of_reach)},
    {"A Runner goes to a tower out of reach", 1, attacks("ARMPW", "FXCTOWR", out_of_reach)},
    {"A Tick goes to a walker out of reach", 1, attacks("ARMFLEA", "CORAK", out_of_reach)},
    {"An Anvil goes to a tower out of reach", 1, attacks("ARMWAR", "FXCTOWR", out_of_reach)},
    {"An Ember goes to a scout out of reach", 1, attacks("ARMFLASH", "CORFAV", out_of_reach)},
    {"A Marshal on its way attacks a walker", 1, attacks_from_the_move("ARMCOM", "CORAK")},
    {"A Runner on its way attacks a walker", 1, attacks_from_the_move("ARMPW", "CORAK")},
    {"A Dasher on its way attacks a tower", 1, attacks_from_the_move("ARMFAV", "FXCTOWR")},
    {"An Anvil on its way attacks a tower", 1, attacks_from_the_move("ARMWAR", "FXCTOWR")},

    {"A Runner hunts a scout", 1, hunts("ARMPW", "CORFAV", out_of_reach)},
    {"An Ember hunts a scout", 1, hunts("ARMFLASH", "CORFAV", out_of_reach)},
    {"An Anvil hunts a scout", 1, hunts("ARMWAR", "CORFAV", out_of_reach)},
    {"A Quiver hunts a bomber", 1, hunts("ARMSAM", "FXCBOMB", far)},
    {"A Swift hunts a bomber", 1, hunts("FXAFIGH", "FXCBOMB", out_of_reach)},
    {"A Thunderhead bombs a store", 1, attacks("FXABOMB", "CORMSTOR", out_of_reach)},
    {"A Thunderhead bombs a ship", 1, attacks("FXABOMB", "FXCSHIP", out_of_reach, Land::sea)},
    {"An Anvil goes to a works across a steep hill", 1,
     attacks("ARMWAR", "FXCLAB", out_of_reach, Land::hill_in_the_east)},

    {"A Powder Keg blows up at a works", 0.97, blows_up_at("FXCLAB")},
    {"A Powder Keg blows up at a walker", 1, blows_up_at("CORAK")},

    {"An Ember with a fixed gun turns to a walker", 1, attacks("ARMFLASH", "CORAK", far, Land::flat, without_turrets)},
    {"An Ember with a fixed gun holds its position and turns", 1,
     turns_on_the_spot("ARMFLASH", "CORAK", far, without_turrets)},
    {"A Pike with fixed tubes turns to a ship", 1, attacks("FXASUB", "FXCSHIP", far, Land::sea, without_turrets)},

    {"A Marshal defends itself from a walker", 1, defends_itself("ARMCOM", "CORAK", beside)},
    {"A Runner defends itself from a walker", 1, defends_itself("ARMPW", "CORAK", beside)},
    {"An Ember defends itself from a scout", 1, defends_itself("ARMFLASH", "CORFAV", far)},
    {"A Light Tower defends itself from a walker", 1, defends_itself("FXATOWR", "CORAK", far)},
    {"A Quiver defends itself from a bomber", 1, defends_itself("ARMSAM", "FXCBOMB", far)},
    {"A Pike defends itself from a submarine", 1, defends_itself("FXASUB", "FXCSUB", far, Land::sea)},
    {"A Pike defends itself from a ship", 1, defends_itself("FXASUB", "FXCSHIP", beside, Land::sea)},

    {"An Ember goes round a ridge to its enemy", 0.95, goes_round_a_ridge},
    {"An Ember stands and shoots at a walker that leaves", 1, stands_and_shoots("ARMFLASH", "CORAK")},
    {"An Anvil stands and shoots at a tank that leaves", 1, stands_and_shoots("ARMWAR", "FXCTANK")},
    {"A Light Tower that many hit fires as often as ever", 0.95, fires_as_often_among_many("FXATOWR")},
    {"A Pike follows a ship that leaves", 0.95, follows_what_leaves("FXASUB", "FXCSHIP", Land::sea)},
    {"A Pike with fixed tubes fires at a place", 1, fires_at_the_ground("FXASUB", far, Land::sea)},
    {"A Pike refuses to attack a hovercraft", 1, refuses_to_attack("FXASUB", "FXCHOVR", Land::sea)},
    {"A bomber spares its own base when it is hunted", 0.95, bomber_spares_its_own_base},
    {"A Runner fires at whom it passes", 0.6, runner_fires_at_whom_it_passes},
    {"A stunned Dasher halts and then goes on", 1, stunned_vehicle_halts_and_goes_on},
    {"A Runner that is given an order while it is stunned carries it out", 1, stunned_runner_takes_an_order},
    {"A Stun Tower stops a Runner", 1, stun_tower_stops_a_runner},
    {"A stunned Runner attacks again afterwards", 1, stunned_attacker_attacks_again},
};

}  // namespace

// Makes one test of the ProvingGround suite from each row, with Weapons as the prefix of its name.
INSTANTIATE_TEST_SUITE_P(Weapons, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
