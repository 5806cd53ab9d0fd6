/*
 * Turns a land into a picture seen at a slant, cut into tiles of which equal ones are stored once,
 * and packs the result into the bytes of a map file. paint_land samples the land at the corners of
 * the tiles and rounds what it finds to a few steps. Four such corners and a place in the ground's
 * texture make a key, and a tile is painted from its key and the lava flag alone, which is why
 * equal keys can share one. The small picture is then read back from the finished tiles.
 * terrain_file comes last and needs the painting of the same land.
 */
#include "land/terrain.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <future>
#include <map>
#include <stdexcept>
#include <unordered_map>
#include <utility>

#include "land/grounds.h"
#include "paint/noise.h"
#include "paint/palette.h"

namespace fixture {
namespace {

// What the land is like at a corner of tiles, in few steps: tiles with equal corners are equal and stored once.
struct Corner {
  std::array<std::int8_t, ground_kinds> grounds{};  // quarters
  std::int8_t light = 0;                            // steps of light_step from plain daylight
  std::int8_t level = 0;                            // above or below the water, see `water_levels`
  bool operator==(const Corner&) const = default;
};
constexpr float light_step = 0.075f;
// Finer steps would soften the changes between grounds but give more different tiles, and
// paint_land accepts no more than 65,535.
constexpr float ground_steps = 4;

// Heights above the sea level that corners may have: close where the shore runs.
constexpr std::array<float, 15> water_levels = {-90, -60, -40, -28, -19, -12, -7, -3.5f, -1, 1, 3.5f, 7, 12, 19, 28};

// Returns the index, not the height: 5 above the water is nearest to 3.5, which is index 10.
// Heights beyond either end get the end's index, and a tie goes to the lower one.
std::int8_t nearest_level(float above) {
  std::size_t best = 0;
  for (std::size_t i = 1; i < water_levels.size(); ++i)
    if (std::abs(water_levels[i] - above) < std::abs(water_levels[best] - above)) best = i;
  return static_cast<std::int8_t>(best);
}

// The battlefield is seen from ahead and above: a place appears half its height further up.
float place_seen_at(const Land& land, float x, float row) {
  float z = row;
  // Looks for the z that satisfies z = row + height / 2 by putting each answer back in. On level
  // ground of height 40 the first pass already gives row + 20. It settles where the height changes
  // by less than 2 a pixel along z, and the fixed count ends it elsewhere.
  for (int i = 0; i < 12; ++i) z = row + land.height_at(x, z) / 2;
  return z;
}

Corner corner_at(const Land& land, float x, float row) {
  const float z = place_seen_at(land, x, row);
  const float height = land.height_at(x, z), above = height - static_cast<float>(land.sea_level);
  // Corners lie on a grid, along which slow changes of the ground would run straight.
  const auto astray = [x, z](std::uint32_t seed) { return 150 * (drifts(x / 110, z / 110, 2, seed) - 0.5f); };
  Grounds g = land.grounds(x + astray(61), z + astray(62));
  const float steep = land.steepness_at(x, z);
  const float cliff = smooth(0.45f, 1.1f, steep);
  // Full up to 2 above the water, gone at 11. Places under water count as well, so the bed near
  // the shore is sandy too.
  if (land.sea_level > 0 && !land.lava) g.sand += 1.6f * land.beaches * (1 - smooth(2.0f, 11.0f, above));
  Corner out;
  const std::pair<GroundKind, float> amounts[] = {{ground_grass, g.grass},
                                                  {ground_meadow, g.meadow},
                                                  {ground_earth, g.earth},
                                                  {ground_rock, g.rock + 3 * cliff},
                                                  {ground_sand, g.sand * (1 - cliff)},
                                                  {ground_ash, g.ash},
                                                  {ground_red, g.red},
                                                  {ground_dust, g.dust},
                                                  {ground_plate, g.plate}};
  // The amounts are divided by their sum and rounded one by one, so the quarters can miss 4: three
  // equal grounds get 1 each. GroundMix divides by its own weights and does not need an exact
  // total.
  float sum = 0;
  for (const auto& [kind, amount] : amounts) sum += amount;
  for (const auto& [kind, amount] : amounts)
    out.grounds[kind] = static_cast<std::int8_t>(std::lround(ground_steps * amount / std::max(sum, 0.001f)));
  // The sun stands in the north-west.
  constexpr float reach = 20;
  // Positive where the land rises towards the south-east, so that the slope faces the sun.
  const float rise = land.height_at(x + reach, z) - land.height_at(x - reach, z) + land.height_at(x, z + reach) -
                     land.height_at(x, z - reach);
  // A rise of 20 over the 40 pixels gives 0.5 * 0.55 / 0.075, rounded to 4 steps. The limits keep
  // the brightness between 0.55 and 1.375.
  out.light = static_cast<std::int8_t>(std::clamp(std::lround(rise / (2 * reach) * 0.55f / light_step), -6L, 5L));
  // Without a sea, corners share the highest level. That keeps them clear of the shore's colours,
  // and the height no longer tells tiles apart.
  out.level = land.sea_level > 0 ? nearest_level(above) : static_cast<std::int8_t>(water_levels.size() - 1);
  return out;
}

struct TileKey {
  std::array<Corner, 4> corners;  // in reading order
  // Which part of the larger ground texture the tile shows, so that the pattern runs on from tile
  // to tile.
  std::uint8_t phase_x = 0, phase_y = 0;
  bool operator==(const TileKey&) const = default;
};
struct TileHash {
  // Mixes in everything that the comparison of keys looks at. Adding 128 makes the small signed
  // numbers non-negative before they are widened.
  std::size_t operator()(const TileKey& key) const {
    std::size_t h = key.phase_x * 8u + key.phase_y;
    auto add = [&h](int v) { h = (h ^ static_cast<std::size_t>(v + 128)) * 1099511628211u; };
    for (const Corner& c : key.corners) {
      for (const std::int8_t g : c.grounds) add(g);
      add(c.light), add(c.level);
    }
    return h;
  }
};

Colour water_colour(float depth, float wave, const Colour& bed) {
  Colour c = mix(rgb(0x3E8E96), rgb(0x1B4E72), smooth(4, 26, depth));
  c = mix(c, rgb(0x10304F), smooth(24, 70, depth));
  // The bed shows through most at the shore and is gone from a depth of 11.
  c = mix(bed, c, smooth(-1.5f, 11, depth) * 0.85f + 0.15f);
  return mix(c, rgb(0xC9EEF0), wave * (0.32f - 0.2f * smooth(5, 40, depth)));
}

Colour lava_colour(float depth, float wave) {
  // The last mix is strongest at the edge, giving a dark crust that fades out by a depth of 6.
  return mix(mix(rgb(0x7A1A08), rgb(0xF08A20), wave * 1.3f), rgb(0x2A0A06), 1 - smooth(0, 6, depth));
}

// How much of each corner reaches a place between them.
struct Shares {
  // In the same order as the corners of the key; the four add up to 1.
  std::array<float, 4> of;
  template <class Value>
  float blend(const TileKey& key, const Value& value) const {
    return of[0] * value(key.corners[0]) + of[1] * value(key.corners[1]) + of[2] * value(key.corners[2]) +
           of[3] * value(key.corners[3]);
  }
};

// The grounds that lie on a tile, mixed so that what stands out of one shows through the other.
struct GroundMix {
  const std::array<Ground, ground_kinds>& all = grounds();
  // The first `count` entries are the grounds found in at least one corner. The rest stay 0, which
  // is also a valid index, so loops must stop at `count`.
  std::array<std::size_t, ground_kinds> present{};
  std::size_t count = 0;

