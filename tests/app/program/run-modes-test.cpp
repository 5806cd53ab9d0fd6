// Runs without a player: armies, stage files, and frames that must not disturb the match.
#include <gmock/gmock.h>

#include <fstream>

#include "../quiet-program.h"
#include "app/core/options/options.h"
#include "app/match/console/chat-line.h"
#include "app/match/match-clock.h"
#include "app/match/setup/match-content.h"
#include "app/outside/stage/stage-direction.h"
#include "app/outside/stage/stage-lines.h"
#include "app/screens/settings/dialog-actions.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/between-ticks/frame-run.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "ui/console/console.h"
#include "ui/engine-settings/dialog/dialog.h"

using namespace zq;
using namespace zq::app;
using testing::HasSubstr;

namespace {

struct RunModes : testing::Test, QuietProgram {
  RunModes() { options.headless_check = true; }
  // Puts the path into options.stage, so the tests call it before start(). The temporary stream
  // closes at the end of its statement, which leaves the whole text on disk before anyone reads
  // it.
  void write_stage(const std::string& text) {
    options.stage = (folder / "battle.stage").string();
    std::ofstream{options.stage} << text;
  }
  const Unit& unit(u16 number) { return runtime->match->world.units[number]; }
  std::string type_of(const Unit& unit) { return match_content(*runtime).type_names[unit.type_index]; }
  u32 units_of(u8 player) {
    u32 count = 0;
    for (const Unit& unit : runtime->match->state.units) count += unit.type_index && unit.player_id == player;
    // A type index of 0 marks an unused slot, which doesn't count even if its player number fits.
    return count;
  }
};

}  // namespace

TEST_F(RunModes, AnExtensionMayTakeTheRunOverInEachPhase) {
  for (RunPhase wanted : {RunPhase::before_all, RunPhase::after_director_checks, RunPhase::after_terminal_session}) {
    options.match_ticks = 1;
    Runtime& program = start();
    // The hook is a plain function without captures, so the wanted phase travels through
    // user_data. It points at the loop variable, which outlives the run() of the same pass.
    program.extension.user_data = &wanted;
    program.extension.run_mode = [](void* own, Runtime&, RunPhase phase, int& exit_code) {
      // The code is written in refused phases too. Getting 40 plus the wanted phase therefore
      // shows that the run ended at the accepted call and not at an earlier or later one.
      exit_code = 40 + static_cast<int>(phase);
      return phase == *static_cast<RunPhase*>(own);
    };
    EXPECT_EQ(program.run(), 40 + static_cast<int>(wanted));
    EXPECT_FALSE(program.match);
  }
}

TEST_F(RunModes, ArmiesStandInBlocksBesideTheCommander) {
  BenchmarkCombatCohort cohort;
  start_benchmark_skirmish(start());
  spawn_combat_armies(*runtime, 16, &cohort);
  // Sixteen for each side: members 0 to 15 are the first army, 16 to 31 the second.
  ASSERT_EQ(cohort.members.size(), 32u);
  const auto corner = [](const BenchmarkCombatMember& member) {
    // Positions are 16.16 fixed point; the shift leaves whole map units, in which the distances
    // below are given.
    return std::pair{member.position.x >> 16, member.position.z >> 16};
  };
  const auto [x, z] = corner(cohort.members[0]);
  // The sixteen stand in two columns of eight, 24 apart. The last row is 7 * 24 = 168 further
  // along z, and the second column lies 24 back along x.
  EXPECT_EQ(corner(cohort.members[15]), (std::pair{x - 24, z + 168})) << "the second column's last row";
  EXPECT_EQ(corner(cohort.members[16]), (std::pair{x + 180, z}));
  EXPECT_EQ(type_of(unit(cohort.members[0].unit)), "ARMPW");
  EXPECT_EQ(type_of(unit(cohort.members[31].unit)), "CORAK");
  EXPECT_THROW(spawn_combat_armies(*runtime, 1000), std::runtime_error) << "more than a player may have";
}

