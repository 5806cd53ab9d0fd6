// Orders of builders: to repair, to take apart, to raise, to capture and to build.
#include <algorithm>
#include <utility>
#include <vector>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "proving-ground/trials.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;

// The names are kept as bare pointers until the trial is run, so they must be literals or live as
// long.
Trial repairs(const char* builder, const char* patient) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place);
    const u16 unit = ground.add(0, patient, at), mender = ground.add(0, builder, to_the_side(place, at, 120, 250));
    // A patient in full health would end the trial at its first check, before anybody had done
    // anything.
    ground.unit(unit).health /= 2;
    issue_repair(*ground, mender, unit, false);
    return ground.play_until([&] { return ground.whole(unit); }, 90 * second);
  };
}

f64 patrols_and_repairs(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 unit = ground.add(0, "ARMFLASH", at), mender = ground.add(0, "FXAWRIT", to_the_side(place, at, 120, 150));
  ground.unit(unit).health /= 2;
  // There is no order to repair here. The patrol only leads to where the damaged tank stands, and
  // the Wright has to take up the work by himself.
  issue_patrol(*ground, mender, Ground::fixed(at), false);
  return ground.play_until([&] { return ground.whole(unit); }, 120 * second);
}

// The share of six who are made whole without a break for somebody else.
f64 repairs_one_after_the_other(Place& place) {
  // The health is what was last seen of him, to notice when it changes. Once left is set it stays
  // set, even if he is made whole later on.
  struct Patient {
    u16 unit = 0;
    i32 health = 0;
    bool left = false;
  };
  Ground ground;
  const Spot at = Ground::somewhere(place);
  std::vector<Patient> patients;
  for (i32 i = 0; i < 6; ++i) {
    // One stands in each sixth of a circle, so that all are near the patrol's start but in
    // different directions.
    const u16 unit = ground.add(0, i % 2 ? "ARMFLASH" : "ARMPW", Ground::away(at, place.between(60, 140), i * 60));
    // The division yields the lowered health, so what is remembered is already the damaged state
    // and the damage itself does not look like treatment.
    patients.push_back({unit, ground.unit(unit).health /= 5});
  }
  const Spot end = Ground::away(at, 200, place.between(0, 359));
  issue_patrol(*ground, ground.add(0, "ARMCOM", at), Ground::fixed(end), false);
  // Points into the list of patients, which must not grow from here on.
  Patient* treated = nullptr;
  // This is more than a question: each call also brings the record up to date. So the loop goes
  // through all six before the answer is given, and the answer must not be sought earlier.
  const auto all_whole = [&] {
    for (Patient& patient : patients) {
      if (std::exchange(patient.health, ground.unit(patient.unit).health) == patient.health) continue;
      // Going on to somebody else counts against the former patient only if he is not whole by
      // then. Two whose health changes between the same two checks count as such a change too.
      if (treated && treated != &patient) treated->left |= !ground.whole(treated->unit);
      treated = &patient;
    }
    return std::ranges::all_of(patients, [&](const Patient& patient) { return ground.whole(patient.unit); });
  };
  // The result is not used, since the share is counted below even when time runs out. Five well
  // treated of six give 0.83.
  ground.play_until(all_whole, 240 * second);
  const auto well_treated = [&](const Patient& patient) { return !patient.left && ground.whole(patient.unit); };
  return static_cast<f64>(std::ranges::count_if(patients, well_treated)) / 6;
}

Trial reclaims_a_unit(const char* builder) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place);
    // The drill belongs to the same player as the builder, so no fight can be what removes it.
    const u16 unit = ground.add(0, "ARMMEX", at), mender = ground.add(0, builder, to_the_side(place, at, 120, 250));
    issue_reclaim(*ground, mender, unit, false);
    return ground.play_until([&] { return !ground.alive(unit); }, 90 * second);
  };
}

