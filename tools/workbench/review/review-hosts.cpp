/*
 * Answers a unit script's calls when no match is running. The base host has no unit record:
 * whatever needs a world goes through one gate, which throws or lets a neutral answer stand.
 * ReviewUnitHost adds a Record, a tiny world with one unit, and runs script calls, queries and
 * ticks on it through the engine's unit-script functions. The Record is also the host and sink for
 * the effect rules, and it passes their results back into the owner's `events` and `detached`
 * lists.
 */
#include "workbench/review/review-hosts.h"

#include <algorithm>
#include <stdexcept>

#include "data/legacy-defs.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/orders/units/legacy-views.h"
#include "sim/rules/effects/debris-launch.h"

namespace kry::render {
namespace {

namespace unit_script = sim::unit_script;
using sim::unit_spawn::Slot;
using zq::FixedVec3;

// Each Record starts from this same seed, so two hosts driven by the same calls draw the same
// numbers.
constexpr u32 random_seed = 0x66E29573;
constexpr i32 health_value = 4, build_left_value = 17, armoured_value = 20;

FixedVec3 vector_of(const zq::formats::objects3d::FixedVector3& v) { return {v.x, v.y, v.z}; }

}  // namespace

void ReviewPieceHost::outside_review(const std::string& what_requires) const {
  // With the bounded world this returns quietly, so each caller must then have a harmless result
  // of its own to give.
  if (world_ == ReviewWorld::none) throw std::runtime_error(what_requires + " world state");
}

i32 ReviewPieceHost::get_unit_value(i32 kind, i32, i32, i32, i32) {
  outside_review("unit query " + std::to_string(kind) + " requires");
  // Reached only with the bounded world; without one the line above has thrown.
  return 0;
}

void ReviewPieceHost::set_unit_value(i32 kind, i32) {
  outside_review("unit write " + std::to_string(kind) + " requires");
}

// The world, and its answers to the rules of effects and of activation.
struct ReviewUnitHost::Record final : sim::unit_effects::Host, sim::unit_effects::Sink, sim::unit_activation::Host {
  ReviewUnitHost& host;
  sim::model_runtime::Instance& instance;
  zq::Unit units[2] = {};  // number 0 means no unit
  // This refers into the Record's own array, and the world is given pointers to members as well,
  // so a Record must stay where it was built.
  zq::Unit& unit = units[1];
  zq::UnitDef definition = {};
  zq::World world = {};
  sim::simulation_state::OrderQueue orders = {};
  sim::simulation_state::UnitType types[1] = {};
  // Members are initialised in declaration order. The view, the slot and the effects runtime are
  // built from members above them, so keep this order.
  sim::simulation_state::Unit view{unit, orders, types, {}};
  sim::unit_spawn::SlotAssets assets = {};
  Slot slot{view, assets};
  sim::match_runtime::SharedRandom random = sim::match_runtime::SharedRandom::seeded(random_seed);
  sim::unit_effects::Runtime effects{*this, *this};

  Record(ReviewUnitHost& owner, u32 max_health) : host(owner), instance(*owner.instance_) {
    definition.max_damage = max_health;
    // The count of 2 includes the empty entry 0.
    world.units = units, world.unit_count = 2;
    world.unit_defs = &definition, world.unit_def_count = 1;
    unit.index = 1, unit.def_index = 1;
    unit.state_flags = zq::unit_state::in_play;
    // The narrowing keeps the value because the ReviewUnitHost constructor has already refused
    // anything above 32767.
    unit.health = static_cast<zq::i16>(max_health);
  }

  FixedVec3 vertex(u32 piece, std::size_t index) const {
    host.outside_review("effect vertex emission requires");
    const auto* state = instance.find_piece(piece);
    // An unknown piece, or one with fewer than two vertices, gives the zero vector. Asking for two
    // even when index 0 is wanted keeps start and end consistent: both are real or both are zero.
    return state && state->vertices.size() >= 2 ? vector_of(state->vertices[index]) : FixedVec3{};
  }

  bool visible(Slot&) override { return true; }
  void refresh_transform(Slot&) override { instance.rebuild_transforms({}); }
  FixedVec3 piece_start(Slot&, u32 piece) override { return vertex(piece, 0); }
  FixedVec3 piece_end(Slot&, u32 piece) override { return vertex(piece, 1); }
  FixedVec3 piece_origin(Slot&, u32 piece) override { return vector_of(instance.attachment_position(piece, {})); }
  FixedVec3 piece_world(Slot& own, u32 piece) override { return piece_origin(own, piece); }
  // The lowest i32 stands for dry ground, since no height can lie below it.
  i32 sea_level_fixed() override { return host.outside_review("sea level requires"), INT32_MIN; }
  u32 random_bounded(u32 bound) override { return random.bounded(bound); }
  void set_piece_visible(Slot&, u32 piece, bool shown) override { host.set_piece_visible(piece, shown); }

