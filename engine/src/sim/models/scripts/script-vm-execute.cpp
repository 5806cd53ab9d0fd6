// Script VM: the instructions.
#include <algorithm>
#include <climits>

#include "base/measures.h"
#include "sim/models/scripts/script-effects.h"
#include "sim/models/scripts/script-vm.h"

namespace zq::sim::script_vm {

namespace {

// An instruction's word with all but these bits cleared names it.
constexpr u32 opcode_bits = 0x100FF000;

// Runs one script context until it sleeps, waits, ends or faults. execute_context fetches the word
// at pc, and Runner::carry_out picks a handler by its opcode bits; the handler checks what it
// needs, then moves sp and pc and does the work. Trouble comes back as a Refusal, which
// execute_context turns into a Fault naming the instruction. A context's stack holds its locals,
// arguments and results, while statics and piece motions are shared between the contexts of a Vm.
// Apart from all this, only_answers judges a script by reading its code.
enum Opcode : u32 {
  op_move = 0x10001000,
  op_turn = 0x10002000,
  op_spin = 0x10003000,
  op_stop_spin = 0x10004000,
  op_show = 0x10005000,
  op_hide = 0x10006000,
  op_cache = 0x10007000,
  op_dont_cache = 0x10008000,
  op_ignored_piece = 0x10009000,
  op_dont_shadow = 0x1000A000,
  op_move_now = 0x1000B000,
  op_turn_now = 0x1000C000,
  op_shade = 0x1000D000,
  op_dont_shade = 0x1000E000,
  op_emit_sfx = 0x1000F000,
  op_wait_for_turn = 0x10011000,
  op_wait_for_move = 0x10012000,
  op_sleep = 0x10013000,
  op_push = 0x10021000,
  op_stack_alloc = 0x10022000,
  op_pop = 0x10023000,
  op_pop_stack = 0x10024000,
  op_add = 0x10031000,
  op_sub = 0x10032000,
  op_mul = 0x10033000,
  op_div = 0x10034000,
  op_and = 0x10035000,
  op_or = 0x10036000,
  op_xor = 0x10037000,
  op_not = 0x10038000,
  op_random = 0x10041000,
  op_get_value = 0x10042000,
  op_get_value_with_args = 0x10043000,
  op_is_carrying = 0x10044000,
  op_carrier_id = 0x10045000,
  op_less = 0x10051000,
  op_less_equal = 0x10052000,
  op_greater = 0x10053000,
  op_greater_equal = 0x10054000,
  op_equal = 0x10055000,
  op_not_equal = 0x10056000,
  op_logical_and = 0x10057000,
  op_logical_or = 0x10058000,
  op_logical_xor = 0x10059000,
  op_logical_not = 0x1005A000,
  op_start_script = 0x10061000,
  op_call_script = 0x10062000,
  op_discard_arguments = 0x10063000,
  op_jump = 0x10064000,
  op_return = 0x10065000,
  op_jump_if_false = 0x10066000,
  op_signal = 0x10067000,
  op_set_signal_mask = 0x10068000,
  op_explode = 0x10071000,
  op_set_value = 0x10082000,
  op_attach_unit = 0x10083000,
  op_drop_unit = 0x10084000,
};

// The low three bits of a push or pop word say where the value lives. They lie outside
// opcode_bits, so 0x10021002 is op_push with kind local. The kinds do not combine: 3 is refused.
enum OperandKind : u32 { constant = 1, local = 2, static_variable = 4 };

// As a turn_target this marks an axis that spins without end. The turn opcodes mask their targets
// to 16 bits, so they cannot produce it.
constexpr u32 spinning = 0xFFFFFFFF;
constexpr i32 last_slot = stack_slots - 1;

// The messages given here are string literals, so the pointer outlives the handler that returns
// it.
struct Refusal {
  u32 code = 0;  // 0: carried out
  const char* message = "";
};
constexpr Refusal done{};

// Expects calculate to have refused a zero divisor and INT_MIN / -1 already. a is the deeper
// value: 7 pushed before 2 gives 7 - 2 = 5. Comparisons answer 1 or 0.
i32 binary(u32 opcode, i32 a, i32 b) {
  switch (opcode) {
    case op_add:
      return a + b;
    case op_sub:
      return a - b;
    case op_mul:
      return a * b;
    case op_div:
      return a / b;
    case op_and:
      return a & b;
    case op_or:
      return a | b;
    case op_less:
      return a < b;
    case op_less_equal:
      return a <= b;
    case op_greater:
      return a > b;
    case op_greater_equal:
      return a >= b;
    case op_equal:
      return a == b;
    case op_not_equal:
      return a != b;
    case op_logical_and:
      return a != 0 && b != 0;
    case op_logical_or:
      return a != 0 || b != 0;
    default:  // op_xor, and op_logical_xor, which answers the bits as well
      return a ^ b;
  }
}

}  // namespace

// Reads straight ahead, which is enough because a jump or any other unlisted opcode ends the scan
// with false. Stack_alloc, push 1, pop to local 0, push 0, return sits at words 0, 1, 3, 5 and 7
// and gives true. The return must be among the first 16 instructions. Running off the end of the
// code gives false.
bool only_answers(std::span<const u32> code, u32 entry) {
  constexpr u32 longest = 16, arguments = 4;
  for (std::size_t pc = entry, count = 0; pc < code.size() && count < longest; ++count) {
    const u32 opcode = code[pc] & opcode_bits, kind = code[pc] & 7;
    if (opcode == op_return) return true;
    // Only locals 0 to 3 count as arguments; a pop to a later local or to a static makes the
    // script more than an answer.
    const bool sets_argument = opcode == op_pop && kind == local && pc + 1 < code.size() && code[pc + 1] < arguments;
    if (opcode != op_stack_alloc && !(opcode == op_push && kind == constant) && !sets_argument) return false;
    // Push and pop carry one operand word, stack_alloc none.
    pc += opcode == op_stack_alloc ? 1 : 2;
  }
  return false;
}

// Scripts can start others of the same unit through what they tell the host, so every instruction has left its
// values and stands behind itself before the host hears of it.
struct Vm::Runner {
  Vm& vm;
  // The place of c in vm.contexts_, kept because faults, traces and host calls name a context by
  // number.
  u64 index;
  StoredContext& c;

