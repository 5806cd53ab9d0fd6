// What shots do once they have left the barrel: how much of their damage arrives.
#include <algorithm>
#include <cmath>

#include "data/legacy-defs.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/commands.h"

namespace zq::test {
namespace {

constexpr u32 time_to_fire = 450;  // ticks

// What the shots of player 0 could do, and what they did.
struct Tally {
  // The hooks are plain functions that get this object back through `user`. So the Tally has to
  // outlive all play on that ground, and a second one would take the hooks over.
  explicit Tally(Ground& ground) {
    auto& hooks = ground->listeners->event_hooks;
    hooks.user = this;
    // Counted when a shot is placed, hit or miss. This is the whole that `share` measures against.
    hooks.shot_placed = [](void* user, World& world, Projectile& shot, sim::match_runtime::ShotSource, const FixedVec3*,
                           u16) { of(user).possible += damage_of(world, shot); };
    hooks.unit_damaged = [](void* user, World& world, u16 unit, u16, i16 amount, u8) {
      // Whatever harms a unit of player 1 counts, whoever dealt it, so nothing else should be
      // hurting them during the trial.
      if (world.units[unit].player_id == 1) of(user).done += amount;
    };
  }
  // What still flies is not counted.
  f64 share(const World& world) const {
    // Takes the shots still under way back out of the whole. Ten shots of 8 make 80; with two in
    // the air 64 remain, and 60 done gives about 0.94.
    f64 landed = possible;
    for (i32 i = 0; i < world.projectile_count; ++i) landed -= damage_of(world, world.projectiles[i]);
    // More damage than the shots' default sum still counts as 1, and a gun that has landed nothing
    // gets 0 instead of a division by zero.
    return landed > 0 ? std::min(1.0, done / landed) : 0;
  }

 private:
  static Tally& of(void* user) { return *static_cast<Tally*>(user); }
  static f64 damage_of(const World& world, const Projectile& shot) {
    // Shots of others, and those with part of their burst still to come, count for nothing.
    // Counting and taking back both go through here, so they follow one rule.
    const bool flies = shot.owner == 0 && shot.burst_left == 0;
    // Weapon numbers start at 1, and the table at 0.
    return flies ? world.weapon_defs[shot.weapon - 1].default_damage : 0;
  }

