// Unit spawn: the kinds of unit of a match, the pool that all its units live in, and how one comes to life.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/match-runtime/simulation-state.h"

namespace zq::data::unit_definitions {
struct UnitDefinition;
}

namespace zq::sim::unit_spawn {

using Type = simulation_state::UnitType;

// --- Kinds of unit ---

struct LoadedType {
  Type type;
  std::shared_ptr<const formats::objects3d::Model> model;
  std::shared_ptr<const formats::cob::CobProgram> script;
  std::string name, model_path, script_path;
  std::optional<i64> authored_mass;                        // kilograms, for units that move as bodies
  std::string refusal;                                     // empty when the type loaded
  std::optional<base::bytes::DecodeError> script_failure;  // the type then plays without a script
};

struct RuntimeBindings {
  u8 weapon_bits = 0;
  bool weapons_resolved = false;
  bool spawnable = false;
  i32 unit_limit = 0;  // of one player, -1 none
  u8 default_mission = 0;
  u32 footprint = 0;  // of the movement class
  bool footprint_resolved = false;
};

struct AssetReader {
  virtual ~AssetReader() = default;
  virtual std::optional<std::vector<u8>> read(std::string_view path) = 0;
};

LoadedType load_runtime_type(const data::unit_definitions::UnitDefinition& definition, const RuntimeBindings& bindings,
                             AssetReader& reader);
void load_script(LoadedType& loaded, AssetReader& reader);                       // in place of the one that it has
u16 find_type_index(std::span<const std::string> names, std::string_view name);  // 0: unknown
std::optional<std::string> base_name(std::string_view name);
void load_unit_def(const Type& type, zq::UnitDef& definition);

// --- The pool ---

struct SlotAssets {  // handles, 0 none
  u64 script = 0, model = 0, movement = 0;
  std::array<u8, 3> spawn_marks{};
};

using SetupBytes = std::array<u8, 2>;  // side, second byte

struct SpawnRules {
  std::span<i32> reuse_ticks;  // per player and slot: tick before which the slot stays empty
  i32 reuse_delay = 0;
  u8 sea_rule = 0;  // 1: a unit spawned below the sea counts as submerged at once
};

struct Tables {
  std::span<const Type> types;
  std::span<SlotAssets> slot_assets;
  std::span<SetupBytes> player_setups;
  u32 player_count = zq::player_count;
  SpawnRules rules;
};

struct Request {
  u8 player = 0;
  u16 type = 0;
  FixedVec3 place{};
  u8 finished = 0;
  u32 life_stage = 1;  // layer the unit starts on
  u16 slot = 0;        // 0: the first free one
  u8 quarter_turns = 0;
};

enum class SpawnFault : u8 {
  none,
  player_index,
  type_index,
  asset_table,
  slot_range,
  slot_owner,
  type_removed,
  model,
  script,
  scripted_model
};
const char* spawn_fault_text(SpawnFault fault);

// What the match does at each step of a spawn, in the order in which the steps are taken.
struct Host {
  virtual ~Host() = default;
  virtual u32 random_bounded(u32 bound) = 0;
  virtual void init_weapon_target(zq::Unit&, u32 weapon) = 0;
  virtual void reset_weapon_targets(zq::Unit&, u32 weapon) = 0;  // 3: all weapons
  virtual void init_unit_economy(zq::Unit&, u8 player_id) = 0;
  virtual void assign_squad(zq::Unit&, i32 squad) = 0;
  virtual u64 create_model_instance(const formats::objects3d::Model* model, zq::Unit&) = 0;
  virtual void model_owner(zq::Unit&) = 0;
  virtual u64 allocate_script() = 0;
  virtual void load_script_state(u64 script, const formats::cob::CobProgram* program) = 0;
  virtual u64 create_scripted_model(const formats::objects3d::Model* model, const formats::cob::CobProgram* program,
                                    zq::Unit&) = 0;
  virtual void bind_script_model(u64 script, u64 model) = 0;
  virtual void call_script_create(u64 script) = 0;
  virtual void model_reset(zq::Unit&) = 0;
  virtual void initialize_weapons(zq::Unit&) = 0;
  virtual void initialize_extraction_rate(zq::Unit&) = 0;
  virtual u64 create_movement(zq::Unit&) = 0;
  virtual void fit_spawn_height(zq::Unit&) = 0;
  virtual void register_occupancy(zq::Unit&) = 0;
  virtual void notify_created(zq::Unit&) = 0;
  virtual void notify_finished(zq::Unit&) = 0;
  virtual void set_activation(zq::Unit&, bool active, bool on) = 0;
  virtual void update_sight(zq::Unit&) = 0;
  virtual void notify_scenario_created(zq::Unit&) = 0;
};

u32 unit_pool_size(u16 units_per_player);  // 0 for a number that no pool can have
bool init_unit_pool(zq::World& world, u16 units_per_player);
bool allows_another(const zq::World& world, const zq::Player& player, u16 type);  // if the pool has room
zq::Unit* create(zq::World& world, Tables& tables, const Request& request, Host& host, SpawnFault* fault = nullptr);
SpawnFault initialize_numeric(zq::World& world, zq::Unit& unit, const Request& request, Host& host,
                              const SpawnRules& rules);
SpawnFault attach_model_script(zq::World& world, Tables& tables, zq::Unit& unit, Host& host);
// None and 0 when the player has no range inside the pool.
zq::Unit* world_player_units(zq::World& world, const zq::Player& player, u32& count);
void record_slot_death(zq::World& world, Tables& tables, const zq::Unit& unit);

// --- First units ---

struct PlayerSetup {
  u8 side = 0, second = 0;
  i32 metal_storage = 0, energy_storage = 0;
};

struct StartMarker {
  static constexpr i32 start_position = 1;
  i32 kind = 0;
  i32 number = 0;
  i16 x = 0, z = 0;  // whole world units
};

struct StartHost {
  virtual ~StartHost() = default;
  virtual u16 commander_type_for_side(u8 side) = 0;
  virtual void report_missing_start_position(i32 number) = 0;
  virtual void set_camera_position(i32 x, i32 z, u32 flags) = 0;
};

u32 count_start_positions(std::span<const StartMarker> markers);
bool start_position(std::span<const StartMarker> markers, i32 number, FixedVec3& position);
void grant_start_storage(zq::Player& player, i32 metal, i32 energy);
std::pair<bool, zq::Unit*> spawn_player_commander(zq::World& world, Tables& tables, u32 player,
                                                  const PlayerSetup& setup, std::span<const StartMarker> markers,
                                                  i32 start_number, u32 local_player, i32 view_width, i32 view_height,
                                                  Host& host, StartHost& start_host, SpawnFault* fault = nullptr);

// --- Small questions ---

u32 attached_child_count(const zq::World& world, const zq::Unit& unit);
i32 average_plot_height(const std::array<u32, 3>& position, std::span<const zq::MapPlot> plots, i32 width, i32 height);
bool player_pay_energy(zq::Player& player, f32& paid, f32 amount);
bool player_pay_metal(zq::Player& player, f32& paid, f32 amount);
bool player_pay_resources(zq::Player& player, f32& paid_energy, f32& paid_metal, f32 energy, f32 metal);

}  // namespace zq::sim::unit_spawn
