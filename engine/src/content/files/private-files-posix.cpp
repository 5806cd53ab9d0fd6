// The half of "private files" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <limits>

#include "content/content-names.h"
#include "content/files/private-files.h"

namespace kry::content::files {
namespace {

using zq::u64;
using zq::u8;

// `u64` reaches further than the signed `off_t`, and a cast without this check could turn a large
// offset negative.
off_t checked_offset(u64 offset) {
  if (offset > static_cast<u64>(std::numeric_limits<off_t>::max())) {
    throw std::runtime_error("Import offset exceeds file bounds");
  }
  return static_cast<off_t>(offset);
}

// Device and inode together identify a file, so this tells whether the name still leads to the
// open one. A link put in its place is compared as itself.
bool has_name(const Descriptor& file, const Descriptor& directory, const std::string& name) {
  struct stat held, named;
  return fstat(file.handle(), &held) == 0 &&
         fstatat(directory.handle(), name.c_str(), &named, AT_SYMLINK_NOFOLLOW) == 0 && held.st_dev == named.st_dev &&
         held.st_ino == named.st_ino;
}

// Returns 0 or the error number, and leaves it to the caller to throw.
int rename_exclusively(const Descriptor& from, const std::string& old_name, const Descriptor& to,
                       const std::string& name) {
  if (renameat2(from.handle(), old_name.c_str(), to.handle(), name.c_str(), RENAME_NOREPLACE) == 0) return 0;
  if (errno != EINVAL && errno != ENOSYS) return errno;
  // Some file systems don't know that request. The lock keeps other imports from coming between the two steps.
  if (kind_at(to, name) != EntryKind::missing) return EEXIST;
  // A plain rename replaces what is there without a word, hence the look before it.
  return renameat(from.handle(), old_name.c_str(), to.handle(), name.c_str()) == 0 ? 0 : errno;
}

}  // namespace

Descriptor lock(const Descriptor& directory) {
  const std::string what = "Another import is active, or the import lock is unavailable";
  Descriptor file = file_at(directory, "lock", O_RDWR | O_CREAT, what);
  // This lock belongs to the open file and not to the process, so a second open in the same
  // process is refused as well. It fails at once instead of waiting, and ends when the descriptor
  // is closed or the process dies, so a "lock" file left behind blocks nobody.
  if (flock(file.handle(), LOCK_EX | LOCK_NB) != 0) throw failure(what, errno);
  return file;
}

Descriptor duplicate(const Descriptor& entry) {
  Descriptor second{fcntl(entry.handle(), F_DUPFD_CLOEXEC, 0)};
  if (!second) throw failure("Cannot retain import directory", errno);
  return second;
}

Descriptor open_source(const std::filesystem::path& path) {
  const std::filesystem::path normal = normal_path(path);
  return file_at(open_directory(normal.parent_path(), false), normal.filename(), O_RDONLY,
                 "Cannot open source " + path_text(path));
}

Descriptor open_existing(const Descriptor& directory, const std::string& name) {
  // Just a missing name gives an empty result; a link or a folder under that name throws in
  // `file_at`.
  if (kind_at(directory, name) == EntryKind::missing) return Descriptor{};
  return file_at(directory, name, O_RDONLY, "Cannot verify existing destination " + name);
}

u64 read_at(const Descriptor& file, u64 offset, std::span<u8> buffer) {
  u64 done = 0;
  // Short and interrupted reads go round again. In a file of 10 bytes, a buffer of 16 at offset 4
  // gets 6 bytes, the next read gives 0, and the result is 6.
  while (done < buffer.size()) {
    const ssize_t count =
        pread(file.handle(), buffer.data() + done, buffer.size() - done, checked_offset(offset + done));
    if (count == 0) break;
    if (count < 0 && errno != EINTR) throw failure("Cannot read import data", errno);
    if (count > 0) done += static_cast<u64>(count);
  }
  return done;
}

void sync(const Descriptor& entry) {
  // Folders are held only as places, and must be opened for this. Not every file system can flush them.
  const Descriptor folder{openat(entry.handle(), ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC)};
  // For a file, opening "." fails and its own descriptor is flushed. EINVAL is let pass for
  // folders only; for a file it means that the bytes may not be on the disk.
  if (fsync((folder ? folder : entry).handle()) != 0 && !(folder && errno == EINVAL)) {
    throw failure("Cannot synchronize imported data", errno);
  }
}

// Opened without O_EXCL or O_TRUNC, so bytes that are there stay for resuming. `file_` is opened
// from `name_`, which must therefore be declared before it.
PartialFile::PartialFile(const Descriptor& directory, std::string name)
    : directory_(directory),
      name_(std::move(name)),
      file_(file_at(directory, name_, O_RDWR | O_CREAT, "Cannot open private partial import")) {}

void PartialFile::reset() {
  if (ftruncate(file_.handle(), 0) != 0) throw failure("Cannot reset damaged partial import", errno);
}

void PartialFile::write_all(u64 offset, std::span<const u8> bytes) {
  for (u64 done = 0; done < bytes.size();) {
    const ssize_t count =
        pwrite(file_.handle(), bytes.data() + done, bytes.size() - done, checked_offset(offset + done));
    if (count < 0 && errno == EINTR) continue;
    // A count of 0 sets no `errno`, so it is reported as a full disk; going round again might
    // never end.
    if (count <= 0) throw failure("Cannot write imported data", count == 0 ? ENOSPC : errno);
    done += static_cast<u64>(count);
  }
}

void PartialFile::publish(const Descriptor& directory, const std::string& name) {
  if (!safe_component(name)) throw std::runtime_error("Unsafe import publication name");
  // Called for its check alone: it throws if the file gained a second name or lost its last one
  // since it was opened.
  checked_size(file_);
  if (!has_name(file_, directory_, name_)) throw refused_entry();  // renaming goes by names, not by open files
  if (const int error = rename_exclusively(directory_, name_, directory, name)) {
    throw failure("Cannot publish imported file without replacing existing data", error);
  }
  // Flushes the new name but not the file's bytes, which the caller must have synced before. If
  // this throws, the file already has its new name.
  sync(directory);
}

void PartialFile::discard() {
  if (has_name(file_, directory_, name_)) unlinkat(directory_.handle(), name_.c_str(), 0);
}

}  // namespace kry::content::files
#endif
