// How an order finds its mission on the ground, and what these missions share.
#include "sim/orders/ground/ground-missions.h"

#include <utility>

#include "base/game-math.h"
#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/match-rules.h"
#include "sim/match-runtime/combat/arms.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queue-walk.h"
#include "sim/match-runtime/units/movement.h"
#include "sim/orders/ground/attack-adapter.h"
#include "sim/orders/ground/construction-adapter.h"
#include "sim/orders/routes/ground-runtime.h"
#include "sim/orders/routes/ground-search.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/match-knowledge.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::sim::match_runtime {

namespace {

namespace class_flag = simulation_state::class_flag;
namespace order_flag = simulation_state::order_flag;
namespace queue_flag = simulation_state::queue_flag;

}  // namespace

// --- Orders on their way into a queue ---

auto TickHost::GroundMissions::queue_order(u8 kind, const FixedVec3* position) -> RuntimeOrder* {
  // Creates an order and places it by its flags. Secondary orders and those that go first are
  // pushed to the front; the rest are linked as the latest, so several calls in a row, as for
  // rally points, keep their sequence.
  RuntimeOrder& made = *create_order(kind, nullptr, position);
  made.queue_flags |= queue_flag::issued;
  if (made.class_flags & class_flag::secondary) {
    push_order_front(made);
    return &made;
  }
  if (made.queue_flags & queue_flag::goes_first) {
    push_order_front(made);
  } else {
    link_latest(host.match, made);
  }
  return &made;
}

// --- The unit and its neighbours ---

auto TickHost::GroundMissions::known_units_near(const FixedVec3& centre, i32 radius) -> std::vector<UnitView*> {
  // Lets the sighting rules read this match's units. It has room for one record, so what resolve
  // returns holds until the next call.
  struct Cache final : combat_state::IntelligenceHost {
    explicit Cache(Match& m) : match(m) {}
    bool unit_active(u32 unit) override {
      const zq::Unit* const record = base::find_at(match.state.units, unit);
      return record && lives(*record);
    }
    const combat_state::TargetUnit* resolve(u32 unit) override {
      const zq::Unit& record = match.state.units[unit];
      found = {};
      found.index = record.index;
      found.x = record.x;
      found.y = record.y;
      found.z = record.z;
      found.state_flags = record.state_flags;
      return &found;
    }
    Match& match;
    combat_state::TargetUnit found;
  } cache(host.match);

  std::vector<UnitView*> result;
  const detection::Sightings* const known = base::find_at(host.match.knowledge->sightings, slot.legacy.player_id);
  // A player without sightings knows of nobody, so the list is empty.
  if (!known) return result;
  // The scratch list is shared by the match and keeps its memory between calls. It must be emptied
  // first, and the result is copied into a list of its own, which a later search cannot overwrite.
  auto& units = host.match.arms->nearby_scratch;
  units.clear();
  // The radius becomes unsigned here, so a negative one would turn into a huge one.
  combat_state::gather_sightings(known->sighted_units(), known->contact_units(), known->targeting_facility, centre,
                                 static_cast<u32>(radius), cache, units);
  for (const auto& unit : units) result.push_back(&host.match.unit_views[unit.index]);
  return result;
}

void TickHost::GroundMissions::occupy_weapons_while_busy(BusyState state) {
  const auto& rule = host.match.rules_view()->orders_weapons_free_while_busy;
  // The match rules decide for each kind of work: either the weapons are reset, or they just lose
  // their targets.
  if (rule.states[static_cast<std::size_t>(state)]) {
    weapons().reset_weapons();
  } else {
    weapons().release_weapon_targets(all_weapons);
  }
}

// --- Goals ---

void TickHost::GroundMissions::install_goal(std::unique_ptr<ground_orders::Goal> goal) {
  // Without a ground runtime there is nothing to steer, and the goal is dropped.
  if (host.match.movement->ground_runtimes.at(slot.index)) weapons().set_goal(std::move(goal));
}

