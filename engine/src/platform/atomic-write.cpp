/*
 * Saves a whole file by filling a temporary one in the target's own folder and then putting it in
 * the target's place. The steps are chained, so the replacement comes only after writing and
 * flushing have succeeded. A failure before it leaves the target as it was.
 */
#include "platform/atomic-write.h"

#include <atomic>
#include <cstdint>
#include <string>

#include "platform/staged-file.h"

namespace zq::platform {
namespace {

namespace fs = std::filesystem;

constexpr int most_names_tried = 64;

std::atomic<std::uint64_t> staged_file_sequence{0};

// symlink_status does not follow links, so a link is refused like a folder or a device. A status
// that cannot be read is refused too.
bool may_be_replaced(const fs::path& path) {
  std::error_code error;
  const auto type = fs::symlink_status(path, error).type();
  return type == fs::file_type::not_found || type == fs::file_type::regular;
}

// A name can be taken by what a killed process of the same number left behind.
bool create_beside(const fs::path& target, StagedFile& file) {
  const fs::path parent = target.parent_path();
  const fs::path folder = parent.empty() ? fs::path{"."} : parent;
  for (int tried = 0; tried < most_names_tried; ++tried) {
    // The sequence moves on with each try, and being atomic it gives two threads different names.
    const auto name =
        ".save-" + std::to_string(process_number()) + "-" + std::to_string(staged_file_sequence++) + ".tmp";
    const auto created = file.create(folder / name);
    if (created != StagedFile::Created::name_taken) return created == StagedFile::Created::yes;
  }
  return false;
}

}  // namespace

bool write_file_atomically(const fs::path& path, const void* data, std::size_t size) {
  if (!data && size != 0) return false;
  const fs::path name = path.filename();
  // A path such as "saves/" has no file name to replace.
  if (name.empty() || name == "." || name == "..") return false;
  if (!may_be_replaced(path)) return false;

  StagedFile file;
  return create_beside(path, file) && file.write(data, size) && file.flush() && file.replace(path, true);
}

}  // namespace zq::platform
