// Computer players: what they know, what they build, and what their squads do.
#pragma once

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"
#include "data/match-rules-view.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::combat_state {
// Declares the state of computer players and the functions that work on it. ComputerPlayers holds
// the unit types and the texts shared by all, and one ComputerPlayer for each player, with tasks,
// knowledge, grids and metal spots. The functions reach the match through ComputerHost, a table of
// callbacks, and change it through the same table. Knowledge is rebuilt in passes and then read by
// the scores that decide what to build, while profiles set its weights and limits.
struct StrategicScores;
}
namespace zq::sim::detection {
struct Sightings;
}
namespace zq::sim::match_runtime {
class Match;
}

namespace zq::sim::ai {

using match_runtime::Match;

// Units and types are called by number, positions are 16.16.
struct ComputerHost {
  // Handed back unchanged as the first argument of every callback.
  void* user = nullptr;
  World* world = nullptr;
  i32 difficulty = 0;
  i32 map_width = 0, map_height = 0;  // plots

  // Callers count on a result below the bound: it serves as an index and is compared with scores
  // to settle odds.
  u32 (*host_random)(void* user, u32 bound) = nullptr;
  u32 (*host_squad_size)(void* user, u8 player, u32 squad) = nullptr;
  u16 (*host_squad_member)(void* user, u8 player, u32 squad, u32 i) = nullptr;
  // Squad 0 takes a unit out of its group; a takeover does so with all units of the player.
  void (*host_set_squad)(void* user, u16 unit, u32 squad) = nullptr;
  bool (*host_allied)(void* user, u8 a, u8 b) = nullptr;
  bool (*host_primary_order)(void* user, u16 unit, u8& queue_flags, u8& order_flags) = nullptr;
  bool (*host_secondary_order)(void* user, u16 unit) = nullptr;
  bool (*host_unit_visible)(void* user, u8 player, u16 unit) = nullptr;
  // May return null, and the type then scores 0 and isn't built.
  const combat_state::StrategicScores* (*host_strengths)(void* user, u8 player, u16 type) = nullptr;
  bool (*host_allows)(void* user, u8 player, u16 type) = nullptr;  // one more of them
  // Asked for sites on the build grid.
  bool (*host_site_clear)(void* user, u8 player, u16 type, i32 column, i32 row) = nullptr;
  // Asked for sites at metal spots, without regard to the player.
  bool (*host_building_site)(void* user, u16 type, i32 column, i32 row) = nullptr;
  // Metal of a single plot; a site is worth the sum over its footprint.
  u8 (*host_cell_metal)(void* user, i32 column, i32 row) = nullptr;
  // May stay null: the list of metal spots is then empty.
  bool (*host_metal_feature)(void* user, i32 column, i32 row) = nullptr;

  // Also sets the odds that an extractor looks for a deposit: the higher it is, the more often any
  // ground will do.
  u8 base_plot_metal = 0;  // of a plot without a deposit

