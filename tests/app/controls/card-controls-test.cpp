// A phone's controls, and the pieces of the game's panels among them, lie over a battlefield that the card draws.
#include "../full-tier/card-match.h"
#include "app/controls/touch/touch-state.h"
#include "app/program/frame.h"
#include "checks/frames/frame-comparison.h"

using namespace zq;
using namespace zq::app;

namespace {

// Draws a match on a phone-sized screen of 844 by 390, first without the card and then on both of
// its tiers. The places of the touch controls must look nearly the same each time.
struct CardPhone : CardMatch {
  CardPhone() : CardMatch(844, 390) {}
};

}  // namespace

TEST_F(CardPhone, ShowsTheSameControlsOnEveryTier) {
  touch_state(*runtime).touch_forced = true;
  apply_output_mode(*runtime);
  // The controls have to be laid out before their places can be asked for; the assertion below
  // also guards the pointer that find() returns.
  for (int i = 0; i < 2; ++i) idle_tick(*runtime);
  const touch_hud::Frame& controls = touch_state(*runtime).frame;
  ASSERT_TRUE(runtime->layout.placed && controls.find(touch_hud::Control::queue));
  const Picture standard = frame(Tier::off);
  for (const Tier tier : {Tier::basic, Tier::full}) {
    const Picture shown = frame(tier);
    for (const auto& rect : {controls.find(touch_hud::Control::queue)->rect, controls.minimap, controls.top_bar}) {
      EXPECT_LT(compare(shown, standard, {rect.x, rect.y, rect.width, rect.height}, {}).mean, 4) << rect.x;
    }
    // A looser limit than for the panels, since this area takes in the battlefield too.
    EXPECT_LT(compare(shown, standard, whole_area(shown), {}).mean, 8);
  }
}
