/*
 * Composes the ground picture of a match for one frame. render_match_surface sizes the interface
 * picture, brings the terrain picture up to date for camera and zoom, copies it into the target
 * and lays the fog over that copy. Without a match, without a window or with no room for the
 * battlefield it leaves the pictures as they are.
 */
#include "app/scene/match-scene.h"

#include "app/output/match-fog.h"
#include "app/output/match-pictures.h"
#include "app/runtime/runtime.h"
#include "app/scene/terrain-picture.h"
#include "app/view/match-camera.h"
#include "app/view/world-scaling.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

using present::world_renderer::BattlefieldViewport;
using present::world_renderer::Surface;

constexpr u32 interface_width = 640, interface_height = 480;

// Three bytes a pixel. With an unchanged size the old pixels stay, so this does not clear the
// picture.
void size_surface(Surface& surface, i32 width, i32 height) {
  surface.width = static_cast<u32>(width);
  surface.height = static_cast<u32>(height);
  surface.pixels.resize(std::size_t{surface.width} * surface.height * 3);
}

// Where the scene's picture shows which piece of the map.
BattlefieldViewport scene_view(MapPoint camera, const WorldScaling& scaling) {
  const u32 width = static_cast<u32>(scaling.scene_width), height = static_cast<u32>(scaling.scene_height);
  return {static_cast<u32>(camera.x), static_cast<u32>(camera.y), 0, 0, width, height, width, height,
          scaling.draw_scale};
}

}  // namespace

void render_match_surface(Runtime& runtime) {
  if (!runtime.match || runtime.options.windowless_control) return;
  MatchPictures& pictures = match_pictures(runtime);
  const MapPoint camera = view_camera(runtime);
  const MapSize battlefield = battlefield_size(runtime);
  if (battlefield.width <= 0 || battlefield.height <= 0) return;
  const WorldScaling scaling =
      world_scaling(match_camera(runtime).zoom, battlefield.width, battlefield.height, std::nullopt);

  size_surface(pictures.hud, interface_width, interface_height);
  refresh_terrain_picture(runtime, camera, scaling);

  // A rescaled scene goes into a picture of its own, otherwise straight into the battlefield's.
  Surface& world = scaling.rescaled ? pictures.scene : pictures.battlefield;
  // This is a copy, so the fog does not get into the terrain picture.
  world = pictures.terrain.surface;
  apply_match_fog(runtime, world, scene_view(camera, scaling));
  pictures.layered = true;
}

}  // namespace zq::app
