/*
 * Reads the colours of a map's tiles through its palette, to tint the prepared ground cell by cell
 * and to build one picture of the whole map. `ground_hues` averages what is seen of each cell and
 * compares it with the usual hue of the dry land, or with the patch layer where `PatchFinder` can
 * tell the two layers apart. A hue here is a colour divided by its weighted brightness, so light
 * and dark shades of one colour compare as equal.
 */
#include "app/drawing/metal/map-colours.h"

#include <algorithm>
#include <cmath>

#include "app/core/clocks/loading-phase.h"
#include "base/measures.h"

namespace zq::app {
namespace {

namespace render = kry::render;
using formats::tnt::Map;
using render::Vec3;

// Null where a map names tiles that it lacks.
const u8* tile_colour(const Map& map, const MapPalette& palette, u32 x, u32 y) {
  const std::size_t place = std::size_t{y / tile_side} * map.tiles_across + x / tile_side;
  if (place >= map.tile_map.size()) return nullptr;
  // The pixels of a tile lie together, so tile n begins at n * tile_side * tile_side.
  const std::size_t at = (std::size_t{map.tile_map[place]} * tile_side + y % tile_side) * tile_side + x % tile_side;
  return at < map.tile_pixels.size() ? &palette[map.tile_pixels[at] * 4u] : nullptr;
}

Vec3 colour_of(const u8* rgb) { return {f32{1} * rgb[0], f32{1} * rgb[1], f32{1} * rgb[2]}; }

// The floor keeps `hue_of` from dividing by zero on black.
f32 brightness_of(Vec3 colour) { return std::max(0.3f * colour.x + 0.6f * colour.y + 0.1f * colour.z, 1e-3f); }
// The colour at one brightness.
Vec3 hue_of(Vec3 colour) { return colour * (1 / brightness_of(colour)); }

// The mean of what is seen of the cell, which stands half its height further up in the picture.
Vec3 seen_colour(const Map& map, const MapPalette& palette, u32 cell) {
  constexpr i32 step = 4;
  const i32 left = static_cast<i32>(cell % map.width) * plot_size - plot_size / 2;
  const i32 top = static_cast<i32>(cell / map.width) * plot_size - plot_size / 2 - i32{map.attributes[cell].height} / 2;
  Vec3 sum{};
  f32 count = 0;
  // Starting at 0 leaves out what lies above the picture. A cell without a single sample comes out
  // black.
  for (i32 y = std::max(top, 0); y < top + plot_size; y += step) {
    for (i32 x = std::max(left, 0); x < left + plot_size; x += step) {
      const u8* colour = tile_colour(map, palette, static_cast<u32>(x), static_cast<u32>(y));
      if (colour) sum += colour_of(colour), ++count;
    }
  }
  return sum * (1 / std::max(count, 1.0f));
}

Vec3 mean_of(const render::Texture& texture) {
  constexpr std::size_t texel = 4, some = 13 * texel;
  Vec3 sum{};
  f32 count = 0;
  for (std::size_t i = 0; i + texel <= texture.pixels.size(); i += some, ++count) sum += colour_of(&texture.pixels[i]);
  return sum * (1 / std::max(count, 1.0f));
}

// Tells the two layers apart by their hues.
class PatchFinder {
 public:
  // Without both layers, or with hues too much alike, `way_` stays zero and `can_tell` answers no.
  explicit PatchFinder(const GroundLayers& layers) {
    if (!layers.common || !layers.patches) return;
    common_ = hue_of(mean_of(*layers.common));
    patches_ = mean_of(*layers.patches);
    const Vec3 way = hue_of(patches_) - common_;
    constexpr f32 least_difference = 0.03f;
    // Dividing by the squared length makes the product in `share` 0 at the common hue and 1 at the
    // patches' hue.
    if (dot(way, way) > least_difference) way_ = way * (1 / dot(way, way));
  }

