// What fingers mean by the way they land, move and lift.
#include "ui/touch/gestures.h"

#include <gtest/gtest.h>

#include <vector>

using namespace zq;
using namespace zq::ui::touch_gestures;

namespace {

using enum GestureKind;
using Kinds = std::vector<GestureKind>;
constexpr auto lands = FingerPhase::down, moves = FingerPhase::move, lifts = FingerPhase::up;

// One event of a finger, with its time in milliseconds. The place defaults to 100, 100, so a step
// names a coordinate only where it matters.
struct Step {
  FingerPhase phase;
  u64 finger, ms;
  f32 x = 100, y = 100;
};

// Plays the steps through a new recogniser and returns its gestures in order. Times are turned
// into nanoseconds, which the recogniser takes. The steps have to lift or cancel each finger they
// land, since none may be down at the end.
std::vector<Gesture> recognise(const std::vector<Step>& steps, const Thresholds& thresholds = {}) {
  Recogniser recogniser;
  recogniser.set_thresholds(thresholds);
  std::vector<Gesture> all;
  for (const Step& step : steps) {
    const GestureBatch batch = recogniser.finger(step.phase, {{1, step.finger}, step.x, step.y, step.ms * 1'000'000});
    all.insert(all.end(), batch.begin(), batch.end());
  }
  EXPECT_EQ(recogniser.fingers_down(), 0);
  return all;
}

}  // namespace

// The cases sit right at the limits. A finger may wander 10 pixels and still tap, while 11 begin a
// drag; with two pixels to a point those 11 are only 5.5 points and stay a tap. Lifting after 349
// ms is a tap, after 350 ms a hold, and a hold that is noticed only at the lift still reports both
// hold and hold_release.
TEST(Gestures, AreToldApart) {
  const struct {
    const char* what;
    std::vector<Step> steps;
    Kinds wanted;
    Thresholds thresholds = {};
  } cases[] = {
      {"a tap that wobbles", {{lands, 1, 0}, {moves, 1, 20, 110}, {lifts, 1, 349, 110}}, {down, move, tap}},
      {"a hold that no frame has seen", {{lands, 1, 0}, {lifts, 1, 350}}, {down, hold, hold_release}},
      {"a drag", {{lands, 1, 0}, {moves, 1, 20, 111}, {lifts, 1, 900, 111}}, {down, drag_start, drag_move, drag_end}},
      {"the same on a dense screen",
       {{lands, 1, 0}, {moves, 1, 20, 111}, {lifts, 1, 40, 111}},
       {down, move, tap},
       {.px_per_point = 2}},
      {"two fingers tap",
       {{lands, 1, 0}, {lands, 2, 30, 160}, {lifts, 1, 90}, {lifts, 2, 120, 160}},
       {down, two_finger_tap}},
      {"two fingers rest", {{lands, 1, 0}, {lands, 2, 30, 160}, {lifts, 1, 90}, {lifts, 2, 400, 160}}, {down}},
      {"a second finger ends a drag",
       {{lands, 1, 0}, {moves, 1, 20, 150}, {lands, 2, 40, 200}, {lifts, 1, 60, 150}, {lifts, 2, 70, 200}},
       {down, drag_start, drag_move, cancel}},
      {"a third finger counts for nothing",
       {{lands, 1, 0},
        {lands, 2, 10, 160},
        {lands, 3, 20, 400},
        {moves, 3, 30, 500},
        {lifts, 3, 40},
        {lifts, 1, 50},
        {lifts, 2, 60, 160}},
       {down, two_finger_tap}},
      {"the system takes a finger", {{lands, 1, 0}, {FingerPhase::cancel, 1, 20}, {lifts, 1, 30}}, {down, cancel}},
      {"two fingers side by side don't pinch",
       {{lands, 1, 0},
        {lands, 2, 0, 200},
        {moves, 1, 16, 130},
        {moves, 2, 16, 230},
        {lifts, 1, 20, 130},
        {lifts, 2, 30, 230}},
       {down, pan_start, pan, pan, pan_end}}};
  for (const auto& one : cases) {
    Kinds kinds;
    for (const Gesture& gesture : recognise(one.steps, one.thresholds)) kinds.push_back(gesture.kind);
    EXPECT_EQ(kinds, one.wanted) << one.what;
  }
}

