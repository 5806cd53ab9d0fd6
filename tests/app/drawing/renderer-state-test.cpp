// Render drivers over several runs of the program, of which some end badly.
#include "app/drawing/renderer/records/renderer-state.h"

#include <gtest/gtest.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <filesystem>
#include <functional>

#include "platform/storage/preferences.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app::renderer_state;

// Called with the path of whatever is about to be synced; empty when no test is listening.
static std::function<void(const std::filesystem::path&)> on_sync;

// The program's own calls end up here, and go on to the system.
extern "C" int fsync(int file) {
  // Linux lists open descriptors as links under /proc/self/fd, which turns the number back into a
  // path.
  if (on_sync) on_sync(std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file)));
  // Goes to the kernel directly, as a call to fsync would come back to this function.
  return static_cast<int>(syscall(SYS_fsync, file));
}

namespace {

// Plays several runs of the program over one records folder. Each start() is a new run, and a
// state that is destroyed without clean_exit() counts as a crash, because its sentinel stays on
// the disk. The lines are those told since the latest start().
struct Runs : testing::Test {
  test::TemporaryFolder folder;
  RecordRules rules;
  std::vector<std::string> lines;

  RendererState start(const char* version = "0.7.1") {
    lines.clear();
    RendererState state{folder / "records", version, rules,
                        [this](std::string_view line) { lines.emplace_back(line); }};
    // What the last run left is judged before writing, so that a strike found now is in the file
    // for the run after this one.
    state.resolve_leftovers();
    state.write();
    return state;
  }
  // Ends without a word while the driver's first use is tried.
  void crash_in_trial(const char* driver) {
    RendererState state = start();
    EXPECT_TRUE(state.write_trial({.driver = driver}));
    // The state ends here with its sentinel still set, and the next start() finds it.
    state.set_sentinel({SentinelStage::probe, {}, driver});
  }
};

}  // namespace

TEST_F(Runs, ADriverThatStopsTheProgramTwiceIsNotAcceleratedAgain) {
  crash_in_trial("direct3d12");
  EXPECT_TRUE(lines.empty());
  crash_in_trial("direct3d12");
  // The line comes from the start of the second run, which found the sentinel of the first. The
  // second crash is counted by the third start, and two strikes end acceleration.
  EXPECT_EQ(lines, std::vector<std::string>{
                       "the last run ended without a clean exit (probe direct3d12); a strike against direct3d12"});
  const RendererState third = start();
  EXPECT_FALSE(acceleration_allowed(third.records, "direct3d12"));
  EXPECT_TRUE(acceleration_allowed(third.records, "opengl"));
  EXPECT_TRUE(acceleration_allowed(start("0.8").records, "direct3d12")) << "a new version makes a new start";
}

// Or a driver that freezes the whole machine would be tried again at the next start.
TEST_F(Runs, ATrialIsOnTheDiskUnderItsNameBeforeTheDriverIsUsed) {
  RendererState state = start();
  bool kept = false;
  on_sync = [&](const std::filesystem::path& synced) {
    // The path is compared with the folder and not the file: when the directory is synced, the
    // records must already lie under their final name and hold the trial. A sync of the file alone
    // would not make its name last.
    kept |= synced == folder / "records" && platform::preferences::load(synced / records_file_name).contains("trial");
  };
  EXPECT_TRUE(state.write_trial({.driver = "vulkan"}));
  // The hook refers to locals of this test and must not outlive them.
  on_sync = {};
  EXPECT_TRUE(kept);
}

TEST_F(Runs, ACleanRunForgives) {
  crash_in_trial("opengl");
  {
    RendererState state = start();
    // The start gave opengl a strike for the crash. Passing the start and leaving cleanly takes it
    // away, so the crash below is a first one again.
    EXPECT_TRUE(note_start_passed(state.records, {SentinelStage::standard, {}, "opengl"}, true, rules));
    state.clean_exit();
  }
  EXPECT_FALSE(std::filesystem::exists(folder / "records" / sentinel_file_name));
  crash_in_trial("opengl");
  EXPECT_TRUE(acceleration_allowed(start().records, "opengl")) << "the first strike again";
}

