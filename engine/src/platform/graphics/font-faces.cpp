/*
 * Loads font files through FreeType and keeps drawn glyphs by character and style. `glyph` looks
 * in the store first, and on a miss chooses a face, draws, and counts the pixels. The store is
 * emptied only by `make_room`, never while a glyph is being added. At least one face must have
 * been added before a glyph is asked for.
 */
#include "platform/graphics/font-faces.h"

#include <new>

namespace zq::platform::text_font {
namespace {

constexpr std::size_t most_pixel_bytes = 16 << 20;
constexpr i32 largest_small_text = 10;
constexpr u32 pixel_bits = 16;  // fractions of a pixel, as FreeType tells advances

// 21 bits for the code point, 8 for the size, one each for weight and smoothness.
u32 key_of(char32_t code_point, const Style& style) {
  // The size is stored less one, so 1 to 256 fit the eight bits; a larger one would spill into the
  // weight. The highest code point, 0x10FFFF, just fits 21 bits.
  return static_cast<u32>(code_point) | static_cast<u32>(style.pixel_size - 1) << 21 |
         static_cast<u32>(style.weight) << 29 | static_cast<u32>(style.smooth) << 30;
}

// Adds half a pixel and cuts the fraction off: 1.5 pixels are 98304, and become 131072, which is
// 2.
i64 to_whole_pixels(i64 length) { return (length + (1 << (pixel_bits - 1))) >> pixel_bits << pixel_bits; }

void copy_pixels(const FT_Bitmap& from, Glyph& to) {
  to.width = static_cast<i32>(from.width);
  to.height = static_cast<i32>(from.rows);
  to.pixels.resize(std::size_t{from.width} * from.rows);
  u8* pixel = to.pixels.data();
  const u8* row = from.buffer;
  // Rows are `pitch` bytes apart, which can be more than the width needs. Monochrome rows hold
  // eight pixels a byte, highest bit first: pixel 10 is bit 5 of byte 1, spread to 0 or 255.
  for (u32 y = 0; y < from.rows; ++y, row += from.pitch)
    for (u32 x = 0; x < from.width; ++x)
      *pixel++ = from.pixel_mode == FT_PIXEL_MODE_MONO ? (row[x / 8] >> (7 - x % 8) & 1) * 255 : row[x];
}

}  // namespace

Faces::Faces() {
  if (FT_Init_FreeType(&library_)) throw std::bad_alloc();
}
Faces::~Faces() { FT_Done_FreeType(library_); }

void Faces::add(const std::filesystem::path& file, bool bold, bool for_small_text) {
  FT_Face face;
  if (FT_New_Face(library_, file.string().c_str(), 0, &face)) return;
  // `kerning` divides by the units per em, and characters can't be looked up without a charmap. A
  // file that can't be opened or used is passed over silently.
  if (FT_IS_SCALABLE(face) && face->units_per_EM && face->charmap)
    faces.push_back({face, bold, for_small_text});
  else
    FT_Done_Face(face);
}

void Faces::make_room() {
  if (pixel_bytes_ < most_pixel_bytes) return;
  // Ends every pointer that `glyph` has given out, so call it only when none is in use.
  glyphs_.clear();
  pixel_bytes_ = 0;
}

const Glyph* Faces::glyph(char32_t code_point, const Style& style) {
  const auto [entry, is_new] = glyphs_.try_emplace(key_of(code_point, style));
  Glyph& glyph = entry->second;
  if (!is_new) return &glyph;
  glyph.face = face_for(code_point, style);
  Face& face = faces[glyph.face];
  glyph.index = FT_Get_Char_Index(face.face, code_point);
  if (!draw(face, style, glyph)) {
    // Without this the empty entry would be returned as a finished glyph the next time.
    glyphs_.erase(entry);
    return nullptr;
  }
  pixel_bytes_ += glyph.pixels.size();
  return &glyph;
}

// Faces of the wanted weight come first. What no face has becomes the first one's sign for that.
std::size_t Faces::face_for(char32_t code_point, const Style& style) const {
  const bool wanted_bold = style.weight == Weight::bold;
  if (!style.smooth && style.pixel_size <= largest_small_text)
    for (std::size_t i = 0; i < faces.size(); ++i)
      if (faces[i].for_small_text && faces[i].bold == wanted_bold && FT_Get_Char_Index(faces[i].face, code_point))
        return i;
  for (const bool bold : {wanted_bold, !wanted_bold})
    for (std::size_t i = 0; i < faces.size(); ++i)
      if (faces[i].bold == bold && FT_Get_Char_Index(faces[i].face, code_point)) return i;
  return 0;
}

bool Faces::draw(Face& face, const Style& style, Glyph& glyph) {
  // The face remembers its last size, so FreeType is told only of a change.
  if (face.size != style.pixel_size && FT_Set_Pixel_Sizes(face.face, 0, static_cast<u32>(style.pixel_size)))
    return false;
  face.size = style.pixel_size;
  const FT_Int32 kind = style.smooth ? FT_LOAD_TARGET_LIGHT : FT_LOAD_TARGET_MONO;
  if (FT_Load_Glyph(face.face, glyph.index, FT_LOAD_RENDER | FT_LOAD_NO_BITMAP | kind)) return false;
  const FT_GlyphSlot slot = face.face->glyph;
  // The linear advance already has 16 fraction bits; the other has 6 and is shifted by 10, so 7
  // pixels go from 448 to 458752.
  glyph.advance = style.smooth ? slot->linearHoriAdvance : to_whole_pixels(i64{slot->advance.x} << (pixel_bits - 6));
  glyph.left = slot->bitmap_left;
  glyph.top = slot->bitmap_top;
  copy_pixels(slot->bitmap, glyph);
  return true;
}

i64 Faces::kerning(const Glyph& left, const Glyph& right, const Style& style) const {
  // Glyph indices mean something only within their own face, so pairs across faces get no kerning.
  if (left.face != right.face) return 0;
  const FT_Face face = faces[left.face].face;
  FT_Vector units;
  if (!FT_HAS_KERNING(face) || FT_Get_Kerning(face, left.index, right.index, FT_KERNING_UNSCALED, &units)) return 0;
  // At 20 pixels and 1000 units per em, -100 units give -131072, which is -2 pixels.
  const i64 exact = (i64{units.x} * style.pixel_size << pixel_bits) / face->units_per_EM;
  return style.smooth ? exact : to_whole_pixels(exact);
}

}  // namespace zq::platform::text_font
