/*
 * Turns points of the window into rays, places on the ground and units, and places in the scene
 * back into pixels. Between the two lie view coordinates, which run from -1 to 1 with y upwards;
 * `view_point` and `window_point` convert to and from them. Picking reads the live state's camera,
 * terrain and instances, so it answers for the scene as last captured. Panning works the other
 * way: it moves the match's camera and has the 3D camera derived again after each move.
 */
#include "app/drawing/metal/picking.h"

#include <iostream>
#include <limits>
#include <sstream>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/combat/panel-control.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/metal/state.h"
#include "app/drawing/output/frame-painter.h"
#include "app/match/view/match-pictures.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "render/cameras/battlefield-camera.h"
#include "render/scene/placement.h"
#include "render/scene/ray-hits.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match.h"
#include "sim/orders/selection/selection-units.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using render::Vec2;
using render::Vec3;

// At least 1 each way, since callers divide by it.
Vec2 view_size(const Runtime& runtime) {
  const MapSize size = battlefield_size(runtime.layout);
  return {static_cast<f32>(std::max(size.width, 1)), static_cast<f32>(std::max(size.height, 1))};
}

FixedVec3 fixed_point(Vec3 point) {
  // Fixed point with 16 bits of fraction: 1.5 becomes 98304. The clamp keeps the product within 32
  // bits, and the step through f64 keeps it exact.
  const auto fixed = [](f32 value) { return trunc_i32(std::clamp(f64{value}, -32767.0, 32767.0) * 65536); };
  return {fixed(point.x), fixed(point.y), fixed(point.z)};
}

std::ostream& operator<<(std::ostream& out, Vec2 v) { return out << v.x << ',' << v.y; }
std::ostream& operator<<(std::ostream& out, Vec3 v) { return out << v.x << ',' << v.y << ',' << v.z; }

void trace_ground_pick(Runtime& runtime, Vec2 point, const std::optional<Vec3>& hit) {
  MetalState* state = metal_state(runtime);
  // Remembers the point and stays silent while it is the same, so a resting pointer does not fill
  // the log. Without a state each call is written.
  if (state && std::exchange(state->view.last_pick_point, point) == point) return;
  const MapPoint corner = battlefield_corner(runtime.layout);
  const auto& surface = match_pictures(runtime).battlefield;
  std::ostringstream line;
  line << "input ground pick metal_active=" << (frame_painter(runtime) == FramePainter::metal_view)
       << " inside=" << battlefield_contains(runtime, point.x, point.y) << " screen=" << point
       << " tick=" << (runtime.match ? runtime.match->world.game_tick : 0) << " layout=" << corner.x << ',' << corner.y
       << ',' << view_size(runtime) << " surface=" << surface.width << ',' << surface.height
       << " normalized=" << view_point(runtime, point.x, point.y);
  if (state) {
    const render::Camera& camera = state->view.camera;
    const render::Terrain& terrain = *state->world.terrain;
    line << " target_texture=" << state->target.frame_width << ',' << state->target.frame_height
         << " terrain=" << terrain.width << ',' << terrain.height << ',' << terrain.cell_size
         << " camera_target=" << camera.target << " span=" << camera.view_height << " aspect=" << camera.aspect
         << " yaw=" << camera.yaw << " pitch=" << camera.pitch
         << " projection=" << (camera.is_perspective() ? "perspective" : "orthographic") << " eye=" << camera.eye;
  }
  // The branches below use `state` unchecked: a hit is only ever found with a live state.
  if (!hit)
    line << " hit=miss";
  else if (const auto shown = state->view.project(*hit))
    line << " hit=" << *hit << " projected_hit=" << *shown << " projected_screen=" << window_point(runtime, *shown);
  else
    line << " hit=" << *hit << " projected_hit=miss";
  std::cerr << line.str() << '\n';
}

// A picture of large pixels shows only what lies at the middle of each.
Vec2 snapped_to_texel(const FrameTarget& target, Vec2 view) {
  if (!target.nearest_upscale || target.scene_width <= 0 || target.scene_height <= 0) return view;
  const auto snapped = [](f32 at, i32 texels) {
    const f32 count = static_cast<f32>(texels);
    // Moves to the middle of the texel: with 100 texels, 0 falls into texel 50, whose middle is
    // 0.01.
    return 2 * (std::floor((at + 1) / 2 * count) + 0.5f) / count - 1;
  };
  // Rows count from the top while view y runs upwards, hence the change of sign before and after.
  return {snapped(view.x, target.scene_width), -snapped(-view.y, target.scene_height)};
}

struct Ray {
  Vec3 origin, direction;

