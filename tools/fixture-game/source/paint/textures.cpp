/*
 * Paints the 32 by 32 pictures that cover the models and hands them out in two ways. Each painter
 * returns one canvas; `all` runs them once, on first use, and keeps the results by name until the
 * program ends. `texture` lends a canvas from that store, while `add_textures` turns the whole
 * store into palette frames for two sprite files. Both read the same canvases, so a change to a
 * painter shows in both.
 */
#include "paint/textures.h"

#include <map>
#include <stdexcept>

#include "game-files.h"
#include "paint/noise.h"

namespace fixture {
namespace {

constexpr int side = 32;

// Painted metal: worn a little, with seams between the plates.
Canvas plates(Colour face, int rows, std::uint32_t seed) {
  Canvas out(side, side);
  // `rows` must lie between 1 and 32: above that the height becomes 0 and the division by it below
  // fails.
  const int height = side / rows;
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      // Each row is shifted 11 pixels against the one above, and the remainder wraps it round the
      // picture's edge. With two rows, upright seams fall at x = 0 and 16 in the first and at 5
      // and 21 in the second.
      const int row = y / height, shifted = (x + row * 11) % side, column = shifted / 16;
      const float wear = clouds(static_cast<float>(x) / 5, static_cast<float>(y) / 5, 3, seed, 6) - 0.5f;
      // The hash sees only row and column, so a plate has one brightness throughout, while wear
      // changes from pixel to pixel.
      float light = 0.94f + 0.1f * hash(row, column, seed) + 0.16f * wear;
      if (y % height == 0 || shifted % 16 == 0) light *= 0.72f;
      if (y % height == 1 || shifted % 16 == 1) light *= 1.12f;
      out.at(x, y) = scaled(face, light);
    }
  return out;
}

Canvas plate(Colour face) {
  Canvas out = plates(face, 2, 7);
  for (int y = 4; y < side; y += 16)
    for (int x = 4; x < side; x += 8)
      paint(out, Disc{static_cast<float>(x), static_cast<float>(y), 0.9f}, scaled(face, 1.25f));
  return out;
}

// Dark slats between bright rails: roofs, vents and engine covers.
Canvas panel() {
  Canvas out(side, side, rgb(0x3C4856));
  for (int y = 3; y < side - 3; y += 5) {
    paint(out, Box{4, static_cast<float>(y), side - 4, static_cast<float>(y) + 2.5f}, rgb(0x161B22));
    paint(out, Box{4, static_cast<float>(y) + 2.5f, side - 4, static_cast<float>(y) + 3.5f}, rgb(0x6E8093));
  }
  paint(out, Box{0, 0, 3, side}, rgb(0x8798A8)), paint(out, Box{side - 3, 0, side, side}, rgb(0x5A6B7C));
  return out;
}

Canvas lamp(float glow) {
  Canvas out(side, side, rgb(0x2B333D));
  const Colour light = mix(rgb(0x7A4A12), rgb(0xFFE9A0), glow);
  paint(out, Disc{16, 16, 14}, scaled(light, 0.55f));
  paint(out, Disc{16, 16, 10}, light);
  paint(out, Disc{13, 12, 4}, mix(light, rgb(0xFFFFFF), 0.5f * glow));
  return out;
}

Canvas glass() {
  Canvas out(side, side);
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      // The largest x + y is 31 + 31 = 62, so t runs from 0 at the top left to 1 at the bottom
      // right; the divisor depends on `side`.
      const float t = static_cast<float>(x + y) / 62.0f;
      Colour c = mix(rgb(0x0F2C4C), rgb(0x5FB3DC), t);
      if (x + y > 20 && x + y < 27) c = mix(c, rgb(0xF0FBFF), 0.7f);
      out.at(x, y) = c;
    }
  for (int i = 0; i < side; ++i)
    for (const int edge : {0, side - 1}) out.at(i, edge) = rgb(0x1B2530), out.at(edge, i) = rgb(0x1B2530);
  return out;
}

