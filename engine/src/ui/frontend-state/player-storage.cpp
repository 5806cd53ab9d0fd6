/*
 * Sets the stored player records to their starting state and swaps the one map list in use.
 * `reset_player_slots` clears both sets of records and then writes names, flags and numbers at
 * fixed byte places, keeping four bytes of each main record. `select_map_list` reuses the current
 * list when its selector matches, and otherwise gives it up before making another.
 * `copy_track_type` looks up one track's type in a menu.
 */
#include "ui/frontend-state/player-storage.h"

#include <algorithm>
#include <cstring>
#include <span>
#include <string_view>

namespace zq::ui::frontend_state::initialization {
namespace {

// Places in a player's record.
constexpr std::size_t id_at = 4, kept_at = 39, first_name_at = 43, second_name_at = 73, first_own_flag_at = 264,
                      second_own_flag_at = 275, alliance_at = 319, slot_at = 326;
constexpr std::size_t second_record_slot_at = 150;

void reset_record(std::span<u8> record, std::size_t player) {
  // Bytes 39 to 42 are saved around the fill, which clears the whole record.
  u8 kept[4];
  std::memcpy(kept, &record[kept_at], sizeof kept);
  std::ranges::fill(record, u8{0});
  std::memcpy(&record[kept_at], kept, sizeof kept);
  const std::string name = "Player " + std::to_string(player);
  // No ending NUL is copied; the zeros from the fill end the text.
  std::ranges::copy(name + " First", &record[first_name_at]);
  std::ranges::copy(name + " Second", &record[second_name_at]);
  // Two rows of 11 flags lie side by side, with one place for each player: player 10 sets bytes
  // 274 and 285.
  record[first_own_flag_at + player] = record[second_own_flag_at + player] = 1;
  std::fill_n(&record[id_at], 4, u8{0xFF});
  record[slot_at] = 10;
  record[alliance_at] = 5;
}

}  // namespace

void reset_player_slots(State& state, PlayerStorage& storage, bool keep_trailing) {
  state.slots_flag = 0;
  storage.block.fill(0);
  storage.second_records.fill(0);
  for (std::size_t i = 0; i < PlayerStorage::players; ++i) {
    // Player 1 has bytes 331 to 661.
    reset_record(std::span{storage.records}.subspan(i * PlayerStorage::player_size, PlayerStorage::player_size), i);
    storage.second_records[i * PlayerStorage::second_record_size + second_record_slot_at] = static_cast<u8>(i);
  }
  state.slot_records.fill({.descriptor = SlotRecord::Descriptor{}});
  if (!keep_trailing) storage.trailing = 0;
}

MapListHandle select_map_list(MapListState& state, i32 list, MapListHost& host) {
  if (state.current != MapListHandle::none) {
    if (host.selector(state.current) == list) return state.current;
    host.destroy(state.current);
    host.release(state.current);
    // Cleared now, so that a failed allocation leaves no handle to the released list.
    state.current = MapListHandle::none;
  }
  const MapListHandle made = host.allocate();
  // The handle from `construct` is kept, which need not be the one from `allocate`.
  if (made != MapListHandle::none) state.current = host.construct(made, list);
  return state.current;
}

// Not called by the engine.
void copy_track_type(const Preferences& preferences, const TrackTypeMenu& menu, i32 track, AudioTrackTypes& types) {
  constexpr u8 types_by_track = 4;
  if (preferences.cd_mode != types_by_track) return;
  u8 type = menu.default_value;
  const std::size_t end = std::min<std::size_t>(std::size_t{menu.count} + 1, menu.entries.size());
  for (std::size_t i = 1; i < end; ++i) {
    const TrackTypeMenu::Entry& entry = menu.entries[i];
    const std::string_view name{entry.name.data(), strnlen(entry.name.data(), entry.name.size())};
    if (name != "TRACKTYPE") continue;
    type = entry.value;
    break;
  }
  types[track] = type;
}

}  // namespace zq::ui::frontend_state::initialization