  bool can_tell() const { return dot(way_, way_) > 0; }
  Vec3 patches() const { return patches_; }
  f32 share(Vec3 hue) const {
    constexpr f32 none = 0.35f, all = 0.7f;
    const f32 t = std::clamp((dot(hue - common_, way_) - none) / (all - none), 0.0f, 1.0f);
    // A smooth step: a product of 0.35 or less gives 0, 0.525 gives 0.5, and 0.7 or more gives 1.
    return t * t * (3 - 2 * t);
  }

 private:
  Vec3 common_{}, patches_{}, way_{};
};

}  // namespace

std::vector<render::Vec4> ground_hues(const Map& map, const MapPalette& palette, const GroundLayers& layers) {
  constexpr f32 emphasis = 1.7f;  // the prepared ground has a hue of its own
  constexpr f32 lends_hue = 2, tells_patches = 3;
  const PatchFinder finder{layers};
  const f32 tells = finder.can_tell() ? tells_patches : lends_hue;
  const auto dry = [&map](std::size_t cell) { return map.attributes[cell].height > map.sea_level; };
  std::vector<Vec3> seen(map.attributes.size());
  Vec3 usual{};
  for (u32 i = 0; i < seen.size(); ++i) {
    seen[i] = seen_colour(map, palette, i);
    if (dry(i)) usual += hue_of(seen[i]);
  }
  // Dividing the sum by its own brightness makes a count of the dry cells needless.
  usual = hue_of(usual);

  std::vector<render::Vec4> hues(seen.size(), {1, 1, 1, tells});
  for (std::size_t i = 0; i < seen.size(); ++i) {
    // Such cells keep the white they were filled with.
    if (!dry(i) || seen[i].y <= 0) continue;
    const Vec3 own = hue_of(seen[i]);
    const f32 patches = finder.can_tell() ? finder.share(own) : 0;
    const Vec3 layer = usual + (hue_of(finder.patches()) - usual) * patches;
    // Patches are of many kinds: pale sand must not look like dark earth.
    const f32 paler = std::clamp(brightness_of(seen[i]) / brightness_of(finder.patches()), 1.0f, 1.6f);
    // Only patches are lightened: a cell 1.4 times as bright as the patch layer, with a share of
    // 0.5, gets 1.2.
    const f32 light = 1 + (paler - 1) * patches;
    // The power widens differences: a ratio of 1.2 becomes about 1.36. The clamp bounds what a
    // very dark or vivid cell can do.
    const auto share = [light](f32 part, f32 whole) {
      return std::clamp(light * std::pow(part / std::max(whole, 0.05f), emphasis), 0.4f, 2.2f);
    };
    hues[i] = {share(own.x, layer.x), share(own.y, layer.y), share(own.z, layer.z), tells + patches};
  }
  return hues;
}

std::shared_ptr<const render::Texture> tile_picture(const Map& map, const MapPalette& palette) {
  constexpr u32 longest_side = 8192;
  const LoadingPhase phase{"terrain.original-texture.prepare"};
  const u32 width = map.tiles_across * tile_side, height = map.tiles_down * tile_side;
  // A longest side of 8192 keeps every pixel, one of 16384 every second.
  const u32 step = std::max(1u, (std::max(width, height) + longest_side - tile_side) / longest_side);
  render::Texture picture{std::max(1u, width / step), std::max(1u, height / step)};
  picture.pixels.resize(std::size_t{picture.width} * picture.height * 4);
  u8* texel = picture.pixels.data();
  // The bounds are multiples of the step, so exactly one texel is written per round, even if the
  // map's size does not divide evenly.
  for (u32 y = 0; y < picture.height * step; y += step) {
    for (u32 x = 0; x < picture.width * step; x += step, texel += 4) {
      const u8* colour = tile_colour(map, palette, x, y);
      // The loop header still moves `texel` on, so a missing tile leaves a transparent gap and
      // shifts nothing.
      if (!colour) continue;
      std::copy_n(colour, 3, texel);
      texel[3] = 255;
    }
  }
  return std::make_shared<const render::Texture>(std::move(picture));
}

}  // namespace zq::app
