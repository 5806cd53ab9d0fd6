/*
 * Checks how preferences are kept: what a restart reads back, how two running copies share one
 * file, when values count as changed, who may read the file, and what becomes of older or damaged
 * ones. Values live in a map of the Runtime under keys of group and name, such as Brunmark|fxvol,
 * and the tests call flush_preferences before they look for them on disk. A restart is played by
 * building another Runtime over the same temporary folder.
 */
#include "app/screens/frontend/preferences/preference-host.h"

#include <gmock/gmock.h>

#include <fstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/files/game-folder/game-directory.h"
#include "assets/store/asset-store.h"
#include "data/mods/mod-profile.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

namespace {

struct Preferences : testing::Test {
  test::TemporaryFolder folder;
  AssetStore assets{test::program_folder() / "Content", 10'000};
  std::shared_ptr<data::mod_profile::ModProfile> profile;

  Preferences() {
    // A Runtime without a named file uses the default place, so this keeps the tests away from the
    // real preferences of whoever runs them. The variable holds for the whole process, and each
    // fixture points it to its own folder.
    setenv("XDG_DATA_HOME", folder.path().c_str(), 1);
    assets.discover("", {});
  }
  // With named false no file is set in the options, which is also the only case where settings of
  // an earlier release are taken over.
  std::unique_ptr<Runtime> start(bool named = true) {
    Options options;
    options.game_dir = folder.path();
    options.mute = true;
    options.mod_profile = profile;
    if (named) options.preferences_file = folder / "values.conf";
    return std::make_unique<Runtime>(std::move(options), assets, Extension{}, nullptr, nullptr, nullptr);
  }
};

}  // namespace

TEST_F(Preferences, OutliveTheProgram) {
  auto runtime = start();
  write_preference_number(*runtime, general_preferences, "fxvol", 7);
  write_preference_text(*runtime, general_preferences, "Nickname", "+7 ");
  EXPECT_EQ(read_preference_number(*runtime, general_preferences, "fxvol"), 7u);
  flush_preferences(*runtime);
  // The new Runtime is built before the assignment destroys the old one, so it can only find what
  // the flush has written.
  runtime = start();
  EXPECT_EQ(read_preference_number(*runtime, general_preferences, "fxvol"), 7u);
  EXPECT_EQ(read_preference_text(*runtime, general_preferences, "Nickname"), "+7 ");
  // The text is kept to the last blank, but a sign or a trailing blank makes it no number.
  EXPECT_FALSE(read_preference_number(*runtime, general_preferences, "Nickname"));
  EXPECT_FALSE(read_preference_text(*runtime, general_preferences, "nickname"));
  EXPECT_TRUE(runtime->preferences.get()->values.contains("Brunmark|Nickname"));
  // This is 2 to the power of 32, one more than 32 bits hold; it must be refused and not wrap
  // round to 0.
  write_preference_text(*runtime, general_preferences, "fxvol", "4294967296");
  EXPECT_FALSE(read_preference_number(*runtime, general_preferences, "fxvol"));
}

TEST_F(Preferences, OfTwoRunningCopiesDontUndoEachOther) {
  const auto first = start();
  for (const char* name : {"kept", "changed", "dropped"}) write_preference_text(*first, general_preferences, name, "1");
  flush_preferences(*first);
  const auto second = start();
  write_preference_text(*second, general_preferences, "changed", "2");
  write_preference_text(*second, general_preferences, "new", "2");
  flush_preferences(*second);

  // At this point the first copy still holds 1 for changed and knows nothing of new. Writing its
  // whole map would undo the second copy's work, so the flush may carry over only what this copy
  // did itself: one key dropped and one added.
  first->preferences.get()->values.erase("Brunmark|dropped");
  write_preference_text(*first, general_preferences, "own", "1");
  flush_preferences(*first);
  const auto stored = platform::preferences::load(folder / "values.conf");
  for (const auto& [key, value] : platform::preferences::Map{
           {"Brunmark|kept", "1"}, {"Brunmark|changed", "2"}, {"Brunmark|new", "2"}, {"Brunmark|own", "1"}}) {
    EXPECT_THAT(stored, testing::Contains(testing::Pair(key, value)));
  }
  EXPECT_FALSE(stored.contains("Brunmark|dropped"));
}

TEST_F(Preferences, AreNotWrittenAgainForTheSameValue) {
  auto runtime = start();
  write_preference_number(*runtime, general_preferences, "fxvol", 7);
  flush_preferences(*runtime);
  write_preference_number(*runtime, general_preferences, "fxvol", 7);
  // The flush has cleared the flag, and writing an equal value must not set it again.
  EXPECT_FALSE(runtime->preferences.get()->changed);
}

TEST_F(Preferences, WithTooManyPlayersNameTheirKey) {
  std::ofstream{folder / "values.conf"} << "zaqmire-preferences 1\n\"Brunmark|NumSkirmishPlayers\" \"12\"\n";
  // The number is checked while the Runtime is being built, so start() itself throws.
  EXPECT_THAT([&] { start(); },
              testing::ThrowsMessage<std::runtime_error>("NumSkirmishPlayers exceeds the slot storage"));
}

TEST_F(Preferences, AreTheOwnersAloneWithAPassword) {
  namespace fs = std::filesystem;
  const auto others = fs::perms::group_all | fs::perms::others_all;
  // Despite its name this returns every permission of group and others, so write or execute bits
  // would fail the test too.
  const auto readable = [&] { return fs::status(folder / "values.conf").permissions() & others; };
  platform::preferences::save(folder / "values.conf", {});
  // Added by hand, so that the file starts out open to others whatever the umask is.
  fs::permissions(folder / "values.conf", fs::perms::others_read, fs::perm_options::add);
  const auto runtime = start();
  write_preference_text(*runtime, general_preferences, "Password", "");
  flush_preferences(*runtime);
  EXPECT_NE(readable(), fs::perms::none) << "without one the file stays as it was";
  // The first pass has to narrow a file that exists, the second to create a private one. The
  // passwords differ because an equal value would not be written again.
  for (const bool exists : {true, false}) {
    if (!exists) fs::remove(folder / "values.conf");
    const char* password = exists ? "secret" : "another";
    write_preference_text(*runtime, general_preferences, "Password", password);
    flush_preferences(*runtime);
    EXPECT_EQ(readable(), fs::perms::none);
    EXPECT_EQ(read_preference_text(*start(), general_preferences, "Password"), password);
  }
}

TEST_F(Preferences, ModsHaveTheirOwn) {
  profile = std::make_shared<data::mod_profile::ModProfile>();
  profile->identity.registry_root = "Software\\Mod";
  // The two seeds differ only in case and count as one: the first keeps its value and its
  // spelling. Asking for Speed finds it as well, whereas nickname did not find Nickname without a
  // mod.
  profile->registry_seeds = {{"speed", "5", true}, {"SPEED", "6", true}};
  const auto runtime = start();
  EXPECT_EQ(read_preference_number(*runtime, general_preferences, "Speed"), 5u);
  EXPECT_TRUE(runtime->preferences.get()->values.contains("registry:Software\\Mod\\Brunmark|speed"));
}

TEST_F(Preferences, SettingsOfAnEarlierReleaseAreTakenOver) {
  // Lines without a key or without an equals sign must not spoil the others. Of two equal keys the
  // later wins, a carriage return is dropped, and a value may itself contain an equals sign, so
  // a=b=c gives a the value b=c.
  std::ofstream{folder / "zaqmire.ini"} << "=no\nBrunmark|fxvol=3\r\nnothing\nBrunmark|fxvol=4\na=b=c";
  EXPECT_FALSE(read_preference_number(*start(), general_preferences, "fxvol")) << "not into a file that was named";
  const auto runtime = start(false);
  EXPECT_EQ(read_preference_number(*runtime, general_preferences, "fxvol"), 4u);
  EXPECT_EQ(runtime->preferences.get()->values.at("a"), "b=c");
  // Nothing was flushed here, so taking the settings over must have written the new file by
  // itself.
  EXPECT_TRUE(std::filesystem::exists(runtime->preferences.get()->file));
}

TEST_F(Preferences, ThatAreDamagedDontKeepThePlayerOut) {
  // This Runtime only tells the default path and is destroyed at the end of the line, so it holds
  // nothing while the files are changed.
  const auto file = start(false)->preferences.get()->file;
  set_aside_damaged_preferences();
  EXPECT_FALSE(std::filesystem::exists(file)) << "there were none";
  std::filesystem::create_directories(file.parent_path());
  std::ofstream{file} << "zaqmire-preferences 1\n\"a\" \"b\"\n";
  set_aside_damaged_preferences();
  EXPECT_TRUE(std::filesystem::exists(file)) << "nothing is wrong with them";
  // There is no header line, so this counts as damaged. Its five bytes identify the copy below,
  // after a second damaged file had to take the name ending in -2.
  std::ofstream{file} << "first";
  set_aside_damaged_preferences();
  EXPECT_FALSE(std::filesystem::exists(file));
  std::ofstream{file} << "";
  set_aside_damaged_preferences();
  EXPECT_EQ(std::filesystem::file_size(file.string() + ".damaged"), 5u) << "an earlier copy stays";
  EXPECT_TRUE(std::filesystem::exists(file.string() + ".damaged-2"));
  std::filesystem::create_directory(file);
  set_aside_damaged_preferences();
  EXPECT_FALSE(std::filesystem::exists(file)) << "a folder of that name is none";
}
