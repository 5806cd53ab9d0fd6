/*
 * Compares digests of repeated letters with known ones, first hashed in one call and then fed to a
 * Hasher in uneven pieces, which must not change the result.
 */
#include "base/sha256.h"

#include <gtest/gtest.h>

#include <vector>

namespace zq::base::sha256 {
TEST(Sha256, KnownDigests) {
  // Of so many letters "a", as `sha256sum` prints them.
  const struct {
    // Padding takes at least 9 bytes, so 55 letters just fill one block of 64 and 56 need a
    // second.
    std::size_t length;
    const char* digest;
  } cases[] = {
      {0, "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855"},
      {1, "ca978112ca1bbdcafac231b39a23dc4da786eff8147c4e72b9807785afee48bb"},
      {55, "9f4390f8d30c2dd92ec9f095b65e2b9ae9b0a925a5258e241c9f1e910f734318"},
      {56, "b35439a4ac6f0948b6d6f9e3c6af0f5f590ce20f1bde7090ef7970686ec6738a"},
      {63, "7d3e74a05d7db15bce4ad9ec0658ea98e3f06eeecf16b4c6fff2da457ddc2f34"},
      {64, "ffe054fe7ae0cb6dc65c3af9b61d5209f439851db43d0ba5997337df154668eb"},
      {65, "635361c48bb9eab14198e76ea8ab7f1a41685d6ad62aa9146d301d4f17eb0ae0"},
      {1000000, "cdc76e5c9914fb9281a1c7e284d73e67f1809a48a497200e046d39ccc7112cd0"},
  };
  for (const auto& c : cases) {
    const std::vector<u8> message(c.length, 'a');
    EXPECT_EQ(digest_text(digest_of(message)), c.digest) << c.length;

    Hasher hasher;
    // Pieces grow from 1 to 97 bytes and start again at 1, so their ends fall at many places
    // within a block.
    for (std::size_t at = 0, step = 1; at < c.length; at += step, step = step % 97 + 1) {
      update(hasher, std::span{message}.subspan(at, std::min(step, c.length - at)));
    }
    EXPECT_EQ(digest_text(finish(hasher)), c.digest) << c.length << " in pieces";
  }
}

}  // namespace zq::base::sha256
