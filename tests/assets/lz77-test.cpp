/*
 * Checks the LZ77 encoder and decoder against fixed digests, against each other and on streams
 * written by hand. Generated input is packed, compared by size and digest, and unpacked again. The
 * streams written by hand pin down how flag bits, pairs and the end of a stream are read, and
 * where decoding into a caller's buffer stops.
 */
#include "assets/archive/lz77.h"

#include <gmock/gmock.h>

#include <cstdio>

#include "base/sha256.h"

namespace zq::formats::sqsh {
namespace {

using base::bytes::DecodeCode;
using testing::ElementsAre;

std::vector<u8> noise(u32 seed, u64 size, u32 letters) {
  std::vector<u8> bytes(size);
  for (u8& byte : bytes) {
    // The product wraps at 32 bits, as unsigned arithmetic does, so a seed gives the same bytes on
    // every machine.
    seed = seed * 1103515245 + 12345;
    // The low bits of such a generator repeat quickly, so the upper half is used. With one letter
    // all bytes are 0.
    byte = static_cast<u8>((seed >> 16) % letters * 37);
  }
  return bytes;
}

std::string hex(const base::sha256::Digest& digest) {
  std::string text;
  for (const u8 byte : digest) {
    char pair[3];
    std::snprintf(pair, sizeof pair, "%02x", byte);
    text += pair;
  }
  return text;
}

// The digests are those of a second, slower encoder that was written from the format's description.
TEST(Lz77, PacksEveryInputInOneWayOnly) {
  const struct {
    u32 seed;
    u64 size;
    u32 letters;
    u64 packed;
    const char* digest;
  } cases[] = {
      {1, 20'000, 2, 3'570, "915adda8433a7c80c1485c95bff73431011611f271883545e96a4f4c9fb19654"},
      {2, 20'000, 5, 8'720, "ecd1d9202f9fcb571844a1f791471025fd046764898d4a3ef6baababdb899ff9"},
      {3, 60'000, 16, 47'780, "d2b5bea95b379ece569bc15621ff66dd160d5cb07ef03c640d07d8661c4f0861"},
      {4, 9'000, 256, 10'073, "b2e6e9e877c7a925797dc2ae0f703c26c2e592e9d3303b34a943ab2a036af97b"},
      {5, 30'000, 1, 3'754, "a1b6f369a7671c237b778fe5d6ede573b6d3d1639f99a259be291ca859c886f2"},
  };
  for (const auto& c : cases) {
    const auto input = noise(c.seed, c.size, c.letters);
    // The limit is the exact packed size. This call must pass and the one with a byte less must
    // fail, which fixes the length.
    const auto packed = encode_lz77(input, c.packed);
    ASSERT_TRUE(packed) << c.letters;
    EXPECT_EQ(hex(base::sha256::digest_of(*packed.value)), c.digest) << c.letters;
    EXPECT_EQ(decode_lz77(*packed.value, c.size).value, input) << c.letters;
    EXPECT_EQ(encode_lz77(input, c.packed - 1).error.code, DecodeCode::over_limit);
  }
  EXPECT_THAT(*encode_lz77({}, 3).value, ElementsAre(1, 0, 0));
  EXPECT_STREQ(encode_lz77({}, 2).error.message, "LZ77 output limit exceeded");
}

TEST(Lz77, CopiesFromARingThatStartsWithZerosOrADictionary) {
  // Flag bits count from the lowest, and 1 means a pair. 0x0050 is place 5 with length 0 + 2;
  // place 0 ends the stream. Output enters the ring at place 1, so the second pair reads back what
  // the first wrote.
  const std::vector<u8> from_five = {0b111, 0x50, 0, 0x10, 0, 0, 0};  // two bytes from place 5, two from place 1
  EXPECT_THAT(*decode_lz77(from_five, 9).value, ElementsAre(0, 0, 0, 0));
  std::vector<u8> dictionary(dictionary_size);
  for (u64 i = 0; i < dictionary.size(); ++i) dictionary[i] = static_cast<u8>(i);
  EXPECT_THAT(*decode_lz77(from_five, 9, dictionary).value, ElementsAre(5, 6, 5, 6));
  // From the last place of the ring over its end, and on into what the copy itself has written.
  const std::vector<u8> around = {0b11, 0xF3, 0xFF, 0, 0};
  // 0xFFF3 is place 4095 with length 3 + 2.
  EXPECT_THAT(*decode_lz77(around, 9, dictionary).value, ElementsAre(255, 0, 255, 0, 255));

  dictionary.pop_back();
  EXPECT_STREQ(decode_lz77(from_five, 9, dictionary).error.message, "LZ77 dictionary must contain 4096 bytes");
}

TEST(Lz77, SaysWhereAStreamStopped) {
  // The position stays at the start of a token that could not be completed. In the copy case
  // 0x0013 asks for five bytes, three fit after the 'a', and the position remains 2.
  const struct {
    const char* what;
    std::vector<u8> input;
    u64 room;
    Lz77Status status;
    u64 produced, position;
  } cases[] = {
      {"whole", {0b100, 'a', 'b', 0, 0, 'x'}, 2, Lz77Status::finished, 2, 5},
      {"no room for a literal", {0b100, 'a', 'b', 0, 0}, 1, Lz77Status::output_limit, 1, 2},
      {"no room for a copy", {0b110, 'a', 0x13, 0, 0, 0}, 4, Lz77Status::output_limit, 4, 2},
      {"cut token", {0b100, 'a', 'b', 0}, 9, Lz77Status::truncated, 2, 3},
      {"cut literal", {0b100, 'a'}, 9, Lz77Status::truncated, 1, 2},
      {"no end", {0, 1, 2, 3, 4, 5, 6, 7, 8}, 9, Lz77Status::truncated, 8, 9},
      {"nothing", {}, 9, Lz77Status::truncated, 0, 0},
  };
  for (const auto& c : cases) {
    std::vector<u8> output(c.room);
    const Lz77Result result = decode_lz77_into(c.input, output);
    EXPECT_EQ(result.status, c.status) << c.what;
    EXPECT_EQ(result.produced, c.produced) << c.what;
    EXPECT_EQ(result.position, c.position) << c.what;
  }
}

}  // namespace
}  // namespace zq::formats::sqsh
