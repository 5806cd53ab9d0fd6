// What players keep under names of their own: files and restriction lists.
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <fstream>

#include "support/places.h"
#include "ui/frontend/restriction-lists.h"

using namespace zq;
using namespace zq::ui::frontend;
using testing::ElementsAre;

namespace {

// New files go to "saves", while "earlier" is a further folder that is searched for files to list.
struct NamedFiles : testing::Test {
  test::TemporaryFolder folder;
  SaveRoots roots{folder / "base", folder / "saves", {folder / "earlier"}};

  // The age is in hours, so 0 is the newest. The stream is a temporary that closes at the end of
  // its statement; if it were still open, its last write could undo the time set below.
  void write(const std::string& name, int age, const std::string& text = "x") {
    const auto path = folder / name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream{path} << text;
    last_write_time(path, std::filesystem::file_time_type::clock::now() - std::chrono::hours{age});
  }
};

// A row names a unit by its place in this table, and a saved list names it by the id found there.
constexpr i32 unit_ids[] = {0, 501, 502, 503};

}  // namespace

// The file in "earlier" is the newest of all, yet the one in "saves" wins, since the names differ
// only in case. The ending counts in any case too.
TEST_F(NamedFiles, ComeNewestFirstAndOnce) {
  write("saves/old.SAV", 5);
  write("earlier/middle.sav", 3);
  write("saves/new.Sav", 1);
  write("earlier/NEW.SAV", 0);
  write("saves/.hidden.sav", 0);
  write("saves/notes.txt", 0);
  std::vector<std::string> names;
  for (const NamedFile& file : list_named_files(roots, "SAV")) names.push_back(file.name);
  EXPECT_THAT(names, ElementsAre("new", "middle", "old"));
}

TEST_F(NamedFiles, OfOneFolderMayDifferInCaseAlone) {
  write("saves/Hill.SAV", 2);
  write("saves/hill.SAV", 1);
  // Some file systems take both names for one file. Asking for a third spelling tells this apart
  // from a listing that merges two files by mistake: there HILL.SAV would not exist, and two would
  // still be expected.
  const bool same_file = list_named_files(roots, "SAV").size() == 1 && exists(folder / "saves/HILL.SAV");
  write("earlier/HILL.SAV", 0);
  EXPECT_EQ(list_named_files(roots, "SAV").size(), same_file ? 1u : 2u);
}

// The title's own ending gives way to the one asked for. A title with a separator in it, or made
// of dots alone, gets an empty path and not a corrected one.
TEST_F(NamedFiles, StayInTheirFolder) {
  EXPECT_EQ(named_file_path(roots, "Base.old", "SAV"), folder / "saves" / "Base.SAV");
  EXPECT_EQ(named_file_path(roots, ".5", "SAV"), folder / "saves" / "_.SAV") << "hidden files are not listed";
  for (const char* title : {"", ".", "..", "../out", "a\\b", "/etc/x"}) {
    EXPECT_EQ(named_file_path(roots, title, "SAV"), "") << title;
  }
}

// Only a first folder that is exactly savegame, in any case, is put in capitals: savegames and
// films\savegame stay as they are.
TEST_F(NamedFiles, AreNamedAsTheGameNamesThem) {
  const std::pair<const char*, const char*> cases[] = {
      {"SaveGame\\Hill.SAV", "SAVEGAME/Hill.SAV"},
      {"savegame", "SAVEGAME"},
      {"savegames\\a\\b", "savegames/a/b"},
      {"films\\savegame", "films/savegame"},
  };
  for (const auto& [name, path] : cases) EXPECT_EQ(save_relative_path(name), path);

  // That folder leads to the saves and all others to the base, and a step upwards anywhere gives
  // an empty path.
  const std::pair<const char*, std::filesystem::path> places[] = {
      {"savegame\\hill.SAV", folder / "saves/hill.SAV"},
      {"savegame\\..\\hill.SAV", {}},
      {"films\\..\\..\\hill.SAV", {}},
      {"films\\one", folder / "base/films/one"},
  };
  for (const auto& [name, place] : places) EXPECT_EQ(savegame_host_path(roots, name, SavePathUse::writing), place);
}

