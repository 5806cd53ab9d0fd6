// What the tests of the workbench share.
#pragma once

#include <gmock/gmock.h>

#include "support/places.h"
#include "workbench/controller.h"

namespace kry::workbench {

namespace fs = std::filesystem;
namespace test = zq::test;
using testing::HasSubstr;

inline fs::path content_folder() { return test::program_folder() / "Content"; }
inline fs::path visuals_folder() { return test::program_folder() / "fixture-visuals"; }
inline fs::path trial_pack(const char* name) { return test::program_folder() / "fixture-trials" / name; }

inline Controller showing(const char* key, const fs::path& visuals = visuals_folder()) {
  Controller controller;
  std::string error;
  // The error text becomes the exception, so a fixture that can't be loaded ends the test with its
  // reason.
  if (!controller.open(content_folder(), visuals, error) || !controller.select(key, error))
    throw std::runtime_error(error);
  // Each caller gets a controller of its own and may change it freely.
  return controller;
}

// The controller must have a unit. When no situation has this function the result is the number of
// situations, which is no valid index.
inline std::size_t situation_of(const Controller& controller, ScriptFunction function) {
  const auto& all = controller.unit->situations;
  return static_cast<std::size_t>(std::ranges::find(all, function, &Situation::function) - all.begin());
}

}  // namespace kry::workbench
