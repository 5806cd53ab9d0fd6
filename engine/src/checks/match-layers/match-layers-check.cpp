/*
 * Starts a skirmish and compares the picture in the window with the one the game composed,
 * throwing at the first difference. check_match_layers is the main path: it selects flat drawing,
 * judges the loading screen, starts the skirmish, then hands one draw callback to the overlay and
 * selection checks, so that the pictures they judge have also been compared with the composed
 * frame. The match end check has to come last, because it writes an outcome into the contest and
 * leaves it there. check_composed_frame runs the same overlay check on a composed picture in a
 * different layout, and then restores the layout.
 */
#include "checks/match-layers/match-layers-check.h"

#include <SDL3/SDL.h>

#include <iostream>
#include <stdexcept>

#include "app/core/runtime/runtime.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/render.h"
#include "app/drawing/output/window/session-display.h"
#include "app/drawing/scene/match-scene.h"
#include "app/match/battle-panels/loading-screen.h"
#include "app/match/menus/outcome.h"
#include "checks/frames/presented-frames.h"
#include "checks/frames/scene-scale-checks.h"
#include "checks/headless/headless-match.h"
#include "checks/reports.h"
#include "sim/match-runtime/contest.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

[[noreturn]] void fail_loading(const std::string& text) { throw std::runtime_error("loading sink check: " + text); }

// Each pixel of the frame is looked for in the middle of the block that it has become.
u64 pixels_changed_on_the_way(const Surface& frame, const Palette& palette, const FramePicture& shown,
                              const SDL_FRect& box, const Area& left_out) {
  // Three bytes for a pixel, in the row order of the frame; the index below relies on both.
  const std::vector<u8> colours = present::to_rgb(frame, palette);
  u64 changed = 0;
  for (i32 row = 0; row < frame.height; ++row) {
    for (i32 column = 0; column < frame.width; ++column) {
      if (left_out.contains(column, row)) continue;
      // The added half aims at the middle of the block. With a frame 640 wide in a box 1280 wide,
      // column 10 gives 10.5 * 1280 / 640 = 21, inside its block of 20 and 21.
      const auto x = static_cast<u32>((static_cast<f32>(column) + 0.5f) * box.w / static_cast<f32>(frame.width));
      const auto y = static_cast<u32>((static_cast<f32>(row) + 0.5f) * box.h / static_cast<f32>(frame.height));
      // Has to come before the read-back is indexed, since a picture smaller than the box would be
      // read past its end.
      if (x >= shown.width || y >= shown.height) {
        fail_loading("the " + std::to_string(shown.width) + "x" + std::to_string(shown.height) +
                     " read-back misses the letterbox at " + std::to_string(box.x) + "," + std::to_string(box.y) + " " +
                     std::to_string(box.w) + "x" + std::to_string(box.h));
      }
      const u8* wanted = &colours[static_cast<std::size_t>(row * frame.width + column) * 3];
      // Adds one for a pixel that differs, whether in one of its three bytes or in all of them.
      changed += !std::equal(wanted, wanted + 3, &shown.pixels[(std::size_t{y} * shown.width + x) * 3]);
    }
  }
  return changed;
}

// The title of the outcome lies over every other layer.
void check_presented_match_end(Runtime& runtime) {
  // Must be taken before the outcome is set, as it is what the title is measured against.
  const FramePicture before = presented_frame(runtime);
  runtime.match->contest->outcome = 1;
  present_match_outcome(runtime);
  const FramePicture after = presented_frame(runtime);
  const u64 changed = compare(after, before, battlefield_area(runtime), pointer_square(runtime)).differing;
  // Both are asked: the state alone does not prove that anything was drawn, and changed pixels
  // alone do not prove that it was the title.
  if (!outcome_title_shown(runtime) || changed == 0)
    throw std::runtime_error("match end check: the victory does not show in the window");
  std::cout << "match end check: the victory changed " << changed << " presented pixels" << std::endl;
}

}  // namespace

void check_loading_sink(Runtime& runtime) {
  const LoadingScreenScope scope{runtime};
  begin_loading_screen(runtime, {100, 70, 40, 15, 0, 0});
  const FramePicture shown = presented_frame(runtime);
  SDL_FRect box{};
  // In a box smaller than the frame, some pixels would have no block of their own to sample.
  if (!SDL_GetRenderLogicalPresentationRect(runtime.sdl.renderer, &box) || box.w < 640 || box.h < 480)
    fail_loading("the frame is not letterboxed at 640x480 or more");
  Surface frame;
  if (!present::lock_display_surface(frame)) fail_loading("there is no 8-bit frame");
  const Palette& palette = runtime.session_display.get()->display.palette;
  if (const u64 changed = pixels_changed_on_the_way(frame, palette, shown, box, pointer_square(runtime)))
    fail_loading(std::to_string(changed) + " pixels differ from the 8-bit frame");
  std::cout << "loading sink check: " << frame.width << "x" << frame.height << " frame shown at " << box.w << "x"
            << box.h << ", read back " << shown.width << "x" << shown.height << std::endl;
}

void check_composed_frame(Runtime& runtime) {
  const auto layout = runtime.layout;
  lay_out_match(runtime, 2000, 1109);
  // Renders the match anew on each call, so a change made between two calls shows in the second
  // picture.
  const auto draw = [&] {
    render_match_surface(runtime);
    return composed_frame(runtime);
  };
  std::filesystem::create_directories(report_folder);
  check_match_overlays(runtime, draw, report_folder / "native-match-composed.ppm");
  runtime.layout = layout;
  // The surface still holds the 2000x1109 picture, so it is drawn again in the restored layout.
  render_match_surface(runtime);
}

void check_match_layers(Runtime& runtime) {
  if (!runtime.sdl.renderer) throw std::runtime_error("match layer check: needs the SDL renderer");
  const FlatDrawing flat{runtime};  // in 3D the card puts the layers together
  std::filesystem::create_directories(report_folder);
  check_loading_sink(runtime);
  start_benchmark_skirmish(runtime);
  apply_output_mode(runtime);
  park_pointer(runtime);
  u32 equal_frames = 0;
  const auto draw = [&] {
    FramePicture frame =
        expect_presented_equals_composed(runtime, report_folder, "match layer check", "native-match-layers");
    // Counts the frames of the overlay and selection checks, the two that are given this callback.
    ++equal_frames;
    return frame;
  };
  check_match_overlays(runtime, draw, report_folder / "native-match-presented.ppm");
  check_selection_visuals(runtime, draw);
  check_pixel_particles(runtime, report_folder);
  check_scene_draw_scale(runtime, report_folder);
  std::cout << "match layer check: " << equal_frames << " presented frames equal compose_match_frame" << std::endl;
  check_presented_match_end(runtime);
}

}  // namespace zq::app
