// The campaign run, from the program's options to its report and exit status.
#include <gmock/gmock.h>

#include <fstream>
#include <functional>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "support/places.h"
#include "ui/dialogs/dialog-stack.h"

using namespace zq;
using namespace zq::app;
using sim::match_runtime::Match;
using testing::ContainsRegex;
using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;

namespace {

// A test sets the options and perhaps a rig, then calls run(), which builds a new Runtime each
// time. So one test can run the campaign repeatedly with changed options.
struct CampaignRun : testing::Test {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  Options options;
  int status = -1;
  // Static, so that the hook in run(), which captures nothing, and plain functions such as
  // break_next_tick can reach it.
  static inline std::function<void(Match&)>
      rig;  // done once, when a match is next drawn: as it begins, and every 300 ticks

  CampaignRun() {
    assets.discover("", {});
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    options.mute = options.unattended = options.fixed_clock = options.headless_check = options.skip_intro = true;
    options.seed = 1;
    options.campaign = "arm basics";
    options.mission = 3;  // behind the lessons come drills
  }
  // The rig outlives the fixture: one that was not used up would go off in the next test.
  ~CampaignRun() override {
    rig = nullptr;
    ui::frontend_dialogs::reset_dialogs();
  }

  // What the run prints, and why it fails.
  std::string run() {
    Extension extension;
    extension.draw_match_hud = [](void*, Runtime& runtime) {
      // The exchange empties rig before the call, so the called function may put a new one in its
      // place, as break_next_tick does.
      if (runtime.match && rig) std::exchange(rig, nullptr)(*runtime.match);
    };
    const auto runtime = std::make_unique<Runtime>(options, assets, extension, nullptr, nullptr, nullptr);
    testing::internal::CaptureStdout();
    std::string failure;
    // Caught here so that the capture of the output is ended after a failure too. The message is
    // put behind the printed text, so tests find both in one string.
    try {
      status = runtime->run();
    } catch (const std::runtime_error& error) {
      status = -1;
      failure = error.what();
    }
    return testing::internal::GetCapturedStdout() + failure;
  }
};

// Player 1 is the computer and player 0 the human, so emptying one side decides the match.
void win(Match& match) { destroy_player_units(match, 1); }
void lose(Match& match) { destroy_player_units(match, 0); }
// Arms itself again for the next call. In a run of 605 ticks it is called at 0, 300 and 600, which
// fails ticks 1, 301 and 601. The middle text differs by one capital and so must be tallied apart
// from the other two.
void break_next_tick(Match& match) {
  match.fault.raise(match.world.game_tick == 300 ? "Out of gears" : "out of gears");
  CampaignRun::rig = break_next_tick;
}

}  // namespace

TEST_F(CampaignRun, CountsTheUnitsEveryThreeHundredTicks) {
  options.match_ticks = 301;
  const std::string log = run();
  EXPECT_THAT(log,
              HasSubstr("campaign tick     0: units 16 (player 10, computer 6) projectiles 0\ncampaign tick   300: "));
  EXPECT_THAT(log, Not(HasSubstr("restart")));
  EXPECT_THAT(log, EndsWith("): 301 ticks, 0 failed ticks, 0 distinct errors, outcome ongoing at tick 0\n"));
  EXPECT_EQ(status, 0);
}

TEST_F(CampaignRun, FailedTicksAreTalliedByTheirTextAndTheRunGoesOn) {
  options.match_ticks = 605;
  rig = break_next_tick;
  const std::string log = run();
  EXPECT_THAT(log, HasSubstr("campaign error: first tick 1, 2 ticks: out of gears\n"
                             "campaign error: first tick 301, 1 ticks: Out of gears\n"));
  EXPECT_THAT(log, HasSubstr("): 605 ticks, 3 failed ticks, 2 distinct errors"));
  EXPECT_EQ(status, 1);
}

