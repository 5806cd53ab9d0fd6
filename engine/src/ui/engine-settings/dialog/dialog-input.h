// Dialog input: pointer, fingers, wheel and keys in the settings dialog, in its own pixels.
#pragma once

#include "ui/engine-settings/dialog/dialog.h"

namespace zq::ui::engine_settings {

enum class DialogKey : u8 {
  accept,
  back,
  up,
  down,
  left,
  right,
  activate,
  next,
  previous,
  page_up,
  page_down,
  home,
  end,
  yes,
  no
};

DialogAction dialog_pointer_move(Dialog& dialog, i32 x, i32 y);
DialogAction dialog_pointer_down(Dialog& dialog, i32 x, i32 y);
// Presses what lies nearest within `reach` pixels.
DialogAction dialog_finger_down(Dialog& dialog, i32 x, i32 y, i32 reach);
DialogAction dialog_pointer_up(Dialog& dialog, i32 x, i32 y);
DialogAction dialog_wheel(Dialog& dialog, i32 x, i32 y, f32 amount);  // positive: away from the player
DialogAction dialog_key(Dialog& dialog, DialogKey key);

}  // namespace zq::ui::engine_settings
