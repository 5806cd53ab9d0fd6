// What aircraft do: whether they fly their runs, and come home afterwards.
#include <algorithm>
#include <array>
#include <vector>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "proving-ground/trials.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;

// How much of its time above the target it flies at more than half of its speed.
f64 bomber_flies_across(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 works = ground.add(1, "FXCLAB", at), bomber = ground.add(0, "FXABOMB", to_the_side(place, at, 300, 400));
  // Its health is put back after every ten ticks, so that bombs don't end the trial early and the
  // bomber has a reason to come round again.
  const i16 whole = ground.unit(works).health;
  issue_attack_command(*ground, bomber, works, false);
  i32 fast = 0, all = 0;
  for (u32 i = 0; i < 40 * second / 10; ++i) {
    const Spot before = ground.spot(bomber);
    ground.play(10);
    ground.unit(works).health = whole;
    // Only rounds that end within 150 units of the works count, so the way there and the wide
    // turns don't raise or lower the share.
    if (ground.distance(bomber, at) > 150) continue;
    ++all;
    // Forty units in ten ticks are four a tick, measured in a straight line from where the round
    // began, so a tight turn counts as slow.
    fast += ground.distance(bomber, before) > 40;
  }
  // A bomber that never comes near scores 0 instead of dividing by zero.
  return all == 0 ? 0 : static_cast<f64>(fast) / all;
}

// Two that nobody has told anything, and a store that they can see.
f64 idle_bombers_bomb_what_they_see(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), from = Ground::away(at, place.between(100, 200), place.between(0, 359));
  const u16 store = ground.add(1, "FXARADR", at);
  ground.add(0, "FXABOMB", from), ground.add(0, "FXABOMB", {from.x + 60, from.z});
  // The result becomes 1 or 0 as a score. No order is issued in this trial, so the bombers have to
  // pick the target by themselves.
  return ground.play_until([&] { return !ground.alive(store); }, 120 * second);
}

// Six that nobody has told anything, and two bombers over a works that they can see.
f64 idle_fighters_defend(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), from = Ground::away(at, place.between(250, 330), place.between(0, 359));
  const u16 works = ground.add(0, "FXCLAB", at);
  // They stand in two rows of three, 40 units apart: the fifth, with i = 4, is at 40, 40 from the
  // first.
  for (i32 i = 0; i < 6; ++i) ground.add(0, "FXAFIGH", {from.x + i % 3 * 40, from.z + i / 3 * 40});
  const Spot start = to_the_side(place, at, 350, 450);
  // The second bomber starts 60 units to the side of the first on which the works lies, so the two
  // don't start on one spot.
  for (const i32 x : {start.x, start.x < at.x ? start.x + 60 : start.x - 60}) {
    issue_attack_command(*ground, ground.add(1, "FXCBOMB", {x, start.z}), works, false);
  }
  // Only the loss of both bombers counts. What becomes of the works makes no difference.
  return ground.play_until([&] { return ground.all_of(1, "FXCBOMB").empty(); }, 90 * second);
}

// A Swift with a Runner's gun.
void with_gunships(MatchSetup& setup) {
  const u16 swift = small_game().type("FXAFIGH"), runner = small_game().type("ARMPW");
  // The weapon is held in two fields of the definition and once more in the record. All three are
  // copied together, so that they go on describing the same gun.
  setup.kinds[swift].definition.weapons[0] = setup.kinds[runner].definition.weapons[0];
  setup.kinds[swift].definition.weapon[0] = setup.kinds[runner].definition.weapon[0];
  setup.records[swift].weapon[0] = setup.records[runner].weapon[0];
}
void with_hovering_gunships(MatchSetup& setup) {
  with_gunships(setup);
  const u16 swift = small_game().type("FXAFIGH");
  // The flag, too, is set in both the definition and the record, to keep them in step.
  setup.kinds[swift].definition.unit_flags |= unit_flag_hover_attack;
  setup.records[swift].unit_flags |= unit_flag_hover_attack;
}
void with_gunships_that_hover_over_places(MatchSetup& setup) {
  with_hovering_gunships(setup);
  // This adds to the hovering set-up above, so it covers the gun, the hover flag and the rule for
  // attacks on the ground.
  setup.rules.air_gunships_hover_to_strafe = {.on = true, .attack_ground = true};
}

