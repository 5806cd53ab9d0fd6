// What players decide during a match between machines: speed, pause, alliances, teams and what they share.
#include <cstring>

#include "data/match-rules.h"
#include "netgame/lobby-records.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/player-setups.h"

namespace zq::netgame::match {
namespace {

constexpr u16 highest_speed = 100;
constexpr u8 share_flags =
    setup_flag::shares_metal | setup_flag::shares_energy | setup_flag::shares_mapping | setup_flag::shares_radar;
constexpr u16 lobby_options = setup_option::watchers_allowed | setup_option::closed;

constexpr Verdict not_its_player{"the player is not its own"};

bool running(const NetMatch& net) { return net.match && !net.replay() && net.phase != NetMatch::Phase::ended; }
bool seated(const NetMatch& net, u8 seat) { return seat < player_count && net.seats[seat].machine != no_machine; }

template <class Word>
Word with_bits(Word word, Word source, Word mask) {
  return static_cast<Word>((word & ~mask) | (source & mask));
}

// Computers agree to everything.
void declare_alliance(NetMatch& net, u8 from, u8 to, bool allied) {
  set_alliance(net, from, to, allied);
  if (!net.seats[to].human) set_alliance(net, to, from, allied);
}

// Who only watches doesn't, unless nobody else is left to let the match go on.
bool may_pause(const NetMatch& net, u8 machine) {
  if (net.held_by_autopause && !net.seats[net.host_machine].gone) return machine == net.host_machine;
  bool played = false;
  for (u8 i = 0; i < player_count; ++i) played |= net.seats[i].human && plays(net, i);
  return plays(net, machine) || !played;
}

}  // namespace

// --- Speed ---

void net_match_set_speed(NetMatch& net, u16 speed) {
  net.speed_wish = {speed, net.now()};
  broadcast(net, encode(Speed{speed}));
  tell(net.host.flush);
}

Verdict apply(NetMatch& net, Sender sender, const Speed& record) {
  if (record.speed < 1 || record.speed > highest_speed) return {"a number is out of range"};
  if (!plays(net, sender.machine) && !is_judge(net, sender)) return taken;
  net.speed_wish = {record.speed, net.now()};
  tell(net.host.speed_changed, record.speed);
  return taken;
}

// Two wishes may have crossed on their way. What the judge heard last holds for all.
void confirm_speed(NetMatch& net) {
  constexpr u32 quiet_ms = 1000;
  if (!net.speed_wish || net.now() - net.speed_wish->heard_ms < quiet_ms) return;
  if (net_match_judge(net) == net.own_machine) broadcast(net, encode(Speed{net.speed_wish->speed}));
  net.speed_wish.reset();
}

bool net_match_set_pause(NetMatch& net, bool paused) {
  if (!running(net) || !may_pause(net, net.own_machine)) return false;
  net.rules.autopause &= net.own_machine != net.host_machine;
  net.held_by_autopause = false;
  note_pause(net, net.own_machine, paused);
  broadcast(net, encode(Pause{paused}));
  tell(net.host.flush);
  return true;
}

Verdict apply(NetMatch& net, Sender sender, const Pause& record) {
  const bool held = is_host(net, sender) && record.paused == Pause::held_by_host;
  if (!held && !may_pause(net, sender.machine)) return taken;
  // The host may let go before this machine has come to hold.
  net.rules.autopause &= !is_host(net, sender);
  net.held_by_autopause = held;
  note_pause(net, sender.machine, record.paused != 0);
  tell(net.host.pause_changed, sender.machine, record.paused != 0);
  return taken;
}

void note_pause(NetMatch& net, u8 machine, bool paused) {
  net.paused_by = paused ? static_cast<u16>(net.paused_by | 1 << machine) : u16{0};
}

void end_pause_of(NetMatch& net, u8 machine) {
  const u16 others = static_cast<u16>(net.paused_by & ~(1 << machine));
  if (std::exchange(net.paused_by, others) != others && others == 0) tell(net.host.pause_changed, machine, false);
}

// --- Alliances and teams ---

void set_alliance(NetMatch& net, u8 from, u8 to, bool allied) {
  if (from == to) return;
  World& world = net.match->world;
  world.players[from].allies[to] = world.players[to].allied_by[from] = allied;
  follow_player_alliances(*net.match, from);
}

bool net_match_send_alliance(NetMatch& net, u8 from, u8 to, u8 allied) {
  if (!running(net) || !seated(net, from) || !seated(net, to) || !net.seats[from].local) return false;
  declare_alliance(net, from, to, allied != 0);
  broadcast(net, encode(Alliance{id_of(net, from), id_of(net, to), allied, 0}));
  tell(net.host.flush);
  return true;
}

void net_match_deal_alliance(NetMatch& net, u8 from, u8 to, bool allied) {
  if (!running(net) || !net_match_hosted_here(net) || !seated(net, from) || !seated(net, to)) return;
  set_alliance(net, from, to, allied);
  broadcast(net, encode(Alliance{id_of(net, from), id_of(net, to), allied, 1}));
}

Verdict apply(NetMatch& net, Sender sender, const Alliance& record) {
  const u8 from = net_match_seat_of(net, record.from_id), to = net_match_seat_of(net, record.to_id);
  if (from == no_player || to == no_player) return {"its players are unknown"};
  if (speaks_for(net, sender, from) && !record.dealt) {
    declare_alliance(net, from, to, record.allied != 0);
  } else if (speaks_for(net, sender, from) ||
             (is_host(net, sender) && net.match->rules_view()->teams_team_number_alliances.on)) {
    set_alliance(net, from, to, record.allied != 0);
  } else {
    return not_its_player;
  }
  return taken;
}

void net_match_deal_team(NetMatch& net, u8 player, u8 team) {
  if (!running(net) || !net_match_hosted_here(net) || !seated(net, player)) return;
  net.match->world.players[player].team = team;
  broadcast(net, encode(Team{id_of(net, player), static_cast<u8>(team | Team::dealt)}));
}

Verdict apply(NetMatch& net, Sender sender, const Team& record) {
  const u8 player = net_match_seat_of(net, record.player_id), team = record.team & ~Team::dealt;
  const bool dealt = (record.team & Team::dealt) && is_host(net, sender) && player != no_player;
  if (!dealt && !speaks_for(net, sender, player)) return not_its_player;
  if (team > no_team) return {"a number is out of range"};
  net.match->world.players[player].team = team;
  return taken;
}

// --- Setups ---

bool net_match_send_player_status(NetMatch& net) {
  if (!running(net)) return false;
  for (u8 i = 0; i < player_count; ++i) {
    if (!net.seats[i].local) continue;
    PlayerSetupInfo setup = setup_of(net, i);
    std::memset(setup.password, 0, sizeof setup.password);
    setup.player_id = id_of(net, i);
    broadcast(net, encode(Setup{std::bit_cast<decltype(Setup::bytes)>(setup)}));
    broadcast(net, encode(Team{id_of(net, i), net.match->world.players[i].team}));
  }
  tell(net.host.flush);
  return true;
}

// Most of a setup was agreed on in the room and stays. Who has begun to watch cannot come back.
Verdict apply(NetMatch& net, Sender sender, const Setup& record) {
  const auto told = std::bit_cast<PlayerSetupInfo>(record.bytes);
  const u8 player = net_match_seat_of(net, told.player_id);
  if (!speaks_for(net, sender, player)) return not_its_player;
  if ((told.flags & setup_flag::host) && !is_host(net, sender)) return {"it is not the host"};
  PlayerSetupInfo& setup = setup_of(net, player);
  setup.flags = with_bits<u8>(setup.flags, told.flags, share_flags);
  setup.flags2 = with_bits<u16>(setup.flags2, told.flags2, setup_flag2::allied_victory);
  if (told.options & setup_option::watching) {
    sim::scenario::begin_to_watch(net.match->world, net.match->world.players[player], setup);
  }
  if (is_host(net, sender)) setup.options = with_bits<u16>(setup.options, told.options, lobby_options);
  if (!net.rules.keep_remote_colours && told.colour < player_count) setup.colour = told.colour;
  return taken;
}

void net_match_republish(NetMatch& net) {
  if (!running(net) || !net_match_hosted_here(net)) return;
  broadcast(net, encode(Settings{setup_of(net, net.host_machine).options}));
  tell(net.host.flush);
}

Verdict apply(NetMatch& net, Sender sender, const Settings& record) {
  if (!is_host(net, sender)) return {"it is not the host"};
  PlayerSetupInfo& setup = setup_of(net, net.host_machine);
  setup.options = with_bits<u16>(setup.options, record.options, lobby_options);
  return taken;
}

}  // namespace zq::netgame::match
