// Which archives are mounted, and what the store's loose folders hide.
#include <gmock/gmock.h>

#include "assets/store/asset-store.h"
#include "support/archive-writer.h"
#include "support/command.h"
#include "support/places.h"

namespace zq {
namespace {

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::StartsWith;

// Each test gets a fresh folder. The archives written here hold a single empty file, since only
// their names and places matter.
struct Mounting : testing::Test {
  test::TemporaryFolder folder;

  void archive(const std::string& name) {
    fs::create_directories((folder / name).parent_path());
    test::write_file(folder / name, test::write_archive(std::vector<test::NewFile>{{"a", {}}}));
  }
  static std::vector<std::string> names(const AssetStore& store) {
    std::vector<std::string> names;
    // Mount order is kept, so the tests can compare order as well as content. The path turns into
    // a string by itself only where paths are made of char, as on POSIX systems.
    for (const fs::path& path : store.mount_paths()) names.push_back(path.filename());
    return names;
  }
};

TEST_F(Mounting, KnowsAnArchiveByAnyOfItsPaths) {
  archive("Maps.hpi");
  archive("maps.HPI");
  // The folder must exist, or the path sub/../Maps.hpi would not resolve.
  fs::create_directory(folder / "sub");
  fs::create_symlink(folder / "Maps.hpi", folder / "link.hpi");
  AssetStore store{folder.path(), 16384};
  store.mount(folder / "Maps.hpi");
  for (const char* same : {"sub/../Maps.hpi", "./Maps.hpi", "link.hpi"}) {
    std::string error;
    EXPECT_TRUE(store.is_mounted(folder / same)) << same;
    // Mounting a second time is an error for try_mount, which gives the reason, but mount accepts
    // it silently. Neither adds a second entry.
    EXPECT_FALSE(store.try_mount(folder / same, &error));
    EXPECT_EQ(error, "already mounted");
    EXPECT_NO_THROW(store.mount(folder / same));
  }
  EXPECT_THAT(names(store), ElementsAre("Maps.hpi"));
  store.mount(folder / "maps.HPI");
  EXPECT_THAT(names(store), ElementsAre("Maps.hpi", "maps.HPI")) << "another file where cases are told apart";
}

TEST_F(Mounting, SaysWhyAnArchiveIsNotMounted) {
  test::write_file(folder / "text.hpi", std::vector<u8>(100, 'x'));
  fs::create_directory(folder / "folder.hpi");
  AssetStore store{folder.path(), 16384};
  // The message carries the resolved path, so the expected text must be built from the canonical
  // folder in case the temporary folder lies behind a link. What the system says after the colon
  // is left open.
  const std::string start = "cannot stat HPI archive '" + fs::canonical(folder.path()).string() + "/";
  const struct {
    const char* name;
    std::string error;
  } cases[] = {
      {"none.hpi", start + "none.hpi': "}, {"folder.hpi", start + "folder.hpi': "}, {"text.hpi", "invalid HPI marker"}};
  for (const auto& c : cases) {
    std::string error;
    EXPECT_FALSE(store.try_mount(folder / c.name, &error));
    EXPECT_THAT(error, StartsWith(c.error));
    EXPECT_FALSE(store.try_mount(folder / c.name));
    EXPECT_THROW(store.mount(folder / c.name), std::runtime_error);
  }
  EXPECT_TRUE(store.mount_paths().empty());
  EXPECT_THROW(store.mounted(0), std::out_of_range);
  // The extra parentheses keep the commas inside the braces from splitting the macro's arguments.
  EXPECT_THROW((AssetStore{std::vector<fs::path>{}, 1}), std::runtime_error);
  EXPECT_STREQ(open_hpi_file(folder / "none.hpi").error.message, "cannot open HPI archive");
}

TEST_F(Mounting, DiscoveryMountsGroupAfterGroup) {
  std::vector<std::string> expected = {"rev31.gp3", "a.vmx", "B.ufo"};
  for (const auto& name : expected) archive(name);
  for (int i = 1; i <= 12; ++i) {
    expected.push_back((i < 10 ? "h0" : "h") + std::to_string(i) + ".hpi");
    archive(expected.back());
  }
  archive(".BACKUP/old.hpi");
  test::write_file(folder / "h00.hpi", {});  // can't be mounted, and takes nobody's place
  AssetStore store{folder.path(), 16384};
  DiscoveryPlan plan;
  auto found = store.discover(plan, {});
  // Thirteen archives are mounted, namely the first three and h01 to h10, and h00.hpi is listed
  // with its error. The one in .BACKUP does not appear.
  EXPECT_EQ(found.size(), 14u);
  EXPECT_EQ(names(store), std::vector(expected.begin(), expected.begin() + 13));
  EXPECT_EQ(found[3].error, "invalid HPI marker");
  EXPECT_FALSE(found[3].mounted || found[3].already_mounted);

  plan.extra_in_roots = true;
  found = store.discover(plan, {});
  EXPECT_EQ(names(store), expected);
  // Only h11.hpi and h12.hpi are new; the others were mounted by the first call.
  EXPECT_EQ(std::ranges::count(found, true, &DiscoveredArchive::mounted), 2);

  fs::remove(folder / "a.vmx");
  // The 14 are B.ufo and h00 to h12. Afterwards a.vmx, whose file is gone, is no longer mounted,
  // while rev31.gp3 stays mounted although this call does not list it.
  EXPECT_EQ(store.discover("30", {}).size(), 14u) << "neither rev31.gp3 nor a.vmx";
  expected.erase(expected.begin() + 1);
  EXPECT_EQ(names(store), expected);
}

TEST_F(Mounting, DiscoveryTakesAnArchiveFromTheFirstFolderThatHasIt) {
  for (const char* name : {"one/Maps.hpi", "two/maps.hpi", "two/other.hpi", "far/maps.hpi", "far/z.hpi"}) archive(name);
  AssetStore store{{folder / "one", folder / "two"}, 16384};
  store.prepend_loose_overlay(folder / "far", {});
  const fs::path extra[] = {folder / "far"};
  store.discover(DiscoveryPlan{}, extra);
  const auto base = fs::canonical(folder.path());
  // two/maps.hpi gives way to one/Maps.hpi, as the names differ only in case. far/maps.hpi is
  // mounted all the same, and the overlay put in front does not move its folder's archives
  // forward.
  EXPECT_THAT(store.mount_paths(),
              ElementsAre(base / "one/Maps.hpi", base / "two/other.hpi", base / "far/maps.hpi", base / "far/z.hpi"));
}

}  // namespace
}  // namespace zq
