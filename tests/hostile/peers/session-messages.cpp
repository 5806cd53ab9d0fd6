/*
 * Gives the same bytes to a hosting engine and to a joining one, as stream and as datagram, then
 * closes the stream and leaves. What the engines make of them is not judged: the answer depends
 * only on whether decode_message accepts the bytes. The samples are an encoded player table and an
 * encoded request for a player id.
 */
#include "netgame/session/engine.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace netgame::dplay;

constexpr Address peer{{10, 0, 0, 1}, 2300};

void begin(Engine& engine) {
  // Drops what an engine sends and answers true.
  const auto swallow = [](void*, const Address&, const u8*, std::size_t) { return true; };
  engine_init(engine, {}, {.send_stream = swallow, .send_datagram = swallow});
}

// Each message goes to a host and to a machine that takes its sender for the host.
std::string hear(std::span<const u8> bytes) {
  Engine host, guest;
  begin(host);
  begin(guest);
  engine_host(host, {}, "", "Host");
  // Comes after engine_host, so that whatever it put there is replaced by the same value on each
  // run.
  host.session.instance = {};
  guest.found.push_back({{}, peer, 0});
  engine_join(guest, {}, 0);
  for (Engine* engine : {&host, &guest}) {
    engine_on_stream(*engine, peer, bytes.data(), bytes.size(), 0);
    engine_on_datagram(*engine, peer, bytes.data(), bytes.size(), 0);
    engine_on_stream_closed(*engine, peer);
    engine_leave(*engine);
  }
  Message message;
  return decode_message(bytes.data(), bytes.size(), &message) == decoded ? "" : "no message";
}

std::vector<u8> player_table() {
  Message table = message_of(super_enum_players_reply, 3);
  table.session.name = "Game";
  // Two pairs: 1 and 3 carry the system flag, and 2 and 4 refer to them in their last number.
  table.players = {{1, true, peer, peer, system_player_flag, 1, ""},
                   {3, true, {}, {}, system_player_flag, 3, ""},
                   {2, false, {}, {}, 0, 1, "Host"},
                   {4, false, {}, {}, 0, 3, "Guest"}};
  return encode_message(table);
}

std::vector<u8> player_request() {
  Message message = message_of(request_player_id);
  message.request = {{}, true, false, 2350, "Guest", "sesame"};
  return encode_message(message);
}

const FileFormat table_format{"SessionPlayerTable", player_table, hear};
const FileFormat request_format{"SessionPlayerRequest", player_request, hear};

}  // namespace
}  // namespace zq::test
