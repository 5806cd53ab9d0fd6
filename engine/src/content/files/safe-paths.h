// Safe paths: the way to a file is walked name by name, from one open folder to the next, so that nothing can be
// exchanged under it. No link is followed, and a file that has a second name is refused. What is created belongs to
// the user alone.
#pragma once

#include <filesystem>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "base/numbers.h"

namespace kry::content::files {

// An open file or folder.
class Descriptor {
 public:
  explicit Descriptor(int handle = -1) : handle_(handle) {}
  Descriptor(Descriptor&& other) noexcept : handle_(std::exchange(other.handle_, -1)) {}
  Descriptor& operator=(Descriptor&& other) noexcept {
    std::swap(handle_, other.handle_);
    return *this;
  }
  ~Descriptor();

  int handle() const { return handle_; }
  explicit operator bool() const { return handle_ >= 0; }

 private:
  int handle_;
};

std::runtime_error failure(const std::string& what, int error_number);  // with the system's words for it
std::runtime_error refused_entry();

enum class EntryKind : zq::u8 { missing, link, directory, file };
// Throws `refused_entry` for devices, pipes and files with several names.
EntryKind kind_at(const Descriptor& directory, const std::string& name);
std::vector<std::string> names_in(const Descriptor& directory);  // sorted

bool is_component(const std::string& name);  // one name, and not a way up or through

// `name` is one component. `flags` are those of open(2); when that fails, so does the result, and `errno` says why.
Descriptor relative_open(const Descriptor& directory, const std::string& name, int flags);
// Only a plain file. Throws `failure` with `what` when it can't be opened.
Descriptor file_at(const Descriptor& directory, const std::string& name, int flags, const std::string& what);
zq::u64 checked_size(const Descriptor& file);  // throws when it is no plain file any more

Descriptor directory_at(const Descriptor& directory, const std::string& name, bool create);
Descriptor open_directory(const std::filesystem::path& path, bool create);

// Absolute, without dots and a last separator. The second also throws unless its whole way is safe.
std::filesystem::path normal_path(const std::filesystem::path& path);
std::filesystem::path canonical_path(const std::filesystem::path& path, bool allow_missing);

}  // namespace kry::content::files
