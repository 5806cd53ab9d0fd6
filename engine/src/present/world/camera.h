// Camera: the map pixel in the battlefield's upper left corner, and all that moves it.
#pragma once

#include <span>

#include "sim/match-runtime/legacy-records.h"

namespace zq {
struct WorldView;
}

namespace zq::sim::match_runtime {
struct ScreenShake;
}

namespace zq::present::world_renderer {

using sim::match_runtime::ScreenShake;

// Points are map pixels; every move keeps to the map and brings the radar's frame along. `glide`: it gets there over
// the next ticks.
void camera_set_position(WorldView& view, i32 x, i32 y, bool glide);
void camera_center(WorldView& view, i32 x, i32 y, bool glide);
void camera_center_on_position(WorldView& view, const FixedVec3& position, bool glide);
void camera_clamp_position(WorldView& view);
void camera_clamp_target(WorldView& view);
void camera_stop_follow(WorldView& view);

struct CameraFollow {
  const Unit* unit = nullptr;
  const FixedVec3* position = nullptr;
};
struct RandomSource {
  void* user = nullptr;
  i32 (*next)(void* user) = nullptr;  // 0 to 32,767
};
void camera_tick(WorldView& view, const CameraFollow& follow, ScreenShake& shake, const RandomSource& random);
void camera_shake(WorldView& view, ScreenShake& shake, const RandomSource& random);

struct StartEntry {
  i32 kind = 0, number = 0;  // 1 and 0: the player's own start
  i16 x = 0, y = 0;
};
void camera_to_start_entry(WorldView& view, std::span<const StartEntry> entries);

void camera_store_slot(WorldView& view, u32 slot);  // 0 to 3
void camera_recall_slot(WorldView& view, u32 slot);

// How mouse look learns of the screen and holds the pointer. Every slot may be empty.
struct CursorSink {
  void* user = nullptr;
  void (*begin)(void* user, Game& game) = nullptr;
  i32 (*view_width)(void* user) = nullptr;
  i32 (*view_height)(void* user) = nullptr;
  void (*warp)(void* user, i32 x, i32 y) = nullptr;
  void (*finish)(void* user) = nullptr;
};
void mouse_look_begin(WorldView& view, const CursorSink& sink);
void mouse_look_update(WorldView& view, const CursorSink& sink);  // ends it when the button is up
void mouse_look_end(WorldView& view, const CursorSink& sink);

// Where a place lies on the map as it is drawn: height lifts it by half.
i32 world_screen_x(const FixedVec3& position);
i32 world_screen_y(const FixedVec3& position);
// The same on the classic screen, whose battlefield begins at (128, 32).
void project_unit_to_screen(const WorldView& view, const FixedVec3& position, i32& x, i32& y);

}  // namespace zq::present::world_renderer
