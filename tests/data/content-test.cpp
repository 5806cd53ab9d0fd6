// The small game beside the programs, loaded as a match loads it.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "data/asset-files.h"
#include "data/definitions/unit-definitions.h"
#include "data/text-keys.h"
#include "support/all-definitions.h"
#include "support/places.h"

namespace zq::data::defs {

using ::testing::IsEmpty;

// Loads all definitions of the fixture game from its folder and archive, then checks that what
// they refer to exists. Faults are gathered as text and compared once at the end, so a single run
// names every broken unit and side.
TEST(Content, EveryDefinitionLoadsAndFindsWhatItNames) {
  AssetStore store{test::program_folder() / "Content", 10'000};
  store.mount(test::program_folder() / "Content" / "content.hpi");
  const test::AllDefinitions game{store};

  ASSERT_GT(game.units.count, 20u);
  std::vector<std::string> faults;
  // Id 0 means "no such unit", so the records start at 1. The checks on build lists and commanders
  // below rely on the same rule.
  for (u32 i = 1; i < game.units.count; ++i) {
    const UnitDef& unit = game.units.records[i];
    const std::string name = unit.unit_name;
    const auto metadata = unit_definitions::resolve_runtime_metadata(unit, game.classes, game.units, {});
    if (!metadata.metadata) faults.push_back(name + ": " + metadata.reason);
    if (!unit.max_damage) faults.push_back(name + " has no hit points");
    if (!(unit.unit_flags & unit_flag_available)) faults.push_back(name + " is not in the catalogue");
    // A kamikaze unit may attack without a weapon, so it is exempt.
    if ((unit.ability_flags & unit_ability_attack) && !(unit.unit_flags & unit_flag_has_weapons) &&
        !(unit.unit_flags & unit_flag_kamikaze)) {
      faults.push_back(name + " attacks without a weapon");
    }
    for (const u16 built : unit_def_build_ids(game.units, unit)) {
      if (!built) faults.push_back(name + " builds what isn't there");
    }
  }
  for (u32 i = 0; i < game.sides.count; ++i) {
    // The commander is named by key, and a key that matches no unit resolves to 0.
    if (!unit_defs_type_id(game.units.records.data(), game.units.count, game.sides.sides[i].commander)) {
      faults.push_back(std::string(game.sides.sides[i].name) + " has no commander");
    }
  }
  EXPECT_THAT(faults, IsEmpty());
  EXPECT_EQ(game.sides.count, 2u);
  EXPECT_GT(game.features.size(), 0u) << "corpses";
}

// Tries both sides of the limit: 16 << 20 is 16777216 bytes and must be read whole, while one byte
// more must be refused. Each file is named after its size.
TEST(AssetFiles, HaveAtMostSixteenMebibytes) {
  const test::TemporaryFolder folder;
  for (const u32 size : {u32{16} << 20, (u32{16} << 20) + 1}) {
    const std::string name = std::to_string(size);
    // Creates the empty file, which must exist before it can be resized. Resizing sets the length
    // without the test having to write 16 MiB.
    std::ofstream{folder.path() / name};
    std::filesystem::resize_file(folder.path() / name, size);
  }
  const AssetStore store{folder.path(), 10};
  const Files files = asset_files(store);
  u8* bytes = nullptr;
  u32 size = 0;
  bool from_archive = false;
  EXPECT_FALSE(files.read(files.context, "16777217", &bytes, &size, &from_archive));
  ASSERT_TRUE(files.read(files.context, "16777216", &bytes, &size, &from_archive));
  EXPECT_EQ(size, 16777216u);
  // A successful read hands out a buffer that must go back through the same hooks. The refused
  // read above leaves nothing to release.
  files.release(files.context, bytes);
}

}  // namespace zq::data::defs
