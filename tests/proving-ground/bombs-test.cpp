// Bombing runs: how much a row of bombs does to its target, of the most that the same row could do there.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::test {
namespace {

// What each bomb of player 0 did to the others.
struct Bombs {
  // The bomb as it was when let go, and the damage counted for it since. best_of puts copies of
  // this state back into the world.
  struct Bomb {
    Projectile dropped;
    f64 done = 0;
  };

  // The hooks keep a bare pointer to this object, so the match may be played only while it lives
  // and stays where it is. A second Bombs on the same ground takes the hooks over from the first.
  explicit Bombs(Ground& ground) {
    auto& hooks = ground->listeners->event_hooks;
    hooks.user = this;
    hooks.shot_placed = [](void* user, World&, Projectile& bomb, sim::match_runtime::ShotSource, const FixedVec3*,
                           u16) { of(user).note(bomb); };
    // Damage is reported without its bomb, so the last burst tells whose it is: the number that
    // note wrote into distance is kept until the next one.
    hooks.shot_detonated = [](void* user, World&, Projectile& bomb, sim::unit_spawn::Slot*) {
      of(user).bursting = static_cast<std::size_t>(bomb.distance);
    };
    hooks.unit_damaged = [](void* user, World& world, u16 unit, u16, i16 amount, u8) {
      if (world.units[unit].player_id == 1) of(user).all[of(user).bursting].done += amount;
    };
  }
  // The number is the length of the list before the push, so the first bomb gets 0. In a copied
  // bomb it replaces the number from the older list.
  void note(Projectile& bomb) {
    bomb.distance = static_cast<i32>(all.size());  // means nothing to what only falls
    all.push_back({bomb});
  }
  static Bombs& of(void* user) { return *static_cast<Bombs*>(user); }

