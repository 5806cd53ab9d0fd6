// The records of a match that rules, screens, saved games and peers all read: units, players, plots, the world.
#pragma once

#include <cstddef>
#include <span>

#include "base/geometry.h"
#include "base/numbers.h"
#include "data/side-def.h"
#include "sim/match-runtime/unit-ref.h"

namespace zq::sim::feature_runtime {
struct PlacedFeature;
}

namespace zq {

struct UnitDef;
struct WeaponDef;
struct FeatureDef;

constexpr u8 no_player = 10;
constexpr u32 player_count = 10;

// What a consumer of energy or metal is handed to pay with.
struct EconomyDebit {
  f32 requested = 0;
  f32 granted = 0;  // paid at the next settlement
  f32 unpaid = 0;   // above 0 the owner is stalled
};

struct ResourceCredit {
  f32 produced = 0;
};

// One resource of one unit since the last settlement.
struct ResourceBlock : ResourceCredit, EconomyDebit {
  f32 last_produced = 0, last_requested = 0;
};

struct EconomyRecord {
  ResourceBlock energy, metal;
  u32 owner = 0;  // player + 1
};
static_assert(sizeof(EconomyRecord) == 52);

constexpr i16 no_weapon_target = -32768;

// `target_unit` with `target_z` no_weapon_target names a unit, 0 none; any other `target_z` makes the two a
// ground target in whole world units.
struct UnitWeapon {
  UnitRef target() const { return {static_cast<u16>(target_z == no_weapon_target ? target_unit : 0)}; }

  i16 target_unit = 0, target_z = no_weapon_target;
  u32 weapon_type = 0;  // weapon id + 1
  i32 muzzle_offset = 0;
  u16 reload_left = 0;
  i16 aim_heading = 0, aim_pitch = 0;
  u32 aim_ready = 0;
  u8 stockpile = 0;
  u8 weapon_flags = 0;  // `weapon_state`; bits 2-3 hold the slot's number
};

// Bits of `UnitWeapon::weapon_flags`.
namespace weapon_state {
constexpr u8 aim_started = 1, has_weapon = 2, picks_targets = 16;
}
constexpr u32 weapon_slot_count = 3;            // of a unit
constexpr u32 all_weapons = weapon_slot_count;  // where a call takes the number of a weapon slot, 0 to 2

// Who moves the units of a player: `Player::controller`.
namespace controller {
constexpr u8 none = 0, human = 1, computer = 2, remote = 3;  // the last on another machine
}

// Bits of `Unit::state_flags`.
namespace unit_state {
constexpr u32 layer_mask = 0x3, on_ground = 0x1, in_air = 0x2;
constexpr u32 move_rate_shift = 2, move_rate_mask = 3u << move_rate_shift;
constexpr u32 selected = 1u << 4, selectable = 1u << 5;
constexpr u32 cycle_seen = 1u << 6, cycle_current = 1u << 7, cycle_marks = cycle_seen | cycle_current;
constexpr u32 on_radar = 1u << 8, on_sonar = 1u << 9, jammed = 1u << 10, cloak_wanted = 1u << 11, exposed = 1u << 12;
constexpr u32 completed = 1u << 13, dying = 1u << 14, withheld = 1u << 15, moved = 1u << 16, carried_inside = 1u << 17;
constexpr u32 move_order_shift = 18, fire_order_shift = 20, standing_orders = 0xFu << move_order_shift;
constexpr u32 build_page_shown = 1u << 22, build_page_shift = 23;
constexpr u32 overlapped = 1u << 26, wants_plots = 1u << 27;  // another waits for its plots; it waits for some itself
constexpr u32 in_play = 1u << 28, structure = 1u << 29, air_base = 1u << 30, armed = 1u << 31;
}  // namespace unit_state

constexpr u8 keeps_depth_plane = 1;  // bit of `Unit::state_flags2`, for the picture of its model

// What `Unit::move_order` and `Unit::fire_order` answer.
namespace standing_order {
constexpr u32 hold_position = 0, maneuver = 1, roam = 2;
constexpr u32 hold_fire = 0, return_fire = 1, fire_at_will = 2;
}  // namespace standing_order

// Bits of `Unit::activation`.
namespace activation_bit {
constexpr u8 active = 1, armoured = 2, cloaked = 4, building = 8, paralysed = 16;
}

// Bits of `Unit::activation_extra`, which the unit's script sets.
namespace script_mark {
constexpr u8 in_build_stance = 1, busy = 2, yard_open = 4, clears_site = 8;
}

// One for each slot of the unit pool.
struct Unit {
  u16 index = 0;
  u16 type_index = 0;  // 0 = free slot
  u32 def_index = 0;   // type index + 1
  u32 owner_ref = 0;   // player + 1
  u8 player_id = 0;
  u32 has_movement = 0, has_script = 0;
  i32 x = 0, y = 0, z = 0;
  i16 roll = 0;
  u16 heading = 0;
  i16 pitch = 0;
  i16 footprint_x = 0, footprint_z = 0, footprint_width = 0, footprint_depth = 0;  // plots
  i16 mark_x = 0, mark_z = 0;                                                      // sight cell stamped
  u8 event_byte = 0;                                                               // sight level stamped
  u32 state_flags = 0;
  u8 state_flags2 = 0;  // `keeps_depth_plane`
  i16 health = 0;
  u8 health_percent = 0, health_percent_before = 0;
  f32 build_remaining = 0;  // 1 a fresh frame, 0 finished
  f32 build_progress = 0;
  f32 metal_extraction = 0;
  EconomyRecord economy;
  UnitWeapon weapons[weapon_slot_count];
  u16 work_flags = 0;  // what happened to it: `simulation_state::wake`
  u8 activation = 0;
  u8 activation_extra = 0;  // `script_mark`
  u8 short_timer = 0;       // ticks for which the unit counts as under attack
  u32 action_timer = 0;     // ticks for which the unit takes no orders
  u8 death_cause = 0;
  UnitRef last_attacker{};
  u8 last_attacker_player = 0;
  u16 kill_count = 0;
  u32 exposed_until = 0;  // tick until which it cannot cloak
  UnitRef carried_by{}, first_carried{}, next_carried{};
  i8 carried_piece = 0;  // -1: the carrier's origin
  i32 squad = 0;         // -1 none
  i32 sea_occupy = 0;    // 3 submerged
  u16 bob_phase = 0;

