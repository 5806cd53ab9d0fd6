// Every order that a unit can be given, to a unit that can carry it out.
#include <algorithm>
#include <cmath>

#include "data/legacy-defs.h"
#include "data/mission-types.h"
#include "proving-ground/ground.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

namespace kinds = data::mission_types;

constexpr u32 second = 30;  // ticks
constexpr i32 near = 24;    // world units

u16 type(const char* name) { return small_game().type(name); }

u32 layer(Ground& ground, u16 unit) { return ground.unit(unit).state_flags & unit_state::layer_mask; }
bool whole(Ground& ground, u16 unit) { return ground.unit(unit).health_percent == 100; }

u16 first_of(Ground& ground, u8 player, const char* kind) {
  for (const zq::Unit& unit : ground->state.units) {
    const bool stands = unit.type_index == type(kind) && (unit.state_flags & unit_state::in_play);
    if (stands && unit.player_id == player && unit.build_remaining == 0) return unit.index;
  }
  return 0;
}

Spot to_the_side(Place& place, Spot from, i32 least, i32 most) {
  return Ground::away(from, place.between(least, most), place.between(0, 359));
}

// --- Going ---

Trial arrives(const char* kind, Land land = Land::flat) {
  return [=](Place& place) {
    Ground ground(land);
    const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 150, 350);
    const u16 unit = ground.add(0, kind, from);
    ground->issue_ground_move(unit, Ground::fixed(to), false);
    return ground.play_until([&] { return ground.distance(unit, to) < near; }, 40 * second);
  };
}

f64 goes_round_an_island(Place& place) {
  Ground ground(Land::island);
  const Spot from{place.between(100, 250), place.between(300, 700)},
      to{place.between(770, 920), place.between(300, 700)};
  const u16 ship = ground.add(0, place.between(0, 1) ? "ARMTSHIP" : "FXASUB", from);
  ground->issue_ground_move(ship, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(ship, to) < 2 * near; }, 60 * second);
}

f64 leaves_the_shore(Place& place) {
  Ground ground(Land::island);
  const i32 row = place.between(400, 600);
  const u16 ship = ground.add(0, place.between(0, 1) ? "ARMTSHIP" : "FXASUB", {384 - 32 - place.between(0, 40), row});
  const Spot to{place.between(100, 200), place.between(300, 700)};
  ground->issue_ground_move(ship, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(ship, to) < 2 * near; }, 40 * second);
}

void among_reefs(MatchSetup& setup) {
  static const formats::tnt::Map map = small_game().setup("hundred reefs").map;
  setup.map = map;
}

// From and to wherever a ship has room.
f64 sails_among_reefs(Place& place) {
  Ground ground(Land::sea, among_reefs);
  const char* const kind = place.between(0, 1) ? "ARMTSHIP" : "FXASUB";
  const auto somewhere = [&](Spot around, i32 away) {
    for (;;) {
      const Spot at{around.x + place.between(-away, away), around.z + place.between(-away, away)};
      const bool inside = at.x > 200 && at.z > 200 && at.x < 3900 && at.z < 3900;
      if (inside && ground->site_clear_for(type(kind), at.x / 16 - 2, at.z / 16 - 2, 0, 1, 0)) return at;
    }
  };
  const Spot from = somewhere({2000, 2000}, 1800), to = somewhere(from, 500);
  const u16 ship = ground.add(0, kind, from);
  ground->issue_ground_move(ship, Ground::fixed(to), false);
  return ground.play_until([&] { return ground.distance(ship, to) < 3 * near; }, 90 * second);
}

f64 goes_where_its_queue_leads(Place& place) {
  Ground ground;
  const u16 unit = ground.add(0, "ARMFAV", Ground::somewhere(place));
  std::vector<Spot> way;
  for (i32 i = 0; i < 3; ++i) {
    way.push_back(Ground::somewhere(place));
    ground->issue_ground_move(unit, Ground::fixed(way.back()), i > 0);
  }
  const auto comes_to = [&](Spot to) {
    return ground.play_until([&] { return ground.distance(unit, to) < near; }, 15 * second);
  };
  return std::ranges::all_of(way, comes_to);
}

