// The feed of the combat cameras: whom the view player sees, who hits whom, and which cameras come of it.
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/combat-cameras.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/metal/wreckage/wreckage.h"
#include "app/drawing/scene/match-models.h"
#include "app/match/setup/match-content.h"
#include "app/outside/control/local-control.h"
#include "render/cameras/aiming.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-listeners.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/units/unit-instance.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using render::CombatImpact, render::CombatShot, render::CombatSubject;
using Engagements = std::vector<std::pair<u32, u32>>;  // who has a shot in the air, and at whom

CombatSubject* subject_of(CombatCameras& combat, u32 unit) {
  // Places are stored plus one, so 0 means not seen: a stored 3 is subjects[2]. A unit beyond the
  // table counts as not seen too. The pointer holds only until `subjects` is cleared or grows.
  const u16 place = unit < combat.subject_of_unit.size() ? combat.subject_of_unit[unit] : u16{0};
  return place ? &combat.subjects[place - 1u] : nullptr;
}

// --- Hits, as the match tells of them ---

void hear_damage(void* user, World& world, u16 unit, u16 source, i16 amount, u8 kind) {
  // `user` is the runtime that `listen_for_damage` checked for when it set the hook.
  MetalState* state = metal_state(*static_cast<Runtime*>(user));
  if (!state || &state->match->world != &world || !render::is_weapon_damage(amount, kind)) return;
  // With no camera looking, hits are not even collected.
  if (!state->panel_live && !state->view.follow_action) return;
  CombatCameras& combat = state->combat.make();
  ++combat.damage_events;
  // Hits beyond 256 in one frame are counted in `damage_events` but otherwise dropped; the list is
  // emptied again when the frame is directed.
  if (combat.pending_impacts.size() == CombatCameras::most_pending_impacts) return;
  const auto impact = render::combat_impact(world, unit, source, amount, kind, state->view_player, state->scene);
  if (!impact) return;
  combat.pending_impacts.push_back(*impact);
  ++combat.observed_impacts;
  combat.visible_health_removed += impact->damage;
}

// Beside the log of the match, which listens to deaths. Hooks that somebody else has set are left alone. Ours go with
// the match, and do nothing without the view's state.
void listen_for_damage(Runtime& runtime) {
  sim::match_runtime::EventHooks& hooks = *local_control_downstream_hooks(runtime);
  // Called every frame, yet sets the hook once, since a filled slot is left as it is, ours
  // included.
  if (hooks.user == &runtime && !hooks.unit_damaged) hooks.unit_damaged = hear_damage;
}

// --- Subjects ---

CombatSubject measure_unit(Runtime& runtime, MetalState& state, const Unit& unit) {
  const World& world = state.match->world;
  const auto* spawned = state.match->instance(unit.index);
  const auto drawn =
      spawned ? visual_subject(state, runtime.assets, definition_of(world, unit), spawned->model, unit) : std::nullopt;
  // Without an instance or a measured model, the subject is made from the world's data alone.
  if (!drawn) return render::combat_subject(world, unit);
  return {unit.index, drawn->centre, drawn->radius, drawn->detailed ? 1.0f : 0.0f, false, drawn->half_extents};
}

// Builds `subjects` and the table from unit to place anew, so pointers from `subject_of` taken
// earlier are void afterwards. A unit must be alive, uncloaked, within the scene's view and
// visible to the view player; one that fails keeps 0 in the table.
void gather_subjects(Runtime& runtime, MetalState& state, CombatCameras& combat) {
  const World& world = state.match->world;
  combat.subjects.clear();
  combat.subject_of_unit.assign(world.unit_count, 0);
  for (const Unit& unit : std::span{world.units, world.unit_count}) {
    if (!unit.index || !unit.type_index || unit.health <= 0 || render::cloaked(unit)) continue;
    if (!render::seen(scene_point({unit.x, unit.y, unit.z}), state.scene)) continue;
    if (!unit_visible(*state.match, state.view_player, unit)) continue;
    combat.subjects.push_back(measure_unit(runtime, state, unit));
    // The size after the push is the place plus one, as `subject_of` expects.
    combat.subject_of_unit[unit.index] = static_cast<u16>(combat.subjects.size());
  }
}

