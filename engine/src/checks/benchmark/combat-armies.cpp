/*
 * Sets two armies facing each other beside the local player's first unit and, on request, keeps
 * that battle going. spawn_combat_armies places the units in a fixed grid and can record them in a
 * cohort. renew_benchmark_combat then reads the members' slots, refills empty ones with the same
 * type at the same place, and sends units to attack. The order of members in the cohort decides
 * who attacks whom, and its counters tell how the battle went. Unit positions are 16.16 fixed
 * point, while the centre and the spacing are whole map units.
 */
#include "checks/benchmark/combat-armies.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/setup/match-content.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/selection/selected-units.h"
#include "base/measures.h"
#include "checks/match-units.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"
#include "ui/console/console.h"
#include "view/selection.h"

namespace zq::app {
namespace {

using sim::match_runtime::Match;

constexpr i32 border = 200;               // armies keep so far from the map's edge
constexpr i32 half_gap = 90, apart = 24;  // map units
constexpr u64 rows = 8;
constexpr u32 census_ticks = 30;

struct Centre {
  i32 x, z;
};

// The shift rounds down, for negative numbers too: 98304, which is one and a half, becomes 1.
constexpr i32 whole(i32 fixed) { return fixed >> 16; }
// The result fits an i32 only for values from -32768 to 32767.
constexpr i32 fixed(i32 value) { return value * 65536; }

// The search starts at slot 1 because a unit number of 0 means "no unit" here. The lowest living
// slot wins, which keeps the choice the same from run to run.
const Unit* first_unit(const World& world, u8 player) {
  for (u32 i = 1; i < world.unit_count; ++i) {
    const Unit& unit = world.units[i];
    if (unit.type_index && unit.player_id == player && lives(unit)) return &unit;
  }
  return nullptr;
}

u8 opponent_of(const World& world) { return world.local_player == 0 ? 1 : 0; }

// Returns the slot that the unit got, or 0 when none was made. put_back passes a slot to ask for
// that very one; the others leave it at 0 and take what comes.
u16 spawn(Match& match, u8 player, u16 type, const FixedVec3& position, u16 slot = 0) {
  const sim::unit_spawn::Request request{
      .player = player, .type = type, .place = position, .finished = 1, .life_stage = 1, .slot = slot};
  const auto* made = match.create(request);
  return made ? made->index : u16{0};
}

// A game without the army's kind of unit sends copies of the player's own first one.
u16 army_type(Runtime& runtime, const char* name, u8 player) {
  if (const u16 type = type_named(runtime, name)) return type;
  if (const Unit* own = first_unit(runtime.match->world, player)) return own->type_index;
  throw std::runtime_error("combat benchmark lacks " + std::string{name} + " and a commander of player " +
                           std::to_string(player));
}

// Fills columns of eight, outwards from the centre; side is -1 for the left army and 1 for the
// right. With the centre at x 1000 and side 1, unit 10 falls in column 1, row 2: x is 1000 + 90 +
// 24 = 1114, and z is the centre's less 96 plus 48. The front columns of the two armies are thus
// 180 apart.
void spawn_army(Runtime& runtime, const char* name, u8 player, i32 side, Centre centre, u64 units,
                BenchmarkCombatCohort* cohort) {
  Match& match = *runtime.match;
  const u16 type = army_type(runtime, name, player);
  for (u64 i = 0; i < units; ++i) {
    const i32 column = static_cast<i32>(i / rows), row = static_cast<i32>(i % rows);
    const FixedVec3 position =
        on_ground(match, centre.x + side * (half_gap + apart * column), centre.z - apart * 4 + apart * row);
    const u16 unit = spawn(match, player, type, position);
    if (!unit) throw std::runtime_error("combat benchmark could not place " + match_content(runtime).type_names[type]);
    // Recorded only once the unit exists, so a member's slot is not 0. The position is the
    // starting one, to which a replacement returns.
    if (cohort) cohort->members.push_back({player, type, unit, position});
  }
}

u16 spawn_actor(Runtime& runtime, u8 player, const char* name, i32 x, i32 z) {
  const u16 type = type_named(runtime, name);
  if (!type) throw std::runtime_error("busy combat lacks " + std::string{name});
  const u16 unit = spawn(*runtime.match, player, type, on_ground(*runtime.match, x, z));
  if (!unit) throw std::runtime_error("busy combat could not place " + std::string{name});
  return unit;
}

// Missiles, a works that builds and a transport at work, with every unit selected.
void spawn_busy_combat(Runtime& runtime, Centre centre) {
  Match& match = *runtime.match;
  const u8 local = match.world.local_player, opponent = opponent_of(match.world);
  for (i32 row = 0; row < 4; ++row) {
    spawn_actor(runtime, local, "ARMSAM", centre.x - 170, centre.z - 72 + 40 * row);
    spawn_actor(runtime, opponent, "CORMIST", centre.x + 170, centre.z - 72 + 40 * row);
  }
  const u16 works = spawn_actor(runtime, local, "ARMLAB", centre.x - 120, centre.z + 140);
  queue_factory_build(match, works, type_named(runtime, "ARMPW"), 4);
  const u16 transport = spawn_actor(runtime, local, "ARMATLAS", centre.x - 40, centre.z + 120);
  const u16 passenger = spawn_actor(runtime, local, "ARMPW", centre.x - 16, centre.z + 120);
  issue_load(match, transport, passenger, false);
  match.world.game_options |= game_option::selection_boxes;
  // Selecting comes after the spawning, since a unit made later could not be in the selection.
  sim::selection::select_all(*runtime.view, selection_hooks(runtime));
  adopt_selected_units(runtime);
}

BenchmarkCombatObservation observe(const World& world, u16 slot) {
  const Unit& unit = world.units[slot];
  return {unit.type_index, unit.player_id, unit.health};
}

// Type and player are compared as well as health, because a slot can pass to another unit once its
// member has fallen.
bool alive(const BenchmarkCombatMember& member, const BenchmarkCombatObservation& seen) {
  return seen.type == member.type && seen.player == member.player && seen.health > 0;
}

// True when the slot holds the member again.
bool put_back(Match& match, const BenchmarkCombatMember& member, BenchmarkCombatCohort& cohort) {
  // Only a unit that comes back in the member's own slot counts as a replacement. The recorded
  // slot therefore stays right without being rewritten, and attempts equal replacements plus
  // failures.
  ++cohort.replacement_attempts;
  const bool same_slot = spawn(match, member.player, member.type, member.position, member.unit) == member.unit;
  ++(same_slot ? cohort.replacements : cohort.replacement_failures);
  return same_slot;
}

// Searches the member list from the place after the attacker, wrapping at the end, and settles on
// the first living enemy even if the order is refused. With ten units a side, member 3 passes over
// 4 to 9 and tries 10, while member 13 passes over 14 to 19 and wraps round to 0.
void attack_next_enemy(Match& match, BenchmarkCombatCohort& cohort, const std::vector<BenchmarkCombatObservation>& seen,
                       std::size_t member) {
  const auto& members = cohort.members;
  for (std::size_t step = 1; step < members.size(); ++step) {
    const std::size_t other = (member + step) % members.size();
    if (members[other].player == members[member].player || !alive(members[other], seen[other])) continue;
    if (members[other].unit && issue_attack_command(match, members[member].unit, members[other].unit, false))
      ++cohort.normal_attack_orders;
    return;
  }
}

void count_population(const World& world, BenchmarkCombatCohort& cohort,
                      const std::vector<BenchmarkCombatObservation>& seen) {
  u32 live_cohort = 0, live_total = 0;
  for (std::size_t i = 0; i < seen.size(); ++i) live_cohort += alive(cohort.members[i], seen[i]);
  for (u32 i = 0; i < world.unit_count; ++i) live_total += world.units[i].type_index != 0 && world.units[i].health > 0;

  // The minima have to take over the first frame's counts, since their initial 0 would win every
  // later comparison. The maxima can grow from 0.
  const bool first = cohort.observed_frames++ == 0;
  cohort.minimum_live_cohort = first ? live_cohort : std::min(cohort.minimum_live_cohort, live_cohort);
  cohort.maximum_live_cohort = std::max(cohort.maximum_live_cohort, live_cohort);
  cohort.minimum_live_total = first ? live_total : std::min(cohort.minimum_live_total, live_total);
  cohort.maximum_live_total = std::max(cohort.maximum_live_total, live_total);
  const u32 tick = static_cast<u32>(world.game_tick);
  if (tick < cohort.next_census_tick) return;
  cohort.census.push_back({tick, live_cohort, live_total, cohort.replacements});
  // Counted from the tick of this census, not from fixed multiples: one taken at tick 47 makes the
  // next due at 77.
  cohort.next_census_tick = tick + census_ticks;
}

}  // namespace

void spawn_combat_armies(Runtime& runtime, u64 units, BenchmarkCombatCohort* cohort) {
  const World& world = runtime.match->world;
  const u8 local = world.local_player, opponent = opponent_of(world);
  const Unit* anchor = first_unit(world, local);
  if (!anchor) throw std::runtime_error("combat benchmark needs the local commander");
  // Keeps the centre away from the edges, so that the armies around it have ground to stand on. On
  // a side 4000 long, a commander at 100 gives 200 and one at 3950 gives 3800.
  const auto inside = [](i32 place, i32 length) {
    return place < fixed(border) ? border : std::min(whole(place), length - border);
  };
  // The world's size is counted in cells, two to a tile, hence the halving before the tile's side
  // is applied.
  const Centre centre{inside(anchor->x, world.width_cells / 2 * tile_side),
                      inside(anchor->z, world.height_cells / 2 * tile_side)};
  spawn_army(runtime, "ARMPW", local, -1, centre, units, cohort);
  spawn_army(runtime, "CORAK", opponent, 1, centre, units, cohort);
  if (runtime.options.busy_combat) spawn_busy_combat(runtime, centre);
  const MapSize visible = visible_map_size(runtime);
  // The camera's position is the view's upper left corner, so half the view is taken off to bring
  // the battle to the middle.
  set_camera(runtime, {centre.x - visible.width / 2, centre.z - visible.height / 2});
}

bool renew_benchmark_combat(Runtime& runtime, BenchmarkCombatCohort& cohort, bool order_all) {
  if (!runtime.match || runtime.state.screen != Screen::match)
    throw std::runtime_error("sustained combat needs its controlled match");
  Match& match = *runtime.match;
  std::vector<BenchmarkCombatObservation> seen(cohort.members.size());
  std::vector<std::size_t> ordered;
  for (std::size_t i = 0; i < seen.size(); ++i) {
    const BenchmarkCombatMember& member = cohort.members[i];
    // This has to come before observe, which indexes the units without a check of its own.
    if (member.unit >= match.world.unit_count)
      throw std::runtime_error("sustained combat cohort slot is outside its match");
    seen[i] = observe(match.world, member.unit);
    // When everyone is to be ordered, no slot is refilled or counted as reused in this call.
    if (order_all) {
      ordered.push_back(i);
    } else if (!seen[i].type) {
      // Only an empty slot is refilled. A fallen member whose type is still in its slot waits for
      // a later call.
      if (!put_back(match, member, cohort)) continue;
      // Observed again so that the returned unit counts as alive, both as a target and in the
      // census.
      seen[i] = observe(match.world, member.unit);
      ordered.push_back(i);
    } else if (seen[i].type != member.type || seen[i].player != member.player) {
      ++cohort.occupied_reuse_observations;
    }
  }
  // Orders wait until the loop above has read every slot, as a target may stand later in the list
  // than its attacker.
  for (const std::size_t member : ordered) attack_next_enemy(match, cohort, seen, member);
  count_population(match.world, cohort, seen);
  // The answer goes by whom the call picked for orders, not by whether an attack was accepted.
  return std::ranges::any_of(
      ordered, [&](std::size_t member) { return cohort.members[member].player == match.world.local_player; });
}

}  // namespace zq::app
