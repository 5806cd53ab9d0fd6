/*
 * Keeps this machine's side of a shared match: who sits where, what is told to the others and
 * which of their records are let in. net_match_begin fills the seats, net_match_attach ties them
 * to the loaded world, and net_match_detach ends it. Records come in through net_match_apply,
 * which sorts out strangers and leftovers before dispatch hands them to the apply functions; they
 * go out through broadcast or send_to_machine. net_match_after_tick sends state while ticks run,
 * and net_match_frame does what must go on without them. The phase governs both ways: loading
 * holds sending back, ended stops everything.
 */
#include "netgame/match/net-match.h"

#include <algorithm>
#include <cstring>

#include "data/legacy-defs.h"
#include "netgame/match/net-parts.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"

namespace zq::netgame::match {
namespace {

constexpr u32 standing_round_ms = 200;  // as often as in a match that runs
constexpr i32 sharing_spacing = 30;

// --- Seats ---

bool is_local(const Player& player) {
  return player.controller == controller::human || player.controller == controller::computer;
}

// Two local players share this machine, and a local one shares none with a remote one. Two remote
// ones need the same group number, where 0 means no group and matches nobody, not even another 0.
bool on_one_machine(const Player& a, const Player& b) {
  if (is_local(a) || is_local(b)) return is_local(a) && is_local(b);
  return a.link.machine_group != 0 && a.link.machine_group == b.link.machine_group;
}

// A machine's human speaks for it.
u8 speaker_of(const NetMatch& net, u8 player) {
  // The seat returned here becomes the machine's number: with a human in seat 2 and his computer
  // player in seat 5, both get 2. A computer player for whom no human is found counts as a machine
  // of its own.
  if (net.seats[player].human) return player;
  for (u8 other = 0; other < player_count; ++other) {
    if (net.seats[other].human && on_one_machine(net.seats[other].player, net.seats[player].player)) return other;
  }
  return player;
}

// Builds both directions at once: ids gives the id at a place, places the place of an id. The list
// must start empty for places to match the definition table. If two names share an id, emplace
// keeps the first. strnlen is used because a name may fill its array without a closing zero.
template <class Definition, std::size_t Size>
void list_names(std::span<const Definition> definitions, const char (Definition::*name)[Size], std::vector<u32>& ids,
                std::map<u32, u16>& places) {
  for (const Definition& definition : definitions) {
    ids.push_back(name_id({definition.*name, strnlen(definition.*name, Size)}));
    places.emplace(ids.back(), static_cast<u16>(ids.size() - 1));
  }
}

// --- Sending ---

bool may_send(const NetMatch& net) { return !net.replay() && net.phase != NetMatch::Phase::ended; }

// --- Receiving ---

template <class Record>
Verdict apply_as(NetMatch& net, Sender sender, Bytes bytes) {
  const auto record = decode<Record>(bytes);
  return record ? apply(net, sender, *record) : Verdict{"it is malformed"};
}

// Compares the first byte with the kind of each listed record and decodes as the one that fits. An
// empty result means that none fitted, which is different from a refusal and lets dispatch go on
// to its next list.
template <class... Records>
std::optional<Verdict> apply_one_of(NetMatch& net, Sender sender, Bytes bytes) {
  std::optional<Verdict> verdict;
  ((Kind{bytes[0]} == Records::kind ? void(verdict = apply_as<Records>(net, sender, bytes)) : void()), ...);
  return verdict;
}

// The battle room's last words may still be under way when the match has begun.
bool left_over(const NetMatch& net, Sender sender, u8 kind) {
  constexpr u8 first_recorder_kind = 246;
  const Kind known{kind};
  // These two need a loaded match; before that they are dropped without counting as refused.
  if (known == Kind::chat || known == Kind::recorder) return !net.match;
  if (known == Kind::setup || known == Kind::alliance || known == Kind::team) {
    // A setup from there may say that its player watches, which the host heard too late.
    const bool from_room = known == Kind::setup && !net.seats[sender.machine].loading.ready;
    // Once the match is attached, a setup is still dropped while its sender loads, but an alliance
    // or team record is let through to dispatch.
    return net.phase == NetMatch::Phase::loading && (!net.match || from_room);
  }
  // Kinds outside the match's own range are passed over in silence. The kinds named above have
  // returned already, so this range doesn't decide about them.
  return kind < static_cast<u8>(Kind::player_state) || kind >= first_recorder_kind;
}

// A terminal would obey some of the others.
std::string plain_letters(std::string name) {
  std::ranges::replace_if(
      name, [](char letter) { return letter < ' ' || letter > '~'; }, '?');
  return name;
}

// The first three kinds can be applied before there is a world; the check for net.match guards
// everything after them. Reading bytes[0] relies on net_match_apply having turned away empty
// records.
Verdict dispatch(NetMatch& net, Sender sender, Bytes bytes) {
  if (const auto verdict = apply_one_of<Loading, Removal, Departure>(net, sender, bytes)) return *verdict;
  if (!net.match) return {"the match is not loaded yet"};
  if (Kind{bytes[0]} == Kind::unit_states) return apply_unit_states(net, sender, bytes);
  if (Kind{bytes[0]} == Kind::recorder) return apply_recorder_message(net, sender, bytes);
  return apply_one_of<Script, Sprays, Shot, Health, PlayerState, UnitCreated, UnitFinished, UnitFlags, UnitKilled,
                      BuildHelp, Interception, CarryLink, Transfer, Feature, CommanderPlaced, BaseBuilding, Setup,
                      Settings, Alliance, Team, Speed, Pause, Gift, Sight, Chat, Vote>(net, sender, bytes)
      .value_or(Verdict{"its kind is unknown"});
}

// Of a record that was taken.
bool for_one_machine(const NetMatch& net, Sender sender, Bytes bytes) {
  // The result becomes to_all, reversed, in what observe is told. The decoded values can be used
  // unchecked, because a record that failed to decode was refused before this point.
  const Kind kind{bytes[0]};
  if (kind == Kind::transfer)  // for which there is no room: it goes back to its giver alone
    return !owns_slot(net, sender, decode<Transfer>(bytes)->unit.slot);
  if (kind == Kind::gift)  // the same
    return !speaks_for(net, sender, decode<Gift>(bytes)->from);
  if (kind == Kind::feature)
    return bytes.size() > 1 &&
           (bytes[1] == Feature::hit || bytes[1] == Feature::doubted || bytes[1] == Feature::answered);
  return kind == Kind::health || kind == Kind::build_help || kind == Kind::chat || kind == Kind::recorder;
}

}  // namespace

// --- The seats ---

void net_match_begin(NetMatch& net, std::span<const Player, player_count> players,
                     std::span<const PlayerSetupInfo, player_count> setups, const NetRules& rules, NetHost host) {
  // Clears whatever an earlier match left, held records and name lists included.
  net = {};
  net.host = std::move(host);
  net.rules = rules;
  net.last_frame_ms = net.now();
  for (u8 i = 0; i < player_count; ++i) {
    if (!players[i].active) continue;
    NetSeat& seat = net.seats[i];
    seat.player = players[i];
    seat.local = is_local(seat.player);
    // For a remote player the controller doesn't tell human from computer, so his setup decides.
    seat.human = seat.local ? seat.player.controller == controller::human : setups[i].state != controller::computer;
    seat.heard_ms = net.now();
  }
  // A second pass, because speaker_of looks through the other seats and needs them filled in.
  for (u8 i = 0; i < player_count; ++i) {
    if (!players[i].active) continue;
    net.seats[i].machine = speaker_of(net, i);
    if (net.seats[i].local) net.own_machine = net.seats[i].machine;
    // The first flagged player settles the host. If nobody is flagged it stays no_machine, and
    // net_match_judge picks by network id.
    if (net.host_machine == no_machine && (setups[i].flags & setup_flag::host)) net.host_machine = net.seats[i].machine;
  }
}

void net_match_attach(NetMatch& net, Match& match) {
  World& world = match.world;
  net.match = &match;
  net.lives.assign(world.unit_count, 0);
  net.told.assign(world.unit_count, {});
  net.rides.assign(world.unit_count, {});
  net.hand_overs.assign(world.unit_count, {});
  list_names<UnitDef>({world.unit_defs, world.unit_def_count}, &UnitDef::unit_name, net.unit_ids, net.unit_types);
  list_names<FeatureDef>({world.feature_defs, world.feature_def_count}, &FeatureDef::name, net.feature_ids,
                         net.feature_types);
  list_names<WeaponDef>({world.weapon_defs, weapon_type_count}, &WeaponDef::name, net.weapon_ids, net.weapon_types);
  world.tick_flags |= game_flag::network | game_flag::launched;
  world.judged_elsewhere = net.replay() || net_match_judge(net) != net.own_machine;
  bind_replication_hooks(net);
  begin_feature_watch(net);
  // Players who left while there was no world yet are dealt with now that there is one.
  for (u8 i = 0; i < player_count; ++i) {
    if (net.seats[i].gone) clear_away(net, i);
  }
}

// The phase is set even when no match was attached, so that sending and receiving stop in either
// case. The hooks are replaced before net.match is dropped, as they are reached through it.
void net_match_detach(NetMatch& net) {
  net.phase = NetMatch::Phase::ended;
  if (!net.match) return;
  // A rule that finds no listener in a shared match is a fault.
  net.match->listeners->replication_hooks = {};
  net.match->listeners->replication_hooks.health_route = [](void*, u16) -> u64 { return 0; };
  net.match->listeners->replication_hooks.health_shared = [](void*, u64, const sim::unit_health::HealthEvent&) {};
  net.match->world.tick_flags &= static_cast<u8>(~game_flag::network);
  net.match = nullptr;
}

u8 net_match_seat_of(const NetMatch& net, u32 network_id) {
  for (u8 i = 0; i < player_count; ++i) {
    if (net.seats[i].machine != no_machine && id_of(net, i) == network_id) return i;
  }
  return no_player;
}

// The host judges as long as he is there. After him it is the machine whose speaker has the lowest
// network id, so with 40, 12 and 77 left it is 12. Machines that agree on who is gone thus agree
// on the judge without asking each other. With nobody left the answer is no_machine.
u8 net_match_judge(const NetMatch& net) {
  if (net.host_machine != no_machine && !net.seats[net.host_machine].gone) return net.host_machine;
  u8 judge = no_machine;
  for (u8 i = 0; i < player_count; ++i) {
    if (net.seats[i].machine != i || net.seats[i].gone) continue;
    if (judge == no_machine || id_of(net, i) < id_of(net, judge)) judge = i;
  }
  return judge;
}

bool net_match_hosted_here(const NetMatch& net) { return !net.replay() && net.own_machine == net.host_machine; }

// True for one seat per remote machine, the speaker's, so a loop over the seats sends a record to
// a machine once.
bool is_peer(const NetMatch& net, u8 seat) {
  return net.seats[seat].machine == seat && !net.seats[seat].local && !net.seats[seat].gone;
}

PlayerSetupInfo& setup_of(const NetMatch& net, u8 player) { return net.match->world.setups[player]; }

std::string name_of(const NetMatch& net, u8 player) {
  const auto& name = net.seats[player].player.name;
  return {name, strnlen(name, sizeof name)};
}

// --- Sending ---

void broadcast(NetMatch& net, Bytes record, bool reliable) {
  // The record must not be empty, as its first byte is read below.
  if (!may_send(net)) return;
  const Kind kind{record[0]};
  // While loading, just these two kinds go out. Reliable records wait for send_held_records; the
  // others are dropped, as nothing promised their arrival.
  if (net.phase == NetMatch::Phase::loading && kind != Kind::loading && kind != Kind::removal) {
    if (reliable) net.held.emplace_back(record.begin(), record.end());
    return;
  }
  // Told once before the loop, however many peers there are, and even if there are none.
  tell(net.host.observe, Passage{net.own_machine, true, reliable}, record);
  for (u8 i = 0; i < player_count; ++i) {
    if (is_peer(net, i)) tell(net.host.send, id_of(net, net.own_machine), id_of(net, i), record, reliable);
  }
}

// Unlike broadcast, this holds nothing back: a record for one machine is dropped while loading.
// The range is checked before is_peer uses the number as an index.
void send_to_machine(NetMatch& net, u8 machine, Bytes record) {
  if (!may_send(net) || net.phase == NetMatch::Phase::loading || machine >= player_count) return;
  if (is_peer(net, machine)) tell(net.host.send, id_of(net, net.own_machine), id_of(net, machine), record, true);
}

void send_held_records(NetMatch& net) {
  // The list is emptied before the loop, so broadcast can't add to the one being walked.
  for (const auto& record : std::exchange(net.held, {})) broadcast(net, record);
}

// Not called by the engine.
void net_match_send(NetMatch& net, u32 to, Bytes record) {
  if (record.empty()) return;
  if (to == 0) return broadcast(net, record);
  if (const u8 seat = net_match_seat_of(net, to); seat != no_player)
    send_to_machine(net, net.seats[seat].machine, record);
}

// --- Receiving ---

bool net_match_receive(NetMatch& net, u32 from, Bytes record) {
  return net_match_apply(net, net_match_seat_of(net, from), record);
}

// False means refused; true covers both a record that was taken and one that was passed over in
// silence. Whichever seat sent it, the record is applied in the name of the sender's machine.
bool net_match_apply(NetMatch& net, u8 seat, Bytes record) {
  // Nobody listens to one who has no seat, or has lost it.
  if (record.empty() || seat >= player_count || net.phase == NetMatch::Phase::ended) return true;
  const NetSeat& from = net.seats[seat];
  if (from.machine == no_machine || from.local || net.seats[from.machine].gone) return true;
  const Sender sender{from.machine};
  // Comes before the leftover check, so even a record that is then dropped is noted as heard from
  // its machine.
  note_heard(net, sender);
  if (left_over(net, sender, record[0])) return true;

  const Verdict verdict = dispatch(net, sender, record);
  if (verdict.refusal) {
    ++net.refused_records;
    net.last_refusal = "record " + std::to_string(record[0]) + " of " + plain_letters(name_of(net, sender.machine)) +
                       " was refused: " + verdict.refusal;
    return false;
  }
  const bool reliable = !travels_without_receipt(Kind{record[0]});
  // Reached after the record was applied, so refused and leftover records are not observed.
  tell(net.host.observe, Passage{sender.machine, !for_one_machine(net, sender, record), reliable}, record);
  return true;
}

// --- Time ---

void net_match_after_tick(NetMatch& net) {
  if (!net.match || !may_send(net)) return;
  // With a spacing of 30 this falls on ticks 15, 45, 75 and so on.
  const i32 tick = net.match->world.game_tick;
  // Halfway between two payments of income: a gift counts at the next one, and is seen before more is given.
  if (tick % sharing_spacing == sharing_spacing / 2) share_with_allies(net);
  return_gifts_without_room(net);
  if (tick % unit_state_spacing == 0) settle_rides(net), send_unit_states(net);
  if (tick % player_state_spacing == 0) send_player_states(net);
  watch_features(net, false);
  send_sprays(net);
  net_match_repeat_sprays(net);
}

// The silence watch and the start run without a world too, since a machine may fall silent while
// others still load. When the match stands, no tick sends any state, so it is repeated from here
// at most every 200 ms, with player states added when state_round is even.
void net_match_frame(NetMatch& net, bool standing) {
  if (!may_send(net)) return;
  watch_silence(net);
  advance_start(net);
  if (!net.match || net.phase == NetMatch::Phase::loading) return;
  count_votes(net);
  if (!standing || net.now() - net.last_round_ms < standing_round_ms) return;
  send_unit_states(net);
  if (net.state_round % 2 == 0) send_player_states(net);
  watch_features(net, true);
}

}  // namespace zq::netgame::match
