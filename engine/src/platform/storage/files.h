// Files: opened as C streams by path, and how long a path may be.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <optional>
#include <string>
#include <system_error>

namespace zq::platform {

// Null when the file cannot be opened, is a folder, or `mode` (as for fopen) has 16 characters or more.
// A byte-string path is UTF-8. Others may read, write and delete the file while it is open.
std::FILE* open_file(const char* path, const char* mode);
std::FILE* open_file(const std::filesystem::path& path, const char* mode);

// Returns when all that was written to it is on the disk. False, with `errno` set, when it is not.
bool flush_file(std::FILE* file);

struct FileHandle;

enum class SeekOrigin : std::uint8_t { begin, current, end };

// What a format reader needs of a file, so that it can also read from elsewhere.
struct FileOps {
  void* context = nullptr;  // handed to every operation
  FileHandle* (*open)(void* context, const char* path, const char* mode) = nullptr;
  std::size_t (*read)(void* context, FileHandle*, void* buffer, std::size_t size, std::size_t count) = nullptr;
  std::size_t (*write)(void* context, FileHandle*, const void* buffer, std::size_t size, std::size_t count) = nullptr;
  std::int64_t (*tell)(void* context, FileHandle*) = nullptr;                          // negative on failure
  int (*seek)(void* context, FileHandle*, std::int64_t offset, SeekOrigin) = nullptr;  // 0 on success
  void (*close)(void* context, FileHandle*) = nullptr;                                 // null is ignored
};

FileOps stdio_files();

// Renames a file or folder on the same volume, and never replaces anything.
std::error_code rename_exclusively(const std::filesystem::path& from, const std::filesystem::path& to);

// Both return when it is on the disk to stay: all that was written to it, which may take long, or only what the
// folder's entries are named.
void flush_to_storage(const std::filesystem::path& folder);
void flush_names(const std::filesystem::path& folder);

bool long_paths_turned_off();
std::size_t longest_path();  // in characters

// The first `limit` bytes of a small system file; nothing when it is empty or unreadable.
std::optional<std::string> file_start(const std::filesystem::path& path, std::size_t limit);

}  // namespace zq::platform
