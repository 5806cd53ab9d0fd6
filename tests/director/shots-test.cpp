// From a script to the camera and the picture of each frame.
#include <gmock/gmock.h>

#include "director/film/camera-rig.h"
#include "director/film/transitions.h"

namespace zq::media::director {
namespace {

using formats::zqscript::CameraState;
using formats::zqscript::Script;
using formats::zqscript::Shot;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

constexpr MapBounds map{8000, 8000};

CameraState camera(i64 x, i64 height = 540) { return {{x}, {height}, {4000}, {}}; }

// With the default rates, two frames a tick, the first shot has frames 0 to 9 and moves 10 units a
// frame; the second has the 30 from 10 to 39. It has no camera_start, so it goes on from where the
// first ended.
Script two_shots() {
  Script script;
  script.shots.resize(2);
  script.shots[0].camera_start = camera(1000);
  script.shots[0].camera_end = camera(1100);
  script.shots[1].tick = 5;
  script.shots[1].camera_end = camera(2000, 1080);
  script.end_tick = 20;
  return script;
}

std::vector<FrameCameras> frames_of(const Script& script) {
  ShotList list;
  CompileMessages messages;
  EXPECT_TRUE(compile_shots(script, map, 0, list, messages));
  std::vector<FrameCameras> frames;
  CameraRig rig{list};
  for (FrameCameras frame; rig.next(frame);) frames.push_back(frame);
  return frames;
}

TEST(FrameClock, FramesLieOnTicksOrBetweenThem) {
  const FrameClock usual{100}, cinema{100, {30, 1}, {24, 1}}, stopped{100, {30, 1}, {0, 1}};
  // A place is a tick and how far, in 65536ths, the frame has come towards it from the tick
  // before. At two frames a tick, frame 1 is at 100.5, half way to 101, and frame 2 is all the way
  // there. For cinema it is at 101.25, a quarter of the way to 102.
  EXPECT_EQ(frame_place(usual, 1), (FramePlace{101, 32768}));
  EXPECT_EQ(frame_place(usual, 2), (FramePlace{101, 65536}));
  EXPECT_EQ(frame_place(cinema, 1), (FramePlace{102, 16384}));
  // At a frame rate of zero the second frame never comes, and a huge frame number outgrows the
  // tick; both give the largest value instead of wrapping.
  EXPECT_EQ(frame_tick(stopped, 1), UINT32_MAX);
  EXPECT_EQ(frame_tick(usual, UINT64_MAX), UINT32_MAX);
  EXPECT_EQ(frame_samples(stopped, 1).first, UINT64_MAX);
  // Durations round to the nearest frame: 0.008 seconds are 0.48 frames and give 0, 0.025 are 1.5
  // and give 2.
  EXPECT_EQ(frames_of_seconds(usual, {8, 3}), 0u);
  EXPECT_EQ(frames_of_seconds(usual, {25, 3}), 2u);
  EXPECT_EQ(frames_of_seconds(usual, {-1}), 0u);
  EXPECT_EQ(chunk_count(usual, {}, 3600), 1u);
  EXPECT_EQ(chunk_count(usual, {}, 3601), 2u);
}

TEST(FrameClock, TicksChunksAndSamplesPartTheFramesWithoutAGap) {
  // Rates of 45.5 ticks and 30000/1001 frames a second do not divide evenly, so a rounding slip
  // would put some frame outside its own tick or chunk.
  const FrameClock clock{7, {455, 10}, {30'000, 1001}};
  for (const ChunkRule rule : {ChunkRule{ChunkMode::seconds, {15, 10}}, ChunkRule{ChunkMode::ticks, {50, 1}}}) {
    for (u64 frame = 0; frame < 3000; ++frame) {
      const u32 chunk = chunk_of_frame(clock, rule, frame), tick = frame_tick(clock, frame);
      ASSERT_LE(chunk_first_frame(clock, rule, chunk), frame);
      ASSERT_GT(chunk_first_frame(clock, rule, chunk + 1), frame);
      ASSERT_LE(first_frame_of_tick(clock, tick), frame);
      ASSERT_GT(first_frame_of_tick(clock, tick + 1), frame);
      ASSERT_EQ(frame_samples(clock, frame).end, frame_samples(clock, frame + 1).first);
    }
  }
  // That many frames last exactly 1001 seconds, so at 48,000 samples a second no drift may have
  // built up.
  EXPECT_EQ(frame_samples(clock, 30'000).first, 48'000u * 1001);
}

TEST(Views, APartOfAMapPixelBecomesACrop) {
  // A view 270 high is 480 wide and shows each map pixel as 4 by 4. Its left edge is 250.25 - 240
  // = 10.25: pixel 10 and a phase of one quarter.
  const EngineView view = engine_view({250.25, 1000, 270}, {1920, 1080});
  EXPECT_EQ(std::tuple(view.left, view.top, view.width, view.phase_x, view.phase_y, view.pixel_span),
            std::tuple(10, 865, 480, 1u, 0u, 4u));
  // The height is raised to 270 first; half of that view, 240 by 135, then keeps the centre at x
  // 240 and z 8000 - 135 = 7865.
  const View kept = clamp_view({0, 9000, 100}, map, {1920, 1080});
  EXPECT_EQ(std::tuple(kept.x, kept.z, kept.height), std::tuple(240.0, 7865.0, 270.0));
  EXPECT_EQ(whole_map_view({300, 200}, {1920, 1080}).left, 0) << "a map smaller than any view";
}

TEST(ShotCompiler, SaysWhatNoFrameCouldShow) {
  const struct {
    // Each change is made to a fresh two_shots and must give exactly one error. At 3000 ticks a
    // second, for one, frames lie 50 ticks apart, so none falls between the second shot's tick 5
    // and the end at 20.
    void (*change)(Script&);
    const char* error;
  } cases[] = {
      {[](Script& s) { s.shots.clear(); }, "director.shots: the script has no shot"},
      {[](Script& s) { s.end_tick.reset(); },
       "director: the recording ends at tick 5, so the video ends before the last shot's tick, 5"},
      {[](Script& s) { s.end_tick = 2'000'000'000; }, "director.endTick: the video has 4000000000 frames, more than"},
      {[](Script& s) { s.shots[0].camera_start.reset(); }, "director.shots[0].cameraStart: the first shot needs"},
      {[](Script& s) { s.tickrate = {3000}; }, "director.shots[1]: no frame shows this shot"},
      {[](Script& s) {
         s.shots[1].spring = true, s.shots[1].frequency = {5}, s.shots[1].damping_ratio = {5, 1};
       },
       "director.shots[1].motion.spring.frequency: "},
      {[](Script& s) {
         s.shots[1].spring = true, s.shots[1].frequency = {47, 1}, s.shots[1].damping_ratio = {11, 1};
       },
       "director.shots[1].motion.spring.dampingRatio: "},
      {[](Script& s) {
         s.shots[0].transition = {{}, {1}};
       },
       "director.shots[0].transition: the first shot has no"},
      {[](Script& s) {
         s.shots[1].transition = {{}, {8, 3}};
       },
       "director.shots[1].transition.duration: shorter than"},
      {[](Script& s) {
         s.shots[1].transition = {{}, {1}};
       },
       "director.shots[1].transition.duration: 60 frames, longer than the shot's 30"},
  };
  for (const auto& c : cases) {
    Script script = two_shots();
    c.change(script);
    ShotList list;
    CompileMessages messages;
    EXPECT_FALSE(compile_shots(script, map, 5, list, messages)) << c.error;
    EXPECT_THAT(messages.errors, ElementsAre(StartsWith(c.error)));
    EXPECT_TRUE(list.shots.empty());
  }
}

TEST(ShotCompiler, WarnsOfCamerasThatWillBeMoved) {
  Script script = two_shots();
  script.shots[0].camera_start = camera(0, 100);
  script.shots[1].camera_end = camera(4000, 9000);
  ShotList list;
  CompileMessages messages;
  EXPECT_TRUE(compile_shots(script, map, 0, list, messages));
  EXPECT_THAT(messages.warnings, ElementsAre(HasSubstr("[0].cameraStart.position.y: the view height is below"),
                                             HasSubstr("[0].cameraStart.position: the view reaches past"),
                                             HasSubstr("[1].cameraEnd.position.y: the view height is above")));
}

TEST(CameraRig, ALineIsFollowedEvenlyAndHeightsByTheirInverse) {
  Script script = two_shots();
  script.shots[1].transition = {TransitionKind::wipe, {2, 1}};
  const auto frames = frames_of(script);
  ASSERT_EQ(frames.size(), 40u);
  for (u32 i = 0; i <= 10; ++i) EXPECT_NEAR(frames[i].camera.x, 1000 + 10 * i, 1e-9);
  // Frame 25 is half way through the second shot. The mean of 1/540 and 1/1080 is 1/720; an even
  // change would give 810.
  EXPECT_NEAR(frames[25].camera.height, 720, 1e-9);
  // A transition of 0.2 seconds has 12 frames, 10 to 21, with steps from 0 to 11. The outgoing
  // camera stays where the first shot ended.
  EXPECT_EQ(std::tuple(frames[21].step, frames[21].count, frames[21].outgoing.x), std::tuple(11u, 12u, 1100.0));
  EXPECT_FALSE(frames[9].in_transition || frames[22].in_transition);
}

TEST(CameraRig, ASpringTakesOverTheSpeedAndComesToRest) {
  Script script = two_shots();
  script.end_tick = 300;
  Shot& spring = script.shots[1];
  spring.spring = true;
  spring.frequency = {5, 1};
  spring.camera_end = camera(1100);
  const auto frames = frames_of(script);
  // At frame 10 the camera is on its goal and moves 10 units a frame, so only the damping acts. In
  // one frame it takes 2 * (2 * pi * 0.5) / 60 of the speed, about a tenth, which puts frame 11
  // near 1108.95.
  EXPECT_NEAR(frames[11].camera.x, 1100 + 10 * (1 - 2 * std::numbers::pi / 60), 1e-9);
  EXPECT_NEAR(frames.back().camera.x, 1100, 1e-3);

  spring.camera_start = spring.camera_end;
  EXPECT_EQ(frames_of(script)[11].camera.x, 1100) << "a cut leaves the speed behind";
}

TEST(Transitions, EachKindHasItsOwnWayFromOnePictureToTheOther) {
  constexpr u32 width = 6, height = 18;  // cells of 2
  const std::vector<u8> from(width * height * 3, 200), to(from.size(), 100);
  const struct {
    TransitionKind kind;
    // Of 3 steps, step s is (s + 1) / 4 of the way. A fade passes through black at the half, so
    // 200 falls to 100 and 0, and then the new picture shows at 50. A dissolve starts with 200 -
    // 25 = 175, and a wipe at 4.5 pixels shows 4.
    u32 step;
    // Checkerboard cells open by a pixel a step from x 0 and 4, and from -2 and 2 in the next row
    // of cells. An empty third_row means the same as the first.
    std::vector<int> first_row, third_row;
  } cases[] = {
      {TransitionKind::fade, 0, {100, 100, 100, 100, 100, 100}, {}},
      {TransitionKind::fade, 1, {0, 0, 0, 0, 0, 0}, {}},
      {TransitionKind::fade, 2, {50, 50, 50, 50, 50, 50}, {}},
      {TransitionKind::dissolve, 0, {175, 175, 175, 175, 175, 175}, {}},
      {TransitionKind::wipe, 2, {100, 100, 100, 100, 200, 200}, {}},
      {TransitionKind::checkerboard, 0, {100, 200, 200, 200, 100, 200}, {200, 200, 100, 200, 200, 200}},
      {TransitionKind::checkerboard, 1, {100, 100, 200, 200, 100, 100}, {200, 200, 100, 100, 200, 200}},
      {TransitionKind::checkerboard, 2, {100, 100, 100, 200, 100, 100}, {100, 200, 100, 100, 100, 200}},
  };
  std::vector<u8> out(from.size());
  for (const auto& c : cases) {
    ASSERT_TRUE(blend_transition(c.kind, c.step, 3, from, to, width, height, out));
    const auto row = [&](u32 y) {
      std::vector<int> blues;
      for (u32 x = 0; x < width; ++x) blues.push_back(out[(y * width + x) * 3 + 2]);
      return blues;
    };
    EXPECT_EQ(row(0), c.first_row) << int(c.kind) << " " << c.step;
    EXPECT_EQ(row(2), c.third_row.empty() ? c.first_row : c.third_row) << int(c.kind) << " " << c.step;
  }
  // Step 3 of 3 is past the last one, and an output one byte short cannot hold the picture.
  EXPECT_FALSE(blend_transition(TransitionKind::fade, 3, 3, from, to, width, height, out));
  EXPECT_FALSE(blend_transition(TransitionKind::fade, 0, 3, from, to, width, height, std::span{out}.subspan(1)));
}

}  // namespace
}  // namespace zq::media::director