  void effect(const sim::unit_effects::Event& event) override {
    // Only debris goes on to become a detached piece; other events are recorded as they are.
    if (event.kind != sim::unit_effects::EventKind::debris) return host.events.push_back(event);
    const auto* state = instance.find_piece(event.piece);
    if (!state) throw std::runtime_error("Detached event has no original piece");
    // Origin and turn are taken at the moment of the event, so later movement of the instance does
    // not alter the recorded piece.
    const FixedVec3 origin = piece_origin(slot, event.piece);
    host.detached.push_back({event, state->object, state->turn, origin,
                             sim::unit_effects::debris_from_event(event, *state, instance.model.get(), origin)});
  }

  void script(std::string_view) override { host.outside_review("activation script requires"); }
  void sound(sim::unit_activation::Sound) override { host.outside_review("activation sound requires"); }
  void notify_attachments(u32) override { host.outside_review("activation attachments require"); }
  void refresh_selected_unit() override {}
  bool owner_simulates_here() override { return false; }
  void flags_changed(zq::u16, zq::u8) override { host.outside_review("replication requires"); }

  // Callback for set_unit_value, with the Record as `user`. It accepts the armour bit on the
  // Record's own unit and throws on anything else. The Record also serves as activation host, so
  // side effects such as sounds or replication meet the world gate.
  static void set_armour(void* user, zq::Unit& unit, u32 kind, bool on) {
    auto& record = *static_cast<Record*>(user);
    if (kind != zq::activation_bit::armoured || &unit != &record.unit) {
      throw std::runtime_error("Bounded script state write is not armor on its own record");
    }
    sim::unit_activation::change(unit.activation, unit.index, zq::activation_bit::armoured, on, record);
  }
};

ReviewUnitHost::ReviewUnitHost(sim::model_runtime::Instance& instance, u32 max_health, ReviewWorld world)
    : ReviewPieceHost(instance, world) {
  // This must precede the Record, which stores health in 16 signed bits: 32767 fits, but 32768
  // would turn negative.
  if (max_health > most_health) throw std::runtime_error("Original maximum health exceeds the bounded record fixture");
  record_ = std::make_unique<Record>(*this, max_health);
}

ReviewUnitHost::~ReviewUnitHost() {
  // The Record is still alive in the destructor's body, and `vm` must be too, which is why it has
  // to outlive the host.
  if (attached_vm_) unit_script::unit_script_detach(record_->world, record_->unit, attached_vm_);
}

bool ReviewUnitHost::attach_script(sim::script_vm::Vm& vm, const zq::formats::cob::CobProgram& program) {
  if (!unit_script::unit_script_attach(record_->world, record_->unit, vm, program)) return false;
  // Set only after success, so the destructor never detaches a machine that was refused.
  attached_vm_ = &vm;
  return true;
}

unit_script::CallStatus ReviewUnitHost::call(ScriptFunction function, const unit_script::ScriptArgs& arguments,
                                             unit_script::ScriptRun run, sim::script_vm::ReturnCallback on_return) {
  return unit_script::unit_script_call(record_->world, record_->unit, function, arguments, run, std::move(on_return));
}

unit_script::CallStatus ReviewUnitHost::query(ScriptFunction function, i32& answer) {
  return unit_script::unit_script_query(record_->world, record_->unit, function, {&answer});
}

unit_script::CallStatus ReviewUnitHost::tick(u32 count) {
  return unit_script::unit_script_tick(record_->world, record_->unit, static_cast<i32>(count));
}

void ReviewUnitHost::set_health_percent(int percent) {
  // The division drops the fraction: 33 percent of 250 gives 82, and 1 percent of 50 gives 0.
  // Percentages outside 0 to 100 are clamped first.
  record_->unit.health = static_cast<zq::i16>(std::clamp(percent, 0, 100) * record_->definition.max_damage / 100);
}

void ReviewUnitHost::emit_sfx(u32 piece, i32 kind) {
  // The base call serves as the gate: without a world it throws before any effect is made.
  ReviewPieceHost::emit_sfx(piece, kind);
  record_->effects.emit_sfx(record_->slot, piece, kind);
}

void ReviewUnitHost::explode(u32 piece, i32 flags) {
  // Unlike emit_sfx, this makes no world check of its own; it only insists that the piece exists.
  if (!instance_->find_piece(piece)) throw std::runtime_error("Death script names an unavailable original piece");
  record_->effects.explode_piece(record_->slot, piece, flags);
}

i32 ReviewUnitHost::get_unit_value(i32 kind, i32 a, i32 b, i32 c, i32 d) {
  // Health and build progress are read from the Record. Other kinds fall to the base, which throws
  // or answers 0.
  if (kind != health_value && kind != build_left_value) return ReviewPieceHost::get_unit_value(kind, a, b, c, d);
  return unit_script::unit_script_get_value(record_->world, record_->unit, kind, a, b, {});
}

void ReviewUnitHost::set_unit_value(i32 kind, i32 value) {
  if (kind != armoured_value) return ReviewPieceHost::set_unit_value(kind, value);
  unit_script::unit_script_set_value(record_->unit, kind, value,
                                     {.user = record_.get(), .set_state_flag = Record::set_armour});
}

// Script draws and effect draws share one generator, so an extra draw in either shifts the numbers
// the other gets.
i32 ReviewUnitHost::random_bounded(u32 bound) { return static_cast<i32>(record_->random.bounded(bound)); }

}  // namespace kry::render
