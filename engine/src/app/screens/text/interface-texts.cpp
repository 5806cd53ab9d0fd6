/*
 * Notes the texts that are drawn on a small picture, each with the colours of its box before and
 * after, so that they can be found there and written again later. Starting a record empties the
 * list and decides whether anything is noted. Each text is then observed twice, before and after
 * it is drawn, and the second call completes the entry that the first one added. Underlining,
 * moving, covering and recolouring amend these entries, which must keep matching the picture
 * colour for colour.
 */
#include "app/screens/text/interface-texts.h"

#include <algorithm>

#include "app/core/runtime/runtime.h"
#include "app/screens/text/game-text.h"

namespace zq::app {
namespace {

using present::TextCanvas;
using present::TextLayers;
using ui::frontend_renderer::source_rect;

// The limits for one record. Each place of a box is kept twice, before and after, at three bytes a
// colour. A box of 640 by 480 thus takes 1,843,200 bytes, and 18 of them fit.
constexpr std::size_t most_texts = 1024, most_bytes = 32u << 20, bytes_per_pixel = 6;

// An indexed canvas has one byte to a place, which picks a palette entry of four bytes, of which
// three are read. Index 5 reads bytes 20 to 22, and an entry beyond the palette's end gives the
// default colour.
Rgb colour_at(const TextCanvas& canvas, i32 x, i32 y) {
  const u8* at = canvas.pixels + y * canvas.pitch + std::ptrdiff_t{x} * (canvas.indexed ? 1 : 3);
  if (!canvas.indexed) return {at[0], at[1], at[2]};
  const std::size_t entry = std::size_t{*at} * 4;
  if (entry + 3 > canvas.palette.size()) return {};
  return {canvas.palette[entry], canvas.palette[entry + 1], canvas.palette[entry + 2]};
}

// Row by row from the top left, the order that every index into a box relies on.
std::vector<Rgb> read(const TextCanvas& canvas, const SourceRect& box) {
  std::vector<Rgb> colours;
  colours.reserve(static_cast<std::size_t>(box.width) * static_cast<std::size_t>(box.height));
  for (i32 y = box.y; y < box.y + box.height; ++y) {
    for (i32 x = box.x; x < box.x + box.width; ++x) colours.push_back(colour_at(canvas, x, y));
  }
  return colours;
}

}  // namespace

void begin_interface_text_frame(Runtime& runtime) {
  const Screen screen = runtime.state.screen;
  InterfaceTexts& texts = record_interface_texts(runtime);
  // Must follow the call above, which sets the flag anew from the typography alone. Loading and
  // the match itself are then left out.
  texts.recording = texts.recording && screen != Screen::loading && screen != Screen::match;
}

InterfaceTexts& record_interface_texts(Runtime& runtime) {
  InterfaceTexts& texts = runtime.interface_texts.make();
  texts.paints.clear();
  texts.bytes = 0;
  texts.recording = modern_interface_typography(runtime);
  return texts;
}

// The call after drawing completes the last entry only if pen, baseline and text agree. A text
// that was turned away before drawing, for being out of sight or over the limits, thus doesn't put
// its colours into another's entry.
void observe_interface_text(InterfaceTexts& texts, const TextCanvas& canvas, const TextLayers& layers, i32 x, i32 y,
                            Rgb colour, bool before) {
  if (!texts.recording || texts.composing || layers.text.empty()) return;
  if (!before) {
    if (texts.paints.empty()) return;
    InterfaceTextPaint& last = texts.paints.back();
    if (!last.complete() && last.pen_x == x && last.baseline == y && last.text == layers.text) {
      last.painted = read(canvas, last.box);
    }
    return;
  }
  const SourceRect clip = source_rect(canvas.clip);
  // Only the part within the clip is noted, so a text cut off at the edge has a box smaller than
  // its layers.
  const SourceRect box = intersection({x - layers.origin_x, y - layers.ascent, layers.width, layers.height}, clip);
  if (box.empty() || texts.paints.size() >= most_texts) return;
  const std::size_t bytes =
      static_cast<std::size_t>(box.width) * static_cast<std::size_t>(box.height) * bytes_per_pixel;
  // The sum never passes the limit, since it grows only after this test, so the subtraction can't
  // wrap below zero.
  if (bytes > most_bytes - texts.bytes) return;
  texts.bytes += bytes;
  // The style is settled now, as the common settings may be different when the text is written
  // again.
  present::TextStyle style = layers.style ? *layers.style : present::game_text_settings().style;
  style.background = style.background && layers.allow_background;
  texts.paints.push_back({.text = layers.text,
                          .face = layers.face,
                          .style = style,
                          .scale = layers.scale,
                          .size_percent = layers.size_percent,
                          .pen_x = x,
                          .baseline = y,
                          .anchor = layers.anchor,
                          .box = box,
                          .clip = clip,
                          .colour = colour,
                          .canvas = canvas.pixels,
                          .backdrop = read(canvas, box),
                          .painted = {},
                          .covers = {},
                          .underline = {}});
}

// Needs the last text to be complete, on this same canvas, and to hold both ends of the line in
// its box.
void underline_interface_text(InterfaceTexts& texts, const TextCanvas& canvas, const Rect32& line, std::size_t letter) {
  if (!texts.recording || texts.composing || texts.paints.empty()) return;
  InterfaceTextPaint& last = texts.paints.back();
  if (!last.complete() || last.canvas != canvas.pixels || letter >= last.text.size() ||
      !last.box.contains(line.left, line.top) || !last.box.contains(line.right, line.bottom)) {
    return;
  }
  last.underline = {letter, line.left - last.box.x, line.top - last.box.y};
  // The line has changed the picture within the box. Without a second reading its places would no
  // longer match and would pass for something drawn over the text.
  last.painted = read(canvas, last.box);
}

// For texts whose picture was put elsewhere. All that is in picture coordinates moves along, while
// colours and underline are relative to the box and stay.
void move_interface_text(InterfaceTexts& texts, std::size_t first, i32 dx, i32 dy) {
  for (std::size_t i = first; i < texts.paints.size(); ++i) {
    InterfaceTextPaint& paint = texts.paints[i];
    paint.pen_x += dx, paint.box.x += dx, paint.clip.x += dx;
    paint.baseline += dy, paint.box.y += dy, paint.clip.y += dy;
    if (paint.anchor) paint.anchor->anchor_x += dx, paint.anchor->pen_x += dx;
    for (SourceRect& cover : paint.covers) cover.x += dx, cover.y += dy;
    // The pixels are now on another picture. transform_interface_text then takes any canvas that
    // isn't indexed for the right one.
    paint.canvas = nullptr;
  }
}

// The end is exclusive and may exceed the list. With 5 texts and an end of 3, only texts 0 to 2
// are covered, and only where the area meets their boxes.
void cover_interface_text(InterfaceTexts& texts, std::size_t end, const Rect32& area) {
  for (std::size_t i = 0; i < std::min(end, texts.paints.size()); ++i) {
    const SourceRect cover = intersection(texts.paints[i].box, source_rect(area));
    if (!cover.empty()) texts.paints[i].covers.push_back(cover);
  }
}

// The backdrop and painted colours go through the same function as the picture, so that the text
// can still be recognised and taken out.
void transform_interface_text(InterfaceTexts& texts, const TextCanvas& canvas, const Rect32& rect, void* user,
                              present::GameTextHooks::RecolourFunction recolour) {
  if (!texts.recording || texts.composing || !recolour) return;
  for (InterfaceTextPaint& paint : texts.paints) {
    const bool here = paint.canvas == canvas.pixels || (!paint.canvas && !canvas.indexed);
    const SourceRect area = intersection(paint.box, source_rect(rect));
    if (!here || !paint.complete() || area.empty()) continue;
    const i32 middle_x = paint.box.x + paint.box.width / 2, middle_y = paint.box.y + paint.box.height / 2;
    // A text has a single colour to be written in, so the middle of its box decides. For a box
    // from row 10 with a height of 20 that is row 20, and an area that ends above it leaves the
    // colour alone.
    if (area.contains(middle_x, middle_y)) paint.colour = recolour(user, paint.colour);  // rows of lists overlap
    for (i32 y = area.y - paint.box.y; y < area.y - paint.box.y + area.height; ++y) {
      for (i32 x = area.x - paint.box.x; x < area.x - paint.box.x + area.width; ++x) {
        const auto at = static_cast<std::size_t>(y * paint.box.width + x);
        paint.backdrop[at] = recolour(user, paint.backdrop[at]);
        paint.painted[at] = recolour(user, paint.painted[at]);
      }
    }
  }
}

}  // namespace zq::app
