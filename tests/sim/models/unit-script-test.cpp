/*
 * Checks what scripts can ask of and change in their unit, and how the engine starts scripts by
 * name. Value queries go through the Village fixture, whose service callbacks give simple sums so
 * that results can be worked out by hand. The later tests assemble small programs and run them
 * through a ScriptInstance, which joins a VM to a MatchFault. A call starts a named script, either
 * at once or for a later tick, and faults of the VM end up as text in the MatchFault.
 */
#include "sim/models/scripts/unit-script.h"

#include <gmock/gmock.h>

#include "../script-host.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-fixture.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/match-runtime/units/script-instance.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim::unit_script {
namespace {

using match_runtime::MatchFault;
using match_runtime::ScriptInstance;
using testing::ElementsAre;
using Kind = data::match_rules::ScriptExtensionKind;

// The references point into legacy, so it has to be declared before them. The services also keep
// the address of this object and of its rules, so a copy would still report to the first Village.
struct Village {
  unit_spawn::LegacyWorld legacy{6, 3};
  World& world = *legacy.world;
  Unit& unit = legacy.units[1];
  Unit& other = legacy.units[2];
  data::match_rules::MatchRules rules;
  UnitValueServices services;
  std::string told;

  Village() {
    legacy.definitions[1].max_damage = 200;
    legacy.definitions[1].model_height = 0x120000;
    // A def_index of 2 reads definitions[1], which is why 50 health out of 200 is answered as 25
    // percent.
    unit.def_index = other.def_index = 2;
    unit.health = 50;
    unit.heading = 100;
    other.state_flags = unit_state::in_play;
    other.x = 0x00123456;
    // This is -1.5 in 16.16 fixed point. Its upper half is -2, as the shift rounds down.
    other.z = static_cast<i32>(0xFFFE8000);
    other.y = 77;
    world.units_per_player = 20;
    services.user = this;
    services.piece_position = [](void*, World&, Unit&, i32 piece) { return FixedVec3{piece << 16, 5, -(piece << 16)}; };
    services.direction = [](void*, i32 x, i32 z) { return (x >> 16) + (z >> 16) + 1000; };
    services.distance = [](void*, i32 x, i32 z) { return x + z; };
    services.ground_height = [](void*, World&, i32 x, i32 z) { return (x >> 16) - (z >> 16); };
    services.set_state_flag = [](void* user, Unit&, u32 kind, bool on) {
      static_cast<Village*>(user)->told += "flag" + std::to_string(kind) + (on ? "+ " : "- ");
    };
    services.set_yard = [](void* user, Unit&, i32 value) {
      static_cast<Village*>(user)->told += "yard" + std::to_string(value) + " ";
    };
    services.rules = &rules;
  }

