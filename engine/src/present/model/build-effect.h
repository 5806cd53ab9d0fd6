// Build effect: the glow that runs over a unit under construction and leaves its finished parts behind.
#pragma once

#include "present/model/model-renderer.h"

namespace zq::present::model {

struct BuildPulseColours {
  u8 a = 0, b = 0;
};
BuildPulseColours build_pulse_colours(u32 time, u16 unit);

// Zoomed out, the colours change more slowly.
struct BuildPulseClock {
  bool started = false;
  i32 last_tick = 0;
  u16 fraction = 0;
  i32 lag = 0;  // ticks
};
f32 build_pulse_rate(f32 zoom);
i32 advance_build_pulse(BuildPulseClock& clock, i32 tick, f32 zoom);  // answers the lag

inline constexpr i32 keep_pixel = -1, clear_pixel = -2;
// What becomes of pixels at and above a depth, just below it, and further down: a colour or one of the two above.
struct BuildEffectBands {
  i32 threshold = 0;
  i32 above = keep_pixel, edge = keep_pixel, below = keep_pixel;
  u8 outline = 0;
  bool active = false;
};
BuildEffectBands build_effect_bands(u32 time, const Unit& unit);
BuildEffectBands build_stage_bands(f32 remaining, BuildPulseColours colours);  // 1 fresh, 0 finished
i32 band_at(const BuildEffectBands& bands, i32 depth);
void remap_depth_bands(const Sprite& sprite, i32 threshold, i32 above, i32 below, i32 edge);

// For a sprite with depth.
void apply_build_effect(const ModelRenderer& renderer, const Sprite& sprite, const ModelRef& ref);
void outline_model(const Sprite& sprite, const ModelRef& ref, u8 colour);

}  // namespace zq::present::model
