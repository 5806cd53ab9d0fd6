/*
 * Finds the profile that says how a stack of folders is played, resolves it, and lists or checks
 * the folders that a player may pick as a mod. A profile is resolved twice: the first pass yields
 * the names under which its settings are stored, the second applies those settings. Problems
 * travel as text next to an empty result, so callers have to tell "no profile" from "a profile
 * that can't be used" by looking at the messages. The order of the folders matters, with the
 * game's own folder last.
 */
#include "app/files/game-folder/mods/mod-choice.h"

#include <algorithm>
#include <fstream>
#include <system_error>

#include "app/core/options/options.h"
#include "app/core/text/text-paths.h"
#include "app/files/game-folder/mods/mod-settings.h"
#include "app/files/user-folder/user-paths.h"
#include "assets/store/host-paths.h"
#include "base/ascii.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view profile_name = "zqmod.yaml", mods_folder = "mods";
constexpr std::size_t longest_profile = 262'145;  // one byte more than a profile may have, so that it is refused

// Used for comparing and sorting, not for opening files: on some systems the real name differs in
// case.
std::string folded_name(const fs::path& path) {
  std::string name = path_to_utf8(path.filename());
  for (char& c : name) c = base::lower(c);
  return name;
}

std::vector<std::string> lines_of(const std::vector<data::mod_profile::Diagnostic>& diagnostics) {
  std::vector<std::string> lines;
  for (const auto& diagnostic : diagnostics) lines.push_back(format_diagnostic(diagnostic));
  return lines;
}

// Nothing when the file can't be opened, but an empty vector for an empty file. A longer file is
// cut at 262,145 bytes, which is still one too many, so the resolver can refuse it without the
// whole file being read.
std::optional<std::vector<u8>> read_profile(const fs::path& file) {
  std::ifstream stream{file, std::ios::binary};
  if (!stream) return {};
  std::vector<u8> text(longest_profile);
  stream.read(reinterpret_cast<char*>(text.data()), static_cast<std::streamsize>(text.size()));
  // Reading a shorter file ends in a failed stream, which is expected; the count says how much
  // arrived.
  text.resize(static_cast<std::size_t>(stream.gcount()));
  return text;
}

// The file that says how the folders are played, if there is one.
std::optional<fs::path> profile_file_of(const std::vector<fs::path>& folders, const ModChoice& choice,
                                        std::string& message) {
  // `folders` must not be empty; both callers check that first. A file named in the choice is
  // taken without looking into the folders.
  message.clear();
  if (!choice.profile_file.empty()) return choice.profile_file;
  return find_mod_profile(folders.front(), message);
}

}  // namespace

// Has three outcomes: a path; nothing and an empty message, when there is no profile; nothing and
// a message, when the folder can't be listed or the choice isn't clear. The name is compared
// without case, so "ZQMod.yaml" is found too.
std::optional<fs::path> find_mod_profile(const fs::path& folder, std::string& message) {
  message.clear();
  std::vector<fs::path> found;
  std::error_code error;
  fs::directory_iterator entry{folder, error};
  for (; !error && entry != fs::directory_iterator{}; entry.increment(error)) {
    if (folded_name(entry->path()) == profile_name) found.push_back(entry->path());
  }
  // Checked before the finds are looked at, since a listing that broke off may have missed a
  // second file.
  if (error) {
    message = path_to_utf8(folder) + ": cannot list the folder: " + error.message();
    return {};
  }
  if (found.empty()) return {};
  if (found.size() == 1) return found.front();
  // The order of a directory listing isn't defined; sorting keeps the message the same from run to
  // run.
  std::sort(found.begin(), found.end());
  message = path_to_utf8(folder) + ": ";
  for (std::size_t i = 0; i < found.size(); ++i) {
    message += (i ? ", " : "") + path_to_utf8(found[i].filename());
  }
  message += " differ only in case; keep one";
  return {};
}

data::mod_profile::ResolveResult load_mod_profile(const fs::path& file,
                                                  const data::mod_profile::ResolveOptions& options) {
  const auto text = read_profile(file);
  if (!text) {
    data::mod_profile::ResolveResult result;
    // Reported in the form of the resolver's own errors, so callers need no separate path for a
    // file that can't be read.
    result.errors.push_back({path_to_utf8(file), 0, 0, "", "cannot be read"});
    return result;
  }
  return resolve_profile(*text, path_to_utf8(file), options);
}

FolderProfile resolve_folder_profile(const std::vector<fs::path>& folders, const ModChoice& choice) {
  FolderProfile result;
  if (folders.empty()) return result;
  std::string message;
  if (!choice.mod_folder.empty()) {
    // With a mod folder in play, a profile in the game folder is refused, and so is a game folder
    // whose profile can't be determined.
    const auto own = find_mod_profile(folders.back(), message);
    if (own) {
      message = path_to_utf8(folders.back()) +
                ": the game folder holds its own zqmod.yaml, so it is a mod's copied install and cannot carry a mod "
                "folder";
    }
    if (!message.empty()) {
      result.errors = {message};
      return result;
    }
  }
  const auto file = profile_file_of(folders, choice, message);
  if (!message.empty()) result.errors = {message};
  // No file and no message means the plain game: the result has neither a profile nor errors.
  if (!file) return result;
  // Its own names tell where its settings are, and those can change what it says.
  data::mod_profile::ResolveOptions options;
  options.accept_unimplemented_hacks = choice.accept_unimplemented_hacks;
  auto resolved = load_mod_profile(*file, options);
  // When the first pass fails there is no profile to take the settings' names from, and its errors
  // are the ones reported.
  if (resolved.resolution) {
    options.settings = mod_settings_of(resolved.resolution->profile, folders, choice.preferences);
    resolved = load_mod_profile(*file, options);
  }
  result.errors = lines_of(resolved.errors);
  result.warnings = lines_of(resolved.warnings);
  if (resolved.resolution) {
    result.profile = std::make_shared<const data::mod_profile::ModProfile>(resolved.resolution->profile);
  }
  return result;
}

