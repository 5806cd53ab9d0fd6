// Players who leave or are sent away. Their units go with them, and the match goes on, without its host too.
#include <algorithm>

#include "base/scoped-value.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::netgame::match {
namespace {

void end_here(NetMatch& net, u8 reason) {
  net.phase = NetMatch::Phase::ended;
  net.seats[net.own_machine].player.leave_reason = reason;
  if (!net.match || net.match->contest->outcome != 0) return;
  net.match->world.players[net.own_machine].leave_reason = reason;
  end_local_game(*net.match);
}

// A computer that plays here. Its machine stays, and tells of the end of its units as of any other.
void retire_computer(NetMatch& net, u8 player) {
  if (net.match) destroy_player_units(*net.match, player);
}

// A recording holds the departure itself, whatever led to it.
void see_off(NetMatch& net, u8 player, u8 reason) {
  if (!net.seats[player].local && !net.seats[player].gone) {
    tell(net.host.observe, Passage{net.own_machine, false, true}, encode(Departure{player, reason}));
  }
  depart(net, player, reason);
}

}  // namespace

void clear_away(NetMatch& net, u8 seat) {
  Player& player = net.match->world.players[seat];
  player.leave_reason = net.seats[seat].player.leave_reason;
  player.units_created = std::max(player.units_created, 1u);  // nobody waits for its first unit
  if (player.units_owned == 0) return tell(net.host.departed, seat);
  // The same on every machine, whatever it has heard of them last: no wrecks, and no losses.
  const u16 losses = player.losses, commander_losses = player.commander_losses;
  for (Unit& unit : player_units(net.match->world, player)) {
    if (lives(unit)) unit.health = std::max<i16>(unit.health, 1);
  }
  const base::ScopedValue burying{net.burying_mirror, true};
  destroy_player_units(*net.match, seat);
  player.losses = losses;
  player.commander_losses = commander_losses;
}

// A human takes the whole machine along.
void depart(NetMatch& net, u8 player, u8 reason) {
  const u8 machine = net.seats[player].machine;
  if (net.seats[player].gone || machine == no_machine) return;
  if (net.seats[player].local) return machine == player ? end_here(net, reason) : retire_computer(net, player);
  const u8 judge = net_match_judge(net);
  for (u8 i = 0; i < player_count; ++i) {
    NetSeat& seat = net.seats[i];
    if (seat.gone || (i != player && seat.machine != player)) continue;
    seat.gone = true;
    seat.player.leave_reason = reason;
    seat.camera = {};
    if (net.match) clear_away(net, i);
  }
  if (net.seats[machine].gone) end_pause_of(net, machine);
  if (!net.match || net.replay() || net_match_judge(net) == judge) return;
  net.match->world.judged_elsewhere = net_match_judge(net) != net.own_machine;
  retell_features(net);
}

void net_match_player_left(NetMatch& net, u32 network_id) {
  const u8 seat = net_match_seat_of(net, network_id);
  if (seat == no_player || net.seats[seat].local || net.seats[seat].gone || net.phase == NetMatch::Phase::ended) return;
  see_off(net, seat, leave_reason::left);
}

void net_match_connection_lost(NetMatch& net) {
  if (!net.replay() && net.phase != NetMatch::Phase::ended) end_here(net, leave_reason::lost_connection);
}

// Only the judge sends others away, so that all see the same. Him alone anybody may give up.
void expel(NetMatch& net, u8 player, u8 reason) {
  const u8 judge = net_match_judge(net);
  if (judge != net.own_machine && judge != player) return;
  broadcast(net, encode(Removal{player, reason}));
  tell(net.host.flush);
  if (net.seats[player].human || net.seats[player].local) see_off(net, player, reason);
}

void net_match_remove_player(NetMatch& net, u8 player, u8 reason) {
  if (net.replay() || player >= player_count || net.seats[player].machine == no_machine || net.seats[player].gone)
    return;
  if (net_match_judge(net) != net.own_machine) return;
  if (net.rules.votes && reason == leave_reason::removed && net.seats[player].human) {
    return propose_removal(net, player, Vote::proposal);
  }
  expel(net, player, reason);
}

// The judge sends away whom it will. A new one's word may be here before the news that the old one has left: so
// anybody's counts where that machine is silent too, and on that one itself, when it knows that it was away.
Verdict apply(NetMatch& net, Sender sender, const Removal& record) {
  if (record.player >= player_count || net.seats[record.player].machine == no_machine || record.reason == 0) {
    return {"a number is out of range"};
  }
  const NetSeat& seat = net.seats[record.player];
  if (!is_judge(net, sender)) {
    if (record.reason != leave_reason::lost_connection) return {"it is not the judge"};
    if (!seat.silent && (record.player != net.own_machine || !has_been_away(net))) return taken;
  }
  if (!seat.human && !seat.local) return taken;  // its own machine ends it
  if (!net.replay()) see_off(net, record.player, record.reason);
  return taken;
}

Verdict apply(NetMatch& net, Sender, const Departure& record) {
  if (!net.replay() || record.player >= player_count) return {"only recordings hold it"};
  depart(net, record.player, record.reason);
  return taken;
}

}  // namespace zq::netgame::match
