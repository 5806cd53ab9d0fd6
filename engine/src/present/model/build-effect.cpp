/*
 * Recolours the drawn sprite of a unit under construction by the depth of each pixel, then lays
 * glowing face outlines over it. The work that remains gives a threshold with a band above it, a
 * thin edge and a band below; both the bands and the outlines need the sprite's depth plane. The
 * pulse clock runs apart from this: its lag is taken off the tick, so the colours change more
 * slowly when zoomed out.
 */
#include "present/model/build-effect.h"

#include <algorithm>
#include <cmath>

#include "base/measures.h"
#include "present/model/model-faces.h"

namespace zq::present::model {
namespace {

constexpr i32 edge_depth = 4;

// The colours 0xA0 to 0xAF up and down.
u8 wave(u32 phase) { return static_cast<u8>(phase & 16 ? (phase & 15) ^ 0xAF : (phase & 15) | 0xA0); }

void outline_at(const Sprite& sprite, const ModelRef& ref, u32 level, u8 colour) {
  thread_local std::vector<DepthVertex> points, shifted;
  const ModelProjection project{level, sprite.origin_x, sprite.origin_y, depth_base(ref), {}, false};
  each_visible_piece(ref, [&](const PieceState& piece) {
    points.clear();
    for (const FixedVector3& vertex : piece.vertices) points.push_back(project(vertex));
    each_face(ref.prepared->model->objects[piece.object], ref.prepared->objects[piece.object], points,
              [&](const PreparedPrimitive&, std::span<const DepthVertex> corners) {
                // As thick as a pixel of the screen.
                shifted.assign(corners.begin(), corners.end());
                for (u32 i = 0; i < level; ++i) {
                  outline_depth_polygon(sprite, shifted.data(), static_cast<i32>(shifted.size()), colour);
                  for (DepthVertex& corner : shifted) ++corner.x;
                }
              });
  });
}

}  // namespace

// The wave repeats after 32 steps; at 57 and 33 steps a second the two colours drift against each
// other. The unit's index shifts where both start.
BuildPulseColours build_pulse_colours(u32 time, u16 unit) {
  return {wave((unit ^ 9u) + 57 * time / ticks_a_second), wave((unit ^ 5u) + 33 * time / ticks_a_second)};
}

f32 build_pulse_rate(f32 zoom) { return std::clamp(zoom, 0.25f, 1.0f); }

i32 advance_build_pulse(BuildPulseClock& clock, i32 tick, f32 zoom) {
  const f32 rate = build_pulse_rate(zoom);
  // A tick that runs backwards starts the clock anew, as it would otherwise take lag away.
  if (!clock.started || rate >= 1 || tick < clock.last_tick) {
    clock = {true, tick, 0, 0};
    return 0;
  }
  // The part of a tick lost in each tick, in 65,536ths. At zoom 0.5 it is 32,768, so three ticks
  // add 98,304: a lag of 1, with 32,768 kept as the fraction.
  const i64 behind = 65'536 - std::lround(rate * 65'536);
  const i64 lag = (i64{clock.lag} << 16) + clock.fraction + (i64{tick} - clock.last_tick) * behind;
  clock.lag = static_cast<i32>(lag >> 16);
  clock.fraction = static_cast<u16>(lag);
  clock.last_tick = tick;
  return clock.lag;
}

BuildEffectBands build_effect_bands(u32 time, const Unit& unit) {
  return build_stage_bands(unit.build_remaining, build_pulse_colours(time, unit.index));
}

BuildEffectBands build_stage_bands(f32 remaining, BuildPulseColours colours) {
  if (remaining == 0) return {};
  const i32 left = trunc_i32(f64{remaining} * 255.0, 0);
  const i32 stage = left < 0 || left > 255 ? 0 : left;
  const auto [a, b] = colours;
  // Just a strip of the model shows, moving down from 255 at stage 255 to 12 at stage 236.
  if (stage > 235) return {(255 * stage - 59'925) / 20, clear_pixel, b, clear_pixel, a, true};
  // The strip runs down again. For stages 201 to 235 the modulo amounts to taking off 51,000:
  // stage 235 gives 8,925 / 35 = 255.
  if (stage > 200) return {(255 * stage + 14'536) % 65'536 / 35, clear_pixel, b, clear_pixel, a, true};
  // Now the threshold climbs, from 0 at stage 200 to 252 at 116, and fills the model with b behind
  // it.
  if (stage > 115) return {252 - 3 * (stage - 116), clear_pixel, a, b, a, true};
  // A second climb uncovers the real pixels from below.
  if (stage > 30) return {252 - 3 * (stage - 31), b, a, keep_pixel, a, true};
  return {255 * stage / 30, keep_pixel, b, keep_pixel, a, true};
}

i32 band_at(const BuildEffectBands& bands, i32 depth) {
  return depth >= bands.threshold ? bands.above : depth >= bands.threshold - edge_depth ? bands.edge : bands.below;
}

// Mind the order: here `below` comes before `edge`, in BuildEffectBands after it.
void remap_depth_bands(const Sprite& sprite, i32 threshold, i32 above, i32 below, i32 edge) {
  if (!sprite.plane) return;
  // By depth, so that each pixel is one look into a table.
  std::array<i16, 256> change;
  for (i32 depth = 0; depth < 256; ++depth) {
    const i32 band = band_at({threshold, above, edge, below}, depth);
    // Sixteen bits keep -1, for a pixel left alone, apart from colour 255.
    change[static_cast<std::size_t>(depth)] = static_cast<i16>(band == clear_pixel ? sprite.key : band);
  }
  const std::size_t size = std::size_t{sprite.width} * sprite.height;
  for (std::size_t i = 0; i < size; ++i) {
    const i16 colour = change[sprite.plane[i]];
    if (colour != keep_pixel && sprite.pixels[i] != sprite.key) sprite.pixels[i] = static_cast<u8>(colour);
  }
}

void apply_build_effect(const ModelRenderer& renderer, const Sprite& sprite, const ModelRef& ref) {
  if (!sprite.plane) return;
  const BuildEffectBands bands = build_effect_bands(static_cast<u32>(renderer.tick - renderer.pulse_lag), *ref.unit);
  if (!bands.active) return;
  // The bands go first, or they would recolour the outline.
  remap_depth_bands(sprite, bands.threshold, bands.above, bands.below, bands.edge);
  outline_at(sprite, ref, renderer.scale, bands.outline);
}

// Not called by the engine.
void outline_model(const Sprite& sprite, const ModelRef& ref, u8 colour) { outline_at(sprite, ref, 1, colour); }

}  // namespace zq::present::model
