/*
 * Turns a parsed TNT map, the table of its feature kinds and the archive of sight masks into the
 * PreparedMap that a match starts from. The entry point, prepare, first checks that the sizes
 * agree, since the later steps index the tables without checks of their own. FeatureLayout then
 * settles which feature holds which plot, and its result is copied to the collision plots together
 * with the properties of each feature. Ground metal is written next and deposits last, because
 * deposits overwrite it and are found through the feature words already copied.
 */
#include "sim/orders/map/map-runtime.h"

#include <algorithm>

#include "base/ascii.h"
#include "base/look-up.h"
#include "formats/pictures/gaf.h"
#include "formats/tnt.h"

namespace zq::sim::map_runtime {
namespace {

namespace tnt = formats::tnt;

// Counts the features with a model that stand at one time; one that is removed gives its place
// back.
constexpr u32 most_model_features = 2048;

struct Footprint {
  u32 across = 0, down = 0;
};
// A negative footprint counts as 0, since the cast to u32 would turn it into a huge number.
Footprint footprint_of(const FeatureTerrain& terrain) {
  return {static_cast<u32>(std::max<i16>(terrain.footprint_x, 0)),
          static_cast<u32>(std::max<i16>(terrain.footprint_z, 0))};
}

// Lays the map's features out on its plots.
class FeatureLayout {
 public:
  // The first plot of a feature holds its id; the others hold the covered word, with dx and dy as
  // the way back to the first.
  struct Plot {
    u16 feature = feature_word::none;
    u8 dx = 0, dy = 0;
    u8 model = 0;  // on the first plot of a feature with a model
  };

  FeatureLayout(const tnt::Map& map, std::span<const FeatureTerrain> terrains)
      : map_(map), terrains_(terrains), plots_(map.attributes.size()) {
    if (map.version != tnt::plain_version) return;
    for (std::size_t i = 0; i < plots_.size(); ++i) {
      // These marks must stand before any feature is laid, because place and make_room refuse such
      // plots by them.
      if (map.attributes[i].feature == feature_word::outside) plots_[i].feature = feature_word::outside;
    }
  }

  // The order of rows and columns decides the outcome: where two features overlap, the later one
  // in this order meets the earlier one in make_room.
  std::vector<PlacedFeature> place_all() {
    std::vector<PlacedFeature> placed;
    for (u32 row = 0; row < map_.height; ++row) {
      for (u32 column = 0; column < map_.width; ++column) place(column, row, placed);
    }
    return placed;
  }

  const Plot& at(std::size_t index) const { return plots_[index]; }

  // The feature that the plot belongs to, if it is one of the map's.
  const FeatureTerrain* terrain_at(std::size_t index) const {
    const Plot& plot = plots_[index];
    return known(plot.feature == feature_word::covered ? plots_[anchor_of(index)].feature : plot.feature);
  }

 private:
  const FeatureTerrain* known(u16 feature) const { return base::find_at(terrains_, feature); }

  // Other plots than covered ones have dx and dy of 0 and lead to themselves.
  std::size_t anchor_of(std::size_t index) const {
    return index - std::size_t{plots_[index].dy} * map_.width - plots_[index].dx;
  }

  void place(u32 column, u32 row, std::vector<PlacedFeature>& placed) {
    const std::size_t index = std::size_t{row} * map_.width + column;
    const tnt::Attribute& cell = map_.attributes[index];
    const FeatureTerrain* terrain = known(cell.feature);
    if (plots_[index].feature == feature_word::outside || !terrain) return;
    const auto [across, down] = footprint_of(*terrain);
    // A feature that would reach over the east or south edge is left out whole, so the loops below
    // need no clipping.
    if (column + across > map_.width || row + down > map_.height) return;
    if (!make_room(index, across, down)) return;
    // Asked after room was made, so that a model removed there has already freed its place in the
    // count.
    if (terrain->has_object && models_ >= most_model_features) return;

    for (u32 y = 0; y < down; ++y) {
      for (u32 x = 0; x < across; ++x) {
        // With width 10, a feature at column 4 and row 1 starts at index 14. Its plot 25 gets dx 1
        // and dy 1, and anchor_of gives 25 - 10 - 1 = 14.
        plots_[index + std::size_t{y} * map_.width + x] = {feature_word::covered, static_cast<u8>(x),
                                                           static_cast<u8>(y), 0};
      }
    }
    // Must follow the loop, which has marked the first plot as covered like the rest.
    plots_[index] = {cell.feature, 0, 0, terrain->has_object};
    models_ += terrain->has_object;
    add_placed(*terrain, cell, column, row, placed);
  }

