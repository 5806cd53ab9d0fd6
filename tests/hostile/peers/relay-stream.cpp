/*
 * Builds a stream of five framed JSON texts, the last of which carries a base64 piece, and feeds
 * it to a relay client whose callbacks lead into a Driver. The client takes the stream frame by
 * frame, and then the same bytes once more as a datagram. The answer is empty only if exactly one
 * delivery was counted; otherwise it is a fixed text or that of a runtime_error.
 */
#include "network/relay/base64.h"
#include "network/relay/driver-state.h"
#include "network/relay/relay-state.h"
#include "support/damaged-files.h"

namespace zq::test {
namespace {

using namespace kry::network;

std::vector<u8> sample() {
  dplay::Message ping = message_of(dplay::ping);
  // The same participant as the sender in the data text below.
  ping.sender = address_of_participant(2);
  std::vector<u8> piece = {1, 1, 0, 0, 0, 0, 0, dplay::stream_header_bytes, 0, 0, 0, 0};
  std::ranges::copy(encode_message(ping), std::back_inserter(piece));
  const std::string texts[] = {
      R"({"type":"welcome","participantId":7,"sequence":0})",
      R"({"type":"room","room":{"host":7,"epoch":1,"state":"paused","participants":[{"id":7,"name":"A",)"
      R"("admitted":true,"ready":false,"connected":true,"spectator":false}]}})",
      R"({"type":"frozen","epoch":1,"catchupTick":9})",
      R"({"type":"departed","participantId":3})",
      R"({"type":"data","sender":2,"delivery":1,"payload":")" + windows::base64(piece) + "\"}",
  };
  std::vector<u8> stream;
  for (const auto& text : texts) std::ranges::copy(stream_frame(text), std::back_inserter(stream));
  return stream;
}

// A client without a connection, with a driver behind it.
std::string read(std::span<const u8> stream) try {
  Driver driver;
  driver.clock = std::chrono::steady_clock::now;
  RelayClient::Impl client;
  // Matches the participantId of the sample's welcome.
  client.config.participant_id = 7;
  client.clock = driver.clock;
  client.callbacks = {std::bind_front(&Driver::on_delivery, &driver),
                      std::bind_front(&Driver::on_room, &driver),
                      std::bind_front(&Driver::on_departed, &driver),
                      {}};
  client.reader.append(stream);
  // Stops at the first false from pop or frame; the datagram is tried in either case.
  for (std::string text; client.reader.pop(text) && client.frame(text);) continue;
  client.datagram(stream);
  return client.delivered == 1 ? "" : "nothing was delivered";
} catch (const std::runtime_error& failure) {
  return failure.what();
}

const FileFormat format{"RelayStream", sample, read};

}  // namespace
}  // namespace zq::test
