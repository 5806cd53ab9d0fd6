// Projects on the disk: what is saved comes back, and nothing else is ever replaced.
#include <signal.h>
#include <sys/wait.h>

#include "editor/document/map-import.h"
#include "editor/editor-test.h"

namespace kry::editor {
namespace {

// The folder must be declared before the project, since members are made in this order and the
// path is built from it.
struct EditorProject : testing::Test {
  test::TemporaryFolder folder;
  const fs::path project = folder / "p.krymap";
};

TEST_F(EditorProject, EveryInstalledMapReadsBackAsItWas) {
  native::Controller controller{{}, 0, fixture_catalog()};
  // With an empty catalog the loop below would check nothing and still pass.
  ASSERT_GT(controller.catalog->map_files.size(), 10u);
  for (const std::string& file : controller.catalog->map_files) {
    controller.import_installed(file, false);
    controller.document.write_package(folder / controller.document.map_id);
    Document back = Document::open(folder / controller.document.map_id);
    // Read from the game's own files and not from the imported document, so a loss during the
    // import is noticed as well as one during writing.
    const auto original = parse_terrain(controller.catalog->store->read(file).bytes);
    // The cells are compared through these four values, which works for both sides of the
    // comparison.
    const auto fields = [](const auto& cell) { return std::tuple{cell.height, cell.feature, cell.extra, cell.metal}; };
    EXPECT_TRUE(std::ranges::equal(back.map.attributes, original.attributes, {}, fields, fields)) << file;
    EXPECT_TRUE(back.map.tile_map == original.tile_map && back.map.tile_pixels == original.tile_pixels) << file;
    EXPECT_EQ(back.map.sea_level, original.sea_level) << file;
    EXPECT_EQ(back.briefing, controller.document.briefing) << file;
    EXPECT_EQ(back.faction, file.starts_with("maps/c") ? "CORE" : "ARM") << file;  // by the commander of its mission
    // The Brief entry is left out on both sides, so that the rest of the two missions can be
    // compared as text.
    for (Document* one : {&back, &controller.document}) one->header().erase("Brief");
    EXPECT_EQ(back.mission.serialize(), controller.document.mission.serialize()) << file;
    // Installed maps may give rise to warnings, but not to errors.
    for (const Issue& issue : controller.validate()) EXPECT_EQ(issue.severity, Issue::warning) << file << issue.message;
    fs::remove_all(folder / controller.document.map_id);
  }
}

TEST_F(EditorProject, AMapFromAnOddPlaceCanBeSaved) {
  // Joined, the path contains both a semicolon and the beginning of a comment, which cannot stand
  // in a text field of the manifest.
  const fs::path odd = folder / "a;b" / "*c";
  Document::create(16, 16).write_package(odd);
  fs::rename(odd / "maps/untitled.tnt", odd / "My Map (final).tnt");
  Document document = Document::import_map(odd / "My Map (final).tnt", odd / "maps/untitled.ota");
  document.following = {"next"};
  // The path ends with a slash here, and the document must remember it without one.
  document.save(project / "", true);
  EXPECT_EQ(document.path, project);
  // The blank and the brackets of the file name each became an underscore. The campaign begins
  // with this map, and the missions that follow it are numbered on from there.
  EXPECT_EQ(
      read_text(project / "camps/My_Map__final_.tdf"),
      "[HEADER]\n{\n  CampaignSide=ARM;\n}\n[MISSION0]\n{\n  MissionFile=My_Map__final_.ota;\n  MissionName=Untitled "
      "mission;\n}\n[MISSION1]\n{\n  MissionFile=next.ota;\n  MissionName=next;\n}\n");
  // In the noted source the semicolon and the asterisk were replaced, so the manifest can be read
  // back.
  EXPECT_EQ(Document::open(project).sources.at(1), (folder / "a_b/_c/maps/untitled.ota").string());
}

TEST_F(EditorProject, DamageIsRefusedAndNeverSavedOver) {
  // The real thing stays reachable through the link, so being a link is the only reason for a
  // refusal.
  const auto link = [&](const fs::path& path) {
    fs::rename(path, folder / "moved");
    fs::create_symlink(folder / "moved", path);
  };
  // An empty text stands where any refusal will do, as for the two files that are cut short.
  const struct {
    std::function<void()> damage;
    std::string text;
  } cases[] = {
      {[&] { put(project / "manifest.tdf", "[MapProject]{FormatVersion=2;}"); }, "Unsupported map project version"},
      {[&] { put(project / "manifest.tdf", "[MapProject]{FormatVersion=1;MapId=../x;}"); }, "Invalid map identifier"},
      {[&] { fs::remove(project / "manifest.tdf"); }, "Expected a regular file: "},
      {[&] { link(project); }, "Map project cannot be a symbolic link"},
      {[&] { link(project / "camps"); }, "Project directories cannot be symbolic links"},
      {[&] { link(project / "maps/untitled.tnt"); }, "Expected a regular file: "},
      {[&] { fs::resize_file(project / "maps/untitled.tnt", 900); }, ""},
      {[&] { fs::resize_file(project / "maps/untitled.ota", 900); }, ""},
  };
  for (const auto& c : cases) {
    Document document = Document::create(16, 16);
    document.write_package(project);
    c.damage();
    // With a slash at its end, a path that is a link leads straight to its target. The link must
    // be noticed all the same.
    const std::string refusal = refusal_of([&] { Document::open(project / ""); });
    EXPECT_TRUE(!refusal.empty() && refusal.starts_with(c.text)) << refusal << " for " << c.text;
    // The document in memory is whole, yet it must not replace a folder that cannot be recognised
    // as a project.
    EXPECT_NE(refusal_of([&] { document.save(project, true); }), "") << c.text;
    // The same refusal as before shows that the attempt to save changed nothing on the disk.
    EXPECT_EQ(refusal_of([&] { Document::open(project); }), refusal);
    // Removing a link leaves its target, so that is removed separately. Whatever remains after
    // this was left behind by the failed save.
    fs::remove_all(project), fs::remove_all(folder / "moved");
    EXPECT_TRUE(fs::is_empty(folder.path())) << c.text;
  }
}

TEST_F(EditorProject, ASaveThatFailsLeavesNothingAndOneThatIsKilledAWholeProject) {
  Document document = Document::create(64, 64);
  document.save(project, true);
  document.following = {"a/b"};
  EXPECT_EQ(refusal_of([&] { document.save(project, true); }), "Invalid following mission identifier");
  // Only the project itself may be there, without a half-written folder beside it.
  EXPECT_EQ(std::distance(fs::directory_iterator{folder.path()}, {}), 1);

  document.following.clear();
  for (int turn = 0; turn < 30; ++turn) {
    const pid_t child = fork();
    // The condition holds only in the child, which saves without end; the parent goes straight on.
    for (int i = 0; child == 0; ++i) {
      // Both get the same number, from 1 through 200, but are kept in different files. A project
      // mixed from two saves would show two different numbers.
      document.briefing = std::to_string(document.map.sea_level = i % 200 + 1);
      document.save(project, true);
    }
    // From 1 ms in the first turn to 21.3 ms in the last, so the kill meets the save at different
    // points.
    usleep(1000 + 700 * turn);
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    const Document found = Document::open(project);
    // A water level of 0 is from the save before the loop, when there was no briefing yet.
    EXPECT_EQ(found.briefing, found.map.sea_level ? std::to_string(found.map.sea_level) : "");
  }
}

// As a project that was copied from a read-only medium.
TEST_F(EditorProject, AnOldVersionThatNobodyMayRemoveIsToldAndReplacedAllTheSame) {
  constexpr uid_t somebody = 65534;  // root may remove everything
  const bool root = geteuid() == 0;
  // The folder is given to the other user, or the child could not write there once it has stopped
  // being root.
  ASSERT_TRUE(!root || chown(folder.path().c_str(), somebody, somebody) == 0);
  const pid_t child = fork();
  // Only the child gives up its rights; the parent needs its own afterwards. The child leaves by
  // _exit, so that it does not go on into the clean-up that belongs to the parent.
  if (child == 0) {
    if (root && setuid(somebody) != 0) _exit(2);
    const std::string refusal = refusal_of([&] {
      Document document = Document::create(16, 16);
      document.save(project, true);
      // Without the right to write in a directory, its files cannot be removed, so the old version
      // has to stay somewhere.
      fs::permissions(project / "maps", fs::perms{0555});
      document.briefing = "new";
      document.save(project, true);
    });
    // The second save must throw: 0 means that it did, 1 that it was silent, and 2 that the user
    // could not be changed.
    _exit(refusal.empty());
  }
  int status = 0;
  waitpid(child, &status, 0);
  EXPECT_EQ(WEXITSTATUS(status), 0);
  EXPECT_EQ(Document::open(project).briefing, "new");
  // The old version may still lie beside the new one, so both get the right back, which the
  // removal of the folder needs.
  for (const auto& left : fs::directory_iterator{folder.path()}) fs::permissions(left.path() / "maps", fs::perms{0755});
}

}  // namespace
}  // namespace kry::editor