  // Counts the opcode word itself. pc must be inside the code, which execute_context checks before
  // each instruction; otherwise the unsigned difference would wrap and pass. With 10 words and pc
  // 8, two words are there and three are not.
  bool has_words(std::size_t count) const { return vm.code_.size() - c.pc >= count; }
  // sp is the index of the top value, -1 when empty, so sp 1 means two values. Callers with a
  // count from the script must bound it first: 0xFFFFFFFF would become -1 here and pass.
  bool has_values(u32 count) const { return c.sp + 1 >= static_cast<i32>(count); }
  // Place 0 is the opcode word, so operands have to be read before pc moves on.
  u32 operand(u32 place) const { return vm.code_[c.pc + place]; }
  // Neither pop nor push checks bounds; the handler does so before calling them.
  i32 pop() { return c.stack[c.sp--]; }
  void push(i32 value) { c.stack[++c.sp] = value; }

  Refusal carry_out(u32 word);
  Refusal transform(u32 opcode);
  Refusal wait(u32 opcode);
  Refusal piece_flag(u32 opcode);
  Refusal piece_effect(u32 opcode);
  Refusal sleep();
  Refusal push_operand(u32 kind);
  Refusal pop_operand(u32 kind);
  Refusal calculate(u32 opcode);
  Refusal unit_value(u32 opcode);
  Refusal launch(bool call);
  Refusal leave();
  Refusal signal();
};

std::optional<Fault> Vm::execute_context(u64 index, u64& instructions, u64 budget) {
  StoredContext& c = contexts_[index];
  Runner runner{*this, index, c};
  // A handler ends the loop by changing the state: a sleep, a wait, a call, a return, or a signal
  // that reaches this context.
  while (c.state == running) {
    // The count belongs to the caller and carries over from call to call. The test comes before
    // each instruction, so a context that stops on its last permitted one gives no fault.
    if (instructions >= budget) return Fault{fault_budget, index, c.pc, 0, "instruction budget exhausted"};
    if (c.pc >= code_.size()) return Fault{fault_program_counter, index, c.pc, 0, "program counter is outside code"};
    // Kept aside because handlers move c.pc, while a fault has to name the instruction that was
    // refused.
    const u32 pc = c.pc, word = code_[pc];
    const Refusal refusal = runner.carry_out(word);
    if (refusal.code != 0) return Fault{refusal.code, index, pc, word, refusal.message};
    ++instructions;
  }
  return std::nullopt;
}

Refusal Vm::Runner::carry_out(u32 word) {
  const u32 opcode = word & opcode_bits;
  switch (opcode) {
    case op_move:
    case op_turn:
    case op_spin:
    case op_stop_spin:
    case op_move_now:
    case op_turn_now:
      return transform(opcode);
    case op_wait_for_turn:
    case op_wait_for_move:
      return wait(opcode);
    case op_show:
    case op_hide:
    case op_cache:
    case op_dont_cache:
    case op_shade:
    case op_dont_shade:
      return piece_flag(opcode);
    case op_emit_sfx:
    case op_explode:
      return piece_effect(opcode);
    case op_sleep:
      return sleep();
    case op_push:
      return push_operand(word & 7);
    case op_pop:
      return pop_operand(word & 7);
    case op_stack_alloc:
      // The last slot is 31, so sp 31 means a full stack.
      if (c.sp >= last_slot) return {fault_stack_overflow, "STACK_ALLOC exceeds 32 stack slots"};
      // Raises the top without writing to the slot, which keeps the value it had.
      ++c.sp;
      ++c.pc;
      return done;
    case op_pop_stack:
      if (!has_values(1)) return {fault_stack_underflow, "POP_STACK requires one value"};
      --c.sp;
      ++c.pc;
      return done;
    case op_not:
    case op_logical_not: {
      if (!has_values(1)) return {fault_stack_underflow, "unary operation requires one value"};
      i32& top = c.stack[c.sp];
      // op_not flips all the bits, while the logical form answers 1 for 0 and 0 for the rest.
      top = opcode == op_not ? ~top : top == 0;
      ++c.pc;
      return done;
    }
    case op_add:
    case op_sub:
    case op_mul:
    case op_div:
    case op_and:
    case op_or:
    case op_xor:
    case op_less:
    case op_less_equal:
    case op_greater:
    case op_greater_equal:
    case op_equal:
    case op_not_equal:
    case op_logical_and:
    case op_logical_or:
    case op_logical_xor:
      return calculate(opcode);
    case op_random:
    case op_get_value:
    case op_get_value_with_args:
    case op_is_carrying:
    case op_carrier_id:
    case op_set_value:
    case op_attach_unit:
    case op_drop_unit:
    case op_ignored_piece:
    case op_dont_shadow:
      return unit_value(opcode);
    case op_start_script:
    case op_call_script:
      return launch(opcode == op_call_script);
    case op_discard_arguments: {
      if (!has_words(3)) return {fault_missing_operands, "opcode 0x10063000 lacks inline operands"};
      // The first operand is skipped unread; only the second, the count, matters.
      const u32 count = operand(2);
      // Bounding the count comes before has_values, whose signed cast a huge count would slip
      // through.
      if (count > 4) return {fault_argument_count, "opcode 0x10063000 exceeds its four-word local buffer"};
      if (!has_values(count)) return {fault_stack_underflow, "opcode 0x10063000 arguments are unavailable"};
      c.sp -= static_cast<i32>(count);
      c.pc += 3;
      return done;
    }
    case op_jump:
      if (!has_words(2)) return {fault_missing_operands, "JUMP lacks its target"};
      // Targets are word indexes from the start of the code, not distances from the jump.
      if (operand(1) >= vm.code_.size()) return {fault_jump_target, "JUMP target is outside code"};
      c.pc = operand(1);
      return done;
    case op_jump_if_false: {
      if (!has_words(2)) return {fault_missing_operands, "JUMP_IF_FALSE lacks its target"};
      if (!has_values(1)) return {fault_stack_underflow, "JUMP_IF_FALSE requires a condition"};
      const bool taken = c.stack[c.sp] == 0;
      // The target is checked only when the jump is taken; a condition other than 0 passes over a
      // bad one.
      if (taken && operand(1) >= vm.code_.size()) {
        return {fault_jump_target, "taken JUMP_IF_FALSE target is outside code"};
      }
      // The condition is dropped only now, so a refused jump leaves it on the stack.
      --c.sp;
      c.pc = taken ? operand(1) : c.pc + 2;
      return done;
    }
    case op_return:
      return leave();
    case op_signal:
      return signal();
    case op_set_signal_mask:
      if (!has_values(1)) return {fault_stack_underflow, "SET_SIGNAL_MASK requires a mask"};
      // The new mask decides which later signals stop this context, and launch hands it on to the
      // scripts started from here.
      c.signal_mask = static_cast<u32>(pop());
      ++c.pc;
      return done;
    default:
      return {fault_opcode, "opcode is outside the supported subset"};
  }
}

// --- Pieces ---

Refusal Vm::Runner::transform(u32 opcode) {
  if (!vm.host_) return {fault_no_host, "piece transform opcode requires a Host"};
  if (!has_words(3)) return {fault_missing_operands, "piece transform lacks piece/axis operands"};
  const u32 piece = operand(1), axis = operand(2);
  if (piece >= vm.program_.pieces) return {fault_piece_index, "piece index is out of range"};
  if (axis > 2) return {fault_axis, "piece axis is outside 0..2"};
  // Move and turn take a target on top of a speed, spin a speed on top of an acceleration. The
  // other three take one value.
  const bool two_values = opcode == op_move || opcode == op_turn || opcode == op_spin;
  if (!has_values(two_values ? 2 : 1)) return {fault_stack_underflow, "piece transform lacks stack operands"};
  const i32 top = c.stack[c.sp], second = two_values ? c.stack[c.sp - 1] : 0;
  const i32 scale = vm.time_scale_;
  // The immediate opcodes do not divide by the scale, so they work even when it is 0.
  if (opcode != op_move_now && opcode != op_turn_now) {
    if (scale == 0) return {fault_time_scale, "piece transform divides by a zero time scale"};
    if (scale == -1) {
      const bool top_counts = opcode == op_spin || opcode == op_stop_spin;
      // INT_MIN / -1 does not fit an i32. The top value matters only to the spin opcodes, which
      // divide it; for move and turn it is a target and stays whole.
      if (second == INT_MIN || (top_counts && top == INT_MIN)) {
        return {fault_overflow, opcode == op_spin        ? "spin scaling would overflow"
                                : opcode == op_stop_spin ? "spin deceleration scaling would overflow"
                                                         : "piece speed scaling would overflow"};
      }
    }
  }
  // No refusal comes after this point, so a refused transform changes neither stack nor motion.
  c.sp -= two_values ? 2 : 1;
  c.pc += 3;

  Host& host = *vm.host_;
  const bool gait = c.gait != 0;
  host.gait_motion_context(static_cast<u32>(index), gait);
  AxisMotion& motion = vm.motions_[3 * piece + axis];
  // Moves and turns of an axis keep separate clocks. A new order takes over only its own half,
  // with no fraction left from the order before.
  if (opcode == op_move || opcode == op_move_now) {
    motion.clock.move_gait = c.gait;
    motion.clock.move_release = c.release;
    motion.clock.move_fraction = 0;
  } else {
    motion.clock.turn_gait = c.gait;
    motion.clock.turn_release = c.release;
    motion.clock.turn_fraction = 0;
  }
  const auto drive = [&](i32 target, i32 speed, i32 acceleration) {
    return host.drive_piece_motion(piece, axis, opcode, target, speed, acceleration, scale, gait);
  };
  const auto set_moving = [&] { vm.piece_dirty_[piece] = vm.any_piece_dirty_ = 1; };

  switch (opcode) {
    case op_move:
      motion.move_target = top;
      // Divides a rate per second down to one tick, rounding toward zero: 300 at a scale of 30
      // gives 10.
      motion.move_speed = second / scale;
      // The script's speed is taken as a size and given its sign here, so that a piece above its
      // target moves down.
      if (host.piece_position(piece, axis) > top) motion.move_speed = -motion.move_speed;
      set_moving();
      drive(top, motion.move_speed, motion.spin_acceleration);
      break;
    case op_turn: {
      motion.turn_target = static_cast<u32>(top) & 0xFFFF;
      motion.turn_speed = second / scale;
      motion.spin_acceleration = 0;
      // The shorter way round.
      const i32 way = static_cast<i32>(motion.turn_target) - host.piece_angle(piece, axis);
      // A piece already at its angle gets no speed.
      if (way == 0) motion.turn_speed = 0;
      // A full turn is 0x10000. From 0x1000 to 0xF000 the way is 0xE000, over half, so the speed
      // is negated and the piece goes 0x2000 down through 0. From 0xF000 to 0x1000 it is -0xE000,
      // so the speed stays and the piece goes 0x2000 up. At exactly half a turn the sign of the
      // difference decides.
      if (way > 0x8000 || (way < 0 && way >= -0x8000)) motion.turn_speed = -motion.turn_speed;
      set_moving();
      drive(static_cast<i32>(motion.turn_target), motion.turn_speed, 0);
      break;
    }
    case op_spin:
      motion.turn_target = spinning;
      motion.spin_target_speed = top / scale;
      motion.spin_acceleration = second / scale;
      // With no acceleration to build up speed, the axis has its full speed at once.
      if (motion.spin_acceleration == 0) motion.turn_speed = motion.spin_target_speed;
      set_moving();
      drive(motion.spin_target_speed, motion.turn_speed, motion.spin_acceleration);
      break;
    case op_stop_spin:
      motion.spin_target_speed = 0;
      motion.spin_acceleration = -(top / scale);
      // A deceleration of 0 stops the axis at once; otherwise turn_speed stays for the motion to
      // wear down.
      if (motion.spin_acceleration == 0) motion.turn_speed = 0;
      set_moving();
      drive(0, motion.turn_speed, motion.spin_acceleration);
      break;
    case op_move_now:
      motion.move_target = top;
      motion.move_speed = 0;
      // The position is set here only when drive_piece_motion answers false. Unlike the timed
      // opcodes, this one does not mark the piece dirty.
      if (!drive(top, 0, 0)) host.set_piece_position(piece, axis, top);
      break;
    default:
      motion.turn_target = static_cast<u32>(top) & 0xFFFF;
      motion.turn_speed = motion.spin_acceleration = 0;
      if (!drive(static_cast<i32>(motion.turn_target), 0, 0)) host.set_piece_angle(piece, axis, motion.turn_target);
      break;
  }
  return done;
}

Refusal Vm::Runner::wait(u32 opcode) {
  if (!has_words(3)) return {fault_missing_operands, "WAIT lacks piece/axis operands"};
  if (operand(1) >= vm.program_.pieces) return {fault_piece_index, "WAIT piece index is out of range"};
  if (operand(2) > 2) return {fault_axis, "WAIT axis is outside 0..2"};
  c.wait_piece = operand(1);
  c.wait_axis = operand(2);
  // Moving past the instruction first means the context goes on behind it once it runs again.
  c.pc += 3;
  // Parks the context without asking whether the piece is moving at all, so this turn ends here
  // even for a piece at rest.
  c.state = opcode == op_wait_for_turn ? waits_for_turn : waits_for_move;
  return done;
}

Refusal Vm::Runner::piece_flag(u32 opcode) {
  if (!vm.host_) return {fault_no_host, "piece flag opcode requires a Host"};
  if (!has_words(2)) return {fault_missing_operands, "piece flag opcode lacks a piece operand"};
  const u32 piece = operand(1);
  if (piece >= vm.program_.pieces) return {fault_piece_index, "piece index is out of range"};
  c.pc += 2;
  Host& host = *vm.host_;
  if (opcode == op_show || opcode == op_hide) {
    host.set_piece_visible(piece, opcode == op_show);
  } else if (opcode == op_cache || opcode == op_dont_cache) {
    host.set_piece_cached(piece, opcode == op_cache);
  } else {
    host.set_piece_shaded(piece, opcode == op_shade);
  }
  return done;
}

Refusal Vm::Runner::piece_effect(u32 opcode) {
  if (!vm.host_) return {fault_no_host, "piece effect opcode requires a Host"};
  if (!has_words(2)) return {fault_missing_operands, "piece effect lacks a piece operand"};
  if (!has_values(1)) return {fault_stack_underflow, "piece effect requires one value"};
  const u32 piece = operand(1);
  if (piece >= vm.program_.pieces) return {fault_piece_index, "piece index is out of range"};
  // Popped only after the piece index has passed, so a refusal leaves the value in place.
  const i32 kind = pop();
  c.pc += 2;
  if (opcode == op_emit_sfx) {
    vm.host_->emit_sfx(piece, kind);
  } else {
    vm.host_->explode(piece, kind);
  }
  return done;
}

// --- Time and values ---

Refusal Vm::Runner::sleep() {
  if (!has_values(1)) return {fault_stack_underflow, "SLEEP requires a duration"};
  const i32 scale = vm.time_scale_;
  // The duration is in milliseconds and the scale in ticks a second: 500 at a scale of 30 is 15000
  // / 1000 = 15 ticks. The division drops the rest, so 33 gives 0, yet the context still goes to
  // sleep and ends its turn.
  c.sleep_ticks = pop() * scale / 1000;
  if (c.gait == 1 && vm.host_ && scale > 0) {
    // A negative sleep counts as 0 before the cast, which would make it huge.
    const auto ticks = static_cast<u32>(std::max(c.sleep_ticks, 0)), per_second = static_cast<u32>(scale);
    // Converts from the script's tick rate to ticks_a_second. Adding per_second - 1 rounds up, so
    // a part of a tick counts as a whole one.
    vm.host_->gait_frame_duration(static_cast<u32>(index), (ticks * ticks_a_second + per_second - 1) / per_second);
  }
  ++c.pc;
  c.state = sleeping;
  return done;
}

Refusal Vm::Runner::push_operand(u32 kind) {
  if (!has_words(2)) return {fault_missing_operands, "PUSH lacks its operand"};
  if (c.sp >= last_slot) return {fault_stack_overflow, "PUSH exceeds 32 stack slots"};
  const u32 value = operand(1);
  switch (kind) {
    case constant:
      push(static_cast<i32>(value));
      break;
    case local:
      // The index is held only to the size of the stack, not to sp, so a script may read slots
      // above its top.
      if (value >= stack_slots) return {fault_local_index, "PUSH_LOCAL index exceeds 31"};
      push(c.stack[value]);
      break;
    case static_variable:
      if (value >= vm.statics_.size()) return {fault_static_index, "PUSH_STATIC index is out of range"};
      push(vm.statics_[value]);
      break;
    default:
      return {fault_opcode, "unsupported PUSH flag combination"};
  }
  c.pc += 2;
  return done;
}

Refusal Vm::Runner::pop_operand(u32 kind) {
  if (!has_words(2)) return {fault_missing_operands, "POP lacks its destination"};
  if (!has_values(1)) return {fault_stack_underflow, "POP requires one value"};
  const u32 place = operand(1);
  switch (kind) {
    case static_variable:
      if (place >= vm.statics_.size()) return {fault_static_index, "POP_STATIC index is out of range"};
      // Statics belong to the Vm, so its other contexts see the new value from their next read on.
      vm.statics_[place] = c.stack[c.sp];
      break;
    case local:
      if (place >= stack_slots) return {fault_local_index, "POP_LOCAL index exceeds 31"};
      c.stack[place] = c.stack[c.sp];
      break;
    default:
      return {fault_opcode, "unsupported POP flag combination"};
  }
  --c.sp;
  c.pc += 2;
  return done;
}

Refusal Vm::Runner::calculate(u32 opcode) {
  if (!has_values(2)) return {fault_stack_underflow, "binary operation requires two values"};
  const i32 a = c.stack[c.sp - 1], b = c.stack[c.sp];
  if (opcode == op_div && b == 0) return {fault_division_by_zero, "signed DIV divisor is zero"};
  if (opcode == op_div && a == INT_MIN && b == -1) return {fault_overflow, "signed DIV would overflow"};
  // The answer takes the place of a, so two values become one. Both operands were copied out
  // before this write.
  c.stack[--c.sp] = binary(opcode, a, b);
  ++c.pc;
  return done;
}

// --- What lies beyond the unit's own pieces ---

Refusal Vm::Runner::unit_value(u32 opcode) {
  // What an opcode asks for before it may run: the refusals for an absent host and for too few
  // values, and how many values it takes.
  struct Needs {
    const char *host, *values;
    u32 count;
  };
  const auto needs = [&]() -> Needs {
    switch (opcode) {
      case op_random:
        return {"RANDOM requires shared Host RNG state", "RANDOM requires lower and upper bounds", 2};
      case op_get_value:
        return {"unit query opcode requires a Host", "unit query lacks stack arguments", 1};
      case op_get_value_with_args:
        return {"unit query opcode requires a Host", "unit query lacks stack arguments", 5};
      case op_is_carrying:
        return {"opcode 0x10044000 requires a Host", "opcode 0x10044000 requires one value", 1};
      case op_carrier_id:
        return {"opcode 0x10045000 requires a Host", "", 0};
      case op_set_value:
        return {"SET_VALUE requires a Host", "SET_VALUE requires two values", 2};
      case op_attach_unit:
        return {"ATTACH_UNIT requires a Host", "ATTACH_UNIT requires three values", 3};
      case op_drop_unit:
        return {"DROP_UNIT requires a Host", "DROP_UNIT requires one value", 1};
      case op_ignored_piece:
        return {"opcode 0x10009000 requires a Host", "opcode 0x10009000 requires two values", 2};
      default:
        return {"opcode 0x1000A000 requires a Host", "", 0};
    }
  }();
  if (!vm.host_) return {fault_no_host, needs.host};
  const bool inline_word = opcode == op_ignored_piece || opcode == op_dont_shadow;
  if (inline_word && !has_words(2)) {
    return {fault_missing_operands, opcode == op_ignored_piece ? "opcode 0x10009000 lacks its inline operand"
                                                               : "opcode 0x1000A000 lacks its inline operand"};
  }
  if (!has_values(needs.count)) return {fault_stack_underflow, needs.values};
  // The one opcode here that pushes without popping, so only it can outgrow the stack.
  if (opcode == op_carrier_id && c.sp >= last_slot) {
    return {fault_stack_overflow, "opcode 0x10045000 result exceeds the stack"};
  }

  // Starts as zeros so that op_get_value, which fills only v[0], passes 0 for the four arguments
  // it does not take.
  std::array<i32, 5> v{};  // deepest first
  c.sp -= static_cast<i32>(needs.count);
  // sp has already dropped, so the values lie just above it: with sp 4 and two values, sp becomes
  // 2 and slots 3 and 4 go to v[0] and v[1].
  std::copy_n(c.stack.begin() + c.sp + 1, needs.count, v.begin());
  const u32 word = inline_word ? operand(1) : 0;
  c.pc += inline_word ? 2 : 1;
  Host& host = *vm.host_;
  switch (opcode) {
    case op_random:
      // Both bounds belong to the range: 3 and 8 ask random_bounded for one of 6 and add 3 to its
      // answer.
      push(host.random_bounded(static_cast<u32>(v[1] - v[0] + 1)) + v[0]);
      break;
    case op_get_value:
    case op_get_value_with_args:
      push(host.get_unit_value(v[0], v[1], v[2], v[3], v[4]));
      break;
    case op_is_carrying:
      push(host.is_carrying_unit(static_cast<u32>(v[0])));
      break;
    case op_carrier_id:
      push(host.carrier_unit_id());
      break;
    case op_set_value:
      host.set_unit_value(v[0], v[1]);
      break;
    case op_attach_unit:
      host.attach_unit(v[0], v[1], v[2]);
      break;
    case op_drop_unit:
      host.drop_unit(v[0]);
      break;
    case op_ignored_piece:
      host.ignored_piece_op(word, static_cast<u32>(v[0]), static_cast<u32>(v[1]));
      break;
    default:
      host.dont_shadow(word);
      break;
  }
  return done;
}

// --- Other scripts ---

Refusal Vm::Runner::launch(bool call) {
  if (!has_words(3)) return {fault_missing_operands, "script launch lacks index/count operands"};
  const u32 script = operand(1), count = operand(2);
  const auto taken = vm.allocate_context(script);
  // When no context was taken, the arguments stay on the caller's stack and the script carries on
  // behind the launch.
  if (taken) {
    StoredContext& started = vm.contexts_[*taken];
    // Gait and release pass from a script to those it starts, but a zero does not overwrite what
    // the new context has.
    if (c.gait) started.gait = c.gait;
    if (c.release) started.release = c.release;
    // The context is already taken at this point, so it has to be given back before refusing. The
    // limit on count comes first because has_values casts it to signed.
    if (count > stack_slots || !has_values(count)) {
      vm.stop_context(*taken);
      return {fault_stack_underflow, "script launch arguments are unavailable"};
    }
    c.sp -= static_cast<i32>(count);
    // Arguments become the new script's first locals in the order they were pushed. With sp 5 and
    // count 2, slots 4 and 5 go to slots 0 and 1 there, and its sp is 1.
    std::copy_n(c.stack.begin() + c.sp + 1, count, started.stack.begin());
    started.sp = static_cast<i32>(count) - 1;
    // The started script shares the caller's mask, so a signal that reaches one reaches both until
    // either sets its own.
    started.signal_mask = c.signal_mask;
    vm.arguments_[*taken] = vm.locals_[*taken] = count;
    vm.trace(TraceKind::started, *taken);
  }
  c.pc += 3;
  if (call) {  // without a free context only a signal ends the wait
    c.callee = taken.value_or(0xFFFFFFFF);
    c.state = waits_for_script;
  }
  return done;
}

Refusal Vm::Runner::leave() {
  const bool answers = c.on_return != nullptr;
  // Only a context with a callback needs a value to return; for the others the stack is not looked
  // at.
  const std::optional<i32> value = answers && has_values(1) ? std::optional(c.stack[c.sp]) : std::nullopt;
  vm.trace(TraceKind::returned, index, true, value);
  if (answers) {
    if (!value) return {fault_stack_underflow, "callback RETURN requires one value"};
    --c.sp;
    // The value is off the stack before the callback runs, and the context is stopped only
    // afterwards, so its slot is still in use during the call.
    c.on_return(*value);
  }
  vm.stop_context(index);
  return done;
}

Refusal Vm::Runner::signal() {
  if (!has_values(1)) return {fault_stack_underflow, "SIGNAL requires a mask"};
  const auto mask = static_cast<u32>(pop());
  // pc moves before the loop because the loop may stop this very context.
  ++c.pc;
  for (u64 k = 0; k < context_count; ++k) {
    // One shared bit is enough: a signal of 6 reaches masks 2 and 4 but not 1 or 8, and a signal
    // of 0 reaches none. The sender is not spared if its own mask matches.
    if (vm.contexts_[k].signal_mask & mask) vm.stop_context(k);
  }
  return done;
}

}  // namespace zq::sim::script_vm
