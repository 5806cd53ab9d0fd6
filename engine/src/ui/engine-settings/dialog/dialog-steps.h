// Dialog steps: what pointer and keys have in common in the settings dialog.
#pragma once

#include "ui/engine-settings/dialog/dialog-input.h"
#include "ui/engine-settings/dialog/rows.h"

namespace zq::ui::engine_settings {

// The control under a point; none for those that are locked.
i32 control_at(const Dialog& dialog, const ScrolledRows& rows, i32 x, i32 y);

// What an edit of the draft comes to. Notes when more of the graphics card is wanted than before.
DialogAction changed_or_redraw(Dialog& dialog, const EngineSettings& before);

DialogAction activate_control(Dialog& dialog, const ScrolledRows& rows, i32 control);
DialogAction cancel_dialog(Dialog& dialog);
DialogAction press_row_button(Dialog& dialog, Setting setting);  // rows with one button; none for others

void open_choices(Dialog& dialog, const Row& row);
DialogAction choose(Dialog& dialog, Setting setting, i32 item);
void scroll_choices_to(Dialog& dialog, const OpenList& list, i32 first);

DialogAction answer_question(Dialog& dialog, bool yes);

// Moves the rows too.
DialogAction scroll_to(Dialog& dialog, i32 scroll);

}  // namespace zq::ui::engine_settings