  i32 get(i32 code, i32 a = 0, i32 b = 0) { return unit_script_get_value(world, unit, code, a, b, services); }
};

// Positions are packed with whole x in the upper half and whole z added below: 18 and -2 give
// 0x120000 - 2 = 0x0011FFFE. Code 12 unpacks that, asks for the direction (18 - 2 + 1000) and
// takes off the unit's heading of 100. Code 14 gives the direction as it is, 1 + 1 + 1000. Code 16
// returns the height 5 - 2 as fixed point.
TEST(UnitValues, AnswerScripts) {
  Village v;
  v.unit.activation = 3;
  v.unit.activation_extra = 0b1010;
  v.unit.state_flags = 2u << 18 | 1u << 20;
  v.unit.build_remaining = 0.5f;
  const struct {
    i32 code, a, b, value;
  } cases[] = {
      {1, 0, 0, 1},
      {2, 0, 0, 2},
      {3, 0, 0, 1},
      {4, 0, 0, 25},
      {5, 0, 0, 0},
      {6, 0, 0, 1},
      {7, 3, 0, 0x0002FFFD},  // a negative z takes one from x, and gives it back to who unpacks it
      {8, 3, 0, 5},
      {9, 2, 0, 0x0011FFFE},
      {9, 1, 0, 0},  // not in play
      {10, 2, 0, 77},
      {11, 2, 0, 0x120000},
      {12, 0x0011FFFE, 0, 18 - 2 + 1000 - 100},
      {13, 0x00020001, 0, 0x30000},
      {14, 0x10000, 0x10000, 1002},
      {16, 0x00050002, 0, 3 << 16},
      {17, 0, 0, 50},
      {18, 0, 0, 0},
      {19, 0, 0, 1},
      {20, 0, 0, 1},
      {21, 0, 0, 0},
      {-1, 0, 0, 0},
  };
  for (const auto& c : cases) EXPECT_EQ(v.get(c.code, c.a, c.b), c.value) << c.code << " of " << c.a;
}

TEST(UnitValues, TellWhatIsLeftToBuild) {
  Village v;
  // The percentage is rounded up, so 0.004 is still 1 and a unit with work left doesn't read as
  // finished. The huge value would not fit an integer and answers 0.
  for (const auto& [left, percent] : {std::pair{0.0f, 0}, {0.004f, 1}, {0.5f, 50}, {1.0f, 100}, {1e30f, 0}}) {
    v.unit.build_remaining = left;
    EXPECT_EQ(v.get(17), percent) << left;
  }
}

// The rules map further codes to kinds of value. The loop gives the eight kinds the codes 69 to
// 76, so 77 is unknown and answers 0.
TEST(UnitValues, GrowWithTheRulesOfAMod) {
  Village v;
  v.unit.kill_count = 4;
  v.other.player_id = 3;
  v.other.build_remaining = 0.5f;
  v.world.players[0].allies[3] = 1;
  v.world.players[3].controller = 2;
  const Kind kinds[] = {Kind::kills_x100,  Kind::min_id,   Kind::max_id,
                        Kind::my_id,       Kind::owner_of, Kind::build_percent_left_of,
                        Kind::allied_with, Kind::is_local};
  for (const Kind kind : kinds) {
    v.rules.get[v.rules.get_count] = {static_cast<i16>(69 + v.rules.get_count), kind};
    ++v.rules.get_count;
  }
  std::vector<i32> values;
  for (i32 code = 69; code < 78; ++code) values.push_back(v.get(code, 2));
  EXPECT_THAT(values, ElementsAre(400, 1, 200, 1, 3, 50, 1, 1, 0));
  // The whole code is compared. Cut to 16 bits, this one would be 69 and would answer 400.
  EXPECT_EQ(v.get(69 + 65536), 0);
  EXPECT_EQ(v.get(73, 3), 0);
  v.other.state_flags = 0;
  EXPECT_EQ(v.get(73, 2), 3);  // the old way also answers for a slot that is not in play
  v.rules.safe_fidelity = true;
  EXPECT_EQ(v.get(73, 2), 0);
}

// Codes 1, 20 and 18 go through the services, where any value but zero switches a flag on. Codes
// 5, 6 and 19 set bits 0, 1 and 3 of activation_extra, and the last pair clears bit 1 again, which
// leaves 0b1001.
TEST(UnitValues, AreSetByScripts) {
  Village v;
  for (const auto& [code, value] : {std::pair{1, 5}, {20, 0}, {18, 1}, {5, 1}, {6, 1}, {19, 3}, {6, 0}}) {
    unit_script_set_value(v.unit, code, value, v.services);
  }
  EXPECT_EQ(v.told, "flag1+ flag2- yard1 ");
  EXPECT_EQ(v.unit.activation_extra, 0b1001);
  v.unit.work_flags = 0;
  unit_script_set_value(v.unit, 2, 9, v.services);
  EXPECT_EQ(v.unit.work_flags, 4);
}

// Carried units form a list: first_carried leads to unit 2, whose next_carried leads to unit 4.
// The search has to end even when that list runs in a circle.
TEST(UnitScript, WalksTheUnitsOnBoard) {
  Village v;
  v.unit.first_carried = {2};
  v.other.next_carried = {4};
  v.other.carried_by = {1};
  EXPECT_TRUE(unit_script_is_carrying(v.world, v.unit, 2));
  EXPECT_TRUE(unit_script_is_carrying(v.world, v.unit, 4));
  EXPECT_FALSE(unit_script_is_carrying(v.world, v.unit, 3));
  EXPECT_EQ(unit_script_carrier_id(v.world, v.other), 1u);
  v.legacy.units[4].next_carried = {2};  // a circle
  EXPECT_FALSE(unit_script_is_carrying(v.world, v.unit, 3));
}

// The aim script returns its local 1, so of the arguments 7 and 8 the answer is 8. Before a script
// is attached, calls come back with no_script.
TEST(UnitScript, StartsWhatTheEngineCalls) {
  Village v;
  test::ScriptHost host;
  const auto program = std::make_shared<formats::cob::CobProgram>(test::ScriptAssembler()
                                                                      .function("QueryPrimary")
                                                                      .answer_piece(3)
                                                                      .function("AimPrimary")
                                                                      .push_local(1)
                                                                      .word(0x10065000)
                                                                      .program);
  MatchFault fault;
  ScriptInstance script(program, host, 30, &fault);
  EXPECT_EQ(unit_script_tick(v.world, v.unit, 1), CallStatus::no_script);
  ASSERT_TRUE(unit_script_attach(v.world, v.unit, script.vm, *program));
  // Slot 0 stands for no unit and can't have a script.
  EXPECT_FALSE(unit_script_attach(v.world, v.legacy.units[0], script.vm, *program));

  i32 piece = 0, answer = -1;
  const auto remember = [&](i32 value) { answer = value; };
  EXPECT_EQ(unit_script_query(v.world, v.unit, weapon_query_function(0), {&piece}), CallStatus::ok);
  EXPECT_EQ(piece, 3);
  EXPECT_EQ(unit_script_call(v.world, v.unit, weapon_aim_function(0), {{7, 8}, 2}, ScriptRun::at_once, remember),
            CallStatus::ok);
  EXPECT_EQ(answer, 8);
  EXPECT_EQ(unit_script_call(v.world, v.unit, weapon_aim_function(1), {}, ScriptRun::at_once, remember),
            CallStatus::no_function);
  // The callback is also called when the function doesn't exist, with 0, so a caller that waits
  // for an answer still gets one.
  EXPECT_EQ(answer, 0);
  unit_script_detach(v.world, v.unit, nullptr);
  EXPECT_EQ(unit_script_of(v.world, v.unit), nullptr);
  EXPECT_STREQ(engine_call(move_rate_function(2)).name, "MoveRate2");
}

TEST(ScriptInstance, ReportsTheFirstFaultOnly) {
  test::ScriptHost host;
  const auto program = std::make_shared<formats::cob::CobProgram>(test::ScriptAssembler()
                                                                      .function("Wait")
                                                                      .push(1000)
                                                                      .word(0x10013000)
                                                                      .answer(0)
                                                                      .function("Break")
                                                                      .word(0x10034000)
                                                                      .program);
  MatchFault fault;
  ScriptInstance script(program, host, 30, &fault);
  i32 answer = -1;
  const auto remember = [&](i32 value) { answer = value; };
  // Here a missing name leaves the callback uncalled, while the form with arguments below calls it
  // with 0.
  EXPECT_FALSE(script.call_no_arguments("wait", true, remember));  // names keep their case
  EXPECT_EQ(answer, -1);
  EXPECT_FALSE(script.call("wait", {}, true, remember));
  EXPECT_EQ(answer, 0);
  // The sleeping scripts fill the eight contexts. A ninth start is turned down without recording a
  // fault, since a full VM isn't an error of the match.
  for (int i = 0; i < 8; ++i) EXPECT_TRUE(script.call_no_arguments("Wait", false));
  EXPECT_FALSE(script.call_no_arguments("Wait", false));
  EXPECT_FALSE(fault.set);

  // Makes room for the next script, which could not start while the contexts are full.
  script.vm.stop_context(0);
  // The result says that the script was started, not that it ran well: its DIV finds an empty
  // stack, and that shows in the fault.
  EXPECT_TRUE(script.call_no_arguments("Break", true));
  EXPECT_STREQ(fault.text, "script tick: binary operation requires two values");
  const i32 five[5] = {};
  // Five arguments are one too many, but the text of the first fault stays until it is cleared.
  EXPECT_FALSE(script.call("Wait", five, false));
  EXPECT_STREQ(fault.text, "script tick: binary operation requires two values");
  fault.clear();
  EXPECT_FALSE(script.call("Wait", five, false));
  EXPECT_STREQ(fault.text, "a named script call accepts at most four arguments: Wait");
}

// The VM alone leaves a context active after these two faults. The instance stops it, since
// otherwise the same script would fail again in the next tick.
TEST(ScriptInstance, WhatCantGoOnIsStopped) {
  test::ScriptHost host;
  const auto program = std::make_shared<formats::cob::CobProgram>(test::ScriptAssembler()
                                                                      .function("Rest")
                                                                      .answer(0)
                                                                      .function("Spin")
                                                                      .word(0x10064000)
                                                                      .word(3)
                                                                      .function("Break")
                                                                      .word(0x10034000)
                                                                      .program);
  // Spin jumps to word 3, which must be its own first word for it to loop without end. Rest has to
  // take up exactly the three words before it.
  ASSERT_EQ(program->scripts[1].entry, 3u);
  for (const auto& [name, reason] : {std::pair{"Spin", "script tick: instruction budget exhausted"},
                                     {"Break", "script tick: binary operation requires two values"}}) {
    MatchFault fault;
    ScriptInstance script(program, host, 30, &fault);
    EXPECT_TRUE(script.call_no_arguments(name, false));
    EXPECT_FALSE(script.tick(1));
    EXPECT_STREQ(fault.text, reason);
    EXPECT_EQ(script.vm.active_count(), 0u) << name;
    // The fault is still set, but tick reports how this tick went, and nothing is left to fail.
    EXPECT_TRUE(script.tick(1)) << name;
  }
}

}  // namespace
}  // namespace zq::sim::unit_script