  // Later features take the place of earlier ones, unless those are indestructible. What is removed before such a one
  // is met stays removed.
  bool make_room(std::size_t index, u32 across, u32 down) {
    for (u32 y = 0; y < down; ++y) {
      for (u32 x = 0; x < across; ++x) {
        const std::size_t plot = index + std::size_t{y} * map_.width + x;
        if (plots_[plot].feature == feature_word::none) continue;
        // An overlap may touch just a corner of the old feature, so its first plot is looked up
        // before it is judged and removed.
        const std::size_t anchor = plots_[plot].feature == feature_word::covered ? anchor_of(plot) : plot;
        const FeatureTerrain* old = known(plots_[anchor].feature);
        // Words without an entry in the table are obstacles too, which keeps features off the
        // plots marked as outside.
        if (!old || old->indestructible) return false;
        remove(anchor, *old);
      }
    }
    return true;
  }

  void remove(std::size_t anchor, const FeatureTerrain& old) {
    // The model mark has to be read before the next line clears it.
    models_ -= plots_[anchor].model;
    plots_[anchor] = {};
    const auto [across, down] = footprint_of(old);
    const std::size_t column = anchor % map_.width, row = anchor / map_.width;
    for (std::size_t y = row; y < std::min<std::size_t>(row + down, map_.height); ++y) {
      for (std::size_t x = column; x < std::min<std::size_t>(column + across, map_.width); ++x) {
        Plot& plot = plots_[y * map_.width + x];
        if (plot.feature == feature_word::covered) plot = {};
      }
    }
  }

  static void add_placed(const FeatureTerrain& terrain, const tnt::Attribute& cell, u32 column, u32 row,
                         std::vector<PlacedFeature>& placed) {
    // A feature with neither a model nor a picture sequence is not listed, though it has taken its
    // plots.
    if (!terrain.has_object && (terrain.file_name.empty() || terrain.sequence_name.empty())) return;
    PlacedFeature feature;
    feature.object = terrain.object;
    if (!terrain.has_object) {
      feature.file_name = terrain.file_name;
      feature.sequence_name = terrain.sequence_name;
    }
    feature.column = static_cast<i32>(column);
    feature.row = static_cast<i32>(row);
    feature.footprint_x = terrain.footprint_x;
    feature.footprint_z = terrain.footprint_z;
    // The height comes from the map's cell at the first plot; the feature's own height goes to the
    // collision plots instead.
    feature.height = cell.height;
    feature.reclaimable = terrain.reclaimable;
    feature.metal = terrain.metal;
    feature.animating = terrain.animating;
    placed.push_back(std::move(feature));
  }

