// Certificate bundle: the only roots that a room service and its relay are trusted by.
#pragma once

#include <gnutls/gnutls.h>

#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace kry::network {

using TlsCredentials = std::shared_ptr<gnutls_certificate_credentials_st>;

TlsCredentials empty_credentials();  // none when there is no memory

// These throw `std::runtime_error` with a text for the player.
// The PEM blocks of the certificates, each with its first and last line. Whatever stands between them is passed over.
std::vector<std::string_view> split_certificate_bundle(std::string_view text);
// The system's own roots are not among them.
TlsCredentials load_certificate_bundle(const std::filesystem::path& path);

// Without this, GnuTLS checks nothing. It must live as long as the session and may not move.
class ServerCheck {
 public:
  explicit ServerCheck(std::string host) : host_{std::move(host)} {}
  ServerCheck(const ServerCheck&) = delete;
  // The handshake then fails unless the chain ends in the bundle, is valid now, is a server's and names the host.
  bool apply_to(gnutls_session_t session);

 private:
  std::string host_;
  gnutls_typed_vdata_st demands_[2]{};
};

}  // namespace kry::network
