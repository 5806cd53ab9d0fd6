// Continuity of computer players: their tasks, their squads, and what they know and think.
#include <algorithm>

#include "base/measures.h"
#include "saves/continuity/blocks.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/orders/order-book.h"
#include "sim/rules/computer-players/ai.h"

namespace zq::data::persist::continuity {
namespace {

using namespace sim::ai;

// --- Tasks and knowledge ---

constexpr u32 version = 1;
constexpr const char* invalid_players = "the saved computer-player runtime is invalid";
constexpr const char* truncated_players = "the saved computer-player runtime is truncated";

// Serves writing and reading with one list. The kind and the attacking flag travel as u32 locals.
// When a const task is written, the locals carry its values out. When a task is read, they are
// overwritten and then put back into it by the branch at the end, which is compiled for non-const
// tasks alone. The order of the values is the saved format, so a change here must come with a new
// version.
void visit_task(auto& t, auto value) {
  u32 kind = static_cast<u8>(t.kind), attacking = t.attacking;
  value(kind, t.squad, t.next_due, t.minimum_group, t.wave_size, t.spread, t.other_squad, attacking);
  for (auto* point : {&t.best_point, &t.probe_point, &t.step}) value(point->x, point->y, point->z);
  value(t.best_weight);
  if constexpr (!std::is_const_v<std::remove_reference_t<decltype(t)>>) {
    // Only the low byte counts, so 0x0103 is read as kind 3. The check must come before the cast,
    // or a task could hold a kind past the last enumerator.
    kind &= 0xFF;
    need(kind <= static_cast<u8>(TaskKind::bombardment), invalid_players);
    t.kind = static_cast<TaskKind>(kind), t.attacking = attacking != 0;
  }
}

// Holds the part of a player that has a fixed size. The tables and the metal spots vary in length,
// so write_computers and read_player handle them after this, in the same order.
void visit_player(auto& p, auto value) {
  value(p.active, p.player, p.sort_countdown, p.hold_builds_until);
  for (auto& task : p.tasks) visit_task(task, value);
  value(p.knowledge.builders, p.knowledge.base.x, p.knowledge.base.y, p.knowledge.base.z, p.search_radius);
  for (auto* grid : {&p.grid_a, &p.grid_b}) {
    value(grid->spacing_x, grid->spacing_z, grid->offset_x, grid->offset_z, grid->margin);
  }
}

// Hands over the six tables one at a time, so that writer and reader agree on their order while
// each brings its own way of treating a table.
void visit_tables(auto& known, auto table) {
  table(known.owned), table(known.threat), table(known.build_weight);
  table(known.weight_set), table(known.limit), table(known.limit_set);
}

// Layout: version, initialized flag, number of types, two flags, then for each seat its fixed
// values, its six tables and its counted metal spots. saved_unit_types relies on the first three
// fields standing in this order.
void write_computers(const Match& match, RuntimeBytesWriter& out) {
  const ComputerPlayers* computers = match.computer_players.get();
  out.add(version);
  // Without initialized computer players the header stands alone, with zeros. The reader insists
  // on zero types and no further bytes in that case.
  if (!computers || !computers->initialized) return out.add(u8{0}, u32{0}, u8{0}, u8{0});
  out.add(u8{1}, static_cast<u32>(computers->types.size()), computers->no_downloadable_types, computers->plan);
  for (const ComputerPlayer& player : computers->players) {
    visit_player(player, adding_to(out));
    visit_tables(player.knowledge, [&](const auto& table) {
      // Only presence is noted, not a length: the reader takes a present table to have one entry
      // for each type counted in the header.
      out.add(!table.empty());
      for (const auto entry : table) out.add(entry);
    });
    out.add(static_cast<u32>(player.metal_spots.size()));
    for (const MetalSpot& spot : player.metal_spots) out.add(spot.column, spot.row);
  }
}

// The seat is the player's position in the saved list. An active player must name that same seat
// as its own, while an inactive one may hold any number there.
ComputerPlayer read_player(RuntimeBytesReader& in, u32 seat, u32 types) {
  // The longest map side and 64 plots more, which is 4160 plots, turned into world units.
  constexpr i32 widest_search = (longest_map_side + 64) * plot_size;  // world units
  ComputerPlayer p;
  visit_player(p, reading_from(in));
  visit_tables(p.knowledge, [&](auto& table) {
    const bool present = in.get<bool>();
    // An active player must bring all six tables. An inactive one may lack them, and its tables
    // are then left empty.
    need(present || !p.active, "the saved computer-player table does not fit this match");
    table.resize(present ? types : 0);
    for (auto& entry : table) in.read(entry);
  });
  // The count is held against the bytes still left before the vector grows, so a wild number ends
  // in a complaint and not in a huge allocation.
  p.metal_spots.resize(read_count(in, sizeof(MetalSpot), truncated_players));
  for (MetalSpot& spot : p.metal_spots) in.read(spot.column, spot.row);
  const auto spaced = [](const BuildGrid& grid) { return grid.spacing_x > 0 && grid.spacing_z > 0; };
  need(!p.active || (p.player == seat && spaced(p.grid_a) && spaced(p.grid_b)), invalid_players);
  // Unlike the check above, this one holds for inactive players too.
  need(p.search_radius >= 0 && p.search_radius <= widest_search, invalid_players);
  return p;
}

// The computer players are prepared first, because only then is there something to compare with
// and copy into. A different number of types throws before any saved value is taken over, as the
// tables are indexed by type.
void restore_computers(Match& match, const ComputerPlayers& saved, u32 types) {
  prepare_match_computer_players(match);
  ComputerPlayers* computers = match.computer_players.get();
  need(computers && computers->initialized && types == match.inputs.types.size(),
       "the saved computer-player runtime does not fit this match");
  computers->no_downloadable_types = saved.no_downloadable_types;
  computers->plan = saved.plan;
  // Who is played by the computer, and where metal lies, may have changed since the match began.
  std::ranges::copy(saved.players, computers->players);
}

// Decodes and checks everything at once and leaves only the copying for later. The answer owns the
// decoded players, so the bytes may be gone by the time it is called.
Restoration read_computers(Bytes bytes, const MatchOutline&) {
  // The upper bound is 16 MiB, or 16,777,216 bytes.
  need(bytes.size() >= 10 && bytes.size() <= 16u << 20, "the saved computer-player runtime has an invalid size");
  RuntimeBytesReader in{bytes, truncated_players};
  need(in.get<u32>() == version, "the saved computer-player runtime version is unsupported");
  u8 initialized = 0, no_downloads = 0, plan = 0;
  u32 types = 0;
  in.read(initialized, types, no_downloads, plan);
  need(types <= 0xFFFF && no_downloads <= 1 && plan <= 1, "the saved computer-player runtime header is invalid");
  if (!initialized) {
    // Accepted as a valid state: the answer then leaves the match as it is.
    need(!types && !in.left(), "the saved uninitialized computer-player runtime is invalid");
    return [](Match&) {};
  }
  need(types != 0, "the saved computer-player runtime header is invalid");
  ComputerPlayers saved;
  saved.no_downloadable_types = no_downloads != 0;
  saved.plan = plan != 0;
  // No number of seats is saved. Both sides go through all player_count of them, and a seat too
  // many or too few shows up as trailing or missing bytes.
  for (u32 seat = 0; seat < player_count; ++seat) saved.players[seat] = read_player(in, seat, types);
  in.expect_end("the saved computer-player runtime contains trailing bytes");
  return [types, saved = std::move(saved)](Match& match) { restore_computers(match, saved, types); };
}

// --- What each player thinks of each type. It is worked out anew only now and then, by chance ---

using sim::combat_state::StrategicScores;

// Each seat's list carries its own length, so one seat may have no scores while others have
// theirs.
void write_scores(const Match& match, RuntimeBytesWriter& out) {
  for (const auto& strategy : match.arms->strategic_refresh) {
    out.add(static_cast<u32>(strategy.scores.size()));
    for (const StrategicScores& score : strategy.scores) out.add(score.attack, score.economy, score.cost);
  }
}

Restoration read_scores(Bytes bytes, const MatchOutline&) {
  constexpr const char* unfit = "the saved strategic scores do not fit this match";
  RuntimeBytesReader in{bytes, unfit};
  std::array<std::vector<StrategicScores>, player_count> all;
  for (auto& scores : all) {
    scores.resize(read_count(in, sizeof(StrategicScores), unfit));
    for (StrategicScores& score : scores) in.read(score.attack, score.economy, score.cost);
  }
  in.expect_end(unfit);
  return [all = std::move(all)](Match& match) {
    for (u32 seat = 0; seat < player_count; ++seat) {
      // Judged seat by seat and without complaint: a list of 200 scores is passed over in a match
      // of 210 types, and that seat keeps the scores it has.
      if (all[seat].size() == match.inputs.types.size()) match.arms->strategic_refresh[seat].scores = all[seat];
    }
  };
}

// --- Squads: units know theirs, but not their place in it, and orders are given down the line ---

struct Squad {
  u8 player = 0;
  i32 number = 0;
  std::vector<u16> members;
};

// No total is written. Each squad is its player, its number and its counted members, and the
// reader goes on until the bytes run out.
void write_squads(const Match& match, RuntimeBytesWriter& out) {
  for (u8 player = 0; player < player_count; ++player) {
    for (const auto& [squad, members] : match.order_book->squads[player]) {
      out.add(player, squad, static_cast<u32>(members.size()));
      for (const u16 unit : members) out.add(unit);
    }
  }
}

// Only the order is taken over: a squad that came back with other members stays as it is.
void restore_squad(Match& match, const Squad& saved) {
  auto& squads = match.order_book->squads[saved.player];
  const auto squad = squads.find(saved.number);
  // If the match has 3, 5, 7 and the saved squad says 7, 3, 5, the squad becomes 7, 3, 5. If the
  // match has only 3 and 5, nothing changes. A squad that no longer exists is not made again.
  if (squad != squads.end() && std::ranges::is_permutation(squad->second, saved.members)) squad->second = saved.members;
}

Restoration read_squads(Bytes bytes, const MatchOutline&) {
  constexpr const char* unfit = "the saved squads do not fit this match";
  RuntimeBytesReader in{bytes, unfit};
  std::vector<Squad> all;
  while (in.left()) {
    Squad& squad = all.emplace_back();
    in.read(squad.player, squad.number);
    // restore_squad uses the player as an index without another check, so it must be in range
    // here.
    need(squad.player < player_count, unfit);
    squad.members.resize(read_count(in, sizeof(u16), unfit));
    for (u16& unit : squad.members) in.read(unit);
  }
  return [all = std::move(all)](Match& match) {
    for (const Squad& squad : all) restore_squad(match, squad);
  };
}

}  // namespace

// Reads just the start of the header that write_computers lays down, and checks nothing itself.
// The answer is 0 where the computer players were not initialized.
u32 saved_unit_types(Bytes computer_players) {
  RuntimeBytesReader in{computer_players, ""};
  u32 format = 0, types = 0;
  u8 initialized = 0;
  in.read(format, initialized, types);
  return types;
}

const Block computer_players{"Computer Player Runtime", write_computers, read_computers};
const Block strategic_scores{"Strategic Scores", write_scores, read_scores};
const Block squad_members{"Squad Members", write_squads, read_squads};

}  // namespace zq::data::persist::continuity