  FixedVec3 place() const { return {x, y, z}; }
  void set_place(const FixedVec3& at) {
    x = at.x;
    y = at.y;
    z = at.z;
  }
  bool on_ground() const { return (state_flags & unit_state::layer_mask) == unit_state::on_ground; }
  bool in_air() const { return (state_flags & unit_state::layer_mask) == unit_state::in_air; }
  bool moving() const { return state_flags & unit_state::move_rate_mask; }
  bool finished() const { return build_remaining == 0; }
  u32 move_order() const { return state_flags >> unit_state::move_order_shift & 3; }
  u32 fire_order() const { return state_flags >> unit_state::fire_order_shift & 3; }
};

// Bits of `PlayerSetupInfo::flags`, `options` and `flags2`.
namespace setup_flag {
constexpr u8 host = 1, shares_metal = 1 << 1, shares_energy = 1 << 2, shares_mapping = 1 << 5, shares_radar = 1 << 6;
}
namespace setup_option {
constexpr u16 player_count_mask = 0xF, started = 1 << 4, ready = 1 << 5, watching = 1 << 6, watchers_allowed = 1 << 7;
constexpr u16 mapping = 1 << 8, line_of_sight = 1 << 9, altitude_sight = 1 << 10;
constexpr u16 commander_shift = 11, commander_mask = 3 << commander_shift;
constexpr u16 cheats = 1 << 13, fixed_starts = 1 << 14, closed = 1 << 15;
}  // namespace setup_option
namespace setup_flag2 {
constexpr u16 password = 1, allied_victory = 2, launched = 8;  // the last: by an outside launcher
}

#pragma pack(push, 1)
// What a machine tells about its seat. Travels as it stands: read and write members directly.
struct PlayerSetupInfo {
  char map_name[128] = {};
  char password[11] = {};
  u16 screen_width = 0, screen_height = 0;
  u8 reserved_143 = 0;
  u32 player_id = 0;
  u8 state = 0;  // 0 none, 1 human, 2 computer, 4 blocked
  u8 side = 0;
  u8 colour = 0;
  u8 flags = 0;  // `setup_flag`
  u8 reserved_152 = 0;
  u16 memory = 0;
  u16 options = 0;  // `setup_option`
  u16 flags2 = 0;   // `setup_flag2`
  u16 best_ping = 0;
  u16 energy = 0, metal = 0;  // hundreds
  u16 max_units = 0;
  u8 version_major = 0, version_minor = 0;
  u32 map_hash = 0;
  u8 reserved_173[7] = {};
  u8 recorder_protocol = 0;
  u32 reserved_181 = 0;
};
#pragma pack(pop)
static_assert(sizeof(PlayerSetupInfo) == 185 && offsetof(PlayerSetupInfo, player_id) == 144 &&
              offsetof(PlayerSetupInfo, options) == 155 && offsetof(PlayerSetupInfo, map_hash) == 169 &&
              offsetof(PlayerSetupInfo, recorder_protocol) == 180);

// How a player is connected. Ticks are those of the room's clock, thirty a second of real time.
struct PlayerLink {
  u32 join_tick = 0;
  u32 machine_group = 0;  // 1 the host's machine, 0 none yet
  u32 ping = 0;           // milliseconds
  u32 last_heard_tick = 0;
};

struct Player {
  u32 active = 0;
  u8 controller = 0;  // 0 none, 1 human here, 2 computer here, 3 simulated on another machine
  u8 player_id = 0;   // own number, 10 = none
  i32 network_id = 0;
  u32 setup_index = 0;  // 1-11
  char name[30] = {}, chat_name[30] = {};
  u8 team = 0;  // 5 = none
  u8 allies[11] = {}, allied_by[11] = {};
  u16 first_unit = 0, last_unit = 0;  // its range of the pool, 0 none
  u16 units_owned = 0;
  u32 units_created = 0;
  f32 energy = 0, metal = 0, energy_storage = 0, metal_storage = 0;
  f32 energy_produced = 0, energy_requested = 0, metal_produced = 0, metal_requested = 0;
  f64 energy_produced_total = 0, energy_requested_total = 0, metal_produced_total = 0, metal_requested_total = 0;
  f64 energy_wasted_total = 0, metal_wasted_total = 0;
  f32 start_energy_storage = 0, start_metal_storage = 0;
  u8 start_storage_granted = 0;  // bit 0
  f32 energy_share_threshold = 0, metal_share_threshold = 0;
  u32 staging_block = 0;  // 1-10
  i32 next_settlement_tick = 0;
  i32 win_lose_tick = 0, display_timer = 0;
  u16 kills = 0, losses = 0, commander_kills = 0, commander_losses = 0;
  u8 board_rank = 0, leave_reason = 0;
  i32 sight_width = 0, sight_height = 0;
  PlayerLink link;
};

// Words that stand in `MapPlot::feature` in place of a feature definition.
namespace feature_word {
constexpr u16 last_feature = 65530, outside = 0xFFFC, blocked = 0xFFFD, covered = 0xFFFE, none = 0xFFFF;
}

// One plot of 16 x 16 world units in the map of features.
struct MapPlot {
  UnitRef occupant{}, air_occupant{};
  u8 height = 0, max_height = 0, min_height = 0, metal = 0;
  u16 feature = feature_word::none;
  u16 feature_slot = 0;  // record, damage taken or way back to the anchor plot
  u8 flags = 0;          // bit 0 has a record, bits 3-6 owner
};

// A shot in flight, or a burst that still has shots to come.
// Bits of `Projectile::state`.
namespace shot_state {
constexpr u16 tail_moves = 1 << 0, retired = 1 << 1, second_phase = 1 << 4, guided = 1 << 5;
}

struct Projectile {
  i32 weapon = 0;  // weapon id + 1
  FixedVec3 position{}, origin{}, velocity{}, target{};
  i32 speed = 0, distance = 0;
  i32 launch_tick = 0, expiry_tick = 0;
  u16 heading = 0, pitch = 0;
  u16 state = 0;  // `shot_state`
  i32 created_tick = 0;
  UnitRef target_unit{}, source_unit{};
  i32 intercept = 0;  // number + 1 of the projectile chased
  i16 feature_plot[2] = {};
  u16 ground_height = 0;
  i16 burst_left = 0;
  u16 piece = 0;
  u8 owner = 0;
  u16 number = 0;
};

#pragma pack(push, 1)
// A projectile as saved games and recorders keep it.
struct ProjectileImage {
  i32 weapon, position[3], origin[3], velocity[3], target[3], speed, distance, launch_tick, expiry_tick;
  u16 heading, pitch, state;
  i32 created_tick, target_unit, source_unit, intercept;
  i16 feature_plot[2];
  u16 ground_height;
  i16 burst_left;
  u16 piece;
  u8 owner;
  u16 number;
  u8 spare[4];
};
#pragma pack(pop)
static_assert(sizeof(ProjectileImage) == 107 && offsetof(ProjectileImage, created_tick) == 74 &&
              offsetof(ProjectileImage, source_unit) == 82 && offsetof(ProjectileImage, piece) == 98);

ProjectileImage encode_projectile(const Projectile& projectile);
Projectile decode_projectile(const ProjectileImage& image);

// Bits of `World::game_options`, which words of the console flip.
namespace game_option {
constexpr u16 passphrase_given = 2, selection_boxes = 4, features_take_damage = 8, no_shake = 0x10, clock_shown = 0x40;
constexpr u16 double_shot = 0x80, half_shot = 0x100, full_radar = 0x200, shoot_all = 0x400;
}  // namespace game_option

// Bits of `World::tick_flags`.
namespace game_flag {
constexpr u8 network = 1, launched = 4;
}

// Bits of `World::sight_rules`.
namespace sight_flag {
constexpr u8 mapping = 1, line_of_sight = 2, hides_ground = mapping | line_of_sight, altitude = 4;
constexpr u8 fog_valid = 8;  // the picture of the fog is up to date
}  // namespace sight_flag

constexpr u8 refill_mapped = 4;    // of `World::redraw_flags`: the mapped layer of the radar
constexpr u8 observer_camera = 2;  // of `World::view_mode`
constexpr u32 observer_key = 249;  // while it is held, that camera stays with its unit

// What follows on the death of a commander: `World::commander_rule`.
namespace commander_death {
constexpr i32 game_goes_on = 0, ends_game = 1, deathmatch = 2;
}

struct World {
  i32 game_tick = 0;

