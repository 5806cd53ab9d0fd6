// What a saved game gives back: late in a match, from the game's own sections alone, and under other preferences.
#include <gmock/gmock.h>

#include <cmath>
#include <fstream>
#include <functional>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/console/match-console.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/match-clock.h"
#include "app/match/menus/match-menus.h"
#include "app/match/setup/meteors.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/mission-start.h"
#include "app/screens/frontend/frontend-hosts.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/frontend/preferences/preference-host.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/save-match.h"
#include "app/screens/settings/apply-settings.h"
#include "app/screens/settings/next-game.h"
#include "app/screens/settings/settings-state.h"
#include "assets/store/asset-store.h"
#include "checks/headless/headless-match.h"
#include "data/legacy-defs.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "saves/saved-game.h"
#include "sim/match-runtime/combat/damage.h"
#include "sim/match-runtime/combat/health.h"
#include "sim/match-runtime/digests/trace-recorder.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/routes.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/commands.h"
#include "sim/match-runtime/units/carry.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/scenario/scenario.h"
#include "support/places.h"
#include "ui/dialogs/dialog-stack.h"

using namespace zq;
using namespace zq::app;
using testing::HasSubstr;
namespace persist = data::persist;
namespace features = sim::feature_runtime;

namespace {

// Checks what survives a trip through a saved game. A test starts a program over a temporary
// folder, begins a skirmish or mission, writes it to one file, often edits that file's accounts,
// and loads it again, in the same program or in a new one. What the loaded match does is then held
// against what the unbroken match did: tick digests, stores, orders, camera, preferences.
// start_program or start_mission has to come first, because the other helpers reach through
// runtime, and match() needs a running match. Each save replaces the file of the one before.
struct LoadedMatches : testing::Test {
  // Declared ahead of file, which takes its path from it. Members are destroyed in reverse order,
  // so the folder outlives the program that works in it.
  test::TemporaryFolder folder;
  const std::filesystem::path file = folder / "game.sav";
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::unique_ptr<Runtime> runtime;

  LoadedMatches() { assets.discover("", {}); }
  // The body of a destructor runs before the members go, so the dialogs are reset while runtime
  // still exists.
  ~LoadedMatches() override { ui::frontend_dialogs::reset_dialogs(); }

  // The player and `computers` others on the knoll; the first of them is an ally where there are two.
  void start_program(int rows = 4, int computers = 1) {
    // The old program goes before its preferences file is rewritten. Without this, the assignment
    // at the end would build the new Runtime while the old one was still alive.
    runtime.reset();
    Options options;
    options.game_dir = test::program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    {
      // Opening the stream empties the file, so nothing that an earlier program stored is left in
      // it. The enclosing block closes the stream, and so flushes it, before Runtime is made.
      std::ofstream preferences{*options.preferences_file};
      const auto set = [&](const std::string& key, auto value) {
        preferences << "\"Brunmark" << key << "\" \"" << value << "\"\n";
      };
      preferences << "zaqmire-preferences 1\n";
      set("|SkirmishMap", "knoll"), set("|SkirmishCommanderDeath", 0), set("|NumSkirmishPlayers", rows);
      // Player lines are written just where there are two or more computers. With two, player 0
      // has controller 1 and group 1, player 1 has controller 2 and group 1, and player 2 has
      // controller 2 and group 2.
      for (int i = 0; computers > 1 && i <= computers; ++i) {
        const std::string player = "\\\\Skirmish|Player" + std::to_string(i);
        set(player + "Controller", i ? 2 : 1), set(player + "AllyGroup", i < 2 ? 1 : 2);
      }
    }
    options.mute = options.unattended = options.fixed_clock = true;
    // The same seed for each program, so that two programs differ by what a test does to them. A
    // test that wants another deal sets the option after this call.
    options.seed = 24;
    runtime = std::make_unique<Runtime>(std::move(options), assets, Extension{}, nullptr, nullptr, nullptr);
  }
  // The number counts from one and selected_mission from zero, so mission 7 is stored as 6. A
  // failed ASSERT leaves this helper alone; the test that called it runs on.
  void start_mission(std::size_t number) {
    start_program();
    discover_campaigns(*runtime);
    campaign_state(*runtime).selected_mission = number - 1;
    start_campaign_mission(*runtime);
    ASSERT_TRUE(runtime->match) << runtime->state.status_text;
  }
  sim::match_runtime::Match& match() { return *runtime->match; }

