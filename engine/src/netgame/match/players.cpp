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

// Each decision made on this machine changes the state here and is broadcast as a record; the
// matching `apply` on the other machines checks the sender and then makes the same change there.
// Speed and pause have no single owner: numbered wishes settle which one holds. Alliances, teams
// and setups go by who speaks for the seat, though the host may deal some of them. A record that
// breaks a rule is refused with a reason, while a wish that comes too late, or from one who may
// not make it, is taken without effect.
constexpr u16 highest_speed = 100;
constexpr u8 share_flags =
    setup_flag::shares_metal | setup_flag::shares_energy | setup_flag::shares_mapping | setup_flag::shares_radar;
constexpr u16 lobby_options = setup_option::watchers_allowed | setup_option::closed;

constexpr Verdict not_its_player{"the player is not its own"};

// Asked by the calls made on this machine, not by the records that arrive, so a replay sends
// nothing but still applies what it is fed.
bool running(const NetMatch& net) { return net.match && !net.replay() && net.phase != NetMatch::Phase::ended; }
bool seated(const NetMatch& net, u8 seat) { return seat < player_count && net.seats[seat].machine != no_machine; }

template <class Word>
Word with_bits(Word word, Word source, Word mask) {
  // Bits in the mask come from the source, the rest stay: word 1100, source 1010 and mask 0110
  // give 1010.
  return static_cast<Word>((word & ~mask) | (source & mask));
}

// Computers agree to everything.
void declare_alliance(NetMatch& net, u8 from, u8 to, bool allied) {
  set_alliance(net, from, to, allied);
  // Each machine works out this consent from the one record, so no second one is sent for the
  // computer.
  if (!net.seats[to].human) set_alliance(net, to, from, allied);
}

// How much later a wish is than the last one known. With less than 0 it comes too late to count; with 0 neither player
// had heard of the other: then the slower speed holds, and the pause. After 255 the numbers begin anew.
i8 lead(u8 number, u8 last) { return static_cast<i8>(number - last); }

// Who only watches doesn't, unless nobody else is left to let the match go on.
bool may_pause(const NetMatch& net, u8 machine) {
  bool played = false;
  // Computers don't count, so a watcher may pause a match that no human plays any more.
  for (u8 i = 0; i < player_count; ++i) played |= net.seats[i].human && plays(net, i);
  return plays(net, machine) || !played;
}

bool is_paused(const NetMatch& net) { return net.held_by_autopause || net.paused_by != 0; }

}  // namespace

// --- Speed ---

void net_match_set_speed(NetMatch& net, u16 speed) {
  // One past the last number known, whoever's wish that was, so it outranks all that was heard
  // here. The speed must be from 1 to 100, for receivers refuse any other.
  net.speed_wish = {speed, static_cast<u8>(net.speed_wish.number + 1)};
  broadcast(net, encode(net.speed_wish));
  tell(net.host.flush);
}

Verdict apply(NetMatch& net, Sender sender, const Speed& record) {
  if (record.speed < 1 || record.speed > highest_speed) return {"a number is out of range"};
  if (!plays(net, sender.machine)) return taken;
  // The difference wraps: 2 after 254 gives 4 and is newer, 254 after 2 gives -4 and is too late.
  const i8 ahead = lead(record.number, net.speed_wish.number);
  // If two machines both send number 7, one with speed 10 and one with 8, each of them ends at 8,
  // whichever it knew first.
  if (ahead < 0 || (ahead == 0 && record.speed >= net.speed_wish.speed)) return taken;
  net.speed_wish = record;
  tell(net.host.speed_changed, record.speed);
  return taken;
}

// --- Pause ---

bool net_match_set_pause(NetMatch& net, bool paused) {
  if (!running(net)) return false;
  // While the hold from the start lasts, only the host's machine may change anything; later
  // `may_pause` decides.
  if (net.held_by_autopause ? !net_match_hosted_here(net) : !may_pause(net, net.own_machine)) return false;
  const Pause wish{paused, static_cast<u8>(net.pause_number + 1)};
  note_pause(net, net.own_machine, wish);
  broadcast(net, encode(wish));
  tell(net.host.flush);
  return true;
}

// A host who only watches still ends the pause at the start.
Verdict apply(NetMatch& net, Sender sender, const Pause& record) {
  if (!is_host(net, sender) && !may_pause(net, sender.machine)) return taken;
  note_pause(net, sender.machine, record);
  // Tells the state that results, not the wish: a late wish to go on, or the host's hold, can
  // leave the match paused.
  tell(net.host.pause_changed, sender.machine, is_paused(net));
  return taken;
}

