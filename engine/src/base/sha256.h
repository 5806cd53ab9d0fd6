// SHA-256: the digests by which files and states of a match are known.
#pragma once

#include <array>
#include <span>
#include <string>

#include "base/numbers.h"

namespace zq::base::sha256 {

using Digest = std::array<u8, 32>;

struct Hasher {
  std::array<u32, 8> chain = {0x6A09E667, 0xBB67AE85, 0x3C6EF372, 0xA54FF53A,
                              0x510E527F, 0x9B05688C, 0x1F83D9AB, 0x5BE0CD19};
  std::array<u8, 64> block{};
  u64 waiting = 0;  // bytes in `block`
  u64 total = 0;
};

void update(Hasher& hasher, std::span<const u8> bytes);
Digest finish(Hasher hasher);
Digest digest_of(std::span<const u8> bytes);
std::string digest_text(const Digest& digest);  // 64 hexadecimal digits in small letters

}  // namespace zq::base::sha256
