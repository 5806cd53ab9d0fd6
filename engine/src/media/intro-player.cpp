/*
 * Opens a movie with one of two sources and plays it on the calling thread. Each play rewinds the
 * source, then takes one frame at a time: its sound goes to the output first, then its picture
 * waits until the clock says it is due. The clock is told how much sound the output has taken, so
 * pictures follow what is heard. An error text in the result or the stop flag ends the loop. A
 * headless play runs the same loop without window, sound or waiting.
 */
#include "media/intro-player.h"

#include <SDL3/SDL.h>

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <fstream>
#include <optional>

#include "base/ascii.h"
#include "media/movie-clock.h"
#include "media/movie-sound.h"
#include "media/movie-source.h"
#include "media/movie-window.h"

namespace zq::media {
namespace {

constexpr u64 nap_ns = 5'000'000, drain_timeout_ns = 5'000'000'000;  // naps are short, so that keys are heard
constexpr u64 longest_still_ns = 100'000'000;                        // while pictures are left out to catch up

struct MachineTime final : PlaybackTime {
  u64 now_ns() override { return SDL_GetTicksNS(); }
  void sleep(u64 ns) override { SDL_DelayNS(ns); }
};

// One play: the window and the sound live no longer than this.
class Play {
 public:
  Play(MovieSource& movie, const PlayerLimits& limits, const PlaybackOptions& options)
      : movie_(movie), limits_(limits), options_(options) {
    // Both 0 and a wish above the limit give the limit: with a limit of 100'000, 50 stays 50 and
    // 200'000 becomes 100'000.
    const u64 wanted = options.max_frames;
    budget_ = wanted && wanted <= limits.max_frames ? wanted : limits.max_frames;
  }

  PlaybackResult run() {
    if (movie_.rewind(result_.error) && (options_.headless || open_outputs())) {
      play_frames();
      if (sound_ && result_.error.empty()) finish_sound();
    }
    // The result is moved out, so a Play runs only once.
    return std::move(result_);
  }

 private:
  u32 rows() const { return movie_.info.height * (movie_.interlaced ? 2 : 1); }  // of the whole picture

  bool open_outputs();
  void play_frames();
  bool push_sound();
  void present();
  const std::vector<u8>& whole_picture(bool repeat_rows);
  void write_snapshot(const std::vector<u8>& picture);
  u64 look_at_clock();
  bool wait_until(u64 time_ns);
  bool left_out(u64 time_ns);
  void finish_sound();
  // Needs an open window. Once true it stays true, as nothing clears `stopped_`.
  bool skip_asked() {
    if (window_->skipped()) result_.skipped = stopped_ = true;
    return stopped_;
  }

