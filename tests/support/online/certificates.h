// Certificates for tests, made when they are needed: nothing to commit, and nothing expires.
#pragma once

#include <chrono>

#include "network/rooms/certificate-bundle.h"

namespace zq::test {

struct Certificate {
  std::string pem, key_pem;
  std::string chain_pem;  // itself, then its issuers but for the root
};

struct CertificateWish {
  std::vector<std::string> names = {"127.0.0.1", "::1", "localhost"};  // addresses or host names
  std::chrono::hours valid_from{-1}, valid_until{24};                  // from now
  bool for_server = true;                                              // else for a client only
};

// Without an issuer it is a root, or signs itself.
Certificate make_authority(const std::string& name, const Certificate* issuer = nullptr);
Certificate make_certificate(const Certificate* issuer, const CertificateWish& wish = {});

kry::network::TlsCredentials server_credentials(const Certificate& certificate);
std::filesystem::path write_bundle(const std::filesystem::path& file, const Certificate& root);  // answers `file`

}  // namespace zq::test
