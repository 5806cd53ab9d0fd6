/*
 * Composes a match frame on the processor step by step, with the engine settings open over it, and
 * writes a picture after each step, so that the step where it parts from the presented frame can
 * be found. The pictures start with the presented frame and the two source pictures, then follow
 * one working frame through layers, gamma, touch controls and settings. A separately composed
 * complete frame is then compared with the presented one, and the result is printed as a single
 * line of counts.
 */
#include "checks/engine-settings/layer-diagnostic.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstdlib>

#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/captures/ppm.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/match/view/match-pictures.h"
#include "app/screens/settings/match-host.h"
#include "checks/frames/presented-frames.h"
#include "checks/front-end/screen-driver.h"
#include "checks/reports.h"
#include "sim/match-runtime/match.h"

namespace zq::app {
namespace {

void write(const char* name, const FramePicture& picture) {
  if (picture.pixels.empty()) return;
  write_ppm(report_folder / joined("settings-layer-diagnostic-", name, ".ppm"), picture);
}

// By how much their channels are apart at most: not at all, by 1, by 2, by more.
std::array<u64, 4> pixels_by_difference(const FramePicture& a, const FramePicture& b) {
  // Frames of different sizes leave all four counts at zero, which can't be mistaken for a match,
  // since equal frames fill the first count.
  std::array<u64, 4> counts{};
  if (a.width != b.width || a.height != b.height) return counts;
  for (std::size_t i = 0; i < a.pixels.size(); i += 3) {
    i32 most = 0;
    for (std::size_t c = i; c < i + 3; ++c) most = std::max(most, std::abs(a.pixels[c] - b.pixels[c]));
    // A pixel whose channels are 0, 2 and 5 apart has a most of 5, which is capped to 3 and lands
    // in the last count.
    ++counts[static_cast<std::size_t>(std::min(most, 3))];
  }
  return counts;
}

// The settings without the match, and how much of each pixel they cover.
void write_settings_alone(Runtime& runtime, FramePicture colours) {
  constexpr std::array<u8, 3> behind_dialog{5, 6, 4};
  FramePicture cover = colours;
  std::ranges::fill(colours.pixels, u8{0});
  std::ranges::fill(cover.pixels, u8{255});
  compose_engine_settings_layer(runtime, colours);
  compose_engine_settings_layer(runtime, cover);
  for (std::size_t i = 0; i < cover.pixels.size(); ++i) {
    // What white adds over black is the part that shows through. Half covered, a channel holds 3
    // over black and 130 over white, so the cover is 255 - 127 = 128.
    cover.pixels[i] = static_cast<u8>(255 - (cover.pixels[i] - colours.pixels[i]));
    // A partly covered pixel over black holds an already weakened colour, so the full one is put
    // back to go with its cover.
    if (cover.pixels[i] != 0 && cover.pixels[i] != 255) colours.pixels[i] = behind_dialog[i % 3];
  }
  write("settings-rgb", colours);
  write("settings-alpha", cover);
}

}  // namespace

void write_layer_diagnostic(Runtime& runtime, const FramePicture& presented) {
  const MatchPictures& pictures = match_pictures(runtime);
  write("gpu-readback", presented);
  write("world-source", pictures.battlefield);
  write("hud-source", pictures.hud);
  FramePicture layers;
  compose_match_layers(runtime, layers);
  write("cpu-layers", layers);
  apply_gamma_rgb(runtime, layers.pixels.data(), layers.pixels.size() / 3, 3);
  write("cpu-gamma", layers);
  compose_touch_layer(runtime, layers);
  compose_placed_hud_regions(runtime, layers);
  write("cpu-before-settings", layers);
  compose_engine_settings_layer(runtime, layers);
  write("cpu-after-settings", layers);
  const FramePicture complete = composed_frame(runtime);
  write("cpu-complete", complete);
  // Passes a copy that gets overwritten, so the count below still sees the whole frame.
  write_settings_alone(runtime, complete);
  const auto bounds = engine_settings_match_rect(runtime);
  const auto counts = pixels_by_difference(complete, presented);
  std::puts(joined("settings layer diagnostic: tick=", runtime.match->world.game_tick, "; layered=", pictures.layered,
                   "; gamma identity=", !display_gamma_table(runtime), "; settings bounds=", bounds.x, ',', bounds.y,
                   ',', bounds.width, ',', bounds.height,
                   "; raw/readback pixels max-channel delta 0/1/2/>2=", counts[0], '/', counts[1], '/', counts[2], '/',
                   counts[3], "; cursor included in diagnostic histogram")
                .c_str());
}

}  // namespace zq::app
