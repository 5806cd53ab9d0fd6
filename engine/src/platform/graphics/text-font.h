// Text font: a line of UTF-8 text as a picture of coverage, drawn with the outline fonts beside the program.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "base/numbers.h"

namespace zq::platform::text_font {

inline constexpr i32 max_pixel_size = 256;

enum class Weight : u8 { regular, bold };

struct Style {
  i32 pixel_size = 0;  // 1 to `max_pixel_size`
  Weight weight = Weight::regular;
  bool smooth = true;      // grey edges and glyphs set by fractions of a pixel; off: one bit a pixel, set by whole ones
  i32 letter_spacing = 0;  // pixels after each glyph that moves the pen, 0 to 16
};

struct Coverage {
  i32 width = 0, height = 0;   // height = ascent + descent
  i32 ascent = 0, origin = 0;  // row of the baseline from the top, column of the pen's start from the left
  i32 advance = 0;             // of the whole line
  std::vector<u8> pixels;      // width x height
};

struct LaidGlyph {
  i32 x = 0, width = 0;  // from the pen's start; width: what the pen moves by
};

struct LineMetrics {
  i32 ascent = 0, descent = 0;  // the greatest of all faces
};

struct Faces;

// One thread at a time uses a stack. All operations answer nothing for a style out of range, for more than
// 4,096 bytes, for text that is not UTF-8, and when a face fails.
struct FontStack {
  std::shared_ptr<Faces> faces;

  static std::unique_ptr<FontStack> open(const std::filesystem::path& folder);  // null without a usable face

  std::optional<Coverage> draw(std::string_view text, const Style& style);                  // cut at 8,192 pixels
  std::optional<std::vector<LaidGlyph>> layout(std::string_view text, const Style& style);  // no invisible characters
  std::optional<LineMetrics> metrics(const Style& style);
};

std::filesystem::path bundled_font_directory();

std::optional<std::vector<char32_t>> decode_utf8(std::string_view text);
bool is_invisible(char32_t code_point);

}  // namespace zq::platform::text_font