  explicit GroundMix(const TileKey& key) {
    for (std::size_t g = 0; g < ground_kinds; ++g)
      if (std::any_of(key.corners.begin(), key.corners.end(), [g](const Corner& c) { return c.grounds[g] > 0; }))
        present[count++] = g;
  }
  Colour at(const TileKey& key, const Shares& shares, std::size_t texel) const {
    // A ground vanishes once its strength is 1/7 behind the strongest. Between two plants it takes
    // 2/3, so grass and meadow blend widely.
    constexpr float sharpness = 7, among_plants = 1.5f;  // of the border between two grounds
    auto grows = [](std::size_t g) { return g == ground_grass || g == ground_meadow; };
    if (count == 1) return all[present[0]].colours[texel];
    std::array<float, ground_kinds> strength{};
    float top = 0;
    std::size_t first = 0;
    for (std::size_t i = 0; i < count; ++i) {
      const std::size_t g = present[i];
      const float amount = shares.blend(key, [g](const Corner& c) { return c.grounds[g]; }) / ground_steps;
      if (amount <= 0.001f) continue;
      // Indexed by place in `present`, not by kind. Below a quarter the relief counts for less, so
      // a ground fades in from nothing instead of starting with its highest bumps.
      strength[i] = amount * 1.6f + 0.55f * all[g].relief[texel] * std::min(1.0f, amount * 4);
      if (strength[i] > top) top = strength[i], first = g;
    }
    Colour c{0, 0, 0, 1};
    float sum = 0;
    for (std::size_t i = 0; i < count; ++i) {
      const float border = grows(first) && grows(present[i]) ? among_plants : sharpness;
      // The strongest ground has weight 1, so the division below has a sum of at least 1. With 1.2
      // at the top, a strength of 1.1 gets 1 - 0.1 * 7 = 0.3. Grounds skipped above are kept out
      // even where the top is weak.
      const float weight = strength[i] > 0 ? std::max(0.0f, 1 - (top - strength[i]) * border) : 0;
      const Colour& t = all[present[i]].colours[texel];
      c.r += weight * t.r, c.g += weight * t.g, c.b += weight * t.b, sum += weight;
    }
    return {c.r / sum, c.g / sum, c.b / sum, 1};
  }
};

Colour near_water(Colour c, float above, float wave, bool lava) {
  if (above < 0) return lava ? lava_colour(-above, wave) : water_colour(-above, wave, scaled(c, 0.8f));
  if (lava || above >= 4) return c;
  // Foam fades from the water's edge up to 1.1. Wet ground follows, its brightness reaching 0.8 +
  // 0.05 * 4 = 1 at a height of 4, where dry ground takes over without a step.
  return above < 1.1f ? mix(c, rgb(0xE6F4EE), 0.55f * (1 - above / 1.1f)) : scaled(c, 0.8f + 0.05f * above);
}

Sprite paint_tile(const TileKey& key, bool lava) {
  const GroundMix mixed(key);
  const std::vector<float>& rough = mixed.all[ground_earth].relief;  // the shore runs around its pebbles
  const std::vector<float>& surface = waves();
  Canvas out(tile_pixels, tile_pixels);
  for (int y = 0; y < tile_pixels; ++y)
    for (int x = 0; x < tile_pixels; ++x) {
      // Measured at the middle of the pixel, so the spacing stays even across the border of two
      // tiles.
      const float u = (static_cast<float>(x) + 0.5f) / tile_pixels, v = (static_cast<float>(y) + 0.5f) / tile_pixels;
      const Shares shares{{(1 - u) * (1 - v), u * (1 - v), (1 - u) * v, u * v}};
      const auto texel =
          static_cast<std::size_t>((key.phase_y * tile_pixels + y) * ground_side + key.phase_x * tile_pixels + x);
      const float light = 1 + light_step * shares.blend(key, [](const Corner& c) { return c.light; });
      // Levels are turned into heights before they are blended, because the steps between them are
      // uneven and a blend of indices would not be a height.
      const float above = shares.blend(key, [](const Corner& c) {
        return water_levels[static_cast<std::size_t>(c.level)];
      }) + 2.5f * (rough[texel] - 0.4f);
      // The palette has few blues: chance between two of them keeps the swell soft.
      const float glitter = above < 0 && !lava ? 1 + 0.2f * (hash(static_cast<int>(texel), 0, 81) - 0.5f) : 1;
      const Colour bed = scaled(mixed.at(key, shares, texel), light);
      out.at(x, y) = scaled(near_water(bed, above, surface[texel], lava), glitter);
    }
  return to_palette(out, 0);
}

}  // namespace

float Land::height_at(float x, float z) const {
  // Places outside the land take the height of its edge, so the callers may look beyond the
  // border.
  const float cx = std::clamp(x / cell_pixels, 0.0f, static_cast<float>(width - 1));
  const float cz = std::clamp(z / cell_pixels, 0.0f, static_cast<float>(height - 1));
  const int x0 = static_cast<int>(cx), z0 = static_cast<int>(cz), x1 = std::min(x0 + 1, width - 1),
            z1 = std::min(z0 + 1, height - 1);
  auto at = [this](int i, int j) { return static_cast<float>(heights[static_cast<std::size_t>(j * width + i)]); };
  const float u = cx - static_cast<float>(x0), v = cz - static_cast<float>(z0);
  // Blends the four cells around the place. A quarter of the way from a cell of 40 to one of 60
  // gives 45.
  return (at(x0, z0) * (1 - u) + at(x1, z0) * u) * (1 - v) + (at(x0, z1) * (1 - u) + at(x1, z1) * u) * v;
}

// In height per pixel, measured over 24 pixels in both directions, so 1 is a slope of 45 degrees.
float Land::steepness_at(float x, float z) const {
  constexpr float reach = 12;
  return std::hypot(height_at(x + reach, z) - height_at(x - reach, z),
                    height_at(x, z + reach) - height_at(x, z - reach)) /
         (2 * reach);
}

PaintedLand paint_land(const Land& land) {
  // A tile covers two cells each way, which is why both sides of a land must be even. There is one
  // more corner than tiles along each side.
  const int across = land.width / 2, down = land.height / 2;
  std::vector<Corner> corners(static_cast<std::size_t>((across + 1) * (down + 1)));
  for (int j = 0, i = 0; j <= down; ++j)
    for (int k = 0; k <= across; ++k, ++i)
      corners[static_cast<std::size_t>(i)] =
          corner_at(land, static_cast<float>(k * tile_pixels), static_cast<float>(j * tile_pixels));

  PaintedLand out;
  std::unordered_map<TileKey, std::uint16_t, TileHash> known;
  // Points to the keys inside `known`, which stay where they are when the table grows.
  std::vector<const TileKey*> keys;
  constexpr int phases = ground_side / tile_pixels;
  for (int j = 0; j < down; ++j)
    for (int k = 0; k < across; ++k) {
      auto corner = [&](int i, int l) { return corners[static_cast<std::size_t>((j + l) * (across + 1) + k + i)]; };
      const TileKey key{{corner(0, 0), corner(1, 0), corner(0, 1), corner(1, 1)},
                        static_cast<std::uint8_t>(k % phases),
                        static_cast<std::uint8_t>(j % phases)};
      // The number offered is that of the next new tile. A key seen before keeps its old number
      // and the offer is dropped.
      const auto [place, fresh] = known.emplace(key, static_cast<std::uint16_t>(keys.size()));
      if (fresh) keys.push_back(&place->first);
      out.tile_map.push_back(place->second);
    }
  // Beyond this the 16-bit numbers in the tile map would start again at 0, so the land is refused
  // before painting.
  if (keys.size() > 65535) throw std::runtime_error("a map has too many different tiles");

  // Given its full size before the threads start, so that none of them moves the memory while
  // others write to it.
  out.tiles.resize(keys.size() * tile_pixels * tile_pixels);
  constexpr std::size_t workers = 4;
  std::vector<std::future<void>> work;
  for (std::size_t worker = 0; worker < workers; ++worker)
    work.push_back(std::async(std::launch::async, [&, worker] {
      // Each worker takes every fourth tile, from its own number on, so no two write to the same
      // bytes and no lock is needed.
      for (std::size_t i = worker; i < keys.size(); i += workers) {
        const Sprite tile = paint_tile(*keys[i], land.lava);
        std::copy(tile.pixels.begin(), tile.pixels.end(),
                  out.tiles.begin() + static_cast<std::ptrdiff_t>(i * tile.pixels.size()));
      }
    }));
  // Waits for the painting before the tiles are read, and passes on an exception from a worker.
  for (auto& part : work) part.get();

  // Each pixel of the small picture is the mean of what it covers, taken every other pixel.
  Canvas small(minimap_side, minimap_side);
  for (int y = 0; y < minimap_side; ++y)
    for (int x = 0; x < minimap_side; ++x) {
      // The right edge of one pixel is the left edge of the next, so nothing is left out between
      // them. The land must measure at least 128 pixels each way, or a range could be empty and
      // the mean would divide by 0.
      const int left = x * across * tile_pixels / minimap_side, right = (x + 1) * across * tile_pixels / minimap_side;
      const int top = y * down * tile_pixels / minimap_side, bottom = (y + 1) * down * tile_pixels / minimap_side;
      Colour sum{0, 0, 0, 0};
      for (int j = top; j < bottom; j += 2)
        for (int i = left; i < right; i += 2) {
          const std::size_t tile = out.tile_map[static_cast<std::size_t>(j / tile_pixels * across + i / tile_pixels)];
          const Colour c = palette_colour(
              out.tiles[tile * 1024 + static_cast<std::size_t>(j % tile_pixels * tile_pixels + i % tile_pixels)]);
          sum.r += c.r, sum.g += c.g, sum.b += c.b, sum.a += 1;
        }
      small.at(x, y) = {sum.r / sum.a, sum.g / sum.a, sum.b / sum.a, 1};
    }
  out.minimap = to_palette(small, 0.01f).pixels;
  return out;
}

Bytes terrain_file(const Land& land, const PaintedLand& painted, const std::vector<std::string>& features,
                   const std::vector<PlacedFeature>& placed, const Bytes& metal) {
  constexpr std::uint16_t none = 0xFFFF;
  // One entry a cell. Where two features name the same first cell, the later one stays.
  std::vector<std::uint16_t> kinds(land.heights.size(), none);
  for (const PlacedFeature& feature : placed)
    kinds[static_cast<std::size_t>(feature.row * land.width + feature.column)] =
        static_cast<std::uint16_t>(feature.kind);

  ByteWriter out;
  // Room for the header, which is filled in at the end when the places of the parts are known.
  out.zeros(64);
  for (const std::uint16_t tile : painted.tile_map) out.u16(tile);
  const std::uint32_t cells = out.size();
  for (std::size_t i = 0; i < kinds.size(); ++i) {
    if (metal.empty()) {
      out.u8(land.heights[i]), out.u16(kinds[i]), out.u8(0);
    } else {
      // Eight bytes a cell, against four in the older form. The kind has one byte here, so `none`
      // becomes 0xFF and kinds must stay below 255.
      out.u8(land.heights[i]), out.u8(0), out.u8(kinds[i]), out.u8(0), out.u16(0), out.u8(metal[i]), out.u8(0);
    }
  }
  const std::uint32_t tiles = out.size();
  out.bytes(painted.tiles);
  const std::uint32_t names = out.size();
  for (std::size_t i = 0; i < features.size(); ++i) out.u32(static_cast<std::uint32_t>(i)), out.field(features[i], 128);
  const std::uint32_t minimap = out.size();
  out.u32(minimap_side), out.u32(minimap_side), out.bytes(painted.minimap);

  const std::uint32_t words[10] = {metal.empty() ? 0x2000u : 0x1020u,
                                   static_cast<std::uint32_t>(land.width),
                                   static_cast<std::uint32_t>(land.height),
                                   64,
                                   cells,
                                   tiles,
                                   static_cast<std::uint32_t>(painted.tiles.size() / 1024),
                                   static_cast<std::uint32_t>(features.size()),
                                   names,
                                   static_cast<std::uint32_t>(land.sea_level)};
  for (std::size_t i = 0; i < 10; ++i) out.set_u32(4 * i, words[i]);
  // The word that tells where the small picture begins, followed by a 1. At 14 the two fill bytes
  // 56 to 63, the last of the header.
  const std::size_t picture = metal.empty() ? 10 : 14;
  out.set_u32(4 * picture, minimap), out.set_u32(4 * picture + 4, 1);
  return std::move(out.data);
}

}  // namespace fixture
