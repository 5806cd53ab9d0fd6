/*
 * Drives the weapons of one unit tick by tick and checks when they aim, fire, pay and reload. A
 * tick goes from the target through aim, turret, reach and cost to the projectile, asking the host
 * at each step, and the outcome names the step that stopped it. Slot and record keep the state
 * between ticks, so tests that tick repeatedly depend on what earlier ticks left behind. The
 * remaining tests check the calculations for reload, turret tolerance and bursts directly.
 */
#include <gtest/gtest.h>

#include "data/legacy-defs.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::weapon_execution {
namespace {

// A target that is always there, a turret that stands where the test wants it.
struct RangeHost final : Host {
  bool has_target(u32) override { return target; }
  Target resolve_target(u32) override { return {}; }
  void ask_target(u32) override {}
  FixedVec3 source_position() override { return {}; }
  bool begin_turret_aim(u32, const Target&) override { return ++aims, true; }
  void begin_vlaunch_aim(u32) override { ++aims; }
  bool aim_ready(u32) override { return ready; }
  bool aim_lost(u32) override { return lost; }
  bool can_reach(u32, const FixedVec3&, const Target&) override { return reach; }
  TurretState turret_aim(u32, const Target&) override { return turret; }
  // shots grows only when a record is free; after the increment it is not zero, so the answer is
  // then true.
  bool fire_projectile(u32, const Target&) override { return free_record && ++shots; }
  void stockpile_consumed(u32) override {}
  bool can_pay_shot_cost(f32, f32) override { return rich; }
  void pay_shot_cost(f32 energy, f32) override { paid += energy; }

  bool target = true;
  bool lost = false;
  bool ready = true, reach = true, rich = true, free_record = true;
  TurretState turret = turret_on_target;
  i32 aims = 0, shots = 0;
  f32 paid = 0;
};

// The slots point at records of the same object, so a Range must not be copied. The weapon sits in
// slot 1, whose outcome tick returns; it reloads in 30 ticks and costs 5 energy a shot.
struct Range {
  explicit Range(u32 flags) {
    unit.slots[1].weapon = WeaponSummary{true, flags, 30, 100, 5, 0};
    unit.slots[1].weapon_flags = 2;
    unit.health = 100;
    unit.full_health = 100;
    for (u32 i = 0; i < 3; ++i) unit.slots[i].record = &records[i];
  }
  Outcome tick() { return tick_weapons(unit, host)[1]; }

