/*
 * Checks how a source is inspected without being changed: which names are acceptable, which
 * archives, loose files and tracks are listed, and which fingerprint results. Each test lays out a
 * tree of files, runs inspect or inspect_installed on it and compares the inventory. Trouble with
 * one file becomes an entry in errors and things passed over go to diagnostics, while the
 * remaining files are still listed. The last tests fix the text of the reports to the byte.
 */
#include "content/inspection/inspect.h"

#include <gmock/gmock.h>
#include <sys/stat.h>

#include "content-bytes.h"
#include "content/content-names.h"
#include "content/installed-content.h"
#include "content/inventory-report.h"
#include "support/places.h"

using namespace kry::content;
using namespace std::string_literals;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

namespace fs = std::filesystem;

struct Inspection : testing::Test {
  zq::test::TemporaryFolder folder;
  const fs::path source = fs::canonical(folder.path()) / "disc";
  const std::string base = archive_of({{"UNITS/ARMCOM.FBI", "a"}, {"units/corcom.fbi", "c"}, {"sounds/x.wav", "s"}});

  // Empties the source first, so nothing from an earlier call is left. The function to run is a
  // parameter so that inspect_installed can use the same steps.
  Inventory of(const Tree& files, const Options& options = {}, decltype(&inspect) look = inspect) {
    fs::remove_all(source);
    write_tree(source, files);
    return look(source, options);
  }
  std::string installed_fingerprint(const Tree& files) {
    const Inventory inventory = of(files, {}, inspect_installed);
    EXPECT_THAT(inventory.errors, IsEmpty());
    return inventory.fingerprint;
  }
};

// Turns files into short lines such as "archive a.hpi", in the order of the inventory, so order is
// compared too.
std::vector<std::string> listed(const std::vector<File>& files) {
  std::vector<std::string> lines;
  for (const File& file : files) lines.push_back(file.kind + " " + file.target);
  return lines;
}

}  // namespace

TEST(ContentNames, OnlyWhatEverySystemTakesForAPlainFileIsSafe) {
  // COMA and COM10 only resemble the device names COM1 to COM9. 4096 bytes is the greatest length
  // accepted.
  for (const std::string& path : {"units/a.fbi"s, " a.b.c"s, "COMA/COM10/console"s, "Käse"s, std::string(4096, 'a')}) {
    EXPECT_TRUE(safe_relative_path(path)) << path;
  }
  // Windows drops dots and spaces at the end of a name and knows devices in any case and with any
  // extension, so "Con .log" still means the console. It also takes a superscript two for a digit.
  for (const std::string& path : {""s, "/a"s, "a/"s, "a//b"s, "a/.."s, "a/.b"s, "a\\b"s, "c:x"s, "a\nb"s, "a\0b"s,
                                  "a."s, "a "s, "a/Con .log"s, "LPT1"s, "com²"s, "a?"s, std::string(4097, 'a')}) {
    EXPECT_FALSE(safe_relative_path(path)) << path;
  }
  // The byte E4 opens a sequence of three in UTF-8, but a plain letter follows. Text that is not
  // UTF-8 throws and does not just return false.
  EXPECT_THROW(safe_relative_path("K\xE4se"), std::runtime_error);
}

TEST(ContentNames, TracksKeepTheirNumberOnTheDisc) {
  // Numbers from 2 to 99 count, without leading zeros in the target. 4294967298 is 2^32 + 2 and
  // would pass for track 2 if it wrapped at 32 bits. AIFF tracks get the name of the WAVE file
  // that they become.
  const std::pair<const char*, const char*> cases[] = {{"Track 02.wav", "music/2.wav"},
                                                       {"a/MUSIC/02 Audio Track.aiff", "music/2.wav"},
                                                       {"track99.FLAC", "music/99.flac"},
                                                       {"audio track 0010.ogg", "music/10.ogg"},
                                                       {"Track 01.wav", ""},
                                                       {"Track 100.wav", ""},
                                                       {"4294967298.wav", ""},
                                                       {"Song 3.wav", ""},
                                                       {"03 - Intro.wav", ""},
                                                       {"Audio/Track 02.wav", ""},
                                                       {"2.txt", ""}};
  for (const auto& [name, target] : cases) EXPECT_EQ(music_target(name).value_or(""), target) << name;
}

