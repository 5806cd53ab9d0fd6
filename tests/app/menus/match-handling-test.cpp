// What a match keeps and shows while files are broken, menus open and the system calls.
#include <gmock/gmock.h>

#include <cstring>
#include <fstream>

#include "../output-window.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/files/game-folder/mods/profile-report.h"
#include "app/match/console/chat-line.h"
#include "app/match/console/match-options.h"
#include "app/match/hud/hud-strips.h"
#include "app/match/hud/side-column/hud-pages.h"
#include "app/match/menus/pause-menu.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/armed-commands.h"
#include "app/match/view/radar.h"
#include "app/match/view/selection/selected-units.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/screen-loading.h"
#include "data/mods/mod-profile.h"
#include "menu-match.h"
#include "ui/battle-panels/resource-panel.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/dialogs/help-lines.h"
#include "view/world-view.h"

using namespace zq;
using namespace zq::app;
namespace dialogs = ui::frontend_dialogs;

namespace {

// Opens menus and dialogs over a running skirmish and checks that the match, its options and its
// side column come through broken files, odd sizes and changes of window state. replace_file()
// writes into a folder that is searched before the game's content and rebuilds the asset store, so
// what is loaded afterwards sees the new file. Panels are read when they are opened, but what a
// match loads at its start changes only after next_match(). Dialogs are judged by their names or
// by the pixels they draw.
struct MatchHandling : MenuMatch {
  void replace_file(const std::string& name, const std::string& text) {
    const auto path = folder / "over" / name;
    std::filesystem::create_directories(path.parent_path());
    std::ofstream{path} << text;
    // The order of the folders decides which file wins, and the new store has to discover its
    // files before anything is read from it.
    assets = AssetStore{{folder / "over", test::program_folder() / "Content"}, 10'000};
    assets.discover("", {});
  }
  void next_match() {
    leave_match(*runtime);
    load(*runtime, Screen::main_menu);
    start_benchmark_skirmish(*runtime);
  }
  // The dialogs are drawn for a 640 by 480 frame, four bytes to a pixel, apart from the picture of
  // the match.
  std::vector<u8> dialog_pixels() {
    std::vector<u8> pixels;
    EXPECT_TRUE(draw_match_dialogs(*runtime, 640, 480, pixels));
    return pixels;
  }
};

}  // namespace

TEST_F(MatchHandling, ABrokenPanelDoesNotEndTheMatch) {
  const struct {
    const char *file, *button;
  } cases[] = {{"guis/loadgame.gui", "SAVEGAME"},
               {"guis/help.gui", "HELP"},
               {"guis/gameoptions.gui", "MISSION"},
               {"guis/exitmenu.gui", "EXIT"}};
  for (const auto& c : cases) {
    // The text breaks off inside a bracket, so the panel cannot be parsed.
    replace_file(c.file, "[GADGET0] { [COMMON");
    tap(SDLK_F2);
    press({c.button});
    ASSERT_TRUE(runtime->match);
    // Only the panel for saving puts up a message box; the others just fail to open and leave the
    // menu alone on top.
    const bool tells_why = std::string_view{c.button} == "SAVEGAME";
    EXPECT_EQ(panels(), tells_why ? "ARMOPT msgbox" : "ARMOPT") << c.file;
    // Closes whatever the case left open, so the next one can open the menu anew.
    resume_match_pause(*runtime);
  }
}

// Whoever draws a panel makes room for all of it, which took gigabytes.
TEST_F(MatchHandling, APanelLargerThanAnyScreenIsRefused) {
  const std::vector<u8> bytes = assets.read("guis/exitmenu.gui").bytes;
  std::string text{bytes.begin(), bytes.end()};
  // Replaces what stands between the first equals sign of that name and its semicolon, so
  // width=300; would become width=32000; and the rest of the panel stays valid.
  for (const char* side : {"width=", "height="}) {
    const std::size_t value = text.find(side) + std::strlen(side);
    text.replace(value, text.find(';', value) - value, "32000");
  }
  replace_file("guis/exitmenu.gui", text);
  tap(SDLK_F2);
  press({"EXIT"});
  EXPECT_EQ(panels(), "ARMOPT");
}

TEST_F(MatchHandling, TheMenuLiesOnTheArtOfTheSide) {
  render_match_surface(*runtime);
  tap(SDLK_F2);
  const auto& panel = dialogs::dialog_top()->root().common;
  const std::vector<u8> pixels = dialog_pixels();
  const auto& column = hud_page(*runtime).backdrop;
  for (std::size_t y = std::size_t(panel.ypos); y < std::size_t(panel.ypos + panel.height); ++y) {
    // Compares one pixel in each row, the second from the left. The dialogs have rows of 640
    // pixels with four bytes each, the column has its own width and three bytes, so only the three
    // colours are compared.
    const u8 *shown = &pixels[(y * 640 + 1) * 4], *art = &column.pixels[(y * column.width + 1) * 3];
    ASSERT_TRUE(std::equal(art, art + 3, shown)) << "row " << y;
  }
  // Two different scales show which one a dialog takes: the menu in the side column follows the
  // side's 1.5, the question opened over it the general 2.
  runtime->layout.scale = 2;
  runtime->layout.frame_width = 1280;
  runtime->layout.side_scale = 1.5;
  press({"EXIT"});
  EXPECT_EQ(match_dialog_scale(*runtime, dialogs::open_dialogs().front()), 1.5);
  EXPECT_EQ(match_dialog_scale(*runtime, dialogs::open_dialogs().back()), 2);
}

TEST_F(MatchHandling, AQuestionThatNamesAFontShowsItsWords) {
  tap(SDLK_F2);
  press({"EXIT", "MAINMENU"});
  ASSERT_GE(dialog_find(*dialogs::dialog_top(), "FONT0"), 0);
  const std::vector<u8> with_words = dialog_pixels();
  // Blanking the words must change the picture; if they had never been drawn, both would be equal.
  set_dialog_text(*dialogs::dialog_top(), "TITLE", "");
  EXPECT_TRUE(dialog_pixels() != with_words);
}

TEST_F(MatchHandling, TheMenuLeavesTheOptionsOfTheMatchAlone) {
  const auto before = view().display_flags;
  key(SDLK_F4, SDL_SCANCODE_F4);
  const auto pinned = view().display_flags;
  ASSERT_NE(pinned, before);
  tap(SDLK_F2);
  // The second tap closes the menu again, which must not put back the flags from before F4.
  tap(SDLK_F2);
  EXPECT_EQ(view().display_flags, pinned);
  // The options are taken from the match and then seeded into it again, and the pinned flag has to
  // survive that round trip.
  take_match_options(*runtime);
  seed_match_options(*runtime);
  EXPECT_EQ(view().display_flags, pinned);
}

TEST_F(MatchHandling, TheResourcePanelStaysWhereItWasPut) {
  runtime->resource_panel.make().x = 7;
  next_match();
  EXPECT_EQ(runtime->resource_panel.make().x, 7);
}

TEST_F(MatchHandling, TheNextSelectedUnitIsFollowed) {
  std::vector<u16> selected;
  for (Unit& unit : runtime->match->state.units) {  // places without a unit do for this
    // Keeps three neighbouring places, the first being the commander himself.
    if (unit.index < commander || unit.index > commander + 2) continue;
    const u16 index = unit.index;
    // Copying the whole unit also copies its index, so the place's own index is saved first and
    // put back.
    unit = world().units[commander];
    unit.index = index;
    unit.state_flags |= unit_state::selected;
    selected.push_back(index);
  }
  begin_match_tracking(*runtime, selected[0]);
  key('t', SDL_SCANCODE_T);
  EXPECT_EQ(match_camera(*runtime).tracked_unit, selected[1]);
  key('t', SDL_SCANCODE_T, SDL_KMOD_LSHIFT);
  EXPECT_EQ(match_camera(*runtime).tracked_unit, selected[0]);
  // Without a type the two places count as empty again, so the copies do not outlive the test as
  // units.
  for (const u16 copy : {selected[1], selected[2]}) world().units[copy].type_index = 0;
}

TEST_F(MatchHandling, WithoutTheSidesTileTheRestIsStillShown) {
  replace_file("bitmaps/armguisidetile.pcx", "no picture");
  // The complaint is made while the match starts, so capturing has to begin before that.
  testing::internal::CaptureStderr();
  next_match();
  EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("match chrome tile unavailable"));
  render_match_surface(*runtime);
  EXPECT_NE(hud_page(*runtime).file, "");
  EXPECT_TRUE(radar_contains(*runtime, 60, 60));
}

