// Feels: how a pad answers the hands that hold it.
#pragma once

#include "ui/pad/pad-controls.h"

namespace zq::ui::pad_controls {

enum class Feel : u8 { pointer_tick, hover, ring_step, confirm, drag, refuse, hud_hold };

struct Rumble {
  u16 low = 0, high = 0;  // of the slow and the fast motor
  u32 duration_ms = 0;
  bool operator==(const Rumble&) const = default;
};
struct TrackpadPulse {
  bool both = false;  // else only the trackpad that points
  bool firm = false;
  i8 gain_db = 0;
};

// None while haptics are off.
std::optional<Rumble> rumble_for(Feel feel, Haptics haptics);
std::optional<TrackpadPulse> trackpad_pulse_for(Feel feel, Haptics haptics);

}  // namespace zq::ui::pad_controls
