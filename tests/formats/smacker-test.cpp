#include "formats/movies/smacker.h"

#include <gmock/gmock.h>

#include <cmath>
#include <fstream>
#include <random>

#include "files/smacker-writer.h"
#include "support/byte-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace zq::formats::smacker {
namespace {

constexpr Limits limits{1 << 29, 4'096, 4'096, 100'000, 1 << 26, 1 << 24};

// Noise, stripes of two colours, a plain ground and a box that moves over them, under colours that wander.
fixture::Movie lively_movie() {
  constexpr int width = 88, height = 60, frames = 7;
  fixture::Movie movie;
  movie.width = width;
  movie.height = height;
  std::mt19937 random{3};
  for (int f = 0; f < frames; ++f) {
    std::vector<u8> picture(width * height, 7);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        u8& pixel = picture[y * width + x];
        if (f == 4) continue;  // one plain picture: the longest run
        if (y < 12) pixel = static_cast<u8>(random() % (f % 2 ? 256 : 5));
        if (y >= 40 && x < 40) pixel = x / 3 % 2 ? 200 : 100;
        if (x >= f * 9 && x < f * 9 + 13 && y >= 9 && y < 47) pixel = static_cast<u8>(50 + f);
      }
    movie.frames.push_back(picture);
    fixture::Movie::Palette palette = f ? movie.palettes.back() : fixture::Movie::Palette{};
    if (f == 0)
      for (auto& colour : palette)
        for (u8& part : colour) part = static_cast<u8>(random());
    else
      std::rotate(palette.begin() + 20, palette.begin() + 20 + f, palette.begin() + 90);
    palette[f * 30] = {static_cast<u8>(f * 40), 255, 128};
    movie.palettes.push_back(palette);
  }
  for (const auto& [channels, bits, compressed] :
       {std::tuple{2, 16, true}, {1, 16, true}, {2, 8, true}, {1, 8, true}, {2, 16, false}, {1, 8, false}}) {
    fixture::MovieTrack track{11'025, channels, bits, compressed, {}};
    for (int i = 0; i < 3'000; ++i)
      for (int channel = 0; channel < channels; ++channel)
        track.samples.push_back(static_cast<i16>(30'000 * std::sin(i * (0.01 + 0.02 * channel) * (1 + i / 500))));
    movie.tracks.push_back(track);
  }
  return movie;
}

struct Film {
  std::vector<u8> pictures;  // red, green, blue
  std::array<std::vector<i16>, 7> sound;
};

std::optional<Film> decode(const std::filesystem::path& path, std::string& error) {
  OpenResult opened = SmackerReader::open(path, limits);
  error = opened.error;
  if (!opened.reader) return {};
  const SmackerReader& reader = *opened.reader;
  std::vector<u8> trees;
  if (!reader.read_huffman_trees(trees, error)) return {};
  auto video = VideoDecoder::create(reader.header, trees, error);
  if (!video) return {};
  const std::vector<u8> file = test::read_file(path);
  std::array<u8, 768> palette{};
  Film film;
  for (const FrameEntry& frame : reader.frames) {
    Chunks chunks;
    if (!split_frame(Bytes(file).subspan(frame.offset, frame.size), frame.type, reader.header, chunks, error))
      return {};
    if (!chunks.palette.empty() && !update_palette(chunks.palette, palette, error)) return {};
    if (!video->decode(chunks.video, error)) return {};
    for (const u8 pixel : video->frame)
      film.pictures.insert(film.pictures.end(), &palette[pixel * 3], &palette[pixel * 3 + 2] + 1);
    for (u32 track = 0; track < 7; ++track) {
      std::vector<i16> samples;
      if (chunks.audio[track].empty()) continue;
      if (!decode_audio(chunks.audio[track], audio_format(reader.header.audio[track]), samples, error)) return {};
      film.sound[track].insert(film.sound[track].end(), samples.begin(), samples.end());
    }
  }
  return film;
}

std::vector<i16> as_samples(const std::vector<u8>& bytes) {
  std::vector<i16> samples(bytes.size() / 2);
  std::memcpy(samples.data(), bytes.data(), samples.size() * 2);
  return samples;
}

TEST(Smacker, DecodesWhatAnotherDecoderDoes) {
  test::TemporaryFolder folder;
  const fixture::Movie movie = lively_movie();
  test::write_file(folder / "movie.smk", fixture::smacker_movie(movie));
  std::string error, log;
  const auto film = decode(folder / "movie.smk", error);
  ASSERT_TRUE(film) << error;

  std::string command =
      "cd " + folder.path().string() +
      " && ffmpeg -v error -i movie.smk -map 0:v -vsync passthrough -pix_fmt rgb24 -f rawvideo pictures";
  for (std::size_t i = 0; i < movie.tracks.size(); ++i)
    command += " -map 0:a:" + std::to_string(i) + " -f s16le sound" + std::to_string(i);
  ASSERT_TRUE(test::run(command, &log)) << log;
  EXPECT_EQ(film->pictures.size(), movie.frames.size() * movie.width * movie.height * 3);
  EXPECT_TRUE(film->pictures == test::read_file(folder / "pictures"));
  for (std::size_t i = 0; i < movie.tracks.size(); ++i) {
    EXPECT_EQ(film->sound[i].size(), movie.tracks[i].samples.size()) << i;
    EXPECT_TRUE(film->sound[i] == as_samples(test::read_file(folder / ("sound" + std::to_string(i))))) << i;
  }
}

TEST(Smacker, RefusesFilesThatCannotBeMovies) {
  test::TemporaryFolder folder;
  fixture::Movie small;
  small.width = small.height = 4;
  small.frames = {std::vector<u8>(16, 1), std::vector<u8>(16, 2)};
  const std::vector<u8> sound = fixture::smacker_movie(small);
  const auto opened = [&](const std::vector<u8>& bytes) {
    test::write_file(folder / "movie.smk", bytes);
    return SmackerReader::open(folder / "movie.smk", limits).error;
  };
  ASSERT_EQ(opened(sound), "");
  const struct {
    std::size_t at;
    u32 value;
    const char* error;
  } cases[] = {
      {0, 0x344B4D53, "unsupported Smacker signature (target requires SMK2)"},
      {4, 0, "Smacker geometry or frame count is outside bounds"},
      {8, 0xFFFFFFF0, "Smacker geometry or frame count is outside bounds"},
      {12, 100'001, "Smacker geometry or frame count is outside bounds"},
      {52, 0x00FFFFFF, "Smacker frame tables exceed file"},
      {108, 0x00FFFFFF, "Smacker frame payloads exceed file"},
      {108, 0xFFFFFFFF, "Smacker frame is larger than allowed"},
  };
  for (const auto& c : cases) {
    std::vector<u8> damaged = sound;
    std::memcpy(&damaged[c.at], &c.value, 4);
    EXPECT_EQ(opened(damaged), c.error) << c.at;
  }
  EXPECT_EQ(opened(std::vector<u8>(sound.begin(), sound.begin() + 103)),
            "Smacker resource size is outside configured bounds");
  EXPECT_EQ(SmackerReader::open(folder / "none.smk", limits).error, "Smacker movie cannot be opened");
}

TEST(Smacker, SplitsAFrameIntoItsChunks) {
  test::ByteWriter frame;
  frame.bytes_of({1, 0xFF, 0xFF, 0});            // palette
  frame.numbers({6}), frame.bytes_of({10, 11});  // sound of track 0
  frame.numbers({5}), frame.bytes_of({20});      // sound of track 6
  frame.bytes_of({30, 31, 32});
  Chunks chunks;
  std::string error;
  ASSERT_TRUE(split_frame(frame.bytes, 0x83, {}, chunks, error)) << error;
  EXPECT_EQ(chunks.palette.size(), 4);
  EXPECT_THAT(chunks.audio[0], testing::ElementsAre(10, 11));
  EXPECT_THAT(chunks.audio[6], testing::ElementsAre(20));
  EXPECT_THAT(chunks.video, testing::ElementsAre(30, 31, 32));

  const struct {
    std::vector<u8> frame;
    u8 type;
    const char* error;
  } cases[] = {
      {{}, 1, "Smacker palette chunk is missing"},
      {{0, 1, 2, 3}, 1, "Smacker palette chunk is missing"},
      {{2, 1, 2, 3}, 1, "Smacker palette chunk exceeds its frame"},
      {{8, 0, 0}, 4, "Smacker audio chunk length is truncated"},
      {{8, 0, 0, 0, 1, 2, 3}, 4, "Smacker audio chunk exceeds its frame"},
      {{3, 0, 0, 0, 1, 2, 3}, 4, "Smacker audio chunk exceeds its frame"},
  };
  for (const auto& c : cases) {
    EXPECT_FALSE(split_frame(c.frame, c.type, {}, chunks, error)) << c.error;
    EXPECT_EQ(error, c.error);
  }
}

TEST(Smacker, RefusesPalettesThatRunOut) {
  const struct {
    std::vector<u8> chunk;
    const char* error;
  } cases[] = {
      {{1, 0xFF, 0xFF, 0xFF}, nullptr},  // skips past the end stop there
      {{1, 0xFF, 0x80, 0}, "Smacker palette chunk is truncated"},
      {{1, 63, 63}, "Smacker palette chunk is truncated"},
      {{1, 0x40}, "Smacker palette chunk is truncated"},
      {{1, 0x4F, 250, 0}, "Smacker palette copy runs past the palette"},
  };
  for (const auto& c : cases) {
    std::array<u8, 768> palette{};
    std::string error;
    EXPECT_EQ(update_palette(c.chunk, palette, error), !c.error);
    EXPECT_EQ(error, c.error ? c.error : "");
  }
}

TEST(Smacker, TellsRatesAndSoundFormats) {
  for (const auto& [word, rate] : {std::pair{40, 25.0}, {-6'667, 100'000.0 / 6'667}, {0, 0.0}}) {
    Header header;
    header.frame_rate = word;
    EXPECT_EQ(header.frame_rate_hz(), rate) << word;
  }
  const struct {
    u32 word;
    AudioFormat format;
  } cases[] = {
      {0xB0005622, {2, 22'050, 2, 16}}, {0x40002B11, {1, 11'025, 1, 8}}, {0xF0000000, {0, 0, 2, 16}},
      {0x88005622, {0, 22'050, 1, 8}},  {0x84005622, {0, 22'050, 1, 8}},
  };
  for (const auto& c : cases) {
    const AudioFormat format = audio_format(c.word);
    EXPECT_EQ(std::tie(format.encoding, format.rate, format.channels, format.bits),
              std::tie(c.format.encoding, c.format.rate, c.format.channels, c.format.bits))
        << std::hex << c.word;
  }
  std::vector<i16> samples;
  std::string error;
  EXPECT_FALSE(decode_audio({}, audio_format(0), samples, error));
  EXPECT_EQ(error, "Smacker audio track is not playable");
  const u8 cut[] = {200, 0, 0, 0, 1};
  for (const std::size_t size : {3, 5}) {
    EXPECT_FALSE(decode_audio(Bytes(cut).first(size), {2, 22'050, 1, 8}, samples, error));
    EXPECT_EQ(error, "Smacker audio chunk is truncated") << size;
  }
}

}  // namespace
}  // namespace zq::formats::smacker
