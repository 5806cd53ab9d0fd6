// Playback: a recorded game is a match between machines in which every player is on another one.
#pragma once

#include <memory>

#include "netgame/match/net-match.h"
#include "netgame/recording/recording-reader.h"

namespace zq::session::demo {

struct DemoSession {
  Recording recording;
  RecordCursor cursor;
  netgame::match::NetMatch net;  // its `match` is the replayed one
  u32 tick_errors = 0;
  std::string last_error;
  std::array<i32, player_count> state_ticks{};  // of each player's last state
  bool paced = true;
};

inline constexpr u32 verdict_clean = 1, verdict_paced = 1 << 8;

// None, and `error`, for bytes from which no match can start.
std::unique_ptr<DemoSession> demo_load(std::span<const u8> file, std::string& error);
// Seats the players. Nothing is sent, paused or given, whatever `host` could do.
void demo_begin(DemoSession&, const netgame::match::NetRules& rules, netgame::match::NetHost host);
// After `net_match_attach`, and after each tick: applies what was recorded up to the match's tick.
void demo_apply_due(DemoSession&);
void demo_note_tick_error(DemoSession&, std::string_view text);

u64 demo_duration_ms(const DemoSession&);
bool demo_session_finished(const DemoSession&);
// Units of kinds that this machine lacks are no errors when the unit table is known to differ.
u32 demo_session_errors(const DemoSession&, bool unit_table_differs);
u32 demo_session_verdict(const DemoSession&, bool unit_table_differs);
u64 demo_world_digest(const World* world);

}  // namespace zq::session::demo
