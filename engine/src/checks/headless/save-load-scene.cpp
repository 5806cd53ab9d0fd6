/*
 * Sets up a running match so that a save of it has many kinds of state to keep. One entry point
 * gives orders: it finds a unit of the local player, measures every place from that unit, and then
 * has units build, walk and carry. The other entry point scans the middle of the map and hands
 * each plot to a collector, which starts one kind of feature event per plot until it has had all
 * four. Both act on the live match and throw when something is lacking, by which time earlier
 * steps have already changed it.
 */
#include "checks/headless/save-load-scene.h"

#include <algorithm>
#include <stdexcept>
#include <string>

#include "app/core/runtime/runtime.h"
#include "base/measures.h"
#include "checks/hud/finished-structure.h"
#include "checks/match-units.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::app {
namespace {

namespace features = sim::feature_runtime;
using sim::match_runtime::Match;

constexpr i32 margin = 32;  // to the edge of the map

// Takes the first occupied slot that belongs to the local player and does not look at the unit's
// type. The scene therefore has to be built while the commander is still that player's first unit.
// The result refers into the match's own unit list and is not a copy.
const Unit& local_commander(const Match& match) {
  for (const Unit& unit : match.state.units) {
    if (unit.index && unit.type_index && unit.player_id == match.world.local_player) return unit;
  }
  throw std::runtime_error("saveload orders need the local commander");
}

class Scene {
 public:
  explicit Scene(Runtime& runtime) : runtime_(runtime), match_(*runtime.match), commander_(local_commander(match_)) {}

  void build() {
    // The lab goes up finished, so its three queued units can start at once, while the solar plant
    // is a job the commander still has to do.
    queue_factory_build(match_, on_a_site("ARMLAB", place_finished_structure), type("ARMPW"), 3);
    issue_mobile_build(match_, commander_.index, type("ARMSOLAR"), beside(0, -64), false, 0);
  }

  void walk() {
    // The three stand 24 apart in a row, 100 down from the commander, and each gets a different
    // kind of order.
    const u16 patrol = create("ARMPW", -24, 100), guard = create("ARMPW", 0, 100), runner = create("ARMPW", 24, 100);
    issue_patrol(match_, patrol, beside(0, 300), false);
    issue_guard(match_, guard, commander_.index, false);
    issue_ground_move(match_, runner, far_corner(), false);
  }

  void carry() {
    const u16 transport = create("ARMATLAS", -160, -120), passenger = create("ARMPW", -200, -120);
    issue_load(match_, transport, passenger, false);
    issue_unload(match_, transport, far_corner(), true);
    const u16 ship = on_a_site("ARMTSHIP", place_finished_structure_anywhere);
    // These three are linked to the ship directly, with no load order, so the scene has units
    // already carried as well as one still waiting to be picked up.
    for (const i32 across : {0, 24, 48}) set_carry_link(match_, create("ARMPW", across, -140), ship, -1, 0);
  }

 private:
  u16 type(const std::string& name) const {
    const u16 found = type_named(runtime_, name);
    // Type 0 stands for a name that was not found, so it must not reach the calls that spawn or
    // queue.
    if (!found) throw std::runtime_error("saveload orders lack " + name);
    return found;
  }

  // Takes whole map units and returns fixed point. Each axis is held at least 32 from both edges:
  // on a map 1024 wide, x = 0 becomes 32 and x = 1024 becomes 992. The lower bound is applied
  // last, so a map narrower than 64 gives 32. The terrain is sampled after the scaling, because it
  // is asked with fixed-point coordinates.
  FixedVec3 on_the_map(i32 x, i32 z) const {
    x = std::max(margin, std::min(x, match_.world.map_width - margin)) * whole;
    z = std::max(margin, std::min(z, match_.world.map_height - margin)) * whole;
    return {x, match_.sample_terrain_height(x, z) * whole, z};
  }
  FixedVec3 beside(i32 across, i32 down) const {
    return on_the_map(commander_.x / whole + across, commander_.z / whole + down);
  }
  FixedVec3 far_corner() const {
    // Picks the end of an axis in the half the commander is not in. On a map 2048 wide, a
    // commander at 500 gives 2048 and one at 1500 gives 0, which on_the_map then pulls in to 2016
    // and 32.
    const auto far_end = [](i32 place, i32 length) { return place / whole < length / 2 ? length : 0; };
    return on_the_map(far_end(commander_.x, match_.world.map_width), far_end(commander_.z, match_.world.map_height));
  }

