// One run saves and another loads: both tell the same. And saved games that can't be taken as they are.
#include <gmock/gmock.h>

#include <fstream>
#include <functional>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/user-folder/player-folder.h"
#include "app/match/setup/match-content.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/saves/load-match.h"
#include "app/screens/saves/modern-save.h"
#include "app/screens/saves/save-load-state.h"
#include "app/screens/saves/save-match.h"
#include "assets/store/asset-store.h"
#include "checks/headless/headless-save-load.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "saves/saved-game.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/scenario/scenario.h"
#include "sim/rules/sight/match-knowledge.h"
#include "support/places.h"
#include "ui/dialogs/dialog-stack.h"

using namespace zq;
using namespace zq::app;
using testing::HasSubstr;
namespace persist = data::persist;

namespace {

// Two sets of options share one file: a run with saving writes it, a run with loading reads it.
// The runtime of the latest run is kept, so that a test can look into its match or save from it.
struct HeadlessSaves : testing::Test {
  test::TemporaryFolder folder;
  const std::filesystem::path file = folder / "game.sav";
  AssetStore assets{test::program_folder() / "Content", 10'000};
  Options saving, loading;
  // Declared after the assets and the folder, so it is destroyed before them.
  std::unique_ptr<Runtime> runtime;

  HeadlessSaves() {
    assets.discover("", {});
    saving.game_dir = test::program_folder() / "Content";
    saving.preferences_file = folder / "preferences.conf";
    saving.mute = saving.unattended = saving.fixed_clock = saving.headless_check = true;
    saving.seed = 1;
    // Copied before the file names are set, so that neither set both saves and loads. Seed 2 makes
    // sure that equal listings come from the file and not from equal luck.
    loading = saving;
    loading.seed = 2;
    saving.save_file = loading.load_file = file.string();
    saving.save_after = 0;
    std::ofstream{*saving.preferences_file} << "zaqmire-preferences 1\n\"Brunmark|SkirmishMap\" \"fjord\"\n";
  }
  ~HeadlessSaves() override { ui::frontend_dialogs::reset_dialogs(); }

  // What the run prints, or why it fails.
  std::string run(const Options& options) {
    // The old runtime must go first; the assignment alone would build the new one while the old
    // one still lives.
    runtime.reset();
    runtime = std::make_unique<Runtime>(options, assets, Extension{}, nullptr, nullptr, nullptr);
    testing::internal::CaptureStdout();
    std::string failure;
    try {
      run_headless_saveload(*runtime);
    } catch (const std::runtime_error& error) {
      failure = error.what();
    }
    return testing::internal::GetCapturedStdout() + failure;
  }

  // Cuts out the text from the orders to the end of the line that tells the tick. If that line is
  // missing, the whole output is answered, so that a failed comparison shows why the run broke
  // off.
  static std::string listings(const std::string& told) {
    const std::size_t first = told.find("saveload: orders"), last = told.find("saveload: tick");
    return last == told.npos ? "none in " + told : told.substr(first, told.find('\n', last) - first);
  }

  // Reads the saved game, lets the caller change it and writes it back. A failed ASSERT leaves
  // only this function, not the test that called it.
  void change_file(const std::function<void(persist::Bank&)>& change) {
    persist::Bank bank;
    ASSERT_EQ(persist::bank_read_file(bank, file, {persist::saved_game_description, {}}), "");
    change(bank);
    ASSERT_TRUE(persist::bank_write_file(bank, file, persist::saved_game_description));
  }
  void rename_feature(const std::string& from, std::string to) {
    change_file([&](persist::Bank& bank) {
      ASSERT_TRUE(persist::bank_select_account(bank, "Features"));
      const auto blob = *persist::bank_find_blob(bank, "Feature Type Names");
      std::string names{blob.begin(), blob.end()};
      // Padded with zeros to the full size of a name, so that the replacement covers the whole old
      // name and the names behind it stay in their places.
      to.resize(sizeof(FeatureDef::name));
      names.replace(names.find(from), to.size(), to);
      persist::bank_put_blob(bank, "Feature Type Names", std::vector<u8>{names.begin(), names.end()});
    });
  }
};

}  // namespace

TEST_F(HeadlessSaves, ABusySceneIsListedTheSameAfterLoading) {
  saving.give_orders = true;
  saving.combat_units = 8;
  for (const u32 tick : {5u, 120u, 600u}) {
    SCOPED_TRACE(tick);
    // The run ends on the tick at which it saves, so its listing shows the very state that went
    // into the file.
    saving.save_after = saving.match_ticks = tick;
    const std::string saved = run(saving), loaded = run(loading);
    EXPECT_THAT(saved, HasSubstr("; save failures 0\n"));
    EXPECT_THAT(loaded, HasSubstr("at tick " + std::to_string(tick) + "; restore failures 0\n"));
    EXPECT_EQ(listings(loaded), listings(saved));
    // Makes sure that something burns, dies and is reclaimed, as equal listings of a quiet scene
    // would prove little.
    EXPECT_THAT(saved, testing::ContainsRegex(" burn [1-9][0-9]* die [1-9] reclaim 1 "));
    // The kinds of orders are looked for in the earliest save only; the later ones are held to the
    // counts above.
    if (tick != 5) continue;
    for (const char* part : {" BeCarried=3", " BuildingBuild=1", " Follow_Ground=1",
                             " MobileBuild=", " Patrol=", " VTOL_Pickup=1", " VTOL_Unload=1", " ARMTSHIP=1"}) {
      EXPECT_THAT(saved, HasSubstr(part));
    }
  }
}

// Turrets that fire in the first tick, units that crowd the same plots, and new ones in the places of the dead.
TEST_F(HeadlessSaves, AFightGoesOnAsItWouldHave) {
  constexpr u32 played_on = 220;
  saving.combat_units = 8;
  loading.match_ticks = played_on;
  const std::pair<u32, bool> cases[] = {{60, false}, {120, false}, {300, true}};
  for (const auto& [tick, with_scene] : cases) {
    saving.save_after = tick;
    // Both runs end at the same tick: saved at 60, the first plays on to 280, and the loaded one
    // plays 220 ticks from 60. The loading options ask for no combat units or orders, so these
    // must come from the file.
    saving.match_ticks = tick + played_on;
    saving.give_orders = with_scene;
    const std::string saved = run(saving);
    EXPECT_EQ(listings(run(loading)), listings(saved)) << "saved at " << tick;
  }
}

TEST_F(HeadlessSaves, AMissionIsListedTheSameAfterLoading) {
  saving.campaign = "core campaign";
  saving.mission = 2;
  saving.save_after = 40;
  saving.match_ticks = 70;
  loading.match_ticks = 30;
  const std::string saved = run(saving);
  EXPECT_THAT(saved, HasSubstr("campaign start: core campaign mission 2 (3: Plate and Rivet) side 1 "));
  std::string expected = listings(saved);
  expected.replace(expected.find("run-wide 250"), 12, "run-wide 200");  // a loaded game brings its limit along
  EXPECT_EQ(listings(run(loading)), expected);

  // Works on the runtime that the loading run left behind. Its match is marked as won and kept,
  // and the save then replaces the file, so that the next load leads to the briefing of mission 3
  // instead of a match.
  runtime->endgame.make().outcome = 1;
  keep_finished_match(*runtime);
  ASSERT_TRUE(save_between_missions(*runtime, file, "won", 1)) << runtime->state.status_text;
  EXPECT_THAT(run(loading), testing::EndsWith("; briefing mission 3\n"));

  // Missions are counted from 0, so 25 is the first number past the end of 25 missions.
  saving.mission = 25;
  EXPECT_EQ(run(saving), "core campaign has 25 missions");
  saving.campaign = "Picnic";
  EXPECT_EQ(run(saving), "no campaign is named 'Picnic'");
}

TEST_F(HeadlessSaves, WithoutANameTheFileLiesWithThePlayersOthers) {
  // An empty name sends the save to the player's own folder under a fixed name.
  saving.save_file.clear();
  EXPECT_THAT(run(saving), HasSubstr("headless.sav at tick 0;"));
  EXPECT_TRUE(exists(saves_folder(*runtime) / "headless.sav"));
}

TEST_F(HeadlessSaves, AFeatureThatTheGameLacksIsCountedAndTheRestIsLoaded) {
  const std::string saved = run(saving);
  const World& world = runtime->match->world;
  // Looks for the first plot whose feature number lies within the table; higher numbers name no
  // entry there.
  const MapPlot* plot = world.plots;
  while (plot->feature >= world.feature_def_count) ++plot;
  // This has to come before the next run, which destroys the match that world and plot point into.
  rename_feature(world.feature_defs[plot->feature].name, "Shrub");
  testing::internal::CaptureStderr();
  const std::string loaded = run(loading);
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("saved feature 'Shrub': "));
  EXPECT_THAT(loaded, HasSubstr("; restore failures 1\n"));
  EXPECT_NE(listings(loaded), listings(saved));
}

