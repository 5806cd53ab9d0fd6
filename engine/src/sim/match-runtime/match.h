// Match: one running game, its rules and all that it knows. Whoever runs it ticks it, on one thread.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "sim/match-runtime/match-inputs.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/script-instance.h"
#include "sim/match-runtime/units/spawn-subsystems.h"
#include "sim/match-runtime/units/structure-gifts.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/units/legacy-views.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/environment/world-environment.h"
#include "sim/rules/rule-state.h"
#include "sim/rules/scenario/scenario.h"
#include "sim/rules/sight/detection.h"

namespace zq::data::persist {
struct SavedGoal;
struct SavedOrder;
}  // namespace zq::data::persist
namespace zq::data::unit_definitions {
class UnitCategoryMask;
}
namespace zq::formats::objects3d {
struct UnitTypeBounds;
}
namespace zq::sim::ai {
struct ComputerPlayers;
}
namespace zq::sim::effect_particles {
struct EffectHost;
struct EffectWorld;
struct PiecePrimitive;
}  // namespace zq::sim::effect_particles
namespace zq::sim::feature_runtime {
struct Angles;
struct FeatureHost;
}  // namespace zq::sim::feature_runtime
namespace zq::sim::ground_orders {
struct GroundRuntime;
}
namespace zq::sim::rigid_dynamics {
struct WorldConfig;
}
namespace zq::sim::unit_health {
struct IncomeMultipliers;
struct ParalysisHooks;
struct RepairRemainder;
}  // namespace zq::sim::unit_health
namespace zq::sim::weapon_execution {
struct ProjectileLaunch;
}

namespace zq::sim::match_runtime {

class SpawnBridge;
class TraceRecorder;
class UnitInstance;
enum class ModernDynamicsMode : u8;
struct MatchDynamics;
struct ModernUnitObservation;
struct TickHost;

using data::mission_types::order_kind_flags;

// Moves the point of a building onto the grid of its footprint.
FixedVec3 snap_build_position(const FixedVec3& point, i16 width, i16 depth);

// The unit is the commander of its player's side.
bool side_commander(const zq::World& world, const zq::Unit& unit);

struct BuildSiteOptions {
  u8 facing = 0;
  u8 yielding_player = 255;         // whose mobile units never block the site
  bool* own_unit_stands = nullptr;  // set when a unit that may be ordered away stands there
};

// Where in the source a call was made.
struct CallPlace {
  const char *file = "", *function = "";
  u32 line = 0;
  static constexpr CallPlace here(const char* file = __builtin_FILE(), const char* function = __builtin_FUNCTION(),
                                  u32 line = __builtin_LINE()) {
    return {file, function, line};
  }
};

struct TransferredUnit {
  f32 build_remaining = 0;
  u16 health = 0;
  u16 pitch = 0, heading = 0, roll = 0;
  std::array<u8, 3> stockpiles{};
};

class Match final : public SpawnSubsystems, public UnitValueHost {
 public:
  using RuntimeOrder = match_runtime::RuntimeOrder;
  using PointSound = match_runtime::PointSound;
  using WatchNotice = match_runtime::WatchNotice;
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
  u32 advance_path_search();
  bool prepare_search_job(Slot& slot, ground_orders::SearchBegin& begin, ground_orders::MovementMap*& map);

  // --- land/wind.cpp ---
  void refresh_wind();
  void keep_wind_generator(const data::match_rules::EconomyDeterministicWind& rule);
  void note_wind(world_environment::WindRefresh result);

