// Script VM: contexts, and whose turn it is.
#include "sim/models/scripts/script-vm.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace zq::sim::script_vm {

namespace {

// Runs a unit's scripts in eight contexts and decides which of them may go on in each tick.
// Starting a script takes the lowest free context, fills its stack with arguments and marks it
// live; tick then visits live contexts in index order, each through tick_context, which ends waits
// and sleeps that are over before it executes code. Only after the scripts have run do the pieces
// move. Contexts, the `live_` bits and the per-context tables share one index and have to stay in
// step. Failures come back as Fault values in the results.
constexpr u64 query_budget = 16'777'216;
constexpr std::size_t code_limit = 1'048'576, script_limit = 65'536;

Fault fault(FaultCode code, const char* message) { return {code, no_context, 0, 0, message}; }

// Returns null for a usable program. Missing code counts as zero words and is refused; an empty
// entry table passes, though no script can then be started.
const char* program_error(const Program& program) {
  const std::size_t words = program.code ? program.code->size() : 0;
  if (words == 0 || words > code_limit || program.entries.size() > script_limit || program.statics > static_limit ||
      program.pieces > piece_limit) {
    return "script VM program exceeds its bounded representation";
  }
  const bool inside = std::all_of(program.entries.begin(), program.entries.end(), [&](u32 e) { return e < words; });
  return inside ? nullptr : "script VM entry point is outside code";
}

}  // namespace

Vm::Vm(Program program, i32 time_scale) : program_(std::move(program)), time_scale_(time_scale) {
  if (const char* const error = program_error(program_)) {
    refusal_ = fault(fault_refused_program, error);
    // A refused program is swapped for an empty one, so statics and motions get size 0 and each
    // later start fails on the script index instead of reading bad code.
    program_ = {};
  }
  // The span points into the vector that `program_.code` keeps alive, so the two must change
  // together.
  if (program_.code) code_ = *program_.code;
  statics_.resize(program_.statics);
  motions_.resize(3 * program_.pieces);
  piece_dirty_.resize(program_.pieces);
}

// Only the address is kept: the host has to outlive the VM.
Vm::Vm(Program program, Host& host, i32 time_scale) : Vm(std::move(program), time_scale) { host_ = &host; }

// --- Starting and stopping ---

std::optional<u64> Vm::allocate_context(u32 script) {
  // Counts the low one bits: with `live_` at 0b00001011 contexts 0, 1 and 3 are taken and this
  // gives 2. All eight taken gives 8, which the next line turns away.
  const auto free = static_cast<u64>(std::countr_one(live_));
  if (script >= program_.entries.size() || free >= context_count) return std::nullopt;
  StoredContext& c = contexts_[free];
  c.state = running;
  c.pc = program_.entries[script];
  c.sp = -1;
  c.signal_mask = 1;
  c.on_return = nullptr;
  c.callback_tag = 0;
  const bool marked = !gait_marks_.empty();  // only units that move as bodies have marks
  // Flags are copied at the start, so a later set_gait_scripts does not change contexts already
  // allocated.
  c.gait = marked && gait_marks_[script];
  c.release = marked && release_marks_[script];
  c.clock_fraction = 0;
  scripts_[free] = script;
  // The stack keeps its old contents here; the start methods write the argument slots and set
  // `sp`.
  arguments_[free] = locals_[free] = 0;
  live_ |= static_cast<u8>(1u << free);
  return free;
}

