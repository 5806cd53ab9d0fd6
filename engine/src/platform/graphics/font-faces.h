// Font faces: the opened font files and the glyphs that were drawn with them.
#pragma once

#include <ft2build.h>
#include FT_FREETYPE_H

#include <unordered_map>

#include "platform/graphics/text-font.h"

namespace zq::platform::text_font {

struct Glyph {
  std::size_t face = 0;
  u32 index = 0;    // in its face
  i64 advance = 0;  // 65,536 to the pixel; whole pixels when not smooth
  i32 left = 0;     // column of the picture from the pen
  i32 top = 0;      // rows that it stands above the baseline
  i32 width = 0, height = 0;
  std::vector<u8> pixels;  // coverage, width x height
};

struct Faces {
  struct Face {
    FT_Face face;
    bool bold;
    bool for_small_text;  // preferred where a few unsmoothed pixels must make a letter
    i32 size = 0;         // what it is set to
  };

  Faces();
  ~Faces();
  Faces(const Faces&) = delete;
  Faces& operator=(const Faces&) = delete;

  // Nothing happens when it cannot be used.
  void add(const std::filesystem::path& file, bool bold, bool for_small_text = false);

  // Null when a face fails. The glyph stays until the next `make_room`.
  const Glyph* glyph(char32_t code_point, const Style& style);
  // How far the pen moves between two glyphs, 65,536 to the pixel.
  i64 kerning(const Glyph& left, const Glyph& right, const Style& style) const;
  void make_room();  // forgets all glyphs when they have grown too many

  std::vector<Face> faces;

 private:
  std::size_t face_for(char32_t code_point, const Style& style) const;
  bool draw(Face& face, const Style& style, Glyph& glyph);

  FT_Library library_ = nullptr;
  std::unordered_map<u32, Glyph> glyphs_;  // by code point and style
  std::size_t pixel_bytes_ = 0;
};

}  // namespace zq::platform::text_font