  // --- match-lookups.cpp ---
  static std::optional<u32> type_entry(std::span<const simulation_state::UnitType> types, const UnitView& unit);
  const RuntimeTypeFields& fields(const Slot& slot, CallPlace where = CallPlace::here());
  const UnitDef& replace_unit_def(u32 type, const UnitDef& definition);
  Slot* create(const unit_spawn::Request& request);
  std::pair<bool, zq::Unit*> start_player(u8 player, const unit_spawn::PlayerSetup& setup,
                                          std::span<const unit_spawn::StartMarker> markers, i32 start_number,
                                          i32 view_width, i32 view_height, unit_spawn::StartHost& start_host);
  void report_created(Slot* slot, bool completed);
  void report_finished(u16 unit, u16 builder);
  UnitInstance* instance(u16 unit) const;
  void share_script_start(u16 unit, i32 script);
  void share_named_script_start(u16 unit, std::string_view name, u8 count, const std::array<i32, 4>& arguments);
  data::match_rules::MatchRulesView rules_view() const;
  u64 fold_rule_state(u64 hash) const;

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

  // --- land/placement.cpp ---
  void place_unit(Slot&, i32 x, i32 y, i32 z, u8 layer);
  const formats::objects3d::UnitTypeBounds* bounds_for(const UnitView& unit);
  // The unit's place among the plots, with what its type and facing make of it now.
  spatial_state::Unit& project_spatial(Slot&);
  spatial_state::Unit& begin_spatial_change(Slot&);  // before every call that changes who stands where
  void refresh_restored_footprint(zq::Unit& unit);
  void begin_commander_placement();
  bool place_commander(i32 x, i32 z);  // whole world units
  void finish_commander_placement();
  void end_local_game();
  u32 loaded_child_count(const zq::Unit& unit);

  // One beam from a builder to what it works on; 16.16 world units.
  struct NanoLaser {
    FixedVec3 source, box_start, box_extent;
  };
  std::vector<NanoLaser> nano_lasers();

  // --- land/sight.cpp ---
  visibility_state::SightContext sight_context();
  std::span<const i8> player_coverage(u8 player);
  bool point_visible(u8 player, const FixedVec3& point);
  bool point_mapped(const FixedVec3& point);  // by the player whose view is shown
  bool point_seen_by(u8 player, const FixedVec3& point);
  bool cell_or_footprint_corner_visible(u8 player, i32 column, i32 row, i32 width, i32 depth, i32 height);
  bool unit_visible(u8 player, const zq::Unit& unit);
  void update_sight(Slot&) override;
  void update_moving_sight(Slot&);
  void update_player_sight(zq::Player& player);
  void reset_sight_buffers(bool clear_mapping);

  // --- orders/orders.cpp. Unit numbers outside the pool select slot 0. A refusal answers `refused_order` ---
  // An order of its own in no queue yet. None, with a fault for an unknown kind, when the slot is free.
  RuntimeOrder* new_order(u16 unit, u8 kind);
  RuntimeOrder* owned_extra(simulation_state::Order& order);
  RuntimeOrder* runtime_order(simulation_state::Order* order);  // null when the match does not own it
  const RuntimeOrder* runtime_order(const simulation_state::Order* order) const;
  RuntimeOrder& refused_order();  // freshly reset
  RuntimeOrder& store_order(std::unique_ptr<RuntimeOrder> order);
  void free_order(simulation_state::Order& order);
  RuntimeOrder& issue_order(u16 unit, u8 kind, bool queued, u16 target, const FixedVec3* point, i32 value,
                            i32 second_value);
  RuntimeOrder& issue_queued_command(u16 unit, u8 kind, const FixedVec3& point, bool queued);
  RuntimeOrder& insert_ground_order(u16 unit, u8 kind, const FixedVec3* point, i32 value, u16 target);
  RuntimeOrder& issue_state_order(u16 unit, u8 kind, i32 value);
  RuntimeOrder& issue_ground_move(u16 unit, const FixedVec3& point, bool queued);
  bool takes_move_order(u16 unit);
  // At the head of its queue. When the old head was the unit's own idea, the new one counts as one, too.
  void link_first(RuntimeOrder& order);
  // Behind the order given last, and so before those that its mission added since.
  void link_latest(RuntimeOrder& order);
  void link_last(RuntimeOrder& order);
  bool commit_attack_orders(const combat_state::AttackSource& source,
                            std::span<const combat_state::AttackOrderRequest> requests);