// Pairs launcher and target for each shot in flight that the view player may know of: both units
// are subjects, the fight concerns that player, and the shot itself is visible. Several shots
// between the same two units give the pair several times, which its readers allow for.
Engagements find_engagements(MetalState& state, CombatCameras& combat) {
  const World& world = state.match->world;
  Engagements pairs;
  for (i32 i = 0; i < world.projectile_count; ++i) {
    const Projectile& shot = world.projectiles[i];
    if (shot.burst_left || (shot.state & shot_state::retired)) continue;
    CombatSubject* launcher = subject_of(combat, shot.source_unit.index);
    CombatSubject* target = subject_of(combat, shot.target_unit.index);
    if (!launcher || !target) continue;
    const u8 one = world.units[launcher->id].player_id, other = world.units[target->id].player_id;
    if (!render::fight_of_view_player(world, one, other, state.view_player)) continue;
    if (!point_visible(*state.match, state.view_player, shot.position)) continue;
    pairs.emplace_back(launcher->id, target->id);
    // Marks both units as worth having in the picture together.
    launcher->coframed = target->coframed = true;
  }
  return pairs;
}

// --- Impacts ---

// Before the subjects are gathered anew, while it is still known where a unit stood that has been killed. From here on
// `in_sight` says that a hit can be shown even if its unit is gone.
void place_impacts_as_last_seen(CombatCameras& combat) {
  for (CombatImpact& impact : combat.pending_impacts) {
    const CombatSubject* subject = subject_of(combat, impact.id);
    // One deadly hit vouches for the others on the same unit: if the second of two hits kills, the
    // first can still be shown, provided the unit was a subject in the last frame.
    const bool killed = std::ranges::any_of(
        combat.pending_impacts, [&](const CombatImpact& other) { return other.lethal && other.id == impact.id; });
    impact.in_sight = impact.lethal || (killed && subject);
    if (!subject) continue;
    // The table still holds the last frame here, so this is where the unit was last measured.
    impact.point = subject->centre;
    impact.radius = subject->radius;
  }
}

// Completes the hits with this frame's subjects and hands those that can be shown to the strike
// director and the close-up planner.
void report_impacts(const MetalState& state, CombatCameras& combat) {
  for (CombatImpact& impact : combat.pending_impacts) {
    CombatSubject* target = subject_of(combat, impact.id);
    CombatSubject* source = impact.has_source ? subject_of(combat, impact.source_id) : nullptr;
    // A unit that has left the list is let through only by the flag from
    // `place_impacts_as_last_seen`, and the spot must still be in view.
    impact.in_sight = (target || impact.in_sight) && render::seen(impact.point, state.scene);
    if (!impact.in_sight) continue;
    // An attacker that is not seen is struck from the hit, so that no camera turns towards a unit
    // the player doesn't know of.
    impact.has_source = source;
    if (target) {
      impact.point = target->centre;
      impact.radius = target->radius;
      target->coframed = true;
    }
    if (source) {
      impact.source_point = source->centre;
      source->coframed = true;
    }
    combat.strike_director.observe(impact, state.view_player);
    combat.closeup_planner.observe(impact, state.view_player);
  }
  // Hits that were not shown go too; none waits for a later frame.
  combat.pending_impacts.clear();
}

// --- The shot ---

// False when its unit is not seen.
bool follow_unit(CombatCameras& combat, CombatShot& shot) {
  // Leaves the shot untouched when it answers false, so a deadly strike keeps the focus it had.
  const CombatSubject* subject = subject_of(combat, shot.id);
  if (!subject) return false;
  shot.focus = subject->centre;
  shot.focus_radius = subject->radius;
  return true;
}

// A strike; else the shot that was followed so far; else somebody who fires.
std::optional<CombatShot> choose_shot(const MetalState& state, CombatCameras& combat, const Engagements& pairs) {
  constexpr u64 engagement_ticks = 120;
  const u64 now = state.scene.tick;
  // A strike on a unit no longer seen is dropped unless it was lethal, as then the place of the
  // kill is still worth showing.
  if (auto strike = combat.strike_director.advance(now))
    if ((follow_unit(combat, *strike) || strike->lethal) && render::seen(strike->focus, state.scene)) return strike;
  // The end tick is still included: an engagement begun at tick 1000 is followed through 1120. A
  // lethal shot is not carried on here; only the strike director can keep it up.
  if (auto last = combat.shot; last && !last->lethal && now <= last->end_tick && follow_unit(combat, *last))
    return last;
  if (pairs.empty()) return std::nullopt;
  // The camera follows the one who fires, so the launcher becomes the shot's `id` and its target
  // takes the place of the source.
  const auto [launcher, target] = pairs.front();
  CombatShot shot{.start_tick = now,
                  .end_tick = now + engagement_ticks,
                  .targets = 1,
                  .id = launcher,
                  .has_source = true,
                  .source_id = target};
  // Can't fail here, since `find_engagements` took the launcher from this frame's subjects.
  follow_unit(combat, shot);
  shot.span = 2 * shot.focus_radius;
  return shot;
}

