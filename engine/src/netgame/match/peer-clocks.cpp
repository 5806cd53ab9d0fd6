// How far each machine has come, how its players stand, and which one has fallen silent.
#include <algorithm>
#include <cstdint>
#include <optional>

#include "base/game-loop.h"
#include "base/measures.h"
#include "data/languages.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match.h"

namespace zq::netgame::match {
namespace {

constexpr u32 patience_ms = 120'000;  // after a machine was named as silent
constexpr u32 own_absence_ms = 2000;  // between two frames
constexpr u32 last_numbers_ms = 1500;

constexpr std::array economy{&Player::energy,         &Player::metal,           &Player::energy_storage,
                             &Player::metal_storage,  &Player::energy_produced, &Player::energy_requested,
                             &Player::metal_produced, &Player::metal_requested};
constexpr std::array totals{&Player::energy_produced_total, &Player::energy_requested_total,
                            &Player::metal_produced_total,  &Player::metal_requested_total,
                            &Player::energy_wasted_total,   &Player::metal_wasted_total};

PlayerState state_of(const World& world, u8 seat) {
  const Player& player = world.players[seat];
  PlayerState state{.player = seat, .tick = world.game_tick};
  for (std::size_t i = 0; i < economy.size(); ++i) state.economy[i] = player.*economy[i];
  for (std::size_t i = 0; i < totals.size(); ++i) state.totals[i] = static_cast<f32>(player.*totals[i]);
  state.losses = player.losses;
  state.commander_losses = player.commander_losses;
  for (u32 i = 0; i < player_count; ++i) state.allies |= static_cast<u16>((player.allies[i] != 0) << i);
  return state;
}

u32 timeout_ms(const NetMatch& net) { return static_cast<u32>(std::max(net.link.player_timeout, 0)) * 1000; }

// By its human or a computer.
bool machine_plays(const NetMatch& net, u8 machine) {
  bool any = false;
  for (u8 i = 0; i < player_count; ++i) any |= net.seats[i].machine == machine && plays(net, i);
  return any;
}

bool is_long_silent(const NetMatch& net, u8 machine) {
  const NetSeat& seat = net.seats[machine];
  return seat.silent && net.now() - seat.heard_ms > timeout_ms(net) + patience_ms;
}

// Nobody waits for one that only watches, nor for ever for one whom the judge still hears and so lets stay.
bool awaited(const NetMatch& net, u8 machine) {
  return is_peer(net, machine) && machine_plays(net, machine) && !is_long_silent(net, machine);
}

void tell_of(const NetMatch& net, u8 machine, const char* news) {
  tell(net.host.notice, name_of(net, machine).append(" ").append(data::languages::translated(news)));
}

void name_as_silent(NetMatch& net, u8 machine) {
  tell_of(net, machine, "is not responding");
  if (net.rules.votes && net.match && net_match_judge(net) == net.own_machine) {
    propose_removal(net, machine, Vote::silence);
  }
}

// Then its own line has failed, and the match goes on elsewhere. Of two machines neither can tell whose it was.
bool hears_nobody(const NetMatch& net) {
  int peers = 0;
  bool any_plays = false;
  for (u8 i = 0; i < player_count; ++i) {
    if (!is_peer(net, i)) continue;
    if (net.now() - net.seats[i].heard_ms <= std::max(timeout_ms(net), patience_ms)) return false;
    ++peers;
    any_plays |= machine_plays(net, i);
  }
  return peers > 1 && any_plays;
}

}  // namespace

void send_player_states(NetMatch& net) {
  for (u8 i = 0; i < player_count; ++i) {
    if (net.seats[i].local && !net.seats[i].gone) broadcast(net, encode(state_of(net.match->world, i)));
  }
}

// Whether a unit that destroys itself is a loss depends on who counts, so the count of its own machine holds.
Verdict apply(NetMatch& net, Sender sender, const PlayerState& record) {
  if (!speaks_for(net, sender, record.player)) return {"the player is not its own"};
  NetSeat& seat = net.seats[record.player];
  if (seat.gone) return taken;
  // Where another mod's rules hold, nobody places his commander first, and the match runs already.
  net.seats[sender.machine].commander_placed |= record.tick > 0;
  const bool stands = record.tick <= seat.tick;
  seat.tick = std::max(seat.tick, record.tick);
  Player& player = net.match->world.players[record.player];
  for (std::size_t i = 0; i < economy.size(); ++i) player.*economy[i] = std::clamp(record.economy[i], -1e9f, 1e9f);
  for (std::size_t i = 0; i < totals.size(); ++i) player.*totals[i] = record.totals[i];
  player.losses = record.losses;
  player.commander_losses = record.commander_losses;
  for (u8 i = 0; i < player_count; ++i) set_alliance(net, record.player, i, record.allies >> i & 1);
  if (net.replay() && is_judge(net, sender) && record.player == sender.machine) settle_replayed_features(net, stands);
  return taken;
}

void net_match_fill_peer_clocks(const NetMatch& net, base::game_loop::Timing& timing) {
  for (u8 i = 0; i < player_count; ++i) {
    const NetSeat& seat = net.seats[i];
    const bool counts = awaited(net, i) && net.phase == NetMatch::Phase::running;
    timing.peers[i] = {seat.machine != no_machine, seat.player.controller, counts,
                       std::max(seat.tick, seat.units_tick)};
  }
}

i32 net_match_watcher_lag(const NetMatch& net) {
  if (!net.match || net.phase != NetMatch::Phase::running || machine_plays(net, net.own_machine)) return 0;
  // Behind the slowest, so that no single machine can send him ahead of the match.
  std::optional<i32> slowest;
  for (u8 i = 0; i < player_count; ++i) {
    const NetSeat& seat = net.seats[i];
    if (awaited(net, i)) slowest = std::min(slowest.value_or(INT32_MAX), std::max(seat.tick, seat.units_tick));
  }
  return std::max(slowest.value_or(0) - net.match->world.game_tick, 0);
}

// --- Silence ---

void note_heard(NetMatch& net, Sender sender) {
  NetSeat& seat = net.seats[sender.machine];
  seat.heard_ms = net.now();
  if (net.match)
    net.match->world.players[sender.machine].link.last_heard_tick =
        static_cast<u32>(u64{seat.heard_ms} * ticks_a_second / 1000);
  if (std::exchange(seat.silent, false)) tell_of(net, sender.machine, "is back");
}

u32 net_match_longest_silence(const NetMatch& net) {
  u32 longest = 0;
  for (u8 i = 0; i < player_count; ++i) {
    if (awaited(net, i)) longest = std::max(longest, net.now() - net.seats[i].heard_ms);
  }
  return longest;
}

// What the others said meanwhile is heard during the first frames after it.
bool has_been_away(const NetMatch& net) {
  const u32 now = net.now();
  return now - net.last_frame_ms > timeout_ms(net) || (net.back_ms && now - *net.back_ms < timeout_ms(net));
}

void watch_silence(NetMatch& net) {
  const u32 now = net.now();
  if (now - net.last_frame_ms > timeout_ms(net)) net.back_ms = now;
  // A machine that was away itself, or is told not to mind, blames nobody for that time.
  const bool away = now - std::exchange(net.last_frame_ms, now) > own_absence_ms;
  net.silent_peer = -1;
  for (u8 i = 0; i < player_count; ++i) {
    NetSeat& seat = net.seats[i];
    if (!is_peer(net, i)) continue;
    if (away) seat.heard_ms = now;
    const u32 silence = now - seat.heard_ms;
    if (net.link.no_drop || silence <= timeout_ms(net)) continue;
    if (net.silent_peer == -1) net.silent_peer = seat.player.network_id;
    if (!std::exchange(seat.silent, true)) name_as_silent(net, i);
    if (!is_long_silent(net, i)) continue;
    if (hears_nobody(net)) return net_match_connection_lost(net);
    expel(net, i, leave_reason::lost_connection);
  }
}

bool net_match_final_economy_settled(NetMatch& net) {
  if (!net.match || net.phase == NetMatch::Phase::ended) return true;
  if (!net.final_state_ms) {
    net.final_state_ms = net.now();
    send_player_states(net);
    tell(net.host.flush);
  }
  bool alone = true;
  for (u8 i = 0; i < player_count; ++i) alone &= !is_peer(net, i);
  return alone || net.now() - *net.final_state_ms >= last_numbers_ms;
}

}  // namespace zq::netgame::match
