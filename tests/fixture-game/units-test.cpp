// What every kind of unit is for: its builder builds it on the first map, and it does what its description says.
#include <gmock/gmock.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/measures.h"
#include "data/mission-types.h"
#include "formats/tdf.h"
#include "sim/match-runtime/combat/targeting.h"
#include "sim/match-runtime/land/build-sites.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/queues.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/rules/economy/unit-activation.h"
#include "sim/rules/effects/particles.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

constexpr u32 second = ticks_a_second;

struct Spot {
  i32 x, z;  // whole world units
  // Scales whole units to 16.16 fixed point, so x = 1024 becomes 67108864. Values must stay within
  // -32768 to 32767, or the product overflows.
  FixedVec3 point() const { return {x * 65536, 0, z * 65536}; }
};
constexpr Spot meadow{1024, 1100}, lake{3760, 272};

const std::string& build_lists() {
  static const std::string text = small_game().text("gamedata/sidedata.tdf");
  return text;
}

// Finds who builds a type. Under CANBUILD a block's name is the builder and its property values
// are what it offers; the first block that lists the type wins, even if others list it too. An
// empty answer covers both a type that no list holds and a text that fails to parse, and build()
// then sets the unit down directly.
std::string builder_of(std::string_view type) {
  formats::tdf::OwnedDocument document;
  if (!document.parse(build_lists())) return "";
  const formats::tdf::Block* lists = formats::tdf::find_child(&document.root, "CANBUILD");
  for (u32 i = 0; lists && i < lists->child_count; ++i) {
    for (u32 entry = 0; entry < lists->children[i]->property_count; ++entry) {
      if (lists->children[i]->properties[entry].value == type) return lists->children[i]->name;
    }
  }
  // Types that came later stand in lists of their own.
  formats::tdf::OwnedDocument later;
  if (!later.parse(small_game().text("download/fxlab.tdf"))) return "";
  for (u32 i = 0; i < later.root.child_count; ++i) {
    if (formats::tdf::find_text(later.root.children[i], "UNITNAME") == type) {
      return std::string(formats::tdf::find_text(later.root.children[i], "UNITMENU"));
    }
  }
  return "";
}

// The first map, with one kind of unit to be tried on it. Its players never run out of anything.
struct Trial : MatchFixture, private sim::unit_effects::Sink {
  Trial() : MatchFixture(first_map()) {
    effects.bind(*match);
    services.effects = &effects;
    add(1, "CORMSTOR", {3000, 3000});  // or the match would be over
  }
  // This body runs before the member and the base are destroyed, so the effects let go of the
  // match while both still exist.
  ~Trial() { effects.unbind(); }
  void effect(const sim::unit_effects::Event&) override {}
  static const MatchSetup& first_map() {
    static const MatchSetup setup = small_game().whole_setup("embar plateau");
    return setup;
  }
  static u16 type(std::string_view name) { return small_game().type(name); }
  const UnitDef& record(u16 type) { return match->world.unit_defs[type]; }

  void play(u32 ticks) {
    for (u32 i = 0; i < ticks; ++i) {
      for (auto& player : match->world.players) player.energy = player.metal = 1000;
      tick();
    }
  }
  // Tests the condition before each tick and once more after the last. Something already true
  // costs no tick, and something that comes true on the last tick still counts.
  bool until(const std::function<bool()>& done, u32 seconds) {
    for (u32 i = 0; i < seconds * second && !done(); ++i) play(1);
    return done();
  }