  // Answers the digest of each tick.
  std::vector<u64> play(int ticks) {
    std::vector<sim::trace::UnitSide> sides(match().world.unit_count);
    std::vector<u64> digests;
    for (int i = 0; i < ticks; ++i) {
      step_match_simulation(*runtime);
      // Taken after the step, so element 0 describes the match one tick after the call and not the
      // moment of the call itself.
      digests.push_back(match_tick_digest(match(), sides)[sim::trace::Section::total].value);
    }
    return digests;
  }
  void save() { ASSERT_TRUE(save_match_game(*runtime, file, "", 1)) << runtime->state.status_text; }
  // The status text travels with the result, so a failed expectation prints the reason that the
  // program gave.
  testing::AssertionResult load() {
    return testing::AssertionResult(load_saved_game(*runtime, file)) << runtime->state.status_text;
  }
  // Reads the file into a bank, hands it to the callback and writes it back to the same path.
  // Where the read fails, the ASSERT returns before the callback and the file stays as it was.
  void change_file(const std::function<void(persist::Bank&)>& change) {
    persist::Bank bank;
    ASSERT_EQ(persist::bank_read_file(bank, file, {persist::saved_game_description, {}}), "");
    change(bank);
    ASSERT_TRUE(persist::bank_write_file(bank, file, persist::saved_game_description));
  }
  // A name that the file does not hold is passed over without a failure, so a misspelt account
  // would quietly test nothing.
  void drop_accounts(std::initializer_list<std::string> names) {
    change_file([&](persist::Bank& bank) {
      std::erase_if(bank.accounts, [&](const auto& account) { return std::ranges::count(names, account.name) != 0; });
    });
  }

  // The records of the features that move or burn, that lie still, and that are free.
  std::array<std::vector<i64>, 3> feature_lists() {
    std::array<std::vector<i64>, 3> lists;
    const World& world = match().world;
    for (u8 list = 0; list < lists.size(); ++list) {
      const auto* record = features::feature_record(world, feature_list_head(world, features::FeatureList{list}));
      // The bound ends the walk after at most pool_size + 1 records, so links that run in a circle
      // give a list that is too long instead of a test that hangs.
      for (; record && lists[list].size() <= features::pool_size;
           record = features::feature_record(world, record->next)) {
        // The distance from the start of the records is an index. Unlike an address, it can be
        // compared between the match that was saved and the one that was loaded.
        lists[list].push_back(record - world.feature_records);
      }
    }
    return lists;
  }
};

}  // namespace