  // --- orders/commands.cpp ---
  RuntimeOrder& issue_cloak(u16 unit, bool on);
  RuntimeOrder& issue_mobile_build(u16 unit, u16 type, const FixedVec3& point, bool queued, u8 facing);
  RuntimeOrder& issue_patrol(u16 unit, const FixedVec3& point, bool queued);
  RuntimeOrder& issue_repair_patrol(u16 unit, const FixedVec3& point, bool queued);
  RuntimeOrder& issue_feature_reclaim(u16 unit, const FixedVec3& point, bool queued);
  RuntimeOrder& issue_build_weapon(u16 unit, i32 value, i32 count);
  RuntimeOrder& issue_attack_special(u16 unit, const FixedVec3& point, bool queued, u16 target);
  RuntimeOrder& issue_building_build(u16 unit, u16 type, i32 count, bool queued);
  RuntimeOrder& issue_help_build(u16 unit, u16 target, bool queued);
  RuntimeOrder& issue_repair(u16 unit, u16 target, bool queued);
  RuntimeOrder& issue_reclaim(u16 unit, u16 target, bool queued);
  RuntimeOrder& issue_capture(u16 unit, u16 target, bool queued);
  RuntimeOrder& issue_load(u16 unit, u16 target, bool queued);
  RuntimeOrder& issue_unload(u16 unit, const FixedVec3& point, bool queued);
  RuntimeOrder& issue_guard(u16 unit, u16 target, bool queued);
  RuntimeOrder& issue_stop(u16 unit);

  // --- orders/queues.cpp ---
  void stop_orders(u16 unit);
  i32 queued_build_count(u16 unit, i32 type);
  void change_queued_count(u16 unit, u8 kind, u16 type, i32 delta);
  void queue_factory_build(u16 unit, u16 type, i32 delta);
  bool cancel_queued_order(u16 unit, u8 kind, u16 target, const FixedVec3* point, bool coarse);
  void issue_or_cancel_order(u16 unit, u8 kind, bool queued, u16 target, const FixedVec3* point, i32 value,
                             i32 second_value);

  struct QueuedCommandView {
    u8 kind = 0;
    FixedVec3 point;
    u32 value = 0;  // unit type of orders to build
  };
  using QueuedCommandVisitor = void (*)(void* user, const QueuedCommandView&);
  void visit_primary_queue(u16 unit, QueuedCommandVisitor visitor, void* user) const;

  struct OrderRecordView {
    u8 kind = 0;
    u8 queue_flags = 0, order_flags = 0, class_flags = 0;
    u16 target = 0;
    FixedVec3 point;
    u32 value = 0;  // unit type of orders to build
    i32 count = 0;
    u32 sighting_cell = 0;  // x in the low half, z in the high one
    u32 issue_tick = 0;
  };
  u32 queue_records(u16 unit, bool secondary, std::span<OrderRecordView> out) const;
  void note_order_target_seen(u16 unit, u64 index, i16 cell_x, i16 cell_z);
  u8 primary_order_command_flags(u16 unit) const;
  const data::unit_definitions::UnitDefinition* unit_definition(u16 type) const;
  std::span<const u16> squad_members(u8 player, u32 squad) const;
  void set_unit_squad(u16 unit, i32 squad);
  void destroy_player_units(u8 player);
  bool allied(u8 a, u8 b) const;  // `a` counts `b` as an ally

