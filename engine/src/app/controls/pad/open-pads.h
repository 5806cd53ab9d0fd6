// Open pads: gamepads come and go, tell what they have, and are made to rumble.
#pragma once

#include "app/controls/pad/pad-state.h"
#include "ui/pad/pad-feels.h"

namespace zq::app {

void play_pad_feel(Runtime&, pad_controls::Feel feel);

namespace pad_access {

OpenPad* find_pad(PadState&, u32 id);  // null unless it is open
void open_pad(Runtime&, u32 id);       // four at most
void open_present_pads(Runtime&);
void close_pad(Runtime&, u32 id);
void read_traits(OpenPad& pad);
void sync_sensors(Runtime&);  // gyroscopes run only while they are wanted

}  // namespace pad_access
}  // namespace zq::app
