/*
 * Turns the effects of the match into entries of models.draws: dots, sprites, shattered faces,
 * debris and the developers' lines. Layers and explosions are walked by the simulation, which gets
 * draw_particle as a callback and a ParticleContext as its user pointer. Debris and lines are
 * walked here directly. Positions are fixed point with 65536 to the pixel, and moving things are
 * placed between two ticks by the presentation's fraction, so the presentation must be current
 * before these run.
 */
#include "app/drawing/scene/effects/particle-draws.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/scene/match-models.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/effects/effect-sprites.h"
#include "sim/match-runtime/land/placement.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace particles = sim::effect_particles;

// Travels through the simulation as a void pointer, and draw_particle casts it back, so both calls
// must agree on this type. It holds references and lives on the caller's stack, for the length of
// one walk.
struct ParticleContext {
  Runtime& runtime;
  MatchModels& models;
  const SceneView& view;
  bool explosions = false;
};

// Height lifts a point by half its pixels, hence the shift by 17 instead of 16: a height of 10
// pixels moves the box up by 5.
Rect32 around(const present::model::ModelRenderer& renderer, const FixedVec3& at, i32 reach) {
  const i32 x = renderer.origin_x + (at.x >> 16) - renderer.camera_x;
  const i32 y = renderer.origin_y + (at.z >> 16) - renderer.camera_y - (at.y >> 17);
  return {x - reach, y - reach, x + reach, y + reach};
}

// The sum of the three absolute coordinates is never less than the distance from the origin, so
// the box holds the piece however it is turned. A point at (3, -4, 12) lies 13 away and counts as
// 19, which with the border makes 35. Without points the border alone remains.
template <class Points>
i32 reach_of(const Points& points) {
  constexpr i32 border = 16;
  i32 reach = 0;
  for (const auto& point : points)
    reach = std::max(reach, std::abs(point.x >> 16) + std::abs(point.y >> 16) + std::abs(point.z >> 16));
  return reach + border;
}

// Both indices come from the simulation and are checked against the prepared model before use,
// negative values first, because the cast would make them huge. A piece that doesn't fit its model
// is left out without a message.
void draw_fragment(const ParticleContext& context, const particles::ParticleDraw& draw, const FixedVec3& position) {
  if (context.view.metal && !context.view.near(position)) return;
  const particles::ShatterFragment& piece = *draw.piece;
  const auto* prepared = prepared_unit_model(context.runtime, context.models, piece.model);
  if (!prepared || piece.piece < 0 || static_cast<std::size_t>(piece.piece) >= prepared->objects.size()) return;
  const auto& faces = prepared->objects[static_cast<std::size_t>(piece.piece)].primitives;
  if (piece.primitive < 0 || static_cast<std::size_t>(piece.primitive) >= faces.size()) return;
  const MatchPresentation& shown = context.models.presentation;
  // The axis picks the spin that belongs to the angle, so the order 0, 1, 2 below has to match
  // angle_a, angle_b and angle_c.
  const auto turned = [&](u16 angle, std::size_t axis) {
    return angle_along_step(angle, static_cast<u16>(draw.spins[axis]), shown.steps, shown.fraction);
  };
  const present::model::ModelRenderer& renderer = context.models.renderer;
  context.models.draws.add(FragmentDraw{
      around(renderer, position, reach_of(piece.vertices)),
      {position.x - renderer.camera_x * 65'536, position.y, position.z - renderer.camera_y * 65'536},
      &piece,
      &faces[static_cast<std::size_t>(piece.primitive)],
      {turned(static_cast<u16>(draw.angle_a), 0), turned(static_cast<u16>(draw.angle_b), 1), turned(draw.angle_c, 2)}});
}

// Fragments leave before the distance test because draw_fragment has its own, which counts in the
// metal view only. Other kinds must be near in every view.
void draw_particle(void* user, const particles::ParticleDraw& draw) {
  const ParticleContext& context = *static_cast<ParticleContext*>(user);
  MatchModels& models = context.models;
  const MatchPresentation& shown = models.presentation;
  const FixedVec3 position = point_along_step(draw.position, draw.velocity, shown.steps, shown.fraction);
  if (draw.kind == particles::ParticleDraw::fragment) return draw_fragment(context, draw, position);

  sim::match_runtime::Match& match = *models.match;
  if (!context.view.near(position)) return;
  // Sight is tested at the simulated position, not at the one moved along the step, so a particle
  // doesn't flicker at the edge of sight within a tick.
  if (draw.over_units && !point_visible(match, match.state.world->viewing_player, draw.position)) return;
  const auto at = project_match_point(context.view.on_scene, position);
  if (draw.kind == particles::ParticleDraw::dot) {
    const i32 side = present::world_renderer::screen_span(context.view.on_scene, 2);
    models.draws.add(
        SquareDraw{at.x, at.y, at.x + side, at.y + side, palette_rgb(context.runtime, draw.colour), position});
  } else if (draw.kind == particles::ParticleDraw::sprite && draw.sequence && draw.frame >= 0 &&
             static_cast<std::size_t>(draw.frame) < draw.sequence->frames.size()) {
    if (const auto* frame = effect_frame(context.runtime, models.draws, *draw.sequence, static_cast<u32>(draw.frame)))
      models.draws.add(WorldDrawKind::sprite,
                       SpriteDraw{frame, at, false, position, nullptr, draw.sequence, static_cast<u32>(draw.frame),
                                  draw.velocity, draw.role, context.explosions});
  }
}

}  // namespace

