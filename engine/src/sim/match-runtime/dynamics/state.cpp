// Bodies of a match in saved games: their world, and what each unit keeps about its own.
#include <cstring>

#include "base/little-endian.h"
#include "base/look-up.h"
#include "sim/match-runtime/dynamics/body-tick-host.h"
#include "sim/match-runtime/dynamics/match-dynamics.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/routes/ground-runtime.h"

namespace zq::sim::match_runtime {

using namespace rigid_dynamics;
using model_runtime::ArticulationBinding;
using model_runtime::ArticulationState;
using model_runtime::Instance;
using script_vm::ClockState;
using script_vm::MotionClock;

namespace {

// Turns the bodies of a running match into one run of bytes and back. Writing lays down a header,
// the world's own snapshot and a record for each bound unit in rising slot order; reading expects
// the same fields in the same order. A restore parses the records against the live match, then
// tries them on copies of the models in a separately built world. Once they all fit, it captures
// and detaches the live units, swaps the worlds and installs the records. A failure after the swap
// exchanges the worlds again and puts the captured units back.
constexpr u32 magic = 0x31594850;  // "PHY1"
// The layouts differ by mode: the supported one adds the support handles, the script release flags
// and the axis clocks. A state written in one mode is therefore refused in the other.
constexpr u32 balanced_version = 3, supported_version = 6;
constexpr std::size_t largest = 268435456;
// Equals start_boost_ticks in tick.cpp. If that grows alone, a state saved just after a unit sets
// off is refused.
constexpr i32 longest_boost = 90;

u32 version_of(const Match& match) {
  return match.dynamics->mode == ModernDynamicsMode::supported ? supported_version : balanced_version;
}

// Looks at slot 0 as well, while the write loop starts at 1, so the count matches the records as
// long as slot 0 has no body.
u32 count_bound(const Match& match) {
  const std::vector<PhysicalBinding>& all = match.dynamics->bindings;
  return static_cast<u32>(
      std::count_if(all.begin(), all.end(), [](const PhysicalBinding& b) { return b.root_body != no_handle; }));
}

// --- Writing ---

class Writer {
 public:
  void word(u32 value) { append({reinterpret_cast<const u8*>(&value), sizeof value}); }
  // The comma fold appends the arguments from left to right. Each is cut to its low 32 bits, so a
  // 64-bit value has to be passed twice, the second time shifted down by 32.
  template <class... Words>
  void words(Words... values) {
    (word(static_cast<u32>(values)), ...);
  }
  void vector(const Vector& values) {
    // Low half first, then the high half with its sign: -2 becomes 0xFFFFFFFE, 0xFFFFFFFF.
    for (const i64 value : values) words(value, value >> 32);
  }
  void append(std::span<const u8> more) { bytes.insert(bytes.end(), more.begin(), more.end()); }
  // The length goes in front because the reader has no other way to know where the block ends.
  // There is no padding, so words after it may start at an odd offset.
  void range(std::span<const u8> more) {
    word(static_cast<u32>(more.size()));
    append(more);
  }

  std::vector<u8> bytes;
};

void write_clocks(Writer& out, const ClockState& clocks, bool with_release) {
  for (std::size_t i = 0; i < clocks.context_gait.size(); ++i) {
    out.word(clocks.context_gait[i]);
    if (with_release) out.word(clocks.context_release[i]);
    out.word(clocks.context_fraction[i]);
  }
  // The balanced layout ends here and leaves the axis clocks out.
  if (!with_release) return;
  out.word(static_cast<u32>(clocks.axes.size()));
  for (const MotionClock& axis : clocks.axes) {
    // Four flags, then two fractions; read_clocks takes the flags as one array in just this order.
    out.words(axis.move_gait, axis.turn_gait, axis.move_release, axis.turn_release, axis.move_fraction,
              axis.turn_fraction);
  }
}

// The unit must be bound and have an instance, as neither is tested here. Any change of order or
// width has to be made in read_unit too.
void write_unit(Writer& out, const Match& match, u16 unit) {
  const bool supported = match.dynamics->mode == ModernDynamicsMode::supported;
  const PhysicalBinding& binding = match.dynamics->bindings[unit];
  const UnitInstance& instance = *match.instance(unit);
  out.words(unit, static_cast<u16>(binding.type), binding.root_body, binding.start_countdown, binding.travelling);
  if (supported) out.words(binding.support_body, binding.support_joint);
  out.range(binding.drive.save_state());
  out.range(encode_articulation_state(instance.model.articulation_state()));
  // Pieces without a body are written as well, which keeps the list in step with the model's
  // pieces; the reader compares the two counts.
  out.word(static_cast<u32>(instance.model.bindings.size()));
  for (const ArticulationBinding& piece : instance.model.bindings) {
    out.words(piece.body, piece.joint, piece.parent);
    out.vector(piece.centre);
    out.vector(piece.anchor);
  }
  out.word(instance.script != nullptr);
  if (instance.script) write_clocks(out, instance.script->vm.clock_state(), supported);
}

// --- Reading ---

class Reader {
 public:
  // Keeps a view and copies nothing, so the bytes must outlive the reader and the spans it hands
  // out.
  explicit Reader(std::span<const u8> bytes) : rest_(bytes) {}