// Limits are stored with ids, so they follow a unit to its new place. 501 moves from row 1 to row
// 3 with its 5, and 503 from row 3 to row 1 with its 101. The list says nothing of 504, which
// keeps its 2.
TEST_F(NamedFiles, KeepHowManyUnitsMayBeBuilt) {
  const std::vector<RestrictRow> rows{{1, 5}, {3, 101}};
  ASSERT_TRUE(save_restriction_list(roots, "few tanks", unit_ids, rows));
  const auto files = list_named_files(roots, restriction_list_ending);
  ASSERT_EQ(files.size(), 1u);

  // In another game the units have other places, and one is unknown.
  constexpr i32 other_ids[] = {0, 503, 504, 501};
  std::vector<RestrictRow> other{{1, 1}, {2, 2}, {3, 3}};
  EXPECT_TRUE(load_restriction_list(files[0], other_ids, other));
  EXPECT_THAT(other, ElementsAre(testing::Field(&RestrictRow::limit, 101), testing::Field(&RestrictRow::limit, 2),
                                 testing::Field(&RestrictRow::limit, 5)));
  // 101 means no limit, and 100 is still a number.
  EXPECT_EQ(restrict_limit_label(101), "No Limit");
  EXPECT_EQ(restrict_limit_label(100), "100");
  EXPECT_FALSE(save_restriction_list(roots, "../elsewhere", unit_ids, rows));
}

TEST_F(NamedFiles, AFullDiskLeavesTheOldRestrictions) {
  // EXPECT_EXIT runs this in a child process, so neither the limit nor the ignored signal touches
  // the tests that follow.
  const auto save_on_a_full_disk = [&] {
    // Unless it is ignored, this signal ends the process at the limit, and the write would have no
    // chance to report its failure.
    signal(SIGXFSZ, SIG_IGN);
    // A list of one row takes 12 bytes, so writing it breaks off after 8.
    const rlimit room{8, 8};
    setrlimit(RLIMIT_FSIZE, &room);
    // The code is 0 when saving reported a failure, which is what the tests below wait for.
    _exit(save_restriction_list(roots, "few", unit_ids, std::vector<RestrictRow>{{1, 6}}) ? 1 : 0);
  };
  EXPECT_EXIT(save_on_a_full_disk(), testing::ExitedWithCode(0), "");
  // Nothing half written may turn up under the name, nor under another that would be listed.
  EXPECT_TRUE(list_named_files(roots, restriction_list_ending).empty());

  std::vector<RestrictRow> rows{{1, 5}};
  ASSERT_TRUE(save_restriction_list(roots, "few", unit_ids, rows));
  EXPECT_EXIT(save_on_a_full_disk(), testing::ExitedWithCode(0), "");
  // Wiped first, so that the 5 can only have come from the file, and not the 6 of the failed
  // attempt.
  rows[0].limit = 0;
  EXPECT_TRUE(load_restriction_list(list_named_files(roots, restriction_list_ending).at(0), unit_ids, rows));
  EXPECT_EQ(rows[0].limit, 5);
}

TEST(RestrictionLists, DamagedOnesEndWhereTheyEnd) {
  const std::vector<RestrictRow> rows{{1, 7}, {2, 8}, {3, 9}};
  const auto list = restrict_list_encode(unit_ids, rows);
  for (std::size_t size = 0; size <= list.size(); ++size) {
    std::vector<RestrictRow> read{{1, 0}, {2, 0}, {3, 0}};
    restrict_list_apply(std::span{list}.first(size), unit_ids, read);
    // Four bytes come first and then eight for each row: 19 bytes hold one whole row, 20 hold two.
    // Below 12 there is none, and the check also keeps size - 4 from wrapping round.
    const std::size_t whole = size < 12 ? 0 : (size - 4) / 8;
    for (std::size_t i = 0; i < 3; ++i) EXPECT_EQ(read[i].limit, i < whole ? rows[i].limit : 0) << size << " " << i;
  }
}