  // Saves nearly all instances the test of their triangles.
  bool passes_by(const render::Mesh& mesh, const render::Mat4& model) const {
    // A negative radius means that no bounds are known, so the mesh has to be tested in full.
    if (mesh.bounds_radius < 0) return false;
    // The length of the cross product is the distance from the ray's line to the centre, provided
    // that the direction has length 1. What lies behind the origin is not ruled out here.
    const f32 distance = length(cross(render::transform_point(model, mesh.bounds_center) - origin, direction));
    // The greatest stretch keeps the sphere large enough under uneven scaling, and the extra 1
    // leaves room for rounding.
    return distance > mesh.bounds_radius * render::greatest_stretch(model) + 1;
  }
};

std::optional<Ray> picking_ray(const MainCamera& view, Vec2 point) {
  const render::Camera& camera = view.camera;
  Ray ray{camera.ray_origin(point.x, point.y), camera.ray_direction(point.x, point.y)};
  if (!view.on_ground()) return ray;
  const f32 forward = dot(ray.direction, camera.ray_direction());
  if (forward <= 0) return std::nullopt;
  // Starts the ray at the near plane, so that nothing the picture cuts away can be picked. With a
  // near distance of 0.5 and a forward part of 0.8 the origin moves 0.625 along the ray.
  ray.origin += ray.direction * (camera.perspective_near / forward);
  return ray;
}

std::optional<std::pair<f32, f32>> pixel_that_picks(Runtime& runtime, const MainCamera& view, Vec3 point, u16 unit) {
  const auto shown = view.project(point);
  if (!shown) return std::nullopt;
  const Vec2 at = window_point(runtime, *shown);
  const std::pair pixel{std::floor(at.x) + 0.5f, std::floor(at.y) + 0.5f};
  // Asks the real pick, because another unit or the ground may stand in front of the point.
  return metal_pick_unit(runtime, pixel.first, pixel.second) == unit ? std::optional{pixel} : std::nullopt;
}

// Its middle, then the middles of some of its triangles.
std::vector<Vec3> points_to_try(const render::Mesh& mesh) {
  constexpr std::size_t most_triangles = 64;
  std::vector<Vec3> points;
  if (mesh.bounds_radius >= 0) points.push_back(mesh.bounds_center);
  const std::size_t triangles = mesh.indices.size() / 3;
  // The step is rounded up to stay within the limit: 100 triangles give a step of 2 and 50 points.
  // With no triangles the step would be 0, but then the loop does not start.
  for (std::size_t t = 0; t < triangles; t += (triangles + most_triangles - 1) / most_triangles) {
    const auto corners = std::span{mesh.indices}.subspan(t * 3, 3);
    // Leaves out a triangle that names a vertex the mesh lacks.
    if (std::ranges::max(corners) >= mesh.vertices.size()) continue;
    Vec3 sum;
    for (const u32 corner : corners) sum += mesh.vertices[corner].position;
    points.push_back(sum / 3);
  }
  return points;
}

// "On the screen" means the map from above, however the player looks at it just now.
MainCamera listing_camera(Runtime& runtime, const MainCamera& view) {
  MainCamera listing = view;
  if (view.on_ground() && view.saved_map_view) {
    // Sets the match's own camera to the saved place as well, not just the copy that is returned.
    hold_map_view(runtime, *view.saved_map_view);
    bind_match_view(runtime);
    listing.camera = view.saved_map_view->camera;
    listing.map_tilted = view.saved_map_view->map_tilted;
  }
  // A tilted view is laid flat again, so that the list does not reach towards the horizon.
  if (listing.map_tilted) {
    listing.camera.projection = render::orthographic_projection;
    listing.camera.pitch = map_pitch;
    listing.camera.target.y = 0;
  }
  // `project` would otherwise still use the matrix copied from the player's view.
  listing.changed();
  return listing;
}

}  // namespace

// With the battlefield's corner at x 100 and a width of 800, x 300 becomes -0.5. Points outside
// the battlefield give values beyond 1 and are not refused.
Vec2 view_point(const Runtime& runtime, f32 x, f32 y) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const Vec2 size = view_size(runtime);
  return {2 * (x - static_cast<f32>(corner.x)) / size.x - 1, 1 - 2 * (y - static_cast<f32>(corner.y)) / size.y};
}

Vec2 window_point(const Runtime& runtime, Vec2 view) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const Vec2 size = view_size(runtime);
  return {static_cast<f32>(corner.x) + size.x * (view.x + 1) / 2,
          static_cast<f32>(corner.y) + size.y * (1 - view.y) / 2};
}

