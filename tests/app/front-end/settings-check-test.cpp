// The program's own check of its settings, on the fixture game.
#include "checked-program.h"

using SettingsCheck = zq::test::CheckedProgram;

TEST_F(SettingsCheck, EverySettingReachesWhatObeysIt) {
  EXPECT_TRUE(passes("--check-engine-settings --force-capable")) << log;
  EXPECT_THAT(log, testing::HasSubstr("engine settings check: passed"));
}
