/*
 * Checks that a match scene drawn at scale 1 and resampled to the zoom agrees with one drawn at
 * the zoom itself. One check places a single particle and demands an exact square of its colour in
 * both drawings; the other demands that drawing apart leaves the match's state as it was. Both run
 * through at_each_zoom(), which sets the camera, gathers a summary and then puts the camera back.
 * A failure is thrown, so the closing lines are printed when every zoom has passed.
 */
#include "checks/frames/scene-scale-checks.h"

#include <cstdio>
#include <memory>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/match-pictures.h"
#include "checks/frames/draw-read-back.h"
#include "checks/frames/presented-frames.h"
#include "sim/match-runtime/land/scenery.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace fs = std::filesystem;
namespace particles = sim::effect_particles;
using present::world_renderer::BattlefieldViewport;
using present::world_renderer::ScreenPoint;
using std::to_string;

struct Drawn {
  FramePicture battlefield, scene;
};

// Without a scale the scene is drawn at the zoom; with 1 it is drawn apart and resampled. The
// pictures are returned as copies, so a later draw leaves an earlier Drawn alone.
Drawn draw_at(Runtime& runtime, std::optional<f32> scene_scale) {
  match_pictures(runtime).battlefield = {};  // what the last draw has left would pass for this one's
  render_match_surface_at(runtime, scene_scale);
  return {match_pictures(runtime).battlefield, match_pictures(runtime).scene};
}

std::string size_text(i64 width, i64 height) { return to_string(width) + "x" + to_string(height); }

WorldScaling scaling_apart(f32 zoom, const FramePicture& battlefield) {
  // The closing 1.0f is the scene scale and must match the one given to draw_at() for the drawing
  // apart.
  return world_scaling(zoom, static_cast<i32>(battlefield.width), static_cast<i32>(battlefield.height), 1.0f);
}

// Makes sure that the other path was really taken: without this, a draw that ignored the scale
// would compare equal to itself and pass.
bool drawn_apart(const Drawn& apart, const WorldScaling& expected, const FramePicture& at_zoom) {
  return expected.rescaled && static_cast<i32>(apart.scene.width) == expected.scene_width &&
         static_cast<i32>(apart.scene.height) == expected.scene_height && apart.battlefield.width == at_zoom.width &&
         apart.battlefield.height == at_zoom.height;
}

// Calls look(zoom) with the player's first unit in the middle of the view. Answers what these calls say.
template <class Look>
std::string at_each_zoom(Runtime& runtime, const char* check, std::initializer_list<f32> zooms, Look&& look) {
  const u16 unit = first_local_unit(runtime);
  if (!unit) throw std::runtime_error(std::string{check} + " found no local unit");
  // The whole camera is kept, since both the zoom and the position change below.
  const MatchCamera kept = match_camera(runtime);
  std::string summary;
  for (const f32 zoom : zooms) {
    set_check_zoom(runtime, zoom);
    center_camera_on_unit(runtime, unit);
    // The answers are joined into one line, such as "2x2 at zoom 1, 4x4 at zoom 2".
    summary += (summary.empty() ? "" : ", ") + look(zoom);
  }
  match_camera(runtime) = kept;
  // The scene picture of the last drawing apart is dropped and the match drawn again with the
  // camera put back, so the pictures fit that camera.
  match_pictures(runtime).scene = {};
  draw_at(runtime, {});
  return summary;
}

// A single particle of a builder's spray, for as long as this lives.
class Spray {
 public:
  // The whole effect world is copied before the spray is added, and the destructor puts it back. A
  // Spray must therefore not outlive its match, and effects that others add while it lives are
  // lost.
  Spray(sim::match_runtime::Match& match, const FixedVec3& nozzle)
      : effects_(*match.scenery->effects), kept_(std::make_unique<particles::EffectWorld>(effects_)) {
    constexpr u32 layer = 6;
    const FixedVec3 target{nozzle.x + (64 << 16), nozzle.y, nozzle.z};
    // The random source answers 0 each time and both targets are the same point, 64 whole units
    // along x, so chance has no part in where the particle goes.
    spawn_nano_outward(effects_, match.world, {.random_cosmetic = [](void*) { return 0; }}, nozzle, {target, target},
                       layer);
    // Reads back what would be drawn in this layer. Each dot replaces the one before, so the last
    // stays; with none, `particle` is empty and the caller fails.
    draw_layer(effects_, layer, &particle, [](void* last, const particles::ParticleDraw& draw) {
      if (draw.kind == particles::ParticleDraw::dot) *static_cast<decltype(particle)*>(last) = draw;
    });
  }
  ~Spray() { effects_ = *kept_; }

