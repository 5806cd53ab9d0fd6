// The combat cameras in a match: the ground observer, and the panel in the game's own window.
#include "app/drawing/metal/combat/combat-cameras.h"

#include <gmock/gmock.h>

#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/metal/combat/receipts.h"
#include "app/drawing/metal/statistics.h"
#include "app/match/menus/pause-menu.h"
#include "metal-match.h"
#include "platform/forms/loop.h"
#include "render/panel/panel-window.h"
#include "sim/match-runtime/combat/damage.h"
#include "support/hand.h"
#include "support/virtual-display.h"
#include "ui/dialogs/dialog-stack.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using testing::HasSubstr;

// Strikes are dealt straight to units in a running match, then frames are drawn and the cameras
// are compared with the place of the unit hit. The first tests use the ground observer inside the
// main view; the later ones start on a virtual display, open the close-up panel with the key chord
// and run it frame by frame. Ticks move the simulation, while drawing lets the cameras take up
// what has happened, so a check on a camera comes after a draw. Both groups share the state of the
// combat cameras.
struct CombatMatch : MetalMatch {
  using MetalMatch::MetalMatch;

  CombatCameras& combat() { return state().combat.make(); }
  void strike(u16 target, u16 source, i16 damage) {
    apply_damage_event(*runtime->match, runtime->match->slots[target], &runtime->match->slots[source], damage, 1, 0);
  }
  bool looks_at(const render::Camera& camera, render::Vec3 foot) {
    // Height is left out, and the target may be off by less than 16 on the ground: 10 and 12 make
    // about 15.6 and pass, 12 and 12 make about 17 and fail.
    return std::hypot(camera.target.x - foot.x, camera.target.z - foot.z) < 16;
  }
  void press_chord() { key(SDLK_C, SDL_SCANCODE_C, SDL_KMOD_LCTRL | SDL_KMOD_LSHIFT); }
  // The reference leads into the topmost dialog, so the pause menu must be on top when this is
  // called, and the result must not be kept after it closes.
  const ui::gui_layout::ButtonFields& closeup_button() {
    const auto& menu = *ui::frontend_dialogs::dialog_top();
    return std::get<ui::gui_layout::ButtonFields>(
        menu.resources.layout.at(static_cast<std::size_t>(dialog_find(menu, "CLOSEUP"))).fields);
  }
};

