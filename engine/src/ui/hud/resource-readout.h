// Resource readout: the amounts and rates of energy and metal as the top bar shows them.
#pragma once

#include <string>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

// Amounts glide towards the real ones; rates stand still for a second, so that they can be read.
struct ResourceReadout {
  u8 player = 255;  // whose they are
  i64 energy = 0, metal = 0;
  f32 energy_produced = 0, energy_used = 0, metal_produced = 0, metal_used = 0;
  i32 next_rates = 0;  // the tick at which the rates change

  bool operator==(const ResourceReadout&) const = default;
};
void update_resource_readout(ResourceReadout& readout, const Player& player, i32 tick);  // one step of the glide

struct RateText {
  std::string text;
  u8 colour = 0;  // of the interface
};
RateText format_energy_rate(f32 value, bool produced);
RateText format_metal_rate(f32 value, bool produced);
RateText format_unit_rate(f32 value, bool metal, bool made);  // of one unit, with its sign

}  // namespace zq::ui::hud