  // --- land/build-sites.cpp. Facings: 0 south, 1 east, 2 north, 3 west ---
  void keep_unit_rules();
  u8 build_facing(u16 type, u8 facing) const;
  u8 build_facings(u16 type) const;  // a bit for each allowed facing
  u8 build_facing_of_heading(u16 type, u16 heading) const;
  u8 unit_build_facing(const zq::Unit& unit) const;
  std::span<const u8> turned_yard(u16 type, u8 facing) const;
  std::span<const u8> build_yard(u16 type, u8 facing) const;
  std::span<const u8> unit_yard(const Slot& slot);
  bool own_mobile_unit(u16 unit, u8 player) const;
  void set_build_facing(simulation_state::Order& order, u8 facing);
  // 0 when nothing can be built there, else 0x100 and the height to build at.
  u16 building_site(u16 type, i32 column, i32 row, u16 ignored_unit, u8 player, const BuildSiteOptions& options);
  u8 footprint_height(u16 type, i32 column, i32 row, u8 facing);
  u16 feature_word_under(const FixedVec3& point, i16* column = nullptr, i16* row = nullptr) const;
  bool site_clear_for(u16 type, i32 column, i32 row, u16 ignored_unit, u8 mode, u8 facing);

  // --- units/carry.cpp ---
  bool carry_link_accepted(u16 unit, u16 carrier);
  void set_carry_link(u16 unit, u16 carrier, i8 piece, u8 mode);    // carrier 0 sets the unit down
  void apply_carry_link(u16 unit, u16 carrier, i8 piece, u8 mode);  // heard from another machine
  void link_carried_unit(u16 unit, u16 carrier, i8 piece, u8 mode);
  void attachment_local_update(u16 unit, u16 carrier);
  void install_be_carried(u16 unit);
  void finalize_attachment(u16 unit);
  void script_attach_unit(u16 carrier, i32 unit, i32 piece, i32 mode);
  void script_drop_unit(u16 carrier, i32 unit);
  void toggle_activation(u16 unit, u8 bits);
  void toggle_self_destruct(std::span<const u16> units);
  u32 self_destruct_remaining(u16 unit);  // seconds, 0 for a unit that is not told to
  bool selectable(u16 unit);

  // --- orders/saved-orders.cpp ---
  struct SavedOrderTails {
    simulation_state::Order** primary = nullptr;
    simulation_state::Order** secondary = nullptr;
  };
  using SavedOrderVisitor = void (*)(void* user, const data::persist::SavedOrder*, const data::persist::SavedGoal*);
  void visit_saved_orders(u16 unit, SavedOrderVisitor visitor, void* user) const;
  SavedOrderTails saved_order_tails(u16 unit);
  RuntimeOrder& restore_saved_order(u16 unit, const data::persist::SavedOrder& order,
                                    const data::persist::SavedGoal& goal, SavedOrderTails& tails);
  void install_head_goal(u16 unit);

  // --- orders/kickout.cpp ---
  void keep_build_site_kickout();
  bool send_ahead_of_orders(u16 unit, const FixedVec3& point);

  // --- land/movement-maps.cpp ---
  // Where units of one movement class can go.
  struct MovementClassMap final : ground_orders::MovementMapSampler {
    u8 classify_cell(i32 column, i32 row) const override;
    u8 classify_plot(i32 column, i32 row) const override;
    spatial_state::CellClassifier classifier() const;

    Match* owner = nullptr;
    u64 key = 0;
    spatial_state::CellClassifier limits;
    std::optional<ground_orders::MovementMap> map;  // none while the place is free
  };
  struct MapListeners final : spatial_state::Host {
    explicit MapListeners(Match& owner) : match(owner) {}
    void refresh_plot_height_range(spatial_state::PlotPair origin, spatial_state::PlotPair size) override;
    void notify_footprint_changed(spatial_state::PlotPair origin, spatial_state::PlotPair size) override;
    void notify_object_footprint_removed(spatial_state::Unit& unit, u32 previous_stamp) override;
    Match& match;
  };
  void build_movement_maps();
  MovementClassMap* movement_class_map(u64 key);
  const ground_orders::MovementMap* movement_map(u64 key) const;
  void refresh_movement_maps(spatial_state::PlotPair origin, spatial_state::PlotPair size);

