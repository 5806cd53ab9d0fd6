/*
 * Builds one flat RGB picture of a match in memory, with no renderer involved.
 * compose_match_layers sizes the picture to the canvas, clears it to black and copies the HUD, the
 * battlefield and the panel into it, later ones over earlier ones. compose_match_frame starts from
 * that result, then blends the dialogs, adds the settings layer and runs gamma last, so that one
 * pass covers them all.
 */
#include "app/output/flat-match-picture.h"

#include <algorithm>

#include "app/frontend/match-dialogs.h"
#include "app/hud/hud-presentation.h"
#include "app/output/display-gamma.h"
#include "app/output/hud-strips.h"
#include "app/output/output-layers.h"
#include "app/runtime/runtime.h"
#include "app/settings/match-host.h"

namespace zq::app {
namespace {

using present::world_renderer::Surface;
using ui::display_layout::Rect;

// Nearest pixels; what leaves the picture is cut.
void stretch(Surface& out, const Surface& from, const Rect& source, const Rect& target) {
  // Rows and columns count from the target's corner, so a target.y of -10 starts at row 10, which
  // lands on the picture's row 0. An empty target never enters the loops, and so never divides by
  // zero.
  for (i32 row = std::max(0, -target.y); row < std::min(target.height, static_cast<i32>(out.height) - target.y);
       ++row) {
    // The 64-bit product can't overflow before the division. With 100 source rows on 200 target
    // rows, row 51 reads source row 25.
    const i32 from_y = source.y + static_cast<i32>(i64{row} * source.height / target.height);
    if (from_y >= static_cast<i32>(from.height)) break;
    const u8* from_row = from.pixels.data() + static_cast<std::size_t>(from_y) * from.width * 3;
    u8* to = out.pixels.data() + static_cast<std::size_t>(target.y + row) * out.width * 3;
    const i32 end = std::min(target.width, static_cast<i32>(out.width) - target.x);
    for (i32 column = std::max(0, -target.x); column < end; ++column) {
      const i32 from_x = source.x + static_cast<i32>(i64{column} * source.width / target.width);
      if (from_x >= static_cast<i32>(from.width)) break;
      std::copy_n(from_row + from_x * 3, 3, to + (target.x + column) * 3);
    }
  }
}

void copy(Surface& out, const Surface& from, i32 x, i32 y) {
  const Rect whole{0, 0, static_cast<i32>(from.width), static_cast<i32>(from.height)};
  stretch(out, from, whole, {x, y, whole.width, whole.height});
}

void blend(Surface& out, const std::vector<u8>& layer) {
  // The layer has four bytes a pixel with straight alpha, and must not hold more pixels than the
  // picture. A value of 200 at alpha 128 over 100 gives (25600 + 12700) / 255, which is 150.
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

void compose_match_layers(Runtime& runtime, Surface& out) {
  const auto& layout = runtime.layout;
  out.width = static_cast<u32>(layout.canvas_width);
  out.height = static_cast<u32>(layout.canvas_height);
  out.pixels.assign(std::size_t{out.width} * out.height * 3, 0);
  const MatchPictures& pictures = match_pictures(runtime);
  // Until both pictures exist the result is a black canvas of the right size.
  if (pictures.hud.pixels.empty() || pictures.battlefield.pixels.empty()) return;
  if (!layout.placed) {
    for (const HudStrip& strip : match_hud_strips(runtime))
      if (strip.drawn()) stretch(out, pictures.hud, strip.source, strip.canvas);
    for (const auto& region : match_hud_regions(runtime)) copy(out, region.surface, region.target.x, region.target.y);
  }
  copy(out, pictures.battlefield, layout.side_width, layout.top_bar_height);
  if (pictures.panel_shown) copy(out, pictures.panel, pictures.panel_x, pictures.panel_y);
}

void compose_match_frame(Runtime& runtime, Surface& out) {
  compose_match_layers(runtime, out);
  std::vector<u8>& dialogs = output_layers(runtime).dialog_pixels;
  // The size is checked because blend takes its pixel count from the layer and would write past
  // the picture if the layer were larger.
  if (draw_match_dialogs(runtime, runtime.layout.canvas_width, runtime.layout.canvas_height, dialogs) &&
      dialogs.size() == std::size_t{out.width} * out.height * 4) {
    blend(out, dialogs);
  }
  compose_engine_settings_layer(runtime, out);
  apply_gamma_rgb(runtime, out.pixels.data(), out.pixels.size() / 3, 3);
}

}  // namespace zq::app
