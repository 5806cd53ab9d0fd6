// What all steps of the ground view check do: begin the battle, draw it, press keys, and see whether it has changed.
#pragma once

#include "app/match/view/camera/match-camera.h"
#include "checks/frames/frame-comparison.h"
#include "checks/reports.h"
#include "render/scene/math.h"
#include "sim/match-runtime/legacy-records.h"

union SDL_Event;

namespace zq::app {
class Runtime;
}

namespace zq::app::ground_view {

inline constexpr Requirement require{"ground view check: "};

// All that decides how a match goes on.
struct BattleState {
  u64 world = 0;
  u32 random = 0, lcg = 0;
  bool operator==(const BattleState&) const = default;
};
BattleState battle_state(Runtime&);  // wherever the view is

void begin_battle(Runtime&);  // of two armies, without fog
void lift_fog(Runtime&);      // and draws the match

void drain_events(const char* when_closed);
// Between two ticks. With `picture` it waits for the frame and reads it back.
void draw_frame(Runtime&, f32 fraction, FramePicture* picture = nullptr);
bool shows_something(const FramePicture& picture);

MapPoint project(const Runtime&, const FixedVec3& point);    // on the canvas
bool press_with_alt(Runtime&, u32 key, bool shift = false);  // whether the metal view took it
SDL_Event wheel_at(const Runtime&, kry::render::Vec2 canvas, f32 notches, bool flipped = false);

// The steps that have a file of their own.
void check_map_controls(Runtime&);

struct ObserverEntry {
  kry::render::Vec3 eye;
  f32 lens = 0, pitch = 0, clearance = 0;
};
ObserverEntry enter_observer(Runtime&);

}  // namespace zq::app::ground_view
