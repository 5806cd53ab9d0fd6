#include "platform/storage/atomic-write.h"

#include <charconv>

#include "platform/processes/process.h"
#include "platform/storage/staged-file.h"

namespace zq::platform {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view staged_beginning = ".save-", staged_ending = ".tmp";
std::atomic<u64> staged_file_sequence{0};

bool may_be_replaced(const fs::path& path) {
  std::error_code error;
  const auto type = fs::symlink_status(path, error).type();
  return type == fs::file_type::not_found || type == fs::file_type::regular;
}

// A program that is killed while it writes leaves its staged file, which is named after its process.
void remove_abandoned_files(const fs::path& folder) {
  std::error_code error, ignored;
  for (fs::directory_iterator entry{folder, error}, end; !error && entry != end; entry.increment(error)) {
    const std::u8string name = entry->path().filename().u8string();
    const std::string_view text{reinterpret_cast<const char*>(name.data()), name.size()};
    if (!text.starts_with(staged_beginning) || !text.ends_with(staged_ending)) continue;
    i32 process = 0;
    const auto [after, problem] =
        std::from_chars(text.data() + staged_beginning.size(), text.data() + text.size(), process);
    const bool ours = problem == std::errc{} && process > 0 && *after == '-';
    if (ours && !process_exists(static_cast<u32>(process))) fs::remove(entry->path(), ignored);
  }
}

}  // namespace

bool write_file_atomically(const fs::path& path, const void* data, std::size_t size) {
  if (!data && size != 0) return false;
  const fs::path name = path.filename();
  if (name.empty() || name == "." || name == "..") return false;
  if (!may_be_replaced(path)) return false;

  const fs::path folder = path.has_parent_path() ? path.parent_path() : ".";
  remove_abandoned_files(folder);
  StagedFile file;
  return file.create(folder / staged_beginning, staged_ending, staged_file_sequence) && file.write(data, size) &&
         file.finish() && file.replace(path, true);
}

}  // namespace zq::platform
