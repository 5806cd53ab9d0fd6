/*
 * Plays the logo movie and then the intro movie, before the game itself runs. For each,
 * `movie_file` finds the file, `playback_options` turns the program's options into those of the
 * player, and `play_file` opens and plays it. In a normal start a movie that is missing or broken
 * costs only a line of output; under `check_movie_routes` the same fault throws. The volume is
 * read straight from the preference file.
 */
#include "app/program/startup/intro-movies.h"

#include <SDL3/SDL.h>

#include <charconv>
#include <cstdio>
#include <iostream>
#include <stdexcept>

#include "app/core/options/options.h"
#include "app/core/runtime/end-signals.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/window/host-display.h"
#include "app/files/game-folder/game-directory.h"
#include "app/files/game-folder/mods/mod-settings.h"
#include "app/screens/frontend/pictures/movies.h"
#include "assets/store/asset-store.h"
#include "audio/sound-registry.h"
#include "data/mods/mod-profile.h"
#include "media/intro-player.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

constexpr double late_seconds = 0.15;  // the last frame needn't be shown for its whole time

// The replacement from the visuals or the mod comes first, then a loose file that the asset store
// finds, then the game's own Data folder. The last path is returned without a look whether it
// exists; `play_file` does that.
fs::path movie_file(const Options& options, const AssetStore& assets, const std::string& name) {
  if (auto file = replacement_movie_file(options.visuals_dir, options.mod_profile.get(), name)) return *file;
  if (auto file = assets.loose_file("Data/" + name)) return *file;
  return options.game_dir / "Data" / path_from_utf8(name);
}

// `context` is the `HostDisplay` that `playback_options` put beside this function. The renderer's
// host is asked first, and what it takes never reaches the full-screen handling.
bool take_event(void* context, const SDL_Event& event) {
  HostDisplay& display = *static_cast<HostDisplay*>(context);
  return display.renderer_host.take_event(event) || take_full_screen_event(display.window, display.full_screen, event);
}

media::PlaybackOptions playback_options(const Options& options, bool last, HostDisplay* display) {
  media::PlaybackOptions playback;
  // 0 stands for no number of frames given.
  playback.max_frames = options.frames.value_or(0);
  playback.headless = options.headless_check;
  playback.play_sound = !options.headless_check && !options.mute;
  playback.volume = starting_movie_volume(options);
  // Both movies would write to the same path, so only the second gets it.
  if (last) playback.snapshot_path = options.snapshot;
  // Without a display the window, the renderer and the event function keep their defaults.
  if (display) {
    playback.window = display->window;
    playback.renderer = display->renderer_host.renderer.get();
    playback.event_context = display;
    playback.event_function = take_event;
  }
  return playback;
}

// The check of the movies demands all of a movie, in its time and without sound.
void check_playback(const fs::path& file, const media::MovieInfo& movie, const media::PlaybackResult& played,
                    double seconds, bool muted) {
  // Printed before the verdict, so that the measured numbers are there when the check fails, too.
  std::cout << "movie routes startup: source=" << file << " video=" << movie.width << 'x' << movie.height
            << " rate=" << movie.frame_rate << " frames=" << played.frames_presented << '/' << movie.frames
            << " seconds=" << seconds << " muted=" << muted << std::endl;
  // The last frame appears after `frames - 1` intervals. With 30 frames at 15 a second that is 29
  // / 15 = 1.93 s, so with the tolerance any playback from about 1.78 s on is long enough; a
  // shorter one ran too fast. The tests for frames and rate come first and keep the subtraction
  // from wrapping and the division from a zero.
  const bool complete = played.error.empty() && !played.skipped && muted && movie.frames >= 1 && movie.frame_rate > 0 &&
                        played.frames_presented == movie.frames &&
                        static_cast<double>(movie.frames - 1) / movie.frame_rate <= seconds + late_seconds;
  if (!complete) throw std::runtime_error("movie routes check: incomplete startup playback");
}

