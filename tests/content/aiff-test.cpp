/*
 * Builds small AIFF and AIFC files in memory, converts them with aiff_to_wave and reads the result
 * back at chosen offsets. Sound files must come out as the same WAVE bytes however their chunks
 * are laid out, and malformed ones must throw with a reason that names the trouble.
 */
#include "content/aiff.h"

#include <gmock/gmock.h>

#include "content-bytes.h"

using namespace kry::content;
using namespace std::string_literals;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

Source wave_of(const std::string& file) {
  return aiff_to_wave(std::make_unique<zq::ArchiveBuffer>(zq::test::bytes_of(file)));
}

// Cuts the text to the count that read_at returns, so a read at the end gives a shorter text and
// not question marks.
std::string read(zq::ArchiveSource& source, u64 offset, std::size_t count) {
  std::string text(count, '?');
  text.resize(source.read_at(offset, {reinterpret_cast<u8*>(text.data()), count}));
  return text;
}

const std::string version = chunk("FVER", big_endian(0xA2805140));

}  // namespace

TEST(Aiff, BecomesAWaveFileWithTheSameSamples) {
  // The RIFF size 0x2C is 44: 36 bytes of headers after that field and 8 of samples. The letters
  // stand in swapped pairs because WAVE puts the low byte first.
  const std::string wave =
      "RIFF\x2C\0\0\0WAVEfmt \x10\0\0\0\x01\0\x02\0\x44\xAC\0\0\x10\xB1\x02\0\x04\0\x10\0data\x08\0\0\0badcfehg"s;
  // Chunks may come in either order. An offset of 3 skips the dots, and the XX beyond two frames
  // is ignored. Samples marked sowt are low byte first already and are not swapped.
  for (const std::string& form :
       {"AIFF" + chunk("NAME", "odd") + sound_chunk("...abcdefghXX", 3) + chunk("FVER", "") + format_chunk(2),
        "AIFC" + version + format_chunk(2, "NONE\0\0"s) + sound_chunk("abcdefgh"),
        "AIFC" + version + format_chunk(2, "sowt\x01x") + sound_chunk("badcfehg")}) {
    const Source source = wave_of(chunk("FORM", form));
    for (u64 from = 0; from <= wave.size(); ++from) {
      for (const std::size_t count : {1, 2, 5, 99})
        ASSERT_EQ(read(*source, from, count), wave.substr(from, count)) << from;
    }
  }
}

TEST(Aiff, KeepsItsPairsAcrossBlocks) {
  std::string samples, swapped;
  for (int i = 0; i < 70'000; ++i) {
    samples += {static_cast<char>(i >> 7), static_cast<char>(i)};
    swapped += {static_cast<char>(i), static_cast<char>(i >> 7)};
  }
  // The header is 44 bytes long, so offset 45 starts in the middle of a sample and every later
  // pair is split unless it is swapped by its place in the file.
  EXPECT_TRUE(read(*wave_of(aiff_of(samples)), 45, samples.size()) == swapped.substr(1));
}

TEST(Aiff, RefusesWhatIsNoTrackOfADisc) {
  // Four bytes are one stereo frame of 16 bits, so format_chunk(1) fits this sound and
  // format_chunk(2) asks for more than there is.
  const std::string sound = sound_chunk("abcd");
  const std::pair<std::string, const char*> cases[] = {
      {"FORM", "truncated"},
      {chunk("FORM", "WAVE"), "not AIFF"},
      {"FORM" + big_endian(5) + "AIFF", "FORM size"},
      {chunk("FORM", "AIFF"), "missing required"},
      {chunk("FORM", "AIFFxx"), "count or header"},
      {chunk("FORM", "AIFFSSND" + big_endian(0xFFFFFFFF)), "beyond FORM"},
      {chunk("FORM", "AIFF" + format_chunk(1, "", 1) + sound), "stereo"},
      {chunk("FORM", "AIFF" + format_chunk(1) + format_chunk(1) + sound), "COMM chunk"},
      {chunk("FORM", "AIFF" + format_chunk((1 << 27) + 1) + sound), "safety limit"},
      {chunk("FORM", "AIFF" + format_chunk(2) + sound), "PCM frames"},
      {chunk("FORM", "AIFF" + format_chunk(1) + sound_chunk("abcd", 5)), "sound offset"},
      {chunk("FORM", "AIFF" + format_chunk(1) + sound + sound), "SSND chunk"},
      {chunk("FORM", "AIFC" + format_chunk(1, "NONE\0\0"s) + sound), "missing required"},
      {chunk("FORM", "AIFC" + version + format_chunk(1, "ima4\0\0"s) + sound), "Compressed"},
      {chunk("FORM", "AIFC" + version + format_chunk(1, "NONE\x05x") + sound), "malformed"},
      {chunk("FORM", "AIFC" + chunk("FVER", "1234")), "unsupported"}};
  for (const auto& [file, reason] : cases) {
    EXPECT_THAT([&file = file] { wave_of(file); }, ThrowsMessage<std::runtime_error>(HasSubstr(reason)));
  }
}
