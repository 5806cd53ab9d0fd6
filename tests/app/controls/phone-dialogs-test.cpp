// A phone cuts the dialogs over a match up, and has their parts where there is room. Fingers find them there.
#include <gtest/gtest.h>

#include "app/core/runtime/runtime.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/frontend/pictures/phone-menu.h"
#include "app/screens/saves/save-dialogs.h"
#include "checks/touch/touch-run.h"
#include "ui/dialogs/dialog-stack.h"
#include "windowed-game.h"

using namespace zq;
using namespace zq::app;

TEST(PhoneDialogs, AFingerLeavesTheDialogThatSavesAGame) {
  for (const auto& [width, height] : {std::pair{844, 390}, {390, 844}}) {
    SCOPED_TRACE(width);
    WindowedGame game{width, height};
    Runtime& runtime = *game.runtime;
    controls_check::TouchRun run{runtime};
    run.start_skirmish();
    run.reset();
    show_match_pause_menu(runtime);
    open_save_dialog(runtime);
    run.step();
    ASSERT_TRUE(save_dialog_open(runtime));
    const auto& dialog = *ui::frontend_dialogs::dialog_top();
    const auto& panel = dialog.root().common;
    const i32 index = ui::frontend_dialogs::dialog_find(dialog, "CANCEL");
    ASSERT_GT(index, 0);
    const auto& button = dialog.resources.layout[static_cast<std::size_t>(index)].common;
    const f64 scale = match_dialog_scale(runtime);
    f32 x = static_cast<f32>((panel.xpos + button.xpos + button.width / 2) * scale),
        y = static_cast<f32>((panel.ypos + button.ypos + button.height / 2) * scale);
    point_out_of_phone_menu(runtime, x, y);
    EXPECT_LT(x, width);
    EXPECT_LT(y, height);
    run.tap({x, y});
    EXPECT_FALSE(save_dialog_open(runtime));
    EXPECT_TRUE(match_menu_shown(runtime));
  }
}
