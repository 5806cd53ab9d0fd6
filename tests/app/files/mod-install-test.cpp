// Mods from their packages into the player's Mods folder.
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

#include "app/files/mod-packages/discarder.h"
#include "app/files/mod-packages/install-texts.h"
#include "app/files/mod-packages/pending-change.h"
#include "app/files/mod-packages/unpacking.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app::mod_install;

namespace {

namespace fs = std::filesystem;
using Kind = InstallPlan::Kind;
using Files = std::vector<std::pair<std::string, std::string>>;

std::string manifest(const std::string& id, const std::string& version, int revision) {
  // The version goes in without quotes, so YAML decides what it is: "~" is read as null, not as
  // text.
  return "zqmod: 1\nid: " + id + "\nname: Tanks\nversion: " + version +
         "\nrequires: {base: bm-3.1c, catalogue: 1}\npackaging:\n  revision: " + std::to_string(revision) + "\n";
}

std::string text_of(const fs::path& file) {
  // Binary mode keeps the bytes as they are, which the damaged package relies on. A file that is
  // missing gives an empty string.
  std::ifstream stream{file, std::ios::binary};
  return {std::istreambuf_iterator<char>{stream}, {}};
}

// Every test starts without a Mods folder and with one package file, which each pack overwrites.
// Installs go through the same steps as in the program: open, plan, unpack, commit.
struct ModInstall : testing::Test {
  test::TemporaryFolder folder;
  const fs::path mods = folder / "Mods", file = folder / "tanks.zqmod";
  std::vector<std::string> renames;  // folders moved, as "from > to"
  // The number of renames that go through before the next one throws.
  std::size_t renames_allowed = 1000;
  // Throwing in place of a rename stands for a run that ends in the middle of a change. The check
  // is for equality, so renames has to be cleared before the limit is lowered, or the count may
  // already be past it. A target that exists is refused here because rename itself may replace it
  // on some systems.
  MoveOptions moves{.first_wait = 0, .rename = [this](const fs::path& from, const fs::path& to) {
                      if (renames.size() == renames_allowed) throw std::runtime_error("the power fails");
                      renames.push_back(from.filename().string() + " > " + to.filename().string());
                      std::error_code error;
                      if (fs::exists(to)) return std::make_error_code(std::errc::file_exists);
                      fs::rename(from, to, error);
                      return error;
                    }};
  // Filled by the latest open, start or step that refused something, so tests read it right after
  // the call.
  Problem problem;

  void pack(const Files& files) const {
    std::vector<formats::zip::NewEntry> entries;
    for (const auto& [name, text] : files) {
      entries.push_back({name, {reinterpret_cast<const u8*>(text.data()), text.size()}});
    }
    std::vector<u8> archive;
    formats::zip::ZipError error;
    // ASSERT leaves just this function, not the test that called it.
    ASSERT_TRUE(write_archive(entries, archive, error)) << zip_status_message(error.status);
    // The stream is a temporary that closes at the end of the statement, so the archive is
    // complete on disk before open reads it.
    std::ofstream{file, std::ios::binary}.write(reinterpret_cast<const char*>(archive.data()),
                                                static_cast<std::streamsize>(archive.size()));
  }
  void pack_version(const std::string& version, int revision) const {
    // The unit file holds the version as its text, which lets state() tell whose files are in
    // place.
    pack({{"zqmod.yaml", manifest("tanks", version, revision)}, {"units/tank.fbi", version}});
  }
  std::optional<Package> open() { return open_package(file, {}, problem); }

