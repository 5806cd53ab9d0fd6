// From a chosen source to the plan of its import.
#include "app/files/game-files/source/space-need.h"
#include "app/files/game-files/staging/copied-by-hand.h"
#include "import-ground.h"

using namespace zq;
using namespace zq::app;
using namespace zq::app::game_files;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The one size at which the cases below take setup.exe for the demo. One byte more is refused.
constexpr u64 installer_size = 21'540'864;
using GameFilesSource = ImportGround;

// Gives the targets of the files that stay switched on, in the plan's own order, so ElementsAre
// checks the order too.
std::vector<std::string> targets_of(const ImportPlan& plan, const Switches& switches = {}) {
  std::vector<std::string> targets;
  for (const PlannedFile& file : plan.files) {
    if (switched_on(file, switches)) targets.push_back(file.target);
  }
  return targets;
}

}  // namespace

TEST(GameParts, NamesTellWhatAFileIsAndWhetherItIsCopied) {
  using enum LeftOutReason;
  // A row without a reason is a file that gets copied. Names are matched without regard to
  // capitals, but the place counts: brunma1.hpi in a subfolder is other, and so is a file that is
  // itself called music. With archives false, setup.exe of the right size is the demo; with
  // archives beside it, the same file is just a program.
  const struct {
    const char* name;
    Part part;
    std::optional<LeftOutReason> reason{};
    u64 size = 1;
    bool archives = true;
  } cases[] = {{"BRUNMA1.HPI", Part::game_archives},
               {"old/brunma1.hpi", Part::other},
               {"rev31.gp3", Part::update_31c},
               {"rev30.gp3", Part::extra},
               {"vmmiss.vmx", Part::velmoran},
               {"Sordane8.hpi", Part::sordane},
               {"sordane9.hpi", Part::extra},
               {"Music/a/readme.txt", Part::music},
               {"music", Part::other},
               {"Data/1.ZRB", Part::movies},
               {"data/sub/1.zrb", Part::other},
               {"MODS/Foo/units/x.fbi", Part::mods},
               {"mods/bar/x.fbi", Part::other},
               {"setup.exe", Part::demo, {}, installer_size, false},
               {"setup.exe", Part::other, program, installer_size},
               {"UNINS12.EXE", Part::other, uninstaller},
               {"unins.dat", Part::other},
               {"uninstall.exe", Part::other, program},
               {"docs/manual.pdf", Part::other, document},
               {"music/.git/x", Part::music, system_file},
               {"__MACOSX/x", Part::other, system_file},
               {"Thumbs.db", Part::other, system_file},
               {"../x.hpi", Part::other, unusable_name},
               {"", Part::other, unusable_name}};
  // Only folders in this list count as mods. MODS/Foo matches mods/foo in spite of its capitals,
  // while mods/bar isn't listed and falls to other.
  const std::string mods[] = {"mods/foo"};
  for (const auto& c : cases) {
    EXPECT_EQ(part_of(c.name, c.size, c.archives, mods), c.part) << c.name;
    EXPECT_EQ(left_out(c.name, c.size, c.archives), c.reason) << c.name;
  }
}

TEST_F(GameFilesSource, AListingKeepsToItsDepthAndFollowsNoLink) {
  write_tree(source, {{"a", "1"}, {"b/c", "22"}, {"b/d/e", "333"}});
  // The link points back to its own ancestor, so a listing that followed it would go round in
  // circles.
  fs::create_directory_symlink(source, source / "b/loop");
  const auto names = [this](u32 depth) {
    std::set<std::string> all;
    for (const SourceEntry& entry : list_source(hooks, source, depth).entries) all.insert(entry.name);
    return all;
  };
  EXPECT_THAT(names(0), ElementsAre("a", "b"));
  // The link is listed as an entry, but nothing below it is.
  EXPECT_THAT(names(any_depth), ElementsAre("a", "b", "b/c", "b/d", "b/d/e", "b/loop"));
  // 1 + 2 + 3 bytes; the link adds nothing.
  EXPECT_EQ(folder_bytes(source), 6u);
  EXPECT_EQ(list_source(hooks, source / "a", 0).error, "it is not a folder");

  std::atomic<bool> cancel = false;
  // The progress callback sets the flag itself, so the cancel arrives while the listing is under
  // way. A cancelled listing is incomplete but has no error, which is how callers tell it from a
  // failed one.
  const Listing cancelled = list_source(hooks, source, any_depth, {&cancel, [&cancel](u32, u64) { cancel = true; }});
  EXPECT_TRUE(!cancelled.complete && cancelled.error.empty());
  hooks.list_folder = [](auto&&...) { return false; };
  EXPECT_EQ(list_source(hooks, source, 0).error, "the folder could not be listed");
}