  // The free place for `type` that is nearest to `from`; for a drill, the richest within a walk.
  std::optional<Spot> place_for(u16 type, Spot from, i32 least = 0) {
    // Tries 80 by 80 cells of 16 units around the start, about 640 units each way. Without metal
    // to extract, worth is minus the distance, so the nearest place wins and the first one found
    // stays among equals. With nothing clear the result is empty.
    const UnitDef& unit = record(type);
    const i32 width = unit.footprint_x, depth = unit.footprint_z;
    std::optional<Spot> best;
    f64 most = -1e9;
    for (i32 row = from.z / 16 - 40; row < from.z / 16 + 40; ++row) {
      for (i32 column = from.x / 16 - 40; column < from.x / 16 + 40; ++column) {
        // The centre of the footprint, not its corner: a unit 2 cells wide at column 64 stands at
        // x = 64 * 16 + 2 * 8 = 1040.
        const Spot spot{column * 16 + width * 8, row * 16 + depth * 8};
        const f64 away = std::hypot(spot.x - from.x, spot.z - from.z);
        // A point of metal outweighs 1000 units of distance, more than the roughly 905 to a corner
        // of the searched square, so a cell that is a whole point richer wins wherever it lies.
        const f64 worth = (unit.extracts_metal != 0 ? setup.metal[row * setup.map.width + column] * 1000.0 : 0) - away;
        // The site check comes last, so it runs just for places that would beat the best so far.
        if (away < least || worth <= most || !site_clear_for(*match, type, column, row, 0, 1, 0)) continue;
        most = worth, best = spot;
      }
    }
    return best;
  }
  // Sets a unit down at the nearest clear place that is at least `least` units away. When there is
  // none it records a failure and returns 0, the number that stands for no unit in these trials.
  u16 add(u8 player, std::string_view name, Spot near, i32 least = 0) {
    const auto place = place_for(type(name), near, least);
    const u16 unit = place ? MatchFixture::add(player, type(name), place->x, place->z) : u16{0};
    EXPECT_NE(unit, 0) << name << " finds no place near " << near.x << ", " << near.z;
    return unit;
  }
  Spot spot(u16 unit) { return {this->unit(unit).x >> 16, this->unit(unit).z >> 16}; }
  f64 distance(u16 unit, Spot to) { return std::hypot(spot(unit).x - to.x, spot(unit).z - to.z); }
  bool alive(u16 unit) { return this->unit(unit).type_index != 0; }
  // A unit that is gone counts as hurt, so a target killed by the first hit still passes.
  bool hurt(u16 unit) { return !alive(unit) || this->unit(unit).health_percent < 100; }

  // Returns the first completed unit of this type that player 0 owns. One that stood there
  // beforehand would count as well, so a trial must not set down the wanted type for player 0
  // before it waits for it.
  u16 finished(u16 type) {
    for (const zq::Unit& unit : match->state.units) {
      if (unit.type_index == type && unit.player_id == 0 && unit.build_remaining == 0) return unit.index;
    }
    return 0;
  }

  // 0 when its builder cannot make it in time.
  u16 build(std::string_view name) {
    const std::string builder = builder_of(name);
    if (builder.empty()) return add(0, name, meadow);  // a commander
    const u16 wanted = type(name), maker_type = type(builder);
    const bool swims = record(wanted).min_water_depth > 0;
    const u16 maker = add(0, builder, swims ? lake : meadow);
    // A maker with bmcode 0 stays put and works through a queue; others are sent to a site, at
    // least 48 units off so that it keeps clear of the maker.
    if (record(maker_type).bmcode == 0) {
      queue_factory_build(*match, maker, wanted, 1);
    } else {
      const auto place = place_for(wanted, spot(maker), 48);
      if (!place) return 0;
      issue_mobile_build(*match, maker, wanted, place->point(), false, 0);
    }
    // The outcome of the wait is not needed: finished() gives 0 after a timeout, which the test
    // reports as not built.
    until([&] { return finished(wanted) != 0; }, 60);
    return finished(wanted);
  }

  sim::unit_effects::OfflineEffects effects{*this};  // scripts of ships take aboard and set down
};

using Work = std::function<bool(Trial&, u16 unit)>;

// --- What units do ---

Work fires_at(const char* target, i32 distance = 120) {
  // Captures by copy, as the work runs long after this call has returned. The target pointer stays
  // good because the table passes string literals.
  return [=](Trial& trial, u16 unit) {
    const u16 prey = trial.add(1, target, trial.spot(unit), distance);
    issue_attack_command(*trial, unit, prey, false);
    return trial.until([&] { return trial.hurt(prey); }, 20);
  };
}

