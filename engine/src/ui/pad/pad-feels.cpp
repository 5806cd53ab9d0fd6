/*
 * Chooses the motor strengths or the trackpad pulse for a feel, from the feel and the haptics
 * setting alone. Neither gives anything when haptics are off.
 */
#include "ui/pad/pad-feels.h"

#include "base/enum-rows.h"

namespace zq::ui::pad_controls {

std::optional<Rumble> rumble_for(Feel feel, Haptics haptics) {
  struct Strength {
    u16 light, strong;
    u32 duration_ms;
  };
  static constexpr base::EnumRow<Feel, Strength> feels[] = {
      {Feel::pointer_tick, {6144, 10240, 12}}, {Feel::hover, {22528, 34816, 20}}, {Feel::ring_step, {10240, 14336, 12}},
      {Feel::confirm, {22528, 34816, 35}},     {Feel::drag, {14336, 22528, 20}},  {Feel::refuse, {34816, 49152, 70}},
      {Feel::hud_hold, {14336, 22528, 20}}};
  static_assert(base::rows_in_order(feels));
  if (haptics == Haptics::off) return {};
  const Strength& row = base::said_of(feels, feel);
  const bool strong = haptics == Haptics::strong;
  const u16 strength = strong ? row.strong : row.light;
  // Only `confirm` drives the slow motor too. Strong haptics last 6 ms longer, so `hover` goes
  // from 20 to 26 ms.
  return Rumble{feel == Feel::confirm ? strength : u16{0}, strength, row.duration_ms + (strong ? 6 : 0)};
}

std::optional<TrackpadPulse> trackpad_pulse_for(Feel feel, Haptics haptics) {
  if (haptics == Haptics::off) return {};
  const bool firm = feel == Feel::hover || feel == Feel::confirm || feel == Feel::refuse;
  // A soft feel has -6 dB when light and 0 when strong; a firm one has 0 and 6.
  return TrackpadPulse{feel == Feel::confirm, firm,
                       static_cast<i8>((firm ? 0 : -6) + (haptics == Haptics::strong ? 6 : 0))};
}

}  // namespace zq::ui::pad_controls
