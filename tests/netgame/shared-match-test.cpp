// Matches between machines: each simulates its own units, and all come to the same census.
#include <gmock/gmock.h>

#include <cmath>
#include <cstring>

#include "base/game-loop.h"
#include "linked-matches.h"
#include "netgame/match/inboxes.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/rules/effects/particles.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr u8 meteor = 2;

MatchSetup with_wrecks_and_meteors() {
  MatchSetup setup = flat_setup();
  FeatureDef& wreck = setup.features.emplace_back();
  std::strcpy(wreck.name, "wreck");
  wreck.footprint_x = wreck.footprint_z = 2;
  wreck.damage = 100;
  wreck.metal = 20;
  wreck.flags = feature_flag_reclaimable;
  WeaponDef& stone = setup.weapons.emplace_back();
  std::strcpy(stone.name, "STONE");
  stone.weapon_id = meteor;
  stone.area_of_effect = 200;
  stone.edge_effectiveness = 1;
  stone.default_damage = 60;
  stone.flags = weapon_flag_meteor;
  return setup;
}

MatchSetup with_air_transports() {
  MatchSetup setup = flat_setup();
  auto& transport = setup.kinds[type_aircraft].definition;
  transport.ability_flags |= unit_ability_load;
  transport.transport_capacity = 1;
  transport.transport_size = 3;
  return setup;
}

void ally(LinkedMatches& all, u8 a, u8 b) {
  net_match_send_alliance(all[a].net, a, b, 1);
  net_match_send_alliance(all[b].net, b, a, 1);
  all.tick(2);
}

TEST(SharedMatch, ABattleEndsAlikeEverywhereWhateverTheWire) {
  const struct { u32 delay_ms, loss_percent; } wires[] = {{0, 0}, {150, 0}, {150, 30}};
  for (const auto& wire : wires) {
    SCOPED_TRACE(testing::Message() << wire.delay_ms << " ms, " << wire.loss_percent << " percent");
    LinkedMatches all{3};
    all.delay_ms = wire.delay_ms;
    all.loss_percent = wire.loss_percent;
    for (u8 machine = 0; machine < 3; ++machine) {
      for (i32 i = 0; i < 8; ++i) {
        const u16 unit = all.add(machine, i < 6 ? type_tank : type_aircraft, 100 + 400 * machine, 100 + 60 * i);
        issue_patrol(*all[machine].game, unit, point_at(500, 500), false);
      }
      const u16 factory = all.add(machine, type_factory, 150 + 350 * machine, 720);
      issue_building_build(*all[machine].game, factory, type_tank, 5, false);
    }
    for (int round = 0; round < 5; ++round) {
      all.tick(200);
      ASSERT_EQ(all.disagreement(), "") << "round " << round;
    }
    const World& world = all[0].game->world;
    EXPECT_GE(world.players[0].kills + world.players[1].kills + world.players[2].kills, 8);
    EXPECT_GT(world.players[1].units_created, 9u);
  }
}

TEST(SharedMatch, AMirrorKeepsUpBetweenItsStates) {
  LinkedMatches all{2, ridge_setup()};
  const u16 tank = all.add(0, type_tank, 100, 100);
  issue_ground_move(*all[0].game, tank, point_at(900, 100), false);
  i32 farthest = 0;
  for (int tick = 0; tick < 600; ++tick) {
    all.tick();
    const Unit &real = all[0].game.unit(tank), &mirror = all[1].game.unit(tank);
    farthest = std::max({farthest, std::abs(real.x - mirror.x) >> 16, std::abs(real.z - mirror.z) >> 16});
  }
  EXPECT_GT(all[1].game.unit(tank).x >> 16, 600);
  EXPECT_LE(farthest, 24) << "twelve ticks of its way";
}

TEST(SharedMatch, HelpWithAnAllysFrameCountsAndIsPaidByTheHelper) {
  LinkedMatches all{2};
  all.delay_ms = 100;
  ally(all, 0, 1);
  const u16 frame = all.add(0, type_factory, 500, 500, false), helper = all.add(1, type_builder, 400, 500);
  all.add(1, type_factory, 200, 200);
  all.tick(10);
  all[1].game->world.players[1].metal = all[1].game->world.players[1].energy = 1000;
  issue_help_build(*all[1].game, helper, frame, false);
  ASSERT_TRUE(all.run_until([&] { return all[0].game.unit(frame).build_remaining == 0; }, 3000));
  EXPECT_TRUE(lives(all[0].game.unit(frame)));
  all.tick(60);
  EXPECT_EQ(all[0].game->world.players[0].metal_requested_total, 0);
  EXPECT_GT(all[1].game->world.players[1].metal_requested_total, 45);
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, ABuildersSprayIsSeenEverywhereAndEndsWithItsWork) {
  LinkedMatches all{3};
  all.delay_ms = 100;
  const u16 frame = all.add(0, type_factory, 500, 500, false), builder = all.add(0, type_builder, 400, 500);
  all.add(0, type_factory, 200, 200);
  all.tick(10);
  all[0].game->world.players[0].metal = all[0].game->world.players[0].energy = 1000;
  const auto drops = [&](u32 machine) { return all[machine].game->scenery->effects->nanos.live; };
  issue_help_build(*all[0].game, builder, frame, false);
  ASSERT_TRUE(all.run_until([&] { return drops(0) > 0; }, 1000));
  EXPECT_TRUE(all.run_until([&] { return drops(1) > 0 && drops(2) > 0; }, 15));
  const auto& drop = all[1].game->scenery->effects->nanos.items[0];
  EXPECT_NEAR(drop.destination.x >> 16, all[0].game.unit(frame).x >> 16, 24);
  EXPECT_NEAR(drop.destination.z >> 16, all[0].game.unit(frame).z >> 16, 24);
  issue_stop(*all[0].game, builder);
  all.tick(90);
  EXPECT_EQ(drops(0) + drops(1) + drops(2), 0u) << "machines repeat each other";
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, UnitsChangeHandsOnce) {
  LinkedMatches all{3};
  all.delay_ms = 100;
  const u16 gift = all.add(0, type_builder, 100, 100), prey = all.add(0, type_factory, 600, 600);
  const u16 thief = all.add(2, type_builder, 900, 900);
  all[0].game.unit(gift).health = 123;
  all.tick(10);
  transfer_unit(*all[0].game, gift, 1, nullptr);
  for (int twice = 0; twice < 2; ++twice)
    capture_unit(*all[2].game, all[2].game->slots[prey], all[2].game->slots[thief]);
  all.tick(30);
  EXPECT_EQ(all.disagreement(), "");
  const World& world = all[0].game->world;
  EXPECT_EQ(world.players[0].units_owned, 0);
  EXPECT_EQ(world.players[1].units_owned, 1);
  EXPECT_EQ(world.units[world.players[1].first_unit].health, 123);
  EXPECT_EQ(world.players[2].units_owned, 2);
}

TEST(SharedMatch, APassengerOfAnotherMachineRidesAndFallsWithItsCarrier) {
  LinkedMatches all{3, with_air_transports()};
  ally(all, 0, 1);
  const u16 carrier = all.add(0, type_aircraft, 100, 100), passenger = all.add(1, type_builder, 140, 100);
  all.tick(10);
  set_carry_link(*all[0].game, passenger, carrier, 0, 0);
  issue_patrol(*all[0].game, carrier, point_at(900, 100), false);
  all.tick(100);
  EXPECT_GT(all[1].game.unit(passenger).x >> 16, 300);
  EXPECT_EQ(all.disagreement(), "");
  apply_damage_event(*all[0].game, all[0].game->slots[carrier], nullptr, 1000, 1, 0);
  all.tick(10);
  EXPECT_FALSE(lives(all[2].game.unit(passenger)));
  EXPECT_EQ(all.disagreement(), "");
}

