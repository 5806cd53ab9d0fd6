// What builders, factories and transports do: how much of their work gets done.
#include <algorithm>
#include <string_view>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "proving-ground/ground.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"

namespace zq::test {
namespace {

// The share of them that are still at it when half of it stands.
f64 all_builders_build(Place& place) {
  Ground ground;
  const Spot site = Ground::somewhere(place);
  std::vector<u16> builders;
  for (i32 i = 0; i < 6; ++i) {
    // One builder in each sixth of the circle, at its own distance, so they arrive one after
    // another from different sides.
    builders.push_back(
        ground.add(0, "CORCK", Ground::away(site, place.between(150, 260), i * 60 + place.between(0, 20))));
  }
  // They all get the same order for the same site, so those who come later have to join the frame
  // that the first has begun.
  for (const u16 builder : builders)
    issue_mobile_build(*ground, builder, type("CORMEX"), Ground::fixed(site), false, 0);
  const auto half_built = [&] {
    // With false the list also holds those still being built; without it, further down, only
    // finished ones.
    const auto begun = ground.all_of(0, "CORMEX", false);
    // The value falls towards 0 as work is done, so the builders are counted when less than 0.3 is
    // left.
    return !begun.empty() && ground.unit(begun.front()).build_remaining < 0.3f;
  };
  if (!ground.play_until(half_built, 60 * second)) return 0;
  // Counted before the drill is finished, since afterwards the builders would be at rest for a
  // good reason.
  const auto building = std::ranges::count_if(builders, [&](u16 builder) { return !ground.at_rest(builder); });
  const bool done = ground.play_until([&] { return !ground.all_of(0, "CORMEX").empty(); }, 60 * second);
  // Five builders still at work give 0.83. A drill that is never finished gives 0, however many
  // were busy.
  return done ? static_cast<f64>(building) / 6 : 0;
}

// The default mission is held in two places, the kind's definition and its record, and both have
// to say the same.
void with_mines(MatchSetup& setup) {
  FixtureKind& mine = setup.kinds[type("FXATOWR")];
  mine.definition.default_mission = data::mission_types::standby_mine;
  setup.records[type("FXATOWR")].default_mission = data::mission_types::standby_mine;
}

f64 mine_explodes(Place& place) {
  Ground ground(Land::flat, with_mines);
  const Spot at = Ground::somewhere(place);
  const u16 mine = ground.add(0, "FXATOWR", at);
  const i32 way = place.between(0, 359);
  const u16 walker = ground.add(1, "CORAK", Ground::away(at, 300, way));
  // The goal lies straight across from the start, so the way leads over the mine. The walker is
  // not told to attack it.
  issue_ground_move(*ground, walker, Ground::fixed(Ground::away(at, 300, way + 180)), false);
  return ground.play_until([&] { return !ground.alive(mine); }, 20 * second);
}

void with_walls(MatchSetup& setup) {
  // Set in the setup, so the drill counts as a feature from the start of the match.
  for (const char* name : {"CORMEX"}) setup.records[type(name)].unit_flags |= unit_flag_is_feature;
}

f64 wall_becomes_a_feature(Place& place) {
  Ground ground(Land::flat, with_walls);
  const Spot site = Ground::somewhere(place);
  const u16 builder = ground.add(0, "CORCK", Ground::away(site, 100, place.between(0, 359)));
  issue_mobile_build(*ground, builder, type("CORMEX"), Ground::fixed(site), false, 0);
  // The frame has to be seen first. Without this the list would be empty from the beginning, and
  // the wait for it to empty would end before anything was built.
  if (!ground.play_until([&] { return !ground.all_of(0, "CORMEX", false).empty(); }, 20 * second)) return 0;
  ground.play_until([&] { return ground.all_of(0, "CORMEX", false).empty(); }, 60 * second);
  // An empty list alone could also mean that the frame was lost, so a feature has to lie on the
  // site. Words from 0xFFF0 up don't count as one.
  return ground.all_of(0, "CORMEX", false).empty() &&
         feature_word_under(*ground, Ground::fixed(site), nullptr, nullptr) < 0xFFF0;
}

// Their frame is gone when it is a wall, but nobody has taken it from them.
f64 helpers_finish_a_wall(Place& place) {
  Ground ground(Land::flat, with_walls);
  bool complaint = false;
  // The hook is a plain function with a user pointer, so the lambda can't capture anything and
  // gets at the flag through that pointer. A message may be null, which is checked before a
  // string_view is made from it. Once set, the flag stays set.
  ground->listeners->announcement_hook = {
      &complaint, [](void* user, sim::unit_spawn::Slot&, data::UnitAnnouncementCategory, const char* message) {
        *static_cast<bool*>(user) |= message && std::string_view{message}.starts_with("Construction term");
      }};
  const Spot site = Ground::somewhere(place);
  // Three different kinds work on one frame. Only one of them can do the last bit of work, and the
  // others find the frame gone.
  for (const char* kind : {"CORCK", "FXAWRIT", "FXACONA"}) {
    const u16 builder = ground.add(0, kind, to_the_side(place, site, 80, 120));
    issue_mobile_build(*ground, builder, type("CORMEX"), Ground::fixed(site), false, 0);
  }
  // Two more seconds are played after the wall stands, as a complaint would come only when the
  // helpers notice that their frame is gone.
  return ground.play_until([&] { return ground.feature_at(site); }, 60 * second) &&
         !ground.play_until([&] { return complaint; }, 2 * second);
}

void room_for_many(MatchSetup& setup) { setup.units_per_player = 250; }

// The share of the wanted units that drive off in so many ticks.
f64 share_built(Ground& ground, u16 works, const char* kind, u32 wanted, u32 limit) {
  queue_factory_build(*ground, works, type(kind), static_cast<i32>(wanted));
  for (u32 played = 0; played < limit && ground.all_of(0, kind).size() < wanted; played += 10) {
    ground.play(10);
    ground.hurry(0, kind);
  }
  return static_cast<f64>(ground.all_of(0, kind).size()) / wanted;
}

f64 works_goes_on(Place& place) {
  Ground ground(Land::flat, room_for_many);
  const u16 works = ground.add(0, "FXCLAB", Ground::somewhere(place));
  // Sixty units in 120 seconds leave two seconds for each, so a works that stops for long between
  // units falls short.
  return share_built(ground, works, "CORAK", 60, 120 * second);
}

// Players click beside the gate, on the works itself, or have all its units patrol from there.
f64 works_goes_on_with_a_rally_point(Place& place) {
  Ground ground(Land::flat, room_for_many);
  const Spot at = Ground::somewhere(place);
  const u16 works = ground.add(0, "ARMLAB", at);
  const i32 way = place.between(0, 2);
  // 180 degrees is the side of the gate, so this point lies where the new units come out.
  if (way == 0) issue_ground_move(*ground, works, Ground::fixed(Ground::away(at, place.between(55, 75), 180)), false);
  if (way == 1) issue_ground_move(*ground, works, Ground::fixed(at), false);
  if (way == 2) issue_patrol(*ground, works, Ground::fixed(to_the_side(place, at, 200, 300)), false);
  return share_built(ground, works, "ARMPW", 15, 200 * second);
}

// The only way out of the trees around it is too narrow for a Skimmer.
f64 works_leaves_out_who_is_shut_in(Place& place) {
  constexpr i32 half = 7;  // plots from the works to the trees
  Ground ground;
  // Multiples of 16, the size of a plot, so that the trees below fall into whole plots around the
  // works.
  const Spot at{place.between(28, 36) * 16, place.between(28, 36) * 16};
  const u16 works = ground.add(0, "FXAVEHW", at);
  // From -6 to 5, so the gap, which also takes the next plot, never touches a corner of the ring.
  const i32 gap = place.between(-half + 1, half - 2);
  for (i32 x = -half; x <= half; ++x) {
    for (i32 z = -half; z <= half; ++z) {
      const bool is_gap = z == half && (x == gap || x == gap + 1);
      // The larger of the two offsets is 7 only on the outermost ring, which has 56 plots. Two
      // stay open, so 54 get a tree.
      if (std::max(std::abs(x), std::abs(z)) == half && !is_gap)
        ground.put_feature("FXTree1", {at.x + x * 16, at.z + z * 16});
    }
  }
  // The Skimmers are queued first, so the works gets to the Embers only if it passes over them.
  queue_factory_build(*ground, works, type("FXAHOVR"), 2);
  const f64 built = share_built(ground, works, "ARMFLASH", 2, 60 * second);
  // Even a Skimmer that was merely begun spoils the score, as it could never leave.
  return ground.all_of(0, "FXAHOVR", false).empty() ? built : 0;
}

// Three stores before its gate leave a way that is too narrow for a Skimmer, until one of them is gone.
f64 works_leaves_out_who_is_shut_in_by_buildings(Place& place) {
  Ground ground;
  const Spot at{place.between(28, 36) * 16, place.between(28, 36) * 16};
  const u16 works = ground.add(0, "FXAVEHW", at);
  u16 store = 0;
  // The middle store comes last, so it is the one that store holds and that is taken away later.
  for (const i32 side : {-80, 80, 0}) store = ground.add(0, "ARMMSTOR", {at.x + side, at.z + 110});
  queue_factory_build(*ground, works, type("FXAHOVR"), 2);
  const f64 built = share_built(ground, works, "ARMFAV", 3, 60 * second);
  if (!ground.all_of(0, "FXAHOVR", false).empty()) return 0;
  kill_unit(*ground, store, sim::match_runtime::DeathKind::reclaimed);
  // Once the way is open, Skimmers have to be built as well. The lower share counts: 3 of 3 before
  // and 1 of 2 after give 0.5.
  return std::min(built, share_built(ground, works, "FXAHOVR", 2, 60 * second));
}

void guards_stay(MatchSetup& setup) {
  // A ground takes a single change function, so this one also raises the limit on units.
  room_for_many(setup);
  auto& rule = setup.rules.orders_con_patrol_guard_options;
  rule.guard_hook = true;
  std::ranges::fill(rule.guard, u8{0});
}

// Who has built it stands before its gate.
f64 works_goes_on_under_guard(Place& place) {
  Ground ground(Land::flat, guards_stay);
  const bool walkers = place.between(0, 1);
  const Spot at = Ground::somewhere(place);
  const u16 works = ground.add(0, walkers ? "ARMLAB" : "FXAVEHW", at);
  for (const i32 side : {-35, 0, 35}) {
    // Three guards at 145, 180 and 215 degrees, right where the new units come out, with the
    // Marshal in the middle.
    const u16 guard =
        ground.add(0, side == 0 ? "ARMCOM" : "FXAWRIT", Ground::away(at, place.between(75, 90), 180 + side));
    issue_order(*ground, guard, data::mission_types::follow_ground, false, works, nullptr, 0, 0);
  }
  return share_built(ground, works, walkers ? "ARMPW" : "FXAHOVR", 15, 200 * second);
}

// Ten fire at it when it gets its order, and are gone half a second later.
f64 works_begins_under_fire(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 works = ground.add(0, "ARMLAB", at);
  // Enough for the works to outlast ten attackers for up to four seconds, and still within the 16
  // bits of health.
  ground.unit(works).health = 30000;
  std::vector<u16> attackers;
  for (i32 way = 0; way < 360; way += 36) {
    attackers.push_back(ground.add(1, "ARMPW", Ground::away(at, place.between(90, 130), way)));
    issue_attack_command(*ground, attackers.back(), works, false);
  }
  // The attackers get two to four seconds to start firing, so the order reaches a works that is
  // already being hit.
  ground.play(static_cast<u32>(place.between(60, 120)));
  queue_factory_build(*ground, works, type("ARMPW"), 1);
  ground.play(second / 2);
  for (const u16 attacker : attackers) kill_unit(*ground, attacker, sim::match_runtime::DeathKind::reclaimed);
  // The attackers were of the same kind but belonged to player 1, so they can't be taken for the
  // unit that is built.
  return ground.play_until([&] { return ground.first_of(0, "ARMPW") != 0; }, 60 * second);
}

f64 captured_works_keeps_its_yard(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  // The Marshal comes from the side away from the gate, so it doesn't stand in the yard.
  const u16 works = ground.add(1, "FXCLAB", at),
            marshal = ground.add(0, "ARMCOM", Ground::away(at, 150, place.between(-90, 90)));
  issue_capture(*ground, marshal, works, false);
  if (!ground.play_until([&] { return !ground.all_of(0, "FXCLAB").empty(); }, 120 * second)) return 0;
  // Looked up again among the units of player 0, so the trial doesn't depend on the works keeping
  // its index when it changes hands.
  const u16 taken = ground.all_of(0, "FXCLAB").front();
  queue_factory_build(*ground, taken, type("CORAK"), 2);
  const zq::Unit& yard = ground.unit(taken);
  // The plots are checked only while the yard is open, the state in which they could be taken for
  // free ground.
  if (!ground.play_until([&] { return (yard.activation_extra & script_mark::yard_open) != 0; }, 10 * second)) return 0;
  // Tries a small tower on each of 36 plots, counted from the corner of the footprint. One that is
  // reported clear fails the trial, as somebody could then build in the yard.
  for (i32 z = 0; z < 6; ++z) {
    for (i32 x = 0; x < 6; ++x) {
      if (site_clear_for(*ground, type("FXATOWR"), yard.footprint_x + x, yard.footprint_z + z, 0, 1, 0)) return 0;
    }
  }
  return ground.play_until([&] { return ground.all_of(0, "CORAK").size() == 2; }, 90 * second);
}

// They go to and fro between the rally point and where they were built.
f64 rallies_on_patrol(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), to = Ground::away(at, 250, place.between(0, 359));
  const u16 works = ground.add(0, "ARMLAB", at);
  issue_patrol(*ground, works, Ground::fixed(to), false);
  queue_factory_build(*ground, works, type("ARMPW"), 1);
  const auto comes_to = [&](Spot end) {
    return ground.play_until(
        [&] {
          const u16 runner = ground.first_of(0, "ARMPW");
          // Index 0 means that the unit isn't there yet, so the first wait covers the building
          // too. The 120 are generous because the works itself stands at one of the ends.
          return runner != 0 && ground.distance(runner, end) < 120;
        },
        60 * second);
  };
  // Evaluated from left to right, each with its own minute. Coming to the rally point a second
  // time shows that the patrol goes on after its first round.
  return comes_to(to) && comes_to(at) && comes_to(to);
}

// The units of a factory go where its rally point is.
f64 rallies(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), to = Ground::away(at, 250, place.between(0, 359));
  const u16 works = ground.add(0, "ARMLAB", at);
  // Set before anything is queued, so the runner finds the rally point when it comes out.
  issue_ground_move(*ground, works, Ground::fixed(to), false);
  queue_factory_build(*ground, works, type("ARMPW"), 1);
  return ground.play_until(
      [&] {
        const u16 runner = ground.first_of(0, "ARMPW");
        return runner != 0 && ground.distance(runner, to) < near;
      },
      60 * second);
}

