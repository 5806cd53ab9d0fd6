// What the preferences remember of folders, and what the environment says of the player.
#include <cstdio>
#include <exception>

#include "app/core/text/text-paths.h"
#include "app/files/game-folder/game-directory.h"
#include "base/ascii.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

constexpr const char* game_key = "zaqmire.game-directory";
constexpr const char* mod_key = "zaqmire.mod-directory";

std::optional<fs::path> stand_in;  // for the player's own preferences, kept for the whole process

void remember(platform::preferences::Map& preferences, const char* key, const fs::path& folder) {
  preferences[key] = path_to_utf8(fs::absolute(folder).lexically_normal());
}

// What was set aside before stays as it is: it may be the copy that the player wants back.
fs::path free_name_aside(const fs::path& file) {
  std::error_code error;
  for (u32 number = 1;; ++number) {
    fs::path aside = file;
    aside += number == 1 ? ".damaged" : ".damaged-" + std::to_string(number);
    if (!fs::exists(fs::symlink_status(aside, error))) return aside;
  }
}

}  // namespace

bool unattended_environment(std::string_view ci, std::string_view video_drivers) {
  if (!ci.empty()) return true;
  const std::string first = base::lower(video_drivers.substr(0, video_drivers.find(',')));
  return first == "dummy" || first == "offscreen";
}

// The nearest folder that exists, with a separator at its end, so that a dialog opens it instead of selecting it.
std::string dialog_location(const fs::path& folder) {
  std::error_code error;
  if (folder.empty()) return {};
  fs::path place = fs::absolute(folder, error);
  if (error) return {};
  while (!fs::is_directory(place, error)) {
    fs::path parent = place.parent_path();
    if (parent.empty() || parent == place) return {};
    place = std::move(parent);
  }
  return path_to_utf8((place / "").make_preferred());
}

fs::path preference_file(const std::optional<fs::path>& named) {
  return named ? *named : stand_in ? *stand_in : platform::preferences::default_file();
}

void set_aside_damaged_preferences() {
  const fs::path file = preference_file({});
  std::error_code error;
  if (!fs::exists(file, error)) return;
  try {
    platform::preferences::load(file);
  } catch (const std::exception& problem) {
    const fs::path aside = free_name_aside(file);
    fs::rename(file, aside, error);
    std::fprintf(stderr, "zaqmire: the preferences start anew, for they cannot be read (%s); they are kept as %s\n",
                 problem.what(), path_to_utf8(error ? file : aside).c_str());
    if (error) stand_in = aside;
  }
}

std::optional<std::string> stored_game_directory(const platform::preferences::Map& preferences) {
  const auto value = preferences.find(game_key);
  return value == preferences.end() ? std::nullopt : std::optional{value->second};
}

void remember_game_directory(platform::preferences::Map& preferences, const fs::path& folder) {
  remember(preferences, game_key, folder);
}

fs::path chosen_mod_directory(const fs::path& named, bool base_game, const platform::preferences::Map& preferences) {
  if (!named.empty() || base_game) return named;
  const auto value = preferences.find(mod_key);
  return value == preferences.end() ? fs::path{} : path_from_utf8(value->second);
}

// Not called by the engine.
void remember_mod_directory(platform::preferences::Map& preferences, const fs::path& folder) {
  if (folder.empty()) {
    preferences.erase(mod_key);
  } else {
    remember(preferences, mod_key, folder);
  }
}

}  // namespace zq::app
