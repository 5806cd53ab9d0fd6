// How the layers of a modern text meet the pixels of a picture.
#include <algorithm>
#include <unordered_map>

#include "present/keyed-picture.h"
#include "present/text/modern-text.h"

namespace zq::present {
namespace {

constexpr Rgb black{};
constexpr Rgb light_edge{43, 43, 43};  // on a ground that isn't dark
// The channels of light_edge add up to this, so by that sum the light edge is never brighter than
// its ground.
constexpr i32 light_ground = 129;      // sum of the channels

// Lays one text: row() blends pixels into the picture or collects those over the key colour as
// runs, and hand_on_runs() passes these on once all rows are done. It refers to the canvas, which
// has to outlive it.
class TextLayer {
 public:
  TextLayer(const TextCanvas& canvas, Rgb colour) : canvas_(canvas), colour_(colour) {}

  void row(const TextLayers& layers, i32 row, i32 left, i32 y) {
    const bool band = layers.background && row >= layers.first_row && row <= layers.last_row;
    // The band paints its own black ground, so the key colour doesn't matter in its rows.
    const bool keyed = !canvas_.indexed && canvas_.keyed && !band;
    const std::size_t start = static_cast<std::size_t>(row) * static_cast<std::size_t>(layers.width);
    // The clip's right edge is inclusive, hence the + 1: with the text at 90 and the clip ending
    // at 99, columns 0 to 9 remain.
    const i32 first = std::max(0, canvas_.clip.left - left),
              end = std::min(layers.width, canvas_.clip.right - left + 1);
    for (i32 column = first; column < end; ++column) {
      const std::size_t at = start + static_cast<std::size_t>(column);
      const Pixel pixel{layers.glyph[at], layers.outline[at] != 0, layers.shadow[at] != 0, band};
      if (!pixel.coverage && !band && !pixel.outline && !pixel.shadow) continue;
      const i32 x = left + column;
      const Rgb ground = read(x, y);
      // Blending with the key colour would tint the rims of letters with it. Over the key only
      // fully covered pixels are written, as they need no ground; the others are left as runs.
      if (!keyed || ground != canvas_.key)
        write(x, y, compose(ground, pixel));
      else if (pixel.coverage == 255)
        write(x, y, colour_);
      else
        leave(x, y, pixel);
    }
  }

  void hand_on_runs() const {
    if (!canvas_.run_sink) return;
    // In the order of TextWorldRun::Kind, shadow, outline, glyph, so that what lies on top comes
    // last.
    for (const auto& runs : runs_)
      for (const TextWorldRun& run : runs) canvas_.run_sink(canvas_.user_data, run);
  }

 private:
  struct Pixel {
    u8 coverage;
    bool outline, shadow, band;
  };

  // The order counts: the edge is chosen by the ground after the shadow has darkened it. A grey of
  // 80 sums to 240 and would get the light edge, but under the shadow it is 40, sum 120, and the
  // edge is black.
  Rgb compose(Rgb ground, const Pixel& pixel) const {
    if (pixel.band) ground = black;
    if (pixel.shadow) ground = blend_color(ground, black, 128);
    if (pixel.outline) ground = ground.red + ground.green + ground.blue >= light_ground ? light_edge : black;
    return pixel.coverage ? blend_color(ground, colour_, pixel.coverage) : ground;
  }

  u8* pixel(i32 x, i32 y) const {
    return canvas_.pixels + y * canvas_.pitch + std::ptrdiff_t{x} * (canvas_.indexed ? 1 : 3);
  }

  Rgb entry(std::size_t index) const {
    // An index past the end of a short palette reads as black.
    if (4 * index + 3 > canvas_.palette.size()) return black;
    const u8* colour = canvas_.palette.data() + 4 * index;
    return {colour[0], colour[1], colour[2]};
  }

  Rgb read(i32 x, i32 y) const {
    const u8* at = pixel(x, y);
    return canvas_.indexed ? entry(*at) : Rgb{at[0], at[1], at[2]};
  }

  void write(i32 x, i32 y, Rgb colour) {
    u8* at = pixel(x, y);
    if (canvas_.indexed) {
      *at = nearest(colour);
      return;
    }
    // A picture with a palette gets only colours that the palette has.
    if (!canvas_.palette.empty()) colour = entry(nearest(colour));
    at[0] = colour.red;
    at[1] = colour.green;
    at[2] = colour.blue;
  }

