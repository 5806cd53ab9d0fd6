// Notice overlay: boxes in the style of the settings dialog, in the middle of a menu.
#pragma once

#include "ui/engine-settings/notices/notices.h"
#include "ui/screens/screen-registry.h"

namespace zq::app {

struct BoxInput {
  bool taken = false;
  i32 button = -1;  // chosen now
};

// `Box`: a notice or a prompt; null when none shows. The key that chose a button reaches neither the menu below nor the
// next box: `held_key` keeps it until it is let go.
template <class Box>
BoxInput take_box_input(const ScreenContext& context, Box* box, i32& held_key);

template <class Box>
void draw_box(const ScreenContext& context, const Box& box);  // over a darker menu

}  // namespace zq::app
