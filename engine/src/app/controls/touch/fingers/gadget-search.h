// What lies under a finger, or near enough to be meant by it.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::touch_dispatch_access {

struct GadgetUnder {
  bool any = false;                   // also one that can't be pressed
  std::optional<std::size_t> gadget;  // that can
};
GadgetUnder hud_gadget_at(Runtime&, FramePoint point);
GadgetUnder frontend_gadget_at(Runtime&, FramePoint point);

struct NearGadget {
  std::size_t gadget = 0;
  FramePoint at;  // inside it
};
std::optional<NearGadget> nearest_gadget(Runtime&, FramePoint point, bool frontend);
FramePoint on_multiplayer_button(FramePoint point, f32 reach);  // in pixels
bool match_menu_on_top(Runtime&);                               // or a panel that it has opened
FramePoint on_menu_button(Runtime&, FramePoint point);          // while that menu is on top

// On a unit that has just been missed, else the point itself. The game's pointer is left there.
FramePoint fat_finger_point(Runtime&, FramePoint point);

bool dialog_takes_input(Runtime&);                     // or a notice: all below it is out of reach
bool dialog_takes_input(Runtime&, FramePoint point);   // the match's menu takes only what lies on it
bool on_open_battlefield(Runtime&, FramePoint point);  // where no control or panel lies over it
FramePoint battlefield_centre(const ui::display_layout::MatchLayout&);

}  // namespace zq::app::touch_dispatch_access
