/*
 * Checks how a hit becomes lost hit points and how paralysis takes hold of a unit. submit_damage
 * works out an event and hands it to a DamageHost; RecordingHost applies it, keeps a copy and
 * notes the route if the event is shared, so the tests read results from the host and the target.
 * Other cases call the rules for shot strength, blast falloff and impact direction directly. The
 * paralysis step runs twice with one counter carried between the calls.
 */
#include <gtest/gtest.h>

#include "sim/combat-world.h"
#include "sim/rules/health/unit-health.h"

namespace zq::sim::unit_health {
namespace {

using test::CombatWorld;

// Applies what it hears to the target and counts what is shared.
struct RecordingHost final : DamageHost {
  bool target_is_live(const Unit&) override { return live; }
  void apply_health_event(Unit& target, const Unit*, const HealthEvent& event) override {
    // Subtracts without a limit, so the cap on healing has to come from submit_damage: healing 70
    // on a unit with 40 of 100 must still end at 100.
    target.health -= static_cast<i16>(event.amount);
    applied = event;
  }
  bool target_owner_present(const Unit&) override { return true; }
  u8 target_owner_status(const Unit&) override { return controller; }
  u64 source_owner_route(const Unit& source) override { return 100 + source.index; }
  u64 fallback_route() override { return 7; }
  void share_health_event(u64 to, const HealthEvent&) override { route = to; }

