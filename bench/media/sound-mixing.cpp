// Mixing 64 voices at once; `of_a_core` is what a second of sound costs.
#include <benchmark/benchmark.h>

#include "audio/output/software-mixer.h"

namespace {

using namespace zq;
using namespace zq::audio;

constexpr u32 voices = 64, block_frames = 1'024, mixer_rate = 44'100;

// Gives each request the start of the same 65,536 bytes, and no more than those even if more is
// asked for. The table is built once, on the first call, and shared by all voices.
void endless_noise(void*, OutputStream* stream, i32 bytes) {
  static const std::vector<u8> noise = [] {
    std::vector<u8> bytes(1 << 16);
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<u8>(i * i >> 3);
    return bytes;
  }();
  stream->put(noise.data(), std::min<i32>(bytes, static_cast<i32>(noise.size())));
}

void mix_voices(benchmark::State& state) {
  SoftwareMixer mixer{MixerLock{}};
  std::vector<std::unique_ptr<OutputStream>> streams;
  std::string error;
  const StreamFormat format{SampleFormat::signed16, static_cast<u8>(state.range(1)), static_cast<u32>(state.range(0))};
  for (u32 i = 0; i < voices; ++i) {
    streams.push_back(mixer.open_stream(format, endless_noise, nullptr, error));
    streams.back()->set_gain(0.1f);
    streams.back()->resume();
  }
  // Two samples for each frame, as the mixed output is stereo whatever the voices are.
  std::vector<i16> block(block_frames * 2);
  for (auto _ : state) mixer.mix(block.data(), block_frames);
  // A block is 1,024 / 44,100 or about 0.023 seconds of sound. The inverted rate is time spent per
  // second of sound: 0.00023 seconds a block would show as about 0.01.
  const double sound = static_cast<double>(state.iterations()) * block_frames / mixer_rate;  // seconds
  state.counters["of_a_core"] = benchmark::Counter(sound, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(mix_voices)
    ->ArgNames({"rate", "channels"})
    ->Args({44'100, 1})
    ->Args({44'100, 2})
    ->Args({22'050, 1})
    ->Args({48'000, 2});

}  // namespace

BENCHMARK_MAIN();
