// Spawn bridge: gives every unit of a match its model and script, and takes the steps of a spawn to the match.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "sim/match-runtime/units/unit-instance.h"
#include "sim/orders/units/unit-spawn.h"

namespace zq::sim::unit_spawn {
class LegacyViews;
}

namespace zq::sim::match_runtime {

struct SpawnSubsystems;

// What the bridge keeps for one slot of the pool. The entry outlives its units: install swaps the
// instance and raises generation, so a remembered generation tells whether the slot has been given
// a new instance since.
struct SlotRuntime {
  std::unique_ptr<UnitInstance> instance;
  u32 reset_word = 0;
  u32 generation = 0;  // counts the units that the slot has held
  bool finish_reported = false;
};

// Host of the spawn code and owner of all unit instances. It keeps references to what the
// constructor is given, so the world, tables, views and the rest have to outlive it; the instances
// still unbind from the world in the destructor.
class SpawnBridge final : public unit_spawn::Host {
 public:
  SpawnBridge(zq::World& world, unit_spawn::Tables& tables, unit_spawn::LegacyViews& views,
              std::span<const unit_spawn::LoadedType> loaded_types, UnitValueHost& values, Effects& effects,
              SpawnSubsystems& subsystems, SharedRandom& random, i32 tick_rate, MatchFault& fault);
  ~SpawnBridge() override;

  // Returns null when the spawn made no unit. A reason given by the spawn code is raised on the
  // match fault.
  unit_spawn::Slot* create(const unit_spawn::Request& request);
  std::pair<bool, zq::Unit*> start_player(u8 player, const unit_spawn::PlayerSetup& setup,
                                          std::span<const unit_spawn::StartMarker> markers, i32 start_number,
                                          u8 camera_player, i32 view_width, i32 view_height,
                                          unit_spawn::StartHost& start_host);
  // The index is not checked. It has to lie within the number of units the world had when the
  // bridge was built.
  SlotRuntime& runtime(const unit_spawn::Slot& slot);
  SlotRuntime& runtime(const zq::Unit& unit) { return runtimes[unit.index]; }
  void tick_script(unit_spawn::Slot& slot, i32 elapsed);
  const unit_spawn::LoadedType* asset_model(const formats::objects3d::Model* model);
  std::shared_ptr<const formats::cob::CobProgram> asset_script(const formats::cob::CobProgram* program);
  // Raises the text of the fault, and does nothing for none, so it can be called after each spawn
  // whatever the outcome.
  void note(unit_spawn::SpawnFault fault);

  u32 random_bounded(u32 bound) override;
  void init_weapon_target(zq::Unit&, u32 weapon) override;
  void reset_weapon_targets(zq::Unit&, u32 weapon) override;
  void init_unit_economy(zq::Unit&, u8 player_id) override;
  void assign_squad(zq::Unit&, i32 squad) override;
  u64 create_model_instance(const formats::objects3d::Model* model, zq::Unit&) override;
  void model_owner(zq::Unit&) override;
  u64 allocate_script() override;
  void load_script_state(u64 script, const formats::cob::CobProgram* program) override;
  u64 create_scripted_model(const formats::objects3d::Model* model, const formats::cob::CobProgram* program,
                            zq::Unit&) override;
  void bind_script_model(u64 script, u64 model) override;
  void call_script_create(u64 script) override;
  void model_reset(zq::Unit&) override;
  void initialize_weapons(zq::Unit&) override;
  void initialize_extraction_rate(zq::Unit&) override;
  u64 create_movement(zq::Unit&) override;
  void fit_spawn_height(zq::Unit&) override;
  void register_occupancy(zq::Unit&) override;
  void notify_created(zq::Unit&) override;
  void notify_finished(zq::Unit&) override;
  void set_activation(zq::Unit&, bool active, bool on) override;
  void update_sight(zq::Unit&) override;
  void notify_scenario_created(zq::Unit&) override;

  std::vector<SlotRuntime> runtimes;  // one for each entry of the pool
  // Goes up with each installed instance and never down here, so a slot filled three times adds
  // three.
  u32 units_so_far = 0;

 private:
  // Gives the slot a new instance of the model, 0 when no type of the match has that model.
  u64 install(unit_spawn::Slot& slot, const formats::objects3d::Model* model,
              std::shared_ptr<const formats::cob::CobProgram> program);

  zq::World& world_;
  unit_spawn::Tables& tables_;
  unit_spawn::LegacyViews& views_;
  // A view, not a copy, so the loaded types must stay in place as long as the bridge. It is empty
  // when the counts did not match.
  std::span<const unit_spawn::LoadedType> loaded_types_;
  UnitValueHost& values_;
  Effects& effects_;
  SpawnSubsystems& subsystems_;
  SharedRandom& random_;
  i32 tick_rate_;
  MatchFault& fault_;
  // Set by init_weapon_target and assign_squad, and put back by create and start_player when their
  // spawn ends. Steps that receive no unit find their slot through it.
  unit_spawn::Slot* current_ = nullptr;  // comes to life
};

}  // namespace zq::sim::match_runtime
