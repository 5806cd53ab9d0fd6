/*
 * Settles which folder the game is played from and keeps that choice in the preferences.
 * resolve_game_directory tries the named folder, then the stored one, then the candidates, and
 * leaves the look into a folder and the message to the player to the callbacks of its host. Each
 * success ends in a GameDirectory, which resolved builds except where archives are named. The
 * functions at the end read and write the preference keys; nothing here saves the map.
 */
#include "app/game-folder/game-directory.h"

#include <stdexcept>

#include "app/startup/text-paths.h"
#include "base/ascii.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
using platform::game_installs::Candidate;

// Changing either key would lose the choices that players have already stored.
constexpr const char* game_key = "zaqmire.game-directory";
constexpr const char* mod_key = "zaqmire.mod-directory";

// The stored folder that failed inspection, kept so that a later error or warning can name it and
// its problem.
struct Refused {
  fs::path folder;
  std::string problem;
};

GameDirectory resolved(const fs::path& folder, GameInstall install, GameDirectorySource source) {
  GameDirectory directory;
  directory.folder = folder;
  directory.source = source;
  directory.archives = std::move(install.archives);
  // Must be set before the search folders, which fall back to it when the install lists none.
  directory.data_folder = install.data_folder.empty() ? folder : install.data_folder;
  directory.search_folders = std::move(install.search_folders);
  if (directory.search_folders.empty()) directory.search_folders = {directory.data_folder};
  directory.profile = std::move(install.profile);
  directory.profile_warnings = std::move(install.profile_warnings);
  return directory;
}

// With archives named, the folder is taken without inspection, and the archive and search lists
// stay empty. Otherwise the folder has to exist, hold an archive and have a usable profile.
GameDirectory named_directory(const GameDirectoryRequest& request, const GameDirectoryHost& host) {
  if (request.archives_named) {
    GameDirectory directory;
    directory.folder = directory.data_folder = request.game_dir;
    return directory;
  }
  GameInstall install = host.inspect(request.game_dir);
  const std::string name = path_to_utf8(request.game_dir);
  if (!install.exists) {
    throw std::runtime_error("game directory does not exist: " + name + " (name it with --game-dir PATH)");
  }
  // Whoever names a folder may play one that lacks files.
  if (!install.profile_errors.empty() || install.archives.empty()) {
    throw std::runtime_error("the folder --game-dir names cannot be played: " + name + " (" +
                             describe_install_problem(install) + ")");
  }
  return resolved(request.game_dir, std::move(install), GameDirectorySource::command_line);
}

std::string no_folder_text(const std::optional<Refused>& stored) {
  std::string text = "Zaqmire needs your Brunmark installation.";
  if (stored) {
    text += "\n\nThe Brunmark folder chosen earlier can no longer be used:\n\n" + path_to_utf8(stored->folder) +
            "\n\n" + stored->problem;
  }
  return text + "\n\nName your Brunmark folder on the command line:\n\nzaqmire --game-dir PATH";
}

// Stored as an absolute path, so it holds from another working directory. From /home/u,
// "games/x/../bm" becomes /home/u/games/bm; symbolic links are not resolved.
void remember(platform::preferences::Map& preferences, const char* key, const fs::path& folder) {
  preferences[key] = path_to_utf8(fs::absolute(folder).lexically_normal());
}

}  // namespace

std::optional<GameDirectory> resolve_game_directory(const GameDirectoryRequest& request,
                                                    const GameDirectoryHost& host) {
  // Comes first, so a named folder also wins over a request to choose.
  if (!request.game_dir.empty()) return named_directory(request, host);
  if (request.choose) {
    throw std::runtime_error(
        request.unattended
            ? "--choose-game-dir opens a dialog, which CI and the dummy or offscreen video driver never show"
            : "--choose-game-dir opens the folder dialog, which this build does not offer; name the folder with "
              "--game-dir PATH");
  }

  std::optional<Refused> refused;
  if (request.stored && !request.stored->empty()) {
    const fs::path folder = path_from_utf8(*request.stored);
    GameInstall install = host.inspect(folder);
    if (usable(install)) return resolved(folder, std::move(install), GameDirectorySource::stored);
    // Not final yet: the reason is carried on into the error of an unattended run or the warning
    // at the end.
    refused = Refused{folder, describe_install_problem(install)};
  }
  // Stands before the search, so an unattended run fails instead of playing from a found install.
  if (request.unattended) {
    throw std::runtime_error(
        refused ? "the Brunmark folder chosen earlier can no longer be used: " + path_to_utf8(refused->folder) + " (" +
                      refused->problem + "); name one with --game-dir PATH"
                : "no Brunmark folder is known and nobody can answer the folder dialog in this run; name it with "
                  "--game-dir PATH");
  }

  std::optional<GameDirectory> found;
  int playable = 0;
  for (const Candidate& candidate : request.candidates) {
    GameInstall install = host.inspect(candidate.folder);
    // The order matters: an unusable folder isn't counted, the first usable one makes playable 1
    // and is kept, and a second makes it 2 and is passed over.
    if (!usable(install) || ++playable > 1) continue;
    found = resolved(candidate.folder, std::move(install), GameDirectorySource::found);
    found->found = candidate;
  }
  // A sole playable install is taken without asking, unless a stored choice has failed: then the
  // player is told instead of being switched to another folder.
  if (playable == 1 && !refused) return found;
  host.tell(Notice::warning, no_folder_text(refused));
  return {};
}

std::string found_install_notice(const Candidate& candidate) {
  return "Playing Brunmark from " +
         std::string(platform::game_installs::source_words(candidate.source, candidate.on_sd_card)) + ":\n" +
         path_to_utf8(candidate.folder);
}

// Any non-empty ci value counts, even "false". Of the comma-separated drivers the first decides,
// in any case of letters: "Dummy,x11" is unattended, "x11,dummy" is not.
bool unattended_environment(std::string_view ci, std::string_view video_drivers) {
  if (!ci.empty()) return true;
  std::string first{video_drivers.substr(0, video_drivers.find(','))};
  for (char& c : first) c = base::lower(c);
  return first == "dummy" || first == "offscreen";
}

// Nothing means no entry; an entry with empty text is returned as such, and resolve_game_directory
// treats it like none.
std::optional<std::string> stored_game_directory(const platform::preferences::Map& preferences) {
  const auto value = preferences.find(game_key);
  return value == preferences.end() ? std::nullopt : std::optional{value->second};
}

void remember_game_directory(platform::preferences::Map& preferences, const fs::path& folder) {
  remember(preferences, game_key, folder);
}

// The stored mod counts when no folder is named and the base game isn't asked for. With base_game
// and no name, the result is the empty path, meaning no mod.
fs::path chosen_mod_directory(const fs::path& named, bool base_game, const platform::preferences::Map& preferences) {
  if (!named.empty() || base_game) return named;
  const auto value = preferences.find(mod_key);
  return value == preferences.end() ? fs::path{} : path_from_utf8(value->second);
}

void remember_mod_directory(platform::preferences::Map& preferences, const fs::path& folder) {
  // Erasing the entry is what makes chosen_mod_directory return no mod next time.
  if (folder.empty()) {
    preferences.erase(mod_key);
  } else {
    remember(preferences, mod_key, folder);
  }
}

}  // namespace zq::app