void note_pause(NetMatch& net, u8 machine, const Pause& wish) {
  // Comes before the number is looked at, so the host's word on the hold counts even if his wish
  // is too late as a pause.
  if (machine == net.host_machine) {
    net.rules.autopause = false;  // he may let go before this machine has come to hold
    net.held_by_autopause = wish.paused == Pause::held_by_host;
  }
  const i8 ahead = lead(wish.number, net.pause_number);
  if (ahead < 0) return;
  // A newer wish wipes out the bits of all machines. If 0 and 2 paused with number 5, the bits are
  // 101; one wish to go on with number 6 clears both, but with number 5 it clears nothing.
  if (ahead > 0) net.paused_by = 0;
  net.pause_number = wish.number;
  if (wish.paused) net.paused_by |= static_cast<u16>(1 << machine);
}

void end_pause_of(NetMatch& net, u8 machine) {
  const bool was_paused = is_paused(net);
  net.held_by_autopause &= machine != net.host_machine;
  net.paused_by &= static_cast<u16>(~(1 << machine));
  // Told only when this machine's going ended the pause; another machine's bit or a hold that
  // remains keeps it.
  if (was_paused && !is_paused(net)) tell(net.host.pause_changed, machine, false);
}

// --- Alliances and teams ---

void set_alliance(NetMatch& net, u8 from, u8 to, bool allied) {
  // Player states list all seats, the player's own among them, so this case does occur.
  if (from == to) return;
  World& world = net.match->world;
  // One direction only, kept in two places that must agree: what `from` grants, and what `to` is
  // granted.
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
  // Marked as dealt, so receivers set just this direction and add no consent of a computer. Both
  // directions take two calls.
  broadcast(net, encode(Alliance{id_of(net, from), id_of(net, to), allied, 1}));
}

Verdict apply(NetMatch& net, Sender sender, const Alliance& record) {
  const u8 from = net_match_seat_of(net, record.from_id), to = net_match_seat_of(net, record.to_id);
  if (from == no_player || to == no_player) return {"its players are unknown"};
  if (speaks_for(net, sender, from) && !record.dealt) {
    declare_alliance(net, from, to, record.allied != 0);
  } else if (speaks_for(net, sender, from) ||
             (is_host(net, sender) && net.match->rules_view()->teams_team_number_alliances.on)) {
    // The host may speak for the players of others only while this rule is on; a machine may
    // always deal for its own.
    set_alliance(net, from, to, record.allied != 0);
  } else {
    return not_its_player;
  }
  return taken;
}

void net_match_deal_team(NetMatch& net, u8 player, u8 team) {
  if (!running(net) || !net_match_hosted_here(net) || !seated(net, player)) return;
  net.match->world.players[player].team = team;
  // The mark shares the byte with the team, so the receiver strips it before it checks the range.
  broadcast(net, encode(Team{id_of(net, player), static_cast<u8>(team | Team::dealt)}));
}

Verdict apply(NetMatch& net, Sender sender, const Team& record) {
  const u8 player = net_match_seat_of(net, record.player_id), team = record.team & ~Team::dealt;
  // The mark from anyone but the host counts for nothing; the sender must then speak for the
  // player.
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
    // A copy, since the password is cleared and the id set for the record alone; the setup kept
    // here stays as it is.
    PlayerSetupInfo setup = setup_of(net, i);
    std::memset(setup.password, 0, sizeof setup.password);
    setup.player_id = id_of(net, i);
    broadcast(net, encode(Setup{std::bit_cast<decltype(Setup::bytes)>(setup)}));
    // Sent apart because the receiver of a setup takes no team from it.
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
  // Only the sharing bits are taken over; other flags in the record are ignored.
  setup.flags = with_bits<u8>(setup.flags, told.flags, share_flags);
  setup.flags2 = with_bits<u16>(setup.flags2, told.flags2, setup_flag2::allied_victory);
  // Works one way: a record without this option doesn't undo the watching.
  if (told.options & setup_option::watching) {
    sim::scenario::begin_to_watch(net.match->world, net.match->world.players[player], setup);
  }
  if (is_host(net, sender)) setup.options = with_bits<u16>(setup.options, told.options, lobby_options);
  // A colour out of range is skipped without refusing the rest of the record.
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
  // Whatever else the host's options hold, just the two lobby bits change here.
  setup.options = with_bits<u16>(setup.options, record.options, lobby_options);
  return taken;
}

}  // namespace zq::netgame::match
