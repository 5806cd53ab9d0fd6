/*
 * Checks how a movie's name becomes a file, and what the status text says when one can't be
 * played. The first test works on names and paths alone, with a mod profile and a temporary folder
 * of replacement visuals. The second builds a runtime on the built game's Content folder and reads
 * back the status text after each attempt to play.
 */
#include "app/screens/frontend/pictures/movies.h"

#include <gtest/gtest.h>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "assets/store/asset-store.h"
#include "audio/test-output.h"
#include "data/mods/mod-profile.h"
#include "support/command.h"
#include "support/places.h"

using namespace zq;
using namespace zq::app;

TEST(Movies, ModsMayMoveThem) {
  const test::TemporaryFolder visuals;
  data::mod_profile::ModProfile profile;
  profile.movies.intro = "story.zrb";
  profile.movies.logo = "";
  EXPECT_EQ(movie_file_of(&profile, "2.zrb"), "story.zrb");
  // An empty name in the profile counts as an answer; it doesn't fall back to 1.zrb.
  EXPECT_EQ(movie_file_of(&profile, "1.zrb"), "");
  EXPECT_EQ(movie_file_of(&profile, "1.ZRB"), "1.ZRB");
  EXPECT_EQ(movie_file_of(nullptr, "2.zrb"), "2.zrb");

  std::filesystem::create_directory(visuals / "media");
  EXPECT_FALSE(replacement_movie_file(visuals.path(), nullptr, "2.zrb"));
  test::write_file(visuals / "media/intro-story.mp4", {});
  EXPECT_EQ(replacement_movie_file(visuals.path(), nullptr, "2.zrb"), visuals / "media/intro-story.mp4");
  // The profile has moved the intro to story.zrb, so the replacement for the game's own intro must
  // not be used.
  EXPECT_FALSE(replacement_movie_file(visuals.path(), &profile, "2.zrb"));
  EXPECT_FALSE(replacement_movie_file(visuals.path(), nullptr, "5.zrb"));
  // The presence of this empty file is enough: credits.mp4 is never written, yet its path comes
  // back.
  test::write_file(visuals / "media/replacement-movies.txt", {});
  EXPECT_EQ(replacement_movie_file(visuals.path(), nullptr, "5.zrb"), visuals / "media/credits.mp4");
}

TEST(Movies, PlayFromTheGamesFolder) {
  const test::TemporaryFolder folder;
  test::TestOutput output;
  const auto content = test::program_folder() / "Content";
  AssetStore assets{content, 10'000};
  assets.discover("", {});
  Options options;
  options.game_dir = content;
  options.preferences_file = folder / "preferences.conf";
  options.headless_check = true;
  Runtime runtime{std::move(options), assets, {}, nullptr, nullptr, nullptr};
  EXPECT_EQ(game_path(runtime.assets, "DATA/1.ZRB"), content / "Data/1.zrb");
  EXPECT_FALSE(game_path(runtime.assets, "Data/none"));

  const struct {
    const char *name, *status;
  } cases[] = {{"1.zrb", ""},
               {"../1.zrb", "movie unavailable: ../1.zrb is not a file name"},
               {"none.zrb", "movie unavailable: "}};
  for (const auto& c : cases) {
    runtime.state.status_text.clear();
    play_movie(runtime, c.name);
    // Only the beginning is compared, and an empty expectation fits any text, so the next line
    // must also check for emptiness.
    EXPECT_EQ(runtime.state.status_text.substr(0, std::string_view{c.status}.size()), c.status);
    EXPECT_EQ(runtime.state.status_text.empty(), *c.status == 0) << runtime.state.status_text;
  }
}