  f64 possible = 0, done = 0;
};

// `prey` is held where it is, and heals at once, so that it takes every shot.
f64 damage_done(Ground& ground, u16 gun, u16 prey, i32 height = 0) {
  const zq::Unit& target = ground.unit(prey);
  // Copied before anything moves, since `target` refers to the living unit. Positions have 16 bits
  // of fraction, so a height of 110 adds 110 * 65536.
  const i32 x = target.x, y = target.y + height * 65536, z = target.z;
  const i16 whole = target.health;
  const auto hold = [&] {
    ground.unit(prey).health = whole;
    // Only a prey with a height is put back in its place. At height 0 it just heals and may move,
    // which the trials with a patrol rely on.
    if (height != 0) place_unit(*ground, ground->slots[prey], x, y, z, unit_state::in_air);
  };
  // Once before the order, so that an aircraft is already up when the gun first aims at it.
  hold();
  // Set up before the attack order, so that no shot goes uncounted.
  const Tally tally(ground);
  issue_attack_command(*ground, gun, prey, false);
  for (u32 tick = 0; tick < time_to_fire; ++tick) {
    ground.play(1);
    // After each single tick, so that damage can't add up over several ticks and kill the prey.
    // The Tally has heard of it by then, so healing loses nothing.
    hold();
  }
  return tally.share(ground->world);
}

// New ships lie on the sea floor until they have moved.
void float_up(Ground& ground, u16 unit) {
  const zq::Unit& ship = ground.unit(unit);
  const i32 line = ground->world.unit_defs[ship.def_index - 1].waterline;
  // The hull goes as far below the surface as its waterline says: sea level 120 and waterline 10
  // give a height of 110. The cast reads the level as an unsigned byte, and the mask keeps only
  // the layer bits of the ship's state.
  place_unit(*ground, ground->slots[unit], ship.x, (static_cast<u8>(ground->world.sea_level) - line) * 65536, ship.z,
             ship.state_flags & unit_state::layer_mask);
}

// An aircraft hangs in the air at `height`.
Trial hits(const char* gun, const char* target, Distance distance, Land land = Land::flat, i32 height = 0) {
  // Captures by value, because the trial runs long after this call has returned. The names are
  // kept as pointers, so they have to be literals or live as long.
  return [=](Place& place) {
    Ground ground(land);
    const Spot at = Ground::somewhere(place);
    const u16 shooter = ground.add(0, gun, at);
    const u16 prey = ground.add(1, target, to_the_side(place, at, distance.least, distance.most));
    ground.calm(prey);
    // Both are lifted before the first shot, since shooter and prey alike would otherwise begin on
    // the bottom.
    if (land == Land::sea) {
      for (const u16 ship : {shooter, prey}) float_up(ground, ship);
    }
    return damage_done(ground, shooter, prey, height);
  };
}
Trial hits_in_the_air(const char* gun, const char* target, Distance distance) {
  return hits(gun, target, distance, Land::flat, 110);
}

// One of them stands at the edge of the hill, the other below it.
Trial hits_across_the_edge(const char* gun, const char* target, Distance distance, bool downward) {
  return [=](Place& place) {
    Ground ground(Land::hill_in_the_east);
    // 18 units east of the middle, just up on the hill. The other place lies within 20 degrees of
    // way 270, so the shot crosses the edge at a slant of varying size.
    const Spot edge{map_middle + 18, map_middle + place.between(-100, 100)};
    const Spot below = Ground::away(edge, place.between(distance.least, distance.most), place.between(250, 290));
    const u16 prey = ground.add(1, target, downward ? below : edge);
    ground.calm(prey);
    return damage_done(ground, ground.add(0, gun, downward ? edge : below), prey);
  };
}
Trial hits_uphill(const char* gun, const char* target, Distance distance) {
  return hits_across_the_edge(gun, target, distance, false);
}
Trial hits_downhill(const char* gun, const char* target, Distance distance) {
  return hits_across_the_edge(gun, target, distance, true);
}

// It runs to and fro across the line of fire.
Trial hits_on_the_move(const char* gun, const char* target, Distance distance) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place);
    const i32 way = place.between(0, 359), far = place.between(distance.least, distance.most);
    const u16 shooter = ground.add(0, gun, at), prey = ground.add(1, target, Ground::away(at, far, way));
    // A quarter turn from the line of fire. The range changes as it runs: with `far` 150 it goes
    // from 150 to about 212 at the other end. The way may pass 359 here, so 300 becomes 390.
    const Spot to = Ground::away(ground.spot(prey), 150, way + 90);
    issue_patrol(*ground, prey, {to.x * 65536, 0, to.z * 65536}, false);
    return damage_done(ground, shooter, prey);
  };
}

// It flies past the gun and back.
Trial hits_in_flight(const char* gun, const char* target, Distance distance) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place);
    const i32 way = place.between(0, 359), far = place.between(distance.least, distance.most);
    const Spot passes = Ground::away(at, far, way);
    // Starts 250 units to one side of the point where it passes the gun, and patrols to 250 on the
    // other side. With `far` 0 it flies right over the gun; with 150 it is about 292 away at
    // either end.
    const u16 shooter = ground.add(0, gun, at), prey = ground.add(1, target, Ground::away(passes, 250, way + 90));
    issue_patrol(*ground, prey, Ground::fixed(Ground::away(passes, 250, way - 90)), false);
    return damage_done(ground, shooter, prey);
  };
}

// The share of shots that go off so near to the place they are told to attack that their blast reaches it.
Trial hits_the_ground(const char* gun, Distance distance) {
  return [=](Place& place) {
    // Declared before the ground, so it is still there for the hook until the ground is gone.
    struct Blasts {
      Spot aim;
      f64 all = 0, near = 0;
    } blasts;
    Ground ground;
    const Spot at = Ground::somewhere(place);
    const u16 shooter = ground.add(0, gun, at);
    blasts.aim = to_the_side(place, at, distance.least, distance.most);
    ground->listeners->event_hooks.user = &blasts;
    ground->listeners->event_hooks.shot_detonated = [](void* user, World& world, Projectile& shot,
                                                       sim::unit_spawn::Slot*) {
      Blasts& seen = *static_cast<Blasts*>(user);
      // Measured over the ground only; how high the shot goes off makes no difference.
      const f64 missed = std::hypot(shot.position.x / 65536.0 - seen.aim.x, shot.position.z / 65536.0 - seen.aim.z);
      ++seen.all;
      // Adds 1 or 0. The blast reaches half its area of effect, but at least 16 units are granted:
      // an area of 48 allows a miss of 24, and one of 8 still allows 16.
      seen.near += missed <= std::max<f64>(16, world.weapon_defs[shot.weapon - 1].area_of_effect / 2.0);
    };
    issue_attack_ground(*ground, shooter, {blasts.aim.x * 65536, 0, blasts.aim.z * 65536}, false);
    ground.play(time_to_fire);
    // Only shots that have gone off are in the sum. A gun that never fired gets 0.
    return blasts.all == 0 ? 0 : blasts.near / blasts.all;
  };
}

