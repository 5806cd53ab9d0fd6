/*
 * Sets up the battle that the ground view check plays, and gives its steps the means to draw,
 * compare and steer it. A battle is reached through the menus, gets two armies and a view without
 * fog, and has to be shown by the metal view. After that, steps draw frames at a chosen point
 * between two ticks, compare battle states to see whether the view has touched the match, and send
 * made-up key and wheel events.
 */
#include "checks/ground-view/staging.h"

#include <SDL3/SDL.h>

#include "app/core/options/options.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/view/match-entry.h"
#include "app/match/view/radar.h"
#include "app/screens/frontend/pictures/presentation-screens.h"
#include "app/screens/frontend/screen-loading.h"
#include "app/screens/frontend/widgets/event-conversion.h"
#include "app/screens/saves/save-match.h"
#include "checks/benchmark/combat-armies.h"
#include "checks/frames/presented-frames.h"
#include "checks/headless/headless-match.h"
#include "checks/match-units.h"
#include "checks/synthetic-clicks.h"
#include "sim/match-runtime/match.h"

namespace zq::app::ground_view {

// The camera position is set to zero while the digest is taken and put back afterwards. Two states
// therefore compare equal when only the view has moved, while a change in the world or in either
// random state still shows.
BattleState battle_state(Runtime& runtime) {
  const MapPoint position = std::exchange(match_camera(runtime).position, {});
  const BattleState state{match_world_digest(runtime), runtime.match->random.word, runtime.match->random_lcg};
  match_camera(runtime).position = position;
  return state;
}

void begin_battle(Runtime& runtime) {
  constexpr u64 army_size = 12;
  runtime.save_load.reset();
  start_benchmark_skirmish(runtime);
  lay_out_match(runtime, runtime.options.resolution_width, runtime.options.resolution_height);
  set_check_zoom(runtime, 1);
  for (const char* name : {"ARMPW", "CORAK"})
    require(type_named(runtime, name), "the owned Trooper and Raider assets are required");
  spawn_combat_armies(runtime, army_size);
  lift_fog(runtime);
  require(frame_painter(runtime) == FramePainter::metal_view, "native 3D presentation is unavailable");
  require(!metal_ground_view(runtime), "a fresh match inherited an observer camera");
}

void lift_fog(Runtime& runtime) {
  // Clears just the one flag and leaves the other sight rules alone. The cast is needed because ~
  // works on an int, wider than the stored byte.
  runtime.match->world.sight_rules &= static_cast<u8>(~sight_flag::hides_ground);
  reset_sight_presentation(runtime, false);
  render_match_surface(runtime);
}

void drain_events(const char* when_closed) {
  // Empties the SDL queue and drops what it finds, except that a request to quit or close fails
  // the check with the caller's text.
  for (SDL_Event event; SDL_PollEvent(&event);)
    require(event.type != SDL_EVENT_QUIT && event.type != SDL_EVENT_WINDOW_CLOSE_REQUESTED, when_closed);
}

void draw_frame(Runtime& runtime, f32 fraction, FramePicture* picture) {
  // The fraction holds for this one frame. It goes back to 1 right after, so code that reads it
  // between frames finds the end of the tick.
  runtime.state.tick_alpha = fraction;
  picture ? capture_metal_frame(runtime, *picture) : render(runtime);
  runtime.state.tick_alpha = 1;
  // Asked after each frame, since the painter could change in the middle of a run and the pictures
  // would then prove nothing about the metal view.
  require(frame_painter(runtime) == FramePainter::metal_view, "native presentation fell back during the proof");
}

// A picture needs three bytes for each pixel, 921600 for 640 by 480, and somewhere two
// neighbouring bytes that differ. An all-black frame fails, and so does an empty one, which has no
// neighbours to compare.
bool shows_something(const FramePicture& picture) {
  return picture.pixels.size() == std::size_t{3} * picture.width * picture.height &&
         std::ranges::adjacent_find(picture.pixels, std::not_equal_to{}) != picture.pixels.end();
}

MapPoint project(const Runtime& runtime, const FixedVec3& point) {
  const Area field = battlefield_area(runtime);
  const auto at = metal_project_point(runtime,
                                      {.screen_x = field.x,
                                       .screen_y = field.y,
                                       .width = static_cast<u32>(field.width),
                                       .height = static_cast<u32>(field.height),
                                       .scale = 1},
                                      point);
  return {at.x, at.y};
}

bool press_with_alt(Runtime& runtime, u32 key, bool shift) {
  return take_metal_event(runtime, check_key_event(runtime, key, true, SDL_KMOD_ALT | (shift ? SDL_KMOD_SHIFT : 0)));
}

SDL_Event wheel_at(const Runtime& runtime, kry::render::Vec2 canvas, f32 notches, bool flipped) {
  return check_wheel_event(runtime, canvas.x, canvas.y, notches, flipped);
}

}  // namespace zq::app::ground_view
