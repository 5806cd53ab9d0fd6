// QUIC link: one connection with one stream and datagrams, by ngtcp2 over GnuTLS.
#include "network/relay/quic-link.h"

#include <gnutls/crypto.h>
#include <ngtcp2/ngtcp2.h>
#include <ngtcp2/ngtcp2_crypto.h>
#include <ngtcp2/ngtcp2_crypto_gnutls.h>

#include <deque>
#include <stdexcept>
#include <utility>

#if NGTCP2_VERSION_NUM < 0x010000  // Debian 12 has 0.12, with older names
using ngtcp2_ccerr = ngtcp2_connection_close_error;
// Carries one reliable byte stream and unreliable datagrams over a QUIC connection, without
// touching a socket itself. The caller hands arriving packets to receive, fetches departing ones
// from next_packet, and calls handle_timers when next_timer is due. In between, ngtcp2 calls back
// into State, which holds the queues that read, write, send_datagram and next_datagram work on.
// Once closed is set, receive and next_packet do nothing more. Every moment passed in must come
// from the same clock.
constexpr auto ngtcp2_ccerr_set_application_error = ngtcp2_connection_close_error_set_application_error;
#endif

namespace kry::network {
namespace {

constexpr std::size_t connection_id_bytes = 16;
// Holds for each direction: an arriving datagram beyond it is dropped, a departing one is refused.
constexpr std::size_t max_waiting_datagrams = 64;
constexpr std::size_t pieces_a_packet = 64;
// QUIC needs TLS 1.3 and has no use for the compatibility mode meant for TLS over TCP, so both are
// fixed here.
constexpr char tls_priorities[] = "NORMAL:-VERS-ALL:+VERS-TLS1.3:%DISABLE_TLS13_COMPAT_MODE";

// Used while a link is being set up, where a failure leaves no link to return. Later failures set
// closed instead.
void require(bool done, const char* failure) {
  if (!done) throw std::runtime_error{failure};
}

// Nanoseconds since the clock's epoch; next_timer converts back the same way.
ngtcp2_tstamp stamp(Moment moment) { return moment.time_since_epoch() / std::chrono::nanoseconds{1}; }
bool draw(u8* out, std::size_t count) { return gnutls_rnd(GNUTLS_RND_RANDOM, out, count) == 0; }

ngtcp2_cid random_id() {
  ngtcp2_cid id{};
  id.datalen = connection_id_bytes;
  require(draw(id.data, id.datalen), "Secure random source unavailable");
  return id;
}

ngtcp2_settings settings(Moment now) {
  ngtcp2_settings s;
  ngtcp2_settings_default(&s);
  s.initial_ts = stamp(now);
  // Equal to the first windows granted in parameters, so automatic tuning cannot raise them above
  // what the link is willing to buffer.
  s.max_window = s.max_stream_window = max_buffered_bytes;
  s.max_tx_udp_payload_size = max_packet_bytes;
  s.no_tx_udp_payload_size_shaping = 1;  // else a full datagram never leaves, and blocks all behind it
  // Packets keep one size, because next_packet offers a buffer of max_packet_bytes and no more.
  s.no_pmtud = 1;
  return s;
}

ngtcp2_transport_params parameters() {
  ngtcp2_transport_params p;
  ngtcp2_transport_params_default(&p);
  p.max_idle_timeout = idle_timeout / std::chrono::nanoseconds{1};
  p.max_udp_payload_size = max_packet_bytes;
  p.initial_max_data = max_buffered_bytes;
  p.initial_max_stream_data_bidi_local = p.initial_max_stream_data_bidi_remote = max_buffered_bytes;
  // The peer may open a single two-way stream and, by the next line, no one-way streams.
  p.initial_max_streams_bidi = 1;
  p.initial_max_streams_uni = 0;
  p.disable_active_migration = 1;
  // The largest value, so that the packet size is what limits a datagram.
  p.max_datagram_frame_size = UINT16_MAX;
  return p;
}

}  // namespace

// ngtcp2 and GnuTLS keep pointers to this object and its members, so it must stay at one address;
// QuicLink holds it by unique_ptr. In unacknowledged, the pieces before next_piece are fully sent
// and wait for their acknowledgement, and the rest is still to be sent from next_byte on.
struct QuicLink::State {
  ngtcp2_conn* connection = nullptr;
  gnutls_session_t tls = nullptr;
  TlsCredentials credentials;
  std::optional<ServerCheck> server_check;  // a client's
  ngtcp2_crypto_conn_ref reference{};
  ngtcp2_sockaddr_in nowhere{};  // a link never moves, so its path may be any
  ngtcp2_path path{};
  Moment last_heard;

