/*
 * Lays out one picture in strips, places faces on it and paints it. The constructor measures the
 * solids of all models and gives each finish a worn band with rows of its own below; `map` then
 * moves a face's corners onto its strip, and `bind` paints the same strips. Both rely on `strips_`
 * and `height_` as the constructor left them, so meshes and picture must come from one sheet. Team
 * and lamp surfaces have pictures of their own and take no strip.
 */
#include "trim-sheet.h"

#include "paint/noise.h"

namespace fixture {
namespace {

constexpr int sheet_width = 256;
// The sheet repeats sideways after 256 / 6, or about 43, world units.
constexpr float texels_a_unit = 6;
constexpr int edge_rows = 16, least_rows = 24, most_rows = 256;
constexpr int gutter = 6;             // rows that no face uses, so that the smaller pictures do not mix two strips
constexpr int row_step = 8;           // strips begin on these, for the same reason
constexpr float paint_depth = 0.86f;  // the sun is brighter than the light that the colours were chosen for

bool on_sheet(const Finish& finish) { return finish.name != "team" && finish.name != "lamp"; }
std::string key_of(const Finish& finish) { return finish.name + std::to_string(finish.colour.r); }

// The middle one of a solid's three sizes: no face is wider.
float breadth(const Solid& solid) {
  const Point size = solid.size();
  std::array sizes{size.x, size.y, size.z};
  std::ranges::sort(sizes);
  return sizes[1];
}

float wear(int x, int y, int bumps, std::uint32_t seed) {
  const float scale = static_cast<float>(bumps) / sheet_width;
  return clouds(static_cast<float>(x) * scale, static_cast<float>(y) * scale, 2, seed, bumps) - 0.5f;
}

// A place on a plate of the hull.
struct OnPlate {
  int x, y, width, height;
  float id;

