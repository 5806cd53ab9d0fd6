/*
 * Stores the views that players report, outlines them on the radar and lets the own camera follow
 * the player chosen in the resource panel. Views are handled as centres, not corners, because each
 * screen may show a different size of map; the local visible size turns one into the other.
 */
#include "app/match/view/camera/shared-cameras.h"

#include "app/core/runtime/runtime.h"
#include "app/match/hud/hud-paint.h"
#include "app/match/setup/seats/seating.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/radar.h"
#include "app/screens/settings/profile-layers.h"
#include "data/mods/mod-profile.h"
#include "sim/match-runtime/match.h"
#include "ui/battle-panels/resource-panel.h"

namespace zq::app {

std::optional<ui::hud::MapCentre> camera_centre(Runtime& runtime) {
  if (!runtime.match) return {};
  const MapPoint camera = view_camera(runtime);
  const MapSize visible = visible_map_size(runtime);
  return ui::hud::MapCentre{camera.x + visible.width / 2, camera.y + visible.height / 2};
}

void take_reported_cameras(Runtime& runtime, const ui::hud::ReportedCameras& reports) {
  if (runtime.match) take_reported_cameras(runtime.match->world, reports, runtime.shared_cameras.make());
}

// Needs a match, which is read before the other conditions are tested.
void draw_shared_camera_rectangles(Runtime& runtime) {
  const RadarState* radar = runtime.radar.get();
  const World& world = runtime.match->world;
  if (!ui_rules(runtime).camera_sharing.on || !radar || radar->place.w <= 0 || radar->place.h <= 0) return;
  const MapSize visible = visible_map_size(runtime);
  const auto& place = radar->place;
  // Right and bottom are inclusive. The view's size is scaled to the radar: 640 visible pixels of
  // a map 2560 wide take 32 of a radar 128 wide.
  const ui::hud::MinimapFrame frame{{place.x, place.y, place.x + place.w - 1, place.y + place.h - 1},
                                    world.map_width,
                                    world.map_height,
                                    place.w * visible.width / world.map_width,
                                    place.h * visible.height / world.map_height};
  for (const auto& [player, rect, colour] :
       camera_rectangles(world, runtime.shared_cameras.make(), local_player_watches(runtime), frame)) {
    // Inclusive edges need the 1 added: 10 to 41 is 32 wide. The outline is four strips, one pixel
    // thick.
    const i32 width = rect.right - rect.left + 1, height = rect.bottom - rect.top + 1;
    for (const ui::hud::HudRect& edge : {ui::hud::HudRect{rect.left, rect.top, width, 1},
                                         {rect.left, rect.bottom, width, 1},
                                         {rect.left, rect.top, 1, height},
                                         {rect.right, rect.top, 1, height}}) {
      fill_hud_rect(runtime, edge, game_colour(colour));
    }
  }
}

void follow_shared_cameras(Runtime& runtime) {
  const auto* panel = runtime.resource_panel.get();
  // The player's number is checked here because it indexes the array below.
  if (!runtime.match || !panel || panel->camera_player >= player_count || !ui_rules(runtime).resource_panel.on) return;
  const auto& camera = runtime.shared_cameras.make().cameras[panel->camera_player];
  // Without a report from that player the camera stays where it is.
  if (!camera) return;
  const MapSize visible = visible_map_size(runtime);
  set_camera(runtime, {camera->x - visible.width / 2, camera->y - visible.height / 2});
}

}  // namespace zq::app