// In full flight over one who drives on: nobody is further from where the other sees him.
TEST(SharedMatch, TransportsLiftAndSetDownOthersUnitsWhateverTheWire) {
  const struct { u32 delay_ms, loss_percent; } wires[] = {{0, 0}, {300, 0}, {300, 50}};
  for (const auto& wire : wires) {
    SCOPED_TRACE(testing::Message() << wire.delay_ms << " ms, " << wire.loss_percent << " percent");
    MatchSetup setup = with_air_transports();
    for (WeaponDef& weapon : setup.weapons) weapon.default_damage = 0;  // the transport hunts its passenger
    LinkedMatches all{3, setup};
    all.delay_ms = wire.delay_ms;
    all.loss_percent = wire.loss_percent;
    const u16 transport = all.add(0, type_aircraft, 100, 100), passenger = all.add(1, type_tank, 500, 100);
    const auto ride_on = [&](u32 machine) { return all[machine].game.unit(passenger).carried_by; };
    const auto everywhere = [&](UnitRef carrier) {
      all.tick(60);
      return ride_on(0) == carrier && ride_on(1) == carrier && ride_on(2) == carrier;
    };
    issue_ground_move(*all[1].game, passenger, point_at(900, 900), false);
    issue_patrol(*all[0].game, transport, point_at(900, 300), false);
    const auto above = [&] {
      const Unit &carrier = all[0].game.unit(transport), &cargo = all[0].game.unit(passenger);
      return std::hypot((carrier.x - cargo.x) >> 16, (carrier.z - cargo.z) >> 16) < 48;
    };
    for (int ride = 0; ride < 5; ++ride) {
      ASSERT_TRUE(all.run_until(above, 3000));
      set_carry_link(*all[0].game, passenger, transport, 0, 0);
      EXPECT_TRUE(everywhere(UnitRef{transport}));
      set_carry_link(*all[0].game, passenger, 0, -1, 1);
      EXPECT_TRUE(everywhere(no_unit));
      issue_ground_move(*all[1].game, passenger, point_at(100 + 150 * ride, 900), false);
    }
    EXPECT_EQ(all.disagreement(), "");
  }
}

TEST(SharedMatch, ANewUnitHasNothingFromTheLastInItsSlot) {
  for (const bool end_is_heard : {false, true}) {
    LinkedMatches all{2, with_air_transports()};
    const u16 carrier = all.add(0, type_aircraft, 100, 100), slot = all.add(1, type_tank, 120, 100);
    all.tick(10);
    set_carry_link(*all[0].game, slot, carrier, 0, 0);
    all.tick(10);
    EXPECT_EQ(all[0].game.unit(slot).carried_by, UnitRef{carrier});
    if (end_is_heard) {  // and the next one has the same number, as after hundreds of others, or with a liar
      const net::Pose pose{point_at(500, 500)};
      for (const auto& record : {encode(net::UnitKilled{{slot, 1}, 1, 50, 1, 0, no_player, pose, 0}),
                                 encode(net::UnitCreated{{slot, 1}, net::name_id("TANK"), pose, 1, 0, 1})})
        EXPECT_TRUE(net_match_receive(all[0].net, 101, record));
    } else {
      all[0].deaf_to = static_cast<u8>(net::Kind::unit_killed);  // as when the connection breaks
      apply_damage_event(*all[1].game, all[1].game->slots[slot], nullptr, 1000, 1, 0);
      all.tick(30);
      ASSERT_EQ(all.add(1, type_tank, 500, 500), slot);
      EXPECT_EQ(all.disagreement(), "");
    }
    all.tick(10);
    EXPECT_EQ(all[0].game.unit(slot).carried_by, no_unit) << end_is_heard;
  }
}

// It has to stay right above him for a moment, though he is heard of only now and then.
TEST(SharedMatch, AnAirTransportTakesSomebodyElsesWalkerOnHisWay) {
  const struct { u32 delay_ms, loss_percent; } wires[] = {{0, 0}, {300, 0}, {300, 20}};
  for (const auto& wire : wires) {
    MatchSetup setup = small_game().setup("knoll");
    setup.map = flat_setup().map;
    LinkedMatches all{2, setup};
    all.delay_ms = wire.delay_ms;
    all.loss_percent = wire.loss_percent;
    const u16 transport = all.add(0, small_game().type("ARMATLAS"), 300, 100),
              walker = all.add(1, small_game().type("CORCK"), 100, 100);
    issue_patrol(*all[1].game, walker, point_at(900, 100), false);
    all.tick(30);
    issue_load(*all[0].game, transport, walker, false);
    const auto aboard = [&] { return all[1].game.unit(walker).carried_by == UnitRef{transport}; };
    EXPECT_TRUE(all.run_until(aboard, 300)) << wire.delay_ms << " ms, " << wire.loss_percent << " percent";
  }
}

// The first owns a transport and its cargo, the third would like to have them.
struct RealTransports : LinkedMatches {
  RealTransports() : LinkedMatches{3, with_real_transports()} {
    delay_ms = 100;
    tick(30);
  }

  static MatchSetup with_real_transports() {
    MatchSetup setup = small_game().setup("knoll");
    setup.map = flat_setup().map;
    return setup;
  }
  static u16 type(const char* name) { return small_game().type(name); }

  std::string carried(u16 unit) {  // by machine
    std::string all;
    for (auto& machine : machines) all += std::to_string(machine->game.unit(unit).carried_by.index) + ' ';
    return all;
  }
  bool loads(u16 carrier, u16 unit) {
    issue_load(*machines[0]->game, carrier, unit, false);
    return run_until([&] { return lie(), rides(unit, carrier); }, 600);
  }
  bool unloads(u16 carrier, u16 unit, i32 x, i32 z) {
    issue_unload(*machines[0]->game, carrier, point_at(x, z), false);
    if (!run_until([&] { return lie(), rides(unit, 0); }, 600)) return false;
    const Unit& there = machines[1]->game.unit(unit);
    return std::hypot((there.x >> 16) - x, (there.z >> 16) - z) < 48;
  }
  bool rides(u16 unit, u16 carrier) {
    return std::ranges::all_of(machines, [&](auto& one) {
      return one->stopped || one->deaf_to != 0 || one->game.unit(unit).carried_by.index == carrier;
    });
  }

  std::function<void()> lie = [] {};  // whenever somebody looks
  u16 transport = add(0, type("ARMATLAS"), 300, 300), cargo = add(0, type("FXAWRIT"), 390, 300),
      pad = add(0, type("FXAPAD"), 300, 180);
  u16 thirds = add(1, type("FXAWRIT"), 300, 380);
  u16 own = add(2, type("FXAWRIT"), 220, 300), far = add(2, type("FXAWRIT"), 900, 900),
      thief = add(2, type("ARMATLAS"), 220, 390), far_thief = add(2, type("ARMATLAS"), 900, 800);
};

