// Factory orders check: a lab gets a point by its buttons, and what it builds goes there; then its queue is tried.
#include <algorithm>
#include <cstdio>

#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "checks/hud/finished-structure.h"
#include "checks/hud/hud-check.h"
#include "checks/hud/hud-checks.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

namespace kinds = data::mission_types;
using Command = sim::match_runtime::QueuedCommandView;

// The longest wait for one product; a batch of two gets twice this.
constexpr i32 ticks_for_a_unit = 1'200;

// Ties a button to the command it arms, to the order the lab then holds and to the order its
// product gets from it.
struct RallyOrder {
  const char* button;
  OrderCommand command;
  u8 of_lab, of_product;  // kinds of order
  i32 across;             // canvas pixels from the lab to the point
  const char* label;
};
// The points lie on opposite sides of the lab, so a product sent to the old point would not pass
// for one sent to the new.
constexpr RallyOrder rally_orders[] = {
    {"ARMMOVE", OrderCommand::move, kinds::queued_move, kinds::move_ground, 160, "given with MOVE"},
    {"ARMPATROL", OrderCommand::patrol, kinds::queued_patrol, kinds::patrol, -160, "given with PATROL"}};

struct FactoryCheck : HudCheck {
  using HudCheck::HudCheck;
  u16 lab = 0, product_type = 0;

  std::vector<Command> commands_of(u16 number) const {
    std::vector<Command> commands;
    // The callback captures nothing and gets the list through the user pointer. Each command is
    // copied, so the list can be changed freely without touching the unit's queue.
    visit_primary_queue(
        match(), number,
        [](void* user, const Command& command) { static_cast<std::vector<Command>*>(user)->push_back(command); },
        &commands);
    return commands;
  }
  i32 queued() const { return queued_build_count(match(), lab, product_type); }

  // Lists products that are finished and on their way: they have orders, and the first is no
  // longer the one for being built. A product that runs out of orders drops off the list again.
  std::vector<u16> sent_products() const {
    std::vector<u16> products = own_units(product_type);
    std::erase_if(products, [&](u16 product) {
      const auto commands = commands_of(product);
      return unit(product).build_remaining != 0 || commands.empty() || commands.front().kind == kinds::get_built;
    });
    return products;
  }
  bool product_unfinished() const {
    return std::ranges::any_of(own_units(product_type), [&](u16 product) { return unit(product).build_remaining > 0; });
  }
  i64 squared_distance(u16 number, const FixedVec3& point) const {
    // The shift drops the fraction and leaves whole map units. The squares are 64 bits wide
    // because a distance of 50,000 already gives 2,500,000,000, too much for 32. No root is
    // needed, as distances are only compared with each other.
    const i64 across = (unit(number).x >> 16) - (point.x >> 16), down = (unit(number).z >> 16) - (point.z >> 16);
    return across * across + down * down;
  }
  void press(const char* button) const {
    const auto found = gadget(button);
    require(found.has_value(), "found no lab button", button);
    click(hud_gadget_centre(runtime, *found));
  }

  void place_lab() {
    const u16 lab_type = type("ARMLAB");
    product_type = type("ARMPW");
    require(lab_type && product_type, "lacks ARMLAB or ARMPW");
    const auto* placed = place_finished_structure(runtime, lab_type, commander());
    require(placed, "could not place ARMLAB near the commander");
    lab = placed->index;
    // The lab has to stay selected from here on, since the later steps press its buttons.
    require(click_unit(lab), "did not select the lab with a click");
  }

  // Works out the world point before any click, then arms the command, clicks the same spot and
  // expects the lab to hold exactly that point.
  FixedVec3 give_point(const RallyOrder& order) const {
    MapPoint at = place_of_unit(lab);
    at.x += order.across;
    const f32 x = static_cast<f32>(at.x), y = static_cast<f32>(at.y);
    const auto point = match_world_point(runtime, x, y);
    update_match_pointer(runtime, x, y);
    // With a unit under the pointer, the click could mean that unit and not the ground.
    require(point && pointer_state(runtime).cursor_unit == 0, "found no open ground for the point", order.label);
    press(order.button);
    require(armed_command(runtime) == order.command, "did not arm the command of", order.button);
    click(at);
    require(!command_armed(runtime), "kept the command armed after the click of", order.button);

    auto rallies = commands_of(lab);
    std::erase_if(rallies,
                  [](const Command& c) { return c.kind != kinds::queued_move && c.kind != kinds::queued_patrol; });
    // Exactly one may be left. In the second round this also proves that PATROL replaced the point
    // given with MOVE.
    require(rallies.size() == 1 && rallies[0].kind == order.of_lab && rallies[0].point == *point,
            "did not leave the lab one order at the point", order.label);
    return *point;
  }

