// Digests: SHA-256 of sources, open files and lists of texts, as 64 small hexadecimal digits.
#pragma once

#include "content/byte-sources.h"

namespace kry::content {

using zq::base::sha256::digest_text;

// Reports its progress under `label`, and can be cancelled.
std::string digest(zq::ArchiveSource& source, const Options& options, std::string_view label);
std::string digest_descriptor(const files::Descriptor& file, u64 bytes);  // of its first bytes

class Fingerprint {
 public:
  void add(std::string_view text);  // and a zero byte, which no text holds
  std::string text() const;

 private:
  zq::base::sha256::Hasher hasher_;
};

}  // namespace kry::content
