// Who rides on other players' transports, between machines.
#include <gmock/gmock.h>

#include <cmath>

#include "linked-matches.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/land/offline-effects.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/rules/effects/particles.h"
#include "sim/small-game.h"

namespace zq::test {
namespace {

// Puts units of one machine aboard carriers of another and checks that the worlds agree on who
// carries whom. A scene links units directly or orders a load, ticks so that the records can
// travel, and then compares the machines, usually through disagreement(), which is empty when they
// match. Some scenes add delay and loss, others let one machine send false records or miss the
// true ones. The plain aircraft serve where the link alone matters, and the units of small_game
// where a transport has to fly, load and unload by itself.
MatchSetup with_air_transports() {
  MatchSetup setup = flat_setup();
  auto& transport = setup.kinds[type_aircraft].definition;
  transport.ability_flags |= unit_ability_load;
  transport.transport_capacity = 1;
  transport.transport_size = 3;
  return setup;
}

TEST(SharedMatch, APassengerOfAnotherMachineRidesAndFallsWithItsCarrier) {
  LinkedMatches all{3, with_air_transports()};
  ally(all, 0, 1);
  const u16 carrier = all.add(0, type_aircraft, 100, 100), passenger = all.add(1, type_builder, 140, 100);
  all.tick(10);
  // Made on the carrier's machine; the passenger's has to accept it from the wire.
  set_carry_link(*all[0].game, passenger, carrier, 0, 0);
  issue_patrol(*all[0].game, carrier, point_at(900, 100), false);
  all.tick(100);
  // Read on the passenger's own machine. It started at 140 and has no orders, so it can pass 300
  // only by riding along.
  EXPECT_GT(all[1].game.unit(passenger).x >> 16, 300);
  EXPECT_EQ(all.disagreement(), "");
  apply_damage_event(*all[0].game, all[0].game->slots[carrier], nullptr, 1000, 1, 0);
  all.tick(10);
  // Asked of the third machine, which owns neither of the two and has to conclude both deaths from
  // what it hears.
  EXPECT_FALSE(lives(all[2].game.unit(passenger)));
  EXPECT_EQ(all.disagreement(), "");
}

// In full flight over one who drives on: nobody is further from where the other sees him.
TEST(SharedMatch, TransportsLiftAndSetDownOthersUnitsWhateverTheWire) {
  // A perfect wire, then a slow one, then a slow one that loses every second record not sent as
  // reliable.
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
    // Sixty ticks are about two seconds, enough for a link to travel and be answered at 300 ms
    // each way. All three have to name the same carrier.
    const auto everywhere = [&](UnitRef carrier) {
      all.tick(60);
      return ride_on(0) == carrier && ride_on(1) == carrier && ride_on(2) == carrier;
    };
    issue_ground_move(*all[1].game, passenger, point_at(900, 900), false);
    issue_patrol(*all[0].game, transport, point_at(900, 300), false);
    // Measured as the transport's machine sees both, in whole map units. On a slow wire its
    // picture of the passenger lags, and the link is made at just such a moment.
    const auto above = [&] {
      const Unit &carrier = all[0].game.unit(transport), &cargo = all[0].game.unit(passenger);
      return std::hypot((carrier.x - cargo.x) >> 16, (carrier.z - cargo.z) >> 16) < 48;
    };
    for (int ride = 0; ride < 5; ++ride) {
      ASSERT_TRUE(all.run_until(above, 3000));
      set_carry_link(*all[0].game, passenger, transport, 0, 0);
      EXPECT_TRUE(everywhere(UnitRef{transport}));
      set_down(*all[0].game, passenger);
      EXPECT_TRUE(everywhere(no_unit));
      // The goals run from 100 to 700 in steps of 150, so the passenger is on the move again
      // before the next ride.
      issue_ground_move(*all[1].game, passenger, point_at(100 + 150 * ride, 900), false);
    }
    EXPECT_EQ(all.disagreement(), "");
  }
}

TEST(SharedMatch, ANewUnitHasNothingFromTheLastInItsSlot) {
  // The next unit comes into the slot in two ways: after a death that was reported, and after one
  // that the carrier's machine never heard of.
  for (const bool end_is_heard : {false, true}) {
    LinkedMatches all{2, with_air_transports()};
    const u16 carrier = all.add(0, type_aircraft, 100, 100), slot = all.add(1, type_tank, 120, 100);
    all.tick(10);
    set_carry_link(*all[0].game, slot, carrier, 0, 0);
    all.tick(10);
    EXPECT_EQ(all[0].game.unit(slot).carried_by, UnitRef{carrier});
    if (end_is_heard) {  // and the next one has the same number, as after hundreds of others, or with a liar
      const net::Pose pose{point_at(500, 500)};
      // Both records carry the same slot and number 1, so the number does not tell the new tank
      // from the old. They are handed over in the name of machine 1, whose own world still has the
      // old tank, so this case does not compare the worlds.
      for (const auto& record : {encode(net::UnitKilled{{slot, 1}, 1, 50, 1, 0, no_player, pose, 0}),
                                 encode(net::UnitCreated{{slot, 1}, net::name_id("TANK"), pose, 1, 0, 1})})
        EXPECT_TRUE(net_match_receive(all[0].net, 101, record));
    } else {
      all[0].deaf_to = static_cast<u8>(net::Kind::unit_killed);  // as when the connection breaks
      apply_damage_event(*all[1].game, all[1].game->slots[slot], nullptr, 1000, 1, 0);
      all.tick(30);
      // The test has a meaning only if the new tank gets the very slot of the dead one.
      ASSERT_EQ(all.add(1, type_tank, 500, 500), slot);
      EXPECT_EQ(all.disagreement(), "");
    }
    all.tick(10);
    // The old link must be gone, or the new tank would hang on a carrier that it never met.
    EXPECT_EQ(all[0].game.unit(slot).carried_by, no_unit) << end_is_heard;
  }
}

// It has to stay right above him for a moment, though he is heard of only now and then.
TEST(SharedMatch, AnAirTransportTakesSomebodyElsesWalkerOnHisWay) {
  const struct { u32 delay_ms, loss_percent; } wires[] = {{0, 0}, {300, 0}, {300, 20}};
  for (const auto& wire : wires) {
    MatchSetup setup = small_game().setup("knoll");
    // Real units on level ground, so hills play no part in whether the transport can stay above
    // the walker.
    setup.map = flat_setup().map;
    LinkedMatches all{2, setup};
    all.delay_ms = wire.delay_ms;
    all.loss_percent = wire.loss_percent;
    const u16 transport = all.add(0, small_game().type("ARMATLAS"), 300, 100),
              walker = all.add(1, small_game().type("CORCK"), 100, 100);
    issue_patrol(*all[1].game, walker, point_at(900, 100), false);
    all.tick(30);
    issue_load(*all[0].game, transport, walker, false);
    // Asked of the walker's machine, so the link has to get back to its owner before it counts.
    const auto aboard = [&] { return all[1].game.unit(walker).carried_by == UnitRef{transport}; };
    EXPECT_TRUE(all.run_until(aboard, 300)) << wire.delay_ms << " ms, " << wire.loss_percent << " percent";
  }
}

// The first owns a transport and its cargo, the third would like to have them.
struct RealTransports : LinkedMatches {
  // The members below are set up before this body runs, so the units are added first and then get
  // 30 ticks, about a second, to reach the other machines over a wire of 100 ms.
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

