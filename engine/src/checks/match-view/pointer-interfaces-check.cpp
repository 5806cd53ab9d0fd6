// Pointer interfaces check: what each mouse button does, where the left one gives orders and where the right one does.
#include <SDL3/SDL.h>

#include "app/drawing/scene/match-scene.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "base/enum-rows.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"
#include "sim/match-runtime/orders/queues.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

enum class Aim { ground, friendly, enemy, radar };
enum class Effect { move, attack, guard, select, let_go, scroll };
constexpr base::EnumRow<Aim, const char*> aim_names[] = {
    {Aim::ground, "the ground"}, {Aim::friendly, "a friend"}, {Aim::enemy, "an enemy"}, {Aim::radar, "the radar"}};
// said_of gets the wording for an aim from this table, so a new Aim needs its row at the matching
// place.
static_assert(base::rows_in_order(aim_names));

// These numbers are written to interface_mode as they are.
constexpr i32 left_orders = 0, right_orders = 1;
// Each row holds one mode and one target with the outcome for both buttons. Between the modes the
// order moves to the other button, but selecting a friend stays on the left: in right_orders a
// left click on a friend selects it and a right click guards it.
constexpr struct Case {
  i32 interface;
  Aim aim;
  Effect left, right;
} cases[] = {
    {left_orders, Aim::ground, Effect::move, Effect::let_go},
    {left_orders, Aim::friendly, Effect::select, Effect::let_go},
    {left_orders, Aim::enemy, Effect::attack, Effect::let_go},
    {left_orders, Aim::radar, Effect::move, Effect::scroll},
    {right_orders, Aim::ground, Effect::let_go, Effect::move},
    {right_orders, Aim::friendly, Effect::select, Effect::guard},
    {right_orders, Aim::enemy, Effect::let_go, Effect::attack},
    {right_orders, Aim::radar, Effect::scroll, Effect::move},
};

// A click is tried in three steps: find brings the target into view and returns its canvas point,
// click presses there, and the outcome is read from the selection and the walker's orders. goal
// carries the expected place from find to the verdict.
struct InterfacesCheck : ViewCheck {
  using ViewCheck::ViewCheck;
  u16 walker = 0, friendly = 0, enemy = 0;
  FixedVec3 goal;  // on the map, of the last click at no unit

  void set_stage() {
    hold_fire(commander());
    walker = add_own("ARMPW", open_ground(130, -30));
    friendly = add_own("ARMPW", open_ground(130, 70));
    enemy = add_enemy("CORMSTOR", open_ground(-180, 0));
  }

  // The view is put on the walker first, and the radar's middle must stand for a place outside it.
  // Otherwise a click that scrolls there could not be told from one that does nothing.
  MapPoint middle_of_radar() {
    bring_into_view(walker);
    const auto& radar = runtime.radar.make().canvas;
    const MapPoint at{radar.x + radar.width / 2, radar.y + radar.height / 2};
    const auto point = radar_world_point(runtime, static_cast<f32>(at.x), static_cast<f32>(at.y));
    require(point && !in_view(*point), "found no point of the radar outside the view");
    goal = *point;
    return at;
  }

  bool in_view(const FixedVec3& point) const {
    render_match_surface(runtime);  // in 3D the camera follows with the frame
    const MapPoint at = on_canvas(point);
    return battlefield_area(runtime).contains(at.x, at.y);
  }

  // Only the ground and the radar set goal. For a unit it keeps the value of an earlier click, so
  // the verdicts on units must go by the target and not by goal.
  MapPoint find(Aim aim) {
    if (aim == Aim::radar) return middle_of_radar();
    if (aim == Aim::ground) return look_at(goal = open_ground(0, 150));
    return bring_into_view(aim == Aim::friendly ? friendly : enemy);
  }

  // Orders and selection are reset before each click, so that no outcome can be left over from the
  // click before. The cases that expect an order return with their own verdict; the others break
  // out of the switch and must also pass the last line, that the walker has no order.
  void try_click(const Case& tried, u8 button, Effect effect) {
    const std::string what =
        joined("in interface ", tried.interface, " a ", button == SDL_BUTTON_LEFT ? "left" : "right", " click on ",
               base::said_of(aim_names, tried.aim));
    stop_orders(match(), walker);
    select_alone(walker);
    // find runs before the press because it may move the camera, and the canvas point holds only
    // for the camera it was computed with.
    click(find(tried.aim), button);
    const std::vector<u16> selection = selected_local_ids(runtime);
    switch (effect) {
      case Effect::move:
        return require_order_at(walker, kinds::move_ground, goal, what);
      case Effect::attack:
        return require_order_on(walker, kinds::attack_chase, enemy, what);
      case Effect::guard:
        return require_order_on(walker, kinds::follow_ground, friendly, what);
      case Effect::select:
        require(selection == std::vector{friendly}, what, "did not select it");
        break;
      case Effect::let_go:
        require(selection.empty(), what, "did not let the selection go");
        break;
      case Effect::scroll:
        // middle_of_radar has made sure that goal was out of view, so seeing it now proves that
        // the view moved. The walker must still be the whole selection.
        require(in_view(goal) && selection == std::vector{walker}, what, "did not just move the view there");
        break;
    }
    require(orders(walker).empty(), what, "gave an order");
  }

  // By the button that gives orders, without a command armed before.
  void queue_with_shift(i32 interface) const {
    // The button follows the mode: left for 0, right for 1.
    const u8 button = interface == left_orders ? SDL_BUTTON_LEFT : SDL_BUTTON_RIGHT;
    const FixedVec3 first = open_ground(0, 150), second = open_ground(130, 150);
    stop_orders(match(), walker);
    select_alone(walker);
    click_ground(first, button);
    click_ground(second, button, true);
    const std::vector<Order> queue = orders(walker);
    // Both places are compared, so a second click that replaced the first move, or was put in
    // front of it, fails as well.
    require(queue.size() == 2 && ground_distance(queue[0].point, first) <= plot_size / 2 &&
                ground_distance(queue[1].point, second) <= plot_size / 2,
            joined("in interface ", interface, " Shift and a click on the ground"), "did not queue a second move");
  }
};

}  // namespace

void check_pointer_interfaces(Runtime& runtime) {
  InterfacesCheck check{runtime, "pointer interface check"};
  check.start_skirmish();
  check.set_stage();
  for (const Case& tried : cases) {
    // The mode is set anew for each row and lasts for that pass of the loop, so both clicks of a
    // row run under the same interface. Eight rows make sixteen clicks.
    const base::ScopedValue interface { check.view().interface_mode, tried.interface };
    check.try_click(tried, SDL_BUTTON_LEFT, tried.left);
    check.try_click(tried, SDL_BUTTON_RIGHT, tried.right);
  }
  for (const i32 mode : {left_orders, right_orders}) {
    const base::ScopedValue interface { check.view().interface_mode, mode };
    check.queue_with_shift(mode);
  }
  check.say(
      "in both interfaces each button selects, orders or lets go on ground, friend, enemy and radar, and Shift queues");
}

}  // namespace zq::app
