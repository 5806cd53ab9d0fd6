// Scenario: what a mission asks of its player, and when a match is won or lost.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::data::persist {
struct Bank;
}

namespace zq::sim::scenario {

// --- Conditions ---

// Up to `victory_timer_runs_out` they win, from there on they lose.
enum class Kind : i32 {
  kill_enemy_commander,
  destroy_all_units,
  kill_all_mobile_units,
  build_unit_type,
  capture_unit_type,
  kill_all_of_type,
  kill_unit_type,
  move_unit_to_radius,
  unit_type_passes_x,
  unit_type_passes_z,
  victory_timer_runs_out,
  commander_killed,
  all_units_killed,
  all_units_killed_of_type,
  unit_type_killed,
  death_timer_runs_out,
  any_unit_passes_x,
  any_unit_passes_z,
};
constexpr u32 kind_count = 18;
constexpr i32 unresolved_point = 0x12345678;  // stands in `point_y` until the ground is known

struct Condition {
  Kind kind = Kind::kill_enemy_commander;
  i32 satisfied = 0;
  i32 celebrated = 0;       // the player has been told
  char unit_type[32] = {};  // empty means any
  i16 type_index = 0;       // looked up on first use
  i32 num_units = 0;
  i32 num_left_to_kill = 0;
  i32 line = 0;  // plots
  u32 timer_ticks = 0;
  i32 point_x = 0, point_y = 0, point_z = 0;
  i32 radius = 0;  // 16.16
};

struct Controller {
  static constexpr i32 slots = 16;
  std::optional<Condition> victory[slots], defeat[slots];
  i32 victory_count = 0, defeat_count = 0;
  i32 enabled = 0;
  bool registered = false;
  i32 rules_version = 0;  // 1 or 2: how victory conditions combine
};

struct Descriptor {
  Kind kind;
  bool defeat;
  std::string_view name;
};

enum class DefinitionError : i32 {
  none,
  name_too_long,
  needs_unit_type,
  missing_comma,
  missing_integer,
  integer_range,
  embedded_nul,
  rules_version,
};

struct DefinitionHost {
  virtual ~DefinitionHost() = default;
  virtual i32 integer(std::string_view key, i32 fallback) = 0;
  virtual std::optional<std::string> text(std::string_view key) = 0;
};

void construct(Controller& controller);
DefinitionError register_conditions(Controller& controller, DefinitionHost& host);
void destroy(Controller& controller);
void disable(Controller& controller);
const Descriptor* descriptor(u32 kind);
const char* definition_error_text(DefinitionError error);

// --- Evaluation ---

enum class GameKind : u8 { campaign = 1, skirmish = 2, multiplayer = 3 };
enum class Event : i32 { unit_destroyed, unit_captured, other };

struct ConditionHost {
  void* context = nullptr;
  void (*condition_met)(void* context) = nullptr;
  bool (*unit_is_mobile)(void* context, const Unit& unit) = nullptr;
  bool (*move_unit_to_radius_met)(void* context, Condition& condition) = nullptr;
};

// One unit of the first player.
struct UnitStatus {
  i16 type = 0;
  u8 state = 0;  // low byte of the state flags, as it will be after the unit's first orders
  f32 build_remaining = 0;
  u32 action_timer = 0;
  bool has_carrier = false;
  u8 carrier_state = 0;  // high byte of the carrier's state flags
};

// What the local player sees of the match.
struct OutcomeView {
  u8 local = 0;
  u16 unit_counts[player_count] = {};
  u8 allied[player_count] = {};
  std::vector<UnitStatus> units;
};

struct QueryContext {
  World& world;
  const OutcomeView& view;
  u32 tick = 0;
  const ConditionHost& host;
};

// Bits of `OutcomeState::flags`.
namespace outcome_flag {
constexpr u16 over = 0x04, shown = 0x10, victory = 0x20, defeat = 0x40;
constexpr u16 counting = 0x4000;  // the last evaluation has reported an outcome, which is not decided yet
}  // namespace outcome_flag

struct OutcomeState {
  i16 countdown = -1;
  u16 flags = 0;
};

enum class Outcome : u8 { none, victory, defeat, respawn, watch };

void dispatch(Controller& controller, Event event, World& world, Unit& unit, const ConditionHost& host);
bool victory_check(Controller& controller, GameKind kind, const QueryContext& query);
bool defeat_check(Controller& controller, GameKind kind, const QueryContext& query);
Outcome advance_outcome(OutcomeState& state, bool campaign, bool victory, bool defeat, bool defeat_counts, bool respawn,
                        bool watch);
Outcome advance_abandoned_outcome(OutcomeState& state, bool deathmatch, i32 connected_participants);

// Whether the condition holds now.
bool evaluate_condition(Condition& condition, const QueryContext& query);
bool condition_result(const Condition& condition);
// Offers one unit inside the circle of a condition that wants a unit there.
void move_unit_to_radius_unit(Condition& condition, const World& world, const Unit& unit, const ConditionHost& host);

// --- Saved games ---

// Null for a kind beyond the last.
const char* condition_record_name(u32 kind);
bool save_condition(const Condition& condition, data::persist::Bank& bank);
bool load_condition(Condition& condition, data::persist::Bank& bank);
bool save_conditions(const Controller& controller, data::persist::Bank& bank, GameKind kind);
bool load_conditions(Controller& controller, data::persist::Bank& bank, GameKind kind);

// --- Participants and the kill board ---

u16 board_score(const Game& game, const Player& player);
// True when the player reached the top.
bool promote_on_kill_board(World& world, Player& player);
i32 connected_participants(const World& world);
i32 computer_participants(const World& world);
bool defeated_player_watches(const World& world);
u8 host_player_index(const World& world);
bool session_cheats_allowed(GameKind kind, const World& world, bool current);

}  // namespace zq::sim::scenario