  // Gives the carrier's index on each machine in turn, such as "0 0 0 " when nobody carries the
  // unit anywhere.
  std::string carried(u16 unit) {  // by machine
    std::string all;
    for (auto& machine : machines) all += std::to_string(machine->game.unit(unit).carried_by.index) + ' ';
    return all;
  }
  bool loads(u16 carrier, u16 unit) {
    issue_load(*machines[0]->game, carrier, unit, false);
    // The comma runs the lie before every look, so false records can keep coming while the
    // transport is at work.
    return run_until([&] { return lie(), rides(unit, carrier); }, 600);
  }
  bool unloads(u16 carrier, u16 unit, i32 x, i32 z) {
    issue_unload(*machines[0]->game, carrier, point_at(x, z), false);
    if (!run_until([&] { return lie(), rides(unit, 0); }, 600)) return false;
    // Read on machine 1 whoever owns the unit, so the place where it was set down has to be right
    // beyond the transport's own machine.
    const Unit& there = machines[1]->game.unit(unit);
    return std::hypot((there.x >> 16) - x, (there.z >> 16) - z) < 48;
  }
  // Carrier 0 asks whether the unit is free. Machines that are stopped or deaf are passed over,
  // since they cannot be expected to know.
  bool rides(u16 unit, u16 carrier) {
    return std::ranges::all_of(machines, [&](auto& one) {
      return one->stopped || one->deaf_to != 0 || one->game.unit(unit).carried_by.index == carrier;
    });
  }

