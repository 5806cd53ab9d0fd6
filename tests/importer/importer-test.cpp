// The importer: its model with stand-in services, its window on the fixture's disc, and the real program.
#include <gmock/gmock.h>

#include <future>

#include "content/import-content.h"
#include "importer/game-program.h"
#include "importer/window.h"
#include "platform/forms/loop.h"
#include "support/command.h"
#include "support/hand.h"
#include "support/places.h"
#include "support/programs/started-program.h"
#include "support/virtual-display.h"

namespace kry::importer {
namespace {

namespace fs = std::filesystem;
namespace forms = zq::platform::forms;
namespace test = zq::test;
using testing::StartsWith;

constexpr const char* needs_attention = "Content needs attention. Review the report below.";

struct Importer : testing::Test {
  test::TemporaryFolder folder;
  // Canonical, so that links in the temporary path cannot make equal paths look different.
  const fs::path home = fs::canonical(folder.path());
  // Both are built from home and must be declared after it. The quotes, the ampersand and the
  // letters outside ASCII try how paths are handled.
  const fs::path sources = home / "sources", destination = home / "a \"b\" & игра";

  // Must run before a test uses the folders below sources, such as game, disc and letters.
  void write_sources() {
    test::StartedProgram writer{
        {"fixture-game", test::source_folder() / "tools/fixture-game/content", home / "unused", "--import", sources},
        home};
    ASSERT_EQ(writer.finish(), 0) << writer.output();
  }

  // Gives up after ten minutes, so an operation that hangs fails the caller's next check and does
  // not block the run.
  static void settle(Window& window) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes{10};
    while (window.model.state().busy && std::chrono::steady_clock::now() < deadline) forms::wait(10);
  }