TEST_F(Inspection, FindsArchivesInInstallersLooseFilesAndTracks) {
  // The same archive lies inside PACK.HPI and loose under copy; with equal contents it is listed
  // once. The bad archive under .git must not even cause an error.
  const Tree disc{{"setup/PACK.HPI", archive_of({{"readme.txt", ""}, {"x/Brunma1.hpi", base}})},
                  {"copy/brunma1.hpi", base},
                  {"GameData/SideData.tdf", "sides"},
                  {"units/run.exe", ""},
                  {"Music/Track 03.aiff", aiff_of("abcd")},
                  {"Track05.cda", ""},
                  {".git/bad.hpi", ""}};
  const Inventory found = of(disc);
  EXPECT_THAT(found.errors, IsEmpty());
  EXPECT_THAT(listed(found.files),
              ElementsAre("archive brunma1.hpi", "loose gamedata/sidedata.tdf", "music music/3.wav"));
  EXPECT_THAT(listed(found.containers), ElementsAre("installer-container pack.hpi"));
  // Resource paths are in small letters, and the digest is that of the single letter "a".
  EXPECT_EQ(found.files[0].resources[0].path + found.files[0].resources[0].sha256,
            "units/armcom.fbica978112ca1bbdcafac231b39a23dc4da786eff8147c4e72b9807785afee48bb");
  // This digest is of the track before conversion, while the total below counts the converted one.
  EXPECT_EQ(found.files[2].source_sha256, sha256_of(aiff_of("abcd")));
  // 5 is the length of "sides", and 48 is a WAVE header of 44 bytes with 4 bytes of samples.
  EXPECT_EQ(found.bytes, base.size() + 5 + 48);
  EXPECT_TRUE(found.base_present && found.music_present && !found.campaigns_present);
  EXPECT_THAT(found.diagnostics, Contains(HasSubstr("disc track number: Track05.cda")));
  // The fingerprint hashes the target and the digest of a file, each closed by a zero byte.
  EXPECT_EQ(inspect(source / "copy/brunma1.hpi").fingerprint, sha256_of("brunma1.hpi\0"s + sha256_of(base) + '\0'));
}

TEST_F(Inspection, OneBadFileIsOneErrorAndTheOthersAreStillListed) {
  // The first track is a RIFF file of another kind, and the second stops one letter short of
  // "fLaC". The last archive would take the name of good.hpi with other contents, so one of the
  // two is refused.
  const std::pair<Tree, const char*> cases[] = {
      {{{"a.ufo", "no archive"}}, "a.ufo: "},
      {{{"a.ufo", archive_of({{"readme.txt", ""}})}}, "a.ufo: Archive contains no recognized game resources: a.ufo"},
      {{{"a.ufo", archive_of({{"units/aux.fbi", ""}})}}, "Unsafe archive entry name: aux.fbi"},
      {{{"a.ufo", archive_of({{"units/c:x", ""}})}}, "Unsafe archive entry name: c:x"},
      {{{"02.wav", "RIFF1234AVI "}}, "02.wav: Audio file header does not match its format: music/2.wav"},
      {{{"02.flac", "fLa"}}, "does not match"},
      {{{"z/GOOD.hpi", archive_of({{"maps/x", ""}})}}, "Different source files have the same destination: good.hpi"}};
  for (const auto& [files, error] : cases) {
    const Inventory found = of(files + Tree{{"good.hpi", base}});
    EXPECT_THAT(found.errors, ElementsAre(HasSubstr(error)));
    EXPECT_THAT(listed(found.files), ElementsAre("archive good.hpi")) << error;
  }
  EXPECT_THAT(of({}).errors, ElementsAre(HasSubstr("No usable game archives")));
  EXPECT_THAT(inspect(source / "none").errors, ElementsAre(HasSubstr("Cannot resolve safe import path")));
}

