// The program that writes the fixture game.
#include <gtest/gtest.h>

#include "assets/store/asset-store.h"
#include "formats/pictures/png.h"
#include "support/command.h"
#include "support/places.h"

namespace zq::test {
namespace {

// The log is optional; with a null pointer only the outcome of the run is reported.
bool generate(const std::filesystem::path& folder, const std::string& options = "", std::string* log = nullptr) {
  return run((program_folder() / "fixture-game").string() + " " +
                 (source_folder() / "tools/fixture-game/content").string() + " " + folder.string() + " " + options,
             log);
}

}  // namespace

TEST(FixtureGenerator, WritesTheSameBytesEachTime) {
  const TemporaryFolder folder;
  std::string log;
  const auto game = folder / "game", built = program_folder() / "Content";
  const std::string more = "--import " + (folder / "import").string() + " --visuals " + (folder / "visuals").string();
  ASSERT_TRUE(generate(game, more, &log)) << log;
  int files = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(built)) {
    if (!entry.is_regular_file()) continue;
    const auto name = std::filesystem::relative(entry.path(), built);
    // Compared inside EXPECT_TRUE so that a failure prints the name of the file rather than bytes
    // of both.
    EXPECT_TRUE(read_file(entry.path()) == read_file(game / name)) << name;
    ++files;
  }
  // An empty folder would compare nothing and pass; the count rules that out.
  EXPECT_GE(files, 2);

  // What checks ask for beside the game.
  AssetStore parts{folder / "import" / "game", 1000};
  // The needed files are looked up across all three archives, so they must be mounted before the
  // loop below asks for sizes.
  for (const char* archive : {"brunma1.hpi", "rev31.gp3", "sordane1.hpi"})
    parts.mount(folder / "import" / "game" / archive);
  for (const char* needed :
       {"guis/mainmenu.gui", "palettes/palette.pal", "gamedata/sidedata.tdf", "gamedata/sound.tdf"})
    EXPECT_GT(parts.file_size(needed), 0u) << needed;
  const std::vector<u8> plate = read_file(folder / "visuals" / "main-menu.png");
  formats::png::Info info;
  ASSERT_TRUE(formats::png::read_info(plate, {}, info));
  EXPECT_EQ(info.width, 1280u);
  EXPECT_EQ(info.color_type, formats::png::ColorType::rgb);
}

TEST(FixtureGenerator, SparesFoldersOfOthers) {
  const TemporaryFolder folder;
  write_file(folder / "letter", {1});
  EXPECT_FALSE(generate(folder.path()));
  // Here the target is a new folder and only the one given with --files holds a foreign file. The
  // refusal has to come before the target is created, which the last check confirms.
  EXPECT_FALSE(generate(folder / "game", "--files " + folder.path().string()));
  EXPECT_EQ(read_file(folder / "letter").size(), 1u);
  EXPECT_FALSE(std::filesystem::exists(folder / "game"));
}

}  // namespace zq::test
