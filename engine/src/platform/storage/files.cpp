/*
 * Puts C streams behind `FileOps` and reads the start of small files. A `FileHandle` here is a
 * `std::FILE` under another type: `open` casts it one way and `stream` casts it back, so these
 * operations fit only handles that come from this `open`. Positions are 64-bit on both sides of
 * the platform switch, through `tell64` and `seek64`.
 */
#include "platform/storage/files.h"

namespace zq::platform {
namespace {

std::FILE* stream(FileHandle* handle) { return reinterpret_cast<std::FILE*>(handle); }

int c_origin(SeekOrigin origin) {
  switch (origin) {
    case SeekOrigin::begin:
      return SEEK_SET;
    case SeekOrigin::current:
      return SEEK_CUR;
    default:
      return SEEK_END;
  }
}

#ifdef _WIN32
std::int64_t tell64(std::FILE* file) { return _ftelli64(file); }
int seek64(std::FILE* file, std::int64_t offset, int origin) { return _fseeki64(file, offset, origin); }
#else
// A 32-bit off_t could not hold offsets from 2 GiB up, so such a build stops here.
static_assert(sizeof(off_t) == 8);
std::int64_t tell64(std::FILE* file) { return ftello(file); }
int seek64(std::FILE* file, std::int64_t offset, int origin) { return fseeko(file, offset, origin); }
#endif

}  // namespace

std::FILE* open_file(const char* path, const char* mode) { return open_file(std::filesystem::path{path}, mode); }

// Not called by the engine.
FileOps stdio_files() {
  FileOps ops;
  ops.open = [](void*, const char* path, const char* mode) {
    return reinterpret_cast<FileHandle*>(open_file(path, mode));
  };
  ops.read = [](void*, FileHandle* handle, void* buffer, std::size_t size, std::size_t count) {
    return std::fread(buffer, size, count, stream(handle));
  };
  ops.write = [](void*, FileHandle* handle, const void* buffer, std::size_t size, std::size_t count) {
    return std::fwrite(buffer, size, count, stream(handle));
  };
  ops.tell = [](void*, FileHandle* handle) { return tell64(stream(handle)); };
  ops.seek = [](void*, FileHandle* handle, std::int64_t offset, SeekOrigin origin) {
    return seek64(stream(handle), offset, c_origin(origin));
  };
  ops.close = [](void*, FileHandle* handle) {
    // fclose must not be given a null pointer.
    if (handle) std::fclose(stream(handle));
  };
  return ops;
}

std::optional<std::string> file_start(const std::filesystem::path& path, std::size_t limit) {
  std::FILE* file = open_file(path, "rb");
  if (!file) return std::nullopt;
  std::string text(limit, '\0');
  // The read decides the length, not the file's reported size, which is 0 for many files under
  // /proc.
  text.resize(std::fread(text.data(), 1, limit, file));
  std::fclose(file);
  if (text.empty()) return std::nullopt;
  return text;
}

}  // namespace zq::platform
