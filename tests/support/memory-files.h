// Memory files: the game's files as a map of texts, for readers of definitions.
#pragma once

#include <cstdlib>
#include <cstring>
#include <map>
#include <string>

#include "base/ascii.h"
#include "data/definitions/files.h"

namespace zq::test {

// Serves file contents from a map instead of a disk, through a table of callbacks. add fills the
// map, and the callbacks from files find their way back to this object through the context
// pointer, so it must outlive the table and stay where it is. Both sides pass paths through key,
// so a lookup ignores case and the kind of slash.
struct MemoryFiles {
  std::map<std::string, std::string> texts;  // by path in lower case with slashes

  MemoryFiles& add(std::string_view path, std::string text) {
    texts[key(path)] = std::move(text);
    return *this;
  }

  data::defs::Files files() {
    data::defs::Files files;
    files.context = this;
    files.read = [](void* context, const char* path, u8** bytes, u32* size, bool* from_archive) {
      const auto& texts = static_cast<MemoryFiles*>(context)->texts;
      const auto found = texts.find(key(path));
      if (found == texts.end()) return false;
      *size = static_cast<u32>(found->second.size());
      *bytes = static_cast<u8*>(std::malloc(*size + 1));
      std::memcpy(*bytes, found->second.data(), *size);
      *from_archive = false;
      return true;
    };
    files.release = [](void*, u8* bytes) { std::free(bytes); };
    files.exists = [](void* context, const char* path) {
      return static_cast<MemoryFiles*>(context)->texts.contains(key(path));
    };
    files.list = [](void* context, const char* directory, const char* extension,
                    void (*found)(void* user, const char* name), void* user) {
      const std::string folder = key(directory) + "/", end = "." + base::lower(extension);
      for (const auto& [path, text] : static_cast<MemoryFiles*>(context)->texts) {
        // Direct children only: in folder "data/", "data/a.txt" passes, while "data/sub/a.txt" has
        // a further slash and does not.
        if (path.starts_with(folder) && path.ends_with(end) && path.find('/', folder.size()) == path.npos) {
          found(user, path.substr(folder.size()).c_str());
        }
      }
    };
    return files;
  }

 private:
  static std::string key(std::string_view path) {
    std::string result = base::lower(path);
    for (char& c : result) {
      if (c == '\\') c = '/';
    }
    return result;
  }
};

}  // namespace zq::test