void with_slow_turns(MatchSetup& setup) { setup.records[type("FXABOMB")].turn_rate /= 4; }

Trial gunship_strafes_a_store(void (*change)(MatchSetup&)) {
  // The function pointer is captured by value, because the trial runs long after this call has
  // returned.
  return [=](Place& place) {
    Ground ground(Land::flat, change);
    const Spot at = Ground::somewhere(place);
    const u16 store = ground.add(1, "CORMSTOR", at);
    const u16 gunship = ground.add(0, "FXAFIGH", Ground::away(at, 300, place.between(0, 359)));
    issue_attack_command(*ground, gunship, store, false);
    // A tenth of the store's health is enough: the trial asks whether the gunship hits, not
    // whether it destroys.
    return ground.play_until([&] { return ground.unit(store).health_percent < 90; }, 60 * second);
  };
}

// It holds its fire, but for the store or the place that it is told to attack.
f64 fires_on_after_a_stun(Place& place) {
  Ground ground(Land::flat, with_gunships_that_hover_over_places);
  const Spot at = Ground::somewhere(place);
  const u16 store = ground.add(1, "CORMSTOR", at), gunship = ground.add(0, "FXAFIGH", to_the_side(place, at, 150, 350));
  ground.calm(gunship);
  // About half of the places test an attack on the store, the others one on the ground beneath it.
  // Both have to go on after the stun.
  if (place.between(0, 1)) {
    issue_attack_command(*ground, gunship, store, false);
  } else {
    issue_attack_ground(*ground, gunship, Ground::fixed(at), false);
  }
  // It has to have fired before the stun, as otherwise the shots afterwards wouldn't show that it
  // took up its attack again.
  if (!ground.fires_within(gunship, 60 * second)) return 0;
  paralyze(*ground, ground->slots[gunship], 2 * second);
  // Three seconds outlast the stun of two, so that the next wait begins when it is over.
  ground.play(3 * second);
  return ground.fires_within(gunship, 20 * second);
}

// It may meet an enemy on its way, or still reload at its first passes.
Trial fires_at_a_place_before_it_goes_on(const char* kind, void (*change)(MatchSetup&) = nullptr) {
  return [=](Place& place) {
    Ground ground(Land::flat, change);
    const Spot at = Ground::somewhere(place);
    const Spot from = to_the_side(place, at, 50, 350);
    const u16 plane = ground.add(0, kind, from);
    // The enemy store stands a third of the way from the start to the place: with from.x = 200 and
    // at.x = 500 it is at (500 + 400) / 3 = 300.
    ground.add(1, "CORMSTOR", {(at.x + 2 * from.x) / 3, (at.z + 2 * from.z) / 3});
    issue_attack_ground(*ground, plane, Ground::fixed(at), false);
    // The last argument puts the move behind the attack in the queue. With false it would take the
    // attack's place.
    issue_ground_move(*ground, plane, Ground::fixed({200, 200}), true);
    // In about half of the places the weapon can't fire for the first 400 ticks, so the plane has
    // to come round again instead of giving up after an empty pass.
    ground.unit(plane).weapons[0].reload_left = place.between(0, 1) == 1 ? 400 : 0;
    bool fired = false;
    for (u32 tick = 0; tick < 60 * second; ++tick) {
      // This is read before the tick is played, so that a shot is judged by the target that the
      // weapon had beforehand. A shot at the store on the way has no place as its target and
      // doesn't count.
      const bool at_place = ground.unit(plane).weapons[0].target_z != no_weapon_target;
      // fires_within plays the tick and so has to stand to the left of &&. The other way round, a
      // tick without a place as target would not be played at all.
      fired |= ground.fires_within(plane, 1) && at_place;
      const auto* const order = runtime_order(*ground, ground->unit_views[plane].queue.primary);
      // Once the move has become the current order, the attack is over, and what has happened
      // until then decides. A plane that never gets to its move fails, even if it has fired.
      if (order && order->kind == kinds::vtol_move) return fired;
    }
    return false;
  };
}

