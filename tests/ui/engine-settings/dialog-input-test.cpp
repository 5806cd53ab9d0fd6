/*
 * Sends presses, moves, fingers, wheel turns and keys to a settings dialog and checks two things
 * after each: the action it answers with and the state it leaves. A press only marks a control or
 * takes hold of a slider, while buttons act on the release. The answer is changed when the draft
 * has become different and redraw when only the picture has. Places are found by the text shown
 * there, so the tests don't depend on fixed coordinates except where a press has to miss.
 */
#include "ui/engine-settings/dialog/dialog-input.h"

#include <gtest/gtest.h>

#include "settings-dialog.h"

namespace zq::ui::engine_settings {
namespace {

TEST(SettingsDialogInput, SlidersFollowThePointer) {
  SettingsDialog dialog{Page::graphics};
  const SourceRect track = dialog.find("Maximum frame rate");
  // The press alone already sets the value, here the lowest one at the left end.
  EXPECT_EQ(dialog_pointer_down(dialog, track.x + 1, track.y + 5), DialogAction::changed);
  EXPECT_EQ(dialog.draft.max_fps, 30);
  // Once held, the slider follows the pointer even far outside its row, and beyond the right end
  // it stops at 120.
  EXPECT_EQ(dialog_pointer_move(dialog, track.x + track.width + 50, 0), DialogAction::changed);
  EXPECT_EQ(dialog.draft.max_fps, 120);
  // The release ends the drag without taking its own position, which would have meant 30 again.
  EXPECT_EQ(dialog_pointer_up(dialog, track.x, track.y), DialogAction::redraw);
  EXPECT_EQ(dialog.draft.max_fps, 120);
}

TEST(SettingsDialogInput, SwitchesAndStripsTakeThePartThatIsPressed) {
  SettingsDialog dialog{Page::controls};
  EXPECT_EQ(dialog.click("OFF"), DialogAction::changed);
  EXPECT_FALSE(dialog.draft.wheel_zoom);
  // Each half of a switch stands for its own value, so a second press on OFF finds nothing to
  // change.
  EXPECT_EQ(dialog.click("OFF"), DialogAction::redraw) << "it doesn't toggle";
  EXPECT_EQ(dialog.click("ON"), DialogAction::changed);

  dialog.page = Page::graphics;
  EXPECT_EQ(dialog.click("8x"), DialogAction::changed);
  EXPECT_EQ(dialog.draft.anti_aliasing, AntiAliasing::x8);
}

TEST(SettingsDialogInput, AReleaseElsewhereDoesNothing) {
  SettingsDialog dialog;
  const SourceRect ok = dialog.find("OK"), cancel = dialog.find("CANCEL");
  dialog_pointer_down(dialog, ok.x, ok.y);
  // Press and release lie on different buttons, so neither acts. The full click after it shows
  // that the abandoned press leaves nothing behind.
  EXPECT_EQ(dialog_pointer_up(dialog, cancel.x, cancel.y), DialogAction::redraw);
  EXPECT_EQ(dialog.click("OK"), DialogAction::ok);
}

TEST(SettingsDialogInput, CancelPutsTheDraftBack) {
  SettingsDialog dialog{Page::controls};
  dialog.click("OFF");
  EXPECT_EQ(dialog_key(dialog, DialogKey::back), DialogAction::cancel);
  // Back doesn't just close the dialog: the change made a line earlier is taken out of the draft
  // again.
  EXPECT_EQ(dialog.draft, dialog.initial);
}

TEST(SettingsDialogInput, ListsOpenAndTakeAChoice) {
  SettingsDialog dialog{Page::language};
  // The label beside the field doesn't open the list. Only the field does, which shows the present
  // choice.
  EXPECT_EQ(dialog.click("Language"), DialogAction::redraw);
  EXPECT_EQ(dialog.page, Page::language);
  EXPECT_EQ(dialog.click("English"), DialogAction::redraw);
  // Moving through the open list is no choice yet. The draft changes only when the line is
  // accepted.
  EXPECT_EQ(dialog_key(dialog, DialogKey::down), DialogAction::redraw);
  EXPECT_EQ(dialog_key(dialog, DialogKey::accept), DialogAction::changed);
  EXPECT_EQ(dialog.draft.language, "de");

  dialog.click("Deutsch");
  dialog.click(200, 300);
  EXPECT_EQ(dialog.open_choice_row, control::none) << "a press beside the list closes it";
  EXPECT_EQ(dialog.draft.language, "de");
}

TEST(SettingsDialogInput, TheWheelScrollsAndKeepsItsFractions) {
  SettingsDialog dialog{Page::audio};
  const i32& scroll = dialog.page_scroll[static_cast<std::size_t>(Page::audio)];
  EXPECT_EQ(dialog_wheel(dialog, 200, 100, -0.5f), DialogAction::redraw);
  // Half a notch is 12 pixels, so a whole one is 24. The next two turns ask for 12.48 and 0.48,
  // which makes 24.96 in all, and only whole pixels are scrolled while the rest waits.
  EXPECT_EQ(scroll, 12);
  dialog_wheel(dialog, 200, 100, -0.52f);
  dialog_wheel(dialog, 200, 100, -0.02f);
  EXPECT_EQ(scroll, 24);
  dialog_wheel(dialog, 200, 100, 9);
  EXPECT_EQ(scroll, 0);
  // At the end of the page the kept fraction is dropped, or it would distort the next turn the
  // other way.
  EXPECT_EQ(dialog.wheel_rest, 0);
  EXPECT_EQ(dialog_key(dialog, DialogKey::end), DialogAction::redraw);
  EXPECT_NE(dialog.find("Unit response text").width, 0) << "the last row is seen";
}

TEST(SettingsDialogInput, FingersReachWhatLiesNear) {
  SettingsDialog dialog;
  const SourceRect ok = dialog.find("OK");
  // Ten pixels right of the button's last column. A reach of 9 just misses it, one of 12 finds it.
  const i32 x = ok.x + ok.width - 1 + 10, y = ok.y + 5;
  dialog_finger_down(dialog, x, y, 9);
  EXPECT_EQ(dialog.pressed, control::none);
  dialog_finger_down(dialog, x, y, 12);
  EXPECT_EQ(dialog.pressed, control::ok);
  // The release is at the same place outside the button and still counts, so the finger's reach
  // has to hold until then.
  EXPECT_EQ(dialog_pointer_up(dialog, x, y), DialogAction::ok);
}

TEST(SettingsDialogInput, FingersCloseAListByTheFieldThatHasOpenedIt) {
  SettingsDialog dialog{Page::language};
  const SourceRect field = dialog.find("English");
  const i32 x = field.x + 5, y = field.y + 5;
  // The same tap twice: the first opens the list, the second closes it. With a reach of 22 a line
  // of the open list is near enough to be hit, so the field itself must win or the language would
  // change.
  for (const bool opens : {true, false}) {
    dialog_finger_down(dialog, x, y, 22);
    dialog_pointer_up(dialog, x, y);
    EXPECT_EQ(dialog.open_choice_row != control::none, opens);
  }
  EXPECT_EQ(dialog.draft.language, dialog.initial.language) << "a line lies within reach";
}

TEST(SettingsDialogInput, KeysMoveTheFocusAndChangeWhatHasIt) {
  SettingsDialog dialog{Page::controls};
  dialog_key(dialog, DialogKey::next);
  EXPECT_EQ(dialog.focused, control::first_row);
  EXPECT_EQ(dialog_key(dialog, DialogKey::left), DialogAction::changed);
  // Left means off here and not the other value, so a second press changes nothing. The activate
  // key is the one that toggles.
  EXPECT_EQ(dialog_key(dialog, DialogKey::left), DialogAction::redraw);
  EXPECT_FALSE(dialog.draft.wheel_zoom);
  EXPECT_EQ(dialog_key(dialog, DialogKey::activate), DialogAction::changed);
  EXPECT_TRUE(dialog.draft.wheel_zoom);

  for (const auto& [back, forward] :
       {std::pair{DialogKey::previous, DialogKey::next}, {DialogKey::up, DialogKey::down}}) {
    // Going back from the first row wraps round to the tab of the last page, and going forward
    // from there returns to the row.
    dialog_key(dialog, back);
    EXPECT_EQ(dialog.focused, page_control(Page::developer)) << "the end comes before the beginning";
    EXPECT_EQ(dialog_key(dialog, DialogKey::left), DialogAction::none) << "the focus stays on its page";
    dialog_key(dialog, forward);
    EXPECT_EQ(dialog.focused, control::first_row);
  }
  dialog.focused = control::cancel;
  // Among the buttons at the foot left and right walk the row without wrapping: restore is the
  // leftmost, so another left does nothing.
  dialog_key(dialog, DialogKey::left);
  EXPECT_EQ(dialog.focused, control::restore);
  EXPECT_EQ(dialog_key(dialog, DialogKey::left), DialogAction::none);
}

TEST(SettingsDialogInput, MoreAccelerationIsAnotherTry) {
  SettingsDialog dialog{Page::graphics};
  // Scrolls down so that the row for acceleration can be clicked.
  dialog.page_scroll[static_cast<std::size_t>(Page::graphics)] = 100;
  dialog.click("Basic");
  EXPECT_EQ(dialog.draft.hardware_acceleration, HardwareAcceleration::basic);
  // Choosing acceleration again asks for a new attempt, and the count tells that apart from a
  // draft that merely differs.
  EXPECT_EQ(dialog.acceleration_retries, 1);
}

}  // namespace
}  // namespace zq::ui::engine_settings
