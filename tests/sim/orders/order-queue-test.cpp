// How a unit works off its orders, whatever their missions do.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "data/legacy-defs.h"
#include "sim/orders/units/legacy-views.h"

namespace zq::sim::simulation_state {

namespace {

// Missions answer what the test lays down for their kind.
struct ScriptedHost final : Host {
  // Writes the order's kind as a small letter, so kind 0 reads 'a', then runs the answer laid down
  // for it. A kind without an entry gets an empty function from the map's operator[], and calling
  // that throws.
  u32 dispatch_mission(World*, zq::Unit&, Order& order, u32 events) override {
    steps += static_cast<char>('a' + order.kind);
    last_events = events;
    return answers[order.kind](order);
  }
  // Gives the highest draw below the bound each time, so waits that depend on chance come out the
  // same in each run. A bound of 0 would wrap round to the largest u32.
  u32 random_bounded(u32 bound) override { return bound - 1; }
  void queue_default_mission(World&, zq::Unit&) override { steps += '!'; }
  // A digit in steps is a weapon told to drop its target, and '!' a request for the default
  // mission. Both share the string with the letters, so a test can check their order too.
  void clear_weapon_target(zq::Unit&, u32 weapon) override { steps += static_cast<char>('0' + weapon); }
  void destroy_order(zq::Unit&, Order& order) override { steps += static_cast<char>('A' + order.kind); }
  void tick_script(zq::Unit&, u32) override {}
  void apply_scaled_damage(zq::Unit&, i32, u32) override {}
  i16 regenerate_health(zq::Unit&) override { return 0; }
  void movement_tick(zq::Unit&) override {}
  i32 terrain_height_under(zq::Unit&) override { return 0; }
  void settle_on_ground(zq::Unit&) override {}
  void kill_unit(zq::Unit&, u8) override {}
  void update_wind_generator(zq::Unit&) override {}
  u16 tick_weapon_aim(zq::Unit&) override { return 0; }
  void local_player_ticked(zq::Player&) override {}
  bool is_key_down(u32) override { return key_held; }
  void select_next_viewpoint_unit() override { ++views; }
  void follow_next_selected(bool) override {}

  std::map<u8, std::function<u32(Order&)>> answers;
  std::string steps;  // small letters ran, capitals were destroyed
  u32 last_events = 0;
  bool key_held = true;
  int views = 0;
};

// Lets an order sleep until its timer: with step_keep it stays at its place in the queue. It is
// the answer for all three kinds unless a test lays down another.
u32 wait(Order& order) {
  order.wait_mask = wake::timer;
  return step_keep;
}

// One unit with three orders, of kinds 0, 1 and 2, queued as "abc". The references unit, queue and
// world point into legacy, which therefore has to be declared, and so built, before them.
struct OrderQueues : testing::Test {
  OrderQueues() : legacy(2, 1), unit(legacy.units[1]), queue(legacy.queues[1]), world(legacy.views->tick) {
    unit.type_index = 1;
    unit.def_index = 1;
    unit.owner_ref = 1;
    legacy.world->players[0].active = 1;
    legacy.world->players[0].controller = 1;
    for (u8 i = 0; i < 3; ++i) {
      orders[i].kind = i;
      host.answers[i] = wait;
    }
    chain(queue.primary, {0, 1, 2});
  }

  // Walks along the pointers to be filled rather than the orders, so the head and each next are
  // set the same way. With no places the head itself becomes null.
  void chain(Order*& head, std::initializer_list<int> places) {
    Order** link = &head;
    for (int place : places) {
      *link = &orders[place];
      link = &orders[place].next;
    }
    *link = nullptr;
  }
  std::string queued() const {
    std::string kinds;
    for (const Order* order = queue.primary; order; order = order->next) kinds += static_cast<char>('a' + order->kind);
    return kinds;
  }
  // The 1000 is the budget of steps for one run; a mission that never yields uses it up.
  StepFault run() { return primary_orders(world, queue, unit, host, 1000); }

