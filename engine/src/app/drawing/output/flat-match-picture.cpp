/*
 * Builds the match's whole frame on the processor, as RGB in the size of the layout's canvas.
 * compose_match_layers puts down the black surround, the interface and the battlefield, and
 * compose_match_frame adds gamma, touch controls, placed interface regions, dialogs and settings
 * on top, in that order. match_frame_to_keep takes the frame from the Metal view where that one
 * paints, and composes it here otherwise.
 */
#include "app/drawing/output/flat-match-picture.h"

#include <algorithm>

#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/runtime/runtime.h"
#include "app/core/services/draw-jobs.h"
#include "app/drawing/metal/metal-view.h"
#include "app/drawing/output/frame-painter.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/hud-strips.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/settings/match-host.h"
#include "platform/processes/job-pool.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using ui::display_layout::Rect;
using ui::frontend_renderer::stretch;

// Source and target have the same size, so stretch changes no scale here.
void copy(Surface& out, const Surface& from, i32 x, i32 y) {
  const Rect whole{0, 0, static_cast<i32>(from.width), static_cast<i32>(from.height)};
  stretch(out, {x, y, whole.width, whole.height}, from, whole);
}

// The same with several threads.
void copy(Surface& out, const Surface& from, i32 x, i32 y, platform::job_pool::Pool* pool) {
  constexpr i32 bands = 16;
  const i32 width = static_cast<i32>(from.width), height = static_cast<i32>(from.height);
  platform::job_pool::run_bands(pool, bands, [&](u32 band) {
    // Multiplying before dividing makes the bands meet without gap or overlap for any height: 100
    // rows are cut at 0, 6, 12 and so on, and the last band takes 93 to 100.
    const i32 first = height * static_cast<i32>(band) / bands, end = height * static_cast<i32>(band + 1) / bands;
    stretch(out, {x, y + first, width, end - first}, from, {0, first, width, end - first});
  });
}

// Black wherever the battlefield will not lie.
void clear_around(Surface& out, const Surface& battlefield, i32 x, i32 y) {
  const i32 width = static_cast<i32>(out.width);
  // Clamped, so that a battlefield that sticks out of the frame gives empty fills and not negative
  // ones.
  const i32 left = std::clamp(x, 0, width), right = std::clamp(x + static_cast<i32>(battlefield.width), left, width);
  for (i32 row = 0; row < static_cast<i32>(out.height); ++row) {
    u8* to = &out.pixels[static_cast<std::size_t>(row) * out.width * 3];
    const bool covered = row >= y && row < y + static_cast<i32>(battlefield.height);
    std::fill_n(to, (covered ? left : width) * 3, u8{0});
    if (covered) std::fill_n(to + right * 3, (width - right) * 3, u8{0});
  }
}

// Each pixel is the one under its middle, in the fixed-point steps in which the window's renderer finds it.
void enlarge_strip(Surface& out, const Surface& hud, const HudStrip& strip) {
  const auto& [source, canvas] = strip;
  const auto nearest = [](i32 at, i32 from_length, i32 to_length) {
    // From 480 to 960 the step is 32,768, half a pixel. Position 3 gives 16,384 + 98,304 =
    // 114,688, which is pixel 1 after the shift. The 64-bit type leaves room for the product.
    const i64 step = (i64{from_length} << 16) / to_length;
    return static_cast<i32>((step / 2 + at * step) >> 16);
  };
  const i32 left = std::max(canvas.x, 0), right = std::min(canvas.x + canvas.width, static_cast<i32>(out.width));
  const i32 bottom = std::min(canvas.y + canvas.height, static_cast<i32>(out.height));
  std::vector<std::size_t> columns;  // of the picture
  for (i32 x = left; x < right; ++x) {
    const i32 column = source.x + nearest(x - canvas.x, source.width, canvas.width);
    // Columns rise from left to right, so after the first one outside the picture none can follow.
    if (column >= static_cast<i32>(hud.width)) break;
    columns.push_back(static_cast<std::size_t>(column) * 3);
  }
  if (columns.empty()) return;  // it lies beside the frame
  const u8* above = nullptr;    // what shows the same row of the picture
  i32 row_above = -1;
  for (i32 y = std::max(canvas.y, 0); y < bottom; ++y) {
    const i32 row = source.y + nearest(y - canvas.y, source.height, canvas.height);
    if (row >= static_cast<i32>(hud.height)) break;
    u8* to = &out.pixels[(static_cast<std::size_t>(y) * out.width + static_cast<std::size_t>(left)) * 3];
    // When enlarging, several rows in turn show the same source row, and copying the finished one
    // saves picking the pixels again.
    if (row == row_above) {
      std::copy_n(above, columns.size() * 3, to);
      continue;
    }
    const u8* from = &hud.pixels[static_cast<std::size_t>(row) * hud.width * 3];
    for (std::size_t i = 0; i < columns.size(); ++i) std::copy_n(from + columns[i], 3, to + i * 3);
    above = to;
    row_above = row;
  }
}