// The share of time in which each of four that were sent together has room for itself.
f64 bombers_keep_apart(Place& place) {
  constexpr f64 room = 32;
  Ground ground;
  const Spot at = Ground::somewhere(place), from = Ground::away(at, 400, place.between(0, 359));
  const u16 works = ground.add(1, "FXCLAB", at);
  const i16 whole = ground.unit(works).health;
  std::vector<u16> bombers;
  // They start in a square with sides of 60 units, which is more than the room asked for.
  for (i32 i = 0; i < 4; ++i) bombers.push_back(ground.add(0, "FXABOMB", {from.x + i % 2 * 60, from.z + i / 2 * 60}));
  for (const u16 bomber : bombers) issue_attack_command(*ground, bomber, works, false);
  i32 apart = 0, all = 0;
  for (u32 i = 0; i < 60 * second; i += 5) {
    ground.play(5);
    ground.unit(works).health = whole;
    for (std::size_t a = 0; a < bombers.size(); ++a) {
      // With b below a each pair is counted once: four bombers give six pairs in every sample, and
      // one bad pair costs a sixth of it.
      for (std::size_t b = 0; b < a; ++b) {
        ++all;
        apart += ground.distance(bombers[a], ground.spot(bombers[b])) >= room;
      }
    }
  }
  return static_cast<f64>(apart) / all;
}

// Two that meet on patrol and never tire. Who breaks away flies two legs.
f64 breaks_away(Place& place) {
  Ground ground;
  const i32 way = place.between(0, 359);
  // The two start 500 units apart on opposite sides of the middle, and each flies to where the
  // other began, so their ways cross.
  const Spot from = Ground::away({}, 250, way), to = Ground::away({}, 250, way + 180);
  const std::array swifts{ground.add(0, "FXAFIGH", from), ground.add(1, "FXAFIGH", to)};
  issue_patrol(*ground, swifts[0], Ground::fixed(to), false);
  issue_patrol(*ground, swifts[1], Ground::fixed(from), false);
  u32 evades = 0, legs = 0;
  const auto broke_away = [&] {
    for (const u16 swift : swifts) {
      // Health is set back at each check, so that the fight can't end with a kill before one of
      // them tires of it.
      ground.unit(swift).health = 260;
      const auto* const order = runtime_order(*ground, ground->unit_views[swift].queue.primary);
      if (!order || order->kind != kinds::vtol_evade) continue;
      ++evades;
      // The highest phase seen is kept. As the check below wants exactly 2, a phase of 3, once
      // seen, would fail the trial for good.
      legs = std::max<u32>(legs, order->phase);
    }
    // evades adds up over both Swifts and over the whole trial, so a brief moment of evading isn't
    // enough.
    return evades > second / 2 && legs == 2;
  };
  return ground.play_until(broke_away, 90 * second);
}

f64 shoot_each_other_down(Place& place) {
  Ground ground;
  std::vector<u16> swifts;
  const i32 way = place.between(0, 359);
  for (i32 i = 0; i < 6; ++i) {
    // Even numbers start on one side for player 0, odd ones opposite for player 1. Number 3, for
    // instance, starts at way + 180, shifted by 60, and heads for way + 360, so angles may go
    // beyond a full circle.
    const Spot from = Ground::away({}, 250, way + i % 2 * 180), to = Ground::away({}, 250, way + i % 2 * 180 + 180);
    swifts.push_back(ground.add(static_cast<u8>(i % 2), "FXAFIGH", {from.x + i / 2 * 60, from.z}));
    issue_patrol(*ground, swifts.back(), Ground::fixed(to), false);
  }
  ground.play(60 * second);
  const auto dead = std::ranges::count_if(swifts, [&](u16 swift) { return !ground.alive(swift); });
  // Three losses of six give the full score, and further ones add nothing: two give 0.67, five
  // still give 1.
  return std::min(1.0, static_cast<f64>(dead) / 3);
}

