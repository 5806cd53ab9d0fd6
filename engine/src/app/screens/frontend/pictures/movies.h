// Movies of the front end: which file belongs to a role, and its playing in the program's window.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

union SDL_Event;

namespace zq::data::mod_profile {
struct ModProfile;
}

namespace zq::media {
struct MovieInfo;
struct PlaybackResult;
}  // namespace zq::media

namespace zq {
class AssetStore;
}

namespace zq::app {

class Runtime;

// Sees each movie of the front end, as a check does.
class MovieWatcher {
 public:
  virtual ~MovieWatcher() = default;
  virtual void begins() = 0;
  virtual void played(std::string_view name, const std::filesystem::path& file, const media::MovieInfo& movie,
                      const media::PlaybackResult& result, bool muted) = 0;
};

// "1.zrb" to "5.zrb" are roles, which a mod may give other files; any other name is a file's own. `profile` may be
// null.
std::string movie_file_of(const data::mod_profile::ModProfile* profile, std::string_view role);
// A video of better quality from the visuals folder, unless the mod has a movie of its own there.
std::optional<std::filesystem::path> replacement_movie_file(const std::filesystem::path& visuals_folder,
                                                            const data::mod_profile::ModProfile* profile,
                                                            std::string_view name);
// A loose file of the game, in any case: "Data/1.zrb".
std::optional<std::filesystem::path> game_path(const AssetStore&, std::string_view relative);

bool take_movie_event(Runtime&, const SDL_Event& event);  // true when it is about the window, not for the movie

// Both return when the movie is over or was skipped. What goes wrong becomes the status text.
void play_movie(Runtime&, std::string_view role);
void play_movie_resource(Runtime&, std::string_view name);

}  // namespace zq::app