bool metal_shows(const Runtime& runtime, const FixedVec3& point, i32 margin) {
  const MetalState* state = live_metal_state(runtime);
  if (!state) return false;
  if (state->view.on_ground() || metal_cinematic_contains(runtime, point)) return true;
  const render::Camera& camera = state->view.camera;
  const Vec3 at = scene_point(point);
  // Something this close to the eye can reach into the picture even if its own point projects
  // outside or not at all.
  if (camera.is_perspective() && length(at - camera.eye) < static_cast<f32>(margin)) return true;
  // The view's height spans 2 units, so a margin of 30 on a height of 600 adds 0.1. Sideways it is
  // divided by the aspect, as the width spans 2 units too.
  const f32 beyond = 2 * static_cast<f32>(margin) / camera.view_height;
  const auto shown = state->view.project(at);
  return shown && std::abs(shown->x) < 1 + beyond / camera.aspect && std::abs(shown->y) < 1 + beyond;
}

std::optional<f32> metal_reach(const Runtime& runtime, i32 margin) {
  constexpr f32 highest_ground = 255;
  const MetalState* state = live_metal_state(runtime);
  // Perspective has no fixed reach, and a live panel may show another place, so neither gets a
  // limit.
  if (!state || state->view.camera.is_perspective() || state->panel_live) return std::nullopt;
  const render::Camera& camera = state->view.camera;
  const f32 half = camera.view_height / 2, beyond = static_cast<f32>(margin);
  // Dividing by the sine undoes the foreshortening of the ground, and the cosine term allows for
  // high ground, which shows further up. For half a height of 300, no margin and a pitch of 60
  // degrees, the second part is about 494.
  return std::hypot(half * camera.aspect + beyond,
                    (half + beyond + highest_ground * std::cos(camera.pitch)) / std::sin(camera.pitch));
}

std::optional<FixedVec3> metal_world_point(Runtime& runtime, f32 x, f32 y) {
  std::optional<Vec3> hit;
  if (const MetalState* state = live_metal_state(runtime); state && battlefield_contains(runtime, x, y)) {
    const Vec2 point = view_point(runtime, x, y);
    hit = render::pick_terrain(*state->world.terrain, state->view.camera, point.x, point.y);
  }
  // Traced before the return, so that misses are logged too.
  if (runtime.options.trace_input) trace_ground_pick(runtime, {x, y}, hit);
  if (!hit) return std::nullopt;
  return fixed_point(*hit);
}

std::optional<FixedVec3> metal_floor_point(const Runtime& runtime, f32 x, f32 y) {
  const MetalState* state = live_metal_state(runtime);
  if (!state) return std::nullopt;
  const Vec2 point = view_point(runtime, x, y);
  const render::Camera& camera = state->view.camera;
  const Vec3 origin = camera.ray_origin(point.x, point.y), direction = camera.ray_direction(point.x, point.y);
  // A ray that runs level or upwards does not come down to height 0.
  if (direction.y >= 0) return std::nullopt;
  // From height 100 with a downward part of -0.5 the floor is 200 along the ray. A start below the
  // floor is followed backwards.
  return fixed_point(origin - direction * (origin.y / direction.y));
}

present::world_renderer::ScreenPoint metal_project_point(const Runtime& runtime,
                                                         const present::world_renderer::BattlefieldViewport& view,
                                                         const FixedVec3& point) {
  const MetalState* state = live_metal_state(runtime);
  const auto shown = state ? state->view.project(scene_point(point)) : std::nullopt;
  if (!shown) return {behind_the_camera, behind_the_camera};
  // `share` runs from 0 to 2 across the view: on a width of 800, a view x of 0.5 arrives as 1.5
  // and gives 600.
  const auto pixels = [](u32 size, f32 share) {
    // Stays short of `behind_the_camera`, so a far point is not taken for one that cannot show.
    constexpr f64 farthest = 90'000;  // beside the eye a point lies endlessly far out
    return static_cast<i32>(std::lround(std::clamp(size * f64{share} / 2, -farthest, farthest)));
  };
  return {view.screen_x + pixels(view.width, shown->x + 1), view.screen_y + pixels(view.height, 1 - shown->y)};
}

// A tilted camera rises and falls with the ground under its target, so one move does not bring the anchor home.
bool pan_metal_match_camera(Runtime& runtime, Vec3& anchor, f32 x, f32 y) {
  constexpr int most_passes = 16;
  const MetalState* state = live_metal_state(runtime);
  if (!state || state->view.on_ground()) return false;
  const Vec2 wanted = view_point(runtime, x, y), size = view_size(runtime);
  for (int pass = 0; pass < most_passes; ++pass) {
    // The first pass always moves the camera; only later ones ask whether the anchor has arrived.
    // As the view spans 2 units, the bound of 0.5 is a quarter of a pixel.
    const auto shown = pass > 0 ? state->view.project(anchor) : std::nullopt;
    if (shown && size.x * std::abs(shown->x - wanted.x) <= 0.5f && size.y * std::abs(shown->y - wanted.y) <= 0.5f)
      break;
    render::Camera moved = state->view.camera;
    // Failing on the first pass means that nothing has moved; later, an earlier pass already has.
    if (!render::pan_battlefield_camera(moved, anchor, wanted)) return pass > 0;
    const MapSize visible = visible_map_size(runtime);
    place_match_view(runtime, moved.target.x - visible.width / 2.0, moved.target.z - visible.height / 2.0);
    const FinePoint centre = map_view_centre(runtime);
    // The place read back can differ from the one asked for. The anchor takes on the same shift,
    // or the remaining passes would chase a point out of reach.
    anchor += {static_cast<f32>(centre.x - moved.target.x), 0, static_cast<f32>(centre.y - moved.target.z)};
    // Updates `state->view`, from which the next pass projects and moves.
    refresh_metal_map_camera(runtime);
  }
  return true;
}

