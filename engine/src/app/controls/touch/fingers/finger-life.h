// The life of a finger on a control, on a button of the game or on the radar, from its landing to its lift.
#pragma once

#include "app/controls/touch/touch-state.h"

namespace zq::app::touch_dispatch_access {

void finger_landed(Runtime&, std::size_t slot, u64 now_ns);
void finger_moved(Runtime&, std::size_t slot);
void finger_gestures(Runtime&, std::size_t slot, const touch_gestures::GestureBatch& batch, u64 now_ns);
void finger_lifted(Runtime&, std::size_t slot, bool cancelled, u64 now_ns);
void hold_timers(Runtime&, u64 now_ns);  // a self-destruct has to be held for a second

}  // namespace zq::app::touch_dispatch_access