TEST_F(MatchHandling, AnEmptyLineOfHelpKeepsItsRow) {
  replace_file("gamedata/help.tdf", "[Help] { Line0=A|first; Line1=; Line3=B|last; }");
  const auto lines = dialogs::help_lines(assets, 0);
  // Line1 is empty and keeps its row, while Line2 does not exist and takes none, which makes three
  // rows out of numbers 0 to 3.
  ASSERT_EQ(lines.size(), 3u);
  EXPECT_EQ(lines[1].key + lines[1].description + lines[2].key, "B");
}

TEST_F(MatchHandling, APageThatIsPressedTogetherIsHitWhereItShows) {
  render_match_surface(*runtime);
  match_pictures(*runtime).side_page = {0, 128, 352, 176};
  // The page is 352 high or wide in its source and 176 as shown, a factor of two. So x 30 becomes
  // 60, and y 138, ten below the top at 128, becomes 128 + 20 = 148. A point beside the narrowed
  // page gives -1.
  const auto inside = hud_source_point(*runtime, 30, 138);
  EXPECT_EQ((std::pair{inside.x, inside.y}), (std::pair{60, 148}));
  EXPECT_EQ(hud_source_point(*runtime, 100, 138).x, -1);
}

TEST(ModProfiles, AreCheckedBeforeUse) {
  const test::TemporaryFolder folder;
  std::ofstream{folder / "zqmod.yaml"} << "nothing: known";
  EXPECT_THAT([&] { check_mod_profile(folder / "zqmod.yaml", false, stdout); },
              testing::ThrowsMessage<std::runtime_error>(testing::StartsWith("the mod profile cannot be used:\n  ")));
}

TEST_F(MatchHandling, TheChatLineTakesLettersAgainAfterTheSaveDialog) {
  const test::HiddenWindow screen{640, 480};
  runtime->sdl.window = screen.window;
  open_chat_line(*runtime);
  tap(SDLK_F2);
  press({"SAVEGAME", "CANCEL"});
  resume_match_pause(*runtime);
  // The chat line is still open under the dialogs, so leaving them must switch text input on
  // again.
  EXPECT_TRUE(SDL_TextInputActive(screen.window));
  close_chat_line(*runtime);
  tap(SDLK_F2);
  press({"SAVEGAME", "CANCEL"});
  // With the chat line closed first, the same dialog has to leave text input off.
  EXPECT_FALSE(SDL_TextInputActive(screen.window));
  // The hidden window ends with this test but the runtime lives on in the fixture, so it must not
  // keep the pointer.
  runtime->sdl.window = nullptr;
}
