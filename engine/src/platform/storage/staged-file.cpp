#include "platform/storage/staged-file.h"

#include <charconv>
#include <string>

#include "platform/processes/process.h"

namespace zq::platform {

constexpr int most_names_tried = 64;

bool StagedFile::create(const std::filesystem::path& beginning, std::string_view ending, std::atomic<u64>& sequence) {
  for (int tried = 0; tried < most_names_tried; ++tried) {
    path_ = beginning;
    path_ += std::to_string(process_number()) + "-" + std::to_string(sequence++);
    path_ += ending;
    const Created created = create_new();
    if (created != Created::name_taken) return created == Created::yes;
  }
  return false;
}

void remove_abandoned(const std::filesystem::path& beginning, std::string_view ending) {
  const std::u8string start = beginning.filename().u8string();
  std::error_code error, ignored;
  for (std::filesystem::directory_iterator entry{beginning.parent_path(), error}, end; !error && entry != end;
       entry.increment(error)) {
    const std::u8string name = entry->path().filename().u8string();
    const std::string_view text{reinterpret_cast<const char*>(name.data()), name.size()};
    if (!name.starts_with(start) || !text.ends_with(ending)) continue;
    i32 process = 0;
    const auto [after, problem] = std::from_chars(text.data() + start.size(), text.data() + text.size(), process);
    const bool ours = problem == std::errc{} && process > 0 && *after == '-';
    if (ours && !process_exists(static_cast<u32>(process))) std::filesystem::remove_all(entry->path(), ignored);
  }
}

}  // namespace zq::platform
