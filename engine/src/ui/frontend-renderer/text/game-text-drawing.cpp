/*
 * Cuts a line of text into runs and draws or measures each one, either with the glyphs of an FNT
 * font or with outline letters. runs_of makes the runs, modern_layers gives the outline letters of
 * one, and font_bytes the bytes for the game's font where there are no layers. Drawing, measuring
 * and finding a character's span share these three, so that their widths agree. While drawing, a
 * Painter takes the pen from run to run until one doesn't fit.
 */
#include "ui/frontend-renderer/text/game-text-drawing.h"

#include <algorithm>
#include <array>

#include "ui/frontend-renderer/text/gadget-text.h"

namespace zq::ui::frontend_renderer {
namespace {

using formats::fnt::Font;
using formats::fnt::Glyph;
using present::TextFace;
using present::TextLayers;
using present::TextRun;
using present::world_renderer::Surface;

constexpr i32 scale = 1;

// The cast keeps bytes from 0x80 up from becoming negative indices where char is signed. Bytes up
// to 31 give null even if the font has a glyph there.
const Glyph* glyph_of(const Font& font, char character) {
  const auto byte = static_cast<u8>(character);
  return byte > 31 && font.glyphs[byte] ? &*font.glyphs[byte] : nullptr;
}

// First and last row of the ink of capital H.
std::optional<std::pair<i32, i32>> capital_rows(const Font& font) {
  const Glyph* glyph = glyph_of(font, 'H');
  if (!glyph || !glyph->width) return {};
  const auto inked = [](u8 ink) { return ink != 0; };
  const auto first = std::find_if(glyph->ink.begin(), glyph->ink.end(), inked);
  if (first == glyph->ink.end()) return {};
  // base() stands one past the last inked pixel, hence the 1 taken off. In a glyph 6 wide, a last
  // inked pixel at 53 lies in row 53 / 6 = 8.
  const auto last = std::find_if(glyph->ink.rbegin(), glyph->ink.rend(), inked).base() - 1;
  return std::pair{static_cast<i32>((first - glyph->ink.begin()) / glyph->width),
                   static_cast<i32>((last - glyph->ink.begin()) / glyph->width)};
}

// The interface's fonts are pictures, in colours of their own; those of FNT files have only one.
bool made_of_pictures(const Font& font) {
  const Glyph* glyph = glyph_of(font, 'I');
  return glyph && std::any_of(glyph->colours.begin(), glyph->colours.end(), [](u8 colour) { return colour != 255; });
}

// For characters that it lacks, such a font repeats its first picture.
bool stands_in(const Font& font, u8 byte) {
  // The glyph at this byte is read without a check, so callers must first know that it exists;
  // fnt_font_characters asks `has` before it.
  const auto &glyph = font.glyphs[byte], &first = font.glyphs[0];
  return first && first->width == glyph->width && first->height == glyph->height && first->colours == glyph->colours &&
         first->ink == glyph->ink;
}

// Missions in a list begin with how they ended: a byte for which the game's fonts have a small picture, and a space.
bool begins_with_result(std::string_view text) {
  return text.size() > 1 && static_cast<u8>(text[0]) >= 0xFD && text[1] == ' ';
}

// Bytes after the first of a UTF-8 character have 10 as their top bits: of C3 A9, C3 gives 0xC0
// and A9 gives 0x80. Counting the bytes for which this is false counts characters.
bool utf8_continues(char character) { return (static_cast<u8>(character) & 0xC0) == 0x80; }

std::optional<TextLayers> modern_layers(const TextRun& run, TextFace face) {
  if (!run.modern) return {};
  return present::modern_text(run.text, face, scale, screen_text_size(run), true);
}

// The bytes that the game's font shows of a run, also when the outline fonts have failed.
std::string font_bytes(const TextRun& run) {
  return run.modern ? present::encode_game_text(run.text, false) : run.text;
}

std::vector<TextRun> runs_of(const GameTextLine& line) {
  if (!needs_text_runs(line.text, line.prefer_modern)) return {{.text = std::string{line.text}}};
  return split_game_text(line.text, fnt_font_characters(line.font), line.prefer_modern);
}

// Adds up glyph widths until the sum passes the room: with letters 6 wide and room for 13, the
// sums 6, 12 and 18 leave two letters. Characters without a glyph or width cost nothing and stay
// in.
std::string_view fitting(const Font& font, std::string_view text, i32 room) {
  i32 pen = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const Glyph* glyph = glyph_of(font, text[i]);
    if (!glyph || !glyph->width) continue;
    pen += glyph->width;
    if (pen > room) return text.substr(0, i);
  }
  return text;
}

struct Painter {
  Surface& surface;
  const GameTextLine& line;
  Rgb colour;
  std::span<const u8> palette;
  Rect32 clip;  // within the surface
  i32 y, baseline;
  TextFace face;

