// Sprites in the scene: scenery and effects become solid where there is air for them, the rest billboards.
#include "app/drawing/metal/scene/capture.h"
#include "app/drawing/metal/wreckage/wreckage.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using render::EffectKind;

// Only fire, explosions and sparks give light; other kinds return before a light is made.
void light_effect(const Capture& capture, const render::VfxSource& source) {
  constexpr render::Vec3 energy{0.12f, 0.45f, 1}, fire{1, 0.38f, 0.08f};
  const EffectKind kind = render::cinematic_effect_kind(source.name, source.role);
  if (kind != EffectKind::fire && kind != EffectKind::explosion && kind != EffectKind::spark) return;
  // The share of the animation still to come, from 1 at the first frame to 0 at the last. Frame 3
  // of 7 gives 1 - 3/6 = 0.5, which makes an explosion's light 2.5 out of 5. Fewer than two frames
  // give 0, which also avoids dividing by zero.
  const f32 left =
      source.frame_count < 2 ? 0 : 1 - static_cast<f32>(source.frame) / static_cast<f32>(source.frame_count - 1);
  // The longer side of the frame is held between 24 and 192: a frame of 10 by 16 counts as 24, one
  // of 100 by 60 as 100. Only explosions fade; fire and sparks stay at 3.
  add_point_light(
      capture,
      {source.position, std::clamp(static_cast<f32>(std::max(source.frame_width, source.frame_height)), 24.0f, 192.0f),
       source.role == render::VfxRole::energy ? energy : fire,
       kind == EffectKind::explosion ? 5 * std::max(left, 0.0f) : 3});
}

// False: it stays a sprite.
bool add_effect(const Capture& capture, const SpriteDraw& sprite) {
  MetalState& state = capture.state;
  CaptureCounters& counters = state.counters;
  const formats::gaf::RenderedFrame& frame = *sprite.frame;
  const render::VfxSource source = render::effect_source(
      sprite.sequence->name, sprite.frame_index, static_cast<u32>(sprite.sequence->frames.size()), frame.width,
      frame.height, frame.origin_x, frame.origin_y, scene_point(sprite.position), scene_point(sprite.velocity),
      state.scene.sky_time, render::effect_role(sprite.role, sprite.explosion));
  // A copy, while `after` below is a reference. It must be taken before the append, or the
  // differences would all be zero.
  const render::VfxStatistics before = state.vfx.statistics();
  const std::size_t first = state.scene.instances.size();
  ++counters.effect_submissions;
  // A refusal is recorded and leaves here, so the invalid, hidden and dropped counts below are
  // taken only from accepted effects.
  if (!state.vfx.append(state.scene, source)) {
    ++counters.effect_fallbacks;
    record_sprite_fallback(state.wreckage.make().scenery, "effect", source.name, "", static_cast<u32>(source.role));
    return false;
  }
  const render::VfxStatistics& after = state.vfx.statistics();
  ++counters.effect_accepted;
  counters.effect_invalid += after.rejected - before.rejected;
  counters.effect_hidden += after.hidden - before.hidden;
  counters.effect_budget_drops += after.dropped - before.dropped;
  counters.effect_instances += state.scene.instances.size() - first;
  // An accepted effect can add no instance at all. It then gives no light, yet the answer is still
  // true, so no billboard takes its place.
  if (state.scene.instances.size() > first) light_effect(capture, source);
  return true;
}

// Needs a sprite with both a feature and a frame; the caller has checked them. False means that
// the refusal has been recorded and the sprite still has to be drawn.
bool add_feature(MetalState& state, const SpriteDraw& sprite) {
  const render::ScenerySource source = scenery_source(state.match->world.feature_defs[sprite.feature->feature],
                                                      scene_point(sprite.position), *sprite.frame);
  if (append_scenery(state, source)) return true;
  record_sprite_fallback(state.wreckage.make().scenery, "feature", source.name, source.description, 0);
  return false;
}

// Brings each channel from 0..255 to 0..1, so 255 becomes 1 and 51 becomes 0.2.
render::Vec3 colour_of(const RgbColour& colour) {
  return render::Vec3{static_cast<f32>(colour[0]), static_cast<f32>(colour[1]), static_cast<f32>(colour[2])} / 255;
}

render::Vec4 opaque(render::Vec3 colour) { return {colour.x, colour.y, colour.z, 1}; }

}  // namespace

void capture_sprites(const Capture& capture) {
  MetalState& state = capture.state;
  const bool solid = state.materials.world_profile || state.scene.atmosphere;
  for (const SpriteDraw& sprite : capture.models.draws.sprites) {
    if (!sprite.frame || sprite.shadow) continue;
    // The order matters. A sprite taken as scenery ends here; one that is refused may still become
    // an effect if it has a sequence, and a billboard is the last resort. Without `solid` each
    // remaining sprite goes straight to the billboard.
    if (solid && sprite.feature && add_feature(state, sprite)) continue;
    if (solid && sprite.sequence && add_effect(capture, sprite)) continue;
    add_billboard(state, *sprite.frame, scene_point(sprite.position));
  }
}

// Lines in the world become beams with a light at their far end; squares become beams without one.
void capture_lines(const Capture& capture) {
  const WorldDrawList& list = capture.models.draws;
  for (const LineDraw& line : list.lines) {
    if (!line.in_world) continue;
    add_beam(capture.state, scene_point(line.from), scene_point(line.to), opaque(colour_of(line.colour)));
    add_point_light(capture, {scene_point(line.to), 64, colour_of(line.colour), 0.6f});
  }
  for (const SquareDraw& dot : list.squares) {
    const render::Vec3 at = scene_point(dot.position);
    // A dot has one position but a beam needs two ends, so it stands one unit upright.
    add_beam(capture.state, at, at + render::Vec3{0, 1, 0}, opaque(colour_of(dot.colour)));
  }
}

}  // namespace zq::app