TEST_F(Inspection, EachLimitHoldsToTheLastByteAndFile) {
  const std::string inner = archive_of({{"units/a", "12345"}}), outer = archive_of({{"in.hpi", inner}});
  const Tree files{{"out.hpi", outer}, {"maps/b", "1"}};
  // Expanded bytes are the inner archive, the 5 bytes of units/a and the 1 of maps/b. With each
  // limit exactly met there is no error.
  const Options exact{outer.size(), inner.size() + 6, 3, 1, 1};
  EXPECT_THAT(of(files, exact).errors, IsEmpty());
  // Tightens a copy of the exact limits and inspects the same tree again, so one limit at a time
  // is broken.
  const auto with = [&](const auto& tighten) {
    Options options = exact;
    tighten(options);
    return inspect(source, options);
  };
  EXPECT_THAT(with([](Options& o) { --o.max_archive_bytes; }).errors, ElementsAre(HasSubstr("Archive exceeds byte")));
  EXPECT_THAT(with([](Options& o) { --o.max_expanded_bytes; }).errors, ElementsAre(HasSubstr("expanded-byte")));
  EXPECT_THAT(with([](Options& o) { --o.max_nesting; }).errors, ElementsAre(HasSubstr("Nested archive depth")));
  // Two files lie on the disk: a limit of 2 lets them through and fails on what the archive adds,
  // while 1 fails already in the source.
  EXPECT_THAT(with([](Options& o) { o.max_files = 2; }).errors, ElementsAre(HasSubstr("Content exceeds file-count")));
  EXPECT_THAT(with([](Options& o) { o.max_files = 1; }).errors, ElementsAre(HasSubstr("Source exceeds file-count")));
  // Too great a depth only skips the folder and leaves a note; it is no error.
  EXPECT_THAT(with([](Options& o) { o.max_depth = 0; }).diagnostics, Contains("Directory depth limit skipped: maps"));
  EXPECT_THAT(of({{"a.hpi", inner}}, {.max_files = 1}).errors, Contains(HasSubstr("entry-count")));
}

TEST_F(Inspection, ACancelEndsItWithOneError) {
  std::atomic<bool> cancel = false;
  // Cancel is raised when b.hpi is reported, so a.hpi stays listed and neither b.hpi nor c.hpi is.
  const Options options{.cancel = &cancel,
                        .progress = [&cancel](const Progress& now) { cancel = now.item == "b.hpi"; }};
  const Inventory found = of({{"a.hpi", base}, {"b.hpi", base}, {"c.hpi", base}}, options);
  EXPECT_THAT(found.errors, ElementsAre(testing::StartsWith("Import cancelled")));
  EXPECT_THAT(listed(found.files), ElementsAre("archive a.hpi"));
}

TEST_F(Inspection, NothingIsReadThroughALink) {
  const auto refused = ElementsAre(HasSubstr("without reparse points or file hard links"));
  const fs::path secret = source.parent_path() / "secret";
  write_tree(secret, {{"s.hpi", base}});
  // Writes the tree anew, so the links have to be added after it.
  of({{"a.hpi", base}});
  fs::create_directory_symlink(secret, source / "folder");
  fs::create_symlink(secret / "s.hpi", source / "file.hpi");
  // Symbolic links met on the way through a folder are passed over without an error. The same
  // links are refused when the given path itself leads through them.
  EXPECT_THAT(listed(inspect(source / "").files), ElementsAre("archive a.hpi"));
  for (const char* name : {"folder", "folder/s.hpi", "file.hpi"})
    EXPECT_THAT(inspect(source / name).errors, refused) << name;
  EXPECT_THAT(inspect(source / "a.hpi/below").errors, ElementsAre("Import path traverses a non-directory"));

  // A pipe without a writer would block whoever opens it for reading, so it has to be recognised
  // without waiting for data.
  ASSERT_EQ(mkfifo((source / "pipe.hpi").c_str(), 0600), 0);
  EXPECT_THAT(inspect(source).errors, refused);
  fs::remove(source / "pipe.hpi");
  // A second name for a file outside looks like a plain file; only its count of links gives it
  // away.
  fs::create_hard_link(secret / "s.hpi", source / "second-name.hpi");
  EXPECT_THAT(inspect(source).errors, refused);
}