// Guards the goal functions below, which use the runtime without a further test. Flying units
// count as not driving even if they have one.
bool TickHost::GroundMissions::drives() { return host.match.movement->ground_runtimes.at(slot.index) && !can_fly(); }

void TickHost::GroundMissions::circle_goal(const FixedVec3& centre, i32 radius) {
  // An empty goal still goes through install_goal, so a goal left from an earlier phase does not
  // stay behind.
  if (!drives()) return install_goal(nullptr);
  const auto& unit = host.match.movement->ground_runtimes[slot.index]->unit;
  install_goal(std::make_unique<ground_orders::Goal>(ground_orders::make_goal(&order, unit, centre, radius)));
}

// Asks for a place between two circles, in world units: near enough to work, yet outside what
// stands in the centre.
void TickHost::GroundMissions::ring_goal(const FixedVec3& centre, i32 outer_radius, i32 inner_radius) {
  if (!drives()) return install_goal(nullptr);
  const auto& unit = host.match.movement->ground_runtimes[slot.index]->unit;
  install_goal(std::make_unique<ground_orders::Goal>(
      ground_orders::make_ring_goal(&order, unit, centre, outer_radius, inner_radius)));
}

// Takes plots rather than world units: the first column and row and the size of the area to stand
// beside.
void TickHost::GroundMissions::outline_goal(i16 origin_x, i16 origin_z, i16 width, i16 depth) {
  if (!drives()) return install_goal(nullptr);
  const auto& unit = host.match.movement->ground_runtimes[slot.index]->unit;
  install_goal(std::make_unique<ground_orders::Goal>(
      ground_orders::make_outline_goal(&order, unit, origin_x, origin_z, width, depth)));
}

void TickHost::GroundMissions::go_beside(const zq::Unit& unit) {
  outline_goal(unit.footprint_x, unit.footprint_z, unit.footprint_width, unit.footprint_depth);
}

// --- Features ---

FixedVec3 TickHost::GroundMissions::work_point(const ground::FeatureSite& site) {
  // The middle of the feature in fixed point. Starting at plot 10 with 3 plots of 16 units, x is
  // 24 + 160 = 184 units before scaling by 65536.
  const i32 x = (site.footprint_x * plot_size / 2 + site.plot_x * plot_size) * 65536;
  const i32 z = (site.footprint_z * plot_size / 2 + site.plot_z * plot_size) * 65536;
  // A random height up to the feature's own spreads the points over it. Without a definition the
  // bound is 0.
  const auto lift = static_cast<i32>(host.random_bounded(site.definition ? site.definition->height : 0));
  return {x, (host.match.sample_terrain_height(x, z) + lift) * 65536, z};
}

auto TickHost::GroundMissions::record_at(u32 plot) -> const feature_runtime::PlacedFeature* {
  const zq::MapPlot& under = host.match.world.plots[plot];
  // The slot number of a plot means something just when the flag is set. The plot itself is not
  // checked here, so it must lie on the map.
  return under.flags & feature_runtime::has_record
             ? feature_runtime::feature_record(host.match.world, under.feature_slot)
             : nullptr;
}

void TickHost::GroundMissions::copy_wreck_orientation(zq::Unit& unit, u32 plot) {
  const feature_runtime::PlacedFeature* const wreck = record_at(plot);
  // A plot without a record leaves the unit's angles as they are.
  if (!wreck) return;
  unit.roll = wreck->angles.roll;
  unit.heading = wreck->angles.heading;
  unit.pitch = wreck->angles.pitch;
}

void TickHost::GroundMissions::start_building_toward(const FixedVec3& position) {
  // The script wants the turn relative to the unit's own heading. The cast keeps 16 bits, so a
  // difference of 40000 becomes -25536, the shorter way round a circle of 65536 steps.
  const i32 way = base::game_math::direction(slot.legacy.x - position.x, slot.legacy.z - position.z);
  construction().start_building(static_cast<i16>(way - slot.legacy.heading));
}

}  // namespace zq::sim::match_runtime
