// Match fixture: a small match without files, for every test that needs units on a map.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "data/definitions/unit-definitions.h"
#include "data/match-rules.h"
#include "formats/cob.h"
#include "formats/objects3d.h"
#include "formats/tnt.h"
#include "sim/match-runtime/land/movement-maps.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/match-runtime/match.h"
#include "sim/rules/combat/combat-state.h"

namespace zq::test {

// Sorted by name, as the definitions of a game are.
enum FixtureType : u16 { type_none, type_aircraft, type_builder, type_factory, type_tank, fixture_type_count };
constexpr u8 cannon = 1;  // weapon id of a gun on a turret, for the tank's and the aircraft's first slot

// Puts a script together, function by function.
class ScriptAssembler {
 public:
  ScriptAssembler& function(std::string_view name);
  ScriptAssembler& word(u32 word);
  ScriptAssembler& push(i32 value);
  ScriptAssembler& push_local(u32 local);
  ScriptAssembler& pop_local(u32 local);
  ScriptAssembler& turn_now(u32 piece, u32 axis);   // the angle lies on the stack
  ScriptAssembler& set_value(i32 code, i32 value);  // of the unit
  ScriptAssembler& answer(i32 value);               // ends the function
  ScriptAssembler& answer_piece(i32 piece);         // ends a query

  formats::cob::CobProgram program;
};

// One kind of unit; all of it may be changed before the match starts.
struct FixtureKind {
  data::unit_definitions::UnitDefinition definition;
  data::unit_definitions::RuntimeDefinitionMetadata metadata;
  data::unit_definitions::UnitTargetCategoryMasks categories;
  std::shared_ptr<formats::objects3d::Model> model;
  std::shared_ptr<formats::cob::CobProgram> script;  // none plays without one
};

struct MatchSetup {
  formats::tnt::Map map;
  std::vector<FixtureKind> kinds;  // by type
  std::vector<WeaponDef> weapons;
  std::vector<FeatureDef> features;
  std::map<std::string, std::string, std::less<>> keys;  // of the map's header
  data::match_rules::MatchRules rules;
  data::limits::Limits limits;
  std::vector<data::match_rules::UnitTypeRules> unit_type_rules;  // empty, or by type

  // What maps and units of a real game have beside that; each may be empty.
  std::vector<UnitDef> records;                                 // by type, in place of what `kinds` say
  std::shared_ptr<sim::combat_state::WeaponRegistry> registry;  // in place of `weapons`
  std::vector<sim::spatial_state::Plot> plots;
  std::vector<u8> metal;  // by plot
  std::vector<sim::visibility_state::SightMask> sight_masks;
  std::vector<sim::visibility_state::AltitudeSightPattern> sight_patterns;  // ground hides what lies behind it
  decltype(sim::match_runtime::OfflineInputs::feature_frame) feature_frame;
  decltype(sim::match_runtime::OfflineInputs::sequence_lookup) sequence_lookup;

  u32 seed = 0x1234;
  bool resuming = false;  // features come with a saved game
  u16 units_per_player = 50;
  u8 players = 2;
};

// `side` x `side` plots, 20 world units above a sea at 0.
MatchSetup flat_setup(u32 side = 64);
// The same with a steep ridge from north to south at column 32, which rows 30 to 33 pass through as a ford.
MatchSetup ridge_setup();

// What the match told the application, counted by operation.
struct CountingServices final : sim::match_runtime::OfflineServices {
  using Slot = sim::unit_spawn::Slot;
  using PlotPair = sim::spatial_state::PlotPair;
  void emit_sfx(Slot& unit, u32 piece, i32 kind) override {
    ++calls["emit_sfx"];
    if (effects) effects->emit_sfx(unit, piece, kind);
  }
  void explode_piece(Slot& unit, u32 piece, i32 flags) override {
    ++calls["explode_piece"];
    if (effects) effects->explode_piece(unit, piece, flags);
  }
  void attach_unit(Slot& unit, i32 other, i32 piece, i32 mode) override {
    ++calls["attach_unit"];
    if (effects) effects->attach_unit(unit, other, piece, mode);
  }
  void drop_unit(Slot& unit, i32 other) override {
    ++calls["drop_unit"];
    if (effects) effects->drop_unit(unit, other);
  }
  void refresh_plot_height_range(PlotPair, PlotPair) override { ++calls["refresh_plot_height_range"]; }
  void notify_footprint_changed(PlotPair, PlotPair) override { ++calls["notify_footprint_changed"]; }
  void notify_object_footprint_removed(sim::spatial_state::Unit&, u32) override {
    ++calls["notify_object_footprint_removed"];
  }
  void command_sound(Slot&, data::UnitAnnouncementCategory event) override {
    ++calls["command_sound"];
    said = event;
  }
  void activation_sound(Slot&, sim::unit_activation::Sound) override { ++calls["activation_sound"]; }
  void attachment_notification(Slot&, u32) override { ++calls["attachment_notification"]; }
  void refresh_selected_unit(Slot&) override { ++calls["refresh_selected_unit"]; }

  std::map<std::string_view, int> calls;
  data::UnitAnnouncementCategory said{};           // last
  sim::match_runtime::Effects* effects = nullptr;  // what scripts do is only counted without them
};

// All players play from this machine, each for itself. Any match fault fails the test that runs.
class MatchFixture {
 public:
  using Match = sim::match_runtime::Match;

  explicit MatchFixture(MatchSetup given = flat_setup());
  ~MatchFixture();
  MatchFixture(const MatchFixture&) = delete;

  Match& operator*() { return *match; }
  Match* operator->() { return match.get(); }

  // Whole world units. Answers the unit's index, 0 when the match refused it.
  u16 add(u8 player, u16 type, i32 x, i32 z, bool finished = true);
  zq::Unit& unit(u16 index) { return match->state.units[index]; }
  void tick(u32 ticks = 1);
  // Ticks until `done` holds; false when that takes longer than `limit`.
  bool run_until(const std::function<bool()>& done, u32 limit);

  MatchSetup setup;
  CountingServices services;
  std::unique_ptr<Match> match;

 private:
  struct Inputs;
  std::unique_ptr<Inputs> inputs_;
};

}  // namespace zq::test
