// Headings of the screens. The engine writes those of high resolution itself, so these need its typeface.
#include <ft2build.h>
#include FT_FREETYPE_H

#include <memory>
#include <stdexcept>
#include <string_view>

#include "base/utf8.h"
#include "paint/titles.h"

namespace fixture {
namespace {

constexpr int screen_width = 640, screen_size = 26, dialog_size = 21;

// The two handles are different pointer types, so the overload picks the right call for each.
struct Close {
  void operator()(FT_Library library) const { FT_Done_FreeType(library); }
  void operator()(FT_Face face) const { FT_Done_Face(face); }
};
template <class Handle>
using Held = std::unique_ptr<std::remove_pointer_t<Handle>, Close>;

// FreeType counts bitmap_top upwards from the baseline, hence the minus. Rows lie `pitch` bytes
// apart, which can be more than the width.
void lay_letter(Canvas& canvas, const FT_GlyphSlot glyph, int pen, int baseline) {
  const FT_Bitmap& picture = glyph->bitmap;
  for (int y = 0; y < static_cast<int>(picture.rows); ++y)
    for (int x = 0; x < static_cast<int>(picture.width); ++x)
      canvas.lay(pen + glyph->bitmap_left + x, baseline - glyph->bitmap_top + y, rgb(0xF6F3EA),
                 static_cast<float>(picture.buffer[y * picture.pitch + x]) / 255);
}

// Answers its width. `canvas` may be null.
int draw(Canvas* canvas, int left, int top, const std::string& text, int size) {
  FT_Library library = nullptr;
  FT_Face face = nullptr;
  if (FT_Init_FreeType(&library)) throw std::runtime_error("the library for typefaces does not start");
  const Held<FT_Library> library_held(library);
  if (FT_New_Face(library, FIXTURE_HEADING_FONT, 0, &face)) throw std::runtime_error("no typeface for headings");
  // Declared after the library's holder, so it is destroyed before it: a face must be closed while
  // its library still lives.
  const Held<FT_Face> face_held(face);
  FT_Set_Pixel_Sizes(face, 0, static_cast<FT_UInt>(size));

  if (FT_Load_Char(face, 'H', FT_LOAD_RENDER)) throw std::runtime_error("the typeface for headings has no letters");
  // The top of an H sets the baseline, so `top` means the top of capitals. It has to be read here,
  // because the next FT_Load_Char overwrites the glyph slot.
  const int baseline = top + face->glyph->bitmap_top;
  // In 64ths of a pixel. Dividing only where a whole pixel is needed keeps fractions from being
  // lost letter by letter.
  FT_Pos pen = 0;
  for (std::string_view rest = text; const auto letter = zq::base::take_utf8(rest);) {
    if (FT_Load_Char(face, *letter, FT_LOAD_RENDER)) throw std::runtime_error("no letter for the heading " + text);
    if (canvas) lay_letter(*canvas, face->glyph, left + static_cast<int>(pen / 64), baseline);
    pen += face->glyph->advance.x;
  }
  return static_cast<int>(pen / 64);
}

}  // namespace

void add_heading(Canvas& canvas, int left, int top, const std::string& text) {
  draw(&canvas, left, top, text, canvas.width == screen_width ? screen_size : dialog_size);
}

// The inner call has no canvas and only measures. A width of 51 around a middle of 100 starts at
// 75, since the half is rounded down.
void centred_heading(Canvas& canvas, int middle, int top, const std::string& text, int size) {
  draw(&canvas, middle - draw(nullptr, 0, 0, text, size) / 2, top, text, size);
}

}  // namespace fixture
