/*
 * Sends one request over a new TLS connection and returns the body of the answer. `https_request`
 * checks the address and builds the request before any connection is opened, then fixes one
 * deadline for everything that follows, including the loading of the certificates. `TlsStream`
 * connects and shakes hands in its constructor, so `send_all` and `receive_all` can only run on a
 * verified connection. The handshake, sending and receiving all go through `finish`, which repeats
 * the non-blocking GnuTLS calls.
 */
#include "network/rooms/https-request.h"

#include <cerrno>

#include "network/rooms/certificate-bundle.h"
#include "network/rooms/http-response.h"
#include "network/rooms/refusal.h"
#include "network/rooms/room-socket.h"

namespace kry::network::windows {
namespace {

// "-VERS-ALL" empties the list of protocol versions that NORMAL brings, and the two entries after
// it put back only TLS 1.3 and 1.2.
constexpr const char* priorities = "NORMAL:-VERS-ALL:+VERS-TLS1.3:+VERS-TLS1.2";

const char* handshake_failure(ssize_t code) {
  switch (code) {
    case GNUTLS_E_CERTIFICATE_VERIFICATION_ERROR:
    case GNUTLS_E_CERTIFICATE_ERROR:
      return "HTTPS server certificate or hostname verification failed";
    case GNUTLS_E_NO_CERTIFICATE_FOUND:
      return "HTTPS server did not provide a certificate";
    case GNUTLS_E_UNSUPPORTED_VERSION_PACKET:
      return "HTTPS requires TLS 1.2 or later";
    case GNUTLS_E_PREMATURE_TERMINATION:
    case GNUTLS_E_UNEXPECTED_PACKET_LENGTH:
      return "HTTPS TLS handshake was truncated";
    default:
      return "HTTPS TLS handshake failed";
  }
}

// The server is verified within the handshake, so one that exists has a peer who may hear secrets.
class TlsStream {
 public:
  TlsStream(const HttpsOrigin& origin, TlsCredentials trusted, const Deadline& deadline)
      : deadline_(deadline), trusted_(std::move(trusted)), check_(origin.host), socket_(connect_to(origin, deadline)) {
    gnutls_session_t session = nullptr;
    const bool made =
        gnutls_init(&session, GNUTLS_CLIENT | GNUTLS_NONBLOCK | GNUTLS_NO_SIGNAL | GNUTLS_NO_TICKETS) == 0;
    // The session gets its owner before the checks below, so that it is freed when one of them
    // throws.
    if (made) session_.reset(session);
    require(made && gnutls_priority_set_direct(session, priorities, nullptr) == 0 &&
                gnutls_credentials_set(session, GNUTLS_CRD_CERTIFICATE, trusted_.get()) == 0,
            "Cannot initialize HTTPS TLS credentials");
    // This must come before the handshake, since it is the handshake that carries out the
    // verification set up here.
    require(check_.apply_to(session), "Cannot configure HTTPS trust validation");
    gnutls_transport_set_int(session, socket_.handle());
    const ssize_t result = finish([&] { return gnutls_handshake(session); });
    require(result == 0, handshake_failure(result));
  }

  void send_all(std::string_view bytes) {
    while (!bytes.empty()) {
      // One call sends at most one record, so a long request takes several turns: with records of
      // 16384 bytes, 40000 bytes go out as 16384, 16384 and 7232. After an interruption GnuTLS
      // expects the same data again, which `finish` ensures by repeating the same call.
      const ssize_t sent = finish([&] { return gnutls_record_send(session_.get(), bytes.data(), bytes.size()); });
      // `errno` still belongs to the failed send here, because `finish` returns a fatal error
      // without waiting or trying again.
      if (sent == GNUTLS_E_PUSH_ERROR) throw socket_failure("Cannot send HTTPS room request", errno);
      require(sent > 0, "Cannot encrypt HTTPS room request");
      bytes.remove_prefix(static_cast<std::size_t>(sent));
    }
  }

  // Only the server's own word that it has ended proves that nothing was cut off.
  std::string receive_all() {
    std::string text;
    for (char part[16384];;) {
      const ssize_t size = finish([&] { return gnutls_record_recv(session_.get(), part, sizeof part); });
      // Zero means that the server sent its closing alert, which is the only way out of this loop
      // without an exception.
      if (size == 0) return text;
      if (size == GNUTLS_E_PULL_ERROR) throw socket_failure("Cannot read HTTPS room response", errno);
      // The connection ended without that alert. A response with neither length nor chunks would
      // otherwise pass as complete although its end is missing.
      require(size != GNUTLS_E_PREMATURE_TERMINATION, "HTTPS TLS stream closed without an authenticated shutdown");
      require(size != GNUTLS_E_UNEXPECTED_PACKET_LENGTH, "HTTPS TLS response was truncated");
      require(size > 0, "HTTPS TLS response authentication failed");
      // The size is checked after each part, so the text outgrows the limit by at most one part of
      // 16384 bytes before it is refused.
      require(text.append(part, static_cast<std::size_t>(size)).size() <= max_response_bytes, response_too_long);
    }
  }

 private:
  // Repeats a call until it has succeeded or failed for good.
  template <class Call>
  ssize_t finish(Call call) {
    for (;;) {
      // The deadline is consulted on each turn, also after results such as GNUTLS_E_INTERRUPTED,
      // which are repeated without waiting for the socket.
      deadline_.remaining();
      const ssize_t result = call();
      if (result >= 0 || gnutls_error_is_fatal(static_cast<int>(result))) return result;
      // GnuTLS reports whether it stopped at reading or at writing. The operation's name does not
      // settle this, since a handshake does both.
      if (result == GNUTLS_E_AGAIN) await_socket(socket_, gnutls_record_get_direction(session_.get()), deadline_);
    }
  }

  // The order of these members matters. They are built from top to bottom and destroyed in
  // reverse, so the session goes first, while the socket, the check and the credentials that it
  // points to still exist.
  const Deadline deadline_;
  const TlsCredentials trusted_;
  ServerCheck check_;
  const Descriptor socket_;
  std::unique_ptr<gnutls_session_int, decltype(&gnutls_deinit)> session_{nullptr, gnutls_deinit};
};

}  // namespace

std::string https_request(std::string_view origin_text, std::string_view target, std::string_view body,
                          const std::filesystem::path& certificate_bundle, std::chrono::milliseconds time) {
  const HttpsOrigin origin = parse_https_origin(origin_text);
  // A bad target or an oversized body fails here, before the certificates are read or the server
  // is contacted.
  const std::string request = request_text(origin, target, body);
  const Deadline deadline{std::chrono::steady_clock::now() + time};
  TlsStream stream{origin, load_certificate_bundle(certificate_bundle), deadline};
  stream.send_all(request);
  return response_body(stream.receive_all());
}

}  // namespace kry::network::windows
