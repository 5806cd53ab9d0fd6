/*
 * Checks the probe that records what is started, decoded and mixed in a named phase. The record
 * belongs to the whole process: enabling comes first, then a phase begins, collects events and
 * ends. Waiting for a mix throws a message with the counts when no fitting sound was submitted.
 */
#include "audio/routing-probe.h"

#include <gmock/gmock.h>

#include <cstdlib>

namespace zq::audio::routing_probe {
namespace {

// Returns the message of a runtime error, or an empty text if the step went through. Other
// exceptions pass on and fail the test.
std::string failure(const auto& step) {
  try {
    step();
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  return {};
}

// Three stereo frames: (0, 5), (-32768, -1) and (0, 0). Two are not silent, and the sizes add up
// to 32768 on the left and 6 on the right.
const i16 loud[] = {0, 5, -32'768, -1, 0, 0}, silent[6] = {};

// In a program of its own, since nothing switches the probe off again.
TEST(RoutingProbeDeathTest, RecordsNothingUntilItIsEnabled) {
  // This style runs the test program afresh for the child, so a probe enabled by another test is
  // off there.
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  const auto callbacks = [] {
    begin_phase("early");
    mixed(loud, 3, true);
    return static_cast<int>(current().callbacks);
  };
  EXPECT_EXIT(std::_Exit(callbacks()), testing::ExitedWithCode(0), "");
}

TEST(RoutingProbe, RecordsWhatTravelsThroughThePhase) {
  enable();
  const auto before = phases().size();
  begin_phase("briefing");
  EXPECT_EQ(failure([] { stage("start"); }), "audio routing check: briefing stage has no successful stream start");
  started("music", "a.ogg", 0, 1, 1);
  started("wav-stream", "voice", 100, 1, 1);
  started("music", "a.ogg", 0, 1, 1);
  // The 50 frames go to the latest start of that name and not to the first. No start is called
  // "b.ogg", so its 70 count nowhere.
  decoded("a.ogg", 50);
  decoded("b.ogg", 70);
  mixed(loud, 3, true);
  EXPECT_EQ(failure([] { wait_for_mix(0); }),
            "audio routing check: no submitted nonzero callback mix in briefing; callbacks=1, submissions=1, frames=3, "
            "nonzero=2, starts=3; music:a.ogg, decoded=0; wav-stream:voice, decoded=100; music:a.ogg, decoded=50");
  // A refused block adds to the callbacks and frames, but not to the submissions.
  mixed(silent, 3, false);
  EXPECT_NE(failure([] { wait_for_mix(20); }), "") << "one block was refused";
  stage("end");
  const Phase phase = current();
  EXPECT_EQ(std::tie(phase.callbacks, phase.successful_submissions, phase.frames, phase.nonzero_frames),
            std::tuple(2, 1, 6, 2));
  EXPECT_EQ(std::tie(phase.left_energy, phase.right_energy), std::tuple(32'768, 6));
  ASSERT_EQ(phase.stages.size(), 1);
  // The stage points at the voice, although music was started after it.
  EXPECT_EQ(phase.stages[0].start_index, 1);

  reset_mix_window(true);
  mixed(loud, 3, true);
  mixed(silent, 3, true);
  EXPECT_EQ(failure([] { wait_for_mix(60'000); }), "");
  end_phase();
  started("music", "late", 0, 1, 1);
  EXPECT_EQ(current().starts.size(), 3);
  EXPECT_TRUE(current().stream_only_window);
  EXPECT_EQ(phases().size(), before + 1);
}

}  // namespace
}  // namespace zq::audio::routing_probe
