/*
 * Decodes two font formats into one table of 256 optional glyphs, indexed by character code, and
 * measures and draws text with it. Both parsers give a glyph a plane of colours and a plane of
 * ink, so drawing needn't know which format a font came from. Measuring and drawing look glyphs up
 * in the same way and so skip the same bytes. Drawing checks the destination's planes once, then
 * clips each glyph to the surface, so text may begin or end outside it.
 */
#include "formats/fnt.h"

#include <algorithm>
#include <limits>
#include <stdexcept>

#include "base/little-endian.h"
#include "formats/pictures/gaf.h"

namespace zq::formats::fnt {
namespace {

using base::FileView;
using base::bytes::DecodeCode;
using base::bytes::DecodeError;

constexpr u32 header_bytes = 4;
constexpr u8 ink_colour = 255, first_printable = 32, space = ' ', capital_i = 'I';
constexpr u64 max_gaf_bytes = 4 << 20;
constexpr u32 max_gaf_side = 128;

// One bit a pixel, from the highest down, running on from row to row.
std::optional<DecodeError> read_glyph(const FileView& file, u32 at, u16 height, Glyph& glyph) {
  if (!file.has(at, 1)) return DecodeError{DecodeCode::out_of_range, at, "FNT glyph lies outside the file"};
  glyph.width = file.byte(at);
  glyph.height = height;
  const u32 pixels = u32{glyph.width} * height;
  // Rounded up to whole bytes: 12 pixels take 2. The byte at `at` is the width, so the bits begin
  // one further on.
  if (!file.has(at + 1, (pixels + 7) / 8))
    return DecodeError{DecodeCode::truncated, at, "FNT glyph lies outside the file"};
  glyph.colours.assign(pixels, ink_colour);
  glyph.ink.resize(pixels);
  // Pixel 10 is in the second byte of bits, shifted down by 7 - 2 = 5.
  for (u32 i = 0; i < pixels; ++i) glyph.ink[i] = file.byte(at + 1 + i / 8) >> (7 - i % 8) & 1;
  return {};
}

const Glyph* glyph_of(const Font& font, char character) {
  // `char` may be signed; without the cast a byte above 127 could become a negative index.
  const u8 code = static_cast<u8>(character);
  return code >= first_printable && font.glyphs[code] ? &*font.glyphs[code] : nullptr;
}

void check_planes(const IndexedSurface& target) {
  const bool sound = target.width >= 0 && target.height >= 0 && target.pitch >= target.width;
  // Signs are checked before the product, since a negative side would turn into a huge u64. `draw`
  // relies on this check and writes without one of its own.
  const u64 size = sound ? u64(target.pitch) * u64(target.height) : 0;
  if (!sound || target.indices.size() < size) throw std::runtime_error("indexed destination has inconsistent bounds");
  if (!target.coverage.empty() && target.coverage.size() < size)
    throw std::runtime_error("indexed destination coverage has inconsistent bounds");
}

void draw(const IndexedSurface& target, const Glyph& glyph, i64 left, i64 top) {
  // Clips in glyph coordinates: with `left` at -3 the first column drawn is 3. i64 keeps the sums
  // from overflowing near the ends of i32.
  const i64 first_row = std::max<i64>(0, -top), end_row = std::min<i64>(glyph.height, target.height - top);
  const i64 first = std::max<i64>(0, -left), end = std::min<i64>(glyph.width, target.width - left);
  for (i64 row = first_row; row < end_row; ++row) {
    const i64 from = row * glyph.width, to = (top + row) * target.pitch + left;
    for (i64 column = first; column < end; ++column) {
      if (!glyph.ink[from + column]) continue;
      target.indices[to + column] = glyph.colours[from + column];
      if (!target.coverage.empty()) target.coverage[to + column] = 1;
    }
  }
}

}  // namespace

Result<Font> parse_fnt(std::span<const u8> bytes) {
  const FileView file{bytes};
  if (!file.has(0, header_bytes)) return DecodeError{DecodeCode::truncated, 0, "FNT header is truncated"};
  Font font;
  font.height = file.byte(0);
  font.row_lift = static_cast<i8>(file.byte(2));
  const u32 first = file.byte(3);
  // One 16-bit offset for each code from `first` to 255: with `first` at 32 the table takes 448
  // bytes.
  if (!file.has(header_bytes, (256 - first) * 2))
    return DecodeError{DecodeCode::truncated, header_bytes, "FNT glyph table is truncated"};
  for (u32 code = first; code < 256; ++code) {
    const u32 at = file.word(header_bytes + (code - first) * 2);
    // Offset 0 means that the font has no glyph for this code.
    if (!at) continue;
    if (auto error = read_glyph(file, at, font.height, font.glyphs[code].emplace())) return *error;
  }
  return font;
}

Result<Font> parse_gaf(std::span<const u8> file) {
  if (file.size() > max_gaf_bytes)
    return DecodeError{DecodeCode::over_limit, 0, "GAF font exceeds the 4 MiB safety limit"};
  // The first pass leaves the pixels alone, so that the number of frames and their sides are
  // checked before parse_sequence and render_normal work on them.
  const auto headers = gaf::parse(file, gaf::PixelData::defer, 65'535);
  if (!headers) return DecodeError{headers.error.code, headers.error.offset, "cannot parse GAF font"};
  if (headers.value->sequences.empty()) return DecodeError{DecodeCode::malformed, 0, "GAF font contains no sequence"};
  const auto& frames = headers.value->sequences[0].frames;
  if (frames.size() > 256) return DecodeError{DecodeCode::over_limit, 0, "GAF font has more than 256 glyph frames"};
  for (const gaf::Frame& frame : frames)
    if (frame.width > max_gaf_side || frame.height > max_gaf_side)
      return DecodeError{DecodeCode::over_limit, frame.data_offset, "GAF font glyph dimensions exceed 128 pixels"};
  const auto sequence = gaf::parse_sequence(file, 0);
  if (!sequence) return DecodeError{sequence.error.code, sequence.error.offset, "cannot render a GAF font glyph"};

  Font font;
  font.height = frames.size() > capital_i ? frames[capital_i].height : 0;
  for (std::size_t code = 0; code < frames.size(); ++code) {
    auto picture = gaf::render_normal(sequence.value->frames[code]);
    if (!picture) return DecodeError{picture.error.code, picture.error.offset, "cannot render a GAF font glyph"};
    gaf::RenderedFrame& frame = *picture.value;
    // A capital's top lies on the pen's row, wherever the file puts its origin.
    const i16 y_offset = static_cast<i16>(frame.origin_y - font.height);
    font.glyphs[code] =
        Glyph{frame.width, frame.height, frame.origin_x, y_offset, std::move(frame.pixels), std::move(frame.mask)};
  }
  return font;
}

u16 line_height(const Font& font) {
  const auto& capital = font.glyphs[capital_i];
  return static_cast<u16>((capital ? capital->height : font.height) + 2);
}

int row_lift(const Font& font) { return font.row_lift; }

u32 measure_text(const Font& font, std::string_view text) {
  u64 width = 0;
  for (const char character : text)
    if (const Glyph* glyph = glyph_of(font, character)) width += glyph->width;
  return static_cast<u32>(std::min<u64>(width, std::numeric_limits<u32>::max()));
}

i32 raster_text(const IndexedSurface& target, const Font& font, std::string_view text, i32 x, i32 y) {
  check_planes(target);
  i64 pen = x;
  for (const char character : text) {
    const Glyph* glyph = glyph_of(font, character);
    if (!glyph) continue;
    const u64 size = u64{glyph->width} * glyph->height;
    // A Font can also be filled by hand, so the planes are measured before `draw` indexes them. A
    // mismatch ends the text, and the pen is answered as it stands.
    if (glyph->colours.size() != size || glyph->ink.size() != size) break;
    // A space moves the pen, but its pixels are not drawn.
    if (character != space) draw(target, *glyph, pen - glyph->x_offset, i64{y} - font.row_lift - glyph->y_offset);
    pen = std::min<i64>(pen + glyph->width, std::numeric_limits<i32>::max());
  }
  return static_cast<i32>(pen);
}

}  // namespace zq::formats::fnt
