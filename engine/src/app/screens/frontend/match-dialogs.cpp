/*
 * Draws what lies over a running match, namely dialogs, the pause title or the outcome title, into
 * a layer of four bytes a pixel whose opacity is 0 where the match shows through.
 * `draw_match_dialogs` chooses what to draw, and `draw_open_dialogs` decides whether the dialogs
 * share one layer or the side column's gets its own. `draw_layer` draws at the dialogs' own size
 * and enlarges the result by `match_dialog_scale`. It rewrites the whole buffer, so sharper panels
 * and the darkened column must come after it.
 */
#include "app/screens/frontend/match-dialogs.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "app/controls/touch/placed-hud.h"
#include "app/core/runtime/runtime.h"
#include "app/drawing/output/flat-match-picture.h"
#include "app/match/hud/high-resolution/hud-presentation.h"
#include "app/match/hud/high-resolution/panel-presentation.h"
#include "app/match/menus/outcome.h"
#include "app/match/menus/pause-menu.h"
#include "app/screens/text/interface-texts.h"
#include "ui/dialogs/dialog-composition.h"
#include "ui/frontend-renderer/colours/panel-shading.h"

namespace zq::app {
namespace {

namespace dialogs = ui::frontend_dialogs;
using dialogs::Dialog;
using dialogs::DialogsDrawn;
using ui::display_layout::Rect;

// Red, green, blue and opacity. A `Surface` has only the first three, hence the conversions below.
constexpr std::size_t channels = 4;

bool is_message(const Dialog& dialog) { return dialog.kind != dialogs::DialogKind::panel; }

// Every pixel as large as those of the panels around the battlefield.
void enlarge(const std::vector<u8>& layer, i32 layer_width, i32 width, i32 height, f64 scale, std::vector<u8>& out) {
  // Each pixel takes the nearest one of the layer: at scale 1.5 the columns 0, 1, 2, 3 come from
  // 0, 0, 1, 2. `columns` holds these as byte offsets, worked out once for all rows.
  out.resize(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * channels);
  std::vector<std::size_t> columns(static_cast<std::size_t>(width));
  for (i32 x = 0; x < width; ++x) columns[static_cast<std::size_t>(x)] = static_cast<std::size_t>(x / scale) * channels;
  const std::size_t line = columns.size() * channels;
  i32 copied = -1;
  for (i32 y = 0; y < height; ++y) {
    u8* row = &out[static_cast<std::size_t>(y) * line];
    const i32 from = trunc_i32(y / scale);
    // A row that comes from the same source row as the one above is copied whole. `copied` starts
    // at -1, so row 0 never looks for a row above it.
    if (from == copied) {
      std::memcpy(row, row - line, line);
      continue;
    }
    copied = from;
    const u8* source = &layer[static_cast<std::size_t>(from) * static_cast<std::size_t>(layer_width) * channels];
    for (std::size_t x = 0; x < columns.size(); ++x) std::memcpy(row + x * channels, source + columns[x], channels);
  }
}

Surface without_opacity(const std::vector<u8>& layer, i32 width, i32 height) {
  Surface picture{static_cast<u32>(width), static_cast<u32>(height), std::vector<u8>(layer.size() / channels * 3)};
  for (std::size_t i = 0; i < layer.size() / channels; ++i)
    std::copy_n(&layer[i * channels], 3, &picture.pixels[i * 3]);
  return picture;
}
// The opacity stays untouched, so both sides must have the same number of pixels.
void put_colours(const Surface& picture, std::vector<u8>& layer) {
  for (std::size_t i = 0; i < layer.size() / channels; ++i)
    std::copy_n(&picture.pixels[i * 3], 3, &layer[i * channels]);
}

// Texts of outline fonts are written anew at the size that they have on the canvas.
void enlarge_with_texts(InterfaceTexts& texts, std::vector<u8>& layer, i32 layer_width, i32 layer_height, i32 width,
                        i32 height, f64 scale, std::vector<u8>& out) {
  // The texts are taken out before enlarging, or their coarse letters would show behind the new
  // ones. `small` keeps the layer as it was with its texts, which composing them at the large size
  // needs beside the enlarged picture.
  const Surface small = without_opacity(layer, layer_width, layer_height);
  Surface bare = small;
  remove_interface_text(texts, bare);
  // Only colours change, so the places where the letters stood stay as opaque as they were.
  put_colours(bare, layer);
  enlarge(layer, layer_width, width, height, scale, out);
  Surface large = without_opacity(out, width, height);
  compose_interface_text(texts, large, small);
  put_colours(large, out);
}

// `pixels` is the caller's buffer. `draw_layer` gives it its size; the functions that draw single
// panels or the column expect it to have that size already.
struct Canvas {
  i32 width, height;
  std::vector<u8>& pixels;
};

void draw_layer(Runtime& runtime, const Canvas& canvas, DialogsDrawn which, f64 scale) {
  // In a small window also the rows that don't show: the menu would not fit otherwise, and stand elsewhere.
  const auto whole = [scale](i32 length) { return trunc_i32((length - std::min(scale, 1.0)) / scale + 0.001) + 1; };
  const i32 width = whole(canvas.width), height = whole(canvas.height);
  InterfaceTexts& texts = record_interface_texts(runtime);
  std::vector<u8> layer = dialogs::dialog_draw_layer(static_cast<u32>(width), static_cast<u32>(height), which);
  // Recording covers this one drawing only. If it caught no texts, plain enlarging is enough.
  texts.recording = false;
  if (texts.paints.empty()) {
    enlarge(layer, width, canvas.width, canvas.height, scale, canvas.pixels);
  } else {
    enlarge_with_texts(texts, layer, width, height, canvas.width, canvas.height, scale, canvas.pixels);
  }
}

// Over the very pixels that its enlarged picture has taken. A panel above it darkens it in the palette's colours, a
// message evenly.
void draw_in_high_resolution(Runtime& runtime, const Canvas& canvas, const Dialog& dialog, const Dialog* above) {
  const f64 scale = match_dialog_scale(runtime, dialog);
  // The first canvas pixel that `enlarge` fills from a given column: at scale 1.5 column 3 begins
  // at 5, as 4 / 1.5 still falls in column 2. Rounding otherwise would leave a rim of the coarse
  // picture.
  const auto edge = [scale](i32 at) { return trunc_i32(std::ceil(at * scale)); };
  const auto& panel = dialog.root().common;
  const i32 left = edge(panel.xpos), top = edge(panel.ypos);
  const i32 width = edge(panel.xpos + panel.width) - left, height = edge(panel.ypos + panel.height) - top;
  Surface picture = present_match_panel(runtime, dialog, {left, top, width, height});
  // With no sharper picture to be had, the enlarged one that is already on the canvas stays.
  if (picture.pixels.empty()) return;
  if (above && (above->flags & dialogs::flag::shades_below)) {
    is_message(*above) ? ui::frontend_renderer::darken_picture(picture)
                       : ui::frontend_renderer::shade_panel_below(picture, {0, 0, width - 1, height - 1},
                                                                  dialog.palette, dialog.resources.shade);
  }
  // A panel may reach beyond the canvas, so both loops are cut to it. What is written becomes
  // fully opaque.
  for (i32 y = std::max(top, 0); y < std::min(top + height, canvas.height); ++y) {
    for (i32 x = std::max(left, 0); x < std::min(left + width, canvas.width); ++x) {
      u8* pixel = &canvas.pixels[static_cast<std::size_t>(y * canvas.width + x) * channels];
      std::copy_n(&picture.pixels[static_cast<std::size_t>((y - top) * width + x - left) * 3], 3, pixel);
      pixel[3] = 255;
    }
  }
}

void draw_column_apart(Runtime& runtime, const Canvas& canvas, f64 scale) {
  draw_layer(runtime, canvas, DialogsDrawn::column, scale);
  const auto& open = dialogs::open_dialogs();
  const auto column = std::ranges::find_if(open, &Dialog::in_column);
  if (column != open.end()) {
    // The dialogs are ordered from the lowest to the top one, so the next entry is the one that
    // may shade this panel.
    draw_in_high_resolution(runtime, canvas, *column, column + 1 == open.end() ? nullptr : &column[1]);
  }
  if (std::ranges::all_of(open, &Dialog::in_column)) return;
  // The other dialogs need a buffer of their own, because `draw_layer` would wipe out the column.
  // They are then laid over it at their own scale.
  std::vector<u8> others;
  draw_layer(runtime, {canvas.width, canvas.height, others}, DialogsDrawn::others, match_dialog_scale(runtime));
  for (std::size_t i = 0; i < others.size(); i += channels) {
    // A pixel with any opacity replaces the one below as it is, opacity included; nothing is
    // mixed.
    if (others[i + 3]) std::memcpy(&canvas.pixels[i], &others[i], channels);
  }
}

// A match that goes on below its team panels stays in full view; only the side column is out of use.
void darken_side_column(Runtime& runtime, const Canvas& canvas, const Dialog& lowest) {
  const i32 width = std::min(runtime.layout.side_width, canvas.width);
  // A placed layout has no side column to darken.
  if (runtime.layout.placed || width <= 0) return;
  Surface column{static_cast<u32>(width), static_cast<u32>(canvas.height), {}};
  column.pixels.resize(std::size_t{column.width} * column.height * 3);
  // The column is composed once more, apart from the canvas, to have colours that can be shaded.
  compose_column_and_bars(runtime, column);
  ui::frontend_renderer::shade_panel_below(column, {0, 0, width - 1, canvas.height - 1}, lowest.palette,
                                           lowest.resources.shade);
  for (i32 y = 0; y < canvas.height; ++y) {
    for (i32 x = 0; x < width; ++x) {
      u8* pixel = &canvas.pixels[static_cast<std::size_t>(y * canvas.width + x) * channels];
      // Pixels that a dialog has taken stay as they are, so the shade only fills the gaps. This is
      // why the dialogs are drawn first.
      if (pixel[3]) continue;
      std::copy_n(&column.pixels[static_cast<std::size_t>(y * width + x) * 3], 3, pixel);
      pixel[3] = 255;
    }
  }
}

void draw_open_dialogs(Runtime& runtime, const Canvas& canvas) {
  const auto& open = dialogs::open_dialogs();
  const auto column = std::ranges::find_if(open, &Dialog::in_column);
  const f64 scale = match_dialog_scale(runtime);
  // In a placed layout only the top dialog is drawn, and none of the steps below apply.
  if (runtime.layout.placed) return draw_layer(runtime, canvas, DialogsDrawn::top, scale);
  const f64 column_scale = column == open.end() ? scale : match_dialog_scale(runtime, *column);
  // One shared layer has one scale and no sharper panel in between, so the column goes apart if
  // its scale differs or the high-resolution painter is there.
  if (column != open.end() && (column_scale != scale || match_hud_painter(runtime))) {
    draw_column_apart(runtime, canvas, column_scale);
  } else {
    draw_layer(runtime, canvas, DialogsDrawn::all, scale);
  }
  if (match_menu_shown(runtime) && !open.empty() && (open.front().flags & dialogs::flag::shades_below)) {
    darken_side_column(runtime, canvas, open.front());
  }
  if (match_question_open(runtime) && !open.empty() && open.size() == runtime.menus.get()->end) {
    // Comes last, as it goes over the enlarged picture of the same dialog. It is the top one, so
    // nothing shades it.
    draw_in_high_resolution(runtime, canvas, open.back(), nullptr);
  }
}

// Messages, questions, notices and the help have the canvas's own pixels. Panels are as large as the rest of the
// interface.
bool only_messages_open() {
  // Stays false if only column dialogs are open, or none: then the normal scale applies.
  bool any = false;
  for (const Dialog& dialog : dialogs::open_dialogs()) {
    if (dialog.in_column) continue;
    if (!is_message(dialog)) return false;
    any = true;
  }
  return any;
}

}  // namespace

// A phone shows the top one alone, as large as it gets.
f64 match_dialog_scale(const Runtime& runtime, const Dialog& dialog) {
  const auto& layout = runtime.layout;
  const bool column = dialog.in_column && !layout.placed && layout.side_scale > 0;
  // A dialog in the side column follows the column's scale but never exceeds the general one. The
  // rest share the scale worked out below.
  return column ? std::min(layout.side_scale, layout.scale) : match_dialog_scale(runtime);
}

f64 match_dialog_scale(const Runtime& runtime) {
  const auto& layout = runtime.layout;
  if (!layout.placed && only_messages_open()) return 1;
  const auto room = room_of_match_dialogs(layout);
  f64 scale = layout.placed ? 1.5 * layout.density : layout.scale;
  // Only ever makes the scale smaller. A dialog of 640 by 480 at scale 2 in a room of 1000 by 900
  // would be 1280 wide, so the scale falls to 1000 / 641, about 1.56.
  const auto fit = [&](i32 width, i32 height) {
    if (width * scale <= room.width && height * scale <= room.height) return;
    // The layer may be a pixel shorter than the window.
    scale = std::min({scale, std::max(room.width, 1) / (width + 1.0), std::max(room.height, 1) / (height + 1.0)});
  };
  const auto& open = dialogs::open_dialogs();
  for (const Dialog& dialog : open) {
    // A placed layout measures only the top dialog, as no other is drawn. Elsewhere every dialog
    // outside the column must fit, and the largest decides for all.
    if (layout.placed ? &dialog == &open.back() : !dialog.in_column)
      fit(dialog.root().common.width, dialog.root().common.height);
  }
  // Without a dialog the scale is still asked for, and 640 by 480 stands in for its size.
  if (layout.placed && open.empty()) fit(640, 480);
  return scale;
}

Rect room_of_match_dialogs(const ui::display_layout::MatchLayout& layout) {
  const Rect canvas{0, 0, layout.canvas_width, layout.canvas_height};
  if (!layout.placed) return canvas;
  // At density 2 the margin is 16 pixels on each side, inside the insets. A tiny canvas can make
  // the room negative, which `match_dialog_scale` raises to 1.
  const i32 margin = trunc_i32(8 * layout.density);
  return {layout.insets.left + margin, layout.insets.top + margin,
          canvas.width - layout.insets.left - layout.insets.right - 2 * margin,
          canvas.height - layout.insets.top - layout.insets.bottom - 2 * margin};
}

bool draw_match_dialogs(Runtime& runtime, i32 width, i32 height, std::vector<u8>& pixels) {
  // False means that there is nothing to lay over the match, and `pixels` hasn't been touched.
  if (width <= 0 || height <= 0) return false;
  // The outcome title goes before everything else: no dialog or pause title is drawn with it.
  if (outcome_title_shown(runtime)) {
    draw_outcome_title(runtime, width, height, pixels);
    return true;
  }
  const bool paused = pause_title_shown(runtime) && !ring_or_sheet_open(runtime);  // which the title would hide
  if (dialogs::dialog_top()) {
    draw_open_dialogs(runtime, {width, height, pixels});
  } else if (paused) {
    // No dialog has filled the buffer, so it is made fully transparent before the title goes on
    // it. Old pixels would show otherwise.
    pixels.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height) * channels, 0);
  } else {
    return false;
  }
  if (paused) draw_pause_title(runtime, width, height, pixels);
  return true;
}

}  // namespace zq::app