void draw_particle_layer(Runtime& runtime, MatchModels& models, const SceneView& view, u32 layer) {
  ParticleContext context{runtime, models, view};
  particles::draw_layer(*models.match->scenery->effects, layer, &context, draw_particle);
}

// Slots keep their number from frame to frame, and presented_debris gets it along with
// models.debris to find what belongs to the slot. A piece whose object isn't in the prepared model
// is skipped.
void draw_flying_debris(Runtime& runtime, MatchModels& models) {
  const World& world = *models.match->state.world;
  const auto& pieces = models.match->scenery->effects->debris;
  for (std::size_t slot = 0; slot < std::size(pieces); ++slot) {
    if (!pieces[slot].in_use) continue;
    const auto piece = presented_debris(models.debris, slot, pieces[slot], models.presentation.fraction);
    const auto* prepared = prepared_unit_model(runtime, models, piece.model);
    const std::size_t object = static_cast<std::size_t>(piece.object);
    if (!prepared || piece.object < 0 || object >= prepared->objects.size()) continue;
    // The unit may lie outside the units in use, and player 0 then lends its colour. The remainder
    // below keeps the colour index in range for other numbers too.
    const u8 player = piece.unit.index < world.unit_count ? world.units[piece.unit.index].player_id : 0;
    models.draws.add(
        DebrisDraw{around(models.renderer, piece.position, reach_of(piece.model->objects[object].vertices)),
                   {&piece.model->objects[object], &prepared->objects[object]},
                   {static_cast<u16>(piece.angle_a), static_cast<u16>(piece.angle_b), piece.angle_c},
                   {piece.position.x, piece.position.y, piece.position.z},
                   models.renderer.player_colours[player % player_count],
                   piece.model});
  }
}

void draw_nano_lines(Runtime& runtime, MatchModels& models, const SceneView& view) {
  if (!runtime.options.debug_order_lines) return;
  constexpr u8 colour = 161;
  for (const auto& beam : nano_lasers(*models.match)) {
    // The beam ends in the middle of its target box: a start of 10 and an extent of 6 give 13.
    const auto middle = [](i32 start, i32 extent) { return start + extent / 2; };
    const FixedVec3 target{middle(beam.box_start.x, beam.box_extent.x), middle(beam.box_start.y, beam.box_extent.y),
                           middle(beam.box_start.z, beam.box_extent.z)};
    const auto from = project_match_point(view.on_scene, beam.source), to = project_match_point(view.on_scene, target);
    models.draws.add(WorldDrawKind::line,
                     LineDraw{from.x, from.y, to.x, to.y, palette_rgb(runtime, colour), 0, true, beam.source, target});
  }
}

void draw_match_explosions(Runtime& runtime, MatchModels& models, const SceneView& view) {
  // The effects think in the classic screen, whose battlefield begins at (128, 32).
  const i32 left = view.on_scene.map_x, top = view.on_scene.map_y;
  // The right and bottom edges are the last pixels inside: a visible width of 640 that begins at
  // 128 ends at 128 + 640 - 1 = 767.
  particles::ExplosionView seen{left, top, 128, 32, view.visible_width + 127, view.visible_height + 31};
  constexpr i32 far_out = std::numeric_limits<i32>::max();
  if (view.metal) seen = {0, 0, -far_out, -far_out, far_out, far_out};  // its camera may look anywhere
  ParticleContext context{runtime, models, view, true};
  particles::draw_explosions(*models.match->scenery->effects, seen, &context, draw_particle);
  // Shattered pieces live in a particle world of their own, which may be absent. They take the
  // same view and callback as the explosions of the match.
  if (models.shatter) particles::draw_explosions(models.shatter->world, seen, &context, draw_particle);
}

}  // namespace zq::app