TEST_F(CombatMatch, TheGroundObserverGoesToAHitAndStaysWithAKill) {
  const u16 seen = spawn("CORSOLAR", 1, 120, 0), hidden = spawn("CORSOLAR", 1, 0, 900);
  ticks(2);
  draw();
  press(SDLK_G, 1, SDL_KMOD_LSHIFT);
  EXPECT_TRUE(looks_at(state().view.camera, place_of(commander)));
  strike(hidden, commander, 10);
  draw();
  EXPECT_FALSE(combat().shot) << "it is under fog";

  // Kept now, as the unit is gone by the time the view is compared with the place of the kill.
  const render::Vec3 place = place_of(seen);
  strike(seen, commander, 10);
  draw();
  const GroundActionReceipt receipt = metal_ground_action_receipt(*runtime).value();
  EXPECT_EQ(receipt.subject.id, seen);
  EXPECT_TRUE(looks_at(receipt.camera, place) && receipt.framing.fully_visible);
  EXPECT_EQ(combat().shot->source_id, commander);
  EXPECT_GT(combat().feature_subjects, 0u) << "ore and trees around them";

  strike(seen, commander, 30'000);
  ticks(5);
  draw();
  EXPECT_EQ(world().units[seen].type_index, 0);
  EXPECT_TRUE(combat().shot->lethal && looks_at(state().view.camera, place));
  press(SDLK_LEFT);
  EXPECT_FALSE(metal_ground_action_receipt(*runtime)) << "the player has taken over";
}

TEST_F(CombatMatch, WithoutAWindowOfTheDesktopThereIsNoPanel) {
  draw();
  press_chord();
  EXPECT_EQ(runtime->state.status_text, "Live close-up unavailable");
  show_match_pause_menu(*runtime);
  EXPECT_TRUE(closeup_button().grayedout);
  testing::internal::CaptureStdout();
  report_metal_statistics(*runtime);
  EXPECT_THAT(
      testing::internal::GetCapturedStdout(),
      AllOf(testing::StartsWith("native 3D: "), HasSubstr("\nclose-view planning: 0 frames; observers inactive\n"),
            Not(HasSubstr("combat cameras:"))));
}

struct PanelMatch : CombatMatch {
  test::Hand hand{test::display_of_this_process().name(), [this] { frame(); }};

  // The comma asks for the display before the base class is built with "x11", so that the display
  // is there when the match starts.
  PanelMatch() : CombatMatch((test::display_of_this_process(), "x11")) {
    set_variable("XDG_DATA_HOME", folder.path().c_str());
    set_variable("KRY_MATERIALS", "classic");
    draw();
    press_chord();
  }

  render::CinematicPanel& panel() { return *combat().panel; }
  void frame() {
    platform::forms::wait(5);
    poll_cinematic_panel(*runtime);
    draw();
  }
  bool shows(render::Vec3 place) {
    return hand.until([&] { return panel().last_frame() && looks_at(panel().last_frame()->cameras[0], place); });
  }
};

TEST_F(PanelMatch, ShowsAStrikeFarFromTheViewAndExportsAMajorOneOnce) {
  const auto exported = folder / "strike";
  set_variable("KRY_CINEMATIC_EXPORT", exported.c_str());
  reveal_map();
  const u16 one = spawn("CORCOM", 1, 0, -700);
  panel().set_camera_mode(render::CloseupCameraMode::impacts);
  frame();
  // The unit stands 700 away, outside the main view; once it is hit, the panel's camera brings it
  // into the drawn scene.
  EXPECT_TRUE(instances_of(one).empty());
  strike(one, commander, 700);
  frame();
  ASSERT_TRUE(shows(place_of(one)));
  EXPECT_FALSE(instances_of(one).empty());
  EXPECT_FALSE(std::filesystem::exists(exported));

  ticks(1);
  strike(one, commander, 1700);
  ASSERT_TRUE(hand.until([&] { return std::filesystem::exists(exported / "summary.json"); }));
  EXPECT_TRUE(panel().form().text(render::panel_window::caption).ends_with(" / major strike"));
  // With the folder gone, a second export of the same strike would show.
  std::filesystem::remove_all(exported);
  frame();
  EXPECT_FALSE(std::filesystem::exists(exported));
}

TEST_F(PanelMatch, ShowsAKillWhereItWasAlsoWhenThePanelWasPausedBefore) {
  reveal_map();
  const u16 first = spawn("CORSOLAR", 1, 120, 0);
  frame();
  panel().set_paused(true);
  frame();
  strike(first, commander, 30'000);
  ticks(5);
  const u16 next = spawn("CORSOLAR", 1, 0, 400);
  // The new unit gets the id of the dead one, so a place remembered by id from before the pause
  // would put the kill about 400 off.
  ASSERT_EQ(next, first);
  const render::Vec3 place = place_of(next);
  panel().set_paused(false);
  poll_cinematic_panel(*runtime);
  strike(next, commander, 30'000);
  ticks(5);
  draw();
  ASSERT_TRUE(combat().shot);
  EXPECT_NEAR(combat().shot->focus.z, place.z, 16);
}

TEST_F(PanelMatch, LooksThroughTheEyesOfACommanderWhoIsSeen) {
  panel().select_camera_feed(0, 1);
  ASSERT_TRUE(hand.until([&] { return panel().last_frame() && panel().last_frame()->cameras[0].pitch == 0; }));
  const render::Camera camera = panel().last_frame()->cameras[0];
  const render::Vec3 from_foot = camera.eye - place_of(commander);
  // The eye must be within 80 of the foot, more than 10 above it and ahead of it: a positive dot
  // product with the line of sight means in front.
  EXPECT_TRUE(length(from_foot) < 80 && from_foot.y > 10 && dot(from_foot, camera.ray_direction()) > 0);
  panel().select_camera_feed(0, 2);
  EXPECT_TRUE(hand.until([&] {
    return panel().form().text(render::panel_window::caption) == "Dominion commander POV - unavailable / not visible";
  }));
}

TEST_F(PanelMatch, FollowsTheMenuAndKeepsTheWheelFromTheMap) {
  EXPECT_EQ(runtime->state.status_text, "Live close-up shown");
  // The clock must have run at least once, or its standing still under the menu would prove
  // nothing.
  ASSERT_TRUE(hand.until([&] { return combat().panel_clock > 0; }));
  show_match_pause_menu(*runtime);
  const f64 clock = combat().panel_clock;
  frame();
  frame();
  EXPECT_EQ(combat().panel_clock, clock);
  EXPECT_EQ(closeup_button().text, "Hide close-up");
  panel().form().close();
  frame();
  EXPECT_EQ(closeup_button().text, "Show close-up");
  activate_pause_gadget(*runtime, "CLOSEUP");
  EXPECT_TRUE(metal_cinematic_visible(*runtime) && match_menu_shown(*runtime));
  resume_match_pause(*runtime);

  panel().set_docked(true);
  show_match_pause_menu(*runtime);
  frame();
  EXPECT_TRUE(panel().captures_pointer(400, 200)) << "it stays where it is";
  resume_match_pause(*runtime);
  // The point (400, 200) lies in the docked panel and (200, 200) beside it, so the same notch of
  // the wheel zooms the map at the second but not at the first.
  wheel({400, 200}, 1);
  EXPECT_EQ(match_camera(*runtime).zoom, 1);
  wheel({200, 200}, 1);
  EXPECT_GT(match_camera(*runtime).zoom, 1);
}

}  // namespace
}  // namespace zq::app