// No way leads from the island to a Hover out at sea, until that comes ashore.
f64 reclaims_who_comes_ashore(Place& place) {
  Ground ground(Land::island);
  const u16 hover = ground.add(1, "FXAHOVR", {place.between(700, 900), place.between(100, 900)});
  const u16 mender = ground.add(0, "FXAWRIT", Ground::somewhere(place));
  ground.calm(hover);
  // The order is given while the Hover is still out of reach. It has to outlast the 5 to 20
  // seconds of waiting, for it is not given again.
  issue_reclaim(*ground, mender, hover, false);
  ground.play(static_cast<u32>(place.between(5, 20)) * second);
  issue_ground_move(*ground, hover, Ground::fixed(Ground::somewhere(place)), false);
  return ground.play_until([&] { return !ground.alive(hover); }, 90 * second);
}

f64 defends_itself_while_no_way_leads_there(Place& place) {
  Ground ground(Land::island);
  const Spot at = Ground::somewhere(place);
  const u16 marshal = ground.add(0, "ARMCOM", at), hover = ground.add(1, "FXAHOVR", {place.between(750, 900), 500});
  ground.calm(hover);
  issue_reclaim(*ground, marshal, hover, false);
  // Time for him to find that no way leads there, so that the enemy meets him while his order is
  // waiting and not while he sets out.
  ground.play(10 * second);
  ground.calm(ground.add(1, "ARMFLASH", to_the_side(place, at, 60, 80)));
  // He has no order to attack and his reclaiming is not called off, so a shot shows that the
  // waiting order does not keep him from fighting.
  return ground.fires_within(marshal, 10 * second);
}

// Where a tank has been destroyed; none where nothing is left of it.
Spot leave_a_wreck(Ground& ground, Place& place) {
  const Spot at = Ground::somewhere(place);
  const u16 tank = ground.add(0, "ARMFLASH", at);
  ground.play(2);
  ground.unit(tank).death_cause = 7;
  // The tank is marked as dying instead of being shot, so no enemy and no stray damage come into
  // the trial. The ticks that follow carry out its death, and callers look for the wreck at the
  // spot where it was placed.
  ground.unit(tank).state_flags |= unit_state::dying;
  ground.play(2);
  return at;
}

Trial reclaims_a_wreck(const char* builder) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = leave_a_wreck(ground, place);
    const u16 mender = ground.add(0, builder, to_the_side(place, at, 120, 250));
    // The trial ends well when nothing lies at the spot. If the tank left no wreck, that would be
    // true at once, so this case counts as a failure.
    if (!ground.feature_at(at)) return 0;
    issue_feature_reclaim(*ground, mender, Ground::fixed(at), false);
    // Written as numbers because the lambda's return type is deduced: both of its returns must
    // have the same type, here int.
    return ground.play_until([&] { return !ground.feature_at(at); }, 60 * second) ? 1 : 0;
  };
}

// An enemy comes just as he begins, so that he aims at him first.
f64 reclaims_when_disturbed(Place& place) {
  Ground ground;
  const Spot at = leave_a_wreck(ground, place);
  const u16 marshal = ground.add(0, "ARMCOM", to_the_side(place, at, 120, 250));
  issue_feature_reclaim(*ground, marshal, Ground::fixed(at), false);
  // Reads the running order directly, so it may be asked only after one has been given.
  const auto begins = [&] { return ground->unit_views[marshal].queue.primary->phase == 2; };
  if (!ground.play_until(begins, 30 * second)) return 0;
  // Measured from where he is now, not from where he was placed, because he has walked to the
  // wreck in the meantime.
  const u16 enemy = ground.add(1, "CORAK", to_the_side(place, ground.spot(marshal), 80, 150));
  // His first weapon is turned on the enemy by hand, so the disturbance does not depend on whether
  // he notices the enemy in time.
  sim::weapon_execution::aim_slot_at_unit(ground.unit(marshal), ground.unit(enemy), 0);
  return ground.play_until([&] { return !ground.feature_at(at); }, 60 * second);
}

f64 raises_a_wreck(Place& place) {
  Ground ground;
  const Spot at = leave_a_wreck(ground, place);
  const u16 mender = ground.add(0, "FXAREVV", to_the_side(place, at, 120, 250));
  const FixedVec3 point = Ground::fixed(at);
  issue_order(*ground, mender, kinds::resurrect, false, 0, &point, 0, 0);
  // The destroyed tank was of the same kind and player. This counts on its being gone already, so
  // that any Ember found now is the raised one.
  return ground.play_until([&] { return ground.first_of(0, "ARMFLASH") != 0; }, 90 * second);
}

