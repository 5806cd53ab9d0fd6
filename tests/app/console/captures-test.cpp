// Pictures of a running match.
#include "app/drawing/output/captures/captures.h"

#include <algorithm>
#include <fstream>

#include "app/drawing/output/captures/named-screenshots.h"
#include "app/drawing/output/captures/poster.h"
#include "app/match-mouse.h"
#include "app/match/console/match-console.h"
#include "app/match/hud/match-messages.h"
#include "app/match/view/radar.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "checks/synthetic-clicks.h"
#include "formats/pictures/pcx.h"
#include "sim/match-runtime/digests/future-state.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/orders/orders.h"
#include "sim/match-runtime/orders/runtime-order.h"
#include "sim/rules/sight/match-knowledge.h"

using namespace zq;
using namespace zq::app;

namespace {

// Checks the pictures that a match can give: numbered screenshots, film frames, posters and the
// file names used under a mod. The MatchMouse tests work a running match with keys, ticks or
// console lines, then look at the files in the test's folder, the status text or the state of the
// match. Files are listed sorted by path, so that an index into the list follows the numbers in
// their names.
std::vector<std::filesystem::path> pictures_in(const std::filesystem::path& folder) {
  std::vector<std::filesystem::path> found;
  for (const auto& entry : std::filesystem::recursive_directory_iterator{folder})
    if (entry.path().extension() == ".pcx") found.push_back(entry.path());
  std::ranges::sort(found);
  return found;
}

}  // namespace

TEST_F(MatchMouse, AKeyTakesAPictureEachTime) {
  rebuild_surface(*runtime);
  for (int i = 0; i < 2; ++i) key(SDLK_F9, SDL_SCANCODE_F9, SDL_KMOD_LCTRL);
  EXPECT_EQ(runtime->state.status_text, "Saved screenshot");
  const auto pictures = pictures_in(folder.path());
  ASSERT_EQ(pictures.size(), 2u);
  EXPECT_EQ(pictures[0].filename(), "SHOT0001.pcx");
  EXPECT_EQ(pictures[1].filename(), "SHOT0002.pcx");

  std::ifstream file{pictures[1], std::ios::binary};
  const std::vector<char> bytes{std::istreambuf_iterator<char>{file}, {}};
  // The second file is decoded, so the later picture must be whole as well as the first being
  // named.
  const auto picture = decode_pcx({reinterpret_cast<const u8*>(bytes.data()), bytes.size()});
  ASSERT_TRUE(picture);
  EXPECT_EQ(picture.value->width, runtime->layout.canvas_width);
  EXPECT_EQ(picture.value->height, runtime->layout.canvas_height);
  EXPECT_NE(std::ranges::adjacent_find(picture.value->indices, std::not_equal_to{}), picture.value->indices.end())
      << "it shows something";
}

TEST_F(MatchMouse, EachFilmHasItsFolderAndEndsWhenItCannotBeSaved) {
  world().game_options |= game_option::passphrase_given;
  const auto toggle = [this] { key(SDLK_F10, SDL_SCANCODE_F10, SDL_KMOD_LCTRL); };
  // Each round runs one tick and then offers one frame, which is saved only if it is due.
  const auto play = [this](int count) {
    for (int i = 0; i < count; ++i) {
      ticks(1);
      capture_film_frame(*runtime);
    }
  };
  toggle();
  play(7);  // due at 0, 3 and 6
  toggle();
  // Played between the films, with filming off, so these ticks must add no file.
  play(5);
  toggle();
  auto pictures = pictures_in(folder.path());
  // Four frames belong to the first film. The fifth is the second film's, there before any tick
  // has been played in it.
  ASSERT_EQ(pictures.size(), 5u);
  EXPECT_TRUE(pictures[3].generic_string().ends_with("MOVIE001/FRAM0004.pcx")) << pictures[3];
  EXPECT_TRUE(pictures[4].generic_string().ends_with("MOVIE002/FRAM0001.pcx")) << pictures[4];

  // With the folder of the running film gone, its next frame cannot be written. The film must then
  // end by itself and not fail again at each frame.
  std::filesystem::remove_all(pictures[4].parent_path());
  play(1);
  EXPECT_TRUE(runtime->state.status_text.starts_with("Film capture stopped: a frame could not be saved in "));
  EXPECT_FALSE(film_frame_due(*runtime));
}