TEST(SharedMatch, AfterALieAboutPassengersTheTransportLoadsFliesAndUnloads) {
  const struct {
    const char* what;
    u16 RealTransports::*unit, RealTransports::*carrier;
    bool on_board;  // is the transport's cargo meanwhile
  } lies[] = {
      {"its own onto another's", &RealTransports::own, &RealTransports::transport, false},
      {"its own, far away", &RealTransports::far, &RealTransports::transport, false},
      {"its own onto a full one", &RealTransports::own, &RealTransports::transport, true},
      {"a third's", &RealTransports::thirds, &RealTransports::transport, false},
      {"a third's onto a pad", &RealTransports::thirds, &RealTransports::pad, false},
      {"the cargo is set down", &RealTransports::cargo, nullptr, true},
      {"the transport onto a tank", &RealTransports::transport, &RealTransports::own, false},
      {"the transport onto its own", &RealTransports::transport, &RealTransports::thief, false},
      {"a tank onto a pad", &RealTransports::own, &RealTransports::pad, false},
      {"the cargo from afar", &RealTransports::cargo, &RealTransports::far_thief, false},
      {"the cargo out of the transport", &RealTransports::cargo, &RealTransports::thief, true},
      {"the cargo onto a pad", &RealTransports::cargo, &RealTransports::pad, true},
  };
  enum Manner { says_so, believes_it, is_deaf, insists };
  for (const auto& lie : lies) {
    for (const Manner manner : {says_so, believes_it, is_deaf, insists}) {
      RealTransports all;
      SCOPED_TRACE(testing::Message() << lie.what << ' ' << manner);
      ASSERT_TRUE(!lie.on_board || all.loads(all.transport, all.cargo));
      if (manner == is_deaf) all[2].deaf_to = static_cast<u8>(net::Kind::carry_link);
      const u16 unit = all.*lie.unit, carrier = lie.carrier ? all.*lie.carrier : u16{0};
      all.lie = [&] {
        if (all.now_ms / LinkedMatches::tick_ms % 8 != 0) return;
        const net::UnitLife ride{carrier, static_cast<u8>(carrier != 0)};
        net_match_send(all[2].net, 0, encode(net::CarryLink{{unit, 1}, ride, -1, 0}));
        if (manner == believes_it || manner == is_deaf) apply_carry_link(*all[2].game, unit, carrier, -1, 0);
      };
      all.run_until([&] { return all.lie(), false; }, 24);
      if (manner != insists) all.lie = [] {};
      EXPECT_TRUE(lie.on_board || all.loads(all.transport, all.cargo)) << all.carried(all.cargo);
      EXPECT_TRUE(all.unloads(all.transport, all.cargo, 600, 340)) << all.carried(all.cargo);
      EXPECT_TRUE(all.loads(all.transport, all.thirds)) << all.carried(all.thirds);
      EXPECT_TRUE(all.unloads(all.transport, all.thirds, 400, 300)) << all.carried(all.thirds);
      all.tick(10);
      for (auto& machine : all.machines) machine->net.refused_records = 0;
      all[2].stopped = manner == is_deaf;
      EXPECT_EQ(all.disagreement(), "");
    }
  }
}

TEST(SharedMatch, ATransportIsLiftedByAnothersAndFliesAgain) {
  RealTransports all;
  issue_load(*all[2].game, all.thief, all.transport, false);
  ASSERT_TRUE(all.run_until([&] { return all.rides(all.transport, all.thief); }, 600));
  issue_unload(*all[2].game, all.thief, point_at(500, 500), false);
  ASSERT_TRUE(all.run_until([&] { return all.rides(all.transport, 0); }, 600));
  EXPECT_TRUE(all.loads(all.transport, all.cargo));
  EXPECT_TRUE(all.unloads(all.transport, all.cargo, 600, 340));
  EXPECT_EQ(all.disagreement(), "");
}

// Water in the west, land in the east, and barges whose scripts take aboard and set down.
struct Shore : LinkedMatches, sim::unit_effects::Sink {
  static constexpr i32 first_dry = 512;

  Shore() : LinkedMatches{3, with_a_shore()} {
    delay_ms = 100;
    for (auto& machine : machines) {
      effects.emplace_back(*this).bind(*machine->game);
      machine->game.services.effects = &effects.back();
    }
  }
  ~Shore() {
    for (auto& one : effects) one.unbind();
  }
  static MatchSetup with_a_shore() {
    MatchSetup setup = RealTransports::with_real_transports();
    setup.map.sea_level = 100;
    for (u32 i = 0; i < setup.map.attributes.size(); ++i)
      setup.map.attributes[i].height = i % setup.map.width < first_dry / 16 ? 40 : 110;
    return setup;
  }
  void effect(const sim::unit_effects::Event&) override {}

  std::deque<sim::unit_effects::OfflineEffects> effects;
};

TEST(SharedMatch, ABargeSetsAnAllysUnitsDownOnTheShore) {
  Shore all;
  ally(all, 0, 1);
  const u16 barge = all.add(0, small_game().type("ARMTSHIP"), 460, 500);
  for (const i32 row : {440, 500, 560}) {
    const u16 walker = all.add(1, small_game().type("ARMPW"), 545, row);
    const auto carried_everywhere_by = [&](u16 carrier) {
      return std::ranges::all_of(all.machines,
                                 [&](auto& one) { return one->game.unit(walker).carried_by.index == carrier; });
    };
    all.tick(10);
    issue_load(*all[0].game, barge, walker, false);
    ASSERT_TRUE(all.run_until([&] { return carried_everywhere_by(barge); }, 1500)) << row;
    issue_unload(*all[0].game, barge, point_at(560, row), false);
    ASSERT_TRUE(all.run_until([&] { return carried_everywhere_by(0); }, 1500)) << row;
    all.tick(30);
    const Unit& there = all[1].game.unit(walker);
    EXPECT_GE(there.x >> 16, Shore::first_dry) << row;
    EXPECT_LT(std::hypot((there.x >> 16) - 560, (there.z >> 16) - row), 64) << row;
    issue_ground_move(*all[1].game, walker, point_at(900, row), false);
    EXPECT_TRUE(all.run_until([&] { return all[0].game.unit(walker).x >> 16 > 800; }, 900)) << row;
    EXPECT_EQ(all.disagreement(), "");

    set_carry_link(*all[0].game, walker, barge, -1, 0);  // no crane reaches so far
    all.tick(30);
    EXPECT_TRUE(carried_everywhere_by(0));
  }
}

TEST(SharedMatch, WhoseMachineNeverAnswersIsSetDownAgain) {
  RealTransports all;
  all[2].deaf_to = static_cast<u8>(net::Kind::carry_link);
  ASSERT_FALSE(all.loads(all.transport, all.own));
  all.tick(300);
  EXPECT_EQ(all.carried(all.own), "0 0 0 ");
  EXPECT_TRUE(all.loads(all.transport, all.cargo));
  all[2].stopped = true;
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, APassengerIsLeftOnAThirdsPad) {
  RealTransports all;
  const u16 passenger = all.add(1, all.type("FXAWRIT"), 220, 430), near_pad = all.add(0, all.type("FXAPAD"), 220, 520);
  all.tick(30);
  for (const u16 carrier : {all.thief, near_pad}) {
    set_carry_link(*all[2].game, passenger, carrier, -1, 0);
    all.tick(400);
    EXPECT_TRUE(all.rides(passenger, carrier)) << all.carried(passenger);
  }
  EXPECT_EQ(all.disagreement(), "");
}

// A liar tells one of them first that his transport has lifted a tank, and the other that it has landed on a pad.
TEST(SharedMatch, WhoIsCarriedCarriesNobodyWhateverWasHeardFirst) {
  RealTransports all;
  const u16 tank = all.add(0, all.type("FXAWRIT"), 220, 430), near_pad = all.add(1, all.type("FXAPAD"), 220, 520);
  all.tick(30);
  all[2].deaf_to = static_cast<u8>(net::Kind::carry_link);
  const auto lifted = encode(net::CarryLink{{tank, 1}, {all.thief, 1}, -1, 0, {}});
  const auto landed = encode(net::CarryLink{{all.thief, 1}, {near_pad, 1}, -1, 0, {}});
  for (const auto& record : {lifted, landed}) net_match_send(all[2].net, 100, record);
  for (const auto& record : {landed, lifted}) net_match_send(all[2].net, 101, record);
  all.tick(30);
  all[2].stopped = true;
  EXPECT_EQ(all.disagreement(), "");
  EXPECT_EQ(all[0].game.unit(all.thief).carried_by, UnitRef{near_pad});
}

TEST(SharedMatch, TheHonestAgreeOnPassengersWhateverALiarSays) {
  for (const u32 seed : {1, 2, 3, 4, 5, 6, 7, 8}) {
    RealTransports all;
    std::minstd_rand chance{seed};
    const auto below = [&](u32 limit) { return static_cast<u32>(chance()) % limit; };
    all.delay_ms = below(400);
    all.jitter_ms = below(300);
    if (seed % 2 == 0) all[2].deaf_to = static_cast<u8>(net::Kind::carry_link);
    const u16 units[] = {all.transport, all.cargo, all.pad,   all.thirds,
                         all.own,       all.far,   all.thief, all.add(1, all.type("FXAWRIT"), 220, 430)};
    for (u32 lie = 0; lie < 60; ++lie) {
      const u16 unit = units[below(8)], carrier = below(4) != 0 ? units[below(8)] : u16{0};
      const net::UnitLife ride{carrier, static_cast<u8>(carrier != 0)};
      net_match_send(all[2].net, 0, encode(net::CarryLink{{unit, 1}, ride, -1, static_cast<u8>(below(7))}));
      if (lie % 20 == 0) issue_load(*all[0].game, all.transport, lie == 20 ? all.thirds : all.cargo, false);
      if (lie % 20 == 15) issue_unload(*all[0].game, all.transport, point_at(400, 400), false);
      all.tick(1 + below(15));
    }
    all.tick(330);  // whoever waits for an answer has given up
    all.wait(2000);
    EXPECT_EQ(net::census_difference(net::census(all[0].game->world), net::census(all[1].game->world)), "") << seed;
  }
}

