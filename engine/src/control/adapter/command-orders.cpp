// The orders of a gameplay command that has passed its preflight: the same that the player's clicks give.
#include "control/adapter/command.h"
#include "data/mission-types.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/match-runtime/units/carry.h"

namespace zq::app::local_control {
namespace {

namespace kinds = data::mission_types;

// Cloaking has a call of its own; the other switches pick an order kind and hand the value along.
// A standing order carries its 0..2, while the active switch has 1 for activate and 0 for
// deactivate. Self-destruct would fall through to that last pair, so `give_orders` has to take it
// out beforehand.
const sim::match_runtime::RuntimeOrder& order_state(Match& match, const Command& command, u16 unit) {
  if (command.state == UnitSwitch::cloak) return issue_cloak(match, unit, command.value);
  const u8 kind = command.state == UnitSwitch::fire   ? kinds::standing_fire_order
                  : command.state == UnitSwitch::move ? kinds::standing_move_order
                  : command.value                     ? kinds::activate
                                                      : kinds::deactivate;
  return issue_state_order(match, unit, kind, command.value);
}

// False when the match refuses it.
bool give_order(Match& match, const Command& command, const Actor& actor) {
  const u16 unit = actor.unit->index;
  switch (command.verb) {
    case Verb::order: {
      // Without a point in the command, `destination` is just the zero vector that the preflight
      // filled in, so it must not be passed as a place.
      const FixedVec3* const place = command.point ? &actor.destination : nullptr;
      const u16 target = command.target ? command.target->index : u16{0};
      return give_order(match, unit, actor.order, {target, place, place}, command.append);
    }
    case Verb::build:
      return !issue_mobile_build(match, unit, command.type, command.site.point, command.append, command.site.facing)
                  .refused();
    case Verb::factory_build:
      // Only the direct order can report a refusal. The queueing calls below return nothing that
      // is looked at, so their failure shows only as a match fault, which `give_orders` tests
      // after each actor.
      if (!command.append) return !issue_building_build(match, unit, command.type, command.count, false).refused();
      queue_factory_build(match, unit, command.type, command.count);
      return true;
    case Verb::factory_cancel:
      // A negative count takes units off the queue; the preflight has made sure that this actor
      // has at least so many queued.
      queue_factory_build(match, unit, command.type, -command.count);
      return true;
    case Verb::stockpile:
    case Verb::stockpile_cancel:
      change_queued_count(match, unit, kinds::build_weapon, static_cast<u16>(command.weapon_slot),
                          command.verb == Verb::stockpile ? command.count : -command.count);
      return true;
    case Verb::state:
      return !order_state(match, command, unit).refused();
  }
  return false;
}

Node applied_actors(const AdapterState& adapter, std::span<const Actor> actors) {
  Node handles = array();
  for (const Actor& actor : actors) append(handles, handle_of(adapter, actor.unit->index));
  return object({{"applied_actors", std::move(handles)}});
}

// Whether it starts or ends their countdown depends on the group as a whole.
void toggle_self_destruct(Match& match, std::span<const Actor> actors) {
  // The group goes over in one call, by unit index, so a failure can't be pinned on one actor. It
  // is thrown as a `Refusal` and, unlike the other failures, lists no applied actors.
  std::vector<u16> units;
  for (const Actor& actor : actors) units.push_back(actor.unit->index);
  toggle_self_destruct(match, units);
  require(!match.fault.set, "application_failed", "The normal group self-destruct helper failed.");
}

}  // namespace

Result give_orders(const AdapterState& adapter, const Command& command, std::span<const Actor> actors) {
  Match& match = *adapter.match;
  if (command.verb == Verb::state && command.state == UnitSwitch::self_destruct) {
    toggle_self_destruct(match, actors);
  } else {
    // Stops at the first actor that fails, and what was given before it stays given. With three
    // actors of which the second fails, `done` is 1 and the answer lists the first alone.
    for (std::size_t done = 0; done < actors.size(); ++done) {
      if (give_order(match, command, actors[done]) && !match.fault.set) continue;
      return {applied_actors(adapter, actors.first(done)), "application_failed",
              "A normal order helper failed after preflight; applied_actors records prior successful actors."};
    }
  }
  Node answer = applied_actors(adapter, actors);
  put(answer, "command", string(command.name));
  return success(std::move(answer));
}

}  // namespace zq::app::local_control
