// Relay room: the rules of one room of the relay for tests.
#include "support/online/relay-room.h"

#include <utility>

#include "network/relay/base64.h"

namespace zq::test {

using namespace kry::network;
using json::boolean;
using json::number;
using json::object;
using json::string;

namespace {

// Keeps the rules of one room: its members, the deliveries they have yet to acknowledge, and the
// pause after a lost link. A link joins by hello; frame then sorts its messages into data,
// acknowledgements, barrier words and commands, and after_pass sends acceptances, gives up the
// lost and moves a recovery on. A recovery goes from paused through frozen and drained to equal
// proofs, and so back to playing, or else it ends the room. Nothing here locks, so calls must come
// one at a time.
constexpr u64 max_catch_up_ticks = 120;
// A pause may last 60 seconds, and one still missing after 50 is given up, which leaves the others
// ten to finish.
constexpr std::chrono::seconds recovery_time{60}, time_to_return{50};

u64 number_of(const json::Node& message, const char* key) {
  u64 value = 0;
  json::integer(message, key, value);
  return value;
}

std::string departure_of(u32 id) {
  return json::write(object({{"type", string("departed")}, {"participantId", number(id)}}));
}

}  // namespace

std::size_t RoomHistory::count(std::string_view type) const {
  return std::ranges::count_if(commands, [&](const auto& command) {
    return json::text(json::parse(command.second, max_frame_text_bytes), "type") == type;
  });
}

// The id must be new: a member already under it would be replaced, along with its counters and
// kept deliveries.
void RelayRoom::add(const Participant& participant) {
  if (members_.empty()) host_ = participant.id;
  members_[participant.id] = {participant};
  tell_room();
}

std::vector<Participant> RelayRoom::participants() const {
  std::vector<Participant> all;
  for (const auto& [id, member] : members_) all.push_back(member);
  return all;
}

// Null for a link that has not said hello, whose member has departed, or that a newer link has
// replaced.
RelayRoom::Member* RelayRoom::member_at(const QuicServer::Peer& peer) {
  for (auto& [id, member] : members_)
    if (member.peer == &peer) return &member;
  return nullptr;
}

void RelayRoom::tell_all(const Node& message) {
  const std::string text = json::write(message);
  for (auto& [id, member] : members_)
    if (member.peer) member.peer->say(text);
}

void RelayRoom::tell_room() {
  std::vector<Node> entries;
  for (const auto& [id, member] : members_)
    entries.push_back(object({{"id", number(id)},
                              {"name", string(member.name)},
                              {"admitted", boolean(member.admitted)},
                              {"ready", boolean(member.ready)},
                              {"connected", boolean(member.peer)},
                              {"spectator", boolean(member.spectator)}}));
  tell_all(object({{"type", string("room")},
                   {"room", object({{"id", string(id_)},
                                    {"state", string(history_.state)},
                                    {"host", number(host_)},
                                    {"epoch", number(history_.epoch)},
                                    {"frozen", boolean(frozen_)},
                                    {"drained", boolean(drained_)},
                                    {"catchupTick", number(target_tick_)},
                                    {"participants", json::list(std::move(entries))}})}}));
}

void RelayRoom::tell_barrier(const char* type) {
  tell_all(object({{"type", string(type)}, {"epoch", number(history_.epoch)}, {"catchupTick", number(target_tick_)}}));
}

// A refusal changes nothing. One who returns keeps its counters: the welcome says how far each
// direction came, and then the unacknowledged deliveries and the departures follow.
bool RelayRoom::hello(QuicServer::Peer& peer, const Node& message, Moment now) {
  const auto found = members_.find(participant_id_of(message, "participantId"));
  if (found == members_.end() || json::text(message, "token") != found->second.token ||
      json::text(message, "contentFingerprint") != fingerprint_ ||
      number_of(message, "protocolVersion") != online_protocol_version)
    return false;
  Member& member = found->second;
  // A newer link replaces the old one, and in a game this pauses as a loss would. It must happen
  // before the new peer is set, because link_ended finds the member by its old peer.
  if (member.peer) {
    member.peer->hanging_up = true;
    link_ended(*member.peer, now);
  }
  member.peer = &peer;
  member.lost.reset();
  ++history_.welcomes;
  peer.say(json::write(object({{"type", string("welcome")},
                               {"participantId", number(member.id)},
                               {"sequence", number(member.accepted)},
                               {"delivery", number(member.acknowledged)}})));
  tell_room();
  for (const std::string& delivery : member.kept) peer.say(delivery);
  for (const u32 id : departed_) peer.say(departure_of(id));
  return true;
}

void RelayRoom::take_data(Member& sender, const Node& message) {
  // After 4 only 5 is accepted; a gap or a repeat leaves the counter as it was.
  if (number_of(message, "sequence") != sender.accepted + 1) {
    history_.failure = "a sequence was skipped or repeated";
    return sender.peer->say(json::write(object({{"type", string("error")}, {"reason", string(history_.failure)}})));
  }
  ++sender.accepted;
  sender.acceptance_due = true;
  if (std::exchange(drained_, false)) tell_barrier("recovery_wait");
  const u64 target = number_of(message, "target");
  for (auto& [id, receiver] : members_) {
    // Cleared before any receiver is skipped, the sender included, since a proof given before this
    // data no longer describes the shared state.
    receiver.proof.clear();
    if (id == sender.id || !sender.admitted || !receiver.admitted || (target != 0 && target != id)) continue;
    // Decoded anew for each receiver, so that tamper can change one copy and leave the others
    // alone.
    std::vector<u8> payload = windows::unbase64(json::text(message, "payload"));
    if (tamper) tamper(sender.id, id, payload);
    // Kept even without a link, for hello to send again. With 7 acknowledged and 2 kept, this
    // delivery gets number 10.
    receiver.kept.push_back(json::write(object({{"type", string("data")},
                                                {"sender", number(sender.id)},
                                                {"delivery", number(receiver.acknowledged + receiver.kept.size() + 1)},
                                                {"payload", string(windows::base64(payload))}})));
    if (receiver.peer) receiver.peer->say(receiver.kept.back());
  }
}

void RelayRoom::take_acknowledgement(Member& member, const Node& message) {
  // One word covers all before it: with 4, 5 and 6 kept, an acknowledgement of 5 leaves only 6. An
  // older number drops nothing, and one too high stops when the queue is empty.
  for (const u64 delivery = number_of(message, "delivery"); member.acknowledged < delivery && !member.kept.empty();
       ++member.acknowledged)
    member.kept.pop_front();
}

// A proof that crossed a delivery on its way comes while the room is not drained, and counts for nothing.
void RelayRoom::take_barrier_word(Member& member, const Node& message, std::string_view type) {
  // Each pause has its own epoch, so late words from an earlier one are dropped here.
  if (history_.state != "paused" || number_of(message, "epoch") != history_.epoch) return;
  if (type == "pause_ack") member.pause_tick = number_of(message, "tick");
  if (type == "recovered" && drained_ && number_of(message, "tick") == target_tick_)
    member.proof = json::text(message, "digest");
}

// Answers false for a command that the state or the sender's role forbids. A leave erases the
// member, so the reference must not be used after it.
bool RelayRoom::take_command(Member& member, const Node& message, std::string_view type) {
  const bool may_choose = history_.state == "lobby" && member.admitted, is_host = member.id == host_;
  const auto is_set = [](const auto& entry) {
    return entry.second.ready && entry.second.admitted && entry.second.peer;
  };
  if (type == "leave") {
    depart(member.id);
  } else if (type == "admit" && is_host) {
    const auto asked = members_.find(participant_id_of(message, "target"));
    if (asked == members_.end() || asked->second.admitted) return false;
    // Admitting needs the lobby, while turning someone away works in any state.
    if (json::is_true(message, "admit") && !may_choose) return false;
    asked->second.admitted = json::is_true(message, "admit");
    if (!asked->second.admitted) depart(asked->first);
  } else if (type == "settings" && may_choose && is_host) {
    for (auto& [id, each] : members_) each.ready = false;
  } else if ((type == "player" || type == "ready") && may_choose) {
    member.ready = json::is_true(message, "ready");
  } else if (type == "start" && may_choose && is_host && std::ranges::all_of(members_, is_set)) {
    history_.state = "playing";
  } else if (type != "chat") {
    return false;
  }
  tell_room();
  return true;
}

void RelayRoom::frame(QuicServer::Peer& peer, const Node& message, const std::string& text) {
  Member& member = *member_at(peer);
  const std::string_view type = json::text(message, "type");
  if (type == "ping") return peer.say(R"({"type":"pong"})");
  if (type == "data" || type == "recovery_data") return take_data(member, message);
  if (type == "ack") return take_acknowledgement(member, message);
  if (type == "pause_ack" || type == "recovered") return take_barrier_word(member, message, type);
  // Copied now, because the command may erase the member before the history needs its id.
  const u32 id = member.id;
  if (!take_command(member, message, type)) return peer.say(R"({"type":"command_error"})");
  history_.commands.emplace_back(id, text);
}

void RelayRoom::datagram(QuicServer::Peer& peer, std::span<const u8> bytes) {
  const Member& sender = *member_at(peer);
  if (!sender.admitted || bytes.size() <= relay_datagram_header_bytes) return;
  const u32 target = read_be32(&bytes[datagram_participant_offset]);
  // Target 0 means all the others. Nothing is kept, so a receiver without a link misses the
  // datagram.
  for (auto& [id, receiver] : members_)
    if (id != sender.id && receiver.admitted && receiver.peer && (target == 0 || target == id))
      receiver.peer->link->send_datagram(relay_datagram(sender.id, 1, bytes.subspan(relay_datagram_header_bytes)));
}

// The word goes out before the erase, so the one departing hears it too. The id is remembered for
// those who connect later, and a departing host is followed by the lowest id left.
void RelayRoom::depart(u32 id) {
  for (auto& [other, member] : members_)
    if (member.peer) member.peer->say(departure_of(id));
  members_.erase(id);
  departed_.insert(id);
  if (id == host_ && !members_.empty()) host_ = members_.begin()->first;
}

void RelayRoom::link_ended(QuicServer::Peer& peer, Moment now) {
  Member& member = *member_at(peer);
  member.peer = nullptr;
  member.lost = now;
  if (member.admitted && (history_.state == "playing" || history_.state == "paused")) pause(now);
  tell_room();
}

// The others still need time to prove that they agree, and it runs out with the pause: so that one's beginning counts,
// though the missing one was back for a moment.
void RelayRoom::give_up_the_lost(Moment now) {
  const auto given_up = [&](const auto& entry) {
    const std::optional<Moment>& lost = entry.second.lost;
    // A pause begun at second 100 has its deadline at 160, so the lost are given up from 150, even
    // one whose link broke at 130. Outside a pause the time counts from the loss itself.
    return lost && now >= (history_.state == "paused" ? deadline_ - recovery_time : *lost) + time_to_return;
  };
  // Searched from the start each time, as depart erases the entry that the iterator points to.
  for (auto found = std::ranges::find_if(members_, given_up); found != members_.end();
       found = std::ranges::find_if(members_, given_up)) {
    depart(found->first);
    tell_room();
  }
}

void RelayRoom::hang_up_on(u32 participant) {
  if (QuicServer::Peer* peer = members_.at(participant).peer) peer->hanging_up = true;
}

// A further loss during a pause starts a new epoch and asks for all ticks and proofs again, but
// keeps the first deadline, so repeated losses cannot prolong the pause.
void RelayRoom::pause(Moment now) {
  if (std::exchange(history_.state, "paused") == "playing") deadline_ = now + recovery_time;
  ++history_.epoch;
  frozen_ = drained_ = false;
  for (auto& [id, member] : members_) {
    member.pause_tick.reset();
    member.proof.clear();
  }
}

void RelayRoom::fail_recovery(const char* reason) {
  history_.failure = reason;
  history_.state = "ended";
  tell_all(object({{"type", string("recovery_failed")}, {"reason", string(reason)}}));
}

void RelayRoom::advance_recovery(Moment now) {
  if (now >= deadline_) return fail_recovery("recovery deadline exceeded");
  std::set<u64> ticks;
  std::set<std::string> proofs;
  bool under_way = false;
  for (const auto& [id, member] : members_) {
    if (!member.admitted) continue;
    if (!member.peer || !member.pause_tick) return;
    ticks.insert(*member.pause_tick);
    proofs.insert(member.proof);
    under_way |= !member.kept.empty();
  }
  if (ticks.empty()) return;
  if (!std::exchange(frozen_, true)) {
    // The furthest member sets the goal: ticks 300 and 310 give 310, and the slower one has 10 to
    // catch up. A spread of 120 still passes and 121 fails.
    target_tick_ = *ticks.rbegin();
    if (target_tick_ - *ticks.begin() > max_catch_up_ticks) return fail_recovery("catch-up exceeds 120 tick limit");
    tell_barrier("frozen");
  }
  // Told once the admitted members have acknowledged everything; new data undoes it, and then it
  // is told again.
  if (!under_way && !std::exchange(drained_, true)) tell_barrier("drained");
  // An empty entry is a proof still to come. Equal digests fall together in the set, so more than
  // one entry means disagreement.
  if (proofs.contains("")) return;
  if (proofs.size() > 1) return fail_recovery("shared state digest mismatch");
  history_.state = "playing";
  ++history_.recoveries;
  frozen_ = drained_ = false;
  tell_room();
}

void RelayRoom::after_pass(Moment now) {
  // One word covers the whole pass: after 5, 6 and 7 only 7 is told. A member without a link finds
  // the number in its next welcome.
  for (auto& [id, member] : members_)
    if (std::exchange(member.acceptance_due, false) && member.peer)
      member.peer->say(json::write(object({{"type", string("accepted")}, {"sequence", number(member.accepted)}})));
  // Comes first, so that the recovery no longer waits for those given up.
  give_up_the_lost(now);
  if (history_.state == "paused") advance_recovery(now);
}

}  // namespace zq::test