  bool established = false, closed = false, stream_ended = false;
  zq::i64 stream = -1;
  std::vector<u8> received;
  // ngtcp2 points into these until they are acknowledged.
  std::deque<std::vector<u8>> unacknowledged;
  u64 first_offset = 0, end_offset = 0;       // of those bytes in the stream
  std::size_t next_piece = 0, next_byte = 0;  // the first that was never sent
  std::deque<std::vector<u8>> datagrams_in, datagrams_out;

  // Set-up can throw halfway, so either handle may still be null. ngtcp2_conn_del accepts null,
  // and the session is tested. The connection goes first because it refers to the session.
  ~State() {
    ngtcp2_conn_del(connection);
    if (tls) gnutls_deinit(tls);
  }

  static State& of(void* user) { return *static_cast<State*>(user); }

  static int on_stream_data(ngtcp2_conn*, u32 flags, zq::i64 id, u64, const u8* bytes, std::size_t count, void* user,
                            void*) {
    State& state = of(user);
    // The accepting side learns its stream from the first data that arrives. The connecting side
    // opens the stream itself in write_stream.
    if (!state.server_check && state.stream < 0) state.stream = id;
    if (id != state.stream) return 0;  // never given its window back
    // The bytes stay here until read takes them, and until then their window is not given back.
    state.received.insert(state.received.end(), bytes, bytes + count);
    state.stream_ended |= (flags & NGTCP2_STREAM_DATA_FLAG_FIN) != 0;
    return 0;
  }

  static int on_acknowledged(ngtcp2_conn*, zq::i64, u64 offset, u64 count, void* user, void*) {
    State& state = of(user);
    // A piece is freed when the acknowledged end has passed all of it. With pieces of 100 and 50
    // bytes from offset 0, an end of 120 frees the first and moves first_offset to 100; the second
    // waits for 150. Testing next_piece keeps unsent pieces in place and front valid.
    while (state.next_piece > 0 && state.first_offset + state.unacknowledged.front().size() <= offset + count) {
      state.first_offset += state.unacknowledged.front().size();
      state.unacknowledged.pop_front();
      --state.next_piece;
    }
    return 0;
  }

  static ngtcp2_callbacks callbacks() {
    ngtcp2_callbacks c{};
    c.client_initial = ngtcp2_crypto_client_initial_cb;
    c.recv_client_initial = ngtcp2_crypto_recv_client_initial_cb;
    c.recv_retry = ngtcp2_crypto_recv_retry_cb;
    c.recv_crypto_data = ngtcp2_crypto_recv_crypto_data_cb;
    c.encrypt = ngtcp2_crypto_encrypt_cb;
    c.decrypt = ngtcp2_crypto_decrypt_cb;
    c.hp_mask = ngtcp2_crypto_hp_mask_cb;
    c.update_key = ngtcp2_crypto_update_key_cb;
    c.version_negotiation = ngtcp2_crypto_version_negotiation_cb;
    c.delete_crypto_aead_ctx = ngtcp2_crypto_delete_crypto_aead_ctx_cb;
    c.delete_crypto_cipher_ctx = ngtcp2_crypto_delete_crypto_cipher_ctx_cb;
    c.get_path_challenge_data = ngtcp2_crypto_get_path_challenge_data_cb;
    c.rand = [](u8* out, std::size_t count, const ngtcp2_rand_ctx*) { draw(out, count); };  // guards no secret
    c.get_new_connection_id = [](ngtcp2_conn*, ngtcp2_cid* id, u8* token, std::size_t count, void*) {
      id->datalen = count;
      // Without random bytes there is no usable id or reset token, so the callback reports
      // failure.
      return draw(id->data, count) && draw(token, NGTCP2_STATELESS_RESET_TOKENLEN) ? 0 : NGTCP2_ERR_CALLBACK_FAILURE;
    };
    c.handshake_completed = [](ngtcp2_conn*, void* user) {
      // From here on datagrams may leave, and a client may open its stream.
      of(user).established = true;
      return 0;
    };
    c.recv_stream_data = on_stream_data;
    c.acked_stream_data_offset = on_acknowledged;
    c.stream_reset = [](ngtcp2_conn*, zq::i64 id, u64, u64, void* user, void*) {
      // A reset of our stream counts as its end, like a regular finish.
      of(user).stream_ended |= id == of(user).stream;
      return 0;
    };
    c.recv_datagram = [](ngtcp2_conn*, u32, const u8* bytes, std::size_t count, void* user) {
      // Dropping is allowed here, since datagrams promise no delivery, and it bounds the memory a
      // peer can fill.
      if (of(user).datagrams_in.size() < max_waiting_datagrams)
        of(user).datagrams_in.emplace_back(bytes, bytes + count);
      return 0;
    };
    return c;
  }