// It comes by both ends, twice.
Trial patrols(const char* kind) {
  return [=](Place& place) {
    Ground ground;
    const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 200, 300);
    const u16 unit = ground.add(0, kind, from);
    ground->issue_patrol(unit, Ground::fixed(to), false);
    for (const Spot end : {to, from, to, from}) {
      if (!ground.play_until([&] { return ground.distance(unit, end) < 3 * near; }, 20 * second)) return 0;
    }
    return 1;
  };
}

f64 stops(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place);
  const u16 unit = ground.add(0, place.between(0, 1) ? "ARMFLASH" : "ARMPW", from);
  ground->issue_ground_move(unit, Ground::fixed(to_the_side(place, from, 300, 350)), false);
  ground.play(static_cast<u32>(place.between(30, 60)));
  ground->issue_stop(unit);
  ground.play(second);
  const Spot here = ground.spot(unit);
  ground.play(3 * second);
  return ground.distance(unit, here) < 2;
}

f64 holds_its_position(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 unit = ground.add(0, "ARMPW", at), enemy = ground.add(1, "CORCK", to_the_side(place, at, 220, 250));
  ground.calm(enemy);
  ground->issue_state_order(unit, kinds::standing_move_order, 0);
  ground.play(10 * second);
  return ground.distance(unit, at) < near;
}

f64 holds_its_fire(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 unit = ground.add(0, "ARMPW", at);
  ground.calm(ground.add(1, "CORCK", to_the_side(place, at, 60, 150)));
  ground->issue_state_order(unit, kinds::standing_fire_order, 0);
  ground.play(second);
  return !ground.fires_within(unit, 10 * second);
}

// --- Guarding ---

Trial guards(const char* guard, const char* guarded) {
  return [=](Place& place) {
    Ground ground;
    const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 300, 350);
    const u16 master = ground.add(0, guarded, from), unit = ground.add(0, guard, to_the_side(place, from, 50, 80));
    ground->issue_guard(unit, master, false);
    ground.play(2 * second);
    ground->issue_ground_move(master, Ground::fixed(to), false);
    ground.play_until([&] { return ground.distance(master, to) < near; }, 30 * second);
    ground.play(8 * second);
    return ground.distance(unit, ground.spot(master)) < (layer(ground, unit) == unit_state::in_air ? 750 : 160);
  };
}

f64 guard_defends(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 mason = ground.add(1, "CORCK", at), guard = ground.add(1, "CORAK", to_the_side(place, at, 50, 80));
  const u16 enemy = ground.add(0, "ARMPW", to_the_side(place, at, 150, 180));
  ground->issue_guard(guard, mason, false);
  ground.play(second);
  ground->issue_attack_command(enemy, mason, false);
  return ground.fires_within(guard, 10 * second);
}

// Six guards; it may take half as long again as alone.
f64 guards_keep_out_of_the_way(Place& place) {
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 300, 350);
  const auto time = [&](i32 guards) {
    Ground ground;
    const u16 marshal = ground.add(0, "ARMCOM", from);
    for (i32 i = 0; i < guards; ++i)
      ground->issue_guard(ground.add(0, "ARMPW", Ground::away(from, 60, i * 60)), marshal, false);
    ground.play(5 * second);
    const auto begin = ground->world.game_tick;
    ground->issue_ground_move(marshal, Ground::fixed(to), false);
    ground.play_until([&] { return ground.distance(marshal, to) < near; }, 60 * second);
    return static_cast<f64>(ground->world.game_tick - begin);
  };
  return time(6) <= 1.5 * time(0);
}

// --- Repairing, reclaiming and raising ---

