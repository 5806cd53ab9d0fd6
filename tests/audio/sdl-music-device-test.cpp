/*
 * Plays a folder of wave files as if it were a music disc and listens to the result frame by
 * frame. The device is driven through its table of functions, as a mixer would do it: open first,
 * then play, pause, resume and close. Listening moves the music on, so the tests count frames to
 * know exactly where a track ends. The end of the music is asked for separately and reported once.
 */
#include "audio/music/sdl-music-device.h"

#include <gtest/gtest.h>

#include "audio/routing-probe.h"
#include "audio/test-output.h"
#include "audio/wave-file.h"
#include "support/places.h"

using namespace zq;
using namespace zq::audio;

namespace {

// Three tracks of 2,000 frames each, at the levels 200, 300 and 400.
struct SdlMusicDeviceTest : testing::Test {
  // The folder and the output are declared before the device, so they are still there when it is
  // destroyed.
  test::TemporaryFolder folder;
  test::TestOutput output;
  MusicDeviceOwner device;
  MusicDevice table;

  SdlMusicDeviceTest() {
    // The file name is the track number. There is no track 1, so the tests can ask for a missing
    // one on either side.
    for (int track = 2; track <= 4; ++track) {
      const std::vector<i16> samples(4000, static_cast<i16>(track * 100));
      test::write_file(folder / (std::to_string(track) + ".wav"), test::wave_file(samples, 2));
    }
    device = sdl_music_device_create(music_disc_scan(folder.path()));
    table = sdl_music_device(device.get());
  }
  // Returns only the last sample of the stretch, which is the level at its final frame.
  int heard(u32 frames = 1) { return output.listen(frames).back(); }
  // The second number is the track to stop before; with 0 the music runs to the end of the disc.
  bool play(i32 from, i32 to) { return table.play(table.user, from, to); }
};

}  // namespace

TEST_F(SdlMusicDeviceTest, PlaysTrackAfterTrack) {
  EXPECT_FALSE(play(2, 0)) << "it is closed";
  ASSERT_TRUE(table.open(table.user));
  EXPECT_FALSE(play(1, 0));
  EXPECT_FALSE(play(5, 0));
  ASSERT_TRUE(play(3, 0));
  EXPECT_EQ(heard(), 300);
  // One frame and 1,999 more use up track 3, so the next frame must already be track 4.
  EXPECT_EQ(heard(1999), 300);
  EXPECT_EQ(heard(), 400) << "without a gap";
  EXPECT_FALSE(sdl_music_device_poll_complete(device.get()));
  EXPECT_TRUE(table.is_playing(table.user));
  EXPECT_EQ(heard(1999), 400);
  EXPECT_EQ(heard(), 0);
  EXPECT_FALSE(table.is_playing(table.user));
  EXPECT_TRUE(sdl_music_device_poll_complete(device.get()));
  EXPECT_FALSE(sdl_music_device_poll_complete(device.get())) << "only once";
  table.close(table.user);
  // Closing has given back the start that opening took.
  EXPECT_EQ(output.starts, 0);
}

TEST_F(SdlMusicDeviceTest, StopsBeforeTheTrackThatItIsTold) {
  ASSERT_TRUE(table.open(table.user));
  ASSERT_TRUE(play(2, 3));
  EXPECT_EQ(heard(1000), 200);
  EXPECT_GT(sdl_music_device_position(device.get()), 1000.0 / 44'100);
  EXPECT_TRUE(table.pause(table.user));
  EXPECT_FALSE(table.is_playing(table.user));
  // These 500 frames pass while the music is paused and are not taken from the track: 1,000 are
  // still to come after the resume.
  EXPECT_EQ(heard(500), 0);
  EXPECT_TRUE(table.resume(table.user, 3));
  // 0x8000 in each half of the number is half the level for that side, so 200 becomes 100.
  table.set_aux_volume(table.user, 0, 0x8000'8000);
  EXPECT_EQ(heard(1000), 100);
  EXPECT_EQ(heard(), 0);
  EXPECT_TRUE(sdl_music_device_poll_complete(device.get()));
  EXPECT_FALSE(table.resume(table.user, 0));
}

TEST_F(SdlMusicDeviceTest, DamagedTracksEndTheMusic) {
  ASSERT_TRUE(table.open(table.user));
  // The file is damaged after the scan, so the disc still lists the track and the fault appears
  // only when it is decoded. Coming from track 2, the music ends there and does not skip to track
  // 4.
  test::write_file(folder / "3.wav", {1, 2, 3});
  EXPECT_FALSE(play(3, 0));
  EXPECT_TRUE(sdl_music_device_error(device.get()).starts_with("cannot decode MPEG audio: ")) << "and names the file";
  ASSERT_TRUE(play(2, 0));
  EXPECT_EQ(heard(2000), 200);
  EXPECT_EQ(heard(), 0);
  EXPECT_TRUE(sdl_music_device_poll_complete(device.get()));
}

TEST_F(SdlMusicDeviceTest, WithoutSoundOrMusicItStaysSilent) {
  output.broken = true;
  EXPECT_FALSE(table.open(table.user));
  EXPECT_EQ(sdl_music_device_error(device.get()), "no device");
  // A disc without tracks still has a usable table: it reports no tracks and a first track of kind
  // 2.
  const auto empty = sdl_music_device_create({});
  const MusicDevice silent = sdl_music_device(empty.get());
  i32 count = -1;
  EXPECT_FALSE(silent.track_count(silent.user, &count));
  EXPECT_EQ(silent.first_track_kind(silent.user), 2);
  EXPECT_FALSE(sdl_music_device_poll_complete(nullptr));
}

TEST_F(SdlMusicDeviceTest, TellsTheProbe) {
  routing_probe::enable();
  routing_probe::begin_phase("music");
  ASSERT_TRUE(table.open(table.user));
  ASSERT_TRUE(play(2, 3));
  // One frame more than the track holds: it must add neither a second start nor decoded frames.
  heard(2001);
  const auto phase = routing_probe::current();
  ASSERT_EQ(phase.starts.size(), 1u);
  EXPECT_EQ(phase.starts[0].route, "music");
  EXPECT_EQ(phase.starts[0].decoded_frames, 2000u);
}