  MovieSource& movie_;
  const PlayerLimits& limits_;
  const PlaybackOptions& options_;
  PlaybackResult result_;
  MovieFrame frame_;
  std::vector<u8> woven_;  // interlaced pictures with all their rows
  // Stands before `sound_` so that it is destroyed after it: the window's end may shut down the
  // whole of SDL.
  std::optional<MovieWindow> window_;
  std::optional<MovieSound> sound_;
  u64 budget_ = 0, chunks_ = 0;
  MachineTime machine_time_;
  PlaybackTime& time_ = options_.time ? *options_.time : machine_time_;
  MovieClock clock_;
  u64 last_shown_ = 0;
  bool stopped_ = false;
};

bool Play::open_outputs() {
  window_.emplace(options_, movie_.info.width, rows(), movie_.shown_height);
  if (!window_->open(result_.error)) return false;
  std::string driver;
  if (options_.play_sound && movie_.info.has_audio) {
    // Kept apart from `result_.error`, which would end the play: a movie without sound is still
    // shown.
    std::string reason;
    sound_.emplace();
    if (sound_->open(movie_.info, options_.volume, reason)) {
      driver = sound_->driver_name();
    } else {
      std::fprintf(stderr, "intro plays without sound: %s\n", reason.c_str());
      sound_.reset();
    }
  }
  std::fprintf(stderr, "intro backends %s audio=%s\n", window_->backends().c_str(),
               driver.empty() ? "disabled" : driver.c_str());
  return true;
}

void Play::play_frames() {
  while (!stopped_ && result_.error.empty()) {
    if (!movie_.next(frame_, result_.error)) return;
    chunks_ += frame_.chunks;
    if (chunks_ > limits_.max_chunks) {
      result_.error = "intro chunk limit exceeded";
      return;
    }
    // Sound comes before the test for the end, because the last frame may carry sound without a
    // picture.
    if (!push_sound() || frame_.end) return;
    present();
  }
}

bool Play::push_sound() {
  const u64 bytes = frame_.sound.size() * sizeof(i16);
  if (result_.audio_bytes + bytes > limits_.max_audio_bytes) {
    result_.error = "decoded audio exceeds configured bound";
    return false;
  }
  result_.audio_bytes += bytes;
  if (sound_ && bytes) {
    // The clock must look before the new sound is put, while an empty output can still be told. If
    // it ran dry after 2 s of sound and it is now 10 s, the movie's begin moves to 8 s at least,
    // so it goes on from 2 s.
    const u64 now = look_at_clock();
    if (sound_->ran_out()) clock_.resume(now);
  }
  return !sound_ || sound_->put(frame_.sound, result_.error);
}

// Pictures that are left out count as presented too, so the budget limits frames decoded, not
// frames seen.
void Play::present() {
  ++result_.frames_presented;
  if (result_.frames_presented == 1 && !options_.snapshot_path.empty()) write_snapshot(whole_picture(false));
  if (!result_.error.empty()) return;
  // Every way to this return has already set `stopped_` or the error, so the loop ends as well.
  if (window_ && (!wait_until(frame_.time_ns) ||
                  (!left_out(frame_.time_ns) && !window_->show(whole_picture(true), result_.error))))
    return;
  if (result_.frames_presented >= budget_) stopped_ = true;
}

// The missing rows of an interlaced picture repeat those above them, or have the border's colour.
const std::vector<u8>& Play::whole_picture(bool repeat_rows) {
  if (!movie_.interlaced) return frame_.picture;
  // At a width of 320 a row has 960 bytes; stored row 1 goes to rows 2 and 3, from byte 1920 on.
  const std::size_t row = std::size_t{movie_.info.width} * 3;
  woven_.resize(row * rows());
  for (std::size_t y = 0; y < movie_.info.height; ++y) {
    const u8* from = &frame_.picture[y * row];
    u8 *upper = &woven_[2 * y * row], *lower = upper + row;
    std::memcpy(upper, from, row);
    if (repeat_rows)
      std::memcpy(lower, from, row);
    else
      for (std::size_t x = 0; x < row; ++x) lower[x] = frame_.border[x % 3];
  }
  return woven_;
}

void Play::write_snapshot(const std::vector<u8>& picture) {
  const std::string name = options_.snapshot_path.string();
  std::ofstream file(options_.snapshot_path, std::ios::binary | std::ios::trunc);
  if (!file) {
    result_.error = "cannot create snapshot: " + name;
    return;
  }
  file << "P6\n" << movie_.info.width << ' ' << rows() << "\n255\n";
  file.write(reinterpret_cast<const char*>(picture.data()), static_cast<std::streamsize>(picture.size()));
  // Flushing here brings out a late failure, such as a full disk, which the file's destructor
  // would swallow.
  if (!file.flush()) result_.error = "cannot write snapshot: " + name;
}

u64 Play::look_at_clock() {
  const u64 now = time_.now_ns();
  clock_.look(now, sound_ ? sound_->heard_ns() : 0);
  return now;
}

// All frames are timed by one clock, so a slow one does not delay the others. False when the movie is skipped.
bool Play::wait_until(u64 time_ns) {
  // Events are taken before the time is checked, so a movie that lags behind still hears a skip.
  // The due time is worked out anew in each round, since sound progress can move it.
  while (!skip_asked()) {
    const u64 now = look_at_clock(), due = clock_.due(time_ns);
    if (now >= due) return true;
    time_.sleep(std::min(nap_ns, due - now));
  }
  return false;
}

// A screen that is slower than the movie would never catch up with the sound, so it gets no picture whose successor is
// due as well.
bool Play::left_out(u64 time_ns) {
  const u64 now = time_.now_ns();
  const f64 rate = movie_.info.frame_rate;
  // At 25 frames a second the successor is due 40 ms later: a picture due at 1000 ms is left out
  // from 1040 ms on, unless the last one was shown 100 ms ago or more. Without a frame rate none
  // is left out.
  if (rate > 0 && now >= clock_.due(time_ns + static_cast<u64>(1e9 / rate)) && now < last_shown_ + longest_still_ns)
    return true;
  last_shown_ = now;
  return false;
}

void Play::finish_sound() {
  // A skipped play, or one with a frame count asked for, does not wait for the rest of its sound.
  if (!sound_->finish(result_.error) || result_.skipped || options_.max_frames) return;
  const u64 begin = time_.now_ns();
  while (true) {
    bool silent = false;
    // A failed query has set the error by now, so both cases end the wait.
    if (!sound_->drained(silent, result_.error) || silent) return;
    if (time_.now_ns() - begin >= drain_timeout_ns) {
      result_.error = "audio stream did not drain before timeout";
      return;
    }
    if (skip_asked()) return;
    time_.sleep(nap_ns);
  }
}

// Goes by the extension alone; any other file, even one without an extension, is opened as
// Smacker.
bool is_native(const std::filesystem::path& path) {
  const std::string extension = base::lower(path.extension().string());
  return extension == ".mp4" || extension == ".mov" || extension == ".m4v";
}

}  // namespace

// Outlives the single play: the source is rewound and used again, and the limits are a copy.
struct IntroPlayer::Impl {
  std::unique_ptr<MovieSource> movie;
  PlayerLimits limits;
};

// Defaulted here and not in the header, where Impl is incomplete and its unique_ptr could not
// destroy it.
IntroPlayer::IntroPlayer() = default;
IntroPlayer::~IntroPlayer() = default;
IntroPlayer::IntroPlayer(IntroPlayer&&) noexcept = default;
IntroPlayer& IntroPlayer::operator=(IntroPlayer&&) noexcept = default;

OpenPlayerResult IntroPlayer::open(const std::filesystem::path& path, const PlayerLimits& limits) {
  OpenPlayerResult result;
  if (path.empty()) {
    result.error = "intro movie path is empty";
    return result;
  }
  auto movie = (is_native(path) ? open_native_movie : open_smacker_movie)(path, limits, result.error);
  if (!movie) return result;
  // Must come before the next line, which moves the movie away.
  result.player.info_ = movie->info;
  result.player.impl_ = std::make_unique<Impl>(Impl{std::move(movie), limits});
  result.ok = true;
  return result;
}

PlaybackResult IntroPlayer::play(const PlaybackOptions& options) {
  // True of a player that was default-constructed or moved from.
  if (!impl_) return {.error = "intro player is not initialized"};
  return Play{*impl_->movie, impl_->limits, options}.run();
}

}  // namespace zq::media