TEST(SharedMatch, NobodysUnitsAreTakenFromAfarNorByWhoCarriesNobody) {
  LinkedMatches all{3, with_air_transports()};
  const u16 transport = all.add(0, type_aircraft, 100, 100), commander = all.add(0, type_builder, 100, 300);
  const u16 far = all.add(1, type_tank, 760, 100), near = all.add(1, type_tank, 160, 300);
  all.tick(10);
  set_carry_link(*all[0].game, far, transport, 0, 0);
  script_attach_unit(*all[1].game, transport, near, 0, 0);  // the script of a mirror may name anybody
  all.tick(10);
  EXPECT_EQ(all.disagreement(), "") << "the transport's own machine has learnt better";
  EXPECT_EQ(all[0].game.unit(far).carried_by, no_unit);
  EXPECT_EQ(all[1].game.unit(near).carried_by, no_unit);

  set_carry_link(*all[0].game, near, commander, 0, 0);
  all.tick(10);
  for (const u32 machine : {1, 2}) EXPECT_EQ(all[machine].game.unit(near).carried_by, no_unit);
}

// The other machine's answers come when they are no longer true.
TEST(SharedMatch, WhoIsSetDownAndLiftedAgainAtOnceStaysOnBoard) {
  LinkedMatches all{3, with_air_transports()};
  all.delay_ms = 300;
  const u16 transport = all.add(0, type_aircraft, 100, 100), passenger = all.add(1, type_tank, 140, 100);
  all.tick(30);
  for (const u32 ticks : {5, 12, 25}) {
    for (const u16 carrier : {transport, u16{0}, transport}) {
      set_carry_link(*all[0].game, passenger, carrier, -1, 0);
      all.tick(ticks);
    }
    for (int tick = 0; tick < 60; ++tick, all.tick())
      ASSERT_EQ(all[0].game.unit(passenger).carried_by, UnitRef{transport}) << ticks;
    EXPECT_EQ(all.disagreement(), "") << ticks;
  }
}

TEST(SharedMatch, NobodyIsOnBoardBecauseHisOwnMachineSaysSo) {
  MatchSetup setup = with_air_transports();
  setup.kinds[type_factory].definition.unit_flags |= unit_flag_air_base;
  LinkedMatches all{3, setup};
  all.delay_ms = 100;
  ally(all, 0, 1);  // or they would chase each other
  const u16 transport = all.add(0, type_aircraft, 100, 100), pad = all.add(0, type_factory, 300, 300);
  const u16 cargo = all.add(0, type_tank, 100, 160), near = all.add(1, type_tank, 160, 100),
            far = all.add(1, type_tank, 420, 420), plane = all.add(1, type_aircraft, 380, 300);
  all.tick(10);
  const auto carried_by = [&](u16 unit, u16 carrier) {
    all.tick(30);
    return std::ranges::all_of(all.machines,
                               [&](auto& one) { return one->game.unit(unit).carried_by.index == carrier; });
  };
  const struct {
    const char* what;
    u16 unit, carrier;
    bool believes_it;  // and not only says so
  } lies[] = {{"near", near, transport, false},         {"far", far, transport, false},
              {"no aircraft on a pad", far, pad, true}, {"near, believed", near, transport, true},
              {"far, believed", far, transport, true},  {"an aircraft", plane, transport, false}};
  for (const auto& lie : lies) {
    if (lie.believes_it) {
      set_carry_link(*all[1].game, lie.unit, lie.carrier, -1, 0);
    } else {
      net_match_send(all[1].net, 0, encode(net::CarryLink{{lie.unit, 1}, {lie.carrier, 1}, -1, 0}));
    }
    EXPECT_TRUE(carried_by(lie.unit, 0)) << lie.what;
    set_carry_link(*all[0].game, cargo, transport, 0, 0);
    EXPECT_TRUE(carried_by(cargo, transport)) << lie.what;
    set_carry_link(*all[0].game, cargo, 0, -1, 1);
    EXPECT_TRUE(carried_by(cargo, 0)) << lie.what;
    EXPECT_EQ(all.disagreement(), "") << lie.what;
  }
  set_carry_link(*all[1].game, plane, pad, 0, 0);
  EXPECT_TRUE(carried_by(plane, pad)) << "pads are for everybody";
}

TEST(SharedMatch, AMeteorHurtsUnitsAndFeaturesOnce) {
  LinkedMatches all{3, with_wrecks_and_meteors()};
  constexpr u32 plot = 32 * 64 + 32;
  for (auto& machine : all.machines) {
    machine->game->world.game_options |= game_option::features_take_damage;
    place_saved_feature(*machine->game, plot, 0, nullptr, nullptr);
  }
  const u16 own = all.add(0, type_builder, 480, 480), other = all.add(1, type_builder, 560, 560);
  all.tick(10);
  const auto strike = [&] {
    launch_meteor(*all[0].game, meteor + 1, {520 << 16, 300 << 16, 520 << 16}, {0, -15 * 65536, 0}, true);
    all.tick(40);
  };
  strike();
  EXPECT_EQ(all.disagreement(), "");
  EXPECT_EQ(all[2].game.unit(own).health, 400 - 60);
  EXPECT_EQ(all[2].game.unit(other).health, 400 - 60);
  EXPECT_EQ(all[2].game->world.plots[plot].feature, 0);
  strike();
  EXPECT_EQ(all[2].game->world.plots[plot].feature, feature_word::none);
}

TEST(SharedMatch, TheJudgeSaysWhatBecameOfAPlot) {
  LinkedMatches all{2, with_wrecks_and_meteors()};
  place_saved_feature(*all[0].game, 700, 0, nullptr, nullptr);  // as if it had grown there
  all.tick(40);
  EXPECT_EQ(all[1].game->world.plots[700].feature, 0);
  const u16 builder = all.add(1, type_builder, 900, 200);
  reclaim_feature(*all[1].game, all[1].game.unit(builder), point_at(700 % 64 * 16, 700 / 64 * 16));
  all.tick(40);
  EXPECT_EQ(all[0].game->world.plots[700].feature, feature_word::none);
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, APlotThatChangedOnOneMachineAloneIsPutRight) {
  LinkedMatches all{3, with_wrecks_and_meteors()};
  all.delay_ms = 100;
  place_saved_feature(*all[0].game, 700, 0, nullptr, nullptr);
  all.tick(60);
  auto& astray = all[2].game;
  sim::feature_runtime::place_feature(astray->world, feature_host(*astray), 701, 0, nullptr, nullptr, no_player);
  ASSERT_EQ(astray->world.plots[700].feature, feature_word::none) << "a wreck a little aside takes the first away";
  all.tick(90);
  EXPECT_EQ(all[2].game->world.plots[700].feature, 0);
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, APlotThatChangesBackRightAfterTheJudgesWordIsPutRight) {
  LinkedMatches all{2, with_wrecks_and_meteors()};
  place_saved_feature(*all[0].game, 700, 0, nullptr, nullptr);
  World& world = all[1].game->world;
  ASSERT_TRUE(all.run_until([&] { return world.plots[700].feature == 0; }, 60));
  clear_plot_feature(world, feature_host(*all[1].game), 700, false);
  EXPECT_EQ(all.disagreement(), "");
}

