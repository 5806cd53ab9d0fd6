// Private files: a file of an import grows under a name of its own, and is published without replacing anything.
#pragma once

#include <span>

#include "content/files/safe-paths.h"

namespace kry::content::files {

// Keeps all other imports out, of this process too, while it lives. The file "lock" stays.
Descriptor lock(const Descriptor& directory);

Descriptor duplicate(const Descriptor& entry);
Descriptor open_source(const std::filesystem::path& path);
Descriptor open_existing(const Descriptor& directory, const std::string& name);  // none when the name is free

zq::u64 read_at(const Descriptor& file, zq::u64 offset, std::span<zq::u8> buffer);  // less only at the end
void sync(const Descriptor& entry);  // a file's bytes, or a folder's names

// What an earlier import left under that name is kept, to be resumed. Only the holder of the lock may open one.
class PartialFile {
 public:
  PartialFile(const Descriptor& directory, std::string name);  // which must outlive it

  const Descriptor& file() const { return file_; }
  void reset();  // to no bytes
  void write_all(zq::u64 offset, std::span<const zq::u8> bytes);
  // This very file gets the name, unless that is taken.
  void publish(const Descriptor& directory, const std::string& name);
  void discard();  // unless it was published

 private:
  const Descriptor& directory_;
  std::string name_;
  Descriptor file_;
};

}  // namespace kry::content::files
