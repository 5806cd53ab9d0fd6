/*
 * Sorts arrivals into one queue per sending machine and hears the queues in turn, so that a
 * talkative machine can't crowd out the rest. inboxes_receive drives a frame: it drains the
 * connection in small shares, files what came with inboxes_put, then lets inboxes_hear pass it to
 * the match until time runs out. What is left stays queued.
 */
#include "netgame/match/inboxes.h"

#include <algorithm>

#include "netgame/match/net-parts.h"

namespace zq::netgame::match {
namespace {

constexpr u32 shortest_hearing_ms = 20, longest_hearing_ms = 50;
constexpr std::size_t most_bytes_waiting = 64 << 20;  // more than comes while this machine sleeps and is waited for

std::size_t size_of(const Arrival& arrival) { return sizeof arrival + arrival.record.size(); }

// Needs at least one box. Takes the lowest machine number above the last one heard and wraps
// around: with boxes 1, 4 and 6 and 4 heard last, 6 comes next, then 1. Emptied boxes are erased,
// so front() finds an arrival.
Arrival next_arrival(Inboxes& inboxes) {
  auto box = inboxes.machines.upper_bound(inboxes.last_heard);
  if (box == inboxes.machines.end()) box = inboxes.machines.begin();
  inboxes.last_heard = box->first;
  Arrival arrival = std::move(box->second.waiting.front());
  box->second.waiting.pop_front();
  box->second.bytes -= size_of(arrival);
  if (box->second.waiting.empty()) inboxes.machines.erase(box);
  return arrival;
}

}  // namespace

void inboxes_put(Inboxes& inboxes, NetMatch& net, Arrival arrival) {
  inboxes.session_lost |= arrival.kind == Arrival::Kind::session_lost;
  const u8 seat = net_match_seat_of(net, arrival.player);
  const u8 machine = seat == no_player ? no_machine : net.seats[seat].machine;
  if (machine == no_machine || !is_peer(net, machine)) return;
  Inboxes::Inbox& inbox = inboxes.machines[machine];
  inbox.bytes += size_of(arrival);
  inbox.waiting.push_back(std::move(arrival));
  if (inbox.bytes < most_bytes_waiting) return;
  inboxes.machines.erase(machine);
  expel(net, machine, leave_reason::lost_connection);
}

void inboxes_hear(Inboxes& inboxes, NetMatch& net) {
  const u32 began = net.now();
  // Longer where frames take long by themselves, or a slow machine would fall behind for good.
  const u32 last_frame = began - std::exchange(inboxes.last_frame_ms, began);
  // A last frame of 16 ms gives 20 ms, one of 70 gives 35, one of 200 gives 50.
  const u32 enough = std::clamp(last_frame / 2, shortest_hearing_ms, longest_hearing_ms);
  while (!inboxes.machines.empty() && net.now() - began < enough) {
    const Arrival arrival = next_arrival(inboxes);
    if (arrival.kind == Arrival::Kind::record) net_match_receive(net, arrival.player, arrival.record);
    if (arrival.kind == Arrival::Kind::left) net_match_player_left(net, arrival.player);
  }
  // The flag stays set while boxes remain, so the loss is told after the last words, and once.
  if (inboxes.machines.empty() && std::exchange(inboxes.session_lost, false)) net_match_connection_lost(net);
}

void inboxes_receive(Inboxes& inboxes, NetMatch& net, NetConnection& connection) {
  constexpr u32 share_of_a_turn = 20;  // or who talks fast enough would keep the others waiting
  const u32 began = net.now();
  bool more = true;
  while (more && net.now() - began < shortest_hearing_ms) {
    more = false;
    connection.packets.heard.clear();
    for (Arrival arrival; net_connection_receive(connection, arrival, share_of_a_turn); more = true)
      inboxes_put(inboxes, net, std::move(arrival));
  }
  inboxes_hear(inboxes, net);
  // If the clock ended the reading, more is still set, and behind holds even with the boxes empty.
  inboxes.behind = more || !inboxes.machines.empty();
}

}  // namespace zq::netgame::match
