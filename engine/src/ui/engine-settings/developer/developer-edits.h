// Developer edits: what using the rows of the developer page makes of the player's changes to the mod's rules.
#pragma once

#include "ui/engine-settings/developer/developer-rows.h"

namespace zq::ui::engine_settings::developer {

// `redraw` when the settings stay as they are. Rows are those of the dialog as it is now.
DialogAction release_on(Dialog& dialog, const DeveloperRow& row, i32 x);  // pressed and released without a drag
DialogAction activate(Dialog& dialog, const DeveloperRow& row);           // with the keyboard
DialogAction step(Dialog& dialog, const DeveloperRow& row, bool forward);
DialogAction drag_to(Dialog& dialog, const DeveloperRow& row, i32 x);

DialogAction set_active_only(Dialog& dialog, bool on);
bool restore_profile_enabled(const Dialog& dialog);
DialogAction restore_profile_values(Dialog& dialog);  // drops all of the player's changes

}  // namespace zq::ui::engine_settings::developer