  std::optional<particles::ParticleDraw> particle;

 private:
  particles::EffectWorld& effects_;
  std::unique_ptr<particles::EffectWorld> kept_;
};

[[noreturn]] void fail_particles(const std::string& text) { throw std::runtime_error("pixel particle check: " + text); }

// Two things must hold: the square is filled with exactly this colour, and no pixel outside it
// differs from the frame without the particle.
void measure_particle(const FramePicture& after, const FramePicture& before, ScreenPoint at, i32 side,
                      const RgbColour& colour, const std::string& place) {
  const Area square{at.x, at.y, side, side}, shown = square.within(after.width, after.height);
  // A square that was clipped would also make the loops below read outside the picture, so it
  // fails here.
  if (shown.width != side || shown.height != side) fail_particles("the nozzle is off the " + place);
  i32 filled = 0;
  for (i32 y = at.y; y < at.y + side; ++y)
    for (i32 x = at.x; x < at.x + side; ++x)
      filled += std::equal(colour.begin(), colour.end(), after.pixels.begin() + (y * i64{after.width} + x) * 3);
  // The square is given as the area to leave out, so this counts changes around it.
  const u64 changed = compare(after, before, whole_area(after), square).differing;
  if (filled == side * side && !changed) return;
  fail_particles(to_string(filled) + " of the " + size_text(side, side) + " square at " + to_string(at.x) + "," +
                 to_string(at.y) + " filled and " + to_string(changed) + " pixels changed outside it on the " + place);
}

FixedVec3 nozzle_beside(sim::match_runtime::Match& match, u16 unit) {
  // Clears the 16 fraction bits: 18.5, or 0x128000, becomes 18. The nozzle then lies on whole
  // coordinates, 48 units from the unit along z, with its height cut to a whole number as well.
  constexpr i32 whole = ~0xFFFF;
  const Unit& beside = match.world.units[unit];
  const i32 x = beside.x & whole, z = (beside.z & whole) + (48 << 16);
  return {x, static_cast<i32>(match.sample_terrain_height(x, z)) << 16, z};
}

std::string check_particle_at(Runtime& runtime, const fs::path& folder, f32 zoom) {
  // A particle is 2 pixels wide at zoom 1 and 4 at zoom 2. The zoom must be whole, as the cast
  // would cut 1.5 to 1.
  const i32 factor = static_cast<i32>(zoom), side = 2 * factor;
  const std::string label = "at zoom " + to_string(factor), file = "native-pixel-particle-zoom-" + to_string(factor);
  const FixedVec3 nozzle = nozzle_beside(*runtime.match, first_local_unit(runtime));
  // Both drawings without the particle are made before the spray exists, to be held against those
  // with it.
  const Drawn plain = draw_at(runtime, {}), plain_apart = draw_at(runtime, 1.0f);

  const Spray spray{*runtime.match, nozzle};
  const Drawn sprayed = draw_at(runtime, {});
  // Composes the last drawing, so it has to come before the scene is drawn apart.
  write_ppm(folder / (file + ".ppm"), composed_frame(runtime));
  const Drawn apart = draw_at(runtime, 1.0f);
  write_ppm(folder / (file + "-apart.ppm"), apart.battlefield);
  if (!spray.particle || spray.particle->position.x != nozzle.x || spray.particle->position.z != nozzle.z)
    fail_particles("no spray at the nozzle " + label);

  const RgbColour colour = palette_rgb(runtime, spray.particle->colour);
  BattlefieldViewport view = live_viewport(runtime, view_camera(runtime));
  // The battlefield picture begins at its own corner, not at the battlefield's place on the
  // canvas, so the offset is taken away.
  view.screen_x = view.screen_y = 0;
  measure_particle(sprayed.battlefield, plain.battlefield, project_match_point(view, spray.particle->position), side,
                   colour, "battlefield " + label);
  const WorldScaling expected = scaling_apart(zoom, plain.battlefield);
  if (!drawn_apart(apart, expected, plain.battlefield))
    fail_particles("the scene was not drawn apart at " + size_text(expected.scene_width, expected.scene_height) + " " +
                   label);
  // The scene drawn apart has one pixel for each unit of scale 1, so the particle is looked for
  // there without the zoom.
  view.scale = 1;
  const ScreenPoint at = project_match_point(view, spray.particle->position);
  measure_particle(apart.scene, plain_apart.scene, at, side / factor, colour, "scene " + label);
  // Resampling turns a scene pixel into a block: at zoom 2, a particle at 100,50 in the scene must
  // fill a 4x4 square from 200,100.
  measure_particle(apart.battlefield, plain_apart.battlefield, {at.x * factor, at.y * factor}, side, colour,
                   "world layer drawn apart " + label);
  return size_text(side, side) + " " + label;
}