  std::function<void()> lie = [] {};  // whenever somebody looks
  // Slot numbers follow this order of declaration, as each unit is added while the object is being
  // built.
  u16 transport = add(0, type("ARMATLAS"), 300, 300), cargo = add(0, type("FXAWRIT"), 390, 300),
      pad = add(0, type("FXAPAD"), 300, 180);
  u16 thirds = add(1, type("FXAWRIT"), 300, 380);
  u16 own = add(2, type("FXAWRIT"), 220, 300), far = add(2, type("FXAWRIT"), 900, 900),
      thief = add(2, type("ARMATLAS"), 220, 390), far_thief = add(2, type("ARMATLAS"), 900, 800);
};

TEST(SharedMatch, AfterALieAboutPassengersTheTransportLoadsFliesAndUnloads) {
  // Units are named through pointers to members, because each round builds a new set of machines
  // and the slots are not known before that.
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
  // The liar just sends the record, or also changes its own world, or does so and hears no
  // correction, or goes on lying while the transport works.
  enum Manner { says_so, believes_it, is_deaf, insists };
  for (const auto& lie : lies) {
    for (const Manner manner : {says_so, believes_it, is_deaf, insists}) {
      RealTransports all;
      SCOPED_TRACE(testing::Message() << lie.what << ' ' << manner);
      // Lies that need a full transport start with a real load, without which the rest would test
      // something else.
      ASSERT_TRUE(!lie.on_board || all.loads(all.transport, all.cargo));
      if (manner == is_deaf) all[2].deaf_to = static_cast<u8>(net::Kind::carry_link);
      // A lie without a carrier gives slot 0, which claims that the unit was set down.
      const u16 unit = all.*lie.unit, carrier = lie.carrier ? all.*lie.carrier : u16{0};
      all.lie = [&] {
        // The clock moves by one such step a frame, so the lie is told in one frame of eight:
        // about three times in the 24 ticks below.
        if (all.now_ms / LinkedMatches::tick_ms % 8 != 0) return;
        const net::UnitLife ride{carrier, static_cast<u8>(carrier != 0)};
        net_match_send(all[2].net, 0, encode(net::CarryLink{{unit, 1}, ride, -1, 0}));
        if (manner == believes_it || manner == is_deaf) apply_carry_link(*all[2].game, unit, carrier, -1, 0);
      };
      // The condition is never true, so this just passes 24 ticks with the lie told in its turn.
      all.run_until([&] { return all.lie(), false; }, 24);
      if (manner != insists) all.lie = [] {};
      // Skipped where the cargo is on board already. The transport then has to finish a whole
      // round with its own cargo and another with somebody else's unit.
      EXPECT_TRUE(lie.on_board || all.loads(all.transport, all.cargo)) << all.carried(all.cargo);
      EXPECT_TRUE(all.unloads(all.transport, all.cargo, 600, 340)) << all.carried(all.cargo);
      EXPECT_TRUE(all.loads(all.transport, all.thirds)) << all.carried(all.thirds);
      EXPECT_TRUE(all.unloads(all.transport, all.thirds, 500, 200)) << all.carried(all.thirds);
      all.tick(10);
      // The lies may well have been refused, and disagreement() would report that before it looked
      // at the worlds.
      for (auto& machine : all.machines) machine->net.refused_records = 0;
      // The deaf machine believes its own lie and cannot be told otherwise, so its world is left
      // out.
      all[2].stopped = manner == is_deaf;
      EXPECT_EQ(all.disagreement(), "");
    }
  }
}

// The transport of machine 0 is itself the cargo here. Once set down it must be free to load and
// carry again, with nothing left over from its own ride.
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
  // In map units; at 16 to a cell the land begins with column 32.
  static constexpr i32 first_dry = 512;

  Shore() : LinkedMatches{3, with_a_shore()} {
    delay_ms = 100;
    for (auto& machine : machines) {
      // The effects are kept in a deque because it does not move its elements when it grows, and
      // each match holds a pointer to its own.
      effects.emplace_back(*this).bind(*machine->game);
      machine->game.services.effects = &effects.back();
    }
  }
  // Runs before the matches in the base are destroyed, so the effects still have something to let
  // go of.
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
  // What the scripts want to show is of no interest here; they just have to run.
  void effect(const sim::unit_effects::Event&) override {}

  std::deque<sim::unit_effects::OfflineEffects> effects;
};