TEST_F(CampaignRun, EndsWithTheOutcomeUnlessToldToGoPastIt) {
  options.match_ticks = 400;
  rig = win;
  const std::string log = run(), told = "campaign outcome: victory at tick ";
  ASSERT_THAT(log, HasSubstr(told));
  // Reads the number and drops the log behind it. A run that stops at its outcome must have lasted
  // exactly that many ticks.
  const std::string tick = std::to_string(std::stoi(log.substr(log.find(told) + told.size())));
  const std::string rest = " ticks, 0 failed ticks, 0 distinct errors, outcome victory at tick " + tick + "\n";
  EXPECT_THAT(log, EndsWith("): " + tick + rest));

  options.past_outcome = true;
  // The first run used up its rig. With the same seed the outcome must fall on the same tick,
  // though the run now goes on to 400.
  rig = win;
  const std::string longer = run();
  EXPECT_THAT(longer, EndsWith("): 400" + rest));
  // The first and the last place being one means that the outcome is told once, not at every tick
  // after it.
  EXPECT_EQ(longer.find(told), longer.rfind(told));
}

TEST_F(CampaignRun, ARestartCountsTheMissionsTicksAnew) {
  options.campaign = "arm campaign";
  options.mission = 3;
  options.restart_at = 10;
  options.match_ticks = 308;
  const std::string log = run();
  EXPECT_THAT(log,
              HasSubstr("campaign restart: at tick 10 the mission started over with 18 units (player 7, computer 11)"));
  EXPECT_THAT(log, Not(HasSubstr("campaign tick   300")));
  // Without a restart, 301 ticks are enough for this line. The ticks before the restart do not
  // count towards it, so 308 are too few here and 309 suffice.
  options.match_ticks = 309;
  EXPECT_THAT(run(), HasSubstr("campaign tick   300"));
}

TEST_F(CampaignRun, OrdersWinAMissionAndTheNextBegins) {
  // At the usual difficulty both lines are equally strong, and luck decides.
  std::ofstream{*options.preferences_file} << "zaqmire-preferences 1\n\"Brunmark|Difficulty\" \"0\"\n";
  options.give_orders = true;
  options.match_ticks = 2000;
  options.snapshot = folder / "c.ppm";
  const std::string log = run();
  EXPECT_THAT(log, ContainsRegex("campaign advance: run tick [0-9]+: mission 4 [^\n]*\ncampaign tick     0: "));
  // The pictures are named after the snapshot, with the occasion and the mission's number put
  // before the ending.
  for (const char* picture : {"c-briefing-3.ppm", "c-outcome-3.ppm", "c-end-3.ppm", "c-briefing-4.ppm", "c.ppm"}) {
    EXPECT_TRUE(std::filesystem::exists(folder / picture)) << picture;
  }
}

TEST_F(CampaignRun, TheEscortMissionIsWonByArriving) {
  options.campaign = "core campaign";
  options.mission = 1;
  options.match_ticks = 4000;
  rig = [](Match& match) {
    destroy_player_units(match, 1);
    // Entries whose type_index is 0 are passed over. The target is given in 16.16 fixed point,
    // hence the shifts by 16.
    for (const Unit& unit : match.state.units)
      if (unit.type_index && unit.player_id == 0)
        issue_ground_move(match, unit.index, {1620 << 16, 0, 520 << 16}, false);
  };
  // Four digits mean tick 1000 at the earliest, long after the rig destroyed the enemy, so that
  // loss alone did not win the mission.
  EXPECT_THAT(run(), ContainsRegex("outcome victory at tick [0-9]{4}"));
}

TEST_F(CampaignRun, StopsWhereNoMissionFollows) {
  const struct {
    std::size_t mission;
    void (*rig)(Match&);
    const char* end;
  } cases[] = {{1, lose, "was lost; Start offers mission 1 again\n.*outcome defeat"},
               {24, win, "campaign end: the end screen of [^\n]* left for frontend state .*outcome victory"}};
  options.campaign = "arm campaign";
  options.give_orders = true;
  for (const auto& c : cases) {
    options.mission = c.mission;
    // A name for each mission, so that the first case's picture cannot pass for the second's.
    options.snapshot = folder / (std::to_string(c.mission) + ".ppm");
    rig = c.rig;
    EXPECT_THAT(run(), ContainsRegex(c.end));
    EXPECT_EQ(status, 0) << c.mission;
    EXPECT_TRUE(std::filesystem::exists(options.snapshot)) << c.mission;
  }
}
