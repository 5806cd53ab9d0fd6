/*
 * Composes what lies over a match into one RGBA picture of the canvas's size. An outcome title
 * takes the picture for itself; otherwise dialogs are drawn on a small layer, shaded and enlarged
 * by whole source pixels, with a pause title last. Texts recorded while the layer is drawn are
 * taken out before enlarging and composed again at full size.
 */
#include "app/frontend/match-dialogs.h"

#include <algorithm>
#include <cstring>

#include "app/menus/outcome.h"
#include "app/menus/pause-menu.h"
#include "app/runtime/runtime.h"
#include "app/text/interface-texts.h"
#include "app/touch/placed-hud.h"
#include "ui/dialogs/dialog-composition.h"

namespace zq::app {
namespace {

constexpr std::size_t channels = 4;
constexpr u8 shade_of_battlefield = 96;

// Every pixel as large as those of the panels around the battlefield.
void enlarge(const std::vector<u8>& layer, i32 layer_width, i32 width, i32 height, f64 scale, std::vector<u8>& out) {
  out.resize(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * channels);
  std::vector<std::size_t> columns(static_cast<std::size_t>(width));
  // Byte offsets into a source row, worked out once for all rows. The layer must reach as far as
  // the last of them.
  for (i32 x = 0; x < width; ++x) columns[static_cast<std::size_t>(x)] = static_cast<std::size_t>(x / scale) * channels;
  const std::size_t line = columns.size() * channels;
  // No source row is -1, so the first row is built from the layer. At scale 2, rows 0 and 1 both
  // come from source row 0, and the second is a plain copy of the row above.
  i32 copied = -1;
  for (i32 y = 0; y < height; ++y) {
    u8* row = &out[static_cast<std::size_t>(y) * line];
    const i32 from = trunc_i32(y / scale);
    if (from == copied) {
      std::memcpy(row, row - line, line);
      continue;
    }
    copied = from;
    const u8* source = &layer[static_cast<std::size_t>(from) * static_cast<std::size_t>(layer_width) * channels];
    for (std::size_t x = 0; x < columns.size(); ++x) std::memcpy(row + x * channels, source + columns[x], channels);
  }
}

// Surfaces hold three bytes a pixel, so the fourth is dropped here and has to come from the layer
// again.
Surface without_opacity(const std::vector<u8>& layer, i32 width, i32 height) {
  Surface picture{static_cast<u32>(width), static_cast<u32>(height), std::vector<u8>(layer.size() / channels * 3)};
  for (std::size_t i = 0; i < layer.size() / channels; ++i)
    std::copy_n(&layer[i * channels], 3, &picture.pixels[i * 3]);
  return picture;
}
// Leaves the opacity in `layer` alone. Both must have the same number of pixels.
void put_colours(const Surface& picture, std::vector<u8>& layer) {
  for (std::size_t i = 0; i < layer.size() / channels; ++i)
    std::copy_n(&picture.pixels[i * 3], 3, &layer[i * channels]);
}

// Texts of outline fonts are written anew at the size that they have on the canvas.
void enlarge_with_texts(InterfaceTexts& texts, std::vector<u8>& layer, i32 layer_width, i32 layer_height, i32 width,
                        i32 height, f64 scale, std::vector<u8>& out) {
  // `small` keeps the picture with its texts for the composing step, while `bare` loses them and
  // is what gets enlarged. `layer` is overwritten on the way, but its opacity carries over to
  // `out`.
  const Surface small = without_opacity(layer, layer_width, layer_height);
  Surface bare = small;
  remove_interface_text(texts, bare);
  put_colours(bare, layer);
  enlarge(layer, layer_width, width, height, scale, out);
  Surface large = without_opacity(out, width, height);
  compose_interface_text(texts, large, small);
  put_colours(large, out);
}

}  // namespace

f64 match_dialog_scale(const Runtime& runtime) {
  const auto& layout = runtime.layout;
  // With a placed layout the result may fall below 1. Density 2 on a canvas of 1280 by 720 gives
  // the least of 3, 2 and 1.5, so 1.5.
  if (!layout.placed) return std::max(layout.scale, 1.0);
  // A phone may be lower than the screen that the dialogs were made for.
  return std::min({1.5 * layout.density, layout.canvas_width / 640.0, layout.canvas_height / 480.0});
}

bool draw_match_dialogs(Runtime& runtime, i32 width, i32 height, std::vector<u8>& pixels) {
  if (width <= 0 || height <= 0) return false;
  if (outcome_title_shown(runtime)) {
    draw_outcome_title(runtime, width, height, pixels);
    return true;
  }
  const bool dialogs = ui::frontend_dialogs::dialog_top() != nullptr;
  const bool paused = pause_title_shown(runtime) && !ring_or_sheet_open(runtime);  // which the title would hide
  if (!dialogs) {
    if (!paused) return false;
    // Opacity 0 everywhere, so the match shows through around the title.
    pixels.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * channels, 0);
    draw_pause_title(runtime, width, height, pixels);
    return true;
  }
  const f64 scale = match_dialog_scale(runtime);
  // One more than the last source index that enlarge reads: 1280 pixels at scale 1.5 need
  // trunc(1279 / 1.5) + 1 = 853 columns.
  const i32 layer_width = trunc_i32((width - 1) / scale) + 1, layer_height = trunc_i32((height - 1) / scale) + 1;
  // Has to come before the layer is drawn, as the texts are noted down during the drawing;
  // recording stops once the layer is done.
  InterfaceTexts& texts = record_interface_texts(runtime);
  std::vector<u8> layer =
      ui::frontend_dialogs::dialog_draw_layer(static_cast<u32>(layer_width), static_cast<u32>(layer_height));
  // A match that goes on below its team panels stays in full view; only the side column is out of use.
  const i32 shaded_width = match_menu_shown(runtime) ? trunc_i32(runtime.layout.side_width / scale) : layer_width;
  ui::frontend_dialogs::dialog_shade_layer_below(layer, layer_width, layer_height,
                                                 {0, 0, shaded_width - 1, layer_height - 1}, shade_of_battlefield);
  texts.recording = false;
  if (texts.paints.empty()) {
    enlarge(layer, layer_width, width, height, scale, pixels);
  } else {
    enlarge_with_texts(texts, layer, layer_width, layer_height, width, height, scale, pixels);
  }
  // After the enlarging, which writes the whole of `pixels` and would cover the title.
  if (paused) draw_pause_title(runtime, width, height, pixels);
  return true;
}

}  // namespace zq::app