// A Swift flies wide circles round what it guards.
struct Escort {
  Escort(Place& place, const char* kind)
      : at(Ground::somewhere(place)),
        guarded(ground.add(0, kind, at)),
        swift(ground.add(0, "FXAFIGH", to_the_side(place, at, 60, 100))) {}
  // This is apart from the constructor so that a trial can add further units before any time
  // passes.
  void begin() {
    issue_guard(*ground, swift, guarded, false);
    ground.play(5 * second);
  }
  void lose_guarded() { issue_order(*ground, guarded, kinds::self_destruct, false, 0, nullptr, 1, 0); }
  bool follows(u8 kind, u16 target) {
    const auto* const order = runtime_order(*ground, ground->unit_views[swift].queue.primary);
    // Orders hold their target as a pointer into unit_views, so the address of the slot is
    // compared. A Swift without an order follows nobody.
    return order && order->kind == kind && order->target == &ground->unit_views[target];
  }

  // Members are built in this order, whatever the constructor's list says. The ground has to come
  // first, since units are added to it, and the spot before the two units that are placed by it.
  Ground ground;
  Spot at;
  u16 guarded, swift;
};

f64 defends_what_it_guards(Place& place) {
  Escort escort(place, "ARMLAB");
  escort.begin();
  Ground& ground = escort.ground;
  ground.play(5 * second);
  const u16 bomber = ground.add(1, "FXCBOMB", to_the_side(place, escort.at, 350, 420));
  issue_attack_command(*ground, bomber, escort.guarded, false);
  // The guarded building has to be hit first. Only then do the five seconds begin in which the
  // Swift has to turn against this very bomber.
  if (!ground.play_until([&] { return !ground.whole(escort.guarded); }, 60 * second)) return 0;
  return ground.play_until([&] { return escort.follows(kinds::air_to_air, bomber); }, 5 * second);
}

// Sooner or later, as its circles lead past him.
f64 finds_somebody_else_to_guard(Place& place) {
  Escort escort(place, "ARMSAM");
  // The second one is there before the first is lost, so that the Swift can find it from its
  // circles.
  const u16 next = escort.ground.add(0, "ARMSAM", to_the_side(place, escort.at, 80, 150));
  escort.begin();
  escort.lose_guarded();
  return escort.ground.play_until([&] { return escort.follows(kinds::vtol_follow, next); }, 25 * second);
}

Trial carries(const char* transport, const char* cargo, Land land = Land::flat) {
  return [=](Place& place) {
    Ground ground(land);
    const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 250, 300);
    const u16 unit = ground.add(0, cargo, from), porter = ground.add(0, transport, to_the_side(place, from, 100, 200));
    issue_load(*ground, porter, unit, false);
    // Loading has to succeed first: before it, the unit isn't carried either, and the check for
    // unloading would mistake that for having been put down.
    if (!ground.play_until([&] { return ground.unit(unit).carried_by != no_unit; }, 40 * second)) return 0;
    issue_unload(*ground, porter, Ground::fixed(to), false);
    const auto there = [&] { return ground.unit(unit).carried_by == no_unit && ground.distance(unit, to) < 100; };
    // The lambda's return type is deduced, so each return has to give the same type. This makes an
    // int, like the 0 above.
    return ground.play_until(there, 40 * second) ? 1 : 0;
  };
}

// Its passenger is on its way elsewhere. Nobody gives it another order between loading and unloading.
f64 carries_whom_it_meets(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 200, 280);
  const u16 runner = ground.add(0, "ARMPW", from),
            porter = ground.add(0, "ARMATLAS", to_the_side(place, from, 100, 200));
  issue_ground_move(*ground, runner, Ground::fixed(to_the_side(place, from, 250, 350)), false);
  issue_load(*ground, porter, runner, false);
  // The unloading is queued behind the loading. Without that it would replace the order to load.
  issue_unload(*ground, porter, Ground::fixed(to), true);
  bool aboard = false, buried = false;
  const auto done = [&] {
    const zq::Unit& unit = ground.unit(runner);
    const bool carried = unit.carried_by != no_unit;
    // Sixteen units of depth are tolerated: over ground at 100, a passenger at 84 passes and one
    // at 83 counts as buried. Once set, it stays set.
    buried |= carried && (unit.y >> 16) + 16 < ground->sample_terrain_height(unit.x, unit.z);
    aboard |= carried;
    // Not being carried is also how the trial begins, so it counts only after the Runner has been
    // aboard.
    return aboard && !carried;
  };
  return ground.play_until(done, 60 * second) && !buried && ground.distance(runner, to) < 100;
}