TEST_F(MatchMouse, APosterLeavesWhatThePlayersKnow) {
  world().sight_rules |= 3;
  reset_sight_buffers(*runtime->match, true);
  // The walk changes what has been seen, so that there is knowledge for the poster to disturb.
  issue_ground_move(*runtime->match, commander, {unit().x + (200 << 16), unit().y, unit().z}, false);
  ticks(200);
  rebuild_surface(*runtime);
  // Keeps the three lowest bits, so 11 would become 3. The same is done before the second state is
  // taken, so a higher bit raised in between plays no part in the comparison.
  world().sight_rules &= 7;
  const auto state = future_state_words(*runtime->match);
  // The sight grid and the radar's memory are compared on their own, besides the words of the
  // match state.
  const auto mapped = runtime->match->knowledge->sight_grid.mapped;
  const auto radar = runtime->radar.make().known_before;
  console_execute(*match_console(*runtime), "makeposter 900 900", ui::console::cheat_group);
  EXPECT_TRUE(runtime->match->knowledge->sight_grid.mapped == mapped);
  EXPECT_TRUE(runtime->radar.make().known_before == radar);
  world().sight_rules &= 7;
  EXPECT_TRUE(future_state_words(*runtime->match) == state);
}

TEST_F(MatchMouse, APosterShowsNothingButTheMap) {
  // Draws a new poster at each call, so the one made before the console lines can be compared with
  // those made after them.
  const auto poster = [this] { return PosterScene{*runtime}.draw({64, 0}).pixels; };
  const auto plain = poster();
  // Nothing takes the first line back, so the second poster is drawn after both have run.
  for (const char* line : {"clock", "profile"}) {
    console_execute(*match_console(*runtime), line, ui::console::every_group);
    EXPECT_TRUE(poster() == plain) << line;
  }
}

TEST(NamedScreenshots, TellMapAndPlayers) {
  // Without a scene the name is SHOT and the number, filled up to four digits.
  EXPECT_EQ(screenshot_file_name("", nullptr, 0), "SHOT0000.pcx");
  const ScreenshotScene scene{"Lava/Run", {"a:b", "", "Bo"}};
  // Slashes and colons become underscores, in the prefix as in the names, and the player without a
  // name is left out. Four digits are the least and not the most: 12345 stays whole.
  EXPECT_EQ(screenshot_file_name("03/05/31 - ", &scene, 12345), "03_05_31 - Lava_Run - a_b, Bo 12345.pcx");
}

TEST_F(MatchMouse, AModNamesItsScreenshots) {
  data::mod_profile::ModProfile profile;
  profile.ui.display_modes.on = true;
  use_profile(profile);
  rebuild_surface(*runtime);
  frontend_session(*runtime).skirmish.map_name = "Elsewhere";  // where missions and matches between machines are not
  key(SDLK_F9, SDL_SCANCODE_F9, SDL_KMOD_LCTRL);
  EXPECT_EQ(pictures_in(folder.path()).size(), 0u) << "they are taken when the key comes up";
  // Only F9 was pressed, yet letting go of either key takes a picture, which makes two.
  for (const SDL_Keycode released : {SDLK_F9, SDLK_PRINTSCREEN}) release_check_key(*runtime, released);
  const auto pictures = pictures_in(folder.path());
  ASSERT_EQ(pictures.size(), 2u);
  // The status text names the latest picture. Numbers start at 0000, so the second one ends in
  // 0001.
  EXPECT_EQ(pictures[1].filename().string(), runtime->state.status_text);
  EXPECT_TRUE(runtime->state.status_text.ends_with(" 0001.pcx")) << runtime->state.status_text;
  // The map's name must come from the match being played; taken from the skirmish settings it
  // would read "Elsewhere".
  EXPECT_NE(runtime->state.status_text.find(" - Embar Plateau - "), std::string::npos);
}