TEST_F(LoadedMatches, ALateMatchWithWrecksFireAndParalysisGoesOnTickForTick) {
  start_program(4, 2);
  start_benchmark_skirmish(*runtime);
  for (int i = 0; i < 12'000; ++i) step_match_simulation(*runtime);
  World& world = match().world;
  // Every seventh cell is lit. The place is split by the width: with 100 cells to a row, place 707
  // is column 7 of row 7.
  for (i32 place = 0; place < world.width_cells * world.height_cells; place += 7) {
    ignite_saved_feature(match(), place % world.width_cells, place / world.width_cells);
  }
  for (Unit& unit : match().state.units) {
    // A type_index of zero marks an empty slot. A unit whose index divides by both 3 and 7, such
    // as 21, is paralysed first and killed afterwards.
    if (unit.type_index && unit.index % 3 == 0) paralyze(match(), match().slots[unit.index], 300);
    if (unit.type_index && unit.index % 7 == 0)
      kill_unit(match(), unit.index, sim::match_runtime::DeathKind::left_wreck);
  }
  play(10);
  // These checks make sure that the match holds what the test is about. Without burning or still
  // features and units with the 0x10 bit, equal digests would prove much less.
  const auto [active, settled, unused] = feature_lists();
  ASSERT_FALSE(active.empty());
  ASSERT_FALSE(settled.empty());
  ASSERT_TRUE(std::ranges::any_of(match().state.units, [](const Unit& unit) { return unit.activation & 0x10; }));
  save();
  // Recorded after the save, so the first digest belongs to the first tick past the saved moment,
  // just as in the loaded run. The lists are read once both runs are 1500 ticks further.
  const std::vector<u64> unbroken = play(1500);
  const auto lists = feature_lists();

  ASSERT_TRUE(load());
  const std::vector<u64> loaded = play(1500);
  // The distance to the first difference is the number of leading ticks that agree. If tick 201
  // were the first to differ, the failure would show 200 against 1500.
  EXPECT_EQ(std::ranges::mismatch(loaded, unbroken).in1 - loaded.begin(), 1500) << "ticks that are the same";
  EXPECT_EQ(feature_lists(), lists);
}

TEST_F(LoadedMatches, TheGamesOwnSectionsAloneGiveBackStoresStatesAndOrders) {
  // Both runs go this many ticks past the save before they are compared, so this test does not ask
  // for equality at the very moment of loading.
  constexpr int settled = 35;
  // Lays the match out as rows of numbers: two rows for the stores of the first two players, then
  // one for each living unit of player 0 with the kinds of its queued orders behind it. A unit
  // that is lost changes the number of rows. Current energy is left out, and so are the targets of
  // the orders. The factor 1.f is there because braces refuse to narrow an integer to f32.
  const auto state = [&] {
    std::vector<std::vector<f32>> all;
    for (const Player& p : std::span{match().world.players}.first(2)) {
      all.push_back({p.metal, p.metal_storage, p.energy_storage});
    }
    for (const Unit& u : match().state.units) {
      if (!u.type_index || u.player_id != 0) continue;
      all.push_back(
          {1.f * u.index, 1.f * u.health, 1.f * u.activation, 1.f * u.activation_extra, 1.f * u.action_timer});
      for (const auto* order = match().unit_views[u.index].queue.primary; order; order = order->next) {
        all.back().push_back(order->kind);
      }
    }
    return all;
  };
  start_mission(7);
  play(100);
  EXPECT_GE(match().world.players[0].metal, 5000) << "the mission's own storage holds them";
  for (Unit& unit : match().state.units) {
    if (!unit.type_index || unit.player_id != 0) continue;
    // Positions carry 16 fractional bits, so 300 << 16 is 300 whole units further along z. Units
    // that cannot move have their activation toggled instead, which gives both kinds a state to
    // bring back.
    if (unit.has_movement) issue_patrol(match(), unit.index, {unit.x, 0, unit.z + (300 << 16)}, false);
    if (!unit.has_movement) toggle_activation(match(), unit.index, 1);
  }
  play(5);
  save();
  play(settled);
  const auto unbroken = state();

  drop_accounts({"RuntimeContinuity", "ApplicationSave"});
  // A new Runtime does the loading, so whatever comes back has to come from the file and not from
  // the memory of the mission that was saved.
  start_program();
  ASSERT_TRUE(load());
  play(settled);
  EXPECT_EQ(state(), unbroken);
}

TEST_F(LoadedMatches, HaveRoomForTensOfThousandsOfUnits) {
  start_program();
  start_benchmark_skirmish(*runtime);
  save();
  change_file([](persist::Bank& bank) {
    ASSERT_TRUE(persist::bank_select_account(bank, "RuntimeContinuity"));
    const auto scripts = persist::bank_find_blob(bank, "Script Continuity");
    ASSERT_TRUE(scripts && scripts->size() > 8);
    const std::size_t units = (*scripts)[4];
    // Takes the average block for one unit and scales it to 40,000 units. The limit is 4,194,304
    // bytes, so 104 bytes a unit still pass with 4,160,000, while 105 would need 4,200,000.
    EXPECT_LT(scripts->size() / units * 40'000, 4u << 20) << "a larger block is refused when the game is loaded";
  });
}

TEST_F(LoadedMatches, ShowThePlaceThatWasSeen) {
  start_program();
  start_benchmark_skirmish(*runtime);
  set_camera(*runtime, {96, 80});
  // The view is read back and not assumed to be the point asked for. Moving the camera after the
  // save means that a load which left it alone would fail.
  const MapPoint seen = view_camera(*runtime);
  save();
  set_camera(*runtime, {300, 200});
  ASSERT_TRUE(load());
  EXPECT_EQ(view_camera(*runtime), seen);
}

TEST_F(LoadedMatches, AGameThatWouldBeRefusedReplacesNoOlderOne) {
  start_program();
  start_benchmark_skirmish(*runtime);
  save();
  match().routes->search_jobs.jobs.budget = 1u << 30;  // a command of developers sets it
  EXPECT_FALSE(save_match_game(*runtime, file, "", 1));
  EXPECT_EQ(runtime->state.status_text, "Save: the saved path-search scheduler budget is invalid");
  // The load proves that the refused save left the earlier file whole.
  EXPECT_TRUE(load());
}

TEST_F(LoadedMatches, ComeBackWhateverCommandsHaveChanged) {
  for (const char* line : {"burnall", "ai", "ai 1", "control 1", "armpw 5"}) {
    start_program();
    start_benchmark_skirmish(*runtime);
    play(50);
    console_execute(*match_console(*runtime), line, ui::console::every_group);
    play(50);
    save();
    // Read after the command, so if the command changed who is played, the changed player is the
    // one that has to come back.
    const u8 played = match().world.local_player;
    EXPECT_TRUE(load()) << line;
    ASSERT_TRUE(runtime->match) << line;
    EXPECT_EQ(match().world.local_player, played) << line;
    EXPECT_EQ(match().world.players[played].controller, controller::human) << line;
    play(50);
  }
}

TEST_F(LoadedMatches, TheRowsOfTheSkirmishScreenDoNotMatter) {
  // Covers a program with fewer rows than the saved one, twice, and one with more. The world
  // digest is taken before play(300), because it has to describe the saved moment.
  for (const auto& [saved_with, loaded_with] : {std::pair{10, 4}, {4, 2}, {2, 10}}) {
    start_program(saved_with);
    start_benchmark_skirmish(*runtime);
    play(100);
    save();
    const u64 world = match_world_digest(*runtime);
    const std::vector<u64> unbroken = play(300);
    start_program(loaded_with);
    ASSERT_TRUE(load()) << saved_with;
    EXPECT_EQ(match_world_digest(*runtime), world) << saved_with;
    EXPECT_EQ(play(300), unbroken) << saved_with;
  }
}

TEST_F(LoadedMatches, BeginAnewWithTheSameAlliesStoresAndDifficulty) {
  start_program(4, 2);
  start_benchmark_skirmish(*runtime);
  frontend_session(*runtime).skirmish.slots[0].metal = 3000;
  frontend_session(*runtime).skirmish.slots[1].energy = 500;
  restart_match(*runtime);
  const auto allied = [&](int one, int other) { return match().world.players[one].allies[other] != 0; };
  const auto stores = [&] {
    const Player* players = match().world.players;
    return std::array{players[0].metal, players[0].energy, players[1].metal, players[1].energy};
  };
  const std::array begun = stores();
  // Player 0 has the 3000 metal set above and player 1 the 500 energy; the other two amounts are
  // 1000.
  ASSERT_EQ(begun, (std::array{3000.f, 1000.f, 1000.f, 500.f}));
  ASSERT_TRUE(allied(0, 1) && !allied(0, 2));
  // What a player holds now and what he began with are separate. After the load, a restart has to
  // give 3000 metal again and not 12, while the changed difficulty has to last through it.
  match().world.players[0].metal = 12;
  match().world.ai_difficulty = 2;
  save();
  ASSERT_TRUE(load());
  EXPECT_EQ(match().world.ai_difficulty, 2);
  const Player& own = match().world.players[0];
  EXPECT_TRUE(own.allied_by[1] && !own.allied_by[2]) << "the lights beside their names";
  restart_match(*runtime);
  ASSERT_TRUE(runtime->match) << runtime->state.status_text;
  EXPECT_EQ(stores(), begun);
  EXPECT_EQ(match().world.ai_difficulty, 2);
  EXPECT_TRUE(allied(0, 1) && allied(1, 0));
  EXPECT_FALSE(allied(0, 2) || allied(1, 2) || allied(2, 0));
}

TEST_F(LoadedMatches, TheSummaryHoldsAndMissingSectionsHaveTheirDefaults) {
  start_mission(2);
  save();
  drop_accounts({"RuntimeContinuity", "Units", "ModProfile"});
  change_file([](persist::Bank& bank) {
    persist::bank_select_account(bank, "Summary");
    persist::bank_set_int(bank, "maxunits", 77);
  });
  ASSERT_TRUE(load());
  EXPECT_EQ(match().world.units_per_player, 77);
  // The limit of the loaded game stands for the next game only as long as that match lasts, which
  // the check after leave_match shows.
  EXPECT_EQ(next_game_unit_limit(*runtime), 77);
  leave_match(*runtime);
  EXPECT_NE(next_game_unit_limit(*runtime), 77) << "the next game has the player's own limit";

  start_program();
  start_benchmark_skirmish(*runtime);
  frontend_session(*runtime).state.mission_results[3] = 'W';
  const MapPoint start = match_camera(*runtime).position;
  ASSERT_NE(start.y, 0);
  save();
  // Without these accounts the camera is expected within 64 of the height on the map where the
  // skirmish began, and the next meteor strike at 0.
  drop_accounts({"Camera", "Meteor"});
  start_program();
  ASSERT_TRUE(load());
  EXPECT_EQ(frontend_session(*runtime).state.mission_results[3], 'W');
  EXPECT_NEAR(match_camera(*runtime).position.y, start.y, 64);
  EXPECT_EQ(match_meteors(*runtime).next_strike, 0u);
}

TEST_F(LoadedMatches, AUnitAtTheFarEdgeOfTheLargestMapsCanBeSaved) {
  start_program();
  start_benchmark_skirmish(*runtime);
  const auto unit = std::ranges::find_if(match().state.units, [](const Unit& one) { return one.type_index != 0; });
  const i32 place = unit->x;
  // This is 2,146,959,360, about eight whole units below the largest i32, so adding even a small
  // distance to it in 32 bits would overflow.
  unit->x = 32'760 * 65536;
  EXPECT_TRUE(save_match_game(*runtime, file, "", 1)) << runtime->state.status_text;
  unit->x = place;
}

TEST_F(LoadedMatches, StillKnowWhoStartedWhere) {
  start_program(4, 2);
  start_benchmark_skirmish(*runtime);
  frontend_session(*runtime).preferences.skirmish_location = 0;
  // Set after the program was made and before start_skirmish deals the places. The seed has to
  // give an order that is not sorted, or places handed out in plain order would pass as well.
  runtime->options.seed = 16;
  start_skirmish(*runtime, run_unit_limit(*runtime));
  const StartPositions dealt = start_positions(*runtime);
  EXPECT_FALSE(std::ranges::is_sorted(std::span{dealt}.first(3))) << "which another deal could not give back";
  save();
  // The second round loads a file that was itself written from a loaded game, so the positions
  // have to survive being saved again.
  for (int again = 0; again < 2; ++again) {
    start_program();
    runtime->options.seed = 25;
    ASSERT_TRUE(load());
    EXPECT_EQ(start_positions(*runtime), dealt);
    save();
  }
}

TEST_F(LoadedMatches, SettingsStoredMeanwhileKeepThePlayersOwnSkirmish) {
  start_program();
  start_benchmark_skirmish(*runtime);
  save();
  change_file([](persist::Bank& bank) {
    persist::bank_select_account(bank, "Summary");
    // Gives the saved game rules of its own. If loading let them into the player's preferences,
    // the text that stored() gathers would change.
    for (const char* rule : {"Mapping", "LineOfSight", "Location"}) persist::bank_set_int(bank, rule, 0);
  });
  const auto stored = [this] {
    std::string all;
    for (const auto& [key, value] : runtime->preferences.make().values) {
      if (key.find("Skirmish") != key.npos) all += key + "=" + value + "\n";
    }
    return all;
  };
  frontend_hosts(*runtime).save_preferences();
  const std::string own = stored();
  const auto store_settings = [this] {
    frontend_hosts(*runtime).save_preferences();
    const auto settings = engine_settings(*runtime);
    EXPECT_FALSE(save_engine_settings(*runtime, settings, settings));
  };
  ASSERT_TRUE(load());
  store_settings();
  EXPECT_EQ(stored(), own);
  campaign_state(*runtime).selected_mission = 0;
  discover_campaigns(*runtime);
  leave_match(*runtime);
  start_campaign_mission(*runtime);
  ASSERT_TRUE(runtime->match) << runtime->state.status_text;
  store_settings();
  EXPECT_EQ(stored(), own);
}

TEST_F(LoadedMatches, ANewUnitIsToldBeforeTheRunningMissionIsLeft) {
  start_program();
  start_benchmark_skirmish(*runtime);
  play(50);
  save();
  start_mission(1);
  // This load succeeds from a running mission, so the refusal below comes from the added unit. It
  // also replaces the mission, which is why the mission is started once more.
  EXPECT_TRUE(load());
  start_mission(1);
  std::filesystem::create_directories(folder / "more/units");
  std::ofstream{folder / "more/units/newpw.fbi"}
      << "[UNITINFO]{UnitName=NEWPW;Objectname=armpw;ContentOrigin=independent;}";
  constexpr std::string_view units[] = {"units/*.fbi"};
  assets.prepend_loose_overlay(folder / "more", units);
  EXPECT_FALSE(load());
  EXPECT_THAT(runtime->state.status_text, HasSubstr("the saved computer-player runtime does not fit this match"));
  EXPECT_TRUE(runtime->match && campaign_state(*runtime).session_active);
}

// Games of earlier versions name only its title.
TEST_F(LoadedMatches, AMissionIsFoundByItsTitle) {
  start_mission(2);
  const std::string map = selected_map(*runtime).name;
  save();
  change_file([](persist::Bank& bank) {
    persist::bank_select_account(bank, "Summary");
    // The count of two makes the test fail if the save gains or loses such a field, instead of
    // going on with a file that still identifies the mission in another way.
    EXPECT_EQ(
        std::erase_if(bank.account()->fields,
                      [](const auto& field) { return field.name.starts_with("Mission") && field.name != "Mission"; }),
        2u);
  });
  start_mission(1);
  ASSERT_TRUE(load());
  EXPECT_EQ(selected_map(*runtime).name, map);
}

TEST_F(LoadedMatches, AFileThatFailsLeavesTheRunningMatchOrNone) {
  // Saves afresh and then overwrites one byte, so damage from an earlier step is gone. The blob
  // has to exist, because the result of find is used unchecked, while at() throws for a place
  // beyond its end.
  const auto change_blob = [&](const char* name, std::size_t place, u8 value) {
    save();
    change_file([&](persist::Bank& bank) {
      persist::bank_select_account(bank, "RuntimeContinuity");
      std::ranges::find(bank.account()->blobs, name, &persist::BankBlob::name)->bytes.at(place) = value;
    });
  };
  start_program();
  start_benchmark_skirmish(*runtime);
  play(50);
  change_blob("Computer Player Runtime", 5, 3);  // the number of types
  play(50);
  EXPECT_FALSE(load());
  EXPECT_THAT(runtime->state.status_text, testing::StartsWith("Saved game start: the saved computer-player"));
  ASSERT_TRUE(runtime->match);
  // The file was saved at tick 50 and the match played on to 100. Still being at 100 shows that
  // the refusal came before the running match was touched.
  EXPECT_EQ(match().world.game_tick, 100);

  save();
  change_file([](persist::Bank& bank) {
    persist::bank_select_account(bank, "RuntimeContinuity");
    const auto bytes_of = [&](const char* name) -> auto& {
      return std::ranges::find(bank.account()->blobs, name, &persist::BankBlob::name)->bytes;
    };
    bytes_of("Movement Map Projection").at(8) = 99;
    // Flipping a bit makes the byte differ whatever it held. The changed classes are what lets the
    // bad projection above pass; with the classes intact, the same 99 is refused further down.
    bytes_of("Movement Classes").back() ^= 1;
  });
  EXPECT_TRUE(load()) << "where a mod has other classes now, the maps of the new match hold";

  change_blob("Movement Map Projection", 8, 99);  // a movement class that only the match can tell is unknown
  EXPECT_FALSE(load());
  EXPECT_THAT(runtime->state.status_text, HasSubstr("the saved movement-map projection does not fit this match"));
  // Unlike the first failure, this one comes when the old match has already been given up, so the
  // player ends on a menu screen with no match.
  EXPECT_FALSE(runtime->match);
  EXPECT_EQ(runtime->state.screen, Screen::single_player);
}

TEST_F(LoadedMatches, PreferencesThatCannotBeWrittenAreToldOnceAndStopNothing) {
  start_program();
  // On Linux /dev/full is a device and not a folder, so no file can be opened beneath it.
  runtime->preferences.make().file = "/dev/full/preferences.conf";
  testing::internal::CaptureStderr();
  start_benchmark_skirmish(*runtime);
  frontend_session(*runtime).preferences.scroll_speed += 1;
  EXPECT_NO_THROW(frontend_hosts(*runtime).save_preferences());
  const std::string told = testing::internal::GetCapturedStderr();
  EXPECT_THAT(told, HasSubstr("settings were not saved"));
  // The first and the last place of the text are the same exactly when it occurs once. The check
  // before this one rules out that both searches found nothing.
  EXPECT_EQ(told.find("settings were not saved"), told.rfind("settings were not saved")) << told;
  EXPECT_EQ(runtime->state.screen, Screen::match);
}
