/*
 * Joins the slot of one unit to its posed model and its running script. Calls a script makes go
 * through `UnitHost`: piece calls are handled by its base class on the model, the rest are passed
 * on with the unit's slot to the effects, the unit values or the world. `UnitInstance` builds
 * model, host and script in that order, attaches the script to the world and detaches it again at
 * the end. Its queries ask the script for a piece number and turn that into a place in the world
 * from the slot's position and the model's pose. Without a script the instance still gives
 * positions, with fallbacks for the piece.
 */
#include "sim/match-runtime/units/unit-instance.h"

#include <string_view>
#include <vector>

#include "formats/cob.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/models/scripts/unit-script.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim::match_runtime {

// --- What a script does to the world ---

UnitHost::UnitHost(model_runtime::Instance& instance, unit_spawn::Slot& slot, std::span<unit_spawn::Slot> slots,
                   zq::World& world, UnitValueHost& values, Effects& effects, SharedRandom& random)
    : ModelHost(instance),
      slot_(slot),
      slots_(slots),
      world_(world),
      values_(values),
      effects_(effects),
      random_(random) {}

void UnitHost::emit_sfx(u32 piece, i32 kind) { effects_.emit_sfx(slot_, piece, kind); }
void UnitHost::explode(u32 piece, i32 kind) { effects_.explode_piece(slot_, piece, kind); }
void UnitHost::attach_unit(i32 unit, i32 piece, i32 flag) { effects_.attach_unit(slot_, unit, piece, flag); }
void UnitHost::drop_unit(i32 unit) { effects_.drop_unit(slot_, unit); }
// This operation and the next are accepted from scripts and do nothing.
void UnitHost::ignored_piece_op(u32, u32, u32) {}
void UnitHost::dont_shadow(u32) {}
i32 UnitHost::random_bounded(u32 range) { return static_cast<i32>(random_.bounded(range)); }

i32 UnitHost::get_unit_value(i32 code, i32 a, i32 b, i32, i32) {
  // The qualified name is needed: inside the class, plain `get_unit_value` would find this method
  // instead of the free function. The last two arguments of the script's call are dropped.
  return match_runtime::get_unit_value(world_, slot_, slots_, code, a, b, values_);
}

void UnitHost::set_unit_value(i32 code, i32 value) {
  match_runtime::set_unit_value(slot_, code, value, values_);
  // The observer is told after the value was set, and both the observer and its callback may be
  // absent.
  if (motion_observer && motion_observer->unit_value_set) {
    motion_observer->unit_value_set(motion_observer->data, slot_.index, code, value);
  }
}

i32 UnitHost::is_carrying_unit(u32 unit) { return unit_script::unit_script_is_carrying(world_, slot_.legacy, unit); }

i32 UnitHost::carrier_unit_id() { return static_cast<i32>(unit_script::unit_script_carrier_id(world_, slot_.legacy)); }

// --- Model and script of one unit ---

namespace {

// The names are views into the type's script, not copies. A type without a script gives an empty
// list.
model_runtime::Instance make_model(const unit_spawn::LoadedType& type, const unit_spawn::Slot& slot) {
  std::vector<std::string_view> names;
  if (type.script) names.assign(type.script->pieces.begin(), type.script->pieces.end());
  return model_runtime::make_instance(type.model, reinterpret_cast<u64>(&slot.unit), names);
}

// Passes `place` through unchanged, so `piece_world` can report and return in one expression.
// `resolved` is false when the unit's own place stands in for the piece.
FixedVec3 piece_found(const unit_spawn::Slot& slot, i32 piece, const FixedVec3& place, bool resolved) {
  if (motion_observer && motion_observer->piece_event) {
    motion_observer->piece_event(motion_observer->data, slot.index, "piece-world", piece, place, resolved);
  }
  return place;
}

}  // namespace

UnitInstance::UnitInstance(const unit_spawn::LoadedType& type, unit_spawn::Slot& unit_slot,
                           std::span<unit_spawn::Slot> slots, zq::World& legacy_world, UnitValueHost& values,
                           Effects& effects, SharedRandom& random, i32 tick_rate, MatchFault* match_fault)
    : slot(unit_slot),
      world(legacy_world),
      model(make_model(type, unit_slot)),
      host(model, unit_slot, slots, legacy_world, values, effects, random),
      fault(match_fault) {
  // A slot outside the world, or a slot table of another length than the world's unit count, is
  // reported and leaves the instance without a script. The other methods then take their paths for
  // a missing script.
  if (slot.index >= world.unit_count || slots.size() != world.unit_count) {
    note("unit host attachment table does not match pool", {});
    return;
  }
  if (const char* error = model_runtime::model_hierarchy_error(type.model)) note("unit model refused", error);
  if (!type.script) return;
  // Built in the body, once `model` and `host` exist, because the script works on both.
  script = std::make_unique<ScriptInstance>(type.script, host, tick_rate, fault);
  if (motion_observer && motion_observer->script_created) {
    motion_observer->script_created(motion_observer->data, slot.index, slot.index, *script);
  }
  unit_script::unit_script_attach(world, slot.legacy, script->vm, *type.script);
}