f64 makes_rounds(Place& place) {
  Ground ground;
  const u16 silo = ground.add(0, "FXASILO", Ground::somewhere(place));
  issue_build_weapon(*ground, silo, 0, 1);
  // The limit is five minutes, far more than elsewhere here, but the wait ends as soon as the
  // first weapon has its round.
  return ground.play_until([&] { return ground.unit(silo).weapons[0].stockpile == 1; }, 300 * second);
}

const Row rows[] = {
    {"Six Masons build one drill together", 0.95, all_builders_build},
    {"A mine explodes when a walker passes", 1, mine_explodes},
    {"A wall becomes a feature when it is built", 1, wall_becomes_a_feature},
    {"Those who finish a wall together hear no complaint", 1, helpers_finish_a_wall},
    {"A works without a rally point goes on", 0.95, works_goes_on},
    {"A works goes on wherever its rally point lies", 0.95, works_goes_on_with_a_rally_point},
    {"A works leaves out who can't get out of its wood", 1, works_leaves_out_who_is_shut_in},
    {"A works leaves out who can't get out between buildings", 1, works_leaves_out_who_is_shut_in_by_buildings},
    {"A works goes on while builders who stay near guard it", 0.95, works_goes_on_under_guard},
    {"A works that gets its order under fire builds", 1, works_begins_under_fire},
    {"A captured works keeps its yard free", 1, captured_works_keeps_its_yard},
    {"What a works builds patrols as its rally point says", 1, rallies_on_patrol},
    {"What a works builds goes to its rally point", 1, rallies},
    {"A silo makes a round", 1, makes_rounds},
};

}  // namespace

// Uses the same suite as the other tables. The prefix Work keeps these tests apart and lets them
// be run on their own.
INSTANTIATE_TEST_SUITE_P(Work, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
