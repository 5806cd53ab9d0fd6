// Trees, wrecks and meteors between machines: they belong to nobody, and one machine judges them.
#include <gmock/gmock.h>

#include <cstring>

#include "linked-matches.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/weapons/weapon-execution.h"

namespace zq::test {
namespace {

// The meteor is launched on machine 0, the units belong to machines 0 and 1, and the results are
// read on machine 2, so the test also covers a machine that owns nothing in the scene.
TEST(SharedMatch, AMeteorHurtsUnitsAndFeaturesOnce) {
  LinkedMatches all{3, with_wrecks_and_meteors()};
  // Column 32, row 32 of a map 64 plots wide. With 16 units to a plot it begins at 512, 512, so
  // the meteor aimed at 520, 520 comes down on it.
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
  // One hit takes 60 of 400. If two machines both applied it, 280 would be left instead of 340.
  EXPECT_EQ(all[2].game.unit(own).health, 400 - 60);
  EXPECT_EQ(all[2].game.unit(other).health, 400 - 60);
  // 0 is the index of the wreck's definition, while an empty plot reads feature_word::none. The
  // wreck outlasts one hit and goes with the second, so a hit that counted twice would show here
  // already.
  EXPECT_EQ(all[2].game->world.plots[plot].feature, 0);
  strike();
  EXPECT_EQ(all[2].game->world.plots[plot].feature, feature_word::none);
}

// Where another add-on has its number it gets another one, and the third machine lacks it.
TEST(SharedMatch, AWeaponDoesTheSameWhateverItsNumberOnAMachine) {
  constexpr u8 elsewhere = 255;
  std::vector setups(3, with_wrecks_and_meteors());
  setups[0].weapons.back().flags |= weapon_flag_interceptor;
  setups[1].weapons.back().weapon_id = elsewhere;
  setups[2].weapons.pop_back();
  LinkedMatches all{setups};
  World &host = all[0].game->world, &guest = all[1].game->world;
  const u16 shooter = all.add(0, type_builder, 480, 480), other = all.add(1, type_builder, 560, 560);
  for (auto& machine : all.machines) {
    machine->game->world.game_options |= game_option::features_take_damage;
    // Plot 700 is column 60, row 10, which is 960, 160 in units. That is far from the meteor at
    // 520, 520, so the wreck is still whole when the guest strikes it below.
    place_saved_feature(*machine->game, 700, 0, nullptr, nullptr);
  }
  all.tick(10);

  launch_meteor(*all[0].game, meteor + 1, {520 << 16, 300 << 16, 520 << 16}, {0, -15 * 65536, 0}, true);
  all.tick(40);
  EXPECT_EQ(all[1].game.unit(other).health, 400 - 60);

  // Two hits bring a wreck down, as in the test above. They are dealt in the guest's world with
  // the guest's number 255, yet it is the host's plot that has to become empty.
  for (int hit = 0; hit < 2; ++hit)
    damage_feature(guest, feature_host(*all[1].game), 700, 700 % 64, 700 / 64, guest.weapon_defs[elsewhere]);
  all.tick(10);
  EXPECT_EQ(host.plots[700].feature, feature_word::none);

  Projectile* const shot = sim::weapon_execution::spawn_free_projectile(host, meteor + 1, point_at(100, 100), {});
  shot->source_unit = {shooter};
  // A projectile carries its weapon's number plus one, so the guest's copies say 256 where the
  // host's shot says meteor + 1. Both are plain local values, because the hook is called by hand
  // here.
  Projectile interceptor{.weapon = elsewhere + 1, .source_unit = {other}}, its_target = *shot;
  its_target.weapon = elsewhere + 1;
  const auto& hooks = all[1].game->listeners->replication_hooks;
  hooks.shot_intercepted(hooks.user, interceptor, its_target);
  all.wait(100);
  EXPECT_TRUE(shot->state & shot_state::retired);
  EXPECT_EQ(all.disagreement(), "");
}

TEST(SharedMatch, TheJudgeSaysWhatBecameOfAPlot) {
  LinkedMatches all{2, with_wrecks_and_meteors()};
  place_saved_feature(*all[0].game, 700, 0, nullptr, nullptr);  // as if it had grown there
  all.tick(40);
  EXPECT_EQ(all[1].game->world.plots[700].feature, 0);
  const u16 builder = all.add(1, type_builder, 900, 200);
  // Now the word goes the other way: the guest reclaims in its own world, and the judge's plot has
  // to become empty. The builder at 900, 200 stands close to the wreck at 960, 160.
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
  // Done on machine 2 alone. The new wreck on 701 pushes out the one on 700, so two plots are now
  // wrong there: 700 is checked by name below, 701 through the comparison of the machines.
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
  // Stops as soon as the judge's wreck shows up, so that the clearing follows with no tick
  // between. It is an ASSERT because clearing a plot that was still empty would prove nothing.
  ASSERT_TRUE(all.run_until([&] { return world.plots[700].feature == 0; }, 60));
  clear_plot_feature(world, feature_host(*all[1].game), 700, false);
  EXPECT_EQ(all.disagreement(), "");
}

// Trees that leave a wreck behind, which is larger. They stand on these plots, and burn for as long as each machine
// likes.
struct Woods : LinkedMatches {
  // Has to be the place that emplace_back in with_trees() gives the definition. The wreck is 0, so
  // the setup beneath must bring exactly one feature.
  static constexpr u16 tree = 1;