// An instance whose script was never made was not attached either, so there is nothing to undo.
UnitInstance::~UnitInstance() {
  if (!script) return;
  // The observer hears of the end while the script is still alive; the member itself is destroyed
  // only after this body.
  if (motion_observer && motion_observer->script_destroyed) {
    motion_observer->script_destroyed(motion_observer->data, *script);
  }
  unit_script::unit_script_detach(world, slot.legacy, &script->vm);
}

void UnitInstance::note(std::string_view context, std::string_view detail) {
  if (fault) fault->raise(context, detail);
}

// False if there is no script, otherwise whatever the call reports.
bool UnitInstance::create() { return script && script->call_no_arguments("Create", true); }

void UnitInstance::tick(i32 elapsed) {
  if (script) script->tick(elapsed);
}

// `weapon` indexes the three names directly and must be 0, 1 or 2. Without a script the result is
// -1, which `piece_world` turns into the unit's own place. With one, the answer starts at 0, so
// piece 0 is named unless the query writes another.
i32 UnitInstance::query_weapon_piece(u8 weapon) {
  static constexpr const char* queries[] = {"QueryPrimary", "QuerySecondary", "QueryTertiary"};
  if (!script) return -1;
  std::array<i32, 4> values{};
  script->query(queries[weapon], values);
  return values[0];
}

FixedVec3 UnitInstance::query_weapon_world(u8 weapon) { return piece_world(query_weapon_piece(weapon)); }

FixedVec3 UnitInstance::aim_from_world(u8 weapon) {
  static constexpr const char* queries[] = {"AimFromPrimary", "AimFromSecondary", "AimFromTertiary"};
  if (!script) return piece_world(-1);
  // Only the first value becomes -1, the other three are 0. It marks "no answer": if it is still
  // -1 after the query, the weapon's firing piece is used instead.
  std::array<i32, 4> values{-1};
  script->query(queries[weapon], values);
  return piece_world(values[0] == -1 ? query_weapon_piece(weapon) : values[0]);
}

FixedVec3 UnitInstance::query_nano_world() {
  // Returns the place directly, so here the observer gets no piece event, unlike
  // `piece_world(-1)`.
  if (!script) return slot.legacy.place();
  std::array<i32, 4> values{};
  script->query("QueryNanoPiece", values);
  return piece_world(values[0]);
}

FixedVec3 UnitInstance::sweet_spot_world() {
  std::array<i32, 4> values{};
  if (script) script->query("SweetSpot", values);
  // Without a script this is piece 0. A negative answer turns into a huge index, for which
  // `piece_box` returns the empty box passed in.
  return piece_box_center(static_cast<u32>(values[0]));
}

FixedVec3 UnitInstance::piece_world(i32 piece) {
  const FixedVec3 base = slot.legacy.place();
  // Checks the sign first, so the cast in the second test only sees numbers from 0 up. Unknown
  // pieces give the unit's place rather than an error.
  if (piece < 0 || static_cast<u32>(piece) >= model.pieces.size()) return piece_found(slot, piece, base, false);
  return piece_found(slot, piece, base + model.attachment_position(static_cast<u32>(piece), rotation_words()), true);
}

FixedVec3 UnitInstance::piece_box_center(u32 piece) {
  const FixedVec3 base = slot.legacy.place();
  const auto box = model.piece_box(piece, rotation_words(), {});  // always contains the unit's own origin
  // Because the box also takes in the origin, this is not the middle of the piece alone: a piece
  // from x 10 to 30 gives a box from 0 to 30 and a centre at 15.
  return {base.x + (box.min_x + box.max_x) / 2, base.y + (box.min_y + box.max_y) / 2,
          base.z + (box.min_z + box.max_z) / 2};
}

void UnitInstance::set_max_reload_time(i32 milliseconds) {
  if (script) script->call("SetMaxReloadTime", std::array{milliseconds}, false);
}

// Adds the piece's own turn to the unit's, axis by axis. The casts let sums wrap at 16 bits:
// 0xC000 + 0x8000 gives 0x4000.
model_runtime::RotationWords UnitInstance::piece_attitude(u32 piece) const {
  const auto& turn = model.piece_for_script_index(piece).turn;
  const auto unit = rotation_words();
  return {static_cast<u16>(turn.z + unit.z), static_cast<u16>(turn.y + unit.y), static_cast<u16>(turn.x + unit.x)};
}

model_runtime::RotationWords UnitInstance::rotation_words() const {
  // The order is z, y, x, so roll comes first and pitch last; swapping them would turn models
  // about the wrong axis.
  return {static_cast<u16>(slot.legacy.roll), slot.legacy.heading, static_cast<u16>(slot.legacy.pitch)};
}

}  // namespace zq::sim::match_runtime
