// Continuity of features: those that burn and fall in their own order, in which they ask for chance.
#include <algorithm>
#include <cstring>

#include "data/legacy-defs.h"
#include "saves/continuity/blocks.h"
#include "sim/match-runtime/land/features.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::data::persist::continuity {
namespace {

using namespace sim::feature_runtime;

constexpr const char* invalid_pool = "the saved feature pool is invalid";
// The order in which the lists are saved. Pool::heads has the same order, so position 1 is the
// settled list in both.
constexpr FeatureList lists[] = {FeatureList::active, FeatureList::settled, FeatureList::free};

// The pool as decoded. Its links are places in `records`, and a head of -1 is an empty list.
struct Pool {
  u32 kinds = 0;
  std::vector<u8> names;
  u32 width = 0, height = 0;
  i32 heads[std::size(lists)] = {-1, -1, -1};
  std::vector<PlacedFeature> records = std::vector<PlacedFeature>(pool_size);
  std::vector<MapPlot> plots;
};

// All but its links. `object` is a handle of the run that made it, and stays behind.
void visit_record(auto& f, auto value) {
  value(f.position.x, f.position.y, f.position.z, f.velocity.x, f.velocity.y, f.velocity.z);
  value(f.angles.roll, f.angles.heading, f.angles.pitch);
  for (auto* cursor : {&f.cursor, &f.shadow_cursor})
    value(cursor->frame, cursor->timer, cursor->loops, cursor->sequence);
  value(f.damage_taken, f.x, f.y, f.def, f.burn_ticks, f.flags);
}

std::span<MapPlot> plots_of(const World& world) {
  return {world.plots, static_cast<std::size_t>(world.width_cells * world.height_cells)};
}

// Compares the kinds by number and by name. The names lie in one block of equal widths, so kind 2
// begins at 2 * name_bytes. The comparison stops at the end of a name, so whatever fills the rest
// of its width does not matter.
bool same_kinds(const World& world, const Pool& pool) {
  constexpr std::size_t name_bytes = sizeof(FeatureDef::name);
  // The size is checked before the loop, which would otherwise reach past the end of the names.
  if (pool.kinds != world.feature_def_count || pool.names.size() != pool.kinds * name_bytes) return false;
  for (u32 kind = 0; kind < pool.kinds; ++kind) {
    const char* saved = reinterpret_cast<const char*>(&pool.names[kind * name_bytes]);
    if (std::strncmp(saved, world.feature_defs[kind].name, name_bytes) != 0) return false;
  }
  return true;
}

// Layout: the number of kinds and the map's size, each plot, the three lists as places with -1
// after each, then the records that hold anything.
void write_pool(const Match& match, RuntimeBytesWriter& out) {
  const World& world = match.world;
  out.add(world.feature_def_count, world.width_cells, world.height_cells);
  for (const MapPlot& plot : plots_of(world)) out.add(plot.feature, plot.feature_slot, plot.flags);
  for (const FeatureList list : lists) {
    const PlacedFeature* record = feature_record(world, feature_list_head(world, list));
    // The count ends the walk after pool_size steps even if the links should form a ring.
    for (u32 count = 0; record && count < pool_size; record = feature_record(world, record->next), ++count) {
      out.add(static_cast<i16>(record - world.feature_records));
    }
    out.add(i16{-1});
  }
  // Free records count too, for the next feature keeps some of their values. Most were never used.
  for (u16 place = 0; place < pool_size; ++place) {
    // Written aside first, to see whether it has any byte other than zero. A record left out stays
    // in the reader as the Pool began with it.
    RuntimeBytesWriter record;
    visit_record(world.feature_records[place], adding_to(record));
    if (std::ranges::all_of(record.bytes, [](u8 byte) { return byte == 0; })) continue;
    out.add(place);
    out.add_bytes(record.bytes);
  }
}

void read_plots(RuntimeBytesReader& in, Pool& pool) {
  constexpr std::size_t plot_bytes = 5;
  // The sides are checked before they are multiplied: at most 4096 * 4096 = 16,777,216, which fits
  // in 32 bits. The product is then held against the bytes left, so 100 bytes allow no more than
  // 20 plots.
  need(pool.width <= longest_map_side && pool.height <= longest_map_side &&
           pool.width * pool.height <= in.left() / plot_bytes,
       invalid_pool);
  pool.plots.resize(pool.width * pool.height);
  for (MapPlot& plot : pool.plots) {
    in.read(plot.feature, plot.feature_slot, plot.flags);
    // Words above last_feature do not number a kind, so there is nothing to compare them with.
    if (plot.feature > feature_word::last_feature) continue;
    // The slot is checked only where the flags say that the plot has a record; elsewhere it may
    // hold anything.
    need(plot.feature < pool.kinds && (!(plot.flags & has_record) || plot.feature_slot < pool_size), invalid_pool);
  }
}

// Each record is on exactly one of them.
void read_lists(RuntimeBytesReader& in, Pool& pool) {
  std::vector<bool> listed(pool_size);
  for (std::size_t list = 0; list < std::size(lists); ++list) {
    // Rebuilds the links from the bare order. From 4, 9, -1 the head becomes 4, the record after 4
    // becomes 9, and the one before 9 becomes 4.
    for (i16 before = -1, place; (place = in.get<i16>()) != -1; before = place) {
      // A negative place other than -1 turns into a huge number in the cast and fails here too.
      need(static_cast<u32>(place) < pool_size && !listed[place], invalid_pool);
      listed[place] = true;
      pool.records[place].prev = before;
      pool.records[place].list = lists[list];
      if (before < 0) {
        pool.heads[list] = place;
      } else {
        pool.records[before].next = place;
      }
    }
  }
  // No place was taken twice, so if none is missing either, each record has its one list.
  need(std::ranges::count(listed, false) == 0, invalid_pool);
}

void read_records(RuntimeBytesReader& in, Pool& pool) {
  while (in.left()) {
    const u16 place = in.get<u16>();
    need(place < pool_size, invalid_pool);
    // visit_record does not touch the links, so those set by read_lists stay as they are.
    visit_record(pool.records[place], reading_from(in));
  }
  // Checked only after all are read, so that a listed record missing from the bytes is checked as
  // well. Free ones are passed over, as they may keep values of features long gone.
  for (const PlacedFeature& record : pool.records) {
    if (record.list == FeatureList::free) continue;
    need(static_cast<u32>(record.x) < pool.width && static_cast<u32>(record.y) < pool.height && record.def < pool.kinds,
         invalid_pool);
  }
}

// Only where the game's features are still the same; otherwise they stay as they were placed anew.
void restore(Match& match, const Pool& pool) {
  World& world = match.world;
  if (!same_kinds(world, pool)) return;
  // Other kinds are passed over in silence above, but the same kinds on a map of another size are
  // an error. It must be found before the plots are copied by index.
  need(std::cmp_equal(pool.width, world.width_cells) && std::cmp_equal(pool.height, world.height_cells),
       "the saved feature pool does not fit this map");
  // The links come along with the records, so the heads must be set to match them.
  std::ranges::copy(pool.records, world.feature_records);
  for (std::size_t list = 0; list < std::size(lists); ++list)
    set_feature_list_head(world, lists[list], pool.heads[list]);
  for (std::size_t i = 0; i < pool.plots.size(); ++i) {
    world.plots[i].feature = pool.plots[i].feature;
    world.plots[i].feature_slot = pool.plots[i].feature_slot;
    world.plots[i].flags = pool.plots[i].flags;
  }
  // Goes over the whole map, once the records, the lists and the plots are all in place.
  project_feature_plots(match, 0, 0, world.width_cells, world.height_cells);
}

Restoration read_pool(Bytes bytes, const MatchOutline& outline) {
  RuntimeBytesReader in{bytes, "the saved feature pool is truncated"};
  Pool pool;
  // Copied, because the outline only points at the names and may be gone when the pool is
  // restored.
  pool.names.assign(outline.feature_names.begin(), outline.feature_names.end());
  in.read(pool.kinds, pool.width, pool.height);
  // The order is that of the bytes, and the checks need it as well: read_records looks at the
  // lists that read_lists has filled in.
  read_plots(in, pool);
  read_lists(in, pool);
  read_records(in, pool);
  return [pool = std::move(pool)](Match& match) { restore(match, pool); };
}

}  // namespace

const Block feature_pool{"Feature Pool", write_pool, read_pool};

}  // namespace zq::data::persist::continuity