  const tnt::Map& map_;
  std::span<const FeatureTerrain> terrains_;
  std::vector<Plot> plots_;
  u32 models_ = 0;
};

void measure_corners(const tnt::Map& map, std::vector<CollisionPlot>& plots) {
  for (u32 row = 0; row < map.height; ++row) {
    for (u32 column = 0; column < map.width; ++column) {
      const std::size_t index = std::size_t{row} * map.width + column;
      // In the last column or row the step is 0, so the plot's own height stands in for the
      // missing neighbour.
      const std::size_t east = column + 1 < map.width ? 1 : 0, south = row + 1 < map.height ? map.width : 0;
      // The four corners give the range: heights 10, 12 to the east, 9 to the south and 15
      // diagonally make low 9 and high 15. The slope rules for movement use the difference, here
      // 6.
      const auto [low, high] =
          std::minmax({map.attributes[index].height, map.attributes[index + east].height,
                       map.attributes[index + south].height, map.attributes[index + south + east].height});
      plots[index].height_low = low;
      plots[index].height_high = high;
    }
  }
}

void copy_features(const FeatureLayout& layout, std::vector<CollisionPlot>& plots) {
  for (std::size_t i = 0; i < plots.size(); ++i) {
    CollisionPlot& plot = plots[i];
    plot.feature = layout.at(i).feature;
    plot.dx = layout.at(i).dx;
    plot.dy = layout.at(i).dy;
    // Words between the last feature id and the covered word stand for no feature, but nothing may
    // pass there.
    if (plot.feature > feature_word::last_feature && plot.feature < feature_word::covered) {
      plot.blocking = 1;
    } else if (const FeatureTerrain* terrain = layout.terrain_at(i)) {
      // For a covered plot the terrain is that of its first plot, so the whole footprint gets the
      // same properties.
      plot.feature_height = terrain->height;
      plot.feature_metal = terrain->metal;
      plot.blocking = terrain->blocking;
      plot.has_metal = terrain->metal != 0;
      plot.geothermal = terrain->geothermal;
      plot.indestructible = terrain->indestructible;
    }
  }
}

// In the plain version one value holds for the whole map, with negatives taken as 0; in the metal
// version each cell has its own. Other versions give 0.
u8 ground_metal(const tnt::Map& map, i32 surface_metal, std::size_t index) {
  if (map.version == tnt::plain_version) return static_cast<u8>(std::max(surface_metal, 0));
  return map.version == tnt::metal_version ? map.attributes[index].metal : u8{0};
}

// Deposits: what can't be destroyed and holds metal gives it to the ground under it.
void add_deposits(const tnt::Map& map, std::span<const FeatureTerrain> terrains, std::vector<CollisionPlot>& plots) {
  for (u32 row = 0; row < map.height; ++row) {
    for (u32 column = 0; column < map.width; ++column) {
      const u16 feature = plots[std::size_t{row} * map.width + column].feature;
      // Covered plots drop out here because their word lies beyond the table, so each deposit is
      // handled once, from its first plot.
      if (feature >= terrains.size() || !terrains[feature].indestructible || terrains[feature].metal == 0) continue;
      const u8 metal = static_cast<u8>(trunc_i64(terrains[feature].metal, 0));
      const auto [across, down] = footprint_of(terrains[feature]);
      const u32 bottom = std::min(row + down, map.height), right = std::min(column + across, map.width);
      for (u32 y = row; y < bottom; ++y) {
        // Replaces the ground metal under the footprint and does not add to it.
        for (u32 x = column; x < right; ++x) plots[std::size_t{y} * map.width + x].plot_metal = metal;
      }
    }
  }
}

Loaded<std::vector<visibility_state::SightMask>> read_sight_masks(const formats::gaf::Archive& archive) {
  const auto sequence =
      std::find_if(archive.sequences.begin(), archive.sequences.end(),
                   [](const formats::gaf::Sequence& entry) { return base::same_letters(entry.name, "vismask"); });
  if (sequence == archive.sequences.end()) return LoadError{3, "VISMASKS.GAF has no vismask sequence"};
  if (sequence->frames.empty()) return LoadError{4, "vismask sequence has no frames"};
  std::vector<visibility_state::SightMask> masks;
  for (const formats::gaf::Frame& frame : sequence->frames) {
    // Only frames with exactly one stored byte for each pixel can be used directly as masks. A 5 x
    // 4 frame must have 20 of them, with no layers, blending or compression.
    const bool plain = !frame.compressed && !frame.blend && frame.layers.empty() &&
                       frame.pixels.size() == std::size_t{frame.width} * frame.height;
    if (!plain) return LoadError{5, "vismask frame is not simple linear pixel data"};
    masks.push_back({frame.width, frame.height, frame.origin_x, frame.origin_y, frame.transparent, frame.pixels});
  }
  return masks;
}

}  // namespace

Loaded<PreparedMap> prepare(const tnt::Map& map, i32 surface_metal, std::span<const FeatureTerrain> terrains,
                            const formats::gaf::Archive& vismasks) {
  // Every later step takes row * width + column as an index into the attributes.
  if (std::size_t{map.width} * map.height != map.attributes.size()) {
    return LoadError{1, "TNT attributes do not match dimensions"};
  }
  // Feature words in the attributes are places in this table, so it may be longer than the map's
  // list but not shorter.
  if (terrains.size() < map.features.size()) {
    return LoadError{2, "runtime feature table is shorter than TNT feature table"};
  }
  auto masks = read_sight_masks(vismasks);
  if (!masks) return masks.error;

  PreparedMap prepared;
  prepared.sight_masks = std::move(*masks.value);
  prepared.plots.resize(map.attributes.size());
  measure_corners(map, prepared.plots);
  FeatureLayout layout{map, terrains};
  prepared.features = layout.place_all();
  copy_features(layout, prepared.plots);
  for (std::size_t i = 0; i < prepared.plots.size(); ++i) {
    prepared.plots[i].plot_metal = ground_metal(map, surface_metal, i);
  }
  add_deposits(map, terrains, prepared.plots);
  prepared.plot_metal.reserve(prepared.plots.size());
  // Copied after the deposits, so both places hold the final values.
  for (const CollisionPlot& plot : prepared.plots) prepared.plot_metal.push_back(plot.plot_metal);
  // A tile spans two plots each way, and an odd last plot is dropped: 129 plots make 64 tiles.
  prepared.tiles_across = static_cast<i32>(map.width / 2);
  prepared.tiles_down = static_cast<i32>(map.height / 2);
  return prepared;
}

}  // namespace zq::sim::map_runtime
