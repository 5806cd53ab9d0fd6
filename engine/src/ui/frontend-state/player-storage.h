// Player storage: the records of players as the front end leaves them before a game is set up.
#pragma once

#include <array>
#include <map>
#include <vector>

#include "ui/frontend-state/preferences.h"

namespace zq::ui::frontend_state::initialization {

// Kept as bytes, because their places are those that network peers and the game's record use.
struct PlayerStorage {
  static constexpr std::size_t players = 11, player_size = 331, second_record_size = 185, block_size = 45;
  std::array<u8, players * player_size> records{};
  std::array<u8, players * second_record_size> second_records{};
  std::array<u8, block_size> block{};
  u8 unused = 0;
  u32 trailing = 0;
};

void reset_player_slots(State& state, PlayerStorage& storage, bool keep_trailing);

enum class MapListHandle : u64 { none = 0 };

// Makes the lists of maps; one at a time is in use.
class MapListHost {
 public:
  virtual ~MapListHost() = default;
  virtual i32 selector(MapListHandle handle) = 0;
  virtual void destroy(MapListHandle handle) = 0;
  virtual void release(MapListHandle handle) = 0;
  virtual MapListHandle allocate() = 0;
  virtual MapListHandle construct(MapListHandle handle, i32 selector) = 0;
};

struct MapListState {
  MapListHandle current = MapListHandle::none;
};

MapListHandle select_map_list(MapListState& state, i32 list, MapListHost& host);

struct TrackTypeMenu {
  struct Entry {
    std::array<char, 16> name{};
    u8 value = 0;
  };
  u16 count = 0;
  std::vector<Entry> entries;  // the first is a header
  u8 default_value = 0;
};
using AudioTrackTypes = std::map<i32, u8>;  // by track

void copy_track_type(const Preferences& preferences, const TrackTypeMenu& menu, i32 track, AudioTrackTypes& types);

}  // namespace zq::ui::frontend_state::initialization
