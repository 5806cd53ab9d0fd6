// The checks of the side column run on the fixture game, in a window that nobody sees.
#include "app/checks/hud/hud-checks.h"

#include <gmock/gmock.h>

#include "../checked-program.h"
#include "app/checks/frames/presented-frames.h"
#include "app/checks/hud/finished-structure.h"
#include "app/checks/hud/hud-check.h"
#include "app/checks/match-layers/match-layers-check.h"
#include "app/output/render.h"
#include "app/text/interface-language.h"

using namespace zq;
using namespace zq::app;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

using HudChecks = CheckedProgram;

}  // namespace

TEST_F(HudChecks, FactoryOrders) { check_factory_orders(*runtime); }
TEST_F(HudChecks, UnitSpeech) { check_unit_speech(*runtime); }
TEST_F(HudChecks, DownloadBuilds) { check_download_builds(*runtime); }
TEST_F(HudChecks, StockpileBuilds) { check_stockpile_builds(*runtime); }
TEST_F(HudChecks, UnitPageMemory) { check_unit_page_memory(*runtime); }
TEST_F(HudChecks, MatchBars) { check_match_bars(*runtime); }

TEST_F(HudChecks, MatchLayers) { check_match_layers(*runtime); }

TEST_F(HudChecks, OverlaysOfAComposedFrame) {
  HudCheck{*runtime, "test"}.start_skirmish();
  check_composed_frame(*runtime);
  const FramePicture still = composed_frame(*runtime);
  EXPECT_THAT([&] { check_selection_visuals(*runtime, [&] { return still; }); },
              ThrowsMessage<std::runtime_error>(HasSubstr("drag box pixels are not UI colours")));
}

TEST_F(HudChecks, UnitLanguage) {
  runtime->options.check_unit_language = "de";
  EXPECT_THAT([&] { check_unit_language(*runtime); }, ThrowsMessage<std::runtime_error>(HasSubstr("shows en, not de")));
  set_language_choice(*runtime, "de");
  EXPECT_NO_THROW(check_unit_language(*runtime));
  set_language_choice(*runtime, "en");
}

TEST_F(HudChecks, SideColumn) {
  const MapSize sizes[] = {{640, 480}, {1280, 1200}};
  check_side_column_at(*runtime, sizes);
  int width = 0;
  SDL_GetWindowSize(window.window, &width, nullptr);
  EXPECT_EQ(width, 1024) << "the window is as it was";
}

TEST_F(HudChecks, UnitPages) {
  runtime->options.check_unit_pages = "whole:ARMLAB,ARMATLAS";
  check_unit_pages(*runtime);
}

TEST_F(HudChecks, UnitPagesCountWhatIsWrong) {
  for (const char* value : {"whole", "whole:", "WHOLE:ARMPW"}) {
    runtime->options.check_unit_pages = value;
    EXPECT_THAT([&] { check_unit_pages(*runtime); }, ThrowsMessage<std::runtime_error>(HasSubstr("takes whole:")))
        << value;
  }
  // No such unit, and at four sizes a column that isn't narrowed.
  runtime->options.check_unit_pages = "scaled:NOBODY,ARMPW,";
  EXPECT_THAT([&] { check_unit_pages(*runtime); }, ThrowsMessage<std::runtime_error>(HasSubstr("5 failure(s)")));
}

TEST_F(HudChecks, AStructureIsPlacedClearOfItsNeighbour) {
  const HudCheck check{*runtime, "test"};
  check.start_skirmish();
  const u16 lab = check.type("ARMLAB"), commander = check.commander();
  EXPECT_FALSE(place_finished_structure(*runtime, 0, commander));
  EXPECT_FALSE(place_finished_structure(*runtime, lab, static_cast<u16>(commander + 1))) << "an empty slot";
  const auto* placed = place_finished_structure(*runtime, lab, commander);
  ASSERT_TRUE(placed);
  const Unit &works = check.unit(placed->index), &beside = check.unit(commander);
  EXPECT_EQ(works.build_remaining, 0);
  EXPECT_GE(std::max(std::abs(works.footprint_x - (beside.x >> 20)), std::abs(works.footprint_z - (beside.z >> 20))),
            8);
}