  bool live = true;
  u8 controller = 1;
  HealthEvent applied;
  u64 route = 0;
};

TEST(Damage, ArmourAndExperienceSoftenHits) {
  const UnitType type{.damage_modifier = 0x8000, .max_health = 50000};
  // Armour halves 200 to 100, as 0x8000 is half of 0x10000, and 25 kills take off another fifth,
  // giving 80. 29999 is halved and rounded down to 14999, while 30000 passes armour whole. What is
  // still too large afterwards stops at 32767, the top of the i16 the host casts to.
  const struct {
    const char* what;
    u8 activation;
    u16 kills;
    i32 amount, taken;
  } cases[] = {
      {"plain", 1, 0, 200, 200},
      {"armoured", 2, 0, 200, 100},
      {"armoured veteran", 2, 25, 200, 80},
      {"the strongest that armour stops", 2, 0, 29999, 14999},
      {"too strong for armour", 2, 0, 30000, 30000},
      {"more than any unit has", 1, 0, 50000, 32767},
      {"far more, for a veteran", 1, 25, 99'999'999, 32767},
  };
  for (const auto& c : cases) {
    RecordingHost host;
    Unit target{.index = 4, .activation = c.activation, .kill_count = c.kills, .health = 30000, .type = &type};
    EXPECT_TRUE(submit_damage(nullptr, target, c.amount, weapon_hit, host, 0x1234)) << c.what;
    EXPECT_EQ(host.applied.amount, c.taken) << c.what;
    EXPECT_EQ(host.applied.direction, 0x12) << c.what;
    EXPECT_EQ(host.route, 0u) << c.what;
  }
}

TEST(Damage, OtherMachinesHearOfTheirUnits) {
  const UnitType type{.max_health = 100};
  const Unit source{.index = 3};
  RecordingHost host;
  // Controller 3 makes hits on the target shared: by the source's route, or by the fallback when
  // there is no source.
  host.controller = 3;
  Unit target{.index = 4, .health = 50, .type = &type};
  submit_damage(&source, target, 10, weapon_hit, host, 0);
  EXPECT_EQ(host.route, 103u);
  submit_damage(nullptr, target, 70, healing, host, 0);
  EXPECT_EQ(host.route, 7u);
  EXPECT_EQ(target.health, 100);
  host.route = 0;
  submit_damage(&source, target, 10, unanswered_damage, host, 0);
  EXPECT_EQ(host.route, 0u);
  EXPECT_EQ(target.health, 90);
  host.live = false;
  submit_damage(&source, target, 10, weapon_hit, host, 0);
  EXPECT_EQ(target.health, 90);
  Unit thing{.index = 5};
  EXPECT_FALSE(submit_damage(&source, thing, 10, weapon_hit, host, 0));
}

TEST(Damage, DependsOnTheShotAndTheShooter) {
  CombatWorld combat;
  const Rules rules;
  zq::Unit& shooter = combat.unit(1);
  EXPECT_EQ(projectile_damage(50, 0.5f, nullptr, combat.world, rules), 25);
  shooter.kill_count = 10;
  // Ten kills add 12 percent, 50 to 56. Option 0x80 doubles that to 112, and 0x100 halves: -5
  // becomes -2, as the fraction is cut toward zero.
  EXPECT_EQ(projectile_damage(50, 1, &shooter, combat.world, rules), 56);
  combat.world.game_options = 0x80;
  EXPECT_EQ(projectile_damage(50, 1, &shooter, combat.world, rules), 112);
  combat.world.game_options = 0x100;
  EXPECT_EQ(projectile_damage(-5, 1, nullptr, combat.world, rules), -2);

  combat.weapon.edge_effectiveness = 0.5f;
  EXPECT_EQ(area_damage_scale(combat.weapon, 0, 40), 1);
  // A linear falloff would give 0.75. This fits 0.5 + 0.5 * (1 - 20/40)^2, which also yields 1 at
  // the centre and 0.5 at the edge.
  EXPECT_EQ(area_damage_scale(combat.weapon, 20, 40), 0.625f);
  EXPECT_EQ(area_damage_scale(combat.weapon, 40, 40), 0.5f);

  shooter.heading = 16384;
  EXPECT_EQ(impact_direction(shooter.x, shooter.z + whole, shooter), static_cast<u16>(-16384));
}

TEST(Paralysis, TakesWhoLivesHere) {
  CombatWorld combat;
  zq::Unit& unit = combat.unit(1);
  EXPECT_EQ(paralyze_action(combat.world, unit, false), ParalyzeAction::insert);
  EXPECT_EQ(paralyze_action(combat.world, unit, true), ParalyzeAction::extend);
  combat.world.players[0].controller = controller::remote;
  EXPECT_EQ(paralyze_action(combat.world, unit, false), ParalyzeAction::none);
  combat.world.players[0].controller = controller::human;
  unit.state_flags |= unit_state::dying;
  EXPECT_EQ(paralyze_action(combat.world, unit, false), ParalyzeAction::none);
}

TEST(Paralysis, LetsGoOfEveryTargetAndWaits) {
  CombatWorld combat;
  zq::Unit& unit = combat.unit(1);
  unit.weapons[0].target_unit = 3;                                    // picked by itself
  unit.weapons[1].target_unit = 4, unit.weapons[1].weapon_flags = 2;  // ordered
  struct Log {
    std::vector<u32> cleared;
    u32 released = 99;
  } log;
  const ParalysisHooks hooks{
      .user_data = &log,
      .weapon_cleared = [](void* user, zq::Unit&, u32 slot) { static_cast<Log*>(user)->cleared.push_back(slot); },
      .set_unit_flag = nullptr,
      .released = [](void* user, u32 slots) { static_cast<Log*>(user)->released = slots; }};
  u32 remaining = 2000;
  // Both slots are cleared, but only the target that was not ordered counts as released. The 2000
  // ticks become a wait of 1800 and the other 200 are dropped, as remaining comes back 0. Finding
  // 0, the next step ends the paralysis.
  ParalysisStep step = paralyzed_mission_step(unit, remaining, hooks);
  EXPECT_EQ(step.result, 1u);
  EXPECT_EQ(step.ticks, 1800u);
  EXPECT_EQ(remaining, 0u);
  EXPECT_EQ(unit.activation, 16);
  EXPECT_EQ(log.cleared, (std::vector<u32>{0, 1}));
  EXPECT_EQ(log.released, 1u);
  step = paralyzed_mission_step(unit, remaining, hooks);
  EXPECT_EQ(step.result, 5u);
  EXPECT_EQ(unit.activation, 0);
}

}  // namespace
}  // namespace zq::sim::unit_health
