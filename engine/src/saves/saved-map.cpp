/*
 * Carries the state of the map's plots between a match and a save bank. Each writer opens an
 * account and puts blobs into it, and its reader selects the same account and does nothing when
 * that is missing. Metal, owners and mapped cells are flat rows, taken only when their length fits
 * the map. Features are lists of records instead: add_feature sorts the plots into three lists,
 * and FeatureReader translates the saved type numbers by name, places each feature and then
 * corrects its plot or record. save_check_features looks at the bank alone, so it needs no match.
 */
#include "saves/saved-map.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "base/ascii.h"
#include "data/legacy-defs.h"
#include "data/persist/bank.h"
#include "data/persist/byte-stream.h"
#include "sim/match-runtime/land/features.h"
#include "sim/match-runtime/land/land.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/features/feature-plots.h"
#include "sim/rules/features/feature-runtime.h"
#include "sim/rules/sight/match-knowledge.h"

namespace zq::data::persist {
namespace {

using sim::feature_runtime::Angles;
using sim::feature_runtime::has_record;
using sim::feature_runtime::owner_bits;
using sim::feature_runtime::owner_shift;
using sim::feature_runtime::PlacedFeature;
using sim::match_runtime::Match;

// These bits share a saved byte with the number of the sequence, which has the low four bits. The
// two must not overlap.
constexpr u8 kept_record_flags = 0xF0;
// The stride of the name table. The writer copies this many bytes straight from a definition's
// name, so that array can't be shorter.
constexpr std::size_t type_name_bytes = 128;
constexpr const char* feature_cut_short = "a saved feature is truncated";

// Negative sizes count as zero and missing plots give an empty span, so loops over it need no
// checks of their own. The span is writable even from a const World, and the readers below rely on
// that.
std::span<MapPlot> plots(const World& world) {
  const i32 count = std::max(world.width_cells, 0) * std::max(world.height_cells, 0);
  return {world.plots, world.plots ? static_cast<std::size_t>(count) : 0};
}

// The order here is part of the file format: 0 burns, 1 dies, 2 is reclaimed. read_animating acts
// on the same numbers. `place` must be below 3, as nothing checks it here.
u32 sequences_of(const FeatureDef& def, u32 place) {
  const u32 all[] = {def.seq_burn, def.seq_die, def.seq_reclamate};
  return all[place];
}

// --- Writing features ---

struct FeatureRecords {
  // Each list has its own record size: 8 bytes for normal, 10 for animating and 26 for models. The
  // reader cuts the blobs by these sizes, so a field added here must change the number there too.
  RuntimeBytesWriter normal, animating, models;
  i32 normal_count = 0, animating_count = 0, model_count = 0;
};

void add_feature(const World& world, FeatureRecords& out, u16 x, u16 z, const MapPlot& plot) {
  // A feature word above last_feature names no kind of feature. The second test keeps the index
  // into feature_defs in range.
  if (plot.feature > feature_word::last_feature || plot.feature >= world.feature_def_count) return;
  const FeatureDef& def = world.feature_defs[plot.feature];
  // feature_slot has two meanings. With has_record it finds a record; without, it is a plain value
  // of the plot, which the normal list keeps as it is.
  const PlacedFeature* record =
      plot.flags & has_record ? sim::feature_runtime::feature_record(world, plot.feature_slot) : nullptr;
  if (!(def.flags & feature_flag_sprite)) {
    // The position and angles of a model come from its record, so without one there is nothing to
    // save.
    if (!record) return;
    out.models.add(x, z, plot.feature, record->damage_taken, record->position.x, record->position.y, record->position.z,
                   record->angles.roll, record->angles.heading, record->angles.pitch);
    ++out.model_count;
    return;
  }
  if (!(plot.flags & has_record)) {
    out.normal.add(x, z, plot.feature, plot.feature_slot);
    ++out.normal_count;
    return;
  }
  if (!record) return;
  // The record knows its sequence by value, and the file by its place among the three. A cursor at
  // 0 is passed over first, as it would match a definition that lacks a sequence. A feature in
  // some other sequence is not written.
  for (u8 sequence = 0; sequence < 3; ++sequence) {
    if (!record->cursor.sequence || sequences_of(def, sequence) != record->cursor.sequence) continue;
    // The last byte packs two things: sequence 2 with record flags 0x95 is saved as 0x92.
    out.animating.add(x, z, plot.feature, record->damage_taken, record->burn_ticks,
                      static_cast<u8>(sequence | (record->flags & kept_record_flags)));
    ++out.animating_count;
    return;
  }
}

// --- Reading features ---

class FeatureReader {
 public:
  // Builds the table from saved type numbers to those of this match. The "Features" account must
  // already be selected. Kinds that the match lacks are asked of `feature_type` here, before the
  // first feature is placed.
  FeatureReader(Match& match, Bank& bank, const std::function<u16(const char*)>& feature_type)
      : match_(match), world_(match.world), bank_(bank) {
    const auto names = bank_find_blob(bank, "Feature Type Names");
    const std::size_t count = names ? names->size() / type_name_bytes : 0;
    for (std::size_t i = 0; i < count; ++i) {
      const char* text = reinterpret_cast<const char*>(names->data() + i * type_name_bytes);
      // A name that fills all its bytes has no terminator, hence the bounded length.
      const std::string name{text, strnlen(text, type_name_bytes)};
      // 0xFFFF first means "not known here" and sends the name to `feature_type`. If that returns
      // 0xFFFF as well, it stays in the table, and each() drops the records of this kind.
      types_.push_back(known_type(name, i).value_or(0xFFFF));
      if (types_.back() == 0xFFFF) types_.back() = feature_type(name.c_str());
    }
    // Tells a missing table from an empty one. Without a table the saved numbers are used as they
    // are; with an empty one no number can be resolved, and the records are dropped.
    named_ = names.has_value();
  }