  UnitWeapon records[3];
  UnitState unit;
  RangeHost host;
};

TEST(WeaponTick, TurretsAndLaunchersFireEveryReload) {
  // The unary plus gives both elements the same integer type, which the deduced list requires.
  for (const u32 flags : {weapon_flag_turret | weapon_flag_line_of_sight, +weapon_flag_vlaunch}) {
    Range range(flags);
    std::vector<i32> shots;
    for (i32 tick = 0; tick < 61; ++tick) {
      if (range.tick() == Outcome::fired) shots.push_back(tick);
    }
    // The first shot needs no reload. Aiming begins again while the weapon reloads, so the next
    // shot leaves exactly 30 ticks later and the aim costs no extra time.
    EXPECT_EQ(shots, (std::vector<i32>{0, 30, 60}));
    EXPECT_EQ(range.host.aims, 3);  // anew for every shot, while it reloads
    EXPECT_EQ(range.host.paid, 15);
    EXPECT_EQ(range.unit.work_flags, 1u << 10);
  }
}

TEST(WeaponTick, NothingFiresWithoutAllThatAShotNeeds) {
  const struct {
    const char* what;
    u32 flags;
    void (*change)(Range&);
    Outcome outcome;
    u16 work_flags;
    bool aims_anew;
  } cases[] = {
      {"no target", weapon_flag_turret, [](Range& r) { r.host.target = false; }, Outcome::no_target, 0, true},
      {"script not done", weapon_flag_turret, [](Range& r) { r.host.ready = false; }, Outcome::waiting, 0, false},
      {"turning", weapon_flag_turret, [](Range& r) { r.host.turret = turret_turning; }, Outcome::waiting, 0, true},
      {"no angle", weapon_flag_turret, [](Range& r) { r.host.turret = turret_no_solution; }, Outcome::waiting, 1 << 12,
       true},
      {"far", weapon_flag_turret, [](Range& r) { r.host.reach = false; }, Outcome::out_of_reach, 1 << 12, false},
      {"poor", weapon_flag_turret, [](Range& r) { r.host.rich = false; }, Outcome::cannot_pay, 0, false},
      {"sky full", weapon_flag_turret, [](Range& r) { r.host.free_record = false; }, Outcome::not_fired, 0, false},
      {"a weapon of nothing", weapon_flag_turret, [](Range& r) { r.unit.slots[1].weapon->has_weapon = false; },
       Outcome::waiting, 0, true},
      {"no rounds", weapon_flag_vlaunch | weapon_flag_stockpile, [](Range&) {}, Outcome::waiting, 0, true},
  };
  // Bit 0 of weapon_flags stays set while an aim is kept; where it is clear, the next try has to
  // aim anew. A refused shot must not start the reload, or the unit would wait for nothing.
  for (const auto& c : cases) {
    Range range(c.flags);
    c.change(range);
    EXPECT_EQ(range.tick(), c.outcome) << c.what;
    EXPECT_EQ(range.unit.work_flags, c.work_flags) << c.what;
    EXPECT_EQ(range.unit.slots[1].weapon_flags & 1, c.aims_anew ? 0 : 1) << c.what;
    EXPECT_EQ(range.records[1].reload_left, 0) << c.what;
  }
}

TEST(WeaponTick, AnAimThatWasLostIsBegunAgain) {
  Range range(weapon_flag_turret | weapon_flag_line_of_sight);
  range.host.ready = false;
  range.tick();
  // A second tick with the script still busy must not begin another aim; only the loss of the aim
  // does that.
  range.tick();
  EXPECT_EQ(range.host.aims, 1);
  range.host.lost = true;
  range.tick();
  EXPECT_EQ(range.host.aims, 2);
}

TEST(WeaponTick, StockpiledRoundsArePaidForAlready) {
  Range range(weapon_flag_vlaunch | weapon_flag_stockpile | weapon_flag_command_fire);
  range.unit.slots[1].stockpile = 2;
  range.host.rich = false;
  EXPECT_EQ(range.tick(), Outcome::fired);
  // The second round leaves on the very next tick, without the reload of 30. The third tick finds
  // the stockpile used up, and tick_weapons does that counting itself, as the host ignores
  // stockpile_consumed.
  EXPECT_EQ(range.tick(), Outcome::fired);
  EXPECT_EQ(range.tick(), Outcome::waiting);
  EXPECT_EQ(range.host.paid, 0);
  EXPECT_EQ(range.unit.work_flags, 1u << 11);
}

TEST(WeaponTick, WoundedUnitsReloadSlower) {
  const Rules rules;
  EXPECT_EQ(reload_ticks_after_shot(90, 0, 100, 100, rules, 1), 90);
  // Half the health adds a tenth: 90 becomes 99. Ten kills are level 2 and leave 88 percent, 79.2,
  // cut to 79. A full health of 0 gives 0 instead of a division by it.
  EXPECT_EQ(reload_ticks_after_shot(90, 0, 50, 100, rules, 1), 99);
  EXPECT_EQ(reload_ticks_after_shot(90, 10, 100, 100, rules, 1), 79);
  EXPECT_EQ(reload_ticks_after_shot(90, 0, 0, 0, rules, 1), 0);
}

TEST(WeaponTick, TurretsMustPointNearTheirTarget) {
  const struct {
    const char* what;
    u16 tolerance, pitch_tolerance, heading, pitch;
    bool moving, within;
  } cases[] = {
      {"standing", 0, 0, 150, static_cast<u16>(-150), false, true},
      {"standing, too far", 0, 0, 151, 0, false, false},
      {"moving", 0, 0, 2000, 0, true, true},
      {"own limits", 500, 40, 500, 40, false, true},
      {"own limits, too high", 500, 40, 0, 41, false, false},
      {"one limit for both", 500, 0, 500, 500, false, true},
      {"other way round the circle", 500, 0, static_cast<u16>(-500), 0, false, true},
  };
  for (const auto& c : cases) {
    const TurretSlewInput input{c.tolerance, c.pitch_tolerance, {0, 0}, {c.heading, c.pitch}, c.moving};
    EXPECT_EQ(turret_within_tolerance(input), c.within) << c.what;
  }
}

TEST(WeaponTick, BurstsKeepTheirRhythm) {
  BurstFire burst = burst_fire_step(2, 5, 100, 104);
  EXPECT_FALSE(burst.fired);
  EXPECT_EQ(burst.due_tick, 105u);
  // The shot is late, yet it is booked at 105, when it was due. The next one is therefore due at
  // 110; counted from 107 it would have to wait until 112.
  burst = burst_fire_step(2, 5, 100, 107);
  EXPECT_TRUE(burst.fired && burst.pending);
  EXPECT_EQ(burst.shot_tick, 105u);
  burst = burst_fire_step(burst.shots_left, 5, burst.shot_tick, 110);
  EXPECT_TRUE(burst.fired && !burst.pending);
  // With no shots left nothing fires, however late it is.
  EXPECT_FALSE(burst_fire_step(burst.shots_left, 5, burst.shot_tick, 200).fired);
}

}  // namespace
}  // namespace zq::sim::weapon_execution
