/*
 * Feeds generated, damaged and ffmpeg-encoded files to one decoder and checks the samples that
 * come out. Whatever the source, the result is expected as interleaved stereo floats at 44,100
 * frames a second. The fixture's `decode` reads a file to its end, and `refusal` builds on it to
 * get the reason of a failed open. Tests of compressed music run the ffmpeg command and fail where
 * it is not installed.
 */
#include "audio/music/files/music-decoder.h"

#include <gtest/gtest.h>

#include <cmath>

#include "audio/wave-file.h"
#include "support/places.h"

using namespace zq;
using namespace zq::audio;
using test::format_chunk;
using test::riff_file;

namespace {

// One over the square root of two: the gain at which a mono source goes to both sides, so a sample
// of 0.5 comes out as about 0.354.
constexpr f32 half_power = 0.70710677f;

struct MusicDecoderTest : testing::Test {
  // Declared before the decoder and therefore destroyed after it, so the decoder is gone before
  // its folder is.
  test::TemporaryFolder folder;
  // One decoder serves a whole test and is opened again without `close`, so nothing of the
  // previous file may leak into the next.
  MusicDecoder decoder;
  std::string error;

  // Returns the whole file as interleaved samples, two to a frame. If the file cannot be opened
  // the result is empty and `error` holds the reason.
  std::vector<f32> decode(const std::filesystem::path& path) {
    std::vector<f32> samples;
    if (!decoder.open(path, error)) return samples;
    while (decoder.decode(samples)) {
    }
    const std::size_t size = samples.size();
    // Once the end is reached, a further call has to report the end again and add nothing.
    EXPECT_FALSE(decoder.decode(samples));
    EXPECT_EQ(samples.size(), size);
    return samples;
  }
  // Each file gets the name song.mp3, even WAVE and FLAC data, so the format must be recognised by
  // the content and not by the extension.
  std::vector<f32> decode(const std::vector<u8>& file) {
    test::write_file(folder / "song.mp3", file);
    return decode(folder / "song.mp3");
  }
  // Messages have the form "reason: path"; the part before the path is returned. If the path is
  // missing the expectation fails and the whole message comes back.
  std::string refusal(const std::vector<u8>& file) {
    EXPECT_TRUE(decode(file).empty());
    const auto end = error.find(": " + (folder / "song.mp3").string());
    EXPECT_NE(end, error.npos) << error;
    return error.substr(0, end);
  }
};

// `sample` is one frame, that is the bytes of all channels together, and is repeated 44,100 times.
// Its size must be `channels * bits / 8`: 2 bytes for mono of 16 bits, 12 for six channels.
std::vector<u8> one_second(u16 tag, u16 bits, const std::vector<u8>& sample, u16 channels = 1) {
  std::vector<u8> data;
  for (int i = 0; i < 44'100; ++i) data.insert(data.end(), sample.begin(), sample.end());
  return riff_file({format_chunk(tag, channels, 44'100, bits), {"data", data}});
}

}  // namespace

TEST_F(MusicDecoderTest, WavesOfEveryWidth) {
  // WAVE samples of 8 bits are unsigned, so 128 is silence and 0 is -1. Wider ones are signed with
  // the low byte first: {0, 0, 0x40} is 0x400000 of 0x800000, or 0.5. Tag 3 marks floats.
  const struct {
    u16 tag, bits;
    std::vector<u8> sample;
    f32 value;
  } cases[] = {{1, 8, {128}, 0},
               {1, 8, {0}, -1},
               {1, 16, {0, 0x80}, -1},
               {1, 24, {0, 0, 0x40}, 0.5f},
               {1, 32, {0, 0, 0, 0xc0}, -0.5f},
               {3, 32, test::bytes_of_samples<f32>({0.25f}), 0.25f}};
  for (const auto& c : cases) {
    const auto samples = decode(one_second(c.tag, c.bits, c.sample));
    ASSERT_EQ(samples.size(), 88'200u) << c.bits;
    EXPECT_FLOAT_EQ(samples[0], half_power * c.value) << c.bits;
    EXPECT_FLOAT_EQ(samples.back(), half_power * c.value) << c.bits;
  }
  EXPECT_EQ(decoder.codec(), MusicCodec::wave);
  decoder.close();
  // Closing also forgets the properties of the last source.
  EXPECT_EQ(decoder.source_rate(), 0u);
}

TEST_F(MusicDecoderTest, EverySpeakerHasItsSide) {
  // Six channels: left, right, centre, low frequencies, back left, back right.
  const std::vector<i16> levels{0x4000, 0, 0x2000, 0x7fff, 0x1000, 0};
  const auto samples = decode(one_second(1, 16, test::bytes_of_samples(levels), 6));
  ASSERT_EQ(samples.size(), 88'200u);
  // Left is 0x4000 / 0x8000 = 0.5, plus the centre (0.25) and back left (0.125) at half power,
  // about 0.765 together. The low-frequency channel is almost at full level here, yet must show up
  // on neither side.
  EXPECT_NEAR(samples[0], 0.5 + (0.25 + 0.125) * half_power, 1e-6);
  EXPECT_NEAR(samples[1], 0.25 * half_power, 1e-6);
}

TEST_F(MusicDecoderTest, OddFilesThatAreFine) {
  // The 400 data bytes are 100 frames of 16-bit stereo. At 22,050 a second they are stretched to
  // 200 frames of output, which is what `frames` counts.
  const test::WaveChunk format = format_chunk(1, 2, 22'050, 16), data{"data", std::vector<u8>(400)};
  auto extensible = format_chunk(0xfffe, 2, 44'100, 32, 40);
  // Byte 24 of an extensible format chunk starts the identifier of the real format; 3 makes it
  // float. A frame then takes 8 bytes, so 400 bytes give 50 frames.
  extensible.bytes[24] = 3;
  const struct {
    const char* name;
    std::vector<u8> file;
    std::size_t frames;
  } cases[] = {
      {"odd chunk first", riff_file({{"LIST", {1, 2, 3}}, format, data}), 200},
      {"extra format bytes", riff_file({format_chunk(1, 2, 44'100, 16, 18), data}), 100},
      {"more promised than there is", riff_file({format, {"data", std::vector<u8>(400), 1'000'000}}), 200},
      {"extensible", riff_file({extensible, data}), 50},
  };
  for (const auto& c : cases) EXPECT_EQ(decode(c.file).size(), c.frames * 2) << c.name << " " << error;
}

TEST_F(MusicDecoderTest, DamagedFilesAreNamed) {
  const test::WaveChunk format = format_chunk(1, 2, 44'100, 16), data{"data", {1, 2, 3, 4}};
  // A data chunk that promises too much is merely cut short, but any other chunk must be complete.
  // The size 0xfffffffe would wrap around in 32-bit arithmetic if a chunk header were added to it.
  // Content without a known signature, even an empty file, is tried as MPEG audio and refused as
  // such.
  const struct {
    const char* reason;
    std::vector<u8> file;
  } cases[] = {
      {"no format chunk", riff_file({{"LIST", {1, 2}}})},
      {"no data chunk", riff_file({format})},
      {"format chunk of unexpected size", riff_file({format_chunk(1, 2, 44'100, 16, 14), data})},
      {"format chunk of unexpected size", riff_file({format_chunk(1, 2, 44'100, 16, 106), data})},
      {"truncated format chunk", riff_file({{"fmt ", std::vector<u8>(10), 16}})},
      {"extensible format chunk too short", riff_file({format_chunk(0xfffe, 2, 44'100, 16, 36), data})},
      {"unsupported WAVE sample format", riff_file({format_chunk(1, 2, 44'100, 12), data})},
      {"unsupported WAVE sample format", riff_file({format_chunk(3, 2, 44'100, 64), data})},
      {"WAVE channels or rate out of range", riff_file({format_chunk(1, 9, 44'100, 16), data})},
      {"WAVE channels or rate out of range", riff_file({format_chunk(1, 2, 500, 16), data})},
      {"data chunk before the format chunk", riff_file({data, format})},
      {"truncated chunk", riff_file({{"LIST", {1, 2}, 0xfffffffe}, format, data})},
      {"cannot decode MPEG audio", {}},
      {"cannot decode MPEG audio", std::vector<u8>(5000, 0x55)},
      {"cannot decode FLAC", test::bytes_of_samples<char>({'f', 'L', 'a', 'C', 'x', 'y'})},
      {"cannot decode FLAC", std::vector<u8>{'O', 'g', 'g', 'S', 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0,
                                             0,   0,   0,   0,   0, 0, 3, 1, 1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
  };
  for (const auto& c : cases) EXPECT_EQ(refusal(c.file), c.reason);
  // A file that cannot be opened at all has a message without the colon, so `refusal` does not fit
  // here.
  EXPECT_FALSE(decoder.open(folder / "missing", error));
  EXPECT_EQ(error, "cannot open " + (folder / "missing").string());
}

TEST_F(MusicDecoderTest, CompressedMusicSoundsAsItWas) {
  const struct {
    const char *name, *options;
    MusicCodec codec;
    u32 rate, channels;
    f64 tolerance;  // of the loudness
  } cases[] = {
      {"a.flac", "-c:a flac", MusicCodec::flac, 44'100, 2, 0.001},
      {"b.oga", "-c:a flac -ar 48000", MusicCodec::flac, 48'000, 2, 0.002},
      {"c.flac", "-c:a flac -sample_fmt s32", MusicCodec::flac, 44'100, 1, 0.001},
      {"d.mp3", "-c:a libmp3lame -b:a 192k -metadata title=Long", MusicCodec::mp3, 44'100, 2, 0.02},
      {"e.mp3", "-c:a libmp3lame -ar 22050", MusicCodec::mp3, 22'050, 1, 0.02},
      {"f.ogg", "-c:a libvorbis -q:a 6", MusicCodec::vorbis, 44'100, 2, 0.02},
      {"g.ogg", "-c:a libvorbis -q:a 6 -ar 32000", MusicCodec::vorbis, 32'000, 2, 0.02},
  };
  for (const auto& c : cases) {
    const auto path = folder / c.name;
    std::string log;
    // aevalsrc takes one expression per channel, separated by a bar; the same sine twice makes
    // stereo with equal sides.
    const std::string sine = "0.5*sin(2*PI*441*t)", channels = c.channels == 1 ? sine : sine + "|" + sine;
    ASSERT_TRUE(test::run(
        "ffmpeg -v error -f lavfi -i 'aevalsrc=" + channels + ":s=44100:d=2' " + c.options + " " + path.string(), &log))
        << log;
    const auto samples = decode(path);
    EXPECT_EQ(decoder.codec(), c.codec) << c.name << error;
    EXPECT_EQ(decoder.source_rate(), c.rate) << c.name;
    EXPECT_EQ(decoder.source_channels(), c.channels) << c.name;
    // Two seconds are 88,200 frames. MP3 works in whole blocks and may add padding, hence its wide
    // margin; the others may differ only by the rounding of the rate conversion.
    EXPECT_NEAR(static_cast<f64>(samples.size()) / 2, 88'200, c.codec == MusicCodec::mp3 ? 2500 : 3) << c.name;
    f64 energy = 0;
    // Both count single samples, two to a frame: the start is at half a second and the length is
    // one second. Edges with padding or fading stay outside.
    const std::size_t begin = 44'100, count = 88'200;  // the second in the middle
    ASSERT_GT(samples.size(), begin + count) << c.name;
    for (std::size_t i = begin; i < begin + count; ++i) energy += samples[i] * samples[i];
    const f64 mono_level = c.channels == 1 ? half_power : 1;
    // The root of twice the mean square is the amplitude of a sine: 0.5 has a mean square of
    // 0.125, and the root of 0.25 is 0.5 again. Mono sources arrive at about 0.354.
    EXPECT_NEAR(std::sqrt(2 * energy / count), 0.5 * mono_level, c.tolerance) << c.name;
  }
}

TEST_F(MusicDecoderTest, CutAndScratchedFilesEnd) {
  for (const char* name : {"a.flac", "b.mp3", "c.ogg"}) {
    const auto path = folder / name;
    ASSERT_TRUE(test::run("ffmpeg -v error -f lavfi -i sine=d=1 " + path.string()));
    auto bytes = test::read_file(path);
    // The first third stays whole, so the damage lies in the music behind the head. From there
    // each 97th byte is altered.
    for (std::size_t at = bytes.size() / 3; at < bytes.size(); at += 97) bytes[at] = static_cast<u8>(bytes[at] ^ 0x5a);
    bytes.resize(bytes.size() * 9 / 10);
    test::write_file(path, bytes);
    // One second of music is 88,200 samples. Damage may lose or distort some, but twice the length
    // would mean that the decoder makes up music. `decode` must also return at all.
    EXPECT_LT(decode(path).size(), 44'100u * 4) << name;
  }
}

TEST_F(MusicDecoderTest, GoesOnBehindDamageAndWhereFilesWereJoined) {
  // The path is appended directly to `options`, so these have to end with a space.
  const auto make = [&](const char* name, const char* options) {
    const auto path = folder / name;
    EXPECT_TRUE(test::run("ffmpeg -v error -f lavfi -i sine=d=3:r=44100 " + std::string(options) + path.string()));
    return test::read_file(path);
  };
  auto song = make("a.mp3", "-b:a 128k ");
  // At 128 kbit/s a second takes 16,000 bytes, so this wipes out about half a second, one second
  // into the song. A decoder that stopped there would stay far below the two seconds expected.
  std::fill_n(song.begin() + static_cast<std::ptrdiff_t>(song.size() / 3), 8'000, u8{0});
  test::write_file(folder / "a.mp3", song);
  EXPECT_GT(decode(folder / "a.mp3").size() / 2, 44'100u * 2);

  auto joined = make("b.ogg", "-c:a libvorbis ");
  // The second song has another rate, so the conversion has to be set up anew in the middle of the
  // file. Three seconds of each make six.
  const auto second = make("c.ogg", "-c:a libvorbis -ar 22050 ");
  joined.insert(joined.end(), second.begin(), second.end());
  test::write_file(folder / "b.ogg", joined);
  EXPECT_NEAR(static_cast<f64>(decode(folder / "b.ogg").size()) / 2, 44'100 * 6, 100);
}

// A terabyte that takes no room on the disk. Searching it to its end would take hours.
TEST_F(MusicDecoderTest, EndlessFilesAreGivenUp) {
  constexpr std::uintmax_t endless = std::uintmax_t{1} << 40;
  for (const char* name : {"a.flac", "b.mp3", "c.ogg", "d.oga"}) {
    const auto path = folder / name;
    ASSERT_TRUE(test::run("ffmpeg -v error -f lavfi -i sine=d=1 " + path.string()));
    std::filesystem::resize_file(path, endless);
    EXPECT_NEAR(static_cast<f64>(decode(path).size()) / 2, 44'100, 2'500) << name << ": the music before the zeros";
    // Shrinking first drops all but 40 bytes of the old content; growing again then puts zeros in
    // its place.
    std::filesystem::resize_file(path, 40);
    std::filesystem::resize_file(path, endless);
    EXPECT_TRUE(decode(path).empty()) << name << ": zeros inside its head";
  }
  // Behind the format chunk the zeros read as an endless row of empty chunks, none of which is the
  // data chunk.
  test::write_file(folder / "e.wav", riff_file({format_chunk(1, 2, 44'100, 16)}));
  std::filesystem::resize_file(folder / "e.wav", endless);
  EXPECT_TRUE(decode(folder / "e.wav").empty());
  EXPECT_EQ(error, "no data chunk: " + (folder / "e.wav").string());
}
