/*
 * Loads the single player menu, runs the keyboard check on it, then opens a message box and two
 * pages of help over it and leaves a picture of each. A failed requirement throws, so later steps
 * can count on the earlier ones. Each dialog is closed by its own OK, and the dialog count must be
 * back at zero before the next one opens.
 */
#include "checks/front-end/dialog-check.h"

#include <cstdio>

#include "app/drawing/output/captures/ppm.h"
#include "app/screens/frontend/frontend-services.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/pictures/screen-composition.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/focus.h"
#include "checks/aspects/native-aspects.h"
#include "checks/front-end/keyboard-check.h"
#include "checks/reports.h"
#include "ui/dialogs/dialog-input.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::DialogKind;

// That makes 38, and the test is for equality, so one gadget more or less on page 1 fails it.
constexpr std::size_t help_gadgets = 4 + 17 * 2;  // the panel's own, and a key and a text for each line

constexpr Requirement require{""};

}  // namespace

void check_dialogs(Runtime& runtime, const std::filesystem::path& reports) {
  const auto keep_picture = [&](const char* name, i32 checkpoint) {
    // The frame is composed anew first, or the file could still show the menu or page from before
    // the last step.
    rebuild_surface(runtime);
    write_ppm(reports / name, frontend_view(runtime).frame);
    capture_dialog_aspects(runtime, checkpoint);
  };
  const auto click = [&](const char* button) { return dialogs::dialog_click(screen_context(runtime), button); };
  load(runtime, Screen::single_player);
  check_frontend_keyboard(runtime);

  show_frontend_message(runtime, "This message waits for its OK.", 200);
  require(dialogs::dialog_kind() == DialogKind::message_box, "navigation check did not open MSGBOX.GUI");
  // A dialog on top has to take the keys away from the menu beneath it.
  require(!frontend_has_keyboard(runtime), "Single Player kept the keyboard under MSGBOX.GUI");
  keep_picture("native-msgbox.ppm", 1);
  require(click("OK") && !dialogs::dialog_count(), "MSGBOX.GUI OK did not release the message box");

  open_help(runtime);
  require(dialogs::dialog_kind() == DialogKind::help && dialogs::dialog_top()->resources.layout.size() == help_gadgets,
          "navigation check did not fill HELP.GUI page 1");
  keep_picture("native-help.ppm", 3);
  // help_page counts from zero, so 1 is the second page.
  require(click("Page") && dialogs::dialog_top()->help_page == 1, "HELP.GUI Page did not advance to page 2");
  keep_picture("native-help-page2.ppm", 4);
  require(click("OK") && !dialogs::dialog_count(), "HELP.GUI OK did not release the help panel");
  std::puts("dialog check: MSGBOX.GUI and HELP.GUI pages");
}

}  // namespace zq::app
