// What is found in a timeline, how it is framed, and which film is made of it.
#include <gmock/gmock.h>

#include "director/film/camera-rig.h"
#include "director/planning/armies.h"
#include "director/planning/planner.h"
#include "director/planning/schedule.h"
#include "staged-match.h"

namespace zq::media::director::planning {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using Kind = SubjectKind;
using M = StagedMatch;

const PlannerSettings settings{"m.bmd"};

const formats::zqscript::Shot* shot_at(const Plan& plan, u32 tick) {
  const auto found = std::ranges::find(plan.script.shots, tick, &formats::zqscript::Shot::tick);
  return found == plan.script.shots.end() ? nullptr : &*found;
}

TEST(Analysis, AlliancesCountWhenBothSayItAndTheLastTeamStandingEndsTheMatch) {
  M match{2000, {{500, 500}, {1500, 500}, {2500, 500}, {3500, 500}, {4500, 500}}};
  auto& players = match.timeline.header.players;
  // Bit n of allies is a claim on player n. Players 0 and 1 claim each other, and so do 1 and 2,
  // which joins all three in one team. Player 3 claims 0 but is not claimed back, so it stands
  // alone.
  players[0].allies = 0b0010, players[1].allies = 0b0101, players[2].allies = 0b0010, players[3].allies = 0b0001;
  players[4].watches = true;
  // Commander 0 is hit here by its own team, which starts no fight; the hit by player 3 at tick
  // 200 does.
  match.hit(100, match.commander_of(0), match.commander_of(2));
  match.hit(200, match.commander_of(0), match.commander_of(3));
  match.kill(300, match.commander_of(0));
  // Players 1 and 2 still live, so team 0 is the last one standing once player 3 falls, and the
  // match ends at that commander's place.
  match.kill(900, match.commander_of(3));
  const Analysis a = analyse(match.done(), settings);
  EXPECT_THAT(a.sides, ElementsAre(0, 1, 2, 3));
  EXPECT_THAT(std::span{a.team}.first(5), ElementsAre(0, 0, 0, 3, nobody));
  EXPECT_EQ(a.first_fight_tick, 200u);
  EXPECT_EQ(std::tuple(a.ending_tick, a.ending_point.x, a.ending_weight), std::tuple(900u, 3500, 25'000));
  EXPECT_EQ(a.moments.size(), 2u);
}

TEST(Analysis, ACommanderThatMakesWayForAnotherInItsSlotHasNotDied) {
  M match{2000};
  match.kill(300, match.commander_of(1));
  auto& events = match.timeline.events;
  events.back().detail = 0;
  // Event 1 is the creation of player 1's commander, copied to the tick of the death. The stable
  // sort in done keeps the death first, so the slot is emptied and then filled again.
  events.push_back(events[1]);
  events.back().tick = 300;
  const Analysis a = analyse(match.done(), settings);
  EXPECT_EQ(a.commanders[1].size(), 2u);
  EXPECT_TRUE(a.moments.empty());
}

TEST(Analysis, MomentsAreFarShotsAndBlastsAndThoseCloseTogetherAreOne) {
  M match{9000};
  const u16 tower = match.create(0, 0, M::tower, {500, 500});
  match.fire(100, tower, M::cannon, 130, {1500, 500});     // one view shows both ends
  match.fire(200, tower, M::cannon, 300, {7000, 7000});    // launch and impact
  match.fire(1099, tower, M::cannon, 1200, {7000, 7000});  // too soon after it
  match.fire(2000, tower, M::cannon, 2901, {7000, 7000});  // too long in the air to be that shot
  // A blast joins an earlier one at most 60 ticks and 512 units away. The one at (4512, 4000)
  // does; the one at (4000, 4513) is a unit too far, and the one at tick 3061 is a tick too late.
  match.fire(3000, tower, M::bomb, 3000, {4000, 4000});
  match.fire(3060, tower, M::bomb, 3060, {4512, 4000});
  match.fire(3060, tower, M::bomb, 3060, {4000, 4513});
  match.fire(3061, tower, M::bomb, 3061, {3900, 4000});
  std::vector<std::pair<u32, MomentKind>> found;
  for (const Moment& moment : analyse(match.done(), settings).moments) found.emplace_back(moment.tick, moment.kind);
  using enum MomentKind;
  EXPECT_EQ(found, (decltype(found){{200, launch}, {300, impact}, {3000, blast}, {3060, blast}, {3061, blast}}));
}

TEST(Framing, ViewsHoldTheirPointsAndStayOnTheMap) {
  const Stage stage{1920, 1080, 4001, 3000, 2250};
  // A PlannedView holds twice its centre in x2 and y2, so that half units can be kept: an x2 of
  // 4001 is the camera's 2000.5 below.
  EXPECT_EQ(whole_map(stage), (PlannedView{4000, 3000, 2250}));
  EXPECT_EQ(frame_points(stage, std::array{Point{2000, 1200}, Point{2001, 1800}}, 540, 1400),
            (PlannedView{4000, 3000, 1000}));
  // At 541 high the view is about 962 wide, so a point in the corner cannot be centred: the centre
  // stops at x 481 and y 2729, which leaves 271 units to the lower edge.
  EXPECT_EQ(frame_points(stage, std::array{Point{0, 2999}}, 541, 1400), (PlannedView{962, 5458, 541}));
  EXPECT_EQ(limit_zoom(stage, {4000, 3000, 600}, {4000, 3000, 2000}, 30).height, 900);
  EXPECT_EQ(limit_zoom(stage, {4000, 3000, 600}, {4000, 3000, 270}, 30).height, 400);
  // The views are 960 wide and their centres 480 apart. They share 480 of the 1440 units they
  // cover together, which is 33 percent; at 960 apart they only touch.
  EXPECT_EQ(overlap_percent(stage, {2000, 2000, 540}, {2960, 2000, 540}), 33);
  EXPECT_EQ(overlap_percent(stage, {2000, 2000, 540}, {3920, 2000, 540}), 0);
  EXPECT_EQ(decimal_text(camera_of({4001, 3000, 270}).x), "2000.5");

  PointGroup group{stage, 540};
  // The weighted mean is about (228, 150), and of the two heavy points (300, 200) lies nearer to
  // it. The light one at x 3000 is far outside a view 960 wide and is left out.
  group.gather_around_weight({{{3000, 100}, 1}, {{100, 100}, 50}, {{300, 200}, 50}});
  EXPECT_THAT(group.points, ElementsAre(Point{300, 200}, Point{100, 100}));
}

TEST(Framing, AViewOfTheShoreMovesInlandAndCloser) {
  M match{100};
  match.flood_west_of(4096);
  const Analysis a = analyse(match.done(), settings);
  const Point beach{4100, 4000}, offshore{3900, 4000};
  EXPECT_EQ(std::pair(water_at(a, beach), water_at(a, offshore)), (std::pair<i64, i64>(0, 100)));
  // Centred on the beach, a view 1000 high is about 1778 wide and half water, so it has to move or
  // shrink. The one around x 6000 below touches no water and stays as it is.
  const PlannedView inland = frame_on_land(a, {beach}, 1000, 1000)->view;
  EXPECT_LE(water_percent(a, inland), 25);
  EXPECT_TRUE(within_part(a.stage, inland, beach));
  EXPECT_EQ(frame_on_land(a, {{6000, 4000}}, 1000, 1000)->view, (PlannedView{12'000, 8000, 1000}));
}

TEST(Subjects, AnArmyIsThreeOrMoreWhoAdvanceTogether) {
  M match{2000};
  const auto send = [&](Point from, i32 by) {
    match.walk(match.create(0, 0, M::tank, from), 0, 1500, {from.x + by, from.y + by});
  };
  // Each of these tanks walks one unit a tick on both axes, so the sample of tick 15, the latest
  // at tick 20, has the middle one at (4015, 4015), the army's centre.
  for (const i32 x : {3700, 4000, 4300}) send({x, 4000}, 1500);
  send({4800, 4000}, 1500);                                            // too far from them
  for (const i32 x : {1000, 1100, 1200, 1300}) send({x, 5000}, -900);  // in retreat
  const Analysis a = analyse(match.done(), settings);
  const auto army = best_army(a, 0, 20);
  ASSERT_TRUE(army);
  EXPECT_EQ(army->points.size(), 6u);
  EXPECT_EQ(std::tuple(army->centre, army->motion, army->score), std::tuple(Point{4015, 4015}, Point{150, 150}, 450));
  EXPECT_GT(frame_subject(a, {Kind::army, 0}, 20)->view.centre().y, 4075) << "there is room ahead of it";
  // All walks end at tick 1500, so nobody advances any more.
  EXPECT_FALSE(best_army(a, 0, 1600));
}

TEST(Subjects, ASideIsWorthWhatItIsAboutToBuild) {
  M match{20'000};
  const u16 builder = match.create(0, 0, M::builder, {3000, 3000});
  const u16 factory = match.create(50, 0, M::factory, {1100, 1000});
  match.create(150, 0, M::tower, {1000, 1100});
  match.create(200, 0, M::tower, {3100, 3000});
  // At tick 100 the towers are still to be placed and this tank is finished only at 300, so the
  // scores depend on events that lie ahead.
  match.produce(300, match.create(100, 0, M::tank, {1200, 1000}), factory);
  const Analysis a = analyse(match.done(), settings);
  std::vector<std::string> subjects;
  for (const auto& [key, score] : side_subjects(a, 0, 100)) {
    subjects.push_back(key_text(a, key) + " " + std::to_string(score));
    EXPECT_EQ(subject_score(a, key, 100), score);
  }
  EXPECT_THAT(subjects, ElementsAre("commander:0 1300", "factory:0," + std::to_string(factory - 1) + " 1700",
                                    "builder:0," + std::to_string(builder - 1) + " 1000", "base:0 1400"));
  EXPECT_EQ(subject_score(a, {Kind::commander, 1}, 10'799), 1000);
  EXPECT_EQ(subject_score(a, {Kind::commander, 1}, 10'800), 600);
}

TEST(ShotPlanner, WhatWasJustShownIsWorthLessAndADriftEndsWhereItIsCut) {
  M match{9000};
  const Analysis a = analyse(match.done(), settings);
  ShotPlanner planner{a};
  const SubjectKey west{Kind::commander, 0}, east{Kind::commander, 1};
  const PlannedView here = frame_subject(a, west, 0)->view, there = frame_subject(a, east, 0)->view;
  planner.show(west, 0, {0, here, here});
  planner.switch_to(east, 100, 0, {there, {there.x2 - 300, there.y2, 1080}, {}, true});
  EXPECT_EQ(planner.candidate(west, 1000, 1000, 1000)->score, 500);
  planner.switch_to(west, 200, 0, {here, here});
  // The drift was cut a third of the way: x2 has gone 100 of 300. Heights move by their inverse,
  // from 1/540 towards 1/1080, which gives 648 where an even change would give 720.
  EXPECT_EQ(planner.shots[1].end, (PlannedView{there.x2 - 100, there.y2, 648}));
  EXPECT_EQ(planner.shots[1].transition->kind, TransitionKind::wipe);
  EXPECT_EQ(planner.shots[2].transition->kind, TransitionKind::dissolve) << "wipes are rare";
  const PlannedView beside{here.x2 + 600, here.y2, here.height};
  planner.switch_to(west, 300, 0, {beside, beside});
  EXPECT_FALSE(planner.shots[3].start) << "the camera pans to what is near";
}

TEST(Schedule, ADuelGoesFromTheMapOverBothSidesAndTheFightToTheDeath) {
  M match{4000};
  for (i32 i = 0; i < 4; ++i) {
    const u16 tank = match.create(0, 0, M::tank, {3000 + 50 * i, 3000});
    const u16 tower = match.create(0, 1, M::tower, {4200 + 50 * i, 4100});
    match.walk(tank, 900, 1500, {4000 + 50 * i, 4000});
    for (u32 tick = 1500; tick < 1900; tick += 20) match.hit(tick, tower, tank);
  }
  match.fire(2500, 1, M::bomb, 2500, {6000, 2000});
  match.fire(2560, 1, M::bomb, 2560, {2000, 6000});  // too soon for another hot spot
  match.kill(3000, match.commander_of(1));
  const Plan plan = plan_script(match.done(), settings);
  EXPECT_EQ(plan.notes.front(), "tick 0: commander:0 score 1000");
  EXPECT_EQ(plan.notes[1], "tick 300: commander:1 score 1000");
  EXPECT_THAT(plan.notes, Contains(HasSubstr(": army:0 ")));
  // The first hit is at tick 1500 and the death at 3000; the film cuts to each of them 90 ticks
  // ahead, at 1410 and 2910.
  EXPECT_THAT(plan.notes, Contains(StartsWith("tick 1410: hot:")));
  EXPECT_EQ(plan.notes.back(), "tick 2910: ending:3000 score 25000");

  const auto& opening = plan.script.shots.front();
  // On a square map of 8192, a 16:9 view of the whole width is 4608 high. The opening starts there
  // and ends over the first commander at x 1000.
  EXPECT_EQ(std::tuple(opening.camera_start->y.units, opening.camera_end.x.units, opening.frequency),
            std::tuple(4608, 1000, Decimal{25, 2}));
  ASSERT_TRUE(shot_at(plan, 2500) && shot_at(plan, 2910) && shot_at(plan, 3150));
  EXPECT_EQ(shot_at(plan, 2500)->transition, (formats::zqscript::Transition{TransitionKind::checkerboard, {5, 1}}));
  EXPECT_EQ(shot_at(plan, 2910)->transition, (formats::zqscript::Transition{TransitionKind::fade, {1}}));
  EXPECT_EQ(shot_at(plan, 3150)->camera_end.y.units, 2025);
  EXPECT_EQ(plan.script.end_tick, 3300u);
}

TEST(Schedule, MatchesWithNothingToShowStillGetAFilm) {
  EXPECT_THAT(plan_script({}, settings).notes, ElementsAre("tick 0: overview score 0"));
  M match{500};
  match.kill(90, match.commander_of(1));
  const Plan plan = plan_script(match.done(), settings);
  // The 90 ticks before this death reach back to tick 0, so the ending is also the opening shot
  // and has nothing to change from.
  EXPECT_THAT(plan.notes, ElementsAre("tick 0: ending:90 score 25000"));
  EXPECT_FALSE(plan.script.shots.front().transition);
}

TEST(Schedule, EveryPlanCompilesAndItsCameraJumpsOnlyAtCuts) {
  const PlannerSettings shapes[] = {
      settings, {"m", 480, 854, {2997, 2}}, {"m", 2560, 1080, {1}}, {"m", 16, 16, {24}, {300}}};
  // The subjects are looked for in the notes of all four wars together, so no single war has to
  // show every kind.
  std::string all_notes;
  u32 seed = 0;
  for (const PlannerSettings& shape : shapes) {
    const Plan plan = plan_script(long_war(24'000, 4, ++seed), shape);
    for (const std::string& note : plan.notes) all_notes += note;
    ShotList list;
    CompileMessages messages;
    ASSERT_TRUE(compile_shots(plan.script, {M::size, M::size}, 0, list, messages)) << messages.errors.front();
    EXPECT_THAT(messages.warnings, testing::IsEmpty());
    if (shape.width != settings.width) continue;
    CameraRig rig{list};
    for (FrameCameras before, now; rig.next(now); before = now) {
      // A shot that does not continue the last one starts with a cut and may jump. The continue
      // still runs before = now, so the next frame is measured from this one.
      if (now.frame == list.shots[now.shot].first_frame && !list.shots[now.shot].continues) continue;
      ASSERT_LT(std::hypot(now.camera.x - before.camera.x, now.camera.z - before.camera.z), now.camera.height / 10)
          << now.tick;
    }
  }
  for (const char* subject : {"hot:", "army:", "base:", "moment:", "ending:"})
    EXPECT_THAT(all_notes, HasSubstr(subject));
}

}  // namespace
}  // namespace zq::media::director::planning
