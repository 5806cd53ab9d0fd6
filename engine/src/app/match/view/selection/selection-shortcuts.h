// Selection shortcuts: more ways to select units, where the mod has them.
#pragma once

#include "base/numbers.h"

namespace zq::app {

class Runtime;

bool selection_shortcuts_on(Runtime&);

// Each answers true when it took the click or the key.
bool selection_shortcut_double_click(Runtime&, f32 x, f32 y, i32 clicks);
bool selection_shortcut_key(Runtime&, u32 key, bool shift);  // with Control

void selection_shortcut_drag_filter(Runtime&);  // after a band was drawn with W, B or Y held

}  // namespace zq::app