// The order is binding. Hits are placed while the old subjects still stand; then the subjects are
// gathered, and engagements, hits and shot all look units up in the new list. Choosing the shot
// comes after the hits, so that the strike director has heard of them.
void observe_battle(Runtime& runtime, MetalState& state, CombatCameras& combat) {
  place_impacts_as_last_seen(combat);
  gather_subjects(runtime, state, combat);
  const Engagements pairs = find_engagements(state, combat);
  report_impacts(state, combat);
  combat.shot = choose_shot(state, combat, pairs);
  if (!combat.shot) return;

  CombatShot& shot = *combat.shot;
  if (CombatSubject* target = subject_of(combat, shot.id)) target->coframed = true;
  CombatSubject* source = shot.has_source ? subject_of(combat, shot.source_id) : nullptr;
  // The second unit may have gone out of sight since the shot began; then the shot goes on with
  // its main unit alone.
  shot.has_source = source;
  shot.source_id = source ? source->id : 0;
  // True when the shot's main unit has a shot in the air at the other one. With no source the id
  // is 0, which matches no pair, since unit 0 is never a subject.
  shot.exchange = std::ranges::count(pairs, std::pair{shot.id, shot.source_id}) > 0;
  if (!source) return;
  shot.second_point = source->centre;
  source->coframed = true;
}

// --- Cameras ---

const render::Camera& map_camera(const MainCamera& view) {
  // While the ground camera holds the view, the map's camera is the saved one; planning from
  // `view.camera` would feed the ground camera its own last result.
  return view.saved_map_view ? view.saved_map_view->camera : view.camera;
}

void move_ground_camera(MetalState& state, CombatCameras& combat) {
  MainCamera& view = state.view;
  const render::CameraPair pair =
      render::stabilized_combat_cameras(map_camera(view), combat.shot, combat.ground_cameras, state.world.terrain.get(),
                                        combat.subjects, state.models.clock);
  combat.framed_subject = combat.ground_cameras.subject();
  // The planned camera replaces the whole of the view's, so the window's aspect is put back
  // afterwards.
  const f32 aspect = view.camera.aspect;
  view.camera = pair[0];
  view.camera.aspect = aspect;
  view.changed();
  // A live panel gets its cameras from `choose_panel_cameras` instead.
  if (!state.panel_live) combat.panel_cameras = pair;
}

// From just before the face of the first unit of that type that is seen.
std::optional<render::Camera> commander_camera(Runtime& runtime, const CombatCameras& combat, const char* type_name) {
  // A heading of 65536 steps is a full turn: 16384 gives a quarter turn, to which half a turn is
  // added for the camera's yaw.
  constexpr f32 radians_a_step = 2 * render::pi / 65536, eye_level = 0.8f, before_face = 0.5f, looks_ahead = 256;
  const World& world = runtime.match->world;
  const u16 type = sim::unit_spawn::find_type_index(match_content(runtime).type_names, type_name);
  // The subjects were gathered just before and hold no scenery yet, so each id may be used to look
  // up a unit.
  const auto subject = std::ranges::find(combat.subjects, type,
                                         [&](const CombatSubject& one) { return world.units[one.id].type_index; });
  if (subject == combat.subjects.end()) return std::nullopt;
  const f32 yaw = static_cast<f32>(world.units[subject->id].heading) * radians_a_step + render::pi;
  const render::Vec3 ahead = render::direction_at(yaw, 0);
  // Without measured extents, a cube as wide as the radius allows stands in.
  const render::Vec3 half =
      subject->half_extents.x > 0 ? subject->half_extents : render::Vec3{1, 1, 1} * subject->radius;
  // How far the box reaches in the direction of sight, plus a little: with half extents of 10 and
  // 6, looking along z, it is 6 + 0.5 = 6.5, which puts the eye outside the model.
  const f32 reach = std::abs(ahead.x) * half.x + std::abs(ahead.z) * half.z + before_face;
  const render::Vec3 eye = subject->centre + ahead * reach + render::Vec3{0, eye_level * half.y, 0};
  return render::Camera{.target = eye + ahead * looks_ahead,
                        .yaw = yaw,
                        .pitch = 0,
                        .projection = render::perspective_projection,
                        .eye = eye,
                        .perspective_near = 0.25f};
}

