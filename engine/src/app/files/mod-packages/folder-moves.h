// Folder moves: a mod's folder is changed by renaming whole folders, so that at any moment all files are somewhere.
//
// What a folder is for while a change goes on, its name tells; after a crash the change is finished or undone by that.
#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::app::mod_install {

inline constexpr std::string_view staging_prefix = ".zqmod-staging-";    // unpacked, not in place yet
inline constexpr std::string_view old_prefix = ".zqmod-old-";            // to be kept
inline constexpr std::string_view replaced_prefix = ".zqmod-replaced-";  // to be dropped, but for what it keeps
inline constexpr std::string_view restore_prefix = ".zqmod-restore-";    // was kept, to be played again
inline constexpr std::string_view discard_prefix = ".zqmod-discard-";    // to be deleted

// Other programs may hold a folder for a moment.
struct MoveOptions {
  u32 first_wait = 100, longest_wait = 10'000;  // milliseconds, the second in all
  std::function<void(u32 milliseconds)> sleep{};
  std::function<std::error_code(const std::filesystem::path&, const std::filesystem::path&)> rename{};
};

struct FolderMoves {
  const MoveOptions& options;
  std::filesystem::path mods_folder;
  std::string name{};                // of the mod's folder
  std::vector<std::string> notes{};  // what went otherwise than planned
  std::vector<std::filesystem::path> discards{};

  std::filesystem::path installed() const;
  std::filesystem::path role(std::string_view prefix) const;
  std::filesystem::path backup() const;

  // Never replaces anything.
  std::error_code move(const std::filesystem::path& from, const std::filesystem::path& to);
  std::filesystem::path free_discard() const;  // a name for a folder that is to be deleted later
  // Gives it such a name; nothing is there: true. `trouble` begins the note when that fails.
  bool discard(const std::filesystem::path& folder, std::string_view trouble = {});
  // Gives a folder a name that the player sees, and answers where it is now.
  std::filesystem::path keep_visible(const std::filesystem::path& folder);

  void note(std::string_view what, std::error_code error);
};

std::string joined_notes(const std::vector<std::string>& notes);

}  // namespace zq::app::mod_install
