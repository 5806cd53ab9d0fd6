// The half of "safe paths" that asks a POSIX system.
#ifndef _WIN32
#include <dirent.h>
#include <fcntl.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <memory>

#include "content/files/private-files.h"
#include "content/files/safe-paths.h"

namespace kry::content::files {
namespace {

namespace fs = std::filesystem;

// No rights for group and others from the first moment on; the umask can only take more away.
constexpr mode_t owner_file = 0600, owner_directory = 0700;

void require_component(const std::string& name) {
  if (!is_component(name)) throw std::runtime_error("Unsafe import path component");
}

struct stat status_of(const Descriptor& entry) {
  struct stat status;
  if (fstat(entry.handle(), &status) != 0) throw failure("Cannot inspect import handle", errno);
  return status;
}

// The drivers of such disks may count a file's short name as a link of its own.
bool counts_short_names(const Descriptor& entry) {
  constexpr long ntfs_magic = 0x5346544E, ntfs3_magic = 0x7366746E;
  struct statfs disk;
  // If the disk can't be asked, the answer is false and the stricter rule of one link applies.
  return fstatfs(entry.handle(), &disk) == 0 &&
         (disk.f_type == FUSE_SUPER_MAGIC || disk.f_type == ntfs_magic || disk.f_type == ntfs3_magic);
}

// `opened`: the file or its folder. What is written to may have no second name on any disk.
bool plain_file(const struct stat& status, const Descriptor& opened) {
  // A folder held with O_PATH reports as read-only, so `kind_at` lets a file with two links pass
  // on such a disk. If `file_at` then opens it for writing, `checked_size` looks at the file's own
  // flags and refuses it.
  const bool only_read = (fcntl(opened.handle(), F_GETFL) & O_ACCMODE) == O_RDONLY;
  return S_ISREG(status.st_mode) && (status.st_nlink == 1 || (only_read && counts_short_names(opened)));
}

Descriptor open_root() {
  Descriptor root{open("/", O_PATH | O_DIRECTORY | O_CLOEXEC)};
  if (!root) throw failure("Cannot open import drive root", errno);
  return root;
}

}  // namespace

Descriptor::~Descriptor() {
  // After a move the handle is -1 and nothing is closed. Move assignment swaps, so the replaced
  // handle is closed by the other object.
  if (handle_ >= 0) close(handle_);
}

std::runtime_error failure(const std::string& what, int error_number) {
  return std::runtime_error(what + ": " + std::generic_category().message(error_number));
}

std::runtime_error refused_entry() {
  return std::runtime_error(
      "Import paths must be regular files or directories without reparse points or file hard links");
}

bool is_component(const std::string& name) {
  // The length 2 is needed because the zero byte is one of the characters looked for; without it
  // the list would end after "/".
  return !name.empty() && name != "." && name != ".." && name.find_first_of("/\0", 0, 2) == name.npos;
}

EntryKind kind_at(const Descriptor& directory, const std::string& name) {
  require_component(name);
  struct stat status;
  if (fstatat(directory.handle(), name.c_str(), &status, AT_SYMLINK_NOFOLLOW) != 0) {
    // Kept at once, since the calls below can change `errno`.
    const int error = errno;
    if (error == ENOENT) return EntryKind::missing;
    std::error_code unknown;
    // Serves the message only: the link in /proc gives the path of the open folder. If it can't be
    // read, `folder` is empty and the message has the name alone.
    const fs::path folder = fs::read_symlink("/proc/self/fd/" + std::to_string(directory.handle()), unknown);
    throw failure("Cannot inspect import path " + (folder / name).string(), error);
  }
  if (S_ISLNK(status.st_mode)) return EntryKind::link;
  if (S_ISDIR(status.st_mode)) return EntryKind::directory;
  if (!plain_file(status, directory)) throw refused_entry();
  return EntryKind::file;
}

std::vector<std::string> names_in(const Descriptor& directory) {
  // A handle opened with O_PATH can't be listed, so the folder is opened again through itself. The
  // new handle also starts its listing from the beginning.
  const int handle = openat(directory.handle(), ".", O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  const std::unique_ptr<DIR, int (*)(DIR*)> listing{handle < 0 ? nullptr : fdopendir(handle), closedir};
  if (!listing) {
    const int error = errno;
    // `listing` takes the handle over only when `fdopendir` succeeds; otherwise this closes it as
    // the exception leaves, or does nothing for -1.
    const Descriptor unused{handle};
    throw failure("Cannot list import directory", error);
  }
  std::vector<std::string> names;
  for (;;) {
    // `readdir` returns null both at the end and on an error, and leaves `errno` alone at the end,
    // so it must be 0 before each call.
    errno = 0;
    const dirent* entry = readdir(listing.get());
    if (!entry && errno != 0) throw failure("Cannot list import directory", errno);
    if (!entry) break;
    if (const std::string name = entry->d_name; name != "." && name != "..") names.push_back(name);
  }
  std::ranges::sort(names);
  return names;
}

Descriptor relative_open(const Descriptor& directory, const std::string& name, int flags) {
  require_component(name);
  // `owner_file` has an effect only when `flags` create the file. O_NOFOLLOW concerns the last
  // name of a path, which is enough here because there is just one.
  return Descriptor{openat(directory.handle(), name.c_str(), flags | O_NOFOLLOW | O_CLOEXEC, owner_file)};
}

Descriptor file_at(const Descriptor& directory, const std::string& name, int flags, const std::string& what) {
  // Looked at before, since opening a device does things, and after, since it may have been exchanged.
  const EntryKind kind = kind_at(directory, name);
  if (kind == EntryKind::link) throw refused_entry();
  if (kind == EntryKind::directory) throw failure(what, EISDIR);
  Descriptor file = relative_open(directory, name, flags | O_NONBLOCK | O_NOCTTY);
  if (!file) throw failure(what, errno);
  checked_size(file);
  return file;
}

zq::u64 checked_size(const Descriptor& file) {
  const struct stat status = status_of(file);
  if (!plain_file(status, file)) throw refused_entry();
  return static_cast<zq::u64>(status.st_size);
}

Descriptor directory_at(const Descriptor& directory, const std::string& name, bool create) {
  const std::string what = "Cannot open safe import directory " + name;
  if (create && kind_at(directory, name) == EntryKind::missing) {
    // If the folder appeared after the look above, EEXIST is no failure; whatever has the name now
    // is checked below.
    if (mkdirat(directory.handle(), name.c_str(), owner_directory) != 0 && errno != EEXIST) throw failure(what, errno);
    sync(directory);
  }
  Descriptor opened = relative_open(directory, name, O_PATH);  // a link is opened as itself
  if (!opened) throw failure(what, errno);
  // The kind is read from the open entry and not from its name, which could lead elsewhere by now.
  const mode_t mode = status_of(opened).st_mode;
  if (S_ISLNK(mode)) throw refused_entry();
  if (!S_ISDIR(mode)) throw failure(what, ENOTDIR);
  return opened;
}

Descriptor open_directory(const fs::path& path, bool create) {
  Descriptor directory = open_root();
  // For "/a/b" this opens "a" from the root and "b" from the handle of "a", so renaming a folder
  // that was passed doesn't redirect the walk.
  for (const fs::path& name : normal_path(path).relative_path()) directory = directory_at(directory, name, create);
  return directory;
}

fs::path normal_path(const fs::path& path) {
  // ".." is resolved in the text, before any folder is looked at: "/a/b/../c/" becomes "/a/c/",
  // and then "/a/c".
  const fs::path normal = fs::absolute(path).lexically_normal();
  return normal.has_filename() ? normal : normal.parent_path();
}

fs::path canonical_path(const fs::path& path, bool allow_missing) {
  const fs::path normal = normal_path(path);
  Descriptor directory = open_root();
  for (const fs::path& name : normal.relative_path()) {
    if (!directory) throw std::runtime_error("Import path traverses a non-directory");
    const EntryKind kind = kind_at(directory, name);
    // Nothing can lie beneath a missing folder, so the rest of the path needs no look.
    if (kind == EntryKind::missing && allow_missing) break;
    if (kind == EntryKind::missing) throw failure("Cannot resolve safe import path", ENOENT);
    // A file leaves no folder to go on from: as the last name it is fine, but one more name throws
    // above. A link goes to `directory_at`, which refuses it.
    directory = kind == EntryKind::file ? Descriptor{} : directory_at(directory, name, false);
  }
  return normal;
}

}  // namespace kry::content::files
#endif