Trial repairs(const char* builder, const char* patient) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place);
    const u16 unit = ground.add(0, patient, at), mender = ground.add(0, builder, to_the_side(place, at, 120, 250));
    ground.unit(unit).health /= 2;
    ground->issue_repair(mender, unit, false);
    return ground.play_until([&] { return whole(ground, unit); }, 90 * second);
  };
}

f64 patrols_and_repairs(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 unit = ground.add(0, "ARMFLASH", at), mender = ground.add(0, "FXAWRIT", to_the_side(place, at, 120, 150));
  ground.unit(unit).health /= 2;
  ground->issue_repair_patrol(mender, Ground::fixed(at), false);
  return ground.play_until([&] { return whole(ground, unit); }, 120 * second);
}

Trial reclaims_a_unit(const char* builder) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = Ground::somewhere(place);
    const u16 unit = ground.add(0, "ARMMEX", at), mender = ground.add(0, builder, to_the_side(place, at, 120, 250));
    ground->issue_reclaim(mender, unit, false);
    return ground.play_until([&] { return !ground.alive(unit); }, 90 * second);
  };
}

// Where a tank has been destroyed; none where nothing is left of it.
Spot leave_a_wreck(Ground& ground, Place& place) {
  const Spot at = Ground::somewhere(place);
  const u16 tank = ground.add(0, "ARMFLASH", at);
  ground.play(2);
  ground.unit(tank).death_cause = 7;
  ground.unit(tank).state_flags |= unit_state::dying;
  ground.play(2);
  return at;
}

Trial reclaims_a_wreck(const char* builder) {
  return [=](Place& place) {
    Ground ground;
    const Spot at = leave_a_wreck(ground, place);
    const u16 mender = ground.add(0, builder, to_the_side(place, at, 120, 250));
    if (!ground.feature_at(at)) return 0;
    ground->issue_feature_reclaim(mender, Ground::fixed(at), false);
    return ground.play_until([&] { return !ground.feature_at(at); }, 60 * second) ? 1 : 0;
  };
}

f64 raises_a_wreck(Place& place) {
  Ground ground;
  const Spot at = leave_a_wreck(ground, place);
  const u16 mender = ground.add(0, "FXAREVV", to_the_side(place, at, 120, 250));
  const FixedVec3 point = Ground::fixed(at);
  ground->issue_order(mender, kinds::resurrect, false, 0, &point, 0, 0);
  return ground.play_until([&] { return first_of(ground, 0, "ARMFLASH") != 0; }, 90 * second);
}

f64 captures(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 tank = ground.add(1, "FXCTANK", at), marshal = ground.add(0, "ARMCOM", to_the_side(place, at, 120, 250));
  ground.calm(tank);
  ground.calm(marshal);
  ground->issue_capture(marshal, tank, false);
  return ground.play_until([&] { return first_of(ground, 0, "FXCTANK") != 0; }, 90 * second);
}

// --- Building ---

Trial builds(const char* builder) {
  return [=](Place& place) {
    Ground ground;
    const Spot site = Ground::somewhere(place);
    const u16 unit = ground.add(0, builder, to_the_side(place, site, 120, 250));
    ground->issue_mobile_build(unit, type("ARMMEX"), Ground::fixed(site), false, 0);
    return ground.play_until([&] { return first_of(ground, 0, "ARMMEX") != 0; }, 90 * second);
  };
}

Trial helps_to_build(const char* helper) {
  return [=](Place& place) {
    Ground ground;
    const Spot site = Ground::somewhere(place);
    const u16 frame =
        ground->create({.player = 0, .type = type("ARMMEX"), .x = site.x * 65536, .y = 80 * 65536, .z = site.z * 65536})
            ->index;
    ground.unit(frame).state_flags |= unit_state::in_play;
    const u16 unit = ground.add(0, helper, to_the_side(place, site, 120, 250));
    ground->issue_help_build(unit, frame, false);
    return ground.play_until([&] { return ground.unit(frame).build_remaining == 0; }, 60 * second);
  };
}

