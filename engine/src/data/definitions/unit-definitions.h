// Unit definition: all that a match asks of a kind of unit, with its names.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/legacy-defs.h"
#include "data/loaded.h"

namespace zq::data::defs {
struct CategoryMask;
struct CategoryRegistry;
struct MoveClassTable;
struct SoundCategoryTable;
struct UnitDefTables;
struct WeaponLookup;
struct YardMapRules;
}  // namespace zq::data::defs

namespace zq::data::unit_definitions {

struct UnitDefinition : UnitStats {
  std::string unit_name;
  std::string object_name;  // its model
  std::string name;         // as players see it
  std::string description;
  std::string side;
  std::string movement_class_name;
  std::vector<std::string> categories;
  std::string weapons[3];  // empty for none
  std::string sound_category_name;
  std::string ai_weight, ai_limit;  // lines for computer players

  bool can_move() const { return ability_flags & unit_ability_move; }
  bool can_attack() const { return ability_flags & unit_ability_attack; }
  bool builder() const { return unit_flags & unit_flag_builder; }
  bool can_fly() const { return unit_flags & unit_flag_can_fly; }
};

// What the numbers of a record refer to.
struct UnitDefinitionSources {
  const defs::MoveClassTable* move_classes = nullptr;
  const defs::WeaponLookup* weapons = nullptr;
  const defs::SoundCategoryTable* sound_categories = nullptr;
  const defs::UnitDefTables* tables = nullptr;  // with the longer texts
};
UnitDefinition unit_definition_from(const UnitDef& record, const UnitDefinitionSources& sources);

// The flags that come from the unit file alone, without those that a match adds.
u32 pack_unit_flags(const UnitDefinition& definition);
u32 pack_unit_abilities(const UnitDefinition& definition);

struct SpawnProjection {
  u32 unit_flags = 0;
  u16 build_angle = 0;
  u8 bmcode = 0;
};
SpawnProjection project_for_spawn(const UnitDefinition& definition);

// Where units of the type can stand: by the limits of its movement class, or by its own.
struct RuntimeDefinitionMetadata : MoveClass {
  std::optional<u32> movement_class;  // place in the table
  std::vector<u8> yard_map;           // one byte for each plot of the footprint, row by row; empty for most that move
};

struct MetadataResult {
  std::optional<RuntimeDefinitionMetadata> metadata;
  std::string reason;  // when there is none
};
MetadataResult resolve_runtime_metadata(const UnitDef& record, const defs::MoveClassTable& classes,
                                        const defs::UnitDefTables& tables, const defs::YardMapRules& yard_maps);

// Bits of the bytes in a yard map.
enum YardFlag : u8 {
  yard_solid = 1 << 0,            // marks the plot as ground of a structure
  yard_occupied_open = 1 << 1,    // taken while the yard is open
  yard_occupied_closed = 1 << 2,  // taken while the yard is closed
  yard_counts_for_height = 1 << 3,
  yard_on_water = 1 << 4,
  yard_no_feature = 1 << 5,  // no feature may stand there
  yard_no_second_feature = 1 << 6,
  yard_needs_vent = 1 << 7,
};
// One letter of a unit file's yard map.
u8 yard_byte(char letter);

// A set of unit types. Points into the category registry.
class UnitCategoryMask {
 public:
  UnitCategoryMask() = default;
  explicit UnitCategoryMask(const defs::CategoryMask* mask) : mask_(mask) {}
  bool contains(u16 type) const;

 private:
  const defs::CategoryMask* mask_ = nullptr;
};

struct UnitTargetCategoryMasks {
  UnitCategoryMask bad_targets[3];  // by weapon
  UnitCategoryMask no_chase;
};
UnitTargetCategoryMasks target_category_masks(const UnitDef& record, const defs::CategoryRegistry& categories);

// The game's files for those who compare what two players have.
struct CatalogAssetReader {
  virtual ~CatalogAssetReader() = default;
  virtual Loaded<std::vector<std::string>> list(std::string_view folder, std::string_view extension) = 0;  // paths
  virtual Loaded<std::vector<u8>> read(std::string_view path) = 0;
};

}  // namespace zq::data::unit_definitions
