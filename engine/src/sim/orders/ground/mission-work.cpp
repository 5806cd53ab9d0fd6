// Missions: what builders find to do.
#include <algorithm>
#include <limits>
#include <utility>

#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/orders/missions.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/orders/selection/command-summary.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::sim::match_runtime {

namespace {

namespace order_flag = simulation_state::order_flag;
using simulation_state::Order;

// Finds a builder its next job: units to repair, features to reclaim, and the point that closes a
// patrol. Candidates come from a search by radius or over a grid of points. Repair and reclaim
// orders then go in before the running one, while a patrol's extra point goes to the back of the
// queue. reclaim_needed takes a ReclaimChoice such as choose_reclaim_features makes and weighs it
// against the owner's stores. What has to last between calls is kept in the orders themselves,
// such as the patrol flag and the anchor of a repair.
bool hurt(const zq::Unit& unit, const zq::UnitDef& def) { return static_cast<u32>(unit.health) < def.max_damage; }

// Whether one of the unit's patrol orders has brought its starting point into the series.
bool has_cloned_patrol(Match& match, const simulation_state::Unit& unit) {
  bool found = false;
  walk_queue(unit.queue.primary, [&](Order& order) {
    const RuntimeOrder* const owned = runtime_order(match, &order);
    // Overwritten at each order, which is sound because the walk stops at the first one that has
    // the flag.
    found = owned && (owned->order_flags & order_flag::patrol_cloned);
    return !found;
  });
  return found;
}

}  // namespace

// --- Patrols ---

void TickHost::Mission::clone_patrol() {
  // Patrol orders take turns, so a unit at S that is told to go to A and B would never come back
  // to S. The first of them to start adds S at the back, which makes the round A, B, S.
  if (!has_cloned_patrol(host.match, slot.unit)) {
    const FixedVec3 here = place();
    push_order_back(*create_order(order.kind, nullptr, &here));
  }
  // Set on each order that starts, not just on the one that added the point, so the queue stays
  // marked and no second starting point gets in.
  runtime.order_flags |= order_flag::patrol_cloned;
}

// --- Repairs ---

bool TickHost::Mission::can_repair(const UnitView& unit) { return match_runtime::can_repair(host.match, slot, unit); }

u8 TickHost::Mission::repair_command_kind(UnitView& unit) {
  return match_runtime::repair_command_kind(host.match, slot, unit);
}

// Unless it roams, the builder comes back to where it saw the damage, and goes no further than its orders allow.
bool TickHost::Mission::queue_repair(UnitView& unit) {
  using namespace standing_order;
  // A kind of 0 means that this builder has no order with which to repair that unit.
  const u8 kind = repair_command_kind(unit);
  const u32 standing = slot.legacy.move_order();
  if (kind == 0 || standing > roam) return false;
  const FixedVec3 here = place();
  i32 leash = 0;
  if (standing != roam) {
    // Pushed before the repair, which then goes in front of it: the repair runs first, the way
    // back second.
    push_order_front(*create_order(move_command_kind(), nullptr, &here));
    // Who holds position goes as far as he sees; otherwise the type's own leash counts. Who roams
    // keeps 0 and gets no anchor either.
    leash = standing == hold_position ? def().sight_distance : def().maneuver_leash_length;
  }
  RuntimeOrder& repair = *create_order(kind, &unit, nullptr, 0, 0, leash);
  if (standing != roam) {
    // Places are 16.16 fixed point and the anchor takes whole units: 500.5 becomes 500.
    repair.anchor_x = static_cast<i16>(here.x >> 16);
    repair.anchor_z = static_cast<i16>(here.z >> 16);
  }
  push_order_front(repair);
  return true;
}

// The search takes a plain function and a user pointer, so the visitor can't capture anything. The
// mission and the list reach it through Search.
auto TickHost::Mission::repair_candidates(i32 radius) -> std::vector<UnitView*> {
  struct Search {
    Mission& missions;
    std::vector<UnitView*> found;
  } search{*this, {}};
  const auto visit = [](void* user, Slot& other, i32) {
    auto& [missions, found] = *static_cast<Search*>(user);
    const zq::Unit& unit = other.legacy;
    const u8 player = missions.slot.legacy.player_id;
    if (&other == &missions.slot || !missions.allied(player, unit.player_id) || !unit.on_ground()) return;
    // An unfinished frame counts even when its health is full.
    if (!hurt(unit, missions.def_of(unit)) && unit.build_remaining == 0) return;
    // Left out is what this player is himself reclaiming, or one builder would restore what
    // another takes away.
    if (unit.last_attacker_player == player && unit.death_cause == static_cast<u8>(DeathKind::reclaimed)) return;
    found.push_back(&other.unit);
  };
  for_each_unit_in_radius(host.match, place(), radius, visit, &search);
  // A member of a local is not moved from by itself, so without the move the list would be copied.
  return std::move(search.found);
}

// --- Reclaiming ---

bool TickHost::Mission::low(f32 stored, f32 storage) { return f64{stored} < 0.2 * storage; }