bool is_brought_to(Ground& ground, u16 pad, u16 cargo, u16 porter) {
  const auto rides = [&](u16 carrier) {
    return ground.play_until([&] { return ground.unit(cargo).carried_by == UnitRef{carrier}; }, 40 * second);
  };
  issue_load(*ground, porter, cargo, false);
  issue_order(*ground, porter, kinds::vtol_landing, true, pad, nullptr, 0, 0);
  // The pad is a carrier as well, so a delivered passenger names it in carried_by. The second wait
  // starts only after the first has succeeded, and each has 40 seconds of its own.
  return rides(porter) && rides(pad);
}

Trial leaves_the_pad(const char* cargo) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place), to = to_the_side(place, at, 200, 300);
    const u16 pad = ground.add(0, "FXAPAD", at), unit = ground.add(0, cargo, to_the_side(place, at, 100, 200)),
              porter = ground.add(0, "ARMATLAS", to_the_side(place, at, 100, 200));
    if (!is_brought_to(ground, pad, unit, porter)) return 0;
    // The passenger itself gets the order while the pad still carries it, so it has to get off by
    // its own means.
    issue_ground_move(*ground, unit, Ground::fixed(to), false);
    return ground.play_until([&] { return ground.distance(unit, to) < near; }, 40 * second) ? 1 : 0;
  };
}

// They take all of its places, and nobody repairs them.
f64 lands_on_a_pad_full_of_passengers(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 pad = ground.add(0, "FXAPAD", at), porter = ground.add(0, "ARMATLAS", to_the_side(place, at, 100, 200));
  for (const char* kind : {"ARMPW", "FXAFIGH"}) {
    const u16 cargo = ground.add(0, kind, to_the_side(place, at, 100, 200));
    ground.unit(cargo).health /= 2;
    // Each passenger is on the pad before the next is added, as the one Porter brings them in
    // turn.
    if (!is_brought_to(ground, pad, cargo, porter)) return 0;
  }
  // The fighter comes last, when both passengers are already in their places.
  const u16 fighter = ground.add(0, "FXAFIGH", to_the_side(place, at, 200, 300));
  ground.unit(fighter).health /= 2;
  issue_order(*ground, fighter, kinds::vtol_landing, false, pad, nullptr, 0, 0);
  return ground.play_until([&] { return ground.whole(fighter); }, 90 * second);
}

f64 lands_on_a_pad_for_repairs(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 pad = ground.add(0, "FXAPAD", at), fighter = ground.add(0, "FXAFIGH", to_the_side(place, at, 200, 300));
  // With half of its health it can't be whole before the pad has worked on it.
  ground.unit(fighter).health /= 2;
  ground.play(second);
  issue_order(*ground, fighter, kinds::vtol_landing, false, pad, nullptr, 0, 0);
  return ground.play_until([&] { return ground.whole(fighter); }, 90 * second);
}

f64 comes_back_to_its_new_owner(Place& place) {
  Ground ground;
  // The goal has a negative x, beyond the western edge at 0, and the same z as the start, so the
  // flight leads straight across that edge.
  const Spot from{place.between(50, 300), place.between(50, 950)}, beyond{place.between(-300, -50), from.z};
  const u16 given = ground.add(0, "FXAFIGH", from);
  issue_ground_move(*ground, given, Ground::fixed(beyond), false);
  if (!ground.play_until([&] { return ground.distance(given, beyond) < near; }, 60 * second)) return 0;
  transfer_unit(*ground, given, 1, nullptr);
  // After the transfer the Swift is looked up among the new owner's units, not by its old number.
  // A result of 0 means that there is none, and the trial fails.
  const u16 swift = ground.first_of(1, "FXAFIGH");
  return swift && ground.play_until([&] { return ground.spot(swift).x > 0; }, 40 * second);
}