bool stuns(Trial& trial, u16 tower) {
  // No order is given here: the tower has to pick the scout as its target by itself.
  const u16 scout = trial.add(1, "ARMFAV", trial.spot(tower), 120);
  return trial.until([&] { return (trial.unit(scout).activation & activation_bit::paralysed) != 0; }, 10);
}

bool blows_up(Trial& trial, u16 keg) {
  const u16 works = trial.add(1, "FXCLAB", trial.spot(keg), 200);
  issue_attack_command(*trial, keg, works, false);
  // Both must hold: a keg that dies without harm to the works fails, and so does one that harms
  // them and survives.
  return trial.until([&] { return !trial.alive(keg) && trial.hurt(works); }, 20);
}

// A ship from one bank of the lake to another.
bool carries(Trial& trial, u16 transport) {
  const Spot from = trial.spot(transport);
  const u16 walker = trial.add(0, "ARMPW", from);
  // The goal lies about 60 units farther from the start than the walker stands: a walker 30 units
  // off gets a goal 90 or more away. The closing test for less than 40 therefore cannot pass for a
  // walker that was never moved.
  const Spot to = *trial.place_for(Trial::type("ARMPW"), from, trial.distance(walker, from) + 60);
  issue_load(*trial, transport, walker, false);
  if (!trial.until([&] { return trial.unit(walker).carried_by != no_unit; }, 20)) return false;
  issue_unload(*trial, transport, to.point(), false);
  return trial.until([&] { return trial.unit(walker).carried_by == no_unit; }, 20) && trial.distance(walker, to) < 40;
}

Work builds(const char* name) {
  return [=](Trial& trial, u16 builder) {
    const u16 wanted = Trial::type(name);
    if (trial.record(trial.unit(builder).type_index).bmcode == 0) {
      queue_factory_build(*trial, builder, wanted, 1);
    } else {
      issue_mobile_build(*trial, builder, wanted, trial.place_for(wanted, trial.spot(builder), 48)->point(), false, 0);
    }
    return trial.until([&] { return trial.finished(wanted) != 0; }, 60);
  };
}

bool makes_energy(Trial& trial, u16 unit) {
  return trial.until([&] { return trial.unit(unit).economy.energy.last_produced > 0; }, 5);
}
bool makes_metal(Trial& trial, u16 unit) {
  // Metal has to exceed 0.5, not merely 0. Trial::place_for() helps by putting drills on the
  // richest ground in reach.
  return trial.until([&] { return trial.unit(unit).economy.metal.last_produced > 0.5; }, 5);
}
bool stores_metal(Trial& trial, u16) {
  return trial.until([&] { return trial->world.players[0].metal_storage >= 1000; }, 2);
}
bool stores_energy(Trial& trial, u16) {
  return trial.until([&] { return trial->world.players[0].energy_storage >= 3000; }, 2);
}

bool raises_wrecks_unseen(Trial& trial, u16 mender) {
  issue_cloak(*trial, mender, true);
  const bool unseen = trial.until([&] { return (trial.unit(mender).activation & activation_bit::cloaked) != 0; }, 5);
  const u16 tank = trial.add(1, "FXCTANK", trial.spot(mender), 100), runner = trial.add(0, "ARMPW", meadow);
  trial.unit(tank).health = 5;
  issue_attack_command(*trial, runner, tank, false);
  // Taken while the tank lives, as the order to raise it needs the place after the unit is gone.
  const FixedVec3 wreck = trial.spot(tank).point();
  trial.until([&] { return !trial.alive(tank); }, 20);
  issue_order(*trial, mender, data::mission_types::resurrect, false, 0, &wreck, 0, 0);
  // finished() looks at player 0, so the enemy's own tank cannot satisfy this: the raised one has
  // to have changed sides.
  return unseen && trial.until([&] { return trial.finished(Trial::type("FXCTANK")) != 0; }, 60);
}