  // The caller sets server_check beforehand if this is the client, as it decides the role, the
  // session set-up and whether a certificate check is applied. The connection itself does not
  // exist yet.
  void begin_tls(TlsCredentials given, std::string_view protocol, Moment now) {
    credentials = std::move(given);
    last_heard = now;
    nowhere.sin_family = AF_INET;
    path.local = path.remote = {reinterpret_cast<ngtcp2_sockaddr*>(&nowhere), sizeof nowhere};
    // The connection is looked up at each call, because it is created after this function has
    // returned.
    reference = {[](ngtcp2_crypto_conn_ref* self) { return of(self->user_data).connection; }, this};
    const auto configure =
        server_check ? ngtcp2_crypto_gnutls_configure_client_session : ngtcp2_crypto_gnutls_configure_server_session;
    require(gnutls_init(&tls, server_check ? GNUTLS_CLIENT : GNUTLS_SERVER) == 0 &&
                gnutls_priority_set_direct(tls, tls_priorities, nullptr) == 0 && configure(tls) == 0 &&
                gnutls_credentials_set(tls, GNUTLS_CRD_CERTIFICATE, credentials.get()) == 0 &&
                (!server_check || server_check->apply_to(tls)),
            "Cannot create online TLS configuration");
    // Through this pointer ngtcp2's GnuTLS callbacks find the connection that belongs to a
    // session.
    gnutls_session_set_ptr(tls, &reference);
    const gnutls_datum_t name{reinterpret_cast<u8*>(const_cast<char*>(protocol.data())),
                              static_cast<unsigned>(protocol.size())};
    require(gnutls_alpn_set_protocols(tls, &name, 1, 0) == 0, "Cannot configure online protocol");
  }

  // Sends at most one packet. Datagrams wait in the queue until the handshake is done, and one
  // that did not get into the packet stays for the next call.
  ngtcp2_ssize write_datagram(std::span<u8> out, Moment now) {
    while (established && !datagrams_out.empty()) {
      const ngtcp2_vec piece{datagrams_out.front().data(), datagrams_out.front().size()};
      int taken = 0;
      const auto length = ngtcp2_conn_writev_datagram(connection, nullptr, nullptr, out.data(), out.size(), &taken, 0,
                                                      0, &piece, 1, stamp(now));
      // A datagram that the peer does not accept would block the queue for good, so it is dropped
      // and the next one is tried.
      const bool too_large_for_peer = length == NGTCP2_ERR_INVALID_ARGUMENT || length == NGTCP2_ERR_INVALID_STATE;
      if (taken || too_large_for_peer) datagrams_out.pop_front();
      if (!too_large_for_peer) return length;
    }
    return 0;
  }

