// A gamepad gives orders and builds from rings, places buildings, and is felt.
#include <algorithm>

#include "app/match/hud/side-column/build-pages.h"
#include "checks/pad/pad-run.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app::controls_check {
namespace {

using enum PadButton;
using touch_hud::BuildWedgeKind;
using touch_hud::Order;
using touch_hud::radial_item;

// A running total, so callers compare two readings and not a single one.
std::size_t feels(const pad_check::FeedbackLog& log) { return log.rumbles.size() + log.effects.size(); }

// Counts feedback felt on the right alone. A rumble that drives the first motor as well is left
// out, and an effect is measured for length before its fourth byte is read.
std::ptrdiff_t feels_on_the_right(const pad_check::FeedbackLog& log) {
  const auto fast_motor = [](const auto& rumble) { return rumble.first == 0 && rumble.second != 0; };
  const auto right_pulse = [](const std::vector<u8>& bytes) {
    return bytes.size() >= 4 && bytes[1] == 0xEA && (bytes[3] == 2 || bytes[3] == 3);
  };
  return std::ranges::count_if(log.rumbles, fast_motor) + std::ranges::count_if(log.effects, right_pulse);
}

// The commander has to be selected for the build page to hold ARMSOLAR, which both callers go on
// to arm.
u16 begin_with_builder(PadRun& run) {
  run.select_alone(run.commander);
  run.look_at_units({run.commander, run.lab});
  run.step();
  return run.type_of("ARMSOLAR");
}

// Arms the building with the pad and checks who leads it: the pad's placement follows the pointer,
// so the touch layer's own placement must stay inactive.
void arm_by_pad(PadRun& run, u16 solar) {
  run.point_at_button("ARMSOLAR");
  run.press(r2);
  expect(run.armed_building(solar), "R2 on the ARMSOLAR build button did not arm the building");
  expect(touch_state(run.runtime).placement_with_pointer,
         "the building the pad armed is not the pad's placement (placement_by_pad)");
  expect(!run.hud().placement.active, "the touch layer anchored the pad's placement (it follows the pointer)",
         lane::hud);
}

// Three ways out of the ring without giving an order: A arms the command aimed at, a release at
// the centre after a long hold just closes it, and B closes it while R1 is still down. The
// Trooper's queue must be empty on entry.
void check_ring_without_order(PadRun& run, u16 trooper) {
  // A reference, so it follows the ring through the frames below; a copy would keep its first
  // value.
  const bool& open = run.hud().radial_open;
  run.down(r1);
  run.aim_radial(radial_item(Order::attack));
  run.tap(south);
  expect(run.armed() == OrderCommand::attack && !open, "A on the ring's Attack did not arm ATTACK and close it");
  // The thumb comes off before R1, so the release that follows has no wedge under the thumb.
  run.lift(Side::right);
  run.up(r1);
  expect(run.queue_of(trooper).empty(), "arming from the ring gave an order");

  // ATTACK is still armed from above and would otherwise be carried into the next part.
  reset_match_command(run.runtime);
  // Held past the delay, since a short tap of R1 leaves the ring open on the Deck.
  run.hold(r1);
  expect(open, "R1 held did not keep the order ring open");
  run.up(r1);
  expect(!open && run.queue_of(trooper).empty(),
         "releasing R1 at the centre after the hold delay did not close the ring alone");

  run.down(r1);
  run.tap(east);
  expect(!open, "B did not close the order ring");
  run.up(r1);
}

// L1 stays down throughout. R2 and L2 act on the wedge while the ring remains open, so the queue
// goes from 0 to 1 and back to 0 under one aim. The thumb is lifted before L1, unlike in
// case_build_ring, where releasing L1 over a wedge makes the choice.
void check_factory_ring(PadRun& run) {
  run.begin_with_empty_lab();
  run.point_at(run.ground_beside(run.lab, 0, 96), "open ground");
  run.down(l1);
  expect(run.hud().build_ring_open, "L1 with the lab selected did not open the build ring");
  run.aim_build("ARMPW");
  run.press(r2);
  expect(run.queued_troopers() == 1, "R2 on the ring's ARMPW did not queue one");
  run.press(l2);
  expect(run.queued_troopers() == 0, "L2 on the ring's ARMPW did not take one off");
  run.lift(Side::right);
  run.up(l1);
  expect(!run.hud().build_ring_open, "the factory's build ring stayed open after L1");
  run.empty_lab();
}

}  // namespace

