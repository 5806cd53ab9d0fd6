// Fnt: bitmap fonts, from FNT files or from the frames of a GAF file, and text drawn with them.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace zq {
class AssetStore;
}

namespace zq::formats::fnt {

struct Glyph {
  u16 width = 0, height = 0;       // the width is also the advance
  i16 x_offset = 0, y_offset = 0;  // 0 in FNT files
  std::vector<u8> colours, ink;    // width x height each; FNT files: colour 255; ink 1 or 0
};

struct Font {
  i8 row_lift = 0;
  u16 height = 0;  // FNT: of every glyph; GAF: of capital I
  std::array<std::optional<Glyph>, 256> glyphs;
};

struct IndexedSurface {
  i32 width = 0, height = 0, pitch = 0;
  std::span<u8> indices, coverage;  // coverage may be empty
};

template <class T>
using Result = base::bytes::Decoded<T>;

Result<Font> parse_fnt(std::span<const u8> file);
Result<Font> parse_gaf(std::span<const u8> file);
Result<Font> load_fnt(const AssetStore& store, std::string_view path);
Result<Font> load_gaf(const AssetStore& store, std::string_view path);
// Looks in the language's own font folder first; `language` may be empty.
Result<Font> load_named_fnt(const AssetStore& store, std::string_view name, std::string_view language);

u16 line_height(const Font& font);  // of capital I, else of the font, and 2 rows between the lines
int row_lift(const Font& font);

// Only bytes above 31 with a glyph count, here and in `raster_text`.
u32 measure_text(const Font& font, std::string_view text);

// Answers where the pen stands after the text. Throws std::runtime_error for planes smaller than the surface says.
i32 raster_text(const IndexedSurface& target, const Font& font, std::string_view text, i32 x, i32 y);

}  // namespace zq::formats::fnt
