// Definitions: what the game's text files say of each kind of unit, weapon, feature and way of moving.
#pragma once

#include "base/numbers.h"

namespace zq {

// Speeds and lengths marked 16.16 count 65,536 to the world unit, and speeds are per tick.
// Angles count 65,536 to the turn. "Place + 1" means that 0 is none.

// Bits of UnitDef::unit_flags.
enum UnitFlag : u32 {
  unit_flag_move_order = 0x3,  // standing move order, 0 to 2
  unit_flag_fire_order = 0xC,  // standing fire order, 0 to 2
  unit_flag_init_cloaked = 1u << 4,
  unit_flag_downloadable = 1u << 5,
  unit_flag_builder = 1u << 6,
  unit_flag_zbuffer = 1u << 7,
  unit_flag_stealth = 1u << 8,
  unit_flag_air_base = 1u << 9,
  unit_flag_targeting_upgrade = 1u << 10,
  unit_flag_can_fly = 1u << 11,
  unit_flag_can_hover = 1u << 12,
  unit_flag_immune_to_paralyzer = 1u << 13,
  unit_flag_hide_damage = 1u << 14,
  unit_flag_shoot_me = 1u << 15,
  unit_flag_has_weapons = 1u << 16,
  unit_flag_activate_when_built = 1u << 18,
  unit_flag_floater = 1u << 19,
  unit_flag_upright = 1u << 20,
  unit_flag_amphibious = 1u << 21,
  unit_flag_cruise_above_sea = 1u << 22,  // no key sets it
  unit_flag_available = 1u << 23,         // belongs to the catalogue, may be spawned
  unit_flag_is_feature = 1u << 24,
  unit_flag_no_shadow = 1u << 25,
  unit_flag_digger = 1u << 26,
  unit_flag_hover_attack = 1u << 27,
  unit_flag_kamikaze = 1u << 28,
  unit_flag_build_page_0 = 1u << 31,
};

// Bits of UnitDef::ability_flags.
enum UnitAbility : u32 {
  unit_ability_move_orders = 1u << 0,
  unit_ability_fire_orders = 1u << 1,
  unit_ability_on_off = 1u << 2,
  unit_ability_stop = 1u << 3,
  unit_ability_attack = 1u << 4,
  unit_ability_guard = 1u << 5,
  unit_ability_patrol = 1u << 6,
  unit_ability_move = 1u << 7,
  unit_ability_load = 1u << 8,
  unit_ability_repair = 1u << 9,  // always together with reclaiming
  unit_ability_reclaim = 1u << 10,
  unit_ability_resurrect = 1u << 11,
  unit_ability_capture = 1u << 12,
  unit_ability_cloak = 1u << 13,
  unit_ability_special_attack = 1u << 14,
  unit_ability_show_player_name = 1u << 17,
  unit_ability_commander = 1u << 18,
  unit_ability_not_transportable = 1u << 19,
  unit_ability_countdown = 7u << 20,  // seconds from the order to the self-destruction
};
constexpr u32 unit_ability_countdown_shift = 20;

// The numbers of a kind of unit.
struct UnitStats {
  i32 unit_number = 0;

  u32 max_damage = 0;  // hit points of a whole unit
  u16 heal_time = 0;
  i32 damage_modifier = 0x10000;  // 16.16, of each hit while armoured

  f32 build_cost_energy = 0;
  f32 build_cost_metal = 0;
  i32 build_time = 1;      // work units, at least 1
  i32 worker_time = 0;     // work units per second
  i16 build_distance = 0;  // world units

  i16 footprint_x = 0;  // plots
  i16 footprint_z = 0;
  i32 max_velocity = 0;  // 16.16 per tick
  i32 acceleration = 0;  // 16.16 per tick and tick
  i32 brake_rate = 0;    // the same
  u16 turn_rate = 0;     // angle per tick
  i32 move_rate1 = 0;    // 16.16 per tick: from here on a script hears "MoveRate1"
  i32 move_rate2 = 0;
  i32 bankscale = 0;   // 16.16
  i32 pitchscale = 0;  // 16.16
  i16 cruise_alt = 0;  // world units
  i16 attack_run_length = 0;

  u8 max_slope = 255;
  u8 max_water_slope = 255;
  i16 max_water_depth = 10000;
  i16 min_water_depth = -10000;
  u32 movement_class = 0;  // place + 1 in the table of movement classes
  u8 waterline = 0;
  u16 build_angle = 0;
  u8 bmcode = 0;  // 1 mobile, 0 a structure