TEST_F(Inspection, TheInstalledFingerprintIsOfWhatDecidesHowTheGamePlays) {
  const auto game = [](const char* unit, const char* sound) {
    return Tree{{"a.hpi", archive_of({{"units/a.fbi", unit}, {"sounds/a.wav", sound}})}};
  };
  const std::string usual = installed_fingerprint(game("unit", "sound"));
  // First come the names of the folders, each followed by the files in it, then path and digest of
  // each file, all closed by zero bytes.
  EXPECT_EQ(usual,
            sha256_of("gameplay-resources-v3\0ai\0units\0units/a.fbi\0weapons\0gamedata\0scripts\0features\0maps\0"
                      "camps\0download\0objects3d\0units/a.fbi\0"s +
                      sha256_of("unit") + '\0'));
  // Sounds and animations may differ without changing the fingerprint.
  EXPECT_EQ(installed_fingerprint(game("unit", "louder") + Tree{{"anims/a.gaf", ""}}), usual);
  // What counts is the file the game would read: a loose file hides the one in a.hpi, and so does
  // the one in rev31.gp3 on the next line.
  EXPECT_EQ(installed_fingerprint(game("hidden", "") + Tree{{"Units/A.fbi", "unit"}}), usual);
  EXPECT_EQ(installed_fingerprint(game("hidden", "") + Tree{{"rev31.gp3", game("unit", "")["a.hpi"]}}), usual);
  EXPECT_NE(installed_fingerprint(game("faster", "sound")), usual);
  // Even an empty map changes the result, because its name is in the listing of maps.
  EXPECT_NE(installed_fingerprint(game("unit", "sound") + Tree{{"maps/b.tnt", ""}}), usual);

  // The disk lists names in an order of its own, and another for other capitals.
  Tree small, capitals;
  // Subtracting 32 turns a small ASCII letter into its capital, so both trees name the same
  // sixteen files.
  for (char c = 'a'; c <= 'p'; ++c) small["units/"s + c] = capitals["units/"s + static_cast<char>(c - 32)] = "x";
  EXPECT_EQ(installed_fingerprint(small), installed_fingerprint(capitals));
}

TEST_F(Inspection, AFingerprintThatWouldMissAMountedArchiveIsAnError) {
  of({{"a.hpi", base}});
  write_tree(source / "deep", {{"other.bin", archive_of({{"units/armcom.fbi", "a cheat"}})}});
  // The inspection passes over links, but the game would mount this name and read the altered
  // unit. The fingerprint would not show that, so it must be an error.
  fs::create_symlink("deep/other.bin", source / "rev31.gp3");
  EXPECT_THAT(inspect_installed(source).errors, ElementsAre(HasSubstr("not inspected")));
  write_tree(source, {{"bad.ufo", "x"}});
  EXPECT_THROW(open_store(source), std::runtime_error);
}

TEST(InventoryReport, IsWrittenToTheByte) {
  Inventory inventory;
  inventory.source = "/a\\\"\t\xC3\xA4";
  // One file fills all its fields and has two resources, to show the commas; the other is empty,
  // to show empty lists.
  inventory.files = {{"/d/s.exe", 1, 2, "c", "r", {"x", "y/z"}, "t", "archive", 3, "h", {{"p", 4, "q"}, {"u", 5, "v"}}},
                     {}};
  inventory.fingerprint = "f";
  inventory.bytes = 3;
  inventory.sordane_present = true;
  inventory.diagnostics = {"one", "two"};
  EXPECT_EQ(to_json(inventory), R"({
  "schema_version": 1,
  "source": "/a\\\"\u0009ä",
  "installed": false,
  "fingerprint_kind": "source-files-v1",
  "fingerprint": "f",
  "bytes": 3,
  "base_present": false,
  "demo_present": false,
  "campaigns_present": false,
  "velmoran_present": false,
  "sordane_present": true,
  "revision_archive_present": false,
  "music_present": false,
  "files": [
    {"source": "/d/s.exe", "target": "t", "kind": "archive", "bytes": 3, "sha256": "h", "source_offset": 1, "source_length": 2, "conversion": "c", "source_sha256": "r", "nested": ["x","y/z"], "resources": [{"path":"p","bytes":4,"sha256":"q"},{"path":"u","bytes":5,"sha256":"v"}]},
    {"source": "", "target": "", "kind": "", "bytes": 0, "sha256": "", "source_offset": 0, "source_length": 0, "conversion": "", "source_sha256": "", "nested": [], "resources": []}
  ],
  "containers": [
  ],
  "diagnostics": ["one","two"],
  "errors": []
}
)");
  inventory.source = "/d";
  // The short report names the source without its folder and then the way through the archives.
  // Errors come before diagnostics.
  inventory.files.pop_back();
  inventory.errors = {"bad"};
  EXPECT_EQ(report(inventory),
            "Source inventory\n/d\n\nt  (3 bytes, archive)  from s.exe / x / y/z\n\n1 files; 3 bytes\nSHA-256: f\n\n"
            "ERROR: bad\none\ntwo");
}
