/*
 * Plays short movies through IntroPlayer and checks the pictures, sound, pace, snapshots, key
 * presses and error texts. Most movies are built in memory, written as Smacker files to a
 * temporary folder and opened from there; one is made by ffmpeg. The fixture registers a counting
 * sound output before a test and removes it afterwards, so what the player sent can be read from
 * its fields. SDL's dummy video driver keeps windows off the screen, and that hint has to be
 * renewed before another play that opens a window of its own.
 */
#include "media/intro-player.h"

#include <SDL3/SDL.h>
#include <gmock/gmock.h>

#include <numeric>

#include "audio/output/output-choice.h"
#include "audio/output/software-mixer.h"
#include "files/smacker-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace zq::media {
namespace {

constexpr int width = 320, height = 200;

// Frame after frame in another colour: red, green, blue, white, with a second of tone for each 10 frames.
fixture::Movie colours(int frames, int milliseconds) {
  fixture::Movie movie;
  movie.width = width;
  movie.height = height;
  movie.frame_milliseconds = milliseconds;
  movie.palettes.resize(1);
  // No frame uses index 0, so this colour can show up only where the player fills in something
  // itself, such as the rows between interlaced lines.
  movie.palettes[0][0] = {40, 80, 120};  // the border
  // Smacker palettes hold six bits a channel, so values come back widened: 252 is read as 255, 80
  // as 81 and 120 as 121, while 40 stays 40.
  movie.palettes[0][1] = {252, 0, 0}, movie.palettes[0][2] = {0, 252, 0}, movie.palettes[0][3] = {0, 0, 252};
  movie.palettes[0][4] = {252, 252, 252};
  // Each frame is one flat index: frame 0 is 1 (red), frame 3 is 4 (white) and frame 4 is red
  // again.
  for (int i = 0; i < frames; ++i) movie.frames.emplace_back(width * height, static_cast<u8>(1 + i % 4));
  fixture::MovieTrack track{11'025, 2, 16, true, {}};
  // The length follows the frame count and not the frame time. Ten frames give 22,050 samples, or
  // 44,100 bytes, the 11,025 * 4 that the tests expect.
  track.samples.resize(static_cast<std::size_t>(11'025 * 2 * frames / 10));
  // A rising ramp, which wraps to -32,768 after 32,767 in longer movies; 100 frames have 220,500
  // samples.
  std::iota(track.samples.begin(), track.samples.end(), i16{0});
  movie.tracks.push_back(track);
  return movie;
}

// An output that is heard as soon as somebody looks whether it was.
class QuickOutput final : public audio::SoundOutput {
 public:
  bool start(std::string&) override { return ++starts > 0; }
  void stop() override { --starts; }
  bool started() const override { return starts > 0; }
  std::unique_ptr<audio::OutputStream> open_stream(const audio::StreamFormat& opened, audio::RefillFunction, void*,
                                                   std::string&) override {
    format = opened;
    // The stream writes its findings into the output, so they can still be read when the player
    // has destroyed the stream. The output has to outlive it.
    return std::make_unique<Stream>(*this);
  }
  std::string driver_name() const override { return "quick"; }
  std::string last_error() const override { return "broken"; }

  // Starts less stops: 0 after a play means that the player gave back what it had started.
  int starts = 0;
  audio::StreamFormat format;
  u64 bytes = 0;
  float gain = 0;
  bool stuck = false;

 private:
  struct Stream final : audio::OutputStream {
    explicit Stream(QuickOutput& to) : output(to) {}
    bool put(const void*, i32 count) override {
      output.bytes += static_cast<u64>(count);
      return true;
    }
    bool flush() override { return true; }
    // Nothing is ever left waiting, so a player that drains the sound is done at once. With stuck
    // set, -1 reports a failed query instead.
    i32 queued_bytes() const override { return output.stuck ? -1 : 0; }
    i32 available_bytes() const override { return 0; }
    void clear() override {}
    bool set_gain(float value) override {
      output.gain = value;
      return true;
    }
    bool set_side_gains(float, float) override { return true; }
    bool pause() override { return true; }
    bool resume() override { return true; }
    void lock() override {}
    void unlock() override {}
    QuickOutput& output;
  };
};

class Player : public testing::Test {
 protected:
  test::TemporaryFolder folder;
  QuickOutput sound;

  void SetUp() override {
    hide_windows();
    audio::set_sound_output(&sound);
  }
  void TearDown() override {
    audio::set_sound_output(nullptr);
    // Also ends what a test began with SDL_Init, so the next test finds SDL as new.
    SDL_Quit();
  }
  // Forgotten by SDL whenever a movie closes its own window.
  static void hide_windows() { SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, "dummy", SDL_HINT_OVERRIDE); }
  // Each call overwrites the same file, so a test can open several movies in turn. A failed
  // opening is noted but cannot end the test from here, as the function has to return a player.
  IntroPlayer open(const fixture::Movie& movie, const PlayerLimits& limits = {}) {
    test::write_file(folder / "1.zrb", fixture::smacker_movie(movie));
    OpenPlayerResult opened = IntroPlayer::open(folder / "1.zrb", limits);
    EXPECT_TRUE(opened.ok) << opened.error;
    return std::move(opened.player);
  }
};

TEST_F(Player, PlaysAsOftenAsOneLikes) {
  IntroPlayer player = open(colours(10, 1));
  EXPECT_EQ(player.info().frames, 10);
  EXPECT_EQ(player.info().frame_rate, 1'000);
  for (int time = 0; time < 2; ++time) {
    // The previous round closed its window and SDL forgot the hint with it.
    hide_windows();
    const PlaybackResult result = player.play({.volume = 3});
    EXPECT_EQ(result.error, "");
    EXPECT_FALSE(result.skipped);
    EXPECT_EQ(result.frames_presented, 10);
    EXPECT_EQ(result.audio_bytes, 11'025 * 4);
  }
  // Both rounds together: 2 * 44,100 = 88,200 bytes. The headless play below must leave this sum
  // as it is.
  EXPECT_EQ(sound.bytes, 2 * 11'025 * 4);
  EXPECT_EQ(sound.format, (audio::StreamFormat{audio::SampleFormat::signed16, 2, 11'025}));
  // The volume of 3 arrives as a gain of 1. As the field begins at 0, this also shows that the
  // gain was set at all.
  EXPECT_EQ(sound.gain, 1);
  EXPECT_EQ(sound.starts, 0);
  const PlaybackResult headless = player.play({.max_frames = 3, .headless = true});
  EXPECT_EQ(headless.frames_presented, 3);
  EXPECT_EQ(sound.bytes, 2 * 11'025 * 4) << "nothing is heard";
}

TEST_F(Player, PlaysMoviesInCommonContainers) {
  std::string log;
  // 100 pictures a second for 0.2 seconds make the 20 frames expected below. The ending in
  // capitals has to be recognised as well.
  ASSERT_TRUE(test::run(
      "ffmpeg -v error -f lavfi -i testsrc2=size=64x48:rate=100:duration=0.2 " + (folder / "movie.MP4").string(), &log))
      << log;
  OpenPlayerResult opened = IntroPlayer::open(folder / "movie.MP4", {});
  ASSERT_TRUE(opened.ok) << opened.error;
  for (int time = 0; time < 2; ++time) {
    hide_windows();
    const PlaybackResult result = opened.player.play({});
    EXPECT_EQ(result.error, "");
    EXPECT_EQ(result.frames_presented, 20);
  }
}

TEST_F(Player, KeepsTheMoviesPace) {
  IntroPlayer player = open(colours(10, 30));
  const u64 begin = SDL_GetTicksNS();
  player.play({});
  // Ten frames have nine gaps, so at least 270 ms pass. There is no upper bound, since a busy
  // machine may take longer.
  EXPECT_GE(SDL_GetTicksNS() - begin, 9 * 30'000'000u);
}

// Packs the colour as 0xRRGGBB, without alpha, so that it compares with a plain number.
Uint32 pixel(SDL_Surface* picture, int x, int y) {
  Uint8 r = 0, g = 0, b = 0;
  SDL_ReadSurfacePixel(picture, x, y, &r, &g, &b, nullptr);
  return Uint32(r) << 16 | Uint32(g) << 8 | b;
}

// Shows the last frame in a window of its size and looks at it.
TEST_F(Player, CentresThePictureInItsWindow) {
  ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO));
  SDL_Window* window = SDL_CreateWindow("test", 1'280, 720, 0);
  SDL_Renderer* renderer = SDL_CreateRenderer(window, "software");
  ASSERT_TRUE(renderer);
  // First and last row of the movie in the window. Scaled by 1.5, 200 rows centred in 480 begin at
  // 140 * 1.5 = 210 and end at 340 * 1.5 - 1 = 509; 400 rows run from 60 to 659.
  const struct {
    u32 flags;
    int top, bottom;
  } cases[] = {{0, 210, 509}, {2, 60, 659}, {4, 60, 659}};  // as stored, interlaced, doubled
  for (const auto& c : cases) {
    // The second of two frames is green, and it must still stand in the window after the play.
    fixture::Movie movie = colours(2, 0);
    movie.flags = c.flags;
    const PlaybackResult result = open(movie).play({.window = window, .renderer = renderer});
    EXPECT_EQ(result.error, "");
    SDL_Surface* picture = SDL_RenderReadPixels(renderer, nullptr);
    ASSERT_TRUE(picture);
    // 640 x 480 becomes 960 x 720, 160 from the left; the movie stands 160 in it.
    EXPECT_EQ(pixel(picture, 401, c.top + 1), 0x00FF00) << c.flags;
    EXPECT_EQ(pixel(picture, 878, c.bottom - 1), 0x00FF00) << c.flags;
    // Points just outside each side: the movie covers columns 400 to 879. They must be black, not
    // the palette's colour 0.
    for (const auto& [x, y] : {std::pair{398, 360}, {881, 360}, {640, c.top - 2}, {640, c.bottom + 2}})
      EXPECT_EQ(pixel(picture, x, y), 0) << c.flags << ": " << x << ", " << y;
    SDL_DestroySurface(picture);
  }
  SDL_DestroyRenderer(renderer);
  SDL_DestroyWindow(window);
}

TEST_F(Player, WritesTheFirstFrameAsASnapshot) {
  fixture::Movie movie = colours(2, 0);
  movie.flags = 2;
  IntroPlayer player = open(movie);
  for (const bool headless : {true, false}) {
    EXPECT_EQ(player.play({.headless = headless, .snapshot_path = folder / "first.ppm"}).error, "");
    const std::vector<u8> file = test::read_file(folder / "first.ppm");
    const std::string head = "P6\n320 400\n255\n";
    // Interlacing doubles the 200 stored rows to 400, which makes 320 * 400 * 3 = 384,000 bytes
    // after the head.
    ASSERT_EQ(file.size(), head.size() + width * height * 2 * 3);
    EXPECT_EQ(std::string(file.begin(), file.begin() + head.size()), head);
    const u8* pixels = &file[head.size()];
    EXPECT_THAT(std::vector(pixels, pixels + 3), testing::ElementsAre(255, 0, 0));
    EXPECT_THAT(std::vector(pixels + width * 3, pixels + width * 3 + 3), testing::ElementsAre(40, 81, 121))
        << "missing rows have the border's colour";
  }
  // A snapshot that cannot be written is an error of the whole play; the folder "no" does not
  // exist.
  EXPECT_EQ(player.play({.headless = true, .snapshot_path = folder / "no/first.ppm"}).error,
            "cannot create snapshot: " + (folder / "no/first.ppm").string());
}

TEST_F(Player, EndsWhenThePlayerHasSeenEnough) {
  // The keys are pushed before the play begins, and SDL needs its event queue for that.
  ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO));
  // Ten seconds long, so one presented frame shows that Escape cut it short.
  IntroPlayer player = open(colours(100, 100));
  const auto press = [](SDL_Keycode key) {
    SDL_Event event{};
    event.type = SDL_EVENT_KEY_DOWN;
    event.key.key = key;
    SDL_PushEvent(&event);
  };
  press(SDLK_SPACE);
  press(SDLK_ESCAPE);
  std::vector<SDL_Keycode> others;
  const PlaybackResult result =
      player.play({.event_context = &others, .event_function = [](void* keys, const SDL_Event& event) {
                     if (event.type == SDL_EVENT_KEY_DOWN)
                       static_cast<std::vector<SDL_Keycode>*>(keys)->push_back(event.key.key);
                     return true;
                   }});
  EXPECT_TRUE(result.skipped);
  EXPECT_EQ(result.frames_presented, 1);
  // Space is handed on to the event function, while Escape is kept by the player.
  EXPECT_THAT(others, testing::ElementsAre(SDLK_SPACE));
}

TEST_F(Player, TellsWhatWentWrong) {
  EXPECT_EQ(IntroPlayer::open("", {}).error, "intro movie path is empty");
  test::write_file(folder / "bad.zrb", std::vector<u8>(200));
  EXPECT_EQ(IntroPlayer::open(folder / "bad.zrb", {}).error,
            "SMK2 preflight: unsupported Smacker signature (target requires SMK2)");
  EXPECT_THAT(IntroPlayer::open(folder / "none.mov", {}).error, testing::StartsWith("native movie preflight: "));
  EXPECT_EQ(IntroPlayer{}.play({}).error, "intro player is not initialized");

  const fixture::Movie movie = colours(10, 0);
  test::write_file(folder / "1.zrb", fixture::smacker_movie(movie));
  // The movie has 64,000 pixels, one more than allowed here.
  EXPECT_EQ(IntroPlayer::open(folder / "1.zrb", {.max_pixels = width * height - 1}).error,
            "intro video dimensions exceed bounds");
  EXPECT_EQ(open(movie, {.max_chunks = 5}).play({.headless = true}).error, "intro chunk limit exceeded");
  // Without a window the sound is still decoded and counted: 44,100 bytes against a limit of
  // 1,000.
  EXPECT_EQ(open(movie, {.max_audio_bytes = 1'000}).play({.headless = true}).error,
            "decoded audio exceeds configured bound");
  // Kept for last, as it stays set. The message joins the failed step with the output's
  // last_error().
  sound.stuck = true;
  EXPECT_EQ(open(movie).play({}).error, "sound output drain query: broken");
}

}  // namespace
}  // namespace zq::media
