// What rules do to orders: builders, aircraft and what weapons do meanwhile.
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "data/mission-types.h"
#include "mods/rule-rows.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;
using namespace sim::match_runtime;

// An enemy that neither moves nor shoots, and lasts.
u16 add_target(ModdedGame& game, i32 dx, i32 dz) {
  // No computer directs this player any more, so the target gets no orders from one.
  game.player(1).controller = controller::human;
  return game.add(1, "FXCLAB", dx, dz);
}

std::string laser_beside_the_great_gun(ModdedGame& game) {
  game.start_skirmish();
  const u16 commander = game.commander(0), target = add_target(game, 130, 0);
  // The second target stands on the other side, in reach of the laser while the great gun is busy
  // with the first.
  add_target(game, -130, 0);
  issue_attack_special(game.match(), commander, game.place_of(target), false, target);
  for (int i = 0; i < 200; ++i) {
    game.player(0).energy = 300;  // not enough for the great gun, so that it goes on aiming
    // One tick at a time, so that the energy is set back before each. The first shot of any kind
    // settles it; 200 ticks without one mean that the laser waits.
    if (!game.shots_of(commander, 1).empty()) return "the laser fires";
  }
  return "the laser waits";
}

std::string laser_of_a_builder(ModdedGame& game) {
  game.start_skirmish();
  const u16 commander = game.commander(0);
  add_target(game, 180, 0);
  issue_mobile_build(game.match(), commander, game.type("FXASILO"), game.point(0, -100, 0), false, 0);
  game.tick_richly(120);
  // Makes sure that the commander is still on the building order. Had it ended or never begun,
  // shots from an idle commander would look like the rule at work.
  EXPECT_EQ(game.order_of(commander), kinds::mobile_build);
  return game.shots_of(commander, 150).empty() ? "only builds" : "fires";
}

std::string pad_that_is_off(ModdedGame& game) {
  game.start_skirmish();
  const u16 pad = game.add(0, "FXAPAD", 300, 0), fighter = game.add(0, "FXAFIGH", 0, 200);
  game.tick(30);
  // The pad is switched off only after it has stood for 30 ticks, and before the fighter is told
  // to land on it.
  game.match().set_activation(game.match().slots[pad], activation_bit::active, false);
  game.unit(fighter).health = 100;
  give_order(game.match(), fighter, kinds::vtol_landing, {.target = {pad}}, false);
  game.tick_richly(1500);
  // The fighter came with 100, so it takes more than 100 points of repair to pass 200. A little
  // healing from elsewhere doesn't count.
  return game.unit(fighter).health > 200 ? "repairs" : "does not repair";
}

std::string pointer_on_an_enemy_commander(ModdedGame& game) {
  game.start_skirmish();
  game.player(1).controller = controller::human;
  const u16 other = game.add(1, "CORCOM", 120, 0);
  game.tick();
  game.select(game.commander(0));
  // The order of steps matters: the command is armed for the selected commander, and the pointer
  // then moves onto the enemy. Nothing is clicked, as only the cursor is asked for.
  arm_command(game.runtime(), sim::gameplay_input::OrderCommand::reclaim);
  game.point_at(game.place_of(other));
  return pick_match_cursor(game.runtime()) == sim::gameplay_input::OrderCursor::reclamate ? "reclaim" : "nothing";
}

std::string mender_on_a_wreck(ModdedGame& game) {
  game.start_skirmish();
  const u16 mender = game.add(0, "FXAREVV", 0, 150), tank = game.add(0, "ARMFLASH", 100, 150);
  // Taken while the tank still lives, because its number is no use for finding the wreck. The 30
  // ticks after its death let the wreck appear before the click.
  const FixedVec3 place = game.place_of(tank);
  game.tick();
  kill_unit(game.match(), tank, DeathKind::left_wreck);
  game.tick(30);
  game.select(mender);
  arm_command(game.runtime(), sim::gameplay_input::OrderCommand::reclaim);
  game.click(place);
  // The answer is the status text of the order that the click gave, so the row holds the game's
  // own words.
  return std::string{kinds::order_kind(game.order_of(mender)).words.status};
}

std::string tank_on_a_building_site(ModdedGame& game) {
  game.start_skirmish();
  const u16 commander = game.commander(0), tank = game.add(0, "ARMFLASH", 100, 0);
  // The site is the very spot where the tank stands. Positions are compared to the last fraction,
  // so the slightest move counts as making room.
  const FixedVec3 site = game.place_of(tank);
  issue_mobile_build(game.match(), commander, game.type("ARMSOLAR"), site, false, 0);
  game.tick_richly(300);
  return game.place_of(tank) == site ? "stays" : "makes room";
}

