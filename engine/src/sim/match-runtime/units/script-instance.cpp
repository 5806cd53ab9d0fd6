/*
 * Runs the COB program of one unit: the match starts its functions by name, asks them for values
 * and lets time pass. A named call goes through find to get an index, then the machine starts a
 * context for it. A missing name is told to the motion observer, a lack of free contexts is passed
 * over in silence, and other start failures go to the match fault through note. Started functions
 * advance in tick, while query runs its own context at once and reads the answer from its stack.
 */
#include "sim/match-runtime/units/script-instance.h"

#include <algorithm>

#include "formats/cob.h"
#include "sim/match-runtime/match-inputs.h"

namespace zq::sim::match_runtime {

namespace {

// An absent program becomes an empty one, so the rest of the class reads it without a null check
// and find simply yields -1.
std::shared_ptr<const formats::cob::CobProgram> program_or_empty(
    std::shared_ptr<const formats::cob::CobProgram> program) {
  return program ? std::move(program) : std::make_shared<const formats::cob::CobProgram>();
}

// The code is handed over together with its owner, which keeps it alive while the machine runs.
// Entries keep the order of the scripts, so an index from find is also the machine's script
// number.
script_vm::Program machine_program(const std::shared_ptr<const formats::cob::CobProgram>& cob) {
  script_vm::Program program{{cob, &cob->code}, {}, cob->static_count, cob->pieces.size()};
  program.entries.reserve(cob->scripts.size());
  for (const auto& script : cob->scripts) program.entries.push_back(script.entry);
  return program;
}

void report_missing(ScriptInstance& script, std::string_view name) {
  if (motion_observer && motion_observer->script_missing) {
    motion_observer->script_missing(motion_observer->data, script, name);
  }
}

// A unit that stops or aims leaves the step it walks in.
void hand_over_gait(script_vm::Vm& vm, std::string_view started) {
  if (started == "StopMoving") vm.release_gait(true);
  for (const char* name : {"AimPrimary", "AimSecondary", "AimTertiary", "StartBuilding"}) {
    if (started == name) vm.release_gait(false);
  }
}

// With all contexts taken a start merely fails: the callers return false and raise no match fault
// for it.
bool busy(const script_vm::Fault& fault) { return fault.code == script_vm::fault_no_free_context; }

bool ended_well(ScriptInstance& script, const std::optional<script_vm::Fault>& run, std::string_view what) {
  if (!run) return true;
  script.note(what, run->message);
  // It would fail anew in each later tick, and the unit's other scripts would never have their turn. The machine itself
  // stops what has an unknown instruction, and may have given its place to another.
  if (run->code != script_vm::fault_opcode) script.vm.stop_context(run->context);
  return false;
}

}  // namespace

thread_local MotionObserver* motion_observer = nullptr;

// Members are built in the order the header declares them. The program has to stand before the
// machine, because machine_program reads the member; the argument has been moved from by then.
ScriptInstance::ScriptInstance(std::shared_ptr<const formats::cob::CobProgram> cob, script_vm::Host& host,
                               i32 tick_rate, MatchFault* match_fault)
    : program(program_or_empty(std::move(cob))), vm(machine_program(program), host, tick_rate), fault(match_fault) {
  if (vm.refusal()) note("script program refused", vm.refusal()->message);
}

void ScriptInstance::note(std::string_view prefix, std::string_view detail) {
  if (fault) fault->raise(prefix, detail);
}

i32 ScriptInstance::find(std::string_view name) const {
  const auto& scripts = program->scripts;
  const auto found = std::find_if(scripts.begin(), scripts.end(), [&](auto& script) { return script.name == name; });
  return found == scripts.end() ? -1 : static_cast<i32>(found - scripts.begin());
}

// On a failed start this function does not call on_return itself, unlike call_with_locals, so the
// false result is what tells the caller.
bool ScriptInstance::call_no_arguments(std::string_view name, bool run_now, script_vm::ReturnCallback on_return) {
  const i32 script = find(name);
  if (script < 0) {
    report_missing(*this, name);
    return false;
  }
  const auto start = vm.start(static_cast<u32>(script), {}, std::move(on_return));
  if (start.fault) {
    if (!busy(*start.fault)) note("script start", start.fault->message);
    return false;
  }
  hand_over_gait(vm, name);
  if (run_now) tick(0);
  return true;
}

bool ScriptInstance::call(std::string_view name, std::span<const i32> arguments, bool run_now,
                          script_vm::ReturnCallback on_return, u32 tag) {
  script_vm::Locals locals{};
  // Unused places stay zero. Of five arguments only four are copied, but the count passed on is
  // still five, so call_with_locals refuses the call instead of running it with one missing.
  std::copy_n(arguments.begin(), std::min(arguments.size(), locals.size()), locals.begin());
  return call_with_locals(name, locals, arguments.size(), run_now, std::move(on_return), tag);
}

bool ScriptInstance::call_with_locals(std::string_view name, const script_vm::Locals& locals, u64 count, bool run_now,
                                      script_vm::ReturnCallback on_return, u32 tag) {
  // A caller that waits for the result gets 0 even when nothing was started.
  const auto refuse = [&] {
    if (on_return) on_return(0);
    return false;
  };
  if (count > locals.size()) {
    note("a named script call accepts at most four arguments", name);
    return refuse();
  }
  const i32 script = find(name);
  if (script < 0) {
    report_missing(*this, name);
    return refuse();
  }
  // The callback is copied here, not moved, since refuse may still have to call it.
  const auto start = vm.start_parameterized(static_cast<u32>(script), locals, count, on_return, tag);
  if (start.fault) {
    if (!busy(*start.fault)) note("script start", start.fault->message);
    return refuse();
  }
  hand_over_gait(vm, name);
  if (run_now) tick(0);
  return true;
}

bool ScriptInstance::query(std::string_view name, std::array<i32, 4>& values) {
  const i32 script = find(name);
  if (script < 0) {
    report_missing(*this, name);
    return false;
  }
  const auto start = vm.start(static_cast<u32>(script), values);
  if (start.fault) {
    if (!busy(*start.fault)) note("script query start", start.fault->message);
    return false;
  }
  // Only this context runs, and no time passes, so the unit's other scripts stay where they are.
  const auto run = vm.tick_context(start.context, 0, script_vm::instruction_budget);
  vm.trace_query_result(start.context, !run.fault);
  if (!ended_well(*this, run.fault, "script query")) return false;
  const auto context = vm.context(start.context);
  // The values went in as parameters, and the first four stack entries now hold what the function
  // left there. After any failure above, the caller's values are unchanged.
  std::copy_n(context.stack.begin(), values.size(), values.begin());
  return true;
}

bool ScriptInstance::tick(i32 elapsed) {
  return ended_well(*this, vm.tick(elapsed, script_vm::instruction_budget).fault, "script tick");
}

}  // namespace zq::sim::match_runtime
