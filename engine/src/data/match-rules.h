// Rules of a match: where a mod departs from the rules of the game.
#pragma once

#include <cstddef>

#include "base/numbers.h"
#include "data/limits.h"
#include "data/match-rules-view.h"

namespace zq::data::match_rules {

// Each entry is off unless the mod names it. A u8 that is no count is the place of a word among
// the entry's words; the first word is the game's own behaviour.
struct Rule {
  bool on = false;
  bool operator==(const Rule&) const = default;
};

// --- Computer players ---
struct AiIncomeMultipliers {
  bool on = false;
  f64 production[3] = {0.5, 0.7, 1.0};  // by difficulty
  f64 reclaim[3] = {0.5, 0.7, 1.0};
};
struct AiFactoryTickFilter {
  bool on = false;
  bool skip_busy_background_queue = false;
  u8 power_toggle = 0;
};
struct AiBuilderWithholdThreshold {
  bool on = false;
  i32 builders = 5;
};
struct AiAttackWaveSize {
  bool on = false;
  i32 units = 6;
};
struct AiPatrolGroupSize {
  bool on = false;
  i32 units = 5;
};
struct AiSquadAssignment {
  bool on = false;
  u8 rules = 0;
};
struct AiNearestEnemyFilter {
  bool on = false;
  u8 rules = 0;
};
struct AiRules {
  AiIncomeMultipliers ai_income_multipliers;
  AiDifficultyNames ai_difficulty_names;
  Rule ai_squad5_factory_tick;
  AiFactoryTickFilter ai_factory_tick_filter;
  AiBuilderWithholdThreshold ai_builder_withhold_threshold;
  Rule ai_commander_keeps_orders_when_damaged;
  AiAttackWaveSize ai_attack_wave_size;
  AiPatrolGroupSize ai_patrol_group_size;
  Rule ai_patrol_null_enemy_skip;
  AiSquadAssignment ai_squad_assignment;
  AiNearestEnemyFilter ai_nearest_enemy_filter;
};

// --- Orders, aircraft, weapons ---
enum class WeaponOccupy : u8 { slots_0_and_2, ordered_slot_first_stage, ordered_slot_both_stages };
struct OrdersSelectiveWeaponOccupy {
  bool on = false;
  u8 attack = 0;    // a WeaponOccupy
  u8 suppress = 0;  // 0 all slots, 1 slot 2
};
enum BusyState : u8 { busy_nanolathe, busy_help_build, busy_capture, busy_reclaim_unit, busy_repair, busy_state_count };
struct OrdersWeaponsFreeWhileBusy {
  bool on = false;
  bool states[busy_state_count] = {};
};
struct OrdersBuildSiteKickout {
  bool on = false;
  bool place_over_own_units = false;
  bool kickout = false;
  i32 retry_limit = 10;
};
struct OrdersConPatrolGuardOptions {
  bool on = false;
  u8 patrol[3] = {1, 1, 1};  // by standing move order: 0 reclaims only, 1 both, 2 assists only
  u8 guard[3] = {1, 1, 1};   // by standing move order: 0 stay, 1 base, 2 scatter
  bool guard_hook = false;
};
struct AirNoRepairRetreatFlag {
  bool on = false;
  u8 flag = 0;  // 1 "cantbetransported"
};
struct AirGunshipsHoverToStrafe {
  bool on = false;
  bool attack_ground = false;
  bool guard_engagements = false;
};
struct WeaponsTimedShellDetonation {
  bool on = false;
  u8 rule = 0;  // 0 "burnblow", 1 "not-noautorange"
};

// --- Repair, veterans, economy, sight ---
struct RepairRate {
  bool on = false;
  u8 mode = 0;  // 0, 1, or 2 exact with remainders
};
struct RepairHealtimeSelfHeal {
  bool on = false;
  bool skip_under_construction = false;
  u8 cadence = 0;  // 0 every 8 ticks, 1 by the bits of the heal time
  i32 work_multiplier = 1;
};
struct VeterancyModel {
  bool on = false;
  u8 level_source = 0;  // 0 a level for each 5 kills, 1 thresholds
  i32 default_thresholds[veterancy_threshold_limit] = {5, 10, 15, 20, 25};
  u16 threshold_count = 5;
  i32 damage_taken_per_level = 4;
  i32 damage_dealt_per_level = 6;
  i32 reload_per_level = 6;
  i32 damage_taken_cap = 5;
  i32 damage_dealt_cap = 5;
  bool damage_dealt_capped = true;
  i32 reload_cap = 5;
  u8 lead_after = 0;  // 0 more than 5 kills, 1 the first threshold
  i32 accuracy_rate_default = 12;
  u8 capture_level = 0;  // 0 a level for each 5 kills, 1 extended
};
struct EconomyDeterministicWind {
  bool on = false;
  u8 rng = 0;  // 0 local, 1 the same on all machines, from the host's id
};
struct IntelAlliedJammersIgnored {
  bool on = false;
  bool view_switch_branch = false;
};

// --- Setting a match up, teams, sharing ---
struct SetupTeamStartPositions {
  bool on = false;
  u8 mode = 0;
};
struct SetupMapScriptedUnits {
  bool on = false;
  bool timed_spawns = false;
  bool auto_neutral_ai = false;
};
struct SetupAiPlayerNameFormat {
  bool on = false;
  char format[129] = "AI:%s";
};
struct SetupCommanderWarp {
  bool on = false;
  bool available = false;
};
struct SetupRecorderPrebuiltBase {
  bool on = false;
  bool available = false;
};
struct TeamsTeamNumberAlliances {
  bool on = false;
  bool bit7_keeps_alliances = false;
  u8 lobby_rebroadcast = 0;
};
struct SharingStructureGiftRateLimit {
  bool on = false;
  i32 window_ticks = 900;
  i32 immediate_max = 10;
  i32 defer_ticks = 900;
};
struct SharingRecorderTakeGive {
  bool on = false;
  bool available = false;
};

// --- Units, console ---
struct UnitsIdReuseDelay {
  bool on = false;
  i32 ticks = 0;
};
struct UnitsWaterStateRules {
  bool on = false;
  u8 rules = 0;  // 1 the revised order of water states
  bool start_submerged = false;
};
struct ConsoleAtmAmount {
  bool on = false;
  f64 amount = 1000.0;
};
struct ConsoleGameSpeedRange {
  bool on = false;
  i32 min = 1;
  i32 max = 20;
  bool syncon = false;
};

// Unit values that a mod's scripts may ask for beside the game's own.
enum class ScriptExtensionKind : u8 {
  none,
  kills_x100,
  min_id,
  max_id,
  my_id,
  owner_of,
  build_percent_left_of,
  allied_with,
  is_local,
};
struct ScriptExtension {
  i16 code = 0;
  ScriptExtensionKind kind = ScriptExtensionKind::none;
};
constexpr std::size_t script_extension_limit = 32;

struct MatchRules : AiRules {
  OrdersSelectiveWeaponOccupy orders_selective_weapon_occupy;
  OrdersWeaponsFreeWhileBusy orders_weapons_free_while_busy;
  Rule orders_repairing_state_target_activity;
  Rule orders_reclaim_command_any_unit;
  Rule orders_resurrector_reclaims_features;
  OrdersBuildSiteKickout orders_build_site_kickout;
  OrdersConPatrolGuardOptions orders_con_patrol_guard_options;
  AirNoRepairRetreatFlag air_no_repair_retreat_flag;
  Rule air_guard_respects_hold_position;
  AirGunshipsHoverToStrafe air_gunships_hover_to_strafe;
  Rule weapons_retarget_out_of_range;
  Rule weapons_high_arc_ballistic;
  WeaponsTimedShellDetonation weapons_timed_shell_detonation;
  Rule weapons_vlaunch_before_turret;
  RepairRate repair_rate;
  RepairHealtimeSelfHeal repair_healtime_self_heal;
  VeterancyModel veterancy_model;
  EconomyDeterministicWind economy_deterministic_wind;
  Rule economy_stats_exclude_shared_income;
  Rule intel_allied_los_sharing;
  IntelAlliedJammersIgnored intel_allied_jammers_ignored;
  SetupTeamStartPositions setup_team_start_positions;
  SetupMapScriptedUnits setup_map_scripted_units;
  Rule setup_allow_start_with_ai;
  Rule setup_multiple_local_ai;
  SetupAiPlayerNameFormat setup_ai_player_name_format;
  SetupCommanderWarp setup_commander_warp;
  SetupRecorderPrebuiltBase setup_recorder_prebuilt_base;
  TeamsTeamNumberAlliances teams_team_number_alliances;
  Rule teams_allied_victory_kept;
  Rule teams_alliance_menu_all_game_types;
  SharingStructureGiftRateLimit sharing_structure_gift_rate_limit;
  Rule sharing_take_requires_live_commander;
  SharingRecorderTakeGive sharing_recorder_take_give;
  UnitsIdReuseDelay units_id_reuse_delay;
  Rule units_ignore_null_death_record;
  Rule units_skip_empty_yardmap;
  UnitsWaterStateRules units_water_state_rules;
  Rule units_placement_by_builder;
  Rule units_mobile_unit_yardmap;
  Rule units_build_rotation;
  Rule units_init_cloaked_after_build;
  Rule console_ai_control_cheat_group;
  Rule console_lostype_cheat_group;
  ConsoleAtmAmount console_atm_amount;
  Rule console_key_remaps;
  ConsoleGameSpeedRange console_game_speed_range;

  ScriptExtension get[script_extension_limit];  // values that scripts may read
  ScriptExtension set[script_extension_limit];  // values that scripts may write
  u8 get_count = 0;
  u8 set_count = 0;
  bool safe_fidelity = false;

  limits::BuildListEntries build_list_entries;  // computer players read it with their other rules
};

inline const AiRules& MatchRulesView::ai() const { return rules(); }

}  // namespace zq::data::match_rules