// The pause runs from the first lift to the second landing. 300 ms and 24 pixels still make a
// double tap, 301 ms or 25 pixels don't. After a double the count starts again, which gives 1, 2,
// 1; where the second tap came too late or too far away, it is the first of a new pair, which
// gives 1, 1, 2.
TEST(Gestures, ATapIsDoubleWhenSoonAndNearButNeverTriple) {
  const auto taps = [](u64 pause, f32 x) {
    std::vector<int> counts;
    const u64 second = 50 + pause;
    for (const Gesture& gesture : recognise({{lands, 1, 0},
                                             {lifts, 1, 50},
                                             {lands, 2, second, x},
                                             {lifts, 2, second + 50, x},
                                             {lands, 3, second + 100, x},
                                             {lifts, 3, second + 150, x}})) {
      if (gesture.kind == tap) counts.push_back(gesture.taps);
    }
    return counts;
  };
  EXPECT_EQ(taps(300, 124), (std::vector{1, 2, 1}));
  EXPECT_EQ(taps(301, 100), (std::vector{1, 1, 2}));
  EXPECT_EQ(taps(100, 125), (std::vector{1, 1, 2}));
}

// The time before the finger moves decides: at 100 ms it scrolls, at 400 ms the hold has already
// begun and it draws a box. The last gesture is looked at, so the role has to last to the end of
// the drag.
TEST(Gestures, WhereOneFingerScrollsAHoldStillDrawsABox) {
  const auto role = [](u64 moved_at) {
    return recognise({{lands, 1, 0}, {moves, 1, moved_at, 150}, {lifts, 1, 900, 150}}, {.one_finger_scroll = true})
        .back()
        .role;
  };
  EXPECT_EQ(role(100), DragRole::scroll);
  EXPECT_EQ(role(400), DragRole::box);
}

// The fingers go from 100 to 150 and from 200 to 350. Their middle moves from 150 to 250, a way of
// 100, and their distance grows from 100 to 200, a scale of 2. Since moves arrive one finger at a
// time, the parts have to add and multiply up to this.
TEST(Gestures, PansAndPinchesAddUpToTheFingersWay) {
  std::vector<Step> steps{{lands, 1, 0}, {lands, 2, 0, 200}};
  for (u64 i = 1; i <= 10; ++i) {
    steps.push_back({moves, 1, 10 * i, 100.f + 5 * i});
    steps.push_back({moves, 2, 10 * i, 200.f + 15 * i});
  }
  steps.insert(steps.end(), {{lifts, 1, 100, 150}, {lifts, 2, 110, 350}});
  f32 way = 0, scale = 1, fling = 0;
  for (const Gesture& gesture : recognise(steps)) {
    way += gesture.dx;
    scale *= gesture.scale;
    fling += gesture.vx;
  }
  EXPECT_FLOAT_EQ(way, 100);
  EXPECT_NEAR(scale, 2, 1e-4);
  // The middle moves 10 pixels every 10 ms, which is 1000 pixels a second.
  EXPECT_NEAR(fling, 1000, 100);
}

// After a gap of 150 ms, ten moves arrive 5 microseconds apart, as when a late frame hands over
// all its events at once. Measured by those times alone, 50 pixels in about 50 microseconds would
// be a million pixels a second; the speed has to stay below 2000.
TEST(Gestures, AFlingThatOneSlowFrameHasSeenIsNoFaster) {
  Recogniser recogniser;
  u64 now = 1'000'000'000;
  // Moves the clock on by 5000 ns with each event and copies the batch into a vector, so the
  // result can be kept past the next event.
  const auto sample = [&](FingerPhase phase, u64 finger, f32 x) {
    const GestureBatch batch = recogniser.finger(phase, {{1, finger}, x, 100, now += 5'000});
    return std::vector<Gesture>{batch.begin(), batch.end()};
  };
  sample(lands, 1, 100);
  sample(lands, 2, 200);
  now += 150'000'000;
  for (f32 way = 10; way <= 50; way += 10) {
    sample(moves, 1, 100 + way);
    sample(moves, 2, 200 + way);
  }
  const auto lifted = sample(lifts, 1, 150);
  ASSERT_FALSE(lifted.empty());
  EXPECT_GT(lifted[0].vx, 500);
  EXPECT_LT(lifted[0].vx, 2'000);
}
