/*
 * Runs whole imports from a source folder into a managed destination and looks at what is left on
 * disk. The fixture's progress hook lets a test cancel, or alter files, in the middle of a copy. A
 * file is first copied in chunks to a partial file under .import, then verified and published
 * under its own name, with a record under .provenance. The tests hold the importer to this order:
 * whatever goes amiss, published files are whole, existing ones stay, and a later import can go
 * on.
 */
#include <gmock/gmock.h>
#include <sys/resource.h>
#include <unistd.h>

#include <csignal>

#include "content-bytes.h"
#include "content/destination.h"
#include "content/import-content.h"
#include "content/installed-content.h"
#include "support/pe-program.h"
#include "support/places.h"
#include "support/programs/interruption.h"

using namespace kry::content;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

namespace fs = std::filesystem;

// Members are initialised in the order of their declaration, so folder, top, destination and large
// must stay ahead of the paths made from them. The top is canonical because the importer refuses
// paths that lead through links. Games2 starts with the name of the source, so overlap has to be
// judged by whole path parts.
struct ContentImport : testing::Test {
  zq::test::TemporaryFolder folder;
  const fs::path top = fs::canonical(folder.path()), source = top / "Games", destination = top / "Games2/managed";
  const std::string archive = archive_of({{"units/a.fbi", "unit"}});
  // Two full chunks and one byte, so a copy from the start reports three offsets.
  const std::string large = std::string(chunk_bytes, 'a') + std::string(chunk_bytes, 'b') + "c";
  // A partial file is named after the digest of its contents, which is how a later import finds it
  // again.
  const fs::path partial = destination / ".import" / (sha256_of(large) + ".part");
  std::atomic<bool> cancel = false;
  std::vector<u64> copied_from;  // each chunk's offset
  std::function<void(const Progress&)> meanwhile;
  // The offset is noted before meanwhile runs, so a test that interferes still sees the chunk at
  // which it did.
  Options options{.cancel = &cancel, .progress = [this](const Progress& now) {
                    if (now.phase == "Copying") copied_from.push_back(now.done);
                    if (meanwhile) meanwhile(now);
                  }};

  // Clears what the import before left behind; a cancel still set would stop this one too.
  Inventory import() {
    copied_from.clear();
    cancel = false;
    return import_content(source, destination, options);
  }
  // Gives "none" whenever nothing was thrown, even if the inventory lists errors.
  std::string refusal() {
    try {
      import();
    } catch (const std::runtime_error& error) {
      return error.what();
    }
    return "none";
  }
  // Leaves out names that begin with a dot, which hold the importer's own lock, partial files and
  // records.
  Tree published() const {
    Tree files = read_tree(destination);
    std::erase_if(files, [](const auto& file) { return file.first.starts_with('.'); });
    return files;
  }
};

}  // namespace

TEST_F(ContentImport, BringsInEachKindOfFileOnceAndPrivately) {
  // The innermost archive lies two archives deep and is published under its bare name in small
  // letters. The two maps with equal contents both have to arrive, since loose files are told
  // apart by path.
  const Tree disc{{"SETUP.HPI", archive_of({{"mid.hpi", archive_of({{"x/Deep.UFO", archive}})}})},
                  {"Maps/A.tnt", "same"},
                  {"Maps/B.tnt", "same"},
                  {"Maps/empty", ""},
                  {"Track 02.aif", aiff_of("abcd")},
                  {"Music/Replacement-Kinds.txt", "2 1"}};
  write_tree(source, disc);
  const Inventory first = import();
  EXPECT_THAT(first.errors, IsEmpty());
  EXPECT_TRUE(first.installed);
  Tree files = published();
  EXPECT_TRUE(files["music/2.wav"].starts_with("RIFF") && files["music/2.wav"].ends_with("badc"));
  // The track is checked by its two ends, then taken out so that the rest can be compared as a
  // whole.
  files.erase("music/2.wav");
  EXPECT_EQ(files, (Tree{{"deep.ufo", archive},
                         {"maps/a.tnt", "same"},
                         {"maps/b.tnt", "same"},
                         {"maps/empty", ""},
                         {"music/replacement-kinds.txt", "2 1"}}));
  EXPECT_EQ(read_tree(source), disc);
  EXPECT_EQ(open_store(destination)->file_size("units/a.fbi"), 4u);
  for (const auto& entry : fs::recursive_directory_iterator{top / "Games2"}) {
    EXPECT_EQ(entry.status().permissions() & ~fs::perms::owner_all, fs::perms::none) << entry.path();
  }

  // Importing again copies no chunk, and as the record is the same it does not add a second one.
  EXPECT_EQ(import().fingerprint, first.fingerprint);
  EXPECT_THAT(copied_from, IsEmpty());
  const Tree records = read_tree(destination / ".provenance");
  ASSERT_EQ(records.size(), 1u);
  EXPECT_TRUE(records.begin()->first.ends_with("-" + sha256_of(records.begin()->second) + ".json"));
  EXPECT_EQ(read_tree(destination / ".import"), (Tree{{"lock", ""}}));
}

