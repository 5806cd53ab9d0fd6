/*
 * Lets the selected builder reclaim the nearest worthwhile feature and follows it until the
 * feature is gone or the builder stops trying. The beginning picks builder and feature, gives the
 * order and notes what the player has earned so far. Each tick then compares the earnings with
 * those of the tick before and looks whether the feature still stands. The end turns what was
 * noted into a printed line or a failure. ReclaimCheck carries all of this between the calls, so a
 * tick call belongs after every step of the match.
 */
#include "checks/headless/reclaim-check.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <limits>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/reclaim-point.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::app {
namespace {

[[noreturn]] void fail(const std::string& text) { throw std::runtime_error("reclaim check: " + text); }

// Looks at every plot of the map and keeps the closest feature that has a reclaim point and holds
// metal or energy. An empty name at the end means that none was found.
void choose_nearest_feature(Runtime& runtime, ReclaimCheck& check) {
  const World& world = runtime.match->world;
  const Unit& builder = world.units[check.builder];
  f64 nearest = std::numeric_limits<f64>::infinity();
  for (i32 plot = 0; plot < world.width_cells * world.height_cells; ++plot) {
    const u16 feature = world.plots[plot].feature;
    // Values from the definition count upwards name no definition and must not be used as an
    // index.
    if (feature >= world.feature_def_count) continue;
    const FeatureDef& definition = world.feature_defs[feature];
    // Plots are stored row by row. On a map 100 wide, plot 250 is column 50 of row 2, and both are
    // scaled by fixed_plot into a position.
    const auto point = feature_reclaim_point(
        runtime, {plot % world.width_cells * fixed_plot, 0, plot / world.width_cells * fixed_plot});
    if (!point || definition.metal + definition.energy <= 0) continue;
    const f64 distance = std::hypot(point->x - builder.x, point->z - builder.z);
    // At equal distance the one found first stays, so the choice depends only on the map and the
    // builder's place.
    if (distance >= nearest) continue;
    nearest = distance;
    check.feature = feature;
    check.point = *point;
    check.name = definition.name;
    check.metal = definition.metal;
    check.energy = definition.energy;
  }
  if (check.name.empty()) fail("the map has no feature that is worth reclaiming");
}

bool reclaims(const sim::match_runtime::Match& match, u16 builder) {
  std::array<sim::match_runtime::OrderRecordView, 8> orders;
  // The call answers how many records it filled, and only those are looked at; the array has room
  // for eight orders.
  const auto given = std::span{orders}.first(queue_records(match, builder, false, orders));
  return std::ranges::any_of(given, [](const auto& order) {
    return order.kind == data::mission_types::reclaim || order.kind == data::mission_types::vtol_reclaim;
  });
}

// What a unit has made counts for its player only with the next settlement.
void note_earnings(const World& world, ReclaimCheck& check) {
  // Adds what the player's total already holds and what the builder has produced, so a payment
  // shows before it reaches that total.
  const Unit& builder = world.units[check.builder];
  const Player& player = world.players[world.local_player];
  check.earned_metal = player.metal_produced_total + builder.economy.metal.produced;
  check.earned_energy = player.energy_produced_total + builder.economy.energy.produced;
}

}  // namespace

ReclaimCheck begin_reclaim_check(Runtime& runtime) {
  ReclaimCheck check;
  check.builder = pointer_state(runtime).primary_unit;
  // Index 0 stands for no unit.
  if (!check.builder) fail("no commander is selected");
  choose_nearest_feature(runtime, check);
  issue_feature_reclaim(*runtime.match, check.builder, check.point, false);
  // Noted after the order is given, as the base for the comparison in the first tick.
  note_earnings(runtime.match->world, check);
  return check;
}

void tick_reclaim_check(Runtime& runtime, ReclaimCheck& check) {
  if (check.gone_tick || check.given_up) return;
  const auto& match = *runtime.match;
  // Kept before note_earnings overwrites them with the values of this tick.
  const f64 metal = check.earned_metal, energy = check.earned_energy;
  note_earnings(match.world, check);
  constexpr f64 rounding = 0.01;
  // The whole yield has to arrive within one tick. For a feature of 40 metal a gain of 39.995
  // still counts, as it lacks less than the 0.01 allowed for rounding.
  if (check.earned_metal - metal + rounding >= check.metal && check.earned_energy - energy + rounding >= check.energy) {
    check.paid_tick = match.world.game_tick;
  }
  // Looked at after the payment, so a tick that both pays and removes the feature sets both ticks.
  // Another feature word at that point also means that the chosen one is gone.
  if (feature_word_under(match, check.point) != check.feature) {
    check.gone_tick = match.world.game_tick;
  } else if (!check.paid_tick && !reclaims(match, check.builder)) {
    check.given_up = true;
  }
}

// The three failures leave only the case in which both ticks are set, and the print below depends
// on that when it reads them.
void finish_reclaim_check(Runtime& runtime, const ReclaimCheck& check) {
  if (check.given_up) fail("the commander left " + check.name + " standing");
  if (check.gone_tick && !check.paid_tick) fail(check.name + " is gone, and nobody was paid for it");
  if (!check.gone_tick) {
    fail("no result, " + check.name + " still stands at tick " + std::to_string(runtime.match->world.game_tick) +
         "; give it more --match-ticks");
  }
  std::printf("reclaim check: %s gave %g metal and %g energy at tick %d and was gone at tick %d\n", check.name.c_str(),
              check.metal, check.energy, *check.paid_tick, *check.gone_tick);
}

}  // namespace zq::app