// They go to and fro between the rally point and where they were built.
f64 rallies_on_patrol(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), to = Ground::away(at, 250, place.between(0, 359));
  const u16 works = ground.add(0, "ARMLAB", at);
  ground->issue_patrol(works, Ground::fixed(to), false);
  ground->queue_factory_build(works, type("ARMPW"), 1);
  const auto comes_to = [&](Spot end) {
    return ground.play_until(
        [&] {
          const u16 runner = first_of(ground, 0, "ARMPW");
          return runner != 0 && ground.distance(runner, end) < 120;
        },
        60 * second);
  };
  return comes_to(to) && comes_to(at) && comes_to(to);
}

// The units of a factory go where its rally point is.
f64 rallies(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), to = Ground::away(at, 250, place.between(0, 359));
  const u16 works = ground.add(0, "ARMLAB", at);
  ground->issue_ground_move(works, Ground::fixed(to), false);
  ground->queue_factory_build(works, type("ARMPW"), 1);
  return ground.play_until(
      [&] {
        const u16 runner = first_of(ground, 0, "ARMPW");
        return runner != 0 && ground.distance(runner, to) < near;
      },
      60 * second);
}

f64 makes_rounds(Place& place) {
  Ground ground;
  const u16 silo = ground.add(0, "FXASILO", Ground::somewhere(place));
  ground->issue_build_weapon(silo, 0, 1);
  return ground.play_until([&] { return ground.unit(silo).weapons[0].stockpile == 1; }, 300 * second);
}

// --- Carrying ---

Trial carries(const char* transport, const char* cargo, Land land = Land::flat) {
  return [=](Place& place) {
    Ground ground(land);
    const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 250, 300);
    const u16 unit = ground.add(0, cargo, from), porter = ground.add(0, transport, to_the_side(place, from, 100, 200));
    ground->issue_load(porter, unit, false);
    if (!ground.play_until([&] { return ground.unit(unit).carried_by != no_unit; }, 40 * second)) return 0;
    ground->issue_unload(porter, Ground::fixed(to), false);
    const auto there = [&] { return ground.unit(unit).carried_by == no_unit && ground.distance(unit, to) < 100; };
    return ground.play_until(there, 40 * second) ? 1 : 0;
  };
}

f64 lands_on_a_pad_for_repairs(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 pad = ground.add(0, "FXAPAD", at), fighter = ground.add(0, "FXAFIGH", to_the_side(place, at, 200, 300));
  ground.unit(fighter).health /= 2;
  ground.play(second);
  ground->issue_order(fighter, kinds::vtol_landing, false, pad, nullptr, 0, 0);
  return ground.play_until([&] { return whole(ground, fighter); }, 90 * second);
}

f64 lands(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 200, 300);
  const u16 fighter = ground.add(0, "FXAFIGH", from);
  ground->issue_ground_move(fighter, Ground::fixed(to), false);
  ground.play(5 * second);
  return ground.play_until([&] { return layer(ground, fighter) == unit_state::on_ground; }, 40 * second);
}

// --- Switches ---

f64 switches(Place& place) {
  Ground ground;
  const u16 tower = ground.add(0, "FXARADR", Ground::somewhere(place));
  const auto active = [&] { return (ground.unit(tower).activation & 1) != 0; };
  ground.play(2);
  if (!active()) return 0;
  ground->issue_order(tower, kinds::deactivate, false, 0, nullptr, 0, 0);
  if (!ground.play_until([&] { return !active(); }, second)) return 0;
  ground->issue_order(tower, kinds::activate, false, 0, nullptr, 0, 0);
  return ground.play_until(active, second);
}

f64 cloaks(Place& place) {
  Ground ground;
  const u16 marshal = ground.add(0, "ARMCOM", Ground::somewhere(place));
  ground.add(1, "CORMSTOR", {60, 60});  // without anybody else the match would be over
  const auto hidden = [&] { return (ground.unit(marshal).activation & activation_bit::cloaked) != 0; };
  ground->issue_cloak(marshal, true);
  if (!ground.play_until(hidden, 3 * second)) return 0;
  ground->issue_cloak(marshal, false);
  return ground.play_until([&] { return !hidden(); }, 3 * second);
}

