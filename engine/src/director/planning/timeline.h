// Timeline: what happened in a match, where and when. Films are planned from it alone.
//
// Places are whole world units.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "base/numbers.h"

namespace zq::media::director {

constexpr u8 most_players = 10, nobody = 255;
constexpr i32 water_cell = 64;  // world units a side

struct WorldPoint {
  i32 x = 0, y = 0, z = 0;  // y is the height
};

struct TimelinePlayer {
  u8 index = 0;
  std::string name;
  u8 side = 0, logo = 0;
  bool watches = false, is_viewer = false;
  bool has_start = false;
  WorldPoint start;  // of its first unit
  u16 allies = 0;    // a bit for each other player
};

struct TimelineUnitType {
  u16 type = 0;
  std::string key;
  bool mobile = false, can_fly = false, builder = false;
  u32 metal_cost = 0, energy_cost = 0;
  i32 max_damage = 0;
  u32 build_distance = 0;
  std::array<u8, 3> weapons{};  // 0: none
};

struct TimelineWeapon {
  u8 id = 0;
  std::string name;
  u32 range = 0, flags = 0;
  i32 area_of_effect = 0, damage = 0, shake = 0;
};

struct TimelineHeader {
  std::string map_name;
  i32 map_width = 0, map_height = 0;
  u32 first_tick = 0, last_tick = 0;
  u8 viewer = nobody;                   // who only looks on
  std::vector<TimelinePlayer> players;  // these three ascending
  std::vector<TimelineUnitType> unit_types;
  std::vector<TimelineWeapon> weapons;
  i32 water_columns = 0, water_rows = 0;
  std::vector<u8> water_percent;  // of each cell of the map's picture, by rows
};

enum class TimelineEventKind : u8 { unit_created, unit_finished, shot_placed, shot_detonated, unit_damaged, unit_died };

namespace event_flag {
constexpr u8 commander = 1, aimed = 2, settled_elsewhere = 4, burst = 8;
}

struct TimelineEvent {
  u32 tick = 0;
  TimelineEventKind kind = TimelineEventKind::unit_created;
  u8 flags = 0;
  u8 player = 0, other_player = nobody;  // owner; attacker or killer
  u8 weapon = 0;
  u8 detail = 0;       // the kind of damage or of death
  u16 unit = 0;        // for shots the one that fires
  u16 other_unit = 0;  // builder, target, attacker or killer
  u16 type = 0;
  i32 amount = 0;           // of damage
  i32 build_remaining = 0;  // 16.16, at its creation
  WorldPoint position, aim;
};

namespace sample_flag {
constexpr u8 visible = 1, cloaked = 2, carried = 4, unfinished = 8;
}

// Of units that move. Structures are known by their events.
struct UnitSample {
  u32 tick = 0;
  u16 unit = 0, type = 0;
  u8 owner = 0, flags = 0;
  u16 heading = 0;
  i32 health = 0;
  WorldPoint position;
};

struct PlayerStats {
  u32 tick = 0;
  u8 player = 0;
  u32 kills = 0, losses = 0, commander_kills = 0, commander_losses = 0, units = 0;
  i32 metal = 0, energy = 0;
};

struct ReplayVerdict {
  bool finished = false, clean = false, paced = false, units_differ = false;
  u32 errors = 0;
  u32 failed_tick = 0;  // 0: it has not failed
  std::string last_error;
};

struct Timeline {
  TimelineHeader header;
  std::vector<TimelineEvent> events;  // these three by tick
  std::vector<UnitSample> samples;
  std::vector<PlayerStats> player_stats;
  ReplayVerdict verdict;
  u32 end_tick = 0;  // the first after what can be filmed
};

}  // namespace zq::media::director
