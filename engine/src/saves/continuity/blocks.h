// Blocks of continuity: each is written from a match, and read and checked whole without one.
#pragma once

#include <functional>
#include <span>
#include <stdexcept>
#include <vector>

#include "data/persist/byte-stream.h"
#include "saves/continuity.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::data::persist::continuity {

using Bytes = std::span<const u8>;
using sim::match_runtime::Match;

constexpr u32 longest_map_side = 4096;  // plots

// What a saved game says of its match before there is one.
struct MatchOutline {
  u32 units_per_player = 0;  // 0: not told
  Bytes feature_names{};     // in the order by which the features are numbered

  bool holds(u32 unit) const { return unit <= (units_per_player ? units_per_player * player_count : 0xFFFF); }
  bool belongs(u32 unit, u32 player) const { return !units_per_player || (unit - 1) / units_per_player == player; }
};

struct Block {
  const char* name;
  void (*write)(const Match& match, RuntimeBytesWriter& out);
  // Throws what is wrong with the bytes. What it answers throws only for a match of another map or other units.
  Restoration (*read)(Bytes bytes, const MatchOutline& outline);
};

extern const Block computer_players, path_search_jobs, weapon_sweep_cursors;
u32 saved_unit_types(Bytes computer_players);  // of bytes that were read without complaint

// The engine's additions, in the order in which they come back. A match goes on without any one of them. So whoever
// changes what one holds gives it a new name, such as "Passengers 2": older saved games then lack that one alone.
// Another version would cost them all.
constexpr i32 additions_version = 1;
extern const Block unit_surroundings, passengers, free_units, plot_occupants, feature_pool, order_details,
    followed_goals, running_search, strategic_scores, squad_members, remembered_sight, kill_board, player_dealings,
    outcome_countdown, explosions;
constexpr const Block* additions[] = {&unit_surroundings, &passengers,        &free_units,       &plot_occupants,
                                      &feature_pool,      &order_details,     &followed_goals,   &running_search,
                                      &strategic_scores,  &squad_members,     &remembered_sight, &kill_board,
                                      &player_dealings,   &outcome_countdown, &explosions};

inline void need(bool holds, const char* complaint) {
  if (!holds) throw std::runtime_error(complaint);
}

// One list of a record's values serves both directions: it is handed one of these.
inline auto adding_to(RuntimeBytesWriter& out) {
  return [&out](const auto&... values) { (out.add(values), ...); };
}
inline auto reading_from(RuntimeBytesReader& in) {
  return [&in](auto&... values) { in.read(values...); };
}

// Copies just the values that `visit` names.
void copy_visited(const auto& from, auto& to, auto visit) {
  RuntimeBytesWriter out;
  visit(from, adding_to(out));
  RuntimeBytesReader in{out.bytes, ""};
  visit(to, reading_from(in));
}

// A number of records of so many bytes each, all of which must be there.
inline u32 read_count(RuntimeBytesReader& in, std::size_t record_bytes, const char* complaint) {
  const u32 count = in.get<u32>();
  need(count <= in.left() / record_bytes, complaint);
  return count;
}

// A unit of the match, and not just a slot.
inline bool lives(const Match& match, u32 unit) {
  return unit < match.world.unit_count && match.world.units[unit].type_index != 0;
}

}  // namespace zq::data::persist::continuity