f64 lands(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 200, 300);
  const u16 fighter = ground.add(0, "FXAFIGH", from);
  issue_ground_move(*ground, fighter, Ground::fixed(to), false);
  // These seconds pass unchecked, so that standing on the ground at the start isn't taken for a
  // landing.
  ground.play(5 * second);
  return ground.play_until([&] { return ground.layer(fighter) == unit_state::on_ground; }, 40 * second);
}

// Whoever stands where the teleporter does comes to lie as far from its goal.
f64 teleports(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), to = to_the_side(place, at, 200, 300);
  const u16 pad = ground.add(0, "FXAPAD", at), swift = ground.add(0, "FXAFIGH", at);
  // The goal is in fixed point with 65536 to a unit, and takes its height from the pad.
  const FixedVec3 point{to.x * 65536, ground.unit(pad).y, to.z * 65536};
  issue_order(*ground, pad, kinds::teleport, false, 0, &point, 0, 0);
  // Two ticks are far too few to fly 200 units, so arriving near the goal shows that the Swift was
  // teleported.
  ground.play(2);
  return ground.distance(swift, to) < near;
}

// Calls such as carries(...) only bind their arguments while the table is built. The Ground is
// made inside the trial, so each run begins with a fresh one.
const Row rows[] = {
    {"A Thunderhead flies across its target", 0.95, bomber_flies_across},
    {"Idle Thunderheads bomb what they see", 0.95, idle_bombers_bomb_what_they_see},
    {"Idle Swifts defend a works from bombers", 0.95, idle_fighters_defend},
    {"A gunship strafes a store", 1, gunship_strafes_a_store(with_gunships)},
    {"A gunship that hovers strafes a store", 1, gunship_strafes_a_store(with_hovering_gunships)},
    {"A gunship that hovers fires on after a stun", 1, fires_on_after_a_stun},
    {"A Thunderhead bombs a place before it goes on", 1, fires_at_a_place_before_it_goes_on("FXABOMB")},
    {"A Thunderhead that turns slowly bombs a place before it goes on", 1,
     fires_at_a_place_before_it_goes_on("FXABOMB", with_slow_turns)},
    {"A gunship strafes a place before it goes on", 1, fires_at_a_place_before_it_goes_on("FXAFIGH", with_gunships)},
    {"A gunship that hovers strafes a place before it goes on", 1,
     fires_at_a_place_before_it_goes_on("FXAFIGH", with_gunships_that_hover_over_places)},
    {"Thunderheads keep apart", 0.9, bombers_keep_apart},
    {"A Swift breaks away from a dogfight that leads nowhere", 0.95, breaks_away},
    {"Half of six Swifts are shot down in a minute", 0.95, shoot_each_other_down},
    {"A Porter arrives", 1, arrives("ARMATLAS")},
    {"A Thunderhead arrives", 1, arrives("FXABOMB")},
    {"A Swift patrols", 1, patrols("FXAFIGH")},
    {"A Swift guards a Quiver", 1, guards("FXAFIGH", "ARMSAM")},
    {"A Swift defends a works from a bomber", 0.95, defends_what_it_guards},
    {"A Swift finds somebody else to guard", 0.95, finds_somebody_else_to_guard},
    {"A Porter carries an Ember", 1, carries("ARMATLAS", "ARMFLASH")},
    {"A Porter carries a Runner", 1, carries("ARMATLAS", "ARMPW")},
    {"A Porter carries a Runner that it meets on its way", 1, carries_whom_it_meets},
    {"A Swift is repaired on a pad", 1, lands_on_a_pad_for_repairs},
    {"A Runner that a Porter has brought to a pad leaves it", 1, leaves_the_pad("ARMPW")},
    {"A Swift that a Porter has brought to a pad leaves it", 1, leaves_the_pad("FXAFIGH")},
    {"A Swift is repaired on a pad full of passengers", 1, lands_on_a_pad_full_of_passengers},
    {"A Swift that changes hands beyond the map's edge comes back", 1, comes_back_to_its_new_owner},
    {"A Swift lands when it has nothing to do", 1, lands},
    {"A pad teleports who stands on it", 1, teleports},
};

}  // namespace

// GoogleTest wants each name in a suite to be unique, so no two rows may lead to the same name.
INSTANTIATE_TEST_SUITE_P(Air, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