auto TickHost::Mission::feature_site(const FixedVec3& position) -> ground::FeatureSite {
  ground::FeatureSite site;
  site.definition_number = feature_word_under(host.match, position, &site.plot_x, &site.plot_z);
  // A site can be valid and still have no definition, so callers that need the definition have to
  // test that pointer.
  site.valid = site.definition_number != feature_word::none;
  site.definition = feature_runtime::definition_of(host.match.world, site.definition_number);
  if (!site.definition) return site;
  site.footprint_x = static_cast<u16>(site.definition->footprint_x);
  site.footprint_z = static_cast<u16>(site.definition->footprint_z);
  return site;
}

// Looks at points 48 units apart over a square of side `size`, in fixed point. With a side of 96
// units that is -48, 0 and 48 on both axes, nine points. A size of 0 looks at the centre alone.
auto TickHost::Mission::choose_reclaim_features(const FixedVec3& centre, i32 size) -> ground::ReclaimChoice {
  constexpr i32 step = 48 * 65536;
  std::vector<ground::ReclaimPick> energy, metal;
  const i32 half = size / 2;
  // Counted in 64 bits, as the edge of a square near the end of the 32-bit range would overflow.
  for (i64 z = i64{centre.z} - half; size >= -1 && z <= i64{centre.z} + half; z += step) {
    for (i64 x = i64{centre.x} - half; x <= i64{centre.x} + half; x += step) {
      const FixedVec3 point{static_cast<i32>(x), 0, static_cast<i32>(z)};
      const ground::FeatureSite site = feature_site(point);
      constexpr u16 worth_it = feature_flag_reclaimable | feature_flag_auto_reclaimable;
      // Both flags are needed: a feature with just one of them is passed over.
      if (!site.definition || (site.definition->flags & worth_it) != worth_it) continue;
      // A feature that yields both goes into both lists.
      if (site.definition->energy != 0) energy.push_back({point, true, site.definition->energy});
      if (site.definition->metal != 0) metal.push_back({point, true, site.definition->metal});
    }
  }
  // The best of three draws.
  const auto choose = [&](const std::vector<ground::ReclaimPick>& picks) -> ground::ReclaimPick {
    if (picks.empty()) return {};
    // The same pick can be drawn again, so a single candidate is simply drawn three times. Each
    // draw uses up a random number, and another count or order would shift those that follow.
    const auto draw = [&] { return picks[host.random_bounded(static_cast<u32>(picks.size()))]; };
    ground::ReclaimPick best = draw();
    const ground::ReclaimPick second = draw(), third = draw();
    // A first draw without worth falls back to the first in the list at value 0, so that a later
    // draw with a positive value beats it.
    if (best.value <= 0) {
      best = picks.front();
      best.value = 0;
    }
    if (second.value > best.value) best = second;
    if (third.value > best.value) best = third;
    return best;
  };
  ground::ReclaimChoice choice;
  choice.any = !energy.empty() || !metal.empty();
  choice.energy = choose(energy);
  choice.metal = choose(metal);
  return choice;
}

bool TickHost::Mission::can_reclaim(const zq::Unit& unit) {
  // A unit that can itself capture can't be reclaimed, nor can one in the air.
  return (def().ability_flags & unit_ability_reclaim) && !unit.in_air() &&
         !(def_of(unit).ability_flags & unit_ability_capture);
}

u32 TickHost::Mission::reclaim_bite(const zq::Unit& unit, u32 ticks) {
  const zq::UnitDef& type = def_of(unit);
  // Types that cost 10 metal or less share the divisor of 10 * 300, which also keeps a free one
  // from dividing by zero.
  const f64 divisor = type.build_cost_metal > 10 ? f64{type.build_cost_metal * 300} : 3000.0;
  // Whole division: 0 to 4 kills give 1, 5 to 9 give 2.
  const f64 practice = (slot.legacy.kill_count + 5u) / 5;
  // For example, 15 ticks of worker time 200 without kills, on a unit of 1500 health that costs
  // 100 metal: 15 * 200 * 1500 / 30000 = 150 health.
  const f64 bite = practice * ticks * def().worker_time * type.max_damage / divisor;
  // At least 1, or work on a costly unit with little health would never get anywhere.
  return static_cast<u32>(std::clamp<f64>(bite, 1, std::numeric_limits<i16>::max()));  // no unit has more health
}

u32 TickHost::Mission::reclaim_needed(const ground::ReclaimChoice& choice, const zq::Player& owner, u8 kind) {
  const auto &metal = choice.metal, &energy = choice.energy;
  const ground::ReclaimPick* pick = nullptr;
  // What runs low comes first, metal before energy, and is taken even if part of it won't fit.
  // Otherwise a pick has to fit whole: with 950 of 1000 metal stored, one of 100 is left lying.
  if (metal.valid && low(owner.metal, owner.metal_storage)) {
    pick = &metal;
  } else if (energy.valid && low(owner.energy, owner.energy_storage)) {
    pick = &energy;
  } else if (metal.valid && owner.metal + metal.value <= owner.metal_storage) {
    pick = &metal;
  } else if (energy.valid && owner.energy + energy.value <= owner.energy_storage) {
    pick = &energy;
  }
  if (!pick) return simulation_state::step_keep;
  // The new order runs before this one, which rests until then.
  run_first(*create_order(kind, nullptr, &pick->position));
  return simulation_state::step_rest;
}

}  // namespace zq::sim::match_runtime
