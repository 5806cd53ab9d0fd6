// The store's loose folders: what they serve, what they refuse, and what they hide.
#include <gmock/gmock.h>

#include "assets/store/asset-store.h"
#include "assets/store/host-paths.h"
#include "support/archive-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace zq {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;

// The parameter is the limit given to the store's index of loose folders. Tests that take it must
// get the same answers with the index and without it; the others pass the large limit themselves.
struct LooseFiles : testing::TestWithParam<u64> {
  test::TemporaryFolder folder;

  void file(const std::string& name, std::string_view text = "text") {
    fs::create_directories((folder / name).parent_path());
    test::write_file(folder / name, test::bytes_of(text));
  }
  // What the look-up gives or says, without the test's own folder.
  std::string found(const AssetStore& store, std::string_view name) {
    // Turns the three outcomes into one string: a path below the test's folder, nothing when there
    // is no such file, or the message of the error thrown.
    try {
      const auto path = store.loose_path(name);
      return path ? path->lexically_relative(folder.path()).string() : "";
    } catch (const std::runtime_error& error) {
      return error.what();
    }
  }
  static std::vector<std::string> names(const std::vector<FoundEntry>& found) {
    std::vector<std::string> names;
    for (const FoundEntry& entry : found) {
      // Gives "name source", with a slash after a folder's name. Source -1 stands for loose files,
      // and archives count from 0.
      names.push_back(entry.name + (entry.directory ? "/ " : " ") + std::to_string(entry.source));
    }
    return names;
  }
};

// With an index that remembers all folders, and with one that gives up at once.
INSTANTIATE_TEST_SUITE_P(Index, LooseFiles, testing::Values(16384, 3));

TEST_P(LooseFiles, AreFoundInAnyCaseAndOnlyInsideTheirFolder) {
  // The names need a file system that tells case apart: Anims, ANIMS and anims are three folders
  // here, and c and C clash once the case is ignored.
  for (const char* name :
       {"one/Units/Tank.FBI", "one/Anims/a.gaf", "one/ANIMS/b.gaf", "one/anims/c", "one/ANIMS/C", "one/.Backup/x.gaf",
        "one/sub/.backup/x.gaf", "outside/secret", "two/units/tank.fbi", "two/units/Jeep.fbi", "two/palettes/a.pal"}) {
    file(name);
  }
  // Two links lead out of the served folder and must find nothing. The third leads to a folder
  // inside it and may be followed.
  fs::create_symlink(folder / "outside/secret", folder / "one/units-link");
  fs::create_directory_symlink(folder / "outside", folder / "one/out");
  fs::create_directory_symlink(folder / "one/Units", folder / "one/in");
  const AssetStore store{{folder / "one", folder / "two"}, GetParam()};

  const std::string invalid = "invalid asset resource path", traversal = "asset path contains traversal";
  // A hidden .backup counts only at the top; one further down is served. The traversal error needs
  // an existing folder before the dots, so "none/../anims" just finds nothing. A name of 4096
  // characters is still valid, one more is not.
  const struct {
    std::string name, expected;
  } cases[] = {
      {"UNITS\\TANK.FBI", "one/Units/Tank.FBI"},
      {"units//jeep.fbi/", "two/units/Jeep.fbi"},
      {"units", ""},
      {"units/none/x", ""},
      {"anims/a.gaf", "one/Anims/a.gaf"},
      {"anims/b.gaf", "one/ANIMS/b.gaf"},
      {"Anims/C", "ambiguous loose asset case: anims/c"},
      {"palettes/a.pal", "two/palettes/a.pal"},
      {".backup/x.gaf", ""},
      {".BACKUP", ""},
      {"sub/.backup/x.gaf", "one/sub/.backup/x.gaf"},
      {"units-link", ""},
      {"out/secret", ""},
      {"in/tank.fbi", "one/Units/Tank.FBI"},
      {"../outside/secret", traversal},
      {"./units", traversal},
      {"units/../anims", traversal},
      {"none/../anims", ""},
      {"", invalid},
      {"/x", invalid},
      {"\\x", invalid},
      {"c:x", invalid},
      {std::string{"a\0b", 3}, invalid},
      {std::string(4096, 'a'), ""},
      {std::string(4097, 'a'), invalid},
  };
  for (const auto& c : cases) {
    std::string path = found(store, c.name);
    // A path through the link may come back with the link's name or the real folder's; both are
    // the same file.
    if (path == "one/in/Tank.FBI") path = "one/Units/Tank.FBI";
    EXPECT_EQ(path, c.expected) << c.name;
  }
  // The limit of 3 is too small for these folders, so the index has been given up by now, yet all
  // the answers above were the same.
  EXPECT_EQ(store.loose_index_enabled(), GetParam() > 3);
}

