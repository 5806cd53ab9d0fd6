// Recorded games as files. The format is the engine's own.
//
// A file is a row of frames, each after a length (u16) that counts itself. The first is the header. The others, which
// may be one zlib stream, begin with their kind: the players, the unit verdicts, the records of the match, and the end.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "sim/match-runtime/legacy-records.h"

namespace zq::session::demo {

inline constexpr char recording_signature[] = "BM Demo";
inline constexpr u8 usual_header_version = 5;
inline constexpr u8 compressed_flag = 1, named_weapons_flag = 2, dealt_places_flag = 4;
inline constexpr u64 max_recording_bytes = u64{1} << 30;  // packed or not
inline constexpr std::size_t longest_map_name = 127;

enum class FrameKind : u8 {
  player = 1,  // seat, network id, machine, team, start position, allies, name, setup
  verdict,
  record,  // ticks since the frame before (u8), the sender's seat, and the record; none when it only passes time
  end      // the SHA-256 of all before it, as it is when unpacked
};

using UnitVerdict = std::array<u8, 14>;

// All that must be known before the first tick.
struct RecordingHeader {
  u8 version = usual_header_version;
  bool compressed = true;
  bool weapons_named = true;  // older recordings tell a weapon's place in the table instead
  u8 viewer = 0;              // the seat at which it was recorded
  u8 spacing = 0;             // ticks between two states of a player
  u16 unit_limit = 0;
  u32 seed = 0;
  u32 rules_digest = 0, unit_table_digest = 0;
  std::string map;

  std::array<Player, player_count> seats{};  // as in a shared start
  std::array<PlayerSetupInfo, player_count> setups{};
  std::array<i8, player_count> start_positions{};  // also of who had left before he was seated here
  std::vector<UnitVerdict> verdicts;               // none: every unit is allowed
};

}  // namespace zq::session::demo
