/*
 * Carries out the steps of a spawn on behalf of the common spawn code, and keeps the model and
 * script instance of each slot. Both create and start_player hand this object to that code, which
 * calls back into the host functions; many of these pass straight on to the subsystems. Early
 * steps record the slot in current_, and later ones that get no unit, such as the script's create
 * call, rely on it. Assets come as raw pointers and are accepted only if a loaded type holds them.
 */
#include "sim/match-runtime/units/spawn-bridge.h"

#include <algorithm>

#include "sim/match-runtime/match-inputs.h"
#include "sim/match-runtime/units/spawn-subsystems.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim::match_runtime {

namespace {

template <class T>
u64 handle(const T* object) {
  return reinterpret_cast<u64>(object);
}

using weapon_state::has_weapon, weapon_state::picks_targets;

}  // namespace

// Makes one empty runtime entry for each unit of the world. No instance exists until a spawn asks
// for a model.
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
  // The three counts have to agree. After a mismatch the list of loaded types is emptied, so each
  // later asset lookup raises a fault and install makes no instance.
  if (loaded_types.size() == tables.types.size() && loaded_types.size() == world.unit_def_count) return;
  fault_.raise("spawn runtime tables do not match world");
  loaded_types_ = {};
}

// Scripts and models unbind from the world as they go, the youngest first.
SpawnBridge::~SpawnBridge() {
  while (!runtimes.empty()) runtimes.pop_back();
}

void SpawnBridge::note(unit_spawn::SpawnFault fault) {
  if (fault != unit_spawn::SpawnFault::none) fault_.raise(unit_spawn::spawn_fault_text(fault));
}

unit_spawn::Slot* SpawnBridge::create(const unit_spawn::Request& request) {
  // Should one spawn set off another from within its steps, the inner one overwrites current_.
  // Putting the outer slot back lets the outer spawn go on with its own unit, and leaves null once
  // the outermost has ended.
  unit_spawn::Slot* const outer = current_;
  auto fault = unit_spawn::SpawnFault::none;
  const zq::Unit* const unit = unit_spawn::create(world_, tables_, request, *this, &fault);
  current_ = outer;
  note(fault);
  return unit ? &views_.slot(*unit) : nullptr;
}

std::pair<bool, zq::Unit*> SpawnBridge::start_player(u8 player, const unit_spawn::PlayerSetup& setup,
                                                     std::span<const unit_spawn::StartMarker> markers, i32 start_number,
                                                     u8 camera_player, i32 view_width, i32 view_height,
                                                     unit_spawn::StartHost& start_host) {
  unit_spawn::Slot* const outer = current_;
  auto fault = unit_spawn::SpawnFault::none;
  const auto result =
      unit_spawn::spawn_player_commander(world_, tables_, player, setup, markers, start_number, camera_player,
                                         view_width, view_height, *this, start_host, &fault);
  current_ = outer;
  note(fault);
  return result;
}

SlotRuntime& SpawnBridge::runtime(const unit_spawn::Slot& slot) { return runtimes[slot.index]; }

void SpawnBridge::tick_script(unit_spawn::Slot& slot, i32 elapsed) {
  if (auto& instance = runtime(slot).instance) {
    instance->tick(elapsed);
  } else {
    fault_.raise("unit model/script runtime is not constructed");
  }
}

// --- What the handles of a spawn stand for ---

const unit_spawn::LoadedType* SpawnBridge::asset_model(const formats::objects3d::Model* model) {
  for (const auto& type : loaded_types_) {
    // Compares addresses, not contents. The null check matters because a type without a model
    // would otherwise match a null handle.
    if (model && type.model.get() == model) return &type;
  }
  fault_.raise("model asset handle is not loaded");
  return nullptr;
}

std::shared_ptr<const formats::cob::CobProgram> SpawnBridge::asset_script(const formats::cob::CobProgram* program) {
  for (const auto& type : loaded_types_) {
    if (program && type.script.get() == program) return type.script;
  }
  fault_.raise("COB asset handle is not loaded");
  return nullptr;
}

// Replaces whatever the slot held. An unknown model returns 0 before anything is touched, so the
// old instance and the counters stay as they were.
u64 SpawnBridge::install(unit_spawn::Slot& slot, const formats::objects3d::Model* model,
                         std::shared_ptr<const formats::cob::CobProgram> program) {
  const unit_spawn::LoadedType* const asset = asset_model(model);
  if (!asset) return 0;
  unit_spawn::LoadedType type;
  type.model = asset->model;
  type.script = std::move(program);
  SlotRuntime& place = runtime(slot);
  place.instance.reset();  // it unbinds its script, so it has to go first
  place.instance = std::make_unique<UnitInstance>(type, slot, views_.spawn.slots, world_, values_, effects_, random_,
                                                  tick_rate_, &fault_);
  ++place.generation;
  ++units_so_far;
  return handle(place.instance.get());
}