  unit_spawn::LegacyWorld legacy;
  zq::Unit& unit;
  OrderQueue& queue;
  World& world;
  ScriptedHost host;
  Order orders[3];
};

}  // namespace

// Each row names what order a answers, the steps that follow and what is left. With step_done, a
// runs and is destroyed, then b runs and waits: "aAb", leaving "bc". With step_rotate a goes to
// the end instead. An unknown answer such as 77 ends like step_give_up, with the whole queue
// destroyed.
TEST_F(OrderQueues, EachAnswerOfAMissionHasItsEffect) {
  const struct {
    u32 answer;
    const char *steps, *queued;
  } cases[] = {
      {step_done, "aAb", "bc"},   {step_failed, "aAb", "bc"}, {step_rotate, "ab", "bca"},
      {step_give_up, "aABC", ""}, {77, "aABC", ""},           {step_done_when_followed, "aAb", "bc"},
      {step_rest, "a", "abc"},
  };
  for (const auto& c : cases) {
    // The row before has taken the chain apart. The orders can be linked again because they belong
    // to the fixture and the host's destroy_order frees nothing.
    chain(queue.primary, {0, 1, 2});
    host.steps.clear();
    // The default answer leaves a timer in wait_mask, and an order that still waits would not run
    // in the next row.
    for (Order& order : orders) order.wait_mask = 0;
    host.answers[0] = [&](Order&) { return c.answer; };
    EXPECT_EQ(run(), StepFault::none) << c.answer;
    EXPECT_EQ(host.steps, c.steps) << c.answer;
    EXPECT_EQ(queued(), c.queued) << c.answer;
  }
}

TEST_F(OrderQueues, AMissionThatRestsWakesAfterItsTime) {
  host.answers[0] = [](Order&) -> u32 { return step_rest; };
  run();
  // Runs at ticks 1 to 43 must not wake the order. The loop leaves the clock at 44, so the next
  // run is the first that may.
  for (legacy.world->game_tick = 1; legacy.world->game_tick < 44; ++legacy.world->game_tick) run();
  EXPECT_EQ(host.steps, "a");
  run();
  EXPECT_EQ(host.steps, "aa");
  EXPECT_EQ(host.last_events, wake::timer);
}

TEST_F(OrderQueues, EventsOfTheUnitWakeWhoWaitsForThem) {
  // Both events are waited for, but they arrive by different ways: one in the unit's work_flags,
  // the other in the order's own pending_events. The mission gets them joined in one call.
  orders[0].wait_mask = wake::work_stopped | wake::target_cloaked;
  unit.work_flags = wake::script_value;
  run();
  EXPECT_EQ(host.steps, "");
  unit.work_flags |= wake::work_stopped;
  orders[0].pending_events = wake::target_cloaked;
  run();
  EXPECT_EQ(host.steps, "012a") << "weapons let go of what has cloaked";
  EXPECT_EQ(host.last_events, wake::work_stopped | wake::target_cloaked);
  // Only the bits waited for are taken out of work_flags. Clearing the whole field would lose
  // script_value for its other readers.
  EXPECT_EQ(unit.work_flags, wake::script_value) << "the rest stays for others";
}

TEST_F(OrderQueues, AMissionThatNeverYieldsIsAFault) {
  // step_next asks to be run again at once, so only the budget ends this: 1000 calls, then the
  // fault.
  host.answers[0] = [](Order&) -> u32 { return step_next; };
  EXPECT_EQ(run(), StepFault::budget);
  EXPECT_EQ(host.steps.size(), 1000u);
}

TEST_F(OrderQueues, ReplacingKeepsWhatSurvivesIt) {
  // Order b lies between the two that go, so the chain has to be mended at its head and at its
  // tail. Of those two, only c, which was queued behind, is marked to keep the weapon targets.
  orders[1].queue_flags = queue_flag::survives_replacing;
  EXPECT_EQ(clear_orders(queue, unit, false, host), StepFault::none);
  EXPECT_EQ(queued(), "b");
  EXPECT_FALSE(orders[0].class_flags & class_flag::keeps_weapon_targets);
  EXPECT_TRUE(orders[2].class_flags & class_flag::keeps_weapon_targets);
}

TEST_F(OrderQueues, OnlyABrokenChainIsTooLong) {
  // The limit lies between the two counts: 100000 orders are cleared, one more is taken for a
  // chain that runs in a circle. The links are laid anew for each count.
  std::vector<Order> many(100001);
  for (const std::size_t count : {many.size() - 1, many.size()}) {
    for (std::size_t i = 0; i < count; ++i) many[i].next = i + 1 < count ? &many[i + 1] : nullptr;
    queue.primary = many.data();
    EXPECT_EQ(clear_orders(queue, unit, true, host), count < many.size() ? StepFault::none : StepFault::budget);
  }
}

TEST_F(OrderQueues, TheObserversCameraMovesOnEveryThreeSeconds) {
  legacy.world->view_mode = 2;
  update_units(world, legacy.queues, host);
  EXPECT_EQ(host.views, 0) << "not while its key is held";
  host.key_held = false;
  for (int tick = 0; tick < 181; ++tick) update_units(world, legacy.queues, host);
  EXPECT_EQ(host.views, 3);
}

TEST_F(OrderQueues, SecondaryOrdersRunBesideEachOther) {
  // The fixture has chained the same orders into the primary queue. An order has a single next, so
  // it can be in one queue only.
  queue.primary = nullptr;
  for (Order& order : orders) order.class_flags = class_flag::secondary;
  chain(queue.secondary, {0, 1, 2});
  // Order a sleeps until tick 5 and yet b and c get their turn. In the primary queue a waiting
  // head would hold them up.
  orders[0].wait_mask = wake::timer;
  orders[0].wake_tick = 5;
  host.answers[1] = [](Order&) -> u32 { return step_done; };
  host.answers[2] = [](Order&) -> u32 { return step_rest; };
  EXPECT_EQ(secondary_orders(world, queue, unit, host, 1000), StepFault::none);
  EXPECT_EQ(host.steps, "bBc");
}

TEST_F(OrderQueues, AnIdleUnitFallsBackOnWhatItsTypeDoes) {
  queue.primary = nullptr;
  run();
  EXPECT_EQ(host.steps, "");
  // The unit's def_index of 1 finds definitions[0], so the numbers count from one. While
  // default_mission was zero, the empty queue asked for nothing.
  legacy.definitions[0].default_mission = 41;
  run();
  EXPECT_EQ(host.steps, "!");
}

}  // namespace zq::sim::simulation_state