  // --- land/effects.cpp ---
  enum class NanoSpray : u8 { build = 0, repair = 1, reclaim = 2 };
  void play_sound_at(const char* name, const FixedVec3& position);
  void play_named_sound_at(const char* event, const FixedVec3& position);
  const formats::gaf::Sequence* weapon_effect_sequence(std::string_view archive, std::string_view sequence);
  const formats::gaf::Sequence* water_effect_sequence(const combat_state::WeaponDefinition& weapon);
  effect_particles::EffectHost effect_host();
  bool loaded_primitives(const formats::objects3d::Model& model, u32 piece,
                         std::vector<effect_particles::PiecePrimitive>& out, i32& count);
  void resolve_effect_sequences();
  void allocate_flash_tiers();
  u32 particle_count() const;
  FixedVec3 nano_nozzle(Slot& builder, const UnitView& target);
  void spray_nano(Slot& builder, const UnitView& target, NanoSpray kind);
  void spray_nano_feature(Slot& builder, i32 column, i32 row, const FeatureDef& feature, bool inward);
  void spawn_light_puff(const FixedVec3& position);
  void projectile_trail_effects(Projectile& projectile, i32 previous_height);
  bool spawn_weapon_explosion(const combat_state::WeaponDefinition& weapon, const FixedVec3& position, bool forced);

  // --- combat/health.cpp ---
  void keep_repair_remainders();
  void kill_unit(u16 unit, DeathKind kind);
  void apply_kill(u16 unit, const KillOutcome& outcome, u16 attacker, u8 attacker_player);  // decided elsewhere
  void link_built_unit(Slot& built, Slot& builder);
  void finish_unit(u16 built, u16 builder);

  // --- land/features.cpp ---
  feature_runtime::FeatureHost feature_host();
  void place_map_features();
  void paint_feature_metal();
  void project_feature_plots(i32 column, i32 row, i32 columns, i32 rows);
  void adopt_plot_metal();
  void project_plot_occupants();
  bool reclaim_feature(zq::Unit& unit, const FixedVec3& position);
  void place_saved_feature(u32 cell, u16 feature, const FixedVec3* position, const feature_runtime::Angles* angles);
  void ignite_saved_feature(i32 column, i32 row);
  void restart_saved_feature_sequence(i32 column, i32 row, bool reclaimed);
  void adopt_feature_defs(std::span<const FeatureDef> definitions);
  void launch_meteor(i32 weapon, const FixedVec3& position, const FixedVec3& velocity, bool share);
  void burn_weapon_blast(i32 weapon, const FixedVec3& position);

  // --- combat/targeting.cpp ---
  UnitView* find_automatic_target(UnitView& unit);
  UnitView* search_automatic_target(UnitView& unit, const combat_state::TargetSearchRequest& request);
  bool weapon_can_reach(u16 source, u16 target, u32 weapon);
  bool issue_automatic_attack(UnitView& unit, UnitView& target);
  bool issue_attack(u16 unit, u16 target, bool forced);
  bool issue_attack_command(u16 unit, u16 target, bool queued, const FixedVec3* point = nullptr);
  RuntimeOrder* issue_attack_ground(u16 unit, const FixedVec3& point, bool queued);
  void retarget_weapon_slot(Slot& slot, u32 weapon);
  void sweep_weapon_targets(u8 player, bool admit_all);
  void refresh_strategic_state(u8 player);

  // --- units/gifts.cpp ---
  void keep_structure_gifts();
  void begin_share_gift();
  void share_gift_unit(u16 unit, u8 player);
  SharedGift end_share_gift();
  void give_due_structure_gifts();
  u32 give_structure_batch(std::span<const StructureGift> gifts);

