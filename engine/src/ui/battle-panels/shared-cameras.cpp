/*
 * Copies the reported camera positions into the shared views, flags those the local player may
 * see, and from them builds coloured rectangles that camera_rectangles returns in radar
 * coordinates.
 */
#include "ui/battle-panels/shared-cameras.h"

namespace zq::ui::hud {

// Setup indices count from 1, so 3 reads setups[2]. Index 0, an index past the end or a colour
// outside the table falls back to the first dot colour.
u8 player_dot_color(const World& world, u32 player) {
  const u32 setup = player < player_count ? world.players[player].setup_index : 0u;
  const u32 colour = setup >= 1 && setup <= std::size(world.setups) ? world.setups[setup - 1].colour : 0u;
  return kPlayerDotColors[colour < kPlayerDotColors.size() ? colour : 0];
}

void take_reported_cameras(const World& world, const ReportedCameras& reports, SharedPlayerViews& views) {
  const u32 here = world.local_player;
  const u32 own = here < player_count ? world.players[here].player_id : player_count;
  for (u32 i = 0; i < player_count; ++i) {
    views.cameras[i] = reports[i];
    // The other player must have allied with the local one, not the reverse; allies is indexed by
    // player id, not by slot.
    views.shown[i] = reports[i] && own < player_count && i != here && world.players[i].allies[own];
  }
}

std::vector<CameraRectangle> camera_rectangles(const World& world, const SharedPlayerViews& views, bool watching,
                                               const MinimapFrame& frame) {
  const i32 width = frame.radar.right - frame.radar.left + 1, height = frame.radar.bottom - frame.radar.top + 1;
  const auto on_radar = [](i32 at, i32 map, i32 size) {
    return map > 0 ? static_cast<i32>(static_cast<f32>(at) / static_cast<f32>(map) * static_cast<f32>(size)) : 0;
  };
  std::vector<CameraRectangle> rectangles;
  for (u8 p = 0; p < player_count; ++p) {
    const auto& camera = views.cameras[p];
    if (p == world.local_player || !camera || !(watching || views.shown[p]) || !world.players[p].name[0]) continue;
    // The camera is a centre, hence the half view taken off: at 2016 of a 4032 wide map, a 126
    // wide radar gives 63, and a view of 20 starts at 53.
    const i32 x = frame.radar.left + on_radar(camera->x, frame.map_width, width) - frame.view_width / 2;
    const i32 y = frame.radar.top + on_radar(camera->y, frame.map_height, height) - frame.view_height / 2;
    rectangles.push_back({p, {x, y, x + frame.view_width, y + frame.view_height}, player_dot_color(world, p)});
  }
  return rectangles;
}

}  // namespace zq::ui::hud