// Gives nothing for a missing, unreadable or invalid profile alike, without a reason. The
// resolution made here serves just to find the settings; the caller gets the text and options to
// resolve it anew.
std::optional<data::mod_profile::ProfileSource> folder_profile_source(const std::vector<fs::path>& folders,
                                                                      const ModChoice& choice) {
  if (folders.empty()) return {};
  std::string message;
  const auto file = profile_file_of(folders, choice, message);
  auto text = file ? read_profile(*file) : std::nullopt;
  if (!text) return {};
  data::mod_profile::ProfileSource source{std::move(*text), path_to_utf8(*file), {}};
  source.options.accept_unimplemented_hacks = choice.accept_unimplemented_hacks;
  const auto resolved = resolve_profile(source.text, source.name, source.options);
  if (!resolved.resolution) return {};
  source.options.settings = mod_settings_of(resolved.resolution->profile, folders, choice.preferences);
  return source;
}

// Tries the folder out as a run would, on top of the game folder, and reports the first thing that
// stands in the way.
PickedFolderCheck check_picked_mod_folder(const fs::path& picked, const fs::path& game_folder,
                                          const ModChoice& choice) {
  PickedFolderCheck check;
  std::error_code error;
  if (!fs::is_directory(picked, error)) {
    check.problem = "That folder cannot be found.";
    return check;
  }
  std::string message;
  // Kept apart from the resolved profile: a folder without a profile is fine, but one whose
  // profile yields nothing isn't.
  const bool has_profile = find_mod_profile(picked, message).has_value();
  if (!message.empty()) {
    check.problem = "That folder's zqmod.yaml cannot be read.";
    check.details = {message};
    return check;
  }
  // The choice's own mod folder and profile file are left out, so that the picked folder is judged
  // by its own profile. The game folder goes last, where its own profile is looked for.
  const FolderProfile resolved = resolve_folder_profile(
      {picked, game_folder}, {picked, {}, choice.accept_unimplemented_hacks, choice.preferences});
  if (!resolved.errors.empty() || (has_profile && !resolved.profile)) {
    check.problem = has_profile ? "Its zqmod.yaml cannot be played; the log says why."
                                : "That folder cannot be played; the log says why.";
    check.details = resolved.errors;
    return check;
  }
  check.folder_only = !has_profile;
  // The profile can be dereferenced, since the check above returned when there was a file but no
  // profile.
  check.overrides_id = has_profile ? resolved.profile->id : folder_overrides_id(picked);
  return check;
}

// The path is made absolute and normal, so that "mods/./a" and "mods/a" give one id. In the id '|'
// is escaped, and '%' as well to keep the ids distinct: a folder "a|b" ends in "a%7Cb", while one
// really named "a%7Cb" ends in "a%257Cb".
std::string folder_overrides_id(const fs::path& folder) {
  std::error_code error;
  const fs::path absolute = fs::absolute(folder, error);
  std::string id = "folder:";
  for (const char c : path_to_utf8((error ? folder : absolute).lexically_normal())) {
    if (c == '|') {
      id += "%7C";
    } else if (c == '%') {
      id += "%25";
    } else {
      id += c;
    }
  }
  return id;
}

// A folder that can't be listed gives an empty list, or what was read before the failure. Entries
// whose names begin with a dot are passed over.
std::vector<fs::path> list_mods_in(const fs::path& folder) {
  std::vector<fs::path> mods;
  std::error_code error;
  for (fs::directory_iterator entry{folder, error}; !error && entry != fs::directory_iterator{};
       entry.increment(error)) {
    // Separate from `error`, so that one entry whose kind can't be determined doesn't end the
    // loop.
    std::error_code unknown;
    if (!path_to_utf8(entry->path().filename()).starts_with('.') && fs::is_directory(entry->path(), unknown)) {
      mods.push_back(entry->path());
    }
  }
  std::sort(mods.begin(), mods.end(),
            [](const fs::path& a, const fs::path& b) { return folded_name(a) < folded_name(b); });
  return mods;
}

// Sorted within each folder found, not across them.
std::vector<fs::path> list_mod_folders(const fs::path& game_folder) {
  std::vector<fs::path> mods;
  // One mod may have been unpacked into "Mods", another into "mods".
  for (const fs::path& folder : entries_named(mods_folder, {{game_folder}})) {
    std::ranges::copy(list_mods_in(folder), std::back_inserter(mods));
  }
  return mods;
}

}  // namespace zq::app