  u8 default_mission = 0;         // a kind of order, 0 none
  u16 maneuver_leash_length = 0;  // world units, as all that follow
  i16 kamikaze_distance = 0;
  i16 sight_distance = 0;
  i16 radar_distance = 0;
  i16 sonar_distance = 0;
  i16 radar_distance_jam = 0;
  i16 sonar_distance_jam = 0;
  i16 min_cloak_distance = 0;

  // Energy and metal for each settlement of 30 ticks; a negative use produces.
  f32 energy_make = 0;
  f32 energy_use = 0;
  f32 metal_make = 0;
  f32 extracts_metal = 0;
  f32 wind_generator = 0;
  f32 tidal_generator = 0;
  f32 energy_storage = 0;
  f32 metal_storage = 0;
  f32 cloak_cost = 0;
  f32 cloak_cost_moving = 0;
  u8 makes_metal = 0;
  u8 transport_size = 0;
  u8 transport_capacity = 0;

  u32 weapon[3] = {1, 1, 1};  // weapon id + 1; weapon 0 is no weapon, so 1 is none, and so is 0
  u32 explode_as = 1;         // the same
  u32 self_destruct_as = 1;

  u16 corpse = 0xFFFF;            // feature id, 0xFFFF none
  u32 target_categories[4] = {};  // place + 1 among the categories: bad targets of weapons 1 to 3, never chased
  u32 category_masks[4] = {};     // the same four as place + 1 in the match's list of masks
  u16 sound_category = 0xFFFF;    // place among the sound categories, 0xFFFF none
  i32 unit_limit = -1;            // of each player; -1 none
  u8 gui_page_count = 0;

  // 16.16 box around the standing unit, first from its footprint, then from its model.
  i32 model_height = 0;
  i32 box_min_x = 0, box_min_y = 0, box_min_z = 0;
  i32 box_max_x = 0, box_max_y = 0, box_max_z = 0;
  i32 box_size_x = 0, box_size_y = 0, box_size_z = 0;
  i32 box_radius = 0;  // a third of width plus depth

  u32 unit_flags = 0;
  u32 ability_flags = 5u << unit_ability_countdown_shift;
};

// One record of the table of unit types. Place 0 holds no unit.
struct UnitDef : UnitStats {
  char unit_name[32] = {};    // the key by which all else names the type
  char name[32] = {};         // as players see it
  char object_name[32] = {};  // its model
  char description[64] = {};
  char side[30] = {};
  u16 type_id = 0;  // own place in the table