  u16 create(const std::string& name, i32 across, i32 down) {
    const FixedVec3 place = beside(across, down);
    const auto* made = spawn_finished_unit(runtime_, type(name), place.x, place.z);
    if (!made) throw std::runtime_error("saveload orders could not place " + name);
    return made->index;
  }
  u16 on_a_site(const std::string& name, sim::unit_spawn::Slot* (*place)(Runtime&, u16 type, u16 beside)) {
    const auto* made = place(runtime_, type(name), commander_.index);
    if (!made) throw std::runtime_error("saveload orders found no site for " + name);
    return made->index;
  }

  Runtime& runtime_;
  Match& match_;
  const Unit& commander_;
};

// Each happens once, to the first feature that allows it.
struct FeatureEvents {
  World& world;
  features::FeatureHost host;
  bool burnt = false, killed = false, reclaimed = false, cleared = false;

  // A plot gets at most one event, tried in the order burn, die, reclaim, clear. If the first four
  // plots hold trees that allow all of them, the first burns, the second dies, the third is
  // reclaimed and the fourth is cleared. A feature that is no sprite can only be cleared.
  void offer(i32 column, i32 row) {
    using sim::feature_runtime::has_record;
    const u32 index = static_cast<u32>(row * world.width_cells + column);
    const MapPlot& plot = world.plots[index];
    // The bound check comes before the definition is read, as a plot's feature word need not be an
    // index into the definitions.
    if (plot.feature >= world.feature_def_count || (plot.flags & has_record)) return;
    const FeatureDef& def = world.feature_defs[plot.feature];
    const bool sprite = def.flags & feature_flag_sprite;
    if (!burnt && sprite && (def.flags & feature_flag_flamable) && def.seq_burn) {
      features::ignite_feature(world, host, column, row, false);
      burnt = true;
    } else if (!killed && sprite && def.seq_die) {
      features::start_feature_sequence(world, host, column, row, features::SequenceKind::dying);
      killed = true;
    } else if (!reclaimed && sprite && def.seq_reclamate) {
      features::start_feature_sequence(world, host, column, row, features::SequenceKind::reclaim);
      reclaimed = true;
    } else if (!cleared && !(def.flags & feature_flag_indestructible)) {
      // Keeps the call's answer, so a plot that could not be cleared leaves this event open for
      // the next one.
      cleared = features::clear_plot_feature(world, host, index, false);
    }
  }
};

}  // namespace

void give_saveload_orders(Runtime& runtime) {
  Scene scene{runtime};
  scene.build();
  scene.walk();
  scene.carry();
}

void give_saveload_feature_events(Runtime& runtime) {
  FeatureEvents events{runtime.match->world, feature_host(*runtime.match)};
  const i32 width = events.world.width_cells, height = events.world.height_cells;
  // Covers the middle half of each axis: with 100 rows, 25 to 74. The scan runs on after all four
  // events have happened, but offer then changes nothing.
  for (i32 row = height / 4; row < height - height / 4; ++row) {
    for (i32 column = width / 4; column < width - width / 4; ++column) events.offer(column, row);
  }
  if (events.burnt && events.killed && events.reclaimed && events.cleared) return;
  throw std::runtime_error("saveload features: the map lacks a feature to burn, kill, reclaim or clear");
}

}  // namespace zq::app
