/*
 * Packs bytes with methods 1 and 2, scrambled and plain, and checks that unpacking restores them,
 * that wrong arguments get their own status, and that damaged blocks do not write past the room
 * given. Packing fills a vector, while unpacking writes into a span the caller has already sized.
 */
#include "data/squash.h"

#include <gtest/gtest.h>

namespace zq::data::persist {

TEST(Squash, BlocksComeBackWhateverTheirMethod) {
  std::vector<u8> bytes(5000);
  // Squares rise slowly at first, so the data starts with runs (the first ten bytes are 0) and
  // grows more varied later.
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<u8>(i * i / 97);
  for (const u8 method : {1, 2}) {
    for (const bool scramble : {false, true}) {
      std::vector<u8> block, unpacked(bytes.size());
      ASSERT_EQ(squash_pack(block, bytes, method, scramble), SquashStatus::ok);
      EXPECT_LE(block.size(), squash_bound(bytes.size(), method));
      EXPECT_EQ(squash_unpacked_size(block), bytes.size());
      // Unpacking must leave its input untouched, even when the block is scrambled.
      const std::vector<u8> before = block;
      EXPECT_EQ(squash_unpack(unpacked, block), SquashStatus::ok);
      EXPECT_EQ(unpacked, bytes);
      EXPECT_EQ(block, before);
      EXPECT_EQ(squash_unpack(std::span(unpacked).first(4999), block), SquashStatus::bad_unpack_size);
    }
  }
  std::vector<u8> block;
  EXPECT_EQ(squash_pack(block, {}, 1, false), SquashStatus::bad_params);
  EXPECT_EQ(squash_pack(block, bytes, 4, false), SquashStatus::bad_unpack_type);
  // Both failed calls left the block empty.
  EXPECT_EQ(squash_unpacked_size(block), 0u);
  EXPECT_EQ(squash_unpack(bytes, block), SquashStatus::bad_header);
  EXPECT_STREQ(squash_status_name(SquashStatus::bad_params), "SQUASHERR_BADPARAMS");
}

// Saved games come from anywhere.
TEST(Squash, DamagedBlocksNeverReachBeyondTheirRoom) {
  const std::vector<u8> bytes(200, 'a');
  for (const u8 method : {1, 2}) {
    std::vector<u8> block;
    ASSERT_EQ(squash_pack(block, bytes, method, true), SquashStatus::ok);
    for (std::size_t i = 0; i < block.size(); ++i) {
      for (int bit = 0; bit < 8; ++bit) {
        std::vector<u8> damaged = block;
        damaged[i] ^= static_cast<u8>(1 << bit);
        // One guard byte lies behind the 200 handed over; a stray write of 'a' (0x61) would change
        // its 0xEE.
        std::vector<u8> room(bytes.size() + 1, 0xEE);
        squash_unpack(std::span(room).first(bytes.size()), damaged);
        EXPECT_EQ(room.back(), 0xEE);
      }
    }
  }
}

}  // namespace zq::data::persist