TEST_F(GameFilesSource, TheGameIsFoundNearTheTopOfAFolder) {
  using Verdict = NameCheck::Verdict;
  // An archive or a mod profile at the top settles it as here, whatever lies deeper. Otherwise the
  // nearest level wins: b and c, one folder down, hide a/deep, which is two down. Three folders
  // down is too deep, and system folders such as .git and __MACOSX don't count.
  const struct {
    Tree files;
    Verdict verdict;
    std::vector<std::string> below{};
  } cases[] = {{{{"x.HPI", ""}, {"sub/y.hpi", ""}}, Verdict::here},
               {{{"ZQMOD.yaml", ""}}, Verdict::here},
               {{{"b/x.hpi", ""}, {"a/deep/x.hpi", ""}, {"c/x.ufo", ""}}, Verdict::below, {"b", "c"}},
               {{{"a/deep/x.hpi", ""}, {".git/x.hpi", ""}}, Verdict::below, {"a/deep"}},
               {{{"a/b/c/x.hpi", ""}, {"__MACOSX/x.hpi", ""}}, Verdict::no_game}};
  for (const auto& c : cases) {
    fs::remove_all(source);
    write_tree(source, c.files);
    // The empty part adds a trailing slash, which the check has to cope with.
    const NameCheck check = check_names(hooks, paths, source / "");
    EXPECT_EQ(check.verdict, c.verdict) << c.files.begin()->first;
    EXPECT_EQ(check.folders, c.below);
  }
  write_tree(paths.destination, old_game);
  write_tree(paths.destination_parent / "Other", new_game);
  EXPECT_EQ(scan(SourceKind::game_folder, {paths.destination}).phase, ScanPhase::already_there);
  // A game that already lies next to the game folder is planned as a move of its source.
  EXPECT_TRUE(scan(SourceKind::game_folder, {paths.destination_parent / "Other"}).plan->move_source);
  // This relies on the last case above: source still holds a/b/c/x.hpi, which is too deep to be
  // found.
  EXPECT_EQ(scan(SourceKind::game_folder, {source}).failure, ScanSnapshot::Failure::not_a_game);
  EXPECT_EQ(scan(SourceKind::game_folder, {source / "gone"}).failure, ScanSnapshot::Failure::unreadable);
}

TEST_F(GameFilesSource, AScanGoesOnInTheFolderBelow) {
  write_tree(source / "Disc/BMDATA", new_game);
  SourceScan worker;
  std::string error;
  ASSERT_TRUE(worker.start(hooks, paths, {.paths = {source}, .whole_source = true}, error));
  ASSERT_EQ(end_of(worker).phase, ScanPhase::nested_offer);
  // Only one folder is on offer, so index 1 is refused. The refusal must leave the worker waiting,
  // because the next line still takes index 0.
  EXPECT_FALSE(worker.use_nested(1, error));
  ASSERT_TRUE(worker.use_nested(0, error));
  const ScanSnapshot end = end_of(worker);
  ASSERT_EQ(end.phase, ScanPhase::planned);
  // The name is the trail from the chosen folder down to the one in use.
  EXPECT_EQ(end.plan->source_name, "Game › Disc › BMDATA");
  EXPECT_EQ(end.files, 3u);
  EXPECT_TRUE(end.install && usable(*end.install));
}

TEST_F(GameFilesSource, OnlyOneFileOfTheRightSizePassesForTheInstaller) {
  write_tree(source, {{"demo.exe", ""}, {"other.exe", ""}, {"a/x.ufo", "1"}, {"b/y.hpi", "22"}});
  // The resized files hold nothing but zeros, so the scan can only be going by their size. The
  // contents come into it later, when the file is copied.
  fs::resize_file(source / "demo.exe", installer_size);
  fs::resize_file(source / "other.exe", installer_size + 1);
  const ScanSnapshot demo = scan(SourceKind::demo_installer, {source / "demo.exe"});
  ASSERT_EQ(demo.phase, ScanPhase::planned);
  EXPECT_TRUE(demo.plan->demo);
  // The demo needs more room than its installer takes: 21,540,864 + 220,474,804 = 242,015,668
  // bytes.
  EXPECT_EQ(space_need(hooks, paths, *demo.plan, {}).needed_bytes, installer_size + 220'474'804);
  // The first is one byte too large. The second has the right installer, but with another file
  // beside it.
  for (const std::vector<fs::path>& files :
       {std::vector{source / "other.exe"}, {source / "demo.exe", source / "a/x.ufo"}}) {
    EXPECT_EQ(scan(SourceKind::demo_installer, files).failure, ScanSnapshot::Failure::not_demo_installer);
  }
  const ScanSnapshot archives = scan(SourceKind::archives, {source / "b/y.hpi", source / "a/x.ufo"});
  // Chosen archives lose their folders and are sorted by name, although y.hpi was given first. The
  // plan still knows where each came from: files[1] leads back to b/y.hpi.
  EXPECT_THAT(targets_of(*archives.plan), ElementsAre("x.ufo", "y.hpi"));
  EXPECT_EQ(source_path_of(*archives.plan, archives.plan->files[1]), source / "b/y.hpi");
}

