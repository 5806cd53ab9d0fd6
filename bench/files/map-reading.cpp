// Reading the largest map, 4,096 cells a side, beside a plain copy of its file.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include "formats/tnt.h"
#include "support/byte-writer.h"

namespace {

using namespace zq;
using namespace zq::formats;

// Times the parsing of a map file made in memory, in its plain and its metal version, beside
// copying the plain file. Both count the size of the file as the bytes processed, so their rates
// can be compared directly.
constexpr u32 side = 4'096, tiles = 4'000;

std::vector<u8> map_file(u32 version) {
  test::ByteWriter file;
  // Offsets follow one another: 64 bytes for the 16 header numbers, then 2,048 x 2,048 tile
  // numbers of two bytes, so the cells start at 8,388,672. Cells of 4 bytes put the pixels at
  // 75,497,536; metal cells take 8.
  const u32 cell = version == tnt::metal_version ? 8 : 4, tile_map = 64, cells = tile_map + side / 2 * side / 2 * 2;
  const u32 pixels = cells + side * side * cell, end = pixels + tiles * 1'024;
  file.numbers({version, side, side, tile_map, cells, pixels, tiles, 0, end, 70, end, 0, 0, 0, 0, 0});
  file.bytes.resize(end);
  // Tile numbers stay below 4,000, so each refers to pixels that the file holds.
  for (u32 i = 0; i < side / 2 * side / 2; ++i) file.patch(tile_map + i * 2, static_cast<u16>(i * 7 % tiles));
  // Fills cells and pixels with a varied pattern; in the larger version the product wraps, which
  // is well defined for u32.
  for (u32 i = cells; i < end; ++i) file.bytes[i] = static_cast<u8>(i * 37 >> 4);
  return file.bytes;
}

void read_map(benchmark::State& state) {
  const std::vector<u8> file = map_file(static_cast<u32>(state.range(0)));
  for (auto _ : state) {
    const auto map = tnt::parse(file);
    if (!map) return state.SkipWithError(map.error.message);
    benchmark::DoNotOptimize(map.value->attributes.data());
  }
  state.SetBytesProcessed(static_cast<i64>(state.iterations() * file.size()));
}
BENCHMARK(read_map)
    ->ArgName("version")
    ->Arg(tnt::plain_version)
    ->Arg(tnt::metal_version)
    ->Unit(benchmark::kMillisecond);

void copy_file(benchmark::State& state) {
  const std::vector<u8> file = map_file(tnt::plain_version);
  for (auto _ : state) {
    const std::vector<u8> copy = file;
    benchmark::DoNotOptimize(copy.data());
  }
  state.SetBytesProcessed(static_cast<i64>(state.iterations() * file.size()));
}
BENCHMARK(copy_file)->Unit(benchmark::kMillisecond);

// Freed memory is kept, so that the system's time for new pages is not counted.
const bool memory_kept = mallopt(M_MMAP_MAX, 0) && mallopt(M_TRIM_THRESHOLD, INT32_MAX);

}  // namespace

BENCHMARK_MAIN();
