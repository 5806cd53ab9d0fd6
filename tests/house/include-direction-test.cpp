// The folders of engine/src are floors of a house: each stands on those below it. `app` has wings.
#include <gtest/gtest.h>

#include <algorithm>
#include <fstream>
#include <string>
#include <vector>

#include "support/places.h"

namespace {

// The order is the rule: a floor may include itself and those before it. So sim may include data,
// but not view.
const std::vector<std::string> floors = {"base",  "platform", "assets",  "formats",  "content", "data",    "sim",
                                         "saves", "view",     "present", "audio",    "media",   "netgame", "network",
                                         "ui",    "control",  "render",  "director", "app",     "checks"};

struct Include {
  std::string from, header;  // both below engine/src
};

std::vector<Include> all_includes() {
  const auto root = zq::test::source_folder() / "engine" / "src";
  std::vector<Include> includes;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
    const std::string from = entry.path().lexically_relative(root).generic_string();
    if (!from.ends_with(".h") && !from.ends_with(".cpp")) continue;
    std::ifstream text{entry.path()};
    // The opening up to the quote has ten characters, so #include "sim/world.h" yields
    // sim/world.h. Includes in angle brackets are passed over.
    for (std::string line; std::getline(text, line);)
      if (line.starts_with("#include \"")) includes.push_back({from, line.substr(10, line.find('"', 10) - 10)});
  }
  // Without this, a wrong folder would let the tests below pass on an empty list.
  EXPECT_FALSE(includes.empty());
  return includes;
}

// Gives the end of floors for a path whose first folder is not listed.
auto floor_of(const std::string& path) { return std::ranges::find(floors, path.substr(0, path.find('/'))); }

}  // namespace

TEST(House, IncludesOnlyGoDown) {
  for (const auto& [from, header] : all_includes()) {
    // Must come first: an unknown floor is the end of the list, and every header would count as
    // lying below it.
    ASSERT_NE(floor_of(from), floors.end()) << from << " stands on no known floor";
    // Headers from no known floor, such as those of libraries, are let through.
    EXPECT_TRUE(floor_of(header) == floors.end() || floor_of(header) <= floor_of(from))
        << from << " includes " << header;
  }
}

TEST(House, TheCoreKnowsNoOtherWing) {
  for (const auto& [from, header] : all_includes())
    EXPECT_FALSE(from.starts_with("app/core/") && header.starts_with("app/") && !header.starts_with("app/core/"))
        << from << " includes " << header;
}

// Sources outside app are not looked at here; the floors below it are held back by
// IncludesOnlyGoDown.
TEST(House, NoWingKnowsTheProgram) {
  for (const auto& [from, header] : all_includes())
    EXPECT_FALSE(header.starts_with("app/program/") && from.starts_with("app/") && !from.starts_with("app/program/"))
        << from << " includes " << header;
}
