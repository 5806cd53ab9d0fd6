/*
 * Films a hidden window into an MP4 file and opens the result with the intro player to check size,
 * rate and length. Sound and pictures go to two files of their own beside the film, which are gone
 * once finish has joined them. The sound has to be set up before the capture starts and taken down
 * after it, which FilmSound does by its scope. The last test checks file names, frame timing and
 * encoder arguments without running anything.
 */
#include "app/drawing/output/captures/video-capture.h"

#include <gtest/gtest.h>

#include "../output-window.h"
#include "../quiet-program.h"
#include "media/intro-player.h"
#include "support/places.h"
#include "support/virtual-display.h"

using namespace zq;
using namespace zq::app;

namespace {

// Prepares the capture's audio before SDL's audio starts, because SDL picks its driver during
// SDL_InitSubSystem. The destructor undoes this and checks that the disk driver doesn't stay on
// for the tests that follow.
struct FilmSound {
  explicit FilmSound(const std::filesystem::path& film) {
    prepare_capture_audio(film);
    EXPECT_TRUE(SDL_InitSubSystem(SDL_INIT_AUDIO)) << SDL_GetError();
  }
  FilmSound(const FilmSound&) = delete;
  ~FilmSound() {
    end_capture_audio();
    EXPECT_STRNE(SDL_GetCurrentAudioDriver(), "disk");
    SDL_QuitSubSystem(SDL_INIT_AUDIO);
  }
};

}  // namespace

TEST(VideoCapture, FilmsTheWholeWindowInRealTime) {
  const test::TemporaryFolder folder;
  const auto film = folder / "film.mp4";
  const FilmSound sound{film};
  test::HiddenWindow hidden{64, 48};
  // A presentation smaller than the window, so that the test can tell whether add_frame puts back
  // what it changes.
  ASSERT_TRUE(SDL_SetRenderLogicalPresentation(hidden.renderer, 32, 24, SDL_LOGICAL_PRESENTATION_LETTERBOX));
  {
    const u64 began = SDL_GetTicks();
    VideoCapture capture{film, 64, 48};
    // 24,000 sample frames of two channels with four bytes each: 192,000 bytes.
    constexpr std::uintmax_t half_a_second = 48'000 / 2 * 2 * sizeof(float);
    // The growing sound file decides when to stop, not a count of frames, so a slow machine just
    // films longer. Two minutes is the way out if no sound arrives.
    for (bool enough = false; !enough && SDL_GetTicks() - began < 120'000;) {
      enough = std::filesystem::file_size(capture_files(film).mix) >= half_a_second;
      SDL_SetRenderDrawColor(hidden.renderer, 200, 40, 20, 255);
      SDL_RenderClear(hidden.renderer);
      capture.add_frame(hidden.renderer);
      SDL_Delay(5);
    }
    // Taken before finish, so that the time spent on joining the files doesn't loosen the upper
    // bound on frames below.
    const f64 seconds = static_cast<f64>(SDL_GetTicks() - began) / 1000;
    capture.finish();
    SDL_RendererLogicalPresentation mode{};
    int width = 0, height = 0;
    SDL_GetRenderLogicalPresentation(hidden.renderer, &width, &height, &mode);
    EXPECT_EQ(width, 32) << "the game's own presentation comes back";

    auto movie = media::IntroPlayer::open(film, {});
    ASSERT_TRUE(movie.ok) << movie.error;
    EXPECT_EQ(movie.player.info().width, 64);
    EXPECT_EQ(movie.player.info().frame_rate, 30);
    EXPECT_GE(movie.player.info().frames, 5u);
    EXPECT_LE(static_cast<f64>(movie.player.info().frames), seconds * 30 + 2);
    EXPECT_FALSE(std::filesystem::exists(capture_files(film).frames));
    EXPECT_FALSE(std::filesystem::exists(capture_files(film).mix));
  }
  EXPECT_THROW(VideoCapture(film, 65, 48), std::runtime_error) << "odd widths can't be encoded";
}

TEST(VideoCapture, WhoPlaysGoesOnWhenItCannot) {
  QuietProgram program;
  const auto film = program.folder / "film.mp4";
  const FilmSound sound{film};
  // The comma operator starts the virtual display first and then passes "x11", so the display is
  // there when the window opens.
  test::HiddenWindow hidden{64, 48, (test::display_of_this_process(), "x11")};
  unsetenv("CI");
  Runtime& runtime = program.start();
  runtime.options.unattended = false;
  runtime.sdl.window = hidden.window;
  runtime.sdl.renderer = hidden.renderer;
  runtime.sdl.borrowed = true;
  start_video_capture(runtime, film);
  film_frame(runtime);
  // The changed size is what the capture can't follow. It may be noticed some frames later, hence
  // the loop below that films until the capture has stopped.
  SDL_SetWindowSize(hidden.window, 80, 60);
  SDL_SyncWindow(hidden.window);
  const u64 began = SDL_GetTicks();
  const auto& capture = *runtime.video_capture.get();
  for (; !capture.stopped && SDL_GetTicks() - began < 120'000; SDL_Delay(5)) film_frame(runtime);
  EXPECT_TRUE(capture.stopped);
  finish_video_capture(runtime);
  EXPECT_TRUE(std::filesystem::exists(film)) << "up to there";
  // Locals go in reverse order, so hidden would be destroyed before program. The runtime uses
  // hidden's window and renderer and has to go first.
  program.runtime.reset();
}

TEST(VideoCapture, TellsWhatTheEncoderDoes) {
  const CaptureFiles files = capture_files("clips/run.mp4");
  EXPECT_EQ(files.frames, "clips/run.capture-frames.mp4");
  EXPECT_EQ(files.mix, "clips/run.capture-mix.f32");
  EXPECT_EQ(capture_frames_due(0), 1u);
  // At 48,000 samples and 30 pictures a second, a picture lasts 1600 samples: the first is due at
  // once and the second at 1600.
  EXPECT_EQ(capture_frames_due(1600), 2u);
  const auto words = join_arguments(files, 901);
  EXPECT_EQ(words.size(), 33u);
  // The film's length in seconds: 901 frames / 30 = 30.033333.
  EXPECT_EQ(words[29], "30.033333");
  EXPECT_EQ(frame_encoder_arguments(files, 64, 48).size(), 35u);
}