// They stand so near to each other that nobody passes between them.
f64 raises_a_wreck_among_tanks(Place& place) {
  Ground ground;
  const Spot at = leave_a_wreck(ground, place);
  for (i32 i = 0; i < 25; ++i) {
    // Five rows of five, 44 units apart, around the wreck. Number 12 would stand at offset 0, 0,
    // on the wreck itself, and is left out.
    if (i != 12) ground.add(0, "ARMFLASH", {at.x + (i % 5 - 2) * 44, at.z + (i / 5 - 2) * 44});
  }
  const u16 mender = ground.add(0, "FXAREVV", to_the_side(place, at, 220, 280));
  ground.play(2 * second);
  const FixedVec3 point = Ground::fixed(at);
  issue_order(*ground, mender, kinds::resurrect, false, 0, &point, 0, 0);
  // The 24 who rest there and the raised one make 25.
  return ground.play_until([&] { return ground.all_of(0, "ARMFLASH").size() == 25; }, 120 * second);
}

f64 captures(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 tank = ground.add(1, "FXCTANK", at), marshal = ground.add(0, "ARMCOM", to_the_side(place, at, 120, 250));
  ground.calm(tank);
  ground.calm(marshal);
  issue_capture(*ground, marshal, tank, false);
  // Asked by kind and owner, so it does not matter whether a captured tank keeps its number.
  return ground.play_until([&] { return ground.first_of(0, "FXCTANK") != 0; }, 90 * second);
}

Trial builds(const char* builder) {
  return [=](Place& place) {
    Ground ground;
    const Spot site = Ground::somewhere(place);
    const u16 unit = ground.add(0, builder, to_the_side(place, site, 120, 250));
    issue_mobile_build(*ground, unit, type("ARMMEX"), Ground::fixed(site), false, 0);
    return ground.play_until([&] { return ground.first_of(0, "ARMMEX") != 0; }, 90 * second);
  };
}

// Its helper stands where it wants to build.
f64 builds_where_its_helper_stands(Place& place) {
  Ground ground;
  const Spot site = Ground::somewhere(place);
  const u16 builder = ground.add(0, "FXAWRIT", to_the_side(place, site, 60, 200));
  issue_guard(*ground, ground.add(0, "FXAWRIT", site), builder, false);
  // The condition is false at each check, so the full two seconds pass and the helper has taken up
  // its guard before the site is ordered.
  ground.play_until([] { return false; }, 2 * second);
  issue_mobile_build(*ground, builder, type("ARMSOLAR"), Ground::fixed(site), false, 0);
  return ground.play_until([&] { return ground.first_of(0, "ARMSOLAR") != 0; }, 60 * second);
}

// Somebody was sent onto the site before, and stands there idle.
f64 builds_where_somebody_stands(Place& place) {
  Ground ground;
  const Spot site = Ground::somewhere(place);
  // Two independent draws choose the builder, on the ground or in the air, and below who stands in
  // the way, so all four pairings occur.
  const u16 builder = ground.add(0, place.between(0, 1) ? "FXAWRIT" : "FXACONA", to_the_side(place, site, 60, 200));
  const u16 tank = ground.add(0, place.between(0, 1) ? "ARMFLASH" : "ARMPW", to_the_side(place, site, 100, 200));
  issue_ground_move(*ground, tank, Ground::fixed(site), false);
  // Long enough for the 100 to 200 units to the site. The build order must find somebody standing
  // there, not driving past.
  ground.play(10 * second);
  issue_mobile_build(*ground, builder, type("ARMSOLAR"), Ground::fixed(site), false, 0);
  return ground.play_until([&] { return ground.first_of(0, "ARMSOLAR") != 0; }, 60 * second);
}