  u32 word() {
    const auto bytes = take(sizeof(u32));
    // A failed read gives 0, which lets callers read several fields in a row and ask failed() once
    // afterwards.
    return failed_ ? 0 : base::load<u32>(bytes.data());
  }
  Vector vector() {
    Vector values;
    for (i64& value : values) {
      // The low half needs its own statement: within one expression the two word() calls could run
      // in either order and swap the halves.
      const u32 low = word();
      value = static_cast<i64>(u64{word()} << 32 | low);
    }
    return values;
  }
  std::span<const u8> take(std::size_t size) {
    // Failure sticks. With 6 bytes left, one word leaves 2, the next fails, and from then on even
    // a take of 1 byte comes back empty.
    failed_ = failed_ || size > rest_.size();
    if (failed_) return {};
    const auto taken = rest_.first(size);
    rest_ = rest_.subspan(size);
    return taken;
  }
  std::span<const u8> range() { return take(word()); }
  bool failed() const { return failed_; }
  std::size_t left() const { return rest_.size(); }

 private:
  std::span<const u8> rest_;
  bool failed_ = false;
};

// One parsed record, held apart from the match until the whole input has been accepted. In
// balanced mode the support handles keep no_handle, and install copies that into the binding.
struct SavedUnit {
  u16 slot = 0;
  u32 root_body = 0;
  i32 start_countdown = 0;
  u8 travelling = 0;
  u32 support_body = no_handle, support_joint = no_handle;
  // Still encoded, and a view into the caller's bytes; a drive controller decodes it in
  // restore_state.
  std::span<const u8> drive;
  ArticulationState articulation;
  std::vector<ArticulationBinding> bindings;
  bool has_script = false;
  ClockState clocks;
};

// Answers what is wrong with it, null when nothing is.
const char* read_clocks(Reader& in, const ClockState& live, bool with_release, ClockState& clocks) {
  constexpr u32 greatest_fraction = 65535;
  for (std::size_t i = 0; i < clocks.context_gait.size(); ++i) {
    const u32 gait = in.word(), release = with_release ? in.word() : 0, fraction = in.word();
    // A release flag may be set only along with its gait flag: 0/0, 1/0 and 1/1 pass, 0/1 does
    // not. The test comes before the narrowing, since 256 cut to a u8 would pass for 0.
    if (gait > 1 || release > gait || fraction > greatest_fraction) return "physical state script clock range refused";
    clocks.context_gait[i] = static_cast<u8>(gait);
    clocks.context_release[i] = static_cast<u8>(release);
    clocks.context_fraction[i] = fraction;
  }
  if (!with_release) return nullptr;
  // Compared with the live script before the resize, so a wrong count cannot decide how much
  // memory is taken.
  if (in.word() != live.axes.size()) return "physical state gait motion count refused";
  clocks.axes.resize(live.axes.size());
  for (MotionClock& axis : clocks.axes) {
    std::array<u32, 4> flags;
    for (u32& flag : flags) flag = in.word();
    axis.move_fraction = in.word();
    axis.turn_fraction = in.word();
    const auto [move, turn, move_release, turn_release] = flags;
    if (move > 1 || turn > 1 || move_release > move || turn_release > turn || axis.move_fraction > greatest_fraction ||
        axis.turn_fraction > greatest_fraction) {
      return "physical state gait motion range refused";
    }
    axis.move_gait = static_cast<u8>(move);
    axis.turn_gait = static_cast<u8>(turn);
    axis.move_release = static_cast<u8>(move_release);
    axis.turn_release = static_cast<u8>(turn_release);
  }
  return nullptr;
}

// Fills unit and answers null, or answers the reason for refusing, in which case unit may be half
// filled. Fields cut off near the end read as 0 and are caught by the caller's failed() test.
const char* read_unit(Reader& in, const Match& match, u32 previous_slot, SavedUnit& unit) {
  const bool supported = match.dynamics->mode == ModernDynamicsMode::supported;
  const u32 slot = in.word(), type = in.word();
  unit.root_body = in.word();
  unit.start_countdown = static_cast<i32>(in.word());
  const u32 travelling = in.word();
  if (supported) {
    unit.support_body = in.word();
    unit.support_joint = in.word();
  }
  unit.drive = in.range();
  const auto articulation = in.range();
  const PhysicalBinding* const live = base::find_at(match.dynamics->bindings, slot);
  // Slots must rise strictly, which rules out duplicates: after 3 and 7, another 7 fails 7 > 7.
  // The first record is compared with 0, so slot 0 is refused too.
  const bool known = !in.failed() && slot > previous_slot && live && live->root_body != no_handle &&
                     live->type == static_cast<i32>(type);
  // As unsigned, a countdown of -1 becomes 4294967295 and fails the upper bound as well. A unit
  // that is not travelling must have 0, because the tick clears the countdown at a standstill.
  if (!known || travelling > 1 || static_cast<u32>(unit.start_countdown) > longest_boost ||
      (!travelling && unit.start_countdown != 0) || !decode_articulation_state(articulation, unit.articulation)) {
    return "physical state live binding topology refused";
  }
  // Narrowed only after the checks on the full word; 65539 would otherwise turn into slot 3.
  unit.slot = static_cast<u16>(slot);
  unit.travelling = static_cast<u8>(travelling);

  const UnitInstance* instance = match.instance(unit.slot);
  const u32 pieces = in.word();
  if (!instance || instance->model.pieces.size() != pieces) return "physical state source piece count refused";
  unit.bindings.resize(pieces);
  for (ArticulationBinding& piece : unit.bindings) {
    piece.body = in.word();
    piece.joint = in.word();
    piece.parent = in.word();
    piece.centre = in.vector();
    piece.anchor = in.vector();
  }
  const u32 has_script = in.word();
  // Compared as a number, so 2 matches neither answer. Past this line a set flag also means the
  // live script exists and may be dereferenced.
  if (has_script != (instance->script != nullptr)) return "physical state script clock identity refused";
  unit.has_script = has_script;
  return has_script ? read_clocks(in, instance->script->vm.clock_state(), supported, unit.clocks) : nullptr;
}

// --- Trying and installing ---

bool same_support(const Match& match, const World& world, const SavedUnit& unit,
                  const model_runtime::ArticulationProfile& profile) {
  const i64 mass = match.dynamics->type_profiles[static_cast<u32>(match.dynamics->bindings[unit.slot].type)].mass;
  // Both profiles are built again by the functions bind_modern_unit uses and must equal what the
  // saved world holds. Changing their numbers makes earlier supported states fail here.
  return world.body_motion(unit.support_body) == Motion::kinematic &&
         world.body_profile(unit.support_body) == support_body_profile(profile.scale, unit.slot) &&
         world.joint_profile(unit.support_joint) ==
             support_joint_profile(unit.support_body, unit.root_body, mass, profile);
}

// Works on a copied model, a local drive and the candidate world, so a refusal leaves the live
// unit as it was.
const char* try_unit(const Match& match, World& world, const SavedUnit& unit) {
  Instance copy = match.instance(unit.slot)->model;
  // Taken by value before the detach, as both the adoption and the drive need it afterwards.
  const model_runtime::ArticulationProfile profile = copy.articulation_profile;
  if (match.dynamics->mode == ModernDynamicsMode::supported && !same_support(match, world, unit, profile)) {
    return "supported articulation reference topology refused";
  }
  copy.detach_articulation();
  unit_movement::DriveController drive;
  // The order matters: bodies are adopted before their articulation state is restored, and the
  // drive is bound before its own. The first failure ends the chain.
  const bool fits =
      copy.adopt_articulation(world, unit.root_body, profile, unit.bindings) &&
      copy.restore_articulation_state(unit.articulation) &&
      drive.bind(world, unit.root_body, profile.root, match.dynamics->bindings[unit.slot].drive.profile) &&
      drive.restore_state(unit.drive);
  return fits ? nullptr : "physical state source binding or motor bookkeeping refused";
}

// A live unit as it was, should the saved bodies not fit after all.
struct PreviousUnit {
  // The saved bytes hold no profiles, so install takes them from here too, not just the way back.
  model_runtime::ArticulationProfile profile;
  std::vector<ArticulationBinding> bindings;
  ArticulationState articulation;
  std::vector<u8> drive;
  ClockState clocks;
  PhysicalBinding binding;
  // Publishing restored movement is handed this record, so it is kept whole, together with the
  // motion below, to be written back last.
  zq::Unit record;
  unit_movement::Movement motion;
};

// Has to run before detach, while model and drive are still bound and can give their state.
PreviousUnit capture(const Match& match, const SavedUnit& unit) {
  const UnitInstance& instance = *match.instance(unit.slot);
  const PhysicalBinding& binding = match.dynamics->bindings[unit.slot];
  return {instance.model.articulation_profile,
          instance.model.bindings,
          instance.model.articulation_state(),
          binding.drive.save_state(),
          unit.has_script ? instance.script->vm.clock_state() : ClockState{},
          binding,
          match.slots[unit.slot].legacy,
          match.movement->ground_runtimes[unit.slot]->motion};
}

// Leaves the other binding fields alone, unlike unbind_modern_unit. The type must stay, since
// install does not set it; read_unit has already found it equal to the saved one.
void detach(Match& match, u16 unit) {
  match.instance(unit)->model.detach_articulation();
  match.dynamics->bindings[unit].drive.unbind();
}

bool attach(Match& match, u16 unit, u32 root_body, const PreviousUnit& rig,
            std::span<const ArticulationBinding> bindings, const ArticulationState& articulation,
            std::span<const u8> drive) {
  // Whichever world the match holds now: the restored one during install, the previous one during
  // put_back. The swap must come first in both cases.
  World& world = *match.dynamics->world;
  Instance& model = match.instance(unit)->model;
  unit_movement::DriveController& driven = match.dynamics->bindings[unit].drive;
  return model.adopt_articulation(world, root_body, rig.profile, bindings) &&
         driven.bind(world, root_body, rig.profile.root, rig.binding.drive.profile) && driven.restore_state(drive) &&
         model.restore_articulation_state(articulation) && model.publish_articulation();
}

bool install(Match& match, const SavedUnit& unit, const PreviousUnit& before) {
  bool installed = attach(match, unit.slot, unit.root_body, before, unit.bindings, unit.articulation, unit.drive);
  if (unit.has_script) installed &= match.instance(unit.slot)->script->vm.restore_clock_state(unit.clocks);
  PhysicalBinding& binding = match.dynamics->bindings[unit.slot];
  // Written even when attaching failed; a rollback replaces the whole binding anyway.
  binding.root_body = unit.root_body;
  binding.start_countdown = unit.start_countdown;
  binding.travelling = unit.travelling;
  binding.support_body = unit.support_body;
  binding.support_joint = unit.support_joint;
  return installed;
}

void put_back(Match& match, BodyTickHost& host, const SavedUnit& unit, const PreviousUnit& before) {
  attach(match, unit.slot, before.binding.root_body, before, before.bindings, before.articulation, before.drive);
  if (unit.has_script) match.instance(unit.slot)->script->vm.restore_clock_state(before.clocks);
  // Comes after attach, so the captured handles, countdown and drive have the last word over what
  // attach set.
  match.dynamics->bindings[unit.slot] = before.binding;
  zq::Unit& record = match.slots[unit.slot].legacy;
  host.publish_restored_movement(record);
  // Record and motion are overwritten after the publishing, so whatever it changed in them gives
  // way to the captured values.
  record = before.record;
  match.movement->ground_runtimes[unit.slot]->motion = before.motion;
}

}  // namespace

std::vector<u8> modern_dynamics_state(const Match& match) {
  if (!match.dynamics) return {};
  const std::vector<u8> snapshot = match.dynamics->world->save_state();
  const u64 fingerprint = modern_configuration_fingerprint(match);
  Writer out;
  out.words(magic, version_of(match), fingerprint, fingerprint >> 32, count_bound(match));
  out.range(snapshot);
  // The counter is a u32 because a u16 would wrap from 65535 to 0 and never reach a size of 65536.
  for (u32 unit = 1; unit < match.dynamics->bindings.size(); ++unit) {
    if (modern_unit_bound(match, static_cast<u16>(unit))) write_unit(out, match, static_cast<u16>(unit));
  }
  // A member is not moved on return by itself; without the move the whole state would be copied.
  return std::move(out.bytes);
}

// Not called by the engine.
bool restore_modern_dynamics(Match& match, std::span<const u8> bytes) {
  const auto refuse = [&match](std::string_view text, std::string_view detail = {}) {
    match.fault.raise(text, detail);
    return false;
  };
  if (!match.dynamics || bytes.size() > largest) {
    return refuse("physical state requires matching enabled mode and bounded envelope");
  }
  Reader in(bytes);
  // With a wrong magic the version word is left unread and the later fields shift by one word.
  // That does no harm, since same_version then refuses the input.
  const bool same_version = in.word() == magic && in.word() == version_of(match);
  const u64 low = in.word(), fingerprint = u64{in.word()} << 32 | low;
  const u32 count = in.word();
  const auto snapshot = in.range();
  if (!same_version || in.failed() || fingerprint != modern_configuration_fingerprint(match)) {
    return refuse("physical state envelope identity refused");
  }
  std::vector<SavedUnit> units;
  // The count is not used to reserve memory, and read_unit refuses as soon as the input runs out,
  // so a huge count ends early.
  for (u32 i = 0; i < count; ++i) {
    SavedUnit unit;
    if (const char* wrong = read_unit(in, match, units.empty() ? 0 : units.back().slot, unit)) return refuse(wrong);
    units.push_back(std::move(unit));
  }
  // The slots are distinct and bound, so an equal count means that every bound unit has its
  // record.
  if (in.failed() || in.left() > 0 || count != count_bound(match)) {
    return refuse("physical state envelope length or unit count refused");
  }

  std::string error;
  auto restored = std::make_unique<World>(World::from_state(snapshot, error));
  if (!error.empty() ||
      restored->base_configuration_fingerprint() != match.dynamics->world->base_configuration_fingerprint()) {
    return refuse("physical world snapshot refused", error);
  }
  for (const SavedUnit& unit : units) {
    if (const char* wrong = try_unit(match, *restored, unit)) return refuse(wrong);
  }

  // Runs parallel to units: before[i] belongs to units[i] in install and in put_back.
  std::vector<PreviousUnit> before;
  for (const SavedUnit& unit : units) {
    before.push_back(capture(match, unit));
    detach(match, unit.slot);
  }
  // Swaps the pointers, not the worlds, so both keep their addresses. The previous world lives on
  // in restored until the function returns.
  std::swap(match.dynamics->world, restored);
  bool installed = true;
  // Goes on after a failure, since the rollback treats all units alike.
  for (std::size_t i = 0; i < units.size(); ++i) installed &= install(match, units[i], before[i]);
  BodyTickHost host(match);
  for (std::size_t i = 0; installed && i < units.size(); ++i) {
    zq::Unit& record = match.slots[units[i].slot].legacy;
    installed = host.publish_restored_movement(record);
    if (installed) record.roll = model_angles(match.dynamics->world->body_state(units[i].root_body).rotation)[0];
  }
  if (installed) return true;

  // Models and drives must let go of the new world before it leaves the match, as it is destroyed
  // on return.
  for (const SavedUnit& unit : units) detach(match, unit.slot);
  std::swap(match.dynamics->world, restored);
  for (std::size_t i = 0; i < units.size(); ++i) put_back(match, host, units[i], before[i]);
  return refuse("physical state adoption failed and was rolled back");
}

}  // namespace zq::sim::match_runtime