  // --- match-outcome.cpp. An alliance row holds one byte for each player ---
  using AllianceRow = std::array<u8, player_count>;
  scenario::ConditionHost scenario_condition_host();
  void scenario_unit_destroyed(Slot& slot, DeathKind kind);
  void scenario_unit_captured(Slot& slot);
  void disable_scenario();
  bool move_unit_to_radius_met(scenario::Condition& condition);
  void configure_player_alliances(u8 player, const AllianceRow& row);
  void follow_player_alliances(u8 player);
  void share_mapped_area(u8 from, u8 to);
  void configure_outcomes(u8 player, const AllianceRow& row, bool defeat_applies, bool campaign, bool multiplayer);
  void advance_local_outcome();
  bool respawn_bound() const;
  void respawn_local_commander();
  FixedVec3 respawn_site(u16 type);
  bool respawn_site_clear(u16 type, const FixedVec3& point);
  void become_watcher(PlayerSetupInfo& setup);
  void choose_continue_watching(bool keep);

  // --- combat/damage.cpp ---
  void apply_damage_event(Slot& target, Slot* source, i16 amount, u8 kind, u8 direction);
  void react_to_damage(Slot& target, Slot* source);
  void paralyze(Slot& slot, i32 ticks);
  void capture_unit(Slot& captured, Slot& capturer);
  void transfer_unit(u16 unit, u8 owner, const TransferredUnit* state);

  // --- match-teardown.cpp ---
  void teardown_dead_unit(Slot& slot);
  void teardown_dead_unit(Slot& slot, const KillOutcome& outcome, bool settled_elsewhere = false);
  void spawn_corpse(Slot& slot, u8 level, bool smoke);
  void record_death_statistics(Slot& slot, DeathKind kind, Slot* killer);
  void link_target_observer(RuntimeOrder& order, UnitView* target);
  void unlink_target_observer(RuntimeOrder& order);
  void release_target_observers(UnitView& unit);
  void lose_target(RuntimeOrder& order, UnitView& unit);
  void wake_target_observers(UnitView& unit, u32 bits);
  void release_air_driver(u16 unit);

  // --- Shots: rules/weapons/match-projectiles.cpp, match-detonation.cpp, match-projectile-damage.cpp ---
  void update_projectiles();
  void place_shot(Projectile& record, Slot& shooter, u32 weapon, const weapon_execution::ProjectileLaunch& launch,
                  const FixedVec3& source, const FixedVec3* target, u16 target_unit, i32 intercept, u16 piece);
  void run_fire_scripts(Slot& shooter, u32 weapon, u16 heading, const FixedVec3& source);
  void share_shot(const ShotEvent& event);
  void apply_shot(const ShotEvent& event);  // heard from another machine
  spatial_state::Plot* plot_at(i32 x, i32 z);
  void resolve_projectile_contact(Projectile& record);
  void detonate(Projectile& record, Slot* hit);
  i32 strike_unit(Projectile& record, Slot& target);
  void detonate_area(Projectile& record, const combat_state::WeaponDefinition& definition, const WeaponDef& weapon);
  void explode_unit(Slot& slot, bool self_destruct);
  Slot* projectile_source(const Projectile& record);
  void record_shot_reaction(Slot& shooter, i32 others, i32 own);
  i32 apply_projectile_damage(Projectile& record, Slot& target, f32 scale);

  // --- Economy: rules/economy/match-economy.cpp. Each credit answers what was credited ---
  f32 credit_metal(zq::Unit& unit, f32 amount, const unit_health::IncomeMultipliers* table = nullptr);
  f32 credit_energy(zq::Unit& unit, f32 amount, const unit_health::IncomeMultipliers* table = nullptr);
  void update_player_economy(u8 player);

  // --- Knowledge: rules/sight/match-allied-sight.cpp, match-detection.cpp ---
  void add_allied_sight_state();
  void follow_alliances_in_sight();
  bool owner_allies(const zq::Unit& unit, u8 viewer) const;
  u16 participant_count() const;
  using RadiusVisitor = void (*)(void* user, Slot& slot, i32 distance_squared);
  void for_each_unit_in_radius(const FixedVec3& centre, i32 radius, RadiusVisitor visitor, void* user);
  void scan_contacts();
  void scan_contacts_for(zq::Player& player, bool has_units);
  bool jammer_jams(const zq::Player& viewer, const zq::Unit& jammer) const;
  void refresh_player_knowledge(u8 player);