  void follow_product(const RallyOrder& order, const FixedVec3& point) const {
    // Taken before the press, so that products of earlier rounds are not mistaken for the new one.
    const std::vector<u16> before = own_units(product_type);
    press("ARMPW");
    require(queued() == 1, "queued no ARMPW with the build button");
    u16 product = 0;
    const auto left_the_lab = [&] {
      for (const u16 sent : sent_products())
        if (std::ranges::find(before, sent) == before.end()) product = sent;
      return product != 0;
    };
    require(ticks_until(ticks_for_a_unit, left_the_lab), "saw no ARMPW leave the lab sent to the point", order.label);
    auto commands = commands_of(product);
    // A product may first have to step out of the yard, and that order is set aside before the
    // lab's order is looked for. The list is not empty here, because sent_products leaves out
    // units without orders.
    if (commands[0].kind == kinds::park) commands.erase(commands.begin());  // out of the yard
    require(!commands.empty() && commands[0].kind == order.of_product && commands[0].point == point &&
                (order.of_product != kinds::move_ground || commands.size() == 1),
            "found the ARMPW without the lab's order to the point", order.label);
    // Getting nearer within 150 ticks is enough; the product need not arrive.
    const i64 at_first = squared_distance(product, point);
    for (i32 i = 0; i < 150; ++i) tick();
    require(squared_distance(product, point) < at_first, "saw the ARMPW stay away from the point", order.label);
  }

  // Waits until two more products are on their way and the queue is empty. It counts through
  // sent_products, so the lab needs a point to send them to.
  void build_two(const char* not_queued, const char* label) const {
    const std::size_t before = sent_products().size();
    queue_factory_build(match(), lab, product_type, 2);
    require(queued() == 2, not_queued);
    require(ticks_until(2 * ticks_for_a_unit, [&] { return sent_products().size() >= before + 2 && queued() == 0; }),
            "did not finish the consecutive product batch", label);
  }

  // Counts finished products with or without orders, unlike sent_products, so one that stands idle
  // is not missed.
  std::size_t finished_products() const {
    const std::vector<u16> products = own_units(product_type);
    return static_cast<std::size_t>(
        std::ranges::count_if(products, [&](u16 product) { return unit(product).build_remaining == 0; }));
  }

  void cancel_two() const {
    const std::size_t before = finished_products();
    queue_factory_build(match(), lab, product_type, 2);
    // Waits for a half-built product, so that the cancellation meets one under construction and
    // not just numbers in a queue.
    require(ticks_until(ticks_for_a_unit, [&] { return product_unfinished(); }),
            "did not start a real product before cancellation");
    queue_factory_build(match(), lab, product_type, -2);
    tick();
    // An empty queue alone would also come about if both had been built, so the number of finished
    // products must not have changed.
    require(ticks_until(ticks_for_a_unit, [&] { return queued() == 0; }) && finished_products() == before,
            "factory_cancel did not remove the actual queued batch");
    require(!product_unfinished(), "factory_cancel retained its unfinished product");
  }
};

}  // namespace

void check_factory_orders(Runtime& runtime) {
  FactoryCheck check{runtime, "factory order check"};
  check.start_skirmish();
  check.place_lab();
  // The point is given first, as the argument is worked out before the call. The patrol point
  // stays with the lab and gives the products of the later batches their orders.
  for (const RallyOrder& order : rally_orders) check.follow_product(order, check.give_point(order));
  check.build_two("did not queue the consecutive product batch", "before cancellation");
  check.cancel_two();
  // The same batch again shows that the lab still builds after a cancellation.
  check.build_two("reissue did not leave exactly two products queued", "after cancellation and reissue");
  std::puts(
      "factory lifecycle check: two consecutive products, active product cancellation, and two reissued products "
      "passed");
  check.say("the lab's MOVE and PATROL points were taken by the Troopers it built");
}

}  // namespace zq::app
