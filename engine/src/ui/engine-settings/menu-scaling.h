// How the picture of a menu is enlarged to the window.
#pragma once

#include "base/numbers.h"

namespace zq::ui::engine_settings {

enum class MenuScaling : u8 {
  sharp,        // fills the window, smooth only where pixels meet
  whole_steps,  // by whole numbers, with a border around it
  unfiltered    // fills the window with pixels of uneven sizes
};

}  // namespace zq::ui::engine_settings
