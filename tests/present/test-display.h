// Test display: a context with all tables over a small palette that tests can reckon with.
#pragma once

#include "present/colour-tables.h"

namespace zq::test {

// A cube of 6 x 6 x 6 colours and 40 greys.
inline Palette cube_palette() {
  // The index is 36 * red + 6 * green + blue, in steps of 51: 43 is 36 + 6 + 1 and so (51, 51,
  // 51).
  Palette palette{};
  for (std::size_t i = 0; i < 216; ++i)
    palette[i] = {static_cast<u8>(i / 36 * 51), static_cast<u8>(i / 6 % 6 * 51), static_cast<u8>(i % 6 * 51), 0};
  // The greys run from 3 to 237; 216 + 8 = 224 has the same colour as 43.
  for (std::size_t i = 0; i < 40; ++i) {
    const u8 grey = static_cast<u8>(3 + i * 6);
    palette[216 + i] = {grey, grey, grey, 0};
  }
  return palette;
}

// The bound pointer leads into this object, so it must stay in place. With two at once, the first
// to go would leave none bound.
struct TestDisplay {
  present::DisplayContext context;

  explicit TestDisplay(i32 width = 16, i32 height = 16) {
    using namespace present;
    reset_view_defaults(context);
    context.requested_width = width;
    context.requested_height = height;
    context.requested_flags = request_back_buffer | request_alpha_table | request_shade_table | request_light_table |
                              request_gray_table | request_blue_table;
    // start_display() gets nothing but the context, so size and requests have to be in it by now.
    start_display(context);
    const Palette palette = cube_palette();
    apply_palette_entries(context, palette.data(), 0, 256, context.palette);
    load_session_tables(context, palette, {});
    bind_display(&context);
  }
  ~TestDisplay() { present::bind_display(nullptr); }
};

// Rows of characters as pixels: "." is 0, a digit itself.
inline present::SurfaceBuffer picture(std::initializer_list<const char*> rows) {
  const std::string_view first = *rows.begin();
  auto buffer = present::create_surface(static_cast<i32>(first.size()), static_cast<i32>(rows.size()));
  // The count runs on over row ends, so there must be a first row and the others must be as long.
  std::size_t at = 0;
  for (std::string_view row : rows)
    for (char c : row) buffer.storage[at++] = c == '.' ? u8{0} : static_cast<u8>(c - '0');
  return buffer;
}
inline std::string text_of(const Surface& surface) {
  std::string text;
  for (i32 y = 0; y < surface.height; ++y, text += '\n')
    for (i32 x = 0; x < surface.width; ++x) {
      const u8 pixel = surface.pixels[y * surface.pitch + x];
      // Values from 10 up look alike here; tests that must tell them apart read the bytes.
      text += pixel == 0 ? '.' : pixel < 10 ? static_cast<char>('0' + pixel) : '#';
    }
  return text;
}

}  // namespace zq::test
