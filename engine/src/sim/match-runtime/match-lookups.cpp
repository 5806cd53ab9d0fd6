// Small questions to the match, and what it tells those who listen.
#include "sim/match-runtime/match-lookups.h"

#include <algorithm>
#include <cstdio>

#include "base/look-up.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/dynamics/seam.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/tick-host.h"
#include "sim/match-runtime/units/rule-memory.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"

namespace zq::sim::match_runtime {

namespace {

// fields() returns a reference, so its failure path needs a record that lives as long as the
// program. This one is shared by all failed lookups.
const RuntimeTypeFields no_fields;

// Without a slash rfind gives npos, and npos + 1 wraps to 0, so the whole path comes back;
// "a/b.cpp" gives "b.cpp". The result always runs to the end of the path, which lets fields()
// print its data() as a C string.
std::string_view file_name(std::string_view path) { return path.substr(path.rfind('/') + 1); }

}  // namespace

// def_index counts from 1: the value 1 picks record 0. A number past unit_def_count raises a fault
// and yields record 0, so that the caller still holds a valid reference.
zq::UnitDef& match_unit_def(Match& match, const zq::Unit& unit) {
  if (unit.def_index - 1 < match.world.unit_def_count) return match.world.unit_defs[unit.def_index - 1];
  match.fault.raise("unit has no canonical type");
  return match.world.unit_defs[0];
}

// The entry number is the distance from the start of the table, so definition must point into that
// same table: a pointer to its fourth element gives 3. A unit without a definition gives no
// number.
std::optional<u32> Match::type_entry(std::span<const simulation_state::UnitType> types, const UnitView& unit) {
  const simulation_state::UnitType* const type = unit.definition;
  return type ? std::optional(static_cast<u32>(type - types.data())) : std::nullopt;
}

const RuntimeTypeFields& Match::fields(const Slot& slot, CallPlace where) {
  const std::optional<u32> type = type_entry(inputs.types, slot.unit);
  if (type && inputs.type_fields[*type].definition) return inputs.type_fields[*type];
  // Once a fault is set, further failed lookups hand back the empty record without formatting or
  // raising another.
  if (fault.set) return no_fields;

  const std::string_view file = file_name(where.file);
  char line[192];
  // A unit without a definition prints bind=-1. The text is cut to fit the buffer, and the
  // function name to 32 characters.
  std::snprintf(line, sizeof line, "slot=%u type=%u def=%u bind=%lld flags=%08x tick=%u at=%s:%u fn=%.32s",
                unsigned{slot.index}, unsigned{slot.legacy.type_index}, slot.legacy.def_index,
                type ? static_cast<long long>(*type) : -1, slot.legacy.state_flags,
                static_cast<unsigned>(world.game_tick), file.data(), where.line, where.function);
  fault.raise(type ? "runtime type has no FBI definition" : "unit type outside runtime table", line);
  return no_fields;
}

simulation_state::Unit& view_of(const Match& match, u16 unit) { return base::at_or_first(match.unit_views, unit); }

// Null means either no instance or an instance without a script. The instance keeps ownership, so
// the pointer must not outlive it.
ScriptInstance* script_of(const Match& match, u16 unit) {
  const UnitInstance* const instance = match.instance(unit);
  return instance ? instance->script.get() : nullptr;
}

// The record keeps its own category_masks and takes everything else from the definition. The mix
// is built in a copy first, so the masks are read before the record is overwritten.
const UnitDef& replace_unit_def(Match& match, u32 type, const UnitDef& definition) {
  UnitDef& record = match.state.unit_defs[type];
  UnitDef replacement = definition;
  std::copy(std::begin(record.category_masks), std::end(record.category_masks), replacement.category_masks);
  return record = replacement;
}

// --- Units that come to life ---

namespace {

// Binding comes first, so that the created hook meets a bound unit. Clearing finish_reported lets
// report_finished speak once for this unit, whatever the flag held before.
void report_created(Match& match, unit_spawn::Slot* slot, bool completed) {
  if (!slot) return;
  const u16 unit = slot->index;
  bind_modern_unit(match, unit);
  match.spawn->runtime(*slot).finish_reported = false;
  if (match.listeners->event_hooks.unit_created)
    match.listeners->event_hooks.unit_created(match.listeners->event_hooks.user, match.world, unit);
  const u16 type = slot->legacy.type_index;
  // A unit made complete, whose type has bmcode 0, is reported finished straight after its
  // creation, with itself as the builder.
  if (completed && match.state.unit_defs[type].bmcode == 0) report_finished(match, unit, unit);
}

}  // namespace

// A refused request gives null, which report_created passes over and the caller must check.
unit_spawn::Slot* Match::create(const unit_spawn::Request& request) {
  Slot* slot = spawn->create(request);
  report_created(*this, slot, request.finished != 0);
  return slot;
}

std::pair<bool, zq::Unit*> Match::start_player(u8 player, const unit_spawn::PlayerSetup& setup,
                                               std::span<const unit_spawn::StartMarker> markers, i32 start_number,
                                               i32 view_width, i32 view_height, unit_spawn::StartHost& start_host) {
  const auto started =
      spawn->start_player(player, setup, markers, start_number, inputs.viewpoint, view_width, view_height, start_host);
  // The unit pointer decides here, not the bool beside it: without a unit nothing is reported.
  if (started.second) report_created(*this, &state.views->slot(*started.second), true);
  return started;
}

void report_finished(Match& match, u16 unit, u16 builder) {
  bool& reported = match.spawn->runtime(match.state.units[unit]).finish_reported;
  if (reported) return;
  // Set before the hook runs, so that a listener which comes back here for the same unit is not
  // told twice.
  reported = true;
  if (match.listeners->event_hooks.unit_finished)
    match.listeners->event_hooks.unit_finished(match.listeners->event_hooks.user, match.world, unit, builder);
}

// --- Scripts ---

UnitInstance* Match::instance(u16 unit) const { return base::at_or_first(spawn->runtimes, unit).instance.get(); }

// The name becomes a number through the unit's own script, and -1 stands for a unit without one.
// Nothing is looked up when nobody listens.
void share_named_script_start(Match& match, u16 unit, std::string_view name, u8 count,
                              const std::array<i32, 4>& arguments) {
  if (!match.listeners->replication_hooks.script_started) return;
  const ScriptInstance* const script = script_of(match, unit);
  match.listeners->replication_hooks.script_started(match.listeners->replication_hooks.user, unit,
                                                    script ? script->find(name) : -1, count, arguments);
}

// --- Rules ---

u64 fold_rule_state(const Match& match, u64 hash) {
  // With no rule state the hash passes through unchanged. Otherwise the state is folded in
  // together with the profile digest, or an empty span where there is none.
  if (match.rule_memory->rule_state.count == 0) return hash;
  const auto& profile = match.inputs.profile_digest;
  return digest_rule_state(hash, match.rule_memory->rule_state,
                           profile ? std::span<const u8>(*profile) : std::span<const u8>());
}

}  // namespace zq::sim::match_runtime
