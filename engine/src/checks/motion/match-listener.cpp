/*
 * Turns the callbacks of a running match into events for the recorder. The constructor fills a
 * table of functions that find the listener again through their `user` pointer, and publishes it
 * as `motion_observer`. Creating a script ties its VM to a unit slot, which is how later trace
 * events, arriving with only the VM, are matched to a unit. `hooks` builds a second table for
 * match events, which records and then calls the hooks it replaced. Both tables hold the
 * listener's address, so it must outlive their use.
 */
#include "checks/motion/match-listener.h"

#include "base/enum-rows.h"
#include "formats/cob.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::app {
namespace {

using namespace local_control;
using namespace sim::match_runtime;
using motion_document::signed_words, motion_document::unsigned_words, motion_document::words;
using sim::script_vm::Vm;

constexpr base::EnumRow<Vm::TraceKind, std::string_view> trace_kinds[] = {
    {Vm::TraceKind::started, "script-start"},
    {Vm::TraceKind::stopped, "script-stop"},
    {Vm::TraceKind::returned, "script-return"},
    {Vm::TraceKind::query_finished, "query-result"}};
static_assert(base::rows_in_order(trace_kinds));

// Records the bit pattern, not the signed value: -1 is written as 4294967295.
Node word(i32 value) { return integer(static_cast<u32>(value)); }

void stop_tracing(ScriptInstance& script) {
  script.vm.trace_user = nullptr;
  script.vm.trace_sink = nullptr;
}

}  // namespace

// Scripts are bound only as they are created, so the listener has to exist before the match makes
// its first one.
MatchListener::MatchListener(ContinuousMotionRecorder& recorder) : recorder_(recorder) {
  observer_.data = this;
  observer_.script_created = [](void* user, u16 slot, u32, ScriptInstance& script) {
    // Keyed by the VM's address, so if a later script gets the same address its entry replaces the
    // old one.
    of(user).scripts_[&script.vm] = {slot, &script};
    script.vm.trace_user = user;
    script.vm.trace_sink = vm_event;
  };
  // The entry has to go while the script still exists: the destructor follows the stored pointers
  // of all that remain.
  observer_.script_destroyed = [](void* user, ScriptInstance& script) {
    stop_tracing(script);
    of(user).scripts_.erase(&script.vm);
  };
  observer_.piece_event = [](void* user, u16 slot, const char* purpose, i32 piece, const FixedVec3& place, bool valid) {
    of(user).record("socket", slot,
                    {{"purpose", string(purpose)},
                     {"piece", word(piece)},
                     {"world_fixed", unsigned_words(place)},
                     {"valid", boolean(valid)}});
  };
  observer_.unit_value_set = [](void* user, u16 slot, i32 selector, i32 value) {
    of(user).record("unit-value", slot, {{"selector", integer(selector)}, {"value", integer(value)}});
  };
  observer_.state_event = [](void* user, u16 slot, const char* kind, std::span<const u32> given) {
    // The event has four values whatever was given: 7 and 9 become 7, 9, 0, 0, and a fifth value
    // is dropped. Taking the smaller size keeps the copy within both arrays.
    std::array<i32, 4> values{};
    std::copy_n(given.begin(), std::min(given.size(), values.size()), values.begin());
    of(user).record(kind, slot, {{"values", words(values)}});
  };
  observer_.script_missing = [](void* user, ScriptInstance& script, std::string_view name) {
    // The callback brings no slot, so it is looked up through the VM; a script that was never
    // bound throws.
    const u16 slot = of(user).bound(script.vm, "unbound named motion call").slot;
    of(user).record("missing-entry", slot, {{"script", string(name)}});
  };
  // Published last, when the functions above are all in place.
  motion_observer = &observer_;
}

// Cuts both ways in which scripts reach the listener: the observer for new ones, and the trace
// pointers of those still alive. The hooks given out by `hooks` are not withdrawn here.
MatchListener::~MatchListener() {
  motion_observer = nullptr;
  for (const auto& [vm, script] : scripts_) stop_tracing(*script.instance);
}

// The reference points into the map and holds until that script is destroyed. `failure` tells
// which callback met the unknown VM.
const MatchListener::BoundScript& MatchListener::bound(const Vm& vm, const char* failure) const {
  const auto found = scripts_.find(&vm);
  if (found == scripts_.end()) throw std::runtime_error(failure);
  return found->second;
}

void MatchListener::record(std::string_view kind, u16 slot, std::initializer_list<Member> more) {
  recorder_.observe(recorder_.event(kind, slot, more));
}