  u8 nearest(Rgb colour) {
    const u32 key = u32{colour.red} << 16 | u32{colour.green} << 8 | colour.blue;
    // The palette is searched once for each colour; the three channels fill separate bytes of the
    // key, so no two colours share one.
    const auto [found, is_new] = nearest_.try_emplace(key);
    if (is_new) found->second = nearest_palette_index(canvas_.palette, 4, colour);
    return found->second;
  }

  void leave(i32 x, i32 y, const Pixel& pixel) {
    if (pixel.shadow) extend(TextWorldRun::shadow, x, y, {}, 0);
    if (pixel.outline) extend(TextWorldRun::outline, x, y, {}, 0);
    if (pixel.coverage) extend(TextWorldRun::glyph, x, y, colour_, pixel.coverage);
  }

  // Joins a pixel to the last run of its kind, which works because pixels come row by row from
  // left to right. Coverages 90, 90 and 40 make a run of two and a run of one. The colour needs no
  // test: it is the same for a kind throughout one text.
  void extend(TextWorldRun::Kind kind, i32 x, i32 y, Rgb colour, u8 coverage) {
    std::vector<TextWorldRun>& runs = runs_[kind];
    if (!runs.empty() && runs.back().y == y && runs.back().x + runs.back().length == x &&
        runs.back().coverage == coverage)
      ++runs.back().length;
    else
      runs.push_back({kind, x, y, 1, colour, coverage});
  }

  const TextCanvas& canvas_;
  Rgb colour_;
  std::unordered_map<u32, u8> nearest_;  // by colour; a text has few of them
  std::array<std::vector<TextWorldRun>, 3> runs_;
};

}  // namespace

TextCanvas indexed_canvas(const Surface& surface, std::span<const u8> palette) {
  TextCanvas canvas;
  canvas.pixels = surface.pixels;
  canvas.width = surface.width;
  canvas.height = surface.height;
  canvas.pitch = surface.pitch;
  canvas.indexed = true;
  // All four edges are inclusive, so the last column is width - 1.
  canvas.clip = {std::max(surface.clip.left, 0), std::max(surface.clip.top, 0),
                 std::min(surface.clip.right, surface.width - 1), std::min(surface.clip.bottom, surface.height - 1)};
  canvas.palette = palette;
  return canvas;
}

TextCanvas rgb_canvas(std::span<u8> pixels, i32 width, i32 height, std::span<const u8> palette) {
  TextCanvas canvas;
  canvas.pixels = pixels.data();
  canvas.width = width;
  canvas.height = height;
  canvas.pitch = std::ptrdiff_t{3} * width;
  canvas.clip = {0, 0, width - 1, height - 1};
  canvas.palette = palette;
  // A span too short for the picture gets an empty clip. The sizes are raised to 0 first, since a
  // negative one would become huge as std::size_t.
  if (pixels.size() < 3 * static_cast<std::size_t>(std::max(width, 0)) * static_cast<std::size_t>(std::max(height, 0)))
    canvas.clip.right = canvas.clip.bottom = -1;
  KeyedPictureScope::apply(canvas);
  return canvas;
}

void lay_text(const TextCanvas& canvas, const TextLayers& layers, i32 x, i32 y, Rgb colour) {
  if (!canvas.pixels || layers.width <= 0 || layers.height <= 0) return;
  // A picture of indices needs at least one palette entry to choose from.
  if (canvas.indexed && canvas.palette.size() < 4) return;
  const GameTextHooks& hooks = game_text_hooks();
  // The observer hears of a text before its first pixel and again after its runs are handed on.
  // Layers that carry no text aren't reported.
  const bool observed = hooks.observe_text && !layers.text.empty();
  if (observed) hooks.observe_text(hooks.context, canvas, layers, x, y, colour, true);
  TextLayer layer{canvas, colour};
  // From the pen to the top left corner: a pen at (50, 40) with origin_x 3 and ascent 12 gives
  // (47, 28).
  const i32 left = x - layers.origin_x, top = y - layers.ascent;
  for (i32 row = std::max(0, canvas.clip.top - top); row < std::min(layers.height, canvas.clip.bottom - top + 1); ++row)
    layer.row(layers, row, left, top + row);
  layer.hand_on_runs();
  if (observed) hooks.observe_text(hooks.context, canvas, layers, x, y, colour, false);
}

}  // namespace zq::present