  std::vector<Bomb> all;
  std::size_t bursting = 0;
};

// Nothing destroys the target.
void play_on(Ground& ground, u16 prey) {
  ground.unit(prey).health = 30'000;
  ground.play(1);
}

// Its second one: on the first it may have been too near already.
std::vector<Bombs::Bomb> run_of(Ground& ground, u16 bomber, u16 prey) {
  constexpr i32 pause = 90;  // ticks
  Bombs bombs(ground);
  issue_attack_command(*ground, bomber, prey, false);
  // After 3600 ticks it stops waiting, and the row may then be empty or cut short.
  for (i32 run = 0, tick = 0; run < 2 && tick < 3600; ++tick) {
    play_on(ground, prey);
    // A run is over when no bomb has followed for more than 90 ticks: after a last one at tick
    // 500, that is at 591. Bombs still in the air have this time to burst and be counted.
    if (bombs.all.empty() || ground->world.game_tick <= bombs.all.back().dropped.created_tick + pause) continue;
    if (++run < 2) bombs.all.clear();
  }
  // A fresh bomb of its own among the copies would shift every later group that best_of counts
  // off.
  ground.unit(bomber).weapons[0].reload_left = 30'000;  // it has no more
  return bombs.all;
}

// What the row does where it does most, when all of it is let go earlier or later.
f64 best_of(Ground& ground, const std::vector<Bombs::Bomb>& row, u16 prey) {
  constexpr i32 shifts = 60, step = 8;  // world units
  // The row must not be empty. One bomb gives the direction for all, so that the row keeps its
  // shape when it is shifted.
  const Projectile& middle = row[row.size() / 2].dropped;
  const f64 speed = std::hypot(middle.velocity.x, middle.velocity.z);
  Bombs bombs(ground);
  for (i32 shift = -shifts; shift < shifts; ++shift) {
    const i32 way = shift * step;
    for (const Bombs::Bomb& bomb : row) {
      Projectile* const again = sim::weapon_execution::allocate_projectile(ground->world);
      *again = bomb.dropped;
      // With a velocity in the ratio 3 to 4, a shift of 3 steps is 24 units along the flight: 14.4
      // of them go to x and 19.2 to z.
      again->position.x += static_cast<i32>(way * 65536 * (middle.velocity.x / speed));
      again->position.z += static_cast<i32>(way * 65536 * (middle.velocity.z / speed));
      bombs.note(*again);
      play_on(ground, prey);
    }
  }
  for (i32 i = 0; i < 90; ++i) play_on(ground, prey);
  f64 best = 0;
  // Each shift noted exactly one row, in order. With four bombs in a row, the third shift owns the
  // numbers 8 to 11.
  for (std::size_t first = 0; first < bombs.all.size(); first += row.size()) {
    f64 sum = 0;
    for (std::size_t i = 0; i < row.size(); ++i) sum += bombs.all[first + i].done;
    best = std::max(best, sum);
  }
  return best;
}

Trial bombs(const char* bomber_type, const char* target, void (*change)(MatchSetup&) = nullptr) {
  return [=](Place& place) {
    Ground ground(Land::flat, change);
    const Spot at = Ground::somewhere(place);
    const u16 prey = ground.add(1, target, at);
    const u16 bomber = ground.add(0, bomber_type, Ground::away(at, place.between(200, 400), place.between(0, 359)));
    ground.calm(prey);
    const std::vector<Bombs::Bomb> row = run_of(ground, bomber, prey);
    // Without a bomb there is no middle one for best_of to take its direction from.
    if (row.empty()) return 0.0;
    const f64 done = std::accumulate(row.begin(), row.end(), 0.0, [](f64 sum, const auto& b) { return sum + b.done; });
    const f64 best = best_of(ground, row, prey);
    // The real run may do a little more than its copies, so the share is capped at 1. Where no
    // shift does any harm it is 0, not a division by zero.
    return best > 0 ? std::min(1.0, done / best) : 0;
  };
}

// Whether one of the first run's bombs goes off at the place.
f64 hits_the_ground(Place& place) {
  struct Nearest {
    Spot aim;
    // So large that a run without any burst counts as a miss.
    f64 missed = 1e9;
  } nearest;
  Ground ground;
  nearest.aim = Ground::somewhere(place);
  const u16 bomber = ground.add(0, "FXABOMB", Ground::away(nearest.aim, 400, place.between(0, 359)));
  ground->listeners->event_hooks.user = &nearest;
  ground->listeners->event_hooks.shot_detonated = [](void* user, World&, Projectile& bomb, sim::unit_spawn::Slot*) {
    auto& [aim, missed] = *static_cast<Nearest*>(user);
    missed = std::min(missed, std::hypot(bomb.position.x / 65536.0 - aim.x, bomb.position.z / 65536.0 - aim.z));
  };
  issue_attack_ground(*ground, bomber, Ground::fixed(nearest.aim), false);
  ground.play(450);
  return nearest.missed <= 30;
}

// Odd data and other machines may send anybody.
f64 unarmed_one_gives_up(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 store = ground.add(1, "CORMSTOR", at);
  const u16 builder = ground.add(0, "FXACONA", Ground::away(at, 400, place.between(0, 359)));
  const FixedVec3 there = Ground::fixed(at);
  issue_order(*ground, builder, data::mission_types::air_strike, false, store, &there, 0, 0);
  return ground.play_until([&] { return ground.at_rest(builder); }, 600);
}

// It has time for two or three bombs over its target.
void with_slow_racks(MatchSetup& setup) {
  for (WeaponDef& weapon : setup.weapons)
    if (weapon.flags & weapon_flag_dropped) weapon.reload_ticks = 16;
}

const Row rows[] = {
    {"A Thunderhead bombs a works", 0.9, bombs("FXABOMB", "FXCLAB")},
    {"A Thunderhead bombs a solar collector", 0.9, bombs("FXABOMB", "CORSOLAR")},
    {"A Thunderhead bombs a store", 0.9, bombs("FXABOMB", "CORMSTOR")},
    {"A Thunderhead bombs a wind wheel", 0.9, bombs("FXABOMB", "FXCWIN")},
    {"A Thunderhead bombs a tank", 0.9, bombs("FXABOMB", "FXCTANK")},
    {"A Downpour bombs a tower", 0.9, bombs("FXCBOMB", "FXCTOWR")},
    {"A Downpour with few bombs bombs a works", 0.9, bombs("FXCBOMB", "FXCLAB", with_slow_racks)},
    {"A Thunderhead bombs a place on the ground", 0.95, hits_the_ground},
    {"A Swallow without bombs gives up", 1, unarmed_one_gives_up},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Bombs, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