TEST_F(Runs, ASecondCopyBesideARunningOneTakesNothingForACrash) {
  crash_in_trial("opengl");
  RendererState first = start();
  EXPECT_TRUE(first.write_trial({.driver = "vulkan"}));
  first.set_sentinel({SentinelStage::probe, {}, "vulkan"});
  {
    // While the first copy runs, its sentinel is not a sign of a crash: the second one tells
    // nothing and has no record of vulkan.
    RendererState second = start();
    EXPECT_TRUE(lines.empty());
    EXPECT_TRUE(find_driver(second.records, "opengl")) << "what earlier runs found counts for it too";
    EXPECT_FALSE(find_driver(second.records, "vulkan"));
    EXPECT_TRUE(second.write_trial({.driver = "vulkan"}));
    second.clean_exit();
  }
  // The clean exit of the second copy must leave the sentinel of the first in place.
  EXPECT_TRUE(std::filesystem::exists(folder / "records" / sentinel_file_name));
  // Assigning an empty state ends the first run without clean_exit(), so from now on its sentinel
  // does mean a crash.
  first = {};
  EXPECT_TRUE(find_driver(start().records, "vulkan")) << "the first one has ended without a word";
}

TEST_F(Runs, DriversThatCannotEvenStartArePassedOver) {
  // The temporary state is gone at the end of the statement, which leaves the sentinel behind. The
  // second of these crashes is counted by the start() in the line below.
  for (int run = 0; run < 2; ++run) start().set_sentinel({SentinelStage::create, {}, "vulkan"});
  EXPECT_EQ(failed_driver_list(start().records), std::vector<std::string>{"vulkan"});
  for (int run = 0; run < 3; ++run) start().set_sentinel({SentinelStage::create, {}, "software"});
  EXPECT_EQ(failed_driver_list(start().records), std::vector<std::string>{"vulkan"}) << "there is nothing else left";
}

TEST_F(Runs, WithoutAFileNothingIsTried) {
  // A directory under the name of the records file makes writing it fail.
  std::filesystem::create_directories(folder / "records" / records_file_name);
  RendererState state = start();
  EXPECT_FALSE(state.write_trial({.driver = "opengl"}));
  EXPECT_FALSE(state.write());
  // Three attempts to write have failed, the first of them within start(), but there are two
  // lines.
  EXPECT_EQ(lines.size(), 2u) << "each is told once";
}

TEST(FailureRules, StrikeFirstAndRecordTheSecondTime) {
  // Strikes have lasting results by their kind: present marks the driver as failed, call ends
  // acceleration, and card ends the full path. A lost device does the first two at once, without a
  // second strike. The software driver gets none of them.
  const struct {
    Strike strike;
    const char* driver;
    bool unusable_at_once, failed_driver, accelerated_unusable, full_unusable;
  } cases[] = {
      {{StrikeKind::present, {}, "SDL_RenderPresent"}, "opengl", false, true, false, false},
      {{StrikeKind::call, {}, "SDL_CreateTexture"}, "opengl", false, false, true, false},
      {{StrikeKind::card, {}, "upload"}, "opengl", false, false, false, true},
      {{StrikeKind::lost}, "opengl", true, true, true, false},
      {{StrikeKind::present, {}, "SDL_RenderPresent"}, "software", false, false, false, false},
  };
  for (const auto& c : cases) {
    Records records;
    EXPECT_EQ(note_running_failure(records, c.driver, c.strike, false, {}).recorded, c.unusable_at_once);
    EXPECT_FALSE(note_running_failure(records, c.driver, c.strike, false, {}).changed) << "one strike for each run";
    // Going through text drops what held for the one run, so that the same failure can strike
    // again.
    records = parse_records(format_records(records, "1"), "1");  // the next run
    note_running_failure(records, c.driver, c.strike, false, {});
    const DriverRecords driver = *find_driver(records, c.driver);
    EXPECT_EQ(static_cast<bool>(driver.failed_driver), c.failed_driver) << c.strike.detail;
    EXPECT_EQ(static_cast<bool>(driver.accelerated_unusable), c.accelerated_unusable) << c.strike.detail;
    EXPECT_EQ(static_cast<bool>(driver.full_unusable), c.full_unusable) << c.strike.detail;
  }
}