  Unit* units = nullptr;
  u32 unit_count = 0;
  u16 units_per_player = 0, unit_slot_total = 0;
  u32 units_ticked = 0;
  UnitDef* unit_defs = nullptr;
  u32 unit_def_count = 0;
  WeaponDef* weapon_defs = nullptr;  // `weapon_type_count` records

  Player players[11];
  PlayerSetupInfo setups[11];  // record n is setups[n - 1]
  EconomyRecord staging_blocks[10];
  SideDef sides[5];
  u32 side_count = 0;
  u8 local_player = 0;    // whose orders
  u8 viewing_player = 0;  // whose view

  i32 width_cells = 0, height_cells = 0;    // plots
  i32 map_width = 0, map_height = 0;        // world units
  i32 scroll_width = 0, scroll_height = 0;  // playable part
  i16 sea_level = 0;
  i32 gravity = 0;  // 16.16 per tick, per tick
  f32 tidal_strength = 0;
  i32 water_damage_on = 0, water_damage = 0;

  MapPlot* plots = nullptr;
  FeatureDef* feature_defs = nullptr;
  u32 feature_def_count = 0, feature_def_total = 0;
  sim::feature_runtime::PlacedFeature* feature_records = nullptr;
  u32 feature_record_count = 0;
  i32 feature_list_active = -1, feature_list_settled = -1, feature_list_free = -1;
  i32 reproduce_cursor = 0;