  // Each callback gets a reader that stands just behind x, z and type, which take 6 bytes, and
  // reads the rest of the record itself.
  void read() {
    each("Number of Normal Features", "Normal Features", 8, [&](RuntimeBytesReader& in, u16 x, u16 z, u16 type) {
      MapPlot* plot = place(x, z, type, nullptr, nullptr);
      // Placing may not have put this feature here. The slot is overwritten only on a plot of the
      // right type without a record, since with one it is the way to that record.
      const bool stands = plot && plot->feature == type && !(plot->flags & has_record);
      if (stands) plot->feature_slot = in.get<u16>();
    });
    each("Number of Animating Features", "Animating Features", 10,
         [&](RuntimeBytesReader& in, u16 x, u16 z, u16 type) { read_animating(in, x, z, type); });
    each("Number of 3D Features", "3D Features", 26, [&](RuntimeBytesReader& in, u16 x, u16 z, u16 type) {
      const u16 damage = in.get<u16>();
      FixedVec3 position;
      Angles angles;
      in.read(position.x, position.y, position.z, angles.roll, angles.heading, angles.pitch);
      place(x, z, type, &position, &angles);
      // The record is looked up after placing, through the plot as it is now. If there is none,
      // the damage is dropped.
      if (PlacedFeature* record = record_at(x, z)) record->damage_taken = damage;
    });
  }

 private:
  // Tries the same number first, so an unchanged list of features costs one comparison for each
  // name, and a name that occurs twice keeps its place. Otherwise the first match from 0 upwards
  // wins.
  std::optional<u16> known_type(const std::string& name, std::size_t place) const {
    const auto named = [&](std::size_t type) {
      const char* own = world_.feature_defs[type].name;
      return base::same_letters(name, {own, strnlen(own, type_name_bytes)});
    };
    if (place < world_.feature_def_count && named(place)) return static_cast<u16>(place);
    for (u32 type = 0; type < world_.feature_def_count; ++type) {
      if (named(type)) return static_cast<u16>(type);
    }
    return {};
  }

