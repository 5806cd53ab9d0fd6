// Saved games with wild numbers in them, as the program loads them: settings, players, clock, showers and conditions.
#include <fstream>
#include <limits>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/match/match-clock.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/saves/load-match.h"
#include "assets/store/asset-store.h"
#include "checks/headless/headless-save-load.h"
#include "data/persist/bank-image.h"
#include "data/persist/bank.h"
#include "largest-allocation.h"
#include "saves/saved-game.h"
#include "sim/match-runtime/match.h"
#include "support/places.h"
#include "ui/dialogs/dialog-stack.h"

namespace zq::test {
namespace {

using namespace data::persist;

// Plays a short match without a screen, saves it at tick 90 and keeps the save in bank. The test
// then changes bank in one place at a time, and play() writes it over the same file and loads
// that. The parameter names the campaign; without a name the match is a skirmish.
struct LoadedSaves : testing::TestWithParam<const char*> {
  TemporaryFolder folder;
  const std::filesystem::path file = folder / "game.sav";
  AssetStore assets{program_folder() / "Content", 10'000};
  std::unique_ptr<app::Runtime> runtime;
  Bank bank;

  LoadedSaves() {
    assets.discover("", {});
    app::Options options;
    options.game_dir = program_folder() / "Content";
    options.preferences_file = folder / "preferences.conf";
    // The temporary stream is closed at the end of the line, so the preferences are on disk before
    // Runtime is made.
    std::ofstream{*options.preferences_file} << "zaqmire-preferences 1\n\"Brunmark|SkirmishMap\" \"fjord\"\n";
    options.mute = options.unattended = options.fixed_clock = options.headless_check = true;
    options.seed = 1;
    options.save_file = file.string();
    options.save_after = options.match_ticks = 90;
    options.campaign = GetParam();
    if (options.campaign.empty()) {
      options.combat_units = 4;
    } else {
      options.mission = 2;
    }
    runtime = std::make_unique<app::Runtime>(std::move(options), assets, app::Extension{}, nullptr, nullptr, nullptr);
    // Keeps what the run prints out of the test's own output.
    testing::internal::CaptureStdout();
    run_headless_saveload(*runtime);
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(bank_read_file(bank, file, {saved_game_description, {}}), "");
  }
  ~LoadedSaves() override { ui::frontend_dialogs::reset_dialogs(); }

  // Loads it and plays on. False when it is refused, which is a good answer too.
  bool play() {
    EXPECT_TRUE(bank_write_file(bank, file, saved_game_description));
    // Set after the bank is written, so that only loading and playing are measured.
    largest_allocation = 0;
    if (!load_saved_game(*runtime, file)) return false;
    for (int tick = 0; tick < 35; ++tick) {
      // After a fault the next tick is still tried; other kinds of exception get through and fail
      // the test.
      try {
        step_match_simulation(*runtime);
      } catch (const std::runtime_error&) {  // a fault of the match, which the player is told
      }
    }
    advance_match_clock(*runtime, app::clock_milliseconds(*runtime) + 200);
    rebuild_surface(*runtime);
    return true;
  }
};

// Units, map and continuity have their own test. ZQ_THOROUGH=1 tries every wild number in every place.
TEST_P(LoadedSaves, EndNoProgram) {
  constexpr i32 wholes[] = {INT32_MAX, INT32_MIN, -1, 0, 11, 432, 70'000};
  constexpr f64 reals[] = {1e300, -1e300, std::numeric_limits<f64>::quiet_NaN(), 1e9, -5};
  const u32 one_in = std::getenv("ZQ_THOROUGH") ? 1 : 5;
  // Without a sound save to start from, refusals would prove nothing.
  ASSERT_TRUE(play()) << runtime->state.status_text;
  u32 trial = 0, played = 0;
  const auto bear = [&](const std::string& account, const std::string& name) {
    played += play();
    EXPECT_LE(largest_allocation, 16u << 20) << account << ", " << name;
  };
  for (BankAccount& account : bank.accounts) {
    for (BankField& field : account.fields) {
      const auto sound = field.value;
      const bool real = std::holds_alternative<f64>(sound), whole = std::holds_alternative<i32>(sound);
      // Five values for a real, seven for a whole number, none for other types.
      for (std::size_t i = 0; i < (real ? std::size(reals) : whole ? std::size(wholes) : 0); ++i) {
        // The count runs on over all fields, so the choice shifts. With whole numbers only, trial
        // 5 gives the first field 11, trial 10 gives the second -1, and trials 15 and 20 give the
        // third INT32_MAX and 432.
        if (++trial % one_in != 0) continue;
        real ? field.value = reals[i] : field.value = wholes[i];
        bear(account.name, field.name);
      }
      // Put back, so that a save has one wild value only.
      field.value = sound;
    }
    if (account.name != "Players") continue;
    std::vector<u8>& clock = account.blobs.front().bytes;
    const std::vector<u8> sound = clock;
    for (std::size_t place = 0; place + 4 <= clock.size(); place += 2) {
      if (++trial % one_in != 0) continue;
      // Four equal bytes make -1 or 0x7F7F7F7F as a signed number; steps of 2 also hit numbers
      // that are not aligned to 4.
      std::fill_n(clock.begin() + static_cast<std::ptrdiff_t>(place), 4, trial % 2 ? 0xFF : 0x7F);
      bear(account.name, "clock");
      clock = sound;
    }
  }
  // With 500 trials and one in five tried, more than 50 of the 100 saves must load.
  EXPECT_GT(played, trial / one_in / 2) << "most damage does no harm, and must get as far as the match";
}

INSTANTIATE_TEST_SUITE_P(DamagedFiles, LoadedSaves, testing::Values("", "core campaign"),
                         [](const auto& each) { return *each.param ? "Mission" : "Skirmish"; });

}  // namespace
}  // namespace zq::test
