// Script instance: the running script of one unit, its named functions, and the values it asks of the match.
#pragma once

#include <array>
#include <memory>
#include <span>
#include <string_view>

#include "data/match-rules-view.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/models/scripts/script-vm.h"

namespace zq::data::limits {
struct Limits;
}
namespace zq::formats::cob {
struct CobProgram;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

struct MatchFault;

class ScriptInstance {
 public:
  ScriptInstance(std::shared_ptr<const formats::cob::CobProgram> program, script_vm::Host& host, i32 tick_rate,
                 MatchFault* fault);

  void note(std::string_view prefix, std::string_view detail);

  // True when the function was started. With `run_now` it runs at once, without letting time pass.
  bool call_no_arguments(std::string_view name, bool run_now, script_vm::ReturnCallback on_return = {});
  bool call(std::string_view name, std::span<const i32> arguments, bool run_now,
            script_vm::ReturnCallback on_return = {}, u32 tag = 0);
  bool call_with_locals(std::string_view name, const script_vm::Locals& locals, u64 count, bool run_now,
                        script_vm::ReturnCallback on_return = {}, u32 tag = 0);
  i32 find(std::string_view name) const;  // -1 when there is none
  bool query(std::string_view name, std::array<i32, 4>& values);
  bool tick(i32 elapsed);

  std::shared_ptr<const formats::cob::CobProgram> program;
  script_vm::Vm vm;
  MatchFault* fault;
};

// What unit values ask of the match.
struct UnitValueHost {
  virtual ~UnitValueHost() = default;
  virtual FixedVec3 piece_world_position(unit_spawn::Slot&, i32 piece) = 0;
  virtual u16 direction_to(i32 dx, i32 dz) = 0;
  virtual i32 distance(i32 dx, i32 dz) = 0;
  virtual i32 sample_terrain_height(i32 x, i32 z) = 0;
  virtual void set_activation(unit_spawn::Slot&, u8 mask, bool on) = 0;
  virtual void set_yard_open(unit_spawn::Slot&, bool open) = 0;

  const data::match_rules::MatchRules* value_rules = nullptr;
  std::span<const data::match_rules::UnitTypeRules> value_type_rules;
  std::span<const data::match_rules::WeaponTypeRules> value_weapon_rules;
  const data::limits::Limits* value_limits = nullptr;
};

i32 get_unit_value(zq::World& world, unit_spawn::Slot& slot, std::span<unit_spawn::Slot> slots, i32 code, i32 a, i32 b,
                   UnitValueHost& host);
void set_unit_value(unit_spawn::Slot& slot, i32 code, i32 value, UnitValueHost& host);

// Watches pieces and scripts while a diagnosis runs a match. Empty places are passed over.
struct MotionObserver {
  void* data = nullptr;
  void (*script_created)(void* data, u16 unit, u32 index, ScriptInstance&) = nullptr;
  void (*script_destroyed)(void* data, ScriptInstance&) = nullptr;
  void (*piece_event)(void* data, u16 unit, const char* label, i32 piece, const FixedVec3& position,
                      bool resolved) = nullptr;
  void (*unit_value_set)(void* data, u16 unit, i32 code, i32 value) = nullptr;
  void (*state_event)(void* data, u16 unit, const char* label, std::span<const u32> words) = nullptr;
  void (*script_missing)(void* data, ScriptInstance&, std::string_view name) = nullptr;
};
extern thread_local MotionObserver* motion_observer;

}  // namespace zq::sim::match_runtime