  // Walks one list and hands `restore` the records whose type this match has. Each record gets a
  // reader over just its own bytes, so a callback that reads less than the whole doesn't shift the
  // next one.
  template <class Restore>
  void each(const char* count_field, const char* blob, std::size_t bytes, Restore restore) {
    const auto records = bank_find_blob(bank_, blob);
    const i32 counted = bank_get_int(bank_, count_field, 0);
    if (!records || counted <= 0) return;
    // The smaller of the two counts holds: with 10 counted but only 50 bytes of 8-byte records, 6
    // are read and the last 2 bytes are ignored.
    const std::size_t count = std::min(static_cast<std::size_t>(counted), records->size() / bytes);
    for (std::size_t i = 0; i < count; ++i) {
      RuntimeBytesReader in{records->subspan(i * bytes, bytes), feature_cut_short};
      u16 x = 0, z = 0, saved = 0;
      in.read(x, z, saved);
      const u16 type = !named_ ? saved : saved < types_.size() ? types_[saved] : u16{0xFFFF};
      // The count is read from the world at this point, so kinds added while the table was built
      // pass too.
      if (type < match_.world.feature_def_count) restore(in, x, z, type);
    }
  }

  // Null outside the map. The coordinates are unsigned, so only the upper bounds need a test.
  // Plots lie row by row along x.
  MapPlot* plot_at(u16 x, u16 z) const {
    if (x >= world_.width_cells || z >= world_.height_cells) return nullptr;
    return &world_.plots[z * world_.width_cells + x];
  }
  // Null unless the plot holds a real feature that has a record; the slot must not be used as a
  // record otherwise.
  PlacedFeature* record_at(u16 x, u16 z) const {
    const MapPlot* plot = plot_at(x, z);
    const bool recorded = plot && plot->feature <= feature_word::last_feature && (plot->flags & has_record);
    return recorded ? sim::feature_runtime::feature_record(world_, plot->feature_slot) : nullptr;
  }
  MapPlot* place(u16 x, u16 z, u16 type, const FixedVec3* position, const Angles* angles) {
    MapPlot* plot = plot_at(x, z);
    // The hidden edges of a map are closed, but for what stood there before.
    if (plot && plot->feature == feature_word::blocked) plot->feature = feature_word::none;
    // Sprites come without position and angles; only 3D features pass them.
    if (plot) place_saved_feature(match_, static_cast<u32>(z * world_.width_cells + x), type, position, angles);
    return plot;
  }

  // The order matters: the feature is placed, then its sequence started, and the saved values come
  // last, so that they win over whatever the start has set in the record.
  void read_animating(RuntimeBytesReader& in, u16 x, u16 z, u16 type) {
    const u16 damage = in.get<u16>();
    const u8 burn_ticks = in.get<u8>(), last = in.get<u8>();
    place(x, z, type, nullptr, nullptr);
    const u8 sequence = last & 0xF;
    // 0 burns, 1 dies and 2 is reclaimed, as in sequences_of. Another number starts nothing, but
    // the saved values are still put into the record.
    if (sequence == 0) ignite_saved_feature(match_, x, z);
    if (sequence == 1 || sequence == 2) restart_saved_feature_sequence(match_, x, z, sequence == 2);
    if (PlacedFeature* record = record_at(x, z)) {
      record->damage_taken = damage;
      record->burn_ticks = burn_ticks;
      // The low bits stay as the restart left them and the high ones come from the file: 0x35 in
      // the record and 0x92 saved give 0x95.
      record->flags = static_cast<u8>((record->flags & ~kept_record_flags) | (last & kept_record_flags));
    }
  }