StartResult Vm::start(u32 script, std::span<const i32> arguments, ReturnCallback on_return, u32 tag) {
  // Tested before allocation, so an empty result from allocate_context can only mean that no
  // context is free.
  if (script >= program_.entries.size()) {
    return {no_context, fault(fault_script_index, "script index is outside the entry-point table")};
  }
  if (arguments.size() > stack_slots) {
    return {no_context, fault(fault_stack_overflow, "initial arguments exceed the 32-slot context stack")};
  }
  const auto taken = allocate_context(script);
  if (!taken) return {no_context, fault(fault_no_free_context, "all eight VM contexts are active")};
  StoredContext& c = contexts_[*taken];
  std::copy(arguments.begin(), arguments.end(), c.stack.begin());
  c.sp = static_cast<i32>(arguments.size()) - 1;
  // The tag has to be taken before the next line moves the callback away.
  c.callback_tag = on_return ? tag : 0;
  c.on_return = std::move(on_return);
  arguments_[*taken] = locals_[*taken] = arguments.size();
  trace(TraceKind::started, *taken);
  return {*taken, {}};
}

// Writes all four values to the stack but lets `sp` cover only `count` of them. With a count of 1,
// `sp` is 0 while slots 1 to 3 still hold the other values.
StartResult Vm::start_parameterized(u32 script, const Locals& locals, u64 count, ReturnCallback on_return, u32 tag) {
  if (count > locals.size()) {
    return {no_context, fault(fault_argument_count, "parameterized engine call accepts at most four arguments")};
  }
  if (script >= program_.entries.size()) {
    return {no_context, fault(fault_script_index, "script index is outside the entry-point table")};
  }
  const auto taken = allocate_context(script);
  if (!taken) return {no_context, fault(fault_no_free_context, "all eight VM contexts are active")};
  StoredContext& c = contexts_[*taken];
  std::copy(locals.begin(), locals.end(), c.stack.begin());
  c.sp = static_cast<i32>(count) - 1;
  c.callback_tag = on_return ? tag : 0;
  c.on_return = std::move(on_return);
  arguments_[*taken] = count;
  locals_[*taken] = locals.size();
  trace(TraceKind::started, *taken);
  return {*taken, {}};
}

// Passes values in and out through the first four stack slots: a null pointer goes in as 0 and
// gets nothing back. The script runs at once, outside tick. If it cannot start, the values stay
// untouched; if it faults while running, they are still copied back and `ran` is 1.
QueryResult Vm::query(u32 script, const std::array<i32*, 4>& values) {
  Locals locals{};
  for (std::size_t i = 0; i < values.size(); ++i) locals[i] = values[i] ? *values[i] : 0;
  const StartResult started = start(script, locals);
  if (started.fault) return {0, started.fault};
  const TickResult run = tick_context(started.context, 0, query_budget);
  for (std::size_t i = 0; i < values.size(); ++i) {
    // Readable even if the context has ended, since stop_context leaves the stack alone.
    if (values[i]) *values[i] = contexts_[started.context].stack[i];
  }
  trace_query_result(started.context, !run.fault);
  return {1, run.fault};
}

void Vm::stop_context(u64 context) {
  if (context >= context_count || contexts_[context].state == idle) return;
  // Traced while the context still has its running state; the live bit goes before the callers are
  // woken.
  trace(TraceKind::stopped, context);
  contexts_[context].state = idle;
  live_ &= static_cast<u8>(~(1u << context));
  wake_callers(context);
}

// Sets waiting callers to running but executes nothing. In a tick, a caller with a higher index
// than the current context still gets its turn; a lower one goes on in the next tick.
void Vm::wake_callers(u64 context) {
  for (u32 live = live_; live != 0; live &= live - 1) {
    StoredContext& caller = contexts_[static_cast<std::size_t>(std::countr_zero(live))];
    if (caller.state == waits_for_script && caller.callee == context) caller.state = running;
  }
}

// --- Running ---

