// Keys that gadgets ask about although no character stands for them.
#pragma once

#include "base/numbers.h"

namespace zq::ui::gui_input {

enum class ControlKey : i32 {
  space = 32,
  left = 244,
  up = 245,
  right = 246,
  down = 247,
  shift = 249,
  control = 250,
  alt = 251
};

}  // namespace zq::ui::gui_input
