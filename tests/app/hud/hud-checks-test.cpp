// The checks of the side column notice what is wrong.
#include "checks/hud/hud-checks.h"

#include <gmock/gmock.h>

#include "../checked-program.h"
#include "app/core/options/options.h"
#include "app/drawing/output/render.h"
#include "checks/frames/presented-frames.h"
#include "checks/hud/finished-structure.h"
#include "checks/hud/hud-check.h"
#include "checks/match-layers/match-layers-check.h"

using namespace zq;
using namespace zq::app;
using testing::HasSubstr;
using testing::ThrowsMessage;

namespace {

using HudChecks = CheckedProgram;

}  // namespace

TEST_F(HudChecks, OverlaysOfAComposedFrame) {
  HudCheck{*runtime, "test"}.start_skirmish();
  check_composed_frame(*runtime);
  const FramePicture still = composed_frame(*runtime);
  // The check gets the same finished frame each time it asks, so the drag box that it looks for
  // can never appear in it.
  EXPECT_THAT([&] { check_selection_visuals(*runtime, [&] { return still; }); },
              ThrowsMessage<std::runtime_error>(HasSubstr("drag box pixels are not UI colours")));
}

TEST_F(HudChecks, UnitPagesCountWhatIsWrong) {
  // These are a missing colon, a missing unit name and a prefix in capitals. Each must be refused
  // with the expected form, not skipped as if there were nothing to check.
  for (const char* value : {"whole", "whole:", "WHOLE:ARMPW"}) {
    runtime->options.check_unit_pages = value;
    EXPECT_THAT([&] { check_unit_pages(*runtime); }, ThrowsMessage<std::runtime_error>(HasSubstr("takes whole:")))
        << value;
  }
  // No such unit, and at four sizes a column that isn't narrowed.
  runtime->options.check_unit_pages = "scaled:NOBODY,ARMPW,";
  // One failure for the unknown unit and four for ARMPW make 5. The empty name after the last
  // comma adds none.
  EXPECT_THAT([&] { check_unit_pages(*runtime); }, ThrowsMessage<std::runtime_error>(HasSubstr("5 failure(s)")));
}

TEST_F(HudChecks, AStructureIsPlacedClearOfItsNeighbour) {
  const HudCheck check{*runtime, "test"};
  check.start_skirmish();
  const u16 lab = check.type("ARMLAB"), commander = check.commander();
  // Type 0 is no structure to place, and the slot after the commander holds no unit to place it
  // beside.
  EXPECT_FALSE(place_finished_structure(*runtime, 0, commander));
  EXPECT_FALSE(place_finished_structure(*runtime, lab, static_cast<u16>(commander + 1))) << "an empty slot";
  const auto* placed = place_finished_structure(*runtime, lab, commander);
  ASSERT_TRUE(placed);
  const Unit &works = check.unit(placed->index), &beside = check.unit(commander);
  EXPECT_EQ(works.build_remaining, 0);
  // The shift by 20 bits turns a position into the squares in which footprints are counted. A
  // distance of 8 along one axis is enough: 8 across and 0 down is clear.
  EXPECT_GE(std::max(std::abs(works.footprint_x - (beside.x >> 20)), std::abs(works.footprint_z - (beside.z >> 20))),
            8);
}
