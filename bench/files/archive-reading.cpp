// How fast the asset store reads packed files, beside zlib alone on the same chunks.
#include <benchmark/benchmark.h>
#include <zlib.h>

#include <cstdio>

#include "assets/archive/chunk.h"
#include "assets/archive/hpi-layout.h"
#include "assets/store/asset-store.h"
#include "base/little-endian.h"
#include "support/archive-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace {

using namespace zq;
using formats::hpi::chunk_size;
using formats::sqsh::ChunkHeader;

// Compares reading 256 files of 1 MiB through the asset store with unpacking the same data by zlib
// alone, and times opening an archive of 100,000 entries. The archive is built at first use and
// then shared. For the zlib side its files are read back and packed again chunk by chunk, so that
// the loop has nothing but unpacking to do. Both sides count unpacked bytes, which makes their
// rates comparable.
constexpr u64 file_size = 1 << 20;
constexpr u64 file_count = 256;

// Something between a text and a picture: zlib makes about a third of it.
std::vector<u8> content(u32 seed) {
  std::vector<u8> bytes(file_size);
  for (u64 i = 0; i < bytes.size(); ++i) {
    seed = seed * 1664525 + 1013904223;
    // In 14 of 16 cases the byte repeats an earlier one, else it is new. The distance holds for 64
    // bytes, so that longer matches arise: at i = 1,000 it is 1 + 15 * 37 % 700 = 556. It is at
    // most 700, and i > 700 keeps the index from falling below zero.
    bytes[i] = i > 700 && seed >> 28 < 14 ? bytes[i - 1 - (i / 64 * 37 % 700)] : static_cast<u8>(seed >> 20);
  }
  return bytes;
}

std::string name_of(u64 file) { return "data/" + std::to_string(file) + ".bin"; }

struct Packed {
  test::TemporaryFolder folder;
  std::vector<u8> archive;
  std::unique_ptr<AssetStore> store;

  Packed() {
    std::vector<test::NewFile> files;
    for (u64 i = 0; i < file_count; ++i) {
      files.push_back({name_of(i), content(static_cast<u32>(i)), test::packed_zlib, true});
    }
    archive = test::write_archive(files, 0x7D);
    test::write_file(folder / "a.hpi", archive);
    store = std::make_unique<AssetStore>(folder.path(), 16384);
    store->mount(folder / "a.hpi");
  }
};

// A local static is initialised once even when several benchmark threads arrive together; the
// others wait.
Packed& packed() {
  static Packed packed;
  return packed;
}

void through_the_store(benchmark::State& state) {
  const AssetStore& store = *packed().store;
  u64 bytes = 0;
  for (auto _ : state) {
    // Threads share the files by stride: of 8 threads, thread 3 reads files 3, 11, 19 and so on,
    // 32 in all. One iteration of all threads thus reads each file once.
    for (u64 i = static_cast<u64>(state.thread_index()); i < file_count; i += static_cast<u64>(state.threads())) {
      bytes += store.read(name_of(i)).bytes.size();
    }
  }
  state.SetBytesProcessed(static_cast<i64>(bytes));
}

// The streams as zlib wants them, in memory and in order.
std::vector<std::vector<u8>> plain_streams() {
  std::vector<std::vector<u8>> streams;
  for (u64 i = 0; i < file_count; ++i) {
    const auto bytes = packed().store->read(name_of(i)).bytes;
    for (u64 at = 0; at < bytes.size(); at += chunk_size) {
      const auto chunk = test::write_chunk(std::span{bytes}.subspan(at, chunk_size), test::packed_zlib);
      // Without the chunk header a bare zlib stream is left, which is what uncompress expects.
      streams.emplace_back(chunk.begin() + sizeof(ChunkHeader), chunk.end());
    }
  }
  return streams;
}

void zlib_alone(benchmark::State& state) {
  static const auto streams = plain_streams();
  std::vector<u8> output(chunk_size);
  u64 bytes = 0;
  for (auto _ : state) {
    for (const auto& stream : streams) {
      // Holds the buffer's capacity before the call and the unpacked length after it, so it must
      // be set anew for each stream.
      uLongf size = output.size();
      uncompress(output.data(), &size, stream.data(), stream.size());
      benchmark::DoNotOptimize(output.data());
      bytes += size;
    }
  }
  state.SetBytesProcessed(static_cast<i64>(bytes));
}

void open_100000_entries(benchmark::State& state) {
  std::vector<test::NewFile> files;
  for (int i = 0; i < 100'000; ++i) {
    // 100 folders of 1,000 empty files: the cost lies in the names and not in the contents.
    files.push_back({"folder" + std::to_string(i / 1000) + "/a-file-with-a-name" + std::to_string(i) + ".tdf", {}});
  }
  test::TemporaryFolder folder;
  test::write_file(folder / "a.hpi", test::write_archive(files, 0x7D));
  for (auto _ : state) {
    // A new store for each iteration, so that mounting starts from nothing; destroying it is timed
    // too.
    AssetStore store{folder.path(), 16384};
    store.mount(folder / "a.hpi");
    benchmark::DoNotOptimize(store);
  }
}

BENCHMARK(zlib_alone)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(through_the_store)->ThreadRange(1, 8)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(open_100000_entries)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
