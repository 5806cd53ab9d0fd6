// The orders of a motion pass, given as the game's own input gives them, and what must have come of them.
#include "checks/motion/motion-pass.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"

namespace zq::app {
namespace {

using namespace motion_document;
namespace kinds = data::mission_types;

// Bit tested in `Unit::activation` by both the "activated" and the "deactivated" assertion.
constexpr u8 activated = 1;
// Upper bound on the `count` of a single factory-build action; the lower one is 1.
constexpr i64 most_products = 16;

// An unknown kind would come out as the standing-fire order. That cannot happen here:
// `admit_actions` has refused kinds outside its list, and `issue` has already branched off the
// other four.
u8 state_order(std::string_view kind) {
  if (kind == "activate") return kinds::activate;
  if (kind == "deactivate") return kinds::deactivate;
  return kind == "standing-move" ? kinds::standing_move_order : kinds::standing_fire_order;
}

void issue(const MotionPass& pass, const Node& action, u16 slot) {
  sim::match_runtime::Match& match = pass.match;
  const std::string kind = text(action, "kind");
  // A label can have its slot before any unit stands there, as a "future-product" actor does, so
  // an order may come too early.
  require(pass.unit_in(slot), "scheduled actor unavailable");
  const bool queue = boolean(action, "queue");
  if (kind == "move") {
    // Asked apart from the order itself, so that an actor unable to move is told from a move that
    // was refused.
    require(takes_move_order(match, slot), "source actor cannot accept movement");
    require(!issue_ground_move(match, slot, fixed_point(action, "destination_fixed"), queue).refused(),
            "real movement order refused");
  } else if (kind == "build") {
    const u16 type = pass.type_named(action);
    require(type, "build type unavailable");
    const FixedVec3 site = fixed_point(action, "destination_fixed");
    require(!issue_mobile_build(match, slot, type, site, queue, whole<u8>(action, "facing", 0, 3)).refused(),
            "real mobile build order refused");
  } else if (kind == "attack") {
    const u16 target = pass.slot_of(action, "target");
    require(pass.unit_in(target) && issue_attack_command(match, slot, target, queue), "real attack command refused");
  } else if (kind == "factory-build") {
    const u16 type = pass.type_named(action);
    require(type, "factory product type unavailable");
    require(!issue_building_build(match, slot, type, whole<i32>(action, "count", 1, most_products), queue).refused(),
            "real factory build order refused");
  } else {
    // The parameter is read for activate and deactivate as well, not just for the two standing
    // orders.
    require(!issue_state_order(match, slot, state_order(kind), whole<i32>(action, "parameter", 0, 2)).refused(),
            "real state order refused");
  }
  // An accepted order may still have set the match's fault; looking after each action ties the
  // fault to the order before it.
  require(!match.fault.set, "native action fault");
}

// Compares squared distances over x and z and ignores height. With a maximum of 5, offsets of 3
// and 4 pass (25 <= 25), while 3 and 5 fail (34). The unit must also have stopped; its speed is
// the one `observe_actors` last put in `pass.sides`.
bool arrived(const Node& assertion, const Unit& unit, const sim::trace::UnitSide& side) {
  const FixedVec3 goal = fixed_point(assertion, "position_fixed");
  const f64 most = whole<i32>(assertion, "maximum_distance_fixed");
  const f64 dx = static_cast<f64>(unit.x) - goal.x, dz = static_cast<f64>(unit.z) - goal.z;
  return dx * dx + dz * dz <= most * most && side.speed == 0;
}

// Admission does not look at these kinds, so an unsupported one shows up when its tick comes.
void check_completion(const MotionPass& pass, const Node& assertion) {
  const u16 slot = pass.slot_of(assertion, "actor");
  const Unit* unit = pass.unit_in(slot);
  require(unit, "completion actor absent");
  const std::string kind = text(assertion, "kind");
  if (kind == "arrived")
    return require(arrived(assertion, *unit, pass.sides[slot]), "move did not finish at calibrated destination");
  if (kind == "finished") return require(unit->build_remaining == 0, "real factory product unfinished");
  if (kind == "released") return require(unit->carried_by == no_unit, "factory product remains attached");
  if (kind == "activated") return require(unit->activation & activated, "activation incomplete");
  if (kind == "deactivated") return require(!(unit->activation & activated), "deactivation incomplete");
  throw std::runtime_error("unsupported completion assertion");
}

}  // namespace

// `next_action` is a cursor that moves forward over a list sorted by tick. With ticks 0, 30, 30
// the call at tick 30 issues the last two. The match is by equality, so a tick passed over without
// a call would leave the cursor stuck on its action.
void carry_out_actions(MotionPass& pass) {
  const auto& actions = array(pass.fixture.document, "actions");
  while (pass.next_action < actions.size() && pass.fixture.tick_of(actions[pass.next_action]) == pass.recorder.tick) {
    const Node& action = actions[pass.next_action++];
    const u16 slot = pass.slot_of(action, "actor");
    issue(pass, action, slot);
    // Recorded after `issue` returns, so the event stands for an order that was accepted.
    pass.recorder.observe(pass.recorder.event("issued-order", slot, {{"action", action}}));
  }
}

// Scans the whole list each time, so assertions need no order, unlike actions.
void check_completions(const MotionPass& pass) {
  for (const Node& assertion : array(pass.fixture.document, "completion_assertions"))
    if (pass.fixture.tick_of(assertion) == pass.recorder.tick) check_completion(pass, assertion);
}

}  // namespace zq::app