bool repairs_aircraft(Trial& trial, u16) {
  const u16 fighter = trial.add(0, "FXAFIGH", meadow);
  // Nothing orders the fighter to the pad. It goes on patrol at half health and must be back at
  // 100 percent within 60 seconds.
  trial.unit(fighter).health /= 2;
  issue_patrol(*trial, fighter, Spot{meadow.x + 300, meadow.z}.point(), false);
  return trial.until([&] { return trial.unit(fighter).health_percent == 100; }, 60);
}

Work marks(u32 mark, const char* type, i32 distance) {
  return [=](Trial& trial, u16 unit) {
    const u16 other = trial.add(1, type, trial.spot(unit), distance);
    return trial.until([&] { return (trial.unit(other).state_flags & mark) != 0; }, 5);
  };
}

bool makes_and_fires_a_great_rocket(Trial& trial, u16 silo) {
  issue_build_weapon(*trial, silo, 0, 1);
  if (!trial.until([&] { return trial.unit(silo).weapons[0].stockpile != 0; }, 60)) return false;
  const u16 works = trial.add(1, "FXCLAB", trial.spot(silo), 600);
  issue_attack_ground(*trial, silo, trial.spot(works).point(), false);
  return trial.until([&] { return !trial.alive(works); }, 20);
}

bool stops_a_great_rocket(Trial& trial, u16 shield) {
  issue_build_weapon(*trial, shield, 0, 1);
  if (!trial.until([&] { return trial.unit(shield).weapons[0].stockpile != 0; }, 60)) return false;
  const u16 enemy = trial.add(1, "FXASILO", trial.spot(shield), 600);
  trial.unit(enemy).weapons[0].stockpile = 1;
  issue_attack_ground(*trial, enemy, trial.spot(shield).point(), false);
  // Waits for the launch. Without this step the projectile count could still be 0 from before the
  // shot, and the next wait would end at once with an unharmed shield.
  trial.until([&] { return trial.unit(enemy).weapons[0].stockpile == 0; }, 20);
  return trial.until([&] { return trial->world.projectile_count == 0; }, 30) && !trial.hurt(shield);
}

struct Row {
  const char* type;
  Work work;
};
// Pairs a kind of unit with the deed that proves its use. A unit type added to the game needs a
// row here, or EveryUnitIsInTheTable fails.
const Row rows[] = {
    {"ARMCOM", fires_at("CORAK")},
    {"CORCOM", fires_at("ARMPW")},
    {"ARMPW", fires_at("CORAK")},
    {"CORAK", fires_at("ARMPW")},
    {"ARMFLEA", fires_at("CORFAV")},
    {"ARMWAR", fires_at("FXCTOWR")},
    {"CORCK", builds("FXCTOWR")},
    {"FXAWRIT", builds("FXATOWR")},
    {"FXAREVV", raises_wrecks_unseen},
    {"FXABLOW", blows_up},
    {"ARMFAV", fires_at("CORAK")},
    {"CORFAV", fires_at("ARMPW")},
    {"ARMFLASH", fires_at("CORAK")},
    {"FXCTANK", fires_at("ARMPW")},
    {"ARMSAM", fires_at("FXCFIGH")},
    {"CORMIST", fires_at("FXAFIGH")},
    {"FXAHOVR", fires_at("CORAK")},
    {"FXCHOVR", fires_at("ARMPW")},
    {"ARMATLAS", carries},
    {"FXCLIFT", carries},
    {"FXAFIGH", fires_at("FXCBOMB")},
    {"FXCFIGH", fires_at("FXABOMB")},
    {"FXABOMB", fires_at("FXCLAB", 300)},
    {"FXCBOMB", fires_at("ARMLAB", 300)},
    {"FXACONA", builds("FXATOWR")},
    {"ARMTSHIP", carries},
    {"FXCSHIP", carries},
    {"FXASUB", fires_at("FXCSHIP")},
    {"FXCSUB", fires_at("ARMTSHIP")},
    {"ARMLAB", builds("ARMPW")},
    {"FXCLAB", builds("CORAK")},
    {"FXAVEHW", builds("ARMFLASH")},
    {"FXCVEHW", builds("FXCTANK")},
    {"FXAAIRW", builds("FXAFIGH")},
    {"FXCAIRW", builds("FXCFIGH")},
    {"FXAYARD", builds("FXASUB")},
    {"FXCYARD", builds("FXCSUB")},
    {"ARMSOLAR", makes_energy},
    {"CORSOLAR", makes_energy},
    {"ARMWIN", makes_energy},
    {"FXCWIN", makes_energy},
    {"ARMMEX", makes_metal},
    {"CORMEX", makes_metal},
    {"ARMMSTOR", stores_metal},
    {"CORMSTOR", stores_metal},
    {"FXAESTO", stores_energy},
    {"FXCESTO", stores_energy},
    {"FXASILO", makes_and_fires_a_great_rocket},
    {"FXCSILO", stops_a_great_rocket},
    {"FXARADR", marks(unit_state::on_radar, "CORAK", 700)},
    {"FXCRADR", marks(unit_state::on_radar, "ARMPW", 700)},
    {"FXASONR", marks(unit_state::on_sonar, "FXCSUB", 150)},
    {"FXCSONR", marks(unit_state::on_sonar, "FXASUB", 150)},
    {"FXAPAD", repairs_aircraft},
    {"FXCPAD", repairs_aircraft},
    {"FXATOWR", fires_at("CORAK")},
    {"FXCTOWR", stuns},
};
void PrintTo(const Row& row, std::ostream* out) { *out << row.type; }

