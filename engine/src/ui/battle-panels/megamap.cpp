/*
 * Does the arithmetic of the megamap: fitting the map into an area, converting points both ways,
 * shrinking the ground to palette indices, and choosing colours and range rings. `megamap_layout`
 * comes first, as both conversions work from its result. Products of sizes and positions are taken
 * in 64 bits before dividing, so that large maps don't overflow.
 */
#include "ui/battle-panels/megamap.h"

#include <algorithm>
#include <string_view>

#include "data/legacy-defs.h"
#include "platform/processes/job-pool.h"

namespace zq::ui::hud {
namespace {

struct NearestTwo {
  u8 first = 0, second = 0;
};

// Finds the two entries with the least squared distance in red, green and blue. Entries are four
// bytes apart and the fourth byte is ignored, so the palette must hold 1,024 bytes. When a new
// best turns up, the old best moves to second place. Comparisons are strict, so of equal entries
// the lower index comes first, and both answers may be the same colour.
NearestTwo nearest_two(std::span<const u8> palette, i32 red, i32 green, i32 blue) {
  i32 least = INT32_MAX, next = INT32_MAX;
  NearestTwo found;
  for (std::size_t i = 0; i < 256; ++i) {
    const i32 r = palette[i * 4] - red, g = palette[i * 4 + 1] - green, b = palette[i * 4 + 2] - blue;
    const i32 distance = r * r + g * g + b * b;
    if (distance < least) {
      next = least;
      found.second = found.first;
      least = distance;
      found.first = static_cast<u8>(i);
    } else if (distance < next) {
      next = distance;
      found.second = static_cast<u8>(i);
    }
  }
  return found;
}

// Weapon types count from 1, so type 1 is entry 0 of the definitions and 0 is skipped as no
// weapon. The widest coverage wins; without interceptors the answer is 0, which `megamap_rings`
// leaves out.
i32 coverage_of_interceptors(const World& world, const Unit& unit) {
  i32 coverage = 0;
  for (const UnitWeapon& weapon : unit.weapons) {
    if (weapon.weapon_type < 1 || weapon.weapon_type > 256 || !world.weapon_defs) continue;
    const WeaponDef& definition = world.weapon_defs[weapon.weapon_type - 1];
    if (definition.flags & weapon_flag_interceptor) coverage = std::max<i32>(coverage, definition.coverage);
  }
  return coverage;
}

}  // namespace

// Keeps the map's proportions and centres it in the spare room. A square map of 1,000 in an area
// of 400 by 300 compares 300,000 with 400,000, so the height stays 300, the width becomes 300,000
// / 1,000 = 300, and x moves right by 50. Very narrow maps still get one pixel.
MegamapLayout megamap_layout(i32 x, i32 y, i32 width, i32 height, i32 map_width, i32 map_height) {
  if (width <= 0 || height <= 0 || map_width <= 0 || map_height <= 0) return {};
  MegamapLayout layout{0, 0, width, height, map_width, map_height};
  const i64 wide = i64{map_width} * height, high = i64{width} * map_height;
  if (wide < high) {
    layout.width = std::max(1, static_cast<i32>(wide / map_height));
  } else {
    layout.height = std::max(1, static_cast<i32>(high / map_width));
  }
  layout.x = x + (width - layout.width) / 2;
  layout.y = y + (height - layout.height) / 2;
  return layout;
}

MegamapPoint megamap_point(const MegamapLayout& layout, i32 map_x, i32 map_y) {
  if (layout.map_width <= 0 || layout.map_height <= 0) return {layout.x, layout.y};
  return {layout.x + static_cast<i32>(i64{map_x} * layout.width / layout.map_width),
          layout.y + static_cast<i32>(i64{map_y} * layout.height / layout.map_height)};
}

// The bounds are checked before dividing, which also turns away a layout without a size. Both
// directions round down, so a round trip can end a pixel short: with 300 pixels for a map of
// 1,000, column 7 gives 23, and `megamap_point` takes 23 back to 6.
std::optional<MegamapPoint> megamap_map_point(const MegamapLayout& layout, i32 x, i32 y) {
  const i32 column = x - layout.x, row = y - layout.y;
  if (column < 0 || row < 0 || column >= layout.width || row >= layout.height) return {};
  return MegamapPoint{static_cast<i32>(i64{column} * layout.map_width / layout.width),
                      static_cast<i32>(i64{row} * layout.map_height / layout.height)};
}

// Each pixel of the result is the average colour of its block of the source, matched to the
// palette again. Missing sizes, a missing `pixel` or a short palette give an empty picture.
std::vector<u8> downscale_terrain(const TerrainSource& source, i32 width, i32 height, std::span<const u8> palette,
                                  bool dither, platform::job_pool::Pool* pool) {
  if (source.width <= 0 || source.height <= 0 || width <= 0 || height <= 0 || !source.pixel || palette.size() < 1'024)
    return {};
  std::vector<u8> picture(static_cast<std::size_t>(width) * static_cast<std::size_t>(height));
  // Neighbouring blocks share their edges, so no source pixel is skipped or counted twice when
  // shrinking: 10 pixels onto 4 gives edges 0, 2, 5, 7 and 10.
  const auto edge = [](i32 from, i32 place, i32 of) { return static_cast<i32>(i64{from} * place / of); };
  // A band is one row of the result and writes to that row alone, so bands can run at the same
  // time without a lock.
  platform::job_pool::run_bands(pool, static_cast<u32>(height), [&](u32 band) {
    const i32 row = static_cast<i32>(band);
    // When the picture is larger than the source, both edges can fall on the same row. Taking at
    // least one row keeps `count` from being 0 in the division below.
    const i32 top = edge(source.height, row, height), bottom = std::max(edge(source.height, row + 1, height), top + 1);
    for (i32 column = 0; column < width; ++column) {
      const i32 left = edge(source.width, column, width),
                right = std::max(edge(source.width, column + 1, width), left + 1);
      u64 sums[3] = {};
      for (i32 y = top; y < bottom; ++y) {
        for (i32 x = left; x < right; ++x) {
          const u8* colour = &palette[source.pixel(x, y) * std::size_t{4}];
          for (std::size_t channel = 0; channel < 3; ++channel) sums[channel] += colour[channel];
        }
      }
      const u64 count = static_cast<u64>(bottom - top) * static_cast<u64>(right - left);
      const auto average = [&](std::size_t channel) { return static_cast<i32>(sums[channel] / count); };
      const NearestTwo nearest = nearest_two(palette, average(0), average(1), average(2));
      // Dithering lays the two nearest colours out as a chequerboard, with the second on squares
      // where row plus column is odd.
      picture[static_cast<std::size_t>(row) * static_cast<std::size_t>(width) + static_cast<std::size_t>(column)] =
          dither && (row + column) % 2 ? nearest.second : nearest.first;
    }
  });
  return picture;
}

// Metal is tested first, so the name matters only for features without any.
u8 feature_blob_color(const FeatureDef& feature) {
  constexpr u8 metal = 254, spire = 211, other = 165;
  if (feature.metal > 0) return metal;
  return std::string_view{feature.name} == "Spire" ? spire : other;
}

std::vector<MegamapRing> megamap_rings(const World& world, const Unit& unit, const UnitDef& definition,
                                       std::span<const i32, 5> least) {
  constexpr u8 sensor = 10, jammer = 12, interceptor = 15;
  // The order must match that of `least`, which is read by the same index.
  const MegamapRing rings[] = {{definition.radar_distance, sensor},
                               {definition.sonar_distance, sensor},
                               {definition.radar_distance_jam, jammer},
                               {definition.sonar_distance_jam, jammer},
                               {coverage_of_interceptors(world, unit), interceptor}};
  std::vector<MegamapRing> shown;
  // A radius of 0 means no ring, even where the least radius is 0 too.
  for (std::size_t i = 0; i < std::size(rings); ++i)
    if (rings[i].radius > 0 && rings[i].radius >= least[i]) shown.push_back(rings[i]);
  return shown;
}

}  // namespace zq::ui::hud
