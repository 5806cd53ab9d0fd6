// A match of the fixture game that is played with the mouse alone: events go in as the system sends them.
#pragma once

#include <SDL3/SDL.h>
#include <gtest/gtest.h>

#include <memory>

#include "app/controls/input/dispatch.h"
#include "app/core/options/options.h"
#include "app/match/match-clock.h"
#include "app/match/view/camera/match-camera.h"
#include "app/match/view/view-settings.h"
#include "app/program/frame.h"
#include "app/screens/settings/profile-layers.h"
#include "checks/headless/headless-match.h"
#include "checks/synthetic-clicks.h"
#include "data/mods/mod-profile.h"
#include "quiet-program.h"
#include "sim/match-runtime/match.h"
#include "sim/match-runtime/orders/saved-orders.h"

namespace zq::app {

// Starts a skirmish and turns mouse and key actions into events, and map places into canvas
// places. The constructor's order matters: the program starts first, then the skirmish, then comes
// the search for player 0's commander, and last the camera is centred on it. unit() looks the
// commander up by index at each call, so it shows the present state, and ticks() steps the
// simulation as often as it's told.
struct MatchMouse : testing::Test, QuietProgram {
  u16 commander = 0;

  MatchMouse() {
    start();
    start_benchmark_skirmish(*runtime);
    for (const Unit& unit : runtime->match->state.units) {
      if (unit.type_index && unit.player_id == 0 && sim::match_runtime::side_commander(world(), unit)) {
        commander = unit.index;
      }
    }
    center_camera_on_unit(*runtime, commander);
  }

  World& world() { return runtime->match->world; }
  WorldView& view() { return *runtime->view; }
  const Unit& unit() { return world().units[commander]; }

  MapPoint on_canvas(const FixedVec3& point) {
    const MapPoint corner = battlefield_corner(runtime->layout), view = view_camera(*runtime);
    // Positions have 16 fraction bits, and height lifts a point by half its amount. With the
    // corner at (128, 32), the view at (0, 0) and a point of (100, 20, 200), the result is (228,
    // 222).
    return {corner.x + (point.x >> 16) - view.x, corner.y + (point.z >> 16) - (point.y >> 17) - view.y};
  }
  // dx and dz are added on the canvas, after the unit's height is taken off, so they match ground
  // offsets only where the ground is as high as the unit.
  MapPoint on_canvas(const Unit& unit, i32 dx = 0, i32 dz = 0) {
    const MapPoint at = on_canvas(FixedVec3{unit.x, unit.y, unit.z});
    return {at.x + dx, at.y + dz};
  }
  void send(u32 type, MapPoint at, u8 button, u8 clicks) { send_check_pointer(*runtime, type, at, button, clicks); }
  void click(MapPoint at, u8 button, u8 clicks = 1) {
    // The pointer has to be at the place before the button goes down.
    send(SDL_EVENT_MOUSE_MOTION, at, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_DOWN, at, button, clicks);
    send(SDL_EVENT_MOUSE_BUTTON_UP, at, button, clicks);
  }
  void drag(MapPoint from, MapPoint to, u8 button) {
    send(SDL_EVENT_MOUSE_MOTION, from, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_DOWN, from, button, 1);
    send(SDL_EVENT_MOUSE_MOTION, to, 0, 0);
    send(SDL_EVENT_MOUSE_BUTTON_UP, to, button, 1);
  }
  void wheel(MapPoint at, f32 turn) {
    SDL_Event event = check_wheel_event(*runtime, static_cast<f32>(at.x), static_cast<f32>(at.y), turn);
    bool running = true;
    dispatch_event(*runtime, event, running);
  }
  void key(SDL_Keycode code, SDL_Scancode place, SDL_Keymod modifiers = SDL_KMOD_NONE, bool repeat = false) {
    SDL_Event event = check_key_event(*runtime, code, true, modifiers);
    // Set apart from the keycode, so that a test can act as a keyboard with another layout.
    event.key.scancode = place;
    event.key.repeat = repeat;
    bool running = true;
    dispatch_event(*runtime, event, running);
  }
  void use_profile(const data::mod_profile::ModProfile& profile) {
    // Comes before the loads, so that they find the new profile.
    runtime->options.mod_profile = std::make_shared<data::mod_profile::ModProfile>(profile);
    load_profile_layers(*runtime);
    load_view_settings(*runtime);
  }
  void ticks(int count) {
    for (int i = 0; i < count; ++i) step_match_simulation(*runtime);
  }
};

}  // namespace zq::app
