// The half of "owner only" that asks a POSIX system.
#ifndef _WIN32
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "content/files/owner-only.h"

namespace kry::content::files {
namespace {

namespace fs = std::filesystem;

// A path with "..", "." or a doubled separator differs from its normal form, and is refused rather
// than rewritten. A zero byte would cut the path short once it is passed on as a C string.
bool is_normal(const fs::path& path) {
  return path.is_absolute() && path.native() == path.lexically_normal().native() &&
         path.native().find('\0') == std::string::npos;
}

// "/home/me/" ends in an empty name, which a walk would try to open; this makes it "/home/me". The
// root stays the root.
fs::path without_last_separator(const fs::path& path) { return path.has_filename() ? path : path.parent_path(); }

// In a sticky folder, such as /tmp, everybody may create entries but only their owner may remove or rename them.
// The user's group may write, which is how many systems make folders.
bool trusted_folder(const Descriptor& folder) {
  struct stat status;
  if (fstat(folder.handle(), &status) != 0 || !S_ISDIR(status.st_mode)) return false;
  if (status.st_uid != 0 && status.st_uid != geteuid()) return false;
  // Mode 0775 passes, 0777 doesn't, and 01777 passes for its sticky bit.
  return !(status.st_mode & S_IWOTH) || (status.st_mode & S_ISVTX);
}

// Each folder is checked before a name is looked up in it, and the last one after the loop. A link
// on the way fails to open as a folder, and the empty descriptor that this leaves fails `fstat` in
// the next check, so one empty result covers all these cases.
Descriptor walk_to(const fs::path& path) {
  if (!is_normal(path)) return Descriptor{};
  Descriptor folder{open("/", O_PATH | O_DIRECTORY | O_CLOEXEC)};
  for (const fs::path& name : without_last_separator(path).relative_path()) {
    if (!trusted_folder(folder)) return Descriptor{};
    folder = relative_open(folder, name, O_PATH | O_DIRECTORY);
  }
  return trusted_folder(folder) ? std::move(folder) : Descriptor{};
}

bool is_owner_only_file(const struct stat& status) {
  // Modes 0600 and 0400 pass, 0640 doesn't. A second name is refused because the file could also
  // be reached through another folder, with other rights.
  return S_ISREG(status.st_mode) && status.st_nlink == 1 && status.st_uid == geteuid() &&
         !(status.st_mode & (S_IRWXG | S_IRWXO));
}

bool is_owner_only_file(const Descriptor& file) {
  struct stat status;
  return fstat(file.handle(), &status) == 0 && is_owner_only_file(status);
}

// Some file systems can't be asked to rename without replacing; a second name can't replace anything either.
bool rename_to_free_name(int folder, const char* from, const char* to) {
  if (renameat2(folder, from, folder, to, RENAME_NOREPLACE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) return false;
  // Unlike a plain rename, this fails when `to` exists. Until the old name is removed the file has
  // two links, and `open_file` refuses it for that time.
  if (linkat(folder, from, folder, to, 0) != 0) return false;
  unlinkat(folder, from, 0);
  return true;
}

}  // namespace

// Not called by the engine.
bool safe_directory_chain(const fs::path& path) { return static_cast<bool>(walk_to(path)); }

bool owner_only(const Descriptor& entry) {
  struct stat status;
  if (fstat(entry.handle(), &status) != 0) return false;
  // The link count is asked of files only, since a folder's count can grow with its subfolders.
  if (!S_ISDIR(status.st_mode)) return is_owner_only_file(status);
  return status.st_uid == geteuid() && !(status.st_mode & (S_IRWXG | S_IRWXO));
}

std::optional<PrivateFolder> PrivateFolder::open(const fs::path& path, bool create, FolderRefusal* refusal) {
  const auto refuse = [&](FolderRefusal why) {
    if (refusal) *refusal = why;
    return std::nullopt;
  };
  if (!is_normal(path)) return refuse(FolderRefusal::unsafe_way);
  const fs::path whole = without_last_separator(path);
  if (!whole.has_filename()) return refuse(FolderRefusal::not_private);  // the root
  const Descriptor parent = walk_to(whole.parent_path());
  if (!parent) return refuse(FolderRefusal::unsafe_way);
  const std::string name = whole.filename();
  // A folder that exists already is no error here, but has to pass the same checks below as a new
  // one.
  if (create && mkdirat(parent.handle(), name.c_str(), S_IRWXU) != 0 && errno != EEXIST) {
    return refuse(FolderRefusal::not_created);
  }
  Descriptor folder = relative_open(parent, name, O_PATH | O_DIRECTORY);
  // With `create` the name was just made or found, so a failure counts against what it is;
  // without, it may simply be missing.
  if (!folder) return refuse(create ? FolderRefusal::not_private : FolderRefusal::unsafe_way);
  if (!owner_only(folder)) return refuse(FolderRefusal::not_private);
  return PrivateFolder{std::move(folder)};
}

std::vector<std::string> PrivateFolder::names() const {
  try {
    return names_in(folder_);
  } catch (const std::runtime_error&) {
    return {};
  }
}

bool PrivateFolder::unused(const std::string& name) const {
  struct stat status;
  // Just ENOENT counts as unused. A link that leads nowhere still takes its name, because it isn't
  // followed.
  return is_component(name) && fstatat(folder_.handle(), name.c_str(), &status, AT_SYMLINK_NOFOLLOW) != 0 &&
         errno == ENOENT;
}

Descriptor PrivateFolder::create_file(const std::string& name) const {
  if (!is_component(name)) return Descriptor{};
  Descriptor file = relative_open(folder_, name, O_WRONLY | O_CREAT | O_EXCL);
  // When the open failed, nothing was created, so nothing may be removed: the name can belong to
  // an earlier file.
  if (!file || is_owner_only_file(file)) return file;
  remove(name);  // a file system that knows no rights
  return Descriptor{};
}

Descriptor PrivateFolder::open_file(const std::string& name) const {
  // Looked at before, since opening a device does things, and after, since it may have been exchanged.
  struct stat status;
  if (!is_component(name) || fstatat(folder_.handle(), name.c_str(), &status, AT_SYMLINK_NOFOLLOW) != 0 ||
      !is_owner_only_file(status)) {
    return Descriptor{};
  }
  // O_NONBLOCK keeps the open from waiting on a pipe that was put there after the first look.
  Descriptor file = relative_open(folder_, name, O_RDONLY | O_NONBLOCK | O_NOCTTY);
  return is_owner_only_file(file) ? std::move(file) : Descriptor{};
}

bool PrivateFolder::publish(const std::string& name, std::string_view text) const {
  const std::string growing = name + ".tmp";
  // `name` is checked by itself, since "" and ".." would become valid components with ".tmp"
  // appended. When the ".tmp" name is taken this returns false and leaves that file alone.
  const Descriptor file = is_component(name) ? create_file(growing) : Descriptor{};
  if (!file) return false;
  if (write_whole(file, text) && rename_to_free_name(folder_.handle(), growing.c_str(), name.c_str())) return true;
  remove(growing);
  return false;
}

void PrivateFolder::remove(const std::string& name) const {
  if (is_component(name)) unlinkat(folder_.handle(), name.c_str(), 0);
}

bool write_whole(const Descriptor& file, std::string_view text) {
  while (!text.empty()) {
    // One call may take less than it was given: if 10 of 25 bytes are written, the next round
    // begins at byte 10.
    const ssize_t count = write(file.handle(), text.data(), text.size());
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    text.remove_prefix(static_cast<std::size_t>(count));
  }
  return fsync(file.handle()) == 0;
}

std::optional<std::string> read_whole(const Descriptor& file, zq::u64 most_bytes) {
  struct stat status;
  if (fstat(file.handle(), &status) != 0 || status.st_size < 1 || static_cast<zq::u64>(status.st_size) > most_bytes) {
    return std::nullopt;
  }
  std::string text(static_cast<std::size_t>(status.st_size), '\0');
  // A file that shrank since `fstat` gives a short count, and then nothing is returned rather than
  // a part.
  if (pread(file.handle(), text.data(), text.size(), 0) != status.st_size) return std::nullopt;
  return text;
}

}  // namespace kry::content::files
#endif
