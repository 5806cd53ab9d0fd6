// Small game: the fixture game's definitions, units and maps, as a match wants them without a program around it.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "assets/store/asset-store.h"
#include "sim/match-fixture.h"
#include "support/all-definitions.h"

namespace zq::test {

class SmallGame {
 public:
  SmallGame();

  // All kinds of unit, numbered as the catalogue numbers them, on the bare ground of that map.
  MatchSetup setup(const std::string& map) const;
  // The same with features, wrecks, ore, sight masks and what weapons do to single kinds.
  MatchSetup whole_setup(const std::string& map) const;
  u16 type(std::string_view name) const;  // 0 for none
  std::string text(const std::string& path) const;

  AssetStore store;
  AllDefinitions definitions;

 private:
  FixtureKind kind(const UnitDef& record) const;
  std::vector<u8> bytes(const std::string& path) const;
};

// Read once for all tests of a program.
const SmallGame& small_game();

}  // namespace zq::test
