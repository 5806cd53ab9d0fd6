/*
 * Draws and measures a line of an FNT font at a whole multiple of its size, with outline letters
 * for the runs that take them. runs_of and layers_of serve both draw_scaled_text and
 * scaled_text_width, so that the two agree on widths. Runs without layers are rasterised at size
 * one, and Ink paints a square for each inked pixel. Nothing is shortened to fit: pixels outside
 * the clip are left out, but the pen still passes over them.
 */
#include "ui/frontend-renderer/text/scaled-text.h"

#include <algorithm>
#include <cstdlib>

namespace zq::ui::frontend_renderer {
namespace {

using present::TextLayers;
using present::TextRun;
using present::world_renderer::Surface;

constexpr Rgb own_modern_colour{195, 195, 155};  // of outline fonts among letters that have colours of their own

std::vector<TextRun> runs_of(const ScaledText& line) {
  if (!needs_text_runs(line.text, true)) return {{.text = std::string{line.text}}};
  return split_game_text(line.text, fnt_font_characters(line.font), true);
}

// With most_percent at 100 a chosen size of 150 becomes 100, while 80 stays 80.
i32 percent_of(const ScaledText& line, const TextRun& run) { return std::min(run.size_percent, line.most_percent); }

std::optional<TextLayers> layers_of(const ScaledText& line, const TextRun& run) {
  if (!run.modern) return {};
  return present::modern_text(run.text, fnt_font_face(line.font), line.scale, percent_of(line, run), line.styled);
}

// What the font itself can show of a run for which there are no outline fonts.
std::string own_letters(const TextRun& run) {
  return run.modern ? present::encode_game_text(run.text, false) : run.text;
}

struct Ink {
  Surface& surface;
  std::span<const u8> palette;
  Rect32 clip;  // within the surface

  // Ends are inclusive: x 10 and side 3 cover columns 10 to 12, and a clip that begins at 11
  // leaves 11 and 12. Nothing else here keeps the write within the surface.
  void block(i32 x, i32 y, i32 side, const u8* colour) const {
    const i32 bottom = std::min(y + side - 1, clip.bottom), right = std::min(x + side - 1, clip.right);
    for (i32 row = std::max(y, clip.top); row <= bottom; ++row) {
      for (i32 column = std::max(x, clip.left); column <= right; ++column) {
        const std::size_t pixel = static_cast<std::size_t>(row) * surface.width + static_cast<std::size_t>(column);
        std::copy_n(colour, 3, &surface.pixels[pixel * 3]);
      }
    }
  }
};

// Accents rise above the pen's row and tails hang below the line.
i32 draw_own_letters(const Ink& ink, const ScaledText& line, std::string_view text, i32 x, i32 y) {
  const i32 lift = std::abs(formats::fnt::row_lift(line.font)), margin = 8;
  const i32 width = static_cast<i32>(formats::fnt::measure_text(line.font, text)) + 2 * margin;
  const i32 above = margin + lift, height = 2 * above + formats::fnt::line_height(line.font);
  thread_local std::vector<u8> indices, coverage;
  indices.assign(static_cast<std::size_t>(width) * static_cast<std::size_t>(height), 0);
  coverage.assign(indices.size(), 0);
  const i32 end = formats::fnt::raster_text({width, height, width, indices, coverage}, line.font, text, margin, above);

  const u8 one_colour[3] = {line.ink.value_or(Rgb{}).red, line.ink.value_or(Rgb{}).green,
                            line.ink.value_or(Rgb{}).blue};
  for (std::size_t i = 0; i < coverage.size(); ++i) {
    if (!coverage[i]) continue;
    // Back from the flat index to an offset from the pen: with width 40, margin 8 and above 10,
    // index 855 is column 15 - 8 = 7 and row 21 - 10 = 11. At scale 2 the square begins 14 right
    // and 22 down.
    const i32 column = static_cast<i32>(i) % width - margin, row = static_cast<i32>(i) / width - above;
    ink.block(x + column * line.scale, y + row * line.scale, line.scale,
              line.ink ? one_colour : &ink.palette[indices[i] * std::size_t{4}]);
  }
  // end still counts the margin, and in pixels of size one.
  return x + (end - margin) * line.scale;
}

}  // namespace

i32 draw_scaled_text(Surface& surface, const ScaledText& line, i32 x, i32 y, std::span<const u8> palette,
                     const Rect32& clip) {
  if (line.text.empty() || line.scale < 1) return x;
  const Ink ink{
      surface,
      palette,
      {std::max(clip.left, 0), std::max(clip.top, 0), std::min(clip.right, static_cast<i32>(surface.width) - 1),
       std::min(clip.bottom, static_cast<i32>(surface.height) - 1)}};
  const i32 baseline = fnt_font_baseline(line.font);
  const bool all_colours = present::game_text_settings().modern_interface;  // not only the game's
  for (const TextRun& run : runs_of(line)) {
    const auto layers = layers_of(line, run);
    if (!layers) {
      x = draw_own_letters(ink, line, own_letters(run), x, y);
      continue;
    }
    present::TextCanvas canvas =
        present::rgb_canvas(surface.pixels, static_cast<i32>(surface.width), static_cast<i32>(surface.height),
                            all_colours ? std::span<const u8>{} : palette);
    canvas.clip = ink.clip;
    // Letters that may grow past the font's size need a baseline that moves with them: 10 rows at
    // 150 percent give (1500 + 50) / 100 = 15, the 50 rounding to the nearest row. Otherwise they
    // stand on the font's own line, even when smaller.
    const i32 down = line.most_percent <= 100 ? baseline : (baseline * percent_of(line, run) + 50) / 100;
    present::lay_text(canvas, *layers, x, y + down * line.scale, line.ink.value_or(own_modern_colour));
    // The advance is at line.scale already, as layers_of asked for it, so it isn't multiplied as
    // that of the font's own letters is.
    x += layers->advance;
  }
  return x;
}

i32 scaled_text_width(const ScaledText& line) {
  i32 width = 0;
  for (const TextRun& run : runs_of(line)) {
    const auto layers = layers_of(line, run);
    width += layers ? layers->advance
                    : static_cast<i32>(formats::fnt::measure_text(line.font, own_letters(run))) * line.scale;
  }
  return width;
}

}  // namespace zq::ui::frontend_renderer
