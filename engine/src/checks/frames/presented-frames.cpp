/*
 * Draws a frame through the normal output path with a capture target set, composes the same match
 * frame on the processor, and throws when the two differ away from the pointer. The other
 * functions put the window, pointer and camera zoom into a known state for such checks and find a
 * unit to look at. Presenting has to come before composing, which works from the last drawing of
 * the match.
 */
#include "checks/frames/presented-frames.h"

#include <SDL3/SDL.h>

#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/overlays/overlay-canvas.h"
#include "app/match/view/pointer/match-pointer-state.h"
#include "app/match/view/pointer/pointer.h"
#include "base/scoped-value.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

std::string size_text(const FramePicture& frame) {
  return std::to_string(frame.width) + "x" + std::to_string(frame.height);
}

}  // namespace

FramePicture presented_frame(Runtime& runtime) {
  FramePicture frame;
  // Declared after `frame`, so the target is given back before the frame goes. The frame stays
  // empty if render() captures nothing.
  const base::ScopedValue target{output_layers(runtime).capture_target, &frame};
  render(runtime);
  return frame;
}

FramePicture composed_frame(Runtime& runtime) {
  FramePicture frame;
  compose_match_frame(runtime, frame);
  return frame;
}

Area battlefield_area(const Runtime& runtime) {
  const MapPoint corner = battlefield_corner(runtime.layout);
  const MapSize size = battlefield_size(runtime.layout);
  return {corner.x, corner.y, size.width, size.height};
}

Area pointer_square(const Runtime& runtime) {
  // An area without size grown by 64 on each side is 128 square: a pointer at 100,100 gives 36,36,
  // up to column and row 163.
  return Area{static_cast<i32>(runtime.state.pointer_x), static_cast<i32>(runtime.state.pointer_y)}.grown(64);
}

// The general pointer and the match's pointer are kept apart, so both have to be told.
void move_check_pointer(Runtime& runtime, f32 x, f32 y) {
  update_pointer(runtime, x, y);
  update_match_pointer(runtime, x, y);
}

void park_pointer(Runtime& runtime) {
  move_check_pointer(runtime, static_cast<f32>(runtime.layout.canvas_width - 1),
                     static_cast<f32>(runtime.layout.canvas_height - 1));
}

bool resize_check_window(Runtime& runtime, i32 width, i32 height) {
  // SDL may carry out a new size later; SDL_SyncWindow waits for it, so that the output mode is
  // applied to the window as it then is.
  if (!SDL_SetWindowSize(runtime.sdl.window, width, height) || !SDL_SyncWindow(runtime.sdl.window)) return false;
  apply_output_mode(runtime);
  return true;
}

void set_check_zoom(Runtime& runtime, f32 zoom) {
  // With both equal, no way is left for the camera to go in the frames that follow.
  match_camera(runtime).zoom = match_camera(runtime).target_zoom = zoom;
}

u16 first_local_unit(Runtime& runtime) {
  const World& world = runtime.match->world;
  for (const Unit& unit : player_units(world, world.players[world.local_player]))
    if (unit.type_index && lives(unit)) return unit.index;
  return 0;
}

present::world_renderer::ScreenPoint unit_on_canvas(Runtime& runtime, u16 number) {
  const Unit& unit = runtime.match->world.units[number];
  // Projects with the live camera, so the answer follows any zoom or move made since the last
  // frame. The number is used as an index unchecked.
  return project_match_point(live_viewport(runtime, view_camera(runtime)), {unit.x, unit.y, unit.z});
}

FramePicture expect_presented_equals_composed(Runtime& runtime, const std::filesystem::path& folder,
                                              std::string_view label, std::string_view stem) {
  const std::string name{label}, file{stem.empty() ? label : stem};
  // The order matters: this draws the frame that composed_frame() then composes again.
  FramePicture presented = presented_frame(runtime);
  if (presented.pixels.empty()) throw std::runtime_error(name + ": no frame was presented");
  const FramePicture composed = composed_frame(runtime);
  // Checked before compare(), which reports no differing pixels for frames of different sizes.
  if (presented.width != composed.width || presented.height != composed.height)
    throw std::runtime_error(name + ": presented " + size_text(presented) + ", composed " + size_text(composed));
  const u64 differing = compare(presented, composed, whole_area(presented), pointer_square(runtime)).differing;
  if (!differing) return presented;
  // Both pictures are written before the throw, so they are there to look at when the check fails.
  write_ppm(folder / (file + "-composed.ppm"), composed);
  write_ppm(folder / (file + "-presented.ppm"), presented);
  throw std::runtime_error(name + ": " + std::to_string(differing) +
                           " presented pixels differ from compose_match_frame");
}

}  // namespace zq::app
