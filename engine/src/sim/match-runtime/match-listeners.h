// Listeners: who is told what happens in a match. `user` comes first in every call.
#pragma once

#include <array>

#include "data/unit-announcements.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::feature_runtime {
enum class FeatureChange : u8;
}
namespace zq::sim::unit_health {
struct HealthEvent;
}
namespace zq::sim::unit_spawn {
struct Slot;
}

namespace zq::sim::match_runtime {

class Match;
struct ShotEvent;

enum class ShotSource : u8 { unit, burst, free };

struct EventHooks {
  void* user = nullptr;
  void (*unit_created)(void* user, zq::World&, u16 unit) = nullptr;
  void (*unit_finished)(void* user, zq::World&, u16 unit, u16 builder) = nullptr;
  void (*shot_placed)(void* user, zq::World&, Projectile&, ShotSource, const FixedVec3* aim, u16 target) = nullptr;
  void (*shot_detonated)(void* user, zq::World&, Projectile&, unit_spawn::Slot* hit) = nullptr;
  void (*unit_damaged)(void* user, zq::World&, u16 unit, u16 source, i16 amount, u8 kind) = nullptr;
  void (*unit_died)(void* user, zq::World&, u16 unit, const KillOutcome&, bool settled_elsewhere) = nullptr;
};

// What other machines must hear of.
struct ReplicationHooks {
  void* user = nullptr;
  void (*local_player_ticked)(void* user, Player&) = nullptr;
  void (*unit_created)(void* user, u16 unit) = nullptr;
  void (*unit_flags_changed)(void* user, u16 unit, u8 flags) = nullptr;
  void (*player_status_changed)(void* user) = nullptr;
  u64 (*health_route)(void* user, u16 unit) = nullptr;
  void (*health_shared)(void* user, u64 route, const unit_health::HealthEvent&) = nullptr;
  void (*script_started)(void* user, u16 unit, i32 script, u8 count, const std::array<i32, 4>& arguments) = nullptr;
  void (*shot_fired)(void* user, const ShotEvent&) = nullptr;
  void (*unit_killed)(void* user, u16 unit, const KillOutcome&) = nullptr;
  bool (*feature_hit)(void* user, u8 weapon, i32 column, i32 row) = nullptr;  // true spares the feature here
  void (*feature_changed)(void* user, feature_runtime::FeatureChange, i32 column, i32 row, u16 unit) = nullptr;
  void (*shot_intercepted)(void* user, Projectile& interceptor, Projectile& target) = nullptr;
  void (*carry_link_changed)(void* user, u16 unit, u16 carrier, i8 piece, u8 mode) = nullptr;
  void (*unit_finished)(void* user, u16 unit, u16 builder) = nullptr;
  void (*unit_transferred)(void* user, u16 unit, u8 owner) = nullptr;
  bool (*unit_promised)(void* user, u16 unit, u8 owner) = nullptr;  // another than this owner may still take it
  void (*commander_placed)(void* user) = nullptr;
  // A builder here has paid for `progress` (1 is the whole) of another machine's frame.
  void (*build_helped)(void* user, u16 unit, u16 builder, f32 progress) = nullptr;
};

struct StatisticsHooks {
  void* user = nullptr;
  void (*unit_hit)(void* user, u8 source_player, u8 target_player) = nullptr;
  void (*unit_killed)(void* user, u8 attacker) = nullptr;
};

struct KillBoardHooks {
  void* user = nullptr;
  void (*lead_changed)(void* user, u8 attacker, i32 score) = nullptr;
  void (*kill_counted)(void* user, u8 attacker, u8 owner) = nullptr;
};

struct DeathHook {
  void* user = nullptr;
  void (*player_without_units)(void* user, u8 player) = nullptr;
};

struct RespawnHooks {
  void* user = nullptr;
  void (*respawned)(void* user) = nullptr;
  void (*view_changed)(void* user) = nullptr;
};

// Why a player who has lost goes on watching.
enum class WatchNotice : u8 {
  ask = 0,                          // no computer player takes part
  computers_need_this_machine = 1,  // and another human still plays
  quiet = 2,                        // computers, and no other human
  host_stays = 3,                   // so that the game goes on for the others
};

struct WatcherHook {
  void* user = nullptr;
  void (*watches)(void* user, WatchNotice) = nullptr;
};

struct KeyHook {
  void* user = nullptr;
  bool (*held)(void* user, u32 key) = nullptr;
};

struct KillHook {
  void* user = nullptr;
  void (*side_lost)(void* user) = nullptr;
};

// A sound at a place of the map, as the view hears it.
struct PointSound {
  FixedVec3 position;
  i32 volume = -585;
  bool positional = false;
  i32 dx = 0;  // from the middle of the view, world units
  i32 word = 0;
  i32 dy = 0;  // on the screen, positive above
  f32 view_size = 0, map_size = 0;
};

// The part of the map that the view shows.
struct HeardArea {
  i32 x = 0, z = 0;           // its corner, world units
  i32 width = 0, height = 0;  // plots
};

struct SoundHook {
  void* user = nullptr;
  bool (*positional)(void* user, const char* name) = nullptr;
  void (*play)(void* user, const char* name, const PointSound&, Match&) = nullptr;
  HeardArea (*heard_area)(void* user) = nullptr;
};

struct SelectionHook {
  void* user = nullptr;
  void (*unit_left)(void* user) = nullptr;    // it was selected, and its carrier holds it now
  void (*select_next)(void* user) = nullptr;  // for one who only watches
  void (*follow_next)(void* user, bool backward) = nullptr;
};

struct TickHook {
  void* user = nullptr;
  void (*ticked)(void* user) = nullptr;
};

struct StageHook {
  void* user = nullptr;
  void (*reached)(void* user, u32 stage) = nullptr;
};

struct ScenarioHooks {
  void* user = nullptr;
  void (*condition_met)(void* user, const char* text) = nullptr;
  const char* (*sound_name)(void* user, const char* event, const FixedVec3& position) = nullptr;
};

struct AnnouncementHook {
  void* user = nullptr;
  void (*announce)(void* user, unit_spawn::Slot&, data::UnitAnnouncementCategory event, const char* caption) = nullptr;
};

// An empty place is passed over.
struct Listeners {
  StatisticsHooks statistics_hooks;
  KillBoardHooks kill_board_hooks;
  DeathHook death_hook;
  RespawnHooks respawn_hooks;
  WatcherHook watcher_hook;
  KeyHook key_hook;
  EventHooks event_hooks;
  KillHook kill_hook;
  SoundHook sound_hook;
  SelectionHook selection_hook;
  TickHook tick_hook;
  StageHook stage_hook;
  ScenarioHooks scenario_hooks;
  ReplicationHooks replication_hooks;
  AnnouncementHook announcement_hook;
};

}  // namespace zq::sim::match_runtime
