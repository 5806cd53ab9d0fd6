/*
 * Decides which layer of the screen gets a finger that has just landed, and writes the answer into
 * its ClaimedFinger. The layers are asked from the top down: dialogs and the open ring of orders
 * first, then either the buttons of the frontend or, in a match, the layout's regions, the touch
 * controls, the game's gadgets, the radar and the battlefield. Besides the owner a finger gets the
 * point at which its press is sent, which may be moved onto a button close by. The search runs
 * first, and its result may then be replaced by an empty control, which keeps the finger from
 * everything else.
 */
#include "app/controls/touch/fingers/finger-claims.h"

#include <algorithm>

#include "app/controls/input/second-presses.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/controls/touch/made-input.h"
#include "app/controls/touch/sheet-gadgets.h"
#include "app/core/runtime/runtime.h"
#include "app/match/battle-panels/unit-info.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/build-pages.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/radar.h"
#include "app/screens/frontend/widgets/focus.h"
#include "app/screens/frontend/widgets/scroll-bindings.h"
#include "base/measures.h"
#include "ui/gadgets/layout-input.h"
#include "ui/multiplayer/screen-host.h"

namespace zq::app::touch_dispatch_access {
namespace {

using namespace touch_hud;
using ui::display_layout::RegionKind;

void claim_control(ClaimedFinger& finger, const ControlRect& control) {
  finger.claim = FingerClaim::control;
  finger.control = control;
}

void find_gadget(Runtime& runtime, ClaimedFinger& finger, bool may_miss) {
  const bool frontend = finger.claim == FingerClaim::frontend;
  const GadgetUnder under = (frontend ? frontend_gadget_at : hud_gadget_at)(runtime, finger.landing_point);
  finger.gadget = under.gadget;
  // `any` without a gadget is one that can't be pressed. It ends the search too, so that a finger
  // on a disabled button doesn't press its neighbour. On a scroll bar of the frontend the exact
  // point matters, so it isn't moved either.
  if (under.any || !may_miss || (frontend && on_scroll_bar(runtime, finger.landing_point.x, finger.landing_point.y)))
    return;
  if (const auto near = nearest_gadget(runtime, finger.landing_point, frontend)) {
    finger.gadget = near->gadget;
    finger.press_point = finger.sent_point = near->at;
  }
}

// While the match menu shows, the claim stands even without a gadget, and the name and flags are
// left alone. Otherwise a finger that found no gadget becomes an empty control.
void claim_gadget(Runtime& runtime, ClaimedFinger& finger, bool may_miss) {
  finger.claim = FingerClaim::gadget;
  find_gadget(runtime, finger, may_miss);
  if (match_menu_shown(runtime)) return;
  if (!finger.gadget) return claim_control(finger, {});
  // The name is kept beside the index because the gadgets may have changed by the lift;
  // press_again_if_lost compares both before it presses again.
  const std::string& name = finger.gadget_name = hud_gadgets(runtime)[*finger.gadget].common.name;
  finger.self_destruct_gadget = name.find("SELFD") != std::string::npos || name.find("DESTRUCT") != std::string::npos;
  finger.build_button = is_build_button(runtime, *finger.gadget);
}

// By the direction in which it lies: the squares of the wedges don't fill the ring.
ControlRect ring_control(const TouchState& touch, Point point) {
  const Radial& ring = touch.hud.radial;
  if (radial_hub_hit(ring, point)) return {Control::radial_hub, 0, square_around(ring.centre, 2 * ring.hub)};
  const auto item = radial_hit(ring, point, touch.viewport);
  if (!item) return {Control::dismiss};
  return {Control::radial_wedge, static_cast<u8>(*item), ring.slot_of(*item)->rect};
}

// Nothing means that the finger may go to what lies below. An empty ControlRect means that the
// touch frame covers the point but has nothing to press there, so the finger stops here.
std::optional<ControlRect> touch_control(Runtime& runtime, FramePoint at) {
  const TouchState& touch = touch_state(runtime);
  const Point point = floored(at);
  if (!touch.frame_valid) return {};
  const auto control = hit(touch.frame, point, rounded({points_to_pixels(runtime, reach_points), 0}).x);
  // A hit on `dismiss` isn't final: with a sheet open, a point inside it gives `none` and only one
  // outside gives `dismiss`.
  if (control && control->control != Control::dismiss) return control;
  if (touch.hud.sheet != Sheet::none) {
    return ControlRect{contains(touch.frame.sheet, point) ? Control::none : Control::dismiss, 0, touch.frame.sheet};
  }
  return covers(touch.frame, point) ? std::optional{ControlRect{}} : std::nullopt;
}

bool second_of_double_tap(Runtime& runtime, const ClaimedFinger& finger) {
  const touch_gestures::Thresholds limits;
  // The stored tap is taken out whatever the result, so it can pair only with the very next finger
  // that lands.
  const auto first = std::exchange(touch_state(runtime).beside_map, std::nullopt);
  return first && finger.landing_ns <= first->lifted_ns + limits.double_tap_ms * ns_in_ms &&
         (finger.landing_point - first->at).length() <= points_to_pixels(runtime, limits.double_tap_slop);
}

void claim_what_shows(Runtime& runtime, ClaimedFinger& finger) {
  // The claim starts as `frontend` at the landing point. The early returns below that set no other
  // claim rely on this: their finger acts as a plain mouse there.
  const FramePoint at = finger.press_point = finger.sent_point = finger.landing_point;
  const TouchState& touch = touch_state(runtime);
  finger.claim = FingerClaim::frontend;
  if (dialog_takes_input(runtime, at)) {
    finger.press_point = finger.sent_point = on_menu_button(runtime, at);
    return;
  }
  // An open ring takes each finger that no dialog has taken, also one far outside it, which then
  // gets `dismiss`.
  if (in_match(runtime) && touch.hud.radial_open) return claim_control(finger, ring_control(touch, floored(at)));
  if (!in_match(runtime)) {
    // An extension's screen has buttons of its own; those that are known here lie hidden below it.
    if (!frame_owned_by_package(runtime)) return find_gadget(runtime, finger, true);
    if (!ui::frontend_multiplayer::multiplayer_showing()) return;
    finger.press_point = finger.sent_point = on_multiplayer_button(at, points_to_pixels(runtime, reach_points));
    return;
  }

  if (const auto* region = region_at(runtime.layout, floored(at))) {
    finger.claim = FingerClaim::radar;
    // For a region other than the radar, claim_gadget replaces the claim set just before.
    if (region->kind != RegionKind::radar) claim_gadget(runtime, finger, true);
    return;
  }
  // The game's own buttons are not to lose a finger to a control that lies near.
  const bool on_gadget = hud_gadget_at(runtime, at).any;
  const auto control = touch_control(runtime, at);
  // A control that is only near, within its reach, yields to a gadget directly under the finger.
  // It wins when a sheet is open or when the touch frame itself covers the point.
  if (control && (!on_gadget || touch.hud.sheet != Sheet::none || covers(touch.frame, floored(at)))) {
    return claim_control(finger, *control);
  }
  if (unit_info_covers(runtime, at.x, at.y)) return;
  if (on_gadget) return claim_gadget(runtime, finger, false);
  if (radar_contains(runtime, at.x, at.y)) {
    // A finger on the menu's panel was taken by the dialog test above, so this is for one just
    // beside it. An unchanged point means that no button was near.
    finger.claim = FingerClaim::radar;
  } else if (const FramePoint button = on_menu_button(runtime, at); button != at) {
    finger.press_point = finger.sent_point = button;
  } else if (on_open_battlefield(runtime, at)) {
    finger.claim = FingerClaim::battlefield;
  } else {
    // Nothing lies here, so a gadget within reach is taken, or else the finger is swallowed.
    claim_gadget(runtime, finger, true);
  }
}

}  // namespace

bool for_map(const ClaimedFinger& finger) {
  return finger.claim == FingerClaim::battlefield || finger.claim == FingerClaim::radar;
}

void claim(Runtime& runtime, ClaimedFinger& finger) {
  claim_what_shows(runtime, finger);
  // The second of a double tap is never for what the first uncovered.
  const bool second = second_of_double_tap(runtime, finger);
  // second_of_double_tap has to run for each landing, as it also clears the stored tap. A second
  // tap that would fall through to the map becomes an empty control and gives no order.
  if (!press_counts(runtime, second) || (second && for_map(finger))) claim_control(finger, {});
}
}  // namespace zq::app::touch_dispatch_access