TEST_F(RunModes, TheFallenOfACohortComeBackAndFight) {
  BenchmarkCombatCohort cohort;
  start_benchmark_skirmish(start());
  spawn_combat_armies(*runtime, 8, &cohort);
  // Without the last argument set, the first call neither replaces nor orders anyone, but it does
  // take a census.
  EXPECT_FALSE(renew_benchmark_combat(*runtime, cohort, false));
  EXPECT_EQ(cohort.replacement_attempts + cohort.normal_attack_orders, 0u);
  EXPECT_EQ(cohort.census.size(), 1u);
  EXPECT_TRUE(renew_benchmark_combat(*runtime, cohort, true));
  // Eight on each side make 16 orders.
  EXPECT_EQ(cohort.normal_attack_orders, 16u);
  // 1200 ticks are 40 seconds at 30 ticks a second. With the census taken before the first tick
  // that makes 41, so the second call at that same tick must not have added one.
  for (u32 tick = 0; tick < 1200; ++tick) {
    step_match_simulation(*runtime);
    renew_benchmark_combat(*runtime, cohort, false);
  }
  EXPECT_GT(cohort.replacements, 0u);
  EXPECT_LT(cohort.minimum_live_cohort, 16u);
  EXPECT_EQ(cohort.census.size(), 41u) << "one each second";
}

TEST_F(RunModes, AStageFileSetsUpItsScene) {
  write_stage(
      "# two scouts, and one that comes later\n"
      "  \n"
      "group SCOUTS\n"
      "unit 0 ARMPW 100 0\n"
      "place 0 ARMPW 900 1000 east\n"
      "at 10 unit 1 CORAK 0 80 0\n"
      "at 0 move SCOUTS 1000 1100\n"
      "group\n"
      "unit 0 ARMLAB -150 150\n"
      "key Escape\n");
  start();
  testing::internal::CaptureStdout();
  prepare_headless_match(*runtime);
  // Counted after the scene is set up, so that the number holds the enemy's units that were there
  // from the start and the difference below is the CORAK alone.
  const u32 enemies = units_of(1);
  // Nine ticks must bring nothing and the tenth must bring the unit, which pins the line "at 10"
  // to its exact tick.
  for (u32 tick = 0; tick < 9; ++tick) step_match_simulation(*runtime);
  EXPECT_EQ(units_of(1), enemies);
  step_match_simulation(*runtime);
  const std::string told = testing::internal::GetCapturedStdout();
  EXPECT_EQ(units_of(1), enemies + 1);
  EXPECT_THAT(told, HasSubstr("stage: group SCOUTS\nstage: unit "));
  EXPECT_THAT(told, HasSubstr(" ARMPW of player 0 at 900,1000\nstage: move SCOUTS: 2 units to 1000,1100\n"));
  EXPECT_THAT(told, HasSubstr("stage: key Escape\nstage: tick 10\nstage: unit "));
  const StageState& stage = stage_state(*runtime);
  // The CORAK line stands under "group SCOUTS" in the file but runs at tick 10, after the bare
  // "group" has closed it. Membership goes by when a line runs, so the group keeps its two. The
  // ARMLAB stays out for the same reason.
  EXPECT_EQ(stage.groups.at("SCOUTS").size(), 2u);
  // The current unit is the one made last in time, not the one written last.
  EXPECT_EQ(type_of(unit(stage.current_unit)), "CORAK");
}

TEST_F(RunModes, AStageFileTypesAndOpensTheSettings) {
  write_stage(
      "console +clock\n"
      "type who is there\n"
      "key Escape\n"
      "settings Graphics\n");
  start();
  testing::internal::CaptureStdout();
  prepare_headless_match(*runtime);
  // The whole output is compared, so an additional line from the program's start would fail here
  // as well.
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "gameplay motion: original unit definitions; cinematic inertia is presentation-only\n"
            "stage: console +clock\nstage: type who is there\nstage: key Escape\nstage: settings Graphics\n");
  EXPECT_TRUE(runtime->match->world.game_options & game_option::clock_shown);
  // The typed words opened the chat line, and Escape closed it again before the settings came up.
  EXPECT_FALSE(chat_open(*runtime));
  ASSERT_TRUE(engine_settings_dialog(*runtime));
  EXPECT_EQ(engine_settings_dialog(*runtime)->page, ui::engine_settings::Page::graphics);
}

