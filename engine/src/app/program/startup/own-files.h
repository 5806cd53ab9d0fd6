// Own files: a self-check plays with preferences and folders that are made for it, so that the player's stay as they
// are.
#pragma once

#include <filesystem>

#include "app/core/options/options.h"

namespace zq::app {

// Lasts as long as the run. Whoever names a preferences file has the check's files beside it, and keeps them.
class OwnFiles {
 public:
  OwnFiles(Options& options, int argument_count, char** arguments);
  ~OwnFiles();
  OwnFiles(const OwnFiles&) = delete;
  OwnFiles& operator=(const OwnFiles&) = delete;

 private:
  std::filesystem::path folder_;  // empty when there is none
};

}  // namespace zq::app
