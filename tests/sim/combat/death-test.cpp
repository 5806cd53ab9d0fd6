/*
 * Runs whole matches to check what happens when units are hurt, die, are reclaimed or change
 * hands. Most cases build a MatchFixture, set a unit's health or build state by hand, and then
 * call kill_unit or apply_damage_event directly, so no weapon has to be fired. Deaths are read
 * from the unit_died hook that Obituary fills, other results from the world itself. Where scripts,
 * falling wrecks or the freeing of a unit's slot are involved, the match has to tick before the
 * result can be read.
 */
#include <gtest/gtest.h>

#include "sim/match-fixture.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/health/unit-health.h"

namespace zq::test {
namespace {

using sim::match_runtime::DeathKind;
using sim::match_runtime::KillOutcome;

struct Obituary {
  std::vector<KillOutcome> deaths;
  void listen(MatchFixture& match) {
    // The hook keeps a bare pointer to this object, so the object must stay where it is for as
    // long as the match can report deaths.
    match->listeners->event_hooks.user = this;
    match->listeners->event_hooks.unit_died = [](void* user, zq::World&, u16, const KillOutcome& outcome, bool) {
      static_cast<Obituary*>(user)->deaths.push_back(outcome);
    };
  }
};

TEST(Death, LeavesWhatItsCauseLeaves) {
  // Severity fits the mean of the health percent before the hit and the percent of overkill, kept
  // within 1 to 100. For -150 of 300 after 30 percent that is (30 + 50) / 2 = 40, and -3000 ends
  // at 100. Only left_wreck leaves a corpse here, and an unfinished unit leaves none even then.
  const struct {
    const char* what;
    DeathKind kind;
    i16 health;
    u8 percent;
    f32 unbuilt;
    i32 severity, corpse;
  } cases[] = {
      {"torn apart", DeathKind::weapon, -150, 30, 0, 40, 0},  // of 300
      {"barely", DeathKind::weapon, 0, 1, 0, 1, 0},
      {"crushed", DeathKind::weapon, -3000, 100, 0, 100, 0},
      {"reclaimed", DeathKind::reclaimed, -150, 30, 0, 0, 0},
      {"left a wreck", DeathKind::left_wreck, 100, 30, 0, 0, 1},
      {"left a frame", DeathKind::left_wreck, 100, 30, 0.5f, 0, 0},
  };
  for (const auto& c : cases) {
    MatchFixture match;
    Obituary obituary;
    obituary.listen(match);
    const u16 unit = match.add(0, type_tank, 400, 400);
    match.unit(unit).health = c.health;
    match.unit(unit).health_percent_before = c.percent;
    match.unit(unit).build_remaining = c.unbuilt;
    kill_unit(*match, unit, c.kind);
    ASSERT_EQ(obituary.deaths.size(), 1u) << c.what;
    EXPECT_EQ(obituary.deaths[0].severity, c.severity) << c.what;
    EXPECT_EQ(obituary.deaths[0].corpse_level, c.corpse) << c.what;
    // Killing a unit that is already dead must not report a second death.
    kill_unit(*match, unit, c.kind);
    EXPECT_EQ(obituary.deaths.size(), 1u) << c.what;
  }
}

TEST(Death, WrecksOfAircraftFallToTheGround) {
  MatchSetup setup = flat_setup();
  setup.features = {{.name = "Wreck", .footprint_x = 2, .footprint_z = 2}};
  setup.kinds[type_aircraft].definition.corpse = 0;
  MatchFixture match(std::move(setup));
  const u16 plane = match.add(0, type_aircraft, 400, 400);
  match.tick(10);
  const FixedVec3 there{800 << 16, 0, 400 << 16};
  issue_ground_move(*match, plane, there, false);
  ASSERT_TRUE(match.run_until([&] { return match.unit(plane).y > 60 << 16; }, 200));
  kill_unit(*match, plane, DeathKind::left_wreck);
  // The wreck has to appear at the height where the plane died and sink from there, so the same
  // record is read again 60 ticks later, when it rests at 20.
  const auto& wreck = match->world.feature_records[0];
  EXPECT_GT(wreck.position.y, 60 << 16);
  match.tick(60);
  EXPECT_EQ(wreck.position.y, 20 << 16);
}

TEST(Death, WhoReclaimsAFrameGetsWhatWentIntoIt) {
  for (const f32 unbuilt : {0.0f, 0.75f}) {
    MatchFixture match;
    const u16 builder = match.add(0, type_builder, 400, 400), unit = match.add(0, type_tank, 500, 400);
    match.unit(unit).build_remaining = unbuilt;
    // Set by hand because no damage was dealt: the metal goes to the last attacker. A frame with
    // 0.75 left to build yields 12.5 of the 50.
    match.unit(unit).last_attacker = UnitRef{builder};
    kill_unit(*match, unit, DeathKind::reclaimed);
    EXPECT_EQ(match.unit(builder).economy.metal.produced, 50 * (1 - unbuilt));
  }
}

TEST(Damage, ScriptsHearHowMuchIsLeft) {
  constexpr i32 value_build_stance = 5;
  MatchSetup setup = flat_setup();
  ScriptAssembler script;
  // The program is copied, extended and put back as a new object, so the original shared one is
  // not altered.
  script.program = *setup.kinds[type_tank].script;
  script.function("TakeDamage").push(value_build_stance).push_local(0).word(0x10082000).answer(0);
  setup.kinds[type_tank].script = std::make_shared<formats::cob::CobProgram>(script.program);
  MatchFixture match(std::move(setup));
  const u16 tank = match.add(0, type_tank, 400, 400);
  // The hits add up. 99 leaves 201 of 300, or 67 percent, which the script passes on as a value
  // that sets the stance mark. 200 more leaves 1 hit point, which rounds down to 0 percent and
  // clears the mark, although the unit is still alive.
  for (const auto& [amount, left] : {std::pair<i16, bool>{99, true}, {200, false}}) {  // 67 and 0 percent
    apply_damage_event(*match, match->slots[tank], nullptr, amount, sim::unit_health::weapon_hit, 0);
    match.tick();
    EXPECT_EQ((match.unit(tank).activation_extra & script_mark::in_build_stance) != 0, left) << amount;
  }
}

TEST(Death, ScriptsSayHowTheirUnitFallsApart) {
  MatchSetup setup = flat_setup();
  ScriptAssembler script;
  script.program = *setup.kinds[type_tank].script;
  // The script answers by overwriting its two locals, and these replace the computed severity and
  // corpse level. Of 0x23 only the last hex digit counts, giving level 3. No tick follows
  // kill_unit, so the script must have answered before it returns.
  script.function("Killed").push(77).pop_local(0).push(0x23).pop_local(1).answer(0);
  setup.kinds[type_tank].script = std::make_shared<formats::cob::CobProgram>(script.program);
  MatchFixture match(std::move(setup));
  Obituary obituary;
  obituary.listen(match);
  const u16 unit = match.add(0, type_tank, 400, 400);
  match.unit(unit).health = -10;
  kill_unit(*match, unit, DeathKind::weapon);
  ASSERT_EQ(obituary.deaths.size(), 1u);
  EXPECT_EQ(obituary.deaths[0].severity, 77);
  EXPECT_EQ(obituary.deaths[0].corpse_level, 3);
}

TEST(Death, OfACommanderEndsItsSideWhereTheRulesSaySo) {
  for (const i32 rule : {0, 1}) {
    MatchSetup setup = flat_setup();
    MatchFixture match(std::move(setup));
    std::snprintf(match->world.sides[0].commander, sizeof match->world.sides[0].commander, "builder");
    std::snprintf(match->world.sides[0].name, sizeof match->world.sides[0].name, "Arm");
    match->world.side_count = 1;
    match->world.commander_rule = rule;
    match->world.players[0].start_storage_granted = 1;
    // The type's name must match the commander name set above for its side. The enemy has the same
    // type but another owner, and must survive under either rule.
    const u16 commander = match.add(0, type_builder, 400, 400);
    for (i32 i = 0; i < 3; ++i) match.add(0, type_tank, 500 + i * 50, 400);
    const u16 enemy = match.add(1, type_builder, 800, 800);
    match.unit(commander).health = -1;
    kill_unit(*match, commander, DeathKind::weapon);
    match.tick(2);
    EXPECT_EQ(match->world.players[0].units_owned, rule == 0 ? 3 : 0);
    EXPECT_EQ(match->world.players[0].start_storage_granted & 1, 0);
    EXPECT_NE(match.unit(enemy).type_index, 0);
  }
}

TEST(Damage, ReachesLocalAndRemoteUnitsInTheirOwnWay) {
  MatchFixture match;
  const u16 local = match.add(0, type_tank, 400, 400), remote = match.add(1, type_tank, 700, 700);
  match->world.players[1].controller = 3;
  for (const u16 unit : {local, remote}) {
    match.unit(unit).health = 10;
    apply_damage_event(*match, match->slots[unit], nullptr, 25, 1, 0);
  }
  // A local unit goes below zero and starts dying at once. A remote one is held at 0 without
  // dying, so its death is not decided here. Gains stop at the full 300 hit points, both for kind
  // 10 and for a weapon with a negative amount.
  EXPECT_EQ(match.unit(local).health, -15);
  EXPECT_TRUE(match.unit(local).state_flags & unit_state::dying);
  EXPECT_EQ(match.unit(remote).health, 0);
  EXPECT_FALSE(match.unit(remote).state_flags & unit_state::dying);
  apply_damage_event(*match, match->slots[remote], nullptr, 5000, 10, 0);
  EXPECT_EQ(match.unit(remote).health, 300);
  apply_damage_event(*match, match->slots[remote], nullptr, -5000, 1, 0);
  EXPECT_EQ(match.unit(remote).health, 300) << "a weapon that mends";
}

// An event takes 30,000 hit points at most, and fewer from a veteran.
TEST(Death, GiantsDoNotOutliveTheirForcedEnd) {
  // Neither giant falls to a single event: 32000 is above 30000, and 25 kills cut 30000 by a fifth
  // to 24000, short of 25000. Transfer and destruction must therefore finish the unit some other
  // way than by one capped hit.
  const struct {
    u32 health;
    u16 kills;
  } giants[] = {{32000, 0}, {25000, 25}};
  for (const auto& giant : giants) {
    MatchSetup setup = flat_setup();
    setup.kinds[type_tank].definition.max_damage = giant.health;
    MatchFixture match(std::move(setup));
    const u16 gift = match.add(0, type_tank, 400, 400), other = match.add(0, type_tank, 600, 400);
    for (const u16 unit : {gift, other}) match.unit(unit).kill_count = giant.kills;
    transfer_unit(*match, gift, 1, nullptr);
    match.tick();
    EXPECT_EQ(match.unit(gift).type_index, 0) << giant.health;
    destroy_player_units(*match, 0);
    match.tick();
    EXPECT_EQ(match.unit(other).type_index, 0) << giant.health;
  }
}

}  // namespace
}  // namespace zq::test
