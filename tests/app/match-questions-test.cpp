// Questions that a match asks the player, answered with the mouse.
#include "app/frontend/match-dialogs.h"
#include "match-mouse.h"
#include "ui/dialogs/dialog-input.h"

using namespace zq;
using namespace zq::app;

namespace {

// Asks a player who has lost whether to go on watching, and answers with a click. lose() raises
// the question through the match's own watcher hook; answer() draws the dialogs, finds the named
// button in the topmost one and clicks its middle.
struct MatchQuestions : MatchMouse {
  // As the match does when its only player at this machine has lost.
  void lose() {
    const auto& hook = runtime->match->watcher_hook;
    hook.watches(hook.user, sim::match_runtime::WatchNotice::ask);
  }

  void answer(const char* button) {
    std::vector<u8> pixels;
    const auto& layout = runtime->layout;
    ASSERT_TRUE(draw_match_dialogs(*runtime, layout.canvas_width, layout.canvas_height, pixels));
    const auto& dialog = *ui::frontend_dialogs::dialog_top();
    const auto& panel = dialog.root().common;
    const auto& c = dialog.resources.layout[static_cast<std::size_t>(dialog_find(dialog, button))].common;
    // The dialog's layout has its own units, which the scale turns into canvas pixels. A panel at
    // 100 with a button at 20 that is 40 wide is clicked at (100 + 20 + 20) * 2 = 280 when the
    // scale is 2.
    const f64 scale = match_dialog_scale(*runtime);
    click({trunc_i32((panel.xpos + c.xpos + c.width / 2) * scale),
           trunc_i32((panel.ypos + c.ypos + c.height / 2) * scale)},
          SDL_BUTTON_LEFT);
  }
};

}  // namespace

TEST_F(MatchQuestions, TheDefeatedMayGoOnWatching) {
  lose();
  EXPECT_EQ(ui::frontend_dialogs::dialog_kind(), ui::frontend_dialogs::DialogKind::continue_watching);
  answer("CHOICE1");
  EXPECT_EQ(ui::frontend_dialogs::dialog_count(), 0u);
  EXPECT_EQ(runtime->match->outcome, 0);
  lose();
  answer("CHOICE2");
  EXPECT_NE(runtime->match->outcome, 0) << "declined, which ends the match";
}
