// The program's own checks of its renderer, run as whoever builds it would run them.
#include <gmock/gmock.h>

#include <fstream>

#include "support/command.h"
#include "support/places.h"

using namespace zq;
using testing::HasSubstr;

namespace {

// SDL's own renderer stands in for the graphics card. Answers all that the program says, and then its exit code.
std::string run_check(const std::string& arguments, const char* map = nullptr) {
  const test::TemporaryFolder folder;
  if (map)
    std::ofstream{folder / "preferences.conf"} << "zaqmire-preferences 1\n\"Brunmark|SkirmishMap\" \"" << map << "\"\n";
  std::string log;
  test::run("cd '" + folder.path().string() + "' && (SDL_VIDEO_DRIVER=dummy '" +
                (test::program_folder() / "HalveksBrunmark").string() +
                "' --mute --skip-intro --preferences-file preferences.conf " + arguments + "; echo \"exit $?\")",
            &log);
  return log;
}

}  // namespace

TEST(RenderChecks, TiersShowWhatTheyShould) {
  const std::string log = run_check("--check-render-tiers --hardware-acceleration=basic --force-capable");
  EXPECT_THAT(log, HasSubstr("the accelerated presentation draws within its references at every zoom"));
  EXPECT_THAT(log, HasSubstr("exit 0"));
  EXPECT_THAT(log, testing::Not(HasSubstr("no room"))) << "a case was left out";
}

TEST(RenderChecks, TheFullTierShowsWhatItShould) {
  // A small map: each change to that tier sends all its tiles to the card.
  const std::string log = run_check("--check-render-tiers --hardware-acceleration=full --force-capable", "knoll");
  EXPECT_THAT(log, HasSubstr("the full tier drew the battlefield on the card at every zoom"));
  EXPECT_THAT(log, HasSubstr("kill board and +stats panel are the card's and the overlay's"));
  EXPECT_THAT(log, HasSubstr("exit 0"));
  EXPECT_THAT(log, testing::Not(HasSubstr("skipped"))) << "a case was left out";
}

TEST(RenderChecks, TiersAreSkippedWithoutACard) {
  const std::string log = run_check("--check-render-tiers --hardware-acceleration=basic");
  EXPECT_THAT(log, HasSubstr("skipped: the renderer software is not capable of the accelerated tier\n"));
  EXPECT_THAT(log, HasSubstr("exit 77"));
}

// Each fault alone, so that no trial leans on what an earlier one has left behind.
class RendererLadder : public testing::TestWithParam<const char*> {};

TEST_P(RendererLadder, TheGameGoesOnAfter) {
  const std::string log = run_check(std::string{"--check-renderer-ladder --render-fault "} + GetParam());
  EXPECT_THAT(log, testing::ContainsRegex("renderer ladder check: .* passed"));
  EXPECT_THAT(log, HasSubstr("exit 0"));
}

INSTANTIATE_TEST_SUITE_P(Faults, RendererLadder,
                         testing::Values("create", "present", "reset", "lost", "stall", "float", "card", "memory",
                                         "full-memory"));