TEST_F(Runs, ForgivenessThatIsNotConfirmedTakesNothingAway) {
  RendererState state = start();
  const Values records{{"accelerated-unusable.opengl", "lost Card 0.7.1"},
                       {"adapter", "Card"},
                       {"scale-level.opengl", "3 Card 0.7.1 1.250"},
                       {"scale-level.vulkan", "1 Card 0.7.1 0.500"}};
  // These records are set after start() has written, so they are in memory alone; what the last
  // line reads was put on the disk by clear() or clean_exit().
  state.records = parse_records(records, "0.7.1");
  state.clear();
  EXPECT_TRUE(state.records.drivers.empty());
  state.clean_exit();
  EXPECT_EQ(format_records(start().records, "0.7.1"), records);
}

TEST(RendererRecords, KeepWhatBelongsToThisMachine) {
  // The adapter has two spaces here and one in the entries, which match since its name is
  // normalised first. The double space after "lost" in the last entry is not forgiven.
  const Values values{{"adapter", "Card  3000"},
                      {"strike.direct3d12", "lost Card 3000 0.7.1"},
                      {"strike.opengl", "call SDL_CreateTexture Card 3000 0.7.1"},
                      {"failed-driver.vulkan", "stopped Card 3000 0.7.1 told"},
                      {"trial", "path magnify direct3d11"},
                      // Not these: another card, another version, a word that isn't one, the last resort.
                      {"strike.a", "lost Card 0.7.1"},
                      {"strike.b", "lost Card 3000 0.7"},
                      {"failed-driver.c", "call Card 3000 0.7.1"},
                      {"failed-driver.software", "stopped Card 3000 0.7.1"},
                      {"strike.d", "lost  Card 3000 0.7.1"}};
  const Records records = parse_records(values, "0.7.1");
  EXPECT_EQ(records.ignored, 5u);
  // The driver of the trial, direct3d11, gets no record of its own, which leaves direct3d12,
  // opengl and vulkan.
  EXPECT_EQ(records.drivers.size(), 3u);
  EXPECT_TRUE(find_driver(records, "vulkan")->failed_driver.told);
  const Values written = format_records(records, "0.7.1");
  // The adapter, two strikes, the failed driver and the trial; ignored entries are not written
  // back.
  EXPECT_EQ(written.size(), 5u);
  EXPECT_EQ(written.at("strike.opengl"), values.at("strike.opengl"));
  EXPECT_EQ(written.at("trial"), values.at("trial"));

  // Blanks and control characters in a row become one space, and those at the ends go. A name with
  // nothing left is "unknown".
  EXPECT_EQ(normalise_adapter(" \t A\x01\x02 B "), "A B");
  EXPECT_EQ(normalise_adapter(" "), "unknown");
}

TEST(RendererRecords, KeepDensityAndScale) {
  const Values values{
      {"adapter", "Card 3000"}, {"native-density", "opengl 0.7.1"}, {"scale-level.opengl", "3 Card 3000 0.7.1 1.250"}};
  Records records = parse_records(values, "0.7.1");
  EXPECT_EQ(format_records(records, "0.7.1"), values);
  EXPECT_EQ(native_density_driver(records, "0.7.1"), "opengl");
  // Native density holds for the version that noted it, so another version has to find out anew.
  EXPECT_FALSE(native_density_driver(records, "0.7.2"));
  // A run that refutes the density removes the entry and reports a change.
  EXPECT_TRUE(note_density_run_end(records, "opengl", "0.7.1", {.refuted = true}, {}));
  EXPECT_FALSE(records.native_density);
}

TEST(RendererRecords, SentinelsAreWrittenAndRead) {
  // Reading and writing must give the same text back, with the list of drivers after "via" in its
  // order.
  for (const char* text :
       {"standard software via direct3d11,opengl", "path magnify opengl", "create vulkan", "running opengl"}) {
    const auto sentinel = parse_sentinel(text);
    ASSERT_TRUE(sentinel) << text;
    EXPECT_EQ(format_sentinel(*sentinel), text);
  }
  // In turn: nothing at all, no driver, an empty name in the list, a path without its driver, an
  // unknown stage, and a word too many.
  for (const char* text : {"", "standard", "standard software via a,,b", "path opengl", "gone opengl", "standard a b"})
    EXPECT_FALSE(parse_sentinel(text)) << text;
}
