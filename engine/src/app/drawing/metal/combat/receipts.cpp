/*
 * Reports how well the ground camera frames the fight it follows and, where evidence is kept,
 * writes down what led to that camera. The receipt function checks the state first, then appends
 * one JSON line built by the describe and row helpers, writes the terrain beside it if no such
 * file exists, and at last measures the framing. The helpers read what the frame left in the metal
 * state, the combat cameras and the match, so a receipt belongs after that frame. They rely on the
 * checks made at the entry and repeat none of them.
 */
#include "app/drawing/metal/combat/receipts.h"

#include <cstring>
#include <fstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/combat-cameras.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/scene/match-models.h"
#include "base/code-page.h"
#include "base/enum-rows.h"
#include "base/json-line.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using base::JsonLine;

// A name that fills its whole array has no terminator, so the length is bounded by the array size
// and the read cannot run past the field.
template <std::size_t size>
std::string field_text(const char (&field)[size]) {
  return base::decode_game_text({field, strnlen(field, size)}, true);
}

// The same index picks the subject, its role and the panel camera, so these arrays must stay
// parallel. Subject and role come from the state passed in, the eye from the panel cameras.
JsonLine describe_observer(const render::CombatCameraState& cameras, const CombatCameras& combat, std::size_t view) {
  constexpr base::EnumRow<render::SubjectRole, const char*> roles[] = {{render::SubjectRole::none, "subject"},
                                                                       {render::SubjectRole::source, "source"},
                                                                       {render::SubjectRole::target, "victim"}};
  // Rows must follow the order of the enum; a role inserted out of place stops the build here.
  static_assert(base::rows_in_order(roles));
  JsonLine json;
  json.add("subject_id", cameras.subjects[view].id).add("role", base::said_of(roles, cameras.roles[view]));
  json.add("coframed", 0).add("eye", combat.panel_cameras[view].eye).add("focus", cameras.subjects[view].centre);
  return json;
}

// Flags are written as 0 or 1. Some keys differ from the fields: "destroyed" carries `lethal`, and
// "live_source_action" carries `exchange`.
JsonLine describe_shot(const render::CombatShot& shot) {
  JsonLine json;
  json.add("focus", shot.focus).add("span", shot.span).add("target", shot.id).add("radius", shot.focus_radius);
  json.add("source", shot.second_point).add("source_id", shot.source_id).add("has_source", int{shot.has_source});
  json.add("live_source_action", int{shot.exchange}).add("destroyed", int{shot.lethal});
  return json;
}

// The values carry no names, so their order is the format. A new column belongs at the end, or the
// later ones shift for whoever reads the line.
auto subject_row(const render::CombatSubject& s) {
  return std::tuple{s.id,
                    s.centre.x,
                    s.centre.y,
                    s.centre.z,
                    s.radius,
                    s.detail_weight,
                    int{s.coframed},
                    s.half_extents.x,
                    s.half_extents.y,
                    s.half_extents.z,
                    int{s.scenery}};
}

// `sprite.frame` must not be null, which the loop in `describe_decision` sees to. Sequence and
// feature may be missing: the first then gives an empty name and a 0, the second the values of a
// default definition. The height is taken as a signed byte, so 200 is written as -56.
auto sprite_row(const World& world, const SpriteDraw& sprite) {
  static const FeatureDef no_feature;
  const FeatureDef& feature = sprite.feature ? world.feature_defs[sprite.feature->feature] : no_feature;
  const render::Vec3 at = scene_point(sprite.position);
  return std::tuple{sprite.sequence ? std::string_view{sprite.sequence->name} : "",
                    int{sprite.sequence != nullptr},
                    int{sprite.explosion},
                    static_cast<int>(sprite.role),
                    sprite.frame->width,
                    sprite.frame->height,
                    at.x,
                    at.y,
                    at.z,
                    field_text(feature.name),
                    field_text(feature.description),
                    feature.footprint_x,
                    feature.footprint_z,
                    int{static_cast<i8>(feature.height)}};
}

