// Director mode in a running match, and the timeline that is recorded of one.
#include "app/outside/director/mode.h"

#include <gmock/gmock.h>

#include "../match-mouse.h"
#include "app/match/match-clock.h"
#include "app/match/view/match-entry.h"
#include "app/outside/director/replays.h"
#include "checks/benchmark/combat-armies.h"
#include "director/planning/recorder.h"
#include "sim/match-runtime/match-listeners.h"

namespace zq::app {
namespace {

namespace director = media::director;

// Gives the tests one view and a listener that copies each director sound into heard. The view
// spans 160 by 90, half of the 320 by 180 frames each way. The listener holds the address of
// heard, so it must not be used after the fixture is gone.
struct DirectorMode : MatchMouse {
  const director::EngineView view{900, 900, 160, 90, 2, 0, 0, 2};
  std::vector<DirectorSound> heard;
  DirectorSoundHooks listener{&heard, [](void* user, const DirectorSound& sound) {
                                static_cast<std::vector<DirectorSound>*>(user)->push_back(sound);
                              }};
};

TEST_F(DirectorMode, ThePlayersViewIsOutOfReachAndComesBack) {
  begin_match_tracking(*runtime, commander);
  // Copied, because the mode is entered and left before the comparison.
  const MatchCamera before = match_camera(*runtime);
  const auto sound_hook = runtime->match->listeners->sound_hook.play;
  // The refused size must leave the mode off, or the next call would throw as the one after it
  // does.
  EXPECT_THROW(enter_director_mode(*runtime, {16385, 1080}), std::invalid_argument);
  enter_director_mode(*runtime, {320, 180});
  EXPECT_THROW(enter_director_mode(*runtime, {640, 360}), std::logic_error);
  std::vector<u8> frame(320 * 180 * 3);
  // Entering the mode sets no view, and a frame can't be drawn without one.
  EXPECT_THROW(draw_director_frame(*runtime, frame), std::logic_error);
  set_director_view(*runtime, view);
  for (const director::EngineView& wrong : {director::EngineView{-1, 0, 160, 90, 2, 0, 0, 2},
                                            {0, 0, 160, 90, 2, 3, 0, 2},
                                            {0, 0, 160, 90, std::nan(""), 0, 0, 2},
                                            {0, 0, 160, 90, 0.0048, 0, 0, 1}})
    EXPECT_THROW(set_director_view(*runtime, wrong), std::invalid_argument);
  // One byte short of 320 * 180 * 3.
  EXPECT_THROW(draw_director_frame(*runtime, std::span{frame}.subspan(1)), std::invalid_argument);

  // Neither scrolling nor centring on a unit may move the view off 900, 900 while the mode is on.
  scroll_match_view(*runtime, 1, 1, 50);
  center_camera_on_unit(*runtime, commander);
  EXPECT_EQ(view_camera(*runtime), (MapPoint{900, 900}));
  draw_director_frame(*runtime, frame);

  leave_director_mode(*runtime);
  // Leaving a second time does nothing.
  leave_director_mode(*runtime);
  const MatchCamera& after = match_camera(*runtime);
  EXPECT_EQ(std::tuple(after.position, after.zoom, after.tracked_unit),
            std::tuple(before.position, before.zoom, commander));
  EXPECT_EQ(runtime->layout.side_width, 128);
  EXPECT_EQ(runtime->match->listeners->sound_hook.play, sound_hook);

  // Leaving the match ends the mode, too, without a call of leave_director_mode.
  enter_director_mode(*runtime, {320, 180});
  leave_match(*runtime);
  EXPECT_FALSE(director_mode(*runtime));
}

TEST_F(DirectorMode, UnitsOfEveryPlayerSpeakFromWhereTheyStand) {
  enter_director_mode(*runtime, {320, 180}, listener);
  set_director_view(*runtime, view);
  MatchReplay replay{*runtime};
  for (int tick = 0; tick < 40; ++tick) step_replay(*runtime, match_replay_hooks(replay));
  // Drops whatever the 40 ticks let be heard, so that only the two announcements are counted.
  heard.clear();
  for (const u8 player : {0, 1}) {
    match_services(*runtime).offline.enqueue_announcement(runtime->match->slots[world().players[player].first_unit],
                                                          data::UnitAnnouncementCategory::under_attack);
  }
  present_director_announcements(*runtime);
  ASSERT_EQ(heard.size(), 2u);
  EXPECT_EQ(std::tuple(heard[0].unit, heard[0].placed, heard[0].tick), std::tuple(commander, true, 40u));
  // Places are relative to the middle of the view, which is 900 + 160 / 2 = 980. The shift drops
  // the 16 fraction bits of the unit's place.
  EXPECT_EQ(heard[0].position.x, (unit().x >> 16) - 980);
  // The other player's unit is far outside the view and is heard all the same.
  EXPECT_GT(heard[1].position.x, 1000);
}

TEST_F(DirectorMode, AReplayThatStandsStillIsGivenUp) {
  watch_whole_map(*runtime, 320, 180);
  int steps = 0;
  ReplayHooks hooks;
  hooks.user_data = &steps;
  // Reports success each time but never advances the match, so step_replay has to throw instead of
  // looping for ever.
  hooks.step = [](void* count) { return ++*static_cast<int*>(count) > 0; };
  EXPECT_THROW(step_replay(*runtime, hooks), std::runtime_error);
  EXPECT_EQ(steps, 31);
}

TEST_F(DirectorMode, TheTimelineOfABattleNamesWhoKilledWhom) {
  for (int tick = 0; tick < 7; ++tick) step_match_simulation(*runtime);
  spawn_combat_armies(*runtime, 8);
  director::TimelineRecorder recorder;
  recorder.begin(world(), 12, "plateau");
  runtime->match->listeners->event_hooks = recorder.event_hooks();
  while (world().game_tick < 600) {
    step_match_simulation(*runtime);
    recorder.after_tick(world(), {});
    // A second call for the same tick must add nothing: the 18 samples of tick 22 would otherwise
    // be 36.
    recorder.after_tick(world(), {});
  }
  // The match outlives the recorder, a local of this test, so the hooks are taken out of it again.
  runtime->match->listeners->event_hooks = {};
  director::ReplayVerdict verdict;
  // The failed tick becomes the end of the timeline: end_tick is 500 although the last tick
  // recorded is 600.
  verdict.failed_tick = 500;
  recorder.finish(world(), verdict);
  const director::Timeline timeline = recorder.take();

  const director::TimelineHeader& header = timeline.header;
  EXPECT_EQ(std::tuple(header.first_tick, header.last_tick, timeline.end_tick, header.viewer),
            std::tuple(7u, 600u, 500u, 255));
  ASSERT_EQ(header.players.size(), 2u);
  EXPECT_EQ(header.players[0].start.x, 1024);
  EXPECT_THAT(header.water_percent,
              testing::AllOf(testing::SizeIs(64 * 64), testing::Contains(0), testing::Contains(100)));
  // Recording began at tick 7, so these samples come 15 ticks after it and the first player
  // statistics 30 ticks after it.
  EXPECT_EQ(std::ranges::count(timeline.samples, 22u, &director::UnitSample::tick), 18);
  EXPECT_EQ(timeline.player_stats.front().tick, 37u);

  int deaths = 0;
  std::map<u16, u16> last_attacker;
  for (const director::TimelineEvent& event : timeline.events) {
    // The blast of a wreck beside it is nobody's attack.
    if (event.kind == director::TimelineEventKind::unit_damaged && event.other_unit != 0)
      last_attacker[event.unit] = event.other_unit;
    if (event.kind != director::TimelineEventKind::unit_died) continue;
    ++deaths;
    // For a unit that no other unit damaged, operator[] gives 0, so its death must name no unit.
    EXPECT_EQ(event.other_unit, last_attacker[event.unit]);
  }
  // Without a death the loop would have compared nothing.
  EXPECT_GT(deaths, 0);
}

}  // namespace
}  // namespace zq::app