class UnitsOfTheSmallGame : public testing::TestWithParam<Row> {};

}  // namespace

TEST_P(UnitsOfTheSmallGame, AreBuiltAndDoTheirWork) {
  Trial trial;
  // A result of 0 stops the test here, since the work would address a unit that does not exist.
  const u16 unit = trial.build(GetParam().type);
  ASSERT_NE(unit, 0) << "not built";
  EXPECT_TRUE(GetParam().work(trial, unit));
}

// The type name becomes the last part of the test name, so one unit can be run by filter.
// GoogleTest wants these names unique and made of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(, UnitsOfTheSmallGame, testing::ValuesIn(rows),
                         [](const auto& row) { return std::string(row.param.type); });

TEST(SmallGame, EveryUnitIsInTheTable) {
  const auto& units = small_game().definitions.units;
  for (u32 i = 1; i < units.count; ++i) {
    const auto is_it = [&](const Row& row) { return small_game().type(row.type) == i; };
    EXPECT_TRUE(std::ranges::any_of(rows, is_it)) << units.records[i].unit_name;
  }
}

TEST(SmallGame, WhatGoesThroughWaterLeavesAWake) {
  for (const char* name : {"ARMTSHIP", "FXCSHIP", "FXASUB", "FXCSUB", "FXAHOVR", "FXCHOVR"}) {
    Trial trial;
    const u16 boat = trial.add(0, name, lake);
    const auto& wakes = trial->scenery->effects->wakes;
    trial.play(4 * second);
    EXPECT_EQ(wakes.live, 0u) << name << " at anchor";
    issue_ground_move(*trial, boat, Spot{lake.x - 160, lake.z + 60}.point(), false);
    EXPECT_TRUE(trial.until([&] { return wakes.live > 10; }, 5)) << name;
  }
}

TEST(SmallGame, IdleUnitsFireAtEveryKindOfEnemyBuilding) {
  std::vector<std::string> spared;
  const auto& units = small_game().definitions.units;
  for (u32 i = 1; i < units.count; ++i) {
    const UnitDef& building = units.records[i];
    if (building.bmcode != 0) continue;
    Trial trial;
    const bool floats = building.min_water_depth > 0;
    const u16 target = trial.add(1, building.unit_name, floats ? lake : meadow);
    // The attacker gets no order, so it must open fire by itself. Buildings that need water face a
    // hovercraft, as the other attacker is set down on land.
    trial.add(0, floats ? "FXAHOVR" : "ARMFLASH", trial.spot(target), 80);
    if (!trial.until([&] { return trial.hurt(target); }, 10)) spared.push_back(building.unit_name);
  }
  EXPECT_THAT(spared, testing::IsEmpty());
}

}  // namespace zq::test
