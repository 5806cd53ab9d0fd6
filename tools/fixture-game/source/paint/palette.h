// The palette that everything in the game shares, and the tables that come from it.
#pragma once

#include <array>
#include <cstdint>

#include "files/bytes.h"
#include "paint/canvas.h"

namespace fixture {

struct Rgb8 {
  std::uint8_t r = 0, g = 0, b = 0;
};

inline constexpr std::uint8_t no_colour = 0;  // black, and the transparent index of all sprites

const std::array<Rgb8, 256>& palette();
Colour palette_colour(std::uint8_t index);
Colour player_colour(int player);  // 0 to 9

// The nearest entry that pictures may use.
std::uint8_t nearest_index(Colour colour);
// The entry most like `index` among those whose number modulo 16 is below `nibble`.
std::uint8_t nearest_without(std::uint8_t index, int nibble);

// A picture in palette indices, with the pixel that lies on the drawing point.
struct Sprite {
  int width = 0, height = 0, origin_x = 0, origin_y = 0;
  Bytes pixels;
  std::uint8_t at(int x, int y) const { return pixels[static_cast<std::size_t>(y * width + x)]; }
};

// `grain` is the strength of the dither that carries gradients across the steps of the palette.
Sprite to_palette(const Canvas& canvas, float grain = 0.02f);
Sprite centred(Sprite sprite);
Canvas to_canvas(const Sprite& sprite);

Bytes palette_file();
Bytes interface_palette_file();
Bytes light_table();
Bytes shade_table();
Bytes alpha_table();

}  // namespace fixture
