// Movies of all kinds are played on a machine whose time only passes while somebody waits. Each second one flashes and
// beeps, and it is noted when that is seen and heard.
#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <cmath>

#include "audio/output/output-choice.h"
#include "audio/output/sound-output.h"
#include "files/smacker-writer.h"
#include "media/intro-player.h"
#include "support/command.h"
#include "support/places.h"

namespace zq::media {
namespace {

constexpr u64 second = 1'000'000'000;
constexpr double seconds_long = 8;

// Clock and loudspeaker in one. Time stands still except in sleep(), so the moments noted in
// flashes and beeps do not depend on the speed of the real machine.
class Machine final : public PlaybackTime, public audio::SoundOutput {
 public:
  Machine(double held_up_at, double held_up_for) : held_up_at_(ns(held_up_at)), held_up_for_(ns(held_up_for)) {
    window_ = SDL_CreateWindow("test", 640, 480, 0);
    renderer_ = SDL_CreateRenderer(window_, "software");
  }
  // The renderer draws into the window and so goes first.
  ~Machine() override {
    SDL_DestroyRenderer(renderer_);
    SDL_DestroyWindow(window_);
  }

  PlaybackResult play(IntroPlayer& player) {
    return player.play({.window = window_, .renderer = renderer_, .time = this});
  }
  std::vector<double> flashes, beeps;

  u64 now_ns() override { return now_; }
  // The picture is looked at before time moves on, because what was drawn has been visible since
  // now_. Then the clock advances, and the sound blocks that fell due in between are taken.
  void sleep(u64 duration) override {
    look();
    now_ += duration;
    // The delay happens once, as exchange leaves 0 behind. It counts from the first sound: with
    // 4.2 and 0.4 the clock jumps 0.4 seconds at the first wait that reaches 4.2 seconds after it,
    // while the sound runs on.
    if (held_up_for_ && now_ >= first_sound_ + held_up_at_) now_ += std::exchange(held_up_for_, 0);
    while (first_sound_ && next_block_ <= now_) take_block();
  }

  bool start(std::string&) override { return true; }
  void stop() override {}
  bool started() const override { return true; }
  std::unique_ptr<audio::OutputStream> open_stream(const audio::StreamFormat& format, audio::RefillFunction, void*,
                                                   std::string&) override {
    format_ = format;
    return std::make_unique<Stream>(*this);
  }
  std::string driver_name() const override { return "test"; }
  std::string last_error() const override { return {}; }

 private:
  static u64 ns(double time) { return static_cast<u64>(time * second); }

  // Reads one pixel in the middle of the window and notes the change from dark to bright, so a
  // flash that lasts many frames counts once.
  void look() {
    const SDL_Rect middle{320, 240, 1, 1};
    SDL_Surface* picture = SDL_RenderReadPixels(renderer_, &middle);
    Uint8 green = 0;
    SDL_ReadSurfacePixel(picture, 0, 0, nullptr, &green, nullptr, nullptr);
    SDL_DestroySurface(picture);
    if (green > 128 && !bright_) flashes.push_back(static_cast<double>(now_) / second);
    bright_ = green > 128;
  }