TEST_F(RunModes, AStageFileSaysWhichLineIsWrong) {
  const struct {
    const char *line, *error;
  } cases[] = {
      {"fly 1 2", ": no stage action fly"},
      {"at 0 at 0 group A", ": no stage action at"},
      {"at -1 group A", ": at takes TICK ACTION"},
      {"at 4294967296 group A", ": at takes TICK ACTION"},
      {"at 0", ": at takes TICK ACTION"},
      {"unit 0 ARMPW 10", ": unit takes PLAYER TYPE DX DZ [FROM]"},
      {"unit 0 NOBODY 10 10", ": the game has no type NOBODY"},
      {"unit 12 ARMPW 10 10", ": player 12 is not playing"},
      {"unit 0 ARMPW 10 10 7", ": player 7 has no starting unit"},
      {"place 0 ARMPW 10 10 up", ": a place line faces south, east, north or west, not up"},
      {"place 0 ARMPW -1 10", ": -1,10 is off the map"},
      {"build ARMLAB 10 10", ": build takes TYPE DX DZ after a unit"},
      {"stockpile 5", ": stockpile takes ROUNDS after a unit"},
      {"move NOBODY 1 2", ": no unit joined the group NOBODY"},
      {"guard A", ": guard takes GROUP GUARDED"},
      {"click 5", ": click takes X Y [Shift]"},
      {"click 5 5 Ctrl", ": click modifier must be Shift"},
      {"click 5 5 Shift Shift", ": click takes X Y [Shift]"},
      {"key Super+S", ": no key Super+S"},
      {"settings Weather", ": the settings have no section Weather"},
  };
  start_benchmark_skirmish(start());
  // The cases share one match and one stage state. The build and stockpile lines expect that no
  // unit has been made yet, which holds because the unit and place lines before them all fail; a
  // case that succeeds there would change their outcome.
  begin_stage_state(*runtime);
  runtime->options.stage = "battle.stage";
  for (const auto& c : cases) {
    // No file is read: the name from the options and the number 7 only serve the message, as in
    // "battle.stage:7: no stage action fly". The tick 4294967296 is one more than 32 bits hold and
    // must be refused, not wrapped to 0.
    const StageLine line{7, c.line};
    try {
      run_stage_lines(*runtime, {&line, 1});
      ADD_FAILURE() << c.line;
    } catch (const std::runtime_error& error) {
      EXPECT_EQ(error.what(), std::string{"battle.stage:7"} + c.error);
    }
  }
}

// However many frames show a match, and however many threads draw them, it is the same match.
TEST_F(RunModes, DrawingChangesNeitherTheMatchNorItself) {
  constexpr u64 ticks = 30;
  options.combat_units = 24;
  options.busy_combat = options.march = options.scroll_camera = true;
  options.resolution_width = 800;
  options.resolution_height = 600;
  const auto run = [&](u32 rate, u32 threads) {
    options.draw_threads = threads;
    // start() is called again for each run, so the runs share the options but no match.
    return run_headless_frames(start(), ticks, rate);
  };
  const FrameRunSummary quick = run(144, 1), shared = run(144, 8), slow = run(30, 3);
  // Different frame rates must agree on the world only; equal rates with 1 and 8 threads must also
  // agree on the frames, pixel for pixel as far as the digest tells.
  EXPECT_EQ(quick.world_digest, slow.world_digest);
  EXPECT_EQ(quick.world_digest, shared.world_digest);
  EXPECT_EQ(quick.frames_digest, shared.frames_digest);
  // Thirty ticks are one second. At 144 frames a second some 30 frames fall on ticks and about 114
  // between them; at 30 a second there is a frame to a tick and none between.
  EXPECT_GT(quick.frames_between_ticks, 100u);
  EXPECT_EQ(slow.frames_between_ticks, 0u);
  EXPECT_NE(quick.frames_digest, slow.frames_digest);

  // Nobody looks at this one. A frame run gives its units the same orders before the first tick.
  options.windowless_control = true;
  EXPECT_EQ(run(30, 1).world_digest, quick.world_digest);
}

TEST_F(RunModes, TheReclaimCheckSeesAFeaturePaidForAndOneLeftStanding) {
  options.reclaim_check = true;
  for (const bool stopped : {false, true}) {
    runtime.reset();
    ReclaimCheck check = *prepare_headless_match(start());
    // Stopping the builder right away leaves the feature standing, the case in which the check
    // must fail.
    if (stopped) issue_stop(*runtime->match, check.builder);
    // The limit of 3000 ticks is 100 seconds of the match and ends the loop even if the check
    // neither succeeds nor gives up.
    for (int tick = 0; tick < 3000 && !check.gone_tick && !check.given_up; ++tick) {
      step_match_simulation(*runtime);
      tick_reclaim_check(*runtime, check);
    }
    EXPECT_EQ(check.gone_tick.has_value(), !stopped);
    if (stopped) {
      EXPECT_THROW(finish_reclaim_check(*runtime, check), std::runtime_error);
    } else {
      EXPECT_NO_THROW(finish_reclaim_check(*runtime, check));
    }
  }
}