  bool (*host_order_move)(void* user, u16 unit, const FixedVec3& position, bool queue) = nullptr;
  bool (*host_order_patrol)(void* user, u16 unit, const FixedVec3& position, bool queue) = nullptr;
  // Hands out a test, so that one question to the host serves for many units.
  std::function<bool(const Unit&)> (*host_whom_it_reaches)(void* user, u16 unit) = nullptr;
  bool (*host_order_attack)(void* user, u16 unit, u16 target) = nullptr;
  bool (*host_order_build)(void* user, u16 unit, u16 type, const FixedVec3& position) = nullptr;
  bool (*host_order_factory)(void* user, u16 unit, u16 type, i32 count) = nullptr;
  void (*host_set_active)(void* user, u16 unit, bool on) = nullptr;
  bool (*host_point_visible)(void* user, u8 player, const FixedVec3& position) = nullptr;
  const detection::Sightings* (*host_sightings)(void* user, u8 player) = nullptr;
  bool (*host_weapon_reaches)(void* user, u16 unit, const FixedVec3& position) = nullptr;
  bool (*host_order_attack_point)(void* user, u16 unit, const FixedVec3& position) = nullptr;
};

// A unit type as computer players look at it.
struct ComputerType {
  // Both have to end in a zero byte: the sides of builder and building are compared as C strings,
  // and 31 letters are the most a name can hold.
  char unit_name[32] = {}, side[32] = {};
  char categories[256] = {};  // parted by single blanks
  char weight_text[64] = {}, limit_text[64] = {};
  u32 unit_flags = 0, ability_flags = 0;
  u8 bmcode = 0;  // 0 for a structure
  u8 makes_metal = 0;
  // A negative minimum selects grid_a, any other value grid_b.
  i16 min_water_depth = 0, max_water_depth = 0;
  f32 energy_use = 0;
  i16 footprint_x = 0, footprint_z = 0;  // plots
  f32 extracts_metal = 0;
  bool builder = false;
  // In the order of the build list. A type listed twice gets two chances.
  std::vector<u16> can_build;
};

// Sums of position times threat over one pass, in world units. Start each pass with a fresh one,
// or the units of the last pass shift the base.
struct KnowledgeTally {
  f32 x = 0, y = 0, z = 0, weight = 0;
};

// One entry for each type in every table.
struct ComputerKnowledge {
  // Complete units of each type. Set to zero by computer_knowledge_clear, then raised by one for
  // each counted unit.
  std::vector<i16> owned;  // complete units
  // From 0 for a mobile unit that can't build to 60 for a structure that can. It weighs own units
  // for the base and sighted units for danger.
  std::vector<u8> threat;
  std::vector<u8> build_weight;  // percent
  std::vector<i32> weight_set;   // 1 once a profile named this very type
  // A limit of 0 forbids the type altogether, since owning none already reaches it.
  std::vector<i32> limit;        // -1 none
  std::vector<i32> limit_set;
  i32 builders = 0;
  // Centre of the player's units weighted by threat, 16.16. The search for building sites leans
  // towards it.
  FixedVec3 base;
};

enum class TaskKind : u8 { none, factories, attack_group, follow, builders, idle, patrol, bombardment };

// One entry of a player's list of duties. The kind tells which of the fields below matter; the
// points and best_weight belong to the bombardment.
struct ComputerTask {
  TaskKind kind = TaskKind::none;
  u32 squad = 0;
  u32 next_due = 0;
  i32 minimum_group = 0, wave_size = 0, spread = 0, other_squad = 0;
  bool attacking = false;
  FixedVec3 best_point, probe_point, step;  // of the bombardment
  i32 best_weight = 0;
};

struct BuildGrid {
  // Spacing and offset are in plots and drawn at random for each player, so that bases don't all
  // line up alike.
  i16 spacing_x = 0, spacing_z = 0, offset_x = 0, offset_z = 0;
  // Plots kept free between neighbouring buildings, taken out of the room for random shifts.
  i32 margin = 0;
};

struct MetalSpot {
  i16 column = 0, row = 0;
};

struct ComputerPlayer {
  bool active = false;
  u8 player = 0;
  i32 sort_countdown = 0;
  u32 hold_builds_until = 0;  // for builders that can capture
  ComputerTask tasks[10];
  ComputerKnowledge knowledge;
  // Grows by 160 with each try to place a building, up to the size of the map, and falls back to 0
  // once a site is found.
  i32 search_radius = 0;  // world units
  BuildGrid grid_a, grid_b;
  // Gathered row by row when the player begins; an entry isn't removed when something is built on
  // it.
  std::vector<MetalSpot> metal_spots;
};

struct ComputerPlayers {
  std::vector<ComputerType> types;  // by unit type; 0 is left empty
  // Longest build list that is kept. Entries beyond it are dropped.
  i32 build_list_entries = 30;
  // Lifts the limit above to 1024 entries.
  bool build_list_overflow = false;
  data::match_rules::MatchRulesView rules;
  ComputerPlayer players[player_count];
  bool initialized = false;
  bool no_downloadable_types = false;
  bool plan = false;  // while a profile is applied: its lines count
  // The side data holds the CANBUILD lists, which are parsed when the players are initialized.
  std::string profile, side_data;
};

// --- The match's side ---

ComputerHost match_computer_host(Match& match);
// Made on first use.
ComputerPlayers& match_computer_players(Match& match);
bool configure_match_computer_players(Match& match, std::string_view profile, std::string_view side_data,
                                      bool no_downloadable_types);
bool reload_match_computer_profiles(Match& match, std::string_view profile);
void prepare_match_computer_players(Match& match);
void tick_match_computer_orders(Match& match, u8 player);
void hold_capturer_builds(Match& match, u8 player, u32 until_tick);
void write_match_computer_report(Match& match, u8 player, const char* map_file, const char* profile_file,
                                 std::FILE* file);

bool computer_players_configure(ComputerPlayers& players, std::string_view profile, std::string_view side_data);
bool computer_players_reload_profile(ComputerPlayers& players, std::string_view profile);
bool computer_players_reserve_types(ComputerPlayers& players, u32 count);
void computer_players_release(ComputerPlayers& players);
void computer_write_report(ComputerPlayers& players, const ComputerHost& host, u8 player, const char* map_file,
                           const char* profile_file, std::FILE* file);

// --- Profiles, knowledge, building ---

bool computer_players_initialize(ComputerPlayers& players, const ComputerHost& host);
// From a human, while the match runs.
void computer_player_take_over(ComputerPlayers& players, const ComputerHost& host, u8 player);
// Null for type 0 and for numbers beyond the table, so callers can pass the type of an empty unit
// slot.
const ComputerType* computer_type(const ComputerPlayers& players, u16 type);

// Needs the tables of every active player in their full size, so it comes after they are reset.
void apply_profile(ComputerPlayers& players, const ComputerHost& host);
// Forgets what an earlier profile said.
void reset_computer_profiles(ComputerPlayers& players, const ComputerHost& host);
void computer_profile_apply(ComputerPlayers& players, const ComputerHost& host, std::string_view text);
void computer_apply_weight(ComputerPlayers& players, ComputerPlayer& player, std::string_view pattern, f32 factor);
void computer_apply_limit(ComputerPlayers& players, ComputerPlayer& player, std::string_view pattern, i32 limit);

// Null for a player that isn't active as a computer player.
ComputerKnowledge* computer_player_knowledge(ComputerPlayers& players, u8 player);
// Begins a pass: clear, then count each unit, then settle the tally. Weights, limits and the base
// stay as they are.
void computer_knowledge_clear(ComputerKnowledge& knowledge);
void computer_knowledge_count(const ComputerPlayers& players, ComputerKnowledge& knowledge, const Unit& unit,
                              KnowledgeTally& tally);
void computer_knowledge_settle(ComputerKnowledge& knowledge, const KnowledgeTally& tally);
i32 computer_sighted_weight(const ComputerPlayers& players, const ComputerKnowledge& knowledge,
                            const detection::Sightings* sightings, const World& world, const FixedVec3& point,
                            i32 radius);

// 0 means not to build it now, be it for lack of stock, a limit, or low worth.
i32 computer_build_score(const ComputerPlayers& players, const ComputerHost& host, u8 player, u16 type);
// Returns 0 if nothing is worth building. Draws random numbers, so two calls may differ.
u16 computer_pick_build(const ComputerPlayers& players, const ComputerHost& host, u8 player, const Unit& builder);
// Changes the player even when it fails, as the search widens for the next call. The position is
// written only on success.
bool computer_place_build(const ComputerPlayers& players, const ComputerHost& host, ComputerPlayer& player,
                          const FixedVec3& builder, u16 type, FixedVec3& position);
i32 truncate_to_int32(f64 value);

// --- Orders ---

enum class SquadOrder : u8 { move = 0, patrol = 1, attack = 2 };

void computer_player_create(ComputerPlayer& player, u8 index, const World& world,
                            const data::match_rules::MatchRulesView& rules);
void computer_player_tick_orders(ComputerPlayers& players, const ComputerHost& host, u8 player);
u32 computer_sort_squad(const Unit& unit, const ComputerType& type, bool squad_assignment);
void order_squad(const ComputerHost& host, const ComputerPlayer& player, u32 squad, SquadOrder order, bool queue,
                 u16 target, const FixedVec3& point);
bool squad_centroid(const ComputerHost& host, const ComputerPlayer& player, u32 squad, FixedVec3& point);
Unit* nearest_enemy(const ComputerPlayers& players, const ComputerHost& host, const ComputerPlayer& player,
                    const ComputerTask& task, const FixedVec3& point);

}  // namespace zq::sim::ai
