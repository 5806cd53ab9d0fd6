// Recovery: after a lost link all machines of an online room stop, reach one tick, and prove that they heard the same.
#include "netgame/match/recovery.h"

#include <utility>

#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match.h"

namespace zq::netgame::match {
namespace {

using base::sha256::Hasher;

// Stays 30 ticks below the 120 that the relay can bridge.
constexpr i32 most_ticks_ahead = 90;
constexpr int catch_up_ticks_a_frame = 15;

void update_with(Hasher& hasher, u32 number) { update(hasher, {reinterpret_cast<const u8*>(&number), sizeof number}); }

u64 own_tick(const NetMatch& net) { return net.match ? static_cast<u32>(net.match->world.game_tick) : 0; }

// Nears the target over several frames, so that a long way does not block one of them: 40 ticks
// behind takes 15, 15 and 10. The loop also ends when a tick takes the match out of its running
// phase.
void catch_up(NetMatch& net, u64 target, const std::function<void()>& run_tick) {
  if (own_tick(net) < target && net.phase != NetMatch::Phase::running)
    net_match_frame(net, false);  // others have begun
  for (int i = 0; i < catch_up_ticks_a_frame && own_tick(net) < target && net.phase == NetMatch::Phase::running; ++i)
    run_tick();
}

}  // namespace

// Each chain is the hash of the former chain and the new record. One record missing, added or out
// of order therefore changes every later value, without any record being kept.
void recovery_observe(Recovery& recovery, const Passage& passage, Bytes record) {
  if (!passage.to_all || !passage.reliable || passage.sender >= player_count) return;
  // Machines leave the battle room one by one: what is said meanwhile reaches the room of one and the match of another.
  const Kind kind{record[0]};
  bool& has_left_room = recovery.has_left_room[passage.sender];
  has_left_room |= kind == Kind::loading;
  // Room kinds, those below 64, count only after the sender's loading record. That record opens
  // the chain but is not hashed itself, so a chat before it is skipped and one after it counts.
  if (kind == Kind::loading || (kind < Kind::player_state && !has_left_room)) return;
  Hasher hasher;
  update(hasher, recovery.chains[passage.sender]);
  update(hasher, record);
  recovery.chains[passage.sender] = finish(hasher);
}

std::string recovery_digest(const Recovery& recovery, const NetMatch& net, u32 tick) {
  // The map sorts by network id, so all machines hash the chains in the same order. Only the seat
  // that speaks for its machine enters, as the others there have no chain of their own.
  std::map<u32, u8> machines;  // by network id
  for (u8 i = 0; i < player_count; ++i)
    if (net.seats[i].machine == i && !net.seats[i].gone) machines[net.seats[i].player.network_id] = i;
  Hasher hasher;
  update_with(hasher, tick);
  for (const auto& [id, seat] : machines) {
    update_with(hasher, id);
    update(hasher, recovery.chains[seat]);
  }
  return base::sha256::digest_text(finish(hasher));
}

bool too_far_ahead_to_recover(const NetMatch& net) {
  for (u8 i = 0; i < player_count; ++i) {
    // The later of the two reports counts. If a peer was last heard at tick 100, this turns true
    // at our tick 190.
    const i64 heard = std::max(net.seats[i].tick, net.seats[i].units_tick);
    if (is_peer(net, i) && static_cast<i64>(own_tick(net)) - heard >= most_ticks_ahead) return true;
  }
  return false;
}

void recovery_step(Recovery& recovery, NetMatch& net, NetConnection& connection,
                   const std::function<void()>& run_tick) {
  const NetDriver& driver = connection.driver;
  if (!driver.recovers()) return;
  for (NetSeat& seat : net.seats) seat.heard_ms = net.now();  // this silence is nobody's fault
  driver.acknowledge_pause(driver.context, own_tick(net));
  if (!driver.frozen(driver.context)) return;

  const u64 target = driver.recovery_target_tick(driver.context);
  catch_up(net, target, run_tick);
  const int send_error = std::exchange(connection.packets.send_error_percent, 0);  // nothing may stay behind
  net_connection_flush(connection);
  connection.packets.send_error_percent = send_error;

  const u64 revision = driver.recovery_revision(driver.context);
  // The proof waits until this machine stands exactly on the target and the replay has drained,
  // since a record still to come would change a chain. A new revision asks for a new proof.
  if (own_tick(net) != target || recovery.proved_revision == revision || !driver.replay_drained(driver.context)) return;
  // The revision is noted only when the proof was accepted for sending, so a failed attempt is
  // repeated in a later frame.
  if (driver.submit_recovery_proof(driver.context, target, recovery_digest(recovery, net, target).c_str()))
    recovery.proved_revision = revision;
}

}  // namespace zq::netgame::match
