/*
 * Fills one phase of the probe and checks the report written from it, byte for byte at its
 * beginning and end. Phases that were recorded earlier in the process would stand between the two,
 * so the middle is not compared.
 */
#include "audio/routing-report.h"

#include <gtest/gtest.h>

#include "audio/routing-probe.h"
#include "support/command.h"
#include "support/places.h"

using namespace zq;
using namespace zq::audio;

TEST(RoutingReport, IsALineOfJson) {
  const test::TemporaryFolder folder;
  routing_probe::enable();
  routing_probe::begin_phase("briefing-0-1");
  routing_probe::started("wav-stream", "sounds\\\x01.wav", 3, 1, 0.7071068f);
  routing_probe::announcement(2, 30, "help.wav");
  routing_probe::stage("entry");
  write_routing_report(folder / "report", {.failure = "no \"sound\"\n", .fifty_briefings = 3, .spatial_mix = true});
  const auto bytes = test::read_file(folder / "report");
  const std::string text{bytes.begin(), bytes.end()};
  EXPECT_TRUE(
      text.starts_with("{\"schema\":\"quiet-native-audio-routing-v2\",\"driver\":\"dummy\",\"state\":\"failed\","
                       "\"failure\":\"no \\\"sound\\\"\\u000a\",\"fifty_briefings\":3,"))
      << text;
  EXPECT_TRUE(text.ends_with(
      "\"starts\":[{\"route\":\"wav-stream\",\"resource\":\"sounds\\\\\\u0001.wav\",\"decoded_frames\":3,\"left_gain\":"
      "1,"
      "\"right_gain\":0.707107}],\"announcements\":[{\"category\":2,\"tick\":30,\"resource\":\"help.wav\"}],"
      "\"stages\":[{\"label\":\"entry\",\"start_index\":0,\"callbacks\":0,\"successful_submissions\":0,\"frames\":0,"
      "\"nonzero_frames\":0}]}]}\n"))
      << text;
  // The folder is not created on the way, so the failed write has to be told by an exception.
  EXPECT_THROW(write_routing_report(folder / "missing/report", {}), std::runtime_error);
}
