/*
 * Builds the name of each file of a render from the folder, the stem and an ending. Names of
 * chunks and stills also carry a padded number, so that they sort in order.
 */
#include "director/film/paths.h"

#include "base/text-paths.h"

namespace zq::app {
namespace {

using Path = std::filesystem::path;

// Pads with zeros and never cuts: 7 in three digits is 007, while 1234 stays whole. The `min`
// keeps the unsigned subtraction from wrapping for such long numbers.
std::string padded(u64 number, std::size_t digits) {
  const std::string text = std::to_string(number);
  return std::string(digits - std::min(digits, text.size()), '0') + text;
}

// The ending is appended as text, not set as an extension, so a stem with a dot stays whole:
// match.v2 gives match.v2.mp4.
Path file(const DirectorPaths& paths, const std::string& ending) {
  return paths.directory / base::path_from_utf8(paths.stem + ending);
}

Path chunk_file(const DirectorPaths& paths, u32 chunk, const char* ending) {
  return file(paths, "-" + padded(chunk, 3) + ending);
}

}  // namespace

Path chunk_video_only_path(const DirectorPaths& paths, u32 chunk) { return chunk_file(paths, chunk, ".video.mp4"); }
Path chunk_video_path(const DirectorPaths& paths, u32 chunk) { return chunk_file(paths, chunk, ".mp4"); }
Path chunk_audio_path(const DirectorPaths& paths, u32 chunk) { return chunk_file(paths, chunk, ".wav"); }
Path chunk_manifest_path(const DirectorPaths& paths, u32 chunk) { return chunk_file(paths, chunk, ".frames"); }
Path joined_audio_path(const DirectorPaths& paths) { return file(paths, ".wav"); }
Path joined_video_path(const DirectorPaths& paths) { return file(paths, ".mp4"); }
Path run_manifest_path(const DirectorPaths& paths) { return file(paths, ".manifest"); }
Path concat_list_path(const DirectorPaths& paths) { return file(paths, ".concat.txt"); }
Path still_path(const DirectorPaths& paths, u64 frame) { return file(paths, "-still-" + padded(frame, 6) + ".png"); }

}  // namespace zq::app