// Trees that leave a wreck behind, which is larger. They stand on these plots, and burn for as long as each machine
// likes.
struct Woods : LinkedMatches {
  static constexpr u16 tree = 1;

  explicit Woods(const std::vector<u32>& plots) : LinkedMatches{3, with_trees()} {
    delay_ms = 150;
    burn_for<3000>({0, 1, 2});
    for (auto& machine : machines) {
      for (const u32 plot : plots)
        place_feature(machine->game->world, feature_host(*machine->game), plot, tree, nullptr, nullptr, no_player);
    }
    tick(60);
  }

  static MatchSetup with_trees() {
    MatchSetup setup = with_wrecks_and_meteors();
    FeatureDef& def = setup.features.emplace_back();
    std::strcpy(def.name, "tree");
    def.footprint_x = def.footprint_z = 1;
    def.flags = feature_flag_sprite | feature_flag_flamable | feature_flag_reclaimable;
    def.seq_burn = 1;
    def.seq_reclamate = 2;
    def.burnt_feature = 0;
    def.dead_feature = def.reclamate_feature = -1;
    return setup;
  }

  template <u16 ticks>
  void burn_for(std::initializer_list<u32> on) {
    for (const u32 machine : on) {
      machines[machine]->game->inputs.feature_frame = [](u32, u32, auto& frame) {
        frame.frame_count = 1;
        frame.duration = ticks;
        return true;
      };
    }
  }
  void ignite(u32 plot) {
    ignite_feature(machines[0]->game->world, feature_host(*machines[0]->game), static_cast<i32>(plot % 64),
                   static_cast<i32>(plot / 64), false);
  }
  u16 feature_at(u32 plot) const { return machines[0]->game->world.plots[plot].feature; }
};

TEST(SharedMatch, ATreeThatIsReclaimedWhileTheJudgeSetsItOnFireIsGoneEverywhere) {
  for (const u8 reclaimer : {1, 2}) {
    Woods all{{700}};
    all.ignite(700);
    const u16 builder = all.add(reclaimer, type_builder, 100, 100);
    EXPECT_TRUE(reclaim_feature(all[reclaimer].game->world, feature_host(*all[reclaimer].game),
                                all[reclaimer].game.unit(builder), {(700 % 64) << 20, 0, (700 / 64) << 20}));
    all.tick(30);
    EXPECT_EQ(all.disagreement(), "");
    EXPECT_EQ(all.feature_at(700), feature_word::none);
  }
}

TEST(SharedMatch, NeighboursThatBurnDownSoonerOnOneMachineLeaveTheSameEverywhere) {
  const struct {
    const char* name;
    std::initializer_list<u32> burning;
  } cases[] = {{"both burn", {700, 701}}, {"in the other order", {701, 700}}, {"one burns", {700}}};
  for (const auto& [name, burning] : cases) {
    for (const u32 ahead : {0, 2}) {
      SCOPED_TRACE(testing::Message() << name << ", machine " << ahead << " is ahead");
      Woods all{{700, 701}};
      all.burn_for<20>({ahead});
      for (const u32 plot : burning) {
        all.ignite(plot);
        all.tick();
      }
      all.tick(23);
      EXPECT_EQ(all.disagreement(), "");
      EXPECT_TRUE(all.feature_at(700) == 0 || all.feature_at(701) == 0);
    }
  }
}

TEST(SharedMatch, ATreeThatBurnsAsSoonAsItHasGrownBurnsEverywhere) {
  Woods all{{}};
  place_feature(all[0].game->world, feature_host(*all[0].game), 700, Woods::tree, nullptr, nullptr, no_player);
  all.ignite(700);
  all.tick(60);
  EXPECT_EQ(all.disagreement(), "");
  EXPECT_EQ(all.feature_at(700), Woods::tree);
}

// A replay of what one machine hears and tells, while it plays.
class Viewer {
 public:
  Viewer(LinkedMatches::Machine& seen, const std::vector<u32>& trees) : seen_(seen) {
    disable_scenario(*game_);
    game_->inputs.feature_frame = seen.game->inputs.feature_frame;
    for (const u32 plot : trees) place_saved_feature(*game_, plot, Woods::tree, nullptr, nullptr);
    std::array<Player, player_count> seats{};
    for (u8 i = 0; i < 3; ++i) {
      seats[i] = game_->world.players[i] = seen.game->world.players[i];
      seats[i].controller = game_->world.players[i].controller = controller::remote;
      game_->world.setups[i] = seen.game->world.setups[i];
    }
    net_match_begin(net_, seats, std::span{game_->world.setups}.first<player_count>(), {}, {});
    net_match_loaded(net_);
    net_match_attach(net_, *game_);
    seen.net.host.observe = [this](const net::Passage& passage, net::Bytes record) {
      follow();
      net_match_apply(net_, passage.sender, record);
    };
  }
  void follow() {
    while (game_->world.game_tick < seen_.game->world.game_tick) game_.tick();
  }
  std::string difference() {
    follow();
    return net::census_difference(net::census(seen_.game->world), net::census(game_->world));
  }

 private:
  LinkedMatches::Machine& seen_;
  MatchFixture game_{[] {
    MatchSetup setup = Woods::with_trees();
    setup.players = 3;
    return setup;
  }()};
  net::NetMatch net_;
};

// Fires, builders and falling wrecks cross each other on a wire that delays now more, now less.
TEST(SharedMatch, AForestEndsAlikeWhateverCrossesInIt) {
  std::vector<u32> plots;
  for (u32 row = 20; row < 28; ++row) {
    for (u32 column = 20; column < 28; ++column) plots.push_back(row * 64 + column);
  }
  for (u32 seed = 1; seed <= 25; ++seed) {
    SCOPED_TRACE(seed);
    std::minstd_rand chance{seed};
    Woods all{plots};
    all.burn_for<40>({0, 1, 2});
    std::vector<std::unique_ptr<Viewer>> viewers;
    for (const u32 machine : {0, 1, 2}) viewers.push_back(std::make_unique<Viewer>(all[machine], plots));
    all.jitter_ms = 400;
    all.missed_ticks = 10;
    const u16 builders[] = {all.add(0, type_builder, 100, 100), all.add(1, type_builder, 100, 200),
                            all.add(2, type_builder, 100, 300)};
    for (u32 judge = 0, round = 0; round < 4; ++round) {
      if (round == 2) {  // the host is gone, and what it was still telling with it
        all[0].stopped = true;
        for (const u8 i : {1, 2}) net_match_player_left(all[i].net, all.first_id);
        judge = 1;
      }
      World& judged = all[judge].game->world;
      for (int deed = 0; deed < 30; ++deed) {
        const u32 plot = plots[chance() % plots.size()], machine = judge + chance() % (3 - judge), kind = chance() % 4;
        const i32 column = static_cast<i32>(plot % 64), row = static_cast<i32>(plot / 64);
        MatchFixture& game = all[machine].game;
        if (kind == 0) {
          ignite_feature(judged, feature_host(*all[judge].game), column, row, false);
        } else if (kind == 1) {
          reclaim_feature(*game, game.unit(builders[machine]), point_at(column * 16 + 8, row * 16 + 8));
        } else if (kind == 2) {  // only here, as under a wreck that falls aside
          place_feature(game->world, feature_host(*game), plot, 0, nullptr, nullptr, no_player);
        } else if (judged.plots[plot].feature == feature_word::none) {
          place_feature(judged, feature_host(*all[judge].game), plot, Woods::tree, nullptr, nullptr, no_player);
        }
        all.tick(chance() % 6);
      }
      all.wait(round == 2 ? 5000 : 2000);  // the wire is slow, and one word may lead to another
      ASSERT_EQ(all.disagreement(), "") << "round " << round;
      for (auto& viewer : viewers) EXPECT_EQ(viewer->difference(), "") << "round " << round;
    }
  }
}