// Writes the fields common to all shot events, then adds `more`. The slot is given as 0; the unit
// that fired is found in `source_ref`.
void MatchListener::record_shot(std::string_view kind, const Projectile& shot, std::initializer_list<Member> more) {
  Node line = recorder_.event(kind, 0,
                              {{"source_ref", word(shot.source_unit.number())},
                               {"definition_ref", word(shot.weapon)},
                               {"created_tick", word(shot.created_tick)},
                               {"query_piece", integer(shot.piece)},
                               {"position", signed_words(shot.position)},
                               {"velocity", signed_words(shot.velocity)}});
  for (const Member& member : more) put(line, member.key, std::move(member.value));
  recorder_.observe(std::move(line));
}

// Runs inside the VM for each traced step of a script's life and copies what it needs at once, the
// locals included, so the recorded event keeps no pointer into the VM.
void MatchListener::vm_event(void* user, Vm& vm, const Vm::TraceEvent& event) {
  const BoundScript& script = of(user).bound(vm, "unbound motion VM");
  const auto& entries = script.instance->program->scripts;
  // The index comes from the event and is used below to read the name and entry, so it is checked
  // against the script's own program first.
  if (event.script >= entries.size()) throw std::runtime_error("motion script index outside original program");
  Node locals = array();
  for (const i32 local : event.stack) append(locals, word(local));
  of(user).record(base::said_of(trace_kinds, event.kind), script.slot,
                  {{"script", string(entries[event.script].name)},
                   {"script_index", integer(event.script)},
                   {"entry_word", integer(entries[event.script].entry)},
                   {"context", integer(static_cast<i64>(event.context))},
                   {"pc", integer(event.pc)},
                   {"arguments", integer(static_cast<i64>(event.arguments))},
                   {"locals_written", integer(static_cast<i64>(event.locals))},
                   {"locals", std::move(locals)},
                   {"accepted", boolean(event.ok)},
                   {"callback_attached", boolean(event.has_callback)},
                   {"return_value", event.value ? integer(*event.value) : null()}});
}

// Copies `current` and returns the table to install in its place. The copy is read at the time of
// each event, so a second call redirects the tables given out earlier as well. Passing in a table
// made by this same listener would make it forward to itself without end.
EventHooks MatchListener::hooks(const EventHooks& current) {
  // A hook that the previous table leaves empty is skipped. The previous owner gets its own
  // `user`, not this listener.
  static constexpr auto pass_on = [](void* user, auto hook, auto&&... arguments) {
    const EventHooks& previous = of(user).previous_hooks_;
    if (previous.*hook) (previous.*hook)(previous.user, arguments...);
  };
  previous_hooks_ = current;
  EventHooks own{.user = this};
  // Here and in the hooks below, recording comes before passing on: the earlier hooks receive the
  // world and the shots by plain reference and could change them before they are written down.
  own.unit_created = [](void* user, World& world, u16 unit) {
    of(user).record("unit-created", unit);
    pass_on(user, &EventHooks::unit_created, world, unit);
  };
  own.unit_finished = [](void* user, World& world, u16 unit, u16 builder) {
    of(user).record("unit-finished", unit, {{"builder", integer(builder)}});
    pass_on(user, &EventHooks::unit_finished, world, unit, builder);
  };
  own.shot_placed = [](void* user, World& world, Projectile& shot, ShotSource source, const FixedVec3* aim,
                       u16 target) {
    of(user).record_shot("shot-placed", shot,
                         {{"source_kind", integer(static_cast<u8>(source))},
                          {"target_slot", integer(target)},
                          {"aim", aim ? signed_words(*aim) : null()}});
    pass_on(user, &EventHooks::shot_placed, world, shot, source, aim, target);
  };
  own.shot_detonated = [](void* user, World& world, Projectile& shot, sim::unit_spawn::Slot* hit) {
    // A `direct_slot` of 0 means that nothing was hit directly.
    of(user).record_shot("shot-detonated", shot, {{"direct_slot", integer(hit ? hit->index : 0)}});
    pass_on(user, &EventHooks::shot_detonated, world, shot, hit);
  };
  own.unit_damaged = [](void* user, World& world, u16 unit, u16 source, i16 amount, u8 kind) {
    of(user).record("unit-damaged", unit,
                    {{"source", integer(source)}, {"amount", integer(amount)}, {"damage_kind", integer(kind)}});
    pass_on(user, &EventHooks::unit_damaged, world, unit, source, amount, kind);
  };
  own.unit_died = [](void* user, World& world, u16 unit, const KillOutcome& outcome, bool settled_elsewhere) {
    of(user).record("unit-died", unit, {{"settled_elsewhere", boolean(settled_elsewhere)}});
    pass_on(user, &EventHooks::unit_died, world, unit, outcome, settled_elsewhere);
  };
  return own;
}

}  // namespace zq::app