std::string check_draw_scale_at(Runtime& runtime, const fs::path& folder, f32 zoom) {
  // Three characters are enough for the zooms in use: "0.500000" gives "0.5" and "1.000000" gives
  // "1.0".
  const std::string label = "at zoom " + to_string(zoom).substr(0, 3);
  const auto fail = [&label](const std::string& text) {
    throw std::runtime_error("scene draw scale check: " + text + " " + label);
  };
  // This first frame is dropped, so the one that is kept follows a draw with the same camera.
  draw_at(runtime, {});
  const FramePicture drawn = draw_at(runtime, {}).battlefield;
  // Read before the drawing apart, which must leave the same behind.
  const DrawReadBack before = match_draw_read_back(runtime);
  const WorldScaling expected = scaling_apart(zoom, drawn);
  const std::string size = size_text(expected.scene_width, expected.scene_height);
  const Drawn apart = draw_at(runtime, 1.0f);
  if (!drawn_apart(apart, expected, drawn))
    fail("the scene was not drawn apart at " + size + " into a " + size_text(drawn.width, drawn.height) +
         " world layer");
  if (const auto part = draw_read_back_difference(before, match_draw_read_back(runtime)))
    fail("the draw left " + std::string{*part} + " otherwise than the frame drawn at the zoom");
  // At zoom 1 the scene already has the world layer's size, so resampling must not change a byte.
  // At other zooms the pixels may differ, and the size and the state are what is checked.
  if (zoom == 1 && apart.battlefield.pixels != drawn.pixels) {
    write_ppm(folder / "native-scene-draw-scale-drawn.ppm", drawn);
    write_ppm(folder / "native-scene-draw-scale-apart.ppm", apart.battlefield);
    fail(to_string(compare(apart.battlefield, drawn, whole_area(drawn), {}).differing) +
         " pixels of the scene drawn at 1 and resampled differ from the world layer");
  }
  return size + " " + label;
}

}  // namespace

void check_pixel_particles(Runtime& runtime, const fs::path& folder) {
  // Whole zooms, as check_particle_at() needs them for its squares.
  const std::string summary = at_each_zoom(runtime, "pixel particle check", {1, 2},
                                           [&](f32 zoom) { return check_particle_at(runtime, folder, zoom); });
  std::printf(
      "pixel particle check: a nano particle fills %s, on the battlefield and on its scene drawn at 1 apart and "
      "resampled\n",
      summary.c_str());
}

void check_scene_draw_scale(Runtime& runtime, const fs::path& folder) {
  // Covers a scene that keeps its size, one that is shrunk and one that is enlarged.
  const std::string summary = at_each_zoom(runtime, "scene draw scale check", {1, 0.5f, 2},
                                           [&](f32 zoom) { return check_draw_scale_at(runtime, folder, zoom); });
  std::printf(
      "scene draw scale check: scenes drawn at 1 apart, %s, leave what the match reads as the zoom's frame does; at "
      "zoom 1 the world layer is the same\n",
      summary.c_str());
}

}  // namespace zq::app
