// Relay messages: what a relay client says and accepts, from its hello to the proof that ends a recovery.
#include <utility>

#include "network/relay/base64.h"
#include "network/relay/relay-state.h"

namespace kry::network {
namespace {

using Impl = RelayClient::Impl;
using json::Node;
using json::number;
using json::string;

constexpr u64 max_tick = UINT32_MAX, max_catch_up_ticks = 120;
constexpr std::size_t digest_bytes = 32;
constexpr std::string_view room_commands[] = {"admit", "settings", "player", "ready",    "start",
                                              "chat",  "leave",    "ping",   "pause_ack"};

bool say(Impl& client, const Node& message) { return client.enqueue(json::write(message)); }

bool acknowledge_deliveries(Impl& client) {
  return say(client, json::object({{"type", string("ack")}, {"delivery", number(client.delivered)}}));
}

void mark_as_recovery(Node& data, u64 epoch) {
  json::set(data, "type", string("recovery_data"));
  json::set(data, "epoch", number(epoch));
}

bool take_welcome(Impl& client, const Node& message) {
  u64 sequence = 0, delivery = 0;
  if (client.welcomed || !json::integer(message, "sequence", sequence, true) ||
      participant_id_of(message, "participantId") != client.config.participant_id ||
      !json::integer(message, "delivery", delivery, true) || delivery > client.delivered ||
      !client.replay.resume(sequence))
    return client.fail("Online session cannot be reconciled");
  client.welcomed = client.resumable = client.resend_pending = true;
  client.state = client.recovery_deadline ? RelayState::recovering : RelayState::joined;
  return client.delivered == 0 || acknowledge_deliveries(client);
}

bool take_acceptance(Impl& client, const Node& message) {
  u64 sequence = 0;
  return (json::integer(message, "sequence", sequence) && client.replay.accepted(sequence)) ||
         client.fail("Invalid online input acknowledgement");
}

// Empty when its sender has spoiled it, which is no reason to stop listening to the others.
std::vector<u8> payload_of(const Node& message) try {
  std::vector<u8> payload = windows::unbase64(json::text(message, "payload"));
  return payload.size() <= max_reliable_payload_bytes ? payload : std::vector<u8>{};
} catch (const std::runtime_error&) {
  return {};
}

bool take_delivery(Impl& client, const Node& message) {
  const u32 sender = participant_id_of(message, "sender");
  u64 delivery = 0;
  json::integer(message, "delivery", delivery);
  if (sender == 0 || sender == client.config.participant_id || delivery == 0)
    return client.fail("Invalid online delivery");
  if (delivery <= client.delivered) return acknowledge_deliveries(client);
  if (delivery != client.delivered + 1) return client.fail("Online delivery sequence gap");

  if (const auto& deliver = client.callbacks.on_delivery) deliver(sender, payload_of(message), true);
  client.delivered = delivery;
  client.drained = false;
  ++client.revision;
  return client.link && acknowledge_deliveries(client);
}

bool take_target_tick(Impl& client, const Node& holder, bool frozen) {
  u64& tick = client.target_tick;
  const bool valid = json::integer(holder, "catchupTick", tick, true) && tick <= max_tick;
  const bool bounded = frozen && client.paused_epoch == client.epoch;
  if (valid && (!bounded || (tick >= client.pause_tick && tick <= client.pause_tick + max_catch_up_ticks))) return true;
  return client.fail("Invalid online recovery tick fence");
}

bool resend_unaccepted(Impl& client) {
  client.resend_pending = false;
  for (const PendingFrame& frame : client.replay.frames) {
    if (frame.sequence <= client.sent) continue;
    if (client.state == RelayState::recovering) {
      Node data = json::parse(frame.text, max_frame_text_bytes);
      mark_as_recovery(data, client.epoch);
      if (!say(client, data)) return false;
    } else if (!client.enqueue(frame.text)) {
      return false;
    }
    client.sent = frame.sequence;
  }
  return true;
}

bool take_room(Impl& client, const Node& message) {
  const Node* room = find_entry(message, "room");
  u64 epoch = 0;
  if (!room || !json::integer(*room, "epoch", epoch, true) || !valid_room_members(*room))
    return client.fail("Invalid online room state");
  if (std::exchange(client.epoch, epoch) != epoch) client.paused_epoch = 0;
  client.frozen = json::is_true(*room, "frozen");
  client.drained = json::is_true(*room, "drained");
  if (!take_target_tick(client, *room, client.frozen)) return false;

  const std::string_view state = json::text(*room, "state");
  if (state == "paused") {
    ++client.revision;
    client.begin_recovery();
  } else if (state == "playing" || state == "lobby") {
    client.state = RelayState::joined;
    client.recovery_deadline.reset();
  } else {
    return client.fail("Online room has ended");
  }
  if ((client.resend_pending || client.state == RelayState::recovering) && !resend_unaccepted(client)) return false;
  if (client.leaving) return client.enqueue(leave_command);
  if (client.callbacks.on_room) client.callbacks.on_room(json::write(*room));
  return true;
}

bool take_barrier(Impl& client, const Node& message, std::string_view type) {
  u64 epoch = 0;
  if (!json::integer(message, "epoch", epoch) || epoch != client.epoch)
    return client.fail("Invalid online recovery barrier");
  if (type != "frozen")
    client.drained = type == "drained";
  else if (take_target_tick(client, message, true))
    client.frozen = true;
  else
    return false;
  ++client.revision;
  return true;
}

bool take_departure(Impl& client, const Node& message) {
  const u32 participant = participant_id_of(message, "participantId");
  if (participant == 0) return client.fail("Invalid online departure");
  if (participant == client.config.participant_id) return client.fail(has_left);
  if (client.callbacks.on_departed) client.callbacks.on_departed(participant);
  return true;
}

const char* failure_text(std::string_view reason) {
  if (reason == "recovery deadline exceeded") return recovery_timed_out;
  if (reason == "shared state digest mismatch")
    return "Online recovery checkpoints disagree; the match cannot continue safely";
  if (reason == "catch-up exceeds 120 tick limit") return "Recovery exceeds the 120-tick catch-up limit";
  return "Online server rejected the session or recovery request";
}

bool send_unreliable(Impl& client, u32 target, std::span<const u8> payload) {
  if (client.state != RelayState::joined || payload.size() > max_unreliable_payload_bytes ||
      client.datagram_counter == UINT64_MAX)
    return false;
  return client.link->send_datagram(relay_datagram(target, ++client.datagram_counter, payload));
}

bool send_reliable(Impl& client, u32 target, std::span<const u8> payload) {
  const bool recovering = client.state == RelayState::recovering;
  if ((client.state != RelayState::joined && !recovering) || payload.size() > max_reliable_payload_bytes) return false;
  const u64 sequence = client.replay.next_sequence;
  Node data = json::object({{"type", string("data")},
                            {"target", number(target)},
                            {"sequence", number(sequence)},
                            {"payload", string(windows::base64(payload))}});
  if (recovering) mark_as_recovery(data, client.epoch);
  const std::string text = json::write(data);
  if (!client.replay.push(text)) return client.fail("Online reliable replay window is full");
  // Between a welcome and the room's state, older frames still wait to be sent again: this one may not overtake them.
  if (!client.welcomed || std::max(client.sent, client.replay.acknowledged) + 1 != sequence) return true;
  if (!client.enqueue(text)) return false;
  client.sent = sequence;
  return true;
}

}  // namespace

bool Impl::say_hello() {
  return say(*this, json::object({{"type", string("hello")},
                                  {"roomId", string(config.room_id)},
                                  {"participantId", number(config.participant_id)},
                                  {"token", string(config.token)},
                                  {"protocolVersion", number(online_protocol_version)},
                                  {"contentFingerprint", string(config.content_fingerprint)}}));
}

bool Impl::frame(std::string_view text) {
  const Node message = json::parse(text, max_frame_text_bytes);
  const std::string_view type = json::text(message, "type");
  if (type.empty()) return fail("Invalid online control frame");
  if (type == "welcome") return take_welcome(*this, message);
  if (!welcomed) return fail("Online server sent unauthenticated session data");
  if (type == "accepted") return take_acceptance(*this, message);
  if (type == "data") return take_delivery(*this, message);
  if (type == "room") return take_room(*this, message);
  if (type == "frozen" || type == "recovery_wait" || type == "drained") return take_barrier(*this, message, type);
  if (type == "departed") return take_departure(*this, message);
  if (type == "error" || type == "recovery_failed") return fail(failure_text(json::text(message, "reason")));
  if (type == "command_error") {
    notice_text = "The room command is unavailable in its current state.";
    if (callbacks.on_notice) callbacks.on_notice();
  }
  return true;
}

void Impl::datagram(std::span<const u8> bytes) {
  const std::size_t payload_bytes = bytes.size() - std::min(bytes.size(), relay_datagram_header_bytes);
  if (!welcomed || payload_bytes == 0 || payload_bytes > max_unreliable_payload_bytes ||
      bytes[0] != relay_datagram_kind)
    return;
  const u32 sender = read_be32(&bytes[datagram_participant_offset]);
  if (sender != 0 && sender <= max_participant_id && sender != config.participant_id && callbacks.on_delivery)
    callbacks.on_delivery(sender, bytes.last(payload_bytes), false);
}

bool RelayClient::send(u32 target, std::span<const u8> payload, bool reliable) {
  if (target > max_participant_id || payload.empty()) return false;
  return reliable ? send_reliable(*impl_, target, payload) : send_unreliable(*impl_, target, payload);
}

bool RelayClient::has_room() const {
  // Half the bytes only: the frames grow a little when they are sent again in a recovery.
  return impl_->replay.frames.size() < max_pending_frames && impl_->replay.bytes < max_buffered_bytes / 2;
}

bool RelayClient::control(std::string_view text) {
  const Node command = json::parse(text, max_frame_text_bytes);
  if (!impl_->welcomed || !std::ranges::count(room_commands, json::text(command, "type"))) return false;
  impl_->notice_text.clear();
  return impl_->enqueue(text);
}

void RelayClient::acknowledge_pause(u64 tick) {
  Impl& client = *impl_;
  if (client.state != RelayState::recovering || !client.welcomed || client.paused_epoch == client.epoch) return;
  if (tick > max_tick) return void(client.fail("Invalid local recovery tick"));
  if (!say(client,
           json::object({{"type", string("pause_ack")}, {"epoch", number(client.epoch)}, {"tick", number(tick)}})))
    return;
  client.paused_epoch = client.epoch;
  client.pause_tick = tick;
}

bool RelayClient::submit_recovery_proof(u64 tick, std::string_view digest) {
  Impl& client = *impl_;
  if (client.state != RelayState::recovering || !client.welcomed || !client.frozen || !replay_drained() ||
      !valid_hex(digest, digest_bytes))
    return false;
  return say(client, json::object({{"type", string("recovered")},
                                   {"epoch", number(client.epoch)},
                                   {"tick", number(tick)},
                                   {"digest", string(digest)}}));
}

bool RelayClient::replay_drained() const {
  return impl_->replay.frames.empty() && (impl_->state != RelayState::recovering || impl_->drained);
}

bool RelayClient::frozen() const { return impl_->frozen; }
u64 RelayClient::recovery_epoch() const { return impl_->epoch; }
u64 RelayClient::recovery_revision() const { return impl_->revision; }
u64 RelayClient::recovery_target_tick() const { return impl_->target_tick; }

}  // namespace kry::network
