// The window of the combat cameras: its controls, where they lie in it, and where it lies.
#pragma once

#include "platform/forms/forms.h"

namespace kry::render::panel_window {

using zq::platform::forms::Form;
using zq::platform::forms::Rect;

enum Control : int {
  dock = 101,
  pause,
  hide,
  elevated,
  impacts,
  fixed,
  feed,
  enabled,
  save,
  remove,
  next,
  cycle,
  hint,
  status,
  caption,
  image
};

zq::platform::forms::Setup setup();
void add_controls(Form& form);
void lay_out(Form& form, int width, int height);

// On the screen: beside the game's window where there is room, else over its right edge.
Rect floating_place(Rect host, Rect work_area);
Rect floating_place(const zq::platform::forms::ForeignWindow& host);
Rect docked_place(int host_width, int host_height);  // in the game's window

bool intersect(Rect a, Rect b);

}  // namespace kry::render::panel_window
