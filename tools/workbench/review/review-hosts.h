// Review hosts: what a unit's script meets when it runs outside any match.
#pragma once

#include "formats/cob.h"
#include "sim/models/model-host.h"
#include "sim/models/scripts/unit-script.h"
#include "sim/rules/economy/unit-activation.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/effects/unit-effects.h"

namespace kry::render {

namespace sim = zq::sim;
using zq::i32;
using zq::u32;

// Without a world, whatever needs one throws an std::runtime_error. With the bounded one it happens to nobody.
enum class ReviewWorld : zq::u8 { none, bounded };

// Moves the pieces of an instance that outlives it.
class ReviewPieceHost : public sim::model_runtime::ModelHost {
 public:
  ReviewPieceHost(sim::model_runtime::Instance& instance, ReviewWorld world) : ModelHost(instance), world_(world) {}

  void emit_sfx(u32, i32) override { outside_review("effect emission requires"); }
  void explode(u32, i32) override { outside_review("explosion requires"); }
  i32 get_unit_value(i32 kind, i32, i32, i32, i32) override;
  void set_unit_value(i32 kind, i32) override;
  void attach_unit(i32, i32, i32) override { outside_review("attachment requires"); }
  void drop_unit(i32) override { outside_review("drop requires"); }
  void ignored_piece_op(u32, u32, u32) override {}
  void dont_shadow(u32) override {}
  i32 is_carrying_unit(u32) override { return carrier_unit_id(); }
  i32 carrier_unit_id() override { return outside_review("carrier query requires"), 0; }
  i32 random_bounded(u32) override { return outside_review("random sample requires"), 0; }

 protected:
  void outside_review(const std::string& what_requires) const;

 private:
  ReviewWorld world_;
};

struct ReviewDetachedPiece {
  sim::unit_effects::Event event;
  u32 object = 0;  // of the model
  sim::model_runtime::RotationWords rotation;
  zq::FixedVec3 origin;
  sim::effect_particles::DebrisPiece debris;

  bool shatters() const { return debris.flags & sim::effect_particles::debris_shatter; }
};

// Adds a world of one finished unit: it has health, draws random numbers, smokes and loses pieces.
class ReviewUnitHost final : public ReviewPieceHost {
 public:
  static constexpr u32 most_health = 32767;
  using CallStatus = sim::unit_script::CallStatus;
  using ScriptFunction = sim::unit_script::ScriptFunction;

  ReviewUnitHost(sim::model_runtime::Instance& instance, u32 max_health, ReviewWorld world);
  ~ReviewUnitHost() override;

  bool attach_script(sim::script_vm::Vm& vm, const zq::formats::cob::CobProgram& program);  // `vm` outlives the host
  CallStatus call(ScriptFunction function, const sim::unit_script::ScriptArgs& arguments,
                  sim::unit_script::ScriptRun run, sim::script_vm::ReturnCallback on_return = {});
  CallStatus query(ScriptFunction function, i32& answer);
  CallStatus tick(u32 count);
  void set_health_percent(int percent);

  void emit_sfx(u32 piece, i32 kind) override;
  void explode(u32 piece, i32 flags) override;
  i32 get_unit_value(i32 kind, i32 a, i32 b, i32 c, i32 d) override;
  void set_unit_value(i32 kind, i32 value) override;
  i32 random_bounded(u32 bound) override;

  // Since the owner last emptied them.
  std::vector<ReviewDetachedPiece> detached;
  std::vector<sim::unit_effects::Event> events;

 private:
  struct Record;
  std::unique_ptr<Record> record_;
  sim::script_vm::Vm* attached_vm_ = nullptr;
};

}  // namespace kry::render
