// Where units are told to go, as the battlefield shows it while Shift is held.
#include "app/drawing/scene/overlays/order-overlays.h"

#include <algorithm>

#include "../match-mouse.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/game-cursors.h"
#include "app/match/view/selection/commander-selection.h"
#include "app/match/view/selection/selected-units.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;

// Looks at the overlays in two ways. picture() renders the match with a given modifier state and
// copies the battlefield, for comparing pixels; draw() runs the overlay pass by itself, whether
// Shift is held or not, and returns its counts.
struct OrderOverlays : MatchMouse {
  OrderOverlays() { load_game_cursors(*runtime); }
  // The modifier state belongs to SDL and not to the fixture, so a Shift left held by picture()
  // would reach the tests that follow.
  ~OrderOverlays() override { SDL_SetModState(SDL_KMOD_NONE); }

  std::vector<u8> picture(SDL_Keymod held) {
    SDL_SetModState(held);
    render_match_surface(*runtime);
    return match_pictures(*runtime).battlefield.pixels;
  }
  OrderOverlayPass draw() {
    const auto view = live_viewport(*runtime, view_camera(*runtime));
    return draw_order_overlays(*runtime, match_pictures(*runtime).battlefield, view);
  }
};

TEST_F(OrderOverlays, ShowWhileShiftIsHeld) {
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  EXPECT_TRUE(picture(SDL_KMOD_LSHIFT) == picture(SDL_KMOD_NONE)) << "nothing was ordered yet";
  click(on_canvas(unit(), 90, 60), SDL_BUTTON_LEFT);
  EXPECT_FALSE(picture(SDL_KMOD_LSHIFT) == picture(SDL_KMOD_NONE));
}

TEST_F(OrderOverlays, LeadFromOneTargetToTheNext) {
  // Renders once, so that there is a battlefield picture for draw() to paint on.
  picture(SDL_KMOD_NONE);
  clear_local_selection(*runtime);
  view().panel_unit = view().hover_unit = 0;
  const FixedVec3 start{unit().x, unit().y, unit().z};
  // Offsets are in pixels, 65536 to the pixel in fixed point, and count from the first position,
  // so the targets stay on one line.
  const auto order = [&](i32 dx, bool queued) {
    issue_ground_move(*runtime->match, commander, {start.x + dx * 65536, start.y, start.z}, queued);
  };
  order(100, false);
  EXPECT_EQ(draw().markers, 0u) << "nobody looks at the unit";
  select_local_commander(*runtime);
  // A selected unit shows its target, but the way to it needs the unit in the panel, so the panel
  // is emptied again after selecting.
  view().panel_unit = 0;
  EXPECT_EQ(draw().markers, 1u) << "the target alone";
  view().panel_unit = commander;
  EXPECT_EQ(draw().markers, 1u + 3) << "and a way of 100 pixels, with an icon each 48";
  order(140, true);
  EXPECT_EQ(draw().markers, 4u + 1 + 1) << "40 pixels further";
  // Forty more legs of 40 pixels each add a target and one icon, so 6 markers become 86.
  for (i32 i = 0; i < 40; ++i) order(180 + 40 * i, true);
  EXPECT_EQ(draw().markers, 6u + 40 * 2);
}

// On high ground it would be drawn far below.
TEST_F(OrderOverlays, MarkAWreckWhereItLies) {
  const auto marked = [&](i32 height) {
    const FixedVec3 wreck{unit().x + 90 * 65536, height, unit().z};
    issue_or_cancel_order(*runtime->match, commander, data::mission_types::reclaim, false, 0, &wreck, 0, 0);
    return picture(SDL_KMOD_LSHIFT);
  };
  click(on_canvas(unit()), SDL_BUTTON_LEFT);
  const i32 ground = runtime->match->sample_terrain_height(unit().x + 90 * 65536, unit().z);
  // With ground near height 0 both orders would give the same picture even if the height of the
  // order were used.
  ASSERT_GT(ground, 20);
  EXPECT_TRUE(marked(0) == marked(ground * 65536));
}

TEST_F(OrderOverlays, FrameWhatWillBeBuilt) {
  picture(SDL_KMOD_NONE);
  const UnitDef& builder = *definition_of(world(), unit());
  ASSERT_GT(builder.build_list_count, 0);
  const FixedVec3 site{unit().x + 150 * 65536, unit().y, unit().z};
  issue_mobile_build(*runtime->match, commander, builder.build_list[0], site, false, 0);
  clear_local_selection(*runtime);
  view().panel_unit = view().hover_unit = 0;
  EXPECT_EQ(draw().lines, 0u);
  view().panel_unit = commander;
  // Four sides with two lines each make 8.
  EXPECT_EQ(draw().lines, 8u) << "an edge and its rim on each side";
}

TEST_F(OrderOverlays, NameRangesWhenAskedFor) {
  picture(SDL_KMOD_NONE);
  view().show_ranges = true;
  EXPECT_TRUE(draw().labels.empty()) << "without orders, as buildings are";
  view().show_ranges = false;
  issue_ground_move(*runtime->match, commander, {unit().x + 100 * 65536, unit().y, unit().z}, false);
  EXPECT_TRUE(draw().labels.empty());
  view().show_ranges = true;
  const auto labels = draw().labels;
  // Compares whole labels, so a name must match exactly.
  const auto named = [&](const char* name) { return std::find(labels.begin(), labels.end(), name) != labels.end(); };
  EXPECT_TRUE(named("sight"));
  EXPECT_TRUE(named("build distance"));
  EXPECT_FALSE(named("kamikazedistance")) << "it has none";
}
