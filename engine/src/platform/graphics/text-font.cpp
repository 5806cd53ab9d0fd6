/*
 * Sets one line of text with the glyphs of the opened faces, and either measures it or paints it
 * into a picture of coverage. `set_line` does the work that `layout` and `draw` share: it decodes
 * the text, moves a pen in 65,536ths of a pixel and notes where each glyph goes. `draw` then finds
 * how far the glyphs reach, makes the picture and lays them in. The placed glyphs point into the
 * store of `Faces`, so a line must be used up before the next one is set.
 */
#include "platform/graphics/text-font.h"

#include <algorithm>

#include "base/utf8.h"
#include "platform/graphics/font-faces.h"
#include "platform/processes/process.h"

namespace zq::platform::text_font {
namespace {

constexpr std::size_t max_text_bytes = 4'096;
constexpr i32 max_letter_spacing = 16, max_width = 8'192;

struct PlacedGlyph {
  const Glyph* glyph;
  i32 x, width;
};

struct Line {
  std::vector<PlacedGlyph> glyphs;
  i32 advance = 0;
};

bool in_range(const Style& style) {
  return style.pixel_size >= 1 && style.pixel_size <= max_pixel_size && style.letter_spacing >= 0 &&
         style.letter_spacing <= max_letter_spacing;
}

// Rounds to the nearest pixel, halves upwards: 1.5 pixels is 98,304, plus 32,768 makes 131,072,
// which shifts down to 2.
i32 to_pixels(i64 pen) { return static_cast<i32>((pen + 0x8000) >> 16); }

std::optional<Line> set_line(Faces& faces, std::string_view text, const Style& style) {
  if (!in_range(style) || text.size() > max_text_bytes) return {};
  const auto characters = decode_utf8(text);
  if (!characters) return {};
  // Has to happen before the first glyph is fetched: the line keeps pointers to glyphs, and making
  // room halfway would leave them dangling.
  faces.make_room();
  Line line;
  i64 pen = 0;
  const Glyph* before = nullptr;
  for (const char32_t character : *characters) {
    // Skipped characters leave `before` as it is, so the visible glyphs on both sides are still
    // kerned with each other.
    if (is_invisible(character)) continue;
    const Glyph* glyph = faces.glyph(character, style);
    if (!glyph) return {};
    if (before) pen += faces.kerning(*before, *glyph, style);
    const i32 x = to_pixels(pen);
    pen += glyph->advance;
    // The width is the difference of two rounded pen positions, so rounding errors do not add up.
    // Three glyphs of 10.4 pixels, unkerned and unspaced, start at 0, 10 and 21 and get the widths
    // 10, 11 and 10, together the 31 of the line.
    line.glyphs.push_back({glyph, x, to_pixels(pen) - x});
    // Glyphs that do not move the pen, such as combining marks, get no spacing, or they would push
    // the next letter away. The spacing after the last glyph counts in the line's advance, but not
    // in that glyph's width.
    if (glyph->advance > 0) pen += i64{style.letter_spacing} << 16;
    before = glyph;
  }
  line.advance = to_pixels(pen);
  return line;
}

// Where glyphs overlap, the greater coverage stays.
void lay(const PlacedGlyph& placed, Coverage& picture) {
  const Glyph& glyph = *placed.glyph;
  const i32 left = picture.origin + placed.x + glyph.left, top = picture.ascent - glyph.top;
  // Clips the glyph to the picture in the glyph's own columns: with `left` at -3 its first three
  // columns are skipped. The rows are clipped the same way below.
  const i32 first = std::max(0, -left), end = std::min(glyph.width, picture.width - left);
  for (i32 y = std::max(0, -top); y < std::min(glyph.height, picture.height - top); ++y) {
    const u8* from = &glyph.pixels[std::size_t(y) * glyph.width];
    u8* to = picture.pixels.data() + std::ptrdiff_t{top + y} * picture.width + left;
    for (i32 x = first; x < end; ++x) to[x] = std::max(to[x], from[x]);
  }
}

// From font units to pixels, rounded up so that no part of a row is lost: 1,900 units of 2,048 at
// size 16 are 14.8 pixels and give 15. Negative units count as 0.
i32 pixels_rounded_up(i32 units, const FT_Face face, i32 size) {
  const i32 em = face->units_per_EM;
  return (std::max(0, units) * size + em - 1) / em;
}

}  // namespace

std::unique_ptr<FontStack> FontStack::open(const std::filesystem::path& folder) {
  auto faces = std::make_shared<Faces>();
  faces->add(folder / "Latin.ttf", false);
  faces->add(folder / "Latin-Bold.ttf", true);
  faces->add(folder / "Latin-Small.ttf", false, true);
  faces->add(folder / "Latin-Small-Bold.ttf", true, true);
  faces->add(folder / "FarEast.ttf", false);  // Chinese, Japanese and Korean
  if (faces->faces.empty()) return nullptr;
  return std::make_unique<FontStack>(FontStack{std::move(faces)});
}

std::optional<LineMetrics> FontStack::metrics(const Style& style) {
  if (!in_range(style)) return {};
  LineMetrics line;
  // Goes through all faces, not those the text would use, so lines of one pixel size have the same
  // height whatever they say.
  for (const Faces::Face& face : faces->faces) {
    line.ascent = std::max(line.ascent, pixels_rounded_up(face.face->ascender, face.face, style.pixel_size));
    // FreeType gives the descender as a negative number below the baseline, hence the sign.
    line.descent = std::max(line.descent, pixels_rounded_up(-face.face->descender, face.face, style.pixel_size));
  }
  return line;
}

// Holds one entry for each visible character, so with invisible ones in the text the indices no
// longer match those of its code points.
std::optional<std::vector<LaidGlyph>> FontStack::layout(std::string_view text, const Style& style) {
  const auto line = set_line(*faces, text, style);
  if (!line) return {};
  std::vector<LaidGlyph> glyphs;
  glyphs.reserve(line->glyphs.size());
  for (const PlacedGlyph& placed : line->glyphs) glyphs.push_back({placed.x, placed.width});
  return glyphs;
}

std::optional<Coverage> FontStack::draw(std::string_view text, const Style& style) {
  const auto line = set_line(*faces, text, style);
  const auto rows = metrics(style);
  if (!line || !rows) return {};
  // Starts with the pen's own way and widens it for glyphs that stick out. If the first glyph
  // begins at -2 and the line advances 50, the picture is 52 wide and its origin is 2.
  i32 left = 0, right = line->advance;
  for (const PlacedGlyph& placed : line->glyphs) {
    const i32 begin = placed.x + placed.glyph->left;
    left = std::min(left, begin);
    right = std::max(right, begin + placed.glyph->width);
  }
  Coverage picture;
  // A cut loses columns on the right, which `lay` clips; `advance` still tells the full length.
  picture.width = std::min(right - left, max_width);
  picture.height = rows->ascent + rows->descent;
  picture.ascent = rows->ascent;
  picture.origin = -left;
  picture.advance = line->advance;
  // The new pixels are zero, which `lay` needs because it keeps the greater of old and new
  // coverage.
  picture.pixels.resize(std::size_t(picture.width) * picture.height);
  for (const PlacedGlyph& placed : line->glyphs) lay(placed, picture);
  return picture;
}

std::filesystem::path bundled_font_directory() {
  // Nameless: the fonts are looked for where the program was started.
  return program_file().value_or(std::filesystem::path{}).parent_path() / "interface-fonts";
}

std::optional<std::vector<char32_t>> decode_utf8(std::string_view text) {
  std::vector<char32_t> characters;
  // A character takes at least one byte, so the byte count is enough room.
  characters.reserve(text.size());
  while (!text.empty()) {
    // Takes the character off the front of `text`, which is what brings the loop to its end.
    const auto character = base::take_utf8(text);
    if (!character) return {};
    characters.push_back(*character);
  }
  return characters;
}

// Control characters, zero-width and direction marks, the word joiner, the byte order mark and the
// variation selectors. Tabs and line breaks are among them, so they neither draw nor move the pen.
bool is_invisible(char32_t c) {
  return c < 32 || (c >= 127 && c <= 159) || (c >= 0x200B && c <= 0x200F) || c == 0x2060 || c == 0xFEFF ||
         (c >= 0xFE00 && c <= 0xFE0F) || (c >= 0xE0100 && c <= 0xE01EF);
}

}  // namespace zq::platform::text_font
