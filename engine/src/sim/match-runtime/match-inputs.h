// Match inputs: what a match is built from, whom it tells what happens, and its source of chance.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/measures.h"
#include "data/limits.h"
#include "data/match-rules-view.h"
#include "data/unit-announcements.h"
#include "sim/match-runtime/combat/death.h"
#include "sim/match-runtime/legacy-records.h"
#include "sim/orders/map/spatial-state.h"
#include "sim/rules/economy/unit-activation.h"
#include "sim/rules/sight/visibility-state.h"

namespace zq::data::unit_definitions {
struct RuntimeDefinitionMetadata;
struct UnitDefinition;
struct UnitTargetCategoryMasks;
}  // namespace zq::data::unit_definitions
namespace zq::formats::gaf {
struct Sequence;
}
namespace zq::formats::objects3d {
struct Model;
}
namespace zq::formats::tnt {
struct Map;
}
namespace zq::sim::combat_state {
class WeaponRegistry;
}
namespace zq::sim::effect_particles {
struct PiecePrimitive;
}
namespace zq::sim::feature_runtime {
enum class FeatureChange : u8;
struct FeaturePlacement;
struct FeatureSequenceFrame;
}  // namespace zq::sim::feature_runtime
namespace zq::sim::scenario {
struct DefinitionHost;
}
namespace zq::sim::simulation_state {
struct UnitType;
}
namespace zq::sim::unit_health {
struct HealthEvent;
}
namespace zq::sim::unit_spawn {
struct LoadedType;
struct Slot;
}  // namespace zq::sim::unit_spawn

namespace zq::sim::match_runtime {

class Match;
struct ShotEvent;

// The first fault of a tick wins; who runs the match reports and clears it.
struct MatchFault {
  char text[192] = {};
  bool set = false;

  void raise(std::string_view what);
  void raise(std::string_view what, std::string_view detail);  // "what: detail", or `what` alone
  void clear() { *this = {}; }
};

// The chance that the rules of the game use. How often it is asked is part of the rules.
struct SharedRandom {
  u32 word = 0;

  static SharedRandom seeded(u32 seed);
  u32 bounded(u32 bound);  // 0 to bound - 1; a bound below 2, taken as signed, asks nothing
};

// What the match knows of a unit type beside its definition. All it points to outlives the match.
struct RuntimeTypeFields {
  const data::unit_definitions::UnitDefinition* definition = nullptr;
  std::span<const u8> yard;  // one byte for each plot of the footprint
  u64 movement_class = 0;    // place + 1 in the table of movement classes
  const data::unit_definitions::RuntimeDefinitionMetadata* metadata = nullptr;  // movement limits
  const data::unit_definitions::UnitTargetCategoryMasks* target_masks = nullptr;
  u16 corpse = 0xFFFF;
};

// How scripts reach the world around their unit.
struct Effects {
  virtual ~Effects() = default;
  virtual void emit_sfx(unit_spawn::Slot&, u32 piece, i32 kind) = 0;
  virtual void explode_piece(unit_spawn::Slot&, u32 piece, i32 flags) = 0;
  virtual void attach_unit(unit_spawn::Slot&, i32 unit, i32 piece, i32 mode) = 0;
  virtual void drop_unit(unit_spawn::Slot&, i32 unit) = 0;
};

// What the application does for a match.
struct OfflineServices : Effects, spatial_state::Host {
  virtual void command_sound(unit_spawn::Slot&, data::UnitAnnouncementCategory) = 0;
  virtual void activation_sound(unit_spawn::Slot&, unit_activation::Sound) = 0;
  virtual void attachment_notification(unit_spawn::Slot&, u32 bits) = 0;
  virtual void refresh_selected_unit(unit_spawn::Slot&) = 0;
};

// Spans and pointers are borrowed: the match copies what it keeps, but for what a comment says lives on.
struct OfflineInputs {
  const formats::tnt::Map* map = nullptr;                      // outlives the match
  std::span<const unit_spawn::LoadedType> loaded_types;        // outlive the match; type 0 is empty
  std::span<const simulation_state::UnitType> types;           // outlive the match
  std::span<const RuntimeTypeFields> type_fields;              // outlive the match
  const combat_state::WeaponRegistry* weapons = nullptr;       // outlives the match
  std::span<const u8> metal;                                   // one value for each plot
  std::span<const visibility_state::SightMask> sight_terrain;  // outlive the match
  i32 sight_width = 0, sight_height = 0;                       // cells of 32 x 32 world units
  u16 unit_pool_limit = 0;                                     // units of one player, 1-6553
  u16 world_flags = 0;
  u8 viewpoint = 0;  // whose view this machine shows, 0-9
  i32 tick_rate = ticks_a_second;
  u32 seed = 0;
  scenario::DefinitionHost* definitions = nullptr;              // outlives the match
  std::function<u32()> clock;                                   // milliseconds; lets hovering units bob
  std::span<const spatial_state::Plot> collision_terrain;       // empty, or one for each plot
  std::optional<visibility_state::AltitudeSight> terrain_grid;  // what it points to outlives the match
  i32 min_wind_speed = 0, max_wind_speed = 0;
  f32 tidal_strength = 0;
  std::span<const FeatureDef> feature_defs;
  std::function<const formats::gaf::Sequence*(std::string_view file, std::string_view sequence)> sequence_lookup;
  std::function<bool(u32 sequence, u32 frame, feature_runtime::FeatureSequenceFrame&)> feature_frame;
  std::span<const UnitDef> unit_def_overrides;  // empty, or ready records in place of those made from `types`
  std::span<const feature_runtime::FeaturePlacement> feature_placements;
  bool resuming = false;  // rebuilt for a saved game
  std::function<i32(const formats::objects3d::Model&, u32 piece, std::vector<effect_particles::PiecePrimitive>&)>
      piece_primitives;
  data::limits::Limits limits;
  std::shared_ptr<const data::match_rules::MatchRules> rules;         // none: the game without a mod
  std::span<const data::match_rules::UnitTypeRules> unit_type_rules;  // empty, or one for each type
  std::span<const data::match_rules::WeaponTypeRules> weapon_type_rules;

  struct DisplayRules {
    u8 reclaim_voice_once = 0, vtol_reclaim_voice_at_start = 0, endsmoke_explosion = 0;
    data::UnitAnnouncementCategory landing_fail_voice = data::UnitAnnouncementCategory::cant;
    u8 explosion_smoke_puff = 1;
  } display_rules;
  std::optional<std::array<u8, 32>> profile_digest;
};

}  // namespace zq::sim::match_runtime
