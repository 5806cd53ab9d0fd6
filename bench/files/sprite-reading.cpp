// Decoding all frames of a large sprite archive, beside a plain copy of as many bytes.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <cstring>
#include <random>

#include "formats/pictures/gaf.h"
#include "support/byte-writer.h"

namespace {

using namespace zq;
using namespace zq::formats;

// Times the decoding of 1,500 frames of 128 x 128 from a sprite archive made in memory, stored raw
// or compressed, beside copying planes of the same size. Reading counts the decoded bytes and not
// those of the file, so the two forms can be compared with each other and with the copy.
constexpr u32 frames = 1'500, side = 128;

// Explosions, so to speak: a round of short runs on nothing.
std::vector<u8> archive(bool compressed) {
  test::ByteWriter file;
  // A fixed seed gives the same archive in every run.
  std::mt19937 random{1};
  file.numbers({0x00010100, 1, 0, 16});
  file.numbers<u16>({frames, 1}), file.put(u32{0}), file.text("burst", 32);
  const u32 table = file.at();
  // Room for one 8-byte entry per frame; each offset is patched in once the frame's place is
  // known.
  file.bytes.resize(table + frames * 8);
  for (u32 f = 0; f < frames; ++f) {
    file.patch(table + f * 8, file.at());
    file.numbers<u16>({side, side, side / 2, side / 2});
    file.bytes_of({0, compressed, 0, 0});
    // The offset is worked out before these three numbers are written, and their 12 bytes put the
    // pixel data right behind them.
    file.numbers({0, file.at() + 12, 0});
    for (i32 y = 0; y < i32{side}; ++y) {
      // Empty pixels on either side of the row: 64 at y = 0, which leaves nothing to draw, 16 at y
      // = 32, which leaves 96, and none in the middle. It never exceeds 64, so the run fits its
      // byte.
      const i32 from_middle = y - i32{side} / 2, hole = from_middle * from_middle / 64;
      if (!compressed) {
        for (u32 x = 0; x < side; ++x) file.put(static_cast<u8>(random()));
        continue;
      }
      const u32 length_at = file.at();
      file.put(u16{0});
      file.put(static_cast<u8>(hole << 1 | 1));
      for (i32 left = side - 2 * hole; left > 0;) {
        // Cutting the run to what is left makes the row end at exactly 128 pixels.
        const i32 count = std::min<i32>(left, 1 + random() % 12);
        if (random() % 2) {
          // The upper six bits hold the length less one, and bit 1 marks a repeated value: five
          // equal pixels are 18 and the value, five different ones are 16 and five bytes.
          file.bytes_of({(count - 1) << 2 | 2, static_cast<int>(random() % 256)});
        } else {
          file.bytes_of({(count - 1) << 2});
          for (i32 i = 0; i < count; ++i) file.put(static_cast<u8>(random()));
        }
        left -= count;
      }
      file.put(static_cast<u8>(hole << 1 | 1));
      // The length leaves out its own two bytes; the empty row at y = 0 has length 2.
      file.patch(length_at, static_cast<u16>(file.at() - length_at - 2));
    }
  }
  return file.bytes;
}

void read_archive(benchmark::State& state) {
  const std::vector<u8> file = archive(state.range(0));
  u64 bytes = 0;
  for (auto _ : state) {
    const auto sprites = gaf::parse(file, gaf::PixelData::decode, 65'535);
    if (!sprites) return state.SkipWithError(sprites.error.message);
    bytes += gaf::decoded_bytes(*sprites.value);
  }
  state.SetBytesProcessed(static_cast<i64>(bytes));
}
BENCHMARK(read_archive)->ArgName("compressed")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

void copy_as_many_bytes(benchmark::State& state) {
  const std::vector<u8> from(side * side, 1);
  for (auto _ : state) {
    // Two planes a frame make 3,000 copies of 16,384 bytes. Allocating and freeing them is part of
    // the time.
    std::vector<std::vector<u8>> planes(frames * 2);
    for (auto& plane : planes) plane = from;
    benchmark::DoNotOptimize(planes.data());
  }
  state.SetBytesProcessed(static_cast<i64>(state.iterations() * frames * 2 * from.size()));
}
BENCHMARK(copy_as_many_bytes)->Unit(benchmark::kMillisecond);

// Freed memory is kept, so that the system's time for new pages is not counted.
const bool memory_kept = mallopt(M_MMAP_MAX, 0) && mallopt(M_TRIM_THRESHOLD, INT32_MAX);

}  // namespace

BENCHMARK_MAIN();
