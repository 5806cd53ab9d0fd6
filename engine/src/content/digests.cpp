/*
 * Hashes sources and open files in chunks of at most `chunk_bytes`, so that memory use doesn't
 * grow with their size. Both digest functions give `digest_in_chunks` a reader that fills the
 * whole chunk or throws, so a short read never ends in a digest.
 */
#include "content/digests.h"

#include <algorithm>

#include "content/files/private-files.h"

namespace kry::content {
namespace {

template <class Read>
std::string digest_in_chunks(u64 size, const Read& read) {
  zq::base::sha256::Hasher hasher;
  // For a size of 0 the buffer is empty and the loop is skipped, which gives the digest of no
  // bytes.
  std::vector<u8> buffer(std::min(size, chunk_bytes));
  for (u64 done = 0; done < size; done += chunk_bytes) {
    const auto chunk = std::span{buffer}.first(std::min(size - done, chunk_bytes));
    read(done, chunk);
    update(hasher, chunk);
  }
  return digest_text(finish(hasher));
}

}  // namespace

std::string digest(zq::ArchiveSource& source, const Options& options, std::string_view label) {
  return digest_in_chunks(source.size(), [&](u64 offset, std::span<u8> chunk) {
    if (source.read_at(offset, chunk) != chunk.size())
      throw std::runtime_error("Truncated source: " + std::string{label});
    progress(options, "Verifying", std::string{label}, offset + chunk.size(), source.size());
  });
}

std::string digest_descriptor(const files::Descriptor& file, u64 bytes) {
  return digest_in_chunks(bytes, [&file](u64 offset, std::span<u8> chunk) {
    if (files::read_at(file, offset, chunk) != chunk.size())
      throw std::runtime_error("Cannot verify destination contents");
  });
}

void Fingerprint::add(std::string_view text) {
  // The zero byte marks where a text ends; without it "ab", "c" and "a", "bc" would give the same
  // digest.
  constexpr u8 end[] = {0};
  update(hasher_, {reinterpret_cast<const u8*>(text.data()), text.size()});
  update(hasher_, end);
}

std::string Fingerprint::text() const { return digest_text(finish(hasher_)); }

}  // namespace kry::content
