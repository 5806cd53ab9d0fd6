// The files of a unit visual pack.
#include "render/packs/units/visual-files.h"

#include "base/text-paths.h"
#include "render/packs/manifest-text.h"
#include "render/packs/pack-files.h"

namespace kry::render::visual_files {

namespace fs = std::filesystem;

// Turns relative names from a pack into checked paths and reads whole files through them. A name
// must first pass as text, then each element is looked up on disk, and reading repeats the lookup
// afterwards.
bool safe_relative(std::string_view path) { return descends_only(with_slashes(path)); }

fs::path jailed(const fs::path& root, std::string_view relative) {
  refuse_unless(safe_relative(relative), "unit visual path is not a safe relative path");
  fs::path path = root;
  // Tests each directory on the way as well as the file, because a check of the full path alone
  // would follow a link in the middle.
  for (const fs::path& element : zq::base::path_from_utf8(with_slashes(relative))) {
    path /= element;
    std::error_code error;
    const fs::file_status status = fs::symlink_status(path, error);
    refuse_unless(!error && fs::exists(status) && !fs::is_symlink(status),
                  "unit visual path contains a symlink or missing file");
  }
  return or_refuse(contained_file(root, path), "unit visual path escapes its pack or is not a regular file");
}

std::string read_file(const fs::path& root, std::string_view relative, std::uint64_t limit) {
  const fs::path path = jailed(root, relative);
  std::string bytes(or_refuse(bounded_size(path, limit), "unit visual file exceeds its byte limit or is empty"), '\0');
  const FileRead result = read_exactly(path, bytes);
  refuse_unless(result != FileRead::unopened, "unit visual file cannot be opened");
  // Resolves the name again after reading, so that a link or a removal in the meantime is noticed.
  refuse_unless(result == FileRead::complete && !has_null_byte(bytes) && jailed(root, relative) == path,
                "unit visual file changed or contains a null byte");
  return bytes;
}

}  // namespace kry::render::visual_files