  Projectile* projectiles = nullptr;  // 300 records
  i32 projectile_count = 0;
  // Whom the player watches. The next shot of a structure is followed in its place, and where it ends a while longer.
  UnitRef followed_unit{};
  u32 followed_projectile = 0;  // number + 1
  FixedVec3 followed_end;
  u16 followed_hold_ticks = 0;

  u8 sight_rules = 0;   // `sight_flag`
  u8 redraw_flags = 0;  // `refill_mapped`
  u8 tick_flags = 0;    // `game_flag`
  u8 view_mode = 0;     // `observer_camera`
  i16 viewpoint_countdown = 0;
  u16 game_options = 0;    // `game_option`
  i32 commander_rule = 0;  // `commander_death`
  // What nobody owns (meteors, damage to features) is decided by another machine, or by a recording.
  bool judged_elsewhere = false;
  i32 ai_difficulty = 0;         // 0-2
  u16 participant_override = 0;  // 0 = count the players
  u16 search_unit_divisor = 0;   // 0 = units_per_player

  i32 wind_x = 0, wind_y = 0, wind_z = 0;
  u32 wind_next_change_tick = 0;
  i32 wind_strength_divisor = 0;
  u16 wind_heading = 0;
  i32 wind_speed = 0;
  f32 wind_strength = 0;
  u8 wind_changed = 0;
  i32 min_wind_speed = 0, max_wind_speed = 0;

  u16 game_speed = 0, speed_setting = 0;
};
using Game = World;

// In play and not about to leave it.
inline bool lives(const Unit& unit) {
  return (unit.state_flags & (unit_state::in_play | unit_state::dying)) == unit_state::in_play;
}

// None when it refers to nobody, or to a place outside the pool.
inline Unit* unit_of(const World& world, UnitRef unit) {
  return unit && unit.index < world.unit_count ? &world.units[unit.index] : nullptr;
}

// None when the unit names no type of the world.
const UnitDef* definition_of(const World& world, const Unit& unit);

// The units of a player, slots ascending; empty when the player has no range inside the pool.
std::span<Unit> player_units(const World& world, const Player& player);

// The plot that carries the feature lying here: this one, or the feature's first. None when that is off the map.
const MapPlot* feature_anchor(const World& world, const MapPlot& plot);

}  // namespace zq
