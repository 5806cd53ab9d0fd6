/*
 * Builds complete small matches for tests without any game data: box models, tiny scripts, a few
 * kinds of unit, a weapon and a flat or ridged map. A setup function fills a MatchSetup, which a
 * test may change before handing it to MatchFixture. The constructor turns it into the tables the
 * runtime expects, keeps them alive in Inputs, creates the match and then activates the players.
 * After that a test adds units with add and moves time on with tick or run_until, both of which
 * stop at a fault of the match.
 */
#include "sim/match-fixture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

#include "base/measures.h"
#include "data/definitions/weapons.h"
#include "data/match-rules.h"
#include "data/mission-types.h"
#include "sim/match-runtime/land/sight.h"
#include "sim/match-runtime/match-outcome.h"
#include "sim/rules/combat/combat-state.h"
#include "sim/rules/scenario/scenario.h"

namespace zq::test {

namespace {

// Codes that the scripts below hand to set_value.
enum ScriptValue : i32 { value_build_stance = 5, value_yard_open = 18 };

// --- Models ---

void add_box(formats::objects3d::Model& model, std::string name, u32 parent, i32 half_width, i32 height, i32 lift) {
  // The parent must already be in the model, since the new box is entered there as its first
  // child. A second box under the same parent would replace that link.
  formats::objects3d::Object object;
  object.name = std::move(name);
  object.parent = parent;
  object.offset = {0, lift * whole, 0};
  // The bits of the number choose the corner: 1 for the side in x, 2 for the top, 4 for the side
  // in z. Corner 5 is thus at +x, bottom, +z, and the face 0, 1, 5, 4 below is the bottom, as bit
  // 2 is clear in all four.
  for (i32 corner = 0; corner < 8; ++corner) {
    object.vertices.push_back({(corner & 1 ? half_width : -half_width) * whole, (corner & 2 ? height : 0) * whole,
                               (corner & 4 ? half_width : -half_width) * whole});
  }
  object.primitives.push_back({.colour = 7, .flags = 1, .vertices = {0, 1, 5, 4}, .texture = {}});
  if (parent == formats::objects3d::no_object) {
    object.selection_primitive = 0;  // on which the unit stands
  } else {
    // Taken before the push, when the size is still the index that the new object will get.
    model.objects[parent].first_child = static_cast<u32>(model.objects.size());
  }
  model.objects.push_back(std::move(object));
}

// The base becomes object 0 and the turret object 1, in the same order as the pieces of
// armed_script. The turret is half as wide and sits on top of the base.
std::shared_ptr<formats::objects3d::Model> model_of(i32 half_width, i32 height, bool turret) {
  auto model = std::make_shared<formats::objects3d::Model>();
  add_box(*model, "base", formats::objects3d::no_object, half_width, height, 0);
  if (turret) add_box(*model, "turret", 0, half_width / 2, 4, height);
  return model;
}

// --- Scripts ---

formats::cob::CobProgram builder_script() {
  ScriptAssembler script;
  script.program.pieces = {"base"};
  script.function("Create").answer(0);
  script.function("QueryNanoPiece").answer_piece(0);
  script.function("SweetSpot").answer_piece(0);
  script.function("StartBuilding").set_value(value_build_stance, 1).answer(0);
  script.function("StopBuilding").set_value(value_build_stance, 0).answer(0);
  // The program is a member of a local variable, so without the move it would be copied.
  return std::move(script.program);
}

formats::cob::CobProgram armed_script() {
  ScriptAssembler script;
  script.program.pieces = {"base", "turret"};
  script.function("Create").answer(0);
  script.function("SweetSpot").answer_piece(0);
  script.function("QueryPrimary").answer_piece(1);
  script.function("AimFromPrimary").answer_piece(1);
  // turn_now writes the piece and the axis but no angle, so the angle has to be pushed first: here
  // the first argument, in local 0. The answer is 1, unlike that of the other functions.
  script.function("AimPrimary").push_local(0).turn_now(1, 1).answer(1);
  script.function("FirePrimary").answer(0);
  return std::move(script.program);
}

formats::cob::CobProgram factory_script() {
  ScriptAssembler script;
  script.program.pieces = {"base"};
  script.function("Create").answer(0);
  script.function("QueryBuildInfo").answer_piece(0);
  script.function("QueryNanoPiece").answer_piece(0);
  script.function("SweetSpot").answer_piece(0);
  // A factory takes its building stance when it is switched on and not in StartBuilding, as the
  // builder does.
  script.function("Activate").set_value(value_yard_open, 1).set_value(value_build_stance, 1).answer(0);
  script.function("Deactivate").set_value(value_yard_open, 0).set_value(value_build_stance, 0).answer(0);
  script.function("StartBuilding").answer(0);
  script.function("StopBuilding").answer(0);
  return std::move(script.program);
}

// --- Kinds of unit ---

FixtureKind kind(const char* name, i16 footprint, u32 health, u32 unit_flags, u32 abilities) {
  // Makes a kind that neither moves nor fires; let_move and let_fire add to it. They must come
  // afterwards, because assigning the result replaces the whole kind.
  FixtureKind result;
  auto& definition = result.definition;
  definition.unit_name = definition.object_name = definition.name = name;
  definition.description = std::string("A ") + name;
  definition.side = "Arm";
  definition.max_damage = health;
  definition.build_cost_energy = 500;
  definition.build_cost_metal = 50;
  definition.build_time = 1000;
  // The definition and the metadata both hold the footprint, and the two must agree.
  definition.footprint_x = definition.footprint_z = footprint;
  definition.sight_distance = 200;
  definition.energy_storage = definition.metal_storage = 100;
  definition.unit_flags = unit_flags | unit_flag_available;
  definition.ability_flags |= abilities;
  definition.default_mission = data::mission_types::index_for_name("Standby");
  result.metadata.footprint_x = result.metadata.footprint_z = footprint;
  return result;
}

void let_move(FixtureKind& kind, i32 speed_per_tick) {
  auto& definition = kind.definition;
  definition.bmcode = 1;
  definition.max_velocity = speed_per_tick;
  // Full speed is reached, or lost, in eight ticks' worth of acceleration.
  definition.acceleration = definition.brake_rate = speed_per_tick / 8;
  definition.turn_rate = 1000;
  definition.ability_flags |= unit_ability_move | unit_ability_patrol | unit_ability_guard | unit_ability_stop;
  definition.max_slope = kind.metadata.max_slope = 10;
  definition.max_water_depth = kind.metadata.max_water_depth = 10;
  kind.metadata.bad_slope = 5;
  kind.metadata.max_water_slope = kind.metadata.bad_water_slope = 255;
  kind.metadata.movement_class = 0;
  // One more than the number in the metadata. This is the one that MatchFixture passes on as the
  // movement class.
  definition.movement_class = 1;
}

void let_fire(FixtureKind& kind) {
  auto& definition = kind.definition;
  definition.weapons[0] = "CANNON";
  // One above the weapon's id, which cannon_weapon sets to cannon.
  definition.weapon[0] = cannon + 1;
  definition.unit_flags |= unit_flag_has_weapons | unit_flag_shoot_me;
  // The expression is 8 | 2 = 10: a 2 in the lowest two bits and another in the next two.
  definition.unit_flags |= 2 << 2 | 2;  // fires at will and roams
  definition.ability_flags |= unit_ability_attack | unit_ability_fire_orders;
}

std::vector<FixtureKind> fixture_kinds() {
  // Sized in full at the start, so the references taken below stay valid and a kind's place is its
  // type number.
  std::vector<FixtureKind> kinds(fixture_type_count);

  // Has neither model nor script, so loaded_type passes null for both.
  kinds[type_none].definition.unit_name = "None";
  kinds[type_none].definition.max_damage = 1;

  FixtureKind& builder = kinds[type_builder];
  builder = kind("BUILDER", 2, 400, unit_flag_builder, unit_ability_repair | unit_ability_reclaim);
  let_move(builder, whole);
  builder.definition.worker_time = 300;
  builder.definition.build_distance = 100;
  // 24 units wide, which fits within the two plots of 16 units of its footprint.
  builder.model = model_of(12, 16, false);
  builder.script = std::make_shared<formats::cob::CobProgram>(builder_script());

  FixtureKind& tank = kinds[type_tank];
  tank = kind("TANK", 2, 300, 0, 0);
  let_move(tank, 2 * whole);
  let_fire(tank);
  tank.model = model_of(12, 10, true);
  tank.script = std::make_shared<formats::cob::CobProgram>(armed_script());

  FixtureKind& factory = kinds[type_factory];
  factory = kind("FACTORY", 6, 2000, unit_flag_builder, unit_ability_on_off);
  factory.definition.worker_time = 300;
  factory.definition.energy_make = factory.definition.metal_make = 10;
  // Walls on three sides; the yard between them opens to the south.
  for (const char plot : std::string_view("oooooo"
                                          "occcco"
                                          "occcco"
                                          "occcco"
                                          "occcco"
                                          "occcco")) {
    // Six rows of six letters give 36 bytes, the northern row first, one for each plot of the 6 by
    // 6 footprint. Changing the footprint means changing the letters too.
    factory.metadata.yard_map.push_back(data::unit_definitions::yard_byte(plot));
  }
  factory.model = model_of(44, 30, false);
  factory.script = std::make_shared<formats::cob::CobProgram>(factory_script());

  FixtureKind& aircraft = kinds[type_aircraft];
  aircraft = kind("AIRCRAFT", 2, 150, unit_flag_can_fly, 0);
  let_move(aircraft, 6 * whole);
  let_fire(aircraft);
  aircraft.definition.cruise_alt = 80;
  aircraft.definition.bankscale = aircraft.definition.pitchscale = whole;
  aircraft.definition.attack_run_length = 100;
  // It shares the tank's script, which turns piece 1, so the model needs a turret as well.
  aircraft.model = model_of(10, 6, true);
  aircraft.script = std::make_shared<formats::cob::CobProgram>(armed_script());
  return kinds;
}

WeaponDef cannon_weapon() {
  WeaponDef weapon;
  // Name and id are the ones that let_fire writes into a kind, so they have to be changed
  // together.
  std::strcpy(weapon.name, "CANNON");
  weapon.weapon_id = cannon;
  weapon.velocity = 8 * whole;
  weapon.range = 200;
  weapon.area_of_effect = 16;
  weapon.reload_ticks = 30;
  weapon.default_damage = 50;
  weapon.tolerance = 1000;
  weapon.flags = weapon_flag_line_of_sight | weapon_flag_turret;
  return weapon;
}

// A disc for each sight range: 160 world units, then 32 more with every step.
std::vector<sim::visibility_state::SightMask> sight_masks() {
  std::vector<sim::visibility_state::SightMask> masks;
  // Counted in sight cells of 32 units, two plots across: radius 5 makes 160 units. Radii 5 to 19
  // give 15 masks, from 11 to 39 cells wide.
  for (i32 radius = 5; radius < 20; ++radius) {
    sim::visibility_state::SightMask mask;
    mask.width = mask.height = static_cast<u16>(2 * radius + 1);
    mask.column_offset = mask.row_offset = static_cast<i16>(radius);
    for (i32 z = -radius; z <= radius; ++z) {
      // The rim belongs to the disc: with radius 5 the cell (3, 4) has 9 + 16 = 25 and is seen,
      // while (4, 4) has 32 and is not.
      for (i32 x = -radius; x <= radius; ++x) mask.cells.push_back(x * x + z * z <= radius * radius ? 1 : 0);
    }
    masks.push_back(std::move(mask));
  }
  return masks;
}

// The highest and lowest corner of each plot. Beyond the last column and row there are no more heights.
std::vector<sim::spatial_state::Plot> collision_plots(const formats::tnt::Map& map) {
  std::vector<sim::spatial_state::Plot> result(map.width * map.height);
  for (u32 row = 0; row < map.height; ++row) {
    for (u32 column = 0; column < map.width; ++column) {
      // The height at a corner to the right or below, held to the last column and row at the
      // border of the map.
      const auto height = [&](u32 right, u32 down) {
        return map
            .attributes[std::min(row + down, map.height - 1) * map.width + std::min(column + right, map.width - 1)]
            .height;
      };
      // The braces matter: with a list minmax returns copies, whereas the form for two values
      // returns references, which would outlive the temporaries here. On the ridge map a plot in
      // column 29 away from the ford gets 20 and 110.
      const auto [low, high] = std::minmax({height(0, 0), height(1, 0), height(0, 1), height(1, 1)});
      result[row * map.width + column].height_low = low;
      result[row * map.width + column].height_high = high;
    }
  }
  return result;
}

struct HeaderKeys final : sim::scenario::DefinitionHost {
  // Keeps a reference to the keys, so the setup must live longer than this object.
  explicit HeaderKeys(const MatchSetup& setup) : keys(setup.keys) {}
  // A missing key gives the fallback. A key that is there must begin with a number, since
  // std::stoi throws otherwise.
  i32 integer(std::string_view key, i32 fallback) override {
    const auto found = keys.find(key);
    return found == keys.end() ? fallback : std::stoi(found->second);
  }
  std::optional<std::string> text(std::string_view key) override {
    const auto found = keys.find(key);
    return found == keys.end() ? std::nullopt : std::optional(found->second);
  }
  const std::map<std::string, std::string, std::less<>>& keys;
};

sim::unit_spawn::LoadedType loaded_type(const FixtureKind& kind) {
  const auto& definition = kind.definition;
  sim::unit_spawn::LoadedType loaded;
  sim::unit_spawn::Type& type = loaded.type;
  type.max_damage = definition.max_damage;
  type.heal_time = definition.heal_time;
  type.waterline = definition.waterline;
  type.default_mission = definition.default_mission;
  type.unit_flags = definition.unit_flags;
  type.ability_flags = definition.ability_flags;
  // x in the low 16 bits and z in the high ones: 6 by 6 becomes 0x00060006.
  type.footprint = static_cast<u16>(definition.footprint_x) | static_cast<u32>(definition.footprint_z) << 16;
  type.unit_limit = definition.unit_limit;
  type.build_angle = definition.build_angle;
  type.bmcode = definition.bmcode;
  // Plain pointers; the shared ones set just below keep the model and the script alive along with
  // the loaded type.
  type.model = kind.model.get();
  type.script = kind.script.get();
  loaded.model = kind.model;
  loaded.script = kind.script;
  loaded.name = definition.unit_name;
  return loaded;
}

}  // namespace

// --- ScriptAssembler ---

ScriptAssembler& ScriptAssembler::function(std::string_view name) {
  // A function starts at the present end of the code, so this must be called before its words are
  // added. Nothing marks its end: a body has to finish with answer or answer_piece, or it would
  // run on into the next.
  program.scripts.push_back({std::string(name), static_cast<u32>(program.code.size())});
  return *this;
}
ScriptAssembler& ScriptAssembler::word(u32 word) {
  program.code.push_back(word);
  return *this;
}
ScriptAssembler& ScriptAssembler::push(i32 value) { return word(0x10021001).word(static_cast<u32>(value)); }
ScriptAssembler& ScriptAssembler::push_local(u32 local) { return word(0x10021002).word(local); }
ScriptAssembler& ScriptAssembler::pop_local(u32 local) { return word(0x10023002).word(local); }
ScriptAssembler& ScriptAssembler::turn_now(u32 piece, u32 axis) { return word(0x1000C000).word(piece).word(axis); }
// The code goes on the stack first and the value on top of it.
ScriptAssembler& ScriptAssembler::set_value(i32 code, i32 value) { return push(code).push(value).word(0x10082000); }
ScriptAssembler& ScriptAssembler::answer(i32 value) { return push(value).word(0x10065000); }
// The piece is returned through local 0, the first argument, and not as the answer itself, which
// is 0.
ScriptAssembler& ScriptAssembler::answer_piece(i32 piece) { return push(piece).pop_local(0).answer(0); }

// --- Setups ---

MatchSetup flat_setup(u32 plots) {
  MatchSetup setup;
  formats::tnt::Map& map = setup.map;
  map.width = map.height = plots;
  // A tile covers two plots each way, so plots should be even. One blank tile of 32 * 32 = 1024
  // pixels serves for the whole map.
  map.tiles_across = map.tiles_down = plots / 2;
  map.tile_count = 1;
  map.tile_map.assign(map.tiles_across * map.tiles_down, 0);
  map.tile_pixels.assign(1024, 0);
  map.attributes.assign(plots * plots, {.height = 20});
  setup.kinds = fixture_kinds();
  setup.weapons = {cannon_weapon()};
  // Kept as text like any key of a map header; HeaderKeys turns it into a number when asked.
  setup.keys = {{"gravity", "112"}};
  return setup;
}

MatchSetup ridge_setup() {
  MatchSetup setup = flat_setup();
  setup.map.sea_level = 15;
  // A wall in columns 30 to 34 with its crest in column 32, broken by a ford in rows 30 to 33. The
  // ford is 5 under the sea level of 15, within the max_water_depth of 10 that let_move sets,
  // while the step from 20 to 110 is far above its max_slope. The map must be at least 35 columns
  // wide, or the index would run into the next row.
  for (u32 row = 0; row < setup.map.height; ++row) {
    const bool ford = row >= 30 && row < 34;
    for (u32 column = 30; column < 35; ++column) {
      setup.map.attributes[row * setup.map.width + column].height = ford ? 10 : column == 32 ? 200 : 110;
    }
  }
  return setup;
}

// --- MatchFixture ---

struct MatchFixture::Inputs {
  std::vector<sim::unit_spawn::LoadedType> loaded;
  std::vector<sim::unit_spawn::Type> types;
  std::vector<sim::match_runtime::RuntimeTypeFields> fields;
  std::vector<u8> metal;
  std::vector<sim::spatial_state::Plot> collision;
  std::vector<sim::visibility_state::SightMask> masks = sight_masks();
  std::vector<sim::visibility_state::AltitudeCell> altitudes;
  sim::combat_state::WeaponRegistry weapons;
  std::unique_ptr<HeaderKeys> keys;
};

// Everything below reads the member setup, since given has been moved from.
MatchFixture::MatchFixture(MatchSetup given) : setup(std::move(given)), inputs_(std::make_unique<Inputs>()) {
  for (const FixtureKind& kind : setup.kinds) {
    inputs_->loaded.push_back(loaded_type(kind));
    inputs_->types.push_back(inputs_->loaded.back().type);
    sim::match_runtime::RuntimeTypeFields fields;
    // These point into setup.kinds, so that list must not grow or shrink once the fixture is
    // built.
    fields.definition = &kind.definition;
    fields.yard = kind.metadata.yard_map;
    fields.movement_class = kind.definition.movement_class;
    fields.metadata = &kind.metadata;
    fields.target_masks = &kind.categories;
    fields.corpse = kind.definition.corpse;
    inputs_->fields.push_back(fields);
  }
  for (const WeaponDef& weapon : setup.weapons) inputs_->weapons.install(weapon, {});
  inputs_->metal = setup.metal;
  // A setup without metal, or with too little, is filled up with zeros to one byte for each plot.
  inputs_->metal.resize(setup.map.width * setup.map.height);
  // Plots, sight masks and a weapon registry from the setup take the place of the built ones.
  inputs_->collision = setup.plots.empty() ? collision_plots(setup.map) : setup.plots;
  if (!setup.sight_masks.empty()) inputs_->masks = setup.sight_masks;
  inputs_->keys = std::make_unique<HeaderKeys>(setup);

  sim::match_runtime::OfflineInputs inputs;
  inputs.map = &setup.map;
  inputs.loaded_types = inputs_->loaded;
  inputs.types = inputs_->types;
  inputs.type_fields = inputs_->fields;
  inputs.weapons = setup.registry ? setup.registry.get() : &inputs_->weapons;
  inputs.unit_def_overrides = setup.records;
  inputs.feature_frame = setup.feature_frame;
  inputs.sequence_lookup = setup.sequence_lookup;
  inputs.feature_defs = setup.features;
  inputs.metal = inputs_->metal;
  inputs.collision_terrain = inputs_->collision;
  inputs.sight_terrain = inputs_->masks;
  // Sight works in cells of two by two plots, hence half the size of the map.
  inputs.sight_width = static_cast<i32>(setup.map.width / 2);
  inputs.sight_height = static_cast<i32>(setup.map.height / 2);
  inputs.unit_pool_limit = setup.units_per_player;
  inputs.world_flags = sight_flag::line_of_sight;
  // With sight patterns heights count for sight as well: the terrain grid and its flag are set
  // together, and otherwise the match runs with the plain masks.
  if (!setup.sight_patterns.empty()) {
    std::vector<u8> heights;
    for (const auto& plot : setup.map.attributes) heights.push_back(plot.height);
    inputs_->altitudes = sim::visibility_state::build_altitude_cells(heights, static_cast<i32>(setup.map.width),
                                                                     static_cast<i32>(setup.map.height),
                                                                     static_cast<u8>(setup.map.sea_level));
    inputs.terrain_grid = {inputs.sight_width, inputs.sight_height, inputs_->altitudes, setup.sight_patterns};
    inputs.world_flags |= sight_flag::altitude;
  }
  inputs.seed = setup.seed;
  inputs.definitions = inputs_->keys.get();
  // Stands still, so a run does not depend on how fast the machine is.
  inputs.clock = [] { return 0u; };
  inputs.min_wind_speed = 500;
  inputs.max_wind_speed = 3000;
  inputs.tidal_strength = 10;
  inputs.rules = std::make_shared<data::match_rules::MatchRules>(setup.rules);
  inputs.limits = setup.limits;
  inputs.resuming = setup.resuming;
  inputs.unit_type_rules = setup.unit_type_rules;
  match = std::make_unique<Match>(inputs, services);
  // A setup that the match cannot take shows up here, before a test goes on to use it.
  EXPECT_FALSE(match->fault.set) << match->fault.text;

  for (u8 player = 0; player < setup.players; ++player) {
    match->world.players[player].active = 1;
    match->world.players[player].controller = 1;
    // Everyone is allied with themselves and nobody else. The row of player 0 goes in together
    // with the outcome settings, the others on their own.
    sim::match_runtime::AllianceRow row{};
    row[player] = 1;
    if (player == 0) {
      configure_outcomes(*match, 0, row, true, false, false);
    } else {
      configure_player_alliances(*match, player, row);
    }
  }
  // Comes after the players have been made active and given their alliances.
  reset_sight_buffers(*match, true);
}

// Defined here because the unique_ptr needs the complete Inputs to delete it, and that is known in
// this file alone.
MatchFixture::~MatchFixture() = default;

// Takes x and z in world units and puts the unit on the ground there. Returns the index of its
// slot, or 0 if the match gave none.
u16 MatchFixture::add(u8 player, u16 type, i32 x, i32 z, bool finished) {
  sim::unit_spawn::Request request;
  request.player = player;
  request.type = type;
  request.place = {x * whole, match->sample_terrain_height(x * whole, z * whole) * whole, z * whole};
  request.finished = finished;
  const sim::unit_spawn::Slot* slot = match->create(request);
  EXPECT_FALSE(match->fault.set) << match->fault.text;
  return slot ? slot->index : u16{0};
}

void MatchFixture::tick(u32 ticks) {
  // Stops at the first fault, so a broken match is reported once and not again for each tick that
  // was left.
  for (u32 i = 0; i < ticks && !match->fault.set; ++i) {
    // The number of the tick goes up before the match runs it.
    ++match->world.game_tick;
    match->tick();
    EXPECT_FALSE(match->fault.set) << "tick " << match->world.game_tick << ": " << match->fault.text;
  }
}

// Looks before each tick, so a condition that already holds costs no time, and once more after the
// last, so the result of tick number limit still counts. With a limit of 0 it just looks.
bool MatchFixture::run_until(const std::function<bool()>& done, u32 limit) {
  for (u32 i = 0; i < limit && !match->fault.set; ++i) {
    if (done()) return true;
    tick();
  }
  return done();
}

}  // namespace zq::test
