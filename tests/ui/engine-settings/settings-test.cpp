/*
 * Follows the settings from the inputs of a machine to the preference map and back. Defaults are
 * worked out from the inputs, stored values under "zaqmire." keys are laid over them, and values
 * that can't be used are brought into limits or dropped. Writing compares the settings before and
 * after with the defaults, so the map holds what differs and keeps keys that belong to others. The
 * last tests cover taking over a new screen size and which settings are locked in a given state.
 */
#include "ui/engine-settings/settings.h"

#include <gtest/gtest.h>

#include "ui/engine-settings/locks.h"
#include "ui/engine-settings/settings-keys.h"

namespace zq::ui::engine_settings {
namespace {

// With user_preferences set, defaults may follow the machine; without it they are those of a plain
// EngineSettings. Reading depends on it too: an unknown language becomes "system" with it and "en"
// without.
Inputs player_inputs() {
  Inputs inputs;
  inputs.user_preferences = true;
  return inputs;
}

// Reads a map with a single entry, so all other settings keep their defaults. The key is given
// without its prefix.
EngineSettings stored(std::string_view key, const std::string& value, const Inputs& inputs = player_inputs()) {
  return read_settings({{"zaqmire." + std::string{key}, value}}, inputs, false);
}

TEST(EngineSettings, DefaultsFollowThePlayersMachineOnly) {
  // The unit limit, refresh rate and light machine are all given here but have no effect until
  // user_preferences is set below.
  Inputs inputs;
  inputs.installation_ini = "[Preferences]\nUnitLimit=400";
  inputs.handheld_refresh = 90;
  inputs.light_machine = true;
  EXPECT_EQ(default_settings(inputs), EngineSettings{}) << "with a named preferences file";

  inputs.user_preferences = true;
  const EngineSettings settings = default_settings(inputs);
  EXPECT_EQ(settings.language, "system");
  EXPECT_EQ(settings.hardware_acceleration, HardwareAcceleration::full);
  EXPECT_TRUE(settings.modern_fonts);
  EXPECT_EQ(settings.unit_limit, 400);
  EXPECT_EQ(settings.max_fps, 90);
  EXPECT_EQ(settings.touch_control_size, ControlSize::larger);

  // Both sides have to fit. A display 560 high is too low for 800x600 and one 700 wide is too
  // narrow, so both get 640x480. A display of unknown size gets 800x600. The inputs still describe
  // a light machine from above.
  const struct {
    ScreenSize display, chosen;
  } screens[] = {{{1024, 600}, {800, 600}}, {{1280, 560}, {640, 480}}, {{700, 900}, {640, 480}}, {{}, {800, 600}}};
  for (const auto& c : screens) {
    inputs.display_size = c.display;
    EXPECT_EQ(default_settings(inputs).screen_size, c.chosen) << c.display.width << " x " << c.display.height;
  }
  // The limit is the refresh rate rounded to the nearest five and held between 30 and 120: 57 is
  // nearer to 55, 58 nearer to 60, 25 is raised to 30 and 144 lowered to 120.
  const std::pair<i32, i32> rates[] = {{25, 30}, {57, 55}, {58, 60}, {144, 120}, {200, 120}};
  for (const auto& [refresh, limit] : rates) {
    inputs.handheld_refresh = refresh;
    EXPECT_EQ(default_settings(inputs).max_fps, limit) << refresh;
  }
}

TEST(EngineSettings, ReadsTheInstallationsUnitLimit) {
  // Section and key are compared without regard to case or blanks, and a line behind a semicolon
  // is skipped. A number may have words after it, 5000 is lowered to 500, and a value without a
  // number gives 20. No limit at all comes back when the key differs, stands in another section,
  // or stands in a second section of the same name.
  const struct {
    const char* ini;
    std::optional<u16> limit;
  } cases[] = {
      {"", {}},
      {"[ preFERENCES ]\r\n ; UnitLimit=9\r\n unitlimit = 5000 \r\n", 500},
      {"[Preferences]\nUnitLimit=many", 20},
      {"[Preferences]\nUnitLimit=320 units", 320},
      {"[Preferences]\nUnitLimits=320", {}},
      {"[Other]\nUnitLimit=320", {}},
      {"[Preferences]\n[Other]\n[Preferences]\nUnitLimit=320", {}},
  };
  for (const auto& c : cases) EXPECT_EQ(installation_unit_limit(c.ini, {}), c.limit) << c.ini;
}

TEST(EngineSettings, PathSearchCostsWhatTheSettingAllows) {
  // The results match nodes divided by 1333, rounded and held between 1 and 8: 1999 is just under
  // one and a half times 1333 and gives 1, 2000 is just over and gives 2. 10664 is 8 x 1333.
  const std::pair<i32, u32> multipliers[] = {{666, 1}, {1999, 1}, {2000, 2}, {10664, 8}, {50000, 8}};
  for (const auto& [nodes, multiplier] : multipliers) EXPECT_EQ(path_search_multiplier(nodes), multiplier) << nodes;
  EngineSettings settings;
  settings.path_search_nodes = 10664;
  EXPECT_EQ(match_path_search_nodes(settings, false, 1333), 10664);
  // With the flag set, the player's own setting is passed over and the given 1333 stands. A given
  // 0 still results in 1 node below, not 0.
  EXPECT_EQ(match_path_search_nodes(settings, true, 1333), 1333);
  EXPECT_EQ(match_path_search_nodes(settings, false, 0), 1);
}

TEST(EngineSettings, BringsStoredNumbersIntoTheirLimits) {
  // A pointer to member lets each row name the field it checks. Text that is not a number as a
  // whole, such as "60fps" or "", falls back to the default of 120, while a number out of range
  // goes to the nearest limit, even one too large for 32 bits. Hold delays go in steps of 50 and
  // pointer speeds in steps of 10, with halves rounded up: 274 gives 250, 275 gives 300.
  const struct {
    const char* key;
    const char* value;
    i32 EngineSettings::*member;
    i32 expected;
  } cases[] = {
      {"max-fps", "500", &EngineSettings::max_fps, 120},
      {"max-fps", "+60", &EngineSettings::max_fps, 60},
      {"max-fps", "-5", &EngineSettings::max_fps, 30},
      {"max-fps", "60fps", &EngineSettings::max_fps, 120},
      {"max-fps", "", &EngineSettings::max_fps, 120},
      {"path-search-nodes", "99999999999", &EngineSettings::path_search_nodes, 10664},
      {"touch-hold-delay", "274", &EngineSettings::touch_hold_delay, 250},
      {"touch-hold-delay", "275", &EngineSettings::touch_hold_delay, 300},
      {"pad-pointer-speed", "54", &EngineSettings::pad_pointer_speed, 50},
      {"pad-pointer-speed", "55", &EngineSettings::pad_pointer_speed, 60},
      {"pad-gyro-speed", "999", &EngineSettings::pad_gyro_speed, 400},
  };
  for (const auto& c : cases) EXPECT_EQ(stored(c.key, c.value).*c.member, c.expected) << c.key << "=" << c.value;
}

TEST(EngineSettings, ReadsOnlyWordsThatItKnows) {
  // Numbers are understood beside words, and -3 ends at off. Words must match in case, so "Basic"
  // is unknown and gives full.
  const std::pair<const char*, HardwareAcceleration> tiers[] = {{"1", HardwareAcceleration::full},
                                                                {"-3", HardwareAcceleration::off},
                                                                {"basic", HardwareAcceleration::basic},
                                                                {"Basic", HardwareAcceleration::full}};
  for (const auto& [word, tier] : tiers)
    EXPECT_EQ(stored("hardware-acceleration", word).hardware_acceleration, tier) << word;

  // A size is taken only when written without blanks and found among the known ones; 1366x768 is
  // well formed and still refused.
  const std::pair<const char*, ScreenSize> sizes[] = {
      {"1920x1080", {1920, 1080}}, {"1920 x 1080", {}}, {"1366x768", {}}, {"Desktop", {}}};
  for (const auto& [text, size] : sizes) EXPECT_EQ(stored("screen-size", text).screen_size, size) << text;

  // A number between two steps takes the lower one, and one past the end takes the last.
  EXPECT_EQ(stored("anti-aliasing", "3").anti_aliasing, AntiAliasing::x2);
  EXPECT_EQ(stored("anti-aliasing", "100").anti_aliasing, AntiAliasing::x16);
  EXPECT_EQ(stored("language", " DE ").language, "de");
  EXPECT_EQ(stored("language", "xx").language, "system");
  EXPECT_EQ(stored("language", "xx", {}).language, "en");
  EXPECT_TRUE(stored("wheel-zoom", "yes").wheel_zoom);
  EXPECT_FALSE(stored("wheel-zoom", "0").wheel_zoom);
}

TEST(EngineSettings, WritesWhatChangedAndReadsItBack) {
  const Inputs inputs = player_inputs();
  const EngineSettings before = default_settings(inputs);
  EngineSettings after = before;
  after.max_fps = 75;
  after.screen_size = {1600, 1200};
  after.pad_prompts = ButtonPrompts::nintendo;
  // Both folders are set to the same path, because a picked folder is read back only while it is
  // the chosen one; otherwise the comparison after reading would fail.
  after.mod_directory = after.picked_mod_directory = "/games/mod";
  PreferenceMap preferences{{"Brunmark/Gamma", "12"}};
  write_settings(preferences, before, after, before, false, "");
  EXPECT_EQ(preferences, (PreferenceMap{{"Brunmark/Gamma", "12"},
                                        {"zaqmire.max-fps", "75"},
                                        {"zaqmire.mod-directory", "/games/mod"},
                                        {"zaqmire.pad-prompts", "nintendo"},
                                        {"zaqmire.picked-mod-directory", "/games/mod"},
                                        {"zaqmire.screen-size", "1600x1200"}}));
  EXPECT_EQ(read_settings(preferences, inputs, false), after);

  // Going back to the defaults removes the keys instead of storing default values, and the foreign
  // key stays.
  write_settings(preferences, after, before, before, true, "");
  EXPECT_EQ(preferences, (PreferenceMap{{"Brunmark/Gamma", "12"}})) << "defaults leave the file";
}

TEST(EngineSettings, RemembersAPickedFolderWhileItIsTheChosenOne) {
  PreferenceMap preferences{{"zaqmire.picked-mod-directory", "/a"}, {"zaqmire.mod-directory", "/b"}};
  const std::vector<std::string> offered{"/b"};
  Inputs inputs = player_inputs();
  // The stored "/a" is ignored since "/b" is chosen. With no list to offer "/b", it must have been
  // picked; once the list has it, nothing counts as picked.
  EXPECT_EQ(read_settings(preferences, inputs, false).picked_mod_directory, "/b") << "no list offers it";
  inputs.offered_mods = offered;
  const EngineSettings settings = read_settings(preferences, inputs, false);
  EXPECT_EQ(settings.picked_mod_directory, "");
  // Before and after are the same here, yet the outdated key has to go.
  write_settings(preferences, settings, settings, {}, false, "");
  EXPECT_FALSE(preferences.contains("zaqmire.picked-mod-directory"));
}

TEST(EngineSettings, TakesOverOnlyScreenSizesThatItOffers) {
  PreferenceMap preferences;
  // A size that isn't offered, or that is already in use, gives no result and leaves the map
  // untouched.
  EXPECT_FALSE(commit_screen_size(preferences, {640, 480}, {1280, 720}));
  EXPECT_FALSE(commit_screen_size(preferences, {800, 600}, {800, 600}));
  EXPECT_TRUE(preferences.empty());
  EXPECT_EQ(commit_screen_size(preferences, {640, 480}, {800, 600}), (ScreenSize{800, 600}));
  EXPECT_EQ(preferences["zaqmire.screen-size"], "800x600");
}

TEST(EngineSettings, LocksWhatAMatchOrTheCommandLineDecides) {
  GameState state;
  state.in_match = true;
  EXPECT_EQ(settings_locks(state).unit_limit_lock, Lock::during_a_game);
  EXPECT_EQ(settings_locks(state).mod_lock, Lock::during_a_game);
  EXPECT_EQ(settings_locks(state).vertical_sync_lock, Lock::none);
  // The match from above still runs, so this shows which reason wins: the host's over the game's
  // for the unit limit, and the command line's over the game's for the mod.
  state.network_match = state.mod_from_command_line = true;
  EXPECT_EQ(settings_locks(state).unit_limit_lock, Lock::set_by_host);
  EXPECT_EQ(settings_locks(state).shared_game_lock, Lock::during_a_game);
  EXPECT_EQ(settings_locks(state).vertical_sync_lock, Lock::during_a_game);
  EXPECT_EQ(settings_locks(state).mod_lock, Lock::set_on_command_line);
}

}  // namespace
}  // namespace zq::ui::engine_settings