// Nobody sends a computer's units away.
f64 builds_where_a_computers_army_patrols(Place& place) {
  Ground ground;
  const Spot site = Ground::somewhere(place);
  const u16 builder = ground.add(1, "FXAWRIT", to_the_side(place, site, 180, 250));
  for (i32 i = 0; i < 12; ++i) {
    // Two units share each of six lanes, from 45 units left of the site to 45 right of it, 18
    // apart. The two start on opposite sides and patrol across the site towards each other.
    const i32 x = site.x - 45 + i / 2 * 18, way = i % 2 ? 1 : -1;
    const u16 unit = ground.add(1, i % 3 ? "ARMFLASH" : "ARMPW", {x, site.z - way * place.between(90, 150)});
    issue_patrol(*ground, unit, Ground::fixed({x, site.z + way * 130}), false);
  }
  issue_mobile_build(*ground, builder, type("ARMSOLAR"), Ground::fixed(site), false, 0);
  return ground.play_until([&] { return ground.first_of(1, "ARMSOLAR") != 0; }, 120 * second);
}

// Near the middle of many who rest there. The builder stands some rows from it.
template <i32 rows, i32 least_apart>
f64 builds_in_a_crowd(Place& place) {
  constexpr i32 across = 7;
  Ground ground;
  const Spot middle = Ground::somewhere(place);
  // The least distance is a parameter because it decides how hard it is to get out. At most 48
  // units lie between neighbours.
  const i32 spacing = place.between(least_apart, 48);
  u16 builder = 0;
  for (i32 i = 0; i < across * across; ++i) {
    const Spot at{middle.x + (i % across - across / 2) * spacing, middle.z + (i / across - across / 2) * spacing};
    // Number 24 of the 49 is the exact middle. With rows as 3 it is number 27, in the same line
    // but in column 6, the last one: the edge of the crowd.
    const bool builds = i == across * across / 2 + rows;
    const u16 unit = ground.add(0, builds ? "FXAWRIT" : "ARMFLASH", at);
    if (builds) builder = unit;
  }
  const Spot site = to_the_side(place, middle, 60, 100);
  issue_mobile_build(*ground, builder, type("ARMSOLAR"), Ground::fixed(site), false, 0);
  return ground.play_until([&] { return ground.first_of(0, "ARMSOLAR") != 0; }, 90 * second);
}

// A ring of wheels is built from inside, whose gaps are too narrow for a Wright. Another may be idle beside him, guard
// him or build with him. The share of them who get away when all of it stands.
Trial gets_out_of_a_ring(i32 builders) {
  return [=](Place& place) {
    Ground ground;
    // At least two more rows than builders, so that each builder has an inner row for himself even
    // in the smallest ring.
    const i32 columns = place.between(3, 5), rows = place.between(builders + 2, 5), spacing = 16 * place.between(2, 3);
    // Rounded down to whole plots of 16 units, and the spacing is a multiple of 16 as well, so all
    // the wheels fit one grid and the gaps between them are equal.
    const Spot at = Ground::somewhere(place), corner{at.x / 16 * 16, at.z / 16 * 16};
    const Spot middle{corner.x + (columns - 1) * spacing / 2, corner.z + (rows - 1) * spacing / 2};
    std::vector<u16> inside;
    for (i32 i = 0; i < builders; ++i)
      inside.push_back(ground.add(0, "FXAWRIT", {middle.x, middle.z + 32 * i - 16 * (builders - 1)}));

    // With 0 the other stays idle, with 1 he guards the first, with 2 he builds every other wheel.
    // For a single builder the draw changes nothing.
    const i32 help = place.between(0, 2);
    if (builders > 1 && help == 1) issue_guard(*ground, inside[1], inside[0], false);
    u32 wheels = 0;
    for (i32 i = 0; i < columns * rows; ++i) {
      const i32 column = i % columns, row = i / columns;
      // Only the border is built. A ring of 3 by 3 leaves out one place and has 8 wheels, one of 5
      // columns by 4 rows leaves out 6 and has 14.
      if (column > 0 && column < columns - 1 && row > 0 && row < rows - 1) continue;
      const FixedVec3 site = Ground::fixed({corner.x + column * spacing, corner.z + row * spacing});
      const u16 builder = inside[builders > 1 && help == 2 ? wheels % 2 : 0];
      // The true differs from the other trials: the orders for the wheels have to line up behind
      // each other instead of replacing the one before.
      issue_mobile_build(*ground, builder, type("ARMWIN"), site, true, 0);
      ++wheels;
    }
    const auto all_stand = [&] {
      ground.hurry(0, "ARMWIN");
      return ground.all_of(0, "ARMWIN").size() == wheels;
    };
    // It must be 0.0, since the other return of this lambda is an f64 and a plain 0 would give a
    // second return type.
    if (!ground.play_until(all_stand, 180 * second)) return 0.0;

    // On the other half of the map, 350 units past its middle, so nobody can be there without
    // having left the ring.
    const Spot away{at.x < map_middle ? map_middle + 350 : map_middle - 350, at.z};
    f64 out = 0;
    for (const u16 builder : inside) {
      // They are sent one after the other. The second gets his order only when the first has
      // arrived or his 60 seconds are over, and each success adds 1: one of two gives 0.5.
      issue_ground_move(*ground, builder, Ground::fixed(away), false);
      out += ground.play_until([&] { return ground.distance(builder, away) < 2 * near; }, 60 * second);
    }
    return out / builders;
  };
}