  explicit Woods(const std::vector<u32>& plots) : LinkedMatches{3, with_trees()} {
    delay_ms = 150;
    // 3000 ticks outlast the tests that keep this value, so a fire there does not end by itself. A
    // test that wants trees to burn down calls burn_for again with fewer ticks.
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
    // Burning down leaves the wreck, while reclaiming leaves nothing. What stands on the plot
    // afterwards therefore tells which of the two won.
    def.burnt_feature = 0;
    def.dead_feature = def.reclamate_feature = -1;
    return setup;
  }

  // The number is a template argument because the lambda captures nothing. It answers alike for
  // whatever sequence is asked: one frame that lasts this many ticks, which makes that the length
  // of the whole fire.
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
  // Lights the tree on machine 0 alone, the judge as long as it runs. The others have to hear of
  // it over the wire.
  void ignite(u32 plot) {
    ignite_feature(machines[0]->game->world, feature_host(*machines[0]->game), static_cast<i32>(plot % 64),
                   static_cast<i32>(plot / 64), false);
  }
  // Looks at machine 0 alone, so it speaks for the others only together with an empty
  // disagreement().
  u16 feature_at(u32 plot) const { return machines[0]->game->world.plots[plot].feature; }
};

TEST(SharedMatch, ATreeThatIsReclaimedWhileTheJudgeSetsItOnFireIsGoneEverywhere) {
  for (const u8 reclaimer : {1, 2}) {
    Woods all{{700}};
    // With a delay of 150 ms the fire is not yet known to the guest when its builder starts. The
    // shift by 20 below is 16 units to a plot in 16.16 fixed point: column 60 becomes 960 << 16.
    all.ignite(700);
    const u16 builder = all.add(reclaimer, type_builder, 100, 100);
    EXPECT_TRUE(reclaim_feature(all[reclaimer].game->world, feature_host(*all[reclaimer].game),
                                all[reclaimer].game.unit(builder), {(700 % 64) << 20, 0, (700 / 64) << 20}));
    all.tick(30);
    EXPECT_EQ(all.disagreement(), "");
    // The fire would last 3000 ticks, so a tree that had been kept would still read 1 here. None
    // means that the reclaiming prevailed over the fire.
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
      // Only this machine's fires end after 20 ticks, the others keep 3000. With machine 2 ahead,
      // the judge must show a wreck long before its own fires would end.
      all.burn_for<20>({ahead});
      for (const u32 plot : burning) {
        all.ignite(plot);
        all.tick();
      }
      all.tick(23);
      EXPECT_EQ(all.disagreement(), "");
      // The wreck is larger than a tree and may take the neighbour's plot with it. Which of the
      // two wrecks remains is left open, as long as the machines agree.
      EXPECT_TRUE(all.feature_at(700) == 0 || all.feature_at(701) == 0);
    }
  }
}

TEST(SharedMatch, ATreeThatBurnsAsSoonAsItHasGrownBurnsEverywhere) {
  Woods all{{}};
  // Planted and lit on the judge with no tick between, so the others learn of the tree and of its
  // fire at nearly the same time.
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
      // No seat is played from here. Whatever happens in this world comes from its own ticks and
      // the records passed on to it.
      seats[i].controller = game_->world.players[i].controller = controller::remote;
      game_->world.setups[i] = seen.game->world.setups[i];
    }
    net_match_begin(net_, seats, std::span{game_->world.setups}.first<player_count>(), {}, {});
    net_match_loaded(net_);
    net_match_attach(net_, *game_);
    // The callback keeps this pointer, so a Viewer must stay at its address, which is why the test
    // below holds them by unique_ptr. follow() comes first so that a record is applied at the tick
    // at which the seen machine had it.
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
    // Must come before the viewers are made, since they copy feature_frame from their machine and
    // would otherwise burn for 3000 ticks.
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
        // Separate declarators are evaluated from left to right, so a seed repeats the same deeds.
        // Once machine 1 judges, the machine is 1 + chance() % 2, which leaves out the stopped
        // host.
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

// The host may die when it has told one machine of a new tree and not yet the other.
TEST(SharedMatch, TheNextJudgeSettlesWhatTheLastOneLeftInDoubt) {
  for (const u32 knows : {1, 2}) {
    LinkedMatches all{3, with_wrecks_and_meteors()};
    all[0].stopped = true;
    // Machine 1 judges next. With knows at 1 it has the tree that the other lacks, with 2 it is
    // the other way round. Either outcome will do, provided that both end alike.
    place_saved_feature(*all[knows].game, 700, 0, nullptr, nullptr);
    all.tick(60);
    for (const u8 i : {1, 2}) net_match_player_left(all[i].net, all.first_id);
    all.tick(120);
    EXPECT_EQ(all.disagreement(), "") << knows;
  }
}

}  // namespace
}  // namespace zq::test
