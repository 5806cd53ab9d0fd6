/*
 * Checks the scrambling of archive chunks and the status that unpacking gives for each kind of
 * damage. A good chunk is written anew for every case, changed in one place and unpacked, for both
 * packing methods, scrambled and not.
 */
#include "assets/archive/chunk.h"

#include <gmock/gmock.h>

#include <functional>

#include "support/archive-writer.h"

namespace zq {
namespace {

using formats::hpi::SquashStatus;
using namespace formats::sqsh;

TEST(Chunk, ScramblingStartsAnewAfter256Bytes) {
  std::vector<u8> bytes(300, 200);
  encrypt_chunk(bytes);
  // Each byte is combined with its index by exclusive or, and the index is then added: 200 ^ 7 is
  // 207, plus 7 makes 214.
  EXPECT_EQ(bytes[7], (200 ^ 7) + 7);
  EXPECT_EQ(bytes[256 + 7], bytes[7]);
  decrypt_chunk(bytes);
  EXPECT_EQ(bytes, std::vector<u8>(300, 200));
}

TEST(Chunk, SaysWhatIsWrongWithIt) {
  const auto text = test::bytes_of("a text that is packed, a text that is packed");
  // Offsets into the chunk header. Changing the low byte of a size is enough: the text has 44
  // bytes, so the decoded size becomes 45, too large for the output, or 43, which fits but is not
  // what unpacking yields.
  constexpr u64 method = 5, stored = 7, decoded = 11, payload = sizeof(ChunkHeader);
  const struct {
    const char* name;
    std::function<void(std::vector<u8>&)> change;
  } cases[] = {
      {"SQUASHERR_OK", [](auto&) {}},
      {"SQUASHERR_BADHEADER", [](auto& c) { c[3] = 'h'; }},
      {"SQUASHERR_BADHEADER", [](auto& c) { c.resize(payload - 1); }},
      {"SQUASHERR_BADUNPACKTYPE", [&](auto& c) { c[method] = 4; }},
      {"SQUASHERR_BADUNPACKSIZE", [&](auto& c) { c[method] = 0; }},
      {"SQUASHERR_BADUNPACKSIZE", [&](auto& c) { c[method] = 3; }},
      {"SQUASHERR_BADUNPACKSIZE", [&](auto& c) { c[method] = 3 - c[method]; }},
      {"SQUASHERR_BADCHECKSUM", [&](auto& c) { ++c[stored]; }},
      {"SQUASHERR_BADCHECKSUM", [&](auto& c) { ++c[payload]; }},
      {"SQUASHERR_BADCHECKSUM", [](auto& c) { c.pop_back(); }},
      {"SQUASHERR_BADPARAMS", [&](auto& c) { ++c[decoded]; }},
      {"SQUASHERR_BADUNPACKSIZE", [&](auto& c) { --c[decoded]; }},
  };
  for (const u8 how : {method_lz77, method_zlib}) {
    for (const bool scrambled : {false, true}) {
      for (const auto& c : cases) {
        auto chunk = test::write_chunk(text, how, scrambled);
        c.change(chunk);
        std::vector<u8> output(text.size());
        const SquashStatus status = unsquash_archive_block(output, chunk);
        EXPECT_STREQ(squash_status_name(status), c.name) << int{how} << scrambled;
        // After a failure the output may hold anything; only success promises the text.
        EXPECT_TRUE(output == text || status != SquashStatus::ok) << int{how} << scrambled;
      }
    }
  }
  EXPECT_EQ(squash_status_name(SquashStatus{7}), nullptr);
}

}  // namespace
}  // namespace zq
