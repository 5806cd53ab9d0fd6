// Attack adapter: weapons under orders.
#include "sim/orders/ground/attack-adapter.h"

#include <utility>

#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/spawn-bridge.h"
#include "sim/orders/ground/ground-missions.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/selection/command-summary.h"
#include "sim/rules/combat/combat-commands.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

namespace order_flag = simulation_state::order_flag;
namespace queue_flag = simulation_state::queue_flag;

}  // namespace

// Carries out what an attack order asks of one unit's weapons and of its goal. Weapon calls act on
// the slot's own record, through weapon_execution or the match, while goal calls all end in
// set_goal, which keeps the navigation and the order's goal in step. The adapter holds only
// references, so host, slot and order must outlive it.
void TickHost::AttackAdapter::announce(const char* message) { GroundMissions(host, slot, order, 0).announce(message); }

// Takes the first slot that is flagged as holding a weapon. Without one it answers 0 too, so 0
// doesn't prove that there is a primary weapon.
u8 TickHost::AttackAdapter::selected_weapon() {
  const auto& weapons = slot.legacy.weapons;
  const auto* const first = std::ranges::find_if(
      weapons, [](const UnitWeapon& weapon) { return weapon.weapon_flags & weapon_state::has_weapon; });
  return first != std::end(weapons) ? static_cast<u8>(first - weapons) : u8{0};
}

void TickHost::AttackAdapter::release_weapon_targets(u32 weapon) {
  // Here all_weapons itself is let through, as it means every slot. The calls that aim refuse it,
  // since they need one slot.
  if (weapon > all_weapons) return host.match.fault.raise("attack weapon index outside slots");
  host.match.release_tracked_weapons(slot, weapon);
}

void TickHost::AttackAdapter::assign_target(UnitView& target, u32 weapon) {
  if (weapon >= all_weapons) return host.match.fault.raise("attack weapon index outside slots");
  weapon_execution::aim_slot_at_unit(slot.legacy, target.legacy, weapon);
}

bool TickHost::AttackAdapter::needs_turning(u32 weapon) const {
  // The index is held to the last slot, so all_weapons reads the special weapon and doesn't run
  // past the array. An empty slot counts as needing no turn.
  const auto* const definition = host.match.arms->unit_weapons.at(slot.index).bound[std::min(weapon, all_weapons - 1)];
  return definition && weapon_execution::select_fire_mode(definition->flags,
                                                          host.match.rules_view()->weapons_vlaunch_before_turret.on) ==
                           weapon_execution::FireMode::line;
}

void TickHost::AttackAdapter::reset_weapons() { host.match.spawn->reset_weapon_targets(slot.legacy, all_weapons); }

bool TickHost::AttackAdapter::can_reach(UnitView& target, u32 weapon) {
  // The index is checked first, so a wrong one answers false and raises no fault.
  return weapon < all_weapons && weapon_can_reach(host.match, slot.index, target.legacy.index, weapon);
}

i32 TickHost::AttackAdapter::range(u32 weapon) {
  const auto* const definition = host.match.arms->unit_weapons.at(slot.index).bound[std::min(weapon, all_weapons - 1)];
  // An empty slot has range 0, which suppress takes as a sign that there is no nearer place to go.
  return definition ? definition->range : 0;
}

void TickHost::AttackAdapter::clear_goal() { set_goal(nullptr); }

void TickHost::AttackAdapter::circle_goal(const FixedVec3& centre, i32 radius) {
  const auto& runtime = host.ground(slot.unit);
  set_goal(std::make_unique<ground_orders::Goal>(ground_orders::make_goal(&order, runtime.unit, centre, radius)));
}

u32 TickHost::AttackAdapter::random(u32 bound) { return host.random_bounded(bound); }

// Turns the order into the kind that an attack on this target, or on none, resolves to. Kind 0
// means that nothing fits. Only the target and point flags survive; attack_special and
// attack_unit_type then fill in the flags from the table of kinds.
u8 TickHost::AttackAdapter::morph_attack_command(UnitView* target) {
  Match& match = host.match;
  const CommandSource source = command_source(match, slot);
  const CommandTarget aim = target ? command_target(match, slot, target->legacy) : CommandTarget{};
  const auto name = resolve_combat_command(OrderCommand::attack, source, target ? &aim : nullptr,
                                           static_cast<u8>(match.world.sea_level));
  order.kind = name ? combat_order_kind(*name) : 0;
  order.queue_flags = order.kind == data::mission_types::suppress ? queue_flag::patrols : queue_flag::attacks;
  order.order_flags &= order_flag::has_target | order_flag::has_point;
  order.class_flags = 0;
  return order.kind;
}

void TickHost::AttackAdapter::assign_ground(const FixedVec3& point, u32 weapon) {
  if (weapon >= all_weapons) return host.match.fault.raise("ground weapon index outside slots");
  weapon_execution::aim_slot_at_point(slot.legacy, point, weapon);
}

// Replaces the goal, or only takes the old one away when given null.
void TickHost::AttackAdapter::set_goal(std::unique_ptr<ground_orders::Goal> goal) {
  ground_orders::GroundRuntime& runtime = host.ground(slot.unit);
  auto view = host.view(slot, runtime);
  const auto now = static_cast<u32>(host.match.world.game_tick);
  if (order.goal) {
    // The navigation must let go of the old goal before reset frees it, as it was given a bare
    // pointer.
    ground_orders::install_goal(view, nullptr, now, host);
    order.goal.reset();
  }
  if (goal) {
    // What was learned about the old goal must not be read as news of the new one.
    order.pending_events &= ~simulation_state::wake::known_of_goal;
    ground_orders::install_goal(view, goal.get(), now, host);
    // Moving the unique_ptr leaves the goal at the same address, so the pointer just installed
    // stays good while the order owns it.
    order.goal = std::move(goal);
  }
}

}  // namespace zq::sim::match_runtime