TEST_P(LooseFiles, OverlaysServeOnlyWhatTheyAreFor) {
  for (const char* name : {"over/guis/Main.gui", "over/units/tank.fbi", "game/guis/main.gui", "game/guis/other.gui"}) {
    file(name);
  }
  AssetStore store{folder / "game", GetParam()};
  // The pattern has a backslash and capitals, and still has to fit guis/Main.gui.
  const std::string_view patterns[] = {"GUIS\\*.gui"};
  store.prepend_loose_overlay(folder / "over", patterns);
  EXPECT_TRUE(store.loose_index_enabled()) << "a new overlay starts the index anew";
  EXPECT_EQ(found(store, "guis/main.gui"), "over/guis/Main.gui");
  EXPECT_EQ(found(store, "guis/other.gui"), "game/guis/other.gui");
  // The file is there in the overlay, but no pattern covers it.
  EXPECT_EQ(found(store, "units/tank.fbi"), "");
  // The overlay's file wins, but the entry bears the spelling of the last folder, main.gui.
  EXPECT_THAT(names(store.find("guis/*")), ElementsAre("./ -1", "../ -1", "main.gui -1", "other.gui -1"));
  EXPECT_THAT(store.list_effective("", ".fbi"), ElementsAre());
  // The ending is any end of the name, not just an extension: n.GUI fits main.gui and not
  // other.gui.
  EXPECT_THAT(store.list_effective_recursive("", "n.GUI"), ElementsAre("guis/main.gui"));
}

TEST_F(LooseFiles, SearchesGiveLooseEntriesAndThenThoseOfEachArchive) {
  const std::vector<test::NewFile> one = {{"Anims/Common.gaf", {}}, {"Anims/own.gaf", {}}, {"anims/sub/x.gaf", {}}};
  const std::vector<test::NewFile> two = {{"ANIMS/common.GAF", {}}, {"ANIMS/own.gaf", {}}, {"ANIMS/own.gaf.txt", {}}};
  file("game/anims/COMMON.gaf");
  file("game/anims/a_.gaf");
  file("game/anims/aB.gaf");
  file("game/.backup/own.gaf");
  file("more/Anims/Common.GAF", "a longer text");
  test::write_file(folder / "game/one.hpi", test::write_archive(one));
  test::write_file(folder / "game/two.hpi", test::write_archive(two));
  AssetStore store{{folder / "game", folder / "more"}, 16384};
  store.discover(DiscoveryPlan{}, {});

  // The pattern *.* also fits names without a dot. Folders of the loose files and of each archive
  // are listed separately, even two spellings in one archive, while .backup is left out.
  EXPECT_THAT(names(store.find("*.*")), ElementsAre("./ -1", "../ -1", "Anims/ -1", "one.hpi -1", "two.hpi -1",
                                                    "Anims/ 0", "anims/ 0", "ANIMS/ 1"));
  const auto common = store.find("anims\\c*");
  ASSERT_THAT(names(common), ElementsAre("Common.GAF -1")) << "the archived ones are hidden";
  EXPECT_EQ(common[0].size, 4u) << "the first folder's file under the last one's name";
  // Searches sort as if in capitals, where B comes before the underscore. Of the two archived
  // own.gaf the one from the later archive is given.
  EXPECT_THAT(names(store.find("ANIMS/*.gaf")), ElementsAre("aB.gaf -1", "a_.gaf -1", "Common.GAF -1", "own.gaf 1"));
  EXPECT_THAT(names(store.find("anims/own*", {1, false})), ElementsAre("own.gaf 1", "own.gaf.txt 1"));
  EXPECT_TRUE(store.find("anims/own*", {2, true}).empty());
  EXPECT_TRUE(store.find(".Backup/*", {-1, false}).empty());
  EXPECT_TRUE(store.find("c:/*").empty());
  // The folder is repeated as it was asked for, with backslashes. Loose files come first, then
  // what each archive adds, so own.gaf from the second archive follows the first one's sub folder.
  EXPECT_THAT(store.scan_recursive("anims", "*.gaf"), ElementsAre("anims\\aB.gaf", "anims\\a_.gaf", "anims\\Common.GAF",
                                                                  "anims\\sub\\x.gaf", "anims\\own.gaf"));
  // Four are the folders: one loose, two in the first archive and one in the second. The six add
  // one.hpi and two.hpi; the dot entries don't count.
  EXPECT_EQ(store.count_entries("*", true), 4u);
  EXPECT_EQ(store.count_entries("*", false), 6u);

  // These lists give small letters and sort by them, so a_ comes before ab, the other way round
  // than in the searches above.
  EXPECT_THAT(store.list_effective("Anims", ".GAF"),
              ElementsAre("anims/a_.gaf", "anims/ab.gaf", "anims/common.gaf", "anims/own.gaf"));
  EXPECT_EQ(store.list_effective_in_mount_order("anims", ".gaf").back(), "anims/own.gaf");
  // An empty ending fits everything: the four files above, own.gaf.txt and sub/x.gaf.
  EXPECT_EQ(store.list_effective_recursive("anims", "").size(), 6u);
}

