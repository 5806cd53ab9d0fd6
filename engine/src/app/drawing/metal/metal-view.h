// The metal view, which shows the battlefield in 3D, as the rest of the program sees it.
//
// Every question answers no, 0 or nothing while the view is not live. Points of the window are pixels of the canvas.
#pragma once

#include <optional>
#include <utility>

#include "present/world/viewport.h"
#include "render/scene/math.h"
#include "sim/match-runtime/legacy-records.h"

union SDL_Event;

namespace zq::formats::zqscript {
struct Node;
}

namespace zq::app {

class Runtime;
struct DirectorState;
struct MetalViewState;

// --- A frame, in this order ---

// Both end in the classic view when they fail. Only in an unattended run does a `UnitVisualFailure` leave them.
void prepare_metal_frame(Runtime&);
void capture_metal_scene(Runtime&);                 // from the draw list of `match_models`
bool present_metal_layers(Runtime&, bool dialogs);  // false: the frame is still to be shown, and is drawn in 2D now

void capture_metal_frame(Runtime&, present::world_renderer::Surface& picture);  // draws a frame and waits for it
void release_metal_state(Runtime&);  // before the match or the window's renderer goes

// While it lives the view counts as not live, so that the match is drawn in 2D.
class FlatDrawing {
 public:
  explicit FlatDrawing(Runtime&);
  FlatDrawing(const FlatDrawing&) = delete;
  FlatDrawing& operator=(const FlatDrawing&) = delete;
  ~FlatDrawing();

 private:
  Runtime& runtime_;
};

// --- Cameras ---

// Also while the match is shown in 2D until the first picture is done.
bool metal_begun(const DirectorState*, const MetalViewState*);
bool metal_ground_view(const Runtime&);
bool metal_map_tilted(const Runtime&);
f32 metal_map_pitch(const Runtime&);
f32 metal_map_turn(const Runtime&);  // radians from north at the top
std::optional<kry::render::Vec3> metal_ground_eye(const Runtime&);
f32 metal_ground_fov(const Runtime&);
f32 metal_ground_pitch(const Runtime&);
std::optional<f32> metal_ground_clearance(const Runtime&);

void refresh_metal_map_camera(Runtime&);        // from the place and zoom of the match's camera
bool set_metal_ground_view(Runtime&, bool on);  // whether the view is as asked for afterwards
bool place_metal_ground_camera(Runtime&, kry::render::Vec3 eye, f32 yaw, f32 pitch);
bool follow_metal_ground_action(Runtime&);

// Whether what stands there may reach into a picture. `margin` is in pixels of the map.
bool metal_shows(const Runtime&, const FixedVec3& point, i32 margin);
// Whether the ground there is drawn, and not the haze that lies beside unexplored land.
bool metal_shows_ground(const Runtime&, const FixedVec3& point);
// How far from the middle of the view that can be, in pixels of the map. None: anywhere.
std::optional<f32> metal_reach(const Runtime&, i32 margin);

// --- Keys and pointer ---

bool take_metal_event(Runtime&, const SDL_Event& event);

inline constexpr i32 behind_the_camera = -100'000;  // both coordinates of a point that cannot show
std::optional<FixedVec3> metal_world_point(Runtime&, f32 x, f32 y);
std::optional<FixedVec3> metal_floor_point(const Runtime&, f32 x, f32 y);  // at height 0, through the ground
present::world_renderer::ScreenPoint metal_project_point(const Runtime&,
                                                         const present::world_renderer::BattlefieldViewport& view,
                                                         const FixedVec3& point);
// Brings `anchor` under the point. At the map's edge the anchor slides instead.
bool pan_metal_match_camera(Runtime&, kry::render::Vec3& anchor, f32 x, f32 y);
// Of a transport and its load, the transport.
u16 metal_pick_unit(Runtime&, f32 x, f32 y);
std::optional<std::pair<f32, f32>> metal_pointer_check_point(Runtime&, u16 unit);  // where a self-check may click it
void metal_collect_visible_units(Runtime&);  // into the pointer's list of units on the screen

// --- Reports ---

formats::zqscript::Node native_presentation_state(Runtime&);
[[noreturn]] void begin_metal_display_measurement(Runtime&, f64 seconds);  // this backend has no display clock

}  // namespace zq::app