f64 destroys_itself(Place& place) {
  Ground ground;
  const u16 tank = ground.add(0, "ARMFLASH", Ground::somewhere(place));
  ground->issue_order(tank, kinds::self_destruct, false, 0, nullptr, 0, 0);
  return ground.play_until([&] { return !ground.alive(tank); }, 15 * second);
}

// --- Orders of missions ---

f64 hunts_a_kind(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place);
  const u16 runner = ground.add(0, "ARMPW", at), mason = ground.add(1, "CORCK", to_the_side(place, at, 300, 350));
  ground.add(1, "CORMSTOR", to_the_side(place, at, 80, 120));
  ground.calm(mason);
  ground->issue_order(runner, kinds::attack_unit_type, false, 0, nullptr, type("CORCK"), 0);
  return ground.play_until([&] { return !ground.alive(mason); }, 60 * second);
}

f64 waits_for_an_attack(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 150, 200);
  const u16 unit = ground.add(0, "ARMWAR", from), enemy = ground.add(1, "CORAK", to_the_side(place, from, 300, 320));
  ground.calm(unit);
  ground.calm(enemy);
  ground->issue_order(unit, kinds::wait_for_attack, false, unit, nullptr, 0, 0);
  ground->issue_ground_move(unit, Ground::fixed(to), true);
  ground.play(5 * second);
  if (ground.distance(unit, from) > near) return 0;
  ground->issue_attack_command(enemy, unit, false);
  return ground.play_until([&] { return ground.distance(unit, to) < near; }, 40 * second);
}

// Whoever stands where the teleporter does comes to lie as far from its goal.
f64 teleports(Place& place) {
  Ground ground;
  const Spot at = Ground::somewhere(place), to = to_the_side(place, at, 200, 300);
  const u16 pad = ground.add(0, "FXAPAD", at), swift = ground.add(0, "FXAFIGH", at);
  const FixedVec3 point{to.x * 65536, ground.unit(pad).y, to.z * 65536};
  ground->issue_order(pad, kinds::teleport, false, 0, &point, 0, 0);
  ground.play(2);
  return ground.distance(swift, to) < near;
}

f64 shield_catches_a_great_rocket(Place& place) {
  Ground ground;
  const u16 silo = ground.add(0, "FXASILO", {140, 140 + place.between(0, 300)});
  const u16 works = ground.add(1, "FXCLAB", {860, 860 - place.between(0, 300)});
  const u16 shield = ground.add(1, "FXCSILO", {780, 860 - place.between(0, 300)});
  ground.unit(silo).weapons[0].stockpile = ground.unit(shield).weapons[0].stockpile = 1;
  const zq::Unit& target = ground.unit(works);
  ground->issue_attack_ground(silo, {target.x, target.y, target.z}, false);
  ground.play(100 * second);
  return ground.unit(silo).weapons[0].stockpile == 0 && ground.alive(works);
}

f64 waits_and_goes_on(Place& place) {
  Ground ground;
  const Spot from = Ground::somewhere(place), to = to_the_side(place, from, 150, 200);
  const u16 unit = ground.add(0, "ARMFAV", from);
  ground->issue_order(unit, kinds::wait, false, 0, nullptr, 5 * second, 0);
  ground->issue_ground_move(unit, Ground::fixed(to), true);
  ground.play(4 * second);
  if (ground.distance(unit, from) > near) return 0;
  return ground.play_until([&] { return ground.distance(unit, to) < near; }, 20 * second);
}