void play_file(const Options& options, const fs::path& file, bool last, HostDisplay* display) {
  std::error_code error;
  // With the error code given, `exists` doesn't throw; a path that can't be examined counts as
  // missing.
  if (!fs::exists(file, error)) {
    if (options.check_movie_routes) throw std::runtime_error("movie routes check: startup file missing");
    std::cerr << "intro missing: " << file << '\n';
    return;
  }
  const std::string name = path_to_utf8(file.filename());
  auto movie = media::IntroPlayer::open(file, {});
  if (!movie.ok) {
    if (options.check_movie_routes) {
      throw std::runtime_error("movie routes check: startup player open failed: " + movie.error);
    }
    std::fprintf(stderr, "intro skip %s: %s\n", name.c_str(), movie.error.c_str());
    return;
  }
  const media::PlaybackOptions playback = playback_options(options, last, display);
  // Taken after the movie is open, so the check measures playback alone.
  const u64 started = SDL_GetTicksNS();
  const media::PlaybackResult played = movie.player.play(playback);
  if (options.check_movie_routes) {
    const double seconds = static_cast<double>(SDL_GetTicksNS() - started) / 1e9;
    check_playback(file, movie.player.info(), played, seconds, !playback.play_sound);
  }
  if (display) display->renderer_host.service();
  if (!played.error.empty()) {
    std::fprintf(stderr, "intro %s: %s\n", name.c_str(), played.error.c_str());
  } else {
    std::printf("intro %s: decoded %llu frame(s)%s\n", name.c_str(),
                static_cast<unsigned long long>(played.frames_presented), played.skipped ? ", skipped" : "");
  }
}

}  // namespace

void play_intro_movies(const Options& options, HostDisplay* display) {
  // This store serves only to find the movies' loose files and is gone when the function returns.
  const AssetStore assets{options.content_roots, remembered_loose_entries};
  const data::mod_profile::MediaMovies movies =
      options.mod_profile ? options.mod_profile->movies : data::mod_profile::MediaMovies{};
  // An empty name means that there is no such movie, and the other one is still played.
  if (!movies.logo.empty()) play_file(options, movie_file(options, assets, movies.logo), false, display);
  // The end may be asked for during the logo; the intro must not start after that.
  if (!movies.intro.empty() && !end_signalled())
    play_file(options, movie_file(options, assets, movies.intro), true, display);
}

f32 starting_movie_volume(const Options& options) {
  const auto preferences = platform::preferences::load(preference_file(options.preferences_file));
  // Keys are the mod's own prefix, if there is a mod, then the fixed part, then the name; each mod
  // can so have volumes of its own.
  const std::string prefix =
      (options.mod_profile ? registry_key_prefix(*options.mod_profile) : std::string{}) + "Brunmark|";
  // The fallback serves for a missing entry and for text that isn't wholly a number. "27" gives
  // 27, while "27x", "-1", an empty text or a value beyond 32 bits gives `otherwise`.
  const auto number = [&](const char* name, u32 otherwise) {
    const auto entry = preferences.find(prefix + name);
    if (entry == preferences.end()) return otherwise;
    const std::string& text = entry->second;
    u32 value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    return error == std::errc{} && end == text.data() + text.size() ? value : otherwise;
  };
  using audio::game_audio::full_volume, audio::game_audio::mode_bits;
  // With none of the mode bits set the movie is silent, whatever the volumes say.
  if ((number("Sound Mode", 1) & mode_bits) == 0) return 0;
  // The stored wave volume counts only when `RestoreVolume` is there and not 0; otherwise the full
  // volume is used.
  const u32 wave_volume = number("RestoreVolume", 0) ? number("WaveOutVolume", full_volume) : full_volume;
  return audio::game_audio::output_gain(wave_volume, number("fxvol", 27));
}

}  // namespace zq::app
