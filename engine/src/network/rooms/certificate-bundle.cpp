// Certificate bundle: the only roots that a room service and its relay are trusted by.
#include "network/rooms/certificate-bundle.h"

#include <gnutls/x509.h>

#include <fstream>
#include <stdexcept>

namespace kry::network {
namespace {

constexpr std::streamoff max_bundle_bytes = 5 << 20;
constexpr std::size_t max_block_bytes = 65536, max_certificates = 2048;
constexpr std::string_view begin_line = "-----BEGIN CERTIFICATE-----", end_line = "-----END CERTIFICATE-----";

std::runtime_error invalid_certificate() {
  return std::runtime_error{"Certificate bundle contains an invalid certificate"};
}

std::string read_bundle(const std::filesystem::path& path) {
  std::error_code ignored;
  std::ifstream file;
  // Opening at the end lets `tellg` give the size. A file that did not open counts as size 0, and
  // a failed `tellg` gives -1, so the range check below refuses both.
  if (is_regular_file(path, ignored)) file.open(path, std::ios::binary | std::ios::ate);
  const std::streamoff size = file.is_open() ? std::streamoff{file.tellg()} : 0;
  if (size < 1 || size > max_bundle_bytes) throw std::runtime_error{"Cannot read bounded certificate bundle"};
  std::string text(size, '\0');
  // The size was taken before reading. A file that has shrunk since then fails the read, and one
  // that has grown fails the test for the end.
  if (!file.seekg(0).read(text.data(), size) || file.peek() != std::ifstream::traits_type::eof())
    throw std::runtime_error{"Certificate bundle changed or could not be read completely"};
  return text;
}

// GnuTLS's structures ask for mutable bytes even for input that it only reads, hence the cast.
unsigned char* bytes_of(const char* text) { return reinterpret_cast<unsigned char*>(const_cast<char*>(text)); }

bool is_ip_literal(std::string_view host) {
  return host.find(':') != host.npos || host.find_first_not_of("0123456789.") == host.npos;
}

}  // namespace

TlsCredentials empty_credentials() {
  gnutls_certificate_credentials_t credentials = nullptr;
  if (gnutls_certificate_allocate_credentials(&credentials) != GNUTLS_E_SUCCESS) return {};
  return {credentials, gnutls_certificate_free_credentials};
}

std::vector<std::string_view> split_certificate_bundle(std::string_view text) {
  std::vector<std::string_view> blocks;
  for (std::size_t begin; (begin = text.find(begin_line)) != text.npos;) {
    text.remove_prefix(begin);
    // The search starts behind the begin line, and `end` is the offset of the end line within the
    // block.
    const std::size_t end = text.find(end_line, begin_line.size());
    // A missing end line gives `npos`, which is larger than the limit, so one comparison refuses
    // both an unclosed block and an overlong one.
    if (end > max_block_bytes || blocks.size() == max_certificates) throw invalid_certificate();
    // The blocks are views into the caller's text, which must outlive them;
    // `load_certificate_bundle` keeps its string until the loop is done.
    blocks.push_back(text.substr(0, end + end_line.size()));
    text.remove_prefix(blocks.back().size());
  }
  if (blocks.empty()) throw std::runtime_error{"Certificate bundle contains no valid certificates"};
  return blocks;
}

TlsCredentials load_certificate_bundle(const std::filesystem::path& path) {
  const std::string text = read_bundle(path);
  TlsCredentials credentials = empty_credentials();
  if (!credentials) throw std::bad_alloc{};
  for (const std::string_view block : split_certificate_bundle(text)) {
    const gnutls_datum_t pem{bytes_of(block.data()), static_cast<unsigned>(block.size())};
    // The call returns how many certificates it added, or a negative error. Anything below 1
    // rejects the whole bundle, so a damaged entry is not silently left out.
    if (gnutls_certificate_set_x509_trust_mem(credentials.get(), &pem, GNUTLS_X509_FMT_PEM) < 1)
      throw invalid_certificate();
  }
  return credentials;
}

bool ServerCheck::apply_to(gnutls_session_t session) {
  // A size of 0 tells GnuTLS to read up to the terminating zero. The session keeps pointing at
  // `demands_` and, through it, at the text of `host_`, which is why this object may not move.
  demands_[0] = {GNUTLS_DT_DNS_HOSTNAME, bytes_of(host_.c_str()), 0};  // takes IP literals too
  demands_[1] = {GNUTLS_DT_KEY_PURPOSE_OID, bytes_of(GNUTLS_KP_TLS_WWW_SERVER), 0};
  gnutls_session_set_verify_cert2(session, demands_, std::size(demands_), 0);
  // The server name extension carries DNS names only, so for an IP literal nothing is sent and the
  // answer is true at once.
  return is_ip_literal(host_) ||
         gnutls_server_name_set(session, GNUTLS_NAME_DNS, host_.data(), host_.size()) == GNUTLS_E_SUCCESS;
}

}  // namespace kry::network
