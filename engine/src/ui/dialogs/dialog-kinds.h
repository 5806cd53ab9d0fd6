// The dialogs of the game: a message, a question, a notice that offers something, and the keys.
#pragma once

#include <functional>
#include <string>

#include "ui/dialogs/dialog-stack.h"

namespace zq::ui::frontend_dialogs {

std::string own_text(const std::string& text);  // of the program, for which the game may have another one

// All answer whether the dialog is open now. What they call comes after the dialog has closed.

// Without a button it stays until `dialog_pop`. `fit_width` makes it as narrow as its text.
bool open_message_box(const app::ScreenContext& context, const std::string& text, i32 wrap_width, bool with_button,
                      bool fit_width);
bool open_question(const app::ScreenContext& context, const std::string& text, std::function<void(bool yes)> on_choice,
                   bool enter_says_yes = true);
bool open_continue_watching(const app::ScreenContext& context, std::function<void(bool yes)> on_choice);
bool open_notice(const app::ScreenContext& context, const std::string& message, const std::string& action,
                 std::function<void(NoticeChoice choice)> on_notice);
bool open_help(const app::ScreenContext& context);
// A panel of the game that stays open: whoever opened it answers its buttons. Null when it can't open. A picture takes
// the place of the panel's face.
Dialog* open_panel(const app::ScreenContext& context, const char* layout, u32 flags,
                   std::function<void(const std::string& button)> on_button, const char* picture = nullptr);
void set_dialog_text(Dialog& dialog, std::string_view gadget, const std::string& text);  // in the player's language
void set_dialog_name(Dialog& dialog, std::string_view gadget, const std::string& text);  // letter for letter
void grey_dialog_button(Dialog& dialog, std::string_view gadget);
void choose_dialog_button(Dialog& dialog, std::string_view gadget);  // and releases the others of its group

// A button of the dialog was pressed.
void answer_dialog(const app::ScreenContext& context, Dialog& dialog, const std::string& button);

}  // namespace zq::ui::frontend_dialogs
