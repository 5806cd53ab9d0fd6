// Certificates for tests, made when they are needed.
#include "support/online/certificates.h"

#include <arpa/inet.h>
#include <gnutls/crypto.h>
#include <gnutls/x509.h>

#include <fstream>
#include <functional>

namespace zq::test {
namespace {

// Makes X.509 certificates with GnuTLS and hands them on as PEM text, which can in turn serve as
// the issuer of the next one. Authorities and server or client certificates differ in the
// extensions that a callback adds; issue does the rest, from the key to the signature. A negative
// GnuTLS code becomes an exception here, so a failed step yields no half-made certificate.
void check(int result) {
  if (result < 0) throw std::runtime_error{std::string{"test certificate: "} + gnutls_strerror(result)};
}

// Borrows the text without copying it, so the string must outlive the datum.
gnutls_datum_t datum(const std::string& text) {
  return {reinterpret_cast<unsigned char*>(const_cast<char*>(text.data())), static_cast<unsigned>(text.size())};
}

template <class Object>
std::string pem_of(Object object, int (*write)(Object, gnutls_x509_crt_fmt_t, gnutls_datum_t*)) {
  gnutls_datum_t out{};
  check(write(object, GNUTLS_X509_FMT_PEM, &out));
  std::string text{out.data, out.data + out.size};
  // GnuTLS allocated the output, so its own function must free it.
  gnutls_free(out.data);
  return text;
}

// Owns both handles; a copy would free them twice.
struct Pair {
  gnutls_x509_crt_t certificate = nullptr;
  gnutls_x509_privkey_t key = nullptr;
  Pair() {
    check(gnutls_x509_crt_init(&certificate));
    check(gnutls_x509_privkey_init(&key));
  }
  Pair(const Pair&) = delete;
  ~Pair() {
    gnutls_x509_crt_deinit(certificate);
    gnutls_x509_privkey_deinit(key);
  }
};

bool is_root(const Pair& pair) { return gnutls_x509_crt_check_issuer(pair.certificate, pair.certificate) == 1; }

// The extensions must be added by complete before the signature, which covers them. Without an
// issuer the new key signs its own certificate.
Certificate issue(const std::string& name, const Certificate* issuer, const CertificateWish& wish,
                  const std::function<void(gnutls_x509_crt_t)>& complete) {
  Pair own, signer;
  unsigned char serial[8];
  check(gnutls_rnd(GNUTLS_RND_NONCE, serial, sizeof serial));
  // A fixed first byte keeps the serial positive and non-zero, as X.509 wants; the other seven
  // stay random.
  serial[0] = 1;
  const auto time_in = [](std::chrono::hours hours) {
    return std::chrono::system_clock::to_time_t(std::chrono::system_clock::now() + hours);
  };
  check(gnutls_x509_privkey_generate(own.key, GNUTLS_PK_ECDSA, GNUTLS_CURVE_TO_BITS(GNUTLS_ECC_CURVE_SECP256R1), 0));
  check(gnutls_x509_crt_set_version(own.certificate, 3));
  check(gnutls_x509_crt_set_serial(own.certificate, serial, sizeof serial));
  check(gnutls_x509_crt_set_key(own.certificate, own.key));
  check(gnutls_x509_crt_set_dn_by_oid(own.certificate, GNUTLS_OID_X520_COMMON_NAME, 0, name.data(), name.size()));
  // Both limits count from now: the default -1 and 24 mean from an hour ago until a day ahead, and
  // two negative values give a certificate that has already expired.
  check(gnutls_x509_crt_set_activation_time(own.certificate, time_in(wish.valid_from)));
  check(gnutls_x509_crt_set_expiration_time(own.certificate, time_in(wish.valid_until)));
  complete(own.certificate);
  if (issuer) {
    const gnutls_datum_t pem = datum(issuer->pem), key = datum(issuer->key_pem);
    check(gnutls_x509_crt_import(signer.certificate, &pem, GNUTLS_X509_FMT_PEM));
    check(gnutls_x509_privkey_import(signer.key, &key, GNUTLS_X509_FMT_PEM));
  }
  const Pair& by = issuer ? signer : own;
  check(gnutls_x509_crt_sign2(own.certificate, by.certificate, by.key, GNUTLS_DIG_SHA256, 0));
  const std::string pem = pem_of(own.certificate, gnutls_x509_crt_export2);
  // The root stays out of the chain: a leaf below an intermediate gets itself and the
  // intermediate, and a leaf directly below the root gets itself alone.
  return {pem, pem_of(own.key, gnutls_x509_privkey_export2),
          pem + (issuer && !is_root(signer) ? issuer->chain_pem : "")};
}

void add_name(gnutls_x509_crt_t certificate, const std::string& name) {
  unsigned char ip[16];
  const unsigned ip_bytes = inet_pton(AF_INET, name.c_str(), ip) == 1    ? 4
                            : inet_pton(AF_INET6, name.c_str(), ip) == 1 ? 16
                                                                         : 0;
  check(ip_bytes
            ? gnutls_x509_crt_set_subject_alt_name(certificate, GNUTLS_SAN_IPADDRESS, ip, ip_bytes, GNUTLS_FSAN_APPEND)
            : gnutls_x509_crt_set_subject_alt_name(certificate, GNUTLS_SAN_DNSNAME, name.data(), name.size(),
                                                   GNUTLS_FSAN_APPEND));
}

}  // namespace

Certificate make_authority(const std::string& name, const Certificate* issuer) {
  return issue(name, issuer, {}, [](gnutls_x509_crt_t certificate) {
    // The 1 marks an authority, and -1 sets no limit to the length of the chain below it.
    check(gnutls_x509_crt_set_basic_constraints(certificate, 1, -1));
    check(gnutls_x509_crt_set_key_usage(certificate, GNUTLS_KEY_KEY_CERT_SIGN));
  });
}

Certificate make_certificate(const Certificate* issuer, const CertificateWish& wish) {
  return issue("Test server", issuer, wish, [&](gnutls_x509_crt_t certificate) {
    for (const std::string& name : wish.names) add_name(certificate, name);
    check(gnutls_x509_crt_set_key_usage(certificate, GNUTLS_KEY_DIGITAL_SIGNATURE));
    check(gnutls_x509_crt_set_key_purpose_oid(
        certificate, wish.for_server ? GNUTLS_KP_TLS_WWW_SERVER : GNUTLS_KP_TLS_WWW_CLIENT, 0));
  });
}

kry::network::TlsCredentials server_credentials(const Certificate& certificate) {
  auto credentials = kry::network::empty_credentials();
  const gnutls_datum_t chain = datum(certificate.chain_pem), key = datum(certificate.key_pem);
  // The whole chain goes in, so that a client needs to hold only the root.
  check(gnutls_certificate_set_x509_key_mem(credentials.get(), &chain, &key, GNUTLS_X509_FMT_PEM));
  return credentials;
}

std::filesystem::path write_bundle(const std::filesystem::path& file, const Certificate& root) {
  // The temporary stream closes with this statement, so the file is complete on return.
  std::ofstream{file, std::ios::binary} << root.pem;
  return file;
}

}  // namespace zq::test
