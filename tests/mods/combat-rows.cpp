// What rules do to weapons, damage and repair.
#include "data/mission-types.h"
#include "mods/rule-rows.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {
namespace {

using namespace sim::match_runtime;
namespace unit_spawn = sim::unit_spawn;

// An enemy of 2,200 points that neither moves nor shoots.
u16 add_target(ModdedGame& game, i32 dx, i32 dz) {
  // With a human in charge the computer gives this side no orders, so the target stays where it
  // is.
  game.player(1).controller = controller::human;
  return game.add(1, "FXCLAB", dx, dz);
}

std::string tower_whose_target_drives_off(ModdedGame& game) {
  game.start_skirmish();
  const u16 tower = game.add(0, "FXATOWR", 0, 400), car = game.add(1, "ARMSAM", 60, 400),
            works = add_target(game, -200, 400);
  // Enough health to outlast the tower's fire, and still within the 16 bits of the field.
  game.unit(car).health = 30'000;
  game.tick(60);
  // The car stands 60 away and the building 200. The outcome means something only if the tower has
  // chosen the car first.
  EXPECT_EQ(game.unit(tower).weapons[0].target_unit, car);
  // Sends the car from 60 to 320 beside the tower, while the building stays at 200.
  issue_ground_move(game.match(), car, game.point(0, 320, 400), false);
  game.tick(600);
  return game.unit(tower).weapons[0].target_unit == works ? "takes another" : "waits for it";
}

Tree steep_mortar() { return changed_weapon("FXSHELL", "minbarrelangle=50;"); }

std::string steep_mortar_shoots(ModdedGame& game) {
  game.start_skirmish();
  const u16 mortar = game.add(0, "ARMWAR", 0, 200), works = add_target(game, 200, 200);
  issue_attack_command(game.match(), mortar, works, false);
  // A full turn is 65,536, so this is 45 degrees, the border between a flat shot and a lob.
  constexpr u16 eighth_turn = 8192;
  // The first shot decides; if none came in 300 ticks, the loop body never runs.
  for (const Projectile& shot : game.shots_of(mortar, 300)) return shot.pitch > eighth_turn ? "lobs" : "shoots flat";
  return "does not shoot";
}

Tree timed_mortar() { return changed_weapon("FXSHELL", "weapontimer=0.3;"); }

std::string timed_mortar_shells(ModdedGame& game) {
  game.start_skirmish();
  const u16 mortar = game.add(0, "ARMWAR", 0, 200), works = add_target(game, 330, 200);
  issue_attack_command(game.match(), mortar, works, false);
  // The hook is a lambda without captures, so the counter has to be static. It is set to 0 by hand
  // because a static keeps its value from one run to the next.
  static int blasts;
  blasts = 0;
  game.match().listeners->event_hooks.shot_detonated = [](void*, World&, Projectile&, unit_spawn::Slot*) { ++blasts; };
  game.tick(300);
  // Removed once the count is done, so later blasts are not added.
  game.match().listeners->event_hooks.shot_detonated = nullptr;
  return blasts ? "burst" : "burn out";
}

Tree upright_rockets() { return changed_weapon("FXROCKET", "vlaunch=1; twophase=1;"); }

std::string upright_rocket_launch(ModdedGame& game) {
  game.start_skirmish();
  const u16 carrier = game.add(0, "ARMSAM", 0, 200), works = add_target(game, 300, 200);
  issue_attack_command(game.match(), carrier, works, false);
  // The first rocket is judged by its velocity: any sideways part means that it was aimed at the
  // target.
  for (const Projectile& shot : game.shots_of(carrier, 300))
    return shot.velocity.x == 0 && shot.velocity.z == 0 ? "straight up" : "towards the target";
  return "not at all";
}

std::string repaired_in_two_seconds(ModdedGame& game) {
  game.start_skirmish();
  const u16 works = game.add(0, "ARMLAB", 130, 0);
  game.unit(works).health = 200;
  issue_repair(game.match(), game.commander(0), works, false);
  // The first 60 ticks let the commander get to work; the gain is measured over the next 60. One
  // point a tick would give 60, and more than 120 means over two a tick.
  game.tick_richly(60);
  const i16 before = game.unit(works).health;
  game.tick_richly(60);
  return game.unit(works).health - before > 120 ? "several points in a tick" : "a point in a tick";
}

std::string commander_that_heals(ModdedGame& game) {
  game.start_skirmish();
  Unit& commander = game.unit(game.commander(0));
  commander.health = 1000;
  // Over 320 ticks, the 40 points in the row below are one in 8 ticks on average, and 20 points
  // are one in 16.
  game.tick_richly(320);
  return std::to_string(commander.health - 1000) + " points";
}

std::string hit_of_a_veteran(ModdedGame& game) {
  game.start_skirmish();
  const u16 tower = game.add(0, "FXATOWR", 0, 400), works = add_target(game, 200, 400);
  // Three kills reach the highest of the thresholds 1, 2 and 3 that the row sets.
  game.unit(tower).kill_count = 3;
  const i16 whole = game.unit(works).health;
  // One tick at a time, to stop at the first loss of health and not add up several hits. Without a
  // hit in 300 ticks the answer is "0 points".
  for (int i = 0; i < 300 && game.unit(works).health == whole; ++i) game.tick_richly(1);
  return std::to_string(whole - game.unit(works).health) + " points";
}

}  // namespace

// A row names a rule and its value, the outcomes without and with it, the scenario, and where
// needed a change to the game's data. The outcomes have to match the scenario's strings letter for
// letter.
std::vector<RuleRow> combat_rows() {
  return {
      {"weapons.retarget-out-of-range", "true", "waits for it", "takes another", tower_whose_target_drives_off},
      {"weapons.high-arc-ballistic", "true", "does not shoot", "lobs", steep_mortar_shoots, steep_mortar},
      {"weapons.timed-shell-detonation", "true", "burn out", "burst", timed_mortar_shells, timed_mortar},
      {"weapons.vlaunch-before-turret", "true", "towards the target", "straight up", upright_rocket_launch,
       upright_rockets},
      {"repair.rate", "true", "a point in a tick", "several points in a tick", repaired_in_two_seconds},
      {"repair.healtime-self-heal", "{cadence: healtime-mask}", "40 points", "20 points", commander_that_heals},
      {"veterancy.model", "{level-source: thresholds, default-thresholds: [1, 2, 3]}", "60 points", "70 points",
       hit_of_a_veteran},
  };
}

}  // namespace zq::test