TEST(SharedMatch, ABargeSetsAnAllysUnitsDownOnTheShore) {
  Shore all;
  ally(all, 0, 1);
  const u16 barge = all.add(0, small_game().type("ARMTSHIP"), 460, 500);
  for (const i32 row : {440, 500, 560}) {
    // The walker waits 33 inside the land, and the barge starts 52 out in the water.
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
    // The walker's own machine must have it on dry ground, not merely near the place that was
    // asked for.
    EXPECT_GE(there.x >> 16, Shore::first_dry) << row;
    EXPECT_LT(std::hypot((there.x >> 16) - 560, (there.z >> 16) - row), 64) << row;
    // Its owner has to have command of it again, and the barge's machine has to see it walk off.
    issue_ground_move(*all[1].game, walker, point_at(900, row), false);
    EXPECT_TRUE(all.run_until([&] { return all[0].game.unit(walker).x >> 16 > 800; }, 900)) << row;
    EXPECT_EQ(all.disagreement(), "");

    // The walker is past 800 by now and the barge was left near the shore, so the link must not
    // last.
    set_carry_link(*all[0].game, walker, barge, -1, 0);  // no crane reaches so far
    all.tick(30);
    EXPECT_TRUE(carried_everywhere_by(0));
  }
}

// The owner of the tank never hears that it is to be lifted. The others may not wait for its
// answer for ever, and the transport has to become free for its own cargo.
TEST(SharedMatch, WhoseMachineNeverAnswersIsSetDownAgain) {
  RealTransports all;
  all[2].deaf_to = static_cast<u8>(net::Kind::carry_link);
  // The deaf machine is passed over in this check, so false means that the other two never agreed
  // on the tank being aboard.
  ASSERT_FALSE(all.loads(all.transport, all.own));
  all.tick(300);
  EXPECT_EQ(all.carried(all.own), "0 0 0 ");
  EXPECT_TRUE(all.loads(all.transport, all.cargo));
  all[2].stopped = true;
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, APassengerIsLeftOnAThirdsPadUntilItIsToldToGo) {
  RealTransports all;
  const u16 passenger = all.add(1, all.type("FXAWRIT"), 220, 430), near_pad = all.add(0, all.type("FXAPAD"), 220, 520);
  all.tick(30);
  // First the liar's transport of the other scenes, here used honestly, then a pad that belongs to
  // machine 0. The passenger is machine 1's, so with the pad three owners are involved.
  for (const u16 carrier : {all.thief, near_pad}) {
    set_carry_link(*all[2].game, passenger, carrier, -1, 0);
    // Long enough for anything that waits for an answer to end the ride by mistake.
    all.tick(400);
    EXPECT_TRUE(all.rides(passenger, carrier)) << all.carried(passenger);
  }
  EXPECT_EQ(all.disagreement(), "");
  issue_ground_move(*all[1].game, passenger, point_at(600, 520), false);
  // Watched from the third machine: the order of the owner alone has to end the ride everywhere.
  EXPECT_TRUE(all.run_until([&] { return all[2].game.unit(passenger).x >> 16 > 560; }, 900));
  EXPECT_TRUE(all.rides(passenger, 0)) << all.carried(passenger);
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
  // The same two records reach the two machines in opposite order, as the wire keeps the order
  // between any two. Both must come to the same end: the transport on the pad and no tank aboard
  // it.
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
    // Gives a number from 0 up to but not including the limit. The draws come from a generator of
    // the test's own, so a seed repeats the whole run.
    const auto below = [&](u32 limit) { return static_cast<u32>(chance()) % limit; };
    all.delay_ms = below(400);
    all.jitter_ms = below(300);
    // With even seeds the liar also misses what the others say about passengers, so its claims
    // grow older and stranger.
    if (seed % 2 == 0) all[2].deaf_to = static_cast<u8>(net::Kind::carry_link);
    const u16 units[] = {all.transport, all.cargo, all.pad,   all.thirds,
                         all.own,       all.far,   all.thief, all.add(1, all.type("FXAWRIT"), 220, 430)};
    for (u32 lie = 0; lie < 60; ++lie) {
      // About one lie in four claims that the unit was set down. Unit and carrier are drawn apart
      // from each other and may be the same.
      const u16 unit = units[below(8)], carrier = below(4) != 0 ? units[below(8)] : u16{0};
      const net::UnitLife ride{carrier, static_cast<u8>(carrier != 0)};
      net_match_send(all[2].net, 0, encode(net::CarryLink{{unit, 1}, ride, -1, static_cast<u8>(below(7))}));
      // Real work goes on between the lies: loads at 0, 20 and 40, the middle one for somebody
      // else's unit, and an unload 15 lies after each.
      if (lie % 20 == 0) issue_load(*all[0].game, all.transport, lie == 20 ? all.thirds : all.cargo, false);
      if (lie % 20 == 15) issue_unload(*all[0].game, all.transport, point_at(400, 400), false);
      all.tick(1 + below(15));
    }
    all.tick(330);  // whoever waits for an answer has given up
    all.wait(2000);
    // Compares the two honest worlds alone. disagreement() would not do, since it also looks at
    // the liar and at refused records.
    EXPECT_EQ(net::census_difference(net::census(all[0].game->world), net::census(all[1].game->world)), "") << seed;
  }
}

