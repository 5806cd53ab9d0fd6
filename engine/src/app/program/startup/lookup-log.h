// Lookup log: files that tell which of its data the game asks for, and where each was found.
#pragma once

#include <filesystem>
#include <fstream>

#include "assets/store/asset-store.h"
#include "base/threads.h"

namespace zq::app {

class LookupLog {
 public:
  // An empty path leaves that file out. Throws when one can't be written.
  LookupLog(const std::filesystem::path& lookups, const std::filesystem::path& resources);
  LookupLog(const LookupLog&) = delete;
  LookupLog& operator=(const LookupLog&) = delete;

  LookupObserver observer();  // from any thread; the log must outlive it

 private:
  template <class... Parts>
  void write(std::ofstream& stream, const Parts&... parts);

  base::threads::Mutex mutex_;
  std::ofstream lookups_, resources_;
};

}  // namespace zq::app
