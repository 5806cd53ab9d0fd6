#include "app/drawing/output/flat-match-picture.h"

#include <algorithm>

#include "app/controls/touch/layer/touch-layer.h"
#include "app/controls/touch/placed-hud.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/native/native-view.h"
#include "app/drawing/output/hud-strips.h"
#include "app/drawing/output/output-layers.h"
#include "app/drawing/output/window/display-gamma.h"
#include "app/drawing/scene/scaled-scene.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/screens/frontend/match-dialogs.h"
#include "app/screens/settings/match-host.h"
#include "ui/frontend-renderer/picture-drawing.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using ui::display_layout::Rect;
using ui::frontend_renderer::stretch;

void copy(Surface& out, const Surface& from, i32 x, i32 y) {
  const Rect whole{0, 0, static_cast<i32>(from.width), static_cast<i32>(from.height)};
  stretch(out, {x, y, whole.width, whole.height}, from, whole);
}

// Each pixel is the one under its middle, in the fixed-point steps in which the window's renderer finds it.
void enlarge_strip(Surface& out, const Surface& hud, const HudStrip& strip) {
  const auto& [source, canvas] = strip;
  const auto nearest = [](i32 at, i32 from_length, i32 to_length) {
    const i64 step = (i64{from_length} << 16) / to_length;
    return static_cast<i32>((step / 2 + at * step) >> 16);
  };
  const i32 right = std::min(canvas.x + canvas.width, static_cast<i32>(out.width));
  const i32 bottom = std::min(canvas.y + canvas.height, static_cast<i32>(out.height));
  for (i32 y = std::max(canvas.y, 0); y < bottom; ++y) {
    const auto row = static_cast<std::size_t>(source.y + nearest(y - canvas.y, source.height, canvas.height));
    for (i32 x = std::max(canvas.x, 0); x < right && row < hud.height; ++x) {
      const auto column = static_cast<std::size_t>(source.x + nearest(x - canvas.x, source.width, canvas.width));
      if (column >= hud.width) break;
      std::copy_n(&hud.pixels[(row * hud.width + column) * 3], 3,
                  &out.pixels[(static_cast<std::size_t>(y) * out.width + static_cast<std::size_t>(x)) * 3]);
    }
  }
}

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

void compose_column_and_bars(Runtime& runtime, Surface& out) {
  if (runtime.layout.placed) return;
  for (const HudStrip& strip : match_hud_strips(runtime))
    if (strip.drawn()) enlarge_strip(out, match_pictures(runtime).hud, strip);
  for (const auto& region : match_hud_regions(runtime)) copy(out, region.surface, region.target.x, region.target.y);
}

void compose_match_layers(Runtime& runtime, Surface& out) {
  const auto& layout = runtime.layout;
  out.width = static_cast<u32>(layout.canvas_width);
  out.height = static_cast<u32>(layout.canvas_height);
  out.pixels.assign(std::size_t{out.width} * out.height * 3, 0);
  const MatchPictures& pictures = match_pictures(runtime);
  if (pictures.hud.pixels.empty() || pictures.battlefield.pixels.empty()) return;
  compose_column_and_bars(runtime, out);
  copy(out, pictures.battlefield, layout.side_width, layout.top_bar_height);
}

void compose_match_frame(Runtime& runtime, Surface& out) {
  compose_match_layers(runtime, out);
  compose_touch_layer(runtime, out);
  compose_placed_hud_regions(runtime, out);
  std::vector<u8>& dialogs = output_layers(runtime).dialog_pixels;
  if (draw_match_dialogs(runtime, runtime.layout.canvas_width, runtime.layout.canvas_height, dialogs) &&
      dialogs.size() == std::size_t{out.width} * out.height * 4) {
    blend(out, dialogs);
  }
  compose_engine_settings_layer(runtime, out);
  apply_gamma_rgb(runtime, out.pixels.data(), out.pixels.size() / 3, 3);
}

present::world_renderer::Surface match_frame_to_keep(Runtime& runtime) {
  present::world_renderer::Surface frame;
  if (metal_active(runtime)) capture_metal_frame(runtime, frame);
  if (!frame.pixels.empty()) return frame;
  ensure_screen_world(runtime);
  compose_match_frame(runtime, frame);
  return frame;
}

}  // namespace zq::app
