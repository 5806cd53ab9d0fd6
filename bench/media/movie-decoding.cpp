// Decoding a movie of 640 x 480 with stereo sound; `times_play_speed` is what counts.
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "files/smacker-writer.h"
#include "formats/movies/smacker.h"
#include "support/command.h"
#include "support/places.h"

namespace {

using namespace zq;
using namespace zq::formats;

constexpr int width = 640, height = 480, frames = 60, frame_milliseconds = 67;
constexpr smacker::Limits limits{1 << 29, 4'096, 4'096, 100'000, 1 << 26, 1 << 24};

// Noise is the worst that can come: sixteen new colours in every block of every frame.
fixture::Movie movie(bool noise) {
  fixture::Movie movie;
  movie.width = width;
  movie.height = height;
  movie.frame_milliseconds = frame_milliseconds;
  movie.palettes.resize(1);
  // A fixed seed, so that each run decodes the same movie.
  std::mt19937 random{1};
  for (int f = 0; f < frames; ++f) {
    // Without noise the picture is a smooth wave of values from 40 to 160 that shifts by three
    // pixels a frame, with one added to about every twelfth pixel. With noise, values from 0 to
    // 199 come at random.
    std::vector<u8> picture(width * height);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        picture[y * width + x] = static_cast<u8>(
            noise ? random() % 200 : 100 + 60 * std::sin((x + f * 3) / 40.0) * std::cos(y / 30.0) + random() % 12 / 11);
    movie.frames.push_back(std::move(picture));
  }
  fixture::MovieTrack track{22'050, 2, 16, true, {}};
  // As long as the pictures: 22,050 * 60 * 67 / 1,000 gives 88,641 steps, or 4.02 seconds.
  // Multiplying first keeps the fraction of a second. Each step adds two samples, one for each
  // channel at its own pitch.
  for (int i = 0; i < 22'050 * frames * frame_milliseconds / 1'000; ++i)
    for (const double pitch : {0.05, 0.08})
      track.samples.push_back(static_cast<i16>(9'000 * std::sin(i * pitch) + random() % 500));
  movie.tracks.push_back(std::move(track));
  return movie;
}

void decode_movie(benchmark::State& state) {
  const test::TemporaryFolder folder;
  // Kept in memory as well as on disk. The reader supplies the header, trees and frame table,
  // while the timed loop cuts its frames from this copy and so doesn't wait for the disk.
  const std::vector<u8> file = fixture::smacker_movie(movie(state.range(0)));
  test::write_file(folder / "movie.smk", file);
  const auto opened = smacker::SmackerReader::open(folder / "movie.smk", limits);
  std::string error = opened.error;
  std::vector<u8> trees;
  if (!opened.reader || !opened.reader->read_huffman_trees(trees, error)) return state.SkipWithError(error.c_str());
  const smacker::Header& header = opened.reader->header;
  std::vector<i16> sound;
  for (auto _ : state) {
    // Each pass starts again at the first frame, so it gets a new decoder that holds no picture
    // from the pass before. The trees are read only once, but building the decoder from them is
    // timed.
    auto video = smacker::VideoDecoder::create(header, trees, error);
    if (!video) return state.SkipWithError(error.c_str());
    for (const smacker::FrameEntry& frame : opened.reader->frames) {
      smacker::Chunks chunks;
      const auto bytes = std::span(file).subspan(frame.offset, frame.size);
      // Splitting comes first because it fills the chunks that the two decoders take. The first
      // step to fail ends the benchmark with its error.
      if (!smacker::split_frame(bytes, frame.type, header, chunks, error) || !video->decode(chunks.video, error) ||
          !smacker::decode_audio(chunks.audio[0], smacker::audio_format(header.audio[0]), sound, error))
        return state.SkipWithError(error.c_str());
    }
  }
  // A pass plays for 4.02 seconds, so ten passes in a second would count as 40.2 times play speed.
  const double played = static_cast<double>(state.iterations()) * frames * frame_milliseconds / 1'000;
  state.counters["times_play_speed"] = benchmark::Counter(played, benchmark::Counter::kIsRate);
}
BENCHMARK(decode_movie)->ArgName("noise")->Arg(0)->Arg(1)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