  // Both answer false when the line ends there.
  bool classic(std::string_view text, i32& pen) const;
  bool modern(const TextRun& run, const TextLayers& layers, i32& pen) const;

  void lay(const TextLayers& layers, i32 pen) const {
    present::TextCanvas canvas =
        present::rgb_canvas(surface.pixels, static_cast<i32>(surface.width), static_cast<i32>(surface.height), palette);
    canvas.clip = clip;
    present::lay_text(canvas, layers, pen, baseline, colour);
  }
};

bool Painter::classic(std::string_view text, i32& pen) const {
  // The clip's right column still belongs to it: with right at 99 and the pen at 90 there is room
  // for 10.
  const std::string_view shown = fitting(line.font, text, clip.right + 1 - pen);
  const i32 margin = 8;  // for accents above the line and tails below it
  const i32 width = static_cast<i32>(formats::fnt::measure_text(line.font, shown)) + 2 * margin;
  const i32 above = margin + std::abs(formats::fnt::row_lift(line.font));
  const i32 height = formats::fnt::line_height(line.font) + 2 * above + 2 * margin;
  // Kept for each thread to save allocations; assign clears what the last text left in them.
  thread_local std::vector<u8> indices, coverage;
  indices.assign(static_cast<std::size_t>(width * height), 0);
  coverage.assign(indices.size(), 0);
  const i32 end = formats::fnt::raster_text({width, height, width, indices, coverage}, line.font, shown, margin, above);

  // Starts at the scratch row that falls on the clip's top: with top 0, y 4 and above 10 that is
  // row 6, since 4 + 6 - 10 = 0. Columns work likewise with pen and margin.
  for (i32 row = std::max(0, clip.top - y + above); row < height && y + row - above <= clip.bottom; ++row) {
    for (i32 column = std::max(0, clip.left - pen + margin); column < width && pen + column - margin <= clip.right;
         ++column) {
      const auto from = static_cast<std::size_t>(row * width + column);
      // Coverage decides, not the index: 0 fills the empty scratch picture but is a palette entry
      // too.
      if (!coverage[from]) continue;
      const auto to =
          static_cast<std::size_t>(y + row - above) * surface.width + static_cast<std::size_t>(pen + column - margin);
      std::copy_n(palette.data() + indices[from] * std::size_t{4}, 3, surface.pixels.data() + to * 3);
    }
  }
  pen += end - margin;
  return shown.size() == text.size();
}

bool Painter::modern(const TextRun& run, const TextLayers& layers, i32& pen) const {
  if (pen + layers.advance - 1 <= clip.right) {
    lay(layers, pen);
    pen += layers.advance;
    return true;
  }
  const std::size_t bytes =
      present::modern_text_fit(run.text, face, scale, screen_text_size(run), clip.right + 1 - pen);
  if (bytes) {
    const TextRun start{.modern = true, .text = run.text.substr(0, bytes), .size_percent = run.size_percent};
    if (const auto fitted = modern_layers(start, face)) lay(*fitted, pen);
  }
  return false;
}

}  // namespace

