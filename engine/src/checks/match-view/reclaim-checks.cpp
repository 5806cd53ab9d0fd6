// Checks of reclaiming: the cursor that offers it, and the builder that does it on patrol.
#include <SDL3/SDL.h>

#include "app/match/match-clock.h"
#include "app/match/view/pointer/game-cursors.h"
#include "base/ascii.h"
#include "checks/match-view/match-view-checks.h"
#include "checks/match-view/view-check.h"
#include "sim/match-runtime/land/build-sites.h"

namespace zq::app {
namespace {

struct Spot {
  std::string name;
  FixedVec3 pointed;  // in the first plot of the feature, away from its middle
  FixedVec3 middle;
  bool reclaimable = false;
};

// Both points count from the feature's corner in whole units. With a footprint three plots wide,
// pointed lies half a plot in and middle one and a half. The predicate also decides whether the
// spot is reclaimable: everything but ore is.
Spot add_spot(const ViewCheck& check, const char* name, const FixedVec3& corner, bool (*fits)(const FeatureDef&)) {
  const FeatureDef& feature = check.add_feature(name, corner, fits);
  const i32 x = corner.x >> 16, z = corner.z >> 16;
  return {name, check.on_ground(x + plot_size / 2, z + plot_size / 2),
          check.on_ground(x + feature.footprint_x * plot_size / 2, z + feature.footprint_z * plot_size / 2),
          fits != is_ore};
}

// The camera moves first, because the pointer needs the canvas point of the new view. The cursor
// is then the one chosen for that pointer position.
bool offers_reclaiming(const ViewCheck& check, const Spot& spot) {
  check.point_at(check.look_at(spot.pointed));
  const auto* cursor = game_cursors(check.runtime).sequence;
  check.require(cursor, "found no cursor over the", spot.name);
  return base::same_letters(cursor->name, "cursorreclamate");
}

// For a unit that is not able, each spot must lack the cursor, the reclaimable ones too. For one
// that is, the cursor must appear over exactly the spots marked reclaimable.
void require_cursors(const ViewCheck& check, std::span<const Spot> spots, bool able, const std::string& who) {
  for (const Spot& spot : spots) {
    const bool wanted = able && spot.reclaimable;
    check.require(offers_reclaiming(check, spot) == wanted,
                  joined(who, wanted ? " shows no" : " shows the", " reclaim cursor over the ", spot.name));
  }
}

// What a unit has made counts for its player only with the next settlement.
f64 metal_earned(const ViewCheck& check, u16 builder) {
  // The settled total and the amount still waiting at the unit are added, so metal counts from the
  // tick in which it is made.
  return check.world().players[check.world().local_player].metal_produced_total +
         check.unit(builder).economy.metal.produced;
}

}  // namespace

void check_reclaim_cursor(Runtime& runtime) {
  const ViewCheck check{runtime, "reclaim cursor check"};
  check.start_skirmish();
  const u16 builder = check.commander(), walker = check.add_own("ARMPW", check.open_ground(120, 120));
  // The bare ground has no middle, which is harmless because the click loop skips spots that are
  // not reclaimable.
  const Spot spots[] = {add_spot(check, "rock", check.open_ground(150, 0), is_rock),
                        add_spot(check, "wreck", check.open_ground(-150, 0), is_wreck),
                        add_spot(check, "ore", check.open_ground(0, 150), is_ore),
                        {"bare ground", check.open_ground(0, -150), {}, false}};

  check.select_alone(walker);
  // The same spots are run three times: with a unit that must never show the cursor, with the
  // builder, and with the builder while the command is armed.
  require_cursors(check, spots, false, "a unit that cannot reclaim");
  check.select_alone(builder);
  require_cursors(check, spots, true, "a builder");
  check.arm("RECLAIM", OrderCommand::reclaim);
  require_cursors(check, spots, true, "a builder with RECLAIM armed");

  for (const Spot& spot : spots) {  // the first with the command armed
    if (!spot.reclaimable) continue;
    check.click_ground(spot.pointed);
    check.require_order_at(builder, kinds::reclaim, spot.middle, "a click on the " + spot.name);
    // Stricter than the check before it, which allows half a plot. The click went to a plot at the
    // corner, so a distance of exactly zero shows that the order was moved to the feature's
    // middle.
    check.require(ground_distance(check.orders(builder).front().point, spot.middle) == 0,
                  "the order does not aim at the middle of the", spot.name);
  }
  check.say("builders alone are offered the rock and the wreck, not ore or bare ground, and go to their middle");
}

void check_patrol_reclaim(Runtime& runtime) {
  constexpr i32 most_ticks = 3'000;
  constexpr f64 rounding = 0.01;
  const ViewCheck check{runtime, "patrol reclaim check"};
  check.start_skirmish();
  const u16 builder = check.commander();
  const FixedVec3 rock_place = check.open_ground(130, 60);
  const FeatureDef& rock = check.add_feature("rock", rock_place, is_rock);
  // Read after the rock is placed. The rock counts as standing for as long as the plot still holds
  // this same word.
  const u16 rock_word = feature_word_under(check.match(), rock_place);
  const FixedVec3 turn = check.open_ground(300, 0);
  check.select_alone(builder);
  check.arm("PATROL", OrderCommand::patrol);
  check.click_ground(turn);
  // For a builder the PATROL button must give repair_patrol, not the plain patrol that
  // match-orders-check.cpp expects of its walker.
  check.require_order_at(builder, kinds::repair_patrol, turn, "PATROL");

  Player& player = check.world().players[check.world().local_player];
  const auto rock_stands = [&] { return feature_word_under(check.match(), rock_place) == rock_word; };
  bool paid = false;
  // Steps one tick at a time, because the payment is looked for in the gain of a single tick. The
  // loop ends when the rock is gone or the ticks run out, and the checks after it tell which.
  for (i32 tick = 0; tick < most_ticks && rock_stands(); ++tick) {
    const f64 before = metal_earned(check, builder);
    player.metal = player.energy = 0;
    step_match_simulation(runtime);
    // The gain of one tick must cover the rock's whole metal, less a little for rounding: for a
    // rock of 12, a gain of 11.995 passes as 12.005. Once true, paid stays true.
    paid = paid || metal_earned(check, builder) - before + rounding >= rock.metal;
  }
  check.require(!rock_stands(), "the builder passed the rock by");
  check.require(paid, "nobody was paid for the rock");

  const auto at_the_turn = [&] { return ground_distance(check.position(builder), turn) < 3 * plot_size; };
  // Reaching the turn is not enough. The builder must also leave it again, as a unit that ended
  // its order there would stand still.
  check.require(check.ticks_until(most_ticks, at_the_turn) && check.ticks_until(most_ticks, std::not_fn(at_the_turn)),
                "the builder did not patrol on");
  check.say(joined("the builder reclaimed ", rock.name, " for ", rock.metal, " metal and patrolled on"));
}

}  // namespace zq::app