TEST(SharedMatch, ChatGoesOnlyToThoseWhoMayHearIt) {
  LinkedMatches all{3};
  ally(all, 0, 1);
  const struct {
    u8 mode;
    bool ally, enemy;
  } cases[] = {{0, true, true}, {1, true, false}, {2, false, true}, {3, false, true}, {4, false, false}};
  for (const auto& c : cases) {
    all.wire.clear();
    net_match_say(all[0].net, "<A> now", c.mode, 1 << 2);
    const auto sent_to = [&](u32 seat) {
      return std::ranges::count(all.wire, all.first_id + seat, &LinkedMatches::Letter::to);
    };
    EXPECT_EQ(sent_to(1), c.ally) << +c.mode;
    EXPECT_EQ(sent_to(2), c.enemy) << +c.mode;
    all.deliver();
  }
  EXPECT_EQ(all[1].lines, std::vector<std::string>(2, "<A> now"));
}

TEST(SharedMatch, NobodySpeaksInAnothersName) {
  const struct {
    const char *said, *heard;
  } lines[] = {{"<A> hello", "<A> hello"},
               {"<A->Allies> hello", "<A->Allies> hello"},
               {"<B> hello", "<A> <B> hello"},
               {"<AB> hello", "<A> <AB> hello"},
               {"B has left the game", "<A> B has left the game"}};
  for (const auto& line : lines) {
    LinkedMatches all{2};
    net_match_say(all[0].net, line.said);
    all.tick();
    EXPECT_THAT(all[1].lines, ElementsAre(line.heard));
  }
}

TEST(SharedMatch, WhatLiesAboveTheThresholdGoesToAlliesWithRoom) {
  LinkedMatches all{3};
  ally(all, 0, 1);
  for (u8 i = 0; i < 3; ++i) all.add(i, type_builder, 100 + 400 * i, 100);
  all[1].game->world.players[1].metal = all[2].game->world.players[2].metal = 0;
  all.tick(57);
  std::vector<std::pair<u8, f32>> gifts;
  all[0].net.host.give = [&](u8, u8 to, bool, f32 amount, bool) { gifts.emplace_back(to, amount); };
  World& world = all[0].game->world;
  world.setups[0].flags |= setup_flag::shares_metal;
  world.players[0].metal = 90;
  world.players[0].metal_share_threshold = 60;
  all.tick(30);
  EXPECT_EQ(gifts, (decltype(gifts){{1, 30.f}}));
}

