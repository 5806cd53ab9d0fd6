// Feature runtime: records, and how features come onto the map and leave it.
#include "sim/rules/features/feature-runtime.h"

#include <algorithm>
#include <cstring>

#include "base/look-up.h"
#include "base/measures.h"
#include "data/legacy-defs.h"
#include "sim/rules/features/feature-plots.h"

namespace zq::sim::feature_runtime {

namespace {

// Keeps the records of placed features on three index-linked lists, and writes features into the
// map's plots or takes them out. A placement clears its footprint, takes a record from the free
// list unless the feature is a sprite, then writes the anchor plot and marks the other plots as
// covered. Clearing goes from the given plot to the anchor and undoes this. Remnants, map
// placements and the clearing of the whole map all go through these two paths. `init_feature_pool`
// has to link the free list before the first model is placed, and the host hears of each changed
// footprint.
i32& list_head(World& world, FeatureList list) {
  switch (list) {
    case FeatureList::active:
      return world.feature_list_active;
    case FeatureList::settled:
      return world.feature_list_settled;
    default:
      return world.feature_list_free;
  }
}

// A record without `prev` is the head of its list, so the head named by `record.list` moves on
// instead. That field must therefore name the list the record is really on. The record's own links
// stay stale until `push` writes them.
void unlink(World& world, u32 index) {
  PlacedFeature& record = world.feature_records[index];
  if (record.next >= 0) world.feature_records[record.next].prev = record.prev;
  if (record.prev >= 0) {
    world.feature_records[record.prev].next = record.next;
  } else {
    list_head(world, record.list) = record.next;
  }
}

// The record becomes the new head, so the list last joined is read newest first. It must be off
// its old list by now, or its former neighbours would still point to it.
void push(World& world, u32 index, FeatureList list) {
  PlacedFeature& record = world.feature_records[index];
  i32& head = list_head(world, list);
  record.next = static_cast<i16>(head);
  record.prev = -1;
  record.list = list;
  if (head >= 0) world.feature_records[head].prev = static_cast<i16>(index);
  head = static_cast<i32>(index);
}

// Calls `visit` with the place of each plot of the footprint that lies in the map's table, and its offset.
template <typename Visit>
void each_covered_plot(const World& world, u32 anchor, const FeatureDef& def, Visit visit) {
  const auto width = static_cast<u32>(world.width_cells), count = width * static_cast<u32>(world.height_cells);
  for (i32 z = 0; z < def.footprint_z; ++z) {
    for (i32 x = 0; x < def.footprint_x; ++x) {
      // Only the end of the table is checked here. A footprint that crossed the right edge would
      // run on into the next row, which is why `place_feature` turns such footprints down first.
      const u32 place = anchor + static_cast<u32>(z) * width + static_cast<u32>(x);
      if (place < count && !visit(place, x, z)) return;
    }
  }
}

// The height of the ground at a point, in sixteenths between the corners of its plot.
i32 height_between(const World& world, i32 x, i32 z) {
  const i32 column = plot_of(x), row = plot_of(z);
  // The corners come from the next column and the next row too, so the last column and row have no
  // answer either.
  if (x < 0 || z < 0 || column + 1 >= world.width_cells || row + 1 >= world.height_cells) return -1;
  // The whole units within the plot, 0 to 15: a point at 24.5 gives 8, and corners of 10 and 20
  // then give 15.
  const i32 fx = x >> 16 & 15, fz = z >> 16 & 15;
  const MapPlot* const plot = &world.plots[row * world.width_cells + column];
  const MapPlot* const below = plot + world.width_cells;
  const auto between = [](i32 from, i32 to, i32 part) { return from + (to - from) * part / 16; };
  return between(between(plot[0].height, plot[1].height, fx), between(below[0].height, below[1].height, fx), fz);
}

}  // namespace

// --- The pool ---

std::span<PlacedFeature> feature_records(const World& world) {
  // Without a table the span is empty, so lookups find nothing and `init_feature_pool` fails.
  return {world.feature_records, world.feature_records ? world.feature_record_count : 0};
}

PlacedFeature* feature_record(const World& world, i32 index) {
  const auto records = feature_records(world);
  // A link of -1 turns into 4294967295, far past the last record, so the end of a list comes out
  // as no record.
  return base::find_at(records, static_cast<u32>(index));
}

i32 feature_list_head(const World& world, FeatureList list) { return list_head(const_cast<World&>(world), list); }
void set_feature_list_head(World& world, FeatureList list, i32 index) { list_head(world, list) = index; }
i32 reproduce_cursor(const World& world) { return world.reproduce_cursor; }
// Not called by the engine.
void set_reproduce_cursor(World& world, i32 value) { world.reproduce_cursor = value; }

bool init_feature_pool(World& world) {
  const auto records = feature_records(world);
  // Just the first `pool_size` records get linked, and a shorter table is left untouched.
  if (records.size() < pool_size) return false;
  world.feature_list_active = world.feature_list_settled = -1;
  for (u32 i = 0; i < pool_size; ++i) {
    // A fresh record already says it is on the free list, which `unlink` relies on when the slot
    // is first taken.
    records[i] = {};
    records[i].prev = static_cast<i16>(static_cast<i32>(i) - 1);
    // Record 0 gets links -1 and 1, and record 2047 gets 2046 and -1.
    records[i].next = static_cast<i16>(i + 1 < pool_size ? i + 1 : -1);
  }
  world.feature_list_free = 0;
  return true;
}

u32 alloc_feature_slot(World& world) {
  PlacedFeature* const record = feature_record(world, world.feature_list_free);
  if (!record) return pool_size;
  // The index is read before the move, because the move advances the head of the free list.
  const auto index = static_cast<u32>(world.feature_list_free);
  move_feature_slot(world, index, FeatureList::active);
  record->flags &= static_cast<u8>(~record_burning);
  return index;
}

void move_feature_slot(World& world, u32 index, FeatureList list) {
  unlink(world, index);
  push(world, index, list);
}

// --- Heights ---

// Not called by the engine.
u8 plot_height(const World& world, i32 column, i32 row) {
  const auto x = static_cast<i16>(column), z = static_cast<i16>(row);
  return in_map(world, x, z) ? world.plots[z * world.width_cells + x].height : u8{0};
}

// Not called by the engine.
i32 sample_height(const World& world, i32 x, i32 z) { return height_between(world, x, z); }

i32 mean_plot_height(const World& world, i32 x, i32 z) {
  const i32 column = (x >> 16) / plot_size, row = (z >> 16) / plot_size;
  if (!in_map(world, column, row)) return -1;
  const MapPlot& plot = world.plots[row * world.width_cells + column];
  // This reads one plot and blends nothing, so the last column and row have an answer here, unlike
  // in `height_between`. Halves are dropped: 10 and 15 give 12.
  return (plot.max_height + plot.min_height) / 2;
}

FixedVec3 feature_center(const World& world, i32 column, i32 row, const FeatureDef& def) {
  const i32 x = middle_of_plots(column, def.footprint_x), z = middle_of_plots(row, def.footprint_z);
  // The height comes in whole units and is scaled to 16.16 like the other two. Where
  // `height_between` answers -1, the feature stands at a height of -1.
  return {x, height_between(world, x, z) * 65536, z};
}

// --- Placing and clearing ---

PlacedFeature* place_feature(World& world, const FeatureHost& host, u32 plot, u16 feature, const FixedVec3* position,
                             const Angles* angles, u8 owner) {
  const auto width = static_cast<u32>(world.width_cells);
  if (plot >= width * static_cast<u32>(world.height_cells)) return nullptr;
  // This word has no definition, so it is written before the lookup, with no clearing and no call
  // to the host.
  if (feature == feature_word::outside) {
    world.plots[plot].feature = feature;
    return nullptr;
  }
  const FeatureDef* const def = definition_of(world, feature);
  const auto column = static_cast<i32>(plot % width), row = static_cast<i32>(plot / width);
  if (!def || column + def->footprint_x > world.width_cells || row + def->footprint_z > world.height_cells) {
    return nullptr;
  }
  bool free = true;
  each_covered_plot(world, plot, *def, [&](u32 place, i32, i32) {
    // Clearing one feature empties all its covered plots, so later steps mostly find them free.
    // The walk stops at the first feature that may not be removed, and those cleared before it
    // stay gone.
    return free = world.plots[place].feature == feature_word::none || clear_plot_feature(world, host, place, false);
  });
  if (!free) return nullptr;

  MapPlot& anchor = world.plots[plot];
  PlacedFeature* record = nullptr;
  if (def->flags & feature_flag_sprite) {
    anchor.feature_slot = 0;
    anchor.flags &= static_cast<u8>(~has_record);
  } else {
    // The slot is taken after the clearing, so records just freed can serve again. With no free
    // record the footprint stays empty and the answer is null, just as for a sprite that was
    // placed.
    const u32 index = alloc_feature_slot(world);
    if (index == pool_size) return nullptr;
    record = &world.feature_records[index];
    // A burnt or reclaimed tree may have had the record before, and a wreck must not go on burning. Peers and
    // recordings rely on that.
    record->flags = 0;
    // The record isn't reset as a whole: the cursors and `burn_ticks` keep what the last feature
    // left in them.
    record->damage_taken = 0;
    record->def = feature;
    record->x = static_cast<i16>(column);
    record->y = static_cast<i16>(row);
    record->position = position ? *position : feature_center(world, column, row, *def);
    record->velocity = {};
    record->angles = angles ? *angles : Angles{};
    // The plot doesn't name the feature yet at this point, so the host has to work from the
    // definition it is handed.
    record->object = host.create_object ? host.create_object(host.user, *def, plot) : 0;
    anchor.feature_slot = static_cast<u16>(index);
    anchor.flags |= has_record;
  }
  anchor.feature = feature;
  // Four bits hold the owner and the other flags stay: owner 2 is stored as 16.
  anchor.flags = static_cast<u8>((anchor.flags & ~owner_bits) | (owner << owner_shift & owner_bits));
  each_covered_plot(world, plot, *def, [&](u32 place, i32 x, i32 z) {
    if (place == plot) return true;
    world.plots[place].feature = feature_word::covered;
    // Here the slot holds the offset from the anchor, not a record: x 2 and z 1 give 513.
    // `has_record` must be off, or the offset would be taken for a record index.
    world.plots[place].feature_slot = static_cast<u16>(z + 256 * x);
    world.plots[place].flags &= static_cast<u8>(~has_record);
    return true;
  });
  if ((def->flags & feature_flag_geothermal) && host.geothermal_smoke) {
    constexpr u32 smoke_kind = 4;
    host.geothermal_smoke(host.user, position ? *position : feature_center(world, column, row, *def), smoke_kind);
  }
  if (host.footprint_changed) host.footprint_changed(host.user, column, row, def->footprint_x, def->footprint_z);
  return record;
}

bool clear_plot_feature(World& world, const FeatureHost& host, u32 plot, bool force) {
  // Any plot of the footprint will do, as the work is done from the anchor.
  const auto place = anchor_place(world, plot);
  const FeatureDef* const def = place ? definition_of(world, world.plots[*place].feature) : nullptr;
  if (!def || (!force && (def->flags & feature_flag_indestructible))) return false;

  MapPlot& anchor = world.plots[*place];
  PlacedFeature* const record = anchor.flags & has_record ? feature_record(world, anchor.feature_slot) : nullptr;
  if (record) {
    if (!(def->flags & feature_flag_sprite)) {
      if (host.release_object) host.release_object(host.user, record->object);
      record->object = 0;
    }
    // The record goes to the head of the free list, so the next allocation gets this very one.
    move_feature_slot(world, anchor.feature_slot, FeatureList::free);
  }
  anchor.feature = feature_word::none;
  anchor.flags &= static_cast<u8>(~has_record);
  each_covered_plot(world, *place, *def, [&](u32 covered, i32, i32) {
    // Plots that `void_hidden_edges` has blocked meanwhile stay blocked, though they lie in the
    // footprint.
    if (world.plots[covered].feature != feature_word::covered) return true;
    world.plots[covered].feature = feature_word::none;
    world.plots[covered].flags &= static_cast<u8>(~has_record);
    return true;
  });
  const i32 column = static_cast<i32>(*place) % world.width_cells, row = static_cast<i32>(*place) / world.width_cells;
  if (host.footprint_changed) host.footprint_changed(host.user, column, row, def->footprint_x, def->footprint_z);
  return true;
}

// Not called by the engine.
void release_feature_objects(World& world, const FeatureHost& host) {
  if (!host.release_object) return;
  for (const FeatureList list : {FeatureList::settled, FeatureList::active}) {
    for (const PlacedFeature* record = feature_record(world, feature_list_head(world, list)); record;
         record = feature_record(world, record->next)) {
      const FeatureDef* const def = definition_of(world, record->def);
      if (def && !(def->flags & feature_flag_sprite)) host.release_object(host.user, record->object);
    }
  }
}

void clear_all_features(World& world, const FeatureHost& host) {
  const u32 count = world.plots ? static_cast<u32>(world.width_cells * world.height_cells) : 0;
  for (u32 i = 0; i < count; ++i) {
    const u16 word = world.plots[i].feature;
    // A feature's first plot comes before its covered ones, so those are normally empty when the
    // loop gets to them. Blocked plots are passed over.
    if (word <= feature_word::last_feature || word == feature_word::covered) clear_plot_feature(world, host, i, true);
  }
}

void replace_with_remnant(World& world, const FeatureHost& host, i32 column, i32 row, SequenceKind kind) {
  const u32 plot = static_cast<u32>(row * world.width_cells + column);
  const MapPlot& anchor = world.plots[plot];
  // The definition is read from this very plot, so the caller has to name the anchor; on a covered
  // plot nothing happens.
  const FeatureDef* const def = definition_of(world, anchor.feature);
  if (!def) return;
  const PlacedFeature* const record = anchor.flags & has_record ? feature_record(world, anchor.feature_slot) : nullptr;
  // A record already marked as reclaimed leaves the reclaim remnant, whatever `kind` says.
  const bool reclaimed = kind == SequenceKind::reclaim || (record && (record->flags & record_reclaimed));
  const i16 remnant = reclaimed ? def->reclamate_feature : def->dead_feature;
  // Sprites have no place of their own to hand on.
  const bool keeps_place = record && !(def->flags & feature_flag_sprite);
  // Position and angles are copied because clearing frees the record, and the remnant is likely to
  // be given the same one.
  const FixedVec3 position = keeps_place ? record->position : FixedVec3{};
  const Angles angles = keeps_place ? record->angles : Angles{};
  // An indestructible feature stays, and then blocks the remnant in `place_feature` as well.
  clear_plot_feature(world, host, plot, false);
  if (remnant == -1) return;
  place_feature(world, host, plot, static_cast<u16>(remnant), keeps_place ? &position : nullptr,
                keeps_place ? &angles : nullptr, no_owner);
}

// --- Setting up ---

void feature_placement_cell(const FeatureDef& def, const FeaturePlacement& placement, i32& column, i32& row) {
  const bool centred = !(def.flags & feature_flag_sprite);
  // A model's placement names its middle: column 10 with a footprint of 3 starts at 9, with 4 at
  // 8. A sprite's names the anchor itself.
  column = placement.column - (centred ? def.footprint_x / 2 : 0);
  row = placement.row - (centred ? def.footprint_z / 2 : 0);
}

void apply_feature_placements(World& world, const FeatureHost& host, std::span<const FeaturePlacement> placements,
                              const FeatureFinder& finder) {
  for (const FeaturePlacement& placement : placements) {
    if (placement.name[0] == '\0' || !finder.find) continue;
    const u16 feature = finder.find(finder.user, placement.name);
    const FeatureDef* const def = definition_of(world, feature);
    if (!def) continue;
    i32 column = 0, row = 0;
    feature_placement_cell(*def, placement, column, row);
    // A negative column would otherwise turn into a plot of the row before.
    if (!in_map(world, column, row)) continue;
    place_feature(world, host, static_cast<u32>(row * world.width_cells + column), feature, nullptr, nullptr, no_owner);
  }
}

// What lies behind the edges of the screen's view can't be reached: the ground there is drawn shifted by its height.
void void_hidden_edges(World& world, bool void_water) {
  constexpr i32 hidden_right = 32, hidden_below = 128;
  world.scroll_width = world.map_width - hidden_right;
  world.scroll_height = world.map_height - hidden_below;
  const i32 width = world.width_cells, height = world.height_cells;
  const auto at = [&](i32 column, i32 row) -> MapPlot& { return world.plots[row * width + column]; };
  const auto block = [](MapPlot& plot) {
    // Anchors keep their word, so a feature at the edge stays on the map while its covered plots
    // are blocked.
    if (plot.feature == feature_word::covered || plot.feature == feature_word::none) {
      plot.feature = feature_word::blocked;
    }
  };
  for (i32 row = 0; row < height && width >= 2; ++row) {
    block(at(width - 2, row));
    block(at(width - 1, row));
  }
  for (i32 column = 0; column < width; ++column) {
    // The ground is drawn higher by half its height. With 16-unit plots of height 100, rows 0 to 3
    // are blocked, as 48 is below 50 and 64 is not. The first visible plot ends the column.
    for (i32 row = 0; row < height && plot_size * row < at(column, row).height / 2; ++row) block(at(column, row));
    // The test looks at one row and blocks the one above it, so the walk has to end at row 1.
    for (i32 row = height - 1; row >= 1 && plot_size * row - at(column, row).height / 2 > world.scroll_height; --row) {
      block(at(column, row - 1));
    }
  }
  if (!void_water) return;
  for (i32 i = 0; i < width * height; ++i) {
    // The lowest corner decides, so a plot only partly under water is blocked too.
    if (world.plots[i].min_height <= static_cast<u8>(world.sea_level)) block(world.plots[i]);
  }
}

}  // namespace zq::sim::feature_runtime
