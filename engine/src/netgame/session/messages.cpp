// Messages: what the session engines of two machines say to each other, as bytes.
#include "netgame/session/messages.h"

#include "netgame/session/message-bytes.h"

namespace zq::netgame::dplay {
namespace {

// The marker fills the upper twelve bits and the length the lower twenty, so a message of 100
// bytes begins with the word 0xFAB00064.
constexpr u32 length_marker = 0xFAB00000;
constexpr u32 length_mask = 0x000FFFFF;
constexpr u32 signature = 0x79616C70;  // "play"
constexpr u16 family_ipv4 = 2;
constexpr std::size_t socket_address_padding = 8;
// A question is as long as the longest answer, so that a forged sender gains nothing by asking.
constexpr std::size_t search_padding = 76;
constexpr std::size_t longest_text = 255;

// The port goes high byte first, unlike the numbers that put copies as they lie in memory: port
// 1000, 0x03E8, is written as 3, then 232.
void put_address(MessageWriter& out, const Address& address) {
  out.put<u8>(address.port >> 8);
  out.put<u8>(address.port & 0xFF);
  out.raw(address.ip);
}

Address get_address(MessageReader& in) {
  Address address;
  // Two statements, because within one expression the compiler may call the two reads in either
  // order, and the high byte has to be taken first.
  address.port = in.get<u8>() << 8;
  address.port |= in.get<u8>();
  for (u8& part : address.ip) part = in.get<u8>();
  return address;
}

// Writes a zero where the length belongs, since it isn't known yet; end_stream_message fills it
// in. The caller appends the body in between.
MessageWriter begin_stream_message(const Address& sender) {
  MessageWriter out;
  out.put<u32>(0);
  out.put(family_ipv4);
  put_address(out, sender);
  out.bytes.resize(out.bytes.size() + socket_address_padding);
  return out;
}

// Has to come last, as the length counts everything written, its own word included. It must fit
// into twenty bits, or it would run into the marker. The writer is empty afterwards.
std::vector<u8> end_stream_message(MessageWriter& out) {
  const u32 word = length_marker | static_cast<u32>(out.bytes.size());
  std::memcpy(out.bytes.data(), &word, sizeof word);
  return std::move(out.bytes);
}

// The order of the fields is the format itself: get_session has to read them in the same order and
// widths. A name that is too long is cut here, but refused when read.
void put_session(MessageWriter& out, const SessionDescription& session) {
  out.put(session.instance);
  out.put(session.max_players);
  out.put(session.current_players);
  out.put(session.flags);
  out.put(session.data);
  out.text(session.name, max_name_bytes);
}

SessionDescription get_session(MessageReader& in) {
  SessionDescription session;
  session.instance = in.get<InstanceId>();
  session.max_players = in.get<u32>();
  session.current_players = in.get<u32>();
  session.flags = in.get<u32>();
  session.data = in.get<decltype(session.data)>();
  session.name = in.text(max_name_bytes);
  return session;
}

void put_player(MessageWriter& out, const AnnouncedPlayer& player) {
  out.put(player.id);
  out.put(player.machine);
  out.put(player.flags);
  out.text(player.name, max_name_bytes);
  // This byte tells the reader whether two addresses follow; without them the next player in a
  // list begins right here.
  out.put<u8>(player.has_addresses);
  if (!player.has_addresses) return;
  put_address(out, player.stream);
  put_address(out, player.datagram);
}

AnnouncedPlayer get_player(MessageReader& in) {
  AnnouncedPlayer player;
  player.id = in.get<u32>();
  player.machine = in.get<u32>();
  player.flags = in.get<u32>();
  player.name = in.text(max_name_bytes);
  player.has_addresses = in.get<u8>() != 0;
  if (player.has_addresses) {
    player.stream = get_address(in);
    player.datagram = get_address(in);
  }
  // Zero stands for no player. Failing the reader here makes decode_message refuse the whole
  // message, not just this player.
  if (player.id == 0 || player.id >= player_id_limit) in.failed = true;
  return player;
}

void put_request(MessageWriter& out, const PlayerRequest& request) {
  out.put(request.instance);
  out.put<u8>(request.new_machine);
  out.put<u8>(request.watch);
  out.put(request.datagram_port);
  out.text(request.name, max_name_bytes);
  out.text(request.password, max_name_bytes);
}

PlayerRequest get_request(MessageReader& in) {
  PlayerRequest request;
  request.instance = in.get<InstanceId>();
  request.new_machine = in.get<u8>() != 0;
  request.watch = in.get<u8>() != 0;
  request.datagram_port = in.get<u16>();
  request.name = in.text(max_name_bytes);
  request.password = in.text(max_name_bytes);
  return request;
}

// The command alone decides which fields are sent; whatever else is set in the message is dropped.
// A command without a case goes out with an empty body.
void put_body(MessageWriter& out, const Message& message) {
  switch (message.command) {
    case enum_sessions:
      return out.bytes.resize(out.bytes.size() + search_padding);
    case enum_sessions_reply:
    case session_desc_changed:
      return put_session(out, message.session);
    case request_player_id:
      return put_request(out, message.request);
    case ping:
      out.put(message.secret);
      return out.put<u8>(message.after_host);
    case out_of_reach:
      return out.text(message.apart, longest_text);
    case request_player_reply:
      out.put(message.player_id);
      return out.put(message.result);
    case create_player:
    case add_forward_request:
    case add_forward:
      return put_player(out, message.announced);
    case delete_player:
    case player_data_changed:
    case player_name_changed:
      return out.put(message.player_id);
    case super_enum_players_reply:
      out.put(message.player_id);
      put_session(out, message.session);
      // The count has a single byte, so a list of 256 would be announced as empty while its
      // players still followed.
      out.put(static_cast<u8>(message.players.size()));
      for (const auto& player : message.players) put_player(out, player);
  }
}

void get_players(MessageReader& in, Message& message) {
  const std::size_t count = in.get<u8>();
  // Checked before the loop, so that a forged count can't make the list grow beyond what an engine
  // holds. The loop also ends at the first player that can't be read.
  if (count > max_engine_players) in.failed = true;
  while (!in.failed && message.players.size() < count) message.players.push_back(get_player(in));
}

// Nothing is checked field by field: a body that ends early yields zeros and marks the reader as
// failed, which decode_message asks about once at the end.
void get_body(MessageReader& in, Message& message) {
  switch (message.command) {
    case enum_sessions:
      in.raw(search_padding);
      break;
    case enum_sessions_reply:
    case session_desc_changed:
      message.session = get_session(in);
      break;
    case request_player_id:
      message.request = get_request(in);
      break;
    case ping:
      message.secret = in.get<u64>();
      message.after_host = in.get<u8>() != 0;
      break;
    case out_of_reach:
      message.apart = in.text(longest_text);
      break;
    case request_player_reply:
      message.player_id = in.get<u32>();
      message.result = in.get<u32>();
      break;
    case create_player:
    case add_forward_request:
    case add_forward:
      message.announced = get_player(in);
      break;
    case delete_player:
    case player_data_changed:
    case player_name_changed:
      message.player_id = in.get<u32>();
      break;
    case super_enum_players_reply:
      message.player_id = in.get<u32>();
      message.session = get_session(in);
      get_players(in, message);
      break;
    default:
      // Dropping the rest lets whole() succeed, so a message with a command unknown here still
      // decodes, with its sender, command and version.
      in.rest = {};  // its body is of no use here
  }
}

}  // namespace

// Gives 0 for a word without the marker or with a length outside the limits. It reads four bytes,
// so the caller must already have that many.
u32 stream_message_size(const u8* bytes) {
  const u32 word = base::load<u32>(bytes);
  const u32 size = word & length_mask;
  return (word & ~length_mask) == length_marker && size >= stream_header_bytes && size <= max_message_bytes ? size : 0;
}

Address stream_message_sender(const u8* bytes) {
  MessageReader in{{bytes, stream_header_bytes}};
  // Skips the length word and the family without checking either; the port comes next.
  in.raw(sizeof(u32) + sizeof family_ipv4);
  return get_address(in);
}

// The message is cleared first and filled as the reading goes on, so after any result but decoded
// it may be half filled.
int decode_message(const u8* bytes, std::size_t length, Message* message) {
  *message = {};
  if (length < stream_header_bytes) return too_short;
  const u32 size = stream_message_size(bytes);
  if (size == 0) return no_marker;
  // The bytes must be exactly one message: neither a part of one nor one with the next behind it.
  if (size != length) return wrong_length;
  // Player data has its sender's id in this place, so it ends here with no_signature instead of
  // being read as a command.
  if (base::load<u32>(bytes + stream_players_offset) != signature) return no_signature;

  MessageReader in{{bytes, length}};
  in.get<u32>();
  if (in.get<u16>() != family_ipv4) return bad_address;
  message->sender = get_address(in);
  in.raw(socket_address_padding + sizeof signature);
  message->command = in.get<u16>();
  message->version = in.get<u16>();
  get_body(in, *message);
  // Bytes left over count as an error just like missing ones.
  return in.whole() ? decoded : bad_body;
}

std::vector<u8> encode_message(const Message& message) {
  MessageWriter out = begin_stream_message(message.sender);
  out.put(signature);
  out.put(message.command);
  out.put(message.version);
  put_body(out, message);
  return end_stream_message(out);
}

std::vector<u8> encode_stream_data(const Address& sender, u32 from, u32 to, std::span<const u8> data) {
  MessageWriter out = begin_stream_message(sender);
  out.put(from);
  out.put(to);
  out.raw(data);
  return end_stream_message(out);
}

// Has no length word and no sender's address, unlike stream data, as a datagram keeps its own
// bounds. The data begins after sixteen bytes: two ids and the secret.
std::vector<u8> encode_datagram_data(u32 from, u32 to, u64 secret, std::span<const u8> data) {
  MessageWriter out;
  out.put(from);
  out.put(to);
  out.put(secret);
  out.raw(data);
  return std::move(out.bytes);
}

// Enough for commands whose body is just an id, such as delete_player; the other fields keep their
// defaults.
Message message_of(Command command, u32 player_id) {
  Message message;
  message.command = command;
  message.player_id = player_id;
  return message;
}

}  // namespace zq::netgame::dplay
