/*
 * Lends a running match to a director's camera and draws single frames of it into a caller's
 * buffer. Entering creates the DirectorState, which keeps the player's layout and camera and takes
 * over the match's sounds; leaving puts them back and destroys the state. In between,
 * set_director_view has to come before bind_director_view and draw_director_frame, since both read
 * the view it stores.
 */
#include "app/outside/director/mode.h"

#include <cmath>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/render.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/frontend/maps/selected-map.h"
#include "app/screens/saves/save-match.h"
#include "base/scoped-value.h"
#include "sim/match-runtime/match.h"
#include "view/world-view.h"

namespace zq::app {
namespace {

using media::director::EngineView;
using present::world_renderer::Surface;

// Without the interface the canvas is all battlefield, and the margin leaves room to crop at a
// phase. A 1920 wide frame with a pixel_span of 4 gets a canvas of 1924, so even a phase of 4
// still ends inside it. With the interface the margin is ignored.
void lay_out(Runtime& runtime, const DirectorPresentation& frame, u32 margin) {
  if (frame.show_interface)
    return lay_out_match(runtime, static_cast<i32>(frame.width), static_cast<i32>(frame.height));
  runtime.layout = {};
  runtime.layout.canvas_width = static_cast<i32>(frame.width + margin);
  runtime.layout.canvas_height = static_cast<i32>(frame.height + margin);
  runtime.layout.side_width = runtime.layout.top_bar_height = runtime.layout.bottom_bar_height = 0;
}

// The position -1, -1 matches no director view, as draws_on_map refuses negative corners. Nothing
// happens while there are no pictures.
void forget_terrain(Runtime& runtime) {
  if (MatchPictures* pictures = runtime.pictures.get()) pictures->terrain.x = pictures->terrain.y = -1;
}

// A NaN fails these comparisons too. The phases must stay within pixel_span because that is the
// margin lay_out adds. The last test limits how much map the canvas spans: 1921 pixels at scale
// 0.5 are 3842 map pixels, but at scale 0.02 they are 96050 and the view is refused.
bool draws_on_map(const EngineView& view, const DirectorPresentation& frame) {
  constexpr f64 farthest = 65536;  // map pixels
  return std::isfinite(view.scale) && view.scale > 0 && view.left >= 0 && view.top >= 0 && view.width > 0 &&
         view.height > 0 && view.pixel_span != 0 && view.phase_x <= view.pixel_span &&
         view.phase_y <= view.pixel_span &&
         (static_cast<f64>(view.pixel_span) + std::max(frame.width, frame.height)) / view.scale <= farthest;
}

// Cuts the frame's rectangle out of a larger picture, row by row. The sums are made in u64 so that
// they cannot wrap before the comparison. In a picture 1924 wide, left 2 and top 1 start the copy
// at byte (1 * 1924 + 2) * 3 = 5778.
void copy_frame(const Surface& drawn, u32 left, u32 top, const DirectorPresentation& frame, std::span<u8> rgb) {
  if (drawn.width < u64{left} + frame.width || drawn.height < u64{top} + frame.height ||
      drawn.pixels.size() != u64{drawn.width} * drawn.height * 3) {
    throw std::logic_error("the drawn frame does not cover the director's frame");
  }
  const std::size_t row_bytes = std::size_t{frame.width} * 3;
  for (std::size_t row = 0; row < frame.height; ++row)
    std::copy_n(&drawn.pixels[((top + row) * drawn.width + left) * 3], row_bytes, &rgb[row * row_bytes]);
}

}  // namespace

bool director_mode(const Runtime& runtime) { return static_cast<bool>(runtime.director); }

bool director_hides_interface(const DirectorState* director) {
  return director && !director->presentation.show_interface;
}

void enter_director_mode(Runtime& runtime, const DirectorPresentation& frame, const DirectorSoundHooks& hooks) {
  // The checks all come before the first change, so a refusal leaves the runtime as it was.
  if (!runtime.match || !selected_map(runtime).terrain) throw std::logic_error("director mode needs a running match");
  if (director_mode(runtime)) throw std::logic_error("the match is in director mode already");
  if (std::min(frame.width, frame.height) < 1 || std::max(frame.width, frame.height) > largest_director_frame) {
    throw std::invalid_argument("director frames are 1 to " + std::to_string(largest_director_frame) +
                                " pixels a side, not " + std::to_string(frame.width) + "x" +
                                std::to_string(frame.height));
  }
  DirectorState& director = runtime.director.make();
  director.presentation = frame;
  // Saved before lay_out and set_director_view overwrite them. The director starts from a default
  // camera, with nothing carried over from the player's.
  director.saved_layout = runtime.layout;
  director.saved_camera = std::exchange(match_camera(runtime), {});
  lay_out(runtime, frame, 0);
  forget_terrain(runtime);
  // The callbacks installed here find their state through runtime.director, so it has to exist by
  // now.
  take_match_sounds(runtime, director.sounds, hooks, frame.announcements);
}

// Does nothing when the mode is off, so it may be called again after the mode was left. The match
// may be gone already.
void leave_director_mode(Runtime& runtime) noexcept {
  const DirectorState* director = runtime.director.get();
  if (!director) return;
  runtime.layout = director->saved_layout;
  match_camera(runtime) = director->saved_camera;
  forget_terrain(runtime);
  give_back_match_sounds(runtime.match.get(), match_services(runtime), director->sounds);
  // Reset only after the last use of director, which points into this state. The view is bound
  // afterwards, with the player's layout and camera in place again.
  runtime.director.reset();
  bind_match_view(runtime);
}

f32 set_director_view(Runtime& runtime, const EngineView& view) {
  DirectorState* director = runtime.director.get();
  if (!director) throw std::logic_error("the director's camera is set in director mode only");
  // Checked before storing, so a refused view leaves the earlier one in force.
  if (!draws_on_map(view, director->presentation))
    throw std::invalid_argument("the director's camera does not draw a view on the map");
  director->view = view;
  MatchCamera& camera = match_camera(runtime);
  camera.position = {view.left, view.top};
  camera.anchor.active = camera.tracking = false;
  camera.tracked_unit = 0;
  // Zoom and target are set equal, leaving no difference to move through. The caller gets the
  // scale as rounded to f32.
  return camera.zoom = camera.target_zoom = static_cast<f32>(view.scale);
}

void bind_director_view(Runtime& runtime) {
  const DirectorState* director = runtime.director.get();
  if (!director || !director->view || !runtime.match)
    throw std::logic_error("the director's camera is bound once set, in director mode");
  const EngineView& view = *director->view;
  // unit_in_view and voice_of measure from this view.
  bind_view(*runtime.view, {view.left, view.top}, {view.width, view.height});
}

// A film has the game's own colours: the player's gamma is for the player's screen.
void draw_director_frame(Runtime& runtime, std::span<u8> rgb) {
  const DirectorState* director = runtime.director.get();
  if (!director || !director->view)
    throw std::logic_error("a director frame is drawn once the director's camera is set");
  const DirectorPresentation& frame = director->presentation;
  if (rgb.size() != u64{frame.width} * frame.height * 3)
    throw std::invalid_argument("the director frame's buffer is not width * height * 3 bytes");
  // A copy, because set_director_view assigns to director->view, the very object a reference would
  // name.
  const EngineView view = *director->view;
  // The margin depends on the view's pixel_span, so the layout is made anew for each frame.
  lay_out(runtime, frame, view.pixel_span);
  set_director_view(runtime, view);
  render_match_surface(runtime);
  // Only the bare battlefield has a margin, so only it is cropped at the phase; the composed
  // screen is copied from its corner.
  if (!frame.show_interface)
    return copy_frame(match_pictures(runtime).battlefield, view.phase_x, view.phase_y, frame, rgb);
  Surface screen;
  compose_match_layers(runtime, screen);
  copy_frame(screen, 0, 0, frame, rgb);
}

media::director::MapBounds match_bounds(const Runtime& runtime) {
  return {runtime.match->world.map_width, runtime.match->world.map_height};
}

u64 director_world_digest(Runtime& runtime) {
  // Holds the camera position at zero while the digest is made, so digests taken under different
  // cameras can be compared.
  const base::ScopedValue position{match_camera(runtime).position, MapPoint{}};
  return match_world_digest(runtime);
}

}  // namespace zq::app
