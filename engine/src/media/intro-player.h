// Intro player: plays one movie from start to end in a window, until it is over or the player has seen enough.
#pragma once

#include <filesystem>
#include <memory>
#include <string>

#include "media/movie-info.h"

struct SDL_Window;
struct SDL_Renderer;
union SDL_Event;

namespace zq::media {

// What a play is timed by.
struct PlaybackTime {
  virtual ~PlaybackTime() = default;
  virtual u64 now_ns() = 0;
  virtual void sleep(u64 ns) = 0;
};

struct PlaybackOptions {
  u64 max_frames = 0;     // 0: the whole movie
  bool headless = false;  // decodes as fast as it can; nothing is shown or heard
  bool play_sound = true;
  float volume = 1;                       // 0 to 1
  std::filesystem::path snapshot_path{};  // when given, the first frame is written there as PPM
  SDL_Window* window = nullptr;           // with its renderer; otherwise the movie opens a window of its own
  SDL_Renderer* renderer = nullptr;
  void* event_context = nullptr;
  bool (*event_function)(void* context, const SDL_Event& event) = nullptr;  // gets all events that don't end the movie
  PlaybackTime* time = nullptr;                                             // null: the machine's
};

struct PlaybackResult {
  bool skipped = false;
  u64 frames_presented = 0;
  u64 audio_bytes = 0;  // of decoded sound
  std::string error;    // empty when the movie ended normally
};

struct OpenPlayerResult;

// Plays as often as one likes. All on the calling thread, which waits for the movie's end.
class IntroPlayer {
 public:
  IntroPlayer();
  ~IntroPlayer();
  IntroPlayer(IntroPlayer&&) noexcept;
  IntroPlayer& operator=(IntroPlayer&&) noexcept;

  static OpenPlayerResult open(const std::filesystem::path& path, const PlayerLimits& limits);
  const MovieInfo& info() const { return info_; }
  PlaybackResult play(const PlaybackOptions& options);

 private:
  struct Impl;
  std::unique_ptr<Impl> impl_;
  MovieInfo info_;
};

struct OpenPlayerResult {
  IntroPlayer player;
  bool ok = false;
  std::string error;
};

bool skips_movie(const SDL_Event& event);

}  // namespace zq::media
