#include "ui/pad/pad-feels.h"

namespace zq::ui::pad_controls {

std::optional<Rumble> rumble_for(Feel feel, Haptics haptics) {
  static constexpr struct {
    u16 light, strong;
    u32 duration_ms;
  } feels[] = {{6144, 10240, 12},  {22528, 34816, 20}, {10240, 14336, 12}, {22528, 34816, 35},
               {14336, 22528, 20}, {34816, 49152, 70}, {14336, 22528, 20}};
  if (haptics == Haptics::off) return {};
  const auto& row = feels[static_cast<std::size_t>(feel)];
  const bool strong = haptics == Haptics::strong;
  const u16 strength = strong ? row.strong : row.light;
  return Rumble{feel == Feel::confirm ? strength : u16{0}, strength, row.duration_ms + (strong ? 6 : 0)};
}

std::optional<TrackpadPulse> trackpad_pulse_for(Feel feel, Haptics haptics) {
  if (haptics == Haptics::off) return {};
  const bool firm = feel == Feel::hover || feel == Feel::confirm || feel == Feel::refuse;
  return TrackpadPulse{feel == Feel::confirm, firm,
                       static_cast<i8>((firm ? 0 : -6) + (haptics == Haptics::strong ? 6 : 0))};
}

}  // namespace zq::ui::pad_controls
