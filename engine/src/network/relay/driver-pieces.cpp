// Driver pieces: the session engine's messages, cut to the relay's size and put together again.
#include <bit>
#include <cstdio>

#include "network/relay/driver-state.h"

namespace kry::network {
namespace {

// A piece begins with its version, its kind, two zeros, the length of the whole message and its own place in it.
constexpr u8 piece_version = 1, stream_kind = 1, datagram_kind = 2;
constexpr std::size_t total_offset = 4, place_offset = 8, piece_header_bytes = 12;
constexpr std::size_t max_piece_bytes = 49152;
constexpr std::size_t max_open_assemblies = 32;
constexpr std::size_t max_held_bytes = 8 << 20;

struct Piece {
  u8 kind = 0;
  u32 total = 0, place = 0;
  std::span<const u8> bytes;
};

std::vector<u8> encode(const Piece& piece) {
  std::vector<u8> payload(piece_header_bytes + piece.bytes.size());
  payload[0] = piece_version;
  payload[1] = piece.kind;
  write_be32(&payload[total_offset], piece.total);
  write_be32(&payload[place_offset], piece.place);
  std::ranges::copy(piece.bytes, payload.begin() + piece_header_bytes);
  return payload;
}

std::optional<Piece> decode(std::span<const u8> payload) {
  if (payload.size() < piece_header_bytes || payload[0] != piece_version || payload[2] != 0 || payload[3] != 0)
    return {};
  const Piece piece{payload[1], read_be32(&payload[total_offset]), read_be32(&payload[place_offset]),
                    payload.subspan(piece_header_bytes)};
  if (piece.kind != stream_kind && piece.kind != datagram_kind) return {};
  if (piece.total == 0 || piece.total > dplay::max_message_bytes) return {};
  if (piece.place > piece.total || piece.bytes.size() > piece.total - piece.place) return {};
  return piece;
}

// False only for a message that no honest sender would send.
bool hand_on(Driver& driver, u32 sender, std::span<const u8> message, u8 kind) {
  const bool stream = kind == stream_kind;
  // A datagram may overtake its player's creation or follow his removal; and who has left a session still gets what
  // was said before the others knew.
  if (!driver.validate(sender, message, stream)) return !stream || driver.engine.own_machine == 0;
  const auto hear = stream ? dplay::engine_on_stream : dplay::engine_on_datagram;
  hear(driver.engine, address_of_participant(sender), message.data(), message.size(), driver.now_ms());
  return true;
}

// A sender's next message begins afresh, whatever became of this one.
bool assemble(Driver& driver, u32 sender, const Piece& piece) {
  Assembly assembly{{}, piece.total, piece.kind};
  if (auto open = driver.assemblies.extract(sender); open && piece.place != 0) assembly = std::move(open.mapped());
  if (driver.assemblies.size() >= max_open_assemblies || piece.place != assembly.bytes.size()) return false;
  if (piece.total != assembly.total || piece.kind != assembly.kind) return false;
  assembly.bytes.insert(assembly.bytes.end(), piece.bytes.begin(), piece.bytes.end());
  if (assembly.bytes.size() == assembly.total) return hand_on(driver, sender, assembly.bytes, piece.kind);
  driver.assemblies.emplace(sender, std::move(assembly));
  return true;
}

}  // namespace

bool Driver::send(const dplay::Address& to, std::span<const u8> message, bool stream) {
  const u32 target = participant(to);
  if (message.empty() || message.size() > dplay::max_message_bytes || !client || target == no_participant) return false;
  Piece piece{stream ? stream_kind : datagram_kind, static_cast<u32>(message.size()), 0, message};
  if (!stream && piece_header_bytes + message.size() <= max_unreliable_payload_bytes)
    return client->send(target, encode(piece), false);

  if (client->state() != RelayState::joined && client->state() != RelayState::recovering) return false;
  if (stream && owns_room()) note_grant(target, message);
  for (; piece.place < piece.total; piece.place += piece.bytes.size()) {
    piece.bytes = message.subspan(piece.place, std::min<std::size_t>(max_piece_bytes, piece.total - piece.place));
    held_bytes += held.emplace_back(HeldPiece{target, encode(piece)}).bytes.size();
  }
  send_held();
  return client->state() != RelayState::failed;
}

// With too much held, it goes to the client all the same, which then fails with its own text.
void Driver::send_held() {
  while (!held.empty() && (client->has_room() || held_bytes > max_held_bytes)) {
    client->send(held.front().target, held.front().bytes, true);
    held_bytes -= held.front().bytes.size();
    held.pop_front();
  }
}

bool Driver::take(u32 sender, std::span<const u8> payload, bool reliable) {
  const auto piece = decode(payload);
  if (!piece) return false;
  const bool whole = piece->bytes.size() == piece->total;
  if (!reliable && (!whole || piece->kind != datagram_kind)) return false;
  return whole ? hand_on(*this, sender, piece->bytes, piece->kind) : assemble(*this, sender, *piece);
}

// Whoever sends what nobody can hear harms himself alone. He is named at first, and then ever less often.
void Driver::on_delivery(u32 sender, std::span<const u8> payload, bool reliable) {
  if (take(sender, payload, reliable) || !std::has_single_bit(++refused[sender])) return;
  const auto message = payload.subspan(std::min(payload.size(), piece_header_bytes));
  std::fprintf(stderr, "%s (%u so far)\n", validation_failure(sender, message).c_str(), refused[sender]);
}

}  // namespace kry::network
