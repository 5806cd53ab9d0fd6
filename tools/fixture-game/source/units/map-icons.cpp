// Icons of units on the great map: shapes that take the player's colour.
#include "files/picture-files.h"
#include "game-files.h"

namespace fixture {
namespace {

// Draws each icon from a function that gives the distance of a point to the edge of a shape, below
// zero inside it. `icon` asks it once for each pixel and writes one of three palette entries, and
// `add_map_icons` packs the results under their names.
constexpr int side = 14;
// Entries that the program replaces: the player's colour, nothing, and the rim of what is selected.
constexpr std::uint8_t colour = 0, clear = 9, rim = 89;

template <class Shape>
Bytes icon(const Shape& shape) {
  Sprite out{side, side, 0, 0, Bytes(side * side, clear)};
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      // Measures at the middle of the pixel, so a shape centred on 7 comes out even on both sides
      // of the 14 pixels.
      const float distance = shape(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
      std::uint8_t& pixel = out.pixels[static_cast<std::size_t>(y * side + x)];
      // For the disc of radius 4.6, pixel (11, 7) lies just inside and gets the colour, (12, 7) is
      // about 0.9 outside and becomes rim, and (13, 7) stays clear.
      if (distance < 0) {
        pixel = colour;
      } else if (distance < 1) {
        pixel = rim;
      }
    }
  return pcx_file(out);
}

}  // namespace

void add_map_icons(Game& game) {
  auto add = [&game](const std::string& name, const auto& shape) {
    game.packed["icon/" + name + ".pcx"] = icon(shape);
  };
  add("commander", Polygon{{{7, 1},
                            {8.8f, 5},
                            {13, 5.4f},
                            {9.8f, 8.4f},
                            {10.8f, 12.8f},
                            {7, 10.4f},
                            {3.2f, 12.8f},
                            {4.2f, 8.4f},
                            {1, 5.4f},
                            {5.2f, 5}}});
  add("aircraftcombat", Polygon{{{7, 1.5f}, {12.5f, 11.5f}, {7, 8.5f}, {1.5f, 11.5f}}});
  add("aircons", Polygon{{{7, 2}, {12.5f, 8}, {9, 8}, {9, 12}, {5, 12}, {5, 8}, {1.5f, 8}}});
  // The smaller of two distances joins the two bars into one cross, with no rim where they meet.
  add("cons", [](float x, float y) {
    return std::min(Box{5.4f, 1.5f, 8.6f, 12.5f}(x, y), Box{1.5f, 5.4f, 12.5f, 8.6f}(x, y));
  });
  add("mobilecombat", Disc{7, 7, 4.6f});
  add("factory", Polygon{{{1.5f, 12}, {1.5f, 5}, {5, 7.5f}, {5, 5}, {8.5f, 7.5f}, {8.5f, 2}, {12.5f, 2}, {12.5f, 12}}});
  add("building", Box{2.5f, 2.5f, 11.5f, 11.5f});
  add("unknown", Ring{7, 7, 3.6f, 1.2f});
  add("none", Disc{7, 7, 1.6f});
}

}  // namespace fixture