  Match& match_;
  World& world_;
  Bank& bank_;
  std::vector<u16> types_;  // of now, by number when it was saved
  bool named_ = false;
};

}  // namespace

void save_write_metal_plotmap(const Match& match, Bank& bank) {
  std::vector<u8> metal;
  for (const MapPlot& plot : plots(match.world)) metal.push_back(plot.metal);
  bank_open_account(bank, "Metal");
  bank_put_blob(bank, "Plotmap", metal);
}

void save_read_metal_plotmap(Match& match, Bank& bank) {
  const auto all = plots(match.world);
  const auto saved = bank_select_account(bank, "Metal") ? bank_find_blob(bank, "Plotmap") : std::nullopt;
  if (!saved || saved->size() != all.size()) return;
  // One byte for each plot, in the order of the plots. The match adopts the metal only after the
  // loop, when no plot holds an old value any more.
  for (std::size_t i = 0; i < all.size(); ++i) all[i].metal = (*saved)[i];
  adopt_plot_metal(match);
}

// Two plots to the byte.
void save_write_player_features(const Match& match, Bank& bank) {
  const auto all = plots(match.world);
  std::vector<u8> owners(all.size() / 2);
  const auto owner = [&](std::size_t plot) { return (all[plot].flags & owner_bits) >> owner_shift; };
  // The even plot takes the high half of the byte: owners 3 and 10 become 0x3A.
  for (std::size_t i = 0; i < owners.size(); ++i) owners[i] = static_cast<u8>(owner(2 * i) << 4 | owner(2 * i + 1));
  bank_open_account(bank, "PlayerFeatures");
  bank_put_blob(bank, "Plotmap", owners);
}

void save_read_player_features(Match& match, Bank& bank) {
  const auto all = plots(match.world);
  const auto saved = bank_select_account(bank, "PlayerFeatures") ? bank_find_blob(bank, "Plotmap") : std::nullopt;
  if (!saved || saved->size() != all.size() / 2) return;
  for (std::size_t i = 0; i < saved->size() * 2; ++i) {
    // Undoes the packing: from 0x3A plot 0 gets 3 and plot 1 gets 10.
    const int owner = i % 2 ? (*saved)[i / 2] & 0xF : (*saved)[i / 2] >> 4;
    all[i].flags = static_cast<u8>((all[i].flags & ~owner_bits) | owner << owner_shift);
    // The land keeps its own copy of the plot flags, under the same index. Both must change
    // together, or the two would disagree about the owner.
    u8& mirrored = match.land->spatial_world.plots[i].plot_flags;
    mirrored = static_cast<u8>((mirrored & ~owner_bits) | owner << owner_shift);
  }
}

void save_write_terrain_mapping(const Match& match, Bank& bank) {
  RuntimeBytesWriter out;
  for (const u16 cell : match.knowledge->sight_grid.mapped) out.add(cell);
  bank_open_account(bank, "Mapping");
  bank_put_blob(bank, "Data", out.bytes);
}

void save_read_terrain_mapping(Match& match, Bank& bank) {
  const auto saved = bank_select_account(bank, "Mapping") ? bank_find_blob(bank, "Data") : std::nullopt;
  // The exact length is checked before the first cell is written, so the mapping is replaced as a
  // whole or left alone.
  if (!saved || saved->size() != match.knowledge->sight_grid.mapped.size() * sizeof(u16)) return;
  RuntimeBytesReader in{*saved, feature_cut_short};
  for (u16& cell : match.knowledge->sight_grid.mapped) cell = in.get<u16>();
}

// The names are written in the order of the definitions, so a type number in a record is also its
// place in the name table. The reader depends on that.
void save_write_features(const World& world, Bank& bank) {
  RuntimeBytesWriter names;
  for (u32 type = 0; type < world.feature_def_count; ++type) {
    names.add_bytes({reinterpret_cast<const u8*>(world.feature_defs[type].name), type_name_bytes});
  }
  FeatureRecords records;
  for (i32 z = 0; z < world.height_cells; ++z) {
    for (i32 x = 0; x < world.width_cells; ++x) {
      add_feature(world, records, static_cast<u16>(x), static_cast<u16>(z), world.plots[z * world.width_cells + x]);
    }
  }
  bank_open_account(bank, "Features");
  bank_put_blob(bank, "Feature Type Names", names.bytes);
  bank_put_blob(bank, "Normal Features", records.normal.bytes);
  bank_put_blob(bank, "Animating Features", records.animating.bytes);
  bank_put_blob(bank, "3D Features", records.models.bytes);
  bank_set_int(bank, "Number of Normal Features", records.normal_count);
  bank_set_int(bank, "Number of 3D Features", records.model_count);
  bank_set_int(bank, "Number of Animating Features", records.animating_count);
}

void save_check_features(Bank& bank) {
  const auto names = bank_select_account(bank, "Features") ? bank_find_blob(bank, "Feature Type Names") : std::nullopt;
  // Numbers start at 0, so last_feature + 1 names still fit.
  if (names && names->size() / type_name_bytes > feature_word::last_feature + 1u) {
    throw std::runtime_error("the saved feature types are too many");
  }
}

void save_read_features(Match& match, Bank& bank, const std::function<u16(const char*)>& feature_type) {
  // The account stays selected while the reader works, which finds its blobs in it.
  if (bank_select_account(bank, "Features")) FeatureReader{match, bank, feature_type}.read();
}

}  // namespace zq::data::persist