  ngtcp2_ssize write_stream(std::span<u8> out, Moment now) {
    // Opening can fail for now; the id then stays at -1 and the next call tries again.
    if (server_check && established && stream < 0 && ngtcp2_conn_open_bidi_stream(connection, &stream, nullptr) != 0)
      stream = -1;
    ngtcp2_vec pieces[pieces_a_packet];
    std::size_t count = 0;
    for (; stream >= 0 && count < pieces_a_packet && next_piece + count < unacknowledged.size(); ++count) {
      // Only the first unsent piece can be partly sent, so only that one starts at next_byte.
      const auto rest = std::span{unacknowledged[next_piece + count]}.subspan(count == 0 ? next_byte : 0);
      pieces[count] = {rest.data(), rest.size()};
    }
    ngtcp2_ssize taken = 0;
    const auto write = [&](zq::i64 id, std::size_t used) {
      return ngtcp2_conn_writev_stream(connection, nullptr, nullptr, out.data(), out.size(), &taken, 0, id, pieces,
                                       used, stamp(now));
    };
    // Stream -1 lets ngtcp2 write a packet without stream data, such as handshake bytes or
    // acknowledgements.
    auto length = write(count ? stream : -1, count);
    // When the stream cannot take data, a second try without it still lets acknowledgements and
    // other control frames leave.
    if (length == NGTCP2_ERR_STREAM_DATA_BLOCKED || length == NGTCP2_ERR_STREAM_SHUT_WR) length = write(-1, 0);
    if (taken > 0) next_byte += taken;
    // Moves past the pieces that are now fully sent. With pieces of 100 and 50 bytes and 120
    // taken, next_piece goes up by one and next_byte becomes 20. The bytes are kept, because
    // ngtcp2 may have to send them again.
    while (next_piece < unacknowledged.size() && next_byte >= unacknowledged[next_piece].size())
      next_byte -= unacknowledged[next_piece++].size();
    return length;
  }
};

QuicLink::QuicLink() : state_{std::make_unique<State>()} {}
QuicLink::~QuicLink() = default;

std::unique_ptr<QuicLink> QuicLink::connect(TlsCredentials trust, const std::string& host, Moment now) {
  std::unique_ptr<QuicLink> link{new QuicLink};
  State& state = *link->state_;
  // This must precede begin_tls, which reads the client role from it.
  state.server_check.emplace(host);
  state.begin_tls(std::move(trust), relay_protocol, now);
  const ngtcp2_cid source = random_id(), destination = random_id();
  const auto callbacks = State::callbacks();
  const auto own = settings(now);
  const auto told = parameters();
  require(ngtcp2_conn_client_new(&state.connection, &destination, &source, &state.path, NGTCP2_PROTO_VER_V1, &callbacks,
                                 &own, &told, nullptr, &state) == 0,
          "Cannot initialize online TLS connection");
  ngtcp2_conn_set_tls_native_handle(state.connection, state.tls);
  return link;
}

// Returns null when the packet cannot open a connection. The packet is only inspected for its
// header, so it still has to go through receive afterwards.
std::unique_ptr<QuicLink> QuicLink::accept(TlsCredentials identity, std::string_view protocol,
                                           std::span<const u8> packet, Moment now) {
  ngtcp2_pkt_hd header;
  if (packet.empty() || ngtcp2_accept(&header, packet.data(), packet.size()) != 0) return {};
  std::unique_ptr<QuicLink> link{new QuicLink};
  State& state = *link->state_;
  state.begin_tls(std::move(identity), protocol, now);
  const ngtcp2_cid source = random_id();
  const auto callbacks = State::callbacks();
  const auto own = settings(now);
  auto told = parameters();
  // The client compares this with the id it first sent to, and gives up the handshake if they
  // differ.
  told.original_dcid = header.dcid;
#if NGTCP2_VERSION_NUM >= 0x010000
  told.original_dcid_present = 1;
#endif
  // The client's source id becomes the destination of our packets.
  require(ngtcp2_conn_server_new(&state.connection, &header.scid, &source, &state.path, header.version, &callbacks,
                                 &own, &told, nullptr, &state) == 0,
          "Cannot initialize online TLS connection");
  ngtcp2_conn_set_tls_native_handle(state.connection, state.tls);
  return link;
}

// False means that the TLS handshake failed. Any other end, such as the peer closing, returns true
// and shows in closed.
bool QuicLink::receive(std::span<const u8> packet, Moment now) {
  if (state_->closed || packet.empty()) return true;
  const int result =
      ngtcp2_conn_read_pkt(state_->connection, &state_->path, nullptr, packet.data(), packet.size(), stamp(now));
  state_->closed = result != 0;
  state_->last_heard = now;
  return result != NGTCP2_ERR_CRYPTO;
}

// Gives one packet per call and 0 when there is nothing to send now, so the caller repeats it
// until 0. Datagrams go ahead of stream data, and a negative result closes the link.
std::size_t QuicLink::next_packet(std::span<u8, max_packet_bytes> out, Moment now) {
  if (state_->closed) return 0;
  ngtcp2_ssize length = state_->write_datagram(out, now);
  if (length == 0) length = state_->write_stream(out, now);
  state_->closed = length < 0;
  return std::max<ngtcp2_ssize>(length, 0);
}

// Marks the link closed before writing, so a closing packet is produced once at most and a link
// that has already ended gives 0.
std::size_t QuicLink::closing_packet(std::span<u8, max_packet_bytes> out, Moment now) {
  if (std::exchange(state_->closed, true)) return 0;
  ngtcp2_ccerr reason;
  ngtcp2_ccerr_set_application_error(&reason, 0, nullptr, 0);
  return std::max<ngtcp2_ssize>(ngtcp2_conn_write_connection_close(state_->connection, nullptr, nullptr, out.data(),
                                                                   out.size(), &reason, stamp(now)),
                                0);
}

Moment QuicLink::next_timer() const {
  // ngtcp2 reports the largest u64 when no timer is set. Uncapped, it would turn negative as
  // signed nanoseconds and look long overdue.
  return Moment{std::chrono::nanoseconds{std::min<u64>(ngtcp2_conn_get_expiry(state_->connection), INT64_MAX)}};
}

// Calling too early does no harm. Whatever an expired timer makes due leaves through next_packet.
void QuicLink::handle_timers(Moment now) {
  if (!state_->closed && next_timer() <= now)
    state_->closed = ngtcp2_conn_handle_expiry(state_->connection, stamp(now)) != 0;
}

bool QuicLink::established() const { return state_->established; }
bool QuicLink::closed() const { return state_->closed; }
// Counts only after the handshake, from the last packet given to receive.
bool QuicLink::idle_for_too_long(Moment now) const {
  return state_->established && now - state_->last_heard > idle_timeout;
}

std::string QuicLink::protocol() const {
  gnutls_datum_t name{};
  if (gnutls_alpn_get_selected_protocol(state_->tls, &name) != 0) return {};
  return {name.data, name.data + name.size};
}

// Counts sent but unacknowledged bytes as well as unsent ones. write does not check this itself,
// so the caller asks first, and one write may still pass the limit.
bool QuicLink::has_room() const { return state_->end_offset - state_->first_offset < max_buffered_bytes; }

void QuicLink::write(std::vector<u8> bytes) {
  state_->end_offset += bytes.size();
  if (!bytes.empty()) state_->unacknowledged.push_back(std::move(bytes));
}

std::vector<u8> QuicLink::read() {
  // Taking the bytes reopens both the stream's and the connection's window by the same count. A
  // reader that stops calling thus holds the peer back instead of growing the buffer.
  if (const std::size_t count = state_->received.size()) {
    ngtcp2_conn_extend_max_stream_offset(state_->connection, state_->stream, count);
    ngtcp2_conn_extend_max_offset(state_->connection, count);
  }
  return std::exchange(state_->received, {});
}

bool QuicLink::stream_ended() const { return state_->stream_ended; }

// Before the handshake is done datagrams are accepted too, and wait in the queue. False means that
// the queue is full and the datagram was not taken.
bool QuicLink::send_datagram(std::vector<u8> bytes) {
  if (state_->datagrams_out.size() >= max_waiting_datagrams) return false;
  state_->datagrams_out.push_back(std::move(bytes));
  return true;
}

std::optional<std::vector<u8>> QuicLink::next_datagram() {
  if (state_->datagrams_in.empty()) return {};
  std::vector<u8> bytes = std::move(state_->datagrams_in.front());
  state_->datagrams_in.pop_front();
  return bytes;
}

}  // namespace kry::network