// Guns destroy what stands in their way, so nothing shields anybody for good.
Trial shoots_through(const char* obstacle, const char* gun) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place);
    const i32 way = place.between(0, 359), far = place.between(110, 140);
    const u16 shooter = ground.add(0, gun, at), prey = ground.add(1, "CORMSTOR", Ground::away(at, far, way));
    // Halfway on the straight line between them: with `far` 120 it stands 60 from each.
    ground.put_feature(obstacle, Ground::away(at, far / 2, way));
    const i16 whole = ground.unit(prey).health;
    issue_attack_command(*ground, shooter, prey, false);
    // Any loss of health will do, since it shows that a shot has come past or through the
    // obstacle.
    return ground.play_until([&] { return ground.unit(prey).health < whole; }, 2700);
  };
}

Trial destroys(const char* obstacle, const char* gun) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place), to = to_the_side(place, at, 80, 140);
    const u16 shooter = ground.add(0, gun, at);
    ground.put_feature(obstacle, to);
    // Aims at the middle of the 16-unit cell that holds the obstacle: x 507 is in cell 31, so the
    // aim is 31 * 16 + 8 = 504.
    issue_attack_ground(*ground, shooter, Ground::fixed({to.x / 16 * 16 + 8, to.z / 16 * 16 + 8}), false);
    return ground.play_until([&] { return !ground.feature_at(to); }, 2700);
  };
}

// The commander's own gun goes through what it hits.
f64 great_gun_destroys_a_tower(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 marshal = ground.add(0, "ARMCOM", at);
  const u16 tower = ground.add(1, "FXCTOWR", to_the_side(place, at, 60, 200));
  ground.calm(tower);
  const zq::Unit& target = ground.unit(tower);
  // A unit's position is in fixed point already, so it goes in without `Ground::fixed`. The tower
  // itself is named along with the place.
  issue_attack_special(*ground, marshal, {target.x, target.y, target.z}, false, tower);
  // Just 90 ticks, so the tower has to fall quickly, not be worn down.
  return ground.play_until([&] { return !ground.alive(tower); }, 90) ? 1 : 0;
}

f64 great_rocket_destroys_a_works(Place& place) {
  Ground ground;
  // Near opposite corners: 720 units apart in x and 120 to 720 in z, which makes a flight of about
  // 730 to 1018 units.
  const u16 silo = ground.add(0, "FXASILO", {140, 140 + place.between(0, 300)});
  const u16 works = ground.add(1, "FXCLAB", {860, 860 - place.between(0, 300)});
  // Gives the silo a rocket at once, so the trial doesn't wait for one to be made.
  ground.unit(silo).weapons[0].stockpile = 1;
  const zq::Unit& target = ground.unit(works);
  issue_attack_ground(*ground, silo, {target.x, target.y, target.z}, false);
  return ground.play_until([&] { return !ground.alive(works); }, 3000) ? 1 : 0;
}

