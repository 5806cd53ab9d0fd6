// Match: one running game, its rules and all that it knows. Whoever runs it ticks it, on one thread.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "sim/match-runtime/match-inputs.h"
#include "sim/match-runtime/units/script-instance.h"
#include "sim/match-runtime/units/spawn-subsystems.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::data::unit_definitions {
class UnitCategoryMask;
}
namespace zq::sim::ai {
struct ComputerPlayers;
}
namespace zq::sim::ground_orders {
struct GroundRuntime;
struct MovementMap;
struct SearchBegin;
}  // namespace zq::sim::ground_orders
namespace zq::sim::unit_health {
struct ParalysisHooks;
}

namespace zq::sim::match_runtime {

class SpawnBridge;
class TraceRecorder;
class UnitInstance;
struct Arms;
struct Contest;
struct Knowledge;
struct Land;
struct Listeners;
struct Movement;
struct OrderBook;
struct Routes;
struct RuleMemory;
struct Scenery;
struct Weather;
struct MatchDynamics;

// Where in the source a call was made.
struct CallPlace {
  const char *file = "", *function = "";
  u32 line = 0;
  static constexpr CallPlace here(const char* file = __builtin_FILE(), const char* function = __builtin_FUNCTION(),
                                  u32 line = __builtin_LINE()) {
    return {file, function, line};
  }
};

class Match final : public SpawnSubsystems, public UnitValueHost {
 public:
  using Slot = unit_spawn::Slot;
  using UnitView = simulation_state::Unit;

  // The records of the game and the views over them. They never move.
  struct State {
    explicit State(const OfflineInputs& inputs);
    void load_types(const OfflineInputs& inputs);

    std::unique_ptr<zq::World> world;
    std::vector<zq::Unit> units;
    std::vector<UnitDef> unit_defs;
    std::vector<FeatureDef> feature_defs;
    std::vector<WeaponDef> weapon_defs;
    std::vector<MapPlot> plot_records;
    std::vector<feature_runtime::PlacedFeature> feature_records;
    std::vector<Projectile> projectile_records;
    std::vector<unit_spawn::SlotAssets> slot_assets;
    std::vector<simulation_state::OrderQueue> order_queues;
    std::array<unit_spawn::SetupBytes, player_count> player_table{};
    std::vector<const data::unit_definitions::UnitCategoryMask*> category_masks;
    unit_spawn::Tables tables;
    std::unique_ptr<unit_spawn::LegacyViews> views;

    State(const State&) = delete;
    State& operator=(const State&) = delete;
    ~State();
  };

  // Null when a match can be built from the inputs, else what is wrong with them.
  static const char* input_error(const OfflineInputs& inputs);

  // After construction look at `fault`: when it is set, the match was not built.
  Match(const OfflineInputs& inputs, OfflineServices& services);
  ~Match() override;
  Match(const Match&) = delete;
  Match& operator=(const Match&) = delete;

  // --- match-tick.cpp: raise `game_tick` first; read and clear `fault` afterwards ---
  void tick();
  void tick(simulation_state::Host& host);
  void note_step(simulation_state::StepFault fault);
  void update_player_slots();

  // --- land/routes.cpp ---
  u32 advance_path_search();
  bool prepare_search_job(Slot& slot, ground_orders::SearchBegin& begin, ground_orders::MovementMap*& map);

  // --- match-lookups.cpp ---
  static std::optional<u32> type_entry(std::span<const simulation_state::UnitType> types, const UnitView& unit);
  const RuntimeTypeFields& fields(const Slot& slot, CallPlace where = CallPlace::here());
  Slot* create(const unit_spawn::Request& request);
  std::pair<bool, zq::Unit*> start_player(u8 player, const unit_spawn::PlayerSetup& setup,
                                          std::span<const unit_spawn::StartMarker> markers, i32 start_number,
                                          i32 view_width, i32 view_height, unit_spawn::StartHost& start_host);
  UnitInstance* instance(u16 unit) const;
  data::match_rules::MatchRulesView rules_view() const {
    return data::match_rules::MatchRulesView(inputs.rules.get(), unit_type_rules, weapon_type_rules);
  }