std::string patrolling_builder_beside_a_wreck(ModdedGame& game) {
  game.start_skirmish();
  const u16 builder = game.add(0, "FXAWRIT", 0, 150), tank = game.add(0, "ARMFLASH", 100, 150);
  game.tick();
  kill_unit(game.match(), tank, DeathKind::left_wreck);
  game.player(0).metal = 100;
  issue_patrol(game.match(), builder, game.point(0, 300, 150), false);
  // Looks at the order every 10 ticks for 300 ticks in all. The wreck lies at 100 on a patrol from
  // 0 to 300, so the builder has to come past it.
  for (int i = 0; i < 30; ++i) {
    game.tick(10);
    if (game.order_of(builder) == kinds::reclaim) return "reclaims it";
  }
  return "passes by";
}

Tree heavy_fighter() { return changed_unit("FXAFIGH", "cantbetransported=1;"); }

std::string damaged_heavy_fighter(ModdedGame& game) {
  game.start_skirmish();
  game.add(0, "FXAPAD", 300, 0);
  const u16 fighter = game.add(0, "FXAFIGH", 0, 200);
  issue_patrol(game.match(), fighter, game.point(0, 900, 200), false);
  // The patrol gets 60 ticks to settle before the fighter is hurt. From then on any order other
  // than the patrol is taken as the flight to the pad.
  game.tick(60);
  game.unit(fighter).health = 100;
  for (int i = 0; i < 60; ++i) {
    game.tick(10);
    if (game.order_of(fighter) != kinds::vtol_patrol) return "flies home";
  }
  return "goes on";
}

std::string guard_that_holds_position(ModdedGame& game) {
  game.start_skirmish();
  const u16 guard = game.add(0, "FXABOMB", 0, 200), works = add_target(game, 500, 0);
  // The move order is a field of two bits, and clearing both means holding position. The other
  // flags stay as they are.
  game.unit(guard).state_flags &= ~(3u << unit_state::move_order_shift);
  issue_guard(game.match(), guard, game.commander(0), false);
  auto slots = game.match().slots;
  for (int i = 0; i < 60; ++i) {
    // One point of damage every 10 ticks names the target as the attacker again and again, so the
    // guard has a lasting reason to leave, and the commander survives it.
    apply_damage_event(game.match(), slots[game.commander(0)], &slots[works], 1, 1, 0);
    game.tick(10);
    if (game.order_of(guard) != kinds::vtol_follow) return "chases the attacker";
  }
  return "stays";
}

Tree gunship() { return changed_unit("FXAFIGH", "hoverattack=1; weapon1=EMG;"); }

std::string gunship_over_its_target(ModdedGame& game) {
  game.start_skirmish();
  const u16 ship = game.add(0, "FXAFIGH", 0, 200);
  const FixedVec3 target = game.point(0, 500, 200);
  issue_attack_ground(game.match(), ship, target, false);
  // The ship starts 500 units away from its target. Without this time to arrive, the approach
  // itself would exceed the 250 allowed below and look like flying past.
  game.tick(150);
  i32 farthest = 0;
  for (int i = 0; i < 300; ++i) {
    game.tick();
    // Only x is measured, since ship and target share the same z and the attack runs along x. The
    // shift turns the fixed-point distance into whole units.
    farthest = std::max(farthest, std::abs(game.unit(ship).x - target.x) >> 16);
  }
  return farthest > 250 ? "flies past it" : "hovers";
}

}  // namespace

// A rule with options takes them as its value, as patrol-maneuver does here, but its other run
// still says plain "false". The last two rows bring a changed fighter in both runs, so the rule
// stays the only difference.
std::vector<RuleRow> order_rows() {
  return {
      {"orders.selective-weapon-occupy", "true", "the laser waits", "the laser fires", laser_beside_the_great_gun},
      {"orders.weapons-free-while-busy", "true", "only builds", "fires", laser_of_a_builder},
      {"orders.repairing-state-target-activity", "true", "repairs", "does not repair", pad_that_is_off},
      {"orders.reclaim-command-any-unit", "true", "nothing", "reclaim", pointer_on_an_enemy_commander},
      {"orders.resurrector-reclaims-features", "true", "Resurrecting", "Reclaiming", mender_on_a_wreck},
      {"orders.build-site-kickout", "true", "stays", "makes room", tank_on_a_building_site},
      {"orders.con-patrol-guard-options", "{patrol-maneuver: assist-only}", "reclaims it", "passes by",
       patrolling_builder_beside_a_wreck},
      {"air.no-repair-retreat-flag", "true", "flies home", "goes on", damaged_heavy_fighter, heavy_fighter},
      {"air.guard-respects-hold-position", "true", "chases the attacker", "stays", guard_that_holds_position},
      {"air.gunships-hover-to-strafe", "true", "flies past it", "hovers", gunship_over_its_target, gunship},
  };
}

}  // namespace zq::test