  // The first column is 0 from the side and the last one 1, so a seam between two plates is one
  // texel wide and not two. `from_end` does the same for rows.
  int from_side() const { return std::min(x, width - x); }
  int from_end() const { return std::min(y, height - y); }
};

// Rows of plates set off against each other, some of them halved.
OnPlate plate_at(int x, int y) {
  constexpr int width = 64, height = 32;
  // The shift wraps at the sheet's width, which holds four plates, so that a row still joins
  // itself sideways. Rows repeat after 8, which is 256 texels.
  const int row = y / height, shifted = (x + static_cast<int>(hash(row % 8, 0, 5) * width)) % sheet_width;
  const float id = hash(shifted / width, row % 8, 6);
  // Dividing by the limit stretches the ids of whole plates again: 0.44 becomes 0.8. Without it
  // none would pass the 0.86 that a vent needs.
  if (id < 0.55f) return {shifted % width, y % height, width, height, id / 0.55f};
  return {shifted % (width / 2), y % height, width / 2, height, hash(shifted * 2 / width, row % 8, 7)};
}

Texel plating(Colour paint, int x, int y) {
  const OnPlate at = plate_at(x, y);
  const int rim = std::min(at.from_side(), at.from_end());
  const float stain = wear(x, y, 16, 3);
  Texel out{{}, 0, 0.46f + 0.12f * at.id, 0.15f};
  float light = 0.93f + 0.12f * at.id + 0.14f * stain - 0.07f * (1 - smooth(0, 6, static_cast<float>(rim)));
  // True at 4 and 5 texels from a side and from an end: a dot of 2 x 2 near each corner. Vents
  // begin further in, so the two never meet.
  const bool rivet = at.from_side() / 2 == 2 && at.from_end() / 2 == 2;
  const bool vent = at.id > 0.86f && at.from_side() > 8 && at.from_end() > 9 && at.y % 4 < 2;
  if (rim == 0 || vent) light *= 0.62f, out.height = -0.9f, out.roughness = 0.8f;
  if (rivet) light *= 1.12f, out.height = 0.6f;
  out.colour = scaled(paint, light);
  return out;
}

Texel worn_edge(Colour paint) { return {mix(scaled(paint, 1.2f), rgb(0xC8CDD2), 0.14f), 0, 0.38f, 0.45f}; }

Texel louvres(int x) {
  const float slat = static_cast<float>(x % 8) / 7;
  return {mix(rgb(0x10141A), rgb(0x5C6B7B), smooth(0.25f, 0.7f, slat)), 2.2f * slat, 0.5f, 0.5f};
}

Texel solar_cells(int x, int y) {
  constexpr int cell = 32;
  if (x % cell < 2 || y % cell < 2) return {rgb(0x9FB2C2), 0.6f, 0.4f, 0.7f};
  const Colour blue = mix(rgb(0x122C6C), rgb(0x1F4FA6), hash(x / cell, y / cell, 9));
  return {x % 8 == 4 ? mix(blue, rgb(0x7FA6D8), 0.3f) : blue, 0, 0.22f, 0.35f};
}

Texel tread(int x) {
  const bool cleat = x % 16 < 9;
  return {cleat ? rgb(0x383C42) : rgb(0x191B1F), cleat ? 1.6f : 0, 0.85f, 0.1f};
}

// Diagonal stripes, each 16 texels along a row. A pair takes 32, which divides the sheet's width,
// so the stripes join where it repeats.
Texel hazard(int x, int y) {
  return {scaled((x + y) / 16 % 2 ? rgb(0xD0A01E) : rgb(0x20232A), 1 + 0.3f * wear(x, y, 32, 4)), 0, 0.65f, 0};
}

// The finishes named here bring their own colours; any other is plated in the colour of the
// finish. Treads and hazard stripes look the same on an edge as on a face.
Texel paint_of(const Finish& finish, int x, int y, bool edge) {
  const std::string& name = finish.name;
  if (name == "tread" || name == "tyre") return tread(x);
  if (name == "hazard") return hazard(x, y);
  if (name == "glass") return edge ? worn_edge(rgb(0x1B2530)) : Texel{rgb(0x16364C), 0, 0.1f, 0.6f, {}};
  if (name == "cells") return edge ? worn_edge(rgb(0x8798A8)) : solar_cells(x, y);
  if (name == "panel") return edge ? worn_edge(rgb(0x5A6B7C)) : louvres(x);
  const Colour paint = scaled(finish.colour, paint_depth);
  return edge ? worn_edge(paint) : plating(paint, x, y);
}

Texel lamp(int x, int) {
  const Colour light = scaled(rgb(0xFFD070), x % 4 == 0 ? 0.7f : 1);
  return {rgb(0x4A3A18), 0, 0.3f, 0, light};
}

}  // namespace

TrimSheet::TrimSheet(const std::vector<Model>& models) {
  const auto need = [&](const Finish& finish, float units) {
    if (!on_sheet(finish)) return;
    Strip& strip = strips_.try_emplace(key_of(finish), Strip{finish}).first->second;
    // Goes up to the next multiple of `row_step`, with a gutter on both sides: 4 units need 24 +
    // 12 = 36 rows and get 40. The limits and `edge_rows` are multiples of 8 too, which keeps
    // every `top` on one.
    const int rows = (static_cast<int>(units * texels_a_unit) + 2 * gutter + row_step) / row_step * row_step;
    strip.rows = std::max(strip.rows, std::clamp(rows, least_rows, most_rows));
  };
  // These two also make sure that there is a strip at all, which `by_row.back()` in `bind` needs.
  for (const Finish& fitting : {bare_steel, soot}) need(fitting, 4);
  for (const Model& model : models)
    for (const Piece& piece : model.pieces)
      for (const Solid& solid : piece.solids) need(solid.wall, breadth(solid)), need(solid.lid, breadth(solid));
  // Tops can be given out only when all strips have their final height. They follow the order of
  // the keys, in which `bind` walks the strips again.
  for (auto& [key, strip] : strips_) strip.top = height_, height_ += edge_rows + strip.rows;
  height_ = (height_ / sheet_width + 1) * sheet_width;
}

void TrimSheet::map(std::vector<Corner>& corners, const Finish& finish, bool edge) const {
  if (!on_sheet(finish)) {
    for (Corner& corner : corners) corner.u *= texels_a_unit / sheet_width, corner.v *= texels_a_unit / sheet_width;
    return;
  }
  // Throws for a finish that was in none of the constructor's models and is no fitting.
  const Strip& strip = strips_.at(key_of(finish));
  const auto [low, high] = std::ranges::minmax(corners, {}, &Corner::v);
  const auto rows = static_cast<float>(edge ? edge_rows : strip.rows);
  const float middle = static_cast<float>(edge ? strip.top : strip.top + edge_rows) + rows / 2;
  // A face too high for its strip is shrunk to fit between the gutters: 8 units on 40 rows get 28
  // / 8 = 3.5 texels a unit instead of 6. The 0.01 keeps a face without height from dividing by 0.
  const float scale = std::min(texels_a_unit, (rows - 2 * gutter) / std::max(high.v - low.v, 0.01f));
  for (Corner& corner : corners) {
    // A face shrinks both ways, so its pattern keeps its proportions. An edge is squeezed into its
    // narrow band in `v` alone.
    corner.u *= (edge ? texels_a_unit : scale) / sheet_width;
    corner.v = (middle + (corner.v - (low.v + high.v) / 2) * scale) / static_cast<float>(height_);
  }
}

void TrimSheet::bind(MaterialPack& pack) const {
  std::vector<const Strip*> by_row;
  for (const auto& [key, strip] : strips_) by_row.insert(by_row.end(), edge_rows + strip.rows, &strip);
  // The rows below the last strip carry on with its finish, so that each row has one.
  by_row.resize(height_, by_row.back());
  const auto texel = [&](int x, int y) {
    const Strip& strip = *by_row[y];
    // The pattern is laid so that a narrow face shows the middle of a plate, and not a seam.
    const int row = y - strip.top - edge_rows;
    // The middle row of a strip gets 256 + 16 = 272, which is 16 rows into a plate of 32. The 256
    // also keeps the number positive for `/` and `%`: the least is -16 - 128 + 272 = 128.
    return paint_of(strip.finish, x, row - strip.rows / 2 + most_rows + 16, row < 0);
  };
  // A little warmer than the paint, or the blue of the sky would make every hull look like a team's colour.
  pack.bind(shell_material, material_maps(sheet_width, height_, texel, {"orm"}))
      .set("base-color-factor", "1,0.93,0.8,1");
  // The 16 starts the picture in the middle of a plate, as on the sheet. Its 256 rows are eight
  // rows of plates, after which the plates repeat.
  const auto team = [](int x, int y) { return plating(rgb(0xD8D8D8), x, y + 16); };
  Block& cloth = pack.bind(team_material, material_maps(sheet_width, sheet_width, team));
  cloth.set("roughness", "0.5"), cloth.set("metallic", "0.1");
  Block& glow = pack.bind(lamp_material, material_maps(4, 4, lamp, {"emissive"}));
  // `map` reckons with a picture of 256 texels, and this one has 4: hence 64.
  glow.set("emissive-strength", "1.8"), glow.set("roughness", "0.3"), glow.set("uv-transform", "64,64,0,0");
}

}  // namespace fixture
