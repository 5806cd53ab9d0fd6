// Native aspects: pictures of the window in three shapes, for those who review the interface on narrow and wide
// screens.
#pragma once

#include <string_view>

#include "base/numbers.h"

namespace zq::app {

class Runtime;

// When KRY_NATIVE_UI_ASPECT_CAPTURE names a folder, the open screen is photographed into a new folder inside it. The
// window, the view and the match are as before afterwards. Throws std::runtime_error when that fails.
void capture_native_ui_aspects(Runtime&, std::string_view state);
void capture_dialog_aspects(Runtime&, i32 checkpoint);  // of the checks of dialogs, which number theirs

// When KRY_NATIVE_BRIEFING_SWEEP names a folder, every page of every briefing is photographed into it. False, and
// nothing has happened, when it names none.
bool check_native_briefing_sweep(Runtime&);

}  // namespace zq::app
