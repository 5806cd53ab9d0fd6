/*
 * Finds and plays the game's movies. A role's name is turned into the mod profile's file, which is
 * looked for among the replacements, then in the loose roots, and last in the game's folder.
 * Playback borrows the program's window and renderer, so the menus' loop and music are silenced
 * before it and the output mode is applied again after it. Failures end up as status text and,
 * outside of a headless check, as a message.
 */
#include "app/screens/frontend/pictures/movies.h"

#include <cstdio>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/core/text/text-paths.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/renderer-faults.h"
#include "app/files/user-folder/user-paths.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/sound/music-host.h"
#include "app/sound/sounds.h"
#include "assets/store/asset-store.h"
#include "data/mods/mod-profile.h"
#include "media/intro-player.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using data::mod_profile::MediaMovies;

// Ties a movie's usual file name to the profile's field for it and to the replacement's file name.
struct Role {
  std::string_view name;
  std::string MediaMovies::*file;
  const char* replacement;
};
constexpr Role roles[] = {{"1.zrb", &MediaMovies::logo, "intro-logo.mp4"},
                          {"2.zrb", &MediaMovies::intro, "intro-story.mp4"},
                          {"3.zrb", &MediaMovies::ending_a, "ending-coalition.mp4"},
                          {"4.zrb", &MediaMovies::ending_b, "ending-dominion.mp4"},
                          {"5.zrb", &MediaMovies::credits, "credits.mp4"}};

// Null for a name that isn't in the table; such a movie has neither a mod's name nor a
// replacement.
const Role* role_of(std::string_view name) {
  for (const Role& role : roles) {
    if (role.name == name) return &role;
  }
  return nullptr;
}

// Separators, colons and the two dot names are refused, so that a name can't lead out of the
// folder it is appended to.
bool plain_file_name(std::string_view name) {
  return !name.empty() && name != "." && name != ".." && name.find_first_of("/\\:") == name.npos;
}

// Walks down one component at a time, matching each without regard to case. For `Data/1.zrb` it
// finds `Data`, drops five characters and goes on with `1.zrb`; the minimum keeps the last step,
// which has no slash after it, from running past the end.
std::optional<fs::path> path_below(fs::path folder, std::string_view relative) {
  while (!relative.empty()) {
    const std::string_view name = relative.substr(0, relative.find('/'));
    relative.remove_prefix(std::min(name.size() + 1, relative.size()));
    auto entry = entry_without_case(folder, name);
    if (!entry) return std::nullopt;
    folder = std::move(*entry);
  }
  return folder;
}

fs::path movie_path(const Runtime& runtime, std::string_view name) {
  const Options& options = runtime.options;
  if (auto file = replacement_movie_file(options.visuals_dir, options.mod_profile.get(), name)) return *file;
  if (auto file = game_path(runtime.assets, "Data/" + std::string(name))) return *file;
  // Not checked for existence: opening it reports the failure.
  return options.game_dir / "Data" / path_from_utf8(name);
}

media::PlaybackOptions playback_options(Runtime& runtime) {
  const Options& options = runtime.options;
  media::PlaybackOptions playback;
  playback.max_frames = options.frames.value_or(0);
  playback.headless = options.headless_check;
  playback.play_sound = !options.headless_check && !options.mute;
  playback.volume = movie_gain(runtime);
  playback.window = runtime.sdl.window;
  playback.renderer = runtime.sdl.renderer;
  // The player knows only an untyped pointer, so the program travels as one and is cast back in
  // the function, which can't capture anything.
  playback.event_context = &runtime;
  playback.event_function = [](void* program, const SDL_Event& event) {
    return take_movie_event(*static_cast<Runtime*>(program), event);
  };
  return playback;
}

void tell_failure(Runtime& runtime, const std::string& text) {
  runtime.state.status_text = text;
  if (!runtime.options.headless_check) show_frontend_message(runtime, text, 320);
}

}  // namespace

// With a profile, its entry counts even when it is empty, and play_movie then plays nothing.
// Without one, or for an unknown name, the name stays as it is.
std::string movie_file_of(const data::mod_profile::ModProfile* profile, std::string_view name) {
  const Role* role = role_of(name);
  return profile && role ? profile->movies.*role->file : std::string(name);
}

std::optional<fs::path> replacement_movie_file(const fs::path& visuals_folder,
                                               const data::mod_profile::ModProfile* profile, std::string_view name) {
  const Role* role = role_of(name);
  // A replacement stands in for the game's own movie only; once the profile names another file,
  // the mod's movie is played.
  if (visuals_folder.empty() || !role || movie_file_of(profile, name) != name) return std::nullopt;
  const fs::path folder = visuals_folder / "media";
  std::error_code error;
  // With this file beside them all of them are there.
  const bool declared = fs::is_regular_file(folder / "replacement-movies.txt", error);
  if (!declared && !fs::is_regular_file(folder / role->replacement, error)) return std::nullopt;
  return folder / role->replacement;
}

std::optional<fs::path> game_path(const AssetStore& assets, std::string_view relative) {
  // The first root that has the whole path wins, so the order of the roots decides.
  for (const fs::path& root : assets.loose_roots()) {
    if (auto path = path_below(root, relative)) return path;
  }
  return std::nullopt;
}

// The second handler sees an event only if the first hasn't taken it.
bool take_movie_event(Runtime& runtime, const SDL_Event& event) {
  return take_render_event(runtime, event) || take_full_screen_event(runtime, event);
}

void play_movie(Runtime& runtime, std::string_view role) {
  const std::string file = movie_file_of(runtime.options.mod_profile.get(), role);
  if (!file.empty()) play_movie_resource(runtime, file);
}

void play_movie_resource(Runtime& runtime, std::string_view name) {
  if (runtime.options.windowless_control) return;
  if (!plain_file_name(name)) {
    return tell_failure(runtime, "movie unavailable: " + std::string(name) + " is not a file name");
  }
  const fs::path file = movie_path(runtime, name);
  if (runtime.options.trace_input) {
    std::printf("movie resource %s: %s\n", std::string(name).c_str(), path_to_utf8(file.filename()).c_str());
  }
  auto movie = media::IntroPlayer::open(file, {});
  if (!movie.ok) {
    tell_failure(runtime, "movie unavailable: " + movie.error);
  } else {
    MovieWatcher* watcher = frontend_session(runtime).movie_watcher;
    const media::PlaybackOptions playback = playback_options(runtime);
    // The menus' loop and music would be heard under the film. The music comes back with their next frame.
    const bool looped = runtime.sounds && sounds(runtime).player.has_loop();
    if (looped) sounds(runtime).player.stop_loop();
    park_music_while_inactive(runtime.music.get(), false);
    if (watcher) watcher->begins();
    const media::PlaybackResult played = movie.player.play(playback);
    // Told before the error is looked at, so that a watcher hears of failed playbacks, too.
    if (watcher) watcher->played(name, file, movie.player.info(), played, !playback.play_sound);
    if (looped) play_alternate_sound(runtime, "BGM");
    if (!played.error.empty()) tell_failure(runtime, "movie playback failed: " + played.error);
  }
  apply_output_mode(runtime);  // the player changes the renderer
}

}  // namespace zq::app