TEST_F(GameFilesSource, NoTwoNamesInTheGameFolderDifferOnlyInCapitals) {
  write_tree(paths.destination, old_game);
  // These names need a file system that tells capitals apart, since Units and units, or Music and
  // music, lie side by side here.
  write_tree(source, {{"BRUNMA1.HPI", ""},
                      {"maps/new.tnt", ""},
                      {"Units/A.FBI", ""},
                      {"units/a.fbi", ""},
                      {"units/b.fbi", ""},
                      {"DATA", ""},
                      {"data/x.pcx", ""},
                      {"Music/1.mp3", ""},
                      {"music", ""}});
  fs::create_symlink("DATA", source / "link");
  const auto plan = scan(SourceKind::additions_folder, {source}).plan;
  // Files are taken in the order of their source names, capitals first, so Units/A.FBI wins over
  // units/a.fbi. A folder takes the spelling that is already in use: maps becomes the installed
  // Maps, and units follows the Units planned before it.
  EXPECT_THAT(targets_of(*plan), ElementsAre("DATA", "Music/1.mp3", "Units/A.FBI", "Maps/new.tnt", "Units/b.fbi"));
  EXPECT_THAT(plan->already_installed, ElementsAre("brunma1.hpi"));
  std::vector<std::string> clashes;
  for (const LeftOutFile& file : plan->left_out) clashes.push_back(file.name + "|" + file.other);
  // The part after the bar is the file or folder that already holds the name. A file and a folder
  // clash too: DATA is a file, so there can't be a folder data. The link is left out for being a
  // link, so it names no other.
  EXPECT_THAT(clashes, ElementsAre("data/x.pcx|DATA", "link|", "music|Music", "units/a.fbi|Units/A.FBI"));
  EXPECT_EQ(plan->notes.size(), 3u);
}

TEST_F(GameFilesSource, ModsAreReadSwitchedAndRemovedOneByOne) {
  // Copy and Winter carry the same profile, so they ask for the same name. The last profile has an
  // unclosed bracket and can't be read as YAML.
  const Tree mods{{"Mods/Copy/zqmod.yaml", mod_profile_text("winter")},
                  {"Mods/Winter/zqmod.yaml", mod_profile_text("winter")},
                  {"Mods/Winter/units/x.fbi", "x"},
                  {"Mods/zbroken/ZQMOD.YAML", "id: [1"}};
  write_tree(source, new_game + mods);
  const auto plan = scan(SourceKind::game_folder, {source}).plan;
  ASSERT_EQ(plan->mods.size(), 3u);
  EXPECT_EQ(plan->mods[1].title, "Mod winter") << "its folder has capitals";
  // A broken mod stays in the plan with its problems, so that it can be shown.
  EXPECT_FALSE(plan->mods[2].problems.empty());
  // The mod switches go by position in plan->mods, here Copy, Winter and zbroken. Switching off
  // the music works, but brunma1.hpi stays among the targets: the game's own archives can't be
  // switched off.
  Switches switches{.mods = {true, false, false}};
  switches.parts[index_of(Part::music)] = switches.parts[index_of(Part::game_archives)] = false;
  EXPECT_THAT(targets_of(*plan, switches), ElementsAre("Mods/Copy/zqmod.yaml", "brunma1.hpi"));

  const auto one = scan(SourceKind::additions_folder, {source / "Mods/Copy"}).plan;
  EXPECT_EQ(import_mode_of(*one), ImportMode::mod);
  // A mod chosen by itself goes to a folder named after its profile's id, winter, and not after
  // its source folder, Copy.
  EXPECT_THAT(targets_of(*one), ElementsAre("mods/winter/zqmod.yaml"));

  write_tree(paths.destination, new_game + mods);
  EXPECT_THAT(part_files(hooks, paths, Part::mods, "winter"),
              ElementsAre("Mods/Winter/units/x.fbi", "Mods/Winter/zqmod.yaml"))
      << "not its copy, which asks for the same name";
  EXPECT_THAT(part_files(hooks, paths, Part::mods, "summer"), IsEmpty());
  EXPECT_EQ(part_files(hooks, paths, Part::mods).size(), mods.size());
}