// Without the text_mask hook there are no outline letters to split for. Plain ASCII needs no runs
// unless a setting asks for outline fonts, while a byte from 0x80 up has to be decoded to tell its
// character.
bool needs_text_runs(std::string_view text, bool prefer_modern) {
  if (text.empty() || !present::game_text_hooks().text_mask) return false;
  const present::GameTextSettings settings = present::game_text_settings();
  return settings.modern_interface || (prefer_modern && settings.style.modern) ||
         std::any_of(text.begin(), text.end(), [](char character) { return static_cast<u8>(character) >= 0x80; });
}

std::vector<TextRun> split_game_text(std::string_view text, const present::FontCharacters& characters,
                                     bool prefer_modern) {
  if (text.empty()) return {};
  if (!present::game_text_hooks().text_mask) return {{.text = std::string{text}}};
  // The result byte stands for a picture and must not be decoded as a letter, so it goes with its
  // space into a run of the game's font. The rest is split as a line of its own, and may be empty.
  if (begins_with_result(text)) {
    std::vector<TextRun> runs = split_game_text(text.substr(2), characters, prefer_modern);
    runs.insert(runs.begin(), {.text = std::string{text.substr(0, 2)}});
    return runs;
  }
  const present::GameTextSettings settings = present::game_text_settings();
  const std::string decoded = present::decode_game_text(text, settings.utf8);
  // One run for the whole line, its size held between 50 and 300 percent: a setting of 400 gives
  // 300.
  if (settings.modern_interface || (prefer_modern && settings.style.modern))
    return {{.modern = true, .text = decoded, .size_percent = std::clamp(settings.style.size_percent, 50, 300)}};
  return present::split_text(decoded, characters);
}

present::FontCharacters fnt_font_characters(const Font& font) {
  const auto has = [&font](u8 byte) {
    const Glyph* glyph = glyph_of(font, static_cast<char>(byte));
    return glyph && glyph->width;
  };
  if (!made_of_pictures(font)) return present::FontCharacters::fnt_font(has);
  return present::FontCharacters::gui_font([&](u8 byte) { return has(byte) && !stands_in(font, byte); });
}

i32 fnt_font_baseline(const Font& font) {
  const auto rows = capital_rows(font);
  if (!rows) return formats::fnt::line_height(font) - formats::fnt::row_lift(font) - 2;
  // The row just below the foot of H, counted from the pen: a last row of 9, no offset and a lift
  // of 2 give 9 - 0 - 2 + 1 = 8.
  return rows->second - font.glyphs['H']->y_offset - formats::fnt::row_lift(font) + 1;
}

TextFace fnt_font_face(const Font& font) {
  constexpr i32 small_capitals = 8;
  const auto rows = capital_rows(font);
  // The difference of the rows is one less than the height: ink in rows 2 to 9 gives 7 and the
  // small face, rows 2 to 10 give 8 and the bold one.
  return !rows || rows->second - rows->first < small_capitals ? TextFace::small_regular : TextFace::large_bold;
}

Rgb fnt_font_colour(const Font& font, std::span<const u8> palette) {
  const Glyph* glyph = glyph_of(font, 'H');
  std::array<u32, 256> counts{};
  for (std::size_t i = 0; glyph && i < glyph->ink.size(); ++i) counts[glyph->colours[i]] += glyph->ink[i] != 0;
  // On a tie max_element gives the lowest index; without an H that is 0.
  const auto index = static_cast<std::size_t>(std::max_element(counts.begin(), counts.end()) - counts.begin());
  return {palette[index * 4], palette[index * 4 + 1], palette[index * 4 + 2]};
}