// Needs combat cameras and a saved map view, both dereferenced unchecked.
std::string describe_decision(Runtime& runtime, const MetalState& state) {
  const CombatCameras& combat = *state.combat.get();
  const render::Camera& map = state.view.saved_map_view->camera;
  // While the panel is live its planner decides what the two observers watch; otherwise the ground
  // cameras do.
  const render::CombatCameraState& observers =
      state.panel_live ? combat.closeup_planner.combat() : combat.ground_cameras;
  // The element type follows the row function, so a new column needs no change here. The call
  // inside decltype is not run.
  std::vector<decltype(subject_row({}))> subject_rows;
  for (const render::CombatSubject& subject : combat.subjects) subject_rows.push_back(subject_row(subject));
  std::vector<decltype(sprite_row(state.match->world, {}))> sprite_rows;
  for (const SpriteDraw& sprite : match_models(runtime).draws.sprites)
    if (sprite.frame && !sprite.shadow) sprite_rows.push_back(sprite_row(state.match->world, sprite));

  JsonLine json;
  json.add("tick", state.scene.tick).add("alpha", runtime.state.tick_alpha).add("eye", state.view.camera.eye);
  json.add("focus_id", combat.framed_subject.id).add("focus", combat.framed_subject.centre);
  json.add("radius", combat.framed_subject.radius).add("aspect", state.view.camera.aspect);
  json.add("camera_sample_seconds", combat.ground_cameras.time);
  json.add("observers", std::array{describe_observer(observers, combat, 0), describe_observer(observers, combat, 1)});
  json.add("map", JsonLine{}
                      .add("target", map.target)
                      .add("yaw", map.yaw)
                      .add("pitch", map.pitch)
                      .add("span", map.view_height)
                      .add("aspect", map.aspect));
  // Without a shot the key is absent, not null or empty.
  if (combat.shot) json.add("shot", describe_shot(*combat.shot));
  return json.add("subjects", subject_rows).add("sprites", sprite_rows).text();
}

void write_terrain_once(const std::filesystem::path& file, const render::Terrain& terrain) {
  // With an error code `exists` does not throw, and a failed query counts as no file. A file that
  // is already there stays, even from an earlier run.
  if (std::error_code error; std::filesystem::exists(file, error)) return;
  JsonLine json;
  json.add("columns", terrain.width).add("rows", terrain.height).add("spacing", terrain.cell_size);
  std::ofstream{file} << json.add("heights", terrain.heights).text() << '\n';
}

}  // namespace

std::filesystem::path ground_evidence_folder(const Options& options) {
  if (!options.check_ground_view || options.snapshot.empty()) return {};
  // The suffix is appended to the name, not added as a folder below it: "out/a.png" becomes
  // "out/a-ground-view".
  return std::filesystem::path{options.snapshot}.replace_extension() += "-ground-view";
}

std::optional<GroundActionReceipt> metal_ground_action_receipt(Runtime& runtime) {
  MetalState* state = live_metal_state(runtime);
  // The saved map view is the reference that the framing is measured against, so without it there
  // is nothing to compare.
  if (!state || !state->view.on_ground() || !state->view.follow_action || !state->view.saved_map_view)
    return std::nullopt;
  CombatCameras& combat = state->combat.make();
  if (const std::filesystem::path folder = ground_evidence_folder(runtime.options); !folder.empty()) {
    // Opened to append, so two calls in one frame leave two lines. The stream does not create the
    // folder.
    std::ofstream{folder / "subjects.jsonl", std::ios::app} << describe_decision(runtime, *state) << '\n';
    write_terrain_once(folder / "camera-terrain.json", *state->world.terrain);
  }
  return GroundActionReceipt{
      state->view.camera, combat.framed_subject,
      render::measure_combat_framing(state->view.camera, combat.framed_subject, state->view.saved_map_view->camera,
                                     state->world.terrain.get(), combat.subjects)};
}

}  // namespace zq::app
