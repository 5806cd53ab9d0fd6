/*
 * Binds the spawn code to one match: the constructor takes in the world, the tables and the
 * services, and checks that the type tables fit together. The other members, apart from the
 * destructor, only pass their own name to `unwritten` and read none of that state.
 */
#include "sim/match-runtime/spawn-bridge.h"

#include "base/unwritten.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/orders/legacy-views.h"

namespace zq::sim::match_runtime {

// `runtimes` is built from the world's unit count as it stands now. `loaded_types` comes as a
// span, so the caller must keep those records alive as long as the bridge uses them.
SpawnBridge::SpawnBridge(zq::World& world, unit_spawn::Tables& tables, unit_spawn::LegacyViews& views,
                         std::span<const unit_spawn::LoadedType> loaded_types, UnitValueHost& values, Effects& effects,
                         SpawnSubsystems& subsystems, SharedRandom& random, i32 tick_rate, MatchFault& fault)
    : runtimes(world.unit_count),
      world_(world),
      tables_(tables),
      views_(views),
      loaded_types_(loaded_types),
      values_(values),
      effects_(effects),
      subsystems_(subsystems),
      random_(random),
      tick_rate_(tick_rate),
      fault_(fault) {
  // Loaded types, spawn tables and the world's definitions must agree in number, so that one type
  // index can serve all three. With 300 loaded types, 300 table entries and 299 definitions the
  // check fails.
  if (loaded_types_.size() == tables_.types.size() && loaded_types_.size() == world_.unit_def_count) return;
  fault_.raise("spawn runtime tables do not match world");
  // The constructor still completes after a mismatch. Emptying the span keeps the mismatched types
  // out of later lookups, and the raised fault is how the caller learns of it.
  loaded_types_ = {};
}
// Defined here and not in the class, so the members are destroyed where the includes above are
// visible.
SpawnBridge::~SpawnBridge() = default;
unit_spawn::Slot* SpawnBridge::create(const unit_spawn::Request&) { unwritten("create"); }
std::pair<bool, zq::Unit*> SpawnBridge::start_player(u8, const unit_spawn::PlayerSetup&,
                                                     std::span<const unit_spawn::StartMarker>, i32, u8, i32, i32,
                                                     unit_spawn::StartHost&) {
  unwritten("start_player");
}
// Both overloads pass the same name, so the text alone does not tell a slot lookup from a unit
// lookup.
SlotRuntime& SpawnBridge::runtime(const unit_spawn::Slot&) { unwritten("runtime"); }
SlotRuntime& SpawnBridge::runtime(const zq::Unit&) { unwritten("runtime"); }
void SpawnBridge::tick_script(unit_spawn::Slot&, i32) { unwritten("tick_script"); }
SpawnBridge::PendingScript* SpawnBridge::pending(u64) { unwritten("pending"); }
const unit_spawn::LoadedType* SpawnBridge::asset_model(const formats::objects3d::Model*) { unwritten("asset_model"); }
std::shared_ptr<const formats::cob::CobProgram> SpawnBridge::asset_script(const formats::cob::CobProgram*) {
  unwritten("asset_script");
}
void SpawnBridge::note(unit_spawn::SpawnFault) { unwritten("note"); }
u32 SpawnBridge::random_bounded(u32) { unwritten("random_bounded"); }
void SpawnBridge::init_weapon_target(zq::Unit&, u32) { unwritten("init_weapon_target"); }
void SpawnBridge::reset_weapon_targets(zq::Unit&, u32) { unwritten("reset_weapon_targets"); }
void SpawnBridge::init_unit_economy(zq::Unit&, u8) { unwritten("init_unit_economy"); }
void SpawnBridge::assign_squad(zq::Unit&, i32) { unwritten("assign_squad"); }
u64 SpawnBridge::create_model_instance(const formats::objects3d::Model*, zq::Unit&) {
  unwritten("create_model_instance");
}
void SpawnBridge::model_owner(zq::Unit&) { unwritten("model_owner"); }
u64 SpawnBridge::allocate_script() { unwritten("allocate_script"); }
void SpawnBridge::load_script_state(u64, const formats::cob::CobProgram*) { unwritten("load_script_state"); }
u64 SpawnBridge::create_scripted_model(const formats::objects3d::Model*, const formats::cob::CobProgram*, zq::Unit&) {
  unwritten("create_scripted_model");
}
void SpawnBridge::bind_script_model(u64, u64) { unwritten("bind_script_model"); }
void SpawnBridge::call_script_create(u64) { unwritten("call_script_create"); }
void SpawnBridge::model_reset(zq::Unit&) { unwritten("model_reset"); }
void SpawnBridge::initialize_weapons(zq::Unit&) { unwritten("initialize_weapons"); }
void SpawnBridge::initialize_extraction_rate(zq::Unit&) { unwritten("initialize_extraction_rate"); }
u64 SpawnBridge::create_movement(zq::Unit&) { unwritten("create_movement"); }
void SpawnBridge::fit_spawn_height(zq::Unit&) { unwritten("fit_spawn_height"); }
void SpawnBridge::register_occupancy(zq::Unit&) { unwritten("register_occupancy"); }
void SpawnBridge::notify_created(zq::Unit&) { unwritten("notify_created"); }
void SpawnBridge::notify_finished(zq::Unit&) { unwritten("notify_finished"); }
void SpawnBridge::set_activation(zq::Unit&, bool, bool) { unwritten("set_activation"); }
void SpawnBridge::update_sight(zq::Unit&) { unwritten("update_sight"); }
void SpawnBridge::notify_scenario_created(zq::Unit&) { unwritten("notify_scenario_created"); }

}  // namespace zq::sim::match_runtime
