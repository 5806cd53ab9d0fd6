// Unit instance: the posed model and the running script of one unit.
#pragma once

#include <memory>
#include <span>

#include "sim/match-runtime/units/script-instance.h"
#include "sim/models/model-host.h"
#include "sim/models/model-runtime.h"

namespace zq::sim::unit_spawn {
struct LoadedType;
struct Slot;
}  // namespace zq::sim::unit_spawn

namespace zq::sim::match_runtime {

struct Effects;
struct SharedRandom;

// Holds references and a view of the slots but owns none of them, so all that is passed in must
// outlive the host. Calls about pieces are left to `ModelHost`.
class UnitHost final : public model_runtime::ModelHost {
 public:
  UnitHost(model_runtime::Instance& instance, unit_spawn::Slot& slot, std::span<unit_spawn::Slot> slots,
           zq::World& world, UnitValueHost& values, Effects& effects, SharedRandom& random);

  void emit_sfx(u32 piece, i32 kind) override;
  void explode(u32 piece, i32 kind) override;
  i32 get_unit_value(i32 code, i32 a, i32 b, i32 c, i32 d) override;
  void set_unit_value(i32 code, i32 value) override;
  void attach_unit(i32 unit, i32 piece, i32 flag) override;
  void drop_unit(i32 unit) override;
  void ignored_piece_op(u32 a, u32 b, u32 c) override;
  void dont_shadow(u32 piece) override;
  i32 is_carrying_unit(u32 unit) override;
  i32 carrier_unit_id() override;
  i32 random_bounded(u32 range) override;

 private:
  unit_spawn::Slot& slot_;
  std::span<unit_spawn::Slot> slots_;
  zq::World& world_;
  UnitValueHost& values_;
  Effects& effects_;
  SharedRandom& random_;
};

// The order of the members matters. `host` is built on `model`, and `script` runs on `host`, so
// construction goes down the list and destruction back up it.
class UnitInstance {
 public:
  using FixedVector3 = formats::objects3d::FixedVector3;

  UnitInstance(const unit_spawn::LoadedType& type, unit_spawn::Slot& slot, std::span<unit_spawn::Slot> slots,
               zq::World& world, UnitValueHost& values, Effects& effects, SharedRandom& random, i32 tick_rate,
               MatchFault* fault);
  ~UnitInstance();
  // `host` keeps the address of `model` in this very object, so a copy would move the pieces of
  // another unit. Declaring these also leaves the class without a move, so it has to stay where it
  // was made.
  UnitInstance(const UnitInstance&) = delete;
  UnitInstance& operator=(const UnitInstance&) = delete;

  bool create();
  void tick(i32 elapsed);
  // Returns -1 if there is no script. Weapons are numbered from 0 to 2, here and in the two
  // methods below.
  i32 query_weapon_piece(u8 weapon);
  FixedVec3 query_weapon_world(u8 weapon);
  FixedVec3 aim_from_world(u8 weapon);
  FixedVec3 query_nano_world();
  FixedVec3 sweet_spot_world();
  FixedVec3 piece_world(i32 piece);  // -1: the unit itself
  // Unlike `piece_world` it takes an unsigned index, so -1 is no special value but simply out of
  // range.
  FixedVec3 piece_box_center(u32 piece);
  void set_max_reload_time(i32 milliseconds);
  model_runtime::RotationWords piece_attitude(u32 piece) const;
  model_runtime::RotationWords rotation_words() const;  // of the unit itself
  void note(std::string_view context, std::string_view detail);

  // Not owned: slot and world must outlive the instance, whose destructor still uses both to
  // detach the script.
  unit_spawn::Slot& slot;
  zq::World& world;
  model_runtime::Instance model;
  UnitHost host;
  // Also empty if the constructor found the slot not to match the world, so test it before use.
  std::unique_ptr<ScriptInstance> script;  // none for a type without one
  // May be null; `note` then drops the message.
  MatchFault* fault;
};

}  // namespace zq::sim::match_runtime
