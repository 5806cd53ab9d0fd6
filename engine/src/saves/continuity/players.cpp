// Continuity of players: whose weapons look for targets next, where their dead still see, and how they stand.
#include <cmath>

#include "saves/continuity/blocks.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/sight/restored-sight.h"

namespace zq::data::persist::continuity {
namespace {

// --- Weapons ---

constexpr u32 sweep_version = 1;

// The version comes first, then one u16 for each player in player order. No count is stored,
// because read_sweep knows the block by its exact size.
void write_sweep(const Match& match, RuntimeBytesWriter& out) {
  out.add(sweep_version);
  for (const u16 cursor : match.arms->sweep_cursors) out.add(cursor);
}

// A cursor among another player's units would never come to the last of its own.
void check_cursors(const std::array<u16, player_count>& cursors, const MatchOutline& outline) {
  // Zero is let through for every player, as it stands for no unit. Other cursors must lie among
  // the units of the player whose place in the array they hold.
  for (u32 player = 0; player < player_count; ++player) {
    need(cursors[player] == 0 || outline.belongs(cursors[player], player),
         "the saved weapon-target sweep cursors do not fit this match");
  }
}

// What the bytes alone can show to be wrong is refused here, before a Match is touched. The
// function returned keeps its own copy of the cursors and makes the change later.
Restoration read_sweep(Bytes bytes, const MatchOutline& outline) {
  // 24 bytes are 4 of version and 20 of cursors, room for ten u16. The exact size does the work
  // that expect_end does in the other readers, so a new field means a new size as well.
  need(bytes.size() == 24, "the saved weapon-target sweep cursors have an invalid size");
  RuntimeBytesReader in{bytes, "the saved weapon-target sweep cursors are truncated"};
  need(in.get<u32>() == sweep_version, "the saved weapon-target sweep cursor version is unsupported");
  std::array<u16, player_count> cursors;
  for (u16& cursor : cursors) in.read(cursor);
  check_cursors(cursors, outline);
  return [cursors](Match& match) {
    // The first check went by the outline, this one goes by the match that really takes the
    // cursors, with its own number of units per player.
    check_cursors(cursors, {match.world.units_per_player});
    match.arms->sweep_cursors = cursors;
  };
}

// --- Sight ---

using sim::visibility_state::EyeballMemory;
using sim::visibility_state::EyeballSlot;

// Writer and reader both go through this one list, so their order cannot drift apart. Moving or
// adding a value changes the layout of the saved bytes.
void visit_eyeball(auto& slot, auto value) {
  auto& s = slot.stamp;
  value(s.player, s.column, s.row, s.range, s.eye_height, s.level, s.x, s.y, s.z, slot.expiry_tick);
}

// No count goes ahead of the slots: read_sight takes records until the bytes run out, and a match
// with nothing remembered writes nothing.
void write_sight(const Match& match, RuntimeBytesWriter& out) {
  const EyeballMemory& memory = match.knowledge->remembered_sight;
  for (i32 i = 0; i < memory.count; ++i) visit_eyeball(memory.slots[i], adding_to(out));
}

Restoration read_sight(Bytes bytes, const MatchOutline&) {
  constexpr const char* invalid = "the saved remembered sight is invalid";
  RuntimeBytesReader in{bytes, invalid};
  EyeballMemory memory;
  while (in.left()) {
    // This must come before the slot is taken: with the memory full, the next count would point
    // past the end of the slots.
    need(memory.count < memory.capacity, invalid);
    EyeballSlot& slot = memory.slots[memory.count++];
    visit_eyeball(slot, reading_from(in));
    need(slot.stamp.player < player_count, invalid);
  }
  return [memory](Match& match) {
    match.knowledge->remembered_sight = memory;
    // The block holds the stamps but not the area they cover, so the coverage is built again from
    // them, one stamp at a time, with the sight of the match being restored.
    for (i32 i = 0; i < memory.count; ++i) {
      sim::visibility_state::restore_area_coverage(memory.slots[i].stamp, sight_context(match));
    }
  };
}

// --- Standing ---

void visit_standing(auto& p, auto value) { value(p.commander_kills, p.commander_losses, p.board_rank); }

void write_board(const Match& match, RuntimeBytesWriter& out) {
  for (u32 i = 0; i < player_count; ++i) visit_standing(match.world.players[i], adding_to(out));
}

Restoration read_board(Bytes bytes, const MatchOutline&) {
  constexpr const char* invalid = "the saved kill board is invalid";
  RuntimeBytesReader in{bytes, invalid};
  // Whole Player records serve as carriers for three values. Restoring copies just what
  // visit_standing names, so their other, default values do not reach the match.
  std::vector<Player> players(player_count);
  for (Player& player : players) {
    visit_standing(player, reading_from(in));
    // Both ends are allowed, 0 as well as player_count itself.
    need(player.board_rank <= player_count, invalid);
  }
  in.expect_end(invalid);
  return [players = std::move(players)](Match& match) {
    for (u32 i = 0; i < player_count; ++i) {
      copy_visited(players[i], match.world.players[i], [](auto& p, auto value) { visit_standing(p, value); });
    }
  };
}

// What players were given and paid since the last second, which the next one counts.
void visit_dealings(auto& world, auto value) {
  // Asks no more of its argument than a member called staging_blocks, so it takes a World as well
  // as the small struct in read_dealings.
  for (auto& account : world.staging_blocks) {
    for (auto* block : {&account.energy, &account.metal}) {
      value(block->produced, block->requested, block->granted, block->unpaid, block->last_produced,
            block->last_requested);
    }
  }
}

void write_dealings(const Match& match, RuntimeBytesWriter& out) { visit_dealings(match.world, adding_to(out)); }

Restoration read_dealings(Bytes bytes, const MatchOutline&) {
  constexpr const char* invalid = "the saved dealings of the players are invalid";
  struct Dealings {
    EconomyRecord staging_blocks[player_count];
  } dealings;
  RuntimeBytesReader in{bytes, invalid};
  const auto read = [&in](auto&... values) {
    in.read(values...);
    // One infinity or NaN among the six values of a block refuses the whole record, before it can
    // spread through later sums.
    need((std::isfinite(values) && ...), invalid);
  };
  visit_dealings(dealings, read);
  in.expect_end(invalid);
  return [dealings](Match& match) {
    copy_visited(dealings, match.world, [](auto& from, auto value) { visit_dealings(from, value); });
  };
}

// A match that is decided goes on for some seconds, in which nobody earns anything.
void write_countdown(const Match& match, RuntimeBytesWriter& out) {
  out.add(match.contest->outcome_state.countdown, match.contest->outcome_state.flags,
          static_cast<u8>(match.contest->outcome), match.contest->outcome_settings.finished);
  // The last byte is there only when the scenario is disabled. Without it the block ends after
  // four values, which read_countdown takes to mean enabled.
  if (!match.contest->scenario.enabled) out.add(false);
}

Restoration read_countdown(Bytes bytes, const MatchOutline&) {
  constexpr const char* invalid = "the saved outcome is invalid";
  RuntimeBytesReader in{bytes, invalid};
  sim::scenario::OutcomeState state;
  sim::scenario::Outcome outcome{};
  bool finished = false, enabled = true;
  in.read(state.countdown, state.flags, outcome, finished);
  if (in.left()) in.read(enabled);
  in.expect_end(invalid);
  // The byte was read straight into the enum, so it may hold a number that names no outcome; those
  // above defeat are refused here.
  need(outcome <= sim::scenario::Outcome::defeat, invalid);
  return [=](Match& match) {
    match.contest->outcome_state = state;
    match.contest->outcome = static_cast<i32>(outcome);
    match.contest->outcome_settings.finished = finished;
    // Works one way only: a saved false switches the scenario off, but nothing here switches on
    // one that the match already has disabled.
    if (!enabled) sim::scenario::disable(match.contest->scenario);
  };
}

}  // namespace

const Block weapon_sweep_cursors{"Weapon Sweep Cursors", write_sweep, read_sweep};
const Block remembered_sight{"Remembered Sight", write_sight, read_sight};
const Block kill_board{"Kill Board", write_board, read_board};
const Block player_dealings{"Player Dealings", write_dealings, read_dealings};
const Block outcome_countdown{"Outcome Countdown", write_countdown, read_countdown};

}  // namespace zq::data::persist::continuity
