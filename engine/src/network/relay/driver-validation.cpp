// Driver validation: no participant of a room speaks for another's players, or as its host.
#include "base/little-endian.h"
#include "network/relay/driver-state.h"

namespace kry::network {
namespace {

// Decides whether a message that came from one participant may reach the engine as his. Messages
// that decode as session commands are judged by command, and the rest as game data by the player
// id they carry. Both rest on the engine's player table, which links a player to a participant
// through his stream address. The room's owner also keeps a list of the player ids it has granted,
// filled by note_grant and consulted when a player is announced.
constexpr std::size_t max_grants = 64;
constexpr std::size_t datagram_prefix_bytes = 2;  // some engines put them before the players

// An unknown player and a local one both fail, so a remote participant cannot use the id of a
// player on this machine.
bool plays_at(const dplay::Engine& engine, u32 player_id, u32 sender) {
  const dplay::EnginePlayer* player = engine_find_player(engine, player_id);
  return player && !player->local && participant(player->stream) == sender;
}

// The size tests stand before sent_by_him, because it reads four bytes without a check of its own.
// A stream message must be exactly as long as its header says. A datagram passes if the sender's
// player id lies at byte 0 or, behind a prefix, at byte 2.
bool valid_game_data(const dplay::Engine& engine, u32 sender, std::span<const u8> message, bool stream) {
  const auto sent_by_him = [&](std::size_t at) { return plays_at(engine, zq::base::load<u32>(&message[at]), sender); };
  if (stream)
    return message.size() >= dplay::stream_header_bytes &&
           dplay::stream_message_size(message.data()) == message.size() && sent_by_him(dplay::stream_players_offset);
  return (message.size() >= dplay::datagram_header_bytes && sent_by_him(0)) ||
         (message.size() >= dplay::datagram_header_bytes + datagram_prefix_bytes && sent_by_him(datagram_prefix_bytes));
}

// A known id must already belong to the sender, and on the owner's machine it must also have been
// granted to him. Both addresses have to be his or zero.
bool valid_announcement(const Driver& driver, u32 sender, const dplay::AnnouncedPlayer& player) {
  const auto is_his = [&](const dplay::Address& address) {
    return address_ip_is_zero(address) || participant(address) == sender;
  };
  const auto granted = [&](const Driver::Grant& grant) {
    return grant.player == player.id && grant.participant == sender;
  };
  if (engine_find_player(driver.engine, player.id) && !plays_at(driver.engine, player.id, sender)) return false;
  if (driver.owns_room() && std::ranges::none_of(driver.granted_players, granted)) return false;
  return player.has_addresses && is_his(player.stream) && is_his(player.datagram);
}

}  // namespace

// When the table is full it is the greediest participant who loses a grant, so that nobody can void the others'.
void Driver::note_grant(u32 target, std::span<const u8> bytes) {
  dplay::Message message;
  if (decode_message(bytes.data(), bytes.size(), &message) != dplay::decoded) return;
  if (message.command != dplay::request_player_reply || message.result != dplay::admitted) return;
  // An id has one grant at a time, so a new grant replaces the former one even if it went to
  // another participant.
  std::erase_if(granted_players, [&](const Grant& grant) { return grant.player == message.player_id; });
  if (granted_players.size() >= max_grants)
    granted_players.erase(std::ranges::max_element(granted_players, {}, [&](const Grant& grant) {
      // The first of equal maxima is taken and the list runs from oldest to newest, so the
      // greediest loses his oldest grant. If participant 5 holds 40 of the 64 and the others
      // fewer, his first one goes.
      return std::ranges::count(granted_players, grant.participant, &Grant::participant);
    }));
  granted_players.push_back({message.player_id, target});
}

bool Driver::validate(u32 sender, std::span<const u8> bytes, bool stream) const {
  dplay::Message message;
  if (decode_message(bytes.data(), bytes.size(), &message) != dplay::decoded)
    return valid_game_data(engine, sender, bytes, stream);
  // This comes before the owner's exemption, so the owner too must give his own address as sender.
  if (participant(message.sender) != sender) return false;
  if (sender == owner_participant) return true;
  switch (message.command) {
    // These are for the host to say, and the owner has already returned above.
    case dplay::enum_sessions_reply:
    case dplay::request_player_reply:
    case dplay::you_are_dead:
    case dplay::session_desc_changed:
    case dplay::add_forward_reply:
    case dplay::super_enum_players_reply:
    case dplay::i_am_name_server:
      return false;
    case dplay::create_player:
    case dplay::add_forward_request:
    case dplay::add_forward:
      return valid_announcement(*this, sender, message.announced);
    case dplay::delete_player:
    case dplay::player_data_changed:
    case dplay::player_name_changed:
      return plays_at(engine, message.player_id, sender);
    default:
      return true;
  }
}

// Decodes the message again to describe it. Here announced is the participant named by the
// message's sender address, while owner comes from the stream address of the announced player.
std::string validation_failure(u32 sender, std::span<const u8> bytes) {
  using std::to_string;
  dplay::Message message;
  const int result = decode_message(bytes.data(), bytes.size(), &message);
  return "Online sender validation failed: command=" + to_string(message.command) + " parse=" + to_string(result) +
         " source=" + to_string(sender) + " announced=" + to_string(participant(message.sender)) +
         " owner=" + to_string(participant(message.announced.stream));
}

}  // namespace kry::network
