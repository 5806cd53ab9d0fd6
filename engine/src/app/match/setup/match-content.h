// What a match is built from: the weapons, kinds of unit, features and ground that the game's files describe.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "app/match/setup/feature-art.h"
#include "data/definitions/categories.h"
#include "data/definitions/unit-definitions.h"
#include "data/definitions/units.h"
#include "data/legacy-defs.h"
#include "sim/match-runtime/match-inputs.h"
#include "sim/orders/map/map-runtime.h"
#include "sim/orders/units/unit-spawn.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/features/feature-runtime.h"

namespace zq::app {

class Runtime;

// The match keeps pointers into all of this: it is refilled only when no match is left.
struct MatchContent {
  // Weapons.
  sim::combat_state::WeaponRegistry weapons;
  std::vector<data::match_rules::WeaponTypeRules> weapon_rules;  // empty, or by weapon id
  std::array<std::string, weapon_type_count> weapon_models;      // of their shots, by weapon id

  // Kinds of unit, by type; type 0 is none.
  data::defs::UnitDefTables units;
  data::defs::MoveClassTable move_classes;
  data::defs::CategoryRegistry categories;
  std::vector<std::string> available_units;
  std::vector<data::unit_definitions::UnitDefinition> definitions;
  std::vector<data::unit_definitions::RuntimeDefinitionMetadata> metadata;
  std::vector<sim::unit_spawn::LoadedType> loaded_types;
  std::vector<sim::unit_spawn::Type> types;
  std::vector<std::string> type_names;
  std::vector<data::unit_definitions::UnitTargetCategoryMasks> target_masks;
  std::vector<sim::match_runtime::RuntimeTypeFields> type_fields;
  std::vector<data::match_rules::UnitTypeRules> unit_rules;  // empty, or by type
  std::vector<data::defs::UnitPreviewKeys> previews;         // the same

  // Ground and features.
  FeatureAssets feature_art;
  sim::map_runtime::FeatureDocuments feature_documents;
  sim::map_runtime::FeatureDefTable features;
  std::vector<sim::map_runtime::NamedFeature> feature_catalog;
  std::vector<sim::feature_runtime::FeaturePlacement> mission_features;
  sim::map_runtime::PreparedMap ground;
  std::vector<sim::visibility_state::AltitudeCell> altitude_cells;
  std::vector<sim::visibility_state::AltitudeSightPattern> sight_patterns;

  std::optional<u32> location_seed;  // by which a skirmish's start positions were dealt out, if they were
  u16 lobby_options = 0;             // bit 0: the room that the match was set up in is locked
  u8 local_slot = 0;                 // of the roster, whose view is shown
  bool local_watches = false;        // nobody plays on this machine, computers alone do
  bool sight_blocked = false;        // the match cannot start for want of sight data
};

MatchContent& match_content(Runtime&);

}  // namespace zq::app