TEST_F(LooseFiles, FoldersThatDifferOnlyInCaseAreOne) {
  for (const char* name : {"game/Maps/One.ota", "game/maps/Two.ota", "game/MAPS/more/x.ota", "game/Maps/twin.ota",
                           "game/maps/TWIN.ota", "game/Maps.hpi", "game/maps.hpi", "mod/Three.txt"}) {
    // The two .hpi names are only placeholders here and are overwritten with real archives below.
    file(name);
  }
  const std::vector<test::NewFile> one = {{"maps/a.ota", {}}}, two = {{"maps/b.ota", {}}};
  test::write_file(folder / "game/Maps.hpi", test::write_archive(one));
  test::write_file(folder / "game/maps.hpi", test::write_archive(two));
  AssetStore store{{folder / "mod", folder / "game"}, 16384};
  store.discover(DiscoveryPlan{}, {});
  EXPECT_THAT(store.list_effective("maps", ".ota"),
              ElementsAre("maps/a.ota", "maps/b.ota", "maps/one.ota", "maps/twin.ota", "maps/two.ota"));
  // The options keep the archives' a.ota and b.ota out. The twins lie in folders that count as
  // one, so a single entry is left.
  EXPECT_THAT(names(store.find("maps/*.ota", {-1, false})), ElementsAre("One.ota -1", "TWIN.ota -1", "Two.ota -1"));
  // The three folders become one entry, but Maps.hpi and maps.hpi are files in the same folder and
  // both stay.
  EXPECT_THAT(names(store.find("*", {-1, false})),
              ElementsAre("./ -1", "../ -1", "MAPS/ -1", "Maps.hpi -1", "maps.hpi -1", "Three.txt -1"));
}

TEST_F(LooseFiles, ListsRefuseWhatCouldLeaveTheGame) {
  // The folder game is never made, so the errors can come only from the names themselves.
  const AssetStore store{folder / "game", 16384};
  const struct {
    std::string_view folder, ending, error;
  } cases[] = {
      {"a\\b", "", "invalid asset listing path"},
      {"/a", "", "invalid asset listing path"},
      {"a", "/b", "invalid asset listing path"},
      {"a/../a", "", "asset listing contains traversal"},
  };
  for (const auto& c : cases) {
    try {
      store.list_effective(c.folder, c.ending);
      // Without this a call that throws nothing would pass unnoticed.
      ADD_FAILURE() << c.folder;
    } catch (const std::runtime_error& error) {
      EXPECT_EQ(error.what(), c.error);
    }
  }
}

TEST_F(LooseFiles, AreListedWithoutRegardToCase) {
  for (const char* name : {"b", "A", "a_", "aB"}) file(name);
  std::vector<std::string> names;
  for (const LooseItem& item : loose_listing(folder.path())) names.push_back(item.name);
  // The order is that of capitals, so aB comes before a_, and the two dot entries are part of the
  // list.
  EXPECT_THAT(names, ElementsAre(".", "..", "A", "aB", "a_", "b"));
  // A missing folder gives an empty list, without even the dot entries, and no error.
  EXPECT_TRUE(loose_listing(folder / "none").empty());
}

}  // namespace
}  // namespace zq
