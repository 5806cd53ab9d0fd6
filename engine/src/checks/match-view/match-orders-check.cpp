// Match orders check: units are selected, and get each of the common orders by its button and a click.
#include <SDL3/SDL.h>

#include "app/match/view/selection/selected-units.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"

namespace zq::app {
namespace {

// Budget for a single wait, not for the whole walk: queue_moves may spend it once for each goal
// and once more until the queue is empty.
constexpr i32 ticks_to_arrive = 600;

// The steps depend on each other's outcome. set_stage must come first, since the unit numbers are
// 0 until then, and select_by_click leaves the walker as the whole selection, which
// give_each_order and queue_moves use without selecting again.
struct OrdersCheck : ViewCheck {
  using ViewCheck::ViewCheck;
  u16 walker = 0, partner = 0, enemy = 0;

  void set_stage() {
    hold_fire(commander());
    walker = add_own("ARMPW", open_ground(130, -30));
    partner = add_own("ARMPW", open_ground(130, 50));
    enemy = add_enemy("CORMSTOR", open_ground(-180, 0));
  }

  // The commander is selected first, so the band has to replace a selection and not merely add to
  // one. look_at moves the camera before the partner's place is read, so both corners belong to
  // the same view.
  void select_by_band() const {
    constexpr i32 room = 24;
    select_alone(commander());
    const MapPoint a = look_at(position(walker)), b = place_of_unit(partner);
    const MapPoint first{std::min(a.x, b.x) - room, std::min(a.y, b.y) - room};
    const MapPoint last{std::max(a.x, b.x) + room, std::max(a.y, b.y) + room};
    drag_check_pointer(runtime, first, last);
    require(selected_local_ids(runtime) == std::vector{walker, partner}, "a band did not select just the units in it");
  }

  // The band left both units selected, so a partner that is no longer selected shows that the
  // click replaced the selection.
  void select_by_click() const {
    require(click_unit(walker) && !selected(partner), "a click did not select its unit alone");
  }

  // Only the front of the queue is looked at, so each click without Shift must have replaced the
  // order before it: after DEFEND a leftover attack would still stand in front and fail.
  void give_each_order() const {
    const FixedVec3 point = open_ground(0, 150);
    arm("ATTACK", OrderCommand::attack);
    click(bring_into_view(enemy));
    require_order_on(walker, kinds::attack_chase, enemy, "ATTACK");
    arm("DEFEND", OrderCommand::defend);
    click(bring_into_view(partner));
    require_order_on(walker, kinds::follow_ground, partner, "DEFEND");
    arm("PATROL", OrderCommand::patrol);
    click_ground(point);
    require_order_at(walker, kinds::patrol, point, "PATROL");
    press_order_button("STOP");
    run_ticks(3);
    require(orders(walker).empty(), "STOP left an order");
    require(orders(partner).empty(), "a unit that was not selected got an order");
  }

  void queue_moves() const {
    const FixedVec3 first = open_ground(130, -150), second = open_ground(0, -150);
    arm("MOVE", OrderCommand::move);
    click_ground(first);
    require_order_at(walker, kinds::move_ground, first, "MOVE");
    require(!command_armed(runtime), "MOVE stayed armed after its click");
    arm("MOVE", OrderCommand::move);
    click_ground(second, SDL_BUTTON_LEFT, true);
    const std::vector<Order> queue = orders(walker);
    require(queue.size() == 2 && ground_distance(queue[1].point, second) <= plot_size / 2,
            "Shift did not queue the second move");
    require(armed_command(runtime) == OrderCommand::move, "Shift did not keep MOVE armed");
    // The goals are awaited in the order of the queue. They lie about 130 apart, so a unit that
    // skips the first and heads for the second is caught.
    for (const FixedVec3& goal : {first, second}) {
      require(ticks_until(ticks_to_arrive, [&] { return ground_distance(position(walker), goal) < 2 * plot_size; }),
              "the moved unit did not arrive");
    }
    // Coming within two plots counts as arriving, which can happen before the order is done, so
    // its end is awaited separately.
    require(ticks_until(ticks_to_arrive, [&] { return orders(walker).empty(); }), "the move never ended");
  }
};

}  // namespace

void check_match_orders(Runtime& runtime) {
  OrdersCheck check{runtime, "match order check"};
  check.start_skirmish();
  check.set_stage();
  check.select_by_band();
  check.select_by_click();
  check.give_each_order();
  check.queue_moves();
  check.say("band and click select; attack, guard, patrol, stop and two queued moves were given, and the unit arrived");
}

}  // namespace zq::app