TEST_F(ContentImport, TakesTheArchiveOutOfTheOneInstallerThatItKnows) {
  const std::vector<u8> game = zq::test::bytes_of(archive), installer = zq::test::program_carrying(game);
  // The other program has the size of the installer, so only its digest can tell them apart.
  write_tree(source,
             {{"Demo.EXE", {installer.begin(), installer.end()}}, {"other.exe", std::string(installer.size(), 'x')}});
  using zq::base::sha256::digest_of;
  options.demo = {installer.size(), digest_of(installer), {"DATA", 7, 1033}, game.size(), {}, "", "BmDemo.hpi"};
  const Inventory refused = import();
  EXPECT_THAT(refused.errors, testing::Contains("Demo.EXE: Demo archive checksum mismatch"));
  EXPECT_THAT(refused.diagnostics, testing::Contains("An unrecognized executable was left unchanged: other.exe"));
  // Errors found while inspecting stop the import before it makes even the parent folder.
  EXPECT_FALSE(fs::exists(top / "Games2"));

  options.demo.archive_sha256 = digest_of(game);
  EXPECT_TRUE(import().demo_present);
  EXPECT_EQ(published(), (Tree{{"bmdemo.hpi", archive}}));
}

TEST_F(ContentImport, ReplacesNothingHoweverItIsSpelled) {
  write_tree(source, {{"a.hpi", archive}, {"maps/z.tnt", "new"}});
  for (const char* name : {"maps/z.tnt", "MAPS/Z.tnt"}) {
    fs::remove_all(destination);
    write_tree(destination, {{name, "old"}});
    EXPECT_EQ(refusal(), "Destination conflict; existing content preserved: maps/z.tnt");
    // a.hpi is missing here: the conflict is found before the first file is published.
    EXPECT_EQ(published(), (Tree{{name, "old"}}));
  }
  fs::remove(destination / "MAPS/Z.tnt");
  // The file appears after the early check for conflicts, so the step that publishes has to refuse
  // by itself. By then a.hpi is in place, and it stays.
  meanwhile = [this](const Progress& now) {
    if (now.phase == "Copying" && now.item == "maps/z.tnt") write_tree(destination, {{"MAPS/z.tnt", "came between"}});
  };
  EXPECT_THAT(refusal(), HasSubstr("without replacing existing data"));
  EXPECT_EQ(published(), (Tree{{"a.hpi", archive}, {"MAPS/z.tnt", "came between"}}));
}

TEST_F(ContentImport, WritesThroughNoLink) {
  write_tree(source, {{"maps/x", large}});
  const fs::path outside = top / "outside";
  write_tree(outside, {{"file", "untouched"}});
  // The targets named new do not exist; opening such a link to create a file would make one
  // outside. An empty target stands for a hard link.
  const std::pair<fs::path, fs::path> links[] = {{destination, outside},
                                                 {destination / "maps", outside},
                                                 {destination / ".import", outside},
                                                 {destination / "maps/x", outside / "new"},
                                                 {destination / ".import/lock", outside / "new"},
                                                 {partial, outside / "file"},
                                                 {partial, ""}};
  for (const auto& [link, target] : links) {
    // Removes a link itself and not the folder it points to.
    fs::remove_all(top / "Games2");
    fs::create_directories(link.parent_path());
    target.empty() ? fs::create_hard_link(outside / "file", link) : fs::create_symlink(target, link);
    EXPECT_THAT(refusal(), HasSubstr("without reparse points or file hard links")) << link;
    EXPECT_EQ(read_tree(outside), (Tree{{"file", "untouched"}}));
  }
}

TEST_F(ContentImport, PublishesOnlyTheFileThatItHasVerified) {
  write_tree(source, {{"maps/x", large}});
  // Without its partial file the copy starts at 0, so the change always comes when two chunks are
  // written and one byte is still to come.
  const auto at_last_chunk = [this](std::function<void()> change) {
    fs::remove(partial);
    meanwhile = [change](const Progress& now) {
      if (now.phase == "Copying" && now.done == 2 * chunk_bytes) change();
    };
    return refusal();
  };
  // Puts another file under the partial name while the importer may still hold the first one open.
  const auto exchange = [this] {
    fs::rename(partial, top / "taken");
    std::ofstream{partial} << "another";
  };
  EXPECT_THAT(at_last_chunk(exchange), HasSubstr("must be regular files"));
  // An fstream opens without emptying the file, so the size stays right and only the contents
  // differ.
  EXPECT_EQ(at_last_chunk([this] { std::fstream{partial} << "damage"; }), "Destination verification failed");
  EXPECT_THAT(at_last_chunk([this] {
                write_tree(source, {{"maps/x", large.substr(1) + "d"}});
              }),
              HasSubstr("Source changed while"));
  EXPECT_EQ(at_last_chunk([this] { fs::resize_file(source / "maps/x", 5); }), "Source shortened while copying");
  EXPECT_THAT(published(), IsEmpty());
}