void case_order_ring(PadRun& run) {
  const touch_hud::HudState& hud = run.hud();
  const u16 trooper = run.begin_paused_with_trooper();
  const FramePoint ground = run.ground_beside(trooper, 96, 0);
  run.point_at(ground, "the ring's ground point");
  // Kept from before the ring opens, because the thumb that aims later uses the same trackpad that
  // moved the pointer.
  const FramePoint pointed = run.pointer();
  run.down(r1);
  expect(hud.radial_open, "R1 did not open the order ring");
  expect(near(frame_point(hud.radial.centre), pointed, 2), "the order ring opened away from the pointer");
  // The ground under the ring's centre is read while the ring is open. The patrol has to lead
  // there, and not to where the thumb points.
  const FixedVec3 place = run.ground_under(frame_point(hud.radial.centre), "a test point has no ground");
  expect(hud.pad.ring_by_pad, "HudState::pad.ring_by_pad is off for the ring R1 opened");
  run.aim_radial(radial_item(Order::patrol));
  run.snapshot("pad-order-ring.ppm");
  // R1 before the thumb: the release gives the order under the aim, and lifting first would take
  // the aim away.
  run.up(r1);
  run.lift(Side::right);
  const Queue patrols = run.patrols_of(trooper);
  // The place is in fixed point with 16 bits of fraction, so the message shifts it down to whole
  // units: 6553600 is shown as 100.
  expect(patrols.size() == 1 && same_place(patrols[0].point, place),
         "releasing R1 on Patrol did not patrol the Trooper to the ring's point (queued " +
             queue_text(run.queue_of(trooper)) + ", the point " + std::to_string(place.x >> 16) + "," +
             std::to_string(place.z >> 16) + ")");
  expect(!hud.radial_open, "the order ring stayed open after a give");

  // check_ring_without_order() and the count of patrols at the end both need an empty queue.
  stop_orders(run.match(), trooper);
  check_ring_without_order(run, trooper);

  run.point_at(ground, "the ring's ground point");
  // The second way to use the ring: a short tap keeps it open with no button held, and R2 then
  // gives the order aimed at.
  run.tap(r1);
  run.step();
  expect(hud.radial_open, "a tap of R1 did not keep the order ring open");
  run.aim_radial(radial_item(Order::patrol));
  run.press(r2);
  run.lift(Side::right);
  expect(run.patrols_of(trooper).size() == 1 && !hud.radial_open,
         "R2 in the ring a tap of R1 kept open did not give Patrol");
}

void case_build_ring(PadRun& run) {
  const touch_hud::HudState& hud = run.hud();
  run.begin_with(run.commander);
  run.point_at(run.ground_beside(run.commander, 96, 0), "open ground");
  run.down(l1);
  expect(hud.build_ring_open && !hud.build_ring.orders, "L1 with the commander selected did not open the build ring");
  const auto& slots = hud.build_ring.slots;
  // Eight wedges of 45 degrees run clockwise from the top, so slot 2 lies at 90 degrees, east, and
  // slot 6 at 270, west.
  expect(slots[6].kind == BuildWedgeKind::page_previous && slots[2].kind == BuildWedgeKind::page_next,
         "the build ring has no PREV at W and NEXT at E");
  expect(!touch_hud::empty(slots[0].rect), "the build ring's wedges are not laid out", lane::hud);
  run.aim_build("ARMSOLAR");
  run.snapshot("pad-build-ring.ppm");
  run.up(l1);
  run.lift(Side::right);
  expect(run.armed_building(run.type_of("ARMSOLAR")), "releasing L1 on the Solar Collector did not arm it");
  expect(!hud.build_ring_open, "the build ring stayed open after a building");
  expect(touch_state(run.runtime).placement_with_pointer,
         "the ring's building is not marked as the pad's placement (placement_by_pad)");
  check_factory_ring(run);
}

// A refused site must be felt on the right and leave the building armed; with haptics off the same
// press must add nothing to the log.
void case_haptics(PadRun& run) {
  const u16 solar = begin_with_builder(run);
  // Armed through the HUD and not by pad, so that no button press adds feedback before the count.
  activate_match_hud(run.runtime, run.build_button("ARMSOLAR"), true);
  run.require(run.armed_building(solar), "the Solar Collector did not arm");
  const FramePoint refused = run.refused_site_point();
  run.point_at(refused, "a refused building site");
  // Lets feedback from moving the pointer die away before the log is read.
  run.step(400);
  const pad_check::FeedbackLog& log = run.deck.log;
  const pad_check::FeedbackLog before = log;
  run.press(r2);
  expect(run.armed_building(solar), "R2 on a refused site ended the placement");
  expect(feels_on_the_right(log) > feels_on_the_right(before),
         "R2 on a refused site played no feel on the right side (" + std::to_string(feels(log) - feels(before)) +
             " others)");

  run.set_pad_settings({}, pad_controls::Haptics::off);
  run.step();
  run.point_at(refused, "a refused building site");
  run.step(400);
  const std::size_t played = feels(log);
  run.press(r2);
  expect(feels(log) == played, "with Haptics Off a refused site still played a feel");
}

void case_pad_placement(PadRun& run) {
  const u16 solar = begin_with_builder(run);
  arm_by_pad(run, solar);
  run.point_at(run.legal_site_point(), "a legal building site");
  const auto site = run.site_at(run.pointer());
  // Checks the site under the place the pointer really reached, so a failure to build afterwards
  // can be laid to R2.
  run.require(site && site->buildable, "the ghost at the pointer is not on the legal site");
  run.press(r2);
  expect(run.builds_of(run.commander, solar).size() == 1 && run.nothing_armed(),
         "R2 on a legal site did not build the Solar Collector there and end the placement");

  // The first build order is dropped before the same building is armed again, this time to be
  // cancelled with B.
  stop_orders(run.match(), run.commander);
  arm_by_pad(run, solar);
  run.tap(east);
  expect(run.nothing_armed() && !touch_state(run.runtime).placement_with_pointer,
         "B did not cancel the pad's placement");
}

}  // namespace zq::app::controls_check
