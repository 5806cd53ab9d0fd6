/*
 * Runs small hand-written programs of 32-bit words through the script VM and checks their answers,
 * faults and timing. A program is one flat list of words in which operands follow their
 * instruction, and a script is an entry offset into that list. The tests build a Vm, call start to
 * put a script into a free context and call tick to run the active contexts, while query runs a
 * script without a tick. Results come out through static values, the answer callback, the
 * arguments of a query or the pieces of the ScriptHost. The last tests save a machine between
 * ticks and load it into another.
 */
#include "sim/models/scripts/script-vm.h"

#include <gmock/gmock.h>

#include "../script-host.h"
#include "sim/models/scripts/script-state.h"

namespace zq::sim::script_vm {
namespace {

using test::ScriptHost;
using testing::ElementsAre;

// Far more instructions than these programs need in one tick, so the limit stays out of the way
// unless a test passes a smaller one.
constexpr u64 budget = 100'000;

// PUSH and POP carry the kind of their operand in the low bits: 1 for a literal, 2 for a local, 4
// for a static.
enum Word : u32 {
  MOVE = 0x10001000,
  TURN = 0x10002000,
  SPIN = 0x10003000,
  STOP_SPIN = 0x10004000,
  MOVE_NOW = 0x1000B000,
  WAIT_FOR_MOVE = 0x10012000,
  SLEEP = 0x10013000,
  PUSH = 0x10021001,
  PUSH_LOCAL = 0x10021002,
  PUSH_STATIC = 0x10021004,
  STACK_ALLOC = 0x10022000,
  POP_LOCAL = 0x10023002,
  POP_STATIC = 0x10023004,
  ADD = 0x10031000,
  SUB = 0x10032000,
  DIV = 0x10034000,
  RANDOM = 0x10041000,
  GET_WITH_ARGS = 0x10043000,
  IS_CARRYING = 0x10044000,
  LESS = 0x10051000,
  LOGICAL_AND = 0x10057000,
  LOGICAL_XOR = 0x10059000,
  START = 0x10061000,
  CALL = 0x10062000,
  JUMP = 0x10064000,
  RETURN = 0x10065000,
  JUMP_IF_FALSE = 0x10066000,
  SIGNAL = 0x10067000,
  SET_SIGNAL_MASK = 0x10068000,
  SET_VALUE = 0x10082000,
};

// Entries are word offsets into the code, one for each script, so the default makes the whole list
// script 0. With the default sizes, the valid static and piece indices are 0 to 3.
Program program(std::vector<u32> code, std::vector<u32> entries = {0}, u64 statics = 4, u64 pieces = 4) {
  return {std::make_shared<const std::vector<u32>>(std::move(code)), std::move(entries), statics, pieces};
}

// Binary operations take their operands in the order they were pushed: PUSH 7, PUSH 2, SUB is 7 -
// 2. The quotient 7 / -2 is -3.5 and becomes -3, where rounding down would give -4. In the case
// with a local, STACK_ALLOC reserves slot 0, which receives the 7 and is later added to the 1. The
// conditional jump to 99 would leave the code, but with 1 on the stack it isn't taken.
TEST(ScriptVm, Calculates) {
  const auto minus = [](i32 value) { return static_cast<u32>(-value); };
  const struct {
    const char* what;
    std::vector<u32> code;
    i32 answer;
  } cases[] = {
      {"subtracts the top from what lies below", {PUSH, 7, PUSH, 2, SUB}, 5},
      {"cuts quotients towards zero", {PUSH, 7, PUSH, minus(2), DIV}, -3},
      {"compares with signs", {PUSH, minus(1), PUSH, 1, LESS}, 1},
      {"logical and answers 0 or 1", {PUSH, 4, PUSH, 2, LOGICAL_AND}, 1},
      {"logical xor answers the bits", {PUSH, 1, PUSH, 2, LOGICAL_XOR}, 3},
      {"stores locals below the stack", {STACK_ALLOC, PUSH, 7, POP_LOCAL, 0, PUSH, 1, PUSH_LOCAL, 0, ADD}, 8},
      {"keeps statics", {PUSH, 6, POP_STATIC, 3, PUSH_STATIC, 3}, 6},
      {"draws within both bounds", {PUSH, 10, PUSH, 20, RANDOM}, 20},
      {"asks with the code deepest", {PUSH, 1, PUSH, 2, PUSH, 3, PUSH, 4, PUSH, 5, GET_WITH_ARGS}, 33},
      {"asks for carried units", {PUSH, 7, IS_CARRYING}, 1},
      {"jumps when false only", {PUSH, 1, JUMP_IF_FALSE, 99, PUSH, 5}, 5},
      {"reads only the low bits of an operand's kind", {PUSH | 0xFF0, 7}, 7},
  };
  for (const auto& c : cases) {
    std::vector<u32> code = c.code;
    // RETURN passes the value on top of the stack to the callback given to start. Without it the
    // script would run off the end of its code.
    code.push_back(RETURN);
    ScriptHost host;
    Vm vm(program(std::move(code)), host, 30);
    std::optional<i32> answer;
    vm.start(0, {}, [&](i32 value) { answer = value; });
    EXPECT_FALSE(vm.tick(1, budget).fault) << c.what;
    EXPECT_EQ(answer, c.answer) << c.what;
    EXPECT_EQ(vm.active_count(), 0u) << c.what;
  }
}

// The reported pc is the first word of the failing instruction, so the DIV after two pushes is at
// 4. The loop of PUSH and JUMP fills 32 slots and fails on its 33rd push, back at word 0. Dividing
// 0x80000000 by -1 would give 2^31, which doesn't fit a signed word.
TEST(ScriptVm, StopsAtWhatAScriptMustNotDo) {
  const struct {
    std::vector<u32> code;
    u32 fault, pc;
    const char* message;
  } cases[] = {
      {{PUSH}, fault_missing_operands, 0, "PUSH lacks its operand"},
      {{PUSH, 1, PUSH, 0, DIV}, fault_division_by_zero, 4, "signed DIV divisor is zero"},
      {{PUSH, 0x80000000, PUSH, 0xFFFFFFFF, DIV}, fault_overflow, 4, "signed DIV would overflow"},
      {{ADD}, fault_stack_underflow, 0, "binary operation requires two values"},
      {{PUSH, 1, JUMP, 0}, fault_stack_overflow, 0, "PUSH exceeds 32 stack slots"},
      {{PUSH_LOCAL, 32}, fault_local_index, 0, "PUSH_LOCAL index exceeds 31"},
      {{PUSH_STATIC, 4}, fault_static_index, 0, "PUSH_STATIC index is out of range"},
      {{0x10021003, 0}, fault_opcode, 0, "unsupported PUSH flag combination"},
      {{JUMP, 2}, fault_jump_target, 0, "JUMP target is outside code"},
      {{PUSH, 1, PUSH, 1, MOVE, 4, 0}, fault_piece_index, 4, "piece index is out of range"},
      {{PUSH, 1, PUSH, 1, MOVE, 0, 3}, fault_axis, 4, "piece axis is outside 0..2"},
      {{START, 0, 1}, fault_stack_underflow, 0, "script launch arguments are unavailable"},
      {{0x10010000}, fault_opcode, 0, "opcode is outside the supported subset"},
      {{PUSH, 1}, fault_program_counter, 2, "program counter is outside code"},
  };
  for (const auto& c : cases) {
    ScriptHost host;
    Vm vm(program(c.code), host, 30);
    vm.start(0, {});
    const auto fault = vm.tick(1, budget).fault;
    ASSERT_TRUE(fault) << c.message;
    EXPECT_STREQ(fault->message, c.message);
    EXPECT_EQ(fault->code, c.fault) << c.message;
    EXPECT_EQ(fault->pc, c.pc) << c.message;
    // An unsupported instruction ends its script, while the other faults leave the context active.
    // Whoever runs the VM has to stop such a context, or it stays occupied.
    EXPECT_EQ(vm.active_count(), c.fault == fault_opcode ? 0u : 1u) << c.message;
  }
}

// A bad program doesn't make the constructor fail. The reason is kept in refusal, and start
// answers with a fault. The second program is one word long, so entry 1 is just past its end.
TEST(ScriptVm, RefusesBrokenPrograms) {
  EXPECT_STREQ(Vm(program({}), 30).refusal()->message, "script VM program exceeds its bounded representation");
  Vm vm(program({RETURN}, {1}), 30);
  EXPECT_STREQ(vm.refusal()->message, "script VM entry point is outside code");
  EXPECT_EQ(vm.start(0, {}).fault->code, fault_script_index);
}

TEST(ScriptVm, GivesHigherContextsTheirTurnInTheSameTick) {
  // Script 0 starts script 1 with two arguments, which adds them up in static 0.
  Vm vm(program({PUSH, 30, PUSH, 4, START, 1, 2, RETURN, PUSH_LOCAL, 0, PUSH_LOCAL, 1, SUB, POP_STATIC, 0, RETURN},
                {0, 8}),
        30);
  // Arguments become locals in the order they were pushed: local 0 is 30 and local 1 is 4, so
  // static 0 gets 30 - 4 = 26. The order matters because SUB would give -26 if they were swapped.
  vm.start(0, {});
  vm.tick(1, budget);
  EXPECT_EQ(vm.static_value(0), 26);
  EXPECT_EQ(vm.active_count(), 0u);
}

TEST(ScriptVm, CallersWaitForWhatTheyCall) {
  // Script 1 sleeps for two ticks; script 0 goes on only then.
  Vm vm(program({CALL, 1, 0, PUSH, 1, POP_STATIC, 0, RETURN, PUSH, 67, SLEEP, RETURN}, {0, 8}), 30);
  // At 30 ticks a second, 67 ms are 2.01 ticks. The caller stays at its CALL through three ticks
  // and stores its 1 in the fourth.
  vm.start(0, {});
  std::vector<i32> seen;
  for (int i = 0; i < 4; ++i) {
    vm.tick(1, budget);
    seen.push_back(*vm.static_value(0));
  }
  EXPECT_THAT(seen, ElementsAre(0, 0, 0, 1));
}

TEST(ScriptVm, RunsEightScriptsAtOnce) {
  Vm vm(program({PUSH, 100, SLEEP, RETURN, PUSH, 2, SIGNAL, RETURN, PUSH, 2, SET_SIGNAL_MASK, JUMP, 0}, {0, 4, 8}), 30);
  // Contexts are filled from 0 upwards, so the script that sets its signal mask to 2 gets context
  // 2. The other seven go straight to their sleep.
  for (int i = 0; i < 8; ++i) EXPECT_FALSE(vm.start(i == 2 ? 2 : 0, {}).fault);
  EXPECT_EQ(vm.start(0, {}).fault->code, fault_no_free_context);
  // Zero ticks let the scripts run without using up any of their sleep. This step has to come
  // before the signal, since context 2 must first have set its mask.
  vm.tick(0, budget);
  vm.stop_context(7);
  EXPECT_EQ(vm.start(1, {}).context, 7u);  // stops what listens to signal 2
  vm.tick(0, budget);
  EXPECT_EQ(vm.context(2).state, Vm::idle);
  EXPECT_EQ(vm.active_count(), 6u);
  // Contexts 2 and 7 are both idle by now, and the lower one is taken.
  EXPECT_EQ(vm.start(0, {}).context, 2u);
}

// The program takes 11 instructions, two for each of the five stores and one for RETURN. A budget
// of 5 ends after the third PUSH, with its value still on the stack for the next tick to store.
// Running out is reported as a fault but keeps the script alive.
TEST(ScriptVm, GoesOnWhereItsBudgetEnded) {
  std::vector<u32> code;
  for (u32 i = 0; i < 5; ++i) code.insert(code.end(), {PUSH, i, POP_STATIC, 0});
  code.push_back(RETURN);
  Vm vm(program(code), 30);
  vm.start(0, {});
  const TickResult first = vm.tick(1, 5);
  EXPECT_EQ(first.instructions, 5u);
  EXPECT_STREQ(first.fault->message, "instruction budget exhausted");
  EXPECT_FALSE(vm.tick(1, budget).fault);
  EXPECT_EQ(vm.static_value(0), 4);
  // The script has already returned, so a budget of zero is a fault even with nothing left to run.
  EXPECT_STREQ(vm.tick(1, 0).fault->message, "instruction budget is zero");
}

// The pointed-to values are loaded into the locals and written back after the script has run.
// Local 1 holds 8 and is copied to local 0, so first becomes 8. Null stands for an argument that
// isn't used.
TEST(ScriptVm, AnswersQueriesInTheirArguments) {
  Vm vm(program({PUSH_LOCAL, 1, POP_LOCAL, 0, RETURN}), 30);
  i32 first = 5, second = 8;
  const QueryResult result = vm.query(0, {&first, &second, nullptr, nullptr});
  EXPECT_EQ(result.ran, 1);
  EXPECT_EQ(first, 8);
}

// Reads the value after each tick, so the first entry already includes one tick of movement.
std::vector<i32> values_over(int ticks, Vm& vm, const std::function<i32()>& value) {
  std::vector<i32> seen;
  for (int i = 0; i < ticks; ++i) {
    vm.tick(1, budget);
    seen.push_back(value());
  }
  return seen;
}

TEST(ScriptVm, MovesPiecesToTheirTargets) {
  ScriptHost host;
  // MOVE takes the speed first and then the target. A speed of 90 a second is 3 a tick, and the
  // last step is cut from 3 to 1 to end at 10.
  Vm vm(program({PUSH, 90, PUSH, 10, MOVE, 1, 2, WAIT_FOR_MOVE, 1, 2, PUSH, 1, POP_STATIC, 0, RETURN}), host, 30);
  vm.start(0, {});
  EXPECT_THAT(values_over(4, vm, [&] { return host.pieces[1].position[2]; }), ElementsAre(3, 6, 9, 10));
  // The piece arrives in the fourth tick, but the script waiting for it goes on in the fifth.
  EXPECT_EQ(vm.static_value(0), 0);
  vm.tick(1, budget);
  EXPECT_EQ(vm.static_value(0), 1);
}

TEST(ScriptVm, TurnsTheShorterWay) {
  const struct {
    u32 from, to;
    i32 after;
  } cases[] = {{0, 0x8000, 0x1000}, {0x8000, 0, 0x7000}, {0, 0xC000, 0xF000}, {0xF800, 0x0400, 0x0400}, {5, 5, 5}};
  for (const auto& c : cases) {
    ScriptHost host;
    host.pieces[0].angle[1] = c.from;
    Vm vm(program({PUSH, 30 * 0x1000, PUSH, c.to, TURN, 0, 1, RETURN}), host, 30);
    vm.start(0, {});
    vm.tick(1, budget);
    EXPECT_EQ(host.piece_angle(0, 1), c.after) << c.from << " to " << c.to;
  }
}

// SPIN takes the acceleration and then the speed: the steps grow by 900 / 30 = 30 a tick up to
// 3000 / 30 = 100, giving 30, 60, 90, 100, 100. STOP_SPIN takes off 60 a tick, so one step of 40
// remains before the piece rests at 420.
TEST(ScriptVm, SpinsUpAndDown) {
  ScriptHost host;
  Vm vm(program({PUSH, 900, PUSH, 3000, SPIN, 0, 1, RETURN, PUSH, 1800, STOP_SPIN, 0, 1, RETURN}, {0, 8}), host, 30);
  vm.start(0, {});
  EXPECT_THAT(values_over(5, vm, [&] { return host.piece_angle(0, 1); }), ElementsAre(30, 90, 180, 280, 380));
  vm.start(1, {});
  EXPECT_THAT(values_over(3, vm, [&] { return host.piece_angle(0, 1); }), ElementsAre(420, 420, 420));
}

// Script 0 is named as a gait script, so its moves run at the host's gait scale, where 0x8000 is
// one half. A step of 1 a tick becomes 0.5, and the halves add up between ticks to 0, 1, 1, 2.
// After the release the piece moves at full speed again. The 77 names no script of this program.
TEST(ScriptVm, WalksByTheGaitClockUntilReleased) {
  ScriptHost host;
  host.gait_scale = 0x8000;
  Vm vm(program({PUSH, 30, PUSH, 100, MOVE, 0, 0, RETURN}), host, 30);
  const u32 walk[] = {0, 77};
  vm.set_gait_scripts(walk, walk);
  vm.start(0, {});
  const auto position = [&] { return host.pieces[0].position[0]; };
  EXPECT_THAT(values_over(4, vm, position), ElementsAre(0, 1, 1, 2));
  vm.release_gait(false);
  EXPECT_THAT(values_over(2, vm, position), ElementsAre(3, 4));
}

// Scripts that move, sleep, loop and count, saved at any tick, go on in another machine as in their own.
TEST(ScriptVm, GoesOnFromASavedState) {
  // As a word this is -1, so minus * 600 wraps round to the word for -600.
  constexpr u32 minus = ~0u;
  const Program walker =
      program({PUSH, 150, PUSH,          40, MOVE, 1,           0, PUSH, 70, SLEEP, PUSH,       90, PUSH, 0, MOVE,
               1,    0,   WAIT_FOR_MOVE, 1,  0,    PUSH_STATIC, 0, PUSH, 1,  ADD,   POP_STATIC, 0,  JUMP, 0});
  // One piece spins to and fro, another is told to end a spin while it rests, and a third while it turns.
  const Program spinner =
      program({PUSH,         600,  PUSH, 3000, SPIN, 1,         1,         PUSH, 600,  SLEEP, PUSH,  minus * 600, PUSH,
               minus * 3000, SPIN, 1,    1,    PUSH, 300,       STOP_SPIN, 2,    1,    PUSH,  4753,  PUSH,        109,
               TURN,         0,    2,    PUSH, 3000, STOP_SPIN, 0,         2,    PUSH, 600,   SLEEP, JUMP,        0});
  // Even rounds run the walker and odd ones the spinner, saved after 0, 3, 6 and so on up to 39
  // ticks. This catches the scripts asleep, waiting and in the middle of a movement.
  for (int round = 0; round < 28; ++round) {
    const Program& script = round % 2 ? spinner : walker;
    const int saved_at = round / 2 * 3;
    ScriptHost host, other_host;
    Vm vm(script, host, 30), other(script, other_host, 30);
    vm.start(0, {});
    for (int i = 0; i < saved_at; ++i) vm.tick(1, budget);

    const auto bytes = script_state::encode(*vm.export_state(77).state);
    EXPECT_EQ(bytes.size(), script_state::encoded_size(4, 4));
    const auto decoded = script_state::decode(bytes, 77, 4, 4);
    ASSERT_TRUE(decoded.state);
    ASSERT_FALSE(other.import_state(*decoded.state));
    for (int i = 0; i < 60; ++i) {
      vm.tick(1, budget);
      other.tick(1, budget);
      // Comparing the encoded bytes covers whatever a saved state holds, after every tick, so a
      // difference is found in the tick in which it first appears.
      ASSERT_EQ(script_state::encode(*vm.export_state(77).state), script_state::encode(*other.export_state(77).state))
          << saved_at << " + " << i;
    }
    EXPECT_EQ(vm.future_state_words(), other.future_state_words());
  }
}

// Each case spoils one field of a fresh copy of a sound state. With four pieces, 4 is the first
// bad piece index, and with 32 stack slots, 32 is the first bad stack pointer.
TEST(ScriptVm, RefusesStatesThatDoNotFit) {
  ScriptHost host;
  Vm vm(program({RETURN}), host, 30);
  const script_state::State sound = *vm.export_state(1).state;
  const struct {
    const char* message;
    std::function<void(script_state::State&)> spoil;
  } cases[] = {
      {"saved static or piece count does not match the loaded program", [](auto& s) { s.statics.pop_back(); }},
      {"saved context has an unknown execution-state word", [](auto& s) { s.contexts[1].state = 0x03000000; }},
      {"saved context stack pointer is outside -1..31", [](auto& s) { s.contexts[7].sp = 32; }},
      {"saved wait target is outside the loaded piece table",
       [](auto& s) { s.contexts[0].state = Vm::waits_for_turn, s.contexts[0].wait_piece = 4; }},
      {"saved active count does not match its context states", [](auto& s) { s.active = 1; }},
  };
  for (const auto& c : cases) {
    script_state::State state = sound;
    c.spoil(state);
    const auto fault = vm.import_state(state);
    ASSERT_TRUE(fault) << c.message;
    EXPECT_STREQ(fault->message, c.message);
  }
  auto bytes = script_state::encode(sound);
  EXPECT_EQ(script_state::decode(bytes, 2, 4, 4).error->code, 4u);
  bytes.pop_back();
  EXPECT_EQ(script_state::decode(bytes, 1, 4, 4).error->code, 3u);
  // The bytes are still one short here, yet the error is 1 and not 3: the static count is checked
  // before the length.
  EXPECT_EQ(script_state::decode(bytes, 1, 65'537, 4).error->code, 1u);
}

}  // namespace
}  // namespace zq::sim::script_vm