// The pair in braces is the least and the greatest distance between gun and target. For those in
// flight it is the distance at which they pass, so it may begin at 0.
const Row rows[] = {
    {"A Marshal's great gun destroys a tower", 1, great_gun_destroys_a_tower},
    {"A great rocket destroys a works", 1, great_rocket_destroys_a_works},

    {"A Runner hits a walker beside it", 0.9, hits("ARMPW", "CORAK", {50, 100})},
    {"A Runner hits a walker far away", 0.9, hits("ARMPW", "CORAK", {100, 190})},
    {"A Runner hits a tower", 0.9, hits("ARMPW", "FXCTOWR", {50, 190})},
    {"An Ember hits a scout", 0.9, hits("ARMFLASH", "ARMFLEA", {50, 250})},
    {"An Ember hits a works", 0.9, hits("ARMFLASH", "FXCLAB", {100, 250})},
    {"A Light Tower hits a scout", 0.9, hits("FXATOWR", "ARMFLEA", {50, 250})},
    {"A Dart hits a walker", 0.9, hits("CORFAV", "ARMPW", {50, 210})},
    {"A Stun Tower hits a tank", 0.9, hits("FXCTOWR", "ARMFLASH", {50, 270})},
    {"A Quiver hits a walker", 0.9, hits("ARMSAM", "CORAK", {80, 290})},
    {"A Quiver hits a tower far away", 0.9, hits("ARMSAM", "FXCTOWR", {290, 415})},
    {"An Anvil hits a walker", 0.9, hits("ARMWAR", "CORAK", {80, 370})},
    {"An Anvil hits a tower", 0.9, hits("ARMWAR", "FXCTOWR", {60, 370})},
    {"A Skimmer hits a tank", 0.9, hits("FXAHOVR", "ARMFLASH", {50, 140})},
    {"A Pike hits a ship", 0.9, hits("FXASUB", "FXCSHIP", {80, 380}, Land::sea)},
    {"A Pike hits a submarine", 0.9, hits("FXASUB", "FXCSUB", {80, 380}, Land::sea)},

    {"A Runner hits a scout above it", 0.9, hits_uphill("ARMPW", "CORFAV", {100, 190})},
    {"A Runner hits a scout below it", 0.9, hits_downhill("ARMPW", "CORFAV", {100, 190})},
    {"A Runner hits a tower above it", 0.9, hits_uphill("ARMPW", "FXCTOWR", {100, 190})},
    {"An Ember hits a tower above it", 0.9, hits_uphill("ARMFLASH", "FXCTOWR", {100, 250})},
    {"A Quiver hits a tower above it", 0.9, hits_uphill("ARMSAM", "FXCTOWR", {100, 400})},
    {"An Anvil hits a tower above it", 0.9, hits_uphill("ARMWAR", "FXCTOWR", {100, 350})},
    {"A Runner hits a tower below it", 0.9, hits_downhill("ARMPW", "FXCTOWR", {100, 190})},
    {"An Ember hits a tower below it", 0.9, hits_downhill("ARMFLASH", "FXCTOWR", {100, 250})},
    {"A Quiver hits a tower below it", 0.9, hits_downhill("ARMSAM", "FXCTOWR", {100, 400})},
    {"An Anvil hits a tower below it", 0.9, hits_downhill("ARMWAR", "FXCTOWR", {100, 370})},

    {"A Runner hits a bomber in flight", 0.5, hits_in_flight("ARMPW", "FXCBOMB", {0, 150})},
    {"A Marshal hits a bomber in flight", 0.6, hits_in_flight("ARMCOM", "FXCBOMB", {0, 200})},
    {"A Dart hits a bomber in flight", 0.6, hits_in_flight("CORFAV", "FXABOMB", {0, 170})},
    {"A Light Tower hits a bomber in flight", 0.6, hits_in_flight("FXATOWR", "FXCBOMB", {0, 200})},
    {"A Light Tower hits a fighter", 0.9, hits_in_the_air("FXATOWR", "FXCFIGH", {50, 200})},
    {"A Light Tower hits a bomber high above it", 0.9, hits("FXATOWR", "FXCBOMB", {200, 250}, Land::flat, 150)},
    {"A Quiver hits a bomber in flight", 0.5, hits_in_flight("ARMSAM", "FXCBOMB", {0, 350})},
    {"A Swift hits a bomber in flight", 0.7, hits_in_flight("FXAFIGH", "FXCBOMB", {0, 350})},

    {"A Runner hits a walker on the move", 0.7, hits_on_the_move("ARMPW", "CORAK", {50, 150})},
    {"An Ember hits a scout on the move", 0.9, hits_on_the_move("ARMFLASH", "CORFAV", {50, 200})},
    {"A Quiver hits a scout on the move", 0.9, hits_on_the_move("ARMSAM", "CORFAV", {100, 300})},
    {"A Light Tower hits a walker on the move", 0.9, hits_on_the_move("FXATOWR", "CORAK", {50, 200})},

    {"A Runner hits the ground", 0.9, hits_the_ground("ARMPW", {80, 190})},
    {"An Ember hits the ground", 0.9, hits_the_ground("ARMFLASH", {80, 250})},
    {"A Quiver hits the ground", 0.9, hits_the_ground("ARMSAM", {80, 400})},
    {"An Anvil hits the ground", 0.9, hits_the_ground("ARMWAR", {80, 370})},

    {"An Ember destroys a rock", 1, destroys("FXRock", "ARMFLASH")},
    {"A Runner destroys a wreck", 1, destroys("FXCTANK_Wreck", "ARMPW")},
    {"An Anvil destroys a wreck", 1, destroys("FXCTANK_Wreck", "ARMWAR")},
    {"A Runner destroys a heap of scrap", 1, destroys("FXHeap", "ARMPW")},
    {"An Ember shoots a store behind a rock", 1, shoots_through("FXRock", "ARMFLASH")},
    {"A Light Tower shoots a store behind a tree", 1, shoots_through("FXTree1", "FXATOWR")},
    {"A Runner shoots a store behind a wreck", 1, shoots_through("FXCTANK_Wreck", "ARMPW")},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Shots, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
