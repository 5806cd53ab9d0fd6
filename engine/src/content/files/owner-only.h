// Owner-only folders: places for what no other user may read or exchange, such as tokens and the control socket.
// A folder or file that fails a check is refused, never repaired. Nothing here throws for a refused entry.
#pragma once

#include <optional>
#include <string_view>

#include "content/files/safe-paths.h"

namespace kry::content::files {

// The path is absolute and lexically normal, and no link lies on it. Each folder on it belongs to the user or to root,
// and not everybody can exchange what it holds.
bool safe_directory_chain(const std::filesystem::path& path);

// It belongs to the user and gives group and others no right. A file must also be a plain one with a single name.
bool owner_only(const Descriptor& entry);

enum class FolderRefusal : zq::u8 {
  unsafe_way,  // see `safe_directory_chain`; also a folder that is missing and was not to be created
  not_created,
  not_private,  // another's, open to others, or no folder
};

// Every `name` is one component.
class PrivateFolder {
 public:
  // `create` makes the last folder of the path only.
  static std::optional<PrivateFolder> open(const std::filesystem::path& path, bool create,
                                           FolderRefusal* refusal = nullptr);

  const Descriptor& descriptor() const { return folder_; }
  std::vector<std::string> names() const;      // sorted; none when they can't be read
  bool unused(const std::string& name) const;  // false too when that can't be told

  Descriptor create_file(const std::string& name) const;  // for writing; none when the name is taken
  Descriptor open_file(const std::string& name) const;    // for reading; none unless it is `owner_only`
  // The file appears whole or not at all, and replaces nothing. It grows under `name` with ".tmp" appended.
  bool publish(const std::string& name, std::string_view text) const;
  void remove(const std::string& name) const;

 private:
  explicit PrivateFolder(Descriptor folder) : folder_(std::move(folder)) {}

  Descriptor folder_;
};

bool write_whole(const Descriptor& file, std::string_view text);  // and flushes it to the disk
// Nothing unless the file holds 1 to `most_bytes`.
std::optional<std::string> read_whole(const Descriptor& file, zq::u64 most_bytes);

}  // namespace kry::content::files