// The layer has four bytes a pixel, its colours not yet multiplied by alpha, and must be as large
// as `out`. With 200 at alpha 128 over 100, the result is (25,600 + 12,700) / 255 = 150.
void blend(Surface& out, const std::vector<u8>& layer) {
  for (std::size_t pixel = 0; pixel < layer.size() / 4; ++pixel) {
    const u32 alpha = layer[pixel * 4 + 3];
    if (!alpha) continue;
    for (std::size_t channel = 0; channel < 3; ++channel) {
      u8& below = out.pixels[pixel * 3 + channel];
      below = static_cast<u8>((layer[pixel * 4 + channel] * alpha + below * (255 - alpha)) / 255);
    }
  }
}

}  // namespace

// A placed interface isn't drawn here, compose_placed_hud_regions is called for it later. The
// strips can be shared among threads because they don't overlap. The regions come after them and
// lie on top.
void compose_column_and_bars(Runtime& runtime, Surface& out) {
  if (runtime.layout.placed) return;
  const HudStrips strips = match_hud_strips(runtime);  // none of which lies over another
  const Surface& hud = match_pictures(runtime).hud;
  platform::job_pool::run_bands(draw_pool(runtime), static_cast<u32>(strips.size()), [&](u32 i) {
    if (strips[i].drawn()) enlarge_strip(out, hud, strips[i]);
  });
  for (const auto& region : match_hud_regions(runtime)) copy(out, region.surface, region.target.x, region.target.y);
}

void compose_match_layers(Runtime& runtime, Surface& out) {
  const auto& layout = runtime.layout;
  out.width = static_cast<u32>(layout.canvas_width);
  out.height = static_cast<u32>(layout.canvas_height);
  // Resizing doesn't clear what a reused surface held, so the steps below have to paint the
  // surround as well, or the frame before would show through.
  out.pixels.resize(std::size_t{out.width} * out.height * 3);
  const MatchPictures& pictures = match_pictures(runtime);
  if (pictures.hud.pixels.empty() || pictures.battlefield.pixels.empty()) {
    std::ranges::fill(out.pixels, u8{0});
    return;
  }
  clear_around(out, pictures.battlefield, layout.side_width, layout.top_bar_height);
  compose_column_and_bars(runtime, out);
  // Comes last, so the battlefield covers whatever of the interface reaches into its rectangle.
  copy(out, pictures.battlefield, layout.side_width, layout.top_bar_height, draw_pool(runtime));
}

void compose_match_frame(Runtime& runtime, Surface& out) {
  compose_match_layers(runtime, out);
  // Applied before the touch layer goes on, so that it changes the match's picture alone. The
  // dialogs get their own pass below, before they are blended.
  apply_gamma_rgb(runtime, out.pixels.data(), out.pixels.size() / 3, 3);
  compose_touch_layer(runtime, out);
  compose_placed_hud_regions(runtime, out);
  std::vector<u8>& dialogs = output_layers(runtime).dialog_pixels;
  if (draw_match_dialogs(runtime, runtime.layout.canvas_width, runtime.layout.canvas_height, dialogs) &&
      dialogs.size() == std::size_t{out.width} * out.height * 4) {
    apply_gamma_rgb(runtime, dialogs.data(), dialogs.size() / 4, 4);
    blend(out, dialogs);
  }
  compose_engine_settings_layer(runtime, out);
}

present::world_renderer::Surface match_frame_to_keep(Runtime& runtime) {
  present::world_renderer::Surface frame;
  if (frame_painter(runtime) == FramePainter::metal_view) capture_metal_frame(runtime, frame);
  // An empty frame means that the Metal view doesn't paint or gave no picture, and the frame is
  // composed here instead.
  if (!frame.pixels.empty()) return frame;
  ensure_screen_world(runtime);
  compose_match_frame(runtime, frame);
  return frame;
}

}  // namespace zq::app