const Row rows[] = {
    {"A Marshal arrives", 1, arrives("ARMCOM")},
    {"A Tick arrives", 1, arrives("ARMFLEA")},
    {"An Anvil arrives", 1, arrives("ARMWAR")},
    {"A Mason arrives", 1, arrives("CORCK")},
    {"A Quiver arrives", 1, arrives("ARMSAM")},
    {"A Skimmer arrives", 1, arrives("FXAHOVR")},
    {"A Skimmer arrives at sea", 1, arrives("FXAHOVR", Land::sea)},
    {"A Barge arrives", 1, arrives("ARMTSHIP", Land::sea)},
    {"A Pike arrives", 1, arrives("FXASUB", Land::sea)},
    {"A Porter arrives", 1, arrives("ARMATLAS")},
    {"A Thunderhead arrives", 1, arrives("FXABOMB")},
    {"Ships go round an island", 1, goes_round_an_island},
    {"Ships leave the shore", 1, leaves_the_shore},
    {"Ships sail among a hundred reefs", 0.95, sails_among_reefs},
    {"A Dasher goes where its queue leads", 1, goes_where_its_queue_leads},
    {"A Runner patrols", 1, patrols("ARMPW")},
    {"A Swift patrols", 1, patrols("FXAFIGH")},
    {"A unit stops", 1, stops},
    {"A Runner holds its position", 1, holds_its_position},
    {"A Runner holds its fire", 1, holds_its_fire},

    {"A Runner guards a Marshal", 1, guards("ARMPW", "ARMCOM")},
    {"A Wright guards a Marshal", 1, guards("FXAWRIT", "ARMCOM")},
    {"A Swift guards a Quiver", 1, guards("FXAFIGH", "ARMSAM")},
    {"A guard defends a Mason", 1, guard_defends},
    {"Guards keep out of the way", 0.95, guards_keep_out_of_the_way},

    {"A Wright repairs an Ember", 1, repairs("FXAWRIT", "ARMFLASH")},
    {"A Wright repairs a works", 1, repairs("FXAWRIT", "ARMLAB")},
    {"A Swallow repairs an Ember", 1, repairs("FXACONA", "ARMFLASH")},
    {"A Wright repairs whom it finds on patrol", 1, patrols_and_repairs},
    {"A Wright reclaims a drill", 1, reclaims_a_unit("FXAWRIT")},
    {"A Swallow reclaims a drill", 1, reclaims_a_unit("FXACONA")},
    {"A Wright reclaims a wreck", 1, reclaims_a_wreck("FXAWRIT")},
    {"A Swallow reclaims a wreck", 1, reclaims_a_wreck("FXACONA")},
    {"A Mender raises a wreck", 1, raises_a_wreck},
    {"A Marshal captures a tank", 1, captures},

    {"A Marshal builds a drill", 1, builds("ARMCOM")},
    {"A Swallow builds a drill", 1, builds("FXACONA")},
    {"A Wright helps to build", 1, helps_to_build("FXAWRIT")},
    {"A Swallow helps to build", 1, helps_to_build("FXACONA")},
    {"What a works builds patrols as its rally point says", 1, rallies_on_patrol},
    {"What a works builds goes to its rally point", 1, rallies},
    {"A silo makes a round", 1, makes_rounds},

    {"A Porter carries an Ember", 1, carries("ARMATLAS", "ARMFLASH")},
    {"A Porter carries a Runner", 1, carries("ARMATLAS", "ARMPW")},
    {"A Swift is repaired on a pad", 1, lands_on_a_pad_for_repairs},
    {"A Swift lands when it has nothing to do", 1, lands},

    {"A Radar Tower is switched off and on", 1, switches},
    {"A Marshal cloaks", 1, cloaks},
    {"An Ember destroys itself", 1, destroys_itself},
    {"A Runner hunts one kind of unit", 1, hunts_a_kind},
    {"An Anvil waits for an attack", 1, waits_for_an_attack},
    {"A pad teleports who stands on it", 1, teleports},
    {"A Shield Silo catches a great rocket", 1, shield_catches_a_great_rocket},
    {"A Dasher waits and goes on", 1, waits_and_goes_on},
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Orders, ProvingGround, testing::ValuesIn(rows), row_name);

}  // namespace zq::test
