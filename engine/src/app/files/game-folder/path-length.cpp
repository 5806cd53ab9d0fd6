/*
 * Measures a folder's path against the longest that can be opened and words the trouble for the
 * player, with advice that depends on whether long paths can be turned on.
 */
#include "app/files/game-folder/path-length.h"

#include "platform/storage/files.h"

namespace zq::app {

std::string path_length_problem(const std::filesystem::path& path, u64 extra, const PathLimit& limit) {
  std::error_code error;
  const auto absolute = std::filesystem::absolute(path, error);
  // Without an absolute path, the path as given is measured.
  const u64 length = (error ? path : absolute).native().size();
  if (length + extra <= limit.longest) return {};
  const std::string longest = std::to_string(limit.longest);
  std::string text = "its path is " + std::to_string(length) + " characters long, and ";
  // With a limit of 100, a path of 90 and an extra of 20 fails because of the files in it; a path
  // of 120 fails by itself, whatever the extra is.
  text += length > limit.longest ? "this system opens paths of at most " + longest + " characters. "
                                 : "the names of the files in it make their paths longer than the " + longest +
                                       " characters this system opens. ";
  return text + (limit.long_paths_off ? "Turn on long paths in Windows (Windows 10, version 1607, or later), or move "
                                        "the folder to one with a shorter path."
                                      : "Move the folder to one with a shorter path.");
}

std::string path_length_problem(const std::filesystem::path& path, u64 extra) {
  return path_length_problem(path, extra, {platform::longest_path(), platform::long_paths_turned_off()});
}

}  // namespace zq::app
