// Unit handles: which units the player may know of, and which of them a handle means.
#include "control/adapter/adapter-state.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app::local_control {
namespace {

bool perceived(const AdapterState& adapter, const Unit& unit) {
  return owned(adapter, unit) || unit_visible(*adapter.match, adapter.player, unit);
}

}  // namespace

void begin_lifetime(AdapterState& adapter, u16 slot) {
  if (slot >= adapter.lifetimes.size()) return;
  Lifetime& lifetime = adapter.lifetimes[slot];
  // Generations stay within what an exact integer can hold. At the limit the slot is emptied
  // instead of wrapping round, and `exhausted` makes attach return false and apply refuse.
  if (lifetime.generation == max_exact_integer) {
    adapter.exhausted = true;
    lifetime = {};
    return;
  }
  // The new generation makes handles from the slot's earlier life stale. The owner is noted as
  // well, so that resolve can tell when the unit has changed hands.
  lifetime = {lifetime.generation + 1, adapter.world().units[slot].player_id, true};
}

Unit* live_unit(const AdapterState& adapter, u32 slot) {
  // Slot 0 never names a unit. After a detach the lifetimes are empty, so this returns before the
  // world is touched.
  if (slot == 0 || slot >= adapter.lifetimes.size()) return nullptr;
  Unit& unit = adapter.world().units[slot];
  return unit.type_index != 0 && lives(unit) ? &unit : nullptr;
}

bool owned(const AdapterState& adapter, const Unit& unit) { return unit.player_id == adapter.player; }

bool friendly(const AdapterState& adapter, const Unit& unit) {
  return owned(adapter, unit) || allied(*adapter.match, adapter.player, unit.player_id);
}

bool disclosed(const AdapterState& adapter, u32 slot) {
  const Unit* unit = live_unit(adapter, slot);
  return unit && perceived(adapter, *unit);
}

bool disclosed_for_events(const AdapterState& adapter, u32 slot) {
  if (slot == 0 || slot >= adapter.lifetimes.size()) return false;
  const Unit& unit = adapter.world().units[slot];
  // This asks for the in_play flag where live_unit asks `lives`, so an event can still name a unit
  // that live_unit no longer returns.
  return unit.type_index != 0 && (unit.state_flags & unit_state::in_play) && perceived(adapter, unit);
}

Node handle_of(const AdapterState& adapter, u16 slot) {
  // Only the lifetime is looked at, not whether the player may know of the unit; callers such as
  // put_aim must settle that first.
  if (slot >= adapter.lifetimes.size() || !adapter.lifetimes[slot].live) return null();
  return object({{"slot", integer(slot)}, {"generation", integer(adapter.lifetimes[slot].generation)}});
}

bool lists_handles(const Node* node) {
  return node && node->kind == NodeKind::sequence && !node->items.empty() && node->items.size() <= max_actors;
}

Unit& resolve(const AdapterState& adapter, const Node* handle) {
  require(handle && handle->kind == NodeKind::mapping, "invalid_handle",
          "A unit handle must contain slot and generation.");
  // A missing number reads as 0, which is below both lower bounds and so is refused like any other
  // bad one.
  const i64 number = integer_value(find(*handle, "slot")).value_or(0);
  const i64 generation = integer_value(find(*handle, "generation")).value_or(0);
  require(number >= 1 && number <= 0xFFFF && generation >= 1, "invalid_handle",
          "Unit handle integers are outside their bounds.");

  // That a stranger has died out of sight is not for the player to learn.
  const u16 slot = static_cast<u16>(number);
  const Lifetime lifetime = slot < adapter.lifetimes.size() ? adapter.lifetimes[slot] : Lifetime{};
  const bool same = lifetime.generation == generation;
  // The order of the two refusals matters. A handle to the player's own unit passes here even
  // after its death and is then called stale. If a slot went from generation 3 to 4, an old handle
  // to a stranger is stale while the new unit is in sight, and fog otherwise.
  require((same && lifetime.owner == adapter.player) || disclosed(adapter, slot), "fog",
          "The handle is not currently disclosed to the local player.");
  Unit* unit = live_unit(adapter, slot);
  require(unit && same && lifetime.live && lifetime.owner == unit->player_id, "stale_handle",
          "The unit died, was reused or changed ownership.");
  return *unit;
}

Unit& resolve_owned(const AdapterState& adapter, const Node* handle) {
  // Resolving first means that a hidden unit is refused as fog, and "not_owned" is said only of
  // units the player can perceive.
  Unit& unit = resolve(adapter, handle);
  require(owned(adapter, unit), "not_owned", "Only units owned by the local player may receive orders.");
  return unit;
}

}  // namespace zq::app::local_control