TEST(SharedMatch, NobodysUnitsAreTakenFromAfarNorByWhoCarriesNobody) {
  LinkedMatches all{3, with_air_transports()};
  // Far lies 660 from the transport, and near only 60 from the commander, so the two attempts fail
  // for different reasons: the distance, and a carrier that carries nobody.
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
  // Machine 0 made this link itself, so the question is whether the other two were taken in by it.
  for (const u32 machine : {1, 2}) EXPECT_EQ(all[machine].game.unit(near).carried_by, no_unit);
}

// The other machine's answers come when they are no longer true.
TEST(SharedMatch, WhoIsSetDownAndLiftedAgainAtOnceStaysOnBoard) {
  LinkedMatches all{3, with_air_transports()};
  all.delay_ms = 300;
  const u16 transport = all.add(0, type_aircraft, 100, 100), passenger = all.add(1, type_tank, 140, 100);
  all.tick(30);
  // The gaps are about 165, 400 and 825 ms, while an answer takes 600 ms there and back. With the
  // first two, an answer comes after the passenger's state has changed again.
  for (const u32 ticks : {5, 12, 25}) {
    for (const u16 carrier : {transport, u16{0}, transport}) {
      set_carry_link(*all[0].game, passenger, carrier, -1, 0);
      all.tick(ticks);
    }
    // Asked in every tick, since a late answer might set the passenger down for a moment and leave
    // no trace at the end.
    for (int tick = 0; tick < 60; ++tick, all.tick())
      ASSERT_EQ(all[0].game.unit(passenger).carried_by, UnitRef{transport}) << ticks;
    EXPECT_EQ(all.disagreement(), "") << ticks;
  }
}

TEST(SharedMatch, NobodyIsOnBoardBecauseHisOwnMachineSaysSo) {
  MatchSetup setup = with_air_transports();
  // Makes the factory count as a pad, which lets the scene do without real units.
  setup.kinds[type_factory].definition.unit_flags |= unit_flag_air_base;
  LinkedMatches all{3, setup};
  all.delay_ms = 100;
  ally(all, 0, 1);  // or they would chase each other
  const u16 transport = all.add(0, type_aircraft, 100, 100), pad = all.add(0, type_factory, 300, 300);
  const u16 cargo = all.add(0, type_tank, 100, 160), near = all.add(1, type_tank, 160, 100),
            far = all.add(1, type_tank, 420, 420), plane = all.add(1, type_aircraft, 380, 300);
  all.tick(10);
  // Gives a claim 30 ticks, about a second, to spread and be answered before all three machines
  // are asked.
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
      // Links the unit in the passenger's own world, from where it goes out like a true ride. The
      // other branch sends the bare record and leaves that world alone.
      set_carry_link(*all[1].game, lie.unit, lie.carrier, -1, 0);
    } else {
      net_match_send(all[1].net, 0, encode(net::CarryLink{{lie.unit, 1}, {lie.carrier, 1}, -1, 0}));
    }
    EXPECT_TRUE(carried_by(lie.unit, 0)) << lie.what;
    // After each lie the transport still has to take its real cargo, which it could not if the
    // false passenger held its place.
    set_carry_link(*all[0].game, cargo, transport, 0, 0);
    EXPECT_TRUE(carried_by(cargo, transport)) << lie.what;
    set_down(*all[0].game, cargo);
    EXPECT_TRUE(carried_by(cargo, 0)) << lie.what;
    EXPECT_EQ(all.disagreement(), "") << lie.what;
  }
  // The counterpart to the lies: an aircraft on a pad is accepted although its own machine is the
  // one that says so.
  set_carry_link(*all[1].game, plane, pad, 0, 0);
  EXPECT_TRUE(carried_by(plane, pad)) << "pads are for everybody";
}

}  // namespace
}  // namespace zq::test