  // Answers the status line.
  static std::string press(Window& window, int control, const fs::path& answer = {}) {
    // Set before the click, since the click may open a chooser that needs the answer. Without an
    // answer the list stays as it was.
    if (!answer.empty()) forms::scripted_answers() = {answer};
    // A click that the form does not take changes no status, so a word of its own tells it from
    // the outcome of an operation.
    if (!window.form.click(control)) return "refused";
    settle(window);
    return window.form.text(id::status);
  }
};

TEST_F(Importer, OnlyAWholeGameCanBeLaunched) {
  write_sources();
  Window window{home / "small", production_services()};
  // Nothing has been inspected yet.
  EXPECT_EQ(press(window, id::import_files), "refused");
  EXPECT_EQ(press(window, id::source_folder, sources / "letters"), needs_attention);
  EXPECT_THAT(press(window, id::source_folder, sources / "game"), StartsWith("Inspection complete."));
  EXPECT_THAT(press(window, id::import_files), StartsWith("Import verified."));
  // The small game passes import and verification, but that alone does not allow a launch.
  EXPECT_EQ(press(window, id::launch), "refused");

  press(window, id::source_folder, sources / "disc");
  EXPECT_EQ(press(window, id::import_files), needs_attention);  // another archive of that name lies there
  // No folder can be created below /proc, so this import has to fail.
  press(window, id::change, "/proc/nowhere");
  press(window, id::inspect);
  EXPECT_EQ(press(window, id::import_files), needs_attention);
  // A new destination makes the earlier inspection void, which is why the next import is refused.
  press(window, id::change, destination);
  EXPECT_EQ(press(window, id::import_files), "refused") << "until the source is inspected again";
  press(window, id::inspect);
  EXPECT_THAT(press(window, id::import_files), StartsWith("Import verified."));
  EXPECT_TRUE(window.form.at(id::launch).enabled);

  // A second window on the same destination knows only what lies on disk, and verifying that must
  // be enough to allow the launch.
  Window restarted{destination, production_services()};
  EXPECT_THAT(press(restarted, id::verify), StartsWith("Installed content verified."));
  EXPECT_TRUE(restarted.form.at(id::launch).enabled);
  // Cuts the archive short, so that it can no longer be read as a whole.
  fs::resize_file(sources / "disc/brunma1.hpi", 100'000);
  EXPECT_EQ(press(restarted, id::archive, sources / "disc/brunma1.hpi"), needs_attention);
}

TEST_F(Importer, ASlowImportHoldsTheWindowUntilItIsCancelledAndThenResumes) {
  write_sources();
  Services services = production_services();
  // Atomic because the import reports from another thread than the one that runs the window and
  // this test.
  std::atomic<bool> slow = true, copying = false;
  std::string fingerprint;
  // Wraps the real import and replaces only its progress callback, so that the test decides how
  // long copying lasts.
  services.import_content = [&](const fs::path& from, const fs::path& to, content::Options options) {
    options.progress = [&](const content::Progress& progress) {
      // Each report sets copying anew. Once a file has been copied, the worker stays in this loop
      // until slow is cleared or the import is cancelled, which leaves an import broken off
      // halfway.
      for (copying = progress.phase == "Copied"; slow && copying && !*options.cancel;) std::this_thread::yield();
    };
    auto inventory = content::import_content(from, to, options);
    // Reached only if the import returns, not if it throws.
    fingerprint = inventory.fingerprint;
    return inventory;
  };
  Window window{destination, services};
  press(window, id::source_folder, sources / "disc");
  ASSERT_TRUE(window.form.click(id::import_files));
  // Keeps the window running until the worker is held in its loop. The checks that follow need an
  // operation that is surely still under way.
  for (int turn = 0; turn < 12'000 && !copying; ++turn) forms::wait(10);
  EXPECT_FALSE(window.form.close());
  EXPECT_EQ(window.form.text(id::status), "Cancel or finish the current operation before closing.");
  EXPECT_EQ(press(window, id::verify), "refused");
  // The flag set by this click frees the worker, and press then waits until the model is no longer
  // busy.
  EXPECT_THAT(press(window, id::cancel), StartsWith("Operation cancelled."));

  slow = false;
  press(window, id::inspect);
  EXPECT_THAT(press(window, id::import_files), StartsWith("Import verified."));
  // The resumed import must end with the same content as one that was never interrupted, made here
  // in a fresh folder.
  EXPECT_EQ(fingerprint, content::import_content(sources / "disc", home / "unbroken").fingerprint);
}

// The inspection throws first and the report on it throws next. Both errors must appear, in that
// order, and the second must not hide the first.
TEST_F(Importer, AReportThatFailsListsEveryError) {
  Services services = production_services();
  services.inspect = [](const fs::path&, const content::Options&) -> content::Inventory {
    throw std::runtime_error("one");
  };
  services.report = [](const content::Inventory&) -> std::string { throw std::runtime_error("two"); };
  Window window{destination, services};
  EXPECT_EQ(press(window, id::source_folder, home), needs_attention);
  EXPECT_EQ(window.form.text(id::report),
            "The operation could not produce its content report.\n\nERROR: one\nERROR: two");
  EXPECT_THROW(Model(destination, {}), std::invalid_argument);
}

TEST_F(Importer, TheProgramFindsTheGameWithoutADisplay) {
  test::StartedProgram near{{"kry-importer", "--check-game-executable"}, home};
  EXPECT_EQ(near.finish(), 0);
  EXPECT_EQ(near.output(), (fs::canonical(test::program_folder()) / "HalveksBrunmark\n").string());
  // The last word stands for the program's own path. No game lies beside it, so the answer is
  // status 1 and no output.
  test::StartedProgram far{{"kry-importer", "--check-game-executable", home / "a/b/kry-importer"}, home};
  EXPECT_EQ(far.finish(), 1);
  EXPECT_EQ(far.output(), "");
  test::StartedProgram help{{"kry-importer", "--help"}, home};
  EXPECT_EQ(help.finish(), 0);
  EXPECT_THAT(help.output(), StartsWith("Usage: kry-importer"));
  std::string message;
  EXPECT_FALSE(windows::launch_game(home / "none", home, message));
  // 2 is the system's code for a file that does not exist.
  EXPECT_EQ(message, "The game could not start (error 2).");
}

// A script stands beside a copy of the importer, and tells how it was started. That may be more than once.
TEST_F(Importer, TheProgramImportsAndLaunchesByItsAccessKeys) {
  write_sources();
  fs::copy_file(test::program_folder() / "kry-importer", home / "kry-importer");
  // Writes each argument with a bar behind it. The file is filled under a name made from the
  // process number and then renamed, so the test never reads half of it and two starts do not mix.
  const std::string script = "#!/bin/sh\nprintf '%s|' \"$@\" >$$.tmp; mv $$.tmp started\n";
  test::write_file(home / "HalveksBrunmark", {script.begin(), script.end()});
  fs::permissions(home / "HalveksBrunmark", fs::perms::owner_all);
  // Declared before the hand and the importer, so it is destroyed after both and they never lose
  // their display.
  const test::VirtualDisplay display;
  test::Hand hand{display.name()};
  test::StartedProgram importer{{home / "kry-importer"}, home, {"DISPLAY=" + display.name()}};
  const fs::path managed = home / "x \"y\" & z";
  fs::create_directory(managed);
  for (const auto& [key, path] : {std::pair{"Alt_L+c", managed}, {"Alt_L+f", sources / "disc"}}) {
    hand.await(program_title);
    hand.key(key);
    hand.await("Choose a");
    hand.type(path);
    hand.key("Return");
    // Waits until the chooser is gone, or the next keys would go to it and not to the main window.
    ASSERT_TRUE(hand.until([&] { return !hand.find("Choose a"); }));
  }
  hand.await(program_title);
  // The comma presses the key and answers false, so it is pressed again until files arrive. A
  // press that comes while the window is still busy is thus not lost.
  ASSERT_TRUE(hand.until([&] { return !fs::is_empty(managed) || (hand.key("Alt_L+v"), false); }));
  ASSERT_TRUE(hand.until([&] { return fs::exists(home / "started") || (hand.key("Alt_L+l"), false); }));
  const auto told = test::read_file(home / "started");
  // Two arguments and no more: the blanks, quotes and ampersand in the path must not have split
  // it.
  EXPECT_EQ(std::string(told.begin(), told.end()), "--remember-game-dir|" + managed.string() + '|');
  hand.close();
  EXPECT_EQ(importer.finish(), 0) << importer.output();
}

}  // namespace
}  // namespace kry::importer
