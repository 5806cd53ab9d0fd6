// Feature runtime: trees, rocks and wrecks on the map, how they burn, grow, fall and are reclaimed.
#pragma once

#include <span>

#include "base/numbers.h"
#include "sim/match-runtime/legacy-records.h"

namespace zq::sim::feature_runtime {

constexpr u32 pool_size = 2048;

struct Angles {
  i16 roll = 0;
  u16 heading = 0;
  i16 pitch = 0;
};

// How far one GAF sequence has played; sequence 0 stands still.
struct FeatureCursor {
  u16 frame = 0, timer = 0;
  u8 loops = 0;
  u32 sequence = 0;
};

enum class FeatureList : u8 { active, settled, free };

enum FeatureRecordFlag : u8 {
  record_burning = 1,
  record_reclaimed = 2,  // the sequence that plays is a reclaim sequence
  record_shadow = 4,
  record_no_spread = 8,
  record_kind = 16,
};

// A feature with a state of its own. `object` to `angles` serve models, the cursors sprites.
struct PlacedFeature {
  i16 next = -1, prev = -1;
  u32 object = 0;
  FixedVec3 position, velocity;
  Angles angles;
  FeatureCursor cursor, shadow_cursor;
  u16 damage_taken = 0;
  i16 x = 0, y = 0;  // anchor plot
  u16 def = 0;
  u8 burn_ticks = 0;
  u8 flags = 0;
  FeatureList list = FeatureList::free;  // on which it is
};

struct FeatureSequenceFrame {
  u16 frame_count = 0;
  u8 loops = 0;
  u16 duration = 0;
  u16 width = 0, height = 0;
  i16 x_origin = 0, y_origin = 0;
};

struct FeaturePlacement {
  char name[128] = {};
  i32 column = 0, row = 0;
};

enum class FeatureChange : u8 { ignited, destroyed, reclaimed, resurrected };
enum class SequenceKind : u8 { dying, reclaim };

// A missing function does nothing and answers 0 or false.
struct FeatureHost {
  void* user = nullptr;
  u32 (*random_bounded)(void* user, u32 bound) = nullptr;
  i32 (*random_cosmetic)(void* user) = nullptr;  // 0 to 32767, of smoke only
  bool (*sequence_frame)(void* user, u32 sequence, u32 frame, FeatureSequenceFrame& out) = nullptr;
  u32 (*create_object)(void* user, const FeatureDef& def, u32 plot) = nullptr;
  void (*release_object)(void* user, u32 object) = nullptr;
  void (*footprint_changed)(void* user, i32 column, i32 row, i32 width, i32 depth) = nullptr;
  void (*geothermal_smoke)(void* user, const FixedVec3& position, u32 kind) = nullptr;
  void (*burning_smoke)(void* user, const FixedVec3& position, u32 kind) = nullptr;
  void (*play_sound)(void* user, const char* name, const FixedVec3& position) = nullptr;
  void (*burn_weapon_blast)(void* user, i32 weapon, const FixedVec3& position) = nullptr;
  void (*credit_reclaim)(void* user, Unit& unit, f32 energy, f32 metal) = nullptr;
  bool (*damage_veto)(void* user, u8 weapon, i32 column, i32 row) = nullptr;
  void (*feature_changed)(void* user, FeatureChange change, i32 column, i32 row, Unit* unit) = nullptr;
};

// --- The pool ---

std::span<PlacedFeature> feature_records(const World& world);
PlacedFeature* feature_record(const World& world, i32 index);
i32 feature_list_head(const World& world, FeatureList list);
void set_feature_list_head(World& world, FeatureList list, i32 index);
i32 reproduce_cursor(const World& world);
void set_reproduce_cursor(World& world, i32 value);
bool init_feature_pool(World& world);
// `pool_size` when none is free.
u32 alloc_feature_slot(World& world);
void move_feature_slot(World& world, u32 index, FeatureList list);

// --- Heights, in whole world units ---

u8 plot_height(const World& world, i32 column, i32 row);
// Both answer -1 outside the map.
i32 sample_height(const World& world, i32 x, i32 z);
i32 mean_plot_height(const World& world, i32 x, i32 z);
FixedVec3 feature_center(const World& world, i32 column, i32 row, const FeatureDef& def);

// --- Features ---

// None for a feature that needs no record. `position` and `angles` may be missing.
PlacedFeature* place_feature(World& world, const FeatureHost& host, u32 plot, u16 feature, const FixedVec3* position,
                             const Angles* angles, u8 owner);
bool clear_plot_feature(World& world, const FeatureHost& host, u32 plot, bool force);
void clear_all_features(World& world, const FeatureHost& host);
// Of all models, the settled ones first. Their records stay.
void release_feature_objects(World& world, const FeatureHost& host);
void replace_with_remnant(World& world, const FeatureHost& host, i32 column, i32 row, SequenceKind kind);
void start_feature_sequence(World& world, const FeatureHost& host, i32 column, i32 row, SequenceKind kind);
void ignite_feature(World& world, const FeatureHost& host, i32 column, i32 row, bool quiet);
void spread_fire(World& world, const FeatureHost& host, const FeatureDef& def, i32 column, i32 row);
void burn_out_feature(World& world, const FeatureHost& host, PlacedFeature& record);
FixedVec3 smoke_position(const World& world, const FeatureHost& host, const FeatureDef& def,
                         const PlacedFeature& record);
void damage_feature(World& world, const FeatureHost& host, u32 plot, i32 column, i32 row, const WeaponDef& weapon);
bool reclaim_feature(World& world, const FeatureHost& host, Unit& unit, const FixedVec3& position);
void tick_features(World& world, const FeatureHost& host);

// --- Setting up ---

void feature_placement_cell(const FeatureDef& def, const FeaturePlacement& placement, i32& column, i32& row);
// `find` answers a feature id, or 0xFFFF.
struct FeatureFinder {
  void* user = nullptr;
  u16 (*find)(void* user, const char* name) = nullptr;
};
void apply_feature_placements(World& world, const FeatureHost& host, std::span<const FeaturePlacement> placements,
                              const FeatureFinder& finder);
void void_hidden_edges(World& world, bool void_water);

}  // namespace zq::sim::feature_runtime
