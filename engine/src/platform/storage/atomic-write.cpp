/*
 * Checks the target first, then writes the bytes to a staged file in the same folder and lets that
 * replace the target; the first step that fails ends the chain.
 */
#include "platform/storage/atomic-write.h"

#include "platform/storage/staged-file.h"

namespace zq::platform {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view staged_beginning = ".save-", staged_ending = ".tmp";
std::atomic<u64> staged_file_sequence{0};

bool may_be_replaced(const fs::path& path) {
  std::error_code error;
  // Looks at a link itself, not at what it points to. A status that cannot be read is refused too.
  const auto type = fs::symlink_status(path, error).type();
  return type == fs::file_type::not_found || type == fs::file_type::regular;
}

}  // namespace

bool write_file_atomically(const fs::path& path, const void* data, std::size_t size) {
  if (!data && size != 0) return false;
  const fs::path name = path.filename();
  if (name.empty() || name == "." || name == "..") return false;
  if (!may_be_replaced(path)) return false;

  const fs::path folder = path.has_parent_path() ? path.parent_path() : ".";
  StagedFile file;
  return file.create(folder / staged_beginning, staged_ending, staged_file_sequence) && file.write(data, size) &&
         file.finish() && file.replace(path, true);
}

}  // namespace zq::platform
