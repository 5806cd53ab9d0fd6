// Shared cameras: where allies look, and the colours that stand for players on small maps.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "sim/match-runtime/legacy-records.h"

namespace zq::ui::hud {

inline constexpr std::array<u8, 10> kPlayerDotColors{227, 212, 80, 235, 108, 219, 208, 93, 130, 67};
u8 player_dot_color(const World& world, u32 player);  // of the game's palette

struct MapCentre {
  i32 x = 0, y = 0;  // map pixels
};
using ReportedCameras = std::array<std::optional<MapCentre>, player_count>;

struct SharedPlayerViews {
  ReportedCameras cameras;
  std::array<bool, player_count> shown{};  // to the player of this machine
};
void take_reported_cameras(const World& world, const ReportedCameras& reports, SharedPlayerViews& views);

struct MinimapFrame {
  Rect32 radar;  // its last column and row still belong to it
  i32 map_width = 0, map_height = 0;
  i32 view_width = 0, view_height = 0;  // of the player's own view, on the radar
};
struct CameraRectangle {
  u8 player = 0;
  Rect32 rect;
  u8 colour = 0;  // of the game's palette
};
// Who only watches sees every camera.
std::vector<CameraRectangle> camera_rectangles(const World& world, const SharedPlayerViews& views, bool watching,
                                               const MinimapFrame& frame);

}  // namespace zq::ui::hud