u16 metal_pick_unit(Runtime& runtime, f32 x, f32 y) {
  const MetalState* state = live_metal_state(runtime);
  if (!state || !battlefield_contains(runtime, x, y)) return 0;
  const render::Camera& camera = state->view.camera;
  // Snapped first, so that the pick meets the same spot that the enlarged picture shows.
  const Vec2 point = snapped_to_texel(state->target, view_point(runtime, x, y));
  const auto ray = picking_ray(state->view, point);
  if (!ray) return 0;
  const auto ground = render::pick_terrain(*state->world.terrain, camera, point.x, point.y);
  // Units behind the ground are out of reach. The 0.1 lets one win that lies level with it, and
  // without ground there is no limit.
  f32 limit = ground ? dot(*ground - ray->origin, ray->direction) + 0.1f : std::numeric_limits<f32>::infinity();
  u32 nearest = 0;
  for (const render::Instance& instance : state->scene.instances) {
    if (!instance.pick_id || (instance.mesh && ray->passes_by(*instance.mesh, instance.model))) continue;
    const auto mesh = render::instance_mesh(instance, camera);
    if (!mesh) continue;
    const auto hit =
        render::intersect_mesh(*mesh, ray->origin, ray->direction, render::instance_model(instance, camera));
    // Each accepted hit lowers the limit, so the nearest one is left at the end whatever the order
    // of the instances.
    if (!hit || hit->distance >= limit || !state->view.project(hit->point)) continue;
    limit = hit->distance;
    nearest = instance.pick_id;
  }
  const World& world = runtime.match->world;
  const Unit& unit = world.units[nearest];
  if (sim::selection::free_of_carrier(world, unit)) return static_cast<u16>(nearest);
  const Unit* const carrier = unit_of(world, unit.carried_by);  // which is meant
  // A carried unit is not returned itself: its carrier is, if the viewing player can see it, and
  // otherwise 0.
  return carrier && unit_visible(*runtime.match, world.viewing_player, *carrier) ? carrier->index : u16{0};
}

std::optional<std::pair<f32, f32>> metal_pointer_check_point(Runtime& runtime, u16 unit) {
  const MetalState* state = live_metal_state(runtime);
  // Answers only in an unattended run, and not for unit 0, which is the pick id of instances that
  // cannot be picked.
  if (!state || !unit || !runtime.options.unattended) return std::nullopt;
  for (const render::Instance& instance : state->scene.instances) {
    if (instance.pick_id != unit || !instance.mesh) continue;
    for (const Vec3 point : points_to_try(*instance.mesh))
      if (const auto pixel =
              pixel_that_picks(runtime, state->view, render::transform_point(instance.model, point), unit))
        return pixel;
  }
  return std::nullopt;
}

void metal_collect_visible_units(Runtime& runtime) {
  // A fifth beyond the edge, so that a unit whose middle lies just outside still counts.
  constexpr f32 reach = 1.2f;
  const MetalState* state = live_metal_state(runtime);
  if (!state) return;
  const MainCamera view = listing_camera(runtime, state->view);
  World& world = runtime.match->world;
  std::vector<u16>& listed = pointer_state(runtime).units_on_screen;
  std::size_t count = 0;
  // Starts at 1, since 0 means no unit, and stops when the list is full; units with higher numbers
  // are then left out.
  for (u32 i = 1; i < world.unit_count && count < listed.size(); ++i) {
    const Unit& unit = world.units[i];
    if (!unit.type_index || !(unit.state_flags & unit_state::in_play)) continue;
    const auto shown = view.project(scene_point({unit.x, unit.y, unit.z}));
    if (shown && std::abs(shown->x) < reach && std::abs(shown->y) < reach &&
        unit_visible(*runtime.match, world.viewing_player, unit))
      listed[count++] = unit.index;
  }
  // The list keeps its length and old entries, so only the first `visible_count` of them hold for
  // this frame.
  runtime.view->visible_count = static_cast<i32>(count);
}

}  // namespace zq::app