TickResult Vm::tick(i32 elapsed, u64 budget) {
  TickResult result;
  if (budget == 0) {
    result.fault = fault(fault_budget, "instruction budget is zero");
    return result;
  }
  // A context that a lower one starts has its turn in the same tick.
  for (u64 k = 0; live_ >> k != 0; ++k) {
    if ((live_ >> k & 1) == 0) continue;
    // All contexts draw on one budget, so each gets what the earlier ones left.
    TickResult turn = tick_context(k, elapsed, budget - result.instructions);
    result.instructions += turn.instructions;
    if (!turn.fault) continue;
    // A bad opcode costs only its own context, and the first such fault is reported at the end.
    // Any other fault ends the tick here, with later contexts not run and pieces not moved.
    if (turn.fault->code != fault_opcode) {
      result.fault = turn.fault;
      return result;
    }
    stop_context(k);
    if (!result.fault) result.fault = turn.fault;
  }
  // Comes after the scripts, so a speed set in this tick already counts. A context waiting for a
  // motion that ends here goes on in the next tick.
  advance_motions(elapsed);
  return result;
}

TickResult Vm::tick_context(u64 index, i32 elapsed, u64 budget) {
  TickResult result;
  if (index >= context_count) {
    result.fault = Fault{fault_context, index, 0, 0, "context index is outside the eight-context array"};
    return result;
  }
  StoredContext& c = contexts_[index];
  if (c.state == waits_for_turn || c.state == waits_for_move) {
    const bool turn = c.state == waits_for_turn;
    const AxisMotion& motion = motions_[3 * c.wait_piece + c.wait_axis];
    // For an axis the host moves, the VM's own speeds say nothing about progress, so the host is
    // asked.
    const bool over = host_ && host_->owns_piece_motion(c.wait_piece, c.wait_axis)
                          ? host_->piece_motion_complete(c.wait_piece, c.wait_axis, turn)
                          : (turn ? motion.turn_speed : motion.move_speed) == 0;
    if (over) c.state = running;
  } else if (c.state == sleeping) {
    const bool by_gait = c.gait == 1 && host_;
    // A sleep of 10 at a gait scale of 1.5 drops to 9 after one tick and to 7 after two, as the
    // remainder carries over.
    c.sleep_ticks -= by_gait ? static_cast<i32>(gait_elapsed(c.clock_fraction, elapsed)) : elapsed;
    if (c.sleep_ticks <= 0) c.state = running;
  }
  // A context whose wait has just ended runs in the same call. One that waits for a script is not
  // touched here; wake_callers sets it running.
  if (c.state == running) result.fault = execute_context(index, result.instructions, budget);
  return result;
}

// --- Looking in ---

ContextView Vm::context(u64 index) const {
  // Copies only the ContextView part, so callback and gait flags stay inside.
  if (index < context_count) return contexts_[index];
  return {.callee = no_context};
}

// Not called by the engine.
std::optional<i32> Vm::static_value(u64 index) const {
  if (index >= statics_.size()) return std::nullopt;
  return statics_[index];
}

// Not called by the engine.
bool Vm::set_static(u64 index, i32 value) {
  if (index >= statics_.size()) return false;
  statics_[index] = value;
  return true;
}

void Vm::trace(TraceKind kind, u64 context, bool ok, std::optional<i32> value) {
  // Without a sink the stack copy below is never made.
  if (!trace_sink || context >= context_count) return;
  const StoredContext& c = contexts_[context];
  TraceEvent event;
  event.kind = kind;
  event.script = scripts_[context];
  event.context = context;
  event.pc = c.pc;
  event.arguments = arguments_[context];
  event.locals = locals_[context];
  event.stack = c.stack;
  event.ok = ok;
  event.has_callback = c.on_return != nullptr;
  event.value = value;
  trace_sink(trace_user, *this, event);
}

void Vm::trace_query_result(u64 context, bool ok) { trace(TraceKind::query_finished, context, ok); }

// Not called by the engine.
u32 find_script(std::span<const char* const> names, const char* name) {
  if (!name) return no_script;
  // The list ends at its size or at the first null name, whichever comes first; the first exact
  // match wins.
  for (std::size_t i = 0; i < names.size() && names[i]; ++i) {
    if (std::strcmp(names[i], name) == 0) return static_cast<u32>(i);
  }
  return no_script;
}

}  // namespace zq::sim::script_vm
