// What a render writes, and the bundles that it reads.
#include <gmock/gmock.h>

#include "base/sha256.h"
#include "director/film/bundle.h"
#include "director/film/output.h"
#include "support/command.h"
#include "support/places.h"
#include "support/text-bytes.h"

namespace zq::app {
namespace {

namespace zip = formats::zip;
using base::sha256::digest_of;
using base::sha256::digest_text;
using test::bytes_of;
using testing::HasSubstr;

// A call that returns gives "none" and one that throws gives its what() text. Anything thrown that
// does not derive from std::exception passes through and fails the test.
template <class Call>
std::string failure_of(Call call) {
  try {
    call();
  } catch (const std::exception& error) {
    return error.what();
  }
  return "none";
}

std::string text_of(const std::filesystem::path& path) {
  const auto bytes = test::read_file(path);
  return {bytes.begin(), bytes.end()};
}

std::vector<u8> archive_of(std::initializer_list<zip::NewEntry> entries) {
  std::vector<u8> archive;
  zip::ZipError error;
  EXPECT_TRUE(zip::write_archive(std::span{entries.begin(), entries.size()}, archive, error));
  return archive;
}

struct FilmOutput : testing::Test {
  test::TemporaryFolder folder;
  DirectorOutputSettings settings{{folder / "a/b", "m"}, 64, 64, {60}, {false}, true};
  std::vector<u8> frame = std::vector<u8>(64 * 64 * 3);
};

TEST_F(FilmOutput, ManifestsListEveryFrameInOrderAndAllTheSound) {
  DirectorOutput output{settings};
  std::string lines;
  output.begin_chunk(1, 120);
  for (u32 i = 0; i < 200; ++i) {
    // One more byte turns to 1 on each pass, so no two of the 200 digests agree and a swapped or
    // repeated frame would show.
    frame[i] = 1;
    output.add_frame(120 + i, 60 + i / 2, frame);
    lines += std::to_string(120 + i) + " " + std::to_string(60 + i / 2) + " " + digest_text(digest_of(frame)) + "\n";
  }
  // Samples are stored low byte first, so 0x6261 and 0x6463 become the bytes abcd. The two values
  // are one stereo sample, hence "samples 1" in the manifest.
  output.add_samples(std::array<i16, 2>{0x6261, 0x6463});
  output.end_chunk();
  // A chunk may hold sound and no frames: its range is then empty, 320-320, its ticks are 0-0 and
  // its frames digest is that of no bytes. Its number also outgrows the three digits that chunk 1
  // is padded to.
  output.begin_chunk(1234, 320);
  output.add_samples(std::array<i16, 2>{0x6665, 0x6867});
  output.end_chunk();
  output.finish({"1.0", "s", "r", {}, {}, 64, 64, {2997, 2}, {30}, 0, 160, 320, 2});

  const auto digest = [](std::string_view text) { return digest_text(digest_of(bytes_of(text))); };
  const std::string zeros(64, '0');
  EXPECT_EQ(text_of(folder / "a/b/m-001.frames"), lines);
  // The first 36 bytes are the RIFF header and the format part. The length 12 must be given,
  // because the literal holds zero bytes that would otherwise end it early.
  EXPECT_EQ(text_of(folder / "a/b/m-1234.wav").substr(36), std::string("data\4\0\0\0efgh", 12));
  EXPECT_EQ(text_of(folder / "a/b/m.manifest"),
            "zaqmire director render\nengine 1.0\nscript " + zeros + " s\nrecording " + zeros +
                " r\noutput 64x64 framerate 29.97 tickrate 30\nticks 0 to 160 (exclusive)\nframes 320\nchunks 2\n"
                "chunk 1 frames 120-319 ticks 60-159 samples 1 frames-sha256 " +
                digest(lines) + " pcm-sha256 " + digest("abcd") +
                "\nchunk 1234 frames 320-320 ticks 0-0 samples 1 frames-sha256 " + digest("") + " pcm-sha256 " +
                digest("efgh") + "\npcm-sha256 " + digest("abcdefgh") + "\n");
}

TEST_F(FilmOutput, RefusesWhatWouldMakeABrokenFilm) {
  const auto made_with = [&](auto change) {
    DirectorOutputSettings changed = settings;
    change(changed);
    return failure_of([&] { DirectorOutput{changed}; });
  };
  EXPECT_THAT(made_with([](auto& s) { s.width = 1919; }), HasSubstr("an even number of pixels a side, not 1919x64"));
  EXPECT_THAT(made_with([](auto& s) { s.paths.stem = "a\nfile b"; }), HasSubstr("line breaks"));
  // Bad settings are refused before any directory is made. This has to be checked before the valid
  // output further down, which makes a/b.
  EXPECT_FALSE(exists(folder / "a"));
  EXPECT_EQ(made_with([](auto& s) { s.paths.directory = "/dev/null/x"; }),
            "cannot make the output directory /dev/null/x");

  DirectorOutput output{settings};
  EXPECT_EQ(failure_of([&] { output.end_chunk(); }), "only an open chunk ends");
  output.begin_chunk(3, 0);
  // Frame 1 would skip frame 0, where the chunk began. The refusal leaves the chunk open, so
  // finish still fails and end_chunk still works.
  EXPECT_EQ(failure_of([&] { output.add_frame(1, 0, frame); }), "a chunk's frames come in order");
  EXPECT_EQ(failure_of([&] { output.finish({}); }), "a render ends after its last chunk");
  output.end_chunk();
  EXPECT_EQ(failure_of([&] { output.begin_chunk(3, 0); }), "a render's chunks come in order");

  // Linux opens /dev/full but fails writes to it for lack of space. The link waits where chunk 4's
  // sound goes, so that end_chunk meets the error.
  create_symlink("/dev/full", chunk_audio_path(settings.paths, 4));
  output.begin_chunk(4, 0);
  EXPECT_THAT(failure_of([&] { output.end_chunk(); }), testing::StartsWith("cannot write /"));
}

TEST(Bundle, HoldsOneScriptAtItsRootAndTheRecordingThatItNames) {
  const auto archive = write_bundle("A.ZqScript", bytes_of("text"), "replays/m.rec", bytes_of("match"));
  const Bundle bundle = read_bundle(archive);
  EXPECT_EQ(bundle.script_name, "A.ZqScript");
  EXPECT_THAT(bundle.script, testing::ElementsAreArray(bytes_of("text")));
  EXPECT_THAT(read_bundle_entry(archive, bundle, "replays/m.rec"), testing::ElementsAreArray(bytes_of("match")));
  EXPECT_THAT(failure_of([&] { read_bundle_entry(archive, bundle, "../m.rec"); }), HasSubstr("no entry a bundle may"));
  EXPECT_THAT(failure_of([&] { read_bundle_entry(archive, bundle, "m.rec"); }), HasSubstr("no recording named m.rec"));

  // The archive still holds five bytes for this entry; only the copied directory claims one byte
  // over 1 GiB. The refusal thus rests on the declared size.
  Bundle bomb = bundle;
  bomb.directory.entries[1].uncompressed_size = (1u << 30) + 1;
  EXPECT_THAT(failure_of([&] { read_bundle_entry(archive, bomb, "replays/m.rec"); }),
              HasSubstr("is larger than 1073741824 bytes"));

  const std::vector<u8> long_script((16 << 20) + 1);
  // A script counts only at the root and with a name before its extension, so the second case
  // finds 0. The extension's case does not matter, so the third finds 2.
  const std::pair<std::vector<u8>, const char*> refused[] = {
      {{1, 2, 3}, "the bundle is not a zip archive this build reads: "},
      {archive_of({{"films/a.zqscript", {}}, {".zqscript", {}}}), "at its root, this one 0"},
      {archive_of({{"a.zqscript", {}}, {"B.ZQSCRIPT", {}}}), "at its root, this one 2"},
      {archive_of({{"a.zqscript", long_script}}), "the bundle's script a.zqscript is larger than 16777216 bytes"},
  };
  for (const auto& c : refused) EXPECT_THAT(failure_of([&] { read_bundle(c.first); }), HasSubstr(c.second));
}

TEST(Bundle, ALooseScriptNamesItsRecordingFromItsOwnFolder) {
  // Dots are resolved before the folders are compared, so a recording beside the script goes by
  // its bare name. One outside the script's folder keeps its full path.
  EXPECT_EQ(script_recording_key("/no/films/m.rec", "/no/films/../films/m.zqscript"), "m.rec");
  EXPECT_EQ(script_recording_key("replays/m.rec", "m.zqscript"), "replays/m.rec");
  EXPECT_EQ(script_recording_key("/no/m.rec", "/no/films/m.zqscript"), "/no/m.rec");
}

}  // namespace
}  // namespace zq::app