TEST_F(ContentImport, ResumesWhatIsSoundAndRewritesWhatIsNot) {
  write_tree(source, {{"maps/x", large}});
  // The first report of copying sets cancel; that chunk is still written, which leaves a partial
  // file of exactly one chunk.
  meanwhile = [this](const Progress& now) { cancel = now.phase == "Copying"; };
  EXPECT_THAT(refusal(), HasSubstr("Import cancelled"));
  EXPECT_EQ(fs::file_size(partial), chunk_bytes);
  meanwhile = nullptr;
  import();
  EXPECT_THAT(copied_from, ElementsAre(chunk_bytes, 2 * chunk_bytes));

  // One leftover has a good first chunk and a bad tail, the other is longer than the source. Both
  // are copied again from 0, in three chunks.
  for (const std::string& left : {large.substr(0, chunk_bytes) + "wrong", large + "too long"}) {
    fs::remove(destination / "maps/x");
    std::ofstream{partial} << left;
    import();
    EXPECT_EQ(copied_from.size(), 3u);
    EXPECT_TRUE(published() == (Tree{{"maps/x", large}}));
  }
}

TEST_F(ContentImport, KeepsSourceDestinationAndOtherImportsApart) {
  write_tree(source, {{"a.hpi", archive}});
  for (const fs::path& place : {source, source / "new/below", top}) {
    EXPECT_THAT([&] { import_content(source, place); },
                testing::ThrowsMessage<std::runtime_error>(HasSubstr("non-overlapping")));
  }
  {
    // Holds the lock until the end of the block, after which an import succeeds.
    const Destination other_import{destination};
    EXPECT_THAT(refusal(), HasSubstr("Another import is active"));
  }
  EXPECT_EQ(refusal(), "none");
}

TEST_F(ContentImport, LeavesOnlyWholeFilesWheneverItIsKilled) {
  const Tree files{{"a.hpi", archive}, {"maps/x", large}};
  write_tree(source, files);
  zq::test::Ending ending = zq::test::Ending::killed;
  int change = 0;
  // Stops the import before its first change, then before its second, and so on, until one runs to
  // its end.
  for (; ending == zq::test::Ending::killed && !HasFailure(); ++change) {
    fs::remove_all(destination);
    ending = zq::test::kill_before_change(change, [this] { return import().errors.empty(); });
    for (const auto& [name, contents] : published())
      EXPECT_TRUE(contents == files.at(name)) << name << " at " << change;
    import();
    EXPECT_TRUE(published() == files && read_tree(source) == files) << change;
    // Besides the files there must be just the lock and one record, so the import that follows a
    // kill cleans up the partial files.
    Tree all = read_tree(destination);
    std::erase_if(all, [](const auto& file) {
      return file.first.find(".json.part-") != std::string::npos;
    });  // a record cut short
    EXPECT_EQ(all.size(), files.size() + 2) << "the lock and one record, at " << change;
  }
  EXPECT_EQ(ending, zq::test::Ending::finished);
  // Makes sure that the loop did kill imports and did not end at once.
  EXPECT_GT(change, 10);
}

TEST_F(ContentImport, AFullDiskLeavesNoHalfRecord) {
  write_tree(source, {{"maps/x", "small"}});
  const auto import_on_a_full_disk = [&] {
    // With the signal ignored, a write past the limit fails with an error and does not end the
    // process.
    signal(SIGXFSZ, SIG_IGN);
    // The 5 bytes of the file fit into 8 and are published; the record does not fit and must leave
    // nothing behind.
    const rlimit room{8, 8};
    setrlimit(RLIMIT_FSIZE, &room);
    _exit(refusal().starts_with("Cannot write imported data") ? 0 : 1);
  };
  // The limit is set in the child process of the death test, so it does not touch the tests after
  // it.
  EXPECT_EXIT(import_on_a_full_disk(), testing::ExitedWithCode(0), "");
  EXPECT_EQ(published().size(), 1u);
  EXPECT_THAT(read_tree(destination / ".provenance"), IsEmpty());
}

TEST_F(ContentImport, TheDefaultDestinationCanBeReachedWithoutALink) {
  fs::create_directory(source);
  // The link is resolved although the folder share below it does not exist yet.
  fs::create_directory_symlink(source, top / "home");
  setenv("XDG_DATA_HOME", (top / "home/share").c_str(), 1);
  EXPECT_EQ(default_destination(), source / "share/HalveksBrunmark/Game Data");
  unsetenv("XDG_DATA_HOME");
}