// --- The steps of a spawn ---

u32 SpawnBridge::random_bounded(u32 bound) { return random_.bounded(bound); }

// Besides clearing the target, this marks the slot as the one coming to life, on which
// create_model_instance and call_script_create depend.
void SpawnBridge::init_weapon_target(zq::Unit& unit, u32 weapon) {
  current_ = &views_.slot(unit);
  unit.weapons[weapon].target_unit = 0;
  unit.weapons[weapon].target_z = no_weapon_target;
}

// Weapon 0, 1 or 2 means that slot alone, and 3 means all of them. With 1 the loop starts at 1 and
// returns after it; with 3 it starts at 0, no index equals 3, and it runs through slot 2.
void SpawnBridge::reset_weapon_targets(zq::Unit& unit, u32 weapon) {
  for (u32 w = weapon == 3 ? 0 : weapon; w < 3; ++w) {
    u8& flags = unit.weapons[w].weapon_flags;
    // True only for a slot that has a weapon and lacks picks_targets. Since the flag is set here,
    // a second call passes the slot over and does not stop the weapon again.
    if ((flags & (has_weapon | picks_targets)) == has_weapon) {
      flags |= picks_targets;
      subsystems_.stop_weapon(views_.slot(unit), w);
    }
    if (w == weapon) return;
  }
}

void SpawnBridge::init_unit_economy(zq::Unit& unit, u8 player_id) {
  // Clearing comes first, as it would wipe the owner. Players are stored one higher: player 0
  // becomes owner 1, player 3 owner 4.
  unit.economy = {};
  unit.economy.owner = player_id + 1u;
}

void SpawnBridge::assign_squad(zq::Unit& unit, i32 squad) {
  current_ = &views_.slot(unit);
  subsystems_.assign_squad(*current_, squad);
}

u64 SpawnBridge::create_model_instance(const formats::objects3d::Model* model, zq::Unit&) {
  // Without a current slot there is no place to put the instance, so the call raises a fault and
  // returns 0. The instance gets no program on this path.
  if (current_) return install(*current_, model, nullptr);
  fault_.raise("plain model creation outside unit spawn");
  return 0;
}

void SpawnBridge::model_owner(zq::Unit&) {}  // models are made with their owner

// A unit's model brings its script along, so that only its "Create" is left to call.
u64 SpawnBridge::allocate_script() { return handle(current_); }
void SpawnBridge::load_script_state(u64, const formats::cob::CobProgram*) {}
void SpawnBridge::bind_script_model(u64, u64) {}
// Needs a current slot whose instance is already installed; neither is checked here.
void SpawnBridge::call_script_create(u64) { runtime(*current_).instance->create(); }

u64 SpawnBridge::create_scripted_model(const formats::objects3d::Model* model, const formats::cob::CobProgram* program,
                                       zq::Unit& unit) {
  // An unknown model ends here with 0, before the script is looked up. An unknown script raises a
  // fault, but the model is still installed, with a null program.
  return asset_model(model) ? install(views_.slot(unit), model, asset_script(program)) : 0;
}

void SpawnBridge::model_reset(zq::Unit& unit) { runtime(unit).reset_word = 0; }

void SpawnBridge::initialize_weapons(zq::Unit& unit) {
  subsystems_.initialize_weapons(views_.slot(unit), runtime(unit));
}
void SpawnBridge::initialize_extraction_rate(zq::Unit& unit) {
  subsystems_.initialize_extraction_rate(views_.slot(unit), runtime(unit));
}
u64 SpawnBridge::create_movement(zq::Unit& unit) { return handle(subsystems_.create_movement(views_.slot(unit))); }
void SpawnBridge::fit_spawn_height(zq::Unit& unit) { subsystems_.fit_spawn_height(views_.slot(unit)); }
void SpawnBridge::register_occupancy(zq::Unit& unit) { subsystems_.register_occupancy(views_.slot(unit)); }
void SpawnBridge::notify_created(zq::Unit& unit) { subsystems_.notify_created(views_.slot(unit)); }
void SpawnBridge::notify_finished(zq::Unit& unit) { subsystems_.notify_finished(views_.slot(unit)); }
void SpawnBridge::set_activation(zq::Unit& unit, bool active, bool on) {
  subsystems_.set_activation(views_.slot(unit), active, on);
}
void SpawnBridge::update_sight(zq::Unit& unit) { subsystems_.update_sight(views_.slot(unit)); }
void SpawnBridge::notify_scenario_created(zq::Unit& unit) { subsystems_.notify_scenario_created(views_.slot(unit)); }

}  // namespace zq::sim::match_runtime
