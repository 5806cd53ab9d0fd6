// Pad rings: a shoulder button opens one, a thumb aims it, and letting go gives what is aimed at.
#pragma once

#include "app/controls/pad/pad-state.h"

namespace zq::app::pad_access {

void open_order_ring(Runtime&, PadButton button);
void open_build_ring(Runtime&, PadButton button);
// A ring that a tap has left open is held again by its button. Answers the action that this press stands for then.
std::optional<Action> regrab_ring(Runtime&, PadButton button);
void release_ring(Runtime&, PadButton button);

void give_ring(Runtime&, bool arm, bool on_release);  // `arm`: an order then waits for its target
void reduce_ring(Runtime&);                           // takes a unit off a factory's queue
void close_ring(Runtime&);

// Each frame.
void refresh_rings(Runtime&);
void aim_ring(Runtime&);
void write_ring_look(Runtime&, touch_hud::PadLook& look);

void aim_group_ring(Runtime&, Vec2 thumb);  // on the left trackpad

}  // namespace zq::app::pad_access