void choose_panel_cameras(Runtime& runtime, const MetalState& state, CombatCameras& combat) {
  using Kind = render::CameraFeedKind;
  const render::CameraFeedList& feeds = combat.panel->camera_feeds();
  const f32 aspect = combat.panel->render_size().aspect();
  const auto shows_live = [&](std::size_t view) {
    return feeds.shown(view).enabled && feeds.shown(view).kind == Kind::live;
  };
  // The planner runs only when a scene is wanted and at least one enabled view shows the live
  // feed; else the cameras of an earlier frame remain.
  if (combat.panel_wants_scene && (shows_live(0) || shows_live(1)))
    combat.panel_cameras = combat.closeup_planner.cameras(map_camera(state.view), combat.shot,
                                                          combat.panel->camera_controls(), combat.panel_clock, aspect,
                                                          state.world.terrain.get(), combat.subjects, state.scene.tick);
  for (std::size_t view = 0; view < combat.panel_cameras.size(); ++view) {
    const render::CameraFeedEntry& feed = feeds.shown(view);
    const std::optional<render::Camera> camera =
        feed.kind == Kind::live ? combat.panel_cameras[view]
        : feed.kind == Kind::saved
            ? feed.camera
            : commander_camera(runtime, combat, feed.kind == Kind::first_commander ? "ARMCOM" : "CORCOM");
    // A commander who is not seen yields no camera; the view is then marked as not live, and its
    // last camera stays in place.
    combat.panel_feed_live[view] = feed.enabled && camera;
    if (camera) combat.panel_cameras[view] = *camera;
    combat.panel_cameras[view].aspect = aspect;
  }
  combat.panel_views = {render::ViewVolume{combat.panel_cameras[0]}, render::ViewVolume{combat.panel_cameras[1]}};
  combat.major_strike = combat.closeup_planner.current() && combat.closeup_planner.current()->major;
  // With the ground camera on, `framed_subject` was already set by `move_ground_camera`.
  if (!state.view.follow_action) combat.framed_subject = combat.closeup_planner.combat().subject();
}

}  // namespace

void direct_combat_cameras(Runtime& runtime, MetalState& state) {
  CombatCameras& combat = state.combat.make();
  listen_for_damage(runtime);
  // `panel_live` is set only when a panel exists, which is why the pointer needs no check of its
  // own. `prepare_cinematic_panel` must have run first.
  combat.panel_wants_scene = state.panel_live && combat.panel->wants_scene();
  if (!state.view.follow_action && !state.panel_live) {
    // Measuring every unit is dear, and nobody looks.
    combat.pending_impacts.clear();
    // Forgetting everything keeps a camera that is switched on later from taking up an old shot or
    // old places.
    combat.subjects.clear();
    combat.subject_of_unit.clear();
    combat.shot.reset();
    combat.ground_cameras.reset();
    return;
  }
  observe_battle(runtime, state, combat);
  // The time covers the planning of the cameras, not the observation of the battle before it.
  const auto began = render::PanelClock::now();
  if (state.view.follow_action) move_ground_camera(state, combat);
  if (state.panel_live) choose_panel_cameras(runtime, state, combat);
  combat.combat_camera_ms += render::milliseconds_between(began, render::PanelClock::now());
  ++combat.combat_camera_frames;
}

void add_scenery_subjects(Runtime& runtime, MetalState& state) {
  if (!state.view.follow_action && !state.panel_live) return;
  if (!state.materials.world_profile && !state.scene.atmosphere) return;
  CombatCameras& combat = state.combat.make();
  const auto add = [&](const render::ScenerySource& source) {
    const render::SceneryBounds bounds = state.scenery.bounds(source);
    if (!bounds.valid || !render::seen(source.position, state.scene)) return;
    // Added behind the units and without an entry in `subject_of_unit`, so the places of the units
    // stay right and no lookup finds scenery.
    combat.subjects.push_back(
        {.centre = bounds.center, .radius = bounds.radius, .half_extents = bounds.half_extents, .scenery = true});
    ++combat.feature_subjects;
  };
  const WorldDrawList& draws = match_models(runtime).draws;
  const FeatureDef* definitions = state.match->world.feature_defs;
  // Units are drawn from the same list, but they have been measured already.
  for (const ModelDraw& model : draws.models)
    if (model.feature)
      add(object_feature_source(state.wreckage.make().scenery, definitions[model.feature->feature], *model.feature));
  for (const SpriteDraw& sprite : draws.sprites)
    if (sprite.feature && sprite.frame && !sprite.shadow)
      add(scenery_source(definitions[sprite.feature->feature], scene_point(sprite.position), *sprite.frame));
}

void frame_the_action(Runtime& runtime, MetalState& state) {
  CombatCameras& combat = state.combat.make();
  // Gathers on the spot, since the last frame may have had no camera looking and so no subjects.
  observe_battle(runtime, state, combat);
  // If nobody is seen, following is switched off again and the view's camera is not moved.
  state.view.follow_action = !combat.subjects.empty();
  if (state.view.follow_action) move_ground_camera(state, combat);
}

}  // namespace zq::app