  const u16* build_list = nullptr;  // type ids that it builds, 0 an empty place; owned by the tables
  i32 build_list_count = 0;
  u32 text_block = 0;  // place + 1 of its longer texts in the tables
};

// Bits of WeaponDef::flags, in the order of their keys.
enum WeaponFlag : u32 {
  weapon_flag_line_of_sight = 1u << 0,
  weapon_flag_ballistic = 1u << 1,
  weapon_flag_shell_weapon = 1u << 2,
  weapon_flag_beam_weapon = 1u << 3,
  weapon_flag_vlaunch = 1u << 4,
  weapon_flag_meteor = 1u << 5,
  weapon_flag_no_radar = 1u << 6,
  weapon_flag_paralyzer = 1u << 7,
  weapon_flag_dropped = 1u << 8,
  weapon_flag_start_smoke = 1u << 9,
  weapon_flag_end_smoke = 1u << 10,
  weapon_flag_sound_trigger = 1u << 11,
  weapon_flag_guidance = 1u << 12,
  weapon_flag_tracks = 1u << 13,
  weapon_flag_units_only = 1u << 14,
  weapon_flag_ground_bounce = 1u << 15,
  weapon_flag_water_weapon = 1u << 16,
  weapon_flag_to_air_weapon = 1u << 17,
  weapon_flag_smoke_trail = 1u << 18,
  weapon_flag_turret = 1u << 19,
  weapon_flag_self_prop = 1u << 20,
  weapon_flag_propeller = 1u << 21,
  weapon_flag_no_explode = 1u << 22,
  weapon_flag_burn_blow = 1u << 23,
  weapon_flag_two_phase = 1u << 24,
  weapon_flag_cruise = 1u << 25,
  weapon_flag_command_fire = 1u << 26,
  weapon_flag_no_auto_range = 1u << 27,
  weapon_flag_stockpile = 1u << 28,
  weapon_flag_targetable = 1u << 29,
  weapon_flag_interceptor = 1u << 30,
};

inline constexpr i32 weapon_type_count = 256;

struct WeaponDef {
  char name[32] = {};
  u8 weapon_id = 0;
  i32 velocity = 0;        // 16.16 per tick
  i32 start_velocity = 0;  // 16.16 per tick
  i32 acceleration = 0;    // 16.16 per tick and tick
  i32 range = 32767;       // world units
  i32 coverage = 0;        // world units
  u16 area_of_effect = 0;  // diameter in world units
  u16 reload_ticks = 0;
  u16 burst_rate_ticks = 0;
  u16 weapon_timer_ticks = 0;
  u16 flight_time_ticks = 0;
  u16 hold_time_ticks = 0;
  u16 duration_ticks = 0;
  u16 random_decay_ticks = 0;
  u16 smoke_delay_ticks = 0;
  i32 shake_duration_ticks = 0;
  i32 shake_magnitude = 0;
  f32 energy_per_shot = 0;
  f32 metal_per_shot = 0;
  f32 edge_effectiveness = 0;  // share of the damage left at the rim of the blast
  u16 turn_rate = 0;           // angle per tick
  u16 burst = 0;               // shots
  u16 spray_angle = 0;
  u16 accuracy = 0;
  u16 tolerance = 0;
  u16 pitch_tolerance = 0;
  f32 min_barrel_angle = -0.19634954f;  // radians, -11.25 degrees
  u8 fire_starter = 0;                  // chance in 100 of setting features on fire
  u8 render_type = 0;
  u8 color = 0;
  u8 color2 = 0;
  u16 default_damage = 0;
  u32 flags = 0;
};

// Bits of FeatureDef::flags.
enum FeatureFlag : u16 {
  feature_flag_sprite = 1u << 0,  // a picture, not a model
  feature_flag_animating = 1u << 1,
  feature_flag_anim_trans = 1u << 2,
  feature_flag_shad_trans = 1u << 3,
  feature_flag_flamable = 1u << 4,
  feature_flag_geothermal = 1u << 5,
  feature_flag_blocking = 1u << 6,
  feature_flag_reclaimable = 1u << 7,
  feature_flag_auto_reclaimable = 1u << 8,
  feature_flag_indestructible = 1u << 9,
  feature_flag_no_display_info = 1u << 10,
  feature_flag_no_draw_under_gray = 1u << 11,
};

struct FeatureDef {
  char name[128] = {};
  char description[20] = {};  // without an end mark when it fills the field
  i16 footprint_x = 0;        // plots
  i16 footprint_z = 0;
  char gaf_file[16] = {};  // the sprite file, or "reuse" when an earlier definition loaded it
  u32 model = 0;           // handle of the model of a feature that is no sprite
  u32 gaf_archive = 0;     // handle of the sprite file that this definition loaded
  u32 seq_name = 0, seq_name_shadow = 0;
  u32 seq_burn = 0, seq_burn_shadow = 0;
  u32 seq_die = 0, seq_die_shadow = 0;
  u32 seq_reclamate = 0, seq_reclamate_shadow = 0;
  u16 anim_frame = 0, anim_timer = 0;
  u8 anim_loop = 0;
  u32 anim_sequence = 0;
  u16 shadow_frame = 0, shadow_timer = 0;
  u8 shadow_loop = 0;
  u32 shadow_sequence = 0;
  i32 burn_weapon = 0;  // weapon id + 1
  i16 spark_time = 0;   // ticks
  i16 damage = 0;       // hit points
  f32 energy = 0;
  f32 metal = 0;
  i16 dead_feature = -1;  // feature ids of what it leaves, -1 nothing
  i16 burnt_feature = -1;
  i16 reclamate_feature = -1;
  u8 height = 0;
  u8 spread_chance = 0;
  u8 reproduce = 0;
  u8 reproduce_area = 0;
  u16 flags = 0;
};

// Where units of one movement class can go.
struct MoveClass {
  i16 footprint_x = 0;  // plots
  i16 footprint_z = 0;
  i16 max_water_depth = 10000;
  i16 min_water_depth = -10000;
  u8 max_slope = 255;
  u8 bad_slope = 127;  // steeper than this is gone round where possible
  u8 max_water_slope = 255;
  u8 bad_water_slope = 127;
};

}  // namespace zq
