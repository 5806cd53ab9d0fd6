/*
 * Checks the decoder for movies in common containers against files that ffmpeg makes on the spot.
 * A test makes a file, opens it with optional limits and reads frame after frame, each with a
 * picture, its time and a share of the sound. A refused file gives no decoder, and a failed read
 * gives false; both leave their reason in the fixture's error, which is emptied at each opening.
 * The ffmpeg program has to be installed.
 */
#include "media/native-movie-decoder.h"

#include <gmock/gmock.h>

#include <cmath>

#include "media/movie-info.h"
#include "support/command.h"
#include "support/places.h"

namespace zq::media {
namespace {

using test::run;

class NativeMovie : public testing::Test {
 protected:
  test::TemporaryFolder folder;
  std::string error;

  // A second of moving pictures with a tone that gets louder on the right.
  std::filesystem::path make(const std::string& name, const std::string& options = "") {
    const auto path = folder / name;
    std::string log;
    // The options stand after both inputs and before the path, so they apply to the output. ffmpeg
    // picks the container by the ending of the name.
    EXPECT_TRUE(
        run("ffmpeg -v error -f lavfi -i testsrc2=size=160x96:rate=25:duration=1 "
            "-f lavfi -i \"aevalsrc=0.2*sin(2000*t)|0.8*t*sin(3000*t):s=22050:d=1\" "
            "-colorspace bt709 -color_range tv " +
                options + " " + path.string(),
            &log))
        << log;
    return path;
  }
  std::unique_ptr<NativeMovieDecoder> open(const std::filesystem::path& path, const PlayerLimits& limits = {}) {
    // A message found later thus comes from this opening or the reads after it.
    error.clear();
    return NativeMovieDecoder::open(path, limits, error);
  }
};

TEST_F(NativeMovie, GivesPicturesAndTheirSound) {
  for (const char* name : {"movie.mp4", "movie.mov", "movie.m4v"}) {
    const auto path = make(name, "-c:v libx264 -pix_fmt yuv420p -c:a aac");
    const auto movie = open(path);
    ASSERT_TRUE(movie) << error;
    const MovieInfo& info = movie->info();
    EXPECT_EQ(std::tie(info.width, info.height, info.frames, info.audio_rate, info.audio_channels),
              std::tuple(160, 96, 25, 22'050, 2));
    EXPECT_EQ(info.frame_rate, 25);

    std::vector<u8> pictures;
    std::vector<i16> sound;
    std::vector<u64> times;
    NativeFrame frame;
    // The closing frame may still bring sound, so that is collected before the loop ends; its
    // picture is not used. A failed read ends the loop too, which the check of error tells apart.
    while (movie->read_frame(frame, error)) {
      sound.insert(sound.end(), frame.sound.begin(), frame.sound.end());
      if (frame.end) break;
      pictures.insert(pictures.end(), frame.picture.begin(), frame.picture.end());
      times.push_back(frame.time_ns);
    }
    EXPECT_EQ(error, "");
    ASSERT_EQ(times.size(), 25);
    // 25 pictures a second are 40 ms apart; the times may be off by 1 ms.
    for (u64 i = 0; i < times.size(); ++i) EXPECT_NEAR(times[i], i * 40'000'000.0, 1e6);

    // The program of the same family is told the colours by hand, which shows a wrong choice here.
    std::string log;
    // One run writes both raw files, and -y lets it replace those of the previous container.
    const std::string decode = "cd " + folder.path().string() + " && ffmpeg -y -v error -i " + name;
    ASSERT_TRUE(run(decode + " -vf scale=in_color_matrix=bt709:in_range=tv:flags=bilinear+accurate_rnd+full_chroma_int"
                             " -pix_fmt rgb24 -f rawvideo pictures -f s16le sound",
                    &log))
        << log;
    const std::vector<u8> expected = test::read_file(folder / "pictures");
    ASSERT_EQ(pictures.size(), expected.size());
    int greatest = 0;
    for (std::size_t i = 0; i < pictures.size(); ++i)
      greatest = std::max(greatest, std::abs(pictures[i] - expected[i]));
    // Each colour value may differ by 2, which leaves room for rounding but not for a wrong matrix
    // or range.
    EXPECT_LE(greatest, 2);
    // 8,192 bytes are 2,048 stereo frames, about 93 ms, by which the lengths may differ.
    EXPECT_NEAR(sound.size() * 2, std::filesystem::file_size(folder / "sound"), 8'192);
    double left = 0, right = 0;
    for (std::size_t i = 0; i + 1 < sound.size(); i += 2) left += std::abs(sound[i]), right += std::abs(sound[i + 1]);
    // The right tone grows from 0 to 0.8 and averages 0.4, against a steady 0.2 on the left.
    // Exchanged sides would give 0.5.
    EXPECT_NEAR(right / left, 2, 0.1);
  }
}

TEST_F(NativeMovie, SoundIsNeverLateHoweverTheTracksAlternate) {
  // Fragments hold their pictures first, and then their sound.
  const auto movie = open(make("pieces.mp4",
                               "-c:v libx264 -pix_fmt yuv420p -c:a aac -movflags "
                               "frag_keyframe+empty_moov+default_base_moof -g 25 -frag_duration 1000000"));
  ASSERT_TRUE(movie) << error;
  NativeFrame frame;
  std::size_t heard = 0;
  double latest = 0;
  for (int i = 1; movie->read_frame(frame, error) && !frame.end; ++i) {
    heard += frame.sound.size() / 2;
    // After i pictures, i / 25 seconds of sound should have come. After the fifth that is 0.2
    // seconds, so with the allowed 0.05 at least 3,308 frames of sound. The last pictures are left
    // out, as the sound may end a little before them.
    if (i < 24) latest = std::max(latest, i / 25.0 - static_cast<double>(heard) / 22'050);
  }
  EXPECT_EQ(error, "");
  EXPECT_LE(latest, 0.05) << "seconds behind the pictures";
}

TEST_F(NativeMovie, PlaysWithoutSoundAndMixesSurroundToStereo) {
  const auto silent = open(make("silent.mp4", "-an"));
  ASSERT_TRUE(silent) << error;
  EXPECT_FALSE(silent->info().has_audio);
  const auto surround = open(make("surround.mp4", "-ac 6 -c:a aac"));
  ASSERT_TRUE(surround) << error;
  EXPECT_EQ(surround->info().audio_channels, 2);
}

TEST_F(NativeMovie, RefusesWhatIsNoMovie) {
  const auto whole = test::read_file(make("whole.mp4"));
  // ffmpeg writes the index of an MP4 at the end unless told otherwise, so the first half lacks
  // it.
  test::write_file(folder / "cut.mp4", {whole.begin(), whole.begin() + whole.size() / 2});
  test::write_file(folder / "noise.mp4", std::vector<u8>(200'000, 0x5A));
  test::write_file(folder / "empty.mp4", {});
  // Made under its true ending so that ffmpeg writes an MP3, and renamed afterwards. The decoder
  // thus meets a file whose name promises another container.
  make("song.mp3", "-vn");
  std::filesystem::rename(folder / "song.mp3", folder / "song.mp4");
  make("sound.mp4", "-vn");
  // The last name was never written and stands for a missing file.
  for (const char* name : {"cut.mp4", "noise.mp4", "empty.mp4", "song.mp4", "sound.mp4", "none.mp4"}) {
    EXPECT_FALSE(open(folder / name)) << name;
    EXPECT_NE(error, "") << name;
  }
}

TEST_F(NativeMovie, KeepsToTheLimits) {
  const auto path = make("movie.mp4");
  // The picture has 15,360 pixels, one more than this limit.
  EXPECT_FALSE(open(path, {.max_pixels = 160 * 96 - 1}));
  EXPECT_EQ(error, "the picture is too large");
  // The limit on frames does not hinder the opening, though the movie has 25. The fourth read
  // fails, with an error and not as an ordinary end.
  const auto movie = open(path, {.max_frames = 3});
  ASSERT_TRUE(movie) << error;
  NativeFrame frame;
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(movie->read_frame(frame, error)) << error;
  EXPECT_FALSE(movie->read_frame(frame, error));
  EXPECT_EQ(error, "intro decoded frame limit exceeded");
}

}  // namespace
}  // namespace zq::media