  // --- units/spawn-hooks.cpp ---
  void stop_weapon(Slot&, u32 weapon) override;
  void assign_squad(Slot&, i32 squad) override;
  void initialize_weapons(Slot&, SlotRuntime&) override;
  void initialize_extraction_rate(Slot&, SlotRuntime&) override;
  ground_orders::GroundRuntime* create_movement(Slot&) override;
  void fit_spawn_height(Slot&) override;
  void register_occupancy(Slot&) override;
  void notify_created(Slot&) override;
  void notify_finished(Slot&) override;
  void notify_finished(Slot& unit, Slot& builder);
  void set_activation(Slot&, u8 mask, bool on) override;
  void notify_scenario_created(Slot&) override;
  FixedVec3 piece_world_position(Slot&, i32 piece) override;
  u16 direction_to(i32 dx, i32 dz) override;
  i32 distance(i32 dx, i32 dz) override;
  i32 sample_terrain_height(i32 x, i32 z) override;
  void set_yard_open(Slot&, bool open) override;
  void target_cleared(zq::Unit& unit, u32 weapon);
  unit_health::ParalysisHooks weapon_target_hooks();
  void release_tracked_weapons(Slot&, u32 weapon);  // 3: all weapons

  void update_sight(Slot&) override;

  MatchFault fault;

  // --- What it was built from ---
  OfflineInputs inputs;
  OfflineServices& services;
  std::vector<data::match_rules::UnitTypeRules> unit_type_rules;
  std::vector<data::match_rules::WeaponTypeRules> weapon_type_rules;
  State state;
  zq::World& world;
  simulation_state::World& world_view;
  unit_spawn::World& spawn_world;
  std::span<Slot> slots;           // one for each entry of the pool
  std::span<UnitView> unit_views;  // the same

  // --- Chance ---
  SharedRandom random;
  u32 random_lcg = 0;   // wind and meteors
  u32 effect_seed = 0;  // what is only seen; no rule may read it

  // --- What it knows, each in its own header ---
  std::unique_ptr<Listeners> listeners;     // match-listeners.h
  std::unique_ptr<Land> land;               // land/land.h
  std::unique_ptr<Routes> routes;           // land/routes.h
  std::unique_ptr<Weather> weather;         // land/wind.h
  std::unique_ptr<Knowledge> knowledge;     // sim/rules/sight/match-knowledge.h
  std::unique_ptr<Movement> movement;       // units/movement.h
  std::unique_ptr<Arms> arms;               // combat/arms.h
  std::unique_ptr<OrderBook> order_book;    // orders/order-book.h
  std::unique_ptr<RuleMemory> rule_memory;  // units/rule-memory.h
  std::unique_ptr<Contest> contest;         // contest.h
  std::unique_ptr<Scenery> scenery;         // land/scenery.h

  // --- How it begins and is watched ---
  struct ReplayView {
    enum Mode : u8 { none, as_played, all };
    u8 mode = none;
    bool radar_off = false;
  } replay_view;
  enum class CommanderPlacement : u8 { none, placing, placed } commander_placement = CommanderPlacement::none;

  // --- Parts with a life of their own ---
  std::shared_ptr<ai::ComputerPlayers> computer_players;
  std::unique_ptr<MatchDynamics> dynamics;  // none: no unit has a body
  std::unique_ptr<SpawnBridge> spawn;
  std::unique_ptr<TraceRecorder> trace;

 private:
  void keep_rules();
  void prepare_knowledge();
  void prepare_types();
  void prepare_scenario();
  void prepare_world();
  void prepare_map();
  bool prepare_sight();
  void start_effects();

  void reach_stage(u32 stage);
  void settle_player(u8 player);
};

}  // namespace zq::sim::match_runtime