TEST_F(GameFilesSource, TheSummaryCountsPartsLeftoversAndOldFolders) {
  // The installed bytes are 4 + 1 + 1 = 6. Both files in music belong to the part, but only a.FLAC
  // is a track.
  write_tree(paths.destination, {{"brunma1.hpi", "1234"}, {"music/a.FLAC", "1"}, {"music/notes.txt", "1"}});
  write_tree(folder.path(), {{"data/demo-1997/BmDemo.hpi", "123"},
                             {"Documents/Brunmark (old)/a", "1"},
                             {"Documents/Brunmark (old) 3/a", "22"},
                             {"Documents/Brunmark (old) 03/a", "4444"},
                             {"Documents/Brunmark (old) 4", "a file"}});
  const InstalledSummary summary = summarize_installed(hooks, paths);
  EXPECT_EQ(summary.bytes, 6u);
  EXPECT_EQ(summary.parts[index_of(Part::music)].files, 2u);
  EXPECT_EQ(summary.parts[index_of(Part::music)].tracks, 1u);
  EXPECT_TRUE(summary.demo_leftover && !summary.demo_only);
  // Only "(old)" with 1 byte and "(old) 3" with 2 are counted. "03" isn't a number that the
  // program would write, and "(old) 4" is a file, not a folder.
  EXPECT_EQ(summary.old_bytes, 3u);
}

TEST_F(GameFilesSource, ShortSpaceNamesThePartsThatWouldMakeRoom) {
  const ImportPlan plan =
      plan_import(SourceKind::game_folder, source, "",
                  {{"music/1.mp3", 3000}, {"data/1.zrb", 500}, {"x.ufo", 4000}, {"brunma1.hpi", 9000}}, nullptr);
  // The files add up to 3000 + 500 + 4000 + 9000 = 16,500 bytes, so this is exactly enough with
  // the margin and not one byte over.
  u64 free = space_margin + 16'500;
  hooks.free_space = [&free](const std::string&) { return free; };
  EXPECT_TRUE(space_need(hooks, paths, plan, {}).enough);
  // Now 501 bytes are lacking. The movies with 500 wouldn't make up for that and aren't named,
  // while extra with 4000 and music with 3000 each would. The game archives are large enough too,
  // but they can't be left out.
  free -= 501;
  const SpaceNeed need = space_need(hooks, paths, plan, {});
  EXPECT_FALSE(need.enough);
  EXPECT_THAT(need.short_parts, ElementsAre(Part::extra, Part::music));

  // A staged file saves copying only if its size and time both match the plan. Written just now,
  // it has the wrong time; set to second 0, it counts, and 16,500 - 3000 = 13,500 bytes remain.
  write_tree(paths.staging_folder, {{"music/1.mp3", std::string(3000, 'x')}});
  EXPECT_EQ(space_need(hooks, paths, plan, {}).copy_bytes, 16'500u) << "it has another time";
  fs::last_write_time(paths.staging_folder / "music/1.mp3", file_time_from_seconds(0));
  EXPECT_EQ(space_need(hooks, paths, plan, {}).copy_bytes, 13'500u);
}

TEST_F(GameFilesSource, FilesCopiedByHandArePutInPlace) {
  using Kind = CopiedFiles::Kind;
  const fs::path& documents = paths.destination_parent;
  // Neither a hidden folder nor one without game files counts as something copied by hand.
  write_tree(documents, {{".hidden/x.hpi", ""}, {"Letters/a.txt", ""}});
  EXPECT_EQ(find_copied_files(paths).kind, Kind::nothing);
  write_tree(documents, {{"b.hpi", "b"}, {"a.ufo", "a"}});
  // Kept for later: once the misnamed folder is there, a new search reports that instead of the
  // loose archives.
  const CopiedFiles loose = find_copied_files(paths);
  EXPECT_THAT(loose.archives, ElementsAre("a.ufo", "b.hpi"));
  // An earlier game that was set aside also holds archives, but it must not be offered as a
  // misnamed copy.
  write_tree(old_folder, old_game);
  write_tree(documents / "My game", new_game);
  const CopiedFiles misnamed = find_copied_files(paths);
  EXPECT_EQ(misnamed.folder, "My game");

  // This gives My game the name of the game folder. From then on a folder is there, so adopting
  // another one is refused.
  ASSERT_TRUE(adopt_copied_files(paths, misnamed));
  EXPECT_FALSE(adopt_copied_files(paths, {Kind::misnamed, old_folder_name(1)})) << "over the game folder";
  write_tree(paths.destination, {{"B.HPI", "there"}});
  ASSERT_TRUE(adopt_copied_files(paths, loose));
  // a.ufo moves in. b.hpi would clash with B.HPI, so the installed file keeps its contents and
  // b.hpi stays where it was.
  EXPECT_EQ(read_tree(paths.destination), (new_game + Tree{{"a.ufo", "a"}, {"B.HPI", "there"}}));
  EXPECT_TRUE(fs::exists(documents / "b.hpi"));
}