TEST_F(HeadlessSaves, AFeatureThatTheMapLacksLeavesWhatItShould) {
  run(saving);
  // The test rests on this: were the feature in the map's list already, loading would not have to
  // add it.
  ASSERT_EQ(sim::map_runtime::find_feature_index(match_content(*runtime).features, "FXTree4"), -1);
  rename_feature("FXTree1", "FXTree4");
  EXPECT_THAT(run(loading), HasSubstr("; restore failures 0\n"));
  const World& world = runtime->match->world;
  // The added feature stands last in the table. What it leaves when burnt must have become a valid
  // number in this match's table too, not stayed at -1.
  const FeatureDef& tree = world.feature_defs[world.feature_def_count - 1];
  ASSERT_STREQ(tree.name, "FXTree4");
  ASSERT_NE(tree.burnt_feature, -1);
  EXPECT_STREQ(world.feature_defs[tree.burnt_feature].name, "FXRock");
}

TEST_F(HeadlessSaves, TheMatchGoesOnWhenAFileIsRefused) {
  const auto number = [](const char* account, const char* field, i32 value) {
    return [=](persist::Bank& bank) {
      persist::bank_open_account(bank, account);
      persist::bank_set_int(bank, field, value);
    };
  };
  // Makes a change of a single byte. The blob's type is left open because some blobs go by name
  // and others by number; a place past the end throws.
  const auto byte = [](const char* account, auto blob, std::size_t place, u8 value) {
    return [=](persist::Bank& bank) {
      persist::bank_open_account(bank, account);
      const std::span<const u8> sound = *persist::bank_find_blob(bank, blob);
      // Copied because the span gives read access only.
      std::vector<u8> bytes{sound.begin(), sound.end()};
      bytes.at(place) = value;
      persist::bank_put_blob(bank, blob, bytes);
    };
  };
  const std::pair<std::function<void(persist::Bank&)>, const char*> cases[] = {
      {[](persist::Bank& bank) { modern_save::write(bank, true, 1, std::vector<u8>{1}); },
       "uses experimental gameplay physics"},
      {number("Players", "Human Player", 1), "Savegame has no human player"},  // a computer sits there
      {number("Summary", "maxunits", 6554), "unit limit out of range"},
      {byte("Players", "GameTime", 15, 0x7F),
       "the saved clock is invalid"},                              // its carried fraction is no number any more
      {byte("Units", 0, 32, 200), "the saved unit 1 is invalid"},  // its player
      {byte("Units", 0, 38, 1), "the saved unit 1 is invalid"},    // sixteen million orders
      {number("ApplicationSave", "Format Version", 2), "Unsupported saved-game format 2 / simulation schema 1"},
  };
  run(saving);
  const auto* match = runtime->match.get();
  for (const auto& [change, why] : cases) {
    // Saved afresh for each case, so that the file carries one fault and not those of earlier
    // cases as well.
    ASSERT_TRUE(save_match_game(*runtime, file, "game", 1));
    change_file(change);
    EXPECT_FALSE(load_saved_game(*runtime, file)) << why;
    EXPECT_THAT(runtime->state.status_text, HasSubstr(why));
    // The same address as before shows that the refused file did not replace the running match.
    ASSERT_EQ(runtime->match.get(), match) << why;
  }
}

TEST_F(HeadlessSaves, AMatchThatCannotBeSavedLeavesTheOlderFile) {
  const std::string saved = run(saving);
  // 0x10000 is 65536, one more than 16 bits can hold.
  runtime->match->knowledge->sightings[0].sighted_count = 0x10000;
  EXPECT_FALSE(save_match_game(*runtime, file, "game", 1));
  EXPECT_EQ(runtime->state.status_text, "Save: the match's player sighting count cannot be saved");
  // The file of the first run must still load as it did, so the failed save may not have written
  // over it.
  EXPECT_EQ(listings(run(loading)), listings(saved));
}