Trial helps_to_build(const char* helper) {
  return [=](Place& place) {
    Ground ground;
    const Spot site = Ground::somewhere(place);
    // Made with create and not with add, as it has to begin unfinished: a frame with nothing left
    // to build would end the trial at once. The place is in fixed point, 65536 to a unit.
    const u16 frame =
        ground->create({.player = 0, .type = type("ARMMEX"), .place = {site.x * 65536, 80 * 65536, site.z * 65536}})
            ->index;
    ground.unit(frame).state_flags |= unit_state::in_play;
    const u16 unit = ground.add(0, helper, to_the_side(place, site, 120, 250));
    issue_help_build(*ground, unit, frame, false);
    return ground.play_until([&] { return ground.unit(frame).build_remaining == 0; }, 60 * second);
  };
}

const Row rows[] = {
    {"A Wright repairs an Ember", 1, repairs("FXAWRIT", "ARMFLASH")},
    {"A Wright repairs a works", 1, repairs("FXAWRIT", "ARMLAB")},
    {"A Swallow repairs an Ember", 1, repairs("FXACONA", "ARMFLASH")},
    {"A Wright repairs whom it finds on patrol", 1, patrols_and_repairs},
    {"A Marshal on patrol finishes one repair before the next", 1, repairs_one_after_the_other},
    {"A Wright reclaims a drill", 1, reclaims_a_unit("FXAWRIT")},
    {"A Wright reclaims who comes ashore", 1, reclaims_who_comes_ashore},
    {"A Marshal defends itself while no way leads to whom it reclaims", 1, defends_itself_while_no_way_leads_there},
    {"A Swallow reclaims a drill", 1, reclaims_a_unit("FXACONA")},
    {"A Wright reclaims a wreck", 1, reclaims_a_wreck("FXAWRIT")},
    {"A Swallow reclaims a wreck", 1, reclaims_a_wreck("FXACONA")},
    {"A Marshal reclaims a wreck though an enemy comes", 0.95, reclaims_when_disturbed},
    {"A Mender raises a wreck", 1, raises_a_wreck},
    {"A Mender raises a wreck among tanks that rest", 1, raises_a_wreck_among_tanks},
    {"A Marshal captures a tank", 1, captures},
    {"A Marshal builds a drill", 1, builds("ARMCOM")},
    {"A Swallow builds a drill", 1, builds("FXACONA")},
    {"A Wright builds where its helper stands", 1, builds_where_its_helper_stands},
    {"A computer's Wright builds where its army patrols", 0.9, builds_where_a_computers_army_patrols},
    {"Who stands on a site makes room", 1, builds_where_somebody_stands},
    {"So does a crowd that rests there", 0.97, builds_in_a_crowd<0, 36>},
    {"So it does for who stands at its edge", 0.9, builds_in_a_crowd<3, 42>},
    {"Who builds a ring round himself gets out", 1, gets_out_of_a_ring(1)},
    {"So does another who is inside", 0.97, gets_out_of_a_ring(2)},
    {"A Wright helps to build", 1, helps_to_build("FXAWRIT")},
    {"A Swallow helps to build", 1, helps_to_build("FXACONA")},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Builders, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
