/*
 * Tells scripts from bundles by their extension, and reads or writes whole files, with errors that
 * name the file.
 */
#include "app/outside/director/script-files.h"

#include <fstream>
#include <stdexcept>

#include "base/ascii.h"
#include "base/text-paths.h"
#include "director/film/bundle.h"

namespace zq::app {

namespace fs = std::filesystem;
using base::path_to_utf8;

bool names_bundle(const fs::path& path, const std::string& use) {
  // Lowered first, so .ZQMOVIE counts as a bundle too.
  const std::string extension = base::lower(path_to_utf8(path.extension()));
  if (extension != script_extension && extension != bundle_extension)
    throw std::runtime_error(use + " a director script (.zqscript) or bundle (.zqmovie), not " + path_to_utf8(path));
  return extension == bundle_extension;
}

std::vector<u8> read_bounded(const fs::path& path, u64 limit, const std::string& what) {
  const std::string name = "the " + what + " " + path_to_utf8(path);
  std::error_code error;
  const u64 size = fs::file_size(path, error);
  if (error) throw std::runtime_error("cannot read " + name + ": " + error.message());
  // Tested before the buffer is made, so an oversized file costs no memory. A file of exactly the
  // limit passes.
  if (size > limit) throw std::runtime_error(name + " is larger than " + std::to_string(limit) + " bytes");
  std::vector<u8> bytes(size);
  std::ifstream file{path, std::ios::binary};
  if (!file || !file.read(reinterpret_cast<char*>(bytes.data()), static_cast<std::streamsize>(size)))
    throw std::runtime_error("cannot read " + name);
  return bytes;
}

void write_whole_file(const fs::path& path, std::span<const u8> bytes) {
  std::error_code error;
  // An error here is not looked at: without the folder, opening the part file fails and is
  // reported below.
  if (path.has_parent_path()) fs::create_directories(path.parent_path(), error);
  // Written next to the target and then renamed over it, so a failed write leaves the old file
  // whole.
  const fs::path part = fs::path{path} += ".part";
  std::ofstream file{part, std::ios::binary};
  file.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
  // Closing flushes the last bytes, so the one test after it covers opening, writing and flushing.
  file.close();
  if (!file) throw std::runtime_error("cannot write " + path_to_utf8(part));
  fs::rename(part, path, error);
  if (!error) return;
  fs::remove(part, error);
  throw std::runtime_error("cannot write " + path_to_utf8(path));
}

}  // namespace zq::app