// Cells that drink the sun.
Canvas cells() {
  Canvas out(side, side);
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      const float t = static_cast<float>(x + 2 * y) / 93.0f;
      Colour c = mix(rgb(0x16337E), rgb(0x4C93E4), t);
      if (x % 8 == 0 || y % 8 == 0) c = rgb(0xC7DAE8);
      // As this follows the grid test, it also brightens the level grid lines where they cross x =
      // 4, 12, 20 and 28.
      if (x % 8 == 4) c = scaled(c, 1.25f);
      out.at(x, y) = c;
    }
  return out;
}

// Black and yellow: where things move.
Canvas hazard() {
  Canvas out(side, side);
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) out.at(x, y) = (x + y) / 8 % 2 ? rgb(0xE0B22A) : rgb(0x20232A);
  return out;
}

Canvas team(int player) {
  const Colour base = player_colour(player);
  // Dark colours are lifted and bright ones held back, so that the folds of the cloth show on all of them.
  Canvas out(side, side);
  for (int y = 0; y < side; ++y)
    for (int x = 0; x < side; ++x) {
      const float wear = clouds(static_cast<float>(x) / 6, static_cast<float>(y) / 6, 2, 31, 5) - 0.5f;
      out.at(x, y) = scaled(base, 0.95f + 0.14f * wear);
    }
  // Light edges come first and dark ones last, so the dark ones win where they meet at the top
  // right and bottom left corners.
  paint(out, Box{0, 0, side, 2}, mix(base, rgb(0xFFFFFF), 0.45f));
  paint(out, Box{0, 0, 2, side}, mix(base, rgb(0xFFFFFF), 0.3f));
  paint(out, Box{0, side - 2, side, side}, scaled(base, 0.6f));
  paint(out, Box{side - 2, 0, side, side}, scaled(base, 0.7f));
  return out;
}

const std::map<std::string, std::vector<Canvas>>& all() {
  static const std::map<std::string, std::vector<Canvas>> pictures = [] {
    std::map<std::string, std::vector<Canvas>> out;
    out["FXPlate"] = {plate(rgb(0x8494A3))};
    out["FXRust"] = {plate(rgb(0xA2684A))};
    out["FXPanel"] = {panel()};
    // The glow rises and falls again without repeating 0.2 at the end, so the loop runs smoothly
    // back to its first frame.
    out["FXLamp"] = {lamp(0.2f), lamp(0.5f), lamp(0.9f), lamp(1), lamp(0.9f), lamp(0.5f)};
    out["FXGlass"] = {glass()};
    out["FXCells"] = {cells()};
    out["FXHazard"] = {hazard()};
    for (int player = 0; player < 10; ++player) out["32xlogos"].push_back(team(player));
    return out;
  }();
  return pictures;
}

GafSequence frames_of(const std::string& name, const std::vector<Canvas>& pictures, int duration) {
  GafSequence out;
  out.name = name;
  for (const Canvas& picture : pictures) out.frames.push_back({to_palette(picture, 0), duration, Stored::raw, {}});
  return out;
}

}  // namespace

const Canvas& texture(const std::string& name, int player) {
  const auto found = all().find(name);
  if (found == all().end()) throw std::runtime_error("there is no texture " + name);
  // `player` counts only for the team texture, where it indexes ten canvases unchecked and so must
  // be 0 to 9.
  return found->second[name == "32xlogos" ? static_cast<std::size_t>(player) : 0];
}

void add_textures(Game& game) {
  std::vector<GafSequence> models;
  // The map yields names in sorted order, which becomes the order of sequences in the file:
  // FXCells first, FXRust last.
  for (const auto& [name, pictures] : all())
    if (name != "32xlogos") models.push_back(frames_of(name, pictures, 6));
  game.sprites("textures/fxtex.gaf", models);
  game.sprites("textures/logos.gaf", {frames_of("32xlogos", all().at("32xlogos"), 1)});
}

}  // namespace fixture