TEST(SharedMatch, ASilentMachineIsNamedAndGivenUpOnlyMuchLater) {
  LinkedMatches all{3};
  all.add(2, type_tank, 100, 100);
  all.tick(10);
  all[2].stopped = true;
  all.wait(29'000);
  EXPECT_THAT(all[1].lines, IsEmpty());
  all.wait(2'000);
  EXPECT_EQ(all[1].net.silent_peer, 102);
  EXPECT_THAT(all[1].lines, Contains("C is not responding"));
  all[2].stopped = false;
  all.wait(1'000);
  EXPECT_EQ(all[1].net.silent_peer, -1);
  EXPECT_THAT(all[2].lines, IsEmpty()) << "who was away blames nobody";

  const auto given_up = encode(net::Removal{2, net::leave_reason::lost_connection});
  all.wait(31'000);
  net_match_apply(all[2].net, 1, given_up);
  EXPECT_EQ(all[2].net.phase, net::NetMatch::Phase::running) << "anybody could send him away";
  all[2].stopped = true;
  all.wait(152'000);
  net_match_apply(all[2].net, 1, given_up);  // as soon as he is back
  EXPECT_EQ(all[2].net.phase, net::NetMatch::Phase::ended) << "he would play on alone";
  EXPECT_EQ(all[1].game->world.players[2].units_owned, 0);
  EXPECT_EQ(all[1].game->world.players[2].leave_reason, net::leave_reason::lost_connection);
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, GoesOnWithoutItsHost) {
  LinkedMatches all{3};
  ally(all, 0, 1);
  for (u8 i = 0; i < 3; ++i) all.add(i, type_builder, 100 + 400 * i, 100);
  all.tick(20);
  all[0].stopped = true;
  for (const u8 i : {1, 2}) net_match_player_left(all[i].net, all.first_id);
  all.tick(20);
  EXPECT_EQ(all[2].game->world.players[0].units_owned, 0);
  EXPECT_FALSE(all[1].game->world.judged_elsewhere);
  EXPECT_TRUE(all[2].game->world.judged_elsewhere);
  EXPECT_EQ(all.disagreement(), "");
}

// The host may die when it has told one machine of a new tree and not yet the other.
TEST(SharedMatch, TheNextJudgeSettlesWhatTheLastOneLeftInDoubt) {
  for (const u32 knows : {1, 2}) {
    LinkedMatches all{3, with_wrecks_and_meteors()};
    all[0].stopped = true;
    place_saved_feature(*all[knows].game, 700, 0, nullptr, nullptr);
    all.tick(60);
    for (const u8 i : {1, 2}) net_match_player_left(all[i].net, all.first_id);
    all.tick(120);
    EXPECT_EQ(all.disagreement(), "") << knows;
  }
}

TEST(SharedMatch, WhoIsBeatenAndWatchesOnIsKnownToHavePlayed) {
  LinkedMatches all{2};
  all.tick(30);
  become_watcher(*all[0].game, all[0].game->world.setups[0]);
  all.tick(5);
  for (const u32 machine : {0, 1}) {
    const World& world = all[machine].game->world;
    EXPECT_TRUE(world.setups[0].options & setup_option::watching) << machine;
    EXPECT_NE(world.players[0].win_lose_tick, 0) << machine;
    EXPECT_EQ(world.players[1].win_lose_tick, 0) << machine;
  }
}

TEST(SharedMatch, AVoteNeedsMostOfTheOthers) {
  for (const bool agreed : {false, true}) {
    LinkedMatches all{3, flat_setup(), {.votes = true}};
    net_match_remove_player(all[0].net, 2, net::leave_reason::removed);
    all.tick(5);
    EXPECT_THAT(all[1].lines, Contains(HasSubstr("Reject C?")));
    EXPECT_FALSE(all[1].net.seats[2].gone);
    EXPECT_TRUE(net_match_cast_vote(all[1].net, all[1].net.vote.id, agreed));
    all.tick(5);
    EXPECT_EQ(all[1].net.seats[2].gone, agreed);
    EXPECT_EQ(all[2].game->contest->outcome, agreed ? 2 : 0);
    EXPECT_FALSE(net_match_cast_vote(all[1].net, all[1].net.vote.id, true));
  }
}

TEST(SharedMatch, OnlyTheJudgeOpensAVote) {
  LinkedMatches all{2, flat_setup(), {.votes = true}};
  net_match_remove_player(all[1].net, 0, net::leave_reason::removed);
  EXPECT_FALSE(net_match_receive(all[0].net, 101, encode(net::Vote{1, 0, net::Vote::proposal})));
  all.tick(5);
  EXPECT_FALSE(all[1].net.seats[0].gone);
  EXPECT_EQ(all[0].net.phase, net::NetMatch::Phase::running);
}

TEST(SharedMatch, TwoWhoWantAnotherSpeedAtOnceGetTheSame) {
  LinkedMatches all{3};
  all.delay_ms = 200;
  std::array<u16, 3> speeds{10, 10, 10};
  for (u32 i = 0; i < 3; ++i) all[i].net.host.speed_changed = [&speeds, i](u16 speed) { speeds[i] = speed; };
  net_match_set_speed(all[0].net, speeds[0] = 11);
  net_match_set_speed(all[1].net, speeds[1] = 9);
  all.tick(60);
  EXPECT_EQ(speeds, (std::array<u16, 3>{9, 9, 9})) << "the judge heard it last";
}

TEST(SharedMatch, OnlyTheHostEndsThePauseAtTheStart) {
  LinkedMatches all{2, flat_setup(), {.autopause = true}};
  EXPECT_FALSE(net_match_set_pause(all[1].net, false));
  EXPECT_TRUE(net_match_set_pause(all[0].net, false));
  all.tick();
  EXPECT_TRUE(net_match_set_pause(all[1].net, true));
}

TEST(SharedMatch, TheHostMayEndThePauseBeforeItBegins) {
  LinkedMatches all{2, flat_setup(), {.autopause = true, .commander_warp = true}};
  for (auto& machine : all.machines) {
    machine->net.phase = net::NetMatch::Phase::placing;
    machine->net.seats[0].commander_placed = machine->net.seats[1].commander_placed = false;
    machine->net.rules.autopause = true;
    machine->net.held_by_autopause = false;
  }
  EXPECT_TRUE(net_match_set_pause(all[0].net, false));
  all.wait(100);
  for (auto& machine : all.machines) {
    for (const u32 seat : {0, 1}) machine->net.seats[seat].commander_placed = true;
  }
  all.wait(100);
  for (auto& machine : all.machines) {
    EXPECT_EQ(machine->net.phase, net::NetMatch::Phase::running);
    EXPECT_FALSE(machine->net.held_by_autopause) << "one would stand and the other play";
  }
}

// One who plays by another mod's rules has no commander to place, and never says that he has.
TEST(SharedMatch, NobodyWaitsForACommanderWhoseMatchRunsAlready) {
  LinkedMatches all{2};
  all[0].net.phase = net::NetMatch::Phase::placing;
  all[0].net.rules.commander_warp = true;
  all[0].net.seats[0].commander_placed = true;
  all.wait(100);
  EXPECT_EQ(all[0].net.phase, net::NetMatch::Phase::placing);
  all.tick(30);
  EXPECT_EQ(all[0].net.phase, net::NetMatch::Phase::running);
}

TEST(SharedMatch, OnlyThoseWhoPlayPauseIt) {
  LinkedMatches all{3};
  for (auto& machine : all.machines) machine->game->world.setups[2].options |= setup_option::watching;
  EXPECT_TRUE(net_match_set_pause(all[1].net, true));
  EXPECT_FALSE(net_match_set_pause(all[2].net, false));
  bool paused = true;
  all[0].net.host.pause_changed = [&](u8, bool to) { paused = to; };
  const auto record = encode(net::Pause{0});
  net_match_apply(all[0].net, 2, record);
  EXPECT_TRUE(paused) << "a watcher's word counts";
  for (const u32 player : {0, 1}) net_match_player_left(all[2].net, all.first_id + player);
  EXPECT_TRUE(net_match_set_pause(all[2].net, false)) << "nobody else can";
}

TEST(SharedMatch, APauseEndsWithTheLastWhoAskedForIt) {
  LinkedMatches all{4};
  std::array<bool, 4> paused{};
  for (u32 i = 0; i < 4; ++i) all[i].net.host.pause_changed = [&, i](u8, bool to) { paused[i] = to; };
  const auto leave = [&](u32 player) {
    all[player].stopped = true;
    for (u32 i = 0; i < 4; ++i) {
      if (!all[i].stopped) net_match_player_left(all[i].net, all.first_id + player);
    }
  };
  for (const u8 player : {2, 3}) EXPECT_TRUE(net_match_set_pause(all[player].net, true));  // both at once
  all.wait(100);
  leave(3);
  EXPECT_TRUE(paused[0] && paused[1]) << "another has asked for it, too";
  leave(2);
  EXPECT_FALSE(paused[0] || paused[1]);
}

TEST(SharedMatch, PlayersWaitForNoWatcherAndHeFollowsThem) {
  LinkedMatches all{3};
  const auto awaited = [&](u32 by, u32 whom) {
    base::game_loop::Timing timing;
    net_match_fill_peer_clocks(all[by].net, timing);
    return timing.peers[whom].live != 0;
  };
  all.tick(10);
  EXPECT_TRUE(awaited(0, 2));
  for (auto& machine : all.machines) machine->game->world.setups[2].options |= setup_option::watching;
  EXPECT_FALSE(awaited(0, 2));
  EXPECT_TRUE(awaited(0, 1) && awaited(2, 1));
  all[2].stopped = true;
  all.tick(300);
  EXPECT_EQ(net_match_watcher_lag(all[1].net), 0);
  EXPECT_LT(net_match_longest_silence(all[0].net), 1000u);
  all[2].stopped = false;
  all.tick(10);
  EXPECT_NEAR(net_match_watcher_lag(all[2].net), 300, 10);
}

// --- A hostile peer ---

struct Forgery {
  const char* what;
  std::vector<u8> record;
};

TEST(SharedMatch, ForgedRecordsChangeNothing) {
  using namespace net;
  LinkedMatches all{3, with_wrecks_and_meteors()};
  const u16 victim = all.add(0, type_builder, 100, 100), third = all.add(1, type_builder, 500, 100);
  const u16 own = all.add(2, type_builder, 900, 900);
  all.tick(10);
  const UnitLife its{victim, 1}, thirds{third, 1}, forgers{own, 1}, free{static_cast<u16>(own + 1), 1};
  const Pose pose{point_at(300, 300)}, lost{{INT32_MAX, 0, INT32_MIN}};
  const u32 tank = name_id("TANK");
  const f32 nan = std::nanf("");
  const auto setup_of = [](u32 id, u8 flags) {
    return encode(net::Setup{std::bit_cast<decltype(net::Setup::bytes)>(
        PlayerSetupInfo{.player_id = id, .flags = flags, .options = setup_option::watching})});
  };
  const auto states_of = [](u8 player, u16 slot, i32 x) {
    RecordWriter out;
    std::tuple fields{Kind::unit_states, player, 100, slot, u8{1}, u8{1}, x, 0, 0, u16{0}, i16{1}};
    std::apply(out, fields);
    return out.bytes;
  };
  const Forgery forgeries[] = {
      {"a unit in another's slot", encode(UnitCreated{{static_cast<u16>(victim + 1), 1}, tank, pose, 1, 0, 1})},
      {"a unit in a taken slot", encode(UnitCreated{forgers, tank, pose, 1, 0, 1})},
      {"a unit beyond the pool", encode(UnitCreated{{60000, 1}, tank, pose, 1, 0, 1})},
      {"an unknown kind of unit", encode(UnitCreated{free, 7, pose, 1, 0, 1})},
      {"a unit far off the map", encode(UnitCreated{free, tank, lost, 1, 0, 1})},
      {"another's death", encode(UnitKilled{its, 1, 50, 1, 0, 2, pose, 0})},
      {"a death with no number", encode(UnitKilled{forgers, 1, 50, 1, 0, 2, pose, nan})},
      {"another's switch", encode(UnitFlags{its, 4})},
      {"another's completion", encode(UnitFinished{thirds, own})},
      {"another's gift", encode(Transfer{its, 2, pose, 1, 0})},
      {"another's script", encode(Script{its, 0, 0})},
      {"another's shot", encode(Shot{thirds, pose.place, pose.place})},
      {"a meteor", encode(Shot{{}, pose.place, {}, meteor})},
      {"a hit in another's name", encode(Health{its, third, 100, 0, 1})},
      {"a hit on a mirror", encode(Health{thirds, own, 100, 0, 1})},
      {"help without end", encode(BuildHelp{its, own, 1e9f})},
      {"a ride between others", encode(CarryLink{its, thirds, 0, 0})},
      {"a ride on who carries nobody", encode(CarryLink{its, forgers, 0, 0})},
      {"another's states", states_of(0, victim, 5 << 20)},
      {"another's unit among its states", states_of(2, third, 5 << 20)},
      {"a state far off the map", states_of(2, own, INT32_MAX)},
      {"another's numbers", encode(PlayerState{.player = 1, .losses = 9})},
      {"a seat that is none", encode(PlayerState{.player = 200})},
      {"another's setup", setup_of(101, 0)},
      {"the host's bit", setup_of(102, setup_flag::host)},
      {"the host's settings", encode(Settings{0xFFFF})},
      {"another's alliance", encode(Alliance{100, 102, 1, 0})},
      {"a dealt alliance", encode(Alliance{100, 102, 1, 1})},
      {"another's team", encode(Team{101, 1 | Team::dealt})},
      {"another's metal", encode(Gift{0, 2, 1, 100})},
      {"theft", encode(Gift{2, 0, 1, -100})},
      {"another's map", encode(Sight{0, 2})},
      {"a removal", encode(Removal{1, 1})},
      {"a departure", encode(Departure{1, 2})},
      {"a vote where none is held", encode(Vote{1, 1, Vote::proposal})},
      {"a base", encode(BaseBuilding{1, name_id("FACTORY"), 200, 200})},
      {"a verdict on a plot", encode(Feature{Feature::settled, 5, 5, name_id("wreck")})},
      {"a plot off the map", encode(Feature{Feature::reclaimed, 64, 5, 0})},
      {"a spray far off the map", encode(Sprays{{Spray{.corner = {30000, 0, 0}}}})},
      {"a lock on the speed", {251, 6, netgame::recorder_kind::host_options, 0, 0, 0, 1, 2, 2}},
      {"a standstill", encode(Speed{0})},
      {"an unknown kind", {200}},
      {"half a record", {static_cast<u8>(Kind::unit_killed), 1}},
  };
  const std::string before = census(all[0].game->world);
  std::strcpy(all[0].net.seats[2].player.name, "\x1B[2JC");
  for (const Forgery& forgery : forgeries) {
    EXPECT_FALSE(net_match_receive(all[0].net, 102, forgery.record)) << forgery.what;
    EXPECT_THAT(all[0].net.last_refusal, HasSubstr(" of ?[2JC was")) << "it goes to a terminal";
    EXPECT_EQ(census_difference(before, census(all[0].game->world)), "") << forgery.what;
  }
  // The room's own words, and giving up on one who is not silent, are passed over.
  for (const auto& record :
       {encode(Launch{}), {27, 101, 0, 0, 0, 1}, encode(Removal{1, leave_reason::lost_connection})}) {
    net_match_receive(all[0].net, 102, record);
  }
  EXPECT_EQ(census(all[0].game->world), before);
  EXPECT_EQ(all[0].game->world.setups[2].flags, 0);
}

TEST(SharedMatch, AnOpponentsGiftsLeaveRoomForOnesOwnUnits) {
  LinkedMatches all{2};
  const auto units_after_gifts = [&] {
    for (i32 i = 0; i < 40; ++i) {
      transfer_unit(*all[1].game, all.add(1, type_tank, 100 + 80 * (i % 10), 100 + 80 * (i / 10)), 0, nullptr);
      all.tick(3);
    }
    return all[0].game->world.players[0].units_owned;
  };
  EXPECT_EQ(units_after_gifts(), 25) << "of fifty";
  ally(all, 0, 1);
  EXPECT_EQ(units_after_gifts(), 50);
}

TEST(SharedMatch, UnitsForWhichThereIsNoRoomStayWithTheirGivers) {
  LinkedMatches all{3};
  all.delay_ms = 100;
  ally(all, 0, 1);
  ally(all, 0, 2);
  for (i32 i = 0; i < 41; ++i) all.add(0, type_tank, 100 + 80 * (i % 10), 100 + 80 * (i / 10));
  std::vector<u16> gifts[3];
  for (i32 i = 0; i < 7; ++i) {
    for (const u8 giver : {1, 2}) gifts[giver].push_back(all.add(giver, type_tank, 100 + 80 * i, 500 + 80 * giver));
  }
  all.tick(10);
  for (const u8 giver : {1, 2}) {
    for (const u16 unit : gifts[giver]) transfer_unit(*all[giver].game, unit, 0, nullptr);
  }
  all.tick(40);
  EXPECT_EQ(all.disagreement(), "");
  const World& world = all[0].game->world;
  EXPECT_EQ(world.players[0].units_owned, 50);
  EXPECT_EQ(world.players[1].units_owned + world.players[2].units_owned, 5);
  const std::string line = "A has no room: 5 units stay with C";
  EXPECT_THAT(all[0].lines, ElementsAre(line));
  EXPECT_THAT(all[2].lines, ElementsAre(line));
  EXPECT_THAT(all[1].lines, IsEmpty());
  EXPECT_EQ(all[2].game.unit(gifts[2].back()).action_timer, 0u) << "it takes orders again at once";
}

TEST(SharedMatch, NobodysWordMovesHisUnitsFasterThanTimeGoesBy) {
  LinkedMatches all{2, ridge_setup()};
  const u16 tank = all.add(0, type_tank, 100, 100);
  issue_ground_move(*all[0].game, tank, point_at(900, 100), false);
  all.tick(90);
  const i32 before = all[1].game.unit(tank).x;
  for (i32 tick = 100; tick < 5000; tick += 30) {
    net::RecordWriter forged;
    std::tuple fields{net::Kind::unit_states, u8{0}, tick};
    std::apply(forged, fields);
    EXPECT_TRUE(net_match_receive(all[1].net, 100, forged.bytes));
  }
  EXPECT_LE((all[1].game.unit(tank).x - before) >> 16, 64) << "a second of its way";
}

// Each look at the clock takes a millisecond here, so a frame has time for a few records.
TEST(SharedMatch, AFrameHearsEveryMachineAndNobodyEndlessly) {
  LinkedMatches all{3};
  all.tick(10);
  net::NetMatch& listener = all[2].net;
  listener.host.now_ms = [&] { return all.now_ms++; };
  std::map<u8, int> heard;
  listener.host.chat = [&](u8 player, const std::string&) { ++heard[player]; };
  net::Inboxes inboxes;
  const auto say = [&](u32 player, int times) {
    while (times--) inboxes_put(inboxes, listener, {.player = player, .record = encode(net::Chat{{'a'}})});
  };
  say(100, 1000);
  say(101, 3);
  inboxes_hear(inboxes, listener);
  EXPECT_EQ(heard[1], 3);
  EXPECT_LE(heard[0], 50);
  for (int frame = 0; frame < 1000 && !inboxes.machines.empty(); ++frame) inboxes_hear(inboxes, listener);
  EXPECT_EQ(heard[0], 1000) << "the rest has only waited";

  say(100, 600'000);
  EXPECT_TRUE(listener.seats[0].gone);
  EXPECT_FALSE(listener.seats[1].gone);
  EXPECT_TRUE(inboxes.machines.empty());
}

// Whatever gets through may be nonsense about the sender's own units; the match must bear it without a fault.
TEST(SharedMatch, BearsDamagedRecords) {
  LinkedMatches all{2, with_wrecks_and_meteors()};
  std::vector<std::vector<u8>> samples;
  all[0].net.host.observe = [&](const net::Passage& passage, net::Bytes record) {
    if (passage.sender == 0) samples.emplace_back(record.begin(), record.end());
  };
  for (i32 i = 0; i < 6; ++i) {
    for (const u8 machine : {0, 1}) {
      const u16 unit = all.add(machine, i < 4 ? type_tank : type_aircraft, 300 + 300 * machine, 300 + 50 * i);
      issue_patrol(*all[machine].game, unit, point_at(450, 450), false);
    }
  }
  issue_building_build(*all[0].game, all.add(0, type_factory, 150, 720), type_tank, 5, false);
  place_saved_feature(*all[0].game, 700, 0, nullptr, nullptr);
  all.tick(300);
  all[0].stopped = true;

  std::minstd_rand random{5};
  for (int trial = 0; trial < 40'000; ++trial) {
    std::vector<u8> record = samples[random() % samples.size()];
    for (u32 changes = 1 + random() % 3; changes > 0; --changes) {
      record[random() % record.size()] = static_cast<u8>(random() % 4 ? random() : random() % 3);
    }
    if (random() % 16 == 0) record.resize(1 + random() % (record.size() + 8));
    net_match_receive(all[1].net, 100, record);
    all[1].net.seats[0].units_tick = 0;
    all[1].net.seats[0].gone = false;
    all[1].net.phase = net::NetMatch::Phase::running;
    if (trial % 50 == 0) all.tick();
    ASSERT_FALSE(all[1].game->fault.set) << all[1].game->fault.text << " after kind " << +record[0];
  }
}

}  // namespace
}  // namespace zq::test