  // --- Units that other machines move: orders/units/tick-host-movement.cpp ---
  void step_mirrored_movement(u16 unit);
  void refresh_mirrored_height(u16 unit);
  void set_mirrored_air_goal(u16 unit, const air::AirGoal* goal);
  void set_movement_layer(u16 unit, u8 layer);
  void set_movement_layer(Slot& slot, ground_orders::GroundRuntime& runtime, u8 layer);

  // --- dynamics ---
  bool configure_modern_dynamics(const rigid_dynamics::WorldConfig& config, ModernDynamicsMode mode);
  bool supported_physical_type(u16 type) const;
  bool physical_support_available(u16 unit) const;
  u64 modern_configuration_fingerprint() const;
  bool bind_modern_unit(u16 unit);
  void unbind_modern_unit(u16 unit);
  void reset_modern_unit(u16 unit);
  bool complete_physical_tick(TickHost& host);
  bool modern_unit_bound(u16 unit) const;
  std::optional<ModernUnitObservation> modern_unit_observation(u16 unit) const;
  bool apply_modern_weapon_recoil(u16 unit, u16 piece, const WeaponDef& weapon, const FixedVec3& velocity,
                                  const FixedVec3& position);
  std::vector<u8> modern_dynamics_state() const;
  bool restore_modern_dynamics(std::span<const u8> bytes);

  // --- Traces ---
  bool record_trace(const std::string& digest_path, const std::string& unit_path);
  // Everything that can shape what comes; throws when it finds a loose end. A film that is being taken adds the tick
  // of its next frame.
  std::vector<u32> future_state_words(u32 next_film_tick = 0) const;

  // --- Who listens ---
  StatisticsHooks statistics_hooks;
  KillBoardHooks kill_board_hooks;
  DeathHook death_hook;
  RespawnHooks respawn_hooks;
  WatcherHook watcher_hook;
  KeyHook key_hook;
  EventHooks event_hooks;
  KillHook kill_hook;
  SoundHook sound_hook;
  TickHook tick_hook;
  StageHook stage_hook;
  ScenarioHooks scenario_hooks;
  ReplicationHooks replication_hooks;
  AnnouncementHook announcement_hook;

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
  std::unique_ptr<world_environment::WindGenerator> wind_generator;

  // --- One entry for each slot ---
  std::vector<combat_state::UnitWeapons> unit_weapons;
  std::vector<std::unique_ptr<ground_orders::GroundRuntime>> ground_runtimes;  // none for what cannot move
  std::unique_ptr<ground_orders::GroundRuntime> spare_ground_runtime;
  std::vector<air::AirDriver> air_drivers;
  std::vector<air::AirGoal> air_goals;  // of units that other machines move
  std::vector<combat_state::TargetUnit> target_units;

  // --- Map ---
  spatial_state::World spatial_world;
  MapListeners map_listeners{*this};
  bool has_collision_terrain = false;
  bool occupants_projected = false;  // since then, only what changes
  std::vector<u8> plot_metal;
  unit_movement::Terrain terrain;
  i32 gravity = 0;  // as the map gives it
  i32 lava_world = 0;
  std::vector<std::optional<formats::objects3d::UnitTypeBounds>> type_bounds;  // one for each type

  // --- Routes ---
  ground_orders::SearchScheduler search_jobs;
  std::array<MovementClassMap, 32> movement_class_maps;

  // --- Orders ---
  std::vector<std::unique_ptr<RuntimeOrder>> owned_orders;
  std::unique_ptr<RuntimeOrder> refused;
  std::map<u16, RuntimeOrder*> target_observers;  // by the unit that they aim at
  std::array<std::map<i32, std::vector<u16>>, player_count> squads;

