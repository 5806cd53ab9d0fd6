// Relay state: the record behind a relay client, shared by its connection and its messages.
#pragma once

#include <future>

#include "network/relay/quic-link.h"
#include "network/relay/relay-client.h"
#include "network/relay/relay-socket.h"
#include "network/relay/replay-window.h"
#include "network/rooms/online-json.h"

namespace kry::network {

inline constexpr std::chrono::seconds recovery_time{60};
inline constexpr char recovery_timed_out[] =
    "Online recovery timed out after 60 seconds; the match cannot continue safely";

inline constexpr char has_left[] = "This participant has left the online room";
inline constexpr char leave_command[] = R"({"type":"leave"})";

struct RelayClient::Impl {
  RelayConfig config;
  RelayCallbacks callbacks;
  RelayClock clock;
  RelayState state = RelayState::idle;
  std::string error_text, notice_text;
  bool pumping = false;

  // Of one attempt.
  Socket socket;
  std::unique_ptr<QuicLink> link;
  FrameReader reader;
  std::deque<std::vector<u8>> outgoing;
  std::size_t queued_bytes = 0;
  bool hello_sent = false, welcomed = false;
  u64 sent = 0;  // the highest sequence handed to this connection
  Moment connect_started, last_ping;

  // What outlives attempts.
  std::future<std::vector<ServerAddress>> look_up;  // valid until its answer is taken
  std::vector<ServerAddress> addresses;             // of the last look-up that found any
  std::size_t address_index = 0;
  bool resumable = false, resend_pending = false, leaving = false;
  Moment retry_at;
  std::optional<Moment> recovery_deadline;
  ReplayWindow replay;
  u64 delivered = 0, datagram_counter = 0;

  // The recovery barrier.
  u64 epoch = 0, paused_epoch = 0, revision = 0, pause_tick = 0, target_tick = 0;
  bool frozen = false, drained = false;

  // relay-client.cpp. Those that answer do so with false when the client has failed or lost its connection.
  void find_server();
  void ask_for_server();
  void take_server();
  bool begin();
  void pass(u32 budget_ms);
  bool receive_packets();
  bool read_frames();
  bool enqueue(std::string_view text);
  void flush_stream();
  bool flush_packets();
  bool lost();
  bool hung_up();
  bool fail(std::string text);
  void release();
  void begin_recovery();

  // relay-messages.cpp
  bool say_hello();
  bool frame(std::string_view text);
  void datagram(std::span<const u8> bytes);
};

}  // namespace kry::network