i32 draw_fnt_game_text(Surface& surface, const GameTextLine& line, i32 x, i32 y, Rgb colour,
                       std::span<const u8> palette, const Rect32& clip) {
  // Right and bottom are inclusive. The classic path writes its pixels with no other bounds check
  // than this rectangle.
  const Rect32 inside{std::max(clip.left, 0), std::max(clip.top, 0),
                      std::min(clip.right, static_cast<i32>(surface.width) - 1),
                      std::min(clip.bottom, static_cast<i32>(surface.height) - 1)};
  if (line.text.empty()) return x;
  const TextFace face = fnt_font_face(line.font);
  const Painter painter{surface, line, colour, palette, inside, y, y + fnt_font_baseline(line.font), face};
  i32 pen = x;
  for (const TextRun& run : runs_of(line)) {
    const auto layers = modern_layers(run, face);
    // A modern run without layers goes to the classic path too. After a run that was cut the rest
    // is dropped, so that no later, narrower one follows a gap.
    if (!(layers ? painter.modern(run, *layers, pen) : painter.classic(font_bytes(run), pen))) break;
  }
  return pen;
}

i32 measure_fnt_game_text(const GameTextLine& line) {
  if (!needs_text_runs(line.text, line.prefer_modern))
    return static_cast<i32>(formats::fnt::measure_text(line.font, line.text));
  i32 width = 0;
  for (const TextRun& run : runs_of(line)) {
    const auto layers = modern_layers(run, fnt_font_face(line.font));
    width += layers ? layers->advance : static_cast<i32>(formats::fnt::measure_text(line.font, font_bytes(run)));
  }
  return width;
}

std::optional<std::pair<i32, i32>> fnt_game_text_character_span(const GameTextLine& line, std::size_t byte) {
  if (byte >= line.text.size()) return {};
  const bool split = needs_text_runs(line.text, line.prefer_modern);
  const bool utf8 = split && present::game_text_settings().utf8;
  if (utf8 && utf8_continues(line.text[byte])) return {};
  const std::string before = utf8 ? std::string{line.text.substr(0, byte)} : "";
  // Turns the byte into a character's number, as runs may hold other bytes than the line: in C3 A9
  // 61, byte 2 has one first byte before it and becomes 1.
  std::size_t index = utf8 ? static_cast<std::size_t>(
                                 std::count_if(before.begin(), before.end(), [](char c) { return !utf8_continues(c); }))
                           : byte;
  const TextFace face = fnt_font_face(line.font);
  i32 x = 0;
  for (const TextRun& run : runs_of(line)) {
    const auto layers = modern_layers(run, face);
    const std::string bytes = font_bytes(run);
    const std::size_t characters =
        run.modern ? static_cast<std::size_t>(
                         std::count_if(run.text.begin(), run.text.end(), [](char c) { return !utf8_continues(c); }))
                   : bytes.size();
    // The character lies in a later run: 7 with a run of 5 becomes 2, and x moves on by the run's
    // width.
    if (index >= characters) {
      index -= characters;
      x += layers ? layers->advance : static_cast<i32>(formats::fnt::measure_text(line.font, bytes));
      continue;
    }
    i32 start = 0, end = 0;
    if (layers) {
      const present::GameTextHooks& hooks = present::game_text_hooks();
      const auto mask = hooks.text_mask(hooks.context, run.text, face, scale, screen_text_size(run));
      if (!mask || index >= mask->character_ends.size()) return {};
      // Ends are counted from the run's start: with 5, 11 and 18, character 1 goes from 5 to 11.
      start = index ? mask->character_ends[index - 1] : 0;
      end = mask->character_ends[index];
    } else {
      const Glyph* glyph = glyph_of(line.font, bytes[index]);
      start = static_cast<i32>(formats::fnt::measure_text(line.font, std::string_view{bytes}.substr(0, index)));
      end = start + (glyph ? glyph->width : 0);
    }
    if (start < 0 || end <= start) return {};
    return std::pair{x + start, x + end};
  }
  return {};
}

}  // namespace zq::ui::frontend_renderer