  // --- Sight and knowledge ---
  visibility_state::PlayerSightGrid sight_grid;
  std::array<visibility_state::CoverageGrid, player_count> coverage_grids;
  visibility_state::EyeballMemory remembered_sight;
  std::array<detection::Sightings, player_count> sightings;
  std::vector<u16> contact_buffer;
  struct Vicinity {  // reused by every search for targets
    struct Place {
      i16 x = 0, z = 0;  // world units
    };
    i32 tick = 0;
    std::vector<Place> places;  // of all units
    std::vector<u16> sighted, contacts;
  } vicinity;
  std::vector<combat_state::TargetUnit> nearby_scratch;
  std::array<combat_state::StrategicRefreshState, player_count> strategic_refresh;
  std::array<u16, player_count> sweep_cursors{};  // unit at which each player's weapon sweep goes on, 0 none
  std::vector<u8> allied_sight;

  // --- Wind ---
  struct WindSummary {
    bool changed = false;
    u16 heading = 0;
    f32 strength = 0;
  } wind_summary;
  world_environment::WindState wind;
  struct Environment {
    i32 max_wind_speed = 0;
    f32 tidal_strength = 0, wind_ratio = 0;
  };
  std::optional<Environment> environment;

  // --- What rules keep beside the world ---
  RuleState rule_state;
  std::vector<unit_health::RepairRemainder> repair_remainders;  // by repairer
  struct KickoutRecord {
    i16 active = 0, x = 0, z = 0, y = 0;  // whole world units of the last move off a site
  };
  std::vector<KickoutRecord> kickout_records;
  struct UnitRules {
    u8 sea_rule = 0;
    std::vector<i32> reuse_ticks;   // per player and slot: tick from which the slot may be used again
    std::vector<u32> yard_offsets;  // per type: 0, or 1 + where its turned yards begin
    std::vector<u8> turned_yards;   // facings 1, 2, 3 of each type that has them
  } unit_rules;
  std::unique_ptr<StructureGiftState> structure_gifts;

  // --- A recording that plays back ---
  struct ReplayView {
    enum Mode : u8 { none, as_played, all };
    u8 mode = none;
    bool radar_off = false;
  } replay_view;

  // --- Outcome ---
  scenario::Controller scenario;
  scenario::OutcomeState outcome_state;
  i32 outcome = 0;  // 0 none, 1 victory, 2 defeat
  struct AllianceTable {
    AllianceRow row{};
    bool resolved = false;
  };
  std::array<AllianceTable, player_count> alliances;
  scenario::OutcomeView outcome_view;
  struct OutcomeSettings {
    bool configured = false, defeat_applies = false, campaign = false, multiplayer = false;
    bool host_watch = false;  // a defeated host stays, so that the game goes on for the others
    bool finished = false;
  } outcome_settings;
  enum class CommanderPlacement : u8 { none, placing, placed } commander_placement = CommanderPlacement::none;

  // --- Computer players, effects, wrecks ---
  std::shared_ptr<ai::ComputerPlayers> computer_players;
  std::unique_ptr<effect_particles::EffectWorld> effects;
  std::vector<formats::gaf::Sequence> explosion_sequences;  // flashes of three sizes
  bool effect_art_found = false;
  struct Wreck {
    u16 feature = 0;
    FixedVec3 position;
    u16 pitch = 0, heading = 0, roll = 0;
    i32 column = 0, row = 0;
  };
  std::vector<Wreck> wrecks;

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
  void start_wind();
  void start_effects();

  void reach_stage(u32 stage);
  void settle_player(u8 player);
  void publish_wind();

  void make_room(RuntimeOrder& order, bool queued);
  void aim_order(RuntimeOrder& order, u16 target);
  void take_order_back(RuntimeOrder& order);

  bool leave_carrier(zq::Unit& unit);
  void leave_bucket(Slot& slot);
  void enter_bucket(Slot& slot);
};

}  // namespace zq::sim::match_runtime
