/*
 * Puts a yes-or-no panel between a pad's press and the main menu's EXIT button. It answers true
 * only when the panel has opened, and the real press then follows from the panel's callback if the
 * player chooses Yes.
 */
#include "app/controls/pad/quit-question.h"

#include "app/controls/input/frontend-pointer.h"
#include "app/controls/pad/pad-state.h"
#include "app/controls/touch/fingers/gadget-search.h"
#include "app/core/runtime/runtime.h"
#include "app/screens/frontend/pictures/frontend-view.h"
#include "app/screens/frontend/screen-packages.h"
#include "app/screens/frontend/widgets/focus.h"
#include "ui/dialogs/dialog-kinds.h"
#include "ui/dialogs/dialog-stack.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {

bool ask_before_quitting(Runtime& runtime) {
  namespace dialogs = ui::frontend_dialogs;
  if (runtime.state.screen != Screen::main_menu || !frontend_has_keyboard(runtime)) return false;
  if (touch_dispatch_access::dialog_takes_input(runtime)) return false;
  const FrontendView& view = frontend_view(runtime);
  const i32 hovered = view.hovered_gadget ? static_cast<i32>(*view.hovered_gadget) : FrontendView::none;
  const i32 pressed = pad_state(runtime).pointed && hovered >= 0 ? hovered : frontend_focus(runtime);
  // A negative index means that no gadget is meant, and must be ruled out before the layout is
  // indexed.
  if (pressed < 0 || view.resources.layout[static_cast<std::size_t>(pressed)].common.name != "EXIT") return false;

  // The callback runs after this function has returned, so it keeps its own copy of the gadget's
  // index.
  dialogs::Dialog* question =
      dialogs::open_panel(screen_context(runtime), "yesorno.gui", dialogs::flag::centred | dialogs::flag::shades_below,
                          [&runtime, pressed](const std::string& button) {
                            if (button != "CHOICE1" && button != "CHOICE2") return;
                            // The question leaves the stack before the menu's button is pressed.
                            dialogs::dialog_pop();
                            if (button == "CHOICE1") press_frontend_button(runtime, static_cast<std::size_t>(pressed));
                          });
  if (!question) return false;
  set_dialog_text(*question, "TITLE", dialogs::own_text("Leave the game?"));
  set_dialog_text(*question, "CHOICE1", "Yes");
  set_dialog_text(*question, "CHOICE2", "No");
  // No has the focus, so a hasty second press keeps the game running.
  question->focus = dialog_find(*question, "CHOICE2");
  return true;
}

}  // namespace zq::app
