// Relay client: setting connections up, pumping them, and resuming after a loss.
#include <utility>

#include "base/asked-aside.h"
#include "network/relay/relay-state.h"

namespace kry::network {
namespace {

using namespace std::chrono_literals;

constexpr auto longest_wait = 50ms;
constexpr auto patience_before_next_address = 3s, patience_on_last_address = 10s;
constexpr auto retry_pause = 500ms;
constexpr auto ping_interval = 2s;
constexpr int packets_read_a_pass = 128, packets_sent_a_pass = 64;
constexpr std::size_t max_queued_frames = 256;

TlsCredentials trust_of(const RelayConfig& config) try {
  return load_certificate_bundle(config.certificate_bundle);
} catch (const std::runtime_error&) {
  throw std::runtime_error{"Cannot load online certificate trust bundle"};
}

}  // namespace

void RelayClient::Impl::release() {
  link.reset();
  socket = {};
  welcomed = false;
}

bool RelayClient::Impl::fail(std::string text) {
  error_text = std::move(text);
  state = RelayState::failed;
  release();
  return false;
}

void RelayClient::Impl::begin_recovery() {
  state = RelayState::recovering;
  if (!recovery_deadline) recovery_deadline = clock() + recovery_time;
}

bool RelayClient::Impl::lost() {
  const bool try_next = !welcomed && address_index + 1 < addresses.size();
  release();
  if (try_next) {
    ++address_index;
    begin();
    return false;
  }
  if (!resumable) return fail("Online TLS handshake or authentication failed");
  begin_recovery();
  ask_for_server();
  retry_at = clock() + retry_pause;
  return false;
}

// A relay may do so to one who has left, in place of an answer.
bool RelayClient::Impl::hung_up() { return leaving && welcomed ? fail(has_left) : lost(); }

void RelayClient::Impl::find_server() {
  state = RelayState::connecting;
  addresses = numeric_relay(config.host, config.port);
  if (!addresses.empty()) return void(begin());
  ask_for_server();
}

void RelayClient::Impl::ask_for_server() {
  if (!look_up.valid())
    look_up = zq::base::ask_aside([host = config.host, port = config.port] { return resolve_relay(host, port); });
}

// A relay may come back under another address; but a machine whose link is down may have no names at all.
void RelayClient::Impl::take_server() {
  if (!look_up.valid() || !zq::base::is_answered(look_up)) return;
  if (auto found = look_up.get(); !found.empty()) addresses = std::move(found);
}

bool RelayClient::Impl::begin() {
  release();
  reader.reset();
  outgoing.clear();
  queued_bytes = sent = 0;
  hello_sent = false;
  while (address_index < addresses.size() && !(socket = connect_relay_socket(addresses[address_index])))
    ++address_index;
  // A machine whose link is down has no routes: that is the very thing to be waited out.
  if (!socket && resumable) return lost();
  if (!socket) return fail(addresses.empty() ? "Cannot resolve online server" : "Cannot open online datagram socket");
  try {
    link = QuicLink::connect(trust_of(config), config.host, clock());
  } catch (const std::runtime_error& failure) {
    return fail(failure.what());
  }
  connect_started = last_ping = clock();
  state = resumable ? RelayState::recovering : RelayState::connecting;
  return flush_packets();
}

bool RelayClient::Impl::enqueue(std::string_view text) {
  if (outgoing.size() >= max_queued_frames / 2) flush_stream();  // a burst of deliveries brings as many answers
  if (text.empty() || text.size() > max_frame_text_bytes || outgoing.size() >= max_queued_frames ||
      queued_bytes + frame_header_bytes + text.size() > max_buffered_bytes)
    return fail("Online connection send queue is full");
  queued_bytes += outgoing.emplace_back(stream_frame(text)).size();
  return true;
}

void RelayClient::Impl::flush_stream() {
  for (; link && link->has_room() && !outgoing.empty(); outgoing.pop_front()) {
    queued_bytes -= outgoing.front().size();
    link->write(std::move(outgoing.front()));
  }
}

bool RelayClient::Impl::flush_packets() {
  u8 packet[max_packet_bytes];
  for (int i = 0; link && i < packets_sent_a_pass; ++i) {
    const std::size_t length = link->next_packet(packet, clock());
    if (link->closed() || (length > 0 && !send_packet(socket, {packet, length}))) return lost();
    if (length == 0) break;
  }
  return true;
}

bool RelayClient::Impl::receive_packets() {
  u8 packet[UINT16_MAX + 1];
  for (int i = 0; i < packets_read_a_pass; ++i) {
    const auto [outcome, length] = receive_packet(socket, packet);
    if (outcome == ReceivedPacket::none) break;
    if (outcome == ReceivedPacket::failure) return lost();
    if (!link->receive({packet, length}, clock())) return fail("Online certificate or TLS handshake validation failed");
  }
  return true;
}

bool RelayClient::Impl::read_frames() {
  if (link->stream_ended()) return hung_up();
  const std::vector<u8> bytes = link->read();
  if (bytes.empty()) return true;
  if (!reader.append(bytes)) return fail("Online frame buffer limit exceeded");
  for (std::string text; reader.pop(text);)
    if (!frame(text) || !link) return false;
  return !reader.invalid || fail("Invalid online frame length");
}

void RelayClient::Impl::pass(u32 budget_ms) {
  if (recovery_deadline && clock() >= *recovery_deadline) return void(fail(recovery_timed_out));
  if (!link) {
    if (clock() < retry_at) return;
    take_server();
    if (addresses.empty() && look_up.valid()) return;
    address_index = 0;
    return void(begin());
  }
  if (link->idle_for_too_long(clock())) return void(lost());

  if (budget_ms > 0) {
    flush_stream();  // what waits to be said is what the answer is waited for
    if (!flush_packets()) return;
    const auto to_timer = std::chrono::ceil<std::chrono::milliseconds>(link->next_timer() - clock());
    zq::netgame::sock::Interest readable{&socket};
    zq::netgame::sock::wait_for(
        {&readable, 1},
        std::clamp(to_timer, 0ms, std::min(std::chrono::milliseconds{budget_ms}, longest_wait)).count());
  }
  if (!receive_packets()) return;
  link->handle_timers(clock());

  const auto patience = address_index + 1 < addresses.size() ? patience_before_next_address : patience_on_last_address;
  if (link->closed() || (!welcomed && clock() - connect_started > patience)) return void(hung_up());
  if (link->established() && !std::exchange(hello_sent, true)) {
    if (link->protocol() != relay_protocol) return void(fail("Online server negotiated a different protocol"));
    if (!say_hello()) return;
  }
  if (!read_frames()) return;
  while (const auto bytes = link ? link->next_datagram() : std::nullopt) datagram(*bytes);
  if (welcomed && clock() - last_ping >= ping_interval) {
    last_ping = clock();
    enqueue(R"({"type":"ping"})");
  }
  flush_stream();
  flush_packets();
}

RelayClient::RelayClient(RelayConfig config, RelayCallbacks callbacks, RelayClock clock)
    : impl_{std::make_unique<Impl>()} {
  impl_->config = std::move(config);
  impl_->callbacks = std::move(callbacks);
  impl_->clock = std::move(clock);
}

RelayClient::~RelayClient() = default;

bool RelayClient::connect() {
  impl_->find_server();
  return impl_->state == RelayState::connecting;
}

void RelayClient::pump(u32 budget_ms) {
  const RelayState now = impl_->state;
  if (impl_->pumping || now == RelayState::idle || now == RelayState::failed || now == RelayState::closed) return;
  impl_->pumping = true;
  try {
    impl_->pass(budget_ms);
  } catch (const std::exception& failure) {
    impl_->fail(failure.what());  // its frame is used up, so going on would lose it
  }
  impl_->pumping = false;
}

void RelayClient::reconnect() {
  if (!impl_->link || !impl_->resumable) return;
  u8 packet[max_packet_bytes];
  if (const std::size_t length = impl_->link->closing_packet(packet, impl_->clock()))
    send_packet(impl_->socket, {packet, length});
  impl_->lost();
}

bool RelayClient::leave() {
  impl_->callbacks = {};
  impl_->leaving = true;
  return control(leave_command);
}

void RelayClient::close() {
  if (leave()) pump(0);
  impl_->release();
  impl_->state = RelayState::closed;
}

bool RelayClient::knows_server() const { return !impl_->addresses.empty(); }
RelayState RelayClient::state() const { return impl_->state; }
const std::string& RelayClient::error() const { return impl_->error_text; }
const std::string& RelayClient::notice() const { return impl_->notice_text; }

}  // namespace kry::network
