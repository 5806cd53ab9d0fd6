// Projectiles in the scene: as the renderer's own shapes where it knows them, else from their 3DO models.
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/scene/capture.h"
#include "app/match/setup/match-content.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using render::ProjectileAppend;
using render::ProjectilePart;

// Grows from the first vertex and not from the origin, so a piece that lies off to one side gets a
// tight box. For x values 3, 5 and 4 it spans 3 to 5. An object without vertices gives the default
// box.
render::Box piece_box(const formats::objects3d::Object& object) {
  if (object.vertices.empty()) return {};
  const render::Vec3 first = render::model_point(object.vertices.front());
  render::Box box{first, first};
  for (const FixedVector3& vertex : object.vertices) box.include(render::model_point(vertex));
  return box;
}

// Each submission counts once in the total and once as accepted or rejected, so the last two add
// up to the first.
void count_route(CaptureCounters& counters, const render::ProjectileSource& source, ProjectileAppend result) {
  ++counters.projectile_submissions;
  ++(result == ProjectileAppend::appended ? counters.projectile_accepted : counters.projectile_rejected);
  const std::tuple route{source.model, u32{source.render_type}, static_cast<u32>(source.part),
                         render::projectile_append_diagnostic(result)};
  // The diagnostic is part of the key: one model refused for two reasons makes two routes. A new
  // route enters with 0, and the line after raises it to 1.
  auto known = counters.projectile_routes.find(route);
  if (known == counters.projectile_routes.end()) known = counters.projectile_routes.emplace(route, 0).first;
  ++known->second;
}

// Tries the renderer's own shape first, and draws the original faces only when that is not
// appended. Both use the same pose, so the piece stands in the same place either way. A part
// without an object is passed over before anything is counted.
void add_part(const Capture& capture, const ProjectileDraw& shot, const ModelPart& part, ProjectilePart role) {
  if (!part.object) return;
  MetalState& state = capture.state;
  const render::Box box = piece_box(*part.object);
  const render::ProjectileSource source{
      .model = match_content(capture.runtime).weapon_models[shot.weapon],
      .render_type = capture.runtime.match->world.weapon_defs[shot.weapon].render_type,
      .part = role,
      .minimum = box.minimum,
      .maximum = box.maximum,
      .pose = render::projectile_piece_frame(capture.from_camera(shot.position), shot.rotation, part.object->offset),
      .in_flight = true};  // the list has a second part only while it burns
  const ProjectileAppend result = state.projectiles.append(state.scene, source);
  count_route(state.counters, source, result);
  if (result == ProjectileAppend::appended) return;
  const SharedModel& model = capture.models.weapon_models.at(shot.weapon);
  // The piece's index is its distance from the start of the model's object array, so `part.object`
  // must point into the model of this same weapon.
  add_original_piece(state, model, static_cast<u32>(part.object - model->objects.data()), *part.prepared, source.pose,
                     {});
}

}  // namespace

void capture_projectiles(const Capture& capture) {
  for (const ProjectileDraw& shot : capture.models.draws.projectiles) {
    // The flag changes only the role under which the second part is submitted.
    const bool screw = capture.runtime.match->world.weapon_defs[shot.weapon].flags & weapon_flag_propeller;
    add_part(capture, shot, shot.body, ProjectilePart::body);
    add_part(capture, shot, shot.flame, screw ? ProjectilePart::propeller : ProjectilePart::exhaust);
    add_point_light(capture, {capture.from_camera(shot.position), 80, {1, 0.55f, 0.15f}, 0.45f});
  }
}

}  // namespace zq::app
