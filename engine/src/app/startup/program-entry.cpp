#include "app/startup/program-entry.h"

#include <cstdio>
#include <exception>
#include <filesystem>

#include "app/runtime/runtime.h"
#include "assets/store/asset-store.h"

namespace zq::app {

int program_entry(int, char**) {
  try {
    AssetStore assets{std::filesystem::current_path(), 100000};
    Runtime runtime{Options{}, assets, Extension{}, nullptr, nullptr, nullptr};
    return runtime.run();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "zaqmire: %s\n", error.what());
    return 1;
  }
}

}  // namespace zq::app
