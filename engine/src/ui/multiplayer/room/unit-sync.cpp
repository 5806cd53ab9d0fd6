/*
 * Settles between host and guests which unit types a match may use and under what limit. Tick by
 * tick a guest reports its rules digest, its unit count and the checksums of its units, then
 * acknowledges what it has received. The host keeps these reports per peer, judges its records
 * against them and sends out verdicts, which overwrite the guest's records. The state lives in
 * lobby.sync, which unit_sync_create must fill before ticks and messages can do useful work; its
 * queue of changed ids feeds unit_sync_pop_changed.
 */
#include "ui/multiplayer/room/unit-sync.h"

#include <algorithm>

#include "data/legacy-defs.h"
#include "netgame/unit-checksums.h"
#include "ui/multiplayer/room/lobby.h"
#include "ui/multiplayer/room/recorder-lines.h"

namespace zq::ui::frontend_multiplayer {
namespace {

using netgame::UnitSyncMessage;

constexpr u32 units_per_pass = 4;
constexpr u8 last_step = 99;  // later programs may know more steps than this one

std::optional<UnitSyncMessage> read_message(std::span<const u8> bytes) {
  UnitSyncMessage message;
  // A step that no branch here handles still passes up to 99, so the guest counts it as received
  // and its total keeps matching the host's.
  if (!read_record(bytes, message) || message.kind != netgame::lobby_kind::unit_sync || message.step > last_step)
    return {};
  return message;
}

// Packs a record into one word: enabled in the lowest byte, agreed in the next, the limit in the
// upper 16 bits. Enabled, agreed and limited to 5 gives 0x00050101; without a limit (-1) it is
// 0xFFFF0101. unit_sync_take_verdict unpacks it, so both must change together.
UnitSyncMessage verdict_of(const UnitSyncRecord& record) {
  return {.step = UnitSyncMessage::verdict,
          .a = record.id,
          .b = u32{record.enabled} | u32{record.agreed} << 8 | static_cast<u32>(record.limit) << 16};
}

void unit_sync_send(const Lobby& lobby, u32 to, const UnitSyncMessage& message) {
  if (lobby.net.send) lobby.net.send(lobby.net.context, to, record_bytes(message).data(), sizeof message);
}

// What the host sends to a peer has to go through here: the guest acknowledges its total of
// received messages, and what_is_missing compares that with sent.
void send_to_peer(const Lobby& lobby, UnitSyncPeer& peer, const UnitSyncMessage& message) {
  unit_sync_send(lobby, peer.player_id, message);
  ++peer.sent;
}

// An id waits in the queue once, however often it changes, because the record is looked up only
// when the id is popped.
void note_changed(UnitSync& sync, u32 id) {
  if (std::ranges::find(sync.changed, id) == sync.changed.end()) sync.changed.push_back(id);
}

void unit_sync_relay(Lobby& lobby, const UnitSyncRecord& record) {
  // This raises sent for each peer, so none of them is complete again until it has acknowledged
  // the new verdict.
  for (UnitSyncPeer& peer : lobby.sync.peers) send_to_peer(lobby, peer, verdict_of(record));
  note_changed(lobby.sync, record.id);
}

u32 unit_sync_content_checksum(const Lobby& lobby, LobbyUnit& unit) {
  if (!unit.checksum && lobby.services.unit_checksum) unit.checksum = lobby.services.unit_checksum(unit);
  return unit.checksum;
}

bool holds_alike(Lobby& lobby, const UnitSyncPeer& peer, UnitSyncRecord& record) {
  // A unit that the peer has not reported yet counts as different.
  const auto got = peer.units_got.find(record.id);
  if (got == peer.units_got.end()) return false;
  const i32 seat = slot_for_player_id(lobby, peer.player_id);
  // Where content is not compared, it is enough that the peer has reported the id.
  if (seat < 0 || !compares_content(slot_info(lobby, seat))) return true;
  // The host's own checksum is worked out at the first comparison and kept in the record; 0 means
  // not known yet.
  if (!record.checksum) {
    const auto unit = std::ranges::find(lobby.units.begin() + 1, lobby.units.end(), record.id, &LobbyUnit::id);
    if (unit != lobby.units.end()) record.checksum = unit_sync_content_checksum(lobby, *unit);
  }
  return got->second == record.checksum;
}

// Always from all that every peer has told: so a difference is not forgotten when somebody else comes or goes.
bool judge(Lobby& lobby, UnitSyncRecord& record) {
  // Without peers all_of gives true, so a host alone agrees to its whole catalogue. The return
  // value says whether the verdict changed, not what it is.
  const bool agreed =
      std::ranges::all_of(lobby.sync.peers, [&](const UnitSyncPeer& peer) { return holds_alike(lobby, peer, record); });
  return std::exchange(record.agreed, agreed) != agreed;
}

// Only after his setup record, which tells a human from a computer: a machine counts the messages to all its players.
bool to_be_followed(const Lobby& lobby, i32 seat) {
  return seat >= 0 && slot_remote_playing(lobby, slot_player(lobby, seat)) && seat_notes(lobby, seat).introduced;
}

const UnitSyncPeer* peer_of(const UnitSync& sync, u32 id) {
  const auto found = std::ranges::find(sync.peers, id, &UnitSyncPeer::player_id);
  return found == sync.peers.end() ? nullptr : &*found;
}

std::string other_rules_line(const Lobby& lobby, const UnitSyncPeer& peer) {
  const i32 seat = slot_for_player_id(lobby, peer.player_id);
  const std::string name{seat < 0 ? "" : text_of(slot_player(lobby, seat).name)};
  return "*** " + name + " plays by another mod's rules";
}

// Players may change their rules while the room is open.
void compare_rules(Lobby& lobby) {
  for (UnitSyncPeer& peer : lobby.sync.peers) {
    // A peer that has not told its digest yet passes as playing by the host's rules. The line is
    // spoken when the difference appears, not again at each tick.
    const bool others = peer.rules.value_or(lobby.rules_digest) != lobby.rules_digest;
    if (!std::exchange(peer.other_rules, others) && others) recorder_say(lobby, other_rules_line(lobby, peer));
  }
}

void host_pass(Lobby& lobby) {
  UnitSync& sync = lobby.sync;
  bool changed = std::erase_if(sync.peers, [&](const UnitSyncPeer& peer) {
    return !to_be_followed(lobby, slot_for_player_id(lobby, peer.player_id));
  });
  compare_rules(lobby);
  for (i32 seat = 0; seat < seat_count; ++seat) {
    const u32 id = id_of(slot_player(lobby, seat));
    if (!to_be_followed(lobby, seat) || peer_of(sync, id)) continue;
    for (const UnitSyncPeer& other : sync.peers) {
      if (other.other_rules) recorder_tell(lobby, id, other_rules_line(lobby, other));
    }
    sync.peers.push_back({.player_id = id});
    // This opening message makes the newcomer's received count nonzero; client_pass stays silent
    // until then.
    send_to_peer(lobby, sync.peers.back(), {});
    changed = true;
  }
  // Each record is relayed, changed or not, since a newcomer has heard no verdict. As he has
  // reported no unit yet, judge withdraws agreement from all of them until his checksums arrive.
  if (!changed) return;
  for (auto& [id, record] : sync.records) {
    judge(lobby, record);
    unit_sync_relay(lobby, record);
  }
}

u32 catalogue_count(const Lobby& lobby) {
  // Entry 0 of the catalogue is not reported, so this is one more than the units to tell: 1 for an
  // empty catalogue, at most 1025 for 1024 units.
  return std::clamp<u32>(static_cast<u32>(lobby.units.size()), 1, max_synced_units + 1);
}

void client_pass(Lobby& lobby) {
  UnitSync& sync = lobby.sync;
  const i32 host_seat = lobby_host_slot(lobby);
  if (sync.received == 0 || host_seat == no_player) return;
  const u32 host = id_of(slot_player(lobby, host_seat));
  const u32 count = catalogue_count(lobby);
  // rules_told starts empty, so the first pass always tells the digest; later passes do so when it
  // has changed.
  if (std::exchange(sync.rules_told, lobby.rules_digest) != lobby.rules_digest)
    unit_sync_send(lobby, host, {.step = UnitSyncMessage::rules, .b = lobby.rules_digest});
  // Zero means that the count is still to be told. With 10 units to report, one tick sends the
  // count, the next three send units 1-4, 5-8 and 9-10, and each tick after that sends an
  // acknowledgement.
  if (sync.next_unit == 0) {
    unit_sync_send(lobby, host, {.step = UnitSyncMessage::count, .b = count - 1});
    sync.next_unit = 1;
  } else if (sync.next_unit >= count) {
    unit_sync_send(lobby, host, {.step = UnitSyncMessage::ack, .b = sync.received});
  } else {
    for (const u32 end = std::min(sync.next_unit + units_per_pass, count); sync.next_unit < end; ++sync.next_unit) {
      LobbyUnit& unit = lobby.units[sync.next_unit];
      unit_sync_send(lobby, host,
                     {.step = UnitSyncMessage::unit, .a = unit.id, .b = unit_sync_content_checksum(lobby, unit)});
    }
  }
}

void take_report(Lobby& lobby, UnitSyncPeer& peer, const UnitSyncMessage& message) {
  const u32 a = message.a, b = message.b;
  if (message.step == UnitSyncMessage::rules) peer.rules = b;
  if (message.step == UnitSyncMessage::count) peer.units_expected = b;
  // Acknowledgements carry a running total, so the highest stays valid when an older one comes
  // late.
  if (message.step == UnitSyncMessage::ack) peer.acknowledged = std::max(peer.acknowledged, b);
  // The first report of an id stands: a repeated one neither replaces the checksum nor leads to a
  // new judgement.
  if (message.step != UnitSyncMessage::unit || peer.units_got.size() == max_synced_units ||
      !peer.units_got.emplace(a, b).second)
    return;
  const auto record = lobby.sync.records.find(a);
  if (record != lobby.sync.records.end() && judge(lobby, record->second)) unit_sync_relay(lobby, record->second);
}

// Empty when nothing is.
std::string what_is_missing(const UnitSyncPeer& peer) {
  using std::to_string;
  if (peer.units_expected == 0) return "No units_expected sent from player";
  if (peer.units_got.size() != peer.units_expected)
    return "expected " + to_string(peer.units_expected) + " units, got " + to_string(peer.units_got.size());
  if (peer.sent != peer.acknowledged)
    return "packets sent=" + to_string(peer.sent) + "  ackd=" + to_string(peer.acknowledged);
  return "";
}

}  // namespace

void unit_sync_create(Lobby& lobby, bool hosts) {
  lobby.sync = {.is_host = hosts};
  for (std::size_t i = 1; i < lobby.units.size() && i <= max_synced_units; ++i) {
    const LobbyUnit& unit = lobby.units[i];
    // A host begins with its units agreed, as nobody has contradicted; a guest waits for the
    // verdicts.
    lobby.sync.records[unit.id] = {
        .id = unit.id, .enabled = true, .agreed = hosts, .limit = unit.restricted ? 0 : no_unit_limit};
  }
}

void unit_sync_destroy(Lobby& lobby) { lobby.sync = {}; }

void unit_sync_tick(Lobby& lobby) { lobby.sync.is_host ? host_pass(lobby) : client_pass(lobby); }

void unit_sync_receive(Lobby& lobby, std::span<const u8> bytes, i32 sender_seat) {
  const auto message = read_message(bytes);
  if (!message) return;
  UnitSync& sync = lobby.sync;
  ++sync.received;
  if (!sync.is_host) {
    if (unit_sync_take_verdict(sync, bytes)) note_changed(sync, message->a);
    return;
  }
  const auto peer = std::ranges::find(sync.peers, id_of(slot_player(lobby, sender_seat)), &UnitSyncPeer::player_id);
  if (peer != sync.peers.end()) take_report(lobby, *peer, *message);
}

bool unit_sync_peer_complete(const Lobby& lobby, u32 player_id) {
  if (!lobby.sync.is_host) return false;
  const i32 seat = slot_for_player_id(lobby, player_id);
  // An empty seat and a computer have nothing to report, so they count as complete.
  if (seat < 0 || slot_computer(lobby, slot_player(lobby, seat))) return true;
  const UnitSyncPeer* peer = peer_of(lobby.sync, player_id);
  return peer && what_is_missing(*peer).empty();
}

bool unit_sync_complete(const Lobby& lobby) {
  return !lobby.sync.is_host || std::ranges::all_of(seats(*lobby.game), [&](const Player& player) {
    return !runs_elsewhere(player) || unit_sync_peer_complete(lobby, id_of(player));
  });
}

std::optional<std::string> unit_sync_diagnostic(const Lobby& lobby) {
  if (!lobby.sync.is_host) return {};
  for (const UnitSyncPeer& peer : lobby.sync.peers) {
    if (const std::string missing = what_is_missing(peer); !missing.empty()) return missing;
  }
  return "OK";
}

std::optional<UnitSyncRecord> unit_sync_pop_changed(Lobby& lobby) {
  if (lobby.sync.changed.empty()) return {};
  const u32 id = lobby.sync.changed.front();
  lobby.sync.changed.pop_front();
  return unit_sync_lookup(lobby, id);
}

UnitSyncRecord unit_sync_lookup(const Lobby& lobby, u32 id) {
  const auto found = lobby.sync.records.find(id);
  // An unknown id gives a record that is neither enabled nor agreed, with a limit of 0, and is not
  // added to the table.
  return found == lobby.sync.records.end() ? UnitSyncRecord{.id = id} : found->second;
}

bool unit_sync_set_enabled(Lobby& lobby, u32 id, bool enabled) {
  const auto found = lobby.sync.records.find(id);
  if (found == lobby.sync.records.end()) return false;
  UnitSyncRecord& record = found->second;
  // On a guest nothing is changed; the call only answers from the last verdict.
  if (lobby.sync.is_host && std::exchange(record.enabled, enabled) != enabled) unit_sync_relay(lobby, record);
  return record.enabled && record.agreed;
}

void unit_sync_set_limit(Lobby& lobby, u32 id, i32 limit) {
  const auto found = lobby.sync.records.find(id);
  if (!lobby.sync.is_host || found == lobby.sync.records.end()) return;
  if (std::exchange(found->second.limit, limit) != limit) unit_sync_relay(lobby, found->second);
}

void unit_sync_mark_units(const UnitSync& sync, std::span<UnitDef> definitions) {
  for (UnitDef& definition : definitions.subspan(definitions.empty() ? 0 : 1)) {
    const auto found = sync.records.find(netgame::sync::unit_type_id(text_of(definition.unit_name)));
    const UnitSyncRecord record = found == sync.records.end() ? UnitSyncRecord{} : found->second;
    // Cleared first, so that a flag from earlier cannot outlast a verdict against the unit. A
    // definition without a record ends up unavailable with a limit of 0.
    definition.unit_flags &= ~u32{unit_flag_available};
    if (record.enabled && record.agreed) definition.unit_flags |= unit_flag_available;
    definition.unit_limit = record.limit;
  }
}

std::vector<UnitSyncMessage> unit_sync_verdicts(const UnitSync& sync) {
  std::vector<UnitSyncMessage> verdicts;
  for (const auto& [id, record] : sync.records) verdicts.push_back(verdict_of(record));
  return verdicts;
}

bool unit_sync_take_verdict(UnitSync& sync, std::span<const u8> bytes) {
  const auto message = read_message(bytes);
  if (!message || message->step != UnitSyncMessage::verdict) return false;
  const u32 id = message->a, word = message->b;
  // A full table still takes new verdicts on ids it already knows.
  if (!sync.records.contains(id) && sync.records.size() >= max_synced_units) return false;
  // The shift of the signed word keeps the sign: 0x00050101 gives a limit of 5 and 0xFFFF0101
  // gives -1, below which no limit can fall.
  sync.records[id] = {.id = id,
                      .enabled = (word & 0xFF) != 0,
                      .agreed = (word & 0xFF00) != 0,
                      .limit = std::max(static_cast<i32>(word) >> 16, no_unit_limit)};
  return true;
}

}  // namespace zq::ui::frontend_multiplayer