  // Unpacks and puts in place; answers what it did.
  ChangeResult install(const std::string& version, int revision) {
    pack_version(version, revision);
    const auto package = open();
    // A function that returns a value cannot use ASSERT, so failures are thrown. Tests that expect
    // an install to fail count on this.
    if (!package) throw std::runtime_error("refused: " + refusal_text(problem));
    const InstallPlan plan = plan_install(mod_version(*package->profile), mods);
    const bool fresh = plan.kind == Kind::install;
    // For a new mod an empty InstalledMod says that nothing is expected in the folder. Otherwise
    // the one from the plan is handed on.
    auto unpacking = Unpacking::start(*package, mods, plan.folder, fresh ? InstalledMod{} : plan.installed, problem);
    if (!unpacking) throw std::runtime_error("not unpacked: " + refusal_text(problem));
    // Each step does part of the work, so it is called until the status is no longer working. A
    // failure ends the loop too and shows in problem.
    while (unpacking->step(problem) == Unpacking::Status::working) {
    }
    EXPECT_FALSE(problem) << refusal_text(problem);
    EXPECT_EQ(unpacking->done_bytes(), package->unpacked_size);
    // Not used again, but it has to stay in scope until commit_change has returned, so that the
    // hold on the Mods folder lasts from unpacking through the move.
    const ModsFolderHold hold = unpacking->release();
    // Whatever is neither new nor the same becomes an update, also a plan of the kind
    // another_version: 2.0 over 1.0 replaces it here and is not put alongside.
    const Change change = fresh                                  ? Change::install
                          : plan.kind == Kind::already_installed ? Change::reinstall
                                                                 : Change::update;
    return commit_change(mods, plan.folder, change, plan.installed, moves);
  }
  ChangeResult roll_back() {
    return commit_change(mods, "tanks", Change::roll_back, read_installed_mod(mods / "tanks"), moves);
  }
  // "2.0 keeps 1.0"
  std::string state() const {
    // Reads everything from disk again, so it shows what a later run would find.
    const InstalledMod mod = read_installed_mod(mods / "tanks");
    const auto kept = read_kept_version(mods / "tanks");
    const std::string version = mod.readable() ? mod.mod.version : "nothing";
    // Profile and files must belong to the same version, otherwise a half-finished swap would pass
    // for a good one. With no mod there, "nothing" is compared with itself.
    EXPECT_EQ(mod.readable() ? text_of(mods / "tanks/units/tank.fbi") : version, version);
    return kept ? version + " keeps " + kept->mod.version : version;
  }
  std::size_t folders_left() const {
    std::size_t count = 0;
    for (const auto& entry : fs::directory_iterator{mods}) {
      // Adds one for each folder that is not the mod. Plain files, such as the lock, do not count.
      count += entry.is_directory() && entry.path().filename() != "tanks";
    }
    return count;
  }
};

}  // namespace