  // Takes sound in blocks of about 23 ms, as a device does: 1,024 frames at 44,100 a second, 512
  // at 22,050. If the samples run out, the block still passes, as silence.
  void take_block() {
    const std::size_t frames = format_.rate * 1'024 / 44'100;
    for (std::size_t i = 0; i < frames && heard_ < samples_.size(); ++i, heard_ += format_.channels) {
      // Counted from the block's own start and not from now_, which may be well past it after a
      // long wait.
      const double time = static_cast<double>(next_block_) / second + static_cast<double>(i) / format_.rate;
      // A tone swings through zero, so quiet samples within a beep are passed over. A new beep
      // needs more than half a second without a loud sample; the real pauses last 1.5 seconds.
      if (std::abs(samples_[heard_]) < 8'000) continue;
      if (time > last_loud_ + 0.5) beeps.push_back(time);
      last_loud_ = time;
    }
    next_block_ += frames * second / format_.rate;
  }

  struct Stream final : audio::OutputStream {
    explicit Stream(Machine& to) : machine(to) {}
    bool put(const void* bytes, i32 count) override {
      // The first samples start the device: its blocks are counted from this moment.
      if (!machine.first_sound_) machine.first_sound_ = machine.next_block_ = machine.now_;
      const i16* from = static_cast<const i16*>(bytes);
      // Takes the bytes as 16-bit samples, two bytes each.
      machine.samples_.insert(machine.samples_.end(), from, from + count / 2);
      return true;
    }
    bool flush() override { return true; }
    // What was put but not yet taken, in bytes. It shrinks only as the clock moves, so the player
    // can tell from it how far the sound has come.
    i32 queued_bytes() const override { return static_cast<i32>((machine.samples_.size() - machine.heard_) * 2); }
    i32 available_bytes() const override { return 0; }
    void clear() override {}
    bool set_gain(float) override { return true; }
    bool set_side_gains(float, float) override { return true; }
    bool pause() override { return true; }
    bool resume() override { return true; }
    void lock() override {}
    void unlock() override {}
    Machine& machine;
  };

  SDL_Window* window_;
  SDL_Renderer* renderer_;
  // The clock begins at one second because 0 in first_sound_ means that no sound has come yet.
  u64 now_ = second, first_sound_ = 0, next_block_ = 0, held_up_at_, held_up_for_;
  bool bright_ = false;
  audio::StreamFormat format_;
  std::vector<i16> samples_;
  std::size_t heard_ = 0;
  // Far enough back for a sound at the very beginning to count as a beep.
  double last_loud_ = -1;
};

// The second half of each odd second is loud, and so is the picture then.
bool loud(double time) { return std::fmod(time, 2) >= 1.5; }

// Each picture comes with its own sound, and nothing is ahead.
std::vector<u8> own_movie() {
  fixture::Movie movie;
  movie.width = 64, movie.height = 48;
  movie.palettes.resize(1);
  movie.palettes[0][1] = {252, 252, 252};
  fixture::MovieTrack track{22'050, 1, 16, true, {}};
  // The truth value serves as palette index: 1, white, in the loud half seconds and 0 otherwise.
  // Eight seconds make 200 frames.
  for (int i = 0; i < seconds_long * 25; ++i) movie.frames.emplace_back(64 * 48, loud(i / 25.0));
  for (int i = 0; i < seconds_long * 22'050; ++i) track.samples.push_back(loud(i / 22'050.0) ? 20'000 : 0);
  movie.tracks.push_back(track);
  return fixture::smacker_movie(movie);
}

TEST(MoviesInStep, PicturesAndSoundComeTogether) {
  const char* ordinary = "-c:a aac";
  const struct {
    const char *name, *options;
    double sound_begins = 0, held_up_at = 0, held_up_for = 0;
  } cases[] = {
      {"ordinary", ordinary},
      {"fragments", "-c:a aac -g 1000 -movflags frag_keyframe+empty_moov+default_base_moof"},
      {"long pieces", "-c:a aac -chunk_duration 6000000"},
      {"sound begins later", ordinary, 0.578},
      {"picture held up", ordinary, 0, 4.2, 0.4},
      {"held up until the sound was over", ordinary, 0, 2.2, 3},
      {"the game's own", nullptr},
      {"the game's own, held up", nullptr, 0, 4.2, 0.4},
  };
  SDL_SetHintWithPriority(SDL_HINT_VIDEO_DRIVER, "dummy", SDL_HINT_OVERRIDE);
  // Each Machine makes a window in its constructor, so video has to be ready before.
  ASSERT_TRUE(SDL_Init(SDL_INIT_VIDEO));
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const test::TemporaryFolder folder;
    const auto file = folder / (c.options ? "movie.mp4" : "1.zrb");
    if (c.options) {
      // A late track is moved by -itsoffset, and its formula adds the same time. With 0.578 the
      // first beep therefore still falls on 1.5 seconds of the movie.
      const std::string length = std::to_string(seconds_long), late = std::to_string(c.sound_begins);
      std::string log;
      ASSERT_TRUE(test::run("ffmpeg -v error -f lavfi -i \"color=black:s=64x48:r=25:d=" + length +
                                ",drawbox=t=fill:c=white:enable='gte(mod(t,2),1.499)'\" -itsoffset " + late +
                                " -f lavfi -i \"aevalsrc='0.6*sin(6000*t)*gte(mod(t+" + late + ",2),1.5)':s=44100:d=" +
                                length + "\" -c:v libx264 -pix_fmt yuv420p " + c.options + " " + file.string(),
                            &log))
          << log;
    } else {
      test::write_file(file, own_movie());
    }
    OpenPlayerResult opened = IntroPlayer::open(file, {});
    ASSERT_TRUE(opened.ok) << opened.error;
    // A new machine for each movie, as its clock, samples and notes are never reset.
    Machine machine{c.held_up_at, c.held_up_for};
    audio::set_sound_output(&machine);
    EXPECT_EQ(machine.play(opened.player).error, "");
    // Taken out before the checks, which may leave the function and destroy the machine.
    audio::set_sound_output(nullptr);
    // One flash and one beep every two seconds make four in eight. The sizes are asserted because
    // the loop below indexes both lists.
    ASSERT_EQ(machine.flashes.size(), 4);
    ASSERT_EQ(machine.beeps.size(), 4);
    // At 25 frames a second the first white frame is number 38, at 1.52 seconds, and the beep
    // comes at 1.5. These 20 ms belong to the movie; the limit of 40 ms is one frame.
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(machine.flashes[i], machine.beeps[i], 0.040) << "flash " << i;
  }
  SDL_Quit();
}

}  // namespace
}  // namespace zq::media
