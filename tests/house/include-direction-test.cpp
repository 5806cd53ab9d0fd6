// The folders of engine/src are floors of a house: each stands on those below it.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <string>
#include <vector>

#include "support/places.h"

namespace {

const std::vector<std::string> floors = {
    "base",    "platform", "assets",  "formats", "content", "data",     "sim", "present", "audio", "media",
    "netgame", "network",  "ui",      "control", "render",   "director", "app", "checks"};

// Includes that go upwards, and why they may. `header` ends in "/" where a whole folder is meant.
const struct {
  const char* from;
  const char* header;
  const char* reason;
} exceptions[] = {
    {"data/persist/", "sim/", "saved games are records of the simulation"},
    {"ui/", "app/frontend/screen-registry.h", "screens are told which program they stand in"},
};

bool allowed(const std::string& from, const std::string& header) {
  return std::any_of(std::begin(exceptions), std::end(exceptions), [&](const auto& e) {
    return from.starts_with(e.from) && header.starts_with(e.header);
  });
}

}  // namespace

TEST(House, IncludesOnlyGoDown) {
  const auto root = zq::test::source_folder() / "engine" / "src";
  int files = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
    const std::string from = std::filesystem::relative(entry.path(), root).generic_string();
    if (!from.ends_with(".h") && !from.ends_with(".cpp")) continue;
    ++files;
    const auto own = std::find(floors.begin(), floors.end(), from.substr(0, from.find('/')));
    ASSERT_NE(own, floors.end()) << from << " stands on no known floor";
    std::ifstream text{entry.path()};
    for (std::string line; std::getline(text, line);) {
      if (!line.starts_with("#include \"")) continue;
      const std::string header = line.substr(10, line.find('"', 10) - 10);
      const auto other = std::find(floors.begin(), floors.end(), header.substr(0, header.find('/')));
      if (other == floors.end()) continue;
      EXPECT_TRUE(other <= own || allowed(from, header)) << from << " includes " << header;
    }
  }
  EXPECT_GT(files, 0);
}
