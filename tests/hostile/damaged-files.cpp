/*
 * Registers one test for each FileFormat object and gives its reader one damaged copy of the
 * sample after another. What the reader answers matters only for the whole sample; after that the
 * test watches for crashes, escaping exceptions and single allocations above the limit. The sample
 * is made when the Trial is constructed, not at registration.
 */
#include "support/damaged-files.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

#include "largest-allocation.h"

namespace zq::test {
namespace {

constexpr u64 most_places = 2'000;  // larger samples are damaged at some places only
constexpr u64 scattered = 20'000;

struct Trial : testing::Test {
  Trial(FileFormat::Sample make, FileFormat::Reader reader, u64 most)
      : sample{make()}, read{reader}, most_memory{most} {}

  void TestBody() override {
    ASSERT_EQ(read(std::vector(sample)), "") << "the sample itself must be sound";
    cut();
    change_bytes();
    change_numbers();
    scatter();
    lengthen();
  }

  void bear(const std::vector<u8>& file, const char* damage, u64 place) {
    // Reset after the damaged copy has been built, so that the copy does not count.
    largest_allocation = 0;
    // The answer is dropped, because a damaged file may be refused or still be readable.
    read(file);
    EXPECT_LE(largest_allocation, most_memory) << damage << " at byte " << place;
  }

  void each_place(const std::function<void(u64)>& visit) {
    // A sample of 5,000 bytes gives 5000 / 2000 + 1 = 3, so 1,667 places. The + 1 keeps the step
    // from being 0 for small samples.
    const u64 step = sample.size() / most_places + 1;
    for (u64 place = 0; place < sample.size(); place += step) visit(place);
  }

  void cut() {
    each_place([&](u64 place) { bear({sample.begin(), sample.begin() + static_cast<i64>(place)}, "cut", place); });
  }

  void change_bytes() {
    each_place([&](u64 place) {
      for (const u8 change : {0x01, 0x10, 0x80, 0xFF}) {
        auto file = sample;
        file[place] ^= change;
        bear(file, "one byte changed", place);
      }
    });
  }

  // What counts and offsets are afraid of.
  void change_numbers() {
    const u32 size = static_cast<u32>(sample.size());
    each_place([&](u64 place) {
      for (const u32 number : {0u, 1u, size - 1, size, 0xFFFFu, 0x7FFFFFFFu, 0x80000000u, 0xFFFFFFF0u, 0xFFFFFFFFu}) {
        auto file = sample;
        // Little-endian; near the end only the bytes that fit are written.
        for (u64 i = 0; i < 4 && place + i < file.size(); ++i) file[place + i] = static_cast<u8>(number >> (8 * i));
        bear(file, "a wild number", place);
      }
    });
  }

  void scatter() {
    u32 seed = 1;
    for (u64 round = 0; round < scattered; ++round) {
      auto file = sample;
      for (int i = 0; i < 5; ++i) {
        // The seed runs on from round to round and wraps at 32 bits, so a failing round comes back
        // only when the earlier ones run too.
        seed = seed * 1664525 + 1013904223;
        file[(seed >> 8) % file.size()] = static_cast<u8>(seed >> 24);
      }
      bear(file, "scattered damage, round", round);
    }
  }

  void lengthen() {
    auto longer = sample;
    longer.insert(longer.end(), sample.begin(), sample.end());
    bear(longer, "twice the file", sample.size());
    for (const u8 filling : {0x00, 0x20, 0xFF}) {
      longer = sample;
      longer.resize(sample.size() + 100'000, filling);
      bear(longer, "a long tail", sample.size());
      bear(std::vector<u8>(100'000, filling), "one byte all over", 0);
    }
  }

  std::vector<u8> sample;
  FileFormat::Reader read;
  u64 most_memory;
};

}  // namespace

FileFormat::FileFormat(const char* name, Sample sample, Reader reader, u64 most_memory) {
  testing::RegisterTest("DamagedFiles", name, nullptr, nullptr, __FILE__, __LINE__, [=]() -> testing::Test* {
    return new Trial{sample, reader, most_memory};
  });
}

}  // namespace zq::test