TEST_F(ModInstall, PackagesAreCheckedBeforeAnythingIsUnpacked) {
  const std::string good = manifest("tanks", "1.0", 1);
  // Rows without a last column expect an empty name. What macOS adds to archives does not count as
  // lying beside the mod's folder, but other/x does. In the clash it is the later entry that is
  // named. "aux" is a reserved device name on Windows, and the large profile is one long YAML
  // comment, so its size is the only thing wrong with it.
  const struct {
    const char* what;
    Files files;
    Refusal refusal;
    const char* name = "";
  } cases[] = {
      {"at the top", {{"ZQMOD.YAML", good}, {"a/b/c.txt", ""}}, Refusal::none},
      {"in one folder", {{"mod/", ""}, {"mod/zqmod.yaml", good}, {"__MACOSX/x", ""}, {".DS_Store", ""}}, Refusal::none},
      {"beside a folder", {{"mod/zqmod.yaml", good}, {"other/x", ""}}, Refusal::no_profile},
      {"no profile", {{"readme.txt", "hello"}}, Refusal::no_profile},
      {"clash", {{"zqmod.yaml", good}, {"a/x.txt", ""}, {"A/y.txt", ""}}, Refusal::case_clash, "A/y.txt"},
      {"name", {{"zqmod.yaml", good}, {"units/what?.txt", ""}}, Refusal::unsafe_name, "units/what?.txt"},
      {"errors", {{"zqmod.yaml", "id: [1"}}, Refusal::profile_errors},
      {"device id", {{"zqmod.yaml", manifest("aux", "1", 1)}}, Refusal::device_id, "aux"},
      {"large", {{"zqmod.yaml", std::string(300'000, '#')}}, Refusal::profile_too_large},
  };
  for (const auto& c : cases) {
    pack(c.files);
    const auto package = open();
    EXPECT_EQ(package.has_value(), c.refusal == Refusal::none) << c.what << ": " << refusal_text(problem);
    EXPECT_EQ(problem.kind, c.refusal) << c.what << ": " << problem.detail;
    EXPECT_EQ(problem.name, c.name) << c.what;
  }
  std::ofstream{file} << "just text";
  EXPECT_FALSE(open());
  EXPECT_EQ(problem.kind, Refusal::not_zip);

  // The single top folder is taken off, so m/a/b/c gives the folders "a" and "a/b" though the
  // archive has no entries for them. The profile under .backup is left out, which leaves two
  // files.
  pack({{"m/zqmod.yaml", good}, {"m/.backup/zqmod.yaml", good}, {"m/a/b/c", "123"}});
  const auto package = open();
  ASSERT_TRUE(package);
  EXPECT_TRUE(package->kept_version_left_out);
  EXPECT_EQ(package->folders, (std::vector<std::string>{"a", "a/b"}));
  EXPECT_EQ(package->files.size(), 2u);
}

TEST_F(ModInstall, AnUpdateKeepsTheVersionBeforeAndCanBeRolledBack) {
  EXPECT_TRUE(install("1.0", 1).done);
  EXPECT_EQ(state(), "1.0");
  // Reinstalling the only version there is does not make it a kept one.
  EXPECT_TRUE(install("1.0", 1).done) << "the same again";
  EXPECT_EQ(state(), "1.0");
  EXPECT_TRUE(install("2.0", 1).kept);
  EXPECT_EQ(state(), "2.0 keeps 1.0");
  // One version is kept at a time: with 3.0 in place 2.0 is kept, and 1.0 goes to the folders that
  // are to be discarded.
  EXPECT_TRUE(install("3.0", 1).kept);
  EXPECT_EQ(state(), "3.0 keeps 2.0");
  EXPECT_TRUE(install("3.0", 1).kept) << "a reinstalled mod keeps what it kept";
  EXPECT_EQ(state(), "3.0 keeps 2.0");
  // A rollback swaps the two versions, so a second one undoes the first.
  EXPECT_TRUE(roll_back().done);
  EXPECT_EQ(state(), "2.0 keeps 3.0");
  EXPECT_TRUE(roll_back().done);
  EXPECT_EQ(state(), "3.0 keeps 2.0");

  // With no change cut short, this just finds the folders that the changes above have put aside.
  const auto discards = recover_changes(mods, moves).discards;
  ASSERT_FALSE(discards.empty());
  // Without the write permission on a folder its files cannot be deleted on POSIX systems, so the
  // discarder has to restore it first.
  fs::permissions(discards[0] / "units", fs::perms::owner_write, fs::perm_options::remove);  // copied from a disc
  Discarder discarder;
  discarder.add(discards);
  // Adding folders deletes nothing yet; that happens in the steps.
  EXPECT_GT(folders_left(), 0u);
  // The limit makes a folder that cannot be deleted fail the test instead of hanging it.
  for (int steps = 0; discarder.busy() && steps < 1000; ++steps) discarder.step();
  EXPECT_EQ(folders_left(), 0u);
  EXPECT_EQ(state(), "3.0 keeps 2.0");
}

// Whichever rename is the last one before the power fails, the mod is afterwards as before or as wanted.
TEST_F(ModInstall, ChangesCutShortAreFinishedOrUndone) {
  const struct {
    const char* what;
    std::function<void()> change;
    const char *before, *after;
  } cases[] = {
      {"update", [this] { install("3.0", 1); }, "2.0 keeps 1.0", "3.0 keeps 2.0"},
      {"reinstall", [this] { install("2.0", 1); }, "2.0 keeps 1.0", "2.0 keeps 1.0"},
      {"roll back", [this] { roll_back(); }, "2.0 keeps 1.0", "1.0 keeps 2.0"},
  };
  for (const auto& c : cases) {
    bool cut_short = true;
    // Allows no rename at first, then one more in each round, until the change gets through. A
    // change of three renames takes four rounds, cut short before the first, second and third and
    // then complete.
    for (std::size_t allowed = 0; cut_short; ++allowed) {
      // The round before may have ended in either state, so both versions are installed afresh
      // with the limit lifted.
      fs::remove_all(mods);
      renames_allowed = 1000;
      install("1.0", 1);
      install("2.0", 1);
      ASSERT_EQ(state(), c.before);
      // The installs above have renamed folders too, and just those of the change itself may count
      // against the limit.
      renames.clear();
      renames_allowed = allowed;
      cut_short = false;
      try {
        c.change();
      } catch (const std::runtime_error&) {
        cut_short = true;
      }
      // The next run works normally again, and recovery may need renames of its own.
      renames_allowed = 1000;
      recover_changes(mods, moves);
      const std::string settled = state();
      EXPECT_TRUE(settled == c.before || settled == c.after) << c.what << " after " << allowed << ": " << settled;
      // A change that was not cut short must have arrived; being back at the start is good enough
      // just for the others.
      EXPECT_TRUE(cut_short || settled == c.after) << c.what << ": " << settled;
    }
  }
}

TEST_F(ModInstall, NothingElseInTheModsFolderIsTouched) {
  const auto plan = [this](const std::string& version, int revision) {
    return plan_install({"tanks", "Tanks", version, revision}, mods);
  };
  // The Mods folder does not exist yet, which a plan has to bear.
  EXPECT_EQ(plan("1.0", 1).kind, Kind::install);
  install("1.0", 3);
  // Revision 3 is installed, so 3 is the same, 4 an update and 2 older, all with an equal version.
  EXPECT_EQ(plan("1.0", 3).kind, Kind::already_installed);
  EXPECT_EQ(plan("1.0", 4).kind, Kind::update);
  EXPECT_TRUE(plan("1.0", 2).older);
  const InstallPlan other = plan("2.0 Beta", 1);
  EXPECT_EQ(other.kind, Kind::another_version);
  // The folder name is made of the id and the version, in lower case and with a hyphen for the
  // space.
  EXPECT_EQ(other.alongside, "tanks-2.0-beta");
  install("~", 1);
  EXPECT_EQ(plan("", 1).kind, Kind::already_installed) << "a null is no version";

  fs::remove_all(mods / "tanks");
  // A file now has the name that the mod's folder would need.
  std::ofstream{mods / "tanks"} << "a file of the player's";
  EXPECT_EQ(plan("1.0", 1).kind, Kind::folder_in_use);

  pack_version("1.0", 1);
  const auto package = open();
  ASSERT_TRUE(package);
  // Start looks at the folder itself and does not rely on a plan, because the folder may have
  // changed since the plan was made.
  EXPECT_FALSE(Unpacking::start(*package, mods, "tanks", {}, problem));
  EXPECT_EQ(problem.kind, Refusal::folder_changed);
  EXPECT_EQ(text_of(mods / "tanks"), "a file of the player's");
}

TEST_F(ModInstall, ADamagedPackageLeavesNothingBehind) {
  pack({{"zqmod.yaml", manifest("tanks", "1.0", 1)}, {"units/tank.fbi", "some text that stays as it is"}});
  std::string bytes = text_of(file);
  const auto place = bytes.find("some text");
  // The text can be found in the archive just when it was stored uncompressed; otherwise there is
  // no known byte to damage.
  if (place == bytes.npos) GTEST_SKIP() << "the writer packs so short a text";
  // One byte changes and no length does, so the archive still opens. The mismatch with the
  // recorded checksum comes out when the file is unpacked.
  bytes[place] = 'X';
  std::ofstream{file, std::ios::binary} << bytes;
  const auto package = open();
  ASSERT_TRUE(package);
  auto unpacking = Unpacking::start(*package, mods, "tanks", {}, problem);
  ASSERT_TRUE(unpacking);
  Unpacking::Status status;
  // The status is assigned in the condition so that the one that ended the loop can be checked
  // afterwards.
  while ((status = unpacking->step(problem)) == Unpacking::Status::working) {
  }
  EXPECT_EQ(status, Unpacking::Status::failed);
  EXPECT_EQ(refusal_text(problem), "It is damaged: units/tank.fbi does not unpack as recorded.");
  Discarder discarder;
  // Abandon hands over what was unpacked so far, and the discarder deletes it.
  discarder.add(unpacking->abandon());
  while (discarder.busy()) discarder.step();
  EXPECT_EQ(folders_left(), 0u);
  EXPECT_EQ(state(), "nothing");
}

TEST_F(ModInstall, AFolderThatCannotBeWrittenIsNotTakenForABusyOne) {
  install("1.0", 1);
  // The first install has left the lock file here. A folder of the same name makes opening it fail
  // with an error that does not mean another program holds it.
  fs::remove(mods / ".zqmod-lock");
  fs::create_directory(mods / ".zqmod-lock");  // no file can be made there
  EXPECT_THROW(install("2.0", 1), std::runtime_error);
  EXPECT_EQ(problem.kind, Refusal::not_put_in_place);
  EXPECT_NE(problem.detail.find("Is a directory"), std::string::npos) << problem.detail;
  EXPECT_NE(roll_back().refusal, Refusal::folder_busy);
  EXPECT_FALSE(recover_changes(mods, moves).held_elsewhere);
  EXPECT_EQ(refusal_to_write(std::make_error_code(std::errc::no_space_on_device)), Refusal::disk_full);
  EXPECT_EQ(refusal_to_write(std::make_error_code(std::errc::permission_denied)), Refusal::no_rights);
}

TEST_F(ModInstall, AVersionThatCouldNotBePutBackIsToldWithItsPlace) {
  install("1.0", 1);
  // The first rename works and moves the old version aside. exchange returns the value before, so
  // every later call fails: the new version cannot go in and the old one cannot come back.
  moves.rename = [aside = false](const fs::path& from, const fs::path& to) mutable {
    std::error_code error;
    if (std::exchange(aside, true)) return std::make_error_code(std::errc::file_exists);  // another program's
    fs::rename(from, to, error);
    return error;
  };
  const ChangeResult result = install("2.0", 1);
  ASSERT_FALSE(result.done);
  const fs::path old = mods / ".zqmod-old-tanks";
  EXPECT_TRUE(fs::exists(old / "zqmod.yaml"));
  // The old version is still whole in its side folder, so the message has to name that place, or
  // the player could not find it.
  EXPECT_NE(result.text.find(old.string()), std::string::npos) << result.text;
  const ModPrompt prompt = refused_prompt("tanks.zqmod", result.problem(), result.left.empty());
  EXPECT_EQ(prompt.prompt.paragraphs.back().text, old.string());
  const ModPrompt not_back = not_rolled_back_prompt("Tanks", result.problem());
  EXPECT_EQ(not_back.prompt.title, "MOD NOT ROLLED BACK");
  EXPECT_EQ(not_back.prompt.paragraphs.back().text, old.string());
}

TEST_F(ModInstall, TheModThatIsPlayedChangesBetweenTwoRuns) {
  install("1.0", 1);
  install("2.0", 1);
  const InstalledMod installed = read_installed_mod(mods / "tanks");
  // Just notes the change, as the state below shows; finish_pending_change carries it out. The
  // incoming version is the kept one, so 2.0 must have been installed over 1.0 before.
  set_pending_change({.mods_folder = mods,
                      .name = "tanks",
                      .change = Change::roll_back,
                      .incoming = read_kept_version(mods / "tanks")->mod,
                      .installed = installed});
  EXPECT_EQ(state(), "2.0 keeps 1.0");
  finish_pending_change(moves);
  EXPECT_EQ(state(), "1.0 keeps 2.0");
  const auto outcome = take_change_outcome();
  ASSERT_TRUE(outcome);
  // Taking the outcome clears it, so the player is told once.
  EXPECT_FALSE(take_change_outcome());
  const ModPrompt prompt = updated_prompt(outcome->change.change, outcome->change.incoming,
                                          outcome->change.installed.mod, mods / "tanks", outcome->result, false);
  // After the rollback the incoming version is the current one and the one installed before is
  // kept.
  EXPECT_EQ(prompt.prompt.paragraphs[0].text, "Tanks is back to 1.0. 2.0 is kept, and ROLL BACK brings it back.");
  EXPECT_EQ(prompt.answers, (std::vector{Answer::open_folder, Answer::ok}));
}

TEST_F(ModInstall, QuestionsNeverDropAKeptVersionByEnterAlone) {
  install("1.0", 1);
  const auto question = [this](const std::string& version, int revision) {
    const Incoming incoming{"tanks", "Tanks", version, revision};
    return question_prompt(plan_install(incoming, mods), incoming, "tanks.zqmod", mods, true);
  };
  const auto focused = [](const ModPrompt& prompt) {
    // The focus is an index into the answers, and so is yes_button below.
    return prompt.answers[static_cast<std::size_t>(prompt.prompt.focused)];
  };
  // Version 1.0 is the same on both sides, so the text names the revisions. Nothing is kept yet,
  // so Enter may replace.
  const ModPrompt update = question("1.0", 2);
  EXPECT_EQ(update.prompt.paragraphs[0].text,
            "Tanks 1.0, revision 1, is installed. Replace it with revision 2 from tanks.zqmod?");
  EXPECT_EQ(focused(update), Answer::replace);
  install("2.0", 1);
  const ModPrompt other = question("3.0", 1);
  // 2.0 now keeps 1.0, and an update to 3.0 would drop it. The focus therefore moves to cancel,
  // while the yes button still replaces.
  EXPECT_EQ(focused(other), Answer::cancel);
  EXPECT_EQ(other.answers[static_cast<std::size_t>(other.prompt.yes_button)], Answer::replace);
  const ModPrompt refused =
      refused_prompt("x.zqmod", {.kind = Refusal::profile_errors, .lines = {"1", "2", "3", "4", "5"}}, true);
  // Three of the five lines are shown, and 5 - 3 = 2 are summed up in the sixth paragraph.
  ASSERT_EQ(refused.prompt.paragraphs.size(), 7u);
  EXPECT_EQ(refused.prompt.paragraphs[5].text, "And 2 more; the log has them all.");
}
