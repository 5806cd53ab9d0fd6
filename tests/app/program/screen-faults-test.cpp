// A screen that fails while somebody plays: he goes on with the one before, or with his match.
#include "app/program/screen-faults.h"

#include <gtest/gtest.h>

#include <fstream>

#include "../output-window.h"
#include "../quiet-program.h"
#include "app/drawing/output/captures/video-capture.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/window-start.h"
#include "app/match/match-clock.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/campaign/campaign-state.h"
#include "app/screens/campaign/endgame.h"
#include "app/screens/frontend/frontend-session.h"
#include "app/screens/frontend/screen-packages.h"
#include "checks/headless/headless-match.h"
#include "sim/match-runtime/match.h"
#include "support/virtual-display.h"
#include "ui/dialogs/dialog-stack.h"

using namespace zq;
using namespace zq::app;

namespace {

struct ScreenFaults : testing::Test, QuietProgram {
  // The comma runs display_of_this_process() before the window is made and drops its value, so
  // that "x11" finds a display.
  test::HiddenWindow window{800, 600, (test::display_of_this_process(), "x11")};
  ScreenTrail trail;

  ScreenFaults() {
    unsetenv("CI");
    start(window.window, window.renderer);
    initialize_sdl(*runtime);
    runtime->options.unattended = false;
    start_benchmark_skirmish(*runtime);
    // Notes the match as the screen shown, which gives the trail something to go back to when a
    // later screen fails.
    note_shown_screen(frontend_session(*runtime), runtime->state, trail);
  }
  ~ScreenFaults() override {
    ui::frontend_dialogs::reset_dialogs();
    // The runtime belongs to a base class and would otherwise be destroyed after the window
    // member. Resetting it here lets it go while its window and renderer still exist.
    runtime.reset();
  }
};

}  // namespace

TEST_F(ScreenFaults, AfterAMatchWhoseEndCannotBeShownComesTheMainMenu) {
  constexpr std::string_view pictures[] = {"bitmaps/*"};
  std::filesystem::create_directories(folder / "mod/bitmaps");
  std::ofstream{folder / "mod/bitmaps/outcome0.pcx"} << "no picture";
  // The overlay is put in front, so the broken picture is found before the real one and the end of
  // the match fails to load.
  assets.prepend_loose_overlay(folder / "mod", pictures);
  EXPECT_THROW(keep_finished_match(*runtime), std::runtime_error);
  EXPECT_TRUE(leave_faulty_screen(*runtime, trail, "it is damaged"));
  EXPECT_EQ(runtime->state.screen, Screen::main_menu);
}

TEST_F(ScreenFaults, AMatchGoesOnWithoutTheMenuThatFailed) {
  show_match_pause_menu(*runtime);
  // Shows that the menu really holds the clock. Otherwise the clock running after the fault would
  // prove nothing.
  ASSERT_FALSE(match_clock_steps(*runtime));
  EXPECT_TRUE(leave_faulty_screen(*runtime, trail, "it is damaged"));
  EXPECT_TRUE(runtime->match && match_clock_steps(*runtime));
}
